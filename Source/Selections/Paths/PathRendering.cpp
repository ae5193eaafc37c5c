/*
 * Changes the top byte of a picture's pixels to show which lie within selection paths; 0 is wholly
 * selected. The edges of a path and its holes become one list of segments, which a sweep steps
 * down by rows of samples; the spans between them are summed per pixel and blended into what the
 * plane holds. The plane is not cleared first, so paths add up in queue order and an inverted one
 * takes away from what is there already. In a document a feathered path is drawn in a plane of its
 * own and then merged.
 */
#include "Source/Selections/Paths/PathRendering.h"

#include "Platform/Basics/Rounding.h"
#include "Platform/Drawing/Regions.h"
#include "RIPLib/Source/PicDB/PictureDatabase.h"
#include "RIPLib/Source/PicDB/TopBytes.h"
#include "Source/CanvasOps/Engines/Feather.h"
#include "Source/Dialogs/Cursors.h"
#include "Source/Document/Picture.h"
#include "Source/Selections/Marquee.h"
#include "Source/Selections/Paths/SelectionPath.h"
#include "Source/Selections/SelectionState.h"

namespace {

constexpr int kSub = 4; // samples along each side of a pixel
constexpr int kFullCoverage = kSub * kSub;

// An edge that is not level. Places are 16.16 numbers of samples, and may lie beyond the page.
struct segment {
    int start_row;
    // x is the place on the row being swept: first on start_row, then moved by step from row to
    // row. A row exactly at end_y is no longer crossed, so where two segments meet on a row it
    // counts one crossing and not two.
    int64_t x, end_y;
    double step;
    int direction;
};

// 64 bits, since a place of 8192 pixels times 4 no longer fits into a 32-bit 16.16 number.
int64_t to_samples(Fixed value) { return int64_t{value} * kSub; }
int rounded_up(int64_t value) { return static_cast<int>((value + 0xFFFF) >> 16); }
// std::floor is slow, and needed only beyond the page's left edge.
int64_t rounded_down(double value) { return Truncate<int64_t>(value < 0 ? std::floor(value) : value); }

void add_segments(const frisket& path, int rows, std::vector<segment>& segments) {
    for (size_t i = 1; i < path.points.size(); ++i) {
        CFixedPoint2 top = path.points[i - 1], bottom = path.points[i];
        const bool upwards = bottom.y < top.y;
        if (upwards) std::swap(top, bottom);
        const int64_t y0 = to_samples(top.y), y1 = to_samples(bottom.y);
        const int row = std::max(rounded_up(y0), 0);
        // A level edge would divide by zero below. One that begins above the page starts on row 0,
        // with the x that it has there.
        if (y0 == y1 || y1 <= 0 || row >= rows) continue;
        const double x0 = to_samples(top.x), step = (to_samples(bottom.x) - x0) * kFixedOne / (y1 - y0);
        const int64_t x = rounded_down(x0 + step * (1.0 * row * kFixedOne - y0) / kFixedOne);
        segments.push_back({row, x, y1, step, upwards ? -1 : 1});
    }
    for (const frisket* hole : listed<const frisket>(path.holes))
        add_segments(*hole, rows, segments);
}

// Sums the samples of one row of pixels, and writes them.
class CoverageRow {
public:
    CoverageRow(picture_database& pixels, int width, bool inverted)
        : pixels(pixels), width(width), inverted(inverted), changes(width + 2), row(width) {}

    // Takes in the samples from `from` up to, but without, `to`. For 6 and 13, pixels 1 and 2 get
    // +2 each, pixel 3 gets -3 and pixel 4 gets -1, which Write sums up to 2, 4, 1 and 0 samples.
    // A span up to the page's right edge writes at `width` and `width + 1`, hence the two extra
    // entries.
    void AddSpan(int from, int to) {
        from = std::max(from, 0);
        to = std::min(to, width * kSub);
        if (from >= to) return;
        changes[from / kSub] += kSub - from % kSub;
        changes[from / kSub + 1] += from % kSub;
        changes[to / kSub] -= kSub - to % kSub;
        changes[to / kSub + 1] -= to % kSub;
        left = std::min(left, from / kSub);
        right = std::max(right, (to + kSub - 1) / kSub);
    }

    // Comes after the fourth row of samples of pixel row y. Afterwards the changes and the limits
    // are empty again for the next row.
    void Write(int y) {
        if (left >= right) return;
        pixels->pb_get(y, left, right - left, row.data());
        uint32_t* pixel = row.data();
        int samples = 0;
        for (const int change : std::span(changes).subspan(left, right - left)) {
            samples += change;
            if (samples) *pixel = with_top_byte(*pixel, Covered(top_byte(*pixel), samples));
            ++pixel;
        }
        pixels->pb_put(y, left, right - left, row.data());
        std::fill(changes.begin() + left, changes.begin() + right + 2, 0);
        Rect line;
        SetRect(&line, std::exchange(left, INT16_MAX), y, std::exchange(right, 0), y + 1);
        UnionRect(&written, &line, &written);
    }

    Rect written;

private:
    // Keeps the uncovered share of the old byte, rounded to the nearest: 8 samples keep 127 of
    // 255, so 255 becomes 127. Sixteen samples would make 255 - 256 wrap around, so they are dealt
    // with first. When inverted, the distance from kUnselected shrinks instead.
    uint32_t Covered(uint32_t old, int samples) const {
        if (samples == kFullCoverage) return inverted ? kUnselected : 0;
        const uint32_t kept = 255 - static_cast<uint32_t>(samples) * 16;
        return inverted ? kUnselected - ((kUnselected - old) * kept + 127) / 255 : (old * kept + 127) / 255;
    }

    picture_database& pixels;
    int width;
    bool inverted;
    std::vector<int> changes; // of the count from each pixel to the next
    std::vector<uint32_t> row;
    int left = INT16_MAX, right = 0;
};

// Needs the x of the edges on the current row. A span opens where count leaves 0 and closes where
// it comes back. Both ends are rounded up, so spans that share an edge neither overlap nor leave a
// gap.
void add_spans(std::vector<segment>& active, bool winding, CoverageRow& coverage) {
    if (!std::ranges::is_sorted(active, {}, &segment::x)) std::ranges::sort(active, {}, &segment::x);
    int count = 0, start = 0;
    for (const segment& edge : active) {
        if (count == 0) start = rounded_up(edge.x);
        count = winding ? count + edge.direction : !count;
        if (count == 0) coverage.AddSpan(start, rounded_up(edge.x));
    }
}

// The pixels of a rectangle that cuts none; empty for any other path.
Rect whole_pixels_of(const frisket& path, const Rect& whole) {
    if (path.points.size() != 5 || !emptyqueue(&path.holes)) return {};
    const auto& p = path.points;
    const bool upright = p[0].x == p[1].x && p[1].y == p[2].y && p[2].x == p[3].x && p[3].y == p[0].y;
    const bool level = p[0].y == p[1].y && p[1].x == p[2].x && p[2].y == p[3].y && p[3].x == p[0].x;
    if (!upright && !level) return {};
    // A fraction bit in one of the four survives the or, so a single test is enough.
    if ((p[0].x | p[0].y | p[2].x | p[2].y) % kFixedOne) return {};
    const auto [left, right] = std::minmax({p[0].x / kFixedOne, p[2].x / kFixedOne});
    const auto [top, bottom] = std::minmax({p[0].y / kFixedOne, p[2].y / kFixedOne});
    Rect r;
    SetRect(&r, left, top, right, bottom);
    SectRect(&r, &whole, &r);
    return r;
}

Rect scan_convert(const frisket& path, bool inverted, picture_database& pixels, const Rect& whole) {
    if (const Rect r = whole_pixels_of(path, whole); !EmptyRect(&r)) {
        FillTopBytes(*pixels, r, inverted ? kUnselected : 0);
        return r;
    }
    const int rows = whole.bottom * kSub;
    std::vector<segment> waiting, active;
    add_segments(path, rows, waiting);
    if (waiting.empty()) return {};
    // Descending, so that the topmost edges come off the back.
    std::ranges::sort(waiting, std::greater(), &segment::start_row);

    CoverageRow coverage(pixels, whole.right, inverted);
    // Goes on to the fourth row of a pixel even when no edge is left; otherwise the samples
    // gathered for it would not be written.
    for (int r = waiting.back().start_row; r < rows && (r % kSub || !waiting.empty() || !active.empty()); ++r) {
        for (; !waiting.empty() && waiting.back().start_row == r; waiting.pop_back())
            active.push_back(waiting.back());
        // Has to come before the spans are made: an edge from 1.2 to 1.8 samples is listed under
        // row 2 but crosses no row.
        std::erase_if(active, [r](const segment& edge) { return edge.end_y <= int64_t{r} << 16; });
        add_spans(active, path.has(frisket::kWinding), coverage);
        if (r % kSub == kSub - 1) coverage.Write(r / kSub);
        for (segment& edge : active)
            edge.x = rounded_down(edge.x + edge.step);
    }
    return coverage.written;
}

// A strength of 0 leaves the byte as it was; 128 takes an old 255 down to 127.
void merge_friskets(picture_database& from, picture_database& to, const Rect& r, bool inverted) {
    const int width = RectWidthOf(r);
    std::vector<uint32_t> source(width), row(width);
    for (int y = r.top; y < r.bottom; ++y) {
        from->pb_get(y, r.left, width, source.data());
        to->pb_get(y, r.left, width, row.data());
        for (int x = 0; x < width; ++x) {
            const uint32_t strength = selected_amount(source[x]), old = top_byte(row[x]);
            row[x] = with_top_byte(row[x], inverted ? old + selected_amount(row[x]) * strength / 255
                                                    : old - old * strength / 255);
        }
        to->pb_put(y, r.left, width, row.data());
    }
}

// A group keeps its members in `holes`, so it is descended into; the holes of an ordinary path are
// left to add_segments.
void for_eligible(queue& paths, const std::function<void(frisket*)>& render) {
    for (frisket* path : listed<frisket>(paths)) {
        if (path->group)
            for_eligible(path->holes, render);
        else if (path->has(frisket::kRendered) && !path->has(frisket::kRepresentative | frisket::kControlPoints))
            render(path);
    }
}

} // namespace

void render_frisket(picture* p, const frisket* path, Rect* rendered) {
    *rendered = scan_convert(*path, path->has(frisket::kInverted), p->color_plane, p->whole());
}

void render_frisket_and_feather(picture* p, frisket* path, Rect* rendered) {
    const bool feathered = path->feather_radius > 0;
    if (!feathered || !p->is_document) {
        render_frisket(p, path, rendered);
        if (feathered) feather_frisket_rendering(rendered, path->feather_radius, p, false, true);
        return;
    }
    // Apart from the selection, so that the edges of other paths stay as they are.
    picture_database alone;
    // Begins wholly unselected. The path is drawn into it without its inversion, which would have
    // nothing to take away from here; merge_friskets applies it.
    picture_database::new_database(alone, p, p->width, p->height, kUnselected << 24, kPixelData, false, 0, 0);
    *rendered = {};
    if (!alone.valid()) return;
    *rendered = scan_convert(*path, false, alone, p->whole());
    feather_top_bytes(alone, p->whole(), rendered, path->feather_radius);
    merge_friskets(alone, p->color_plane, *rendered, path->has(frisket::kInverted));
}

void render_frisket_queue(picture* p, queue* paths, Rect* rendered) {
    const WaitCursor wait;
    Rect all;
    Fixed last_feather = 0;
    for_eligible(*paths, [&](frisket* path) {
        Rect r;
        p->is_document ? render_frisket_and_feather(p, path, &r) : render_frisket(p, path, &r);
        UnionRect(&all, &r, &all);
        last_feather = path->feather_radius;
    });
    // Outside a document the paths are feathered together, by the radius of the last one rendered;
    // if that is 0, not at all.
    if (!p->is_document && last_feather > 0) feather_frisket_rendering(&all, last_feather, p, false, true);
    if (canvas* doc = canvas::main_buffer; p == doc) {
        inval_marquee(doc);
        doc->selection_bounds = all;
        doc->selection_from_paths = !emptyqueue(paths);
        doc->selection_pixels = false;
        all = doc->selection_bounds = retrace_marquee(doc); // without what a path has only taken away
    }
    *rendered = all;
}
