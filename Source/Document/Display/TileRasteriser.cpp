/*
 * Draws tiles of the canvas, its layers and their masks into a band of the window. RasterizeTile
 * turns the view into steps through the tile, may have the tile reduced, and corrects the starting
 * position. For each row DetermineRotatedPixelExtents then finds the pixels that lie within the
 * tile, so the loops that copy, combine or light them need no checks of their own.
 * RasterizeMaskTile goes the same way without a reduction. soften_page_edge works on a band that
 * already has its colours, and show_reduced_unevenly fills one from pixels reduced beforehand.
 */
#include "Source/Document/Display/TileRasteriser.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <vector>

#include "Frameworks/Renderer/Emap.h"
#include "Frameworks/Renderer/Renderer.h"
#include "Platform/Basics/Rounding.h"
#include "Platform/Drawing/Regions.h"
#include "RIPLib/Source/BrushEngine/EngineMath.h"
#include "RIPLib/Source/Raster/EachProcessor.h"
#include "Source/Document/Compositing/LayerCombine.h"
#include "Source/Document/Display/LevelTables.h"
#include "Source/Document/Display/Reduction.h"
#include "Source/Document/DocumentHooks.h"

namespace {

// Reads count source pixels along a row of the window.
template <typename Value>
void gather(const Value* source, int pitch, const RowExtent& e, Fixed dx, Fixed dy, Value* out) {
    // The positions are not checked here: the extent must come from DetermineRotatedPixelExtents
    // for the area that may be read. Upright rows find their source row once, and at full size
    // they are merely copied.
    const int32_t count = e.count;
    Fixed x = e.x, y = e.y;
    if (dy == 0) {
        const Value* row = source + static_cast<ptrdiff_t>(y >> 16) * pitch;
        if (dx == kFixedOne) {
            std::copy_n(row + (x >> 16), e.count, out);
            return;
        }
#pragma GCC unroll 4
        for (int32_t i = 0; i < count; ++i, x += dx)
            out[i] = row[x >> 16];
        return;
    }
#pragma GCC unroll 4
    for (int32_t i = 0; i < count; ++i, x += dx, y += dy)
        out[i] = source[static_cast<ptrdiff_t>(y >> 16) * pitch + (x >> 16)];
}

// A pixel and the next one in the row, which lies in the upper half.
using PixelPair = uint64_t;
constexpr PixelPair pair_of(uint32_t left, uint32_t right) { return left | PixelPair{right} << 32; }

// The pixels around a place, and how far it lies from the first towards the others, in 256ths.
struct Neighbours {
    PixelPair top, bottom;
    uint32_t across, down;

    // Four equal pixels: the rows are the same, and so are the two halves of one row.
    bool IsFlat() const { return top == bottom && static_cast<uint32_t>(top) == top >> 32; }
    // Compares just the top bytes, first between the rows in both columns, then between the
    // columns of the top row.
    bool IsEvenlyClear() const {
        return (((top ^ bottom) & 0xFF000000FF000000) | ((top >> 24 ^ top >> 56) & 255)) == 0;
    }
    uint32_t Mean() const {
        using Bytes [[gnu::vector_size(8)]] = uint8_t;
        using Words [[gnu::vector_size(16)]] = uint16_t; // all bytes of both columns
        const auto words = [](PixelPair pixels) {
            return __builtin_convertvector(std::bit_cast<Bytes>(pixels), Words);
        };
        // Differences may be negative and wrap around in 16 bits, but the sum comes out right, as
        // it is at most 255 * 256 + 128 = 65408. From 200 to 100 with a part of 64: 51200 - 6400 +
        // 128 = 44928, which gives 175.
        const auto between = [](Words from, Words to, uint32_t part) {
            return ((from << 8) + (to - from) * static_cast<uint16_t>(part) + 128) >> 8;
        };
        const Words columns = between(words(top), words(bottom), down);
        // The shuffle swaps the columns, so the lower four words go from the left one to the right
        // one. The upper four go the other way and are dropped by the cast.
        const Words mean = between(columns, __builtin_shuffle(columns, Words{4, 5, 6, 7, 0, 1, 2, 3}), across);
        return static_cast<uint32_t>(std::bit_cast<PixelPair>(__builtin_convertvector(mean, Bytes)));
    }
};

// At the rim of what may be read the last pixels repeat.
template <typename Value>
Neighbours around(const Value* source, ptrdiff_t pitch, const Sampling& s, Fixed x, Fixed y) {
    const auto pixel = [](Fixed at, Fixed low, Fixed high) {
        return static_cast<ptrdiff_t>(std::clamp(at >> 16, low >> 16, (high - 1) >> 16));
    };
    // The middle of a pixel lies at its half. Place 5.5 becomes 5.0 and shows pixel 5 alone; 5.25
    // becomes 4.75 and mixes pixels 4 and 5 with 192 of 256 parts for the latter.
    x -= kFixedOne / 2, y -= kFixedOne / 2;
    const ptrdiff_t left = pixel(x, s.left, s.right), right = pixel(x + kFixedOne, s.left, s.right);
    const Value *top = source + pixel(y, s.top, s.bottom) * pitch,
                *bottom = source + pixel(y + kFixedOne, s.top, s.bottom) * pitch;
    return {pair_of(top[left], top[right]), pair_of(bottom[left], bottom[right]), static_cast<uint32_t>(x) >> 8 & 255,
            static_cast<uint32_t>(y) >> 8 & 255};
}

// Colours count by their opacity.
uint32_t mean_paint(const Neighbours& n) {
    // The four shares add up to 256 * 256 = 65536. Halfway between an opaque red of 200 and a
    // clear pixel, the cover is 255 * 32768. The red stays 200, as the clear pixel has no weight,
    // and the opacity is rounded to 128, a top byte of 127.
    const uint32_t left = 256 - n.across, top = 256 - n.down;
    const std::pair<uint64_t, uint32_t> shares[] = {{n.top, left * top},
                                                    {n.top >> 32, n.across * top},
                                                    {n.bottom, left * n.down},
                                                    {n.bottom >> 32, n.across * n.down}};
    uint64_t red = 0, green = 0, blue = 0, cover = 0;
    for (const auto& [pixel, share] : shares) {
        const uint64_t weight = (255 - (pixel >> 24 & 255)) * share;
        red += (pixel >> 16 & 255) * weight;
        green += (pixel >> 8 & 255) * weight;
        blue += (pixel & 255) * weight;
        cover += weight;
    }
    // Nothing but clear pixels: there is no colour to divide, and all bits set is clear.
    if (cover == 0) return ~0u;
    const auto rounded = [](uint64_t sum, uint64_t by) { return static_cast<uint32_t>((sum + by / 2) / by); };
    return (255 - rounded(cover, 0x10000)) << 24 | rounded(red, cover) << 16 | rounded(green, cover) << 8 |
           rounded(blue, cover);
}

// Where the middle of a pixel lies from the middle of the window. Mixed pixels come out alike whatever part of the
// window is drawn, since no rounding depends on where that begins.
class MiddleOfPixel {
public:
    MiddleOfPixel(const COffsetAffine2D& view, int column, int row) {
        Fixed h, v;
        view.Fetch(nullptr, nullptr, nullptr, nullptr, nullptr, nullptr, &h, &v);
        // In halves the middle of a pixel is a whole number. For column 10 and a window whose
        // middle is at 8.0 this is 21 - 16 = 5, or two and a half pixels.
        across = 2 * column + 1 - (h >> 15), down = 2 * row + 1 - (v >> 15);
    }
    // Halved last, so that both products together are rounded just once.
    int64_t Way(Fixed column_step, Fixed row_step) const { return (column_step * across + row_step * down) >> 1; }

private:
    int64_t across, down; // in halves
};

uint32_t mean_of(const Neighbours& n, bool opaque) {
    // Equal pixels are their own mean, which spares even paint the mixing. Weights are needed only
    // where the opacities differ, as equal ones would cancel out.
    if (n.IsFlat()) return static_cast<uint32_t>(n.top);
    return opaque || n.IsEvenlyClear() ? n.Mean() : mean_paint(n);
}

// Turned lines would have steps if each pixel of the window showed only the nearest one.
void gather_mixed(const Sampling& s, const RowExtent& e, bool opaque, uint32_t* out) {
    // Pixels at least this far from the rim can have their four neighbours read without clamping.
    // A place at left + 2.5 reads the pixels left + 2 and left + 3.
    constexpr Fixed kHalf = kFixedOne / 2, kRim = 5 * kHalf;
    const RowExtent inner = DetermineRotatedPixelExtents(
        e.count, e.x, e.y, s.a, s.b, {s.left + kRim, s.top + kRim, s.right - kRim, s.bottom - kRim});
    Fixed x = e.x, y = e.y;
    int32_t i = 0;
    const auto at_rim = [&](int32_t end) {
        for (; i < end; ++i, x += s.a, y += s.b)
            out[i] = mean_of(around(s.pixels, s.stride, s, x, y), opaque);
    };
    // If no pixel is far enough inside, this does the whole row, and the loops that follow find
    // nothing left.
    at_rim(inner.count > 0 ? inner.first : e.count);
    for (const int32_t end = i + inner.count; i < end; ++i, x += s.a, y += s.b) {
        const Fixed column = x - kHalf, row = y - kHalf;
        const uint32_t* p = s.pixels + static_cast<ptrdiff_t>(row >> 16) * s.stride + (column >> 16);
        out[i] = mean_of({pair_of(p[0], p[1]), pair_of(p[s.stride], p[s.stride + 1]),
                          static_cast<uint32_t>(column) >> 8 & 255, static_cast<uint32_t>(row) >> 8 & 255},
                         opaque);
    }
    at_rim(e.count);
}

void gather_row(const Sampling& s, const RowExtent& e, bool smooth, bool opaque, uint32_t* out) {
    if (smooth)
        gather_mixed(s, e, opaque, out);
    else
        gather(s.pixels, s.stride, e, s.a, s.b, out);
}

// Reduced and turned views jump through the tile, where the processor does not foresee them. A reduced one asks for
// the row that it will read a little later.
void prefetch_row(const Sampling& s, const RowExtent& e, int rows_ahead) {
    const int64_t y = e.y + int64_t{s.d} * rows_ahead;
    // Looking ahead may pass the end of the tile, where there is nothing to fetch.
    if (y >= s.top && y < s.bottom)
        prefetch_pixels(s.pixels + (y >> 16) * s.stride + (e.x >> 16), int64_t{s.a} * e.count >> 16);
}

// A turned one first reads all under its part of the window in order; so many mere hints would be dropped.
void prefetch_area(const Sampling& s, int columns, int rows) {
    const auto range = [&](int64_t start, int64_t across, int64_t down, int64_t low, int64_t high) {
        across *= columns, down *= rows;
        // The area's corners give the range: the start plus all negative ways is the least, and
        // the lengths of both ways added to it are the most. It is cut to what may be read.
        const int64_t least = start + std::min<int64_t>(across, 0) + std::min<int64_t>(down, 0);
        return std::pair(std::max(least, low) >> 16, std::min(least + std::abs(across) + std::abs(down), high) >> 16);
    };
    const auto [left, right] = range(s.x, s.a, s.c, s.left, s.right);
    const auto [top, bottom] = range(s.y, s.b, s.d, s.top, s.bottom);
    // Reading through a volatile pointer makes the loads happen although their values are dropped.
    for (int64_t y = top; y < bottom; ++y)
        for (int64_t x = left; x < right; x += kPixelsInCacheLine)
            static_cast<const volatile uint32_t*>(s.pixels)[y * s.stride + x];
}

// Unlike transfer_pixels this works in place, and the top byte of the pixel itself stays.
void transfer_colors(uint32_t* pixels, int32_t count) {
    for (int32_t i = 0; i < count; ++i) {
        const uint32_t p = pixels[i];
        pixels[i] = (p & 0xFF000000) | transfer_table_red[p >> 16 & 255] << 16 |
                    transfer_table_green[p >> 8 & 255] << 8 | transfer_table_blue[p & 255];
    }
}

// A fully opaque pixel under a full mask ends one short of opaque.
void mask_pixels(const Sampling& s, const RowExtent& e, bool smooth, uint32_t* pixels) {
    Fixed x = e.x, y = e.y;
    for (int32_t i = 0; i < e.count; ++i, x += s.a, y += s.b) {
        const uint32_t clear = pixels[i] >> 24;
        // A clear pixel cannot become any clearer, so its mask is not read.
        if (clear == 255) continue;
        // A smooth row mixes the mask from the same places and with the same parts as the pixels,
        // or their edges would not match. A mask byte fills the lowest byte of each neighbour,
        // where Mean leaves its result.
        const uint32_t m = smooth ? around(s.mask, 4 * ptrdiff_t{s.stride}, s, x, y).Mean()
                                  : s.mask[static_cast<ptrdiff_t>(y >> 16) * 4 * s.stride + (x >> 16)];
        pixels[i] = (pixels[i] & 0xFFFFFF) | (255 - (m * (255 - clear) >> 8)) << 24;
    }
}

struct Slopes {
    int32_t x, y; // to the left and the upper neighbour
};

// Reads the depth to the left and above, so the buffer must have a column and a row before the
// first pixel that is lit. The signs differ: x falls towards the right, y rises downwards.
Slopes slopes_at(const uint32_t* p, int stride) {
    const int32_t here = Renderer::stacked_depth(*p);
    return {Renderer::stacked_depth(p[-1]) - here, here - Renderer::stacked_depth(p[-stride])};
}

// What lies under a pixel of the window in a row or column of depths; it may begin and end within pixels.
struct Stretch {
    Fixed from, to;

    int first() const { return from >> 16; }
    // The end is exclusive. A stretch from 2.5 to 4.0 has the pixels 2 and 3, not 4, with shares
    // of a half and a whole.
    int last() const { return (to - 1) >> 16; }
    int64_t Share(int pixel) const { return std::min(to, (pixel + 1) * kFixedOne) - std::max(from, pixel * kFixedOne); }
    // All slopes in it add up to what the depth rises from end to end. step: to the next depth.
    int64_t Rise(const uint32_t* depths, ptrdiff_t step) const {
        // The depth partway through a pixel lies between the one before it and its own. With
        // depths of 10, 14 and 20, the stretch over the last two pixels goes from 10 to 20: a rise
        // of 10, the sum of the slopes 4 and 6. This reads one depth before the first pixel.
        const auto depth_at = [&](int pixel, Fixed way) {
            const int64_t before = Renderer::stacked_depth(depths[(pixel - 1) * step]),
                          here = Renderer::stacked_depth(depths[pixel * step]);
            return before * kFixedOne + (here - before) * way;
        };
        return (depth_at(last(), to - last() * kFixedOne) - depth_at(first(), from - first() * kFixedOne)) >> 8;
    }
};

// Adds the rise along each row and column, weighted by how much of that row or column is covered,
// and divides by the area. The signs are those of slopes_at, so both ways of finding slopes light
// the relief from the same side.
Slopes mean_slopes(const uint32_t* depths, int stride, const Stretch& columns, const Stretch& rows) {
    int64_t across = 0, down = 0;
    for (int row = rows.first(); row <= rows.last(); ++row)
        across -= columns.Rise(depths + ptrdiff_t{row} * stride, 1) * rows.Share(row);
    for (int column = columns.first(); column <= columns.last(); ++column)
        down += rows.Rise(depths + column, stride) * columns.Share(column);
    // Loses 8 bits as Rise does, so the scales cancel. It is not 0, because the stretches are at
    // least a pixel long when the window's pixels are larger than the depth's.
    const int64_t area = int64_t{columns.to - columns.from} * (rows.to - rows.from) >> 8;
    return {static_cast<int32_t>(across / area), static_cast<int32_t>(down / area)};
}

// Shades a row by the slopes under each pixel, as far as the top byte of its depth lets the light in. Flat paint
// repeats its pixels, so the last result is kept.
void light_row(const Sampling& s, const RowExtent& e, const TileSource& source, uint32_t* out) {
    const ReliefLight& light = *source.lighting;
    const CEmap& lighting = light.lights;
    const float relief = lighting.relief();
    const photvecent material = lighting.material();
    const Fixed side = Truncate(std::hypot(s.a, s.b)); // of a pixel of the window
    // Depths can be read for some pixels beyond the tile's own area, so a large pixel at its end
    // still gets the slopes under all of it.
    const Fixed right = s.right + source.beyond.h * kFixedOne, bottom = s.bottom + source.beyond.v * kFixedOne;
    // Where the page ends, at least its last pixel.
    const auto under = [side](Fixed at, Fixed end) {
        return Stretch{std::min(at, end - kFixedOne), std::min(at + side, end)};
    };
    // Level paint never reaches the comparison below, so a steepness of 0 here makes the first one
    // fail, and the empty result is never used.
    int32_t last_gx = -0x10000000, last_gy = -0x10000000, last_steep = 0;
    uint32_t last_color = 0, last_result = 0;
    Fixed x = e.x, y = e.y;
    for (int32_t i = 0; i < e.count; ++i, x += s.a, y += s.b) {
        const uint32_t* p = s.pixels + static_cast<ptrdiff_t>(y >> 16) * s.stride + (x >> 16);
        const uint32_t lets_in = *p >> 24;
        // No light gets in, and the colour in the band stays as it is.
        if (lets_in == 0) continue;
        // When a pixel of the window covers more than one depth, a single slope would make the
        // light flicker between neighbours, so their mean is taken.
        const auto [gx, gy] = side > kFixedOne ? mean_slopes(s.pixels, s.stride, under(x, right), under(y, bottom))
                                               : slopes_at(p, s.stride);
        const uint32_t color = out[i];
        const int steep = Renderer::kWhollyLevel - Renderer::levelled(*p);
        const auto weighted = [&](uint32_t lit) {
            // Multiplying by 257 spreads a byte over 16 bits: 128 becomes 32896 and 255 would
            // become 65535.
            return lets_in == 255 ? lit : mix_colors(color, lit, static_cast<uint16_t>(lets_in * 257));
        };
        // Without a slope the result depends on the colour alone, and OnLevel gives it without a
        // normal.
        if (steep == 0 || (gx == 0 && gy == 0)) {
            out[i] = weighted(light.OnLevel(color));
            continue;
        }
        if (gx != last_gx || gy != last_gy || steep != last_steep || color != last_color) {
            const float fx = static_cast<float>(gx) * relief, fy = static_cast<float>(gy) * relief;
            const float q = 127 * fsqrtrecip(fx * fx + fy * fy + 1, 0.5f, 3.0f);
            const auto slope = [=](float f) {
                // A product of 100 becomes 1600, and one of 200 is cut from 3200 to 2047. The
                // steepness then scales it down: at half of kWhollyLevel, 1600 becomes 800.
                const int64_t whole = std::clamp(int64_t{Truncate(f * q)} * 16, int64_t{-2047}, int64_t{2047});
                return static_cast<int16_t>(whole * steep / Renderer::kWhollyLevel);
            };
            const int16_t normal[2] = {slope(fx), slope(fy)};
            const int16_t rgb[3] = {static_cast<int16_t>((color >> 16 & 255) * 16),
                                    static_cast<int16_t>((color >> 8 & 255) * 16),
                                    static_cast<int16_t>((color & 255) * 16)};
            last_result = lighting.xrender_shade(normal, material, rgb);
            last_gx = gx, last_gy = gy, last_steep = steep, last_color = color;
        }
        out[i] = weighted(last_result);
    }
}

// The pixels of a layer's tile along a row of the window, ready to be combined.
class LayerRow {
public:
    // Keeps a reference to the sampling, which must outlive it and may move on from row to row, as
    // Read takes its positions from the extent. The steps must be final by now, since `upright` is
    // found just once.
    LayerRow(const Sampling& s, uint32_t* scratch, bool transferred, bool smooth)
        : s(s), scratch(scratch), transferred(transferred), smooth(smooth), upright(s.b == 0 && s.c == 0) {}

    // The result is either the tile's own pixels or the scratch row, and lasts until the next
    // call. It is not to be written to, as that might change the layer.
    const uint32_t* Read(const RowExtent& e) {
        const int source_row = e.y >> 16;
        // At full size, with nothing to change, the row in the tile serves as it is and no pixel
        // is copied.
        if (upright && s.a == kFixedOne && !s.mask && !transferred)
            return s.pixels + static_cast<ptrdiff_t>(source_row) * s.stride + (e.x >> 16);
        // Zoomed in, several rows of the window show the same one.
        if (upright && source_row == last_row) return scratch;
        // The scratch row can be used again because an upright view has the same columns and the
        // same first x in all rows that show the tile.
        last_row = source_row;
        gather_row(s, e, smooth, false, scratch);
        if (transferred) transfer_colors(scratch, e.count);
        if (s.mask) mask_pixels(s, e, smooth, scratch);
        return scratch;
    }

private:
    const Sampling& s;
    uint32_t* scratch;
    const bool transferred;
    const bool smooth;
    const bool upright;
    int last_row = -1;
};

// The pixels from the first whose position, moving by step, lies in [low, high), and how many follow there.
struct Run {
    int64_t first, end;
};
// Solves for the steps instead of trying them. From -5 in steps of 2, the range from 0 to 4 is
// entered at step 3, at place 1, and left at step 5, so the run is 3 to 5.
Run run_within(int64_t position, int64_t step, int64_t low, int64_t high) {
    constexpr int64_t kForever = INT32_MAX;
    const auto ceil_div = [](int64_t a, int64_t b) { return (a + b - 1) / b; };
    // Without a step the position is inside for good or not at all. The caller limits the endless
    // run to the pixels it has.
    if (step == 0) return {0, position >= low && position < high ? kForever : 0};
    // Mirrors the axis. For whole numbers, lying in [low, high) is the same as having the negative
    // in [1 - high, 1 - low).
    if (step < 0) return run_within(-position, -step, 1 - high, 1 - low);
    if (position >= high) return {0, 0};
    return {position < low ? ceil_div(low - position, step) : 0, ceil_div(high - position, step)};
}

} // namespace

// Shades all greys on level paint once, so that lighting a row can look them up.
// keeps_level_colors is cleared as soon as one grey comes back changed.
ReliefLight::ReliefLight(const CEmap& lights) : lights(lights) {
    constexpr int16_t kUpright[2] = {};
    for (uint32_t grey = 0; grey < level.size(); ++grey) {
        const auto value = static_cast<int16_t>(grey * 16);
        const int16_t rgb[3] = {value, value, value};
        level[grey] = lights.xrender_shade(kUpright, lights.material(), rgb);
        keeps_level_colors &= level[grey] == grey * 0x010101;
    }
}

bool is_smooth_when_turned(const COffsetAffine2D& view, Fixed zoom) {
    Fixed a, b;
    view.Fetch(&a, &b, nullptr, nullptr);
    // Views that are upright or turned by quarters have a or b at 0, and their pixels line up with
    // the window's. Zoomed in, single pixels are meant to be seen.
    return a != 0 && b != 0 && zoom <= kFixedOne && document_hooks.settings().averages;
}

void soften_page_edge(const COffsetAffine2D& view, const Rect& page, const DisplayBand& band, uint32_t around) {
    Fixed a, b, c, d, h, v;
    view.Fetch(&a, &b, &c, &d, &h, &v);
    const double step = std::hypot(a, b); // a pixel of the window, in the picture
    // The soft rim is one pixel of the window wide, measured in the picture. At a step of 2.0 it
    // covers two of the picture's pixels.
    const auto inset = static_cast<Fixed>(step);
    const Fixed right = page.right * kFixedOne, bottom = page.bottom * kFixedOne;
    const SourceArea inner{inset, inset, right - inset, bottom - inset};
    // The steps through reduced tiles are rounded, and may come out a little beyond the edge.
    const Fixed beyond = inset / 8;
    const SourceArea all{-beyond, -beyond, right + beyond, bottom + beyond};
    const int width = RectWidthOf(band.rect);
    for (int row = band.rect.top; row < band.rect.bottom; ++row) {
        // Positions are counted from the middle of the window, so the rim comes out the same
        // whichever band is drawn.
        const MiddleOfPixel from(view, band.rect.left, row);
        const int64_t left = h + from.Way(a, c), top = v + from.Way(b, d);
        const RowExtent edge = DetermineRotatedPixelExtents(width, left, top, a, b, all);
        const RowExtent whole = DetermineRotatedPixelExtents(width, left, top, a, b, inner);
        uint32_t* out = band.pixels + static_cast<ptrdiff_t>(row - band.rect.top) * width;
        Fixed x = edge.x, y = edge.y;
        for (int i = edge.first; i < edge.first + edge.count; ++i, x += a, y += b) {
            // Jumps over the pixels that lie farther inside than the rim in one go. If they reach
            // the end of the row, there is no rim on that side.
            if (i == whole.first && whole.count > 0) {
                i += whole.count, x += whole.count * a, y += whole.count * b;
                if (i >= edge.first + edge.count) break;
            }
            // The distance to the nearest of the four edges, or 0 a little beyond them. With a
            // step of 2.0 and a distance of 1.0, the weight is 32767, and page and surroundings
            // mix by halves.
            const Fixed inside = std::max(std::min({x, y, right - x, bottom - y}), 0);
            if (inside < inset) out[i] = mix_colors(around, out[i], static_cast<uint16_t>(inside / step * 65535));
        }
    }
}

// A row crosses the area in a single run, which is where the runs of x and y overlap. If x is
// inside for steps 10 to 90 and y for 20 to 200, the run begins at 20 and has 70 pixels. The start
// may lie far outside, hence 64 bits; the position returned is inside and fits a Fixed. An empty
// run gives a count of 0.
RowExtent DetermineRotatedPixelExtents(int32_t pixels, int64_t x, int64_t y, Fixed dx, Fixed dy,
                                       const SourceArea& area) {
    const Run across = run_within(x, dx, area.left, area.right), down = run_within(y, dy, area.top, area.bottom);
    const int64_t first = std::max(across.first, down.first);
    const int64_t end = std::min({across.end, down.end, int64_t{pixels}});
    if (end <= first) return {};
    return {static_cast<int32_t>(first), static_cast<int32_t>(end - first), static_cast<Fixed>(x + first * dx),
            static_cast<Fixed>(y + first * dy)};
}

bool is_reduced_unevenly(const COffsetAffine2D& view, Fixed zoom) {
    // At one half, blocks of 2 fit exactly. At 0.4 the blocks are also of 2, and each pixel of the
    // window covers one and a quarter of them. At two thirds `block` is 1, so that counts as
    // uneven too.
    return zoom < kFixedOne && zoom != kFixedOne / reduction_at(zoom).block && document_hooks.settings().averages &&
           !is_smooth_when_turned(view, zoom);
}

namespace {

// The pixels of the page under one of the window, along one side of it, and how much each counts, in 256ths.
struct Shares {
    // A stretch of up to 7 pixels touches at most 8, which is the room there is for parts.
    static constexpr int kMost = 8; // in the smallest view

    int first = 0, count = 0;
    std::array<uint16_t, kMost> parts{};

    uint32_t Mean(const uint32_t* pixels, ptrdiff_t apart) const {
        // A single pixel has all 256 parts and is its own mean. There must be at least one.
        if (count == 1) return *pixels;
        constexpr uint64_t kBytes = 0x00FF00FF00FF00FF; // one in each of four words
        // A half in each word, for rounding.
        uint64_t sum = 0x0080008000800080;
        for (int i = 0; i < count; ++i) {
            const uint64_t pixel = pixels[i * apart];
            // Spreads the four bytes over four words, the second and the fourth moved up by 24
            // bits. The parts add up to 256, so a word holds at most 255 * 256 + 128 = 65408 and
            // never carries into the next. The last shift by 24 puts the bytes back.
            sum += ((pixel | pixel << 24) & kBytes) * parts[i];
        }
        sum = sum >> 8 & kBytes;
        return static_cast<uint32_t>(sum | sum >> 24);
    }
};

// The mean of whole rows that lie so many bytes apart.
[[gnu::optimize("O3")]] EACH_PROCESSOR void mix_rows(const Shares& rows, const uint8_t* from, ptrdiff_t apart,
                                                     std::vector<uint16_t>& sums, uint8_t* __restrict out) {
    const size_t count = sums.size();
    uint16_t* __restrict sum = sums.data();
    // Starts with a half for rounding. As in Shares::Mean, parts that add up to 256 keep the sums
    // within 16 bits. Going row by row lets the processor add many bytes at once.
    std::fill_n(sum, count, 128);
    for (int row = 0; row < rows.count; ++row, from += apart)
        for (size_t i = 0; i < count; ++i)
            sum[i] += from[i] * rows.parts[row];
    for (size_t i = 0; i < count; ++i)
        out[i] = sum[i] >> 8;
}

Shares shares_under(int64_t middle, Fixed step, int begin, int end) {
    const int64_t half = std::abs(step) / 2;
    // Nothing of the pixel lies over the range, and a count of 0 tells the caller to leave it
    // alone.
    if (middle + half <= int64_t{begin} << 16 || middle - half >= int64_t{end} << 16) return {};
    const Stretch under{static_cast<Fixed>(std::max(middle - half, int64_t{begin} << 16)),
                        static_cast<Fixed>(std::min(middle + half, int64_t{end} << 16))};
    Shares s{.first = under.first(), .count = under.last() - under.first() + 1};
    // The first pixel gets what the others leave, so rounding never keeps the parts from adding up
    // to 256. From 2.5 to 5.0 the pixels 3 and 4 get 102 each, and pixel 2 gets 52. At an edge the
    // stretch is cut, and what remains of it has all the parts.
    s.parts[0] = 256;
    for (int i = 1; i < s.count; ++i) {
        s.parts[i] = static_cast<uint16_t>(under.Share(s.first + i) * 256 / (under.to - under.from));
        s.parts[0] -= s.parts[i];
    }
    return s;
}

} // namespace

// Sides are handled apart, as pages here are upright or turned by quarters: the shares of the
// columns are found once, then each row of the window mixes its source rows into `line`, and
// `line` into its pixels. `pixels` begins at the corner of `part`, which counts in reduced pixels.
void show_reduced_unevenly(const COffsetAffine2D& view, const Rect& page, int block, const uint32_t* pixels,
                           const Rect& part, const DisplayBand& band) {
    Fixed a, b, c, d, h, v;
    view.Fetch(&a, &b, &c, &d, &h, &v);
    const auto shares_at = [&](int column, int row, bool across) {
        const MiddleOfPixel from(view, column, row);
        const int64_t middle = across ? h + from.Way(a, c) : v + from.Way(b, d);
        // One of the two is 0, depending on how the page is turned, so the sum is the step that
        // counts.
        const Fixed step = across ? a + c : b + d;
        // The page is shown when it lies just inside the pixel's corner, so that the last one shows the page's end.
        const int64_t corner = (middle - int64_t{step} * 7 / 16) >> 16;
        if (corner < 0 || corner >= (across ? page.right : page.bottom)) return Shares();
        // Dividing by the block turns the place and the step into those of the reduced pixels.
        return across ? shares_under(middle / block, step / block, part.left, part.right)
                      : shares_under(middle / block, step / block, part.top, part.bottom);
    };
    // The rows of a page that is turned by a quarter run down the window.
    const bool upright = b == 0;
    // `along` leads from one pixel of a line to the next and `apart` from one line to the next. On
    // a turned page a line is a column of the source, and they change places.
    const ptrdiff_t stride = RectWidthOf(part), along = upright ? 1 : stride, apart = upright ? stride : 1;
    const int first = upright ? part.left : part.top, first_line = upright ? part.top : part.left;
    std::vector<Shares> columns;
    for (int column = band.rect.left; column < band.rect.right; ++column)
        columns.push_back(shares_at(column, band.rect.top, upright));

    std::vector<uint32_t> line(upright ? stride : RectHeightOf(part));
    std::vector<uint16_t> sums(4 * line.size());
    uint32_t* out = band.pixels;
    for (int row = band.rect.top; row < band.rect.bottom; ++row, out += columns.size()) {
        const Shares rows = shares_at(band.rect.left, row, !upright);
        // Rows and columns of the window beside the page keep what the band had.
        if (rows.count == 0) continue;
        const uint32_t* from = pixels + (rows.first - first_line) * apart;
        // Upright lines lie in memory in one piece and can be mixed as bytes; the others have to
        // be gathered pixel by pixel.
        if (upright)
            mix_rows(rows, reinterpret_cast<const uint8_t*>(from), 4 * apart, sums,
                     reinterpret_cast<uint8_t*>(line.data()));
        else
            for (size_t i = 0; i < line.size(); ++i)
                line[i] = rows.Mean(from + static_cast<ptrdiff_t>(i) * along, apart);
        for (size_t i = 0; i < columns.size(); ++i)
            if (columns[i].count > 0) out[i] = columns[i].Mean(&line[columns[i].first - first], 1);
    }
}

namespace {

Sampling sampling_of(const COffsetAffine2D& view, const Fixed* position, const TileSource& source) {
    Sampling s{.pixels = source.pixels, .mask = source.mask_bytes, .keeper = source.keeper, .stride = source.stride};
    view.Fetch(&s.a, &s.b, &s.c, &s.d);
    // The position of the part's first pixel, counted from the corner of the tile. The limits are
    // those pixels of the tile that may be read.
    s.x = position[0] - source.rect.left * kFixedOne;
    s.y = position[1] - source.rect.top * kFixedOne;
    s.left = source.local.left * kFixedOne;
    s.top = source.local.top * kFixedOne;
    s.right = source.local.right * kFixedOne;
    s.bottom = source.local.bottom * kFixedOne;
    return s;
}

// Turned pictures are read where the middles of the window's pixels lie. Without a reduction the tile is as it was.
void begin_at_middle(Sampling& s, const COffsetAffine2D& view, const Rect& part, const Fixed* position,
                     const Rect& tile, const Reduction* reduction) {
    // Where the page ends within a reduced pixel, that has something of what lies beyond.
    s.right = std::max(s.right & ~0xFFFF, kFixedOne);
    // At least one pixel stays, so that clamping always has one to go to.
    s.bottom = std::max(s.bottom & ~0xFFFF, kFixedOne);
    // The difference between the position and where the view puts the part's corner is how far the
    // layer is moved. Adding it to the place shown in the middle of the window gives a start that
    // does not depend on the part.
    CFixedPoint2 corner{part.left * kFixedOne, part.top * kFixedOne}, middle;
    view.Transform(corner);
    view.Fetch(nullptr, nullptr, nullptr, nullptr, &middle.x, &middle.y);
    const auto in_tile = [&](int64_t at, int64_t moved, int side) {
        // The way to the tile is taken off at full size and reduced after that. The steps in `s`
        // are reduced already, so the way from the middle is added last.
        at += moved - int64_t{side} * kFixedOne;
        return reduction ? reduction->Reduced(at) : at;
    };
    const MiddleOfPixel from(view, part.left, part.top);
    s.x = static_cast<Fixed>(in_tile(middle.x, int64_t{position[0]} - corner.x, tile.left) + from.Way(s.a, s.c));
    s.y = static_cast<Fixed>(in_tile(middle.y, int64_t{position[1]} - corner.y, tile.top) + from.Way(s.b, s.d));
}

void draw_checkerboard(Sampling s, const Rect& part, const DisplayBand& band) {
    const SourceArea page{s.left, s.top, s.right, s.bottom};
    for (int row = part.top; row < part.bottom; ++row, s.x += s.c, s.y += s.d) {
        const RowExtent e = DetermineRotatedPixelExtents(RectWidthOf(part), s.x, s.y, s.a, s.b, page);
        uint32_t* out =
            band.pixels + static_cast<ptrdiff_t>(row - band.rect.top) * RectWidthOf(band.rect) - band.rect.left;
        for (int column = part.left + e.first; column < part.left + e.first + e.count; ++column)
            out[column] = square_at(column, row);
    }
}

// The steps of a reduced view are rounded. So they are counted from where the tile begins, and its pixels come out
// alike whatever part of the window is drawn. That part is cut down to what shows the tile. For pages that are upright,
// or turned by quarters: then rows of the window run down the tile.
void begin_at_tile(Sampling& s, const Sampling& full, const Reduction& by, Rect& part) {
    const auto cut = [&by](int64_t at, int64_t step, int64_t begin, int64_t end, int64_t reduced_step, int16_t& low,
                           int16_t& high) {
        // Divides and rounds up for ways of both signs. The step must not be 0.
        const auto steps_over = [size = std::abs(step)](int64_t way) {
            return way > 0 ? (way + size - 1) / size : -(-way / size);
        };
        // From 10 in steps of 4 over a tile from 0 to 40, `first` is -2: the tile begins two steps
        // before the part, at 2. `last` is 8, as 38 is the last place inside. The result is the
        // reduced place of 2 and two reduced steps more.
        const int64_t first = steps_over(step > 0 ? begin - at : at - end + 1), from = std::max<int64_t>(first, 0),
                      last = steps_over(step > 0 ? end - at : at - begin + 1);
        // The upper end goes first, because it counts from the old lower end.
        high = static_cast<int16_t>(std::min<int64_t>(high, low + last));
        low = static_cast<int16_t>(low + from);
        return static_cast<Fixed>(by.Reduced(at + first * step) + (from - first) * reduced_step);
    };
    const bool upright = full.b == 0;
    // When upright, x moves along a row and cuts the columns. On a page turned by a quarter it
    // moves from row to row and cuts the rows instead.
    s.x = upright ? cut(full.x, full.a, full.left, full.right, s.a, part.left, part.right)
                  : cut(full.x, full.c, full.left, full.right, s.c, part.top, part.bottom);
    s.y = upright ? cut(full.y, full.d, full.top, full.bottom, s.d, part.top, part.bottom)
                  : cut(full.y, full.b, full.top, full.bottom, s.b, part.left, part.right);
}

} // namespace

// False means that the tile's pixels are needed and nothing was drawn: they were not given, and
// the averages kept did not do. The caller has to come again with them.
bool RasterizeTile(TileMode mode, const COffsetAffine2D& view, const Rect& shown, const Fixed* position,
                   const TileSource& source, const DisplayBand& band, uint32_t* scratch, Fixed zoom) {
    Rect part = shown;
    if (EmptyRect(&part)) return true;
    const bool smooth = is_smooth_when_turned(view, zoom);
    Sampling s = sampling_of(view, position, source);
    if (mode == TileMode::Checkerboard) {
        if (smooth) begin_at_middle(s, view, part, position, source.rect, nullptr);
        draw_checkerboard(s, part, band);
        return true;
    }
    // Nobody has pixels or averages of this tile, so there is nothing to show.
    if (!source.pixels && !source.keeper.tile) return true;

    const Reduction reduction = reduction_at(zoom);
    const bool opaque = mode == TileMode::Copy || mode == TileMode::CopyTransfer;
    // reduce_tile overwrites the sampling, and begin_at_tile needs the steps and limits of the
    // full size.
    const Sampling full = s;
    const bool is_reduced =
        reduction.span() > 1 && reduce_tile(s, reduction, RectWidthOf(part), RectHeightOf(part), opaque);

    if (!s.pixels) return false;

    const bool skips_rows = reduction.span() == 1 && s.b == 0 && s.a > kFixedOne;
    // Larger steps would make it read a growing area for the same number of pixels shown.
    if (reduction.span() == 1 && s.b != 0 && std::abs(s.a) + std::abs(s.b) < 4 * kFixedOne)
        prefetch_area(s, RectWidthOf(part), RectHeightOf(part));

    // Taken before begin_at_middle cuts the limits in `s`. So rows still reach a last pixel that
    // the page fills in part, while mixing there repeats the last whole one.
    const SourceArea readable{s.left, s.top, s.right, s.bottom};
    if (smooth)
        begin_at_middle(s, view, part, position, source.rect, is_reduced ? &reduction : nullptr);
    else if (is_reduced && ((full.b == 0 && full.c == 0) || (full.a == 0 && full.d == 0)))
        begin_at_tile(s, full, reduction, part);
    // Counted here because begin_at_tile may have narrowed the part.
    const int columns = RectWidthOf(part);

    LayerRow layer_row(s, scratch, mode == TileMode::CombineTransfer, smooth);
    const int width = RectWidthOf(band.rect);
    // The position moves on in the loop's head, so rows that miss the tile and are skipped still
    // count.
    for (int row = part.top; row < part.bottom; ++row, s.x += s.c, s.y += s.d) {
        const RowExtent e = DetermineRotatedPixelExtents(columns, s.x, s.y, s.a, s.b, readable);
        if (e.count < 1) continue;
        constexpr int kRowsAhead = 4;
        if (skips_rows) prefetch_row(s, e, kRowsAhead);
        uint32_t* out =
            band.pixels + static_cast<ptrdiff_t>(row - band.rect.top) * width + (part.left - band.rect.left) + e.first;
        switch (mode) {
        case TileMode::Copy:
            gather_row(s, e, smooth, true, out);
            break;
        case TileMode::CopyTransfer:
            gather_row(s, e, smooth, true, out);
            transfer_colors(out, e.count);
            break;
        case TileMode::Combine:
        case TileMode::CombineTransfer:
            // The place is given relative to the page's corner and not to the band's, so it is the
            // same for any band.
            combine_row(out, layer_row.Read(e), e.count, part.left + e.first - band.page.h, row - band.page.v);
            break;
        case TileMode::Lighting:
            // Works on colours that are in the band already, so the picture has to be drawn before
            // its light.
            light_row(s, e, source, out);
            break;
        default:
            break;
        }
    }
    return true;
}

// Shows a mask as grey, combines it like a layer, or tints with a colour where it is full or where
// it is not. The nearest byte is taken at any zoom.
void RasterizeMaskTile(TileMode mode, const COffsetAffine2D& view, const Rect& part, const Fixed* position,
                       const MaskSource& source, const DisplayBand& band, uint32_t* scratch) {
    Fixed a, b, c, d;
    view.Fetch(&a, &b, &c, &d);
    Fixed x = position[0] - source.rect.left * kFixedOne, y = position[1] - source.rect.top * kFixedOne;
    const SourceArea area{source.local.left * kFixedOne, source.local.top * kFixedOne, source.local.right * kFixedOne,
                          source.local.bottom * kFixedOne};
    const int columns = RectWidthOf(part), width = RectWidthOf(band.rect);
    const auto transferred = [&](uint8_t m) {
        return mode == TileMode::MaskGreyTransfer || mode == TileMode::MaskCombineTransfer ? transfer_table_alpha[m]
                                                                                           : m;
    };
    // Adding half of 65536 makes up for dividing by 256 when the mask goes to 255: a full mask at
    // an opacity of 32768 gives exactly 32768.
    const auto weight = [&](uint32_t m) { return static_cast<uint16_t>((m * source.opacity + 32768) >> 8); };

    // A part of negative width has no values, and must not become a huge size.
    std::vector<uint8_t> values(std::max(columns, 0));
    for (int row = part.top; row < part.bottom; ++row, x += c, y += d) {
        const RowExtent e = DetermineRotatedPixelExtents(columns, x, y, a, b, area);
        if (e.count < 1) continue;
        gather(source.bytes, source.pitch, e, a, b, values.data());
        uint32_t* out =
            band.pixels + static_cast<ptrdiff_t>(row - band.rect.top) * width + (part.left - band.rect.left) + e.first;
        for (int32_t i = 0; i < e.count; ++i) {
            const uint32_t m = transferred(values[i]);
            switch (mode) {
            case TileMode::MaskGrey:
            case TileMode::MaskGreyTransfer:
                out[i] = m * 0x010101;
                break;
            case TileMode::MaskCombine:
            case TileMode::MaskCombineTransfer:
                // All four bytes get the value, the top one too, so a mask of 255 makes a clear
                // pixel. The row is only gathered here and combined once it is complete.
                scratch[i] = m * 0x01010101;
                break;
            case TileMode::MaskOutside:
                // The tint grows as the mask falls, so pixels under a full mask need no mixing.
                // For MaskInside it is the other way round, and a mask of 0 leaves the pixel as it
                // is.
                if (m < 255) out[i] = mix_colors(out[i], source.color, weight(255 - m));
                break;
            case TileMode::MaskInside:
                if (m > 0) out[i] = mix_colors(out[i], source.color, weight(m));
                break;
            default:
                break;
            }
        }
        if (mode == TileMode::MaskCombine || mode == TileMode::MaskCombineTransfer)
            combine_row(out, scratch, e.count, part.left + e.first - band.page.h, row - band.page.v);
    }
}
