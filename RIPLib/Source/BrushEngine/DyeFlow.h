// How watercolour flows and dries. A watercolour layer has three planes beside its visible pixels: water (the wet
// plane, floats), the dye that floats in it (the digital-wet plane) and the dye in the paper (the depth plane). All
// steps follow the water settings of the brush that painted.
#pragma once

#include "RIPLib/Source/BrushEngine/CurrentBrush.h"
#include "RIPLib/Source/BrushEngine/WetRows.h"
#include "RIPLib/Source/Raster/PictureView.h"

// The chance by which water finds its way: a table, since every pixel asks sixteen times.
namespace RandomBuffer {
inline constexpr int kMostAtOnce = 64;
void Reset(int32_t seed);
uint32_t Next16Bits();
const float* Numbers(uint32_t chance); // so many of them, from 0 to 1
} // namespace RandomBuffer

inline float as_share(float setting) { return setting > 0 ? std::min(setting, 1.0f) : 0; }

struct WaterSettings {
    explicit WaterSettings(const BrushDefinitionRecord&);
    bool operator==(const WaterSettings&) const = default;
    float FlowingShare() const;               // of a difference, that moves at once
    float StepsToDry(float water) const;      // about
    WaterSettings InOneStep(int steps) const; // which does about what so many do

    float pickup, dry_rate, evaporation_threshold, diffusion_amount, capillary_factor, grain_soak_in;
    float wind_direction, wind;
    float mixing = 0.2f; // how much of its dyes level water exchanges
    bool accurate;
};

// Of a layer's water, that which flows by the same settings: the blocks of pixels with its number. Near a border of
// blocks a pixel goes by chance with either side, anew at each step, so that two waters meet without an edge.
struct WaterPart {
    static constexpr int kBlock = 16;
    static constexpr uint8_t kNoWater = 255;

    bool Has(int x, int y) const { return !numbers || NumberAt(x, y) == number; }

    const uint8_t* numbers = nullptr; // null where all of it does
    int across = 0, down = 0;         // blocks
    uint8_t number = 0;
    uint32_t chance = 0; // of the step

private:
    uint8_t NumberAt(int x, int y) const {
        const uint32_t mixed =
            (static_cast<uint32_t>(x) * 73856093u ^ static_cast<uint32_t>(y) * 19349663u ^ chance) * 2654435769u;
        const auto stray = [mixed](int place, int shift, int blocks) {
            const int strayed = place + static_cast<int>(mixed >> shift & (kBlock - 1)) - kBlock / 2;
            return std::clamp(strayed / kBlock, 0, blocks - 1);
        };
        const uint8_t there = numbers[stray(y, 28, down) * across + stray(x, 24, across)];
        return there != kNoWater ? there : numbers[y / kBlock * across + x / kBlock];
    }
};

WetRows find_water(const PictureView& layer, const CRect& area);
// The visible pixels of part of a tile, from both kinds of dye.
void render_dye(const PictureView& layer, const CRect& area);
