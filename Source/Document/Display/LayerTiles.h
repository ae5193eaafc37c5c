// A layer's pixels in tiles that begin where blocks of the page do. Reduced views average such blocks, so a layer looks
// the same wherever its own tiles begin.
#pragma once

#include "Source/Document/Display/Reduction.h"
#include "Source/Document/Picture.h"

// Whether this holds for all tiles with pixels in the rectangle, which is in the plane's own coordinates.
template <typename Condition>
bool holds_under(const IPictureDatabase& plane, const Rect& r, Condition condition) {
    const int bottom = std::min(plane.GetYTiles(), (r.bottom - 1) / kTileSide + 1),
              right = std::min(plane.GetXTiles(), (r.right - 1) / kTileSide + 1);
    for (int row = std::max<int>(r.top, 0) / kTileSide; row < bottom; ++row)
        for (int column = std::max<int>(r.left, 0) / kTileSide; column < right; ++column)
            if (!condition(*plane.GetTileControl(row * plane.GetXTiles() + column))) return false;
    return true;
}

// How far before the tiles of a picture at (h, v) those begin that this zoom needs.
Point way_to_blocks(int h, int v, Fixed zoom);
// The tile that keeps the averages of pixels that begin so far before it; none where it is empty.
BlockKeeper keeper_of_blocks(const picture_database& plane, int column, int row, Point before);

// The pixels of any square as large as a tile. They are put together from up to four, and then given back.
class TileAnywhere {
public:
    TileAnywhere(const picture_database& plane, const Rect& where);
    TileAnywhere(const TileAnywhere&) = delete;
    TileAnywhere& operator=(const TileAnywhere&) = delete;
    ~TileAnywhere();
    ITile* get() const { return tile; }

private:
    bool IsPutTogether() const;

    ITile* tile;
};
