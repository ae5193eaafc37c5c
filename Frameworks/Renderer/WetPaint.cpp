#include "Frameworks/Renderer/Renderer.h"
#include "Platform/Basics/Rounding.h"

#include <algorithm>

namespace Renderer {
namespace {

constexpr int kEvenPaint = 65; // the top byte of wet paint away from its edge
constexpr int kDarkestRim = 3; // times more pigment; a rim lies under few dabs

// How much of its pigment the paint shows by its top byte: 4096 where it is even.
int edge_strength(int edge, int fringe) {
    return edge <= kEvenPaint ? 4096 * edge / kEvenPaint : 4096 + fringe * (edge - kEvenPaint) / (255 - kEvenPaint);
}

class WetMix {
public:
    explicit WetMix(float fringe) : fringe_(Truncate(kDarkestRim * 4096 * std::clamp(fringe, 0.0f, 1.0f))) {}

    uint32_t operator()(uint32_t channel, uint32_t paint, uint32_t edge) const {
        const int sum =
            absorption_[channel] + (absorption_[paint] * edge_strength(static_cast<int>(edge), fringe_) >> 12);
        return density_[std::min(sum, kDensityEntries - 1)];
    }

private:
    int fringe_;
    const int16_t* absorption_ = getAbsorptionTable();
    const uint8_t* density_ = getDensityTable();
};

} // namespace

void applyWetPaint(uint32_t* pixels, const uint32_t* wet, int32_t count, float fringe) {
    const WetMix mix(fringe);
    for (int32_t i = 0; i < count; ++i) {
        const uint32_t paint = wet[i], pixel = pixels[i];
        if (paint == 0) continue;
        const uint32_t edge = paint >> 24;
        pixels[i] = (pixel & 0xFF000000) | mix(pixel >> 16 & 255, paint >> 16 & 255, edge) << 16 |
                    mix(pixel >> 8 & 255, paint >> 8 & 255, edge) << 8 | mix(pixel & 255, paint & 255, edge);
    }
}

void applyWetPaintLayer(uint32_t* pixels, const uint32_t* wet, int32_t count, float fringe) {
    const WetMix mix(fringe);
    for (int32_t i = 0; i < count; ++i) {
        const uint32_t paint = wet[i], pixel = pixels[i];
        if (paint == 0) continue;
        // The pixel as seen over white, with the paint on it; then the least opacity that can look like that.
        uint32_t clear = pixel >> 24;
        const uint32_t opacity = 255 - clear, edge = paint >> 24;
        const auto painted = [&](int shift) {
            const uint32_t seen = 255 - ((255 - (pixel >> shift & 255)) * opacity + 127) / 255;
            return mix(seen, paint >> shift & 255, edge);
        };
        const uint32_t red = painted(16), green = painted(8), blue = painted(0);
        clear = std::min({clear, red, green, blue});
        const auto stored = [&](uint32_t seen) {
            return clear == 255 ? 255u : ((seen - clear) * 255 + (255 - clear) / 2) / (255 - clear);
        };
        pixels[i] = clear << 24 | stored(red) << 16 | stored(green) << 8 | stored(blue);
    }
}

} // namespace Renderer
