/*
 * Decides which items have to be treated as pixels and makes raster copies of shapes for the time
 * being. Marking sets kCruiserRaster on items, and rasterize_shape_list reads that flag when only
 * needed shapes are wanted, so marking has to come first. The copies hang on the shape as
 * fill_layer and stroke_layer, and the shape stays in the list.
 */
#include "Source/Shapes/TemporaryRasters.h"

#include "Source/Dialogs/Alerts.h"
#include "Source/Document/Compositing/LayerStack.h"
#include "Source/Document/LayerTree.h"
#include "Source/Document/Outlines/Shape.h"
#include "Source/Document/Outlines/ShapeRaster.h"
#include "Source/Document/PictureCreation.h"
#include "Source/Selections/Paths/SelectionPath.h"
#include "Source/Text/TextLayer.h"

#include <algorithm>
#include <utility>
#include <vector>

namespace {

bool is_vector(const cruiser* item) { return item->kind == CruiserKind::Shape || item->kind == CruiserKind::Text; }

bool vector_needs_raster(cruiser* item, const std::vector<Rect>& pixels_above) {
    if (cruiser_has_transparency(item) || mask_in_force(item)) return true;
    if (item->kind == CruiserKind::Text) {
        const CText* text = static_cast<const text_cruiser*>(item)->text;
        if (text && (text->IsBlurred() || text->HasShapelessShadow())) return true;
    }
    // Touching the bounds of any pixels higher up is enough, even where those pixels are clear.
    return std::ranges::any_of(pixels_above, [&](const Rect& pixels) {
        Rect common;
        return SectRect(&pixels, &item->bounds, &common);
    });
}

// Only a fully opaque layer with method 0, no feather and a clipping path that has points can do
// without.
bool layer_needs_raster(const layer& item) {
    if (item.opacity < 65535 || item.method != 0 || item.feather) return true;
    for (const frisket* path : listed<const frisket>(item.friskets)) {
        if (path->has(frisket::kClipsPrint) && path->control_points.size() > 0) return false;
    }
    return true;
}

} // namespace

// Walks from the top down, so pixels_above holds just what lies over the present item. Marks can
// pass downwards: a text under a layer is marked, its own bounds join the list, and a shape under
// that text is then marked too. Groups and hidden shapes and texts count as unmarked.
int16_t mark_cruisers_needing_rasterization(picture* doc, bool release) {
    fafg_group(
        doc, [](cruiser* item) { item->flags &= ~kCruiserRaster; }, true);
    int unmarked = 0;
    std::vector<Rect> pixels_above; // outlines are printed over all pixels, so what lies under some becomes pixels too
    CruiserIterator walk(&doc->children, true, false);
    while (cruiser* item = walk.prev_item()) {
        bool needed = false;
        if (is_vector(item) && !item->is_hidden()) {
            if (release && item->kind == CruiserKind::Shape) dispose_raster_copies(*static_cast<shape*>(item));
            needed = vector_needs_raster(item, pixels_above);
        } else if (item->kind == CruiserKind::Layer) {
            needed = layer_needs_raster(*static_cast<layer*>(item));
        }
        if (needed)
            item->flags |= kCruiserRaster;
        else
            ++unmarked;
        // A layer counts as pixels whether marked or not; a shape or text only when marked.
        if (!item->is_hidden() && item->kind != CruiserKind::Group && (needed || !is_vector(item)))
            pixels_above.push_back(item->bounds);
    }
    return static_cast<int16_t>(unmarked);
}

int16_t rasterize_shape_list(picture* doc, bool needed_only, bool include_hidden) {
    int made = 0;
    bool told = false;
    CruiserIterator walk(&doc->children, false, true);
    while (cruiser* item = walk.next_item()) {
        if (item->kind != CruiserKind::Shape) continue;
        resume_mem_with_mainbuf();
        auto* s = static_cast<shape*>(item);
        if ((needed_only && !(s->flags & kCruiserRaster)) || (s->is_hidden() && !include_hidden) || !s->is_visible() ||
            s->n_points == 1)
            continue;
        layer *fill = nullptr, *stroke = nullptr;
        if (!rasterize_shape_into_floaters(s, &fill, &stroke)) {
            // One of the two layers may exist although the other failed, so both are disposed of.
            // The alert comes once per call, and the remaining shapes are still tried.
            dispose_picture_scrap(fill);
            dispose_picture_scrap(stroke);
            if (!std::exchange(told, true)) stop_alert(kNoMemoryMessage);
            continue;
        }
        // Older copies go only once the new ones exist, so a failure leaves them in place.
        dispose_raster_copies(*s);
        s->fill_layer = fill;
        s->stroke_layer = stroke;
        if (!needed_only) s->flags |= kCruiserRaster;
        // Counts layers, not shapes: one with both fill and stroke adds 2.
        made += (fill != nullptr) + (stroke != nullptr);
    }
    return static_cast<int16_t>(made);
}

int16_t rasterize_needed_shapes_temporary(picture* doc) { return rasterize_shape_list(doc, true, false); }
int16_t rasterize_all_shapes_temporary(picture* doc, bool include_hidden) {
    return rasterize_shape_list(doc, false, include_hidden);
}
// Releasing also marks afresh, so the result is the number of unmarked items, not of released
// copies.
int16_t release_all_shapes_temporary(picture* doc) { return mark_cruisers_needing_rasterization(doc, true); }

void convert_text_to_shapes_temporary(text_cruiser* text, cruiser_group* into) { text->text->GenerateShapes(into); }
