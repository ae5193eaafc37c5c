/*
 * Finds the pixels that match a seed's colour, a colour set or a degree of transparency, and keeps
 * them as one bit each. Pixels are compared lazily: Open has Compare work out a piece of a row at
 * its first use, and Take then moves single bits from `open` to `bitset`. flood_search and
 * seed_fill_search spread from a seed this way, while find_colors_in_rt compares the whole limit.
 * reach_under_lines and grow_bitset_area widen the result afterwards and start from totrect, so a
 * search has to come first. NoteSpan lets the user stop a spreading search, and the marks made
 * until then remain.
 */
#include "Source/Selections/Fill/SeedFill.h"

#include "Platform/Drawing/Regions.h"
#include "RIPLib/Source/PicDB/PictureDatabase.h"
#include "Source/CanvasOps/Engines/ScanLineFill.h"
#include "Source/Core/Rectangles.h"
#include "Source/Dialogs/Progress.h"
#include "Source/Selections/ColourCube.h"
#include "Source/Selections/SelectionState.h"

#include <cstring>

namespace {

constexpr int kPiece = 256;            // pixels of a row that are compared at once
constexpr int16_t kSearching = 47;     // in string list 1
constexpr uint32_t kOpaque = 0x808080; // where transparency is compared

} // namespace

// Over white, an opaque pixel is returned as it is. For others the decoded colours replace the
// stored ones, and the transparency goes back into the top byte, where later tests look for it.
uint32_t as_compared(uint32_t pixel, LayerReading reading) {
    if (reading == LayerReading::transparency) return top_byte(pixel) ? selected_amount(pixel) : kOpaque;
    if (reading == LayerReading::stored || top_byte(pixel) == 0) return pixel;
    int16_t t, r, g, b;
    trans_mask_decode(pixel, t, r, g, b);
    return with_top_byte(static_cast<uint32_t>(r << 16 | g << 8 | b), t);
}

// Rows are rounded up to whole pieces, so that no piece shares bytes with another: a width of 1000
// needs 4 pieces, which is 128 bytes. `compared` has one flag for each piece. The sizes are taken
// from bitset, which therefore has to be declared before the others.
FillRegion::FillRegion(const SeedSearch& wanted)
    : search(wanted), bitrowbytes((wanted.target.document().width + kPiece - 1) / kPiece * (kPiece / 8)),
      bitset(size_t{1} * bitrowbytes * wanted.target.document().height), open(bitset.size()),
      compared(bitset.size() / (kPiece / 8)) {
    const Rect whole = search.target.document().whole();
    // Everything below indexes by the limit, so it must not reach past the document.
    SectRect(&search.limit, &whole, &search.limit);
    if (!search.target.as_layer()) search.reading = LayerReading::stored;
    const bool by_colour = search.match == Match::tolerance && search.reading != LayerReading::over_white;
    // A byte for each pixel costs eight times the bits, so it is set aside only for the searches
    // that reach_under_lines can widen. Left empty, it makes that method do nothing.
    if (search.match == Match::cel ? search.target.as_layer() != nullptr : by_colour && !search.target.mask())
        openness.resize(bitset.size() * 8);
}

void FillRegion::Read(int y, int x, int count, uint32_t* out) const {
    if (search.target.mask()) {
        uint8_t values[kPiece];
        search.target.read(y, x, std::span(values, count));
        // A mask value fills all three colours, 200 becoming 0xC8C8C8, so that weighted_rgb_diff
        // gives the plain difference of two mask values.
        std::transform(values, values + count, out, [](uint32_t value) { return value * 0x010101; });
        return;
    }
    search.target.read(y, x, std::span(out, count));
    if (search.reading != LayerReading::stored)
        for (uint32_t& pixel : std::span(out, count))
            pixel = as_compared(pixel, search.reading);
}

// Works out the matches of one piece of a row and writes all its 32 bytes in `open`. Columns
// outside the limit stay 0 there. Called again for a piece, it would bring back bits that Take has
// removed, which is why Open keeps the flags in `compared`.
void FillRegion::Compare(int piece, int y) {
    const int start = piece * kPiece, first = std::max<int>(start, search.limit.left);
    // With limit.left at 300, piece 1 starts at 256 and reads from 300, so its first result goes
    // to matches[44].
    const int count = std::min<int>(start + kPiece, search.limit.right) - first;
    if (count <= 0) return;
    uint32_t pixels[kPiece];
    uint8_t matches[kPiece] = {};
    Read(y, first, count, pixels);
    // Each pixel is compared with the one before it. When all are equal, and so also when there is
    // just one, the test runs once and its result is copied.
    const bool even = std::equal(pixels + 1, pixels + count, pixels);
    const auto test = [&](auto match) {
        uint8_t* found = matches + (first - start);
        even ? std::fill_n(found, count, match(*pixels)) : std::transform(pixels, pixels + count, found, match);
    };
    const uint32_t seed = seed_pix;
    const int tolerance = search.tolerance;
    switch (search.match) {
    case Match::exact_colour:
        // Start has already cut the seed to its colour bits. find_colors_in_rt doesn't call Start,
        // so there seed_pix must be set beforehand.
        test([=](uint32_t pixel) { return (pixel & kColourBits) == seed; });
        break;
    case Match::colour_set:
        // A search by colour set must bring its set, as the pointer is used unchecked.
        test([cube = search.colours](uint32_t pixel) { return cube->c_in_set(pixel); });
        break;
    case Match::cel:
        if (search.within_selection && !search.target.as_layer())
            std::fill_n(matches + (first - start), count, uint8_t{1}); // the canvas has no lines
        else
            test([=](uint32_t pixel) { return static_cast<int>(top_byte(pixel)) > tolerance; });
        break;
    case Match::tolerance:
        test([=](uint32_t pixel) { return weighted_rgb_diff(pixel, seed) <= tolerance; });
        break;
    }
    const size_t row_start = size_t{1} * y * bitrowbytes;
    // Higher is more open. By colour a difference of 40 from the seed gives 215; for cels it is
    // the top byte as it stands.
    if (!openness.empty())
        std::transform(pixels, pixels + count, &openness[row_start * 8 + first], [&](uint32_t pixel) {
            if (search.match == Match::cel) return top_byte(pixel);
            if (search.reading == LayerReading::transparency) return pixel == kOpaque ? 0u : 255u - pixel;
            return search.only_paint && is_nearly_clear(pixel) ? 0u : 255u - weighted_rgb_diff(pixel, seed);
        });
    if (search.only_paint)
        for (int i = 0; i < count; ++i)
            matches[first - start + i] &= !is_nearly_clear(pixels[i]);
    // This reuses the pixel buffer for the document's own pixels, so it has to follow all tests of
    // the compared ones. Openness is cleared too, or reach_under_lines would go outside the
    // selection.
    if (search.within_selection) {
        search.target.document().color_plane->pb_get(y, first, count, pixels);
        for (int i = 0; i < count; ++i)
            if (selected_amount(pixels[i]) == 0) {
                matches[first - start + i] = 0;
                if (!openness.empty()) openness[row_start * 8 + first + i] = 0;
            }
    }
    uint8_t* out = &open[row_start + start / 8];
    // Eight matches make a byte, the leftmost in the highest bit as tbit expects. Each match must
    // be 0 or 1 for the shifts to work.
    for (const uint8_t* m = matches; m != std::end(matches); m += 8)
        *out++ = static_cast<uint8_t>(m[0] << 7 | m[1] << 6 | m[2] << 5 | m[3] << 4 | m[4] << 3 | m[5] << 2 |
                                      m[6] << 1 | m[7]);
}

// Returns the byte with the bits of eight pixels that match and are not taken yet. It doesn't
// check the range, so the place must be within the document.
inline uint8_t& FillRegion::Open(int x, int y) {
    const size_t at = size_t{1} * y * bitrowbytes + (x >> 3);
    if (uint8_t& done = compared[at / (kPiece / 8)]; !done) done = true, Compare(x / kPiece, y);
    return open[at];
}

// Moves the pixel's bit from `open` to `bitset`. It succeeds only once for a pixel, and that is
// what brings the searches to an end.
inline bool FillRegion::Take(int x, int y) {
    const Rect& limit = search.limit;
    if (x < limit.left || x >= limit.right || y < limit.top || y >= limit.bottom) return false;
    uint8_t& byte = Open(x, y);
    const auto bit = static_cast<uint8_t>(0x80 >> (x & 7));
    if (!(byte & bit)) return false;
    byte ^= bit;
    // Both arrays have the same layout, so the byte's position in one serves for the other.
    bitset[&byte - open.data()] |= bit;
    return true;
}

// Marks from a column on in one direction; returns the first column that is not taken.
int FillRegion::TakeRun(int x, int y, int step) {
    while (Take(x, y)) {
        x += step;
        // To the right, whole bytes go at once: from column 5, it takes 5 to 7 singly and then
        // tries eight at a time from 8. Bits past the limit are 0, so a full byte lies wholly
        // inside it.
        for (; step > 0 && x % 8 == 0 && x < search.limit.right && Open(x, y) == 0xFF; x += 8)
            bitset[&Open(x, y) - open.data()] = std::exchange(Open(x, y), 0);
    }
    return x;
}

// `right` is the last column taken. Progress is reported at every 1024th span only, as the share
// of the limit's height that has been reached. False means that the user wants to stop.
bool FillRegion::NoteSpan(int left, int right, int y) {
    Rect span;
    SetRect(&span, left, y, right + 1, y + 1);
    UnionRect(&totrect, &span, &totrect);
    return ++spans % 1024 || !wk_fraction(RectHeightOf(totrect) / (1.0 * RectHeightOf(search.limit)), true);
}

// The seed must lie in the document, since it is read without a check. It gets the same reading as
// the pixels it is compared with.
void FillRegion::Start(Point seed) {
    Read(seed.v, seed.h, 1, &seed_pix);
    seed_pix &= kColourBits;
    SetRect(&totrect, seed.h, seed.v, seed.h + 1, seed.v + 1);
}

void FillRegion::flood_search(Point seed) {
    // The callbacks capture nothing and find the search through this pointer, so one flood must
    // end before another starts.
    static FillRegion* region;
    region = this;
    Start(seed);
    const ProgressScope progress(kSearching);
    flood_fill(
        seed.h, seed.v, [](int x, int y) { return region->Take(x, y); },
        [](int left, int right, int y) {
            if (!region->NoteSpan(left, right, y)) abort_flood();
        });
}

void FillRegion::seed_fill_search(Point seed) {
    // Columns first to last of row y are still to be tried, coming from a neighbouring row in
    // direction dy. The parent columns are those already dealt with in the row it came from.
    struct segment {
        int first, last, parent_left, parent_right, y, dy;
    };
    Start(seed);
    const ProgressScope progress(kSearching);
    const int last = TakeRun(seed.h, seed.v, 1) - 1, first = TakeRun(seed.h - 1, seed.v, -1) + 1;
    if (first > last) return;
    NoteSpan(first, last, seed.v);
    std::vector<segment> stack{{first, last, first, last, seed.v + 1, 1}, {first, last, first, last, seed.v - 1, -1}};
    while (!stack.empty()) {
        const segment s = stack.back();
        stack.pop_back();
        for (int x = s.first; x <= s.last; ++x) {
            const int end = TakeRun(x, s.y, 1);
            if (end == x) continue;
            // Only the first column can reach further left. Before a later one lies a column that
            // this loop has just found closed.
            const int left = x == s.first ? TakeRun(x - 1, s.y, -1) + 1 : x, right = end - 1;
            // The parent range includes the closed pixel at either end. If a segment 10 to 20 with
            // parents 9 to 21 yields a run from 7 to 14, this pushes 7 to 14 with parents 6 to 15,
            // and the left leak below pushes 7 to 8 the other way.
            stack.push_back({left, right, left - 1, end, s.y + s.dy, s.dy});
            // What reaches past the parent leaks back.
            if (right > s.parent_right) stack.push_back({s.parent_right + 1, right, left - 1, end, s.y - s.dy, -s.dy});
            if (left < s.parent_left) stack.push_back({left, s.parent_left - 1, left - 1, end, s.y - s.dy, -s.dy});
            if (!NoteSpan(left, right, s.y)) return;
            // The column at `end` is known to be closed, so the loop's step may skip it.
            x = end;
        }
    }
}

void FillRegion::find_colors_in_rt() {
    // Here totrect is the whole limit, however few pixels match.
    totrect = search.limit;
    for (int y = totrect.top; y < totrect.bottom; ++y)
        for (int piece = totrect.left / kPiece; piece * kPiece < totrect.right; ++piece)
            Compare(piece, y);
    // Nothing was marked before, so the matches become the marks and `open` is left blank.
    bitset.swap(open);
}

void FillRegion::grow_bitset_area() {
    // was_found answers from this copy, taken before the marks grow.
    found = bitset;
    const Rect& limit = search.limit;
    // `here` has a spare byte at both ends, so that the first and last byte of a row need no
    // special case.
    std::vector<uint8_t> columns(bitrowbytes), above(bitrowbytes), none(bitrowbytes), here(bitrowbytes + 2);
    for (int x = limit.left; x < limit.right; ++x)
        sbit(columns.data(), x);
    InsetRect(&totrect, -2, -2);
    const Rect whole = search.target.document().whole();
    SectRect(&totrect, &whole, &totrect);
    for (int y = std::max(limit.top, totrect.top); y < std::min(limit.bottom, totrect.bottom); ++y) {
        uint8_t* bits = &bitset[size_t{1} * y * bitrowbytes];
        // The row below hasn't grown yet, and `above` keeps the previous row as it was before
        // growing. Otherwise the growth would run on down the page.
        const uint8_t* below = y + 1 < whole.bottom ? row(y + 1) : none.data();
        std::copy_n(bits, bitrowbytes, here.begin() + 1);
        for (int i = 0; i < bitrowbytes; ++i) {
            // Shifting by one brings in the neighbours within the byte, by seven those across its
            // border. 00010000 grows to 00111000.
            const int sideways = here[i + 1] << 1 | here[i + 1] >> 1 | here[i] << 7 | here[i + 2] >> 7;
            bits[i] = static_cast<uint8_t>((bits[i] | sideways | above[i] | below[i]) & columns[i]);
            above[i] = here[i + 1];
        }
    }
}

// Whether a line covers more beside it. What covers evenly but for its grain, as a marker does, is no soft edge.
// Between lines one may be so thin that it is all edge, and a soft one bends gently at its crest.
bool FillRegion::IsSoftEdge(int x, int y) {
    constexpr int kGrain = 8, kGentle = 20;
    const Rect& limit = search.limit;
    const auto clear = [&](int h, int v) {
        // Past the limit, the nearest pixel inside stands in, so the border itself doesn't look
        // like an edge.
        h = std::clamp<int>(h, limit.left, limit.right - 1), v = std::clamp<int>(v, limit.top, limit.bottom - 1);
        Open(h, v);
        return openness[size_t{8} * v * bitrowbytes + h];
    };
    const int here = clear(x, y), across = std::min(clear(x - 1, y), clear(x + 1, y)),
              down = std::min(clear(x, y - 1), clear(x, y + 1));
    // With 120 here, a neighbour of 100 makes a soft edge, but one of 114 is within the grain.
    if (std::min(across, down) + kGrain < here) return true;
    if (search.match != Match::cel) return false;
    const auto is_gentle = [&](int h, int v) {
        // Neighbours of 100 and 105 around 90 give 205 - 180 = 25, which bends too much. A value
        // of 0 leaves the test out.
        const auto bends = [middle = clear(h, v)](int before, int after) { // but for what is filled already
            return before && middle && after && std::abs(before + after - 2 * middle) > kGentle;
        };
        return !bends(clear(h - 1, v), clear(h + 1, v)) && !bends(clear(h, v - 1), clear(h, v + 1));
    };
    // The first part holds where both neighbours on one axis are clearer, as on the crest of a
    // thin line. Otherwise the pixel and its four neighbours must all be gentle.
    return std::max(across, down) > here + kGrain || (is_gentle(x, y) && is_gentle(x - 1, y) && is_gentle(x + 1, y) &&
                                                      is_gentle(x, y - 1) && is_gentle(x, y + 1));
}

void FillRegion::Mark(Point p) {
    sbit(&bitset[size_t{1} * p.v * bitrowbytes], p.h);
    const Rect place = make_rect(p.v, p.h, p.v + 1, p.h + 1);
    UnionRect(&totrect, &place, &totrect);
}

// What is more covered than the pixel it comes from, but not wholly.
void FillRegion::ReachFrom(Point from, std::vector<Point>& reached) {
    const auto clear = [this](int x, int y) { return openness[size_t{8} * y * bitrowbytes + x]; };
    const Rect& limit = search.limit;
    for (const auto& [dx, dy] : {std::pair{-1, 0}, {1, 0}, {0, -1}, {0, 1}}) {
        const int x = from.h + dx, y = from.v + dy;
        if (x < limit.left || x >= limit.right || y < limit.top || y >= limit.bottom || is_marked(x, y)) continue;
        Open(x, y);
        // Each step must go to a less open pixel, so the reach can't turn back towards the clear
        // or cross a line into the space beyond.
        if (clear(x, y) == 0 || clear(x, y) >= clear(from.h, from.v)) continue;
        if ((search.match == Match::cel || search.reading == LayerReading::transparency) && !IsSoftEdge(x, y)) continue;
        SetPt(&reached.emplace_back(), x, y);
        // Marked at once, so that another pixel of the same edge doesn't reach it again.
        Mark(reached.back());
    }
}

// What hangs together there and is neither marked nor covered. When that is much, none, and `wide` notes it.
std::vector<Point> FillRegion::PocketAt(int x, int y, std::vector<uint8_t>& wide) {
    constexpr size_t kMostPixels = 24;
    constexpr uint8_t kNearlyCovered = 8;
    const auto wide_row = [&](int v) { return &wide[size_t{1} * v * bitrowbytes]; };
    std::vector<Point> pocket;
    bool is_wide = false;
    const auto add = [&](int h, int v) {
        const Rect& limit = search.limit;
        if (h < limit.left || h >= limit.right || v < limit.top || v >= limit.bottom || is_marked(h, v)) return;
        Open(h, v);
        if (openness[size_t{8} * v * bitrowbytes + h] <= kNearlyCovered) return;
        // Touching a place already known as wide settles it without another search.
        if (tbit(wide_row(v), h)) return void(is_wide = true);
        const Point p = Point{static_cast<int16_t>(v), static_cast<int16_t>(h)};
        if (!std::ranges::count(pocket, p)) pocket.push_back(p);
        is_wide = is_wide || pocket.size() > kMostPixels;
    };
    add(x, y);
    // The pocket grows while it is walked, hence the index. The 25th pixel ends it as wide.
    for (size_t i = 0; i < pocket.size() && !is_wide; ++i)
        for (const auto& [dx, dy] : {std::pair{-1, 0}, {1, 0}, {0, -1}, {0, 1}})
            add(pocket[i].h + dx, pocket[i].v + dy);
    if (!is_wide) return pocket;
    // What was gathered is noted, so that later calls from nearby stop early.
    for (const Point& p : pocket)
        sbit(wide_row(p.v), p.h);
    return {};
}

// Where two lines meet at a sharp angle, their ink closes in a few pixels before the corner.
void FillRegion::TakePockets(std::vector<Point> border) {
    constexpr size_t kMostClosedIn = 4;
    constexpr int kReach = 2;
    std::vector<uint8_t> wide(bitset.size());
    // The border grows inside the loop. Pockets right beside it are taken up to 24 pixels and
    // searched around in turn; those reached diagonally or two pixels away are taken only up to 4.
    // Their pixels are marked, so none is found twice.
    for (size_t i = 0; i < border.size(); ++i)
        for (int dy = -kReach; dy <= kReach; ++dy)
            for (int dx = -kReach; dx <= kReach; ++dx) {
                const bool is_beside = std::abs(dx) + std::abs(dy) == 1;
                const std::vector<Point> pocket = PocketAt(border[i].h + dx, border[i].v + dy, wide);
                if (!is_beside && pocket.size() > kMostClosedIn) continue;
                std::ranges::for_each(pocket, [this](Point p) { Mark(p); });
                if (is_beside) border.insert(border.end(), pocket.begin(), pocket.end());
            }
}

void FillRegion::reach_under_lines(int most_pixels) {
    if (openness.empty()) return;
    std::vector<Point> edge;
    const int last = search.target.document().height - 1;
    for (int y = totrect.top; y < totrect.bottom; ++y) {
        // At the top and bottom of the document a row stands in for its missing neighbour, so the
        // page's border doesn't count as an edge.
        const uint8_t *above = row(std::max(y - 1, 0)), *below = row(std::min(y + 1, last));
        for_each_run(y, totrect.left, totrect.right, [&](int x, int count) {
            for (int h = x; h < x + count; ++h)
                if (h == x || h == x + count - 1 || !tbit(above, h) || !tbit(below, h))
                    SetPt(&edge.emplace_back(), h, y);
        });
    }
    std::vector<Point> border = edge;
    for (int pixels = 0; pixels < most_pixels && !edge.empty(); ++pixels) {
        // Each round starts from the pixels that the last one added, and so goes one pixel
        // further.
        for (const Point& from : std::exchange(edge, {}))
            ReachFrom(from, edge);
        border.insert(border.end(), edge.begin(), edge.end());
    }
    if (search.match == Match::cel) TakePockets(std::move(border));
}

void FillRegion::for_each_run(int y, int left, int right, const std::function<void(int x, int count)>& run) const {
    const auto end_of = [right, bits = row(y)](int x, bool marked) {
        // At a column where a word begins, a whole word of equal bits is skipped. Rows are
        // multiples of 32 bytes, so reading 8 bytes stays within the row.
        const auto goes_on = [&]<typename Word>(Word same) {
            if (x % (8 * sizeof same)) return false;
            std::memcpy(&same, bits + x / 8, sizeof same);
            return same == static_cast<Word>(marked ? ~Word{0} : 0);
        };
        while (x < right && tbit(bits, x) == marked)
            x += goes_on(uint64_t{}) ? 64 : goes_on(uint8_t{}) ? 8 : 1;
        // A skip may overshoot: from 64 it can go to 128 when `right` is 100.
        return std::min(x, right);
    };
    for (int x = end_of(left, false); x < right;) {
        const int end = end_of(x, true);
        run(x, end - x);
        x = end_of(end, false);
    }
}
