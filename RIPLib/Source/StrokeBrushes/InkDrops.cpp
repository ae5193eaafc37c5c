/*
 * Applies a batch of drops to one tile, in the order of the span. for_blocks cuts a drop into
 * strips eight cells wide with the rows they can reach, and its callback weighs those rows through
 * weigh_block, scales them by the tile's open shares and changes the cells. Heights are added to
 * or drawn towards kNoInk; colours go through TransMix unless they already match. Strips may hold
 * cells beyond the drop, which rely on their weight of 0 to stay as they are.
 */
#include "RIPLib/Source/StrokeBrushes/InkDrops.h"

#include "Platform/Basics/Rounding.h"
#include "RIPLib/Source/PicDB/TileManager.h"
#include "RIPLib/Source/Raster/EachProcessor.h"

#include <algorithm>

#define INLINE [[gnu::always_inline]] inline
// Each such loop becomes a single instruction or a few, since it is left whole.
#define FOR_BLOCK _Pragma("GCC unroll 1") for (int i = 0; i < kBlock; ++i)

namespace {

constexpr int kBlock = 8;
static_assert(kTileSide % kBlock == 0);

// A row of a block, whose cells are so far from the drop's place, squared.
INLINE void weigh_block(const InkDrop& drop, const float* squares, float square, float* weights) {
    const float reach = drop.outer * drop.outer;
    float s[kBlock];
    // With `inner` 2, `outer` 4 and steepness 0.5, a cell 3 away gets s = 0.5 and a weight of 0.5.
    // A hard edge has steepness 0, so s stays 0 and only the last step cuts the drop off.
    FOR_BLOCK s[i] = (__builtin_sqrtf(squares[i] + square) - drop.inner) * drop.steepness;
    FOR_BLOCK s[i] = s[i] > 0 ? s[i] : 0;
    FOR_BLOCK s[i] = s[i] < 1 ? s[i] : 1;
    FOR_BLOCK weights[i] = 1 - s[i] * s[i] * (3 - 2 * s[i]);
    FOR_BLOCK weights[i] = squares[i] + square > reach ? 0 : weights[i];
}

// Cells of a tile in one or more rows below each other.
struct Block {
    int column, top, bottom; // the last row
    float x, y;              // the drop's place
    float squares[kBlock];   // of the columns' distances

    INLINE int Row(int row) const { return row * kTileSide + column; }
    INLINE void Weigh(const InkDrop& drop, const float* open, int row, float* weights) const {
        const float v = static_cast<float>(row) - y;
        weigh_block(drop, squares, v * v, weights);
        if (!open) return;
        const float* share = open + Row(row);
        FOR_BLOCK weights[i] *= share[i];
    }
};

// Calls change(block) for what a drop reaches.
template <typename Change>
INLINE void for_blocks(const InkTile& tile, const InkDrop& drop, float middle, Change change) {
    constexpr float kMargin = 0.01f; // nothing is lost to rounding
    Block block;
    // Cell i stands for the place i + `middle`; taking that off once lets the loops measure from
    // whole cell numbers.
    const float x = block.x = drop.at.x - static_cast<float>(tile.left) - middle;
    const float y = block.y = drop.at.y - static_cast<float>(tile.top) - middle;
    const float reach = drop.outer + kMargin;
    // Adding 1 before truncating rounds up: with x = 10 and `outer` 3 the cells run from 7 to 13
    // and need one block. A drop well beside the tile gives a count of 0 or less, and so no call.
    const int first = std::max(static_cast<int>(x - reach + 1), 0);
    const int last = std::min(static_cast<int>(x + reach), kTileSide - 1);
    const int count = (last - first + kBlock) / kBlock;
    block.column = std::min(first, kTileSide - count * kBlock);
    for (int n = 0; n < count; ++n, block.column += kBlock) {
        const float left = static_cast<float>(block.column) - x, right = left + kBlock - 1;
        const float nearest = left > 0 ? left : right < 0 ? right : 0;
        // The strip's column nearest to the drop has the longest chord, so its rows suffice for
        // all eight. For a drop well above or below the tile, `bottom` ends up less than `top` and
        // the row loops do nothing.
        const float half = __builtin_sqrtf(std::max(drop.outer * drop.outer - nearest * nearest, 0.0f)) + kMargin;
        block.top = std::max(static_cast<int>(y - half + 1), 0);
        block.bottom = std::min(static_cast<int>(y + half), kTileSide - 1);
        FOR_BLOCK {
            const float h = static_cast<float>(block.column + i) - x;
            block.squares[i] = h * h;
        }
        change(block);
    }
}

template <typename Change>
INLINE void change_heights(const InkTile& tile, std::span<const InkDrop> drops, Change change) {
    using Height [[gnu::may_alias]] = float;
    // Heights share the storage type of colours; may_alias lets the loops read and write them as
    // floats without breaking the aliasing rules.
    auto* heights = reinterpret_cast<Height*>(tile.cells);
    const float* open = tile.open;
    for (const InkDrop drop : drops)
        for_blocks(tile, drop, 0, [&](const Block& block) {
            for (int row = block.top; row <= block.bottom; ++row) {
                float weights[kBlock];
                block.Weigh(drop, open, row, weights);
                Height* cells = heights + block.Row(row);
                FOR_BLOCK cells[i] = change(cells[i], weights[i] * drop.amount);
            }
        });
}

// Rows of a whole number of blocks.
INLINE bool hold_only(uint32_t color, const uint32_t* cells, int rows, int count) {
    // Differing bits are gathered without a branch, so the answer comes only after the last row.
    uint32_t others[kBlock] = {};
    for (int row = 0; row < rows; ++row, cells += kTileSide)
        for (int column = 0; column < count; column += kBlock)
            FOR_BLOCK others[i] |= cells[column + i] ^ color;
    uint32_t any = 0;
    FOR_BLOCK any |= others[i];
    return any == 0;
}

// Most drops of a stroke fall on their own colour.
INLINE bool change_nothing(const InkTile& tile, std::span<const InkDrop> drops) {
    // Needs at least one drop. The part is widened to whole blocks, so 5 to 13 becomes 0 to 16;
    // another colour in the added cells only means that the drops are worked through after all.
    const uint32_t color = drops[0].color;
    if (!std::ranges::all_of(drops, [color](const InkDrop& drop) { return drop.color == color; })) return false;
    const int first = (tile.part.left - tile.left) / kBlock * kBlock, last = tile.part.right - tile.left;
    const int count = (last - first + kBlock - 1) / kBlock * kBlock;
    return hold_only(color, tile.cells + (tile.part.top - tile.top) * kTileSide + first, tile.part.Height(), count);
}

} // namespace

Fixed weight_of(float share) { return std::clamp(Truncate(share * 65536 + 0.5f), 0, kFixedOne); }

uint32_t TransMix(uint32_t color, uint32_t pixel, Fixed weight) {
    // The full weight of 65536 becomes a share of 255, not 256. A pixel's top byte is its
    // transparency, hence the subtraction.
    const int share = (weight - (weight >> 8)) >> 8, opacity = 255 - static_cast<int>(pixel >> 24);
    color &= 0xFFFFFF;
    // An empty pixel has no colour to blend with, so it takes the new one whole and only the
    // transparency tells the weight: 32768 leaves 128.
    if (opacity == 0) return static_cast<uint32_t>(255 - share) << 24 | color;
    // The old opacity shrinks by the share, which is then added: opacity 100 and share 127 give 50
    // + 127, so 78 stays clear.
    int clear = opacity == 255 ? 0 : 255 - (((opacity * (255 - share) * 257 + 32768) >> 16) + share);
    int mixed[3];
    for (int i = 0; i < 3; ++i) {
        const int over_white = 255 - ((257 * opacity * (255 - static_cast<int>(pixel >> (8 * i) & 255)) + 32768) >> 16);
        mixed[i] = over_white + (((static_cast<int>(color >> (8 * i) & 255) - over_white) * weight + 32768) >> 16);
    }
    if (clear > 0 && clear < 255) { // the white goes out again as transparency
        // No channel may be less than the white taken out of it, or the result would be negative;
        // rounding could cause that. With `clear` 100, a channel of 200 becomes 165.
        clear = std::min({clear, mixed[0], mixed[1], mixed[2]});
        for (int& channel : mixed)
            channel = ((channel - clear) * (255 * 32768 / (255 - clear)) + 16384) >> 15;
    }
    // A pixel that already has this colour keeps it exactly instead of drifting by rounding; only
    // its transparency changes.
    if ((pixel & 0xFFFFFF) != color) color = static_cast<uint32_t>(mixed[2] << 16 | mixed[1] << 8 | mixed[0]);
    return static_cast<uint32_t>(clear) << 24 | color;
}

EACH_PROCESSOR void raise_heights(const InkTile& tile, std::span<const InkDrop> drops) {
    change_heights(tile, drops, [](float height, float amount) { return height + amount; });
}

// The cap stops heights at kNoInk: 1.5 falls to 1 with an amount of 0.25, and to -0.5 with 1 or
// more.
EACH_PROCESSOR void erase_heights(const InkTile& tile, std::span<const InkDrop> drops) {
    change_heights(tile, drops,
                   [](float height, float amount) { return height + (kNoInk - height) * (amount < 1 ? amount : 1); });
}

EACH_PROCESSOR void mix_colors(const InkTile& tile, std::span<const InkDrop> drops) {
    if (change_nothing(tile, drops)) return;
    for (const InkDrop drop : drops)
        for_blocks(tile, drop, 0.5f, [&](const Block& block) {
            const int rows = block.bottom - block.top + 1;
            if (hold_only(drop.color, tile.cells + block.Row(block.top), rows, kBlock)) return;
            for (int row = block.top; row <= block.bottom; ++row) {
                float weights[kBlock];
                block.Weigh(drop, tile.open, row, weights);
                uint32_t* cells = tile.cells + block.Row(row);
                // Weights of 0 have to be skipped, as TransMix would still write the drop's colour
                // into a fully transparent pixel.
                for (int i = 0; i < kBlock; ++i)
                    if (cells[i] != drop.color && weights[i] > 0)
                        cells[i] = TransMix(drop.color, cells[i], weight_of(weights[i] * drop.amount));
            }
        });
}

// Whole blocks are written: a count of 13 fills 16 weights, so the buffer needs room for the count
// rounded up to eights.
EACH_PROCESSOR void weigh_cells(const InkDrop& drop, CVector2D first, int count, float* weights) {
    for (int from = 0; from < count; from += kBlock) {
        float squares[kBlock];
        FOR_BLOCK {
            const float h = first.x + static_cast<float>(from + i);
            squares[i] = h * h;
        }
        weigh_block(drop, squares, first.y * first.y, weights + from);
    }
}
