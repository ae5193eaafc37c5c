/*
 * Softens coverage with running box means, and spreads colours into pixels that have none. The
 * public feathering functions wrap their storage, the top bytes of a pixel plane or a user mask,
 * in a CoveragePlane, so that one engine serves both. feather() clips the rectangle, picks the box
 * and runs passes along rows and columns in place, each working on the result of the one before.
 * The caller's rectangle comes back enlarged to the area worked on. extend_colours is separate: it
 * leaves painted pixels alone and fills the others from ever smaller copies of the picture.
 */
#include "Source/CanvasOps/Engines/Feather.h"

#include "Platform/Drawing/Regions.h"
#include "Source/CanvasOps/Layers/LayerPixels.h"
#include "Source/Core/Rectangles.h"
#include "Source/Dialogs/Progress.h"
#include "Source/Document/Masks/Channels.h"
#include "Source/Document/Picture.h"
#include "Source/Document/PictureCreation.h"
#include "Source/Document/PicturePixels.h"
#include "Source/Selections/SelectionState.h"

#include <numeric>

namespace {

constexpr int16_t kFeathering = 101; // in string list 1
constexpr int kLargestRadius = 127;

// Rows of coverage values. Beyond the extent its edge goes on.
struct CoveragePlane {
    Rect extent;
    std::function<void(int y, int x, int count, uint8_t* out)> get;
    std::function<void(int y, int x, int count, const uint8_t* values)> put;

    // The span asked for has to overlap the extent by at least one pixel, as the ends are filled
    // from values just read. With an extent from 0 to 10, x = -2 and 15 values, out[2] to out[11]
    // are read, out[0] and out[1] repeat out[2], and the last three repeat out[11].
    void Read(int y, int x, std::span<uint8_t> out) const {
        const int first = std::max<int>(x, extent.left), end = std::min<int>(x + std::ssize(out), extent.right);
        get(std::clamp<int>(y, extent.top, extent.bottom - 1), first, end - first, &out[first - x]);
        std::fill(out.begin(), out.begin() + (first - x), out[first - x]);
        std::fill(out.begin() + (end - x), out.end(), out[end - x - 1]);
    }
};

// Means of a box, rounded down, by a product that is exact for every sum of bytes.
struct Box {
    int half, width;
    uint32_t inverse;

    // The inverse is rounded up, which stays exact while 255 * width * width is below 1 << 24,
    // that is, up to a width of 256. For half = 1 it is 5592406: a sum of 765 gives 255 and 764
    // gives 254. The product also fits into 32 bits.
    explicit Box(int half) : half(half), width(2 * half + 1), inverse((1u << 24) / width + 1) {}
    uint8_t Mean(uint32_t sum) const { return static_cast<uint8_t>(sum * inverse >> 24); }
};

class Feathering {
public:
    Feathering(const CoveragePlane& plane, int half, int passes) : plane(plane), box(half), passes(passes) {}

    void AlongRows(const Rect& r) {
        const int width = RectWidthOf(r);
        // One value more than the boxes cover, because the sum is moved on once more after the
        // last pixel.
        std::vector<uint8_t> in(width + box.width), out(width);
        for (int y = r.top; y < r.bottom && GoesOn(y, r); ++y) {
            plane.Read(y, r.left - box.half, in);
            uint32_t sum = std::accumulate(in.begin(), in.begin() + box.width, 0u);
            for (int x = 0; x < width; ++x) {
                out[x] = box.Mean(sum);
                // The box moves by one: the value entering on the right is added and the one
                // leaving on the left is taken off. The row was read as a whole, so writing it
                // back does not disturb the sums.
                sum += in[x + box.width] - in[x];
            }
            plane.put(y, r.left, width, out.data());
        }
        ++done;
    }

    // All columns at once: a ring holds the rows of the box as they were.
    void AlongColumns(const Rect& r) {
        const int width = RectWidthOf(r);
        std::vector<uint8_t> ring(size_t{1} * width * box.width), out(width);
        std::vector<uint32_t> sums(width);
        // Starts 2 * half rows early to fill the box. With half = 1 and top = 10, y = 8 and 9 only
        // take in rows 9 and 10; y = 10 takes in row 11 and writes the first mean, of rows 9 to
        // 11.
        for (int y = r.top - 2 * box.half; y < r.bottom && GoesOn(y, r); ++y) {
            // The slot holds the row that leaves the box, box.width rows back, or zeros during the
            // run-in. It has to be subtracted before the new row replaces it, since the plane may
            // already hold its blurred version.
            const std::span row(&ring[size_t{1} * width * ((y - r.top + 2 * box.half) % box.width)], width);
            plane.Read(y + box.half, r.left, out);
            for (int x = 0; x < width; ++x) {
                sums[x] += out[x] - row[x];
                row[x] = out[x];
                out[x] = box.Mean(sums[x]);
            }
            if (y >= r.top) plane.put(y, r.left, width, out.data());
        }
        ++done;
    }

private:
    // The share done counts finished passes plus the part of this one: halfway through the second
    // of four it is 1.5 / 4. The rows of the run-in lie above the top and count as 0.
    bool GoesOn(int y, const Rect& r) const {
        return !aborted && !wk_fraction((done + std::max(y - r.top, 0) / (1.0 * RectHeightOf(r))) / passes, true);
    }

    // Only a reference, so the plane has to outlive this object.
    const CoveragePlane& plane;
    Box box;
    int passes, done = 0;
};

void feather(const CoveragePlane& plane, Rect* rect, Fixed radius) {
    if (!SectRect(rect, &plane.extent, rect)) return;
    // The radius is fixed point with 16 bits of fraction, which are dropped; anything below 1
    // changes no pixel.
    const int n = std::clamp(radius >> 16, 0, kLargestRadius);
    // A radius of 2 takes one pair with half = 2, a radius of 10 two pairs with half = 7.
    if (n == 0) return;
    // Two narrower boxes after one another give a rounder slope.
    const int pairs = n < 3 ? 1 : 2, half = n < 3 ? n : n * 71 / 100;
    const ProgressScope progress(kFeathering);
    Feathering feathering(plane, half, 2 * pairs);
    *rect = grown_within(*rect, n, n, plane.extent);
    // Coverage moves outwards by up to half in each pair, so the next pair needs a larger area.
    // With radius 10, a side at 100 starts at 90, goes to 83 and ends at 76, unless the extent
    // stops it.
    for (int i = 0; i < pairs; ++i) {
        feathering.AlongRows(*rect);
        feathering.AlongColumns(grown_within(*rect, half, 0, plane.extent));
        *rect = grown_within(*rect, half, half, plane.extent);
    }
}

// Blank pixels take the colours of the same picture at half the size, which is completed first.
void complete(std::vector<uint32_t>& pixels, int width, int height) {
    // A single pixel ends the recursion, as does a picture without blanks. If everything is blank,
    // it stays so at each size.
    if (pixels.size() < 2 || std::ranges::find(pixels, kClearPixel) == pixels.end()) return;
    const int across = (width + 1) / 2, down = (height + 1) / 2;
    // Weighted mean of the pixels that have a colour, rounded to the nearest for each of the three
    // bytes. Blank ones add no weight, and four blanks give a blank.
    const auto combined = [](const std::array<uint32_t, 4>& from, const std::array<uint32_t, 4>& weights) {
        uint32_t sums[3] = {}, weight = 0, result = 0;
        for (int i = 0; i < 4; ++i) {
            if (from[i] == kClearPixel) continue;
            weight += weights[i];
            for (int c = 0; c < 3; ++c)
                sums[c] += (from[i] >> 8 * c & 255) * weights[i];
        }
        for (int c = 0; c < 3 && weight; ++c)
            result |= (sums[c] + weight / 2) / weight << 8 * c;
        return weight ? result : kClearPixel;
    };
    std::vector<uint32_t> half(size_t{1} * across * down);
    for (int y = 0; y < down; ++y)
        for (int x = 0; x < across; ++x) {
            // With an odd width or height the last column or row stands in for the missing one. In
            // a width of 5, column 2 of the half size takes pixel 4 twice.
            const uint32_t *upper = &pixels[size_t{2} * y * width], *lower = 2 * y + 1 < height ? upper + width : upper;
            const int left = 2 * x, right = std::min(left + 1, width - 1);
            half[size_t{1} * y * across + x] =
                combined({upper[left], upper[right], lower[left], lower[right]}, {1, 1, 1, 1});
        }
    complete(half, across, down);
    for (int y = 0; y < height; ++y)
        for (int x = 0; x < width; ++x) {
            uint32_t& pixel = pixels[size_t{1} * y * width + x];
            if (pixel != kClearPixel) continue;
            const uint32_t* near = &half[size_t{1} * (y / 2) * across];
            const uint32_t* next = &half[size_t{1} * std::clamp(y / 2 + (y % 2 ? 1 : -1), 0, down - 1) * across];
            // The second column lies on the side the pixel leans to: x = 5 uses columns 2 and 3, x
            // = 4 columns 2 and 1. Three parts to one in each direction give the weights 9, 3, 3
            // and 1.
            const int column = x / 2, beside = std::clamp(column + (x % 2 ? 1 : -1), 0, across - 1);
            pixel = combined({near[column], near[beside], next[column], next[beside]}, {9, 3, 3, 1});
        }
}

} // namespace

void feather_top_bytes(picture_database& pixels, const Rect& whole, Rect* rect, Fixed radius) {
    std::vector<uint32_t> row(RectWidthOf(whole));
    const auto get = [&](int y, int x, int count, uint8_t* out) {
        pixels->pb_get(y, x, count, row.data());
        std::transform(row.begin(), row.begin() + count, out, top_byte);
    };
    const auto put = [&](int y, int x, int count, const uint8_t* values) {
        // The row carries nothing but top bytes here, its colour bits being 0, so it must be
        // written with the put that takes the alpha alone.
        std::transform(values, values + count, row.begin(), [](uint32_t value) { return value << 24; });
        pixels->pb_put_alpha(y, x, count, row.data());
    };
    feather({whole, get, put}, rect, radius);
}

void feather_frisket_rendering(Rect* rect, Fixed radius, picture* p, bool further_plane, bool recompute_bounds) {
    feather_top_bytes(further_plane ? p->digital_wet_plane : p->color_plane, p->whole(), rect, radius);
    if (auto* item = dynamic_cast<layer*>(p); item && recompute_bounds) recompute_mask_bounds(item, false);
}

void feather_user_mask(canvas* doc, Rect* rect, Fixed radius) {
    const mask_entry* entry = doc->get_selected_mask();
    if (!is_channel(entry)) return;
    const Rect extent = mask_extent(doc, *entry);
    picture_database& pixels = entry->mask->pixels;
    const auto get = [&](int y, int x, int count, uint8_t* out) {
        // The rectangle is in the coordinates of the extent, while the mask's own pixels start at
        // 0, 0: with a top of 40, row 50 is row 10 of the mask.
        pixels->pb_get_mask_packed(y - extent.top, x - extent.left, count, out, false);
    };
    const auto put = [&](int y, int x, int count, const uint8_t* values) {
        pixels->pb_put_mask_packed(y - extent.top, x - extent.left, count, values);
    };
    feather({extent, get, put}, rect, radius);
}

void extend_colours(layer* item, Fixed radius) {
    // Feathering by the same radius carries coverage no further than this: 14 pixels for a radius
    // of 10, against a reach of 20.
    const int reach = 2 * (radius >> 16);
    if (reach == 0) return;
    const Rect area = grown_within(own_rect(*item, item->bounds), reach, reach, item->whole());
    const int width = RectWidthOf(area), height = RectHeightOf(area);
    std::vector<uint32_t> colours(size_t{1} * width * height), row(width);
    for (int y = 0; y < height; ++y)
        item->color_plane->pb_get(area.top + y, area.left, width, &colours[size_t{1} * y * width]);
    // Where hardly any paint is, its colour is no more than a rounded one.
    const auto is_unknown = [](uint32_t pixel) { return pixel >= 0xE0000000 && pixel <= kClearPixel; };
    // complete() knows only kClearPixel as blank, so faint pixels are turned into it. The others
    // lose their top byte and go in as plain colour.
    for (uint32_t& pixel : colours)
        pixel = is_unknown(pixel) ? kClearPixel : pixel & kColourBits;
    complete(colours, width, height);
    for (int y = 0; y < height; ++y) {
        // Read again because the top bytes are gone from colours. Painted pixels go back as they
        // were; the rest get a colour but the transparency 255, so no paint is added.
        item->color_plane->pb_get(area.top + y, area.left, width, row.data());
        for (int x = 0; x < width; ++x)
            if (is_unknown(row[x])) row[x] = with_transparency(colours[size_t{1} * y * width + x], 255);
        item->color_plane->pb_put(area.top + y, area.left, width, row.data());
    }
}
