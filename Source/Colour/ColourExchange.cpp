/*
 * Exchanges colours of the colour set for their alternates, row by row, with soft edges following
 * along. Exchange keeps a ring of rows as they were before the change, filled by Look, and Changed
 * reads from it: a pixel whose colour is in the set gets the alternate, another is tested as a
 * mixture of the colours on either side. swap_rgb_colors has to read the rows within reach of a
 * row before it writes that row, and tells whether a pixel changed.
 */
#include "Source/Colour/ColourExchange.h"

#include "RIPLib/Source/Raster/PixelWords.h"
#include "Source/Colour/ColourSet.h"
#include "Source/Colour/Rgb.h"
#include "Source/ToneEffects/EffectFrame.h"

#include <algorithm>
#include <array>
#include <cstdlib>
#include <unordered_map>
#include <vector>

namespace {

// As far as anybody can see. Strokes are rounded, and thin paint on a layer has its colour only roughly.
bool is_nearly(const Rgb& colour, const Rgb& other, int paint) {
    constexpr int kRounding = 3;
    const Rgb apart = colour - other;
    // The less paint, the more a colour may be off: 3 at the full paint of 255, 15 at a paint of
    // 51.
    return std::max({std::abs(apart.r), std::abs(apart.g), std::abs(apart.b)}) * paint <= kRounding * 255;
}

struct Seen {
    Rgb colour, becomes;
    int paint = 255; // 0 where a layer is clear
    bool in_set = false;
};

class Exchange {
public:
    static constexpr int kReach = 4; // of a soft edge to either side of a pixel

    explicit Exchange(const EffectPass& pass)
        : area_(pass.area), on_layer_(pass.on_layer()), rows_(size_t{kRows} * pass.width()) {}

    void Look(int y, std::span<const uint32_t> row) {
        std::ranges::transform(row, &At(0, y), [this](uint32_t pixel) { return See(pixel); });
    }

    // Once the rows within reach were looked at.
    uint32_t Changed(int x, int y) {
        const Seen& own = At(x, y);
        return (!own.paint || own.in_set ? own.becomes : BetweenColours(x, y)).Pixel();
    }

private:
    static constexpr int kRows = 2 * kReach + 1;

    // The ring has 9 rows, so row y + 5 overwrites row y - 4, which is out of reach once y is
    // done.
    Seen& At(int x, int y) { return rows_[static_cast<size_t>((y - area_.top) % kRows) * RectWidthOf(area_) + x]; }

    Seen See(uint32_t pixel) {
        if (!on_layer_) pixel &= kColourBits;
        const Rgb colour(pixel);
        const int paint = 255 - static_cast<int>(top_byte(pixel));
        const auto [known, is_new] = known_.try_emplace(pixel, Seen{colour, colour, paint});
        // The set is searched once for a pixel value that has paint; later pixels of that value
        // come from known_.
        const int16_t index = is_new && paint ? lookup_color2(pixel, nullptr) : -1;
        if (index < 0) return known->second;
        const crec& nearest = color_set_records()[static_cast<size_t>(index)];
        Seen& seen = known->second;
        seen.in_set = is_nearly(colour, Rgb(nearest.color), paint);
        const bool stays = nearest.alternate == kNoAlternateColor || nearest.alternate == nearest.color;
        if (seen.in_set && !stays) seen.becomes = Rgb(nearest.alternate);
        return seen;
    }

    // What lies on one side of a soft edge: a colour of the set, or whatever is beyond reach of the edge.
    const Seen* End(int x, int y, int across, int down) {
        const Seen* end = nullptr;
        for (int step = 1; step <= kReach; ++step) {
            const int h = x + step * across, v = y + step * down;
            if (h < 0 || h >= RectWidthOf(area_) || v < area_.top || v >= area_.bottom) return end;
            end = &At(h, v);
            // A clear pixel means the edge of the paint, not a mixture of two colours.
            if (!end->paint) return nullptr;
            if (end->in_set) return end;
        }
        return end;
    }

    Rgb BetweenColours(int x, int y) {
        constexpr std::array<std::array<int, 2>, 4> kWays{{{1, 0}, {0, 1}, {1, 1}, {1, -1}}};
        const Rgb own = At(x, y).colour;
        const int paint = At(x, y).paint;
        Rgb changed = own;
        int widest = 0;
        for (const auto& [across, down] : kWays) {
            const Seen *a = End(x, y, across, down), *b = a ? End(x, y, -across, -down) : nullptr;
            if (!b) continue;
            const Rgb way = b->colour - a->colour;
            const int length = way * way;
            // The way with the widest contrast wins. Starting at 0, widest also turns away equal
            // ends, whose length of 0 would be the divisor below.
            if (length <= widest) continue;
            // share is where the pixel lies between the ends. In one channel, with a at 0, b at
            // 200 and own at 50, it is 50 * 200 / 40000 = 0.25; if a becomes 100 and b stays, the
            // pixel moves by 100 * 0.75 to 125.
            const float share = std::clamp(static_cast<float>((own - a->colour) * way) / length, 0.0f, 1.0f);
            if (!is_nearly(own, a->colour + way.Share(share), paint)) continue;
            widest = length;
            changed = own + (a->becomes - a->colour).Share(1 - share) + (b->becomes - b->colour).Share(share);
        }
        return changed;
    }

    Rect area_;
    bool on_layer_;
    std::vector<Seen> rows_; // as they were, round the one that changes
    std::unordered_map<uint32_t, Seen> known_;
};

} // namespace

bool swap_rgb_colors(const EffectPass& pass) {
    Exchange exchange(pass);
    bool found = false;
    EffectPass ahead = pass;
    // Empty at first, so that the top row reads 5 rows ahead, itself included, and a later one
    // just the row that comes into reach, until the bottom is met.
    ahead.area.bottom = ahead.area.top;
    return change_rows(pass, {},
                       [&](int y, std::span<uint32_t> row) {
                           ahead.area.top = ahead.area.bottom;
                           ahead.area.bottom =
                               static_cast<int16_t>(std::min<int>(pass.area.bottom, y + Exchange::kReach + 1));
                           read_rows(ahead, {}, [&](int below, std::span<const uint32_t> pixels) {
                               exchange.Look(below, pixels);
                           });
                           for (size_t x = 0; x < row.size(); ++x) {
                               const uint32_t changed = with_colour(row[x], exchange.Changed(static_cast<int>(x), y));
                               found = found || changed != row[x];
                               row[x] = changed;
                           }
                       }) &&
           found;
}
