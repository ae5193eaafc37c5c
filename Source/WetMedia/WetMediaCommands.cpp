// The commands for layers of watercolour and ink, for wet paint, and for the light on thick paint.
#include "Source/BrushLibrary/BrushDefinition.h"
#include "Source/CanvasOps/Layers/LayerPanel.h"
#include "Source/Dialogs/Alerts.h"
#include "Source/Document/Picture.h"
#include "Source/Program/Commands/CommandHandlers.h"
#include "Source/WetMedia/Impasto.h"
#include "Source/WetMedia/LiquidInkLayer.h"
#include "Source/WetMedia/WatercolourLayer.h"
#include "Source/brushcontrols/WaterControls.h"

void CMDImpastoLighting(const CMDParams&) {
    if (canvas::main_buffer) impasto_dialog();
}

void CMDWetPaint(const CMDParams&) {
    if (!canvas::main_buffer) return;
    do_new_water_color_layer(false, true);
    leave_channel(canvas::main_buffer);
}
void CMDNewLiquidInkLayer(const CMDParams&) {
    if (!canvas::main_buffer) return;
    do_new_liquid_ink_layer(false, true);
    leave_channel(canvas::main_buffer);
}
void CMDLiftCanvasToWaterColorLayer(const CMDParams&) {
    if (canvas::main_buffer) load_background_into_water_color_layer(true);
}
void CMDWetEntireWaterColorLayer(const CMDParams&) {
    if (canvas::main_buffer) wet_entire_water_color_layer();
}
void CMDDryWaterColorLayer(const CMDParams&) {
    if (canvas::main_buffer) dry_water_color_layer();
}

// The paint spreads as far as the brush in hand says.
void CMDDiffuseDigitalWaterColor(const CMDParams&) {
    constexpr int16_t kBrushSpreadsNothing = 644;
    bdef.post_diffuse > 0 ? diffuse_wet_paint() : void(note_alert(kBrushSpreadsNothing));
}
