/*
 * Reads pictures at 16.16 positions by blending the 2 x 2 or 4 x 4 pixels around them, and settles
 * what lies beyond the edges: the edge pixels go on, or the picture repeats. A sample takes three
 * steps: LocateInside or Locate finds the block's upper left pixel and the fractions, FindBlock
 * points into a tile or gathers the cells, and a blend suited to what the cells hold makes one
 * value. Whole rows and single pixels have simpler ways of their own. The picture comes with each
 * call as a PictureView; the table of cubic weights is what this code itself keeps between calls.
 */
#include "RIPLib/Source/Raster/LayerSampling.h"

#include "Platform/Basics/Rounding.h"

#include <algorithm>
#include <array>
#include <cstring>

#ifdef __SSE2__
#include <emmintrin.h>
#endif

namespace {

// Rounds down where plain division rounds toward zero: -1 / 4 is 0, but FloorDiv(-1, 4) is -1. So
// the repetition just left of the picture is number -1 and not a second number 0.
int64_t FloorDiv(int64_t a, int64_t b) { return a / b - (a % b != 0 && (a < 0) != (b < 0)); }

// For positive b the result lies in 0 to b - 1, also for negative a: -1 and 5 give -1 + 5 = 4.
int Modulo(int a, int b) { return (a % b + b) % b; }

// Reduces a position into the rectangle from (left, top), width by height, as its repetitions lie. Works on pixels and
// on 16.16 numbers alike.
void Wrap(int kind, int64_t left, int64_t top, int64_t width, int64_t height, int64_t shift, int64_t& x, int64_t& y) {
    // An empty rectangle would mean division by zero, and an unknown kind has no layout; both
    // leave the position as it is.
    if (width <= 0 || height <= 0 || kind < kPlainGrid || kind > kColumnsShifted) return;
    // Both numbers come from the untouched position, as the shift depends on them. With shifted
    // rows, a size of 100 x 50, a shift of 10 and the position (5, 60), row is 1, so x becomes 15
    // and y becomes 10. The shift can push a position over an edge, hence the fresh divisions at
    // the end.
    const int64_t column = FloorDiv(x - left, width), row = FloorDiv(y - top, height);
    if (kind == kRowsShifted) x += row * shift;
    if (kind == kColumnsShifted) y += column * shift;
    x -= FloorDiv(x - left, width) * width;
    y -= FloorDiv(y - top, height) * height;
}

// The area to read, right and bottom exclusive: the region if there is one, otherwise the whole
// picture. The offset counts only with a region. 64 bits are needed because 32768 pixels << 16 no
// longer fits in 32 signed bits.
struct Extent {
    int64_t left, top, right, bottom, shift;
    Extent(const PictureView& picture, const FixRect* region, Fixed offset)
        : left(region ? region->left : 0), top(region ? region->top : 0),
          right(region ? region->right : int64_t{picture.width} << 16),
          bottom(region ? region->bottom : int64_t{picture.height} << 16),
          shift(region ? offset : int64_t{picture.wrap_shift} * 65536) {}
};

// The upper left pixel of a block of `size` pixels a side around a position.
struct Place {
    int ix, iy;
    uint32_t fx, fy;                              // 16 bits
    bool edges = false;                           // some pixels lie beyond the edges: read them one by one
    int left = 0, top = 0, right = 0, bottom = 0; // where they stay without wrap-around, the last ones included

    // Brings each pixel back on its own, so a block across the edge of a repeating picture gets
    // pixels from both sides.
    uint32_t Read(const PictureView& picture, IPictureDatabase* database, int i, int j) const {
        int x = ix + i, y = iy + j;
        if (picture.wrap_on) {
            wrap_coord(picture, x, y);
        } else {
            x = std::clamp(x, left, right);
            y = std::clamp(y, top, bottom);
        }
        return database->GetPixel(y, x);
    }
};

// The common case of a block within a picture that does not repeat; false leaves it to Locate.
[[gnu::always_inline]] inline bool LocateInside(const PictureView& picture, Fixed at_x, Fixed at_y, int size, int& ix,
                                                int& iy, uint32_t& fx, uint32_t& fy) {
    // Pixel centres lie at half pixels, so a block of 2 starts half a pixel before the position
    // and a block of 4 one and a half. Position 3.75 with size 2 gives 3.25: pixels 3 and 4,
    // fraction 0.25.
    const int64_t half = size * 0x8000 - 0x8000, reach = (int64_t{size} - 1) * 0x10000 + 1;
    // The largest start that keeps the block inside. Width 10 and size 2 give 655360 - 65537 =
    // 0x8FFFF, which is pixel 8 with fraction 0xFFFF, so the block ends with pixel 9. Negative
    // means that the picture is smaller than the block.
    const int64_t last_x = picture.width * int64_t{0x10000} - reach, last_y = picture.height * int64_t{0x10000} - reach;
    if (picture.wrap_on || last_x < 0 || last_y < 0) return false;
    const int64_t x = std::clamp<int64_t>(at_x - half, 0, last_x), y = std::clamp<int64_t>(at_y - half, 0, last_y);
    ix = static_cast<int>(x >> 16);
    iy = static_cast<int>(y >> 16);
    fx = static_cast<uint32_t>(x & 0xFFFF);
    fy = static_cast<uint32_t>(y & 0xFFFF);
    return true;
}

// The general way, for regions, repeating pictures and those smaller than the block. If the block
// still sticks out after wrapping or clamping its start, edges tells the caller to fetch pixel by
// pixel.
Place Locate(const PictureView& picture, Fixed at_x, Fixed at_y, int size, const FixRect* region, Fixed offset) {
    const Extent extent(picture, region, offset);
    const int64_t half = size * 0x8000 - 0x8000;
    int64_t x = at_x - half, y = at_y - half;
    bool edges = false;
    if (picture.wrap_on) {
        Wrap(picture.wrap_kind, extent.left, extent.top, extent.right - extent.left, extent.bottom - extent.top,
             extent.shift, x, y);
        // Only the start has been wrapped. With width 10 and size 2, a start at pixel 9 also needs
        // pixel 10, which belongs to the next repetition.
        edges = (x >> 16) > picture.width - size || (y >> 16) > picture.height - size;
    } else {
        // Keep the whole block inside; where there is no room for it, the edge pixels go on.
        const int64_t reach = (int64_t{size} - 1) * 0x10000 + 1;
        // Without room for the block, v stays unclamped; the limits of each pixel take over later.
        const auto keep = [&](int64_t& v, int64_t low, int64_t high) {
            if (high - reach < low)
                edges = true;
            else
                v = std::clamp(v, low, high - reach);
        };
        keep(x, extent.left, extent.right);
        keep(y, extent.top, extent.bottom);
    }
    // The largest position inside is high - 1, so 0xA0000 gives pixel 9. An empty area gives low,
    // which keeps the bounds for std::clamp in order.
    const auto last = [](int64_t low, int64_t high) { return static_cast<int>(std::max(low, high - 1) >> 16); };
    return {static_cast<int>(x >> 16),
            static_cast<int>(y >> 16),
            static_cast<uint32_t>(x & 0xFFFF),
            static_cast<uint32_t>(y & 0xFFFF),
            edges,
            static_cast<int>(extent.left >> 16),
            static_cast<int>(extent.top >> 16),
            last(extent.left, extent.right),
            last(extent.top, extent.bottom)};
}

// Where the cells of a block stand: in its tile, or gathered in the caller's buffer.
struct Block {
    // May point into the tile's own memory; callers here copy or blend the cells before they turn
    // to the database again.
    const uint32_t* cells;
    ptrdiff_t stride;
};

template <int kSize>
[[gnu::noinline]] Block GatherBlock(IPictureDatabase* database, int x, int y, uint32_t* buffer) {
    // Leaves 0 in any cell that pb_get does not write.
    std::fill_n(buffer, kSize * kSize, 0);
    for (int j = 0; j < kSize; ++j)
        database->pb_get(y + j, x, kSize, buffer + j * kSize);
    return {buffer, kSize};
}

// Null when the tile cannot be had.
template <int kSize>
[[gnu::always_inline]] inline Block FindBlock(IPictureDatabase* database, int x, int y, uint32_t* buffer) {
    const auto tcol = static_cast<int>(static_cast<uint32_t>(x) / kTileSide), cx = x - tcol * kTileSide;
    const auto trow = static_cast<int>(static_cast<uint32_t>(y) / kTileSide), cy = y - trow * kTileSide;
    // Reading in place needs a block wholly within one tile, so cx and cy may be at most kTileSide
    // - kSize. Blocks across a tile border or beyond the grid go through pb_get.
    if (cx > kTileSide - kSize || cy > kTileSide - kSize || !database->IsValid() || tcol >= database->GetXTiles() ||
        trow >= database->GetYTiles())
        return GatherBlock<kSize>(database, x, y, buffer);
    const ITileControl* control = database->GetTileControl(trow * database->GetXTiles() + tcol);
    // Constant tiles need not be made resident for this.
    if (control->IsConstant()) return GatherBlock<kSize>(database, x, y, buffer);
    const ITile* tile = database->load_tile(tcol, trow, false, false);
    return {tile ? tile->GetData() + cy * kTileSide + cx : nullptr, kTileSide};
}

// The four pixels around a position: c[row][column].
struct Four {
    uint32_t c[2][2];
    uint32_t fx, fy; // 16 bits
};

// Sets the fractions even when it returns false, and pb_get_tmap_neighborhood passes them on. Only
// a tile that cannot be had makes it fail.
[[gnu::noinline]] bool FetchFourAnywhere(const PictureView& picture, IPictureDatabase* database, Fixed x, Fixed y,
                                         const FixRect* region, Fixed offset, Four& out) {
    const Place at = Locate(picture, x, y, 2, region, offset);
    out.fx = at.fx;
    out.fy = at.fy;
    if (!at.edges) {
        uint32_t buffer[4];
        const Block block = FindBlock<2>(database, at.ix, at.iy, buffer);
        if (!block.cells) return false;
        std::copy_n(block.cells, 2, out.c[0]);
        std::copy_n(block.cells + block.stride, 2, out.c[1]);
        return true;
    }
    for (int j = 0; j < 2; ++j)
        for (int i = 0; i < 2; ++i)
            out.c[j][i] = at.Read(picture, database, i, j);
    return true;
}

// Takes the short way if it can; repeating pictures and those less than two pixels wide or high go
// through FetchFourAnywhere. On false the cells in out are not set.
[[gnu::always_inline]] inline bool FetchFour(const PictureView& picture, IPictureDatabase* database, Fixed x, Fixed y,
                                             Four& out) {
    int ix, iy;
    if (!LocateInside(picture, x, y, 2, ix, iy, out.fx, out.fy))
        return FetchFourAnywhere(picture, database, x, y, nullptr, 0, out);
    uint32_t buffer[4];
    const Block block = FindBlock<2>(database, ix, iy, buffer);
    if (!block.cells) return false;
    std::memcpy(out.c[0], block.cells, 8);
    std::memcpy(out.c[1], block.cells + block.stride, 8);
    return true;
}

// From a to b by a 15-bit fraction.
int32_t Lerp(int32_t a, int32_t b, int32_t f) { return a + ((b - a) * f >> 15); }

// Blends fields of kBits, kCount of them from the lowest bit on.
template <int kBits, int kCount>
uint32_t BlendFields(const Four& p) {
    constexpr uint32_t kMask = (1u << kBits) - 1;
    // Lerp takes 15-bit fractions. Its shift rounds down, also where values fall: from 20 to 10 by
    // 1 / 32768 gives 19. Results stay between the two ends, so no field spills into the next.
    const auto fx = static_cast<int32_t>(p.fx >> 1), fy = static_cast<int32_t>(p.fy >> 1);
    uint32_t result = 0;
    for (int shift = 0; shift < kBits * kCount; shift += kBits) {
        const auto field = [&](int row, int column) { return static_cast<int32_t>(p.c[row][column] >> shift & kMask); };
        const int32_t left = Lerp(field(0, 0), field(1, 0), fy), right = Lerp(field(0, 1), field(1, 1), fy);
        result |= static_cast<uint32_t>(Lerp(left, right, fx)) << shift;
    }
    return result;
}

// The four bytes of the pixels at once, to the same results.
uint32_t BlendPixels(const Four& p) {
#ifdef __SSE2__
    const __m128i zero = _mm_setzero_si128();
    const auto row = [&](int j) {
        return _mm_unpacklo_epi8(_mm_loadl_epi64(reinterpret_cast<const __m128i*>(p.c[j])), zero);
    };
    // The high half of twice the difference times the fraction is the difference times the fraction >> 15.
    const auto lerp = [](__m128i a, __m128i b, uint32_t f) {
        // Byte differences lie within 255 either way, so their doubles fit in 16 signed bits. The
        // fraction is halved to fit as well: from 0x8000 on it would count as negative.
        const __m128i difference = _mm_sub_epi16(b, a);
        return _mm_add_epi16(
            a, _mm_mulhi_epi16(_mm_add_epi16(difference, difference), _mm_set1_epi16(static_cast<int16_t>(f >> 1))));
    };
    // Both columns are blended downwards in one step; then the right one, in the upper half, is
    // moved down for the blend across. BlendFields has the same order, and equal rounding depends
    // on it.
    const __m128i columns = lerp(row(0), row(1), p.fy);
    const __m128i blended = lerp(columns, _mm_unpackhi_epi64(columns, columns), p.fx);
    return static_cast<uint32_t>(_mm_cvtsi128_si32(_mm_packus_epi16(blended, blended)));
#else
    return BlendFields<8, 4>(p);
#endif
}

// For cells that are one number each: Cell says how to read the 32 bits, Real in what precision to
// blend. Double holds each 32-bit integer exactly, which float cannot. The fractions keep their
// full 16 bits here.
template <typename Real, typename Cell>
Real BlendNumbers(const Four& p) {
    const Real fx = static_cast<Real>(p.fx) / 65536, fy = static_cast<Real>(p.fy) / 65536;
    const auto value = [&](int row, int column) { return static_cast<Real>(std::bit_cast<Cell>(p.c[row][column])); };
    const Real left = value(0, 0) + (value(1, 0) - value(0, 0)) * fy;
    const Real right = value(0, 1) + (value(1, 1) - value(0, 1)) * fy;
    return left + (right - left) * fx;
}

// Weights of the cubic through four values at -1, 0, 1 and 2, for a point t between the middle
// two. At t = 0 they are 0, 1, 0, 0, so a pixel centre gives the pixel itself; at t = 0.5 they are
// -0.0625, 0.5625, 0.5625, -0.0625. They sum to 1, but the negative ones let results overshoot the
// input.
std::array<std::array<float, 4>, kCubicSteps> BuildCubicWeights() {
    std::array<std::array<float, 4>, kCubicSteps> table;
    for (int i = 0; i < kCubicSteps; ++i) {
        const double t = static_cast<double>(i) / kCubicSteps;
        table[i] = {static_cast<float>(-t * (t - 1) * (t - 2) / 6), static_cast<float>((t + 1) * (t - 1) * (t - 2) / 2),
                    static_cast<float>(-(t + 1) * t * (t - 2) / 2), static_cast<float>((t + 1) * t * (t - 1) / 6)};
    }
    return table;
}

// Drops the low four bits: 0x8000 asks for entry 2048 and 0xFFFF for 4095, so the table has to
// reach that far.
const float* FractionWeights(uint16_t fraction) { return cubic_4x4_weights(fraction >> 4); }

// The cubic through 4 x 4 values, columns first. Value is a number or a vector of channels.
template <typename Real, typename Read>
auto Cubic(uint16_t fx, uint16_t fy, Read read) {
    const float *wx = FractionWeights(fx), *wy = FractionWeights(fy);
    const auto column = [&](int i) {
        return static_cast<Real>(wy[0]) * read(0, i) + static_cast<Real>(wy[1]) * read(1, i) +
               static_cast<Real>(wy[2]) * read(2, i) + static_cast<Real>(wy[3]) * read(3, i);
    };
    return static_cast<Real>(wx[0]) * column(0) + static_cast<Real>(wx[1]) * column(1) +
           static_cast<Real>(wx[2]) * column(2) + static_cast<Real>(wx[3]) * column(3);
}

typedef float Floats __attribute__((vector_size(16)));

// Rounds and packs fields of kBits, kCount of them.
template <int kBits, int kCount>
uint32_t PackFields(Floats sum) {
    // The clamp has to come before the cast: cubic sums may be negative, which is undefined for a
    // cast to unsigned, or too large, which would spill into the next field. 254.7 + 0.5 is cut to
    // 255.
    constexpr float kLargest = (1u << kBits) - 1;
    uint32_t result = 0;
    for (int k = 0; k < kCount; ++k)
        result |= static_cast<uint32_t>(std::clamp(sum[k] + 0.5f, 0.0f, kLargest)) << k * kBits;
    return result;
}

// The channels of each of the four pixels of a row.
void SplitRow(const uint32_t row[4], Floats out[4]) {
#ifdef __SSE2__
    // Bytes are widened to 32 bits because the conversion to float takes integers of that size.
    // Lane k holds byte k, counted from the lowest, as in the plain loop. The load is an unaligned
    // one since a row may begin at any cell of a tile.
    const __m128i zero = _mm_setzero_si128(), bytes = _mm_loadu_si128(reinterpret_cast<const __m128i*>(row));
    const __m128i low = _mm_unpacklo_epi8(bytes, zero), high = _mm_unpackhi_epi8(bytes, zero);
    out[0] = _mm_cvtepi32_ps(_mm_unpacklo_epi16(low, zero));
    out[1] = _mm_cvtepi32_ps(_mm_unpackhi_epi16(low, zero));
    out[2] = _mm_cvtepi32_ps(_mm_unpacklo_epi16(high, zero));
    out[3] = _mm_cvtepi32_ps(_mm_unpackhi_epi16(high, zero));
#else
    for (int i = 0; i < 4; ++i)
        for (int k = 0; k < 4; ++k)
            out[i][k] = static_cast<float>(row[i] >> 8 * k & 0xFF);
#endif
}

uint32_t CubicPixels(const uint32_t* row0, const uint32_t* row1, const uint32_t* row2, const uint32_t* row3,
                     uint32_t fx, uint32_t fy) {
    Floats rows[4][4];
    SplitRow(row0, rows[0]);
    SplitRow(row1, rows[1]);
    SplitRow(row2, rows[2]);
    SplitRow(row3, rows[3]);
    const Floats sum = Cubic<float>(fx, fy, [&](int j, int i) { return rows[j][i]; });
#ifdef __SSE2__
    // The same rounding as in PackFields: add a half, limit to 0 to 255, cut off the fraction. The
    // two packing steps then only narrow the numbers.
    const __m128 kept = _mm_min_ps(_mm_max_ps(sum + 0.5f, _mm_setzero_ps()), _mm_set1_ps(255));
    const __m128i words = _mm_cvttps_epi32(kept), halves = _mm_packs_epi32(words, words);
    return static_cast<uint32_t>(_mm_cvtsi128_si32(_mm_packus_epi16(halves, halves)));
#else
    return PackFields<8, 4>(sum);
#endif
}

// The type of the database, not the plane, decides how the 32 bits of a cell are blended. A
// missing plane, a tile that cannot be had or another type gives 0.
uint32_t CubicPlane(const PictureView& picture, PictureLayerType type, Fixed x, Fixed y) {
    uint32_t rows[4][4] = {};
    uint16_t fx, fy;
    IPictureDatabase* database = picture.plane(type);
    if (!database ||
        !pb_get_tmap_4x4_neighborhood(picture, type, x, y, rows[0], rows[1], rows[2], rows[3], fx, fy, nullptr, 0))
        return 0;
    switch (database->GetType()) {
    case kPixelData:
        return interpolate_4x4_neighborhood(rows[0], rows[1], rows[2], rows[3], fx, fy);
    case kLongData:
        return interpolate_4x4_neighborhood_long(database, rows[0], rows[1], rows[2], rows[3], fx, fy);
    case kFloatData:
        return interpolate_4x4_neighborhood_float(database, rows[0], rows[1], rows[2], rows[3], fx, fy);
    case kDyeData:
        return interpolate_4x4_neighborhood_dyes(rows[0], rows[1], rows[2], rows[3], fx, fy);
    default:
        return 0;
    }
}

// The point itself and four others around it, d pixels away.
template <typename Visit>
void FivePoints(int x, int y, Fixed radius, Visit visit) {
    // Half the radius, rounded to whole pixels: 4.0 gives 2, and 1.5, the smallest that callers
    // pass, gives 0xC000 + 0x8000 = 0x14000 and so 1.
    const int d = ((radius >> 1) + 0x8000) >> 16;
    visit(x, y);
    visit(x - d, y);
    visit(x + d, y);
    visit(x, y - d);
    visit(x, y + d);
}
constexpr Fixed kSinglePoint = 0x18000; // radii below this read one point
} // namespace

// Built on the first call and kept for the life of the program, so the pointer stays valid. The
// index is not checked and has to lie in 0 to kCubicSteps - 1.
const float* cubic_4x4_weights(int index) {
    static const auto table = BuildCubicWeights();
    return table[index].data();
}

void wrap_coord(const PictureView& picture, int& x, int& y) {
    if (!picture.wrap_on) {
        // With max on the outside, a picture of width 0 gives 0: min yields -1 and max lifts it.
        // std::clamp does not allow bounds in that order.
        x = std::max(0, std::min(x, picture.width - 1));
        y = std::max(0, std::min(y, picture.height - 1));
        return;
    }
    // Repetition 0 has no shift, so a position inside stays the same with each kind and the
    // divisions can be spared.
    if (x >= 0 && y >= 0 && x < picture.width && y < picture.height) return;
    int64_t wide_x = x, wide_y = y;
    Wrap(picture.wrap_kind, 0, 0, picture.width, picture.height, picture.wrap_shift, wide_x, wide_y);
    x = static_cast<int>(wide_x);
    y = static_cast<int>(wide_y);
}

// Wraps whatever wrap_on says, unlike wrap_coord, so the caller has to know that the picture
// repeats.
void wrap_coord_fixed(const PictureView& picture, Fixed& x, Fixed& y) {
    const Extent extent(picture, nullptr, 0);
    int64_t wide_x = x, wide_y = y;
    Wrap(picture.wrap_kind, 0, 0, extent.right, extent.bottom, extent.shift, wide_x, wide_y);
    x = static_cast<Fixed>(wide_x);
    y = static_cast<Fixed>(wide_y);
}

void clip_pixel_coords(const PictureView& picture, Fixed& x, Fixed& y, const FixRect* region, Fixed offset) {
    const Extent extent(picture, region, offset);
    int64_t wide_x = x, wide_y = y;
    if (picture.wrap_on) {
        Wrap(picture.wrap_kind, extent.left, extent.top, extent.right - extent.left, extent.bottom - extent.top,
             extent.shift, wide_x, wide_y);
    } else {
        // The last position kept is 1/65536 pixel before the exclusive edge: 0x9FFFF for a width
        // of 10, still in pixel 9. An empty region gives its left and top.
        wide_x = std::max(extent.left, std::min(wide_x, extent.right - 1));
        wide_y = std::max(extent.top, std::min(wide_y, extent.bottom - 1));
    }
    x = static_cast<Fixed>(wide_x);
    y = static_cast<Fixed>(wide_y);
}

// Cuts the row into stretches wholly inside the source, so read never gets a position beyond it.
void read_repeating_row(const PictureView& source, int row, int col, int count, uint32_t* buf,
                        const SourceRowReader& read, std::optional<uint32_t> background) {
    const int width = source.width, height = source.height;
    if (count <= 0 || width <= 0 || height <= 0) return;

    if (!source.wrap_on) {
        // Entries from `from` up to `to` lie inside. Width 100, col -3 and count 110 give 3 and
        // 103: the source row is read from column 0 into buf + 3, and 3 entries before and 7 after
        // it are background.
        const int from = std::clamp(-col, 0, count), to = std::clamp(width - col, from, count);
        const bool inside = row >= 0 && row < height && from < to;
        if (background) {
            std::fill(buf, buf + (inside ? from : count), *background);
            if (inside) std::fill(buf + to, buf + count, *background);
        }
        if (inside) read(row, col + from, to - from, buf + from);
        return;
    }

    const int shift = source.wrap_shift;
    // The shift depends on the repetition in which the row starts, so it is applied before Modulo
    // reduces row and col and that number is lost. An unknown kind leaves the buffer as it is.
    switch (source.wrap_kind) {
    case kPlainGrid:
        break;
    case kRowsShifted:
        col -= static_cast<int>(FloorDiv(row, height)) * shift;
        break;
    case kColumnsShifted:
        row -= static_cast<int>(FloorDiv(col, width)) * shift;
        break;
    default:
        return;
    }
    row = Modulo(row, height);
    col = Modulo(col, width);
    const uint32_t* whole_row = nullptr; // a source row already read
    for (int done = 0; done < count;) {
        // Width 100, col 70 and count 250 give stretches of 30, 100, 100 and 20. The first two are
        // read, the second is remembered as whole_row, and the last two are copied from it.
        const int n = std::min(width - col, count - done);
        if (whole_row)
            std::memcpy(buf + done, whole_row, n * sizeof(uint32_t));
        else
            read(row, col, n, buf + done);
        // Shifted columns bring another row with every repetition.
        if (source.wrap_kind == kColumnsShifted)
            row = Modulo(row - shift, height);
        else if (col == 0 && n == width && !whole_row)
            whole_row = buf + done;
        done += n;
        col = 0;
    }
}

uint32_t load_pixel_layer_plugin(const PictureView& picture, PictureLayerType plane, int x, int y) {
    IPictureDatabase* database = picture.plane(plane);
    if (!database) return 0;
    wrap_coord(picture, x, y);
    return database->GetPixel(y, x);
}

uint32_t load_pixel_layer(const PictureView& picture, PictureLayerType plane, int x, int y) {
    // Needed although the call below checks too: the 0 of a missing wet plane would otherwise turn
    // into 0xFFFFFFFF.
    if (!picture.plane(plane)) return 0;
    const uint32_t value = load_pixel_layer_plugin(picture, plane, x, y);
    return plane == kDigitalWetPlane && value == 0 ? 0xFFFFFFFF : value;
}

void save_pixel_layer(const PictureView& picture, PictureLayerType plane, int x, int y, uint32_t value) {
    IPictureDatabase* database = picture.plane(plane);
    if (!database) return;
    // Beyond a picture that does not repeat, this moves the write to the nearest edge pixel.
    wrap_coord(picture, x, y);
    database->pb_put(y, x, 1, &value);
}

uint32_t load_averaged_pixel(const PictureView& picture, int x, int y, Fixed radius) {
    if (radius < kSinglePoint) return load_pixel(picture, x, y);
    // Starting at 3 rounds up from two fifths on: a sum of 12 gives 15 / 5 = 3, while 11 gives 14
    // / 5 = 2.
    uint32_t red = 3, green = 3, blue = 3;
    FivePoints(x, y, radius, [&](int px, int py) {
        const uint32_t pixel = load_pixel(picture, px, py);
        red += pixel >> 16 & 0xFF;
        green += pixel >> 8 & 0xFF;
        blue += pixel & 0xFF;
    });
    return red / 5 << 16 | green / 5 << 8 | blue / 5;
}

uint32_t load_averaged_pixel_depth(const PictureView& picture, int x, int y, Fixed radius) {
    if (radius < kSinglePoint) return load_pixel_layer(picture, kDepthPlane, x, y);
    uint32_t sum = 0;
    // Five values of 16 bits cannot overflow the sum. The single point above comes back unmasked.
    FivePoints(x, y, radius, [&](int px, int py) { sum += load_pixel_layer(picture, kDepthPlane, px, py) & 0xFFFF; });
    return sum / 5;
}

uint32_t pb_get_tmap(const PictureView& picture, Fixed x, Fixed y) {
    Four p;
    if (!picture.color || !FetchFour(picture, picture.color, x, y, p)) return 0;
    // Cells hold one integer, one float, three fields of 10 bits or four bytes, and blending has
    // to respect that. The top byte of pixels is cleared here; pb_get_tmap_alpha keeps it.
    switch (picture.color->GetType()) {
    case kLongData:
        return static_cast<uint32_t>(Truncate(BlendNumbers<double, int32_t>(p) + 0.5));
    case kFloatData:
        return std::bit_cast<uint32_t>(BlendNumbers<float, float>(p));
    case kDyeData:
        return BlendFields<10, 3>(p);
    default:
        return BlendPixels(p) & 0x00FFFFFF;
    }
}

uint32_t pb_get_tmap_alpha(const PictureView& picture, Fixed x, Fixed y) {
    Four p;
    return picture.color && FetchFour(picture, picture.color, x, y, p) ? BlendPixels(p) : 0;
}

uint32_t pb_get_tmap_alpha_transparent(const PictureView& picture, Fixed x, Fixed y) {
    Four p;
    if (!picture.color || !FetchFour(picture, picture.color, x, y, p)) return 0;
    // The top byte that stands for a clear pixel.
    const uint32_t clear = picture.floating && picture.mask_inverted ? 0 : 255;
    const auto is_clear = [clear](uint32_t pixel) { return pixel >> 24 == clear; };
    // A clear pixel takes its colour from its neighbour above or below, a clear column from the other one.
    bool empty[2];
    Four colours = p;
    for (int i = 0; i < 2; ++i) {
        const bool upper = is_clear(p.c[0][i]), lower = is_clear(p.c[1][i]);
        empty[i] = upper && lower;
        if (upper) colours.c[0][i] = p.c[1][i];
        if (lower) colours.c[1][i] = p.c[0][i];
    }
    // The top byte is blended from the untouched pixels, so the edge still fades while the colour
    // is spared that of clear pixels.
    const uint32_t top = BlendPixels(p) & 0xFF000000;
    if (empty[0] && empty[1]) return top;
    // At most one column is empty here, and the other has had its clear pixels replaced above, so
    // the copy brings in real colour.
    for (int i = 0; i < 2; ++i)
        if (empty[i])
            for (auto& row : colours.c)
                row[i] = row[1 - i];
    return top | (BlendPixels(colours) & 0x00FFFFFF);
}

uint32_t pb_get_tmap_paint(const PictureView& picture, Fixed x, Fixed y) {
    constexpr uint32_t kWhole = 256 * 256;
    Four p;
    if (!picture.color || !FetchFour(picture, picture.color, x, y, p)) return 0;
    // With 8-bit fractions the four weights sum to 65536, and sums reach at most 65536 * 255,
    // which fits in 32 bits; 16-bit fractions would overflow.
    const uint32_t fx = p.fx >> 8, fy = p.fy >> 8, clear = picture.floating && picture.mask_inverted ? 0 : 255;
    uint32_t cover = 0;
    std::array<uint32_t, 3> sums{};
    for (uint32_t row = 0; row < 2; ++row)
        for (uint32_t column = 0; column < 2; ++column) {
            const uint32_t pixel = p.c[row][column], near = (row ? fy : 256 - fy) * (column ? fx : 256 - fx);
            // Weighs nearness by opacity, so a clear pixel has a share of 0 and does not tint the
            // mean. Pixels of a document count as opaque whatever their top byte holds.
            const uint32_t share = near * (picture.is_document ? 255 : clear ? 255 - (pixel >> 24) : pixel >> 24) / 255;
            cover += share;
            for (size_t i = 0; i < sums.size(); ++i)
                sums[i] += share * (pixel >> (8 * i) & 255);
        }
    // Nothing visible: clear white, and no division by zero below.
    if (cover == 0) return clear << 24 | 0x00FFFFFF;
    const auto mean = [&](size_t i) { return (sums[i] + cover / 2) / cover; };
    // One opaque pixel of four, halfway both ways, has cover 128 * 128 = 16384. The opacity
    // becomes 64, the top byte 191 where 255 is clear, and the mean is that pixel's colour
    // undimmed.
    const uint32_t opacity = (cover * 255 + kWhole / 2) / kWhole;
    const uint32_t top = picture.is_document ? 0 : clear ? 255 - opacity : opacity;
    return top << 24 | mean(2) << 16 | mean(1) << 8 | mean(0);
}

// Gives red, green and blue in sixteenths, 0 to 4080, which keeps some of the fraction that bytes
// lose. Without pixels, out stays as it was.
void pb_get_tmap_color(const PictureView& picture, Fixed x, Fixed y, int16_t out[3]) {
    Four p;
    if (!picture.color || !FetchFour(picture, picture.color, x, y, p)) return;
    const auto fx = static_cast<int32_t>(p.fx >> 1), fy = static_cast<int32_t>(p.fy >> 1);
    for (int k = 0; k < 3; ++k) {
        const int shift = 16 - 8 * k;
        const auto column = [&](int i) {
            const int32_t upper = p.c[0][i] >> shift & 0xFF, lower = p.c[1][i] >> shift & 0xFF;
            // A shift by 11 instead of 15 leaves a factor of 16: from 0 to 255 with fy 16384 the
            // result is 2040, or 127.5 in sixteenths.
            return (upper << 4) + ((lower - upper) * fy >> 11);
        };
        out[k] = static_cast<int16_t>(Lerp(column(0), column(1), fx));
    }
}

uint32_t pb_get_cubic_tmap_alpha(const PictureView& picture, Fixed x, Fixed y) {
    if (!picture.color) return 0;
    int ix, iy;
    uint32_t fx, fy, buffer[16];
    if (LocateInside(picture, x, y, 4, ix, iy, fx, fy)) {
        // Blends straight from the tile if the block lies in one. Repeating pictures and those
        // under four pixels a side take the longer way below.
        const auto [cells, stride] = FindBlock<4>(picture.color, ix, iy, buffer);
        return cells ? CubicPixels(cells, cells + stride, cells + 2 * stride, cells + 3 * stride, fx, fy) : 0;
    }
    uint16_t sx, sy;
    if (!pb_get_tmap_4x4_neighborhood(picture, kColorPlane, x, y, buffer, buffer + 4, buffer + 8, buffer + 12, sx, sy,
                                      nullptr, 0))
        return 0;
    return CubicPixels(buffer, buffer + 4, buffer + 8, buffer + 12, sx, sy);
}

uint32_t pb_get_tmap_dd(const PictureView& picture, Fixed x, Fixed y) { return CubicPlane(picture, kDepthPlane, x, y); }
uint32_t pb_get_tmap_fd(const PictureView& picture, Fixed x, Fixed y) {
    return CubicPlane(picture, kDigitalWetPlane, x, y);
}
uint32_t pb_get_tmap_wd(const PictureView& picture, Fixed x, Fixed y) { return CubicPlane(picture, kWetPlane, x, y); }

// Goes the general way because of the region. fx and fy leave with 15 bits, as
// interpolate_neighborhood expects; a missing plane leaves them unset.
bool pb_get_tmap_neighborhood(const PictureView& picture, PictureLayerType plane, Fixed x, Fixed y, uint32_t top[2],
                              uint32_t bottom[2], uint16_t& fx, uint16_t& fy, const FixRect* region, Fixed offset) {
    IPictureDatabase* database = picture.plane(plane);
    Four p;
    if (!database) return false;
    const bool fetched = FetchFourAnywhere(picture, database, x, y, region, offset, p);
    fx = static_cast<uint16_t>(p.fx >> 1);
    fy = static_cast<uint16_t>(p.fy >> 1);
    if (!fetched) return false;
    std::copy_n(p.c[0], 2, top);
    std::copy_n(p.c[1], 2, bottom);
    return true;
}

// The fractions keep 16 bits here, as the 4 x 4 interpolations expect. Well inside the picture,
// the centre of pixel 5 gives pixels 4 to 7 with fraction 0, so the second one has the full
// weight.
bool pb_get_tmap_4x4_neighborhood(const PictureView& picture, PictureLayerType plane, Fixed x, Fixed y,
                                  uint32_t row0[4], uint32_t row1[4], uint32_t row2[4], uint32_t row3[4], uint16_t& fx,
                                  uint16_t& fy, const FixRect* region, Fixed offset) {
    IPictureDatabase* database = picture.plane(plane);
    if (!database) return false;
    const Place at = Locate(picture, x, y, 4, region, offset);
    fx = static_cast<uint16_t>(at.fx);
    fy = static_cast<uint16_t>(at.fy);
    uint32_t* const rows[4] = {row0, row1, row2, row3};
    if (!at.edges) {
        uint32_t buffer[16];
        const Block block = FindBlock<4>(database, at.ix, at.iy, buffer);
        if (!block.cells) return false;
        for (int j = 0; j < 4; ++j)
            std::copy_n(block.cells + j * block.stride, 4, rows[j]);
        return true;
    }
    for (int j = 0; j < 4; ++j)
        for (int i = 0; i < 4; ++i)
            rows[j][i] = load_pixel_layer(picture, plane, at.ix + i, at.iy + j);
    return true;
}

uint32_t interpolate_neighborhood(const uint32_t top[2], const uint32_t bottom[2], uint16_t fx, uint16_t fy) {
    // Doubling makes 16-bit fractions of the 15-bit ones; BlendPixels halves them again, so
    // nothing is lost.
    return BlendPixels({{{top[0], top[1]}, {bottom[0], bottom[1]}}, fx * 2u, fy * 2u});
}

uint32_t interpolate_4x4_neighborhood(const uint32_t* row0, const uint32_t* row1, const uint32_t* row2,
                                      const uint32_t* row3, uint16_t fx, uint16_t fy) {
    return CubicPixels(row0, row1, row2, row3, fx, fy);
}

uint32_t interpolate_4x4_neighborhood_dyes(const uint32_t* row0, const uint32_t* row1, const uint32_t* row2,
                                           const uint32_t* row3, uint16_t fx, uint16_t fy) {
    const uint32_t* const rows[4] = {row0, row1, row2, row3};
    // The fourth lane just fills the vector; PackFields takes three, and the top two bits of the
    // result are 0.
    return PackFields<10, 3>(Cubic<float>(fx, fy, [&](int j, int i) {
        const auto field = [cell = rows[j][i]](int k) { return static_cast<float>(cell >> 10 * k & 0x3FF); };
        return Floats{field(0), field(1), field(2), 0};
    }));
}

uint32_t interpolate_4x4_neighborhood_long(const IPictureDatabase* database, const uint32_t* row0, const uint32_t* row1,
                                           const uint32_t* row2, const uint32_t* row3, uint16_t fx, uint16_t fy) {
    const uint32_t* const rows[4] = {row0, row1, row2, row3};
    const double value =
        Cubic<double>(fx, fy, [&](int j, int i) { return static_cast<double>(static_cast<int32_t>(rows[j][i])); });
    // The cubic can overshoot its 16 values, so the result is held within the database's range
    // before rounding.
    return static_cast<uint32_t>(RoundHalfUp(std::max(database->GetMinVal(), std::min(value, database->GetMaxVal()))));
}

uint32_t interpolate_4x4_neighborhood_float(const IPictureDatabase* database, const uint32_t* row0,
                                            const uint32_t* row1, const uint32_t* row2, const uint32_t* row3,
                                            uint16_t fx, uint16_t fy) {
    const uint32_t* const rows[4] = {row0, row1, row2, row3};
    const auto value = static_cast<float>(
        Cubic<double>(fx, fy, [&](int j, int i) { return static_cast<double>(std::bit_cast<float>(rows[j][i])); }));
    // Limits are turned to float before comparing, so the result is not rounded past them
    // afterwards.
    return std::bit_cast<uint32_t>(std::max(static_cast<float>(database->GetMinVal()),
                                            std::min(value, static_cast<float>(database->GetMaxVal()))));
}
