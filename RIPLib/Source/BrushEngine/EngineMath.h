// Numbers of the engines: 16.16 mathematics, colour mixing, packed hue-saturation-lightness colours, random numbers.
// Pixels are 0xTTRRGGBB with the transparency or mask byte on top.
#pragma once

#include "Platform/Basics/FixMath.h"
#include "Platform/Basics/Types.h"

#include <algorithm>
#include <cmath>

// 16.16 results are rounded and saturate at both ends.
Fixed FixedPower(Fixed base, Fixed exponent); // 0 for a base next to nothing
Fixed FixExp(Fixed);
Fixed FixLog(Fixed); // the most negative number for 0 and below

// A setting as 16.16, rounded; the engines' way to read the floats of a brush definition.
Fixed to_fixed(double);

int16_t myround(float); // halves away from zero
int16_t trueround(double);
int16_t truefloor(double);
int16_t trueceiling(double);
int32_t longtrueround(double); // halves up

bool RectOutsideRect(const Rect& a, const Rect& b);
void rangeit(int32_t& value, int32_t max);
float fsqrtrecip(double x, float a, float b); // about 1 / sqrt(x) for a = 0.5, b = 3

// The ticks within which a second click makes a double click.
constexpr int32_t GetDoubleTime() { return 32; }

inline uint32_t mix_channel(uint32_t c0, uint32_t c1, int shift, uint16_t weight) {
    const int32_t a = c0 >> shift & 255, b = c1 >> shift & 255;
    return static_cast<uint32_t>((a + (((b - a) * (weight >> 1) + 16383) >> 15)) & 255) << shift;
}
// From c0 to c1 by a 16-bit weight; the result has no top byte.
inline uint32_t mix_colors(uint32_t c0, uint32_t c1, uint16_t weight) {
    return mix_channel(c0, c1, 16, weight) | mix_channel(c0, c1, 8, weight) | mix_channel(c0, c1, 0, weight);
}
uint16_t mixing_weight(float share);                                 // for whole rows
uint32_t mix_colors_mask(uint32_t c0, uint32_t c1, uint16_t weight); // mixes the top byte too
uint32_t mix_colors_float(uint32_t c0, uint32_t c1, float weight);

// Paint on a brush changes little by little, by less than a pixel's colour can tell.
struct CarriedPaint {
    float channels[3] = {}; // blue first

    CarriedPaint(uint32_t pixel = 0) {
        for (int i = 0; i < 3; ++i)
            channels[i] = static_cast<float>(pixel >> (8 * i) & 255);
    }
    uint32_t Get() const {
        uint32_t pixel = 0;
        for (int i = 0; i < 3; ++i)
            pixel |= static_cast<uint32_t>(channels[i] + 0.5f) << (8 * i);
        return pixel;
    }
    CarriedPaint Toward(const CarriedPaint& other, float share) const {
        CarriedPaint mixed;
        share = std::clamp(share, 0.0f, 1.0f);
        for (int i = 0; i < 3; ++i)
            mixed.channels[i] = channels[i] + (other.channels[i] - channels[i]) * share;
        return mixed;
    }
};

// Hue in the highest byte (0 blue, 85 red, 170 green), then saturation, lightness and the pixel's top byte.
uint32_t rgb2hsv(uint32_t pixel);
uint32_t hsv2rgb(uint32_t packed);
// The same in 12 bits each.
void rgb2hsv2(uint32_t pixel, uint16_t out[3]);
uint32_t hsv2rgb2(const uint16_t in[3]);

// The generator of dabs, jitter, grain and clone offsets. A stroke repeats when its seed is put back.
extern int32_t seed;
extern bool random_going;
void start_rnd();
int32_t rnd();
Fixed FixRand();                    // 0 to just below 1.0
double urand_local();               // 0 to 1
double urand_local(int32_t& state); // from a generator of the caller's

// The generator of the stroke brushes.
int32_t eng_rnd();
void seed_eng_rnd(int32_t);
int32_t eng_rnd_seed(); // with which it would go on
float urand();

class IRandomInitializer {
public:
    virtual ~IRandomInitializer() = default;
    virtual void Reset(int32_t seed) = 0;
};

// A generator of its own.
class CRandom : public IRandomInitializer {
public:
    CRandom();
    void Reset(int32_t seed) override;
    int32_t Random();
    float URandom(); // 0 to 1
    void SetSeed(int32_t);
    int32_t GetSeed() const { return seed_; }

private:
    // Numbers passed over by a reset, so that near seeds part; strokes recorded by their seed count on it.
    static constexpr int kWarmUp = 191;

    int32_t seed_ = 0;
};

// Blocks that know their size; making one asks the raster library for room first. Null when memory is short.
void* SMmalloc(uint32_t size);
void* SMrealloc(void* block, uint32_t size); // keeps the old block on failure
void SMmfree(void* block);
void eng_filllong(uint32_t* destination, int32_t count, uint32_t value);

// Puts the renderer's colour tables into the brush state.
bool load_colormix_tables();
