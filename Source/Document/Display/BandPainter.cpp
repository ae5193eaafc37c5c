/*
 * Composes a rectangle of window pixels from a document: the page, then layers, shapes and texts,
 * then tinted channels and the softened edge of a turned page. canvas::Image chooses between
 * painting straight into the buffer and, for uneven reductions, painting in whole blocks and
 * mixing those. BandPainter holds the state of one band and takes tiles through wet paint, onion
 * skins and colour correction to the rasteriser. Its Paint methods answer false when input waits,
 * whereas Image answers true. The visible region, drag deltas and scratch buffers are shared, so
 * two bands cannot be painted at once.
 */
#include "Source/Document/Display/BandPainter.h"

#include "Platform/Events/EventQueue.h"
#include "Platform/Look/Look.h"
#include "Platform/Text/Typing.h"
#include "RIPLib/Source/Raster/RasterLibrary.h"
#include "Source/Core/ScopedValue.h"
#include "Source/Document/Compositing/LayerCombine.h"
#include "Source/Document/Compositing/LayerStack.h"
#include "Source/Document/Compositing/Span.h"
#include "Source/Document/DigitalWet.h"
#include "Source/Document/Display/LayerTiles.h"
#include "Source/Document/Display/LevelTables.h"
#include "Source/Document/Display/Reduction.h"
#include "Source/Document/Display/TileRasteriser.h"
#include "Source/Document/Display/TileWalk.h"
#include "Source/Document/DocumentHooks.h"
#include "Source/Document/LayerTree.h"
#include "Source/Document/Masks/LayerMasks.h"
#include "Source/Document/Outlines/FloatGeometry.h"
#include "Source/Document/Outlines/Shape.h"
#include "Source/Document/Outlines/ShapeRaster.h"
#include "Source/Document/Picture.h"
#include "Source/Document/PictureCreation.h"
#include "Source/Document/PicturePixels.h"
#include "Source/Document/Selection.h"
#include "Source/Document/TextItem.h"

#include <memory>
#include <optional>
#include <utility>

Region visible_region;

COffsetAffine2D to_band(const CanvasTransforms& view, const Rect& band, const cruiser& item) {
    // The band's origin is subtracted in 16.16 fixed point: with band.left at 100, window column
    // 100 becomes column 0 of the buffer.
    COffsetAffine2D map = on_whole_pixels(view.picture_to_window);
    map.Translate({-band.left * kFixedOne, -band.top * kFixedOne});
    // The drag counts for selected items only, the rule by which PaintItem moves their area too,
    // so the two must stay in step.
    if (item.selected) map.TranslateSource({-drag_delta_x * kFixedOne, -drag_delta_y * kFixedOne});
    return map;
}

uint32_t rim_colour() { return Look::mix(window_background_color, Look::colours().quiet, 56); }

int16_t drag_delta_x = 0;
int16_t drag_delta_y = 0;

namespace {

// Scratch for WithWetPaint, grabbed at the first wet tile and kept until deinitializeDisplayCode.
// The next wet tile overwrites it, so a result must be drawn before another is asked for.
ITile* wet_tile = nullptr;

// Everything that painting one band needs.
class BandPainter {
public:
    // Keeps references to the document, the source and the view, which must therefore outlive the
    // painter. The page and items painted are those of the source; zoom, page size, masks and
    // current layer come from the document.
    BandPainter(canvas& doc, uint32_t* buffer, const Rect& band, const CanvasTransforms& view, bool may_stop,
                picture& source);

    // False when input is waiting.
    bool Paint();

    // When set, it fills the band and PaintPage draws nothing, so the items combine straight onto
    // this colour. It has to be set before Paint is called.
    std::optional<uint32_t> ground; // in place of the page

private:
    bool PaintPage();
    bool PaintItems();
    bool PaintWithinPage();
    bool Spills() const;
    bool PaintItem(cruiser* item);
    bool PaintLayer(layer* item, bool is_current, const Rect& area, int h, int v);
    bool PaintChannels();

    void DrawPageTile(const VisibleTile& tile);
    void DrawLayerTile(layer* item, bool is_current, const VisibleTile& tile, Point before);
    void DrawChannelTile(TileMode mode, user_mask* mask, const VisibleTile& tile);
    ITile* WithWetPaint(picture& p, const VisibleTile& tile, ITile* colors, Rect touched);
    const uint32_t* CorrectedWhereSelected(picture& p, const VisibleTile& tile, const uint32_t* colors);
    const uint32_t* WithOnionSkins(const VisibleTile& tile, ITile* colors);

    bool IsCurrent(const cruiser* item) const { return item == doc.current_layer; }
    // Hands fn the tiles of a picture placed at h, v that fall in the area. Inside the walk true
    // means go on to the next tile and false ends it. Unseen tiles are passed over before the
    // event queue is asked, which saves the question.
    template <typename Function>
    bool ForTiles(const picture& p, int h, int v, const Rect& area, Point before, Function fn) const {
        return for_visible_tiles(p, h, v, area, page, band.rect, view, before, [&](const VisibleTile& tile) {
            if (!visible_region.touches(tile.part)) return true;
            if (may_stop && test_view_abort()) return false;
            fn(tile);
            return true;
        });
    }

    canvas& doc;
    picture& source;
    const CanvasTransforms& view;
    const DisplayBand band;
    const bool may_stop;
    const Rect page;
    Rect shown; // the part of the page in the band

    const bool transfers; // the colour-correction preview is on
    bool obeys_selection; // and reaches no further than the selection, which may be soft
    // One tile's worth of pixels for CorrectedWhereSelected. The pointer that method returns is
    // good until its next call.
    std::vector<uint32_t> corrected;
    std::span<picture* const> onion_skins;
    user_mask* channel; // shown alone
    bool overlays;      // channels tint the image
    const bool shows_layer_mask;
};

// A Point takes its vertical part first, hence y before x. The shift drops the fraction of the
// fixed-point value.
Point corner_in_window(const CanvasTransforms& view) {
    CFixedPoint2 corner{0, 0};
    on_whole_pixels(view.picture_to_window).Transform(corner);
    return {static_cast<int16_t>(corner.y >> 16), static_cast<int16_t>(corner.x >> 16)};
}

// While its mask is looked at. Whoever goes on with the layer sees the others again.
bool shows_current_layer_alone(canvas& doc) {
    const mask_entry* chosen = doc.get_selected_mask();
    return is_layer_mask_visible(&doc) && (doc.view_mask_only || (chosen && chosen->kind == MaskKind::LayerMask));
}

// The conditions for channel and overlays exclude each other: view_mask_only by itself shows one
// channel in place of the image, view_mask_over by itself lays the channels on the image.
// Correction needs the source to be the document itself, so another picture drawn through the same
// view stays uncorrected.
BandPainter::BandPainter(canvas& doc_, uint32_t* buffer, const Rect& rect, const CanvasTransforms& view_, bool stop,
                         picture& source_)
    : doc(doc_), source(source_), view(view_), band{buffer, rect, corner_in_window(view_)}, may_stop(stop),
      page(doc_.whole()), transfers(!unity_transfer && &source_ == &doc_),
      onion_skins(document_hooks.onion_skins(doc_)),
      channel(doc_.view_mask && doc_.view_mask_only && !doc_.view_mask_over ? get_visible_user_mask(&doc_) : nullptr),
      overlays(doc_.view_mask && doc_.view_mask_over && !doc_.view_mask_only),
      shows_layer_mask(shows_current_layer_alone(doc_)) {
    shown = part_in_band(page, band.rect, view);
    bool is_rect = false;
    // is_rect is written by is_selection and so can be tested only after that call.
    obeys_selection = transfers && !transfer_everywhere && is_selection(&doc, &is_rect) && !is_rect;
    // A hidden canvas shows squares where its page would be, so nothing that tints or replaces the
    // page's image applies.
    if (source.is_hidden()) {
        onion_skins = {};
        overlays = false;
        channel = nullptr;
    }
}

bool BandPainter::Paint() {
    // Tiles that are missing or unseen leave their pixels alone, so the whole band needs a defined
    // colour first.
    std::fill_n(band.pixels, static_cast<size_t>(RectWidthOf(band.rect)) * RectHeightOf(band.rect),
                ground.value_or(window_background_color));
    // The order of the calls is the stacking order. A step that answers false ends the band with
    // its pixels half done.
    if (!PaintPage() || !(Spills() ? PaintWithinPage() : PaintItems()) || (overlays && !PaintChannels())) return false;
    if (is_smooth_when_turned(view.window_to_picture, doc.zoom))
        soften_page_edge(view.window_to_picture, page, band, rim_colour());
    return true;
}

// Whether a shape or a text, which paint the whole band, may cover the desk around the page.
bool BandPainter::Spills() const {
    Rect all;
    view.window_rect_to_picture_rect(&band.rect, &all);
    // A band wholly inside the page has no desk to protect and is spared the second painting of
    // the page.
    if (common_part(all, page) == all) return false;
    CruiserIterator items(&source.children, false, true);
    while (const cruiser* item = items.next_item()) {
        const bool paints = (item->kind == CruiserKind::Shape || item->kind == CruiserKind::Text) && !item->is_hidden();
        // A selected item counts wherever its bounds are, because a drag moves what is drawn while
        // item->bounds stays as it was.
        if (paints && (item->selected || !(common_part(item->bounds, page) == item->bounds))) return true;
    }
    return false;
}

// What the page leaves as it was, in two colours, is the desk, however the page is turned and reduced.
bool BandPainter::PaintWithinPage() {
    const std::span pixels(band.pixels, static_cast<size_t>(RectWidthOf(band.rect)) * RectHeightOf(band.rect));
    const std::vector<uint32_t> before(pixels.begin(), pixels.end());
    // Paint has already put the page on the desk colour. Painting it again on the complement
    // exposes what it leaves alone: a desk of 0x00C0C0C0 turns into 0xFF3F3F3F there, while a
    // pixel that the page covers fully comes out the same both times.
    std::ranges::fill(pixels, ~window_background_color);
    if (!PaintPage()) return false;
    std::vector<bool> is_desk(pixels.size());
    for (size_t i = 0; i < pixels.size(); ++i)
        is_desk[i] = pixels[i] != before[i];
    // The second painting was only a probe, so the first result goes back. The items may then run
    // over the desk, which the last loop wipes clean.
    std::ranges::copy(before, pixels.begin());
    if (!PaintItems()) return false;
    for (size_t i = 0; i < pixels.size(); ++i)
        if (is_desk[i]) pixels[i] = window_background_color;
    return true;
}

bool BandPainter::PaintPage() {
    return ground || ForTiles(source, 0, 0, shown, {}, [&](const VisibleTile& tile) { DrawPageTile(tile); });
}

// Gives back colors itself when there is no wet paint here or no tile can be had for it. Otherwise
// the result is wet_tile, in which only the touched part has been filled in.
ITile* BandPainter::WithWetPaint(picture& p, const VisibleTile& tile, ITile* colors, Rect touched) {
    const bool has_paint =
        p.digital_wet && p.digital_wet_plane.valid() &&
        !holds_under(*p.digital_wet_plane, tile.rect, [](const ITileControl& each) { return each.IsConstant(); });
    if (!has_paint || (!wet_tile && !(wet_tile = RIP_grab_tile()))) return colors;
    const bool was_locked = colors->GetFlag(kTileLocked);
    // Fetching the paint may load tiles, so the colour tile is held meanwhile. A lock that the
    // caller had put on stays on.
    colors->Lock();
    const TileAnywhere paint(p.digital_wet_plane, tile.rect);
    if (!was_locked) colors->Unlock();
    const ITile* wet = paint.get();
    if (!wet) return colors;

    adjust_rect_for_areaav(touched, doc.zoom);
    const Rect whole{0, 0, kTileSide, kTileSide};
    // The rectangle indexes the tile's memory below, so whatever the adjustment for the zoom made
    // of it, it has to end inside the tile.
    touched = common_part(touched, whole);
    const int count = RectWidthOf(touched);
    for (int row = touched.top; row < touched.bottom; ++row) {
        const int at = row * kTileSide + touched.left;
        uint32_t* out = wet_tile->GetData() + at;
        std::copy_n(colors->GetData() + at, count, out);
        DigitalWet::ApplyWetPaint(p, out, wet->GetData() + at, count, document_hooks.settings().wet_fringe);
    }
    return wet_tile;
}

// Corrects a copy of the whole tile row by row, then hands the uncorrected row to
// restore_frisket_mask, which brings it back according to the selection. The pixels passed in are
// not changed.
const uint32_t* BandPainter::CorrectedWhereSelected(picture& p, const VisibleTile& tile, const uint32_t* colors) {
    corrected.assign(colors, colors + kTileSide * kTileSide);
    std::vector<uint32_t> before(kTileSide);
    for (int row = 0; row < kTileSide; ++row) {
        uint32_t* pixels = &corrected[row * kTileSide];
        std::copy_n(pixels, kTileSide, before.begin());
        transfer_pixels(pixels, pixels, kTileSide);
        restore_frisket_mask(&p, static_cast<int16_t>(tile.rect.top + row), tile.rect.left, kTileSide, pixels,
                             before.data(), false);
    }
    return corrected.data();
}

// The frames beside the current one shine through.
const uint32_t* BandPainter::WithOnionSkins(const VisibleTile& tile, ITile* colors) {
    // The procedure is chosen by the number of pictures mixed, the current frame included: two
    // skins ask for the one for three. Without a procedure the tile is shown plain.
    const ViewTracingProcedure blend = RIP_get_view_tracing(static_cast<int16_t>(onion_skins.size() + 1));
    if (!blend) return colors->GetData();
    ITile* sheets[4] = {};
    const bool was_locked = colors->GetFlag(kTileLocked); // the tile with wet paint always is
    colors->Lock();
    bool complete = true;
    for (size_t i = 0; i < onion_skins.size() && complete; ++i) {
        picture* sheet = onion_skins[i];
        // The first missing sheet or tile ends the loop and makes the result null. Those loaded so
        // far stay locked while the next is fetched, and the loop at the end unlocks them in
        // either case.
        sheets[i] = sheet ? sheet->color_plane->load_tile(tile.column, tile.row, false, false) : nullptr;
        complete = sheets[i];
        if (complete) sheets[i]->Lock();
    }
    Rect local = tile.local;
    if (complete)
        blend(colors, sheets[0], sheets[1], sheets[2], sheets[3], tr_pixels.get(), kTileSide, kTileSide, 1, &local);
    if (!was_locked) colors->Unlock();
    for (ITile* sheet : sheets)
        if (sheet) sheet->Unlock();
    return complete ? tr_pixels.get() : nullptr;
}

// Draws nothing where the channel has no tile. Picture column 6, for example, lies in mask tile 6
// >> 2 = 1, and its bytes start (6 & 3) * kTileSide, or two tile widths, into each row.
void BandPainter::DrawChannelTile(TileMode mode, user_mask* mask, const VisibleTile& tile) {
    // A mask tile spans four tiles of the picture.
    const ITile* values = mask->pixels->load_tile(tile.column >> 2, tile.row, false, false);
    if (!values) return;
    const MaskSource from{.bytes = reinterpret_cast<const uint8_t*>(values->GetData()) + (tile.column & 3) * kTileSide,
                          .rect = tile.rect,
                          .local = tile.local,
                          .color = mask->color,
                          .opacity = mask->opacity};
    RasterizeMaskTile(mode, view.window_to_picture, tile.part, tile.position, from, band, ppof_buf);
}

void BandPainter::DrawPageTile(const VisibleTile& tile) {
    // The canvas is corrected only while no layer is current; otherwise DrawLayerTile corrects the
    // current layer instead.
    const bool transferred = transfers && !doc.current_layer;
    TileSource from{.rect = tile.rect, .local = tile.local};
    if (source.is_hidden()) {
        from.local = offset_rect(page, -tile.rect.left, -tile.rect.top); // on a seam either tile may draw them
        RasterizeTile(TileMode::Checkerboard, view.window_to_picture, tile.part, tile.position, from, band, nullptr,
                      doc.zoom);
        return;
    }
    if (channel) {
        DrawChannelTile(transferred ? TileMode::MaskGreyTransfer : TileMode::MaskGrey, channel, tile);
        return;
    }
    ITile* colors = source.color_plane->load_tile(tile.column, tile.row, false, false);
    if (!colors) return;
    colors = WithWetPaint(source, tile, colors, tile.local);
    // WithOnionSkins may answer null, which is why the next step tests from.pixels before it
    // copies them.
    from.pixels = onion_skins.empty() ? colors->GetData() : WithOnionSkins(tile, colors);
    const bool partly = transferred && obeys_selection && from.pixels;
    if (partly) from.pixels = CorrectedWhereSelected(source, tile, from.pixels);
    // The keeper names the tile only while the pixels are the tile's own. Once skins or the
    // selection have moved them to another buffer, the two no longer match.
    if (from.pixels == colors->GetData()) from.keeper.tile = colors;
    // Pixels that CorrectedWhereSelected has dealt with are copied plainly, or the correction
    // would be applied twice.
    RasterizeTile(transferred && !partly ? TileMode::CopyTransfer : TileMode::Copy, view.window_to_picture, tile.part,
                  tile.position, from, band, nullptr, doc.zoom);
}

bool BandPainter::PaintItems() {
    CruiserIterator items(&source.children, false, true);
    while (cruiser* item = items.next_item()) {
        // While a layer mask is looked at, the current item alone is painted; in the mask-only
        // view without that, no item is.
        const bool is_shown = shows_layer_mask ? IsCurrent(item) : !doc.view_mask_only;
        if (is_shown && !item->is_hidden() && !PaintItem(item)) return false;
    }
    return true;
}

// By how much averaged pixels reach beyond the paint that is in them.
int averaged_rim(const cruiser& item, Fixed zoom) {
    const auto* pixels = item.has_pixels() ? static_cast<const layer*>(&item) : nullptr;
    // A span of 4 gives a rim of 3, since an averaged pixel can take in paint that lies 3 pixels
    // away.
    return pixels && !shows_clear_pixels(*pixels) ? reduction_at(zoom).span() - 1 : 0;
}

bool BandPainter::PaintItem(cruiser* item) {
    // drawn_item may give another object to paint in place of the item. Selection, drag and being
    // current are still read from the item, while bounds, offsets and kind come from what is
    // drawn.
    cruiser* drawn = drawn_item(item);
    if (drawn != item) {
        drawn->layer_mask = item->layer_mask; // lent; the picture gives it up before it goes
        drawn->view_mask = item->view_mask;
    }

    const int dh = item->selected ? drag_delta_x : 0, dv = item->selected ? drag_delta_y : 0;
    Rect area = drawn->bounds;
    // A mask that is looked at can show beyond the layer's own bounds, so the whole canvas counts.
    if (drawn->view_mask && drawn->layer_mask && drawn->layer_mask->visible) {
        area = doc.bounds;
    } else if (auto* pixels = dynamic_cast<layer*>(drawn);
               pixels && pixels->digital_wet && !shows_clear_pixels(*pixels)) {
        // The wet rectangle is relative to the layer and has to be moved by its offset before the
        // union.
        const Rect wet = offset_rect(*pixels->digital_wet->GetWetRect(), drawn->offset_h, drawn->offset_v);
        UnionRect(&area, &wet, &area);
    }
    OffsetRect(&area, dh, dv);
    const int rim = averaged_rim(*drawn, doc.zoom);
    InsetRect(&area, -rim, -rim);
    // Nothing of the item falls in this band. True means carry on, not that something was painted.
    if (Rect met; !SectRect(&area, &shown, &met)) return true;

    const auto rows = static_cast<int16_t>(RectHeightOf(band.rect)),
               columns = static_cast<int16_t>(RectWidthOf(band.rect));
    const Rect whole{0, 0, rows, columns};
    switch (drawn->kind) {
    case CruiserKind::Group:
        return true;
    case CruiserKind::Shape: {
        auto* s = static_cast<shape*>(drawn);
        const COffsetAffine2D map = to_band(view, band.rect, *item);
        // The fill goes first so that the stroke lies on top of it.
        if (s->is_filled()) screen_render_shape(s, map, band.pixels, rows, columns, &whole, false);
        if (s->is_stroked()) screen_render_shape(s, map, band.pixels, rows, columns, &whole, true);
        return true;
    }
    case CruiserKind::Text: {
        DTAffine2D map;
        map.Init(to_band(view, band.rect, *item));
        static_cast<text_item*>(drawn)->Render(map, band.pixels, rows, columns, &whole);
        return true;
    }
    default:
        return PaintLayer(static_cast<layer*>(drawn), IsCurrent(item), area, drawn->offset_h + dh,
                          drawn->offset_v + dv);
    }
}

// Whether a tile without paint can change what lies below.
bool is_clear(const layer& item, const VisibleTile& tile) {
    // A constant tile with 255 in its top byte counts as unpainted. It may be skipped only if
    // nothing else can show there: neither clear pixels, nor a mask that is looked at, nor wet
    // paint.
    return !shows_clear_pixels(item) && !item.view_mask && !item.digital_wet &&
           holds_under(*item.color_plane, tile.rect,
                       [](const ITileControl& each) { return each.IsConstant() && each.GetConstValue() >> 24 == 255; });
}

bool BandPainter::PaintLayer(layer* item, bool is_current, const Rect& area, int h, int v) {
    const mask_entry* selected = doc.get_selected_mask();
    const bool as_mask =
        item->layer_mask && item->layer_mask->visible && selected && selected->mask == item->layer_mask;
    // Set for the time of the walk, where is_clear reads it, and put back below even when input
    // cuts the walk short.
    const bool viewed = std::exchange(item->view_mask, as_mask && is_current);
    float_combine_setup(item, false);

    user_mask* mask = as_mask ? get_visible_user_mask(item) : nullptr;
    const Point before = mask ? Point() : way_to_blocks(h, v, doc.zoom);
    const bool finished = ForTiles(*item, h, v, common_part(area, shown), before, [&](const VisibleTile& tile) {
        if (!mask) {
            if (is_clear(*item, tile)) return;
            VisibleTile within = tile;
            // Taking h and the tile's left edge off the area gives tile coordinates: an area from
            // 130, on a layer placed at 100, starts 30 pixels into the tile at 0.
            if (shows_clear_pixels(*item))
                within.local = common_part(tile.local, offset_rect(area, -h - tile.rect.left, -v - tile.rect.top));
            return DrawLayerTile(item, is_current, within, before);
        }
        const bool transferred = transfers && !doc.current_layer;
        const TileMode mode = transferred ? TileMode::MaskCombineTransfer : TileMode::MaskCombine;
        // Another mask is read from its own tiles. The layer's mask is asked for its bytes by
        // position on the canvas, hence the layer offsets added below.
        if (mask != item->layer_mask) {
            DrawChannelTile(mode, mask, tile);
            return;
        }
        const MaskSource from{.bytes =
                                  item->layer_mask->GetApplyTile(static_cast<int16_t>(tile.rect.top + item->offset_v),
                                                                 static_cast<int16_t>(tile.rect.left + item->offset_h)),
                              .rect = tile.rect,
                              .local = tile.local,
                              .color = 0xFF0000,
                              .opacity = 0x8000};
        RasterizeMaskTile(mode, view.window_to_picture, tile.part, tile.position, from, band, ppof_buf);
    });
    item->view_mask = viewed;
    return finished;
}

void BandPainter::DrawLayerTile(layer* item, bool is_current, const VisibleTile& tile, Point before) {
    const bool transferred = transfers && is_current;
    const auto draw = [&](const TileSource& from) {
        return RasterizeTile(transferred && !obeys_selection ? TileMode::CombineTransfer : TileMode::Combine,
                             view.window_to_picture, tile.part, tile.position, from, band, ppof_buf, doc.zoom);
    };
    TileSource from{.rect = tile.rect, .local = tile.local};
    // The stored tile can serve as it is only when no later step masks or alters its pixels.
    const bool as_painted = !item->digital_wet && !mask_in_force(item) && !(transferred && obeys_selection);
    if (as_painted && (before.h || before.v)) {
        from.keeper = keeper_of_blocks(item->color_plane, tile.column, tile.row, before);
        // If no keeper is found, or drawing from it reports failure, the tile's own pixels are
        // gathered below and drawn.
        if (from.keeper.tile && draw(from)) return;
    }
    // This object may own the pixels that colors points to, so it has to live until the last draw.
    const TileAnywhere own(item->color_plane, tile.rect);
    ITile* colors = own.get();
    if (!colors) return;
    Rect touched = tile.local;
    // The picture pixels under one window pixel, plus one: 3 at half size, and 1 at double size,
    // where the division gives 0. A zoom of 0 must not reach the division.
    const int margin = doc.zoom <= 0 ? 1 : kFixedOne / doc.zoom + 1;
    touched.left = static_cast<int16_t>(std::max(0, touched.left - margin));
    touched.top = static_cast<int16_t>(std::max(0, touched.top - margin));

    colors = WithWetPaint(*item, tile, colors, touched);
    from.pixels = colors->GetData();
    if (mask_in_force(item))
        from.mask_bytes = item->layer_mask->GetApplyTile(static_cast<int16_t>(tile.rect.top + item->offset_v),
                                                         static_cast<int16_t>(tile.rect.left + item->offset_h));
    if (transferred && obeys_selection)
        from.pixels = CorrectedWhereSelected(*item, tile, from.pixels);
    else if (before.h == 0 && before.v == 0)
        from.keeper.tile = colors;
    draw(from);
}

// Goes by tile first and then by channel, so input interrupts between tiles and not between two
// channels of one tile.
bool BandPainter::PaintChannels() {
    return ForTiles(doc, 0, 0, shown, {}, [&](const VisibleTile& tile) {
        for (user_mask* mask : listed<user_mask>(doc.user_masks))
            if (mask->visible) DrawChannelTile(TileMode::MaskOutside, mask, tile);
    });
}

// A view that is reduced otherwise than by whole blocks mixes neighbouring ones. The page is finished in such blocks
// first: mixed tile by tile, its lines would have steps where tiles meet. False when input is waiting.
bool paint_reduced_unevenly(canvas& doc, const DisplayBand& band, const CanvasTransforms& view, bool may_stop,
                            picture& source, std::optional<uint32_t> ground = {}) {
    std::fill_n(band.pixels, RectWidthOf(band.rect) * RectHeightOf(band.rect), window_background_color);
    constexpr int kReach = 3; // of the pixels that one at the band's edge is mixed from
    const int block = reduction_at(doc.zoom).block;
    // Starts are rounded down and ends up, so that no touched block is lost: with blocks of 3,
    // pixels 4 to 10 become blocks 1 to 4.
    const auto in_blocks = [block](const Rect& r) {
        return Rect{static_cast<int16_t>(r.top / block), static_cast<int16_t>(r.left / block),
                    static_cast<int16_t>((r.bottom + block - 1) / block),
                    static_cast<int16_t>((r.right + block - 1) / block)};
    };
    const Rect page = doc.whole(),
               under = common_part(inset_rect(in_blocks(part_in_band(page, band.rect, view)), -kReach, -kReach),
                                   in_blocks(page));
    // The page does not reach this band, and the desk colour filled in above is the whole answer.
    if (EmptyRect(&under)) return true;
    std::vector<uint32_t> pixels(static_cast<size_t>(RectWidthOf(under)) * RectHeightOf(under));
    {
        constexpr Fixed kCorner[2] = {}, kUpright[4] = {kFixedOne, 0, 0, kFixedOne};
        // Within these braces one block is one pixel, and the whole of the block rectangle counts
        // as visible, because the window's region is in other coordinates. Both values return at
        // the closing brace, before the mixing, and on the early return as well.
        const ScopedValue zoom(doc.zoom, kFixedOne / block);
        CanvasTransforms whole_blocks;
        whole_blocks.Init(kCorner, kCorner, doc.zoom, kUpright);
        const ScopedValue visible(visible_region, Region(under));
        BandPainter painter(doc, pixels.data(), under, whole_blocks, may_stop, source);
        painter.ground = ground;
        if (!painter.Paint()) return false;
    }
    show_reduced_unevenly(view.window_to_picture, page, block, pixels.data(), under, band);
    return true;
}

// The squares of a hidden canvas are not reduced: the page is finished on each of their colours.
bool paint_on_squares(canvas& doc, const DisplayBand& band, const CanvasTransforms& view, bool may_stop,
                      picture& source) {
    std::vector<uint32_t> page(static_cast<size_t>(RectWidthOf(band.rect)) * RectHeightOf(band.rect));
    for (const uint32_t square : kSquares) {
        if (!paint_reduced_unevenly(doc, {page.data(), band.rect}, view, may_stop, source, square)) return false;
        size_t i = 0;
        // The squares are found by window coordinates, not by place in the buffer, so they join up
        // from band to band.
        for (int row = band.rect.top; row < band.rect.bottom; ++row)
            for (int column = band.rect.left; column < band.rect.right; ++column, ++i)
                if (square_at(column, row) == square) band.pixels[i] = page[i];
    }
    return true;
}

} // namespace

// True means that the band is unfinished: input was waiting or the scratch row could not be had.
// The buffer must hold the band's width times its height in pixels.
bool canvas::Image(uint32_t* buffer, const Rect& band, const CanvasTransforms& view, bool may_stop, picture* source) {
    // A row of scratch for the combine procedures.
    const int32_t needed = std::max({480, RectWidthOf(band), int32_t{width}});
    // The scratch row is kept and grows only when it is too short. A band of 300 on a canvas 200
    // wide still needs 480.
    if (ppof_pixel_cnt < needed && !reallocate_ppof_buffer(needed)) return true;
    if (is_reduced_unevenly(view.window_to_picture, zoom))
        return !(source->is_hidden() ? paint_on_squares(*this, {buffer, band}, view, may_stop, *source)
                                     : paint_reduced_unevenly(*this, {buffer, band}, view, may_stop, *source));
    return !BandPainter(*this, buffer, band, view, may_stop, *source).Paint();
}

void deinitializeDisplayCode() {
    release_reduction_buffers();
    // Leaving null behind makes a second call harmless here and lets a later wet tile grab a new
    // one.
    if (wet_tile) RIP_ungrab_tile(std::exchange(wet_tile, nullptr));
}

bool test_view_abort() {
    EventRecord event;
    Rect caret;
    // EventAvail only looks, so the click or key that stops a redraw stays queued. A space is
    // taken out and the search goes on, unless TypingCaret reports a caret: then it is text and
    // stops the redraw like another key.
    while (EventAvail(mDownMask | keyDownMask, &event)) {
        if (event.what != keyDown || (event.message & charCodeMask) != ' ' || TypingCaret(&caret)) return true;
        GetNextEvent(keyDownMask, &event); // spaces scroll the page and stop nothing
    }
    return false;
}
