/*
 * Flattens the lightness of an area by total-variation flow and puts the result back under the old
 * colours. SmartBlur first fills a scratch plane with one lightness per pixel, its float bits kept
 * in a 32-bit cell, then has Flow::Step change that plane many times over, and at last joins each
 * new lightness with the colour of its pixel. The steps touch the scratch plane alone, so a stop
 * during them comes before the pass that rewrites the pixels.
 */
#include "Source/autopainting/SmartBlur.h"

#include "Platform/Basics/Rounding.h"

#include <bit>
#include <vector>

namespace {

using Row = std::vector<float>;
constexpr float kLevel = 1.0f / 255;

struct Channels {
    float red, green, blue;
    explicit Channels(uint32_t p)
        : red((p >> 16 & 255) * kLevel), green((p >> 8 & 255) * kLevel), blue((p & 255) * kLevel) {}
};

// Runs from 0 to 219: white gives 65.481 + 128.553 + 24.966 = 219, black 0.
float lightness_of(uint32_t pixel) {
    const Channels c(pixel);
    return static_cast<float>(65.481 * c.red + 128.553 * c.green + 24.966 * c.blue);
}

// Replaces the lightness and keeps both colour differences, which are computed from the pixel
// itself. 0.00456621 is 1/219, so white with a lightness of 219 has y = 1 and cr = cb = 0, and
// each level comes out as 255.
uint32_t with_lightness(uint32_t pixel, float lightness) {
    const Channels c(pixel);
    const double y = lightness * 0.00456621;
    const auto cr = static_cast<float>(112 * c.red - 93.786 * c.green - 18.214 * c.blue);
    const auto cb = static_cast<float>(-37.797 * c.red - 74.203 * c.green + 112 * c.blue);
    const auto level = [](double value) -> uint32_t { return RoundHalfEven<uint8_t>(value * 255); };
    return with_colour(pixel, level(y + 0.00625893 * cr) << 16 | level(y - 0.00153632 * cb - 0.00318811 * cr) << 8 |
                                  level(y + 0.00791071 * cb));
}

// Differences are central, and one-sided at the ends.
void GradientX(const Row& in, Row& out) {
    // Needs at least one element, or last wraps around. In a row of one element last is 0, and so
    // is the difference. The two rows must be different ones, because in[i - 1] is read after
    // out[i - 1] is written.
    const size_t last = in.size() - 1;
    for (size_t i = 1; i < last; ++i)
        out[i] = 0.5f * (in[i + 1] - in[i - 1]);
    out[0] = last ? in[1] - in[0] : 0;
    if (last) out[last] = in[last] - in[last - 1];
}

// Works down the plane in place: of what a row needs from the step before, three rows are at hand.
class Flow {
public:
    Flow(const picture_database& plane, const Rect& area)
        : plane_(plane), area_(area), cells_(area.right - area.left), change_(cells_.size()) {
        for (auto* rows : {light_, across_, down_})
            std::fill_n(rows, 3, change_);
    }

    // Moving row y takes the directions of rows y - 1 to y + 1, and those of y + 1 take the
    // lightness down to y + 2. Loading therefore runs two rows ahead of writing, and no row is
    // read after this step has changed it. With y = -1 row 1 is loaded and row 0 gets its
    // directions; with y = 0 row 2 is loaded, row 1 gets its directions and row 0 moves. Stopping
    // midway leaves the upper rows one step ahead.
    bool Step(float time, const std::function<bool(double)>& report) {
        const int height = area_.bottom - area_.top;
        Load(0);
        for (int y = -1; y < height; ++y) {
            if (y + 2 < height) Load(y + 2);
            if (y + 1 < height) FindDirections(y + 1);
            if (y >= 0) Move(y, time);
            if (!report(double(y + 1) / height)) return false;
        }
        return true;
    }

private:
    void Load(int y) {
        plane_->pb_get(area_.top + y, area_.left, static_cast<int>(cells_.size()), cells_.data());
        std::ranges::transform(cells_, light_[y % 3].begin(), [](uint32_t cell) { return std::bit_cast<float>(cell); });
    }

    // In the first and the last row one neighbour is the row itself, so the distance is 1 and the
    // share doubles. The rows asked for must still be in their slots of y % 3.
    void GradientY(const Row* rows, int y, Row& out) const {
        const int above = std::max(y - 1, 0), below = std::min(y + 1, area_.bottom - area_.top - 1);
        const float share = below - above == 2 ? 0.5f : 1;
        for (size_t i = 0; i < out.size(); ++i)
            out[i] = share * (rows[below % 3][i] - rows[above % 3][i]);
    }

    void FindDirections(int y) {
        Row &across = across_[y % 3], &down = down_[y % 3];
        GradientX(light_[y % 3], across);
        GradientY(light_, y, down);
        for (size_t i = 0; i < across.size(); ++i) {
            const float squared = across[i] * across[i] + down[i] * down[i];
            // Scales the gradient to length 1, so (3, 4) becomes (0.6, 0.8): a steep edge pulls no
            // harder than a faint one, which is why edges survive. Where it is flat, both parts
            // stay 0.
            const float scale = 1 / (std::sqrt(squared > 0 ? squared : 1) + 0.000001f);
            across[i] *= scale, down[i] *= scale;
        }
    }

    void Move(int y, float time) {
        Row& down = across_[y % 3]; // its directions are spent after the next line
        GradientX(across_[y % 3], change_);
        // The result goes into the row of across_, as down_[y % 3] has to stay intact: the next
        // row reads it as the one above.
        GradientY(down_, y, down);
        for (size_t i = 0; i < cells_.size(); ++i)
            cells_[i] = std::bit_cast<uint32_t>(light_[y % 3][i] + (change_[i] + down[i]) * time);
        plane_->pb_put(area_.top + y, area_.left, static_cast<int>(cells_.size()), cells_.data());
    }

    const picture_database& plane_;
    Rect area_;
    // Stays between area_ and change_: members are initialised in this order, and each takes its
    // size from the one before.
    std::vector<uint32_t> cells_;
    Row change_, light_[3], across_[3], down_[3];
};

} // namespace

bool SmartBlur(const EffectPass& pass, bool show_progress, float amount) {
    constexpr ProgressTitle kSmoothing{4, 176};
    const float time = std::clamp(amount, 0.0f, 4.0f) * 32;
    // Keeps each step at a length of 1 or less. An amount of 0.05 gives a time of 1.6 and 4 steps
    // of 0.4; the largest amount, 4, gives 128 steps of 1.
    const int steps = std::max(4, Truncate(std::ceil(time)));
    const picture_database light = scratch_plane(*pass.target, kFloatData);
    const EffectProgress progress(pass, show_progress ? kSmoothing : ProgressTitle{});
    read_rows(pass, {}, [&](int row, std::span<uint32_t> pixels) {
        for (uint32_t& pixel : pixels)
            pixel = std::bit_cast<uint32_t>(lightness_of(on_paper(pass, pixel)));
        light->pb_put(row, pass.area.left, pass.width(), pixels.data());
    });
    Flow flow(light, pass.area);
    // The steps share the progress with the final pass: of 32 steps each takes 1/33, and the last
    // 1/33 is left for writing the pixels.
    for (int step = 0; step < steps; ++step)
        if (!flow.Step(time / static_cast<float>(steps),
                       [&](double done) { return progress.Report((step + done) / (steps + 1)); }))
            return false;
    std::vector<uint32_t> cells(pass.width());
    return change_rows(pass, progress, double(steps) / (steps + 1), [&](int row, std::span<uint32_t> pixels) {
        light->pb_get(row, pass.area.left, pass.width(), cells.data());
        for (size_t i = 0; i < pixels.size(); ++i)
            pixels[i] =
                off_paper(pass, pixels[i], with_lightness(on_paper(pass, pixels[i]), std::bit_cast<float>(cells[i])));
    });
}
