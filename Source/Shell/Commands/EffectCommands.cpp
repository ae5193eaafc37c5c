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
    // Both are needed for tracing paper to show: a clone source and tracing switched on. Otherwise
    // nothing is asked.
    if (!clone_source || !clone_tracing) return true;
    constexpr int16_t kTurnItOff = 81, kGoOn = 1;
    // Any answer but button 1 leaves the paper on, and the calling command then gives up before
    // its effect.
    if (stop_alrt(kTurnItOff) != kGoOn) return false;
    toggle_tracing_paper(true);
    menu_update();
    return true;
}

void CMDBrightnessContrast(const CMDParams& params) {
    // mayRun is tested first, so a command that may not run does not bring up the question about
    // tracing paper.
    if (!params.mayRun || !tracing_paper_is_off()) return;
    bc_selection(false, nullptr, nullptr);
    // Records this command and not bc_selection, so that running it again passes through the same
    // checks.
    set_last_effect(CMDBrightnessContrast);
}

void CMDColorCorrection(const CMDParams&) {
    if (!tracing_paper_is_off()) return;
    correct_colours();
    set_last_effect(CMDColorCorrection);
}

void CMDEqualize(const CMDParams&) {
    // A refusal returns before set_last_effect, so the effect recorded earlier stays.
    if (!tracing_paper_is_off()) return;
    eq_selection();
    set_last_effect(CMDEqualize);
}

// The others do nothing but run their effect.
#define EFFECT_COMMAND(name, effect)                                                                                   \
    void CMD##name(const CMDParams&) {                                                                                 \
        effect;                                                                                                        \
        set_last_effect(CMD##name);                                                                                    \
    }
// This line becomes CMDHueShift, which calls do_hue_shift(false) and then
// set_last_effect(CMDHueShift). None of these asks about tracing paper or looks at mayRun.
EFFECT_COMMAND(HueShift, do_hue_shift(false))
EFFECT_COMMAND(AdjustSelectedColors, adjust_selected_colours(false))
EFFECT_COMMAND(ApplyLighting, do_lighting(false))
EFFECT_COMMAND(ApplySurfaceTexture, do_surface_texture(false))
EFFECT_COMMAND(ApplyScreen, do_apply_screen(false))
EFFECT_COMMAND(PopArtFill, do_pop_art_fill(false))
EFFECT_COMMAND(PlaceElements, place_elements())
EFFECT_COMMAND(Sketch, do_sketch(false))
EFFECT_COMMAND(Woodcut, do_woodcut(false))
EFFECT_COMMAND(Sharpen, do_image_processor(true, false))
EFFECT_COMMAND(Soften, do_image_processor(false, false))
EFFECT_COMMAND(AutoOstrelin, do_auto_ostrelin())
EFFECT_COMMAND(MatchPalette, do_match_color(false))

// It paints nothing, but counts as an effect.
void CMDAutoClone(const CMDParams& params) {
    // Without mayRun the last effect stays what it was.
    if (params.mayRun) set_last_effect(CMDAutoClone);
}

// Does not record itself, so fading leaves the last effect as it was.
void CMDFade(const CMDParams&) { do_fade(); }

// The two differ only in the second argument, which is true for the selection. Neither counts as
// the last effect.
void CMDColorMask(const CMDParams&) { generate_selective_color_mask(false, false); }
void CMDColorSelect(const CMDParams&) { generate_selective_color_mask(false, true); }
