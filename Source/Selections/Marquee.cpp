/*
 * Finds the outline of the selected pixels, shows it in the window as moving dashes, and draws the
 * rubber bands of shapes being dragged. trace_marquee turns the mask in the top bytes into edges
 * in 16.16 picture coordinates. put_marquee turns these into window pixels once, keeps them in
 * outline, and for later frames just sets the same pixels in another phase. Whatever changes the
 * edges has to call inval_marquee_bits, or the old pixels go on being shown. Rubber bands are
 * drawn with XOR and are erased by being drawn a second time.
 */
#include "Source/Selections/Marquee.h"

#include "Platform/Basics/FixMath.h"
#include "Platform/Basics/Rounding.h"
#include "Platform/Basics/Text.h"
#include "Platform/Basics/Time.h"
#include "Platform/Basics/Types.h"
#include "Platform/Drawing/QuickDraw.h"
#include "Platform/Drawing/Regions.h"
#include "Platform/Windows/Windows.h"
#include "RIPLib/Source/PicDB/TopBytes.h"
#include "RIPLib/Source/Raster/RasterTypes.h"
#include "Source/Core/Utilities.h"
#include "Source/Dialogs/Progress.h"
#include "Source/Document/Picture.h"
#include "Source/DocumentView/EditArea.h"
#include "Source/DocumentView/Redraw.h"
#include "Source/Selections/Paths/PathPicking.h"
#include "Source/Selections/SelectionState.h"

#include <cstring>
#include <map>
#include <utility>

// When the last frame was due. 0 lets the next one come without waiting.
uint32_t last_marquee_ticks = 0;

namespace {

constexpr int16_t kTracing = 295; // in string list 1
// A tick is a sixtieth of a second, so there are at most 15 frames in a second.
constexpr uint32_t kFrameTicks = 4;
constexpr int kPhases = 8;

// --- Tracing: each corner between four pixels gives the sides that meet in it

struct half_steps {
    // In half pixels from the corner. Each side runs to the right or down, which the quick test in
    // render_outline relies on.
    int8_t x0, y0, x1, y1;
};
constexpr half_steps kToRight{0, 0, 1, 0}, kToBottom{0, 0, 0, 1}, kFromLeft{-1, 0, 0, 0}, kFromTop{0, -1, 0, 0},
    kLevel{-1, 0, 1, 0}, kUpright{0, -1, 0, 1};
// By the selected pixels: 4 top right, 2 bottom left, 1 bottom right. A code and its complement have the same sides.
const std::vector<half_steps> kSides[] = {
    {},         {kToRight, kToBottom}, {kFromLeft, kToBottom}, {kLevel}, {kFromTop, kToRight},
    {kUpright}, {kUpright, kLevel},    {kFromTop, kFromLeft},
};

// Code 14, all but the bottom right, uses the sides of 15 - 14 = 1, the bottom right alone. Codes
// 0 and 15 have none, as nothing changes at such a corner.
void do_sel_edges(int code, int x, int y, std::vector<marquee_edge>& edges) {
    constexpr Fixed kHalf = kFixedOne / 2;
    for (const half_steps& side : kSides[code < 8 ? code : 15 - code]) {
        // At x = 10 the level side goes from (20 - 1) / 2 = 9.5 to 10.5. Neighbouring corners meet
        // in the middle of a pixel's side.
        const marquee_edge edge{(2 * x + side.x0) * kHalf, (2 * y + side.y0) * kHalf, (2 * x + side.x1) * kHalf,
                                (2 * y + side.y1) * kHalf};
        marquee_edge* last = edges.empty() ? nullptr : &edges.back();
        // Level pieces that continue the last edge lengthen it, so a long straight top is a single
        // edge. Upright pieces stay apart, since those of other corners come between them.
        if (last && edge.y0 == edge.y1 && last->y0 == edge.y0 && last->y1 == edge.y0 && last->x1 == edge.x0)
            last->x1 = edge.x1;
        else
            edges.push_back(edge);
    }
}

constexpr int kWordBytes = sizeof(uint64_t);

// Copying allows any address, also one that isn't a multiple of eight.
uint64_t word(const uint8_t* at) {
    uint64_t value;
    std::memcpy(&value, at, sizeof value);
    return value;
}

// 1 for each byte that counts as selected. Both rows may be written and read a word too far.
void mark_selected(std::span<const uint8_t> row, uint8_t* marks, int count) {
    constexpr uint64_t kOnes = 0x0101010101010101;
    for (int x = 0; x < count; x += kWordBytes) {
        // The high bit decides: 127 gives 1 and 128 gives 0. The outline thus runs where a soft
        // edge is half selected.
        const uint64_t selected = ~word(&row[x]) >> 7 & kOnes;
        std::memcpy(marks + x, &selected, sizeof selected);
    }
}

int run_of_unselected(const uint8_t* row, int count) {
    int x = 0;
    // Eight at a time, which works because kUnselected is a byte with all bits set. The last word
    // may reach past count, hence the min at the end.
    while (x < count && word(row + x) == ~uint64_t{0})
        x += kWordBytes;
    while (x < count && row[x] == kUnselected)
        ++x;
    return std::min(x, count);
}

// Rows have one entry more on the left, and a word more on the right.
void trace_corners(const uint8_t* above, const uint8_t* below, int left, int width, int y,
                   std::vector<marquee_edge>& edges) {
    // A row of width pixels has width + 1 corners. above[x] and below[x] lie to the left of corner
    // x, the entries at x + 1 to its right.
    for (int x = 0; x <= width; ++x) {
        const uint64_t run = word(above + x);
        // A word that equals the one a byte further on has nine equal bytes. If both rows hold the
        // same, none of the next eight corners has a side; seven are skipped here and one by the
        // loop.
        if (run == word(above + x + 1) && run == word(below + x) && run == word(below + x + 1)) {
            x += sizeof run - 1;
            continue;
        }
        do_sel_edges(8 * above[x] + 4 * above[x + 1] + 2 * below[x] + below[x + 1], left + x, y, edges);
    }
}

// --- The outline in the window

// Its pixels are kept, so that a frame costs no more than setting them.
struct {
    // Together with view it tells whether pixels can be used again.
    const canvas* doc = nullptr; // null: they have to be found anew
    Rect view;
    std::vector<Point> pixels;
    Damage damage;
} outline;

// Where outlines stand in the windows. Documents are only told apart here; closed ones do no harm.
std::map<const canvas*, Damage> on_screen;

int tick_org = 0; // the phase of the dashes

// It starts only when the work is felt: the outline is found anew at each scroll, and the busy cursor would flicker.
class OutlineProgress {
public:
    explicit OutlineProgress(size_t edges) : edges(edges) {}
    ~OutlineProgress() {
        if (running) wk_done();
    }
    OutlineProgress(const OutlineProgress&) = delete;
    OutlineProgress& operator=(const OutlineProgress&) = delete;

    void NextEdge() {
        constexpr size_t kEdgesPerReport = 256;
        constexpr uint32_t kUnfeltTicks = 15;
        // The clock is asked at each 256th edge, and nothing is shown in the first quarter of a
        // second.
        if (++done % kEdgesPerReport != 0 || TickCount() - began < kUnfeltTicks) return;
        // Started once, at the first report; the destructor ends it just when that has happened.
        if (!std::exchange(running, true)) wk_start(PStr("Computing Selection Marquee"));
        wk_fraction(static_cast<double>(done) / static_cast<double>(edges), false);
    }

private:
    size_t edges, done = 0;
    uint32_t began = TickCount();
    bool running = false;
};

// The part of the window where it shows; empty when it doesn't.
Rect view_of_outline(const UmbrEditArea& area) {
    const canvas* doc = area.GetCanvas();
    if (!doc->selection_active || !doc->marquee_shown) return {};
    Rect view;
    clip_image_area(area, &view);
    // blit_marquee writes straight into the port's memory, so nothing outside its bounds may get
    // into the view.
    SectRect(&view, &(*GetPortPixMap(GetWindowPort(area.GetWindow())))->bounds, &view);
    return view;
}

// Where the view lies in the picture, with two pixels of the window around it.
std::array<Fixed, 4> bounds_in_picture(const UmbrEditArea& area, const Rect& view) {
    std::array<Fixed, 4> bounds;
    null_bounds(bounds.data());
    // All four corners are needed: in a turned view any of them can be the furthest to one side.
    for (const int h : {view.left - 2, view.right + 2})
        for (const int v : {view.top - 2, view.bottom + 2}) {
            const Fixed window[] = {h * kFixedOne, v * kFixedOne};
            Fixed place[2];
            area.window_fixed_to_picture_fixed(window, place);
            add_point_to_bounds(place, bounds.data());
        }
    return bounds;
}

void render_outline(const UmbrEditArea& area, const Rect& view) {
    const canvas& doc = *area.GetCanvas();
    const int width = RectWidthOf(view);
    // One bit for each pixel of the view. Edges share their ends, and each pixel should be kept
    // once.
    std::vector<bool> taken(size_t{1} * width * RectHeightOf(view));
    outline = {&doc, view, {}, {}};
    const auto in_window = [&](Fixed x, Fixed y) {
        const Fixed place[] = {x, y};
        Point p;
        area.picture_fixed_to_window_point(place, &p);
        // The picture's last sides are shown on its own pixels.
        if (doc.angle == 0 && p.h == doc.image_rect.right) --p.h;
        if (doc.angle == 0 && p.v == doc.image_rect.bottom) --p.v;
        return p;
    };
    const auto [left, top, right, bottom] = bounds_in_picture(area, view);
    OutlineProgress progress(doc.marquee_edges.size());
    for (const marquee_edge& edge : doc.marquee_edges) {
        progress.NextEdge();
        // A cheap test in the picture before the points are converted. It may let some edges
        // through that the exact test in the window then drops.
        if (edge.x1 < left || edge.x0 > right || edge.y1 < top || edge.y0 > bottom) continue; // they run right and down
        const Point a = in_window(edge.x0, edge.y0), b = in_window(edge.x1, edge.y1);
        if (std::max(a.h, b.h) < view.left || std::min(a.h, b.h) >= view.right || std::max(a.v, b.v) < view.top ||
            std::min(a.v, b.v) >= view.bottom)
            continue;
        // One step for each pixel of the longer direction, and at least one, so that an edge
        // shrunk to a point still gives a pixel and nothing is divided by zero.
        const int steps = std::max({std::abs(b.h - a.h), std::abs(b.v - a.v), 1});
        // From (10, 5) to (14, 7) there are 4 steps, with v at 5, 6, 6, 7 and 7. The counter has
        // 64 bits so that the products can't overflow.
        for (int64_t i = 0; i <= steps; ++i) {
            const Point p{static_cast<int16_t>(a.v + DivideHalfUp((b.v - a.v) * i, steps)),
                          static_cast<int16_t>(a.h + DivideHalfUp((b.h - a.h) * i, steps))};
            if (!PtInRect(p, &view)) continue;
            auto bit = taken[size_t{1} * width * (p.v - view.top) + p.h - view.left];
            if (bit) continue;
            bit = true;
            outline.pixels.push_back(p);
            outline.damage.add({p.v, p.h, static_cast<int16_t>(p.v + 1), static_cast<int16_t>(p.h + 1)});
        }
    }
}

void blit_marquee(CGrafPtr port, const Rect& area) {
    const Rect& bounds = (*GetPortPixMap(port))->bounds;
    uint32_t* pixels = PortPixels(port);
    const ptrdiff_t row_words = PortRowWords(port);
    for (const Point p : outline.pixels) {
        if (!PtInRect(p, &area)) continue;
        // Four dark pixels, then four light ones, counted along h + v. At h 10 and v 3, phase 0
        // gives 13 % 8 = 5, light; phase 3 gives 0, dark.
        const bool dash = (p.h + p.v + tick_org) % kPhases < kPhases / 2;
        uint32_t& pixel = pixels[(p.v - bounds.top) * row_words + p.h - bounds.left];
        // The colour is set, not inverted, so a frame can be drawn over the last one without
        // erasing it.
        pixel = dash ? pixel & ~kColourBits : pixel | kColourBits;
    }
    for (const Rect& r : outline.damage.rects())
        if (Rect changed; SectRect(&r, &area, &changed)) AddPortDamage(port, changed);
    // The whole outline is noted even when a part was drawn, so that inval_marquee can have all of
    // it repainted.
    on_screen[outline.doc] = outline.damage;
}

// --- Rubber bands

struct {
    std::vector<CFixedPoint2> line; // what is on the screen
    Pattern pattern;
} band;

// The old line has to be drawn with its old pattern, or XOR wouldn't bring the picture back. An
// empty new line just erases.
void replace_band(const UmbrEditArea& area, std::vector<CFixedPoint2> line, const Pattern& pattern) {
    const DrawingOverPicture drawing(area);
    PenMode(patXor);
    PenPat(&band.pattern);
    draw_picture_polyline(area, band.line);
    band = {std::move(line), pattern};
    PenPat(&band.pattern);
    draw_picture_polyline(area, band.line);
}

} // namespace

// Adds to edges without clearing them. The returned bounds hold all that isn't wholly unselected,
// also faint pixels below half that get no outline. An empty area still makes the kept pixels
// invalid.
Rect trace_marquee(picture_database& pixels, const Rect* area, std::vector<marquee_edge>* edges) {
    inval_marquee_bits();
    if (EmptyRect(area)) return {};
    const ProgressScope progress(kTracing);
    const int width = RectWidthOf(*area);
    // The spare word in row stays unselected, so the marks beyond the right side are 0 and the
    // outline closes there. The rows of marks begin as 0, which closes the top and the left.
    std::vector<uint8_t> row(width + kWordBytes, kUnselected), above(width + 2 + kWordBytes), below(above.size());
    Rect found;
    // One row more than the area has: the last one counts as unselected and closes the bottom
    // sides.
    for (int y = area->top; y <= area->bottom; ++y) {
        if (y < area->bottom)
            ReadTopBytes(*pixels, y, area->left, width, row.data());
        else
            std::ranges::fill(row, kUnselected);
        mark_selected(row, below.data() + 1, width);
        if (const int first = run_of_unselected(row.data(), width); first < width) {
            int end = width;
            // Needs no test against the start, as first has already found a pixel that stops it.
            while (row[end - 1] == kUnselected)
                --end;
            Rect line;
            SetRect(&line, area->left + first, y, area->left + end, y + 1);
            UnionRect(&found, &line, &found);
        }
        trace_corners(above.data(), below.data(), area->left, width, y, *edges);
        // The lower row is the upper one of the next round. Its first entry is never written and
        // stays 0.
        above.swap(below);
        wk_fraction((y - area->top) / (1.0 * RectHeightOf(*area)), false);
    }
    return found;
}

Rect retrace_marquee(canvas* doc) {
    Rect area = doc->whole();
    SectRect(&area, &doc->selection_bounds, &area);
    // Cleared first because tracing adds to what is there. The bounds go back to the caller; the
    // document's own aren't changed here.
    doc->marquee_edges.clear();
    const Rect found = trace_marquee(doc->color_plane, &area, &doc->marquee_edges);
    if (!EmptyRect(&found)) inval_marquee(doc);
    return found;
}

void cleanup_edges(canvas* doc) {
    doc->marquee_edges = {};
    inval_marquee_bits();
}

// Moves the edges without tracing again, which holds as long as the mask was moved by the same
// whole pixels.
void offset_mask_outline(canvas* doc, int16_t dh, int16_t dv) {
    const Fixed dx = dh * kFixedOne, dy = dv * kFixedOne;
    for (marquee_edge& edge : doc->marquee_edges)
        edge = {edge.x0 + dx, edge.y0 + dy, edge.x1 + dx, edge.y1 + dy};
    inval_marquee_bits();
}

// Just makes put_marquee find the pixels anew. What is on the screen stays until it is repainted.
void inval_marquee_bits() { outline.doc = nullptr; }

void inval_marquee(canvas* doc) {
    UmbrEditArea* area = doc->GetEditArea();
    if (!area) return;
    // The entry is taken out in either case, as the outline is about to be repainted. Normally the
    // places where it stood are enough; with the mask or the hotspots in view, the whole selection
    // and some room around it are repainted.
    if (const auto shown = on_screen.extract(doc); !doc->view_mask && !frisket_hotspots_shown) {
        if (!shown.empty())
            for (const Rect& r : shown.mapped().rects())
                area->InvalidateWindow(r);
        return;
    }
    if (EmptyRect(&doc->selection_bounds)) return;
    constexpr int kHandleRoom = 6;
    Rect r;
    area->screen_bounding_rect(&doc->selection_bounds, &r);
    InsetRect(&r, -kHandleRoom, -kHandleRoom);
    area->InvalidateWindow(r);
}

void remove_marquee() {
    UmbrEditArea* area = UmbrEditArea::GetCurrent();
    if (!area) return;
    Rect r = area->GetCanvas()->effect_screen_rect;
    InsetRect(&r, -2, -2);
    area->InvalidateWindow(r);
}

// Meant to be called often: calls that come too soon do nothing.
void put_marquee(UmbrEditArea& area, bool animate) {
    if (last_marquee_ticks && TickCount() - last_marquee_ticks < kFrameTicks) return;
    last_marquee_ticks = TickCount();
    const canvas* doc = area.GetCanvas();
    const Rect view = view_of_outline(area);
    if (EmptyRect(&view)) return;
    // A new outline is shown in the present phase, so scrolling doesn't make the dashes jump.
    if (outline.doc != doc || outline.view != view)
        render_outline(area, view);
    else if (animate)
        tick_org = (tick_org + 1) % kPhases;
    blit_marquee(GetWindowPort(area.GetWindow()), view);
}

// Puts the outline back over a part that was just painted, without a new phase or waiting for the
// next frame. If the kept pixels don't fit the view, it is left to put_marquee.
void restore_marquee(const UmbrEditArea& area, const Rect& drawn) {
    const Rect view = view_of_outline(area);
    if (!EmptyRect(&view) && outline.doc == area.GetCanvas() && outline.view == view)
        blit_marquee(GetWindowPort(area.GetWindow()), drawn);
}

// The caller sets the pen's mode and pattern. The first point just places the pen, and without
// points nothing is drawn.
void draw_picture_polyline(const UmbrEditArea& area, std::span<const CFixedPoint2> points) {
    for (const CFixedPoint2& point : points) {
        const Fixed place[] = {point.x, point.y};
        Point p;
        area.picture_fixed_to_window_point(place, &p);
        &point == points.data() ? MoveTo(p.h, p.v) : LineTo(p.h, p.v);
    }
}

void xor_marquee(UmbrEditArea& area, const Rect* r, bool erase_only) {
    // r isn't looked at when erasing.
    if (erase_only) return replace_band(area, {}, {});
    tick_org = (tick_org + 1) % kPhases;
    Pattern dashes;
    // The phase runs from 0 to 7 and patterns are counted from 1, so it takes patterns 1 to 8.
    GetIndPattern(&dashes, 1, static_cast<int16_t>(tick_org + 1));
    // One pixel less on the right and at the bottom keeps the line on the last pixels inside the
    // rectangle.
    const Fixed left = r->left * kFixedOne, right = r->right * kFixedOne - area.one_pixel();
    const Fixed top = r->top * kFixedOne, bottom = r->bottom * kFixedOne - area.one_pixel();
    replace_band(area, {{left, top}, {right, top}, {right, bottom}, {left, bottom}, {left, top}}, dashes);
}

void oval_xor_marquee(UmbrEditArea& area, const Rect* r, bool erase_only) {
    if (erase_only) return replace_band(area, {}, {});
    constexpr int kPieces = 50;
    // Half the width after one pixel is taken off. With a width of 101 and a pixel of 1.0, the
    // radius is 50 and the oval reaches from left to left + 100.
    const Fixed rx = (RectWidthOf(*r) * kFixedOne - area.one_pixel()) / 2;
    const Fixed ry = (RectHeightOf(*r) * kFixedOne - area.one_pixel()) / 2;
    std::vector<CFixedPoint2> line;
    for (int k = 0; k <= kPieces; ++k) {
        const Fixed angle = k * (kFixedTurn / kPieces);
        // FracCos has 30 bits of fraction; the shift by 14 leaves the 16 of a Fixed. The last of
        // the 51 points closes the oval at the first.
        line.emplace_back(r->left * kFixedOne + rx + ZFixMul(FracCos(angle) >> 14, rx),
                          r->top * kFixedOne + ry + ZFixMul(FracSin(angle) >> 14, ry));
    }
    Pattern solid;
    replace_band(area, std::move(line), *GetQDGlobalsBlack(&solid));
}
