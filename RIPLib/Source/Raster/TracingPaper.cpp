#include "RIPLib/Source/Raster/TracingPaper.h"

#include "RIPLib/Source/Raster/RasterLibrary.h"

namespace {
// The first tile is halved; the others come as they are, dimmed by the caller beforehand where there are several.
template <int kTiles>
void Blend(const std::array<ITile*, 5>& tiles, uint32_t* dst, int src_stride, int dst_stride, int step, const Rect& r) {
    constexpr uint32_t kUpperBits = ~0x01010101u;
    const int columns = (r.right - r.left) / step, rows = (r.bottom - r.top) / step;
    ptrdiff_t from = r.top * kTileSide + r.left;
    dst += r.top / step * dst_stride + r.left / step;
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

void tile_to_view_tracing(ITile* t0, ITile* t1, ITile* t2, ITile* t3, ITile* t4, uint32_t* dst, int16_t src_stride,
                          int16_t dst_stride, int16_t step, Rect* r) {
    Blend<2>({t0, t1, t2, t3, t4}, dst, src_stride, dst_stride, step, *r);
}

void tile_to_view_tracing3(ITile* t0, ITile* t1, ITile* t2, ITile* t3, ITile* t4, uint32_t* dst, int16_t src_stride,
                           int16_t dst_stride, int16_t step, Rect* r) {
    Blend<3>({t0, t1, t2, t3, t4}, dst, src_stride, dst_stride, step, *r);
}

void tile_to_view_tracing4(ITile* t0, ITile* t1, ITile* t2, ITile* t3, ITile* t4, uint32_t* dst, int16_t src_stride,
                           int16_t dst_stride, int16_t step, Rect* r) {
    Blend<4>({t0, t1, t2, t3, t4}, dst, src_stride, dst_stride, step, *r);
}

void tile_to_view_tracing5(ITile* t0, ITile* t1, ITile* t2, ITile* t3, ITile* t4, uint32_t* dst, int16_t src_stride,
                           int16_t dst_stride, int16_t step, Rect* r) {
    Blend<5>({t0, t1, t2, t3, t4}, dst, src_stride, dst_stride, step, *r);
}

ViewTracingProcedure IRIP::get_view_tracing(int16_t n) {
    switch (n) {
    case 2:
        return tile_to_view_tracing;
    case 3:
        return tile_to_view_tracing3;
    case 4:
        return tile_to_view_tracing4;
    case 5:
        return tile_to_view_tracing5;
    default:
        return nullptr;
    }
}
