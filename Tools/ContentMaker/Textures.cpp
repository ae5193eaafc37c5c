/*
 * Makes surfaces of heights that repeat without a seam, and turns them into bytes. lay_forms reads
 * the children of an element, each of which names a form; lay_form computes that form in a layer
 * of its own, levels it and adds it to the surface, so forms pile up. Grids hold a whole number of
 * features and wrap around, which makes opposite edges meet. All randomness comes from chance, a
 * hash of place and seed, so the same description gives the same surface. even_bytes comes last,
 * as it ranks the finished heights.
 */
#include "Tools/ContentMaker/Textures.h"

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <cstdlib>
#include <numbers>
#include <numeric>

namespace {

struct Form {
    std::string name;
    float size = 8;
    float uneven = 0.3f;
    float weight = 1;
    int seed = 1;
};

constexpr float kTurn = 2 * std::numbers::pi_v<float>;

// The remainder alone keeps the sign: -1 % 5 is -1, while wrap(-1, 5) is 4.
int wrap(int i, int count) { return (i % count + count) % count; }
// Flat at 0 and at 1, so that neighbouring cells join without a crease.
float ease(float t) { return t * t * (3 - 2 * t); }

// Numbers from 0 to 1 that belong to places, the same in every run.
float chance(int h, int v, int seed) {
    // Unsigned arithmetic, because these products overflow and places can be negative.
    uint32_t x = uint32_t(h) * 0x9E3779B1u ^ uint32_t(v) * 0x85EBCA77u ^ uint32_t(seed) * 0xC2B2AE3Du;
    x ^= x >> 15, x *= 0x2C1B3C6Du;
    x ^= x >> 12, x *= 0x297A2D39u;
    x ^= x >> 15;
    // The upper 24 bits fit a float exactly, so the result stays below 1.
    return float(x >> 8) / float(1 << 24);
}

// How many features of about `size` fit along a side.
int repeats(int side, float size) { return std::max(1, int(std::lround(side / size))); }

// Rolling ground: slopes at the corners of a grid, eased between them.
float ground(float x, float y, int across, int down, int seed) {
    const int left = int(std::floor(x)), top = int(std::floor(y));
    const float fx = x - left, fy = y - top;
    // The height at this place of a plane that is 0 at the corner and tilts in a direction chosen
    // by chance. The corner is wrapped for the choice, so the last cell shares its corners with
    // the first.
    const auto slope = [&](int h, int v) {
        const float angle = kTurn * chance(wrap(left + h, across), wrap(top + v, down), seed);
        return std::cos(angle) * (fx - h) + std::sin(angle) * (fy - v);
    };
    return std::lerp(std::lerp(slope(0, 0), slope(1, 0), ease(fx)), std::lerp(slope(0, 1), slope(1, 1), ease(fx)),
                     ease(fy));
}

// Up to four layers, each with half the size and half the weight of the one before. Features below
// 1.5 cells are left out: a size of 8 gives layers of 8, 4 and 2.
float noise(const Surface& s, float x, float y, float size, int seed) {
    float sum = 0, weight = 1;
    for (int octave = 0; octave < 4 && size >= 1.5f; ++octave, size /= 2, weight /= 2) {
        const int across = repeats(s.columns, size), down = repeats(s.rows, size);
        sum += weight * ground(x * across / s.columns, y * down / s.rows, across, down, seed + octave);
    }
    return sum;
}

// Hills around the points of a grid that stray from their places; every second row is shifted by half a place.
float hills(const Surface& s, float x, float y, const Form& form) {
    // Rows lie 0.866 of a place apart, as in a grid of equal triangles. Their count is even, or
    // two rows with the same shift would meet at the edge: 100 rows of cells with size 8 give 2 *
    // 7 = 14.
    const int across = repeats(s.columns, form.size), down = 2 * repeats(s.rows, 2 * 0.866f * form.size);
    const float gx = x * across / s.columns, gy = y * down / s.rows;
    float height = 0;
    for (int v = int(gy) - 1; v <= int(gy) + 1; ++v)
        for (int h = int(gx) - 2; h <= int(gx) + 2; ++h) {
            // Chances take the wrapped place and distances the unwrapped one, so a hill beyond the
            // edge is the same hill that stands at the opposite side.
            const int ph = wrap(h, across), pv = wrap(v, down);
            const float px = h + (wrap(v, 2) ? 0.75f : 0.25f) + form.uneven * (chance(ph, pv, form.seed) - 0.5f) * 2;
            const float py = v + 0.5f + form.uneven * (chance(ph, pv, form.seed + 1) - 0.5f) * 2;
            const float dx = gx - px, dy = (gy - py) * 0.866f;
            const float size = 1 + form.uneven * (chance(ph, pv, form.seed + 2) - 0.5f);
            height = std::max(height, size - std::sqrt(dx * dx + dy * dy));
        }
    return height;
}

// Round drops that fell anywhere, more small ones than large ones.
float drops(const Surface& s, float x, float y, const Form& form) {
    // One drop for size * size cells on average: 156 for 100 by 100 cells and size 8. Each cell
    // measures its distance to every drop, which makes large surfaces slow.
    const int count = int(s.columns * s.rows / (form.size * form.size));
    float height = -form.size;
    for (int i = 0; i < count; ++i) {
        // The distance to the nearest copy of the drop: with 100 columns, a cell at 98 and a drop
        // at 3 are 5 apart, not 95.
        const float dx = std::remainder(x - chance(i, 1, form.seed) * s.columns, float(s.columns));
        const float dy = std::remainder(y - chance(i, 2, form.seed) * s.rows, float(s.rows));
        // The cube root moves chances towards 1 and thereby radii towards the small end: 0.125
        // becomes 0.5, which with size 8 and unevenness 0.3 gives 4 * 0.85 = 3.4.
        const float radius = form.size / 2 * (1 - form.uneven * std::cbrt(chance(i, 3, form.seed)));
        height = std::max(height, radius - std::hypot(dx, dy));
    }
    return height;
}

// Threads over and under each other, thicker here and thinner there.
float weave(const Surface& s, float x, float y, const Form& form) {
    // Even counts, so that the change of over and under continues across the edges.
    const int across = 2 * repeats(s.columns, 2 * form.size), down = 2 * repeats(s.rows, 2 * form.size);
    const float stray = form.uneven * form.size;
    const float gx = (x + stray * noise(s, x, y, form.size * 6, form.seed)) * across / s.columns;
    const float gy = (y + stray * noise(s, x, y, form.size * 6, form.seed + 9)) * down / s.rows;
    const int column = int(std::floor(gx)), row = int(std::floor(gy));
    const auto thread = [&](float along, float across_it, int number) {
        const float thickness = 1 - form.uneven * chance(number, 0, form.seed + 20);
        const float round = std::max(0.f, 1 - std::pow(std::fabs(across_it) * 2 / thickness, 2.f));
        // From 1 in the middle of a cell where the thread lies on top, down to 0.3 where it passes
        // below. Halfway, at the border between cells, both cases give 0.65, so the thread has no
        // step.
        return round * (0.65f + 0.35f * std::cos(along * kTurn / 2));
    };
    const float fx = gx - column - 0.5f, fy = gy - row - 0.5f;
    const bool over = (column + row) % 2 == 0;
    const float warp = thread(over ? fy : fy + 1, fx, wrap(column, across));
    // Adding 1 to the place along a thread selects its lower half wave. The 1000 keeps the chances
    // of weft threads apart from those of the first 1000 warp threads.
    const float weft = thread(over ? fx + 1 : fx, fy, 1000 + wrap(row, down));
    return std::max(warp, weft);
}

float lines(const Surface& s, float x, float y, const Form& form) {
    const int count = repeats(s.rows, form.size);
    const float stray = form.uneven * form.size * noise(s, x, y, form.size * 8, form.seed);
    return std::cos((y + stray) * count / s.rows * kTurn);
}

// Long thin hairs that lie where they fell.
void lay_fibres(Surface& s, const Form& form) {
    // The size is the length of a hair here, walked in steps of half a cell; the bend is constant
    // for each hair, which makes it an arc.
    const int count = int(s.columns * s.rows / (form.size * 4));
    for (int i = 0; i < count; ++i) {
        float x = chance(i, 1, form.seed) * s.columns, y = chance(i, 2, form.seed) * s.rows;
        float angle = chance(i, 3, form.seed) * kTurn;
        const float bend = (chance(i, 4, form.seed) - 0.5f) * form.uneven * 0.05f;
        const float height = 0.3f + chance(i, 5, form.seed);
        for (float along = 0; along < form.size; along += 0.5f, angle += bend) {
            x += std::cos(angle) / 2, y += std::sin(angle) / 2;
            const int h = int(std::floor(x)), v = int(std::floor(y));
            const float fx = x - h, fy = y - v;
            // Each step is shared among the four nearest cells by closeness, which smooths the
            // hair. The maximum keeps crossings and overlapping steps from adding up.
            const auto lay = [&](int dh, int dv, float part) {
                float& place = s.at(wrap(h + dh, s.columns), wrap(v + dv, s.rows));
                place = std::max(place, height * part);
            };
            lay(0, 0, (1 - fx) * (1 - fy)), lay(1, 0, fx * (1 - fy)), lay(0, 1, (1 - fx) * fy), lay(1, 1, fx * fy);
        }
    }
}

// Pointed leaves that fell one beside the other, highest along their middle but for a furrow.
void lay_leaves(Surface& s, const Form& form) {
    const int across = repeats(s.columns, form.size), down = repeats(s.rows, form.size);
    for (int i = 0; i < across * down; ++i) {
        const auto stray = [&](int number) { return form.uneven * (chance(i, number, form.seed) - 0.5f); };
        const float x = (i % across + 0.5f + stray(1)) * s.columns / across;
        const float y = (i / across + 0.5f + stray(2)) * s.rows / down;
        const float angle = chance(i, 3, form.seed) * kTurn, c = std::cos(angle), n = std::sin(angle);
        // Half the length of the leaf. At 0.6 of the size it exceeds half a grid place, so
        // neighbours can overlap.
        const float half = form.size * 0.6f * (1 + stray(4));
        const int reach = int(half) + 1;
        for (int v = -reach; v <= reach; ++v)
            for (int h = -reach; h <= reach; ++h) {
                const float along = (h * c + v * n) / half, aside = std::fabs(v * c - h * n) / half;
                // Half the width is 0.4 of half the length in the middle and shrinks to nothing at
                // both tips.
                const float inside = 0.4f * (1 - along * along) - aside;
                if (std::fabs(along) >= 1 || inside <= 0) continue;
                float& place = s.at(wrap(int(x) + h, s.columns), wrap(int(y) + v, s.rows));
                // The furrow offers 0, so a leaf that already lies there shows through it.
                place = std::max(place, aside < 0.025f ? 0 : inside);
            }
    }
}

bool lay_form(Surface& surface, const Form& form) {
    Surface layer(surface.columns, surface.rows);
    const auto fill = [&](auto height) {
        for (int v = 0; v < layer.rows; ++v)
            for (int h = 0; h < layer.columns; ++h)
                layer.at(h, v) = height(float(h), float(v));
    };
    if (form.name == "noise") {
        fill([&](float x, float y) { return noise(surface, x, y, form.size, form.seed); });
    } else if (form.name == "bumps") {
        fill([&](float x, float y) { return hills(surface, x, y, form); });
    } else if (form.name == "dimples") {
        fill([&](float x, float y) { return -hills(surface, x, y, form); });
    } else if (form.name == "drops") {
        fill([&](float x, float y) { return drops(surface, x, y, form); });
    } else if (form.name == "weave") {
        fill([&](float x, float y) { return weave(surface, x, y, form); });
    } else if (form.name == "lines") {
        fill([&](float x, float y) { return lines(surface, x, y, form); });
    } else if (form.name == "columns") {
        // Lines on a surface with its sides swapped, read with x and y swapped, run from top to
        // bottom.
        const Surface turned(surface.rows, surface.columns);
        fill([&](float x, float y) { return lines(turned, y, x, form); });
    } else if (form.name == "fibres") {
        lay_fibres(layer, form);
    } else if (form.name == "leaves") {
        lay_leaves(layer, form);
    } else {
        return false;
    }

    // Every form counts by its weight alone, however high its own heights are.
    const auto& heights = layer.heights;
    // Brings the layer to mean 0 and a standard deviation equal to the weight: a spread of 0.25
    // with weight 0.5 is scaled by 2. The tiny addend avoids a division by zero when the layer is
    // flat.
    const double mean = std::accumulate(heights.begin(), heights.end(), 0.0) / double(heights.size());
    double spread = 0;
    for (const float height : heights)
        spread += (height - mean) * (height - mean);
    const float scale = form.weight / float(std::sqrt(spread / double(heights.size())) + 1e-9);
    for (size_t i = 0; i < heights.size(); ++i)
        surface.heights[i] += scale * float(heights[i] - mean);
    return true;
}

} // namespace

float decimal(const Element& e, const std::string& name, float standard) {
    if (!e.Has(name)) return standard;
    const std::string text = e.Attribute(name);
    char* end = nullptr;
    const float value = std::strtof(text.c_str(), &end);
    // Text after the number is refused, and the negated comparison catches NaN as well as negative
    // values.
    if (text.empty() || *end || !(value >= 0)) throw Fault(e, name + " is not a number above 0");
    return value;
}

void lay_forms(Surface& surface, const Element& e) {
    const Form standard;
    for (const auto& child : e.children) {
        child->Allow({"size", "uneven", "weight", "seed"});
        const Form form{.name = child->tag,
                        .size = decimal(*child, "size", standard.size),
                        .uneven = decimal(*child, "uneven", standard.uneven),
                        .weight = decimal(*child, "weight", standard.weight),
                        .seed = child->Number("seed", 1, 1000, standard.seed)};
        // The forms divide by the size, and decimal lets 0 through.
        if (form.size < 1) throw Fault(*child, "features have at least one cell");
        if (!lay_form(surface, form)) throw Fault(*child, "no such form: " + form.name);
    }
}

// Bytes follow the rank of a height, not its amount, so the tones spread evenly whatever the forms
// were. With contrast 1, four different heights become 32, 96, 160 and 224. A contrast of 0 makes
// everything 128, and one above 1 clips both ends.
std::vector<unsigned char> even_bytes(const Surface& surface, float contrast) {
    const size_t count = surface.heights.size();
    std::vector<uint32_t> order(count);
    std::iota(order.begin(), order.end(), 0);
    std::ranges::stable_sort(order, {}, [&](uint32_t i) { return surface.heights[i]; });
    std::vector<unsigned char> bytes(count);
    // Each round takes a run of equal heights, from first up to but not including end. All of them
    // get the value of the middle of the run: if the lowest two of four are equal, their share is
    // 0.25 and both become 64.
    for (size_t first = 0, end = 1; first < count; first = end++) {
        while (end < count && surface.heights[order[end]] == surface.heights[order[first]])
            ++end; // equal heights stay equal
        const double share = double(first + end) / 2 / double(count);
        const double value = std::clamp(128 + 256 * contrast * (share - 0.5), 0.0, 255.0);
        for (size_t rank = first; rank < end; ++rank)
            bytes[order[rank]] = static_cast<unsigned char>(value);
    }
    return bytes;
}
