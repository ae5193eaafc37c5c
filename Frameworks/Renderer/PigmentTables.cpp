#include "Frameworks/Renderer/Renderer.h"
#include "Platform/Basics/Rounding.h"

#include <array>
#include <cmath>

namespace Renderer {
namespace {

// Absorption is the logarithm of the light that comes back. The offset keeps it finite for black, and is small enough
// to keep pure colours pure, yet large enough that every channel value has an absorption of its own.
constexpr double kOffset = 6;

struct Tables {
    std::array<int16_t, 256> absorption;
    std::array<uint8_t, kDensityEntries> density;

    Tables() {
        const double scale = kLargestAbsorption / std::log((255 + kOffset) / kOffset);
        for (int value = 0; value < 256; ++value)
            absorption[value] = RoundHalfUp<int16_t>(scale * std::log((255 + kOffset) / (value + kOffset)));
        for (int sum = 0; sum < kDensityEntries; ++sum)
            density[sum] = RoundHalfUp<uint8_t>((255 + kOffset) * std::exp(-sum / scale) - kOffset);
    }
};

const Tables& tables() {
    static const Tables made;
    return made;
}

} // namespace

const int16_t* getAbsorptionTable() { return tables().absorption.data(); }
const uint8_t* getDensityTable() { return tables().density.data(); }

} // namespace Renderer
