#include "Source/CanvasOps/Layers/Collapse.h"
#include "Source/CanvasOps/Layers/LayerPixels.h"
#include "Source/Core/Utilities.h"
#include "Source/Document/LayerTree.h"
#include "Source/Document/Masks/LayerMasks.h"
#include "Source/Document/Outlines/PathPrimitives.h"
#include "Source/Document/Outlines/ShapeRaster.h"
#include "Source/Document/PictureCreation.h"
#include "Source/Document/Undo/UndoItems.h"
#include "Source/Shapes/ShapeEdit.h"
#include "Source/Shapes/ShapeSelections.h"

namespace {

layer* clear_layer_over(const shape& item) {
    Rect area = item.bounds;
    area.right = std::max<int16_t>(area.right, area.left + 1);
    area.bottom = std::max<int16_t>(area.bottom, area.top + 1);
    return make_layer_over(canvas::main_buffer, area);
}

layer* pass_into_floater(shape* item, bool stroke) {
    layer* made = clear_layer_over(*item);
    if (!made) return nullptr;
    made->method = stroke ? item->stroke_method() : item->fill_method();
    if (!tile_render_shape(item, made, stroke)) return dispose_picture(made), nullptr;
    if (frisket* outline = shape_to_frisket(item, stroke).release()) {
        translate_frisket(outline, fixed_pair(-made->offset_h * kFixedOne, -made->offset_v * kFixedOne));
        append_frisket(made->friskets, outline);
    }
    return made;
}

} // namespace

bool rasterize_shape_into_floaters(shape* item, layer** fill, layer** stroke) {
    *fill = *stroke = nullptr;
    if (!item->is_visible() || item->n_points == 1) return false;
    shape_bounds(item);
    if (item->is_filled() && !(*fill = pass_into_floater(item, false))) return false;
    if (!item->is_stroked() || item->stroke_width <= 0 || (*stroke = pass_into_floater(item, true))) return true;
    dispose_picture(std::exchange(*fill, nullptr));
    return false;
}

void dispose_raster_copies(shape& item) {
    dispose_picture_scrap(std::exchange(item.fill_layer, nullptr));
    dispose_picture_scrap(std::exchange(item.stroke_layer, nullptr));
}

void dispose_raster_copies(canvas* doc) {
    if (!doc) return;
    CruiserIterator items(&doc->children, false, true);
    while (cruiser* item = items.next_item())
        if (item->kind == CruiserKind::Shape) dispose_raster_copies(*static_cast<shape*>(item));
}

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
        insqueue(&both->children, fill);
        insqueue(fill, stroke);
        compute_group_rect(both);
        set_floating_picture(doc, both);
        if (layer* merged = collapse_group(both)) made = merged;
    }
    p32strcpy(made->name, item->name);
    made->TakePlaceOf(*item);
    // The shape keeps its own mask, for undo.
    if (item->layer_mask && copy_layer_mask(item, made)) {
        layer_mask_cover_oversize(made, doc->whole());
        merge_layer_mask(made);
    }
    add_undo_delete(item, nullptr);
    set_floating_picture(doc, made);
    return true;
}
