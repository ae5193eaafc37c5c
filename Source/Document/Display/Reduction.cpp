#include "Source/Document/Display/Reduction.h"

#include <algorithm>
#include <array>
#include <utility>

#include "Source/Document/Display/TileRasteriser.h"
#include "Source/Document/PictureCreation.h"
#include "Source/Shell/Preferences.h"

namespace {

CBufferGuard buffers;

constexpr uint32_t kClear = 0xFFFFFFFF;

// By the whole part of the inverse zoom; all of them divide a tile's side.
constexpr std::array<uint8_t, 17> zoomVals = {0, 0, 2, 3, 4, 5, 6, 6, 8, 8, 10, 10, 12, 12, 12, 12, 16};

constexpr int kLongestRow = 240;

// Sums of a block's columns, channel by channel from the lowest byte. 16 by 16 bytes fit 16 bits.
struct PlainSums {
    alignas(64) std::array<uint16_t, 4 * kLongestRow> sums;

    void add(const uint32_t* row, int count, bool first) {
        const auto* bytes = reinterpret_cast<const uint8_t*>(row);
        if (first)
            for (int i = 0; i < 4 * count; ++i)
                sums[i] = bytes[i];
        else
            for (int i = 0; i < 4 * count; ++i)
                sums[i] = static_cast<uint16_t>(sums[i] + bytes[i]);
    }
};

struct Totals {
    uint32_t channels[4] = {};
};
template <int F>
Totals total_of(const uint16_t* sums) {
    Totals t;
    for (int i = 0; i < F; ++i)
        for (int k = 0; k < 4; ++k)
            t.channels[k] += sums[4 * i + k];
    return t;
}
template <int F>
uint32_t mean_of(const Totals& t) {
    constexpr uint32_t n = F * F;
    return t.channels[0] / n | t.channels[1] / n << 8 | t.channels[2] / n << 16 | t.channels[3] / n << 24;
}

// Clear pixels must not tint what they are averaged with.
template <int F>
uint32_t weighted_mean(const uint32_t* p, int stride) {
    uint32_t red = 0, green = 0, blue = 0, top = 0;
    for (int i = 0; i < F; ++i, p += stride) {
        for (int j = 0; j < F; ++j) {
            const uint32_t pixel = p[j], clear = pixel >> 24, w = 255 - clear;
            red += (pixel >> 16 & 255) * w;
            green += (pixel >> 8 & 255) * w;
            blue += (pixel & 255) * w;
            top += clear;
        }
    }
    const uint32_t weight = 255 * F * F - top;
    if (!weight) return kClear;
    return top / (F * F) << 24 | red / weight << 16 | green / weight << 8 | blue / weight;
}

template <int F>
void reduce_rows(const Sampling& s, uint32_t* out, int first, int last, int columns, bool opaque) {
    PlainSums plain;
    for (int row = first; row < last; ++row) {
        const uint32_t* from = s.pixels + static_cast<ptrdiff_t>(row) * F * s.stride;
        uint32_t* to = out + static_cast<ptrdiff_t>(row) * (s.stride / F);
        for (int i = 0; i < F; ++i)
            plain.add(from + static_cast<ptrdiff_t>(i) * s.stride, columns * F, i == 0);
        for (int x = 0; x < columns; ++x) {
            const Totals t = total_of<F>(&plain.sums[4 * F * x]);
            const uint32_t clear = t.channels[3];
            if (opaque || clear == 0)
                to[x] = mean_of<F>(t);
            else if (clear == 255 * F * F)
                to[x] = kClear;
            else
                to[x] = weighted_mean<F>(from + F * x, s.stride);
        }
    }
}

template <int F>
void reduce_mask(const Sampling& s, uint8_t* out, int first, int last, int columns) {
    const int pitch = 4 * s.stride;
    for (int row = first; row < last; ++row) {
        const uint8_t* from = s.mask + static_cast<ptrdiff_t>(row) * F * pitch;
        uint8_t* to = out + static_cast<ptrdiff_t>(row) * (pitch / F);
        for (int x = 0; x < columns; ++x) {
            int sum = 0;
            for (int i = 0; i < F; ++i)
                for (int j = 0; j < F; ++j)
                    sum += from[i * pitch + F * x + j];
            to[x] = static_cast<uint8_t>(sum / (F * F));
        }
    }
}

template <int F>
void reduce_blocks(const Sampling& s, int first, int last, int columns, bool opaque) {
    reduce_rows<F>(s, buffers.Pixels(), first, last, columns, opaque);
    if (s.mask) reduce_mask<F>(s, buffers.MaskBytes(), first, last, columns);
}

// The middle of each 3 by 3 block counts in all four pixels.
void reduce_two_thirds(const Sampling& s, int first, int last, int columns, bool opaque) {
    const int stride = 2 * s.stride / 3, pitch = 4 * s.stride;
    for (int block = first; block < last; ++block) {
        for (int i = 0; i < 2; ++i) {
            const uint32_t* from = s.pixels + static_cast<ptrdiff_t>(3 * block + i) * s.stride;
            uint32_t* to = buffers.Pixels() + static_cast<ptrdiff_t>(2 * block + i) * stride;
            for (int x = 0; x < columns; ++x)
                for (int j = 0; j < 2; ++j)
                    to[2 * x + j] = a2x2(from + 3 * x + j, s.stride, opaque);
            if (!s.mask) continue;
            const uint8_t* bytes = s.mask + static_cast<ptrdiff_t>(3 * block + i) * pitch;
            uint8_t* reduced = buffers.MaskBytes() + static_cast<ptrdiff_t>(2 * block + i) * 4 * stride;
            for (int x = 0; x < columns; ++x)
                for (int j = 0; j < 2; ++j)
                    reduced[2 * x + j] = a2x2(bytes + 3 * x + j, pitch);
        }
    }
}

} // namespace

Reduction reduction_at(Fixed zoom) {
    if (!(prefs.flags & prefs_record::kAreaAveraging) || zoom <= 0) return {};
    const int64_t inverse = (int64_t{1} << 32) / zoom;
    if (inverse >= 0x18000 && inverse < 0x20000) return {1, true};
    return {std::max<int>(1, zoomVals[std::min<int64_t>(inverse >> 16, 16)]), false};
}

bool reduce_tile(Sampling& s, const Reduction& by, int width, int height, bool opaque) {
    if (!buffers.CreateBuffers()) return false;

    // The rows and columns that the area reaches, in blocks.
    const int64_t across = int64_t{s.b} * (width - 1), down = int64_t{s.d} * (height - 1);
    const int64_t top = s.y + std::min<int64_t>(0, across) + std::min<int64_t>(0, down);
    const int64_t bottom = s.y + std::max<int64_t>(0, across) + std::max<int64_t>(0, down);
    const int span = by.span(), side = s.stride / span;
    const auto block_of = [&](int64_t y) {
        return static_cast<int>(std::clamp<int64_t>((y >> 16) / span, 0, s.stride / span - 1));
    };
    const int blocks_down = static_cast<int>(((int64_t{s.bottom} >> 16) + span - 1) / span);
    // One more on both sides: dividing the positions may carry them over an edge.
    const int first = std::max(block_of(std::max<int64_t>(top, 0)) - 1, 0);
    const int last = std::min(block_of(std::max<int64_t>(bottom, 0)) + 2, blocks_down);
    const int columns = std::min(side, static_cast<int>(((int64_t{s.right} >> 16) + span - 1) / span));

    if (by.two_thirds) {
        reduce_two_thirds(s, first, last, columns, opaque);
    } else {
        const auto reduce = [&]<int... F>(std::integer_sequence<int, F...>) {
            ((by.block == F ? reduce_blocks<F>(s, first, last, columns, opaque) : void()), ...);
        };
        reduce(std::integer_sequence<int, 2, 3, 4, 5, 6, 8, 10, 12, 16>());
    }

    s.pixels = buffers.Pixels();
    if (s.mask) s.mask = buffers.MaskBytes();
    s.stride = by.two_thirds ? 2 * s.stride / 3 : s.stride / by.block;
    for (Fixed* value : {&s.a, &s.b, &s.c, &s.d, &s.x, &s.y, &s.left, &s.top, &s.right, &s.bottom})
        *value = static_cast<Fixed>(by.two_thirds ? int64_t{*value} * 2 / 3 : *value / by.block);
    return true;
}

void release_reduction_buffers() { buffers.DestroyBuffers(); }

void adjust_rect_for_areaav(Rect& r, Fixed zoom) {
    const int span = reduction_at(zoom).span();
    const auto down = [&](int value) { return static_cast<int16_t>(value - value % span); };
    const auto up = [&](int value) { return static_cast<int16_t>((value + span - 1) / span * span); };
    r = {down(r.top), down(r.left), up(r.bottom), up(r.right)};
}

uint32_t a2x2(const uint32_t* p, int stride, bool opaque) {
    if (!opaque) return weighted_mean<2>(p, stride);
    const uint32_t four[4] = {p[0], p[1], p[stride], p[stride + 1]};
    uint32_t result = 0;
    for (int shift = 0; shift < 32; shift += 8) {
        uint32_t sum = 0;
        for (uint32_t pixel : four)
            sum += pixel >> shift & 255;
        result |= sum / 4 << shift;
    }
    return result;
}

uint8_t a2x2(const uint8_t* p, int pitch) { return static_cast<uint8_t>((p[0] + p[1] + p[pitch] + p[pitch + 1]) >> 2); }
