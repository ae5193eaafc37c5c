/*
 * Draws a document's picture into a window or another port. The draw_picture overloads narrow down
 * to one that works out the window rectangle to redraw; draw_bands cuts its visible parts into
 * bands that fit one shared buffer, and draw_band composes each there, lays rim, grid and text
 * selections over it and copies it to the port. Input can interrupt this when the caller passes a
 * pending region, which then collects what is still to be drawn. Because span_buffer and
 * visible_region are shared, one drawing has to end before another begins.
 */
#include "Source/DocumentView/Display/CanvasDisplay.h"

#include <memory>
#include <new>

#include "Platform/Events/EventQueue.h"
#include "Platform/Text/Typing.h"
#include "Platform/Windows/Windows.h"
#include "RIPLib/Source/BrushEngine/BrushDefinitionRecord.h"
#include "RIPLib/Source/BrushEngine/EngineContract.h"
#include "RIPLib/Source/Raster/RasterLibrary.h"
#include "Source/Colour/ColourManagement.h"
#include "Source/ContentLibraries/CloneSettings.h"
#include "Source/ContentLibraries/Patterns.h"
#include "Source/Core/Rectangles.h"
#include "Source/Document/Display/BandPainter.h"
#include "Source/Document/Display/DepthDisplay.h"
#include "Source/Document/LayerTree.h"
#include "Source/Document/Masks/LayerMasks.h"
#include "Source/Document/Outlines/FloatGeometry.h"
#include "Source/Document/Outlines/Shape.h"
#include "Source/DocumentView/Display/TurningView.h"
#include "Source/DocumentView/EditArea.h"
#include "Source/DocumentView/Overlays/GridOverlay.h"
#include "Source/DocumentView/Overlays/Grids.h"
#include "Source/DocumentView/Overlays/Guides.h"
#include "Source/DocumentView/Tools/CloneMarkers.h"
#include "Source/DocumentView/Tools/Tool.h"
#include "Source/DocumentView/ViewTokens.h"
#include "Source/PluginHost/PluginLayers.h"
#include "Source/Program/Preferences.h"
#include "Source/Scripting/Playback.h"
#include "Source/Selections/Marquee.h"
#include "Source/Selections/SelectionState.h"
#include "Source/Text/TextLayer.h"
#include "Source/Text/TextTool.h"
#include "Source/WetMedia/WatercolourDrying.h"
#include "Source/autopainting/AutoPainter.h"

namespace {

// Allocated at the first drawing and kept. A band's pixels stand at its start; with lighting or
// tracing paper, the space behind them is scratch.
std::unique_ptr<uint32_t[]> span_buffer;

// The picture that tracing paper lays over the document, or null.
picture* tracing_source(canvas* doc, bool unrestricted) {
    if (!clone_tracing || !clone_source || clone_source == doc) return nullptr;
    const int mode = glbUmbrane.bdef ? glbUmbrane.bdef->clone_type : 0;
    // Type 0 passes whatever the offsets are, type 1 only while both are zero, and other types
    // show no tracing paper. Without a brush definition the type counts as 0.
    const bool in_place = mode == 0 || (mode == 1 && !master_clone_delta_h && !master_clone_delta_v);
    const bool fits = clone_source->width == doc->width && clone_source->height == doc->height;
    if (!in_place || (!fits && !unrestricted) || clone_source == GetCurrentPatternFromLibrary()) return nullptr;
    // The checks above look at clone_source even when the embedded picture is the one shown.
    return doc->embedded_clone_source ? doc->embedded_clone_source : clone_source;
}

void lay_tracing(uint32_t* pixels, const uint32_t* tracing, int32_t count, float opacity) {
    // Halves four bytes at once. Clearing each lowest bit first keeps it from being shifted into
    // the neighbouring byte; the price is that 255 over 255 gives 254.
    if (opacity == 0.5f) {
        for (int32_t i = 0; i < count; ++i)
            pixels[i] = ((pixels[i] & 0xFEFEFEFE) >> 1) + ((tracing[i] & 0xFEFEFEFE) >> 1);
        return;
    }
    // Opacity has to lie between 0 and 1, or a byte may overflow. At 0.25, 200 under 100 gives 150
    // + 25 = 175.
    auto* bytes = reinterpret_cast<uint8_t*>(pixels);
    const auto* over = reinterpret_cast<const uint8_t*>(tracing);
    for (int32_t i = 0; i < 4 * count; ++i)
        bytes[i] = static_cast<uint8_t>(static_cast<float>(bytes[i]) * (1 - opacity) +
                                        static_cast<float>(over[i]) * opacity + 0.5f);
}

void draw_text_selections(canvas* doc, uint32_t* pixels, const Rect& band) {
    const int16_t tool = Tessary::Umbrane::Tools::CToolSelector::ChosenTool();
    if (tool != ToolNumber::Text && tool != ToolNumber::ShapeSelection) return;
    Rect shown;
    doc->transforms.window_rect_to_picture_rect(&band, &shown);
    // The marks reach beyond the text's bounds, so the band is widened by their margin; otherwise
    // a text just outside it would lose the marks that reach in.
    InsetRect(&shown, -text_marks_margin(*doc), -text_marks_margin(*doc));
    CruiserIterator items(&doc->children, false, true);
    while (cruiser* item = items.next_item()) {
        if (item->kind != CruiserKind::Text || item->is_hidden() || !item->selected) continue;
        if (tool == ToolNumber::Text && is_left_text(item)) continue; // the tool is for the next one
        CText* text = static_cast<text_cruiser*>(item)->text;
        // Tested where the item shows during a drag, not where its bounds still are.
        const Rect met = common_part(offset_rect(item->bounds, drag_delta_x, drag_delta_y), shown);
        if (!text || EmptyRect(&met)) continue;
        DTAffine2D map;
        map.Init(to_band(doc->transforms, band, *item));
        // The buffer's first pixel is the band's top left corner, so with the origin there bottom
        // and right are also its height and width.
        const Rect whole = offset_rect(band, -band.left, -band.top);
        const bool is_typed = tool == ToolNumber::Text && item == doc->current_layer;
        text->RenderSelection(map, pixels, whole.bottom, whole.right, &whole, is_typed);
    }
}

void show_band(uint32_t* pixels, const Rect& band, CGrafPtr port) {
    const Rect whole = offset_rect(band, -band.left, -band.top);
    PixMap map;
    map.baseAddr = reinterpret_cast<Ptr>(pixels);
    map.rowBytes = 4 * whole.right;
    map.bounds = whole;
    map.pixelSize = 32;
    // The map and the output pointer name the same memory, so the preview replaces the band's
    // colours in place.
    if (prefs.color_management) GetUmbraneCMM()->OutputPreview(map, pixels, whole);
    SetPort(port);
    // CopyBits tints what it copies with the port's colours; black on white leaves the pixels as
    // they are.
    ForeColor(blackColor);
    BackColor(whiteColor);
    CopyBits(&map, GetPortBitMapForCopyBits(port), &whole, &band, ditherCopy, nullptr);
}

bool make_span_buffer() {
    // The allocation gives null instead of throwing. draw_bands then draws nothing, and the next
    // drawing tries again.
    if (!span_buffer && RIP_memory_prep(4 * span_buffer_size))
        span_buffer.reset(new (std::nothrow) uint32_t[span_buffer_size]);
    return span_buffer != nullptr;
}

// The window rectangle that a picture rectangle, or the whole view, covers.
Rect window_area(const canvas& doc, const DisplayTarget& target, const Rect* picture_rect, const Rect& area) {
    // While a grid shows, a window is redrawn over its whole content area, however small the
    // change.
    if (shows_grid(true) && target.area) return target.content_area;
    if (!picture_rect) return target.image_area;
    Rect window;
    doc.transforms.picture_rect_to_window_rect(&area, &window);
    // At 100% and below, the area grows by a pixel on each side, before it is cut to the image
    // area.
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
    // draw_bands halves the size of a band when there is lighting or tracing paper, so at least
    // count pixels are free here.
    uint32_t* rest = pixels + count;
    if (doc->Image(pixels, band, doc->transforms, may_stop, doc)) return true;
    if (over.lighting && light_band(doc, pixels, band, doc->transforms, rest, span_buffer_size - count, may_stop))
        return true;
    if (over.tracing) {
        // The source goes through the same transforms as the document, so that both lie pixel on
        // pixel when they are mixed.
        if (doc->Image(rest, band, doc->transforms, may_stop, over.tracing)) return true;
        lay_tracing(pixels, rest, count, get_tracing_paper_opacity());
    }
    return false;
}

// Around a page that is upright or turned by quarters; the edge of another fades into the line's colour. A reduced page
// may reach a pixel further than it should, which the line covers.
void draw_page_rim(const canvas& doc, uint32_t* pixels, const Rect& band) {
    const Rect whole = doc.whole();
    Fixed corners[8]; // the first and the last pair are opposite ones
    doc.transforms.picture_rect_to_window_rect4(&whole, corners);
    // The first pixel that begins in the page, but for a trace, is the first that shows it. Where the page runs back,
    // its end is not in it.
    constexpr int64_t kNearlyOne = kFixedOne - kFixedOne / 32, kFarAway = INT16_MAX - 1;
    // Coordinate i is compared with the same axis of the opposite corner. Running forward, 10.02
    // gives pixel 10 and 10.05 gives 11; running back, 10.0 gives 11.
    const auto edge = [&](int i) {
        const bool runs_back = corners[i % 2] > corners[6 + i % 2];
        const int64_t first = (corners[i] + (runs_back ? kFixedOne : kNearlyOne)) >> 16;
        // Stopping one short of the 16-bit range leaves room for the rim, which reaches one pixel
        // further out.
        return static_cast<int16_t>(std::clamp(first, -kFarAway, kFarAway));
    };
    Rect page;
    Pt2Rect({edge(1), edge(0)}, {edge(7), edge(6)}, &page);
    // The first two corners share their y on an upright page and their x on one turned by a
    // quarter.
    const bool is_aligned = corners[1] == corners[3] || corners[0] == corners[2];
    if (!is_aligned || EmptyRect(&page) || common_part(band, page) == band) return;
    // The ring one pixel wide just outside the page, as far as it lies in this band.
    const Region rim = (Region(inset_rect(page, -1, -1)) - Region(page)) & Region(band);
    for (const Rect& r : rim.rects())
        for (int row = r.top; row < r.bottom; ++row)
            std::fill_n(pixels + (row - band.top) * RectWidthOf(band) + r.left - band.left, RectWidthOf(r),
                        rim_colour());
}

// All that a band of the window shows. True when input has interrupted it: nothing has reached the window then.
bool draw_band(canvas* doc, const DisplayTarget& target, const Rect& band, const Overlay& over, bool may_stop) {
    uint32_t* pixels = span_buffer.get();
    // While the view is being turned, its own drawing takes the place of the composed picture, and
    // may_stop has no effect.
    if (const TurningView* turning = TurningView::Of(*doc))
        turning->Draw(pixels, band);
    else if (compose_band(doc, pixels, band, over, may_stop))
        return true;
    // Rim and grid go into the buffer before it is copied, so they arrive together with the
    // picture and don't flicker.
    if (target.area) {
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
    // Uses the visible region that draw_bands has just fetched from the port, so that has to
    // happen first.
    const Region seen = visible_region & Region(window);
    // The bounds may take in covered pixels: more to compose, but fewer bands to set up.
    if (seen.rects().size() > kMost) return {seen.bounds()};
    return {seen.rects().begin(), seen.rects().end()};
}

// Where the layers don't fit into memory, whether more of what the window shows below is there still. A redraw that
// begins with it reads only the rest.
bool is_lower_half_at_hand(canvas& doc) {
    int missing = 0, below = 0;
    const auto count = [&](const picture& p) {
        const int rows = p.color_plane->GetYTiles(), columns = p.color_plane->GetXTiles();
        for (int i = 0; i < rows * columns; ++i) {
            const ITileControl* tile = p.color_plane->GetTileControl(i);
            // A constant tile has no pixels to read, so it isn't missing.
            missing += !tile->GetTile() && !tile->IsConstant();
            // Tiles in memory vote, lower half +1 and upper half -1. With 5 rows, rows 0 to 2
            // count as upper and 3 and 4 as lower.
            if (tile->GetTile()) below += 2 * (i / columns) >= rows ? 1 : -1;
        }
    };
    count(doc);
    CruiserIterator items(&doc.children, false, true);
    while (const cruiser* item = items.next_item())
        if (item->has_pixels() && !item->is_hidden()) count(static_cast<const layer&>(*item));
    // Shows which way the picture's down points in the window. If it points up, the picture's
    // lower tiles are at the top of the window, and the vote is turned round.
    constexpr Fixed kDown[2] = {0, kFixedOne};
    Fixed shown[2];
    doc.transforms.picture_fixed_to_window_fixed_vector(kDown, shown);
    return missing > 0 && (shown[1] < 0 ? below < 0 : below > 0);
}

// Draws it in bands. True when one was interrupted; it and the rest are then added to `pending`.
bool draw_bands(canvas* doc, const DisplayTarget& target, const Rect& window, RgnHandle pending) {
    if (!make_span_buffer()) return false;
    Overlay over{.tracing = tracing_source(doc, target.unrestricted_tracing)};
    // Tracing paper rules out lighting, so the two never compete for the scratch half of the
    // buffer.
    over.lighting = doc->depth_plane.valid() && doc->impasto && doc->impasto_shown && !over.tracing;
    // Both need as much memory again.
    const int share = over.lighting || over.tracing ? 2 : 1;

    // The clip keeps the bands inside the image area; draw_picture opens it again afterwards.
    SetPort(target.port);
    ClipRect(&target.image_area);
    GetPortVisibleRegion(target.port, &visible_region);
    std::vector<Rect> parts = visible_parts(window);
    // The order matters only if the window takes more than one band, so the tiles aren't counted
    // for small changes.
    const bool is_large = RectWidthOf(window) * RectHeightOf(window) > span_buffer_size / share;
    const bool upwards = is_large && is_lower_half_at_hand(*doc);
    if (upwards) std::ranges::reverse(parts);
    bool interrupted = false;
    for (const Rect& part : parts) {
        // At least one row, at most the whole part. If the share were 100000 pixels, a part 400
        // wide and 600 high would get bands of 250, 250 and 100 rows.
        const int height = RectHeightOf(part),
                  rows = std::clamp(span_buffer_size / share / RectWidthOf(part), 1, height);
        const int last = (height - 1) / rows;
        for (int i = 0; i <= last; ++i) {
            // Upwards takes the same bands in reverse, so the short one at the bottom comes first.
            const int top = part.top + (upwards ? last - i : i) * rows;
            const Rect band{static_cast<int16_t>(top), part.left,
                            static_cast<int16_t>(std::min<int>(top + rows, part.bottom)), part.right};
            // After an interruption no more bands are drawn, but the loop runs on to add each
            // remaining one to pending. A null pending also serves as may_stop being false.
            interrupted = interrupted || draw_band(doc, target, band, over, pending);
            if (interrupted && pending) *pending = *pending | (Region(band) & visible_region);
        }
    }
    return interrupted;
}

} // namespace

bool draw_picture(canvas* doc, const DisplayTarget& target, const Rect* picture_rect, RgnHandle pending) {
    if (clone_tracing && doc == canvas::main_buffer) AutoPainting::follow_source_layer();
    // Decided once, so that the two calls of redraw_clone_marker stay paired around the drawing.
    const bool hides_marker = clone_marker_onscreen && clone_source == doc;
    if (hides_marker) redraw_clone_marker();

    Rect changed = picture_rect ? *picture_rect : doc->whole();
    const cruiser* current = doc->current_layer;
    // When the selected mask's extent differs from the layer's bounds, the given rectangle isn't
    // enough and the whole page is redrawn.
    if (layer_mask::IsLayerMaskSelected(current, doc) && current->layer_mask->visible &&
        !(current->layer_mask->GetFullRect() == current->bounds))
        changed = doc->whole();
    // Takes the rectangle by pointer and may change it, so the window area is worked out only
    // afterwards.
    pf_update_lens(doc, &changed);

    const Rect window = window_area(*doc, target, picture_rect, changed);
    const bool interrupted = !EmptyRect(&window) && draw_bands(doc, target, window, pending);
    if (!full_playback && QDIsPortBuffered(target.port)) {
        // The whole rectangle is flushed, including bands that an interruption has left undrawn.
        Region drawn(window);
        QDFlushPortBuffer(target.port, &drawn);
    }
    draw_ghosts(doc);
    constexpr Rect kWholePlane{-32767, -32767, 32767, 32767};
    // Lifts the clip to the image area that draw_bands has set, which would otherwise cut off the
    // guides and the marker. The port is left this way.
    ClipRect(&kWholePlane);
    if (target.area && doc->guides && doc->guides->shown) draw_guides(*target.area);
    if (hides_marker) redraw_clone_marker();
    return interrupted;
}

bool draw_picture(const UmbrEditArea& area, const Rect* picture_rect, RgnHandle pending) {
    canvas* doc = area.GetCanvas();
    // Setting the area is what brings rim, grid, marquee and guides; a target without one gets the
    // picture and the text selections.
    DisplayTarget target{.port = GetWindowPort(area.GetWindow()), .content_area = doc->view_rect, .area = &area};
    target.unrestricted_tracing = area.vuvudAzo;
    clip_image_area(area, &target.image_area);
    return draw_picture(doc, target, picture_rect, pending);
}

bool draw_picture(canvas* doc, const Rect* picture_rect, RgnHandle pending) {
    // A document without an edit area draws nothing and reports false, the same as a drawing that
    // was finished.
    return doc->edit_area && draw_picture(*doc->edit_area, picture_rect, pending);
}

void draw_ghosts(canvas* doc) {
    // Only a ghost that has no points keeps the control points from being drawn; having no ghost
    // at all doesn't.
    if (!doc->ghost || doc->ghost->points) draw_clone_control_points(doc);
}
