// How the water of a layer takes turns, for the files that let it flow and dry.
#pragma once

#include "RIPLib/Source/BrushEngine/Chance.h"
#include "RIPLib/Source/BrushEngine/WaterSheet.h"
#include "Source/WetMedia/WatercolourLayer.h"

#include <algorithm>
#include <cmath>

// Drying at once takes no longer than a painter waits: with much to do, the steps grow, the more so the less still
// moves. The last water stands still, or each large step would leave a rim. Water that never dries is stopped.
struct water_color_layer::Pace {
    explicit Pace(double all) : work(all), left(std::min(180e6, 2 * all + 1e6)), still(left / 10) {}

    int NextStep(double pixels, bool new_round) {
        constexpr double kLargest = 64;
        if (new_round) size = std::clamp(std::ceil(work / (2 * std::max(left, 1.0))), 1.0, kLargest);
        left -= pixels, work -= size * pixels;
        return static_cast<int>(size);
    }
    bool Flows() const { return left > still; }

    double work;        // pixels, each counted at every small step
    double left, still; // as many as there is time for, and as are kept for the last water
    double size = 1;    // of a step
};

// Some rows' water, taken out of the planes to flow for some steps.
struct water_color_layer::Turn {
    std::vector<CutPixel> cut; // by the selection
    WaterSheet sheet;
    int steps, size; // how many are left, and how large they are
    bool new_round;
};

// All the water that is left, on its way to dry at once. The painter may go on meanwhile: it keeps to the selection in
// which it was painted, and has chances of its own, so that it looks the same however long that takes.
struct water_color_layer::Drying {
    Drying(water_color_layer&, const canvas&, double work);
    ~Drying();
    Drying(const Drying&) = delete;
    Drying& operator=(const Drying&) = delete;

    const water_color_layer& item;
    const canvas& doc;
    Pace pace;
    std::vector<uint8_t> selected; // of all pixels of the layer; empty where nothing holds the water
    RandomBuffer::OwnChances chances;
    std::unique_ptr<Turn> turn;
};
