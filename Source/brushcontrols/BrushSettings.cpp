/*
 * Keeps the settings of the current brush in step between bdef, the controls, the engine and
 * scripts. Three constant tables, made from .inc files, describe the settings, so that a few
 * functions serve all rows. A number also has a 16.16 global: fetch fills it from bdef, store
 * writes it back, show passes it to the controls and follow carries out the row's effects.
 * Switches and expressions live in bdef alone. A drag stores and shows, and its release records
 * and has the dabs built. When a brush becomes current, update_brush_globals must run before
 * show_brush_settings, which shows the globals as they are.
 */
#include "Source/brushcontrols/BrushSettings.h"

#include "RIPLib/Source/BrushEngine/DabBuilding.h"
#include "RIPLib/Source/BrushEngine/EngineContract.h"
#include "RIPLib/Source/BrushEngine/EngineMath.h"
#include "RIPLib/Source/BrushEngine/PenType.h"
#include "Source/BrushLibrary/BrushBuild.h"
#include "Source/BrushLibrary/BrushDefinition.h"
#include "Source/BrushLibrary/CurrentBrush.h"
#include "Source/BrushLibrary/MethodControls.h"
#include "Source/Core/ScopedValue.h"
#include "Source/DocumentView/EditArea.h"
#include "Source/DocumentView/Tools/StrokePoints.h"
#include "Source/DocumentView/WindowLifeCycle.h"
#include "Source/Palettes/Controls/Buttons.h"
#include "Source/Palettes/UpdateCategories.h"
#include "Source/Scripting/Vocabulary.h"
#include "Source/brushcontrols/ColourVariability.h"
#include "Source/brushcontrols/DabAndStrokeType.h"
#include "Source/brushcontrols/MediaControls.h"
#include "Source/brushcontrols/SizeOpacityGrain.h"
#include "Source/brushcontrols/WaterControls.h"
#include "Source/strokes/StrokeDriver.h"

#include <algorithm>

namespace {

// Before a brush says otherwise: a mouse presses fully, strokes are smoothed a little, and the wet paint of a picture
// that is opened has the dark rims of our watercolour brushes.
constexpr Fixed value_at_start(std::string_view value) {
    // The comparison is by the spelling of the variable, so renaming one of these globals means
    // changing its text here too. Names not listed start at 0.
    if (value == "global_mouse_pressure" || value == "global_mouse_wheel") return kFixedOne;
    if (value == "global_wet_fringe") return kFixedOne / 2;
    // In 16.16 this is 65536 * 3 / 10 = 19660, just under 0.3.
    return value == "global_damping" ? kFixedOne * 3 / 10 : 0;
}

} // namespace

// Defines one global for each row of the file; #value hands its name to value_at_start as text.
#define SLIDER(name, value, ...) Fixed value = value_at_start(#value);
#include "Source/brushcontrols/BrushSliders.inc"
#undef SLIDER

namespace {

using R = BrushDefinitionRecord;

// What follows a change of a setting.
enum Effect : uint16_t {
    // The effects are bits, so a row can combine several. follow handles most of them, but
    // kRebuilds and kChangesTips are left to its callers.
    kNothing = 0,
    kShapes = 1,       // the dab looks different
    kRebuilds = 4,     // the dabs must be built anew
    kChoosesStore = 8, // the engine lays dabs another way
    kSetsUpEngine = 16,
    kChangesTips = 32,
    kRedraws = 64, // the picture shows it at once
    kVariesColor = 128,
    kBends = kShapes | kRebuilds | kSetsUpEngine,
};

// The fields hold fractions of a right angle and of a full turn.
constexpr double kRightAngle = 1.57079, kFullTurn = 6.28318;
// The value is the field times this unit. A tilt field of 0.5 becomes about 0.785 in the slider,
// and store divides by the same unit to get 0.5 back. Other settings use 1 and pass unchanged.
constexpr double unit_of(int16_t parameter) {
    return parameter == parameter_mouse_tilt_slider      ? kRightAngle
           : parameter == parameter_mouse_bearing_slider ? kFullTurn
                                                         : 1;
}

// A row holds the address of its global, not the value, which is why the table can be constant
// while the settings change.
constexpr BrushSlider kSliders[] = {
#define SLIDER(name, value, field, text, min, max, label, shown, controls, function, used_by, effects)                 \
    {&value,                                                                                                           \
     &R::field,                                                                                                        \
     unit_of(parameter_##name),                                                                                        \
     {parameter_##name, text, {label, list_row::kSlider, shown}, min, max},                                            \
     UpdateCategory::controls,                                                                                         \
     function,                                                                                                         \
     BrushUse::used_by,                                                                                                \
     effects},
#include "Source/brushcontrols/BrushSliders.inc"
#undef SLIDER
};

// The type of place decides where the switch is kept: a uint32_t is a bit of behavior_flags, a
// DepthMask a bit of z_drawing_mask, and a member pointer a bool of its own.
constexpr BrushSwitch kSwitches[] = {
#define SWITCH(name, place, label, controls, function, used_by, effects)                                               \
    {place, parameter_##name, label, UpdateCategory::controls, function, BrushUse::used_by, effects},
#include "Source/brushcontrols/BrushSwitches.inc"
#undef SWITCH
};

// direction_controls must equal the controls category of a row in kSliders, since
// choose_brush_expression finds the direction slider by it.
constexpr BrushExpression kExpressions[] = {
#define EXPRESSION(name, field, controls, function, menu, direction_controls, used_by)                                 \
    {&R::field,        parameter_##name, menu, UpdateCategory::controls, function, UpdateCategory::direction_controls, \
     BrushUse::used_by},
#include "Source/brushcontrols/BrushExpressions.inc"
#undef EXPRESSION
};

// Expects bdef and the globals to hold the new setting already. live is passed on to the preview
// and the colour update; the other steps are the same either way.
void follow(uint16_t effects, bool live) {
    if (effects & kShapes) draw_brush_preview(live);
    if (effects & kSetsUpEngine) set_up_new_brushes();
    if (effects & kChoosesStore) set_standard_store_level_procs();
    if (effects & kRedraws) inval_all_buffers();
    if (effects & kVariesColor) update_void_dispatcher(UpdateCategory::CurrentColor, live);
}

// The engine keeps each number twice, in 16.16 and with 8 fractional bits: 1.0 is 65536 in the
// first and 65536 >> 8 = 256 in the second. Both must be written together.
void tell_engine_depth() {
    pBSR->depth = global_impasto_depth;
    pBSR->depth_8 = static_cast<int16_t>(global_impasto_depth >> 8);
    pBSR->smoothing = global_impasto_smoothing;
    pBSR->smoothing_8 = static_cast<int16_t>(global_impasto_smoothing >> 8);
}

// --- Numbers

// Scripts and files may hold up to 1000, but the engines reckon with shares.
bool is_share(const BrushSlider& slider) { return slider.used_by == BrushUse::Oil || slider.value == &global_boost; }

// The type of the field tells whole numbers from fractions, so a row needs no separate mark for
// it.
bool is_count(const BrushSlider& slider) { return std::holds_alternative<int16_t R::*>(slider.field); }

// A value that stands for what the brush has already changes nothing, not even the last bits: scripts record some
// settings that are as they were.
void store(const BrushSlider& slider) {
    // The clamped number goes back into the global, so a control shown afterwards agrees with the
    // brush: 10.0 becomes 1.0 in both.
    if (is_share(slider)) *slider.value = std::clamp(*slider.value, 0, kFixedOne);
    const Fixed value = *slider.value;
    // Adding a half before the shift rounds to the nearest whole number: 3.6 is stored as 4, and
    // 3.4 as 3. The global itself keeps its fraction.
    if (const auto* count = std::get_if<int16_t R::*>(&slider.field))
        bdef.** count = static_cast<int16_t>((value + kFixedOne / 2) >> 16);
    else if (float& field = bdef.*std::get<float R::*>(slider.field); value != to_fixed(field * slider.unit))
        field = static_cast<float>(value / slider.unit / kFixedOne);
    // The engine reads its own copy of this count, which would otherwise lag behind bdef.
    if (slider.value == &global_ncubicintermediates) g_brush_inbetweens = bdef.ncubicintermediates;
    if (slider.used_by == BrushUse::Depth || slider.used_by == BrushUse::DepthOfDabs) tell_engine_depth();
}

// The reverse of store, with the same unit. It neither updates controls nor carries out effects.
void fetch(const BrushSlider& slider) {
    if (const auto* count = std::get_if<int16_t R::*>(&slider.field))
        *slider.value = bdef.**count * kFixedOne;
    else
        *slider.value = to_fixed(bdef.*std::get<float R::*>(slider.field) * slider.unit);
    // A brush may bring a share beyond its range, so it is limited in bdef as well: a field of
    // 10.0 is read as 655360, clamped to 65536 and written back as 1.0. A share within range keeps
    // its field untouched.
    if (is_share(slider)) store(slider);
}

// Counts are rounded just as store rounds them, so the control shows the whole number that the
// brush holds.
void show(const BrushSlider& slider, bool live) {
    if (is_count(slider))
        update_short_dispatcher(slider.controls, static_cast<int16_t>((*slider.value + kFixedOne / 2) >> 16), live);
    else
        update_fixed_dispatcher(slider.controls, *slider.value, live);
}

// Some settings stay as the user has them when he takes another brush.
bool comes_with_brush(const BrushSlider& slider) {
    // Damping has a flag of its own, and the four mouse settings share another. A brush without
    // the flag leaves the global alone, even though its record has the field.
    if (slider.value == &global_damping) return bdef.dab_flags & DabFlag::SaveRestoreDamping;
    for (const Fixed* mouse : {&global_mouse_pressure, &global_mouse_tilt, &global_mouse_bearing, &global_mouse_wheel})
        if (slider.value == mouse) return bdef.dab_flags & DabFlag::SaveRestoreMouseParams;
    // Digital wet settings are taken only from a digital wet brush; passing through any other
    // brush does not disturb them.
    return slider.used_by != BrushUse::DigitalWet || bdef.is_digital_wet_brush();
}

} // namespace

std::span<const BrushSlider> brush_sliders() { return kSliders; }
// The parameter must belong to a row of kSliders, as the result of the search is used without a
// test for the end.
const BrushSlider& slider_of_parameter(int16_t parameter) {
    return *std::ranges::find(kSliders, parameter, [](const BrushSlider& slider) { return slider.script.number; });
}

void set_brush_slider(const BrushSlider& slider, Fixed value) {
    *slider.value = value;
    // Storing comes first because it may clamp the value, and the control must show the clamped
    // one.
    store(slider);
    show(slider, false);
    follow(slider.effects, false);
}

// The slider has already written the global. Nothing is recorded and no dabs are built until the
// release.
void brush_slider_dragged(const BrushSlider& slider) {
    store(slider);
    show(slider, true);
    // Redrawing the whole picture is held back until the release; the other effects keep up with
    // the pointer.
    follow(slider.effects & ~kRedraws, true);
}

// Also serves a value that set_brush_slider has just put in place. The store before recording
// ensures that a share is recorded in its clamped form.
void brush_slider_released(const BrushSlider& slider) {
    store(slider);
    rec_long_parameter_change(slider.script.number, *slider.value);
    if (slider.effects & kRebuilds)
        standard_build_test();
    else
        show(slider, false);
    // The preview, the store procedures and the colour already followed the change, so only the
    // engine and the picture need another turn with the final value.
    follow(slider.effects & (kSetsUpEngine | kRedraws), false);
}

// --- Switches

std::span<const BrushSwitch> brush_switches() { return kSwitches; }

// Asks for the alternatives in turn; the last get is valid because only the bool member is left.
bool is_on(const BrushSwitch& setting) {
    if (const auto* flag = std::get_if<uint32_t>(&setting.place)) return bdef.behavior_flags & *flag;
    if (const auto* mask = std::get_if<DepthMask>(&setting.place)) return bdef.z_drawing_mask & mask->bit;
    return bdef.*std::get<bool R::*>(setting.place);
}

// Clearing a bit leaves its neighbours in the same word as they are. All consequences come after
// bdef has changed, because they read it.
void set_brush_switch(const BrushSwitch& setting, bool on) {
    if (const auto* flag = std::get_if<uint32_t>(&setting.place))
        bdef.behavior_flags = on ? bdef.behavior_flags | *flag : bdef.behavior_flags & ~*flag;
    else if (const auto* mask = std::get_if<DepthMask>(&setting.place))
        bdef.z_drawing_mask =
            static_cast<int16_t>(on ? bdef.z_drawing_mask | mask->bit : bdef.z_drawing_mask & ~mask->bit);
    else
        bdef.*std::get<bool R::*>(setting.place) = on;
    update_bool_dispatcher(setting.controls, on, false);
    follow(setting.effects, false);
    // follow passes over this effect, so it is handled here.
    if (setting.effects & kChangesTips) show_brush_tips();
    // A switch can alter what brush_uses answers: turning off DrawDepth, for one, takes the depth
    // settings out of use.
    dim_brush_controls();
}

void turn_brush_switch(const BrushSwitch& setting, bool on) {
    set_brush_switch(setting, on);
    rec_short_parameter_change(setting.parameter, on);
}

// --- Expressions

std::span<const BrushExpression> brush_expressions() { return kExpressions; }

// The field counts from 1 and the pop-up from 0: item 0 is stored and recorded as 1. The field
// must be set before the loop, since whether a direction slider is of use depends on it.
void choose_brush_expression(const BrushExpression& setting, int16_t item) {
    bdef.*setting.field = static_cast<int8_t>(item + 1);
    for (const BrushSlider& slider : kSliders)
        if (slider.controls == setting.direction_controls)
            enable_disable_objects_in_updt_cat(brush_uses(slider.used_by), slider.controls, true);
    set_standard_store_level_procs();
    rec_short_parameter_change(setting.parameter, item + 1);
}

// --- All together

void draw_brush_preview(bool live) {
    update_void_dispatcher(UpdateCategory::View, live);
    UmbrEditArea::invalidateBrushGhost();
}

void update_brush_globals() {
    // Remembered because wet paint already in the pictures shows the fringe. Their buffers are
    // redrawn only if the new brush really changes it.
    const Fixed fringe = global_wet_fringe;
    for (const BrushSlider& slider : kSliders)
        if (comes_with_brush(slider)) fetch(slider);
    if (global_wet_fringe != fringe) inval_all_buffers();
    update_size_globals();
    update_media_globals();
    // fetch fills the globals without telling the engine, so the inbetweens and the depth are
    // handed over here, once all values are in.
    g_brush_inbetweens = bdef.ncubicintermediates;
    tell_engine_depth();
    set_pen_type();
    set_standard_store_level_procs();
    rendered_brush_update();
    inval_method_popup();
}

void dim_brush_controls() {
    // Works for any list whose entries have used_by and controls, which lets the small table below
    // share it with the three big ones.
    const auto dim = [](const auto& settings) {
        for (const auto& setting : settings)
            enable_disable_objects_in_updt_cat(brush_uses(setting.used_by), setting.controls, false);
    };
    dim(kSliders);
    dim(kSwitches);
    dim(kExpressions);
    // Controls that have no row in the tables but depend on the brush in the same way.
    constexpr struct {
        int16_t controls;
        BrushUse used_by;
    } kOthers[] = {{UpdateCategory::BrushDryout, BrushUse::Well},
                   {UpdateCategory::MinSpread, BrushUse::Airbrush},
                   {UpdateCategory::LiquidInkType, BrushUse::Volume},
                   {UpdateCategory::WindDirection, BrushUse::Water},
                   {UpdateCategory::WindDirectionIndicator, BrushUse::Water},
                   {UpdateCategory::ImpastoDepthMethod, BrushUse::DepthOfDabs},
                   {UpdateCategory::ColorVariabilityType, BrushUse::ColorVariabilityType}};
    constexpr int16_t kLoadSeveral = 2; // of the mixer's tools
    dim(kOthers);
    enable_choice(brush_uses(BrushUse::MixedColors), UpdateCategory::CurrentMixerTool, kLoadSeveral);
    enable_disable_clone_controls(brush_clones(), false);
    dim_type_controls();
}

void reset_interface() {
    update_brush_globals();
    show_brush_settings();
}

void show_brush_settings() {
    // Set before the first control is touched and held until the function returns, so it covers
    // the whole series of updates below.
    const ScopedValue stopped(stop_update, true);
    show_brush_method();
    display_brush_caution_icon();
    for (const BrushSlider& slider : kSliders)
        show(slider, false);
    for (const BrushSwitch& setting : kSwitches)
        update_bool_dispatcher(setting.controls, is_on(setting), false);
    // Fields count from 1, pop-up items from 0.
    for (const BrushExpression& setting : kExpressions)
        update_short_dispatcher(setting.controls, static_cast<int16_t>(bdef.*setting.field - 1), false);
    show_brush_size();
    show_brush_types();
    show_media_settings();
    show_color_variability_type();
    set_clone_sample(bdef.clone_sample);
    wind_direction_update_proc(false);
    update_void_dispatcher(UpdateCategory::CurrentColor, false);
    draw_brush_preview(false);
    // Comes after the values are shown, so that the controls are enabled or dimmed for the brush
    // as it now stands.
    dim_brush_controls();
    enable_disable_objects_in_updt_cat(false, UpdateCategory::BuiltBrush, false);
}

// --- Scripts

namespace {

// Returns false when the parameter could not be handled. In modes other than playing,
// handle_parameter does all the work and the brush stays as it is.
bool play_slider(int16_t parameter, int16_t mode, session_channel* channel, char** cursor) {
    const BrushSlider& slider = slider_of_parameter(parameter);
    Fixed value = 0;
    if (!handle_parameter(slider.script, &value, mode, channel, cursor)) return false;
    if (mode != kPlayMode) return true;
    set_brush_slider(slider, value);
    // set_brush_slider leaves recording and building to its caller. Here they follow directly,
    // without the release step of a drag.
    rec_long_parameter_change(parameter, value);
    if (slider.effects & kRebuilds) standard_build_test();
    return true;
}

bool play_switch(int16_t parameter, int16_t mode, session_channel* channel, char** cursor) {
    const BrushSwitch& setting = *std::ranges::find(kSwitches, parameter, &BrushSwitch::parameter);
    // turn_brush_switch records too, so a switch that is played needs no recording of its own
    // here.
    const auto change = [&](bool on) { turn_brush_switch(setting, on); };
    return handle_check_box(parameter, setting.label, change, mode, channel, cursor);
}

bool play_expression(int16_t parameter, int16_t mode, session_channel* channel, char** cursor) {
    const BrushExpression& setting = *std::ranges::find(kExpressions, parameter, &BrushExpression::parameter);
    int32_t driver = Animator::None;
    if (!handle_parameter({parameter, kNumber, {setting.menu, list_row::kPopup}}, &driver, mode, channel, cursor))
        return false;
    if (mode != kPlayMode) return true;
    // Scripts hold the number as the field does, from 1, while choose_brush_expression takes a
    // pop-up item and adds the 1 again: a recorded 3 becomes item 2 and is stored as 3.
    choose_brush_expression(setting, static_cast<int16_t>(driver - 1));
    update_short_dispatcher(setting.controls, static_cast<int16_t>(driver - 1), true);
    return true;
}

} // namespace

// Defines the script handler of one row, named proc_ and the row's name. The header and the last
// argument are not used.
#define HANDLER(name, play)                                                                                            \
    bool proc_##name(int16_t mode, session_channel* channel, token_header*, char** cursor, bool) {                     \
        return play(parameter_##name, mode, channel, cursor);                                                          \
    }
// The same .inc files that fill the tables are read again for the handlers, so each parameter
// passed to the play functions has its row, and their searches succeed.
#define SLIDER(name, ...) HANDLER(name, play_slider)
#define SWITCH(name, ...) HANDLER(name, play_switch)
#define EXPRESSION(name, ...) HANDLER(name, play_expression)
#include "Source/brushcontrols/BrushExpressions.inc"
#include "Source/brushcontrols/BrushSliders.inc"
#include "Source/brushcontrols/BrushSwitches.inc"

// Older scripts have one direction for all settings.
bool proc_v7_direction(int16_t mode, session_channel* channel, token_header*, char** cursor, bool) {
    // A share from 0 to 1, given as a percentage.
    constexpr parameter_field kDirection{parameter_v7_direction, kPercent, {27, list_row::kSlider}, 0, 1};
    Fixed value = 0;
    if (!handle_parameter(kDirection, &value, mode, channel, cursor)) return false;
    if (mode != kPlayMode) return true;
    for (const BrushSlider& slider : kSliders) {
        // Picks the direction sliders by number, so the parameters between these two bounds must
        // all be directions. A new one has to be numbered within them to be reached.
        if (slider.script.number < parameter_direction_angle_slider ||
            slider.script.number > parameter_direction_volume_slider)
            continue;
        set_brush_slider(slider, value);
        // Recorded under each slider's own parameter, so a recording made while an old script
        // plays holds the separate directions.
        rec_long_parameter_change(slider.script.number, value);
    }
    return true;
}
