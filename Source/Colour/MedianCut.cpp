/*
 * Reduces many pixels to a small table of colours by a median cut over a histogram. init_quantize
 * sizes the tables, add_popularity may follow repeatedly, and do_median_cut splits the colour cube
 * into boxes and makes a colour of each. keep_rare_colours may then trade some of these, using the
 * same counts, before term_quantize drops them. The tables belong to the file and not to a caller,
 * so reductions can't overlap, and bits has to be the same throughout one of them.
 */
#include "Source/Colour/MedianCut.h"

#include <algorithm>
#include <array>
#include <cfloat>
#include <cmath>
#include <list>
#include <new>
#include <optional>
#include <utility>
#include <vector>

namespace {

std::vector<uint32_t> popularity;            // of each cell, red slowest
std::vector<std::array<uint64_t, 3>> levels; // of its pixels, added up
int64_t total_popularity = 0;

using Cell = std::array<int, 3>;
using Triple = std::array<float, 3>;

struct Box {
    Cell low, high; // both belong to it
    int64_t population = 0, cost = 0;
    int axis = -1; // along which it will be split; -1 when it can't be
    std::array<std::vector<int64_t>, 3> slices = {};
};

// Takes channels from 0 to 1. White comes out near (0.51, 0.81, 2) and black as zeros, since the
// test of d avoids a division by nothing.
Triple RGB_to_UVW(const Triple& rgb) {
    const auto [r, g, b] = rgb;
    const float x = 0.476f * r + 0.299f * g + 0.175f * b, y = 0.262f * r + 0.656f * g + 0.082f * b,
                z = 0.02f * r + 0.161f * g + 0.909f * b;
    const double d = x + 15.0 * y + 3.0 * z, w = 2 * std::pow(y, 0.33333f);
    const double u = d >= 0.001 ? 4 * x / d : 0, v = d >= 0.001 ? 6 * y / d : 0;
    return {static_cast<float>((w + 0.6) * u), static_cast<float>((w + 0.6) * v), static_cast<float>(w)};
}

class MedianCut {
public:
    explicit MedianCut(int bits) : cells_(1 << bits), size_(256 >> bits) {}

    // The boxes that are left, low halves first.
    std::list<Box> Leaves(size_t count) const {
        std::list<Box> leaves{Measured({{0, 0, 0}, {cells_ - 1, cells_ - 1, cells_ - 1}})};
        // Splits the costliest box until there are enough or none can be split. The lower half is
        // inserted before the upper, which takes the old place, and this keeps the order.
        while (leaves.size() < count) {
            auto biggest = leaves.end();
            for (auto leaf = leaves.begin(); leaf != leaves.end(); ++leaf)
                if (leaf->axis >= 0 && (biggest == leaves.end() || leaf->cost >= biggest->cost)) biggest = leaf;
            if (biggest == leaves.end()) break;
            Box lower = *biggest, upper = *biggest;
            upper.low[lower.axis] = (lower.high[lower.axis] = Median(*biggest)) + 1;
            leaves.insert(biggest, Measured(lower));
            *biggest = Measured(upper);
        }
        return leaves;
    }

    uint32_t ColourOf(const Box& box) const {
        // A box that reaches the lowest cell on the three axes becomes pure black, and the next
        // test does the same for white, so averaging does not grey these ends. An empty histogram
        // leaves the whole cube as one box, which returns here before the division by counted.
        if (std::ranges::max(box.low) == 0) return 0;
        if (std::ranges::min(box.high) == cells_ - 1) return 0xFFFFFF;
        std::optional<Cell> dominant;
        // One cell with more than four tenths of the pixels, 41 of 100, gives the colour alone, so
        // its neighbours don't dull it. The first such cell wins.
        ForCells(box, [&](const Cell& cell, int64_t pixels) {
            if (!dominant && pixels > box.population * 4 / 10) dominant = cell;
        });
        int64_t counted = 0, sums[3] = {};
        ForCells(dominant ? Box{*dominant, *dominant} : box, [&](const Cell& cell, int64_t pixels) {
            counted += pixels;
            for (int axis = 0; axis < 3; ++axis)
                sums[axis] += levels[Index(cell)][axis];
        });
        uint32_t colour = 0;
        for (const int64_t sum : sums)
            colour = colour << 8 | static_cast<uint32_t>((sum + counted / 2) / counted);
        return colour;
    }

private:
    // The same order that add_popularity builds with shifts; the two must change together.
    size_t Index(const Cell& cell) const { return (cell[0] * cells_ + cell[1]) * cells_ + cell[2]; }

    void ForCells(const Box& box, const auto& visit) const {
        for (int r = box.low[0]; r <= box.high[0]; ++r)
            for (int g = box.low[1]; g <= box.high[1]; ++g)
                for (int b = box.low[2]; b <= box.high[2]; ++b)
                    visit(Cell{r, g, b}, popularity[Index({r, g, b})]);
    }

    // Squeezed round its pixels, with its cost and its axis.
    Box Measured(Box box) const {
        box.slices.fill(std::vector<int64_t>(cells_));
        box.population = box.cost = 0;
        box.axis = -1;
        ForCells(box, [&](const Cell& cell, int64_t pixels) {
            box.population += pixels;
            for (int axis = 0; axis < 3; ++axis)
                box.slices[axis][cell[axis]] += pixels;
        });
        if (box.population == 0) return box;
        for (int axis = 0; axis < 3; ++axis) {
            // Ends because the box has pixels, so some slice is not empty. Afterwards both end
            // slices hold pixels, which Median relies on.
            while (!box.slices[axis][box.low[axis]])
                ++box.low[axis];
            while (!box.slices[axis][box.high[axis]])
                --box.high[axis];
        }
        int64_t inner[3] = {};
        double best = -1;
        for (int axis = 0; axis < 3; ++axis) {
            if (box.low[axis] == box.high[axis]) continue;
            // Pixels outside the fuller end slice: of 10 pixels with end slices of 6 and 1 it is
            // 4.
            inner[axis] = box.population - std::max(box.slices[axis][box.low[axis]], box.slices[axis][box.high[axis]]);
            if (const double score = static_cast<double>(inner[axis]) * SeenLength(box, axis); score > best)
                best = score, box.axis = axis;
        }
        if (box.axis < 0) return box;
        // Zero as soon as one axis is a single cell. With inner 4, 9 and 16, the third axis chosen
        // and 40 pixels in total, this is 24 and the cost is 29 + 16 + 24 = 69.
        const auto volume = static_cast<int64_t>(std::sqrt(double(inner[0]) * double(inner[1]) * double(inner[2])));
        box.cost = inner[0] + inner[1] + inner[2] + inner[box.axis] + std::min(total_popularity, volume);
        return box;
    }

    // How different the two ends of its middle line look.
    float SeenLength(const Box& box, int axis) const {
        const auto end = [&](const Cell& corner) {
            Triple rgb;
            for (int i = 0; i < 3; ++i)
                rgb[i] =
                    static_cast<float>(i == axis ? corner[i] * size_ : (box.low[i] + box.high[i]) * size_ / 2) / 255;
            return RGB_to_UVW(rgb);
        };
        const Triple a = end(box.low), b = end(box.high);
        return std::hypot(a[0] - b[0], a[1] - b[1], a[2] - b[2]);
    }

    // The last cell of the lower half.
    static int Median(const Box& box) {
        const std::vector<int64_t>& slices = box.slices[box.axis];
        // Runs to the slice where the sum passes half. Slices 3, 1, 4 from cell 5 lead to cell 7,
        // and the limit brings that back to 6, so the upper half keeps its filled end slice and
        // neither half is empty.
        int cell = box.low[box.axis];
        for (int64_t sum = slices[cell]; sum <= box.population / 2; sum += slices[cell])
            ++cell;
        return std::min(cell, box.high[box.axis] - 1);
    }

    int cells_, size_; // on an axis, and levels in one
};

// The two colours of the table that show a shade best, and how badly.
struct Match {
    size_t entry = 0, next = 0;
    double fault = DBL_MAX, second = DBL_MAX;

    void Try(size_t other, double its_fault) {
        // The former best becomes the second. A tie leaves the earlier entry in place.
        if (its_fault < fault)
            *this = {other, entry, its_fault, fault};
        else if (its_fault < second)
            next = other, second = its_fault;
    }
};

struct Shade {
    Cell colour;
    uint32_t pixels; // of one cell
    Match match;
};

std::vector<Shade> CountedShades() {
    std::vector<Shade> shades;
    for (size_t i = 0; i < popularity.size(); ++i) {
        const uint32_t pixels = popularity[i];
        if (pixels == 0) continue;
        Shade shade{.pixels = pixels};
        for (int axis = 0; axis < 3; ++axis)
            shade.colour[axis] = static_cast<int>((levels[i][axis] + pixels / 2) / pixels);
        shades.push_back(shade);
    }
    return shades;
}

// Grows fast: a few pixels of quite another colour are seen, many that are nearly right are not.
double Fault(const Cell& a, const Cell& b) {
    // A difference of 3 in one channel gives 81, one of 30 gives 810000, as much as 10000 pixels
    // of the first kind. The sum is at most 195075 and fits an int, but its square doesn't, hence
    // the double.
    int sum = 0;
    for (int axis = 0; axis < 3; ++axis)
        sum += (a[axis] - b[axis]) * (a[axis] - b[axis]);
    return double(sum) * sum;
}

Match MatchOf(const Cell& colour, const std::vector<Cell>& table) {
    Match match;
    for (size_t i = 0; i < table.size(); ++i)
        match.Try(i, Fault(table[i], colour));
    return match;
}

// Gives the shade that lacks a colour most the place of one that is hardly missed; false when that is no gain.
bool ExchangeOne(std::vector<Cell>& table, std::vector<Shade>& shades) {
    // Stays so when no shade lacks anything; the gain is then 0 and nothing is exchanged.
    Cell wanted = table.front();
    double most = 0, gain = 0;
    for (const auto& [colour, pixels, match] : shades)
        if (const double lack = pixels * match.fault; lack > most) most = lack, wanted = colour;
    std::vector<double> losses(table.size()); // without each colour
    for (const auto& [colour, pixels, match] : shades) {
        // left is the shade's fault once wanted has joined the table. gain adds up what that
        // saves; losses adds up what removing an entry costs, when its shades fall back on their
        // second colour or on wanted.
        const double with_wanted = Fault(wanted, colour), left = std::min(match.fault, with_wanted);
        gain += pixels * (match.fault - left);
        losses[match.entry] += pixels * (std::min(match.second, with_wanted) - left);
    }
    const auto least = static_cast<size_t>(std::ranges::min_element(losses) - losses.begin());
    // An exchange lowers the total fault by gain less loss: 500 against 120 lowers it by 380.
    if (gain <= losses[least]) return false;
    table[least] = wanted;
    // Shades that had the replaced colour among their best two need a full search. For the others
    // both are still right, and the new colour is merely tried.
    for (auto& [colour, pixels, match] : shades)
        if (match.entry == least || match.next == least)
            match = MatchOf(colour, table);
        else
            match.Try(least, Fault(wanted, colour));
    return true;
}

} // namespace

bool init_quantize(int16_t bits) try {
    total_popularity = 0;
    // Five bits make 32 steps on an axis and 32768 cells.
    popularity.assign(size_t{1} << 3 * bits, 0);
    levels.assign(popularity.size(), {});
    return true;
} catch (const std::bad_alloc&) {
    return false;
}

void add_popularity(const uint32_t* pixels, int32_t count, int16_t bits) {
    for (int32_t i = 0; i < count; ++i) {
        const std::array<uint32_t, 3> colour = {pixels[i] >> 16 & 255, pixels[i] >> 8 & 255, pixels[i] & 255};
        size_t cell = 0;
        // With 5 bits a level of 200 falls in step 25. The full levels are summed below, so
        // averages are finer than the cells. The top byte of a pixel is ignored.
        for (const uint32_t level : colour)
            cell = cell << bits | level >> (8 - bits);
        ++popularity[cell], ++total_popularity;
        for (int axis = 0; axis < 3; ++axis)
            levels[cell][axis] += colour[axis];
    }
}

bool do_median_cut(uint32_t* colours, int16_t count, int16_t bits) try {
    constexpr int kFromTheStart = 128;
    if (count < 1) return true;
    const MedianCut cut(bits);
    int found = 0;
    for (const Box& leaf : cut.Leaves(count)) {
        // In a table of 256, leaf 127 goes to entry 127, leaf 128 to 255 and leaf 129 to 254.
        colours[found < kFromTheStart ? found : count - 1 - (found - kFromTheStart)] = cut.ColourOf(leaf);
        ++found;
    }
    return true;
} catch (const std::bad_alloc&) {
    return false;
}

void keep_rare_colours(std::span<uint32_t> colours) {
    // Reads the histogram, so it has to run before term_quantize.
    std::vector<Shade> shades = CountedShades();
    std::vector<Cell> table;
    for (const uint32_t colour : colours)
        table.push_back({static_cast<int>(colour >> 16 & 255), static_cast<int>(colour >> 8 & 255),
                         static_cast<int>(colour & 255)});
    for (Shade& shade : shades)
        shade.match = MatchOf(shade.colour, table);
    // The size of the table bounds the number of exchanges and keeps an empty table from
    // ExchangeOne, which reads its front. A new colour keeps the index of the one it replaces.
    for (size_t i = 0; i < table.size() && ExchangeOne(table, shades); ++i) {
    }
    std::ranges::transform(table, colours.begin(), [](const Cell& colour) {
        return static_cast<uint32_t>(colour[0] << 16 | colour[1] << 8 | colour[2]);
    });
}

// total_popularity is left as it is; init_quantize resets it for the next reduction.
void term_quantize() {
    popularity = {};
    levels = {};
}
