// How watercolour flows and dries. A watercolour layer has three planes beside its visible pixels: water (the wet
// plane, floats), the dye that floats in it (the digital-wet plane) and the dye in the paper (the depth plane). All
// steps follow the water settings of the brush that painted.
#pragma once

#include "RIPLib/Source/BrushEngine/CurrentBrush.h"
#include "RIPLib/Source/BrushEngine/WetRows.h"
#include "RIPLib/Source/Raster/PictureView.h"

#include <memory>

// The chance by which water finds its way: a table, since every pixel asks sixteen times.
namespace RandomBuffer {
inline constexpr int kMostAtOnce = 64;
void Reset(int32_t seed);
uint32_t Next16Bits();
const float* Numbers(uint32_t chance); // so many of them, from 0 to 1

// Those of work that goes on between strokes: neither has any of the other's.
class RandomTable;
class OwnChances {
public:
    OwnChances(); // as they would come next
    ~OwnChances();
    // All chances are these until the end of the scope.
    class Use {
    public:
        explicit Use(OwnChances& own) : own_(own) { own_.Exchange(); }
        ~Use() { own_.Exchange(); }
        Use(const Use&) = delete;
        Use& operator=(const Use&) = delete;

    private:
        OwnChances& own_;
    };

private:
    void Exchange();
    std::unique_ptr<RandomTable> table_;
};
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
    float mixing = 0.5f; // how much of its dyes level water exchanges
    bool accurate;
    bool stays_on_page = false; // or dry paper out of sight would draw paint from the edges of a picture
};

WetRows find_water(const PictureView& layer, const CRect& area);
// The visible pixels of part of a tile, from both kinds of dye.
void render_dye(const PictureView& layer, const CRect& area);
