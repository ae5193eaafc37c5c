/*
 * Replaces a shape by pixels: its fill and stroke are rasterized, merged into one layer if there
 * are both, and put into the list beside the shape. Name, place and mask are taken over before the
 * shape is deleted, because they are read from it. Undo records are added here, but the step they
 * belong to is not begun here.
 */
#include "Source/Shapes/ShapesToLayers.h"

#include "Source/CanvasOps/Layers/Collapse.h"
#include "Source/CanvasOps/Layers/LayerPixels.h"
#include "Source/Core/Utilities.h"
#include "Source/Document/LayerTree.h"
#include "Source/Document/Masks/LayerMasks.h"
#include "Source/Document/Outlines/BezierPaths.h"
#include "Source/Document/Outlines/PathPrimitives.h"
#include "Source/Document/Outlines/ShapeRaster.h"
#include "Source/Document/PictureCreation.h"
#include "Source/Document/Undo/UndoItems.h"
#include "Source/Shapes/ShapeEdit.h"
#include "Source/Shapes/ShapeSelections.h"

bool shape_to_floater(shape* item) {
    canvas* doc = canvas::main_buffer;
    layer *fill = nullptr, *stroke = nullptr;
    if (!item) return false;
    if (item->n_points < 2 || !item->is_visible())
        fill = clear_layer_over(*item); // nothing of it can be seen
    else if (!rasterize_shape_into_floaters(item, &fill, &stroke))
        return false;
    if (!fill && !stroke) return false;
    inval_shape_with_wings(item);
    item->DestroyLMCache();
    cruiser_group* both = fill && stroke ? make_empty_cruiser_group() : nullptr;
    cruiser* made = both ? both : fill ? fill : stroke;
    insqueue(item, made);
    add_undo_insert(made, nullptr);
    if (both) {
        // The stroke is queued after the fill. If the group can't be collapsed, the group itself
        // takes the shape's place.
        insqueue(&both->children, fill);
        insqueue(fill, stroke);
        compute_group_rect(both);
        set_floating_picture(doc, both);
        if (layer* merged = collapse_group(both)) keep_glaze(*item, *merged), made = merged;
    }
    p32strcpy(made->name, item->name);
    made->TakePlaceOf(*item);
    // The shape keeps its own mask, for undo.
    if (item->layer_mask && copy_layer_mask(item, made)) {
        // The mask is extended to the whole document before it is merged into the pixels.
        layer_mask_cover_oversize(made, doc->whole());
        merge_layer_mask(made);
    }
    add_undo_delete(item, nullptr);
    set_floating_picture(doc, made);
    return true;
}
