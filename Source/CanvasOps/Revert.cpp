/*
 * Empties the current document in place and gives it a new colour plane when its size changes.
 * That plane is allocated before anything is thrown away. Then the steps of undo and redo go, then
 * what hangs on the document, and only then do the new plane and size take their place. The mask
 * list is started last.
 */
#include "Source/CanvasOps/Revert.h"

#include "RIPLib/Source/Raster/PixelWords.h"
#include "Source/Dialogs/Alerts.h"
#include "Source/Document/Masks/Channels.h"
#include "Source/Document/Outlines/PathPrimitives.h"
#include "Source/Document/PictureCreation.h"
#include "Source/Document/Undo/UndoPool.h"
#include "Source/DocumentView/Zoom.h"
#include "Source/Selections/Marquee.h"
#include "Source/Selections/SelectionCommands.h"
#include "Source/WetMedia/Impasto.h"

canvas* revert_picture(int16_t height, int16_t width, const FSSpec*, bool force) {
    canvas* doc = canvas::main_buffer;
    if (!doc) return nullptr;
    const bool resized = height != doc->height || width != doc->width;

    // The new plane comes first: without it the document stays as it is.
    picture_database fresh;
    if (resized && !new_pixels(fresh, doc, height, width, doc->paper_color | kTopBits)) {
        constexpr int16_t kNotReverted = 73;
        stop_alrt(kNotReverted);
        return nullptr;
    }

    for (queue* steps : {&doc->undo_queue, &doc->redo_queue})
        free_records<undo_stack_entry>(*steps, dispose_undo_stack_entry);
    // With the same size and no force, losing the steps of undo and redo is all that happens.
    if (!resized && !force) return doc;

    doc->selection_from_paths = false;
    free_frisket_queue(&doc->friskets);
    free_annotations(doc);
    set_floating_picture(doc, nullptr);
    free_records<cruiser>(doc->children, dispose_cruiser);
    dispose_mask_params(doc);
    do_selection_none(doc);
    cleanup_edges(doc);

    if (resized) {
        doc->color_plane = fresh;
        database_new_picture(doc->color_plane, doc);
        doc->height = height;
        doc->width = width;
        doc->bounds = doc->whole();
        // The impasto plane still has the old size, so it is made anew, after height and width are
        // set. A document without one gets none.
        if (doc->depth_plane.valid()) {
            doc->depth_plane.release();
            create_impasto_db(doc);
        }
        if (doc->edit_area) zoom_window(doc->zoom, doc->edit_area, nullptr);
    }
    start_mask_list(doc);
    return doc;
}
