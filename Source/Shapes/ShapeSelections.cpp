/*
 * Turns closed shapes into the selection. convert_sel_proc gathers the marked shapes, opens one
 * step of undo, saves the old selection in it, and passes the shapes on to shape_to_selection,
 * which makes a path of each and takes the shape away. The first path replaces the selection and
 * later ones are added to it.
 */
#include "Source/Shapes/ShapeSelections.h"

#include "Source/Core/Utilities.h"
#include "Source/Dialogs/Alerts.h"
#include "Source/Document/Outlines/BezierPaths.h"
#include "Source/Document/Outlines/OutlineStroke.h"
#include "Source/Document/Outlines/PathPrimitives.h"
#include "Source/Document/Undo/UndoItems.h"
#include "Source/Document/Undo/UndoStep.h"
#include "Source/DocumentView/EditArea.h"
#include "Source/Scripting/TokenFields.h"
#include "Source/Scripting/Vocabulary.h"
#include "Source/Selections/FloaterPicking.h"
#include "Source/Selections/Paths/DrawingMode.h"
#include "Source/Shapes/ShapeEdit.h"

bool shape_to_selection(canvas* doc, shape* item, SelectionStyle style, bool keep_undo, bool record) {
    std::unique_ptr<frisket> path = shape_to_frisket(item, false);
    // Nothing has been changed up to here, so a failure leaves both shape and selection as they
    // were.
    if (!path) return false;
    inval_shape_with_wings(item);
    if (keep_undo) {
        add_undo_delete(item, nullptr);
    } else {
        remqueue(item);
        dispose_cruiser(item);
    }
    combine_with_selection(doc, std::move(path), style, record);
    return true;
}

void convert_sel_proc() {
    constexpr int16_t kSomeUnconverted = 541;
    UmbrEditArea* area = UmbrEditArea::GetCurrent();
    // Collected first, because converting removes shapes from the document that is being walked.
    std::vector<shape*> shapes;
    for_each_marked_shape([&](shape* item) { shapes.push_back(item); });
    // Shapes without points are dropped too, and also lead to the alert.
    const bool any_open = std::erase_if(shapes, [](const shape* item) { return item->is_open() || !item->n_points; });
    if (area && !shapes.empty()) {
        canvas* doc = area->GetCanvas();
        const RecordingPause pause;
        begin_item_edit(token_convert_sel);
        save_frisket_undo(doc);
        if (doc->selection_pixels) save_selected_bytes(doc);
        for (auto style = SelectionStyle::replace; shape * item : shapes)
            shape_to_selection(doc, item, std::exchange(style, SelectionStyle::add), true, false);
        deselect_all_floaters(doc);
        set_floating_picture(doc, nullptr);
        set_marquee_state(*area, true);
        frisket_draw_select(kDrawInside);
        layers_changed();
    }
    // Stands outside the block, where the pause has ended, so the command is recorded once.
    rec_token(token_convert_sel);
    if (any_open) stop_alert(kSomeUnconverted);
}

COMMAND_HANDLER(convert_sel, convert_sel_proc)
