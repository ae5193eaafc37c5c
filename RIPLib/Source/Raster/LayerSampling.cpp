#include "RIPLib/Source/Raster/LayerSampling.h"

#include "Frameworks/Renderer/Renderer.h"
#include "Platform/Basics/Rounding.h"

#include <algorithm>
#include <array>
#include <cstring>

namespace {
enum WrapKind { kPlainGrid = 1, kRowsShifted = 2, kColumnsShifted = 3 };

int64_t FloorDiv(int64_t a, int64_t b) { return a / b - (a % b != 0 && (a < 0) != (b < 0)); }

// Reduces a position into the rectangle from (left, top), width by height, as its repetitions lie. Works on pixels and
// on 16.16 numbers alike.
void Wrap(int kind, int64_t left, int64_t top, int64_t width, int64_t height, int64_t shift, int64_t& x, int64_t& y) {
    if (width <= 0 || height <= 0 || kind < kPlainGrid || kind > kColumnsShifted) return;
    const int64_t column = FloorDiv(x - left, width), row = FloorDiv(y - top, height);
    if (kind == kRowsShifted) x += row * shift;
    if (kind == kColumnsShifted) y += column * shift;
    x -= FloorDiv(x - left, width) * width;
    y -= FloorDiv(y - top, height) * height;
}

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
    uint32_t fx, fy;              // 16 bits
    bool edges;                   // some pixels lie beyond the edges: read them one by one
    int left, top, right, bottom; // where they stay without wrap-around, the last ones included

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

Place Locate(const PictureView& picture, Fixed at_x, Fixed at_y, int size, const FixRect* region, Fixed offset) {
    const Extent extent(picture, region, offset);
    const int64_t half = size * 0x8000 - 0x8000;
    int64_t x = at_x - half, y = at_y - half;
    bool edges = false;
    if (picture.wrap_on) {
        Wrap(picture.wrap_kind, extent.left, extent.top, extent.right - extent.left, extent.bottom - extent.top,
             extent.shift, x, y);
        edges = (x >> 16) > picture.width - size || (y >> 16) > picture.height - size;
    } else {
        // Keep the whole block inside; where there is no room for it, the edge pixels go on.
        const int64_t reach = (int64_t{size} - 1) * 0x10000 + 1;
        const auto keep = [&](int64_t& v, int64_t low, int64_t high) {
            if (high - reach < low)
                edges = true;
            else
                v = std::clamp(v, low, high - reach);
        };
        keep(x, extent.left, extent.right);
        keep(y, extent.top, extent.bottom);
    }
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

// Copies a block of kSize x kSize cells.
template <int kSize>
bool ReadBlock(IPictureDatabase* database, int x, int y, uint32_t* const rows[kSize]) {
    const int cx = x % kTileSide, cy = y % kTileSide, tcol = x / kTileSide, trow = y / kTileSide;
    if (x < 0 || y < 0 || cx > kTileSide - kSize || cy > kTileSide - kSize) {
        for (int j = 0; j < kSize; ++j)
            database->pb_get(y + j, x, kSize, rows[j]);
        return true;
    }
    if (!database->IsValid() || tcol >= database->GetXTiles() || trow >= database->GetYTiles()) return false;
    const ITileControl* control = database->GetTileControl(trow * database->GetXTiles() + tcol);
    if (control->IsConstant()) {
        for (int j = 0; j < kSize; ++j)
            std::fill_n(rows[j], kSize, control->GetConstValue());
        return true;
    }
    const ITile* tile = database->load_tile(tcol, trow, false, false);
    if (!tile) return false;
    const uint32_t* cells = tile->GetData() + cy * kTileSide + cx;
    for (int j = 0; j < kSize; ++j)
        std::memcpy(rows[j], cells + j * kTileSide, kSize * sizeof(uint32_t));
    return true;
}

// The four pixels around a position: c[row][column].
struct Four {
    uint32_t c[2][2];
    uint32_t fx, fy; // 16 bits
};

bool FetchFour(const PictureView& picture, IPictureDatabase* database, Fixed x, Fixed y, const FixRect* region,
               Fixed offset, Four& out) {
    const Place at = Locate(picture, x, y, 2, region, offset);
    out.fx = at.fx;
    out.fy = at.fy;
    if (at.edges) {
        for (int j = 0; j < 2; ++j)
            for (int i = 0; i < 2; ++i)
                out.c[j][i] = at.Read(picture, database, i, j);
        return true;
    }
    uint32_t* const rows[2] = {out.c[0], out.c[1]};
    return ReadBlock<2>(database, at.ix, at.iy, rows);
}

// From a to b by a 15-bit fraction.
int32_t Lerp(int32_t a, int32_t b, int32_t f) { return a + ((b - a) * f >> 15); }

// Blends fields of kBits, kCount of them from the lowest bit on.
template <int kBits, int kCount>
uint32_t BlendFields(const Four& p) {
    constexpr uint32_t kMask = (1u << kBits) - 1;
    const auto fx = static_cast<int32_t>(p.fx >> 1), fy = static_cast<int32_t>(p.fy >> 1);
    uint32_t result = 0;
    for (int shift = 0; shift < kBits * kCount; shift += kBits) {
        const auto field = [&](int row, int column) { return static_cast<int32_t>(p.c[row][column] >> shift & kMask); };
        const int32_t left = Lerp(field(0, 0), field(1, 0), fy), right = Lerp(field(0, 1), field(1, 1), fy);
        result |= static_cast<uint32_t>(Lerp(left, right, fx)) << shift;
    }
    return result;
}

template <typename Real, typename Cell>
Real BlendNumbers(const Four& p) {
    const Real fx = static_cast<Real>(p.fx) / 65536, fy = static_cast<Real>(p.fy) / 65536;
    const auto value = [&](int row, int column) { return static_cast<Real>(std::bit_cast<Cell>(p.c[row][column])); };
    const Real left = value(0, 0) + (value(1, 0) - value(0, 0)) * fy;
    const Real right = value(0, 1) + (value(1, 1) - value(0, 1)) * fy;
    return left + (right - left) * fx;
}

std::array<std::array<float, 4>, kCubicSteps> BuildCubicWeights() {
    std::array<std::array<float, 4>, kCubicSteps> table;
    for (int i = 0; i < kCubicSteps; ++i) {
        const double t = static_cast<double>(i) / kCubicSteps;
        table[i] = {static_cast<float>(-t * (t - 1) * (t - 2) / 6), static_cast<float>((t + 1) * (t - 1) * (t - 2) / 2),
                    static_cast<float>(-(t + 1) * t * (t - 2) / 2), static_cast<float>((t + 1) * t * (t - 1) / 6)};
    }
    return table;
}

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
typedef int32_t Ints __attribute__((vector_size(16)));

template <int kBits, int kCount>
uint32_t CubicFields(const uint32_t* const rows[4], uint16_t fx, uint16_t fy) {
    constexpr uint32_t kMask = (1u << kBits) - 1;
    const Floats sum = Cubic<float>(fx, fy, [&](int j, int i) {
        const uint32_t cell = rows[j][i];
        Ints fields{};
        for (int k = 0; k < kCount; ++k)
            fields[k] = static_cast<int32_t>(cell >> k * kBits & kMask);
        return __builtin_convertvector(fields, Floats);
    });
    uint32_t result = 0;
    for (int k = 0; k < kCount; ++k)
        result |= static_cast<uint32_t>(std::clamp(sum[k] + 0.5f, 0.0f, static_cast<float>(kMask))) << k * kBits;
    return result;
}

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
    const int d = ((radius >> 1) + 0x8000) >> 16;
    visit(x, y);
    visit(x - d, y);
    visit(x + d, y);
    visit(x, y - d);
    visit(x, y + d);
}
constexpr Fixed kSinglePoint = 0x18000; // radii below this read one point
} // namespace

const float* cubic_4x4_weights(int index) {
    static const auto table = BuildCubicWeights();
    return table[index].data();
}

void wrap_coord(const PictureView& picture, int& x, int& y) {
    if (!picture.wrap_on) {
        x = std::max(0, std::min(x, picture.width - 1));
        y = std::max(0, std::min(y, picture.height - 1));
        return;
    }
    if (x >= 0 && y >= 0 && x < picture.width && y < picture.height) return;
    int64_t wide_x = x, wide_y = y;
    Wrap(picture.wrap_kind, 0, 0, picture.width, picture.height, picture.wrap_shift, wide_x, wide_y);
    x = static_cast<int>(wide_x);
    y = static_cast<int>(wide_y);
}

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
        wide_x = std::max(extent.left, std::min(wide_x, extent.right - 1));
        wide_y = std::max(extent.top, std::min(wide_y, extent.bottom - 1));
    }
    x = static_cast<Fixed>(wide_x);
    y = static_cast<Fixed>(wide_y);
}

uint32_t load_pixel_layer_plugin(const PictureView& picture, PictureLayerType plane, int x, int y) {
    IPictureDatabase* database = picture.plane(plane);
    if (!database) return 0;
    wrap_coord(picture, x, y);
    return database->GetPixel(y, x);
}

uint32_t load_pixel_layer(const PictureView& picture, PictureLayerType plane, int x, int y) {
    if (!picture.plane(plane)) return 0;
    const uint32_t value = load_pixel_layer_plugin(picture, plane, x, y);
    return plane == kDigitalWetPlane && value == 0 ? 0xFFFFFFFF : value;
}

void save_pixel_layer(const PictureView& picture, PictureLayerType plane, int x, int y, uint32_t value) {
    IPictureDatabase* database = picture.plane(plane);
    if (!database) return;
    wrap_coord(picture, x, y);
    database->pb_put(y, x, 1, &value);
}

uint32_t load_pixel_wet_combined(const PictureView& picture, int x, int y) {
    uint32_t colour = load_pixel(picture, x, y);
    if (!picture.digital_wet) return colour;
    const uint32_t wet = load_pixel_layer(picture, kDigitalWetPlane, x, y);
    const float fringe = HostInfoStorage::wet_fringe ? static_cast<float>(*HostInfoStorage::wet_fringe) / 65536 : 0;
    (picture.is_document ? Renderer::applyWetPaint : Renderer::applyWetPaintLayer)(&colour, &wet, 1, fringe);
    return colour;
}

uint32_t load_averaged_pixel(const PictureView& picture, int x, int y, Fixed radius) {
    if (radius < kSinglePoint) return load_pixel(picture, x, y);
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
    FivePoints(x, y, radius, [&](int px, int py) { sum += load_pixel_layer(picture, kDepthPlane, px, py) & 0xFFFF; });
    return sum / 5;
}

uint32_t pb_get_tmap(const PictureView& picture, Fixed x, Fixed y) {
    Four p;
    if (!picture.color || !FetchFour(picture, picture.color, x, y, nullptr, 0, p)) return 0;
    switch (picture.kind) {
    case 1:
        return BlendFields<16, 2>(p);
    case 2:
        return static_cast<uint32_t>(Truncate(BlendNumbers<double, int32_t>(p) + 0.5));
    case 3:
        return std::bit_cast<uint32_t>(BlendNumbers<float, float>(p));
    case 5:
        return BlendFields<10, 3>(p);
    default:
        return BlendFields<8, 3>(p);
    }
}

uint32_t pb_get_tmap_alpha(const PictureView& picture, Fixed x, Fixed y) {
    Four p;
    return picture.color && FetchFour(picture, picture.color, x, y, nullptr, 0, p) ? BlendFields<8, 4>(p) : 0;
}

uint32_t pb_get_tmap_alpha_transparent(const PictureView& picture, Fixed x, Fixed y) {
    Four p;
    if (!picture.color || !FetchFour(picture, picture.color, x, y, nullptr, 0, p)) return 0;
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
    const uint32_t top = BlendFields<8, 4>(p) & 0xFF000000;
    if (empty[0] && empty[1]) return top;
    for (int i = 0; i < 2; ++i)
        if (empty[i])
            for (auto& row : colours.c)
                row[i] = row[1 - i];
    return top | BlendFields<8, 3>(colours);
}

void pb_get_tmap_color(const PictureView& picture, Fixed x, Fixed y, int16_t out[3]) {
    Four p;
    if (!picture.color || !FetchFour(picture, picture.color, x, y, nullptr, 0, p)) return;
    const auto fx = static_cast<int32_t>(p.fx >> 1), fy = static_cast<int32_t>(p.fy >> 1);
    for (int k = 0; k < 3; ++k) {
        const int shift = 16 - 8 * k;
        const auto column = [&](int i) {
            const int32_t upper = p.c[0][i] >> shift & 0xFF, lower = p.c[1][i] >> shift & 0xFF;
            return (upper << 4) + ((lower - upper) * fy >> 11);
        };
        out[k] = static_cast<int16_t>(Lerp(column(0), column(1), fx));
    }
}

uint32_t pb_get_cubic_tmap_alpha(const PictureView& picture, Fixed x, Fixed y) {
    uint32_t rows[4][4] = {};
    uint16_t fx, fy;
    if (!pb_get_tmap_4x4_neighborhood(picture, kColorPlane, x, y, rows[0], rows[1], rows[2], rows[3], fx, fy, nullptr,
                                      0))
        return 0;
    return interpolate_4x4_neighborhood(rows[0], rows[1], rows[2], rows[3], fx, fy);
}

uint32_t pb_get_tmap_dd(const PictureView& picture, Fixed x, Fixed y) { return CubicPlane(picture, kDepthPlane, x, y); }
uint32_t pb_get_tmap_fd(const PictureView& picture, Fixed x, Fixed y) {
    return CubicPlane(picture, kDigitalWetPlane, x, y);
}
uint32_t pb_get_tmap_wd(const PictureView& picture, Fixed x, Fixed y) { return CubicPlane(picture, kWetPlane, x, y); }

bool pb_get_tmap_neighborhood(const PictureView& picture, PictureLayerType plane, Fixed x, Fixed y, uint32_t top[2],
                              uint32_t bottom[2], uint16_t& fx, uint16_t& fy, const FixRect* region, Fixed offset) {
    IPictureDatabase* database = picture.plane(plane);
    Four p;
    if (!database) return false;
    const bool fetched = FetchFour(picture, database, x, y, region, offset, p);
    fx = static_cast<uint16_t>(p.fx >> 1);
    fy = static_cast<uint16_t>(p.fy >> 1);
    if (!fetched) return false;
    std::copy_n(p.c[0], 2, top);
    std::copy_n(p.c[1], 2, bottom);
    return true;
}

bool pb_get_tmap_4x4_neighborhood(const PictureView& picture, PictureLayerType plane, Fixed x, Fixed y,
                                  uint32_t row0[4], uint32_t row1[4], uint32_t row2[4], uint32_t row3[4], uint16_t& fx,
                                  uint16_t& fy, const FixRect* region, Fixed offset) {
    IPictureDatabase* database = picture.plane(plane);
    if (!database) return false;
    const Place at = Locate(picture, x, y, 4, region, offset);
    fx = static_cast<uint16_t>(at.fx);
    fy = static_cast<uint16_t>(at.fy);
    uint32_t* const rows[4] = {row0, row1, row2, row3};
    if (!at.edges) return ReadBlock<4>(database, at.ix, at.iy, rows);
    for (int j = 0; j < 4; ++j)
        for (int i = 0; i < 4; ++i)
            rows[j][i] = load_pixel_layer(picture, plane, at.ix + i, at.iy + j);
    return true;
}

uint32_t interpolate_neighborhood(const uint32_t top[2], const uint32_t bottom[2], uint16_t fx, uint16_t fy) {
    return BlendFields<8, 4>({{{top[0], top[1]}, {bottom[0], bottom[1]}}, fx * 2u, fy * 2u});
}

uint32_t interpolate_4x4_neighborhood(const uint32_t* row0, const uint32_t* row1, const uint32_t* row2,
                                      const uint32_t* row3, uint16_t fx, uint16_t fy) {
    const uint32_t* const rows[4] = {row0, row1, row2, row3};
    return CubicFields<8, 4>(rows, fx, fy);
}

uint32_t interpolate_4x4_neighborhood_dyes(const uint32_t* row0, const uint32_t* row1, const uint32_t* row2,
                                           const uint32_t* row3, uint16_t fx, uint16_t fy) {
    const uint32_t* const rows[4] = {row0, row1, row2, row3};
    return CubicFields<10, 3>(rows, fx, fy);
}

uint32_t interpolate_4x4_neighborhood_long(const IPictureDatabase* database, const uint32_t* row0, const uint32_t* row1,
                                           const uint32_t* row2, const uint32_t* row3, uint16_t fx, uint16_t fy) {
    const uint32_t* const rows[4] = {row0, row1, row2, row3};
    const double value =
        Cubic<double>(fx, fy, [&](int j, int i) { return static_cast<double>(static_cast<int32_t>(rows[j][i])); });
    return static_cast<uint32_t>(RoundHalfUp(std::max(database->GetMinVal(), std::min(value, database->GetMaxVal()))));
}

uint32_t interpolate_4x4_neighborhood_float(const IPictureDatabase* database, const uint32_t* row0,
                                            const uint32_t* row1, const uint32_t* row2, const uint32_t* row3,
                                            uint16_t fx, uint16_t fy) {
    const uint32_t* const rows[4] = {row0, row1, row2, row3};
    const auto value = static_cast<float>(
        Cubic<double>(fx, fy, [&](int j, int i) { return static_cast<double>(std::bit_cast<float>(rows[j][i])); }));
    return std::bit_cast<uint32_t>(std::max(static_cast<float>(database->GetMinVal()),
                                            std::min(value, static_cast<float>(database->GetMaxVal()))));
}
