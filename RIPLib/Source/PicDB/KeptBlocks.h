// What a view that is zoomed out keeps of a tile: its pixels averaged in blocks. They lie in buffers of the pool that
// no picture needs, many to one, until the tile is written or freed, or the pool wants its buffer back.
#pragma once

#include <cstdint>

class ITile;

struct KeptBlocks {
    uint32_t* cells = nullptr; // a square
    ITile* buffer = nullptr;   // that they lie in
    int16_t kind = 0;          // the view's number for how they were made
    int16_t first = 0;         // which rows of them there are already
    int16_t last = 0;
    uint64_t beside = 0; // a digest of what other tiles have of them
    uint64_t number = 0; // of its own whenever they are made anew

    void Outdate() { first = last = 0; }
};

// The tile's blocks of that kind, in a square with that side, with room for those that are not there yet. Null when the
// pool has none to spare, or somebody holds the tile and may write at any time.
KeptBlocks* keep_blocks(ITile* tile, int kind, int side);
// For whoever frees the tile.
void forget_blocks(ITile* tile);
// For whoever takes a buffer back: the blocks in it are lost.
void lose_blocks(ITile* buffer);
