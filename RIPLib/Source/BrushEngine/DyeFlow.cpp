/*
 * Supplies the chances, the settings and the final colours for watercolour that flows and dries.
 * Random numbers come from a shared table that can be exchanged for a private one, so that two
 * pieces of work do not disturb each other's sequence. The settings are copied from a brush and
 * can be condensed, so that one step does about what several would. Rendering adds floating and
 * settled dye and turns the sum into visible pixels.
 */
#include "RIPLib/Source/BrushEngine/DyeFlow.h"

#include "RIPLib/Source/BrushEngine/BrushDefinitionRecord.h"
#include "RIPLib/Source/BrushEngine/Chance.h"
#include "RIPLib/Source/BrushEngine/DyePixel.h"
#include "RIPLib/Source/BrushEngine/EngineContract.h"
#include "RIPLib/Source/BrushEngine/EngineMath.h"
#include "RIPLib/Source/StrokeBrushes/BrushGeometry.h"

#include <cmath>

namespace {

float water_of(uint32_t cell) { return std::bit_cast<float>(cell); }

} // namespace

class RandomBuffer::RandomTable {
public:
    static constexpr int kSize = 10000;

    RandomTable() { Fill(); }
    void Reset(int32_t seed) {
        seed_eng_rnd(seed);
        Fill();
        chance_ = Chance(static_cast<uint32_t>(seed));
        // Filling the table has used up 10000 numbers, so the generator is seeded again for those
        // who draw from it next.
        seed_eng_rnd(seed);
    }
    const float* Numbers(uint32_t chance) const { return &numbers_[static_cast<size_t>(chance % kSize)]; }
    uint32_t Next16Bits() { return chance_.Next16Bits(); }

private:
    void Fill() {
        std::generate_n(numbers_.begin(), kSize, urand);
        // The first numbers are repeated after the end, so a caller may read 64 in a row from any
        // start: from 9999 on, the next ones are numbers 0 to 62 again.
        std::copy_n(numbers_.begin(), RandomBuffer::kMostAtOnce, numbers_.begin() + kSize);
    }

    std::array<float, kSize + RandomBuffer::kMostAtOnce> numbers_;
    Chance chance_{0};
};

namespace {

std::unique_ptr<RandomBuffer::RandomTable>& random_table() {
    static auto table = std::make_unique<RandomBuffer::RandomTable>();
    return table;
}

} // namespace

void RandomBuffer::Reset(int32_t seed) { random_table()->Reset(seed); }
uint32_t RandomBuffer::Next16Bits() { return random_table()->Next16Bits(); }
const float* RandomBuffer::Numbers(uint32_t chance) { return random_table()->Numbers(chance); }
RandomBuffer::OwnChances::OwnChances() : table_(std::make_unique<RandomTable>(*random_table())) {}
RandomBuffer::OwnChances::~OwnChances() = default;
// Swaps rather than copies, so a second call restores the shared table and keeps the progress of
// the private one. Calls therefore have to come in pairs, as Use makes them.
void RandomBuffer::OwnChances::Exchange() { std::swap(table_, random_table()); }

WaterSettings::WaterSettings(const BrushDefinitionRecord& brush)
    : pickup(brush.pickup), dry_rate(brush.dry_rate), evaporation_threshold(brush.evaporation_threshold),
      diffusion_amount(brush.diffusion_amount), capillary_factor(brush.capillary_factor),
      grain_soak_in(brush.grain_soak_in), wind_direction(brush.diffuse_direction), wind(brush.diffuse_direction_amount),
      accurate(brush.diffuse_accurate) {}

float WaterSettings::FlowingShare() const {
    constexpr float kMostOfDifference = 0.8f; // with all of it, water would never come to rest
    return std::min(as_share(diffusion_amount), kMostOfDifference);
}

// Solves for water that loses its rate's share plus the threshold in a step. Water 1, rate 0.1 and
// threshold 0.01 give ln(11) / 0.1, about 24 steps. The lower bounds prevent division by zero.
float WaterSettings::StepsToDry(float water) const {
    const float rate = std::max(as_share(dry_rate), 0.0001f);
    return std::log1p(water * rate / std::max(evaporation_threshold, 0.0001f)) / rate;
}

WaterSettings WaterSettings::InOneStep(int steps) const {
    // What is left shrinks by the same factor each time: a part of 0.5 over 3 steps gives 1 -
    // 0.125 = 0.875.
    const auto repeated = [steps](float part) { return 1 - std::pow(1 - part, static_cast<float>(steps)); };
    const float rate = std::min(as_share(dry_rate), 0.9f);
    WaterSettings all = *this;
    all.pickup = repeated(as_share(pickup));
    all.dry_rate = repeated(rate);
    // A later loss weighs more when reckoned from the start, since the water has shrunk by then.
    // At rate 0.5, 3 steps need 1 + 2 + 4 = 7 times the threshold. The rate's cap of 0.9 keeps the
    // divisor above 0.
    for (int i = 1; i < steps; ++i)
        all.evaporation_threshold += evaporation_threshold / std::pow(1 - rate, static_cast<float>(i));
    all.diffusion_amount = repeated(as_share(diffusion_amount));
    // Dividing by the new flowing share makes up for its cap. With diffusion and mixing 0.5 over 3
    // steps, 0.875 is to be exchanged but only 0.8 flows, so mixing rises to about 0.55.
    if (const float flows = all.FlowingShare(); flows > 0)
        all.mixing = repeated(2 * mixing * FlowingShare()) / (2 * flows); // what is exchanged can come back
    return all;
}

WetRows find_water(const PictureView& layer, const CRect& area) {
    WetRows wet(layer.width, layer.height);
    wet.Find(*layer.wet, area, [](uint32_t cell) { return water_of(cell) > 0; });
    return wet;
}

void render_dye(const PictureView& layer, const CRect& area) {
    const auto light = ColorConverter::GetCMY2RGBTable();
    uint32_t settled[kTileSide], row[kTileSide];
    // The row buffers hold one tile's width, so a wider area is rendered only that far.
    const int count = std::min(area.Width(), kTileSide);
    for (int y = area.top; y < area.bottom; ++y) {
        layer.depth->pb_get(y, area.left, count, settled);
        layer.digital_wet->pb_get(y, area.left, count, row);
        for (int i = 0; i < count; ++i) {
            const dyePixel a(settled[i]), b(row[i]);
            const uint32_t color = uint32_t{light[a.GetCyan() + b.GetCyan()]} << 16 |
                                   uint32_t{light[a.GetMagenta() + b.GetMagenta()]} << 8 |
                                   light[a.GetYellow() + b.GetYellow()];
            // Pure white means no visible dye, and such a pixel is marked clear in its top byte;
            // other colours keep 0 there and are opaque.
            row[i] = color == 0xFFFFFF ? 0xFFFFFFFF : color;
        }
        layer.color->pb_put(y, area.left, count, row);
    }
}
