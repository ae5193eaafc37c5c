/*
 * Keeps the tiles of a document's mosaic in step with the picture and paints them back into it.
 * The list order is the painting order, so a later tile covers an earlier one. Whatever alters an
 * outline also renews the tile's bounds, because repainting skips tiles by them. Undo first
 * changes the list, the attributes or the grout, and only then repaints the area that it gathered
 * on the way.
 */
#include "Source/Distortion/Mosaic.h"

#include "Source/Document/Picture.h"
#include "Source/Document/Undo/UndoPool.h"
#include "Source/ToneEffects/EffectFrame.h"

namespace {

// Starts from nothing and takes in both outlines, so it has to run again after a change to either.
void find_bounds(mosaic_tile& tile) {
    tile.bounds.Nullify();
    for (const tile_boundary* boundary : {&tile.face, &tile.reach})
        for (const CFixedPoint2& point : *boundary)
            tile.bounds.AddPoint(point);
}

mosaic_tile* append_tile(queue& tiles, tile_boundary face, tile_boundary reach, uint32_t attribute) {
    auto* tile = new mosaic_tile{{}, {}, attribute, std::move(face), std::move(reach)};
    find_bounds(*tile);
    insqueue(tiles.prev, tile);
    return tile;
}

template <class Move>
void move_points(canvas& doc, Move move) {
    for (mosaic_tile* tile : listed<mosaic_tile>(doc.mosaic_tiles)) {
        std::ranges::transform(tile->face, tile->face.begin(), move);
        std::ranges::transform(tile->reach, tile->reach.begin(), move);
        find_bounds(*tile);
    }
}

// Counts the edges that cross the row to the right of the point; an odd number means inside. Using
// > at both ends counts a corner once where the outline passes through it, and skips level edges,
// which would divide by zero. An empty outline covers nothing.
bool covers(const tile_boundary& outline, double x, double y) {
    bool inside = false;
    for (size_t i = 0; i < outline.size(); ++i) {
        const CFixedPoint2 a = outline[i], b = outline[(i + 1) % outline.size()];
        if ((a.y > y) != (b.y > y) && x < a.x + (y - a.y) * (double(b.x) - a.x) / (double(b.y) - a.y)) inside = !inside;
    }
    return inside;
}

} // namespace

mosaic_tile* add_mosaic_tile(canvas& doc, tile_boundary face, tile_boundary reach, uint32_t attribute) {
    return append_tile(doc.mosaic_tiles, std::move(face), std::move(reach), attribute);
}

void copy_mosaic(canvas* doc, queue* tiles, queue* attributes) {
    for (const mosaic_tile* tile : listed<mosaic_tile>(doc->mosaic_tiles))
        append_tile(*tiles, tile->face, tile->reach, tile->attribute);
    // The record's attribute is copied, but not its link to a tile.
    for (const mosaic_record* record : listed<mosaic_record>(doc->mosaic_attributes))
        insqueue(attributes->prev, new mosaic_record{.attribute = record->attribute});
}

void translate_mosaic_tiles(canvas* doc, int dh, int dv) {
    move_points(*doc, [=](CFixedPoint2 p) { return p + CFixedVector2(dh * kFixedOne, dv * kFixedOne); });
}

void resize_mosaic_tiles(canvas* doc, int old_height, int old_width, int new_height, int new_width) {
    // Multiplying first, in 64 bits, keeps the fraction without overflow: from width 100 to 150, a
    // point at 10 pixels (655360) becomes 98304000 / 100 = 983040, or 15 pixels. The old size must
    // not be 0.
    const auto scaled = [](int64_t place, int from, int to) { return static_cast<Fixed>(place * to / from); };
    move_points(*doc, [&](CFixedPoint2 p) {
        return CFixedPoint2(scaled(p.x, old_width, new_width), scaled(p.y, old_height, new_height));
    });
}

void rerender_mosaic_rect(canvas& doc, const CBounds& area) {
    if (area.Null()) return;
    CRect touched;
    area.ConvertToRect(touched);
    touched.Intersect({0, 0, doc.height, doc.width});
    EffectPass pass{&doc, &doc};
    touched.TGet(pass.area);
    if (EmptyRect(&pass.area)) return;
    change_rows(pass, {}, [&](int row, std::span<uint32_t> pixels) {
        for (uint32_t& pixel : pixels)
            pixel = with_colour(pixel, doc.paper_color);
        // Pixels are tested at their centres, hence the halves here and in x.
        const double y = (row + 0.5) * kFixedOne;
        for (const mosaic_tile* tile : listed<mosaic_tile>(doc.mosaic_tiles)) {
            if (y < tile->bounds.min_y || y > tile->bounds.max_y) continue;
            for (int x = std::max(touched.left, tile->bounds.min_x >> 16);
                 x < touched.right && x <= tile->bounds.max_x >> 16; ++x)
                if (uint32_t& pixel = pixels[x - touched.left]; covers(tile->face, (x + 0.5) * kFixedOne, y))
                    pixel = with_colour(pixel, tile->attribute);
        }
    });
    inval_picture_rect(&doc, &pass.area);
}

void restore_mosaic(undo_stack_entry& step) {
    canvas& doc = *step.canvas;
    CBounds changed;
    changed.Nullify();
    std::vector<mosaic_record*> records;
    for (mosaic_record* record :
         listed<mosaic_record>(step.kind == kUndoTilesColored ? step.mosaic_attributes : step.mosaic_tiles))
        records.push_back(record);
    // Tiles go back in the reverse of the order they left in. If B and C left the list A B C in
    // turn, both noted A as predecessor; C returns first, then B slips in between.
    if (step.kind != kUndoTilesLaid) std::ranges::reverse(records);
    for (mosaic_record* record : records) {
        mosaic_tile* tile = record->tile;
        changed.Add(tile->bounds);
        // A tile out of the list belongs to its record, one in the list to the document.
        record->owns_tile = step.kind == kUndoTilesLaid;
        if (step.kind == kUndoTilesColored) {
            std::swap(tile->attribute, record->attribute);
        } else if (record->owns_tile) {
            record->predecessor = tile->prev;
            remqueue(tile);
        } else {
            insqueue(record->predecessor, tile);
        }
    }
    if (step.kind == kUndoGrout) {
        doc.paper_color = std::exchange(step.grout_color, doc.paper_color);
        // Grout can show anywhere, so the whole page is repainted.
        changed = {0, 0, doc.width * kFixedOne, doc.height * kFixedOne};
    }
    rerender_mosaic_rect(doc, changed);
}
