/*
 * Gathers the 2 by 2 pixels around a place between pixels, so that a caller can blend them by the
 * fractions. The canvas is sampled first, then the visible items below the stop are combined onto
 * the same four pixels from the bottom up. Offsets are whole pixels and leave the fractions
 * unchanged, so those of the canvas serve for all items.
 */
#include "RIPLib/Source/Raster/LayerSampling.h"
#include "RIPLib/Source/Raster/PixelWords.h"
#include "Source/Document/Compositing/LayerCombine.h"
#include "Source/Document/Compositing/LayerStack.h"
#include "Source/Document/Compositing/Span.h"
#include "Source/Document/DigitalWet.h"
#include "Source/Document/DocumentHooks.h"
#include "Source/Document/EngineViews.h"
#include "Source/Document/LayerTree.h"
#include "Source/Document/Outlines/Shape.h"
#include "Source/Document/Outlines/ShapeRaster.h"
#include "Source/Document/PictureCreation.h"

namespace {

// The pixels around a place: two of a row, and the two below them.
struct Pairs {
    uint32_t upper[2] = {};
    uint32_t lower[2] = {};
    uint16_t fx = 0;
    uint16_t fy = 0;
};

Pairs sample(picture* p, PictureLayerType plane, Fixed x, Fixed y) {
    Pairs pairs;
    pb_get_tmap_neighborhood(view_picture(p), plane, x, y, pairs.upper, pairs.lower, pairs.fx, pairs.fy, nullptr, 0);
    return pairs;
}

Pairs sample_with_wet_paint(picture* p, Fixed x, Fixed y) {
    Pairs colors = sample(p, kColorPlane, x, y);
    if (!p->digital_wet) return colors;
    const Pairs wet = sample(p, kDigitalWetPlane, x, y);
    // Both samples were taken at the same place, so their pixels match one to one; the wet paint
    // goes into the colours two at a time.
    DigitalWet::ApplyWetPaint(*p, colors.upper, wet.upper, 2, document_hooks.settings().wet_fringe);
    DigitalWet::ApplyWetPaint(*p, colors.lower, wet.lower, 2, document_hooks.settings().wet_fringe);
    return colors;
}

void lay(layer* item, const layer_mask* mask, Fixed x, Fixed y, uint32_t* upper, uint32_t* lower) {
    const Fixed local_x = x - item->offset_h * kFixedOne, local_y = y - item->offset_v * kFixedOne;
    Pairs pairs = sample_with_wet_paint(item, local_x, local_y);
    if (mask) {
        // Pixel centres lie at halves, so the first of the two is found half a pixel back: x =
        // 10.25 gives 9.75 and thus column 9, with 10 as its neighbour. The mask is read in the
        // document, not in the layer.
        const Span first{false, (y - 0x8000) >> 16, (x - 0x8000) >> 16, 2};
        mask_span(*mask, first, pairs.upper);
        mask_span(*mask, first.moved(0, 1), pairs.lower);
    }
    float_combine_setup(item, false);
    const int column = (local_x + 32768) >> 16, row = (local_y + 32768) >> 16;
    combine_row(upper, pairs.upper, 2, column, row);
    combine_row(lower, pairs.lower, 2, column, row);
}

// Shapes are sampled from temporary copies, which are made when one is missing.
bool has_copies(shape* item) {
    // A stroke thinner than 1 doesn't count, and asks for no copy.
    const bool stroked = item->is_stroked() && item->stroke_width >= 1;
    if ((!item->is_filled() && !stroked) || item->n_points == 1) return false;
    if ((!item->is_filled() || item->fill_layer) && (!stroked || item->stroke_layer)) return true;
    layer *fill = nullptr, *stroke = nullptr;
    if (!rasterize_shape_into_floaters(item, &fill, &stroke)) {
        dispose_picture_scrap(fill);
        dispose_picture_scrap(stroke);
        return false;
    }
    // The shape takes over the new copies, and the old ones are disposed of. After a failure above
    // it keeps what it had.
    dispose_picture_scrap(std::exchange(item->fill_layer, fill));
    dispose_picture_scrap(std::exchange(item->stroke_layer, stroke));
    return true;
}

// A text is sampled from its flat picture, as everything under a mask of its own.
cruiser* sampled_item(cruiser* item) {
    if (item->kind != CruiserKind::Text) return drawn_item(item);
    // May give null; the casts in the loop below then fail, and the text is passed over.
    return item->GetCacheDirty() ? item->CreateLMCache() : item->GetCachedPicture();
}

bool covers(const Rect& bounds, Fixed x, Fixed y) {
    // Right and bottom are outside: with bounds from 10 to 20, x = 19.9 is covered and 20.0 is
    // not.
    return x >> 16 >= bounds.left && x >> 16 < bounds.right && y >> 16 >= bounds.top && y >> 16 < bounds.bottom;
}

} // namespace

void pb_get_tmap_comp_neighborhood_below_floater(canvas* doc, cruiser* stop, Fixed x, Fixed y, uint32_t* upper,
                                                 uint32_t* lower, uint16_t* fx, uint16_t* fy) {
    const Pairs page = doc->view_mask ? sample(doc, kColorPlane, x, y) : sample_with_wet_paint(doc, x, y);
    const auto seen = [doc](uint32_t pixel) {
        // Shows the top byte as grey: 0x80 becomes 0x808080.
        if (doc->view_mask) return (pixel >> 24) * 0x010101;
        return canvas_counts(*doc) ? pixel : with_top_byte(doc->paper_color, pixel >> 24);
    };
    for (int i = 0; i < 2; ++i) {
        upper[i] = seen(page.upper[i]);
        lower[i] = seen(page.lower[i]);
    }
    *fx = page.fx;
    *fy = page.fy;

    CruiserIterator items(&doc->children, false, true);
    for (cruiser* item; (item = items.next_item()) && item != stop;) {
        if (item->is_hidden() || !covers(item->bounds, x, y)) continue;
        cruiser* sampled = sampled_item(item);
        if (auto* s = dynamic_cast<shape*>(sampled)) {
            if (!has_copies(s)) continue;
            for (layer* copy : {s->fill_layer, s->stroke_layer})
                if (copy) lay(copy, nullptr, x, y, upper, lower);
        } else if (auto* pixels = dynamic_cast<layer*>(sampled)) {
            // The mask is that of the item, also when a flat picture was sampled for it.
            lay(pixels, mask_in_force(item), x, y, upper, lower);
        }
    }
}
