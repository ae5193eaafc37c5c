/*
 * Turns a plane by any angle into another one. Quarter turns without a displacement only move
 * cells, square by square. Everything else takes three shears: rows sideways from the source into
 * a temporary database, its columns up or down in place, and its rows sideways again into the
 * target. Skew does all of these shifts, by parts of a cell where the type can be mixed. Each
 * shear is a third of the progress, and a Report that answers false ends the work.
 */
#include "Source/CanvasOps/Engines/Shear.h"

#include "Platform/Basics/Rounding.h"
#include "Platform/Drawing/Regions.h"
#include "RIPLib/Source/BrushEngine/EngineMath.h"
#include "RIPLib/Source/Combine/ColourModels.h"
#include "RIPLib/Source/PicDB/PictureDatabase.h"
#include "RIPLib/Source/PicDB/TileManager.h"
#include "RIPLib/Source/Raster/EachProcessor.h"
#include "Source/CanvasOps/GeometryUndo.h"
#include "Source/CanvasOps/NewPlanes.h"

#include <numbers>
#include <span>

namespace {

using std::numbers::pi;

Rect rect_of(int top, int left, int height, int width) {
    return {static_cast<int16_t>(top), static_cast<int16_t>(left), static_cast<int16_t>(top + height),
            static_cast<int16_t>(left + width)};
}

// Square by square, so that both sides stay in the processor's cache.
bool turn_quarters(const plane_work& work, int quarters) {
    constexpr int kSide = 120;
    const int height = RectHeightOf(work.from_area), width = RectWidthOf(work.from_area);
    std::vector<uint32_t> square(kSide * kSide), turned(square);
    for (int y = 0; y < height; y += kSide) {
        for (int x = 0; x < width; x += kSide) {
            const int rows = std::min(kSide, height - y), columns = std::min(kSide, width - x);
            for (int row = 0; row < rows; ++row)
                work.from->pb_get_extended(work.from_area.top + y + row, work.from_area.left + x, columns,
                                           &square[row * columns]);
            // One quarter goes against the clock: the rows abc and def become cf, be and ad. There
            // a is cell 4 of the result, the next cell of its row lies 2 earlier, and the next row
            // starts 1 later, as the second entry says for 2 rows of 3 columns.
            const int below = height - y - rows, behind = width - x - columns;
            // Where the square goes, and in it its first cell, the next of a row, and the first of the next row.
            const struct {
                Rect place;
                int first, across, down;
            } ways[] = {{rect_of(y, x, rows, columns), 0, 1, columns},
                        {rect_of(behind, y, columns, rows), (columns - 1) * rows, -rows, 1},
                        {rect_of(below, behind, rows, columns), rows * columns - 1, -1, -columns},
                        {rect_of(x, below, columns, rows), rows - 1, rows, -1}};
            auto [place, first, across, down] = ways[quarters];
            const uint32_t* cell = square.data();
            for (int row = 0; row < rows; ++row) {
                uint32_t* line = turned.data() + first + row * down;
                for (int column = 0; column < columns; ++column)
                    line[column * across] = *cell++;
            }
            OffsetRect(&place, work.to_area.left, work.to_area.top);
            work.to->pb_put_rect(&place, turned.data());
        }
        if (!work.Report(static_cast<double>(y) / height)) return false;
    }
    return true;
}

// Moves lines by any distance.
class Skew {
public:
    Skew(const plane_work& work, uint32_t fill, bool zero_is_clear)
        : type(work.from->GetType()), fill(fill), zero_is_clear(zero_is_clear), by_cover(work.by_cover) {}

    // Four pixels shifted by 1.25 into a line of eight reach from cell 1 to cell 5. Cell 1 mixes
    // the first with the fill at 0.75, cell 2 is a quarter of the first and three quarters of the
    // second, and cell 5 has a quarter of the last. The fill takes what lies outside.
    void operator()(std::span<const uint32_t> in, double shift, std::span<uint32_t> out) {
        if (type != kPixelData && type != kLongData) shift = std::round(shift); // such cells can't be mixed
        const int whole = static_cast<int>(std::floor(shift)), size = static_cast<int>(out.size());
        // Both ends are clamped, so a line that is shifted out partly or wholly writes only within
        // `out`.
        const int start = std::clamp(whole, 0, size),
                  end = std::clamp(whole + static_cast<int>(in.size()), start, size);
        const double fraction = shift - whole;
        std::fill_n(out.begin(), start, fill);
        std::fill(out.begin() + end, out.end(), fill);
        if (start == end) return;
        const uint32_t* from = in.data() + (start - whole);
        const int count = end - start;
        if (fraction == 0) return void(std::copy_n(from, count, &out[start]));

        out[start] = from[0];
        if (end < size) out[end] = from[count - 1];
        if (type == kLongData) return MixNumbers(from, count - 1, fraction, &out[start] + 1);
        // A tiny fraction would give 65536, which 16 bits would turn into 0.
        const auto weight = static_cast<uint16_t>(std::min((1 - fraction) * 65536, 65535.0));
        out[start] = AtEnd(from[0], mix_colors_mask(fill, from[0], weight));
        if (end < size) out[end] = AtEnd(out[end], mix_colors_mask(out[end], fill, weight));
        // Zero bytes would pull their neighbours towards 0, so a copy with 0xFFFFFFFF in place of
        // 0 is mixed instead. Both ends are done already, from the cells as they were. A shift by
        // whole cells has returned above and keeps its zeros.
        if (zero_is_clear) {
            cleared.assign(from, from + count);
            std::ranges::replace(cleared, 0u, 0xFFFFFFFF);
            from = cleared.data();
        }
        MixBytes(from, count - 1, weight, &out[start] + 1);
    }

private:
    // The fill gives no colour.
    uint32_t AtEnd(uint32_t cell, uint32_t mixed) const {
        // Without by_cover the cell's lower three bytes stay, and only its top byte fades towards
        // the fill.
        return by_cover ? mixed : with_top_byte(cell, top_byte(mixed));
    }

    // As mix_colors_mask does with each pair of neighbours, eight pixels at a time.
    EACH_PROCESSOR static void MixBytes(const uint32_t* from, int count, uint16_t weight, uint32_t* out) {
        const auto* __restrict bytes = reinterpret_cast<const uint8_t*>(from);
        auto* __restrict mixed = reinterpret_cast<uint8_t*>(out);
        // Half the weight fits a signed 16-bit number, hence the shift by 15 and not 16. From 100
        // to 200 with a weight of 49152 the result is 100 + ((100 * 24576 + 16383) >> 15) = 175.
        const auto half = static_cast<int16_t>(weight / 2);
        const auto mix = [&](int i) {
            const auto difference = static_cast<int16_t>(bytes[i + 4] - bytes[i]);
            mixed[i] = static_cast<uint8_t>(bytes[i] + ((difference * half + 16383) >> 15));
        };
        int i = 0;
        for (; i + 32 <= 4 * count; i += 32)
            for (int j = 0; j < 32; ++j)
                mix(i + j);
        for (; i < 4 * count; ++i)
            mix(i);
    }
    // The unsigned difference may wrap, and the cast makes it negative again. For 10 followed by
    // 30 and a fraction of 0.25 the result is 30 - 0.25 * 20 = 25.
    static void MixNumbers(const uint32_t* from, int count, double fraction, uint32_t* out) {
        for (int i = 0; i < count; ++i)
            out[i] = Truncate<uint32_t>(from[i + 1] + fraction * static_cast<int32_t>(from[i] - from[i + 1]));
    }

    tile_data_type type;
    uint32_t fill;
    bool zero_is_clear, by_cover;
    std::vector<uint32_t> cleared;
};

// A few columns at a time: single ones would fetch every line of the cache many times. The rows stay in their database.
template <typename Shift>
bool skew_columns(const plane_work& work, const picture_database& cells, int width, int height, int new_height,
                  Skew& skew, Shift shift) {
    constexpr int kStrip = 16;
    std::vector<uint32_t> strip(kStrip * std::max(height, new_height)), columns(kStrip * height),
        moved(kStrip * new_height);
    for (int x = 0; x < width; x += kStrip) {
        const int count = std::min(kStrip, width - x);
        const Rect from = rect_of(0, x, height, count), to = rect_of(0, x, new_height, count);
        // The strip is read whole before it is written back, so one database can serve as source
        // and target. It needs rows for the larger of the two heights.
        cells->pb_get_rect(&from, strip.data());
        for (int y = 0; y < height; ++y)
            for (int i = 0; i < count; ++i)
                columns[i * height + y] = strip[y * count + i];
        for (int i = 0; i < count; ++i)
            skew({&columns[i * height], size_t(height)}, shift(x + i), {&moved[i * new_height], size_t(new_height)});
        for (int y = 0; y < new_height; ++y)
            for (int i = 0; i < count; ++i)
                strip[y * count + i] = moved[i * new_height + y];
        cells->pb_put_rect(&to, strip.data());
        if (!work.Report((1 + static_cast<double>(x) / width) / 3)) return false;
    }
    return true;
}

} // namespace

// The nearest quarter as 0 to 3, or nothing if it is more than a billionth of a quarter away. For
// -pi / 2 fmod keeps the sign and gives -1, so 4 is added, which makes 3.
std::optional<int> quarter_turns(double radians) {
    const double quarters = radians / (pi / 2), whole = std::round(quarters);
    if (std::abs(quarters - whole) > 1e-9) return {};
    return static_cast<int>(std::fmod(whole, 4) + 4) % 4;
}

// The box round the turned rectangle, rounded to whole cells: 100 wide and 50 high at 30 degrees
// gives 111.6 by 93.3, so 112 by 93.
Place turned_size(const Rect& r, double radians) {
    const double sine = std::abs(std::sin(radians)), cosine = std::abs(std::cos(radians));
    const int width = RectWidthOf(r), height = RectHeightOf(r);
    return {std::floor(sine * height + cosine * width + 0.5), std::floor(sine * width + cosine * height + 0.5)};
}

bool turn_plane(const plane_work& work, double radians, Place aside, uint32_t fill, bool zero_is_clear) {
    const std::optional<int> quarters = quarter_turns(radians);
    if (quarters && aside.x == 0 && aside.y == 0) return turn_quarters(work, *quarters);
    // Half a turn is a matter of reading order.
    const bool backwards = std::abs(std::remainder(radians, 2 * pi)) > pi / 2;
    // Brought to within a quarter turn either way, the angle keeps tan(angle / 2) within 1, so the
    // shears stay short. 150 degrees become -30 with the source read backwards.
    const double angle = std::remainder(radians, pi), t = std::tan(angle / 2), s = std::sin(angle);
    const int w = RectWidthOf(work.from_area), h = RectHeightOf(work.from_area);
    const int new_w = RectWidthOf(work.to_area), new_h = RectHeightOf(work.to_area);
    const int sheared_w = static_cast<int>(std::abs(t) * h + w + 0.5);
    picture_database sheared, model = work.from;
    if (sheared_w > INT16_MAX - kTileSide ||
        !picture_database::new_database(sheared, work.to.owner(), sheared_w, std::max(h, new_h), model) ||
        !sheared.valid())
        return false;

    // Each shear keeps the middle of what it reads in the middle of what it writes.
    const auto shift = [](int from, int to, double slope, int line, int lines) {
        return (to - from) / 2.0 + slope * (line - (lines - 1) / 2.0);
    };
    Skew skew(work, fill, zero_is_clear);
    std::vector<uint32_t> row(w), wide(sheared_w), result(new_w);
    for (int y = 0; y < h; ++y) {
        work.from->pb_get_extended(work.from_area.top + (backwards ? h - 1 - y : y), work.from_area.left, w,
                                   row.data());
        if (backwards) std::ranges::reverse(row);
        skew(row, shift(w, sheared_w, t, y, h), wide);
        sheared->pb_put(y, 0, sheared_w, wide.data());
        if (!work.Report(y / (3.0 * h))) return false;
    }
    // Shears by t, -s and t, one after another, make up a turn without any scaling.
    if (!skew_columns(work, sheared, sheared_w, h, new_h, skew,
                      [&](int x) { return aside.y + shift(h, new_h, -s, x, sheared_w); }))
        return false;
    for (int y = 0; y < new_h; ++y) {
        sheared->pb_get(y, 0, sheared_w, wide.data());
        // The picture already lies aside.y lower, which this shear would turn into t * aside.y
        // sideways, so that much is taken off.
        skew(wide, aside.x - t * aside.y + shift(sheared_w, new_w, t, y, new_h), result);
        work.to->pb_put(work.to_area.top + y, work.to_area.left, new_w, result.data());
        if (!work.Report((2 + static_cast<double>(y) / new_h) / 3)) return false;
    }
    return true;
}
