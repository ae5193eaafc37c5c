// Clearing the canvas to the colour of its paper.
#include "Source/CanvasOps/Layers/LayerHints.h"
#include "Source/Document/DigitalWet.h"
#include "Source/Document/Masks/Channels.h"
#include "Source/Document/Picture.h"
#include "Source/Document/PicturePixels.h"
#include "Source/Document/Undo/UndoPool.h"
#include "Source/Document/Undo/UndoStep.h"
#include "Source/DocumentView/EditArea.h"
#include "Source/Program/Commands/CommandHandlers.h"
#include "Source/Scripting/Recording.h"
#include "Source/Scripting/Vocabulary.h"
#include "Source/Selections/Masks/ChannelList.h"
#include "Source/Selections/SelectionCommands.h"
#include "Source/Shapes/PathStrings.h"
#include "Source/VuvudAzo/BLWindow.h"
#include "Source/brushcontrols/WaterControls.h"

namespace {

// Scripts have no word for it: they select all of the canvas and delete that, two steps of undo.
void rec_canvas_clear(canvas& doc) {
    const mask_entry* chosen = doc.get_selected_mask();
    const bool on_channel = chosen && chosen->kind == MaskKind::DocumentChannel;
    if (on_channel) rec_select_mask(*get_nth_mask(&doc, 0)); // or they would delete what is in the channel
    if (doc.current_layer) rec_deselect(false);
    rec_rect_selection(doc.whole(), SelectionStyle::replace);
    rec_token(token_backspace);
    if (doc.current_layer) rec_item_selection_path(false);
    if (on_channel || (chosen && chosen->kind == MaskKind::LayerMask)) rec_select_mask(*chosen);
    if (open_undo_step) open_undo_step->commands = 2;
}

} // namespace

void CMDClearCurrentCanvas(const CMDParams&) {
    canvas* doc = canvas::main_buffer;
    if (!doc) return;
    const UmbrEditArea* area = doc->GetEditArea();
    if (area && area->vuvudAzoHandler) return area->vuvudAzoHandler->clearScratchPad();
    constexpr int16_t kClear = 41;
    const Rect all = doc->whole();
    save_for_undo(doc, &all, kClear);
    remove_selection_with_undo(doc); // all of it is cleared
    if (doc->digital_wet) DigitalWet::DryAll(doc, global_wet_fringe);
    fill_picture_rect(doc, &all, doc->paper_color, false, false);
    rec_canvas_clear(*doc);
    done_with_undo();
    doc->dirty = true;
    doc->Invalidate();
    tell_if_hidden(doc);
}
