/*
 * Converts packed pixels to hue words and back, mixes pairs of pixels, and turns packed pixels
 * into premultiplied floats and back for merging layers. The integer conversions are built from
 * branch-free helpers, and the single-pixel and row functions share the same formulas, so both
 * give a pixel the same result. On the way back the highest, lowest and middle channel are found
 * first, then handed out by sixths of the hue circle. The top byte holds transparency, 0 for
 * opaque and 255 for clear, and rides in the lowest byte of a model word.
 */
#include "RIPLib/Source/Combine/ColourModels.h"

#include "Platform/Basics/Rounding.h"
#include "RIPLib/Source/PicDB/TileManager.h"
#include "RIPLib/Source/Raster/EachProcessor.h"

namespace {
struct Channels {
    int32_t top, red, green, blue;
    explicit Channels(uint32_t word)
        : top(word >> 24), red(word >> 16 & 0xFF), green(word >> 8 & 0xFF), blue(word & 0xFF) {}
};

// Nothing is masked here, so each colour part must already lie in 0 to 255; a larger or negative
// one would run into the bytes above it.
uint32_t Pack(int32_t top, int32_t a, int32_t b, int32_t c) {
    return static_cast<uint32_t>(top) << 24 | static_cast<uint32_t>(a) << 16 | static_cast<uint32_t>(b) << 8 |
           static_cast<uint32_t>(c);
}

// The hue byte keeps the low bits only, so that the circle closes.
uint32_t PackModel(int32_t hue, int32_t saturation, int32_t light, int32_t top) {
    return Pack(hue & 0xFF, saturation, light, top);
}

// The conversions have no branches and no calls, so that the compiler turns their rows into vector code.
#define FORMULA [[gnu::always_inline]] inline

// The flag becomes a mask of all ones or all zeros, which leaves a or b. Both are worked out
// whichever is chosen, so a division in either needs a divisor other than zero; hence Larger(...,
// 1) in the callers.
FORMULA int32_t Choose(bool first, int32_t a, int32_t b) { return b ^ ((a ^ b) & -static_cast<int32_t>(first)); }
FORMULA int32_t Larger(int32_t a, int32_t b) { return a > b ? a : b; }
FORMULA int32_t Smaller(int32_t a, int32_t b) { return a < b ? a : b; }

// Exact for the small numbers here: a true quotient is never so near the next whole number that it would round up.
FORMULA int32_t Quotient(int32_t a, int32_t b) {
    return static_cast<int32_t>(static_cast<float>(a) / static_cast<float>(b));
}

// Members are initialised in the order of their declaration and d is made from the other two, so
// it has to stay last.
struct Range {
    int32_t max, min, d;
    FORMULA explicit Range(const Channels& c)
        : max(Larger(Larger(c.red, c.green), c.blue)), min(Smaller(Smaller(c.red, c.green), c.blue)), d(max - min) {}
    // What the hue rests on, in sixths of d: the difference of the two smaller channels.
    FORMULA int32_t Difference(const Channels& c) const {
        // Where channels tie for the largest, red goes before green and green before blue.
        // ByLargest must test in the same order, or the difference would be added to another
        // colour's base hue.
        return Choose(max == c.red, c.green - c.blue, Choose(max == c.green, c.blue - c.red, c.red - c.green));
    }
};

// One of three values by the largest channel.
FORMULA int32_t ByLargest(const Channels& c, const Range& r, int32_t red, int32_t green, int32_t blue) {
    return Choose(r.max == c.red, red, Choose(r.max == c.green, green, blue));
}

// One of six values by the sixth of the circle that the hue lies in.
FORMULA int32_t BySector(int32_t h, int32_t a, int32_t b, int32_t c, int32_t d, int32_t e, int32_t f) {
    const int32_t first = Choose(h < 43, a, Choose(h < 85, b, c)), second = Choose(h < 171, d, Choose(h < 213, e, f));
    return Choose(h < 128, first, second);
}

FORMULA uint32_t ToBrightness(uint32_t pixel) {
    const Channels c(pixel);
    const Range r(c);
    // For red 200, green 100, blue 50, d is 150 and the difference 50: 50 * 256 / 900 gives 14,
    // and red's base of 85 makes the hue 99. With blue largest the turn can be negative, and
    // PackModel wraps -21 to 235.
    const int32_t turn = Quotient(r.Difference(c) * 256, 6 * Larger(r.d, 1)) + ByLargest(c, r, 85, 171, 0);
    // In a grey pixel all channels tie and red's 85 would come out, so its hue is set to 0 here.
    return PackModel(Choose(r.d == 0, 0, turn), Quotient(r.d * 255, Larger(r.max, 1)), r.max, c.top);
}

FORMULA uint32_t FromBrightness(uint32_t hsb) {
    const int32_t h = hsb >> 24, s = hsb >> 16 & 0xFF, v = hsb >> 8 & 0xFF, a = hsb & 0xFF;
    const int32_t m = s * v / 255, p = v - m;
    // The middle channel rises above p by the hue's distance, 0 to 42 steps, from the end of its
    // sixth where it is lowest. Hue 99, saturation 191, brightness 200: m is 149, p is 51, and 14
    // steps past 85 add 48, so the pixel is 200, 99, 51. A round trip from 200, 100, 50 is thus a
    // step off in two channels.
    const int32_t x = p + (6 * m * BySector(h, h, 85 - h, h - 85, 170 - h, h - 171, 255 - h) >> 8);
    return Pack(a, BySector(h, x, v, v, x, p, p), BySector(h, p, p, x, v, v, x), BySector(h, v, x, p, p, x, v));
}

FORMULA uint32_t ToLightness(uint32_t pixel) {
    const Channels c(pixel);
    const Range r(c);
    const int32_t sum = r.max + r.min, light = (sum + 1) >> 1;
    // The divisor is about the widest spread this lightness allows: the sum in the dark half, 511
    // less the sum in the light half. 200, 100, 50 gives 150 * 256 / 250 = 153. A full spread
    // comes to 256 and is cut to 255.
    const int32_t saturation = Smaller(255, Quotient(r.d << 8, Larger(Choose(light > 128, 511 - sum, sum), 1)));
    // 512 and 1024 are two and four sixths of the circle, added before the division so that the
    // hue is cut to a whole number once. Grey needs no case of its own, since a d of 0 clears the
    // numerator.
    const int32_t turn = Quotient(r.Difference(c) * 256 + r.d * ByLargest(c, r, 512, 1024, 0), 6 * Larger(r.d, 1));
    return PackModel(turn, saturation, light, c.top);
}

FORMULA uint32_t FromLightness(uint32_t hsl) {
    const int32_t h = hsl >> 24, s = hsl >> 16 & 0xFF, l = hsl >> 8 & 0xFF, a = hsl & 0xFF;
    // Hue 99, saturation 153, lightness 125 gives a peak of 199 and a base of 51. Lightness and
    // saturation both at 255 give a peak of 256, which is why the channels are limited before
    // packing.
    const int32_t peak = Choose(l <= 128, l * (s + 256) >> 8, l + s - (s * l >> 8)), base = 2 * l - peak;
    const int32_t d = peak - base, q = h * 6 * d / 255;
    const int32_t high = Smaller(peak, 255), low = Smaller(base, 255);
    const int32_t ramp = low + BySector(h, q, 2 * d - q, 6 * d * (h - 85) >> 8, 4 * d - q, q - 4 * d, 6 * d - q);
    const int32_t x = Smaller(ramp, 255);
    return Pack(a, BySector(h, x, high, high, x, low, low), BySector(h, low, low, x, high, high, x),
                BySector(h, high, x, low, low, x, high));
}

} // namespace

uint32_t RIP_rgb2hsb(uint32_t pixel) { return ToBrightness(pixel); }
uint32_t RIP_hsb2rgb(uint32_t hsb) { return FromBrightness(hsb); }
uint32_t RIP_rgb2hsv(uint32_t pixel) { return ToLightness(pixel); }
uint32_t RIP_hsv2rgb(uint32_t hsl) { return FromLightness(hsl); }

// Each pixel is read before its place is written, so a row can be converted in place.
EACH_PROCESSOR void rgb2hsb_row(const uint32_t* in, uint32_t* out, int32_t count) {
    for (int32_t i = 0; i < count; ++i)
        out[i] = ToBrightness(in[i]);
}
EACH_PROCESSOR void hsb2rgb_row(const uint32_t* in, uint32_t* out, int32_t count) {
    for (int32_t i = 0; i < count; ++i)
        out[i] = FromBrightness(in[i]);
}
EACH_PROCESSOR void rgb2hsv_row(const uint32_t* in, uint32_t* out, int32_t count) {
    for (int32_t i = 0; i < count; ++i)
        out[i] = ToLightness(in[i]);
}
EACH_PROCESSOR void hsv2rgb_row(const uint32_t* in, uint32_t* out, int32_t count) {
    for (int32_t i = 0; i < count; ++i)
        out[i] = FromLightness(in[i]);
}

// Here a keeps its whole absorption at any weight, and b's share is added on top: an absorption of
// 1000 adds 500 at weight 32768 and 999 at 65535. The sum indexes the density table directly, so
// that table has to reach as far as two absorptions together.
uint32_t RIP_colormix1(uint32_t a, uint32_t b, uint16_t weight) {
    const int16_t* absorption = HostInfoStorage::absorption_table;
    const uint8_t* density = HostInfoStorage::density_table;
    const auto channel = [=](int shift) {
        const int32_t own = absorption[a >> shift & 0xFF], added = absorption[b >> shift & 0xFF];
        return static_cast<uint32_t>(density[own + (added * weight >> 16)]) << shift;
    };
    return channel(16) | channel(8) | channel(0);
}

// Top byte 51 gives alpha 0.8, and a red of 200 becomes 0.8 * 200 / 255, about 0.627.
void RIP_premultiply_alpha(uint32_t pixel, float& alpha, float& red, float& green, float& blue) {
    constexpr float kScale = 0.003921569f;
    const Channels c(pixel);
    alpha = static_cast<float>(c.top) * -kScale + 1.0f;
    red = alpha * (static_cast<float>(c.red) * kScale);
    green = static_cast<float>(c.green) * kScale * alpha;
    blue = static_cast<float>(c.blue) * kScale * alpha;
}

uint32_t RIP_unpremultiply_alpha(float alpha, float red, float green, float blue) {
    // A clear pixel has no colour to recover, and the division below would be by zero.
    if (alpha == 0.0f) return 0xFF000000;
    const float k = 255.0f / alpha;
    // To the nearest, or else layers would lose a little of their colours whenever they are merged.
    const auto channel = [k](float x) { return static_cast<int32_t>(std::min(ClampChannel(x) * k, 255.0f) + 0.5f); };
    const auto top = static_cast<int32_t>(std::clamp(alpha * -255.0f + 255.0f, 0.0f, 255.0f) + 0.5f);
    return Pack(top, channel(red), channel(green), channel(blue));
}

// Colours shrink together with alpha, so their quotient, the colour that unpremultiplying gives
// back, stays the same.
void RIP_ApplyOpacity(float opacity, float& alpha, float& red, float& green, float& blue) {
    alpha *= opacity;
    red *= opacity;
    green *= opacity;
    blue *= opacity;
}

CPixel RGBToHSV(CPixel pixel) {
    constexpr double kScale = 0.00392156862745098;
    const double r = pixel.Red() * kScale, g = pixel.Green() * kScale, b = pixel.Blue() * kScale;
    const double max = std::max({r, g, b}), min = std::min({r, g, b}), sum = min + max, d = max - min;
    const double light = sum * 0.5;
    double saturation = 0, hue = 0;
    // Grey keeps hue and saturation 0. The test also keeps black and white from dividing by zero.
    if (d != 0) {
        saturation = d / (light > 0.5 ? 2.0 - sum : sum);
        saturation = saturation > 1.0 ? 255.0 : saturation * 255.0;
        // Red 200, green 100, blue 50 gives 350 / 900 of the circle, 99.6, which rounds to 100
        // where the integer form cuts to 99.
        const double numerator = max == r ? 2 * d + g - b : max == g ? 4 * d + b - r : r - g;
        hue = numerator / (6 * d) * 256.0;
    }
    const auto byte = [](double x) { return RoundHalfAway<int32_t>(static_cast<float>(x)) & 0xFF; };
    return CPixel(PackModel(byte(hue), byte(saturation), byte(light * 255.0), pixel.Top()));
}

CPixel hsv2rgb(CPixel hsl) {
    const uint32_t word = hsl.Get();
    const double h = (word >> 24) * 0.00390625, s = (word >> 16 & 0xFF) * 0.00392156862745098,
                 l = (word >> 8 & 0xFF) * 0.00392156862745098;
    const double q = l > 0.5 ? s + l - s * l : (s + 1.0) * l;
    double p = 2 * l - q;
    const double d = q - p;
    // Rounding ends in a mask of the low byte, so 256 would turn into 0; values above 1 are held
    // at 255 first.
    const auto limited = [](double x) { return x > 1.0 ? 255.0 : x * 255.0; };
    const double high = limited(q);
    p = std::min(p, 1.0);
    const double low = 255.0 * p;

    const auto pack = [&](double red, double green, double blue) {
        const auto byte = [](double x) { return RoundHalfAway<int32_t>(static_cast<float>(x)) & 0xFF; };
        return CPixel(Pack(word & 0xFF, byte(red), byte(green), byte(blue)));
    };
    // Hue 85 is 0.332 of the circle and so still falls in the second sixth here, while the integer
    // form starts its third sixth at 85.
    if (h < 0.1666666667) return pack(limited(p + 6 * d * h), low, high);
    if (h < 0.3333333333) return pack(high, low, limited(p + 2 * d - 6 * d * h));
    if (h < 0.5) return pack(high, (p + 6 * d * (h - 0.3333333333)) * 255.0, low);
    if (h < 0.6666666667) return pack(limited(p + 4 * d - 6 * d * h), high, low);
    if (h < 0.8333333333) return pack(low, high, limited(p - 4 * d + 6 * d * h));
    return pack(low, limited(p + 6 * d - 6 * d * h), high);
}

CPixel mix_float(CPixel a, CPixel b, float weight) {
    if (weight >= 1.0f) return b;
    if (weight <= 0.0f) return a;
    // 0.5 becomes 32768. A weight just under 1 can round up to 65536, for which mix returns b
    // whole.
    const auto w = static_cast<int32_t>(weight * 65536.0 + 0.5);
    // A weight of 0 or 1 gives a; its top byte stays in any case.
    return mix(a, b, w);
}
