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
        return Seen(absorption_[channel] + Added(paint, edge));
    }
    int Absorbed(uint32_t channel) const { return absorption_[channel]; }
    int Added(uint32_t paint, uint32_t edge) const {
        return absorption_[paint] * edge_strength(static_cast<int>(edge), fringe_) >> 12;
    }
    uint32_t Seen(int absorbed) const { return density_[std::min(absorbed, kDensityEntries - 1)]; }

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

void applyWetPaintLayer(uint32_t* pixels, const uint32_t* wet, int32_t count, float fringe, bool dye) {
    const WetMix mix(fringe);
    for (int32_t i = 0; i < count; ++i) {
        const uint32_t paint = wet[i], pixel = pixels[i];
        if (paint == 0) continue;
        // What the pixel with the paint on it absorbs over white; then the least opacity that can look like that.
        const int opacity = static_cast<int>(255 - (pixel >> 24));
        const uint32_t edge = paint >> 24;
        const auto painted = [&](int shift) {
            const auto colour = static_cast<int>(pixel >> shift & 255);
            const int own = dye ? mix.Absorbed(static_cast<uint32_t>(colour)) * opacity / 255
                                : mix.Absorbed(static_cast<uint32_t>(255 - ((255 - colour) * opacity + 127) / 255));
            return own + mix.Added(paint >> shift & 255, edge);
        };
        const int red = painted(16), green = painted(8), blue = painted(0);
        const uint32_t clear = std::min({pixel >> 24, mix.Seen(red), mix.Seen(green), mix.Seen(blue)});
        const uint32_t cover = 255 - clear;
        const auto stored = [&](int absorbed) {
            if (clear == 255) return 255u;
            // A dye's opacity thins what it absorbs.
            if (dye) return mix.Seen((absorbed * 255 + static_cast<int>(cover / 2)) / static_cast<int>(cover));
            return ((mix.Seen(absorbed) - clear) * 255 + cover / 2) / cover;
        };
        pixels[i] = clear << 24 | stored(red) << 16 | stored(green) << 8 | stored(blue);
    }
}

} // namespace Renderer
