#include "Source/FileIO/Gif/Quantise.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace {

constexpr int kBits = 5, kCells = 1 << kBits;

size_t CellAt(int red, int green, int blue) { return static_cast<size_t>((red * kCells + green) * kCells + blue); }

} // namespace

// Each colour spreads from its own cell until it meets others.
IndexedColours::IndexedColours(std::vector<uint32_t> given)
    : colours(std::move(given)), nearest(size_t{kCells} * kCells * kCells) {
    std::vector<bool> taken(nearest.size());
    std::vector<std::array<int, 3>> queue;
    const auto take = [&](int red, int green, int blue, uint8_t index) {
        if (std::min({red, green, blue}) < 0 || std::max({red, green, blue}) >= kCells) return;
        const size_t cell = CellAt(red, green, blue);
        if (taken[cell]) return;
        taken[cell] = true;
        nearest[cell] = index;
        queue.push_back({red, green, blue});
    };
    for (size_t i = 0; i < colours.size(); ++i)
        take(static_cast<int>(colours[i] >> 19 & 31), static_cast<int>(colours[i] >> 11 & 31),
             static_cast<int>(colours[i] >> 3 & 31), static_cast<uint8_t>(i));
    for (size_t i = 0; i < queue.size(); ++i) {
        const auto [red, green, blue] = queue[i];
        const uint8_t index = nearest[CellAt(red, green, blue)];
        for (const int step : {-1, 1}) {
            take(red, green + step, blue, index);
            take(red, green, blue + step, index);
        }
        for (const int step : {-1, 1})
            take(red + step, green, blue, index);
    }
}

uint8_t IndexedColours::Find(uint32_t red, uint32_t green, uint32_t blue) const {
    return nearest[(red * kCells + green) * kCells + blue];
}

Ditherer::Ditherer(const IndexedColours& colours, size_t width) : colours(colours) {
    for (Errors& row : rows)
        row.fill(std::vector<int>(width + 2));
}

// Channels count to 4096 here. Most of what a pixel lacks goes to its neighbours on the right and below.
void Ditherer::Convert(std::span<const uint32_t> pixels, uint8_t* indices) {
    constexpr int kScale = 16, kShift = 12 - kBits, kMostError = 6144 >> kBits;
    auto& [here, next, after] = rows;
    for (size_t x = 0; x < pixels.size(); ++x) {
        uint32_t cell[3];
        int wanted[3];
        for (int i = 0; i < 3; ++i) {
            wanted[i] = here[i][x + 1] + kScale * static_cast<int>(pixels[x] >> (16 - 8 * i) & 255);
            cell[i] = static_cast<uint32_t>(std::clamp(wanted[i] >> kShift, 0, kCells - 1));
        }
        indices[x] = colours.Find(cell[0], cell[1], cell[2]);
        const uint32_t colour = colours.All()[indices[x]];
        for (int i = 0; i < 3; ++i) {
            const int error = std::clamp(wanted[i] - kScale * static_cast<int>(colour >> (16 - 8 * i) & 255),
                                         -kMostError, kMostError);
            const int quarter = error >> 2;
            next[i][x] += error * 7 / 32;
            here[i][x + 2] += quarter;
            next[i][x + 1] += quarter;
            next[i][x + 2] += quarter >> 1;
            after[i][x + 2] += quarter >> 1;
        }
    }
    for (std::vector<int>& errors : here)
        std::ranges::fill(errors, 0);
    std::rotate(rows, rows + 1, rows + 3);
}
