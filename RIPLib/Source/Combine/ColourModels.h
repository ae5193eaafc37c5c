// Colour arithmetic on packed pixels: cylindrical models, linear and subtractive mixing, premultiplied transparency.
// A model word holds hue, saturation, lightness (or brightness) and the pixel's top byte, from the highest byte down.
// Hue is a circle of 256 steps: 0 blue, 85 red, 171 green.
#pragma once

#include "RIPLib/Source/Raster/RasterTypes.h"

// Hue, saturation, brightness.
uint32_t RIP_rgb2hsb(uint32_t pixel);
uint32_t RIP_hsb2rgb(uint32_t hsb);
// Hue, saturation, lightness, in integers.
uint32_t RIP_rgb2hsv(uint32_t pixel);
uint32_t RIP_hsv2rgb(uint32_t hsl);

// The same for rows; out may be in.
void rgb2hsb_row(const uint32_t* in, uint32_t* out, int32_t count);
void hsb2rgb_row(const uint32_t* in, uint32_t* out, int32_t count);
void rgb2hsv_row(const uint32_t* in, uint32_t* out, int32_t count);
void hsv2rgb_row(const uint32_t* in, uint32_t* out, int32_t count);

// The parts of a model word, and a word with some parts from one and the rest from another.
inline constexpr uint32_t kModelHue = 0xFF000000, kModelSaturation = 0x00FF0000, kModelLight = 0x0000FF00;
constexpr uint32_t combine_model_words(uint32_t parts, uint32_t from, uint32_t rest) {
    return (from & parts) | (rest & ~parts);
}
// Grey has no hue, and its saturation says nothing about one: then what lies below stays as it is.
constexpr bool grey_has_no_say(uint32_t parts, uint32_t from, uint32_t rest) {
    const bool grey_above = (from & kModelSaturation) == 0, grey_below = (rest & kModelSaturation) == 0;
    return (parts == kModelHue && grey_above) || (parts == kModelSaturation && (grey_above || grey_below));
}
// How bright a pixel looks, from 0 to 25500.
constexpr uint32_t pixel_luminance(uint32_t pixel) {
    return 30 * (pixel >> 16 & 0xFF) + 59 * (pixel >> 8 & 0xFF) + 11 * (pixel & 0xFF);
}

// a moved toward b by weight / 65536; the top byte of the result is 0.
inline uint32_t RIP_mix_colors(uint32_t a, uint32_t b, uint16_t weight) {
    const int32_t w = weight >> 1;
    const auto channel = [=](int shift) {
        const int32_t from = (a >> shift) & 0xFF, to = (b >> shift) & 0xFF;
        return static_cast<uint32_t>(from + (((to - from) * w + 16383) >> 15)) << shift;
    };
    return channel(16) | channel(8) | channel(0);
}
// Subtractive mix of b into a through the absorption and density tables; the top byte of the result is 0.
uint32_t RIP_colormix1(uint32_t a, uint32_t b, uint16_t weight);

inline float ClampChannel(float x) { return x < 0.0f ? 0.0f : x > 1.0f ? 1.0f : x; }
void RIP_premultiply_alpha(uint32_t pixel, float& alpha, float& red, float& green, float& blue);
uint32_t RIP_unpremultiply_alpha(float alpha, float red, float green, float blue);
void RIP_ApplyOpacity(float opacity, float& alpha, float& red, float& green, float& blue);

// The forms for CPixel. The lightness pair works in double precision and rounds otherwise than the integer pair.
CPixel RGBToHSV(CPixel pixel);
CPixel hsv2rgb(CPixel hsl);
inline CPixel rgb2hsb(CPixel pixel) { return CPixel(RIP_rgb2hsb(pixel.Get())); }
inline CPixel hsb2rgb(CPixel hsb) { return CPixel(RIP_hsb2rgb(hsb.Get())); }

// Weights are 16.16 (mix) or 0 to 1 (mix_float). Between the ends a keeps its top byte; at full weight b comes whole.
inline CPixel mix(CPixel a, CPixel b, int32_t weight) {
    if (weight > 65535) return b;
    if (weight <= 0) return a;
    const int32_t w = weight >> 1;
    const auto channel = [=](int shift) {
        const int32_t from = a.Get() >> shift & 0xFF, to = b.Get() >> shift & 0xFF;
        return static_cast<uint32_t>(from + (((to - from) * w + 16384) >> 15)) << shift;
    };
    return CPixel((a.Get() & 0xFF000000) | channel(16) | channel(8) | channel(0));
}
CPixel mix_float(CPixel a, CPixel b, float weight);
