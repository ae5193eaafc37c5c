#include "Source/Document/Display/LayerTiles.h"

#include "RIPLib/Source/Raster/RasterLibrary.h"

#include <algorithm>
#include <array>

Point way_to_blocks(int h, int v, Fixed zoom) {
    const int span = reduction_at(zoom).span();
    const auto beyond = [span](int place) { return static_cast<int16_t>((place % span + span) % span); };
    return {.v = beyond(v), .h = beyond(h)};
}

BlockKeeper keeper_of_blocks(const picture_database& plane, int column, int row, Point before) {
    const int columns = plane->GetXTiles();
    if (column >= columns || row >= plane->GetYTiles() || plane->GetTileControl(row * columns + column)->IsConstant())
        return {};
    BlockKeeper keeper{.before = before};
    std::array<uint32_t, kTileSide> cells;
    std::array<uint64_t, 8> digests{}; // side by side, as each multiplication takes its time
    constexpr uint64_t kPrime = 0x100000001b3;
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
    for (const uint64_t digest : digests)
        keeper.beside = (keeper.beside ^ digest) * kPrime;
    keeper.tile = plane->load_tile(column, row, false, false);
    return keeper;
}

TileAnywhere::TileAnywhere(const picture_database& plane, const Rect& where)
    : tile(plane->load_unaligned_tile(&where, false)) {
    if (tile && IsPutTogether()) tile->Lock();
}
TileAnywhere::~TileAnywhere() {
    if (tile && IsPutTogether()) RIP_ungrab_tile(tile);
}
bool TileAnywhere::IsPutTogether() const { return tile->GetFlag(kTileScratch); }
