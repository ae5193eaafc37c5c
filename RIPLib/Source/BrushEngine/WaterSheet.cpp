#include "RIPLib/Source/BrushEngine/WaterSheet.h"

#include "RIPLib/Source/BrushEngine/DyePixel.h"
#include "RIPLib/Source/BrushEngine/EngineContract.h"
#include "RIPLib/Source/Raster/EachProcessor.h"

#include <bit>
#include <numbers>
#ifdef __SSE2__
#include <emmintrin.h>
#endif

namespace {

using Wash [[gnu::vector_size(16)]] = float;

constexpr int kWater = 3, kMostNeighbours = 16;
constexpr float kFull = dyePixel::kMost;
constexpr Wash kDyes = {1, 1, 1, 0}, kOnlyWater = {0, 0, 0, 1}, kNothing = {}, kMost = {kFull, kFull, kFull, INFINITY};

// A dye that doesn't fit would be lost, and the hue with it.
bool fits(Wash wash) {
#ifdef __SSE2__
    return _mm_movemask_ps(_mm_or_ps(_mm_cmplt_ps(wash, kNothing), _mm_cmpgt_ps(wash, kMost))) == 0;
#else
    const auto out = (wash < kNothing) | (wash > kMost);
    return (out[0] | out[1] | out[2] | out[3]) == 0;
#endif
}

void settle(Wash& from, Wash& to, float part) {
    const Wash moved = from * kDyes * part;
    if (!fits(to + moved)) return;
    from -= moved, to += moved;
}

// Some of the water runs to where there is less, with the dye in it.
void run(Wash before, Wash before_there, float part, Wash& from, Wash& to) {
    const float here = before[kWater], now = from[kWater] - to[kWater];
    const float flow = std::max(std::min(here - before_there[kWater], now) * part, 0.0f);
    Wash moved = before * (flow / here);
    moved = moved < from ? moved : from;
    if (!fits(to + moved)) moved = moved * kOnlyWater;
    from -= moved, to += moved;
}

// Water that stands level doesn't run, but its dyes mix.
void mingle(Wash before, Wash before_there, float part, Wash& here, Wash& there) {
    const float low = std::min(before[kWater], before_there[kWater]),
                high = std::max(before[kWater], before_there[kWater]);
    const Wash moved = (before_there - before) * kDyes * (part * low / high);
    const Wash mixed = here + moved, rest = there - moved;
    if (fits(mixed) && fits(rest)) here = mixed, there = rest;
}

Wash wash_of(uint32_t dyes, float water) {
    const dyePixel dye(dyes);
    return Wash{static_cast<float>(dye.GetCyan()), static_cast<float>(dye.GetMagenta()),
                static_cast<float>(dye.GetYellow()), water};
}

// Whole amounts. What is over goes on to the next pixel, so that none is lost.
class Rounding {
public:
    explicit Rounding(uint32_t chance) { over_ = (static_cast<float>(chance & 0xFFFF) / 65536 - 0.5f) * kDyes; }
    uint32_t operator()(Wash wash) {
        const Wash due = wash + over_;
        const auto whole = [&](int i) {
            const auto amount = static_cast<uint32_t>(std::clamp(due[i] + 0.5f, 0.0f, kFull));
            over_[i] = due[i] - static_cast<float>(amount);
            return amount;
        };
        dyePixel dye;
        const uint32_t cyan = whole(0), magenta = whole(1), yellow = whole(2);
        dye.Store(cyan, magenta, yellow);
        return dye.Get();
    }

private:
    Wash over_;
};

// Helpers come only where the work is worth calling them: all wait for each other several times at every step.
int threads_for(const WetRows& wet) {
    constexpr int kMost = 8, kPixelsForOne = 40000;
    return std::clamp(wet.Pixels() / kPixelsForOne, 1, kMost);
}

struct Offset {
    int dy, dx;
};
// The ring at distance 2, counter-clockwise from the right; every second one gives that at distance 1.
constexpr Offset kRing[kMostNeighbours] = {{0, 2},  {-1, 2}, {-2, 2}, {-2, 1}, {-2, 0}, {-2, -1}, {-2, -2}, {-1, -2},
                                           {0, -2}, {1, -2}, {2, -2}, {2, -1}, {2, 0},  {2, 1},   {2, 2},   {1, 2}};

// The wind blows toward the two neighbours between which its direction lies, the more often the nearer.
std::array<float, kMostNeighbours> wind_table(float direction, int step) {
    constexpr float kTurn = 2 * std::numbers::pi_v<float>;
    const auto within_turn = [](float angle) { return angle - kTurn * std::floor(angle / kTurn); };
    const auto angle_of = [&](int k) {
        return k == 16 ? kTurn
                       : within_turn(std::atan2(static_cast<float>(-kRing[k].dy), static_cast<float>(kRing[k].dx)));
    };
    const float wind = within_turn(direction);
    int k = 0;
    while (k + step < 16 && angle_of(k + step) < wind)
        k += step;
    const float t = (wind - angle_of(k)) / (angle_of(k + step) - angle_of(k));
    std::array<float, kMostNeighbours> chances{};
    chances[k] = 1 - t;
    chances[(k + step) % 16] = t;
    return chances;
}

class Chance {
public:
    // Well mixed, or the same few columns would go the same way at every step.
    Chance(uint32_t seed, int row) : state_(seed * 2654435769u ^ static_cast<uint32_t>(row) * 2246822519u) {
        for (const uint32_t factor : {0x85EBCA6Bu, 0xC2B2AE35u})
            state_ = (state_ ^ state_ >> 15) * factor;
        state_ ^= state_ >> 16;
    }
    uint32_t Next() {
        state_ = state_ * 1664525 + 1013904223;
        return state_ >> 16;
    }

private:
    uint32_t state_;
};

struct Bidder {
    const float *draw, *luck;
    float wind;
};

// For each of a run of pixels the neighbour that draws most: by being drier, by the paper, the wind and chance.
[[gnu::flatten]] EACH_PROCESSOR void find_ways(const Bidder* bidders, int neighbours, const float* __restrict here,
                                               float gust, int count, int* __restrict ways) {
    constexpr float kLull = 0.05f; // how often the wind lets go of water that it can't drive on
    float best[RandomBuffer::kMostAtOnce];
    std::fill_n(best, count, -INFINITY);
    for (int k = 0; k < neighbours; ++k) {
        const float* __restrict draw = bidders[k].draw;
        const float* __restrict luck = bidders[k].luck;
        const float wind = bidders[k].wind;
        const auto bid = [&](int i, float value) {
            const int wins = -static_cast<int>(value > best[i]);
            ways[i] = (k & wins) | (ways[i] & ~wins);
            best[i] = std::max(best[i], value);
        };
        if (wind > 0 && gust > 0)
            for (int i = 0; i < count; ++i) {
                const float lull = draw[i] > here[i] ? 0 : kLull, blown = wind > luck[i] ? gust : 0;
                bid(i, luck[i] + draw[i] + (luck[i] < lull ? 0 : blown));
            }
        else
            for (int i = 0; i < count; ++i)
                bid(i, luck[i] + draw[i]);
    }
}

} // namespace

// What all rows of a pass have in common.
struct WaterSheet::Pass {
    Pass(const WaterSettings& s, const WaterPart& p)
        : part(p), neighbours(s.accurate ? 8 : 16), reach(s.accurate ? 1 : 2), capillary(s.capillary_factor),
          gust(40 * s.wind), seed(RandomBuffer::Next16Bits()) {
        // Where all water is blown one way, too much at once would gather in every other row, like a comb.
        const float amount = s.FlowingShare();
        flowing = s.wind > 0 ? std::min(amount, 0.4f) : amount;
        mixing = amount * s.mixing;
        const int step = 16 / neighbours;
        const std::array<float, 16> winds = wind_table(s.wind_direction, step);
        for (int k = 0; k < neighbours; ++k)
            offsets[k] = {kRing[k * step].dy / step, kRing[k * step].dx / step}, wind[k] = winds[k * step];
    }

    const WaterPart& part;
    int neighbours, reach;
    float capillary, gust, flowing, mixing;
    uint32_t seed;
    Offset offsets[kMostNeighbours];
    float wind[kMostNeighbours];
};

WaterSheet::WaterSheet(const PictureView& layer, const WetRows& wet, int steps, const PictureView* document)
    : layer_(layer), wet_(wet), changed_(layer.width, layer.height),
      rows_(static_cast<size_t>(layer.height + 2 * kReach)), selective_(document && document->selection_masks),
      crew_(threads_for(wet)) {
    size_t size = 0;
    for (int y = -kReach; y < layer.height + kReach; ++y) {
        const WetRows::Span near = wet.Near(y, kReach * steps);
        if (near.count() == 0) continue;
        Row& added = row(y) = {std::max(near.begin, -kReach), std::min(near.end, layer.width + kReach)};
        added.first = size - static_cast<size_t>(added.begin);
        size += static_cast<size_t>(added.end - added.begin);
    }
    for (std::unique_ptr<Wash[]>* cells : {&floating_, &before_, &settled_})
        *cells = std::make_unique_for_overwrite<Wash[]>(size);
    draw_ = std::make_unique_for_overwrite<float[]>(size);
    for (std::unique_ptr<uint8_t[]>* cells : {&soak_, &rise_, &selected_})
        *cells = std::make_unique_for_overwrite<uint8_t[]>(size);
    for (int y = 0; y < layer.height; ++y)
        if (row(y).end > row(y).begin) Load(y, selective_ ? document : nullptr);
}

void WaterSheet::Load(int y, const PictureView* document) {
    const WetRows::Span span{std::max(row(y).begin, 0), std::min(row(y).end, static_cast<int>(layer_.width))};
    const auto count = static_cast<size_t>(span.count());
    std::vector<uint32_t> water(count), floating(count), settled(count);
    layer_.wet->pb_get(y, span.begin, span.count(), water.data());
    layer_.digital_wet->pb_get(y, span.begin, span.count(), floating.data());
    layer_.depth->pb_get(y, span.begin, span.count(), settled.data());
    const size_t first = At(y, span.begin);
    for (size_t i = 0; i < count; ++i) {
        floating_[first + i] = wash_of(floating[i], std::bit_cast<float>(water[i]));
        settled_[first + i] = wash_of(settled[i], 0);
    }
    const int v = y + layer_.offset_v, h = span.begin + layer_.offset_h;
    read_grain(v - *glbUmbrane.grain_row_org, h - *glbUmbrane.grain_col_org, span.count(), &soak_[first]);
    read_grain(v + *glbUmbrane.grain_y_offset, h + *glbUmbrane.grain_x_offset, span.count(), &rise_[first]);
    if (document) read_selection(*document, layer_, y, span, &selected_[first]);
}

void WaterSheet::Store() {
    Rounding floating(RandomBuffer::Next16Bits()), settled(RandomBuffer::Next16Bits());
    std::vector<uint32_t> cells;
    for (int y = 0; y < changed_.height(); ++y) {
        const WetRows::Span span = changed_[y];
        if (span.count() == 0) continue;
        cells.resize(static_cast<size_t>(span.count()));
        const auto put = [&](IPictureDatabase& plane, const std::unique_ptr<Wash[]>& from, auto&& cell_of) {
            const Wash* first = &from[At(y, span.begin)];
            std::transform(first, first + span.count(), cells.begin(), cell_of);
            plane.pb_put(y, span.begin, span.count(), cells.data());
        };
        put(*layer_.wet, floating_, [](Wash wash) { return std::bit_cast<uint32_t>(wash[kWater]); });
        put(*layer_.digital_wet, floating_, std::ref(floating));
        put(*layer_.depth, settled_, std::ref(settled));
    }
}

void WaterSheet::ForBands(int top, int bottom, int turns, uint32_t chance, const std::function<void(int)>& use_row) {
    constexpr int kBand = 32;
    const int above = (kBand << 15) + static_cast<int>(chance % (2 * kBand)) + layer_.offset_v;
    const auto band_of = [above](int y) { return (y + above) / kBand; };
    const int first = band_of(top), end = band_of(bottom - 1) + 1;
    for (int turn = 0; turn < turns; ++turn) {
        const int begin = first + (first + turn) % turns;
        crew_.ForEach((end - begin + turns - 1) / turns, [&](int i) {
            const int y = (begin + i * turns) * kBand - above;
            for (int row = std::max(y, top); row < std::min(y + kBand, bottom); ++row)
                use_row(row);
        });
    }
}

void WaterSheet::Dry(const WaterSettings& settings, const WaterPart& part) {
    for (int y = 0; y < wet_.height(); ++y)
        changed_[y].Add(wet_[y]);
    ForBands(0, wet_.height(), 1, 0, [&](int y) { DryRow(y, settings, part); });
}

void WaterSheet::DryRow(int y, const WaterSettings& settings, const WaterPart& part) {
    const float threshold = settings.evaporation_threshold, pickup = as_share(settings.pickup);
    const WetRows::Span span = wet_[y];
    WetRows::Span still_wet;
    for (int x = span.begin; x < span.end; ++x) {
        const size_t i = At(y, x);
        Wash floating = floating_[i], settled = settled_[i];
        const float here = floating[kWater];
        if (!(here > 0)) continue;
        if (part.Has(x, y)) {
            if (pickup > 0) settle(settled, floating, pickup);
            const float gone = std::min(threshold + std::max(here - threshold, 0.0f) * settings.dry_rate, here);
            const float soaks = (soak_[i] * 0.0039216f - 1) * settings.grain_soak_in + 1;
            settle(floating, settled, gone < here ? as_share(soaks * gone / here) : 1);
            floating[kWater] = here - gone;
            floating_[i] = floating, settled_[i] = settled;
        }
        if (floating[kWater] > 0) still_wet.Add({x, x + 1});
    }
    wet_[y] = still_wet;
}

void WaterSheet::Flow(const WaterSettings& settings, const WaterPart& part) {
    const Pass pass(settings, part);
    RunPass(pass);
    // Blown water moves less at once, but twice as often.
    if (settings.accurate && settings.wind > 0) RunPass(Pass(settings, part));
}

void WaterSheet::RunPass(const Pass& pass) {
    const CRect bounds = wet_.Bounds();
    if (bounds.Null()) return;
    ForBands(bounds.top - pass.reach, bounds.bottom + pass.reach, 1, 0,
             [&](int y) { Prepare(y, wet_.Near(y, pass.reach), pass.capillary); });
    ForBands(bounds.top, bounds.bottom, 2, pass.seed, [&](int y) { FlowRow(y, pass); });
    wet_ = wet_.Grown(pass.reach);
    for (int y = 0; y < wet_.height(); ++y)
        changed_[y].Add(wet_[y]);
}

// Beyond its edges the layer goes on as it ends.
void WaterSheet::Prepare(int y, WetRows::Span span, float capillary) {
    const int inside = std::clamp(y, 0, layer_.height - 1);
    for (int x = span.begin; x < span.end; ++x) {
        const size_t i = At(y, x);
        const int column = std::clamp(x, 0, layer_.width - 1);
        if (inside != y || column != x) {
            const size_t edge = At(inside, column);
            floating_[i] = floating_[edge], rise_[i] = rise_[edge], selected_[i] = selected_[edge];
        }
        before_[i] = floating_[i];
        draw_[i] = rise_[i] * capillary - floating_[i][kWater];
    }
}

void WaterSheet::FlowRow(int y, const Pass& pass) {
    const WetRows::Span span = wet_[y];
    if (span.count() == 0) return;
    ptrdiff_t away[kMostNeighbours];
    for (int k = 0; k < pass.neighbours; ++k) {
        const auto [dy, dx] = pass.offsets[k];
        away[k] = static_cast<ptrdiff_t>(At(y + dy, span.begin + dx) - At(y, span.begin));
    }
    Chance chance(pass.seed, y + layer_.offset_v);
    for (int left = span.begin; left < span.end; left += RandomBuffer::kMostAtOnce) {
        const int count = std::min(RandomBuffer::kMostAtOnce, span.end - left);
        const size_t first = At(y, left);
        const Wash* before = &before_[first];
        if (std::none_of(before, before + count, [](Wash wash) { return wash[kWater] > 0; })) continue;
        Bidder bidders[kMostNeighbours];
        for (int k = 0; k < pass.neighbours; ++k)
            bidders[k] = {&draw_[first + away[k]], RandomBuffer::Numbers(chance.Next()), pass.wind[k]};
        int ways[RandomBuffer::kMostAtOnce];
        find_ways(bidders, pass.neighbours, &draw_[first], pass.gust, count, ways);
        Wash* floating = &floating_[first];
        const uint8_t* selected = selective_ ? &selected_[first] : nullptr;
        for (int n = 0; n < count; ++n) {
            if (!(before[n][kWater] > 0) || !pass.part.Has(left + n, y)) continue;
            const auto open = [&](ptrdiff_t other) { // how far the selection lets water through
                return selected ? static_cast<float>(std::min(selected[n], selected[other])) / 255 : 1;
            };
            const ptrdiff_t any = n + away[chance.Next() & (pass.neighbours - 1)], to = n + away[ways[n]];
            mingle(before[n], before[any], pass.mixing * open(any), floating[n], floating[any]);
            run(before[n], before[to], pass.flowing * open(to), floating[n], floating[to]);
        }
    }
}
