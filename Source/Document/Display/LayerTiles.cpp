/*
 * Finds out who may keep the averages of a layer's blocks, and lends squares of pixels that lie
 * across tiles. way_to_blocks tells how far before a tile its blocks begin, and keeper_of_blocks
 * takes that distance to name the tile and a digest of the neighbours that reach into its square.
 * When that digest differs later, averages kept from the old neighbours no longer count.
 * TileAnywhere holds such a square for as long as it lives.
 */
#include "Source/Document/Display/LayerTiles.h"

#include "RIPLib/Source/Raster/RasterLibrary.h"

#include <algorithm>
#include <array>
#include <optional>
#include <utility>

// A layer at -3 with blocks of 4 gives 1, since a block begins at -4. The second remainder is for
// negative places, where the first alone would give -3.
Point way_to_blocks(int h, int v, Fixed zoom) {
    const int span = reduction_at(zoom).span();
    const auto beyond = [span](int place) { return static_cast<int16_t>((place % span + span) % span); };
    return {.v = beyond(v), .h = beyond(h)};
}

namespace {

constexpr uint64_t kPrime = 0x100000001b3;

// Of the tiles before one, as far as the pixels begin in them. None when that takes a look at their pixels.
std::optional<uint64_t> numbers_beside(const IPictureDatabase& plane, int column, int row, Point before) {
    uint64_t all = 1;
    for (const auto& [left, up] : {std::pair(1, 0), {0, 1}, {1, 1}}) {
        if ((left && !before.h) || (up && !before.v) || column < left || row < up) continue;
        const ITileControl* control = plane.GetTileControl((row - up) * plane.GetXTiles() + column - left);
        const ITile* tile = control->GetTile();
        // The lowest bit keeps the number of an even tile from being 0, which stands for unknown.
        const uint64_t number = control->IsConstant() ? uint64_t{control->GetConstValue()} << 32 | 1
                                : tile                ? number_of_contents(*tile)
                                                      : 0;
        if (number == 0) return {};
        all = (all ^ number) * kPrime;
    }
    return all;
}

uint64_t digest_beside(const picture_database& plane, int column, int row, Point before) {
    std::array<uint32_t, kTileSide> cells;
    std::array<uint64_t, 8> digests{}; // side by side, as each multiplication takes its time
    // Eight digests take every eighth cell, and are folded into one at the end.
    const auto add = [&] {
        for (size_t i = 0; i < cells.size(); i += digests.size())
            for (size_t j = 0; j < digests.size(); ++j)
                digests[j] = (digests[j] ^ cells[i + j]) * kPrime;
    };
    const int top = row * kTileSide - before.v, left = column * kTileSide - before.h;
    for (int y = 0; y < before.v; ++y)
        plane->pb_get_extended(top + y, left, kTileSide, cells.data()), add();
    for (int x = 0; x < before.h; ++x)
        plane->pb_get_column_extended(top, left + x, kTileSide, cells.data()), add();
    uint64_t all = 0;
    for (const uint64_t digest : digests)
        all = (all ^ digest) * kPrime;
    return all;
}

} // namespace

BlockKeeper keeper_of_blocks(const picture_database& plane, int column, int row, Point before) {
    const int columns = plane->GetXTiles();
    if (column >= columns || row >= plane->GetYTiles() || plane->GetTileControl(row * columns + column)->IsConstant())
        return {};
    // Known numbers spare reading the neighbours' rows and columns; without them the pixels
    // themselves are digested.
    const std::optional<uint64_t> known = numbers_beside(*plane, column, row, before);
    const uint64_t beside = known ? *known : digest_beside(plane, column, row, before);
    return {plane->load_tile(column, row, false, false), before, beside};
}

TileAnywhere::TileAnywhere(const picture_database& plane, const Rect& where)
    : tile(plane->load_unaligned_tile(&where, false)) {
    // A square put together stays locked until the destructor gives it back.
    if (tile && IsPutTogether()) tile->Lock();
}
TileAnywhere::~TileAnywhere() {
    if (tile && IsPutTogether()) RIP_ungrab_tile(tile);
}
bool TileAnywhere::IsPutTogether() const { return tile->GetFlag(kTileScratch); }
