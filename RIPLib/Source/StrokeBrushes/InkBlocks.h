// A wide brush with liquid ink makes tens of thousands of small drops from one sample of the pen to the next. These
// loops are for them: they go through the rows of a tile in whole blocks of cells, which become vector code.
#pragma once

#include <cstdint>

// The blocks that cover so many cells of a tile's rows, from `from` on. They stay within the rows.
struct InkBlocks {
    static constexpr int kCells = 8;

    InkBlocks(int from, int cells);

    int first; // cell of the first block
    int count;
    int begin, end; // what is covered, counted from there
};

// Heights fade from a full middle to nothing, as far from (x, y) as `inner` and `outer`. The place is counted from the
// first cell of the first block; cells beyond the drop keep their heights.
struct HeightDrop {
    float x, y;
    float outer, inner, steepness;
    float volume;
};
void raise_heights(uint32_t* row, int rows, const InkBlocks&, const HeightDrop&);

// Whether all that is covered has this value.
bool hold_only(const uint32_t* row, int rows, const InkBlocks&, uint32_t value);
