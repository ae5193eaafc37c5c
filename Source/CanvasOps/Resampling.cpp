/*
 * Scales and turns planes of pixels, whether they hold colours, masks, numbers or records. For
 * scaling, ScaledAxis works out beforehand which old pixels make up each new one and with what
 * weights; resample then applies the columns to each old row and the rows to the results. Turning
 * reads the old plane at the points of a grid and mixes the four pixels around each. Split and
 * Join translate between packed cells and numbers that can be mixed, while records are copied
 * whole, since their bits can't be averaged.
 */
#include "Source/CanvasOps/Resampling.h"

#include <deque>

namespace {

// A row as numbers that can be mixed, so many to a pixel.
using Numbers = std::vector<float>;

// Colours are mixed as three colours and a top byte, everything else as a single number.
int ChannelsOf(Samples kind) { return kind == Samples::colours || kind == Samples::transparent ? 4 : 1; }

// Rounds and limits. The limits are needed because the cubic weights can be negative and overshoot
// the range of a byte.
uint8_t Byte(float value) { return static_cast<uint8_t>(std::clamp(value + 0.5f, 0.0f, 255.0f)); }

// Colours count as far as they are seen.
void Split(uint32_t cell, Samples kind, float* channels) {
    // Numbers are signed and use the whole cell, so it is not taken apart.
    if (kind == Samples::numbers) {
        *channels = static_cast<float>(static_cast<int32_t>(cell));
        return;
    }
    const auto top = static_cast<float>(cell >> 24);
    // Transparent cells store how much is hidden. This turns it round and multiplies the colours
    // by what is seen, so that hidden pixels don't tint their neighbours: with a top byte of 204,
    // 51 is seen, and a colour of 200 counts as 40.
    channels[3] = kind == Samples::transparent ? 255 - top : top;
    const float seen = kind == Samples::transparent ? channels[3] / 255 : 1;
    for (int c = 0; c < 3; ++c)
        channels[c] = static_cast<float>(cell >> (8 * c) & 255) * seen;
}

uint32_t Join(const float* channels, Samples kind, const IPictureDatabase& to) {
    if (kind == Samples::numbers) {
        // Limited to the range of the target, in doubles because a float can't hold every 32-bit
        // limit exactly.
        const auto value = std::clamp<double>(*channels + 0.5, to.GetMinVal(), to.GetMaxVal());
        return static_cast<uint32_t>(static_cast<int32_t>(value));
    }
    const uint32_t seen = Byte(channels[3]);
    uint32_t cell = (kind == Samples::transparent ? 255 - seen : seen) << 24;
    // Where nothing is seen there is no colour to win back, and the division below could be by
    // zero.
    if (kind == Samples::transparent && seen == 0) return cell;
    // Undoes the multiplication in Split: 40 with 51 seen is 200 again. It divides by the
    // unrounded value, so rounding the top byte doesn't shift the colours.
    const float whole = kind == Samples::transparent ? 255 / channels[3] : 1;
    for (int c = 0; c < 3; ++c)
        cell |= uint32_t{Byte(channels[c] * whole)} << (8 * c);
    return cell;
}

void Load(picture_database& from, Samples kind, int row, int count, Numbers& out) {
    const auto pixels = static_cast<size_t>(count), channels = static_cast<size_t>(ChannelsOf(kind));
    // Masks are read packed, one byte to a pixel; the other kinds come as 32-bit cells.
    if (kind == Samples::masks) {
        std::vector<uint8_t> bytes(pixels);
        from->pb_get_mask_packed(row, 0, count, bytes.data(), false);
        out.assign(bytes.begin(), bytes.end());
        return;
    }
    std::vector<uint32_t> cells(pixels);
    from->pb_get(row, 0, count, cells.data());
    out.resize(pixels * channels);
    for (size_t i = 0; i < pixels; ++i)
        Split(cells[i], kind, &out[i * channels]);
}

// The count of pixels follows from the length of the row, which must be a whole number of
// channels.
void Store(picture_database& to, Samples kind, int row, const Numbers& in) {
    const auto channels = static_cast<size_t>(ChannelsOf(kind));
    const size_t pixels = in.size() / channels;
    const auto count = static_cast<int>(pixels);
    if (kind == Samples::masks) {
        std::vector<uint8_t> bytes(pixels);
        std::ranges::transform(in, bytes.begin(), Byte);
        to->pb_put_mask_packed(row, 0, count, bytes.data());
        return;
    }
    std::vector<uint32_t> cells(pixels);
    for (size_t i = 0; i < pixels; ++i)
        cells[i] = Join(&in[i * channels], kind, *to.operator->());
    to->pb_put(row, 0, count, cells.data());
}

void Across(const Numbers& in, Numbers& out, const ScaledAxis& columns, int channels) {
    out.assign(static_cast<size_t>(columns.count() * channels), 0);
    for (int x = 0; x < columns.count(); ++x) {
        // The old pixels of one new pixel lie side by side, so the pointer just runs on through
        // weights and channels.
        const float* from = &in[static_cast<size_t>(columns.first(x) * channels)];
        float* sum = &out[static_cast<size_t>(x * channels)];
        for (const float weight : columns.weights(x))
            for (int c = 0; c < channels; ++c)
                sum[c] += weight * *from++;
    }
}

void TakeNearest(picture_database& from, picture_database& to, const ScaledAxis& rows, const ScaledAxis& columns) {
    std::vector<uint32_t> old(static_cast<size_t>(columns.from_count())), row(static_cast<size_t>(columns.count()));
    for (int y = 0; y < rows.count(); ++y) {
        from->pb_get(rows.nearest(y), 0, columns.from_count(), old.data());
        for (int x = 0; x < columns.count(); ++x)
            row[static_cast<size_t>(x)] = old[static_cast<size_t>(columns.nearest(x))];
        to->pb_put(y, 0, columns.count(), row.data());
    }
}

} // namespace

// Each new pixel's middle is taken back to the old axis. At scale 0.5 the first lies at 1 with a
// width of 2 and covers old pixels 0 and 1. The scale must be above 0 and from_count at least 1.
ScaledAxis::ScaledAxis(int from_start, int from_count, int to_start, int to_count, double scale)
    : from_count_(from_count) {
    for (int i = 0; i < to_count; ++i)
        Add((to_start + i + 0.5) / scale - from_start, 1 / scale);
}

void ScaledAxis::Add(double middle, double width) {
    const auto inside = [this](int i) { return std::clamp(i, 0, from_count_ - 1); };
    std::vector<std::pair<int, double>> found; // the pixels beyond the edge are those on it
    // When shrinking, each old pixel counts by the part of it that is covered: a span from 0 to
    // 2.5 gives weights 0.4, 0.4 and 0.2.
    if (width > 1) {
        const double from = middle - width / 2, to = middle + width / 2;
        for (int i = static_cast<int>(std::floor(from)); i < to; ++i)
            found.emplace_back(inside(i), (std::min(to, i + 1.0) - std::max<double>(from, i)) / width);
    } else {
        // The cubic curve through four pixels.
        const int i = static_cast<int>(std::floor(middle - 0.5));
        // How far the middle lies past that of pixel i. At scale 1 it is 0, the weights are 0, 1,
        // 0 and 0, and the pixels come out unchanged. At 0.5 they are -0.0625, 0.5625, 0.5625 and
        // -0.0625.
        const double t = middle - 0.5 - i;
        found = {{inside(i - 1), -t * (t - 1) * (t - 2) / 6},
                 {inside(i), (t + 1) * (t - 1) * (t - 2) / 2},
                 {inside(i + 1), -(t + 1) * t * (t - 2) / 2},
                 {inside(i + 2), (t + 1) * t * (t - 1) / 6}};
    }
    // The weights of all new pixels share one vector, and each entry remembers where its own
    // begin.
    Taps taps{found.front().first, inside(static_cast<int>(std::floor(middle))), weights_.size(), 0};
    taps.count = static_cast<size_t>(found.back().first - taps.first + 1);
    weights_.resize(taps.start + taps.count);
    // Added, not assigned, because several taps can fall on the same edge pixel. Around pixel -1
    // the four become 0, 0, 0 and 1, and pixel 0 collects three weights.
    for (const auto& [pixel, weight] : found)
        weights_[taps.start + static_cast<size_t>(pixel - taps.first)] += static_cast<float>(weight);
    taps_.push_back(taps);
}

void resample(picture_database& from, picture_database& to, Samples kind, const ScaledAxis& rows,
              const ScaledAxis& columns) {
    if (kind == Samples::records) return TakeNearest(from, to, rows, columns);
    const int channels = ChannelsOf(kind);
    // Neighbouring new rows share old ones, so rows already scaled across are kept until no later
    // row needs them. This relies on rows.first never going back.
    std::deque<Numbers> ready; // old rows in their new width
    int first = 0;             // of them
    Numbers old, sum;
    for (int y = 0; y < rows.count(); ++y) {
        for (; first < rows.first(y) && !ready.empty(); ++first)
            ready.pop_front();
        // After a jump past all the kept rows, loading goes on at the first one needed.
        if (ready.empty()) first = rows.first(y);
        const std::span<const float> weights = rows.weights(y);
        while (ready.size() < weights.size()) {
            Load(from, kind, first + static_cast<int>(ready.size()), columns.from_count(), old);
            Across(old, ready.emplace_back(), columns, channels);
        }
        sum.assign(static_cast<size_t>(columns.count() * channels), 0);
        for (size_t i = 0; i < weights.size(); ++i)
            for (size_t x = 0; x < sum.size(); ++x)
                sum[x] += weights[i] * ready[i][x];
        Store(to, kind, y, sum);
    }
}

void turn_pixels(picture_database& from, int old_height, int old_width, picture_database& to, int height, int width,
                 Samples kind, const TurnedGrid& grid, uint32_t background) {
    const auto channels = static_cast<size_t>(ChannelsOf(kind));
    // Beside the old picture the background stands in, so edges blend into it. For masks its
    // lowest byte counts.
    const auto read = [&](int x, int y, float* out) {
        const bool inside = x >= 0 && y >= 0 && x < old_width && y < old_height;
        if (kind == Samples::masks)
            *out = inside ? static_cast<float>(from->GetMaskPixel(y, x) >> 24) : static_cast<float>(background & 255);
        else
            Split(inside ? from->GetPixel(y, x) : background, kind, out);
    };
    Numbers row(static_cast<size_t>(width) * channels);
    std::vector<uint32_t> records(static_cast<size_t>(width));
    for (int v = 0; v < height; ++v) {
        // Each row starts from the grid itself, so errors from adding up the steps don't pass from
        // row to row.
        double x = grid.x + v * grid.row_x, y = grid.y + v * grid.row_y;
        std::ranges::fill(row, 0.0f);
        for (int h = 0; h < width; ++h, x += grid.column_x, y += grid.column_y) {
            // A hair beside the middle of a pixel is its middle.
            constexpr double kHair = 1.0 / 1024;
            // Whole numbers are the middles of old pixels. An x of 2.9995 counts as 3 with no part
            // of a neighbour, so small rounding errors don't blur a quarter turn.
            const int left = static_cast<int>(std::floor(x + kHair)), top = static_cast<int>(std::floor(y + kHair));
            const double part_x = std::max(0.0, x - left), part_y = std::max(0.0, y - top);
            if (kind == Samples::records) {
                // Records take the nearest pixel, with a half going to the right or downwards.
                const int near_x = left + (part_x >= 0.5), near_y = top + (part_y >= 0.5);
                const bool inside = near_x >= 0 && near_y >= 0 && near_x < old_width && near_y < old_height;
                records[static_cast<size_t>(h)] = inside ? from->GetPixel(near_y, near_x) : background;
                continue;
            }
            float* sum = &row[static_cast<size_t>(h) * channels];
            for (const int corner : {0, 1, 2, 3}) {
                // Bit 0 of the corner means right and bit 1 below. Parts of 0.25 across and 0.5
                // down give 0.375, 0.125, 0.375 and 0.125.
                const double weight = (corner & 1 ? part_x : 1 - part_x) * (corner & 2 ? part_y : 1 - part_y);
                if (weight < kHair) continue;
                float sample[4];
                read(left + (corner & 1), top + (corner >> 1), sample);
                for (size_t c = 0; c < channels; ++c)
                    sum[c] += static_cast<float>(weight) * sample[c];
            }
        }
        if (kind == Samples::records)
            to->pb_put(v, 0, width, records.data());
        else
            Store(to, kind, v, row);
    }
}
