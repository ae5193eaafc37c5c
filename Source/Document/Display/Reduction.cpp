/*
 * Averages blocks of a tile's pixels and mask for views that are zoomed out, and rescales the
 * sampling to match. reduction_at picks the size of the blocks. reduce_tile then finds the rows of
 * blocks it needs, replaces pixels that would tint their neighbours, and takes the averages from
 * the tile that keeps them or makes them in scratch. Both scratch tiles are shared by all calls,
 * so a result that lies in them lasts until the next reduction or until release_reduction_buffers.
 */
#include "Source/Document/Display/Reduction.h"

#include <algorithm>
#include <array>
#include <cstring>
#include <utility>

#include "RIPLib/Source/PicDB/TileManager.h"
#include "RIPLib/Source/Raster/EachProcessor.h"
#include "RIPLib/Source/Raster/RasterLibrary.h"
#include "Source/Core/Rectangles.h"
#include "Source/Document/Display/TileRasteriser.h"
#include "Source/Document/DocumentHooks.h"
#include "Source/Document/PictureCreation.h"

namespace {

// The tiles stay borrowed between calls. The destructor gives nothing back;
// release_reduction_buffers does.
CBufferGuard buffers;

// By the whole part of the inverse zoom; all of them divide a tile's side.
constexpr std::array<uint8_t, 17> zoomVals = {0, 0, 2, 3, 4, 5, 6, 6, 8, 8, 10, 10, 12, 12, 12, 12, 16};

// The loops over all pixels of a tile.
#define HOT [[gnu::optimize("O3"), gnu::flatten]] EACH_PROCESSOR

// Sums over the rows of a line of blocks, column by column, and then over the columns of each block.
struct Sums {
    // The sums of a row take up to a whole stride of entries, so no stride may be longer than
    // this.
    static constexpr int kLongestRow = 240;
    using Row = std::array<uint32_t, kLongestRow>;

    alignas(64) Row red, green, blue, clear;
};
constexpr Sums::Row Sums::*kChannels[] = {&Sums::red, &Sums::green, &Sums::blue, &Sums::clear};

// Each pixel counts by its opacity, so that clear ones do not tint what they are averaged with. `tops` are the bits
// that tell it: none on the canvas.
template <int kRows>
HOT void add_rows(Sums& __restrict s, const uint32_t* __restrict p, ptrdiff_t stride, int count, uint32_t tops) {
    for (ptrdiff_t x = 0; x < count; ++x) {
        uint32_t red = 0, green = 0, blue = 0, clear = 0;
#pragma GCC unroll 16
        for (int i = 0; i < kRows; ++i) {
            // With `tops` at 0 the weight is 255 for all pixels, so the top byte has no say.
            const uint32_t pixel = p[i * stride + x], weight = 255 - ((pixel & tops) >> 24);
            // Red and blue share one multiplication: blue times weight is at most 255 * 255 =
            // 65025, which never carries into red's half.
            const uint32_t red_and_blue = (pixel & 0xFF00FF) * weight;
            red += red_and_blue >> 16;
            // Green stays 8 bits up until the end. Sixteen rows of it come to at most 65280 * 255
            // * 16, which still fits 32 bits.
            green += (pixel & 0xFF00) * weight;
            blue += red_and_blue & 0xFFFF;
            clear += pixel >> 24;
        }
        s.red[x] = red, s.green[x] = green >> 8, s.blue[x] = blue, s.clear[x] = clear;
    }
}

template <int F>
HOT void gather_blocks(const Sums::Row& sums, Sums::Row& __restrict totals, int blocks) {
    for (ptrdiff_t x = 0; x < blocks; ++x) {
        uint32_t total = 0;
        for (ptrdiff_t i = 0; i < F; ++i)
            total += sums[F * x + i];
        totals[x] = total;
    }
}

// The middle of three columns counts in both pairs.
HOT void gather_pairs(const Sums::Row& sums, Sums::Row& __restrict totals, int blocks) {
    // Columns of 10, 20 and 60 give the sums 30 and 80.
    for (ptrdiff_t x = 0; x < blocks; ++x) {
        totals[2 * x] = sums[3 * x] + sums[3 * x + 1];
        totals[2 * x + 1] = sums[3 * x + 1] + sums[3 * x + 2];
    }
}

// Whole quotients of sums below 2^24: a float holds them, and never rounds up to the next whole number.
[[gnu::always_inline]] inline uint32_t quotient(uint32_t sum, float by) {
    // The largest sum comes from 16 by 16 pixels: 255 * 255 * 256 = 16646400, just below 2^24 =
    // 16777216.
    return static_cast<uint32_t>(static_cast<int32_t>(static_cast<float>(static_cast<int32_t>(sum)) / by));
}
HOT void divide_blocks(const Sums& s, uint32_t* __restrict out, int blocks, uint32_t pixels, uint32_t tops) {
    const auto all = static_cast<float>(pixels);
    const uint32_t cleared = tops ? ~0u : 0;
    for (ptrdiff_t x = 0; x < blocks; ++x) {
        // The weights of a block add up to this. Of 2 by 2 pixels let one be opaque with a red of
        // 200 and three be clear: the weight is 1020 - 765 = 255, the red sum 51000, and the mean
        // red stays 200, with a top byte of 765 / 4 = 191. When all are clear, `nothing` is 1 and
        // keeps the division from having 0 below the line.
        const uint32_t weight = 255 * pixels - (s.clear[x] & cleared), nothing = weight == 0;
        const auto by = static_cast<float>(static_cast<int32_t>(weight | nothing));
        const uint32_t mean = quotient(s.clear[x], all) << 24 | quotient(s.red[x], by) << 16 |
                              quotient(s.green[x], by) << 8 | quotient(s.blue[x], by);
        out[x] = mean | (0 - nothing); // all bits set is clear
    }
}

template <int F>
void reduce_rows(const Sampling& s, uint32_t* out, int first, int last, int columns, uint32_t tops) {
    Sums sums, totals;
    for (int row = first; row < last; ++row) {
        const uint32_t* from = s.pixels + static_cast<ptrdiff_t>(row) * F * s.stride;
        add_rows<F>(sums, from, s.stride, columns * F, tops);
        if (row + 1 < last) prefetch_pixels(from + F * s.stride, F * s.stride);
        for (const auto channel : kChannels)
            gather_blocks<F>(sums.*channel, totals.*channel, columns);
        // Rows are placed by their number within the tile, not from `first`, so kept averages can
        // be added to piece by piece.
        divide_blocks(totals, out + static_cast<ptrdiff_t>(row) * (s.stride / F), columns, F * F, tops);
    }
}

template <int kRows>
HOT void add_mask_rows(Sums::Row& __restrict sums, const uint8_t* __restrict p, ptrdiff_t pitch, int count) {
    for (ptrdiff_t x = 0; x < count; ++x) {
        uint32_t sum = 0;
#pragma GCC unroll 16
        for (int i = 0; i < kRows; ++i)
            sum += p[i * pitch + x];
        sums[x] = sum;
    }
}

template <int F>
void reduce_mask(const Sampling& s, uint8_t* out, int first, int last, int columns) {
    // A mask has four bytes of pitch for each pixel of the stride. Dividing both by the same size
    // keeps that so after the reduction.
    const int pitch = 4 * s.stride;
    Sums::Row sums, totals;
    for (int row = first; row < last; ++row) {
        add_mask_rows<F>(sums, s.mask + static_cast<ptrdiff_t>(row) * F * pitch, pitch, columns * F);
        gather_blocks<F>(sums, totals, columns);
        std::transform(totals.begin(), totals.begin() + columns, out + static_cast<ptrdiff_t>(row) * (pitch / F),
                       [](uint32_t total) { return static_cast<uint8_t>(total / (F * F)); });
    }
}

uint8_t a2x2(const uint8_t* p, int pitch) { return static_cast<uint8_t>((p[0] + p[1] + p[pitch] + p[pitch + 1]) >> 2); }

// The middle of each 3 by 3 block counts in all four pixels.
void reduce_rows_to_two_thirds(const Sampling& s, uint32_t* out, int first, int last, int columns, uint32_t tops) {
    const int stride = 2 * s.stride / 3;
    Sums sums, totals;
    for (int block = first; block < last; ++block) {
        // The first row of the result takes source rows 0 and 1 of the block, the second takes
        // rows 1 and 2. With pairs of columns each mean is of 2 by 2 pixels, hence the division by
        // 4.
        for (int i = 0; i < 2; ++i) {
            const uint32_t* from = s.pixels + static_cast<ptrdiff_t>(3 * block + i) * s.stride;
            uint32_t* to = out + static_cast<ptrdiff_t>(2 * block + i) * stride;
            add_rows<2>(sums, from, s.stride, 3 * columns, tops);
            if (i == 0 && block + 1 < last) prefetch_pixels(from + 3 * s.stride, 3 * s.stride);
            for (const auto channel : kChannels)
                gather_pairs(sums.*channel, totals.*channel, columns);
            divide_blocks(totals, to, 2 * columns, 4, tops);
        }
    }
}

void reduce_mask_to_two_thirds(const Sampling& s, uint8_t* out, int first, int last, int columns) {
    const int pitch = 4 * s.stride;
    for (int row = 2 * first; row < 2 * last; ++row) {
        // Row 3 of the result starts at source row 3 / 2 * 3 + 3 % 2 = 4, and a2x2 adds row 5.
        const uint8_t* from = s.mask + static_cast<ptrdiff_t>(row / 2 * 3 + row % 2) * pitch;
        uint8_t* to = out + static_cast<ptrdiff_t>(row) * (2 * pitch / 3);
        for (int x = 0; x < 2 * columns; ++x)
            to[x] = a2x2(from + x / 2 * 3 + x % 2, pitch);
    }
}

// Calls fn with the size of the blocks as a constant.
template <typename Function>
void with_block(int size, Function fn) {
    // A size that is not listed calls nothing and leaves the output as it was. So all sizes above
    // 1 in zoomVals have to be in the list.
    const auto choose = [&]<int... F>(std::integer_sequence<int, F...>) {
        ((size == F ? fn(std::integral_constant<int, F>()) : void()), ...);
    };
    choose(std::integer_sequence<int, 2, 3, 4, 5, 6, 8, 10, 12, 16>());
}

void reduce_pixels(const Sampling& s, const Reduction& by, uint32_t* out, int first, int last, int columns,
                   uint32_t tops) {
    if (by.two_thirds)
        reduce_rows_to_two_thirds(s, out, first, last, columns, tops);
    else
        with_block(by.block, [&](auto size) { reduce_rows<size()>(s, out, first, last, columns, tops); });
}

void reduce_mask_bytes(const Sampling& s, const Reduction& by, uint8_t* out, int first, int last, int columns) {
    if (by.two_thirds)
        reduce_mask_to_two_thirds(s, out, first, last, columns);
    else
        with_block(by.block, [&](auto size) { reduce_mask<size()>(s, out, first, last, columns); });
}

// The pixels of a tile that count, and the whole blocks that have them.
struct Edges {
    Edges(const Sampling& s, int span) : own(make_rect(s.top >> 16, s.left >> 16, s.bottom >> 16, s.right >> 16)) {
        // With blocks of 4, pixels 5 to 10 belong to blocks that reach from 4 to 12. The stride is
        // the limit, so that nothing passes the end of a row.
        const auto up = [&](int value) { return std::min((value + span - 1) / span * span, s.stride); };
        blocks = make_rect(own.top - own.top % span, own.left - own.left % span, up(own.bottom), up(own.right));
    }
    // An empty area has no last pixel to go on with, so it counts as whole.
    bool AreWhole() const { return EmptyRect(&own) || EqualRect(&own, &blocks); }

    Rect own, blocks;
};

// The page and a layer may end within a block. Their last pixels go on to the end of that, or others would show in the
// mean.
void continue_edges(uint32_t* cells, int stride, const Edges& edges) {
    if (edges.AreWhole()) return;
    const Rect &own = edges.own, &blocks = edges.blocks;
    const auto row = [&](int y) { return cells + ptrdiff_t{y} * stride; };
    // If pixels end at 10 and their block at 12, then 10 and 11 become copies of 9.
    for (int y = own.top; y < own.bottom; ++y) {
        std::fill(row(y) + blocks.left, row(y) + own.left, row(y)[own.left]);
        std::fill(row(y) + own.right, row(y) + blocks.right, row(y)[own.right - 1]);
    }
    // This comes after the sides are filled: the rows copied are complete ones, which fills the
    // corners too.
    for (int y = blocks.top; y < blocks.bottom; ++y)
        if (const int from = std::clamp<int>(y, own.top, own.bottom - 1); from != y)
            std::copy(row(from) + blocks.left, row(from) + blocks.right, row(y) + blocks.left);
}

// Whether a layer has paint where it ends within a block.
bool is_cut(const Sampling& s, const Edges& edges) {
    if (edges.AreWhole()) return false;
    const Rect& own = edges.own;
    // Looking at the rim is enough, as its pixels are the ones that continue_edges repeats.
    const auto shows = [&](int x, int y) { return s.pixels[ptrdiff_t{y} * s.stride + x] >> 24 < 255; };
    for (int y = own.top; y < own.bottom; ++y)
        if (shows(own.left, y) || shows(own.right - 1, y)) return true;
    for (int x = own.left; x < own.right; ++x)
        if (shows(x, own.top) || shows(x, own.bottom - 1)) return true;
    return false;
}

// Makes what a tile does not have yet of these rows.
void complete_blocks(KeptBlocks& kept, const Sampling& s, const Reduction& by, int first, int last, uint32_t tops) {
    // Equal ends mean that nothing is kept. Otherwise the kept rows stay one stretch without gaps:
    // if 4 to 8 are there and 2 to 10 are wanted, 2 and 3 are made before and 8 and 9 after. If 2
    // to 4 are there and 6 to 8 are wanted, 4 and 5 are made as well. When all is there, both
    // ranges are empty and no pixel is read, so the pixels may be null.
    if (kept.first == kept.last) kept.first = kept.last = static_cast<int16_t>(first);
    const int columns = s.stride / by.span();
    reduce_pixels(s, by, kept.cells, first, kept.first, columns, tops);
    reduce_pixels(s, by, kept.cells, kept.last, last, columns, tops);
    kept.first = static_cast<int16_t>(std::min<int>(kept.first, first));
    kept.last = static_cast<int16_t>(std::max<int>(kept.last, last));
}

// Rows and columns of a tile, from its left edge.
struct Part {
    int top, bottom, width;
};

// A row equals itself moved by one byte just when all its bytes are alike, and the first bytes
// compare the rows with each other. The part needs at least one row and one column.
bool is_even(const Sampling& s, const Part& part) {
    const uint8_t* row = s.mask + static_cast<ptrdiff_t>(part.top) * 4 * s.stride;
    const uint8_t value = *row;
    for (int y = part.top; y < part.bottom; ++y, row += 4 * s.stride)
        if (row[0] != value || std::memcmp(row, row + 1, static_cast<size_t>(part.width) - 1) != 0) return false;
    return true;
}

// The same pixels, as clear as the mask makes them.
HOT void apply_mask(const Sampling& s, const Part& part, uint32_t* __restrict out) {
    // Works like mask_pixels on unreduced tiles: the opacity is multiplied by the mask and divided
    // by 256. The result keeps the place and the stride of the source.
    for (int y = part.top; y < part.bottom; ++y) {
        const uint32_t* __restrict from = s.pixels + static_cast<ptrdiff_t>(y) * s.stride;
        const uint8_t* __restrict mask = s.mask + static_cast<ptrdiff_t>(y) * 4 * s.stride;
        uint32_t* __restrict to = out + static_cast<ptrdiff_t>(y) * s.stride;
        for (ptrdiff_t x = 0; x < part.width; ++x)
            to[x] = (from[x] & 0xFFFFFF) | (255 - (mask[x] * (255 - (from[x] >> 24)) >> 8)) << 24;
    }
}

// Blocks mix their pixels. What a mask hides, or what lies beyond an edge, must not tint what shows beside it.
void leave_out_hidden(Sampling& s, const Part& read, int span, bool opaque) {
    const Edges edges(s, span);
    const bool cut = !opaque && is_cut(s, edges);
    auto* const changed = reinterpret_cast<uint32_t*>(buffers.MaskBytes());
    // An even mask weakens all pixels alike and does not change their share in a mean, so it may
    // be averaged apart from them. Others have to go into the pixels before these are mixed, and
    // are then done with.
    if (s.mask && !is_even(s, read)) {
        apply_mask(s, read, changed);
        s.pixels = changed;
        s.mask = nullptr;
    } else if (cut) { // a layer's tile may have paint beyond the page
        const ptrdiff_t from = ptrdiff_t{read.top} * s.stride, to = ptrdiff_t{read.bottom} * s.stride;
        std::copy(s.pixels + from, s.pixels + to, changed + from);
        s.pixels = changed;
    }
    if (cut) continue_edges(changed, s.stride, edges);
    ITile* tile = s.keeper.tile;
    // The canvas can have its edge continued in its own tile, so the pixels stay the given ones
    // and their averages can be kept.
    if (opaque && tile && s.pixels == tile->GetData()) continue_edges(tile->GetData(), s.stride, edges);
}

// What a tile keeps of these pixels. Null when there is no room for it.
KeptBlocks* blocks_kept(const BlockKeeper& keeper, const Reduction& by, int side, bool opaque) {
    // Numbers start at 1, as number_of_contents uses 0 for unknown.
    static uint64_t latest = 0;
    if (!keeper.tile) return nullptr;
    // Blocks of 3 and the reduction of 3 by 3 to 2 by 2 have the same span; the second term tells
    // them apart, as 12 and 14. The distances in `before` are below the span, at most 15, so each
    // has room in its four bits of the key.
    const int kind = 4 * by.span() + 2 * by.two_thirds + opaque;
    KeptBlocks* kept = keep_blocks(keeper.tile, kind << 8 | keeper.before.v << 4 | keeper.before.h, side);
    if (!kept) return nullptr;
    const bool alone = keeper.before.v == 0 && keeper.before.h == 0;
    // Stores the new digest and compares the old one in a single step. Averages that begin with
    // the tile itself have no share of its neighbours, and need no digest.
    if (!alone && std::exchange(kept->beside, keeper.beside) != keeper.beside) kept->Outdate();
    // Averages that start anew get a new number, by which the digests of neighbouring tiles notice
    // the change.
    if (kept->first == kept->last) kept->number = ++latest;
    return kept;
}

} // namespace

uint64_t number_of_contents(const ITile& tile) {
    // A locked tile counts as changing, even when it keeps averages.
    const bool may_change = tile.GetFlag(kTileLocked) || tile.blocks.first == tile.blocks.last;
    return may_change ? 0 : tile.blocks.number;
}

Reduction reduction_at(Fixed zoom) {
    // Leaving here for a zoom of 0 also keeps the next line from dividing by it.
    if (!document_hooks.settings().averages || zoom <= 0) return {};
    // The inverse is 16.16 as well: a zoom of 0x8000, one half, gives 0x20000.
    const int64_t inverse = (int64_t{1} << 32) / zoom;
    constexpr int64_t kTwoThirds = 0x18000 - 1; // the zoom may have been rounded up
    // Two thirds is rounded up to 0xAAAB, whose inverse comes out as 0x17FFF instead of 0x18000.
    // From there to just below 2, three pixels become two.
    if (inverse >= kTwoThirds && inverse < 0x20000) return {1, true};
    // An inverse of 7.5 takes blocks of 6, and anything above 16 takes 16. Below one and a half
    // the table has 0, which becomes 1: no reduction.
    return {std::max<int>(1, zoomVals[std::min<int64_t>(inverse >> 16, 16)]), false};
}

bool reduce_tile(Sampling& s, const Reduction& by, int width, int height, bool opaque) {
    if (!buffers.CreateBuffers()) return false;

    // The rows and columns that the area reaches, in blocks.
    const int64_t across = int64_t{s.b} * (width - 1), down = int64_t{s.d} * (height - 1);
    // The smallest and largest y lie at corners of the area, whichever way the view is turned.
    // Sums are 64 bits wide, as the corners may be far outside the tile.
    const int64_t top = s.y + std::min<int64_t>(0, across) + std::min<int64_t>(0, down);
    const int64_t bottom = s.y + std::max<int64_t>(0, across) + std::max<int64_t>(0, down);
    const int span = by.span(), side = s.stride / span;
    const auto block_of = [&](int64_t y) {
        return static_cast<int>(std::clamp<int64_t>((y >> 16) / span, 0, s.stride / span - 1));
    };
    // A last block that is only partly filled counts too.
    const int blocks_down = static_cast<int>(((int64_t{s.bottom} >> 16) + span - 1) / span);
    // One more on both sides: dividing the positions may carry them over an edge.
    const int first = std::max(block_of(std::max<int64_t>(top, 0)) - 1, 0);
    // `last` is exclusive, so 2 is one for that and one for the margin. If the area ends in block
    // 9, blocks up to 10 are made.
    const int last = std::min(block_of(std::max<int64_t>(bottom, 0)) + 2, blocks_down);
    const int columns = std::min(side, static_cast<int>(((int64_t{s.right} >> 16) + span - 1) / span));

    const uint32_t tops = opaque ? 0 : 0xFF000000;
    const int stride = by.two_thirds ? 2 * s.stride / 3 : s.stride / by.block;
    const Part read{first * span, last * span, columns * span};
    // The comparison with this tells later whether leave_out_hidden put other pixels in place.
    const uint32_t* const given = s.pixels;
    if (given)
        leave_out_hidden(s, read, span, opaque);
    else if (!Edges(s, span).AreWhole())
        return false;
    // Averages of masked or continued copies are not those of the tile, so they go to scratch and
    // are not kept.
    KeptBlocks* kept = s.pixels == given ? blocks_kept(s.keeper, by, stride, opaque) : nullptr;
    // Without pixels the kept rows have to cover all that is wanted. Nothing in the sampling has
    // changed up to here, so the caller can try again with pixels.
    if (!given && (!kept || kept->first == kept->last || kept->first > first || kept->last < last)) return false;
    if (kept) {
        complete_blocks(*kept, s, by, first, last, tops);
        s.pixels = kept->cells;
    } else {
        reduce_pixels(s, by, buffers.Pixels(), first, last, columns, tops);
        s.pixels = buffers.Pixels();
    }
    // This must follow the pixels: leave_out_hidden may have put its copy of them in the same
    // buffer that the mask now overwrites.
    if (s.mask) {
        reduce_mask_bytes(s, by, buffers.MaskBytes(), first, last, columns);
        s.mask = buffers.MaskBytes();
    }
    s.stride = stride;
    // Steps, position and limits shrink together, so the caller goes on as with a smaller tile.
    // With blocks of 4 a step of 4.0 becomes 1.0.
    for (Fixed* value : {&s.a, &s.b, &s.c, &s.d, &s.x, &s.y, &s.left, &s.top, &s.right, &s.bottom})
        *value = static_cast<Fixed>(by.Reduced(*value));
    return true;
}

void release_reduction_buffers() { buffers.DestroyBuffers(); }

void adjust_rect_for_areaav(Rect& r, Fixed zoom) {
    const int span = reduction_at(zoom).span();
    // With blocks of 4, a rectangle from 5 to 10 grows to 4 to 12, so that no block is redrawn in
    // part.
    const auto down = [&](int value) { return static_cast<int16_t>(value - value % span); };
    const auto up = [&](int value) { return static_cast<int16_t>((value + span - 1) / span * span); };
    r = {down(r.top), down(r.left), up(r.bottom), up(r.right)};
}

bool CBufferGuard::CreateBuffers() {
    // Tiles already held are kept. If just one can be had, it stays too, and the next call asks
    // for the other.
    for (ITile*& tile : tiles)
        if (!tile) tile = RIP_grab_tile();
    return tiles[0] && tiles[1];
}

void CBufferGuard::DestroyBuffers() {
    // Setting them to null lets a second call do nothing, and CreateBuffers borrow anew.
    for (ITile*& tile : tiles)
        if (tile) RIP_ungrab_tile(std::exchange(tile, nullptr));
}

uint32_t* CBufferGuard::Pixels() const { return tiles[0]->GetData(); }
uint8_t* CBufferGuard::MaskBytes() const { return reinterpret_cast<uint8_t*>(tiles[1]->GetData()); }
