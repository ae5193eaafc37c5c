#include "RIPLib/Source/BrushEngine/DyeFlow.h"

#include "RIPLib/Source/BrushEngine/BrushDefinitionRecord.h"
#include "RIPLib/Source/BrushEngine/DyePixel.h"
#include "RIPLib/Source/BrushEngine/EngineContract.h"
#include "RIPLib/Source/BrushEngine/EngineMath.h"
#include "RIPLib/Source/StrokeBrushes/BrushGeometry.h"

#include <numbers>

namespace {

float water_of(uint32_t cell) { return std::bit_cast<float>(cell); }
float share(float setting) { return setting > 0 ? std::min(setting, 1.0f) : 0; }

class RandomTable {
public:
    static constexpr int kSize = 10000, kMostAtOnce = 16;

    RandomTable() { Fill(); }
    void Reset(int32_t seed) {
        seed_eng_rnd(seed);
        Fill();
        next_ = (seed % kSize + kSize) % kSize;
        chance_ = static_cast<uint32_t>(seed);
        seed_eng_rnd(seed);
    }
    // The first comes twice in each round, so that rounds fall differently on the sixteen neighbours.
    const float* Next(int count) {
        const float* numbers = &numbers_[static_cast<size_t>(next_)];
        next_ += count;
        if (next_ > kSize) next_ -= kSize + 1;
        return numbers;
    }

    // Not from the table: a pixel would meet the same few numbers at each step, and its dyes would part.
    uint32_t Next16Bits() {
        chance_ = chance_ * 1664525 + 1013904223;
        return chance_ >> 16;
    }

private:
    void Fill() {
        std::generate_n(numbers_.begin(), kSize, urand);
        numbers_[kSize] = numbers_[0];
        std::copy_n(numbers_.begin(), kMostAtOnce, numbers_.begin() + kSize + 1);
    }

    std::array<float, kSize + 1 + kMostAtOnce> numbers_;
    int next_ = 0;
    uint32_t chance_ = 0;
};

RandomTable& random_table() {
    static RandomTable table;
    return table;
}

// Moves a share of each dye of `source` from one pixel to another. Parts of a whole amount move as often as they are
// due, in all dyes together: a colour that runs thin keeps its hue.
inline void move_dye(uint32_t source, Fixed share, uint32_t chance, uint32_t& from, uint32_t& to) {
    const dyePixel there(source);
    dyePixel giver(from), taker(to);
    const auto moved = [=](uint32_t amount, uint32_t left) {
        return std::min((amount * static_cast<uint32_t>(share) + chance) >> 16, left);
    };
    const uint32_t c = moved(there.GetCyan(), giver.GetCyan()), m = moved(there.GetMagenta(), giver.GetMagenta()),
                   y = moved(there.GetYellow(), giver.GetYellow());
    if (std::max({taker.GetCyan() + c, taker.GetMagenta() + m, taker.GetYellow() + y}) > dyePixel::kMost)
        return; // a part of it would lose its strongest dye
    giver.Store(giver.GetCyan() - c, giver.GetMagenta() - m, giver.GetYellow() - y);
    taker.StoreLimit(taker.GetCyan() + c, taker.GetMagenta() + m, taker.GetYellow() + y);
    from = giver.Get(), to = taker.Get();
}
Fixed fixed_share(float value) { return static_cast<Fixed>(share(value) * kFixedOne + 0.5f); }

float flowing_share(const WaterSettings& settings) {
    constexpr float kMostOfDifference = 0.8f; // with all of it, water would never come to rest
    return std::min(share(settings.diffusion_amount), kMostOfDifference);
}

struct Offset {
    int dy, dx;
};
// The ring at distance 2, counter-clockwise from the right, and that at distance 1 by its places in the first.
constexpr Offset kRing[16] = {{0, 2},  {-1, 2}, {-2, 2}, {-2, 1}, {-2, 0}, {-2, -1}, {-2, -2}, {-1, -2},
                              {0, -2}, {1, -2}, {2, -2}, {2, -1}, {2, 0},  {2, 1},   {2, 2},   {1, 2}};
constexpr int kSmallRing[8] = {4, 0, 12, 8, 6, 2, 14, 10};

// The wind blows toward the two neighbours between which its direction lies, the more often the nearer.
std::array<float, 16> wind_table(float direction, int step) {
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
    std::array<float, 16> chances{};
    chances[k] = 1 - t;
    chances[(k + step) % 16] = t;
    return chances;
}

template <int kNeighbours>
class Diffusion {
public:
    Diffusion(const PictureView& layer, const WaterSettings& settings, const PictureView* document,
              const WaterPart& part)
        : layer_(layer), settings_(settings), part_(part),
          document_(document && document->selection_masks ? document : nullptr),
          water_(*layer.wet, layer.width, layer.height), dye_(*layer.digital_wet, layer.width, layer.height),
          grain_(layer), selected_(layer) {
        const std::array<float, 16> wind = wind_table(settings.wind_direction, 16 / kNeighbours);
        for (int i = 0; i < kNeighbours; ++i) {
            const int k = kNeighbours == 16 ? i : kSmallRing[i], divisor = 16 / kNeighbours;
            offsets_[i] = {kRing[k].dy / divisor, kRing[k].dx / divisor};
            wind_[i] = wind[k];
        }
    }

    void Run(const WetRows& wet) {
        flow_through(
            wet, [this](int y, auto span) { Load(y, span); }, [this](int y, auto span) { FlowRow(y, span); },
            [this](int y, auto span) { water_.Store(y, span), dye_.Store(y, span); });
    }

private:
    static constexpr int kRun = 64;
    static constexpr float kLull = 0.05f; // how often the wind lets go of water that it can't drive on

    void Load(int y, WetRows::Span span) {
        water_.Load(y, span), dye_.Load(y, span), grain_.Load(y, span);
        if (document_) read_selection(*document_, layer_, y, span, selected_[y] + span.begin);
    }

    // For each of a run of pixels the neighbour that draws most: by being drier, by the paper, the wind and chance.
    // Neighbour by neighbour, so that the processor can take several pixels at a time.
    void Contest(int y, int left, int count, const float (*chance)[kRun], int* __restrict winner) {
        const float capillary = settings_.capillary_factor, gust = 40 * settings_.wind;
        const uint32_t* water = water_.before(y) + left;
        const uint8_t* grain = grain_[y] + left;
        float best[kRun];
        std::fill_n(best, count, -INFINITY);
        std::fill_n(winner, count, 0);
        for (int k = 0; k < kNeighbours; ++k) {
            const uint32_t* water_there = water_.before(y + offsets_[k].dy) + left + offsets_[k].dx;
            const uint8_t* grain_there = grain_[y + offsets_[k].dy] + left + offsets_[k].dx;
            const float wind = wind_[k];
            for (int i = 0; i < count; ++i) {
                const float luck = chance[k][i], falls = water_of(water[i]) - water_of(water_there[i]);
                const float lull = falls > 0 ? 0 : kLull, blown = wind > luck ? gust : 0;
                const float value = luck + (static_cast<float>(grain_there[i] - grain[i]) * capillary + falls +
                                            (luck < lull ? 0 : blown));
                const int wins = -static_cast<int>(value > best[i]);
                winner[i] = (k & wins) | (winner[i] & ~wins);
                best[i] = std::max(best[i], value);
            }
        }
    }

    void FlowRow(int y, WetRows::Span span) {
        // Where all water is blown one way, too much at once would gather in every other row, like a comb.
        const float amount = flowing_share(settings_), flowing = settings_.wind > 0 ? std::min(amount, 0.4f) : amount;
        const uint32_t *water = water_.before(y), *dye = dye_.before(y);
        uint32_t *new_water = water_.after(y), *new_dye = dye_.after(y);
        const uint32_t* water_at[kNeighbours];
        uint32_t *new_water_at[kNeighbours], *new_dye_at[kNeighbours];
        for (int k = 0; k < kNeighbours; ++k) {
            water_at[k] = water_.before(y + offsets_[k].dy) + offsets_[k].dx;
            new_water_at[k] = water_.after(y + offsets_[k].dy) + offsets_[k].dx;
            new_dye_at[k] = dye_.after(y + offsets_[k].dy) + offsets_[k].dx;
        }
        RandomTable& random = random_table();
        for (int left = span.begin; left < span.end; left += kRun) {
            const int count = std::min(kRun, span.end - left);
            bool any = false;
            for (int i = 0; i < count; ++i) {
                if (!(water_of(water[left + i]) > 0) || !part_.Has(left + i, y)) continue;
                any = true;
                const float* numbers = random.Next(kNeighbours);
                for (int k = 0; k < kNeighbours; ++k)
                    chance_[k][i] = numbers[k];
            }
            if (!any) continue;
            int winner[kRun];
            Contest(y, left, count, chance_, winner);
            for (int x = left; x < left + count; ++x) {
                const float here = water_of(water[x]);
                if (!(here > 0) || !part_.Has(x, y)) continue;
                Mingle(y, x, amount, random.Next16Bits());
                const int k = winner[x - left];
                const float now = water_of(new_water[x]) - water_of(new_water_at[k][x]);
                const float flow = std::min(here - water_of(water_at[k][x]), now) * flowing * Open(y, x, offsets_[k]);
                if (!(flow > 0)) continue;
                move_dye(dye[x], fixed_share(flow / here), random.Next16Bits(), new_dye[x], new_dye_at[k][x]);
                new_water[x] = std::bit_cast<uint32_t>(water_of(new_water[x]) - flow);
                new_water_at[k][x] = std::bit_cast<uint32_t>(water_of(new_water_at[k][x]) + flow);
            }
        }
    }

    // Water that stands level doesn't flow, but its dyes run together, with those of any neighbour.
    void Mingle(int y, int x, float amount, uint32_t chance) {
        const Offset way = offsets_[chance % kNeighbours];
        const int row = y + way.dy, column = x + way.dx;
        const float here = water_of(water_.before(y)[x]), there = water_of(water_.before(row)[column]);
        if (!(there > 0)) return;
        const float level = std::min(here, there) / std::max(here, there);
        const Fixed mixed =
            fixed_share(settings_.mixing * amount * level * std::min(Open(y, x, {0, 0}), Open(y, x, way)));
        uint32_t &dye_here = dye_.after(y)[x], &dye_there = dye_.after(row)[column];
        move_dye(dye_.before(y)[x], mixed, chance, dye_here, dye_there);
        move_dye(dye_.before(row)[column], mixed, chance, dye_there, dye_here);
    }

    // How far the selection lets water through.
    float Open(int y, int x, Offset way) {
        return document_ ? static_cast<float>(selected_[y + way.dy][x + way.dx]) / 255 : 1;
    }

    const PictureView& layer_;
    const WaterSettings& settings_;
    const WaterPart& part_;
    const PictureView* document_; // null when nothing is selected
    FlowWindow water_, dye_;
    GrainWindow grain_, selected_;
    Offset offsets_[kNeighbours];
    float wind_[kNeighbours];
    float chance_[kNeighbours][kRun] = {};
};

} // namespace

void RandomBuffer::Reset(int32_t seed) { random_table().Reset(seed); }
uint32_t RandomBuffer::Next16Bits() { return random_table().Next16Bits(); }

WaterSettings::WaterSettings(const BrushDefinitionRecord& brush)
    : pickup(brush.pickup), dry_rate(brush.dry_rate), evaporation_threshold(brush.evaporation_threshold),
      diffusion_amount(brush.diffusion_amount), capillary_factor(brush.capillary_factor),
      grain_soak_in(brush.grain_soak_in), wind_direction(brush.diffuse_direction), wind(brush.diffuse_direction_amount),
      accurate(brush.diffuse_accurate) {}

float WaterSettings::StepsToDry(float water) const {
    const float rate = std::max(share(dry_rate), 0.0001f);
    return std::log1p(water * rate / std::max(evaporation_threshold, 0.0001f)) / rate;
}

WaterSettings WaterSettings::InOneStep(int steps) const {
    const auto repeated = [steps](float part) { return 1 - std::pow(1 - part, static_cast<float>(steps)); };
    const float rate = std::min(share(dry_rate), 0.9f);
    WaterSettings all = *this;
    all.pickup = repeated(share(pickup));
    all.dry_rate = repeated(rate);
    for (int i = 1; i < steps; ++i)
        all.evaporation_threshold += evaporation_threshold / std::pow(1 - rate, static_cast<float>(i));
    all.diffusion_amount = repeated(share(diffusion_amount));
    if (const float flows = flowing_share(all); flows > 0)
        all.mixing = repeated(2 * mixing * flowing_share(*this)) / (2 * flows); // what is exchanged can come back
    return all;
}

WetRows find_water(const PictureView& layer, const CRect& area) {
    WetRows wet(layer.width, layer.height);
    wet.Find(*layer.wet, area, [](uint32_t cell) { return water_of(cell) > 0; });
    return wet;
}

void deposit_step(const PictureView& layer, WetRows& wet, const WaterSettings& settings, const WaterPart& part) {
    const Fixed pickup = fixed_share(settings.pickup);
    const float threshold = settings.evaporation_threshold, rate = settings.dry_rate, soak = settings.grain_soak_in;
    const auto width = static_cast<size_t>(layer.width);
    std::vector<uint32_t> water(width), floating(width), settled(width);
    std::vector<uint8_t> grain(width);
    for (int y = 0; y < wet.height(); ++y) {
        const WetRows::Span span = std::exchange(wet[y], {});
        if (span.count() == 0) continue;
        const std::pair<IPictureDatabase*, uint32_t*> rows[] = {
            {layer.wet, water.data()}, {layer.digital_wet, floating.data()}, {layer.depth, settled.data()}};
        for (const auto& [plane, cells] : rows)
            plane->pb_get(y, span.begin, span.count(), cells);
        read_grain(y + layer.offset_v - *glbUmbrane.grain_row_org,
                   span.begin + layer.offset_h - *glbUmbrane.grain_col_org, span.count(), grain.data());
        WetRows::Span still_wet;
        for (int i = 0; i < span.count(); ++i) {
            const float here = water_of(water[i]);
            if (!(here > 0) || !part.Has(span.begin + i, y)) continue;
            RandomTable& random = random_table();
            if (pickup > 0) move_dye(settled[i], pickup, random.Next16Bits(), settled[i], floating[i]);
            const float gone = threshold > here ? here : threshold + (here - threshold) * rate, dried = gone / here;
            const float settles = dried >= 1 ? 1 : ((grain[i] * 0.0039216f - 1) * soak + 1) * std::max(dried, 0.0f);
            move_dye(floating[i], fixed_share(settles), random.Next16Bits(), floating[i], settled[i]);
            water[i] = std::bit_cast<uint32_t>(std::max(here - gone, 0.0f));
            if (here > gone) still_wet.Add({span.begin + i, span.begin + i + 1});
        }
        wet[y] = still_wet;
        for (const auto& [plane, cells] : rows)
            plane->pb_put(y, span.begin, span.count(), cells);
    }
}

void diffuse_step(const PictureView& layer, const WetRows& wet, const WaterSettings& settings,
                  const PictureView* document, const WaterPart& part) {
    if (!settings.accurate) return Diffusion<16>(layer, settings, document, part).Run(wet);
    Diffusion<8>(layer, settings, document, part).Run(wet);
    // Blown water moves less at once, but twice as often.
    if (settings.wind > 0) Diffusion<8>(layer, settings, document, part).Run(wet.Grown(1));
}

void render_dye(const PictureView& layer, const CRect& area) {
    const auto light = ColorConverter::GetCMY2RGBTable();
    uint32_t settled[kTileSide], row[kTileSide];
    const int count = std::min(area.Width(), kTileSide);
    for (int y = area.top; y < area.bottom; ++y) {
        layer.depth->pb_get(y, area.left, count, settled);
        layer.digital_wet->pb_get(y, area.left, count, row);
        for (int i = 0; i < count; ++i) {
            const dyePixel a(settled[i]), b(row[i]);
            const uint32_t color = uint32_t{light[a.GetCyan() + b.GetCyan()]} << 16 |
                                   uint32_t{light[a.GetMagenta() + b.GetMagenta()]} << 8 |
                                   light[a.GetYellow() + b.GetYellow()];
            row[i] = color == 0xFFFFFF ? 0xFFFFFFFF : color;
        }
        layer.color->pb_put(y, area.left, count, row);
    }
}
