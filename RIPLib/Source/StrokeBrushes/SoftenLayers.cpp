/*
 * Blends rows of cells for the blur. soften_row averages a cell with one on either side, taken
 * from the rows above and below in one call and from shifted places in the same row in the next;
 * approach_row then goes part of the way to that result.
 */
#include "RIPLib/Source/StrokeBrushes/SoftenLayers.h"

#include "RIPLib/Source/Raster/EachProcessor.h"

EACH_PROCESSOR void soften_row(const float* before, const float* row, const float* after, int count, float* soft) {
    for (int x = 0; x < count; ++x)
        soft[x] = static_cast<float>((double{before[x]} + 2.0 * row[x] + after[x]) * 0.25);
}

EACH_PROCESSOR void soften_row(const uint32_t* before, const uint32_t* row, const uint32_t* after, int count,
                               uint32_t* soft) {
    constexpr uint32_t kTwo = 0x00FF00FF; // two channels at once
    const auto pair = [](uint32_t a, uint32_t b, uint32_t c) {
        // Each 16-bit lane holds at most 4 * 255 + 2 = 1022, so nothing carries into its
        // neighbour. Adding 2 rounds, and the last mask drops bits shifted down from the upper
        // lane.
        return ((a & kTwo) + 2 * (b & kTwo) + (c & kTwo) + 0x20002) >> 2 & kTwo;
    };
    for (int x = 0; x < count; ++x) {
        const uint32_t a = before[x], b = row[x], c = after[x];
        soft[x] = pair(a, b, c) | pair(a >> 8, b >> 8, c >> 8) << 8;
    }
}

EACH_PROCESSOR void approach_row(float* row, const float* wanted, int count, float share) {
    for (int x = 0; x < count; ++x)
        row[x] = row[x] + (wanted[x] - row[x]) * share;
}

EACH_PROCESSOR void approach_row(uint32_t* row, const uint32_t* wanted, int count, float share) {
    const int weight = Truncate(share * 65536 + 0.5f);
    const auto channel = [weight](uint32_t from, uint32_t to, int shift) {
        const int a = from >> shift & 255, b = to >> shift & 255;
        return static_cast<uint32_t>(a + (((b - a) * weight + 32768) >> 16)) << shift;
    };
    for (int x = 0; x < count; ++x) {
        const uint32_t a = row[x], b = wanted[x];
        row[x] = channel(a, b, 0) | channel(a, b, 8) | channel(a, b, 16) | channel(a, b, 24);
    }
}
