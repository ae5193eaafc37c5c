// Small services for the engines that render pixel by pixel.
#pragma once

#include "RIPLib/Source/BrushEngine/CanvasVectors.h"
#include "RIPLib/Source/Raster/RasterTypes.h"

#include <optional>

// Many thin layers of paint: rounded to the nearest value each time, a channel that is less than half way off would
// never move, and the paint lose its hue. So what lies in between is rounded as chance (16 bits) has it, the same for
// all.
constexpr uint32_t kNearest = 32768;

// From one value toward another, by a weight in 16.16.
inline uint32_t toward(uint32_t old, uint32_t fresh, Fixed weight, uint32_t chance) {
    const auto from = static_cast<int32_t>(old & 255), to = static_cast<int32_t>(fresh & 255);
    return static_cast<uint32_t>(from + (((to - from) * weight + static_cast<int32_t>(chance)) >> 16)) & 255;
}
// The colour alone.
inline uint32_t toward_color(uint32_t old, uint32_t fresh, Fixed weight, uint32_t chance = kNearest) {
    const auto channel = [&](int shift) { return toward(old >> shift, fresh >> shift, weight, chance) << shift; };
    return channel(16) | channel(8) | channel(0);
}
// Paint on a layer's pixel, which it makes more opaque.
[[gnu::always_inline]] inline uint32_t mix_into_layer(uint32_t fresh, uint32_t old, Fixed amount, uint32_t chance) {
    if (old >> 24 == 0) return toward_color(old, fresh, amount, chance); // what covers goes on covering
    const uint32_t clear = toward(old >> 24, 0, amount, chance);
    const uint32_t mixed = toward_color(seen_over_white(old), fresh, amount, chance);
    return clear == 255 ? old : trans_mask_encode(clear, mixed >> 16, mixed >> 8 & 255, mixed & 255);
}

// Raises or lowers depths as the brush state asks; bristles also smooth them towards the depth they carry.
class DepthMix {
public:
    DepthMix();
    uint32_t operator()(uint32_t fresh, uint32_t old, Fixed amount) const {
        if (amount == 0) return old;
        const int64_t towards = int64_t{static_cast<int32_t>(fresh - old)} * amount >> 16;
        const auto step = static_cast<int32_t>(depth_ * amount >> 15);
        const int32_t depth =
            static_cast<int32_t>(old) + static_cast<int32_t>(towards * smoothing_ >> 8) + sign_ * step;
        return static_cast<uint32_t>(std::clamp(depth, 0, 65535));
    }

private:
    int64_t smoothing_ = 0, depth_;
    int32_t sign_;
};

// Mixes a new colour into an old one by an amount in 16.16, as the brush state's mask and transparency ask.
uint32_t NewBrushMix(uint32_t fresh, uint32_t old, Fixed amount, uint32_t chance);
uint8_t NewBrushMaskMix(uint8_t fresh, uint8_t old, Fixed amount, uint32_t chance);
// While set, NewBrushMix mixes depth values instead.
extern bool override_depth;

// The current gradient at a place from 0 to 1.
uint32_t GradientLookup(float place);
// The current pattern at fractions of its height and width; black without one.
CPixel PatternLookup(float a, float b);
// The same for brushes that leave out what is clear: what is half clear comes without the ground that shows through it.
CPixel PatternPaint(float a, float b);
extern std::optional<uint32_t> pattern_ground; // of the library's pattern, when it is of one colour
// The paint that, covering so much of the ground (1 to 255), looks like this.
uint32_t colour_off_ground(uint32_t seen, uint32_t ground, int cover);
// A colour as the brush's colour variability varies it.
CPixel GetRandomColor(uint32_t color);
