// Commands for files, editing, the selection, layers, masks and the canvas.
#include "Source/CanvasOps/Layers/FloatingLayers.h"
#include "Source/CanvasOps/Layers/LayerPanel.h"
#include "Source/CanvasOps/UndoCommands.h"
#include "Source/Colour/ColourState.h"
#include "Source/Colour/ColourTokens.h"
#include "Source/Colour/Mixer/MixerCommands.h"
#include "Source/Dialogs/Hints.h"
#include "Source/Document/Picture.h"
#include "Source/Document/Undo/UndoPool.h"
#include "Source/Program/Commands/CommandHandlers.h"
#include "Source/Shapes/PenTool.h"

void CMDUndo(const CMDParams&) {
    constexpr int16_t kMixerStays = 219;
    // What the step was and which layer was current are noted first, because undoing changes both;
    // the step's entry is not read afterwards.
    const bool meant_mixer = mixed_last();
    canvas* doc = canvas::main_buffer;
    const cruiser* left = doc ? doc->current_layer : nullptr;
    const undo_stack_entry* step = doc ? newest_undo_step(doc) : nullptr;
    const bool was_on_mask = step && step->on_mask;
    undo(false);
    // When undoing a step on a mask has changed the current layer, the mask is chosen again, so
    // that work goes on there and not on the layer's picture.
    if (was_on_mask && doc->current_layer != left) choose_mask(doc, true);
    if (meant_mixer) show_hint_once(kMixerStays);
}
void CMDRedo(const CMDParams&) { redo(); }

void CMDNewLayer(const CMDParams&) {
    drop_single_point(nullptr);
    do_new_floater(false, true, 0xFF000000);
    if (canvas::main_buffer) leave_channel(canvas::main_buffer);
}

void CMDSetPaperColor(const CMDParams&) {
    constexpr int16_t kSeenWhereErased = 303;
    if (!canvas::main_buffer) return;
    // The current main colour becomes the paper's, and the hint follows only when there is a
    // picture to change.
    set_paper_color(fore_rgb_color);
    show_hint_once(kSeenWhereErased);
}
