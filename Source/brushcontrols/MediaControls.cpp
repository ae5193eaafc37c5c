/*
 * Looks after the media settings of the current brush that need converting between control and
 * definition: how soon its paint runs out, what impasto paints to and how, and the kind of liquid
 * ink, along with a minimum spread that lives in a global. Controls show logarithms and choices
 * from 0, while the definition holds a distance, a mask or numbers from 1. When another brush
 * becomes current, update_media_globals has to run before show_media_settings, which shows the
 * global taper.
 */
#include "Source/brushcontrols/MediaControls.h"

#include "RIPLib/Source/BrushEngine/EngineMath.h"
#include "RIPLib/Source/BrushEngine/PenType.h"
#include "Source/BrushLibrary/BrushDefinition.h"
#include "Source/BrushLibrary/MethodControls.h"
#include "Source/Palettes/UpdateCategories.h"
#include "Source/Scripting/Vocabulary.h"
#include "Source/brushcontrols/BrushSettings.h"
#include "Source/strokes/StrokeDriver.h"

Fixed global_resat_taper = kNeverRunsOut;
Fixed global_min_spread = 0;

// The taper is the natural logarithm of the distance in 16.16, so 2.0 stores a distance of about
// 7.39. At kNeverRunsOut only the switch goes off, and the stored distance stays as it was.
void set_resat_taper(Fixed taper) {
    global_resat_taper = taper;
    bdef.tapering_resat = taper != kNeverRunsOut;
    if (bdef.tapering_resat) bdef.resat_taper_dist = static_cast<float>(std::exp(taper / double{kFixedOne}));
    update_fixed_dispatcher(UpdateCategory::BrushDryout, taper, false);
}

void set_min_spread(Fixed spread) {
    global_min_spread = spread;
    update_fixed_dispatcher(UpdateCategory::MinSpread, spread, false);
}

void update_media_globals() {
    // The way back from set_resat_taper. A brush that doesn't taper gets the end value, whatever
    // distance it still holds.
    global_resat_taper = bdef.tapering_resat ? FixLog(to_fixed(bdef.resat_taper_dist)) : kNeverRunsOut;
}

void show_media_settings() {
    // Sets the spread to what it already is, just to refresh its control.
    set_min_spread(global_min_spread);
    update_fixed_dispatcher(UpdateCategory::BrushDryout, global_resat_taper, false);
    update_short_dispatcher(UpdateCategory::ImpastoDrawTo, draw_to_valueproc(), false);
    update_short_dispatcher(UpdateCategory::ImpastoDepthMethod, static_cast<int16_t>(bdef.z_drawing_type - 1), false);
    update_short_dispatcher(UpdateCategory::LiquidInkType, static_cast<int16_t>(bdef.liquid_ink_type - 1), false);
}

// --- Impasto

namespace {

constexpr int16_t kColourAndDepth = DepthDrawingMask::DrawColor | DepthDrawingMask::DrawDepth;

// To be called once the mask or the method is in the definition, as the controls are refreshed
// from there.
void depth_changed() {
    set_pen_type();
    show_media_settings();
    dim_brush_controls();
}

} // namespace

int16_t draw_to_valueproc() {
    // Other bits of the mask don't count here. A mask with neither plane shows as colour alone, 0.
    const int planes = bdef.z_drawing_mask & kColourAndDepth;
    return planes == kColourAndDepth ? 2 : planes == DepthDrawingMask::DrawDepth ? 1 : 0;
}

void draw_to_changeproc(int16_t choice) {
    constexpr int16_t kPlanes[] = {DepthDrawingMask::DrawColor, DepthDrawingMask::DrawDepth, kColourAndDepth};
    // Exchanges the two plane bits and keeps the rest of the mask. The clamp keeps the index
    // inside the table: a choice of 5 is taken as 2, both planes.
    bdef.z_drawing_mask =
        static_cast<int16_t>((bdef.z_drawing_mask & ~kColourAndDepth) | kPlanes[std::clamp<int>(choice, 0, 2)]);
    depth_changed();
    // The whole mask is recorded, not the menu choice, and play_depth_word writes it back as it
    // is.
    rec_short_parameter_change(parameter_draw_to_popup, bdef.z_drawing_mask);
}

bool brush_can_lay_depth() {
    // Wet paint rules out depth only where dabs aren't computed; liquid ink and water colour rule
    // it out for both.
    return !bdef.is_liquid_ink_brush() && !bdef.is_water_color_brush() && (!bdef.wet || bdef.is_computed_brush());
}

void impasto_drawto_popup_check() {
    // A brush that already paints colour alone is passed over, so nothing needless is recorded.
    if (!brush_can_lay_depth() && draw_to_valueproc() != 0) draw_to_changeproc(0);
}

void depth_method_changeproc(int16_t choice) {
    bdef.z_drawing_type = static_cast<int16_t>(choice + 1);
    depth_changed();
    rec_short_parameter_change(parameter_depth_method_popup, bdef.z_drawing_type);
}

// --- Liquid ink

void set_liquid_ink_type(int16_t choice) {
    bdef.liquid_ink_type = static_cast<int16_t>(choice + 1);
    show_media_settings();
    inval_method_popup();
    // Recorded as counted from 0, unlike the depth method, because playback comes back through
    // this function and adds the 1 again.
    rec_short_parameter_change(parameter_liquid_ink_type, choice);
    display_brush_caution_icon();
}

// --- Scripts

bool proc_resat_taper_slider(int16_t mode, session_channel* channel, token_header*, char** cursor, bool) {
    // The upper limit of 10 equals kNeverRunsOut, so a script can also ask for paint that doesn't
    // run out.
    constexpr parameter_field kField{parameter_resat_taper_slider, kReal, {29, list_row::kSlider, 9}, 0, 10};
    Fixed taper = 0;
    if (!handle_parameter(kField, &taper, mode, channel, cursor)) return false;
    if (mode != kPlayMode) return true;
    set_resat_taper(taper);
    rec_long_parameter_change(parameter_resat_taper_slider, taper);
    return true;
}

bool proc_min_spread_slider(int16_t mode, session_channel* channel, token_header*, char** cursor, bool) {
    constexpr parameter_field kField{parameter_min_spread_slider, kPercent, {27, list_row::kSlider}, 0, 1};
    Fixed spread = 0;
    if (!handle_parameter(kField, &spread, mode, channel, cursor)) return false;
    if (mode != kPlayMode) return true;
    // The setter records nothing itself, so the handler does that next.
    set_min_spread(spread);
    rec_long_parameter_change(parameter_min_spread_slider, spread);
    return true;
}

namespace {

constexpr int16_t kDrawToMenu = 172, kDepthMethodMenu = 2146;

// The word in a script is already what the definition stores, so it goes into the field without
// the conversion a menu choice needs. A depth method chosen as 1 is recorded as 2, and 2 is stored
// again when played.
bool play_depth_word(int16_t parameter, int16_t menu, int16_t BrushDefinitionRecord::*field, int16_t mode,
                     session_channel* channel, char** cursor) {
    int32_t word = 0;
    if (!handle_parameter({parameter, kNumber, {menu, list_row::kPopup}}, &word, mode, channel, cursor)) return false;
    if (mode != kPlayMode) return true;
    bdef.*field = static_cast<int16_t>(word);
    depth_changed();
    rec_short_parameter_change(parameter, bdef.*field);
    return true;
}

} // namespace

bool proc_draw_to_popup(int16_t mode, session_channel* channel, token_header*, char** cursor, bool) {
    return play_depth_word(parameter_draw_to_popup, kDrawToMenu, &BrushDefinitionRecord::z_drawing_mask, mode, channel,
                           cursor);
}
bool proc_depth_method_popup(int16_t mode, session_channel* channel, token_header*, char** cursor, bool) {
    return play_depth_word(parameter_depth_method_popup, kDepthMethodMenu, &BrushDefinitionRecord::z_drawing_type, mode,
                           channel, cursor);
}

bool proc_liquid_ink_type(int16_t mode, session_channel* channel, token_header*, char** cursor, bool) {
    int32_t choice = 0;
    if (!handle_parameter({parameter_liquid_ink_type, kNumber, {487, list_row::kRadioButtons, 4}}, &choice, mode,
                          channel, cursor))
        return false;
    if (mode == kPlayMode) set_liquid_ink_type(static_cast<int16_t>(choice));
    return true;
}
