// Reducing tiles for views that are zoomed out, so that sampling the nearest pixel gives an average.
#pragma once

#include "Platform/Basics/Types.h"

class ITile;

// Who keeps the averages of some pixels, so that they need not be made again.
struct BlockKeeper {
    ITile* tile = nullptr;
    Point before = {};   // how far they begin before the tile's own
    uint64_t beside = 0; // a digest of what other tiles have of them
};
// It is another once the tile has changed. 0 while the tile keeps nothing and nobody can tell.
uint64_t number_of_contents(const ITile& tile);

// How a tile is read: 16.16 steps in it for a pixel to the right and a row down, where the next row starts, and which
// pixels may be read.
struct Sampling {
    const uint32_t* pixels = nullptr; // none while what is kept of them may do
    const uint8_t* mask = nullptr;    // rows of four strides
    BlockKeeper keeper;
    int stride = 0;
    Fixed a = 0, b = 0, c = 0, d = 0;
    Fixed x = 0, y = 0;
    Fixed left = 0, top = 0, right = 0, bottom = 0;
};

// What a view at this zoom needs: blocks of so many pixels become one, or 3 by 3 become 2 by 2.
struct Reduction {
    int block = 1;
    bool two_thirds = false;

    int span() const { return two_thirds ? 3 : block; } // pixels that belong together
    int64_t Reduced(int64_t length) const { return two_thirds ? length * 2 / 3 : length / block; }
};
Reduction reduction_at(Fixed zoom);

// Two scratch buffers borrowed as whole tiles.
class CBufferGuard {
public:
    CBufferGuard() = default;
    CBufferGuard(const CBufferGuard&) = delete;
    CBufferGuard& operator=(const CBufferGuard&) = delete;
    ~CBufferGuard() = default;

    bool CreateBuffers();
    void DestroyBuffers();
    uint32_t* Pixels() const;
    uint8_t* MaskBytes() const;

private:
    ITile* tiles[2] = {};
};

// Reduces the rows that are going to be read, for an area so many pixels wide and high. With opaque the top bytes don't
// weigh. False when the scratch tiles cannot be had, or the pixels are needed; the sampling then stays as it was.
bool reduce_tile(Sampling& s, const Reduction& by, int width, int height, bool opaque);

void release_reduction_buffers();

inline constexpr int kPixelsInCacheLine = 16;

// Has memory fetched that will soon be read.
inline void prefetch_pixels(const uint32_t* from, int64_t count) {
    for (int64_t i = 0; i < count; i += kPixelsInCacheLine)
        __builtin_prefetch(from + i);
    asm volatile(""); // or the compiler finds the callers without effect, and drops them
}
