/*
 * Redraws a document in its window, in bands that are composed in memory and then copied.
 * draw_picture turns a changed picture rectangle into a window rectangle, draw_bands cuts the
 * visible parts of it to what span_buffer holds, and draw_band composes, overlays and shows one
 * band. The picture's own pixels come from canvas::Image, whose BandPainter walks the tiles of
 * page, layers and channels. The drawing functions answer true when interrupted, the painter's
 * methods false. visible_region has to be set before a band is painted, because tiles outside it
 * are skipped.
 */
#include "Source/Document/Display/CanvasDisplay.h"

#include <memory>
#include <new>
#include <optional>
#include <utility>

#include "Platform/Events/EventQueue.h"
#include "Platform/Look/Look.h"
#include "Platform/Text/Typing.h"
#include "Platform/Windows/Windows.h"
#include "RIPLib/Source/BrushEngine/BrushDefinitionRecord.h"
#include "RIPLib/Source/BrushEngine/EngineContract.h"
#include "RIPLib/Source/Raster/RasterLibrary.h"
#include "Source/Colour/ColourManagement.h"
#include "Source/ContentLibraries/CloneSettings.h"
#include "Source/ContentLibraries/Patterns.h"
#include "Source/Core/ScopedValue.h"
#include "Source/Document/Compositing/LayerCombine.h"
#include "Source/Document/Compositing/LayerStack.h"
#include "Source/Document/Compositing/Span.h"
#include "Source/Document/Display/DepthDisplay.h"
#include "Source/Document/Display/Reduction.h"
#include "Source/Document/Display/TileRasteriser.h"
#include "Source/Document/Display/TileWalk.h"
#include "Source/Document/Display/TurningView.h"
#include "Source/Document/LayerTree.h"
#include "Source/Document/PictureCreation.h"
#include "Source/Document/PicturePixels.h"
#include "Source/DocumentView/EditArea.h"
#include "Source/DocumentView/Overlays/GridOverlay.h"
#include "Source/DocumentView/Overlays/Guides.h"
#include "Source/DocumentView/Tools/CloneMarkers.h"
#include "Source/DocumentView/Tools/Tool.h"
#include "Source/DocumentView/ViewTokens.h"
#include "Source/FileIO/Frames/FrameStack.h"
#include "Source/Palettes/PaletteObject.h"
#include "Source/PluginHost/PluginLayers.h"
#include "Source/Scripting/Playback.h"
#include "Source/Selections/Marquee.h"
#include "Source/Selections/Masks/LayerMasks.h"
#include "Source/Selections/SelectionState.h"
#include "Source/Shapes/Shape.h"
#include "Source/Shapes/ShapeRaster.h"
#include "Source/Shell/Preferences.h"
#include "Source/Text/Geometry/FloatGeometry.h"
#include "Source/Text/TextLayer.h"
#include "Source/Text/TextTool.h"
#include "Source/ToneEffects/TransferTables.h"
#include "Source/WetMedia/DigitalWet.h"
#include "Source/WetMedia/WatercolourDrying.h"
#include "Source/autopainting/AutoPainter.h"

namespace {

Region visible_region; // the part of the window that can be seen, during a redraw

// Where WithWetPaint lays wet paint over a copy of a tile. There is one for all pictures, so its
// content lasts only until the next wet tile.
ITile* wet_tile = nullptr;
// Holds the band being composed and, behind it, a second one for tracing paper or scratch for the
// lighting. make_span_buffer creates it at first use and it is kept from then on.
std::unique_ptr<uint32_t[]> span_buffer;

// Of the thin line that tells a page of the desk's own tone from the desk.
uint32_t rim_colour() { return Look::mix(window_background_color, Look::colours().quiet, 56); }

// Everything that painting one band needs.
class BandPainter {
public:
    // The document supplies zoom, page size, masks and current layer, the source the pixels and
    // items. They differ when tracing paper is painted: its picture is then seen through the
    // document's view.
    BandPainter(canvas& doc, uint32_t* buffer, const Rect& band, const CanvasTransforms& view, bool may_stop,
                picture& source);

    // False when input is waiting.
    bool Paint();

    // Given by paint_on_squares, by way of paint_reduced_unevenly, to finish the page on one
    // colour of the squares. With it PaintPage has nothing to do.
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
    void DrawLayerTile(layer* item, bool is_current, const VisibleTile& tile);
    void DrawChannelTile(TileMode mode, user_mask* mask, const VisibleTile& tile);
    ITile* WithWetPaint(picture& p, const VisibleTile& tile, ITile* colors, Rect touched);
    const uint32_t* CorrectedWhereSelected(picture& p, const VisibleTile& tile, const uint32_t* colors);
    const uint32_t* WithOnionSkins(const VisibleTile& tile, ITile* colors);

    bool IsCurrent(const cruiser* item) const { return item == doc.current_layer; }
    // The way each tile walk of this class goes, so visibility and interruption are dealt with in
    // one place. fn does not report success: a tile that cannot be loaded is left out and the walk
    // goes on.
    template <typename Function>
    bool ForTiles(const picture& p, int h, int v, const Rect& area, Function fn) const {
        return for_visible_tiles(p, h, v, area, page, band.rect, view, [&](const VisibleTile& tile) {
            // True here skips the tile without ending the walk. The test stands before the one for
            // input so that unseen tiles cost no look at the event queue.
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
    // Reused from tile to tile. What CorrectedWhereSelected returns points into it and must be
    // drawn before the next call.
    std::vector<uint32_t> corrected;
    bool onion_skins;
    user_mask* channel; // shown alone
    bool overlays;      // channels tint the image
    const bool shows_layer_mask;
};

// Members are initialised in the order of their declaration, so page and band are ready when the
// body works out the part shown. Frames shine through only with tracing switched on and a frame
// stack present, which lets WithOnionSkins use the stack without a test.
BandPainter::BandPainter(canvas& doc_, uint32_t* buffer, const Rect& rect, const CanvasTransforms& view_, bool stop,
                         picture& source_)
    : doc(doc_), source(source_), view(view_), band{buffer, rect}, may_stop(stop), page(doc_.whole()),
      transfers(!unity_transfer && &source_ == &doc_), onion_skins(clone_tracing && doc_.frame_stack),
      channel(doc_.view_mask && doc_.view_mask_only && !doc_.view_mask_over ? get_visible_user_mask(&doc_) : nullptr),
      overlays(doc_.view_mask && doc_.view_mask_over && !doc_.view_mask_only),
      shows_layer_mask(is_layer_mask_visible(&doc_)) {
    shown = part_in_band(page, band.rect, view);
    bool is_rect = false;
    // The order of these tests matters: is_rect means something only after is_selection has filled
    // it in.
    obeys_selection = transfers && !transfer_everywhere && is_selection(&doc, &is_rect) && !is_rect;
    if (source.is_hidden()) {
        // The squares of a hidden canvas take the place of the page, so skins, channel tints and a
        // channel shown alone are switched off together.
        onion_skins = overlays = false;
        channel = nullptr;
    }
}

bool BandPainter::Paint() {
    // Whatever the page does not cover keeps this colour, which makes it the desk; with a ground
    // it is what the items lie on.
    std::fill_n(band.pixels, static_cast<size_t>(RectWidthOf(band.rect)) * RectHeightOf(band.rect),
                ground.value_or(window_background_color));
    // Page, items and channels are painted from the bottom up, and the first false stops the rest.
    // The second way of painting items costs another pass over the page, so it is taken only when
    // Spills asks for it.
    if (!PaintPage() || !(Spills() ? PaintWithinPage() : PaintItems()) || (overlays && !PaintChannels())) return false;
    // Comes last because it works on finished pixels: the edge has to fade what the items left
    // there too.
    if (is_smooth_when_turned(view.window_to_picture, doc.zoom))
        soften_page_edge(view.window_to_picture, page, band, rim_colour());
    return true;
}

// Whether a shape or a text, which paint the whole band, may cover the desk around the page.
bool BandPainter::Spills() const {
    Rect all;
    view.window_rect_to_picture_rect(&band.rect, &all);
    // If the band shows nothing but page, no item can reach the desk in it, and the items need not
    // be looked at.
    if (common_part(all, page) == all) return false;
    CruiserIterator items(&source.children, false, true);
    while (const cruiser* item = items.next_item()) {
        const bool paints = (item->kind == CruiserKind::Shape || item->kind == CruiserKind::Text) && !item->is_hidden();
        // Bounds that stick out of the page make an item spill. A selected one is counted in any
        // case, since the drag deltas move it without a change to its bounds.
        if (paints && (item->selected || !(common_part(item->bounds, page) == item->bounds))) return true;
    }
    return false;
}

// What the page leaves as it was, in two colours, is the desk, however the page is turned and reduced.
bool BandPainter::PaintWithinPage() {
    const std::span pixels(band.pixels, static_cast<size_t>(RectWidthOf(band.rect)) * RectHeightOf(band.rect));
    // Expects the page as Paint has just left it, on the desk colour; this copy is both the
    // reference for the comparison and the picture to go on with.
    const std::vector<uint32_t> before(pixels.begin(), pixels.end());
    std::ranges::fill(pixels, ~window_background_color);
    if (!PaintPage()) return false;
    std::vector<bool> is_desk(pixels.size());
    // A pixel that differs between the two paintings let the fill show through. One that the page
    // covers fully is equal in both, whatever its colour, even that of the desk itself.
    for (size_t i = 0; i < pixels.size(); ++i)
        is_desk[i] = pixels[i] != before[i];
    std::ranges::copy(before, pixels.begin());
    if (!PaintItems()) return false;
    for (size_t i = 0; i < pixels.size(); ++i)
        if (is_desk[i]) pixels[i] = window_background_color;
    return true;
}

bool BandPainter::PaintPage() {
    return ground || ForTiles(source, 0, 0, shown, [&](const VisibleTile& tile) { DrawPageTile(tile); });
}

// The tile passed in is not written to, for it belongs to the picture. Without wet paint it is
// returned as it is; otherwise the touched rows are copied to the scratch tile and the paint is
// applied to the copy.
ITile* BandPainter::WithWetPaint(picture& p, const VisibleTile& tile, ITile* colors, Rect touched) {
    const bool has_paint = p.digital_wet && p.digital_wet_plane.valid() &&
                           !p.digital_wet_plane->GetTileControl(tile.index(*p.digital_wet_plane))->IsConstant();
    if (!has_paint || (!wet_tile && !(wet_tile = RIP_grab_tile()))) return colors;
    const ITile* wet = p.digital_wet_plane->GetLoadTile(tile.row, tile.column, false, colors);
    if (!wet) return colors;

    // The part is first fitted to the zoom and then cut to the tile, because its edges become
    // offsets into the tile's memory: row 2 from column 5 begins at 2 * kTileSide + 5.
    adjust_rect_for_areaav(touched, doc.zoom);
    const Rect whole{0, 0, kTileSide, kTileSide};
    touched = common_part(touched, whole);
    const int count = RectWidthOf(touched);
    for (int row = touched.top; row < touched.bottom; ++row) {
        const int at = row * kTileSide + touched.left;
        uint32_t* out = wet_tile->GetData() + at;
        std::copy_n(colors->GetData() + at, count, out);
        DigitalWet::ApplyWetPaint(p, out, wet->GetData() + at, count, global_wet_fringe);
    }
    return wet_tile;
}

// Used when the correction must follow a selection, which the Transfer tile modes are not used
// for. Each row is corrected whole and then mixed back with its old pixels by the selection at
// that row of the picture.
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
    // The count includes the current frame, so a stack of 3 asks for the procedure for three
    // pictures and loads two sheets below.
    const int count = doc.frame_stack->sheet_count;
    const ViewTracingProcedure blend = RIP_get_view_tracing(static_cast<int16_t>(count));
    if (!blend) return colors->GetData();
    ITile* sheets[4] = {};
    const bool was_locked = colors->GetFlag(kTileLocked); // the tile with wet paint always is
    colors->Lock();
    bool complete = true;
    // Stops at the first sheet that is absent. Locks keep the tiles in place while further ones
    // load, and each tile that was locked here is unlocked below, also when the set is incomplete.
    for (int i = 0; i < count - 1 && complete; ++i) {
        picture* sheet = doc.frame_stack->sheets[i];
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
    // Null stands for an incomplete set, and the caller has to test for it before it reads pixels.
    // The buffer behind a good result is shared and is overwritten by the next tile.
    return complete ? tr_pixels.get() : nullptr;
}

// Masks hold a byte for each pixel where the picture holds four, so one mask tile is four picture
// tiles wide. Column 9 is found in mask tile 2, one tile width into its rows, since 9 >> 2 is 2
// and 9 & 3 is 1.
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
    // What is corrected is what is being worked on: the canvas when no layer is current, otherwise
    // the current layer alone.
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
    // Wet paint goes on before the skins and the correction, so that both take it in.
    colors = WithWetPaint(source, tile, colors, tile.local);
    from.tile = colors;
    from.pixels = onion_skins ? WithOnionSkins(tile, colors) : colors->GetData();
    // Skins may have given null, and there would be nothing to copy and correct.
    const bool partly = transferred && obeys_selection && from.pixels;
    if (partly) from.pixels = CorrectedWhereSelected(source, tile, from.pixels);
    // After CorrectedWhereSelected the plain mode is right, as the Transfer mode would correct the
    // pixels a second time.
    RasterizeTile(transferred && !partly ? TileMode::CopyTransfer : TileMode::Copy, view.window_to_picture, tile.part,
                  tile.position, from, band, nullptr, doc.zoom);
}

bool BandPainter::PaintItems() {
    CruiserIterator items(&source.children, false, true);
    while (cruiser* item = items.next_item()) {
        // A visible layer mask leaves only the current item on the page. Otherwise the mask-only
        // view hides the items altogether.
        const bool is_shown = shows_layer_mask ? IsCurrent(item) : !doc.view_mask_only;
        if (is_shown && !item->is_hidden() && !PaintItem(item)) return false;
    }
    return true;
}

// Shapes and text draw themselves in the band's own coordinates.
COffsetAffine2D to_band(const CanvasTransforms& view, const Rect& band, const cruiser& item) {
    // Window coordinates become band coordinates by taking off the band's corner: window row 240
    // is row 40 of a band whose top is 200. Whole pixels keep an item from shifting against the
    // next band.
    COffsetAffine2D map = on_whole_pixels(view.picture_to_window);
    map.Translate({-band.left * kFixedOne, -band.top * kFixedOne});
    if (item.selected) map.TranslateSource({-drag_delta_x * kFixedOne, -drag_delta_y * kFixedOne});
    return map;
}

// Such a layer ends sharply at its bounds.
bool shows_clear_pixels(const layer& item) { return !item.mask_on || item.mask_inverted; }

// By how much averaged pixels reach beyond the paint that is in them.
int averaged_rim(const cruiser& item, Fixed zoom) {
    // Only items with pixels are averaged, so shapes, texts and groups get 0. At a span of 2 the
    // rim is one pixel.
    const auto* pixels = item.has_pixels() ? static_cast<const layer*>(&item) : nullptr;
    return pixels && !shows_clear_pixels(*pixels) ? reduction_at(zoom).span() - 1 : 0;
}

bool BandPainter::PaintItem(cruiser* item) {
    // What is drawn can be a different object from the item in the tree. It borrows the mask
    // pointer and does not own it, while the questions about selection and the current layer keep
    // going to the item.
    cruiser* drawn = drawn_item(item);
    if (drawn != item) {
        drawn->layer_mask = item->layer_mask; // lent; the picture gives it up before it goes
        drawn->view_mask = item->view_mask;
    }

    const int dh = item->selected ? drag_delta_x : 0, dv = item->selected ? drag_delta_y : 0;
    Rect area = drawn->bounds;
    // The area only has to be large enough: it decides whether the item is looked at in this band
    // and which tiles are walked. A mask that is viewed may cover any part of the canvas.
    if (drawn->view_mask && drawn->layer_mask && drawn->layer_mask->visible) {
        area = doc.bounds;
    } else if (auto* pixels = dynamic_cast<picture*>(drawn); pixels && pixels->digital_wet) {
        // Wet paint can lie outside the layer's bounds. Its rectangle starts from the layer's
        // corner, so with an offset of 50 its column 10 is column 60 of the picture.
        const Rect wet = offset_rect(*pixels->digital_wet->GetWetRect(), drawn->offset_h, drawn->offset_v);
        UnionRect(&area, &wet, &area);
    }
    OffsetRect(&area, dh, dv);
    // Negative insets enlarge the area, so that the pixels mixed from paint just inside the edge
    // are not cut off.
    const int rim = averaged_rim(*drawn, doc.zoom);
    InsetRect(&area, -rim, -rim);
    // An item outside the band is finished, not interrupted, hence true.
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
        // Filling comes before stroking, as the outline has to stay visible over the fill.
        if (s->is_filled()) screen_render_shape(s, map, band.pixels, rows, columns, &whole, false);
        if (s->is_stroked()) screen_render_shape(s, map, band.pixels, rows, columns, &whole, true);
        return true;
    }
    case CruiserKind::Text: {
        DTAffine2D map;
        map.Init(to_band(view, band.rect, *item));
        CText* text = static_cast<text_cruiser*>(drawn)->text;
        if (text) text->Render(map, band.pixels, rows, columns, &whole);
        return true;
    }
    default:
        return PaintLayer(static_cast<layer*>(drawn), IsCurrent(item), area, drawn->offset_h + dh,
                          drawn->offset_v + dv);
    }
}

// Whether a tile without paint can change what lies below.
bool is_clear(const layer& item, const VisibleTile& tile) {
    // One look at the tile's control answers for all its pixels, without loading them. 255 in the
    // top byte is taken as having no paint.
    const ITileControl* control = item.color_plane->GetTileControl(tile.index(*item.color_plane));
    const bool unseen = control->IsConstant() && control->GetConstValue() >> 24 == 255;
    return unseen && !shows_clear_pixels(item) && !item.view_mask && !item.digital_wet;
}

bool BandPainter::PaintLayer(layer* item, bool is_current, const Rect& area, int h, int v) {
    const mask_entry* selected = doc.get_selected_mask();
    const bool as_mask =
        item->layer_mask && item->layer_mask->visible && selected && selected->mask == item->layer_mask;
    // The flag is changed only while this layer is walked, and is_clear reads it to keep masked
    // tiles from being skipped. The old value is put back on both outcomes of the walk.
    const bool viewed = std::exchange(item->view_mask, as_mask && is_current);
    float_combine_setup(item, false);

    user_mask* mask = as_mask ? get_visible_user_mask(item) : nullptr;
    const bool finished = ForTiles(*item, h, v, common_part(area, shown), [&](const VisibleTile& tile) {
        if (!mask) {
            if (is_clear(*item, tile)) return;
            // A copy is narrowed, so the walk's own tile stays as it was. Both h and v include the
            // drag, as the area does, so the drag cancels out in the subtraction and the layer is
            // cut at its own bounds.
            VisibleTile within = tile;
            if (shows_clear_pixels(*item))
                within.local = common_part(tile.local, offset_rect(area, -h - tile.rect.left, -v - tile.rect.top));
            return DrawLayerTile(item, is_current, within);
        }
        const bool transferred = transfers && !doc.current_layer;
        const TileMode mode = transferred ? TileMode::MaskCombineTransfer : TileMode::MaskCombine;
        // A mask other than the layer's own goes the way of the channels. The layer's mask
        // supplies bytes by canvas position, so the tile's corner has the layer's offset added to
        // it.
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

void BandPainter::DrawLayerTile(layer* item, bool is_current, const VisibleTile& tile) {
    ITile* colors = item->color_plane->load_tile(tile.column, tile.row, false, false);
    if (!colors) return;
    Rect touched = tile.local;
    // Averaging can start before the part that is shown, so the part is widened to the left and
    // top by one window pixel's worth of picture and one more. At a quarter of full size that is 5
    // pixels, at full size 2.
    const int margin = doc.zoom <= 0 ? 1 : kFixedOne / doc.zoom + 1;
    touched.left = static_cast<int16_t>(std::max(0, touched.left - margin));
    touched.top = static_cast<int16_t>(std::max(0, touched.top - margin));

    colors = WithWetPaint(*item, tile, colors, touched);
    TileSource from{.pixels = colors->GetData(), .rect = tile.rect, .local = tile.local, .tile = colors};
    if (mask_in_force(item))
        from.mask_bytes = item->layer_mask->GetApplyTile(static_cast<int16_t>(tile.rect.top + item->offset_v),
                                                         static_cast<int16_t>(tile.rect.left + item->offset_h));
    const bool transferred = transfers && is_current;
    // Done after the wet paint has gone on and on a copy, so the layer's stored pixels stay
    // uncorrected.
    if (transferred && obeys_selection) from.pixels = CorrectedWhereSelected(*item, tile, from.pixels);
    RasterizeTile(transferred && !obeys_selection ? TileMode::CombineTransfer : TileMode::Combine,
                  view.window_to_picture, tile.part, tile.position, from, band, ppof_buf, doc.zoom);
}

bool BandPainter::PaintChannels() {
    // Walks the document and not the source: the channels belong to the document. They are laid
    // one over the other in the order of its list.
    return ForTiles(doc, 0, 0, shown, [&](const VisibleTile& tile) {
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
    // Rounds outwards, so that a rectangle ending inside a block keeps that block: with blocks of
    // 4, columns 5 to 9 become blocks 1 to 3.
    const auto in_blocks = [block](const Rect& r) {
        return Rect{static_cast<int16_t>(r.top / block), static_cast<int16_t>(r.left / block),
                    static_cast<int16_t>((r.bottom + block - 1) / block),
                    static_cast<int16_t>((r.right + block - 1) / block)};
    };
    // The blocks under the band are widened for the mixing and then cut to the page, so that no
    // memory goes to blocks outside it.
    const Rect page = doc.whole(),
               under = common_part(inset_rect(in_blocks(part_in_band(page, band.rect, view)), -kReach, -kReach),
                                   in_blocks(page));
    if (EmptyRect(&under)) return true;
    std::vector<uint32_t> pixels(static_cast<size_t>(RectWidthOf(under)) * RectHeightOf(under));
    {
        constexpr Fixed kCorner[2] = {}, kUpright[4] = {kFixedOne, 0, 0, kFixedOne};
        // The painter below reads the zoom from the document, so it is changed there for a moment;
        // with blocks of 2 it becomes half size. The visible region is swapped for the same
        // reason, as it is tested against tiles in block coordinates. Both go back when the braces
        // are left, by whichever way.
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
    // Each round paints the complete page on one colour and keeps the pixels whose square has that
    // colour. That way half-clear paint mixes with its own square, and the edges of the squares
    // stay sharp.
    for (const uint32_t square : kSquares) {
        if (!paint_reduced_unevenly(doc, {page.data(), band.rect}, view, may_stop, source, square)) return false;
        size_t i = 0;
        for (int row = band.rect.top; row < band.rect.bottom; ++row)
            for (int column = band.rect.left; column < band.rect.right; ++column, ++i)
                if (square_at(column, row) == square) band.pixels[i] = page[i];
    }
    return true;
}

// The picture that tracing paper lays over the document, or null.
picture* tracing_source(canvas* doc, bool unrestricted) {
    if (!clone_tracing || !clone_source || clone_source == doc) return nullptr;
    const int mode = glbUmbrane.bdef ? glbUmbrane.bdef->clone_type : 0;
    // Paper can be laid only where the source matches the document point for point: in mode 0, or
    // in mode 1 with no offset. A horizontal offset of 5 in mode 1 gives null.
    const bool in_place = mode == 0 || (mode == 1 && !master_clone_delta_h && !master_clone_delta_v);
    const bool fits = clone_source->width == doc->width && clone_source->height == doc->height;
    if (!in_place || (!fits && !unrestricted) || clone_source == GetCurrentPatternFromLibrary()) return nullptr;
    // The embedded source takes the place of the other only after that one has passed the tests
    // above.
    return doc->embedded_clone_source ? doc->embedded_clone_source : clone_source;
}

void lay_tracing(uint32_t* pixels, const uint32_t* tracing, int32_t count, float opacity) {
    if (opacity == 0.5f) {
        // Half and half is done on four bytes at once. Clearing the lowest bit of each byte first
        // keeps it from being shifted into the next byte. Bytes of 100 and 200 give 50 + 100 =
        // 150, and 255 on 255 gives 254.
        for (int32_t i = 0; i < count; ++i)
            pixels[i] = ((pixels[i] & 0xFEFEFEFE) >> 1) + ((tracing[i] & 0xFEFEFEFE) >> 1);
        return;
    }
    auto* bytes = reinterpret_cast<uint8_t*>(pixels);
    const auto* over = reinterpret_cast<const uint8_t*>(tracing);
    // Adding 0.5 rounds to the nearest value: 100 under 200 at an opacity of 0.25 gives 125. The
    // opacity has to lie between 0 and 1, or the sum can leave the range of a byte.
    for (int32_t i = 0; i < 4 * count; ++i)
        bytes[i] = static_cast<uint8_t>(static_cast<float>(bytes[i]) * (1 - opacity) +
                                        static_cast<float>(over[i]) * opacity + 0.5f);
}

void draw_text_selections(canvas* doc, uint32_t* pixels, const Rect& band) {
    const int16_t tool = Tessary::Umbrane::Tools::CToolSelector::ChosenTool();
    if (tool != ToolNumber::Text && tool != ToolNumber::ShapeSelection) return;
    Rect shown;
    doc->transforms.window_rect_to_picture_rect(&band, &shown);
    // The marks reach beyond the text itself, so texts just outside the band are let in as well.
    InsetRect(&shown, -text_marks_margin(*doc), -text_marks_margin(*doc));
    CruiserIterator items(&doc->children, false, true);
    while (cruiser* item = items.next_item()) {
        if (item->kind != CruiserKind::Text || item->is_hidden() || !item->selected) continue;
        if (tool == ToolNumber::Text && is_left_text(item)) continue; // the tool is for the next one
        CText* text = static_cast<text_cruiser*>(item)->text;
        // The bounds are moved by the drag before the test, as to_band moves the drawing; without
        // that a dragged text would lose its marks in the bands it enters.
        const Rect met = common_part(offset_rect(item->bounds, drag_delta_x, drag_delta_y), shown);
        if (!text || EmptyRect(&met)) continue;
        DTAffine2D map;
        map.Init(to_band(doc->transforms, band, *item));
        const Rect whole = offset_rect(band, -band.left, -band.top);
        // Only the current layer under the text tool is marked as being typed in; other selected
        // texts are drawn with the flag off.
        const bool is_typed = tool == ToolNumber::Text && item == doc->current_layer;
        text->RenderSelection(map, pixels, whole.bottom, whole.right, &whole, is_typed);
    }
}

// Copies a finished band to its place in the window. The pixels may be changed on the way, so they
// are not to be composed upon afterwards.
void show_band(uint32_t* pixels, const Rect& band, CGrafPtr port) {
    const Rect whole = offset_rect(band, -band.left, -band.top);
    PixMap map;
    map.baseAddr = reinterpret_cast<Ptr>(pixels);
    // Four bytes a pixel with no padding: a band 300 wide has rows of 1200 bytes, just as the
    // painter filled them.
    map.rowBytes = 4 * whole.right;
    map.bounds = whole;
    map.pixelSize = 32;
    if (prefs.color_management) GetUmbraneCMM()->OutputPreview(map, pixels, whole);
    SetPort(port);
    // CopyBits tints what it copies with the port's foreground and background colours, so these
    // have to be black and white for the colours to come through unaltered.
    ForeColor(blackColor);
    BackColor(whiteColor);
    CopyBits(&map, GetPortBitMapForCopyBits(port), &whole, &band, ditherCopy, nullptr);
}

// False when memory is short, and the next redraw tries again. The room is asked for in bytes,
// four to a pixel, whereas span_buffer_size counts pixels.
bool make_span_buffer() {
    if (!span_buffer && RIP_memory_prep(4 * span_buffer_size))
        span_buffer.reset(new (std::nothrow) uint32_t[span_buffer_size]);
    return span_buffer != nullptr;
}

// The window rectangle that a picture rectangle, or the whole view, covers.
Rect window_area(const canvas& doc, const DisplayTarget& target, const Rect* picture_rect, const Rect& area) {
    // With the grid shown, the whole content area is redrawn, however small the change, and it is
    // not cut to the image area.
    if (shows_grid(true) && target.area) return target.content_area;
    if (!picture_rect) return target.image_area;
    Rect window;
    doc.transforms.picture_rect_to_window_rect(&area, &window);
    // At full size and below, a picture pixel can end within a window pixel and rounding could
    // miss it, so one more is taken on each side.
    if (doc.zoom <= kFixedOne) InsetRect(&window, -1, -1);
    return common_part(window, target.image_area);
}

// What lies over the picture in a band.
struct Overlay {
    picture* tracing = nullptr; // null without tracing paper
    bool lighting = false;
};

// The picture as a band of the window shows it. True when input has interrupted it.
bool compose_band(canvas* doc, uint32_t* pixels, const Rect& band, const Overlay& over, bool may_stop) {
    const int32_t count = RectWidthOf(band) * RectHeightOf(band);
    // The second half of the buffer begins right behind the band. With tracing paper it has to
    // hold a full band, which draw_bands ensures by halving the number of rows.
    uint32_t* rest = pixels + count;
    if (doc->Image(pixels, band, doc->transforms, may_stop, doc)) return true;
    if (over.lighting && light_band(doc, pixels, band, doc->transforms, rest, span_buffer_size - count, may_stop))
        return true;
    if (over.tracing) {
        // The traced picture goes through the same view as the document, so both buffers agree
        // pixel by pixel when they are mixed. An interruption here also gives up the part already
        // composed.
        if (doc->Image(rest, band, doc->transforms, may_stop, over.tracing)) return true;
        lay_tracing(pixels, rest, count, get_tracing_paper_opacity());
    }
    return false;
}

// Around a page that is upright or turned by quarters; the edge of another fades into the line's colour. A reduced page
// may reach a pixel further than it should, which the line covers.
void draw_page_rim(const canvas& doc, uint32_t* pixels, const Rect& band) {
    // Corners come as pairs of horizontal and vertical values, so an even index is a column and an
    // odd one a row. The limit of 32766 leaves room for the inset by one below, which must still
    // fit into 16 bits.
    const Rect whole = doc.whole();
    Fixed corners[8]; // the first and the last pair are opposite ones
    doc.transforms.picture_rect_to_window_rect4(&whole, corners);
    // The first pixel that begins in the page, but for a trace, is the first that shows it. Where the page runs back,
    // its end is not in it.
    constexpr int64_t kNearlyOne = kFixedOne - kFixedOne / 32, kFarAway = INT16_MAX - 1;
    const auto edge = [&](int i) {
        const bool runs_back = corners[i % 2] > corners[6 + i % 2];
        // An edge at 10 + 1/64 still counts as 10, for the sum stays below 11, but 10 + 1/16 gives
        // 11. Running back, an edge at exactly 10 gives 11, as the pixel that begins there lies
        // outside the page.
        const int64_t first = (corners[i] + (runs_back ? kFixedOne : kNearlyOne)) >> 16;
        return static_cast<int16_t>(std::clamp(first, -kFarAway, kFarAway));
    };
    Rect page;
    Pt2Rect({edge(1), edge(0)}, {edge(7), edge(6)}, &page);
    // The first two corners share a row when the page is upright and a column when it is turned by
    // a quarter. At other angles there is no straight line to draw.
    const bool is_aligned = corners[1] == corners[3] || corners[0] == corners[2];
    if (!is_aligned || EmptyRect(&page) || common_part(band, page) == band) return;
    // The page grown by one pixel, less the page, is a frame one pixel wide. Cutting it to the
    // band keeps the fill below inside the buffer.
    const Region rim = (Region(inset_rect(page, -1, -1)) - Region(page)) & Region(band);
    for (const Rect& r : rim.rects())
        for (int row = r.top; row < r.bottom; ++row)
            std::fill_n(pixels + (row - band.top) * RectWidthOf(band) + r.left - band.left, RectWidthOf(r),
                        rim_colour());
}

// All that a band of the window shows. True when input has interrupted it: nothing has reached the window then.
bool draw_band(canvas* doc, const DisplayTarget& target, const Rect& band, const Overlay& over, bool may_stop) {
    uint32_t* pixels = span_buffer.get();
    // A turning view supplies the band by itself and cannot be interrupted here; otherwise the
    // band is composed from the tiles.
    if (const TurningView* turning = TurningView::Of(*doc))
        turning->Draw(pixels, band);
    else if (compose_band(doc, pixels, band, over, may_stop))
        return true;
    if (target.area) {
        // Rim and grid belong to a window with an edit area. They are painted into the buffer
        // before the copy, so the window does not flicker between picture and overlay.
        draw_page_rim(*doc, pixels, band);
        render_grid(*target.area, pixels, band);
    }
    draw_text_selections(doc, pixels, band);
    show_band(pixels, band, target.port);
    // Running paint is redrawn more often than the outline moves on, and the band may be seen at once.
    if (target.area && paint_runs(*doc)) restore_marquee(*target.area, band);
    return false;
}

// What can be seen of a window rectangle, in rectangles.
std::vector<Rect> visible_parts(const Rect& window) {
    constexpr size_t kMost = 32; // each costs a little of its own
    const Region seen = visible_region & Region(window);
    // A window covered by many small others could break into hundreds of pieces. Beyond 32 the box
    // around them is drawn in one, including some pixels that cannot be seen.
    if (seen.rects().size() > kMost) return {seen.bounds()};
    return {seen.rects().begin(), seen.rects().end()};
}

// Draws it in bands. True when one was interrupted; it and the rest are then added to `pending`.
bool draw_bands(canvas* doc, const DisplayTarget& target, const Rect& window, RgnHandle pending) {
    if (!make_span_buffer()) return false;
    Overlay over{.tracing = tracing_source(doc, target.unrestricted_tracing)};
    // Lighting gives way to tracing paper, so at most one of them needs the second half of the
    // buffer.
    over.lighting = doc->depth_plane.valid() && doc->impasto && doc->impasto_shown && !over.tracing;
    // Both need as much memory again.
    const int share = over.lighting || over.tracing ? 2 : 1;

    SetPort(target.port);
    ClipRect(&target.image_area);
    // BandPainter skips tiles by this region and visible_parts cuts by it, so it is fetched before
    // either is used.
    GetPortVisibleRegion(target.port, &visible_region);
    bool interrupted = false;
    for (const Rect& part : visible_parts(window)) {
        // As many rows as fit, but at least one. If the buffer held 100000 pixels, shared by two,
        // a part 500 wide would be drawn in bands of 100 rows.
        const int rows = std::clamp(span_buffer_size / share / RectWidthOf(part), 1, RectHeightOf(part));
        for (int top = part.top; top < part.bottom; top += rows) {
            const Rect band{static_cast<int16_t>(top), part.left,
                            static_cast<int16_t>(std::min<int>(top + rows, part.bottom)), part.right};
            // After an interruption the remaining bands are not drawn, only noted. The pointer
            // itself serves as may_stop: a caller who gives no region to collect the rest gets a
            // redraw that input does not stop.
            interrupted = interrupted || draw_band(doc, target, band, over, pending);
            // Only what can be seen is added, so the caller does not come back for covered pixels.
            if (interrupted && pending) *pending = *pending | (Region(band) & visible_region);
        }
    }
    return interrupted;
}

} // namespace

// Paints any picture through a given view into memory, without touching the window. Note the
// turned sense: true is failure, either by waiting input or for lack of scratch, and the buffer's
// content is then unfinished.
bool canvas::Image(uint32_t* buffer, const Rect& band, const CanvasTransforms& view, bool may_stop, picture* source) {
    // A row of scratch for the combine procedures.
    const int32_t needed = std::max({480, RectWidthOf(band), int32_t{width}});
    if (ppof_pixel_cnt < needed && !reallocate_ppof_buffer(needed)) return true;
    if (is_reduced_unevenly(view.window_to_picture, zoom))
        return !(source->is_hidden() ? paint_on_squares(*this, {buffer, band}, view, may_stop, *source)
                                     : paint_reduced_unevenly(*this, {buffer, band}, view, may_stop, *source));
    return !BandPainter(*this, buffer, band, view, may_stop, *source).Paint();
}

bool draw_picture(canvas* doc, const DisplayTarget& target, const Rect* picture_rect, RgnHandle pending) {
    if (clone_tracing && doc == canvas::main_buffer) AutoPainting::follow_source_layer();
    // Worked out once, so that the calls of redraw_clone_marker before and after the drawing both
    // happen or neither does.
    const bool hides_marker = clone_marker_onscreen && clone_source == doc;
    if (hides_marker) redraw_clone_marker();

    Rect changed = picture_rect ? *picture_rect : doc->whole();
    const cruiser* current = doc->current_layer;
    // A visible mask that is larger or smaller than its layer can change the picture outside the
    // given rectangle, so all of it is redrawn. The first test guards the access to the mask in
    // the others.
    if (layer_mask::IsLayerMaskSelected(current, doc) && current->layer_mask->visible &&
        !(current->layer_mask->GetFullRect() == current->bounds))
        changed = doc->whole();
    // Gets the rectangle by pointer and may alter it, so it has to run before the window area is
    // worked out.
    pf_update_lens(doc, &changed);

    const Rect window = window_area(*doc, target, picture_rect, changed);
    const bool interrupted = !EmptyRect(&window) && draw_bands(doc, target, window, pending);
    // A buffered port shows its content only when flushed. This is left out during full playback,
    // and it covers the whole rectangle even if some bands are still pending.
    if (!full_playback && QDIsPortBuffered(target.port)) {
        Region drawn(window);
        QDFlushPortBuffer(target.port, &drawn);
    }
    draw_ghosts(doc);
    // draw_bands has narrowed the clip to the image area. It is opened to the whole plane again,
    // so that the guides and whatever is drawn later are not cut off.
    constexpr Rect kWholePlane{-32767, -32767, 32767, 32767};
    ClipRect(&kWholePlane);
    if (target.area && doc->guides && doc->guides->shown) draw_guides(*target.area);
    if (hides_marker) redraw_clone_marker();
    return interrupted;
}

bool draw_picture(const UmbrEditArea& area, const Rect* picture_rect, RgnHandle pending) {
    canvas* doc = area.GetCanvas();
    DisplayTarget target{.port = GetWindowPort(area.GetWindow()), .content_area = doc->view_rect, .area = &area};
    // This flag lets tracing_source accept a source whose size differs from the document's; the
    // other conditions there still hold.
    target.unrestricted_tracing = area.vuvudAzo;
    clip_image_area(area, &target.image_area);
    return draw_picture(doc, target, picture_rect, pending);
}

bool draw_picture(canvas* doc, const Rect* picture_rect, RgnHandle pending) {
    // A document without an edit area has no window to draw in. The answer is false, as nothing
    // was interrupted.
    return doc->edit_area && draw_picture(*doc->edit_area, picture_rect, pending);
}

void deinitializeDisplayCode() {
    release_reduction_buffers();
    // The pointer is cleared as the tile is given back, so that it cannot be released twice.
    if (wet_tile) RIP_ungrab_tile(std::exchange(wet_tile, nullptr));
}

bool test_view_abort() {
    EventRecord event;
    Rect caret;
    // Looks without removing, so the event that ends the redraw is still there to be handled.
    // Spaces are taken out one by one until something else or nothing is left; while a text caret
    // is active a space counts as typing and stops the redraw.
    while (EventAvail(mDownMask | keyDownMask, &event)) {
        if (event.what != keyDown || (event.message & charCodeMask) != ' ' || TypingCaret(&caret)) return true;
        GetNextEvent(keyDownMask, &event); // spaces scroll the page and stop nothing
    }
    return false;
}

void draw_ghosts(canvas* doc) {
    // A document with no ghost still gets its control points drawn; a ghost whose points are not
    // set is what holds them back.
    if (!doc->ghost || doc->ghost->points) draw_clone_control_points(doc);
}
