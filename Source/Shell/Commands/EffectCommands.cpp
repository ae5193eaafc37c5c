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
#include "Source/ToneEffects/ApplyLighting.h"
#include "Source/ToneEffects/ColourMask.h"
#include "Source/ToneEffects/Equalize.h"
#include "Source/ToneEffects/Fade.h"
#include "Source/ToneEffects/GradientPainting.h"
#include "Source/ToneEffects/Sketch.h"
#include "Source/ToneEffects/SurfaceTexture.h"
#include "Source/ToneEffects/TransferTables.h"
#include "Source/autopainting/ColourMatch.h"

void CMDBrightnessContrast(const CMDParams& params) {
    if (!params.mayRun) return;
    // Tracing paper would hide the preview.
    if (clone_source && clone_tracing) {
        constexpr int16_t kTurnItOff = 81, kGoOn = 1;
        if (stop_alrt(kTurnItOff) != kGoOn) return;
        clone_tracing = false;
        menu_update();
        if (canvas::main_buffer) canvas::main_buffer->Invalidate();
    }
    bc_selection(false, nullptr, nullptr);
    set_last_effect(CMDBrightnessContrast);
}

void CMDEqualize(const CMDParams&) {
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
