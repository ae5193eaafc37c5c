// The commands of the Effects menu.
#include "Source/ContentLibraries/CloneSettings.h"
#include "Source/Dialogs/Alerts.h"
#include "Source/Distortion/Focus.h"
#include "Source/Distortion/Woodcut.h"
#include "Source/Document/Picture.h"
#include "Source/DocumentView/ViewTokens.h"
#include "Source/Shell/Commands/CommandHandlers.h"
#include "Source/Shell/Commands/LastEffect.h"
#include "Source/Shell/MenuBar.h"
#include "Source/ToneEffects/AdjustSelected.h"
#include "Source/ToneEffects/ApplyLighting.h"
#include "Source/ToneEffects/ApplyScreen.h"
#include "Source/ToneEffects/ColourMask.h"
#include "Source/ToneEffects/CorrectColours.h"
#include "Source/ToneEffects/Equalize.h"
#include "Source/ToneEffects/Fade.h"
#include "Source/ToneEffects/GradientPainting.h"
#include "Source/ToneEffects/PlaceElements.h"
#include "Source/ToneEffects/Sketch.h"
#include "Source/ToneEffects/SurfaceTexture.h"
#include "Source/ToneEffects/TransferTables.h"
#include "Source/autopainting/ColourMatch.h"

// For effects that show in the picture itself, which tracing paper would hide. False when the user keeps it.
static bool tracing_paper_is_off() {
    if (!clone_source || !clone_tracing) return true;
    constexpr int16_t kTurnItOff = 81, kGoOn = 1;
    if (stop_alrt(kTurnItOff) != kGoOn) return false;
    toggle_tracing_paper(true);
    menu_update();
    return true;
}

void CMDBrightnessContrast(const CMDParams& params) {
    if (!params.mayRun || !tracing_paper_is_off()) return;
    bc_selection(false, nullptr, nullptr);
    set_last_effect(CMDBrightnessContrast);
}

void CMDColorCorrection(const CMDParams&) {
    if (!tracing_paper_is_off()) return;
    correct_colours();
    set_last_effect(CMDColorCorrection);
}

void CMDHueShift(const CMDParams&) {
    do_hue_shift(false);
    set_last_effect(CMDHueShift);
}

void CMDAdjustSelectedColors(const CMDParams&) {
    adjust_selected_colours(false);
    set_last_effect(CMDAdjustSelectedColors);
}

void CMDEqualize(const CMDParams&) {
    if (!tracing_paper_is_off()) return;
    eq_selection();
    set_last_effect(CMDEqualize);
}

void CMDApplyLighting(const CMDParams&) {
    do_lighting(false);
    set_last_effect(CMDApplyLighting);
}

void CMDApplySurfaceTexture(const CMDParams&) {
    do_surface_texture(false);
    set_last_effect(CMDApplySurfaceTexture);
}

void CMDApplyScreen(const CMDParams&) {
    do_apply_screen(false);
    set_last_effect(CMDApplyScreen);
}

void CMDPopArtFill(const CMDParams&) {
    do_pop_art_fill(false);
    set_last_effect(CMDPopArtFill);
}

void CMDPlaceElements(const CMDParams&) {
    place_elements();
    set_last_effect(CMDPlaceElements);
}

void CMDSketch(const CMDParams&) {
    do_sketch(false);
    set_last_effect(CMDSketch);
}

void CMDWoodcut(const CMDParams&) {
    do_woodcut(false);
    set_last_effect(CMDWoodcut);
}

void CMDSharpen(const CMDParams&) {
    do_image_processor(true, false);
    set_last_effect(CMDSharpen);
}

void CMDSoften(const CMDParams&) {
    do_image_processor(false, false);
    set_last_effect(CMDSoften);
}

void CMDAutoOstrelin(const CMDParams&) {
    do_auto_ostrelin();
    set_last_effect(CMDAutoOstrelin);
}

// It paints nothing, but counts as an effect.
void CMDAutoClone(const CMDParams& params) {
    if (params.mayRun) set_last_effect(CMDAutoClone);
}

void CMDMatchPalette(const CMDParams&) {
    do_match_color(false);
    set_last_effect(CMDMatchPalette);
}

void CMDFade(const CMDParams&) { do_fade(); }

void CMDColorMask(const CMDParams&) { generate_selective_color_mask(false, false); }
void CMDColorSelect(const CMDParams&) { generate_selective_color_mask(false, true); }
