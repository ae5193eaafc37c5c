/*
 * Works on a tile's rows in blocks of eight cells, widened by the InkBlocks constructor from the
 * run that is asked for. Raising heights may touch the added cells, since a weight of 0 leaves
 * them as they were, whereas the colour test masks them out by `begin` and `end`. Both loops take
 * a pointer to the row's first cell, not to the run's, and add `first` themselves.
 */
#include "RIPLib/Source/StrokeBrushes/InkBlocks.h"

#include "RIPLib/Source/PicDB/TileManager.h"
#include "RIPLib/Source/Raster/EachProcessor.h"

#include <algorithm>

static_assert(kTileSide % InkBlocks::kCells == 0);

InkBlocks::InkBlocks(int from, int cells) {
    count = (cells + kCells - 1) / kCells;
    // Near the right end the blocks move back to stay in the row: for its last 5 cells, `first` is
    // kTileSide - 8, `begin` 3 and `end` 8.
    first = std::min(from, kTileSide - count * kCells);
    begin = from - first;
    end = begin + cells;
}

EACH_PROCESSOR void raise_heights(uint32_t* row, int rows, const InkBlocks& blocks, const HeightDrop& drop) {
    using Height [[gnu::may_alias]] = float;
    auto* cells = reinterpret_cast<Height*>(row + blocks.first);
    const auto [middle_x, middle_y, outer, inner, steepness, volume] = drop;
    const int columns = blocks.count * InkBlocks::kCells;
    for (int y = 0; y < rows; ++y, cells += kTileSide) {
        const float v = static_cast<float>(y) - middle_y;
        for (int x = 0; x < columns; ++x) {
            const float h = static_cast<float>(x) - middle_x, squared = h * h + v * v;
            float s = (__builtin_sqrtf(squared) - inner) * steepness;
            s = s > 0 ? s : 0;
            s = s < 1 ? s : 1;
            const float weight = 1 - s * s * (3 - 2 * s);
            // With a steepness of 0 the weight is 1 at any distance, so this test alone makes the
            // edge.
            cells[x] += (squared > outer * outer ? 0 : weight) * volume;
        }
    }
}

EACH_PROCESSOR bool hold_only(const uint32_t* row, int rows, const InkBlocks& blocks, uint32_t value) {
    constexpr int kCells = InkBlocks::kCells;
    uint32_t others[kCells] = {};
    for (int x = 0; x < blocks.count * kCells; x += kCells) {
        uint32_t covered[kCells];
        for (int i = 0; i < kCells; ++i)
            covered[i] = x + i >= blocks.begin && x + i < blocks.end ? ~0u : 0;
        const uint32_t* cells = row + blocks.first + x;
        for (int y = 0; y < rows; ++y, cells += kTileSide)
            for (int i = 0; i < kCells; ++i)
                others[i] |= (cells[i] ^ value) & covered[i];
    }
    return std::ranges::all_of(others, [](uint32_t bits) { return bits == 0; });
}
