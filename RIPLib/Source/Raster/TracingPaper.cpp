/*
 * Blends two to five tiles into a view buffer by adding whole 32-bit pixels, four channels at
 * once, in a loop whose number of tiles is fixed by the template instance that
 * get_tracing_procedure picks.
 */
#include "RIPLib/Source/Raster/TracingPaper.h"

namespace {
// The first tile is halved. A single other tile is halved too; several have been dimmed by the caller.
template <int kTiles>
void tile_to_view_tracing(ITile* t0, ITile* t1, ITile* t2, ITile* t3, ITile* t4, uint32_t* dst, int16_t src_stride,
                          int16_t dst_stride, int16_t step, Rect* r) {
    // Clearing the lowest bit of each byte keeps the shift from pushing it into the channel below:
    // 0xFF becomes 0x7F, and two such halves add up to 0xFE without a carry.
    constexpr uint32_t kUpperBits = ~0x01010101u;
    const ITile* tiles[] = {t0, t1, t2, t3, t4};
    const int columns = (r->right - r->left) / step, rows = (r->bottom - r->top) / step;
    ptrdiff_t from = r->top * kTileSide + r->left;
    dst += r->top / step * dst_stride + r->left / step;
    // src_stride is added once per view row, so it must span `step` rows of the tile.
    for (int y = 0; y < rows; ++y, from += src_stride, dst += dst_stride)
        for (int x = 0; x < columns; ++x) {
            const ptrdiff_t cell = from + x * step;
            uint32_t sum = (tiles[0]->GetData()[cell] & kUpperBits) >> 1;
            if constexpr (kTiles == 2)
                sum += (tiles[1]->GetData()[cell] & kUpperBits) >> 1;
            else
                for (int t = 1; t < kTiles; ++t)
                    sum += tiles[t]->GetData()[cell];
            dst[x] = sum;
        }
}
} // namespace

ViewTracingProcedure get_tracing_procedure(int n) {
    switch (n) {
    case 2:
        return tile_to_view_tracing<2>;
    case 3:
        return tile_to_view_tracing<3>;
    case 4:
        return tile_to_view_tracing<4>;
    case 5:
        return tile_to_view_tracing<5>;
    default:
        return nullptr;
    }
}
