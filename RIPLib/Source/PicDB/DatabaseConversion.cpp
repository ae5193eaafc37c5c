/*
 * Reads a rectangle one row at a time into a buffer of its own, changes the cells there and writes
 * the row back, so that floats and pixels share the same 32-bit cells. Conversions that look at
 * one cell alone go through Replace. Those with a threshold go through Threshold, which also needs
 * the row below and therefore reads one row ahead of its writing. Failed row allocations end the
 * work before any cell is changed. The progress callback runs after each row, and fracproc scales
 * such reports by two globals that the caller sets beforehand.
 */
#include "RIPLib/Source/PicDB/DatabaseConversion.h"

#include "Platform/Basics/Rounding.h"
#include "RIPLib/Source/BrushEngine/EngineContract.h"

#include <bit>
#include <memory>
#include <new>
#include <utility>

// With both at 0, fracproc reports 0 whatever fraction it gets.
float wk_stepfactor = 0;
float wk_offset = 0;

namespace {
using Row = std::unique_ptr<uint32_t[]>;
Row NewRow(int32_t length) { return Row(new (std::nothrow) uint32_t[length]); }

struct Area {
    int32_t left, width, height;
    explicit Area(const Rect& r) : left(r.left), width(r.right - r.left), height(r.bottom - r.top) {}
};

// Calls visit for each row and reports how far it came.
template <typename Visit>
void ForRows(const Rect& r, ProgressCallback callback, Visit visit) {
    // Four rows report 0, 0.25, 0.5 and 0.75: the callback gets no final 1. A rectangle without
    // rows makes no visits and no reports.
    const float step = 1.0f / static_cast<float>(r.bottom - r.top);
    for (int32_t y = r.top; y < r.bottom; ++y) {
        visit(y);
        if (callback) callback(static_cast<float>(y - r.top) * step);
    }
}

// Replaces each cell by what the function makes of it.
template <typename Cell>
void Replace(const picture_database& database, const Rect* r, ProgressCallback callback, Cell cell) {
    if (!database.valid() || !r || r->right <= r->left) return;
    const Area area(*r);
    const Row row = NewRow(area.width);
    if (!row) return;
    ForRows(*r, callback, [&](int32_t y) {
        database->pb_get(y, area.left, area.width, row.get());
        for (int32_t i = 0; i < area.width; ++i)
            row[i] = cell(row[i]);
        database->pb_put(y, area.left, area.width, row.get());
    });
}

// Rounds before clamping: 0.5 gives 127.5 and so 128, while 1.2 gives 306 and is cut to 255.
uint32_t Grey(float level) { return static_cast<uint32_t>(std::clamp(RoundHalfAway<int32_t>(level * 255), 0, 255)); }

// How much of the square between four samples lies above 0: the samples at the upper left and right, lower left and
// right, joined by straight lines.
float CoveredPart(float a, float b, float c, float d) {
    // Where the line from p to q crosses 0, measured from p.
    const auto cross = [](float p, float q) { return p / (p - q); };
    // Each sample above 0 sets one bit: a 1, b 2, c 4, d 8. A sample of exactly 0 counts as below.
    // Every case calls cross only for a side whose ends differ in this, so p - q cannot be 0. One
    // corner above gives a triangle: a = 0.2 and the others -0.2 cross halfway on both sides,
    // hence 0.5 * 0.5 * 0.5 = 0.125. Three above give the whole square less a triangle.
    switch ((a > 0) + 2 * (b > 0) + 4 * (c > 0) + 8 * (d > 0)) {
    case 1:
        return 0.5f * cross(a, b) * cross(a, c);
    case 2:
        return 0.5f * cross(b, a) * cross(b, d);
    case 3:
        return 0.5f * (cross(a, c) + cross(b, d));
    case 4:
        return 0.5f * cross(c, a) * cross(c, d);
    case 5:
        return 0.5f * (cross(a, b) + cross(c, d));
    // Opposite corners count as two separate triangles, here and in case 9, without a bridge
    // through the middle.
    case 6:
        return 0.5f * (cross(b, a) * cross(b, d) + cross(c, a) * cross(c, d));
    case 7:
        return 1 - 0.5f * cross(d, b) * cross(d, c);
    case 8:
        return 0.5f * cross(d, b) * cross(d, c);
    case 9:
        return 0.5f * (cross(a, b) * cross(a, c) + cross(d, b) * cross(d, c));
    case 10:
        return 0.5f * (cross(b, a) + cross(d, c));
    case 11:
        return 1 - 0.5f * cross(c, a) * cross(c, d);
    case 12:
        return 0.5f * (cross(c, a) + cross(d, b));
    case 13:
        return 1 - 0.5f * cross(b, a) * cross(b, d);
    case 14:
        return 1 - 0.5f * cross(a, b) * cross(a, c);
    case 15:
        return 1;
    default:
        return 0;
    }
}

// Each cell gets the coverage of the square that has it at the upper left, with its neighbours to
// the right and below as the other corners.
template <typename Pixel>
void Threshold(const picture_database& database, const Rect* r, float threshold, ProgressCallback callback,
               Pixel pixel) {
    if (!database.valid() || !r || r->right <= r->left) return;
    const Area area(*r);
    const Row out = NewRow(area.width);
    Row cells = NewRow(area.width);
    // One sample more than there are cells, for the right side of the last square.
    std::unique_ptr<float[]> upper(new (std::nothrow) float[area.width + 1]);
    std::unique_ptr<float[]> lower(new (std::nothrow) float[area.width + 1]);
    if (!out || !cells || !upper || !lower) return;

    const auto sample = [&](int32_t y, float* samples) {
        database->pb_get(y, area.left, area.width, cells.get());
        for (int32_t i = 0; i < area.width; ++i)
            samples[i] = std::bit_cast<float>(cells[i]) - threshold;
        samples[area.width] = samples[area.width - 1];
    };
    sample(r->top, upper.get());
    ForRows(*r, callback, [&](int32_t y) {
        // The last row has none below it inside the rectangle, so it stands in for that one too.
        if (y + 1 < r->bottom)
            sample(y + 1, lower.get());
        else
            std::copy_n(upper.get(), area.width + 1, lower.get());
        for (int32_t i = 0; i < area.width; ++i)
            out[i] = pixel(Grey(CoveredPart(upper[i], upper[i + 1], lower[i], lower[i + 1])));
        database->pb_put(y, area.left, area.width, out.get());
        // The row read ahead becomes the upper one. It was read before being overwritten, so
        // results do not feed into the next row.
        std::swap(upper, lower);
    });
}
} // namespace

void convert_to_luminance(const picture_database& database, const Rect* r, ProgressCallback callback) {
    Replace(database, r, callback, [](uint32_t pixel) {
        // The shift binds tighter than the mask. The weights are 0.59, 0.3 and 0.11 divided by
        // 255, so 0xFFFFFF gives 1 and 0x00FF00 gives 0.59. The top byte is ignored.
        const auto channel = [pixel](int shift) { return static_cast<float>(pixel >> shift & 0xFF); };
        return std::bit_cast<uint32_t>(channel(8) * 0.0023137254f + channel(16) * 0.0011764707f +
                                       channel(0) * 0.00043137255f);
    });
}

void convert_to_pixel(const picture_database& database, const Rect* r, float threshold, ProgressCallback callback) {
    // The multiplication repeats the byte in the three lower ones: 0x80 becomes 0x808080, with a
    // top byte of 0.
    Threshold(database, r, threshold, callback, [](uint32_t grey) { return grey * 0x010101; });
}

void convert_to_masked_pixel(const picture_database& database, const Rect* r, float threshold, uint32_t colour,
                             ProgressCallback callback) {
    // Coverage replaces the top byte of the colour: 0x80 with 0x123456 gives 0x80123456.
    Threshold(database, r, threshold, callback, [colour](uint32_t grey) { return grey << 24 | (colour & 0x00FFFFFF); });
}

void convert_to_pixel_classic(const picture_database& database, const Rect* r, ProgressCallback callback) {
    Replace(database, r, callback, [](uint32_t cell) { return Grey(std::bit_cast<float>(cell)) * 0x010101; });
}

void transfer_database(const picture_database& database, const Rect* r, float low, float high,
                       ProgressCallback callback) {
    // From 0.2 to 0.6 the scale is 2.5, so 0.3 becomes 0.25. A low above high inverts the plane.
    const float scale = 1.0f / (high - low);
    Replace(database, r, callback, [=](uint32_t cell) {
        const float value = (std::bit_cast<float>(cell) - low) * scale;
        return std::bit_cast<uint32_t>(value > 0 ? std::min(1.0f, value) : 0.0f);
    });
}

void copy_database(const picture_database& source, const picture_database& destination, const Rect* r,
                   ProgressCallback callback, bool mask) {
    // Unlike in Replace, r must not be null here, nor in the two functions below.
    if (!source.valid() || !destination.valid() || r->right <= r->left) return;
    const Area area(*r);
    const Row row = NewRow(area.width);
    if (!row) return;
    ForRows(*r, callback, [&](int32_t y) {
        if (mask) {
            source->pb_get_mask(y, area.left, area.width, row.get(), 0, false);
            destination->pb_put_mask(y, area.left, area.width, row.get(), 0, false);
        } else {
            source->pb_get(y, area.left, area.width, row.get());
            destination->pb_put(y, area.left, area.width, row.get());
        }
    });
}

void swap_databases(const picture_database& first, const picture_database& second, const Rect* r,
                    ProgressCallback callback) {
    if (!first.valid() || !second.valid() || r->right <= r->left) return;
    const Area area(*r);
    const Row a = NewRow(area.width), b = NewRow(area.width);
    if (!a || !b) return;
    ForRows(*r, callback, [&](int32_t y) {
        // Both rows are read before either is written, or the first one's cells would be lost.
        first->pb_get(y, area.left, area.width, a.get());
        second->pb_get(y, area.left, area.width, b.get());
        first->pb_put(y, area.left, area.width, b.get());
        second->pb_put(y, area.left, area.width, a.get());
    });
}

void compute_color_set_database(const picture_database& database, const Rect* r, int16_t count, uint32_t* colours,
                                ProgressCallback callback) {
    constexpr int16_t kBits = 5; // of each channel
    constexpr int16_t kOutOfMemory = 11;
    const ColourQuantizer& quantizer = HostInfoStorage::quantizer;
    if (!database.valid() || r->right <= r->left || !quantizer.init_quantize) return;
    const Area area(*r);
    const Row row = NewRow(area.width);
    // A failed row skips init_quantize, so neither way out of here has a quantizer to end.
    if (!row || !quantizer.init_quantize(kBits)) {
        if (glbFunc.stop_alert) glbFunc.stop_alert(kOutOfMemory);
        return;
    }
    ForRows(*r, callback, [&](int32_t y) {
        database->pb_get(y, area.left, area.width, row.get());
        quantizer.add_popularity(row.get(), area.width, kBits);
    });
    // The colours can be taken only after all rows are counted and before term_quantize. All steps
    // must get the same kBits.
    quantizer.median_cut(colours, count, kBits);
    quantizer.term_quantize();
}

void fracproc(float fraction) {
    // A factor of 0.5 and an offset of 0.5 turn 0.5 into 0.75, reported as 49151. The clamp keeps
    // the product within 16 bits.
    const float done = std::clamp(fraction * wk_stepfactor + wk_offset, 0.0f, 1.0f);
    if (glbFunc.wk_fraction) glbFunc.wk_fraction(static_cast<uint16_t>(done * 65535), true);
}
