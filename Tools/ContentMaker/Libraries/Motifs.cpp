/*
 * Paints small pictures by arithmetic alone. draw_sheet hands an entry's children in order to a
 * Painter, which covers the sheet with grounds and bands or stamps motifs on a grid, blending them
 * into shared cells that Finish packs into pixels. A motif is a function that tells, for a place
 * between -1 and 1, how far inside it lies and how it is lit; Stamp does the scaling, turning and
 * smoothing. Chance comes from dice seeded by the variant, so the same entry gives the same
 * picture, but a motif added or removed changes the chances of those after it.
 */
#include "Tools/ContentMaker/Libraries/Motifs.h"

#include "Tools/ContentMaker/Textures.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <numbers>
#include <random>

namespace {

constexpr float kPi = std::numbers::pi_v<float>;
using Colour = std::array<float, 3>;

Colour unpacked(uint32_t rgb) { return {float(rgb >> 16 & 255), float(rgb >> 8 & 255), float(rgb & 255)}; }
Colour mixed(Colour a, const Colour& b, float share) {
    for (size_t i = 0; i < a.size(); ++i)
        a[i] += (b[i] - a[i]) * share;
    return a;
}
float unit(float value) { return std::clamp(value, 0.0f, 1.0f); }

// Smooth, from -1 to 1; it repeats after `period` steps.
float noise(float x, float y, int period) {
    const auto at = [&](int i, int j) {
        auto hash = static_cast<uint32_t>((i % period + period) % period * 374761393 +
                                          (j % period + period) % period * 668265263);
        hash = (hash ^ hash >> 13) * 1274126177u;
        return float(hash >> 16) / 32768 - 1;
    };
    // The curve is level at 0 and 1, so neighbouring squares of the noise join without a crease.
    const auto ease = [](float t) { return t * t * (3 - 2 * t); };
    // Rounding down keeps the shares within 0 to 1 for negative places too: -0.25 lies in square
    // -1 at 0.75.
    const int i = int(std::floor(x)), j = int(std::floor(y));
    const float s = ease(x - float(i)), t = ease(y - float(j));
    return std::lerp(std::lerp(at(i, j), at(i + 1, j), s), std::lerp(at(i, j + 1), at(i + 1, j + 1), s), t);
}

// --- Motifs reach from -1 to 1, with their tip up. `whim` is the same throughout one of them, 0 to 1.

struct Spot {
    // Negative outside the motif, and counted in its radius; Stamp multiplies it back into pixels.
    float inside;    // how far from the edge
    float light = 0; // -1 black to 1 white
    float gold = 0;  // how much it is a flower's heart
    float opacity = 1;
};

Spot leaf(float x, float y, float whim) {
    // Bends the leaf sideways; a whim of 0.5 leaves it straight.
    x -= (whim - 0.5f) * 0.35f * (y * y - 0.4f);
    // The blade runs from the tip at y = -1 to y = 0.7. Beyond these `half` is -1, which also
    // keeps pow from a negative base.
    const float along = (y + 1) / 1.7f,
                half = along < 1 && along > 0 ? (0.34f + 0.12f * whim) * std::sin(kPi * std::pow(along, 1.25f)) : -1;
    // The high power narrows the waves of the cosine to thin lines, and abs(x) slants them alike
    // on both sides of the rib.
    const float veins = std::pow(std::abs(std::cos(13 * (y + 1.1f * std::abs(x)))), 24.0f),
                rib = unit(1 - std::abs(x) * 35);
    // The larger of two distances joins two shapes: the blade, and a stem 0.022 to either side of
    // the middle from y = -0.22 to 0.98.
    return {std::max(half - std::abs(x), std::min(0.022f - std::abs(x), 0.6f - std::abs(y - 0.38f))),
            (x < 0 ? 0.08f : -0.1f) + 0.13f * veins + 0.25f * rib - 0.25f * std::abs(x) +
                0.05f * noise(x * 7, y * 7 + whim * 40, 64)};
}
Spot pebble(float x, float y, float whim) {
    const float angle = std::atan2(y, x), r = std::hypot(x, y * (1.1f + 0.5f * whim));
    // Whole multiples of the angle make the outline close where atan2 jumps from pi to -pi. The
    // rim stays between 0.77 and 0.95.
    const float rim = 0.86f + 0.06f * std::sin(3 * angle + whim * 40) + 0.03f * std::sin(2 * angle + whim * 90),
                t = unit(r / rim);
    return {rim - r, 0.12f - 0.2f * (x + y * 1.4f) * t - 0.35f * std::pow(t, 5.0f) +
                         0.07f * noise(x * 14 + whim * 50, y * 14, 64)};
}
Spot blade(float x, float y, float whim) {
    // 0 at the foot and 1 at the tip. The bend grows with its square, so the foot stays in place,
    // and the lowest eighth fades in.
    const float up = unit((1 - y) / 2);
    x -= (whim - 0.5f) * 1.1f * up * up;
    return {std::min(0.05f * (1 - up * up) - std::abs(x), 1 - std::abs(y)), 0.5f * up - 0.35f - x * 2, 0, unit(up * 8)};
}
Spot flower(float x, float y, float whim) {
    // The absolute cosine of 5/2 of the angle peaks five times in a turn, and of 7/2 seven times:
    // one petal to a peak, reaching 0.95, with 0.45 between them.
    const float r = std::hypot(x, y), petal = std::abs(std::cos(std::atan2(y, x) * (whim < 0.5f ? 5 : 7) / 2));
    return {0.45f + 0.5f * std::sqrt(petal) - r,
            r < 0.24f ? 0.2f * noise(x * 25, y * 25, 64) - 0.6f * (x + y) : 0.25f * r + 0.25f * petal - 0.3f,
            unit((0.24f - r) * 30)};
}
Spot dot(float x, float y, float) { return {1 - std::hypot(x, y)}; }
Spot ring(float x, float y, float) { return {0.05f - std::abs(0.93f - std::hypot(x, y))}; }
Spot star(float x, float y, float) {
    // Folds the five points into half of one: 0 at a tip and pi / 5 in a notch. With -y the first
    // tip points up.
    const float angle = std::abs(std::remainder(std::atan2(x, -y), 2 * kPi / 5));
    // The edge is a straight line from a tip at 0.37 / sin(0.38), about 1, to a notch at about
    // 0.44.
    return {0.37f - std::hypot(x, y) * std::sin(angle + 0.38f), 0.15f - 0.4f * angle};
}
Spot puff(float x, float y, float whim) {
    const float billow = noise(x * 2.5f + whim * 50, y * 2.5f, 64) + 0.4f * noise(x * 6, y * 6 + whim * 50, 64);
    // `inside` is 1 everywhere, so that the opacity alone shapes the soft, uneven edge.
    return {1, 0.04f * billow - 0.14f * y, 0, unit(2 * (0.68f - std::hypot(x, y * 1.25f) + 0.2f * billow))};
}
Spot brick(float x, float y, float whim) {
    const float rough = noise(x * 12 + whim * 50, y * 12, 64),
                inside = std::min(0.95f - std::abs(x), 0.45f - std::abs(y)) + 0.012f * rough;
    // Near the edge the light follows -y, which brightens the upper border and darkens the lower.
    return {inside, 0.06f * rough - (inside < 0.05f ? 0.3f * y : 0)};
}

// Tags are looked up here by both Draw and Stamp, so a new motif needs its function and an entry.
const std::map<std::string, Spot (*)(float, float, float)> kMotifs = {
    {"leaf", leaf}, {"pebble", pebble}, {"blade", blade}, {"flower", flower}, {"dot", dot},
    {"ring", ring}, {"star", star},     {"puff", puff},   {"brick", brick}};

class Painter {
public:
    Painter(int width, int height, bool repeats, int variant)
        : width(width), height(height), repeats(repeats), cells(size_t(width * height)),
          dice(static_cast<uint32_t>(variant) * 7919 + 17) {}

    void Draw(const Element& e) {
        if (e.tag == "ground") return Ground(e);
        if (e.tag == "bands") return Bands(e);
        if (!kMotifs.contains(e.tag)) throw Fault(e, "there is no motif " + e.tag);
        e.Allow({"colours", "size", "columns", "rows", "count", "stray", "turn", "angle", "stagger"});
        const int columns = e.Number("columns", 1, 64, 1), rows = e.Number("rows", 1, 64, columns);
        // The grid is gone through `count` times, a whole layer before the next: with 3 columns
        // and 2 rows, stamp 6 is back in row 0.
        for (int i = 0; i < columns * rows * e.Number("count", 1, 64, 1); ++i) {
            const int row = i / columns % rows;
            // Staggered odd rows move half a cell to the right. With two columns the second motif
            // then lies on the sheet's right edge.
            const float column = float(i % columns) + (e.Flag("stagger") && row % 2 ? 0.5f : 0);
            Stamp(e, (column + 0.5f) / float(columns) * float(width), (float(row) + 0.5f) / float(rows) * float(height),
                  float(width) / float(columns));
        }
    }

    Sheet Finish() const {
        Sheet sheet{width, height};
        for (const Cell& cell : cells) {
            // Transparency is the reverse of `solid`, so a cleared pixel gets 255 here but keeps
            // its colour. The three shifts below carry it to the top byte.
            uint32_t pixel = 255 - static_cast<uint32_t>(std::lround(cell.solid * 255));
            for (const float channel : cell.colour)
                pixel = pixel << 8 | static_cast<uint32_t>(std::lround(channel));
            sheet.pixels.push_back(pixel);
        }
        return sheet;
    }

private:
    struct Cell {
        Colour colour{255, 255, 255};
        float opacity = 0;
        float solid = 0; // what stays where clear parts are left out
    };

    // A float holds 24 bits exactly, so the result runs from 0 to just below 1 and can't be
    // rounded up to it.
    float Chance() { return float(dice() >> 8) / (1 << 24); }

    void Put(int x, int y, const Colour& colour, float light, float opacity, bool clear = false) {
        if (!repeats && (x < 0 || y < 0 || x >= width || y >= height)) return;
        // Adding the size before the second remainder brings negative places back too: -1 becomes
        // the last column or row.
        Cell& cell = cells[size_t((y % height + height) % height * width + (x % width + width) % width)];
        // Half over half covers 0.75, and the new colour's share of that is 0.5 / 0.75, two
        // thirds.
        const float both = opacity + cell.opacity * (1 - opacity);
        // Clear pixels near a motif take its colour too, or scaling would give it a rim.
        const Colour lit = mixed(colour, unpacked(light > 0 ? 0xFFFFF0 : 0x080810), unit(std::abs(light)));
        // Where nothing has been painted yet, even a colour of no opacity is taken whole, which
        // also avoids dividing 0 by 0.
        cell = {mixed(cell.colour, lit, both > 0 ? opacity / both : 1), both,
                clear ? 0 : opacity + cell.solid * (1 - opacity)};
    }

    void Ground(const Element& e) {
        e.Allow({"colour", "mottle", "clear"});
        const Colour colour = unpacked(colours_of(e, "colour").front());
        const float mottle = decimal(e, "mottle", 0.02f);
        for (int y = 0; y < height; ++y)
            for (int x = 0; x < width; ++x) {
                float light = 0;
                // Three layers of noise, weighted 1, 0.5 and 0.25 from coarse to fine. Each has a
                // whole number of steps across the sheet, so opposite edges meet.
                for (const int period : {4, 16, 64})
                    light += noise(float(x * period) / float(width), float(y * period) / float(height), period) * 2 /
                             std::sqrt(float(period));
                Put(x, y, colour, light * mottle, 1, e.Flag("clear"));
            }
    }

    void Bands(const Element& e) {
        e.Allow({"colour", "every", "width", "way", "opacity"});
        const Colour colour = unpacked(colours_of(e, "colour").front());
        const float every = decimal(e, "every", 32), half = decimal(e, "width", 8) / 2,
                    opacity = decimal(e, "opacity", 1);
        // "across" counts rows alone and gives level bands, "down" counts columns, and anything
        // else counts their sum, which slants them.
        const int across = e.Attribute("way") != "across", down = e.Attribute("way") != "down";
        // The remainder is the distance to the nearest multiple of `every`, where a band has its
        // middle. At a width of 12 paint is full up to 5.5 from there, half at 6 and gone at 6.5.
        // Bands meet over the sheet's edges only if `every` divides its size.
        for (int y = 0; y < height; ++y)
            for (int x = 0; x < width; ++x)
                Put(x, y, colour, 0,
                    opacity * unit(half + 0.5f - std::abs(std::remainder(float(x * across + y * down) + 0.5f, every))));
    }

    void Stamp(const Element& e, float x, float y, float cell) {
        const std::vector<uint32_t> colours = colours_of(e, "colours");
        const size_t first = dice() % colours.size();
        // Up to 35 percent of the next colour is mixed in; the last is followed by the first, and
        // a single colour by itself.
        const Colour colour =
            mixed(unpacked(colours[first]), unpacked(colours[(first + 1) % colours.size()]), Chance() * 0.35f);
        // In a cell of 100, a size of 0.9 gives a radius of 45, which a stray of 0.2 may shrink
        // towards 36.
        const float stray = decimal(e, "stray", 0),
                    radius = cell * decimal(e, "size", 0.9f) / 2 * (1 - stray * Chance());
        // On a repeating sheet a motif may wander over the edge, as it comes back opposite.
        // Otherwise it keeps to its cell with a pixel to spare: a radius of 36 in a cell of 100
        // leaves 13 to either side.
        const float room = repeats ? cell * stray : std::max(cell / 2 - radius - 1, 0.0f) * unit(stray * 3);
        x += room * (2 * Chance() - 1);
        y += room * (2 * Chance() - 1);
        const float angle = (decimal(e, "angle", 0) + decimal(e, "turn", 0) * (2 * Chance() - 1)) * kPi / 180,
                    whim = Chance();
        // Dividing by the radius turns pixels into the motif's -1 to 1 along with the rotation. A
        // positive angle leans the tip to the right.
        const float c = std::cos(angle) / radius, s = std::sin(angle) / radius;
        const auto motif = kMotifs.at(e.tag);
        const int reach = int(radius * 1.1f) + 2;
        for (int row = int(y) - reach; row <= int(y) + reach; ++row)
            for (int column = int(x) - reach; column <= int(x) + reach; ++column) {
                const float dx = float(column) + 0.5f - x, dy = float(row) + 0.5f - y;
                const Spot spot = motif(c * dx + s * dy, c * dy - s * dx, whim);
                // Pixels up to three outside the edge are put as well, with no opacity, so that
                // empty cells there take the motif's colour.
                if (spot.inside * radius > -3)
                    Put(column, row, mixed(colour, unpacked(0xE8B020), spot.gold), spot.light,
                        spot.opacity * unit(spot.inside * radius + 0.5f));
            }
    }

    int width, height;
    bool repeats;
    std::vector<Cell> cells;
    std::mt19937 dice;
};

} // namespace

Sheet draw_sheet(const Element& entry, int width, int height, bool repeats, int variant) {
    Painter painter(width, height, repeats, variant);
    for (const auto& child : entry.children)
        painter.Draw(*child);
    return painter.Finish();
}

// Colours are written as hexadecimal without a prefix. The list returned has at least one, on
// which callers rely when they take the front or a remainder by its size.
std::vector<uint32_t> colours_of(const Element& e, const std::string& attribute) {
    std::vector<uint32_t> colours;
    for (const std::string& word : Words(e.Attribute(attribute)))
        colours.push_back(static_cast<uint32_t>(ParseNumber(e, "0x" + word, 0, 0xFFFFFF)));
    if (colours.empty()) throw Fault(e, attribute + " is missing");
    return colours;
}
