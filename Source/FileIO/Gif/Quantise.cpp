/*
 * Turns rows of pixels into numbers of a short colour list. Convert adds to each pixel the errors
 * its neighbours left, asks Find for the nearest listed colour and passes the new error on. The
 * errors stay in three row buffers from one call to the next, so rows must come in order and be no
 * wider than the width given at the start.
 */
#include "Source/FileIO/Gif/Quantise.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace {

constexpr int kBits = 7; // of each channel tell the cells apart
constexpr int16_t kUnknown = -1;

int ChannelOf(uint32_t pixel, int i) { return static_cast<int>(pixel >> (16 - 8 * i) & 255); }

int Distance(uint32_t a, uint32_t b) {
    int sum = 0;
    for (int i = 0; i < 3; ++i)
        sum += (ChannelOf(a, i) - ChannelOf(b, i)) * (ChannelOf(a, i) - ChannelOf(b, i));
    return sum;
}

} // namespace

IndexedColours::IndexedColours(std::vector<uint32_t> given)
    : colours(std::move(given)), nearest(size_t{1} << 3 * kBits, kUnknown) {}

uint8_t IndexedColours::Find(uint32_t pixel) {
    size_t cell = 0;
    for (int i = 0; i < 3; ++i)
        cell = cell << kBits | static_cast<size_t>(ChannelOf(pixel, i) >> (8 - kBits));
    // The first pixel of a cell decides for all that share its upper 7 bits in each channel:
    // 0x808080 and 0x818181 get the same number.
    if (nearest[cell] == kUnknown) {
        const auto found = std::ranges::min_element(colours, {}, [&](uint32_t c) { return Distance(c, pixel); });
        nearest[cell] = static_cast<int16_t>(found - colours.begin());
    }
    return static_cast<uint8_t>(nearest[cell]);
}

Ditherer::Ditherer(IndexedColours& colours, size_t width) : colours(colours) {
    for (Errors& row : rows)
        row.fill(std::vector<int>(width + 2));
}

// Channels count to 4096 here. Most of what a pixel lacks goes to its neighbours on the right and below.
void Ditherer::Convert(std::span<const uint32_t> pixels, uint8_t* indices) {
    constexpr int kScale = 16, kMostError = 192;
    auto& [here, next, after] = rows;
    for (size_t x = 0; x < pixels.size(); ++x) {
        uint32_t sought = 0;
        int wanted[3];
        for (int i = 0; i < 3; ++i) {
            wanted[i] = here[i][x + 1] + kScale * ChannelOf(pixels[x], i);
            sought = sought << 8 | static_cast<uint32_t>(std::clamp(wanted[i] / kScale, 0, 255));
        }
        indices[x] = colours.Find(sought);
        const uint32_t colour = colours.All()[indices[x]];
        for (int i = 0; i < 3; ++i) {
            const int error = std::clamp(wanted[i] - kScale * ChannelOf(colour, i), -kMostError, kMostError);
            const int quarter = error >> 2;
            // Errors stand one place further on than their pixels, so x here is the lower left
            // neighbour. An error of 160 is split into 35, 40, 40, 20 and 20.
            next[i][x] += error * 7 / 32;
            here[i][x + 2] += quarter;
            next[i][x + 1] += quarter;
            next[i][x + 2] += quarter >> 1;
            after[i][x + 2] += quarter >> 1;
        }
    }
    for (std::vector<int>& errors : here)
        std::ranges::fill(errors, 0);
    // The row just cleared becomes the farthest one.
    std::rotate(rows, rows + 1, rows + 3);
}
