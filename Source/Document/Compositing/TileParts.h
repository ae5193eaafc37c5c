// Where memory is short, the tiles of a whole row aren't there together, and would be read from the disk for each row.
// Whoever reads large areas takes them tile by tile.
#pragma once

#include "RIPLib/Source/PicDB/TileManager.h"

#include <algorithm>
#include <vector>

struct tile_part {
    int from, count; // counted from the start
};

// Rows or columns from a place in a plane on, in parts that end where tiles do.
inline std::vector<tile_part> tile_parts(int start, int count) {
    std::vector<tile_part> parts;
    for (int from = 0; from < count; from += parts.back().count) {
        const int within = ((start + from) % kTileSide + kTileSide) % kTileSide;
        parts.push_back({from, std::min(kTileSide - within, count - from)});
    }
    return parts;
}

// Takes each row of an area, from the top. `read` gets a row, a column, how many pixels and where they go.
template <class Read, class Take>
void rows_by_tiles(int top, int left, int rows, int columns, Read read, Take take) {
    const auto width = static_cast<size_t>(columns);
    std::vector<uint32_t> pixels(width * static_cast<size_t>(std::min(rows, kTileSide)));
    for (const tile_part& band : tile_parts(top, rows)) {
        for (const tile_part& part : tile_parts(left, columns))
            for (int y = 0; y < band.count; ++y)
                read(top + band.from + y, left + part.from, part.count, &pixels[width * y + part.from]);
        for (int y = 0; y < band.count; ++y)
            take(std::span(pixels).subspan(width * y, width));
    }
}
