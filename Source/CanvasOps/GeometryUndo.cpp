/*
 * Changes the size or place of a document and its layers in such a way that it can be taken back.
 * GeometryChange keeps records of the old state, puts new planes in and carries along what is tied
 * to places, such as paths, guides and labels. Commit hands the records to an undo step; without
 * it the destructor replays them and so restores the document. The records swap their state with
 * the live one, which lets the same replay serve Undo and Redo. The helpers at the end derive
 * inverses, growth and bounds from a map.
 */
#include "Source/CanvasOps/GeometryUndo.h"

#include "Platform/Basics/FixMath.h"
#include "Platform/Basics/Rounding.h"
#include "RIPLib/Source/PicDB/TileManager.h"
#include "RIPLib/Source/Raster/RasterTypes.h"
#include "Source/CanvasOps/Layers/LayerPixels.h"
#include "Source/CanvasOps/Layers/LayerWalk.h"
#include "Source/CanvasOps/NewPlanes.h"
#include "Source/ContentLibraries/CloneTokens.h"
#include "Source/ContentLibraries/Patterns.h"
#include "Source/Dialogs/Alerts.h"
#include "Source/Dialogs/Progress.h"
#include "Source/Distortion/Mosaic.h"
#include "Source/Document/Changes.h"
#include "Source/Document/DigitalWet.h"
#include "Source/Document/LayerTree.h"
#include "Source/Document/Masks/Channels.h"
#include "Source/Document/Masks/LayerMasks.h"
#include "Source/Document/Outlines/PathPrimitives.h"
#include "Source/Document/Outlines/Shape.h"
#include "Source/Document/Picture.h"
#include "Source/Document/PictureCreation.h"
#include "Source/Document/PicturePixels.h"
#include "Source/Document/Thumbnails.h"
#include "Source/Document/Undo/UndoItems.h"
#include "Source/Document/Undo/UndoPool.h"
#include "Source/Document/Undo/UndoStep.h"
#include "Source/DocumentView/DocumentWindow.h"
#include "Source/DocumentView/EditArea.h"
#include "Source/DocumentView/Overlays/Annotations.h"
#include "Source/DocumentView/Overlays/GoldenGrid.h"
#include "Source/DocumentView/Overlays/Guides.h"
#include "Source/DocumentView/Overlays/LayoutGrid.h"
#include "Source/DocumentView/Tools/StraightLines.h"
#include "Source/Selections/Marquee.h"
#include "Source/Selections/Paths/SelectionPath.h"
#include "Source/Selections/SelectionCommands.h"
#include "Source/Selections/SelectionState.h"
#include "Source/WetMedia/LiquidInkLayer.h"
#include "Source/WetMedia/WatercolourDrying.h"
#include "Source/WetMedia/WatercolourLayer.h"

namespace {

template <typename Record>
void copy_records(queue& to, const queue& from) {
    // Inserting behind the last element appends, so the copies keep the order of the originals.
    for (const Record* record : listed<const Record>(from))
        insqueue(to.prev, new Record(*record));
}

// The picture may be gone by the time that the record is released.
struct picture_geometry : undo_item {
    picture& live;
    picture other; // the state that it does not have now
    std::vector<std::pair<user_mask*, picture_database>> channels;
    bool mask_on = false;

    // What is copied here has to be exchanged in Exchange as well; a field on one side only would
    // not come back after Undo and Redo.
    explicit picture_geometry(picture& p) : live(p) {
        for (const picture_plane plane : kPicturePlanes)
            other.*plane = p.*plane;
        for (const auto field : {&picture::height, &picture::width, &picture::origin_h, &picture::origin_v})
            other.*field = p.*field;
        for (const auto flag : kFlags)
            other.*flag = p.*flag;
        other.offset_h = p.offset_h;
        other.offset_v = p.offset_v;
        other.bounds = p.bounds;
        other.floating = p.floating;
        other.selection_bounds = p.selection_bounds;
        other.effect_rect = p.effect_rect;
        other.feather = p.feather;
        // A copy of its own, as Exchange swaps the pointers: a shared one would belong to both
        // pictures at once.
        if (p.digital_wet) other.digital_wet = new DigitalWet(*p.digital_wet);
        copy_frisket_queue(&other.friskets, &p.friskets);
        copy_records<annotation>(other.annotations, p.annotations);
        other.poured = p.poured;
        for (user_mask* channel : listed<user_mask>(p.user_masks))
            channels.emplace_back(channel, channel->pixels);
        if (const auto* item = dynamic_cast<layer*>(&p)) mask_on = item->mask_on;
    }
    static constexpr bool picture::*kFlags[] = {&picture::selection_active, &picture::selection_masks,
                                                &picture::selection_pixels, &picture::selection_inverted,
                                                &picture::selection_from_paths};

    void replay(undo_stack_entry&, bool) override { Exchange(); }
    void Exchange() {
        exchange_planes_and_place(live, other);
        for (const auto flag : kFlags)
            std::swap(live.*flag, other.*flag);
        std::swap(live.selection_bounds, other.selection_bounds);
        std::swap(live.effect_rect, other.effect_rect);
        std::swap(live.feather, other.feather);
        std::swap(live.digital_wet, other.digital_wet);
        exchange_lists(live.friskets, other.friskets);
        exchange_lists(live.annotations, other.annotations);
        std::swap(live.poured, other.poured);
        for (auto& [channel, pixels] : channels)
            std::swap(channel->pixels, pixels);
        if (auto* item = dynamic_cast<layer*>(&live)) std::swap(item->mask_on, mask_on);
    }
};

// What a change of the page touches outside the pictures themselves: view, resolution, marquee,
// grids, guides, mosaic and the open row of lines. It must be made before the change, as it copies
// what it finds.
struct document_geometry : undo_item {
    canvas& doc;
    Fixed centre[2];
    float resolution;
    bool rect_selection, marquee_shown;
    GoldenGridParam golden_grid;
    LayoutGridParam layout_grid;
    guide_lists_rec guides;
    queue mosaic_tiles, mosaic_attributes;
    line_row lines = open_row();

    explicit document_geometry(canvas& doc)
        : doc(doc), centre{doc.picture_centre[0], doc.picture_centre[1]}, resolution(doc.resolution),
          rect_selection(doc.rect_selection), marquee_shown(doc.marquee_shown), golden_grid(doc.golden_grid),
          layout_grid(doc.layout_grid) {
        copy_records<one_guide_rec>(guides.vertical_guides, doc.guides->vertical_guides);
        copy_records<one_guide_rec>(guides.horizontal_guides, doc.guides->horizontal_guides);
        initqueue(&mosaic_tiles);
        initqueue(&mosaic_attributes);
        copy_mosaic(&doc, &mosaic_tiles, &mosaic_attributes);
    }
    // After a replay these are the lists that the document had, so whichever state is left over
    // gets freed.
    ~document_geometry() override {
        free_records<queue>(mosaic_tiles, free_mosaic_tile);
        free_records<queue>(mosaic_attributes, free_mosaic_attributes);
    }
    void replay(undo_stack_entry&, bool) override {
        std::swap(centre, doc.picture_centre);
        std::swap(resolution, doc.resolution);
        std::swap(rect_selection, doc.rect_selection);
        // A selection of which nothing was left is in force again: it must be seen.
        const bool shown = std::exchange(marquee_shown, doc.marquee_shown);
        // The state goes through a call that needs the edit area and not through a swap; a
        // document without one keeps its present state.
        if (UmbrEditArea* area = doc.GetEditArea()) set_marquee_state(*area, shown);
        if (golden_grid.on) std::swap(golden_grid, doc.golden_grid);
        if (layout_grid.on) std::swap(layout_grid, doc.layout_grid);
        exchange_lists(guides.vertical_guides, doc.guides->vertical_guides);
        exchange_lists(guides.horizontal_guides, doc.guides->horizontal_guides);
        exchange_lists(mosaic_tiles, doc.mosaic_tiles);
        exchange_lists(mosaic_attributes, doc.mosaic_attributes);
        exchange_open_row(lines);
        update_golden_grid_controls(true);
        update_layout_grid_controls(true);
    }
};

// What the user has chosen for places of the page, which is no step of undo.
struct page_choices {
    int16_t height, width; // of the page
    int16_t tiling;        // of a pattern
    // A share outlasts a change of size: a shift of 100 on rows 400 wide is kept as a quarter, and
    // is still a quarter on a page of 800. It is worked out from tiling, so it must stay declared
    // after it.
    Fixed tile_offset;     // a share of the page
    std::array<Fixed, 2> ruler_origin;

    explicit page_choices(const canvas& doc) : page_choices(doc, doc.height, doc.width) {}
    // The size is given separately for when doc may already have another than the one its shift
    // was set for.
    page_choices(const canvas& doc, int16_t height, int16_t width)
        : height(height), width(width), tiling(doc.wrap_kind),
          tile_offset(FixRatio(doc.wrap_shift, tiling == kRowsShifted ? width : height)) {
        ruler_origin = {doc.rulers->origin_x, doc.rulers->origin_y};
    }

    bool HasShiftedTiles() const { return tiling == kRowsShifted || tiling == kColumnsShifted; }
    void GiveTo(canvas& doc) const {
        if (HasShiftedTiles()) {
            doc.wrap_kind = tiling;
            doc.wrap_shift = pattern_shift(static_cast<int16_t>(tiling - 1), tile_offset, height, width);
        }
        doc.rulers->origin_x = ruler_origin[0];
        doc.rulers->origin_y = ruler_origin[1];
    }
};

// It goes along with the page; Undo and Redo leave what was chosen since then. What is copied from stays on what it
// marks.
struct followed_page : undo_item {
    canvas& doc;
    // other is the state to go to, left the one in which the record last left the page; what
    // differs from left at a replay was chosen since.
    page_choices other, left;
    StraightMap way_back;

    // Must be built when the new choices are already in the document, since left reads them from
    // there.
    followed_page(canvas& doc, const page_choices& before, const StraightMap& way)
        : doc(doc), other(before), left(doc), way_back(inverse(way)) {}
    void replay(undo_stack_entry&, bool) override {
        // The share is worked out with the size that left was taken with, as another record may
        // already have given the document its other size.
        const page_choices now(doc, left.height, left.width);
        page_choices next = other;
        // Kind and offset are one choice: when either was changed, both stay.
        if (now.tiling != left.tiling || now.tile_offset != left.tile_offset)
            next.tiling = now.tiling, next.tile_offset = now.tile_offset;
        if (now.ruler_origin != left.ruler_origin) next.ruler_origin = now.ruler_origin;
        next.GiveTo(doc);
        std::swap(other, left);
        move_clone_points(doc, way_back);
        way_back = inverse(way_back);
    }
};

struct mask_geometry : undo_item {
    layer_mask& mask;
    picture_database pixels;
    Rect mask_rect;
    std::shared_ptr<const original_mask> original;
    Point original_at;

    explicit mask_geometry(layer_mask& mask)
        : mask(mask), pixels(mask.pixels), mask_rect(mask.mask_rect), original(mask.original),
          original_at(mask.original_at) {}
    void replay(undo_stack_entry&, bool) override {
        std::swap(pixels, mask.pixels);
        std::swap(mask_rect, mask.mask_rect);
        std::swap(original, mask.original);
        std::swap(original_at, mask.original_at);
    }
};

// New planes may lack tiles then.
bool tiles_have_no_room() {
    const ITileManager* tiles = ITileManager::instance();
    return tiles->GetDiskError() || tiles->GetTempFileOverflow();
}

Fixed to_fixed_place(double value) { return RoundHalfUp(value * kFixedOne); }

Point mapped_point(Point p, const place_map& map) {
    // The middle of the pixel is mapped, then rounded down. On a mirrored page 10 wide, pixel 2
    // gives 2.5, then 7.5, then 7, its true partner; mapping 2 itself would give 8.
    const Place to = map({p.h + 0.5, p.v + 0.5});
    return {Truncate<int16_t>(std::floor(to.y)), Truncate<int16_t>(std::floor(to.x))};
}

// Guides stay where they are when the picture turns by less than a quarter.
void map_guides(guide_lists_rec& guides, const place_map& map) {
    // Mapping a step along x tells the turn: still level, upright after a quarter, or oblique, in
    // which case no guide can follow.
    const Place origin = map({0, 0}), across = map({1, 0});
    const bool level = across.y == origin.y;
    if (!level && across.x != origin.x) return;
    if (!level) exchange_lists(guides.vertical_guides, guides.horizontal_guides);
    for (queue* list : {&guides.vertical_guides, &guides.horizontal_guides}) {
        for (one_guide_rec* guide : listed<one_guide_rec>(*list)) {
            const double at = guide->position / double{kFixedOne};
            // A guide has only one coordinate, so it is used for both. In a flip, a change of size
            // or a quarter turn the one that does not count drops out of the result.
            const Place to = map({at, at});
            guide->position = to_fixed_place(list == &guides.vertical_guides ? to.x : to.y);
        }
        const auto position = [](queue* guide) { return static_cast<one_guide_rec*>(guide)->position; };
        // Positions are to rise along a list. A mirroring can reverse that, and comparing the
        // first with the last is enough to tell.
        if (!emptyqueue(list) && position(list->next) > position(list->prev)) invertqueue(list);
    }
}

void map_selection(canvas& doc, const place_map& map) {
    const Place origin = map({0, 0}), across = map({1, 0});
    if (across.x != origin.x && across.y != origin.y) doc.rect_selection = false;
    for (Rect* r : {&doc.effect_rect, &doc.selection_bounds}) {
        const Rect moved = mapped_rect(*r, map);
        // doc.bounds is that of the new page already. A rectangle that was empty, or that falls
        // wholly outside, becomes the empty one at the corner.
        if (EmptyRect(r) || !SectRect(&moved, &doc.bounds, r)) *r = {};
    }
}

// The next row or column of a pattern's tiles stands aside by its offset, also on a turned or mirrored page.
void turn_tiles(page_choices& page, const place_map& map) {
    const Place origin = map({0, 0}), across = map({1, 0}), down = map({0, 1});
    const bool quarter = std::abs(across.x - origin.x) < std::abs(across.y - origin.y);
    // Mirroring along one axis makes this negative; a half turn leaves it positive, because both
    // factors change sign. A quarter that takes {x, y} to {y, -x} gives -1 * 1, so there the
    // offset is reversed.
    const double same_way =
        quarter ? (across.y - origin.y) * (down.x - origin.x) : (across.x - origin.x) * (down.y - origin.y);
    // Subtracting the kind from the sum of the two gives the other one: after a quarter, rows are
    // columns.
    if (quarter && page.HasShiftedTiles()) page.tiling = kRowsShifted + kColumnsShifted - page.tiling;
    // A quarter of a page the other way is the same as three quarters this way, as the pattern
    // repeats. An offset of 0 is left alone, else it would become a whole page.
    if (same_way < 0 && page.tile_offset) page.tile_offset = kFixedOne - page.tile_offset;
}

void map_choices(canvas& doc, page_choices page, const place_map& map) {
    // GiveTo needs the new size to turn the share into pixels. page is a copy, so the caller's
    // still has the old size for the undo record.
    page.height = doc.height, page.width = doc.width;
    turn_tiles(page, map);
    if (auto& [x, y] = page.ruler_origin; x || y) { // else they count from the page's corner
        const Place to = map({x / double{kFixedOne}, y / double{kFixedOne}});
        x = to_fixed_place(to.x), y = to_fixed_place(to.y);
    }
    page.GiveTo(doc);
}

void map_view(canvas& doc, const place_map& map) {
    line_row lines = open_row();
    for (Fixed* at : {doc.picture_centre, lines.start, lines.end}) {
        const Place to = map({at[0] / double{kFixedOne}, at[1] / double{kFixedOne}});
        at[0] = to_fixed_place(to.x);
        at[1] = to_fixed_place(to.y);
    }
    // The mapped lines are put back only for the current document; for another one they are
    // dropped.
    if (&doc == canvas::main_buffer) exchange_open_row(lines);
    map_guides(*doc.guides, map);
}

} // namespace

std::unique_ptr<undo_item> kept_mask(layer_mask& mask) { return std::make_unique<mask_geometry>(mask); }

// Room is checked first, so that Commit can tell a shortage that arose during the change from one
// that was there before.
GeometryChange::GeometryChange(canvas& doc) : doc(doc), had_no_room(tiles_have_no_room()) {
    done_with_undo();
    if (flowing_layer(doc)) forget_redo(doc);
    let_watercolour_dry(doc); // in the planes that its step of undo knows
}

GeometryChange::~GeometryChange() {
    if (records.empty()) return;
    undo_stack_entry no_step;
    // Last kept, first back: when one picture was kept twice, its oldest state is the one that
    // ends up in force.
    for (; !records.empty(); records.pop_back())
        records.back()->replay(no_step, true);
    recompute_group_rects(&doc);
}

void GeometryChange::Keep(picture& p) {
    records.push_back(std::make_unique<picture_geometry>(p));
    if (p.is_document) records.push_back(std::make_unique<document_geometry>(doc));
}

void GeometryChange::KeepMask(cruiser& item) {
    if (!item.layer_mask) return;
    // Kept before original is cleared, so that Undo brings the original back as well.
    records.push_back(kept_mask(*item.layer_mask));
    item.layer_mask->original = nullptr; // it is made anew
}

// p takes over the planes and place of made, and made is disposed of, so the caller must not use
// it again. Keep comes first, and the offset, the middle and the page's choices are read before
// the exchange, since afterwards p has the new state.
void GeometryChange::Replace(picture& p, layer* made, const place_map& map, bool moves_selection) {
    Keep(p);
    const Place before{double(p.offset_h), double(p.offset_v)}, middle = centre_of(p.bounds);
    const page_choices chosen(doc);
    exchange_planes_and_place(p, *made);
    dispose_cruiser(made);
    if (p.digital_wet) p.digital_wet->SetWetRect(&p);

    // Paths, labels and seeds count from the corner of p, but map counts from that of the page. A
    // layer from 10 to 30 mirrored about 50 goes to 70 to 90: its point 3 is 13 on the page, then
    // 87, then 87 - 70 = 17.
    const place_map own = [&](Place at) {
        const Place to = map({at.x + before.x, at.y + before.y});
        return Place{to.x - p.offset_h, to.y - p.offset_v};
    };
    // A layer's own paths move with it in any case; for the document the caller decides.
    moves_selection = moves_selection || !p.is_document;
    const double growth = growth_at(middle, map);
    p.feather = RoundHalfUp(p.feather * growth);
    for (frisket* path : listed<frisket>(p.friskets)) {
        scale_feather(path, growth);
        if (moves_selection)
            process_frisket(path, [&](CFixedPoint2 point) {
                const Place to = own({point.x / double{kFixedOne}, point.y / double{kFixedOne}});
                return CFixedPoint2{to_fixed_place(to.x), to_fixed_place(to.y)};
            });
    }
    frisket_bounds_queue(&p.friskets, false);
    for (annotation* label : listed<annotation>(p.annotations)) {
        label->source = mapped_point(label->source, own);
        label->destination = mapped_point(label->destination, own);
    }
    for (poured_area& area : p.poured)
        area.seed = mapped_point(area.seed, own);
    if (!p.is_document) return void(p.selection_bounds = own_rect(p, p.bounds));
    if (moves_selection) map_selection(doc, map);
    map_view(doc, map);
    map_choices(doc, chosen, map);
    const StraightMap way = straight(map);
    move_clone_points(doc, way);
    // Made after map_choices, whose result it reads from the document as the state that was left.
    records.push_back(std::make_unique<followed_page>(doc, chosen, way));
}

// On failure the records stay here, and the destructor puts the old state back. On success they
// leave for the undo step, and the destructor has nothing to do.
bool GeometryChange::Commit(int16_t kind, int16_t command) {
    const bool ran_out = !had_no_room && tiles_have_no_room();
    if (ran_out || !init_other_undo(&doc, kind, command, false)) return Fail();
    for (std::unique_ptr<undo_item>& record : std::exchange(records, {}))
        add_undo_item(std::move(record));
    return true;
}

void GeometryChange::Finish() {
    done_with_undo();
    show_geometry(doc);
    doc.dirty = true;
}

bool GeometryChange::Fail() {
    // When aborted is set the failure gets no alert. The flag is cleared here, so that later work
    // is not taken for stopped.
    if (!std::exchange(aborted, false)) stop_alert(kCannotUndoMessage);
    return false;
}

void show_geometry(canvas& doc) {
    flo_list_traverse_deep(&doc, [](auto, cruiser* item, auto, auto) {
        item->SetCacheDirty(true);
        if (auto* water = dynamic_cast<water_color_layer*>(item)) water->FindWater({water->waters});
        if (item->has_pixels()) normalize_layer_border(static_cast<layer*>(item));
        if (auto* ink = dynamic_cast<liquid_ink_layer*>(item)) {
            ink->m2d_draw_R(nullptr); // it may have been cut
            recompute_mask_bounds(ink, true);
        }
        return true;
    });
    // Groups come after the walk, when the borders and mask bounds of the layers in them have been
    // brought up to date.
    recompute_group_rects(&doc);
    if (doc.wrap_on) follow_clone_source();
    gray_border(&doc);
    if (doc.thumbnails) doc.thumbnails->Empty();
    doc.InvalidateEmbeddedCloneSource();

    // Reselect shows one that is put aside.
    doc.selection_active ? dirty_selection(nullptr) : void(retrace_marquee(&doc));
    inval_marquee_bits();
    if (UmbrEditArea* area = doc.GetEditArea()) {
        area->set_view_transform();
        area->screen_bounding_rect(&doc.effect_rect, &doc.effect_screen_rect);
        area->GetDocWindow()->UpdateScrollBarPositions();
        area->GetDocWindow()->UpdateZoomControls();
    }
    note_change(Change::document);
}

StraightMap straight(const place_map& map) {
    constexpr double kFar = 64; // the map may round, and enlarge a lot
    // Over 64 pixels a rounding error of half a pixel adds 0.5 / 64, less than 0.01, to a slope. A
    // map that is not straight is only approximated.
    const Place origin = map({0, 0}), right = map({kFar, 0}), below = map({0, kFar});
    return {origin,
            {(right.x - origin.x) / kFar, (right.y - origin.y) / kFar},
            {(below.x - origin.x) / kFar, (below.y - origin.y) / kFar}};
}

StraightMap inverse(const StraightMap& m) {
    // across and down must not be parallel, else this divides by zero.
    const double scale = 1 / (m.across.x * m.down.y - m.across.y * m.down.x);
    StraightMap back{{0, 0}, {m.down.y * scale, -m.across.y * scale}, {-m.down.x * scale, m.across.x * scale}};
    // back is first applied without an origin, and what comes out for m.origin is taken off. For x
    // to 100 - x, across.x is -1 and start.x is -100, so the new origin is 100 and the map is its
    // own inverse.
    const Place start = back(m.origin);
    back.origin = {-start.x, -start.y};
    return back;
}

double growth_at(Place at, const place_map& map) {
    const Place from = map(at), across = map({at.x + 1, at.y}), down = map({at.x, at.y + 1});
    // The root of the area that the square of one pixel becomes: twice as wide and eight times as
    // high gives 4. abs is there for a mirrored picture, whose area comes out negative.
    return std::sqrt(std::abs((across.x - from.x) * (down.y - from.y) - (across.y - from.y) * (down.x - from.x)));
}

Rect mapped_rect(const Rect& r, const place_map& map) {
    // All four corners are mapped, because a turn may bring any of them outermost and a mirroring
    // exchanges the sides: 10 and 30 about 50 become 90 and 70, so left is 70 and right is 90.
    double left = INFINITY, top = INFINITY, right = -INFINITY, bottom = -INFINITY;
    for (const double x : {r.left, r.right})
        for (const double y : {r.top, r.bottom}) {
            const Place to = map({x, y});
            left = std::min(left, to.x), right = std::max(right, to.x);
            top = std::min(top, to.y), bottom = std::max(bottom, to.y);
        }
    return {RoundHalfUp<int16_t>(top), RoundHalfUp<int16_t>(left), RoundHalfUp<int16_t>(bottom),
            RoundHalfUp<int16_t>(right)};
}
