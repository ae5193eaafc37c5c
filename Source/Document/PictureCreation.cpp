/*
 * Creates documents and layers with their pixel planes, measures where those planes hold paint,
 * and keeps a floating layer's planes a fitting distance beyond the document. Measuring goes from
 * coarse to fine: tile bounds first, then rows and columns inside them. The results set a layer's
 * bounds and tell which outer tiles may go. Planes count from 0, and offset_h and offset_v lead
 * from there to the document. Several functions also depend on canvas::main_buffer, the active
 * document.
 */
#include "Source/Document/PictureCreation.h"

#include <algorithm>
#include <vector>

#include "Platform/Basics/Resources.h"
#include "RIPLib/Source/Raster/PixelWords.h"
#include "RIPLib/Source/Raster/RasterLibrary.h"
#include "RIPLib/Source/Raster/RowSpan.h"
#include "Source/Core/Rectangles.h"
#include "Source/Core/Utilities.h"
#include "Source/Dialogs/Alerts.h"
#include "Source/Dialogs/Cursors.h"
#include "Source/Dialogs/Progress.h"
#include "Source/Document/Compositing/LayerStack.h"
#include "Source/Document/Compositing/Span.h"
#include "Source/Document/DocumentFile.h"
#include "Source/Document/DocumentHooks.h"
#include "Source/Document/LayerTree.h"
#include "Source/Document/Masks/LayerMasks.h"
#include "Source/Document/Outlines/PathPrimitives.h"
#include "Source/Document/Thumbnails.h"
#include "Source/Document/Undo/UndoPool.h"
#include "Source/Document/Undo/UndoStep.h"

namespace {

constexpr int kMargin = 50; // of floating layers beyond the document, at least
// A margin of 49 that gains a tile of 240 ends at exactly this 289, so a side that has just grown
// is not wide enough to shrink again.
constexpr int kWidestMargin = kMargin + kTileSide - 1;
constexpr uint32_t kAllBits = 0xFFFFFFFF;

} // namespace

bool new_pixels(picture_database& db, picture* owner, int height, int width, uint32_t color) {
    return picture_database::new_database(db, owner, width, height, color, kPixelData, false, 0, 0) && db.valid();
}

canvas* make_picture(int16_t height, int16_t width, const FSSpec* file, uint32_t color, bool busy_cursor) {
    return make_picture_givendb(height, width, file, picture_database(), color, busy_cursor);
}

// A valid db becomes the colour plane, and color then serves for the paper colour alone. Its size
// is not compared with height and width, so the caller must pass matching ones.
canvas* make_picture_givendb(int16_t height, int16_t width, const FSSpec* file, picture_database db, uint32_t color,
                             bool busy_cursor) {
    if (height < 1 || width < 1 || height > kLargestSide || width > kLargestSide) return nullptr;
    if (busy_cursor) set_wait_cursor();

    auto* doc = new canvas;
    doc->height = height;
    doc->width = width;
    doc->bounds = doc->whole();
    if (db.valid()) {
        doc->color_plane = db;
        database_new_picture(doc->color_plane, doc);
    } else if (!new_pixels(doc->color_plane, doc, height, width, color)) {
        dispose_cruiser(doc);
        if (busy_cursor) set_arrow_cursor();
        return nullptr;
    }
    doc->is_document = true;

    doc->view_rect = {100, 100, 300, 300};
    doc->window_centre[0] = doc->window_centre[1] = 200 * kFixedOne;
    doc->picture_centre[0] = width * (kFixedOne / 2);
    doc->picture_centre[1] = height * (kFixedOne / 2);
    doc->zoom = kFixedOne;
    doc->matrix[0] = doc->matrix[3] = kFixedOne;
    doc->transforms.Init(doc->picture_centre, doc->window_centre, doc->zoom, doc->matrix);

    if (file) {
        p32strcpy(doc->name, file->name);
        doc->setFileName(file->name);
        setCanvasParentFromFSSpec(doc, file);
    }
    doc->selected = true;
    doc->display_values[0] = 256;
    doc->display_values[1] = 7;
    doc->paper_color = color & ~kTopBits;
    doc->resolution = 72;
    doc->units[1] = doc->units[2] = document_hooks.settings().units;
    doc->units[3] = 1;
    doc->rulers = std::make_unique<ruler_rec>();
    doc->guides = std::make_unique<guide_lists_rec>();
    start_mask_list(doc);
    doc->thumbnails = CreateThumbnailContainer(doc);
    return doc;
}

layer* make_picture_scrap(int16_t height, int16_t width, uint32_t color) {
    if (height < 1 || width < 1) return nullptr;
    return make_picture_scrap(new layer, height, width, color);
}

// A size below 1 returns null and leaves target alone. When memory for the pixels is missing,
// target itself is disposed of, and the caller must not touch it again.
layer* make_picture_scrap(layer* target, int16_t height, int16_t width, uint32_t color) {
    if (height < 1 || width < 1) return nullptr;
    WaitCursor wait;
    target->height = height;
    target->width = width;
    // The lists are set up before the pixels, because a failure there disposes of the target with
    // them.
    for (queue* list : {&target->friskets, &target->annotations, &target->children, &target->user_masks})
        initqueue(list);
    target->is_document = false;
    if (!new_pixels(target->color_plane, target, height, width, color)) {
        dispose_picture_scrap(target);
        return nullptr;
    }
    target->resolution = {72, {0, 2, 2, 1}};
    return target;
}

layer* make_floating_picture(canvas* doc, const Rect* r, uint32_t color) {
    if (!doc) return make_picture_scrap(r->bottom - r->top, r->right - r->left, color);

    // The planes enclose both the document and the rectangle. For a document 1000 wide and a
    // rectangle from 10 to 200, left is -50 and width is 1050 + 50 = 1100.
    const int top = std::min(r->top, doc->bounds.top) - kMargin, left = std::min(r->left, doc->bounds.left) - kMargin;
    const int height = std::max(r->bottom, doc->bounds.bottom) + kMargin - top;
    const int width = std::max(r->right, doc->bounds.right) + kMargin - left;
    // Sizes are rounded up to whole tiles below, which can add up to kTileSide - 1 and must still
    // fit into 16 bits.
    if (std::max(height, width) > INT16_MAX - kTileSide) return nullptr;

    layer* item = make_picture_scrap(static_cast<int16_t>(height), static_cast<int16_t>(width), color);
    if (!item) return nullptr;
    // The plane column of the rectangle's left edge: with a left of 10 the planes start at -50, so
    // it is 60; with -20 they start at -70, so it is 50. This counts on document bounds that start
    // at 0.
    item->origin_h = static_cast<int16_t>(std::max<int>(0, r->left) + kMargin);
    item->origin_v = static_cast<int16_t>(std::max<int>(0, r->top) + kMargin);
    item->floating = true;
    // Uses the last tiles to their ends: 1100 columns need five tiles of 240, so the width becomes
    // 1200. The extra lies right and below, so the origin stays valid.
    item->height = static_cast<int16_t>(item->color_plane->GetYTiles() * kTileSide);
    item->width = static_cast<int16_t>(item->color_plane->GetXTiles() * kTileSide);
    return item;
}

layer* make_layer_over(canvas* doc, const Rect& bounds, uint32_t fill) {
    layer* item = make_floating_picture(doc, &bounds, fill);
    if (!item) return nullptr;
    item->bounds = bounds;
    item->offset_h = static_cast<int16_t>(bounds.left - item->origin_h);
    item->offset_v = static_cast<int16_t>(bounds.top - item->origin_v);
    return item;
}

void database_new_picture(picture_database& db, picture* owner) {
    db.set_owner(owner);
    if (db.valid()) RIP_database_new_picture(db);
}

// The part of a row that differs from the plane's background. Only tiles with more than one colour are read.
static RowSpan content_of_row(IPictureDatabase& db, int y, int from, int to, uint32_t mask) {
    const int row = y / kTileSide;
    // The exclusive or leaves a bit wherever value and background disagree. With kTopBits as the
    // mask, another colour of equal transparency does not count.
    const auto difference = [mask, background = db.GetConstValue()](uint32_t value) {
        return (value ^ background) & mask;
    };
    RowSpan found;
    if (row >= db.GetYTiles()) return found;
    for (int column = from / kTileSide; column < db.GetXTiles() && column * kTileSide < to; ++column) {
        const int left = column * kTileSide, begin = std::max(from, left), end = std::min(to, left + kTileSide);
        const ITileControl& control = *db.GetTileControl(row * db.GetXTiles() + column);
        if (control.IsConstant()) {
            if (difference(control.GetConstValue())) found.Add({begin, end});
            continue;
        }
        const ITile* tile = db.load_tile(column, row, false, false);
        if (!tile) continue;
        // Taking off left lets cells be indexed by plane column. For y 250 and the tile at 240, x
        // 250 lands on 10 * 240 - 240 + 250 = 2410, row 10 and column 10 of the tile.
        const uint32_t* cells = tile->GetData() + y % kTileSide * kTileSide - left;
        // All of them first, without an end at a hit: so many are looked at in one step.
        uint32_t any = 0;
        for (int x = begin; x < end; ++x)
            any |= difference(cells[x]);
        if (!any) continue;
        RowSpan here{begin, end};
        // These two loops need no bounds check, because a nonzero any proves that some cell
        // between begin and end differs.
        while (!difference(cells[here.begin]))
            ++here.begin;
        while (!difference(cells[here.end - 1]))
            --here.end;
        found.Add(here);
    }
    return found;
}

// Cuts empty rows off the top and bottom, then finds the columns. r must not start above row 0,
// and it keeps its value when the result is false.
bool find_database_bounds(picture_database& db, Rect& r, uint32_t mask) {
    const auto content = [&](int y, int from, int to) { return content_of_row(*db, y, from, to, mask); };
    int top = r.top, bottom = r.bottom;
    while (top < bottom && content(top, r.left, r.right).count() == 0)
        ++top;
    if (top >= bottom) return false;
    // Row top is known to have content, so this stops there at the latest.
    while (content(bottom - 1, r.left, r.right).count() == 0)
        --bottom;
    // Columns already inside need no second look, so that full pictures cost little.
    RowSpan found = content(top, r.left, r.right);
    // If the top row gave 400 to 600 of 0 to 1000, the next row is read from 0 to 400 and from 600
    // to 1000. The loop ends early once the full width is reached.
    for (int y = top; y < bottom && (found.begin > r.left || found.end < r.right); ++y) {
        found.Add(content(y, r.left, found.begin));
        found.Add(content(y, found.end, r.right));
    }
    r = {static_cast<int16_t>(top), static_cast<int16_t>(found.begin), static_cast<int16_t>(bottom),
         static_cast<int16_t>(found.end)};
    return true;
}

// Reads rows of pixels rather than tiles, because the mask can hide pixels that the plane holds.
// out is left alone when nothing is visible.
bool compute_minimum_picture_bounds(picture* p, Rect* out, const layer_mask* mask) {
    if (canvas::main_buffer) inval_picture_rect(canvas::main_buffer, &p->bounds);
    const int width = p->width;
    std::vector<uint32_t> row(width);
    // Starts inside out, so the first row with a visible pixel sets all four sides. A bottom of 0
    // at the end means that no such row came.
    Rect found{INT16_MAX, INT16_MAX, 0, 0};
    for (int y = 0; y < p->height; ++y) {
        p->color_plane->pb_get(y, 0, width, row.data());
        if (mask) mask_span(*mask, {false, y + p->offset_v, p->offset_h, width}, row.data());
        const auto seen = [](uint32_t pixel) { return pixel < kTopBits; };
        const auto first = std::find_if(row.begin(), row.end(), seen);
        if (first == row.end()) continue;
        // base() gives one past the last visible pixel: with pixels 3 and 7 visible, first is 3
        // and last is 8.
        const auto last = std::find_if(row.rbegin(), row.rend(), seen).base();
        found.top = std::min<int16_t>(found.top, static_cast<int16_t>(y));
        found.bottom = static_cast<int16_t>(y + 1);
        found.left = std::min<int16_t>(found.left, static_cast<int16_t>(first - row.begin()));
        found.right = std::max<int16_t>(found.right, static_cast<int16_t>(last - row.begin()));
    }
    if (!found.bottom) return false;
    *out = offset_rect(found, p->offset_h, p->offset_v);
    return true;
}

// The results are tile indices, with bottom and right included, and are of no use after false. If
// there is no colour, the first of depth and digital wet that has content supplies the bounds.
bool find_layer_tile_bounds(picture* p, int& top, int& left, int& bottom, int& right) {
    const auto tiles_of = [&](picture_database& db, uint32_t mask) {
        return db.valid() && db->FindDatabaseTileBounds(top, left, bottom, right, mask);
    };
    if (!tiles_of(p->color_plane, kTopBits))
        return tiles_of(p->depth_plane, kAllBits) || tiles_of(p->digital_wet_plane, kAllBits);
    for (picture_database* db : {&p->depth_plane, &p->digital_wet_plane}) {
        int t, l, b, r;
        if (!db->valid() || !(*db)->FindDatabaseTileBounds(t, l, b, r, kAllBits)) continue;
        top = std::min(top, t);
        left = std::min(left, l);
        bottom = std::max(bottom, b);
        right = std::max(right, r);
    }
    return true;
}

bool has_content(const picture_database& db, uint32_t mask) {
    if (!db.valid()) return false;
    for (int y = 0; y < db->GetYTiles() * kTileSide; ++y)
        if (content_of_row(*db, y, 0, db->GetXTiles() * kTileSide, mask).count() > 0) return true;
    return false;
}

bool is_blank(const layer& item) {
    return !has_content(item.color_plane, kTopBits) && !has_content(item.depth_plane) &&
           !has_content(item.digital_wet_plane);
}

bool is_blank_page(const canvas& doc) {
    const auto empty = [](std::initializer_list<const queue*> lists) { return std::ranges::all_of(lists, emptyqueue); };
    if (doc.save_state || doc.embedded_clone_source || doc.wet_plane.valid() || doc.depth_plane.valid() ||
        doc.digital_wet_plane.valid() || doc.mosaic_plane.valid() ||
        !empty({&doc.children, &doc.user_masks, &doc.annotations, &doc.mosaic_tiles, &doc.redo_queue}) ||
        (doc.guides && !empty({&doc.guides->vertical_guides, &doc.guides->horizontal_guides})))
        return false;
    std::vector<uint32_t> row(doc.width);
    for (int y = 0; y < doc.height; ++y) {
        doc.color_plane->pb_get(y, 0, doc.width, row.data());
        // Leaves out the top byte, so a selection does not make the page count as used.
        if (std::ranges::any_of(row, [&](uint32_t pixel) { return (pixel ^ doc.paper_color) & 0xFFFFFF; }))
            return false;
    }
    return true;
}

Rect painted_part(layer& item) {
    Rect found;
    int top, left, bottom, right;
    if (!find_layer_tile_bounds(&item, top, left, bottom, right)) return found;
    // Tile indices include the last tile, while the rectangle excludes its end: columns 1 to 2
    // become 240 to 720.
    const Rect tiles{static_cast<int16_t>(top * kTileSide), static_cast<int16_t>(left * kTileSide),
                     static_cast<int16_t>((bottom + 1) * kTileSide), static_cast<int16_t>((right + 1) * kTileSide)};
    const auto unite = [&](picture_database& db, uint32_t mask) {
        Rect r = tiles;
        if (!db.valid() || !find_database_bounds(db, r, mask)) return false;
        UnionRect(&found, &r, &found);
        return true;
    };
    if (unite(item.color_plane, kTopBits)) {
        unite(item.depth_plane, kAllBits);
        unite(item.digital_wet_plane, kAllBits);
    } else if (!unite(item.depth_plane, kAllBits)) {
        unite(item.digital_wet_plane, kAllBits);
    }
    if (item.kind == CruiserKind::LiquidInk) unite(item.wet_plane, kAllBits); // colour waits there for ink
    return found;
}

void recompute_mask_bounds(layer* item, bool keep_mask) {
    if (!item || item->is_document || !item->has_pixels() || item->is_reference()) return;
    canvas* doc = canvas::main_buffer;
    const Rect page = doc ? doc->bounds : offset_rect(item->whole(), item->offset_h, item->offset_v);

    Rect found = painted_part(*item);
    // A layer without paint gets the part of the page that its planes cover. With an offset of
    // -50, a page of 0 to 1000 is 50 to 1050 in the planes, and the shift below turns it back.
    if (EmptyRect(&found)) {
        const Rect plane = item->whole(), here = offset_rect(page, -item->offset_h, -item->offset_v);
        SectRect(&here, &plane, &found);
    }
    OffsetRect(&found, item->offset_h, item->offset_v);
    item->being_painted = false;
    if (!(found == item->bounds)) {
        Rect changed;
        UnionRect(&found, &item->bounds, &changed);
        // Of narrower bounds only the marks around them tell, and a layer whose clear pixels show within them.
        const bool fills = shows_clear_pixels(*item);
        // A union unlike the old bounds means that the layer grew somewhere, and that part has to
        // be redrawn.
        const bool shows = changed != item->bounds || fills || document_hooks.marks_layers();
        item->bounds = found;
        if (doc && (item->selected || fills) && shows) inval_picture_rect(doc, &changed);
        cruiser* group = doc ? undo_outermost_enclosing_group(doc, item) : nullptr;
        if (group && group->kind == CruiserKind::Group) compute_group_rect(static_cast<cruiser_group*>(group));
    }
    if (!keep_mask) layer_mask_cover_oversize(item, page);
}

// Tiles that are taken away lose their pixels, so the caller must choose empty ones.
void add_layer_tiles(layer* item, int above, int before, int below, int after) {
    item->StopFlow();
    // Where the old planes lie within the new ones. It has to be computed before height and width
    // change, and KeepWaterInPlace needs it at the end.
    const Rect old_planes = offset_rect(item->whole(), before * kTileSide, above * kTileSide);
    for (picture_database* db :
         {&item->color_plane, &item->wet_plane, &item->digital_wet_plane, &item->mosaic_plane, &item->depth_plane})
        if (db->valid()) RIP_resize_database(*db, above, before, below, after);
    item->height = static_cast<int16_t>(item->height + (above + below) * kTileSide);
    item->width = static_cast<int16_t>(item->width + (before + after) * kTileSide);
    // Tiles added right or below move nothing. Those above or before shift the plane coordinates,
    // and the offset makes up for it: with one tile before, column 60 at offset -50 becomes column
    // 300 at -290, document column 10 both times.
    if (above || before) {
        const int dh = before * kTileSide, dv = above * kTileSide;
        item->offset_h = static_cast<int16_t>(item->offset_h - dh);
        item->offset_v = static_cast<int16_t>(item->offset_v - dv);
        item->origin_h = static_cast<int16_t>(item->origin_h + dh);
        item->origin_v = static_cast<int16_t>(item->origin_v + dv);
        // Friskets, annotations, pour seeds and selection bounds are kept in plane coordinates, so
        // they move along with the pixels.
        const Fixed by[2] = {dh * kFixedOne, dv * kFixedOne};
        translate_frisket_queue(&item->friskets, by);
        translate_annotations(item, static_cast<int16_t>(dh), static_cast<int16_t>(dv));
        for (poured_area& area : item->poured)
            area.seed = offset_point(area.seed, dh, dv);
        OffsetRect(&item->selection_bounds, dh, dv);
    }
    item->KeepWaterInPlace(old_planes);
}

// Takes the document's size as arguments instead of reading canvas::main_buffer. The bounds must
// be current, since the origin is derived from them.
void normalize_orphan_layer_border(layer* item, int doc_height, int doc_width) {
    if (!item || !item->floating || item->is_reference() || !item->has_pixels()) return;
    item->origin_h = item->bounds.left - item->offset_h;
    item->origin_v = item->bounds.top - item->offset_v;

    const int rows = item->color_plane->GetYTiles(), columns = item->color_plane->GetXTiles();
    Rect kept = painted_part(*item);
    // With everything kept, the counts of empty tiles below come out as 0, so a layer without
    // paint can gain tiles but not lose them.
    if (EmptyRect(&kept)) kept = item->whole();

    // Tiles to add, or with a minus to take away, on a side with this margin and so many empty tiles.
    const auto tiles_for = [](int margin, int empty) {
        // A margin of 10 gains one tile and ends at 250. A margin of 600 loses two and ends at
        // 120, or at 360 if a single tile is empty there.
        int tiles = 0;
        for (; margin < kMargin; margin += kTileSide)
            ++tiles;
        for (; margin > kWidestMargin && empty > 0; margin -= kTileSide, --empty)
            --tiles;
        return tiles;
    };
    const int above = tiles_for(-item->offset_v, kept.top / kTileSide);
    const int before = tiles_for(-item->offset_h, kept.left / kTileSide);
    // The second argument counts the tiles after the last painted one: five rows with paint down
    // to 500 have 5 - 1 - 499 / 240 = 2 empty.
    const int below = tiles_for(item->offset_v + item->height - doc_height, rows - 1 - (kept.bottom - 1) / kTileSide);
    const int after = tiles_for(item->offset_h + item->width - doc_width, columns - 1 - (kept.right - 1) / kTileSide);
    if (!above && !before && !below && !after) return;

    add_layer_tiles(item, above, before, below, after);
    const Rect planes = offset_rect(item->whole(), item->offset_h, item->offset_v);
    // Bounds may be wider than the paint and reach into tiles just removed, so they are cut to
    // what is left.
    SectRect(&item->bounds, &planes, &item->bounds);
}

void normalize_layer_border(layer* item) {
    if (const canvas* doc = canvas::main_buffer) normalize_orphan_layer_border(item, doc->height, doc->width);
}

void resume_mem_with_mainbuf() { RIP_memory_prep(RIP_GetDesiredFreeMem()); }

void share_pyramid(pyramid* levels) { ++levels->use_count; }

// A new pyramid counts 1 for its maker, so after one share_pyramid it takes two disposals, and the
// second frees the levels and the struct.
void dispose_pyramid(pyramid* levels) {
    if (--levels->use_count > 0) return;
    std::ranges::for_each(levels->levels, dispose_picture_scrap);
    delete levels;
}
