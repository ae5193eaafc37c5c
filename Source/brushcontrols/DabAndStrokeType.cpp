/*
 * Changes what kind of brush the current one is: its dabs, strokes, colour source and tip. The
 * plain setters write the definition, refresh the controls and record the change, and scripts are
 * played through them. The painter's choices of dab type and source wrap those setters: they give
 * back what an earlier trial had altered, alter what would leave too little paint, and keep the
 * old values in before_trial under the keys of the brush. Engines of computed dabs and the shared
 * random seed are looked after towards the end.
 */
#include "Source/brushcontrols/DabAndStrokeType.h"

#include "RIPLib/Source/BrushEngine/DyeFlow.h"
#include "RIPLib/Source/StrokeBrushes/Brush.h"
#include "Source/BrushLibrary/BrushBuild.h"
#include "Source/BrushLibrary/BrushDefinition.h"
#include "Source/BrushLibrary/ContentPaths.h"
#include "Source/BrushLibrary/MethodControls.h"
#include "Source/BrushLibrary/VariantFiles.h"
#include "Source/Colour/ColourState.h"
#include "Source/ContentLibraries/CapturedDab.h"
#include "Source/Palettes/Controls/PopupsAndText.h"
#include "Source/Palettes/UpdateCategories.h"
#include "Source/Scripting/Vocabulary.h"
#include "Source/brushcontrols/BrushSettings.h"
#include "Source/brushcontrols/MediaControls.h"
#include "Source/brushcontrols/SizeOpacityGrain.h"
#include "Source/strokes/StrokeDriver.h"

namespace {

// The tips of oils follow the others.
constexpr int16_t kNoTip = 6;
// Gives the index in the tip menu, counted from Cusp. Deformable and digital oil brushes go by
// oil_profile, and the cap turns a profile six or more past Cusp into kNoTip.
int16_t shown_tip() {
    const BrushDefinition& b = bdef;
    if (b.is_deformable_brush() || b.is_digital_oil_brush())
        return static_cast<int16_t>(std::min(b.oil_profile - DabProfile::Cusp, int32_t{kNoTip}));
    if (b.dab_type == DabType::SinglePixel || b.is_computed_bristle_brush()) return kNoTip;
    return static_cast<int16_t>(b.profile - DabProfile::Cusp);
}
int16_t shown_oil_tip() {
    // A profile below SoftRound is no oil tip and would give a negative index, so it shows as
    // kNoTip.
    const bool oil_tip = brush_uses(BrushUse::OilTip) && bdef.oil_profile >= DabProfile::SoftRound;
    return oil_tip ? static_cast<int16_t>(bdef.oil_profile - DabProfile::SoftRound) : kNoTip;
}

// Relies on the order of the DabType values: whatever lies from LineAirbrush to Rendered counts as
// having a source.
bool has_source() { return bdef.dab_type >= DabType::LineAirbrush && bdef.dab_type <= DabType::Rendered; }

// Not every engine can paint from every source.
void suit_source_to_dab() {
    // The same limits as in the source menu of dim_type_controls, applied to a source that the
    // brush already has when its dab type changes. The correction goes through set_brush_source
    // and so is recorded too.
    if (bdef.dab_type == DabType::Projection && bdef.brush_source == BrushSource::PatternOpacity)
        set_brush_source(BrushSource::Pattern);
    if (bdef.dab_type == DabType::LineAirbrush && bdef.brush_source > BrushSource::Gradient)
        set_brush_source(BrushSource::Color);
}

// Sprayed as thinly as the paint of an airbrush, no drop would be high enough.
void let_ink_show() {
    constexpr float kLeast = 0.6f, kUsual = 1.2f, kMost = 5;
    // What counts is opacity times volume. Opacity 0.4 with volume 1 gives 0.4, below 0.6, so the
    // volume becomes 1.2 / 0.4 = 3; at opacity 0.1 the quotient 12 is cut to 5. Leaving at opacity
    // 0 also keeps the division below from dividing by zero.
    if (bdef.opacity <= 0 || bdef.opacity * bdef.volume >= kLeast) return;
    set_brush_slider(slider_of_parameter(parameter_volume_slider), to_fixed(std::min(kUsual / bdef.opacity, kMost)));
}

// A brush that was saved as another kind may hold nothing of what this one needs, and would leave no paint.
void suit_settings_to_kind() {
    constexpr struct {
        int16_t parameter;
        double usual;
    } kNeeded[] = {
        {parameter_flow_slider, 60},   {parameter_spread_slider, 0.5},         {parameter_feature_size_slider, 2},
        {parameter_njitter_slider, 8}, {parameter_contact_angle_slider, 1.75}, {parameter_bristle_scale_slider, 3}};
    // Only a setting that the brush uses and that is exactly 0 gets its usual value. The new dab
    // or stroke type must be in the definition before this runs, as brush_uses judges the current
    // brush.
    for (const auto& [parameter, usual] : kNeeded)
        if (const BrushSlider& slider = slider_of_parameter(parameter);
            brush_uses(slider.used_by) && *slider.value == 0)
            set_brush_slider(slider, to_fixed(usual));
    if (bdef.dab_type == DabType::LiquidInkAirbrush) let_ink_show();
}

// Finds the expression by the member it is stored in, so the field passed must be one that
// brush_expressions() lists. The control counts from one less than the animator value, hence the
// subtraction.
void choose_expression(int8_t BrushDefinitionRecord::*field, int8_t animator) {
    const BrushExpression& expression = *std::ranges::find(brush_expressions(), field, &BrushExpression::field);
    choose_brush_expression(expression, static_cast<int16_t>(animator - 1));
    update_short_dispatcher(expression.controls, static_cast<int16_t>(animator - 1), false);
}
// Setting and then releasing has the same effect as the slider: the value is shown, recorded and
// handed to the brush state.
void choose_opacity(Fixed opacity) {
    set_brush_opacity(opacity, false);
    brush_opacity_released();
}

using BrushKeys = std::pair<std::string, std::string>; // category and variant
BrushKeys current_brush() { return {CurrentBrushSelection::getCategoryKey(), CurrentBrushSelection::getVariantKey()}; }

// What brushes had before such a kind was tried, and have again with the next one.
struct SettingsBeforeTrial {
    // A value here, even None, says that the opacity has to follow the pressure again; empty says
    // that the animators are left alone.
    std::optional<int8_t> flow_animator; // while its opacity followed the pressure
    std::optional<Fixed> opacity;
};
// Lives in memory only, with one entry for each brush tried, so changing to another brush and back
// loses nothing. After a restart settings_as_stored rebuilds an entry from the variant file.
std::map<BrushKeys, SettingsBeforeTrial> before_trial;

constexpr float kThin = 0.5f; // an opacity at which a pattern hardly shows

bool is_ink(const BrushDefinition& brush) { return brush.dab_type == DabType::LiquidInkAirbrush; }
bool is_pattern(const BrushDefinition& brush) {
    return brush.dab_type == DabType::Rendered && brush.brush_source == BrushSource::PatternOpacity;
}

// Of a brush that was tried before the last start. One that is stored as ink itself may follow the pressure by its
// drops, in place of its opacity: what has none needs that again.
SettingsBeforeTrial settings_as_stored(const BrushDefinition& next) {
    // If the stored variant can't be opened, the current brush stands in for it; then no opacity
    // is found to give back, because both are the same kind.
    const BrushDefinition stored = open_base_variant_file(CurrentBrushSelection::keys()).value_or(bdef);
    SettingsBeforeTrial own;
    // Mirrors let_pattern_show: only an opacity below 0.5 would have been raised when the brush
    // became a pattern.
    if (is_pattern(bdef) && !is_pattern(stored) && stored.opacity < kThin) own.opacity = to_fixed(stored.opacity);
    const bool loses_drops = bdef.uses_airbrush_controls() && !next.uses_airbrush_controls();
    // A brush stored as ink shows by its flow animator that drops took the place of opacity, which
    // matters only if the next kind has no airbrush controls. Any other brush must be ink now and
    // have its opacity follow the pressure in the file.
    const bool followed = is_ink(stored) ? stored.flow_animator == Animator::Pressure && loses_drops
                                         : stored.opacity_animator == Animator::Pressure && is_ink(bdef);
    // thin_ink_by_drops leaves the flow animated in either case, so a flow animator of None means
    // that nothing was swapped.
    if (followed && bdef.flow_animator != Animator::None) own.flow_animator = stored.flow_animator;
    return own;
}

// Who restores the brush has its own settings back already, and may have changed them since.
void forget_restored_settings(const BrushDefinition& next) {
    // An entry holds only while the brush is still ink or a pattern. Once it is neither, the old
    // entry would bring back outdated values, so it is dropped and a new one is worked out from
    // the file.
    if (!is_ink(bdef) && !is_pattern(bdef)) before_trial.erase(current_brush());
    if (!before_trial.contains(current_brush())) before_trial[current_brush()] = settings_as_stored(next);
}

// Also one that had nothing to change.
void remember_trial() {
    // An empty entry is enough to keep settings_as_stored from being asked at the next choice.
    // try_emplace leaves an entry alone that thin_ink_by_drops or let_pattern_show has just
    // written.
    if (is_ink(bdef) || is_pattern(bdef)) before_trial.try_emplace(current_brush());
}

void give_back_settings() {
    // Taking the entry out of the map makes sure that its settings are given back only once.
    const auto kept = before_trial.extract(current_brush());
    if (!kept) return;
    const SettingsBeforeTrial& own = kept.mapped();
    // A setting goes back only while it still has the value the trial gave it. An opacity of 0.3
    // that was raised to 1 returns to 0.3, but if it has been moved to 0.8 since, it stays there.
    if (own.flow_animator && bdef.opacity_animator == Animator::None) {
        choose_expression(&BrushDefinitionRecord::opacity_animator, Animator::Pressure);
        if (own.flow_animator == Animator::None && bdef.flow_animator == Animator::Pressure)
            choose_expression(&BrushDefinitionRecord::flow_animator, Animator::None);
    }
    if (own.opacity && bdef.opacity == 1) choose_opacity(*own.opacity);
}

// By pressure, thinner ink would be none at all under a light hand: it has fewer drops instead.
void thin_ink_by_drops() {
    if (!is_ink(bdef) || bdef.opacity_animator != Animator::Pressure) return;
    // Noted before the changes below, because the flow animator may be replaced by them.
    before_trial[current_brush()] = {.flow_animator = bdef.flow_animator};
    choose_expression(&BrushDefinitionRecord::opacity_animator, Animator::None);
    // A flow that already follows something else keeps doing so.
    if (bdef.flow_animator == Animator::None)
        choose_expression(&BrushDefinitionRecord::flow_animator, Animator::Pressure);
}

// Where dabs build up thin paint, a ribbon lies only once, and a pattern takes most of that away.
void let_pattern_show() {
    if (!is_pattern(bdef) || bdef.opacity <= 0 || bdef.opacity >= kThin) return;
    // Read before choose_opacity overwrites it. A pattern at 0.3 is raised to 1 and 0.3 is
    // remembered; one at 0 or from 0.5 up is left as it is.
    const Fixed own = to_fixed(bdef.opacity);
    choose_opacity(kFixedOne);
    // Has to come after choose_opacity, whose release calls opacity_chosen and would clear the
    // value again.
    before_trial[current_brush()] = {.opacity = own};
}

void tip_changed() {
    draw_brush_preview(false);
    show_brush_tips();
    standard_build_test();
    if (bdef.is_deformable_brush()) set_up_new_brushes();
}

} // namespace

void set_dab_type(int16_t type) {
    const int32_t previous = bdef.dab_type;
    // Runs for the new type and, if that can't be built, once more for the previous one. The type
    // must be written first, since the source, the settings and the engine are all fitted to it
    // before the build is tested; a test result above 0 counts as failure.
    const auto take = [](int32_t dab_type) {
        bdef.dab_type = dab_type;
        if (bdef.is_computed_brush()) bdef.stroke_type = StrokeType::Single;
        suit_source_to_dab();
        suit_settings_to_kind();
        rendered_brush_update();
        return standard_build_test() <= 0;
    };
    const bool built = take(type);
    if (!built) take(previous);
    inval_method_popup();
    show_brush_types();
    draw_brush_preview(false);
    // The captured dab goes into the recording ahead of the type that paints with it.
    if (built && type == DabType::Captured) rec_captured_dab();
    if (built) rec_short_parameter_change(parameter_dab_type, type);
    display_brush_caution_icon();
}

void choose_dab_type(int16_t type) {
    // The next kind is judged on a copy, because forget_restored_settings compares it with the
    // brush as it still is.
    BrushDefinition next = bdef;
    next.dab_type = type;
    forget_restored_settings(next);
    give_back_settings(); // before the kind takes what it needs of them
    set_dab_type(type);
    // These look at the kind the brush has after set_dab_type, which is the previous one if the
    // new type couldn't be built. Run earlier, they would adjust settings for the wrong kind.
    thin_ink_by_drops();
    let_pattern_show();
    remember_trial();
}

void opacity_chosen() {
    // Clears the opacity alone, so a remembered flow animator survives. Where there is no entry
    // yet, this makes an empty one, as remember_trial would.
    if (is_pattern(bdef)) before_trial[current_brush()].opacity.reset();
}

void set_stroke_type(int16_t type) {
    bdef.stroke_type = bdef.is_computed_brush() ? int16_t{StrokeType::Single} : type; // a script may ask for more
    suit_settings_to_kind();
    standard_build_test();
    // Records the type that was stored, not the one asked for: a computed brush asked for Multi
    // leaves Single in the recording.
    rec_short_parameter_change(parameter_stroke_type, bdef.stroke_type);
    inval_method_popup();
    show_brush_types();
}

void set_brush_source(int16_t source) {
    bdef.brush_source = source;
    update_short_dispatcher(UpdateCategory::BrushSource, source, false);
    inval_method_popup();
    rec_short_parameter_change(parameter_brush_source, source);
    display_brush_caution_icon();
}

void choose_brush_source(int16_t source) {
    // The dab type stays the same here, so the brush serves as its own next one and counts as
    // losing no drops.
    forget_restored_settings(bdef);
    set_brush_source(source);
    // Must come before let_pattern_show, so that the opacity remembered there is the brush's own
    // and not the 1 of an earlier trial.
    give_back_settings();
    let_pattern_show();
    remember_trial();
}

void set_brush_tip(int32_t profile) {
    // Both profiles are set together; a later set_brush_oil_tip can part them again.
    bdef.profile = bdef.oil_profile = profile;
    tip_changed();
    rec_short_parameter_change(parameter_tip, static_cast<int16_t>(profile));
}

void set_brush_oil_tip(int32_t profile) {
    bdef.oil_profile = profile;
    tip_changed();
    rec_short_parameter_change(parameter_oil_tip, static_cast<int16_t>(profile));
}

void show_brush_types() {
    update_short_dispatcher(UpdateCategory::DabType, static_cast<int16_t>(bdef.dab_type), false);
    update_short_dispatcher(UpdateCategory::StrokeType, bdef.stroke_type, false);
    update_short_dispatcher(UpdateCategory::BrushSource, bdef.brush_source, false);
    show_brush_tips();
}

void show_brush_tips() {
    update_short_dispatcher(UpdateCategory::BrushTip, shown_tip(), false);
    update_short_dispatcher(UpdateCategory::OilTip, shown_oil_tip(), false);
}

void dim_type_controls() {
    // Computed dabs make single strokes only.
    enable_popup_items(UpdateCategory::DabType, [](int type) {
        // A blank record with only the type filled in answers whether such dabs are computed,
        // without touching the current brush.
        BrushDefinitionRecord brush;
        brush.dab_type = type;
        return bdef.stroke_type == StrokeType::Single || !brush.is_computed_brush();
    });
    enable_popup_items(UpdateCategory::StrokeType,
                       [](int type) { return type == StrokeType::Single || !bdef.is_computed_brush(); });
    enable_popup_items(UpdateCategory::BrushSource, [](int source) {
        if (bdef.dab_type == DabType::LineAirbrush) return source <= BrushSource::Gradient;
        return bdef.dab_type != DabType::Projection || source != BrushSource::PatternOpacity;
    });
    enable_popup_items(UpdateCategory::ImpastoDrawTo, [](int choice) { return choice == 0 || brush_can_lay_depth(); });
    enable_disable_objects_in_updt_cat(has_source(), UpdateCategory::BrushSource, false);
    enable_disable_objects_in_updt_cat(brush_uses(BrushUse::Tip), UpdateCategory::BrushTip, false);
    enable_disable_objects_in_updt_cat(brush_uses(BrushUse::OilTip), UpdateCategory::OilTip, false);
}

// --- The engines of computed dabs

void rendered_brush_update() {
    CBrushGlobals* globals = *glbUmbrane.fBrushGlobals;
    const int engine = EngineOfDabType(bdef.dab_type);
    // A dab type without an engine gives a negative number; the engine and colour chosen before
    // then stay in the globals.
    if (!globals || engine < 0) return;
    globals->current = (*glbUmbrane.fBrushes)[engine];
    globals->color = CPixel(fore_rgb_color);
    set_up_new_brushes();
}

void set_up_new_brushes() {
    const CBrushGlobals* globals = *glbUmbrane.fBrushGlobals;
    // Does nothing for dabs that aren't computed or while no engine is chosen, so callers needn't
    // check the kind of brush first.
    if (bdef.is_computed_brush() && globals && globals->current) globals->current->SetUp();
}

// The number drawn is set as the seed at once, so painting goes on from the very state that
// playback reaches by setting the recorded seed. Without a generator the result is 0 and nothing
// is seeded.
int32_t get_new_brush_seed() {
    CRandom* random = BrushChance();
    const int32_t seed = random ? random->Random() : 0;
    set_new_brush_seed(seed); // as playback does
    return seed;
}

void set_new_brush_seed(int32_t seed) {
    CRandom* random = BrushChance();
    if (!random) return;
    // The generator, the engines and the random buffer have to take the same seed together; with
    // one left out, a replayed stroke could differ from the recorded one.
    random->SetSeed(seed);
    ResetBrushEngines(seed);
    RandomBuffer::Reset(seed);
}

// --- Scripts

namespace {

// The common path of the handlers below. False says that the parameter couldn't be handled; the
// choice reaches the brush in play mode alone.
bool play_choice(const parameter_field& field, void (*choose)(int16_t), int16_t mode, session_channel* channel,
                 char** cursor) {
    int32_t choice = 0;
    if (!handle_parameter(field, &choice, mode, channel, cursor)) return false;
    if (mode == kPlayMode) choose(static_cast<int16_t>(choice));
    return true;
}

constexpr parameter_field radio_buttons(int16_t parameter, int16_t label) {
    return {parameter, kNumber, {label, list_row::kRadioButtons, 4}};
}
constexpr parameter_field tip_field(int16_t parameter) { return {parameter, kNumber, {50}, 0, 5}; }

} // namespace

bool proc_dab_type(int16_t mode, session_channel* channel, token_header*, char** cursor, bool) {
    return play_choice(radio_buttons(parameter_dab_type, 45), set_dab_type, mode, channel, cursor);
}
bool proc_stroke_type(int16_t mode, session_channel* channel, token_header*, char** cursor, bool) {
    return play_choice(radio_buttons(parameter_stroke_type, 41), set_stroke_type, mode, channel, cursor);
}
bool proc_brush_source(int16_t mode, session_channel* channel, token_header*, char** cursor, bool) {
    return play_choice(radio_buttons(parameter_brush_source, 45), set_brush_source, mode, channel, cursor);
}
bool proc_tip(int16_t mode, session_channel* channel, token_header*, char** cursor, bool) {
    // The tip setters take 32 bits while play_choice calls a function of an int16_t, hence the
    // small wrapper.
    return play_choice(
        tip_field(parameter_tip), [](int16_t profile) { set_brush_tip(profile); }, mode, channel, cursor);
}
bool proc_oil_tip(int16_t mode, session_channel* channel, token_header*, char** cursor, bool) {
    return play_choice(
        tip_field(parameter_oil_tip), [](int16_t profile) { set_brush_oil_tip(profile); }, mode, channel, cursor);
}
// Older scripts choose the kind of stroke by two check boxes.
bool proc_multi_check_box(int16_t mode, session_channel* channel, token_header*, char** cursor, bool) {
    // This box and the next write the same setting, so the one played last decides. Clearing
    // either gives single strokes, whichever kind was set before.
    return play_choice(
        {parameter_multi_check_box, kChecked, {17, list_row::kCheckBox}},
        [](int16_t on) { set_stroke_type(on ? StrokeType::Multi : StrokeType::Single); }, mode, channel, cursor);
}
bool proc_new_brush_model_check_box(int16_t mode, session_channel* channel, token_header*, char** cursor, bool) {
    return play_choice(
        {parameter_new_brush_model_check_box, kChecked, {16, list_row::kCheckBox}},
        [](int16_t on) { set_stroke_type(on ? StrokeType::Rake : StrokeType::Single); }, mode, channel, cursor);
}
