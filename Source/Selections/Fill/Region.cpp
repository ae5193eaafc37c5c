/*
 * Gathers the pixels that hang together around a seed and returns them as coverage bytes with a
 * soft rim. find_region refuses a seed outside the limit, then builds a Search, whose constructor
 * does the whole flood from a stack of waiting places. Search asks Differences for rows, which are
 * read from the picture at their first use. Found then turns the flags of what was taken into
 * coverage. is_clear_at settles at the start whether transparency or colour is compared.
 */
#include "Source/Selections/Fill/Region.h"

#include "Platform/Basics/Companion.h"
#include "Platform/Basics/CoreFoundation.h"
#include "Platform/Controls/Lists.h"
#include "Platform/Drawing/Regions.h"
#include "RIPLib/Source/BrushEngine/EngineMath.h"
#include "Source/Document/LayerTree.h"
#include "Source/Document/Picture.h"
#include "Source/FileIO/Native/RiffFormat.h"
#include "Source/Framework/Controls/BackgroundWindow.h"
#include "Source/Palettes/PaletteDrawing.h"
#include "Source/Selections/Fill/SeedFill.h"
#include "Source/Selections/SelectionState.h"

namespace {

constexpr int kNearlyClear = 250;

uint32_t PixelAt(picture& source, Point place) {
    uint32_t pixel = 0;
    source.color_plane->pb_get(place.v, place.h, 1, &pixel);
    return pixel;
}

// The differences of a picture's pixels from the seed. A row is read when the search reaches it.
class Differences {
public:
    Differences(picture& source, Point seed, const Rect& limit)
        : source(source), limit(limit), seed(PixelAt(source, seed)), by_transparency(is_clear_at(source, seed)),
          rows(static_cast<size_t>(RectHeightOf(limit))) {}

    // The pointer is moved back by limit.left, so that callers index it with the picture's own
    // columns: with limit.left at 100, [100] is the first byte. Row and column must lie within the
    // limit.
    const uint8_t* Row(int y) {
        std::vector<uint8_t>& row = rows[static_cast<size_t>(y - limit.top)];
        if (row.empty()) {
            const int width = RectWidthOf(limit);
            std::vector<uint32_t> pixels(static_cast<size_t>(width));
            source.color_plane->pb_get(y, limit.left, width, pixels.data());
            row.resize(pixels.size());
            std::ranges::transform(pixels, row.begin(), [this](uint32_t p) { return From(p); });
        }
        return row.data() - limit.left;
    }

private:
    uint8_t From(uint32_t pixel) const {
        if (!by_transparency) return static_cast<uint8_t>(weighted_rgb_diff(pixel, seed));
        // Strokes with thin edges are clear up to what is opaque.
        constexpr int kOpaque = 128;
        const int transparency = static_cast<int>(pixel >> 24);
        // A transparency of 255 gives 0 and one of 1 gives 84, but 0 jumps to 128. A tolerance
        // from 84 to 127 therefore takes all but the wholly opaque.
        return static_cast<uint8_t>(transparency == 0 ? kOpaque : (255 - transparency) / 3);
    }

    picture& source;
    Rect limit;
    uint32_t seed;
    bool by_transparency;
    std::vector<std::vector<uint8_t>> rows;
};

class Search {
public:
    Search(picture& source, Point seed, const Rect& limit, int tolerance)
        : differences(source, seed, limit), limit(limit), tolerance(tolerance),
          taken(static_cast<size_t>(RectHeightOf(limit)) * static_cast<size_t>(RectWidthOf(limit))) {
        waiting.push_back(seed);
        while (!waiting.empty()) {
            const Point next = waiting.back();
            waiting.pop_back();
            // Another run may have taken a waiting place since it was pushed, so it is tested
            // again.
            if (Belongs(next.h, next.v)) TakeRun(next.h, next.v);
        }
    }

    Coverage Found() {
        Coverage found;
        // A Rect ends one past its last pixel, and the rim adds one more: taken columns 10 to 12
        // give left 9 and right 14 before the limit cuts them.
        found.bounds = {static_cast<int16_t>(std::max(top - 1, int{limit.top})),
                        static_cast<int16_t>(std::max(left - 1, int{limit.left})),
                        static_cast<int16_t>(std::min(bottom + 2, int{limit.bottom})),
                        static_cast<int16_t>(std::min(right + 2, int{limit.right}))};
        const Rect& r = found.bounds;
        found.bytes.resize(static_cast<size_t>(RectHeightOf(r)) * static_cast<size_t>(RectWidthOf(r)));
        for (int y = r.top; y < r.bottom; ++y) {
            uint8_t* out = found.row(y) - r.left;
            for (int x = r.left; x < r.right; ++x) {
                if (Taken(x, y))
                    out[x] = 255;
                else if (Taken(x - 1, y) || Taken(x + 1, y) || Taken(x, y - 1) || Taken(x, y + 1))
                    out[x] = Likeness(differences.Row(y)[x]);
            }
        }
        return found;
    }

private:
    // Falls evenly from 255 at the tolerance to 0 at a difference of 255. With tolerance 32, a
    // difference of 64 gives 255 - 32 * 255 / 223 = 219. The inner max keeps the divisor above
    // zero.
    uint8_t Likeness(int difference) const {
        const int beyond = std::max(0, difference - tolerance);
        return static_cast<uint8_t>(255 - beyond * 255 / std::max(1, 255 - tolerance));
    }
    size_t Index(int x, int y) const {
        return static_cast<size_t>(y - limit.top) * static_cast<size_t>(RectWidthOf(limit)) +
               static_cast<size_t>(x - limit.left);
    }
    // Found asks for neighbours past the limit, so the range is tested before Index.
    bool Taken(int x, int y) const {
        return x >= limit.left && x < limit.right && y >= limit.top && y < limit.bottom && taken[Index(x, y)];
    }
    bool Belongs(int x, int y) { return differences.Row(y)[x] <= tolerance && !taken[Index(x, y)]; }

    // Widens the place to its whole run, marks it, then queues what belongs directly above and
    // below.
    void TakeRun(int x, int y) {
        int first = x, last = x;
        while (first > limit.left && Belongs(first - 1, y))
            --first;
        while (last + 1 < limit.right && Belongs(last + 1, y))
            ++last;
        for (int h = first; h <= last; ++h)
            taken[Index(h, y)] = true;
        top = std::min(top, y);
        bottom = std::max(bottom, y);
        left = std::min(left, first);
        right = std::max(right, last);
        if (y > limit.top) AddRuns(first, last, y - 1);
        if (y + 1 < limit.bottom) AddRuns(first, last, y + 1);
    }
    // Pushes one place for each stretch that belongs. If 4, 5 and 8 do within 3 to 9, it pushes 4
    // and 8, and TakeRun widens them later.
    void AddRuns(int first, int last, int y) {
        bool inside = false;
        for (int x = first; x <= last; ++x) {
            const bool belongs = Belongs(x, y);
            if (belongs && !inside) waiting.push_back({static_cast<int16_t>(y), static_cast<int16_t>(x)});
            inside = belongs;
        }
    }

    Differences differences;
    Rect limit;
    int tolerance;
    std::vector<bool> taken;
    std::vector<Point> waiting;
    // They start crossed over, so that the first run sets all four.
    int top = INT16_MAX, left = INT16_MAX, bottom = INT16_MIN, right = INT16_MIN; // the last ones belong
};

} // namespace

bool is_clear_at(picture& source, Point place) {
    return !source.is_document && static_cast<int>(PixelAt(source, place) >> 24) >= kNearlyClear;
}

Coverage find_region(picture& source, Point seed, const Rect& limit, int tolerance) {
    if (!PtInRect(seed, &limit)) return {};
    return Search(source, seed, limit, tolerance).Found();
}
