#include "RIPLib/Source/Combine/ColourModels.h"

#include "Platform/Basics/Rounding.h"
#include "RIPLib/Source/PicDB/TileManager.h"

namespace {
struct Channels {
    int32_t top, red, green, blue;
    explicit Channels(uint32_t word)
        : top(word >> 24), red(word >> 16 & 0xFF), green(word >> 8 & 0xFF), blue(word & 0xFF) {}
};

uint32_t Pack(int32_t top, int32_t a, int32_t b, int32_t c) {
    return static_cast<uint32_t>(top) << 24 | static_cast<uint32_t>(a) << 16 | static_cast<uint32_t>(b) << 8 |
           static_cast<uint32_t>(c);
}

// The hue byte keeps the low bits only, so that the circle closes.
uint32_t PackModel(int32_t hue, int32_t saturation, int32_t light, int32_t top) {
    return Pack(hue & 0xFF, saturation, light, top);
}

int32_t Largest(const Channels& c) { return std::max({c.red, c.green, c.blue}); }
int32_t Smallest(const Channels& c) { return std::min({c.red, c.green, c.blue}); }
} // namespace

uint32_t RIP_rgb2hsb(uint32_t pixel) {
    const Channels c(pixel);
    const int32_t max = Largest(c), d = max - Smallest(c);
    if (d == 0) return PackModel(0, 0, max, c.top);
    const int32_t hue = max == c.red     ? (c.green - c.blue) * 256 / (6 * d) + 85
                        : max == c.green ? (c.blue - c.red) * 256 / (6 * d) + 171
                                         : (c.red - c.green) * 256 / (6 * d);
    return PackModel(hue, d * 255 / max, max, c.top);
}

uint32_t RIP_hsb2rgb(uint32_t hsb) {
    const int32_t h = hsb >> 24, s = hsb >> 16 & 0xFF, v = hsb >> 8 & 0xFF, a = hsb & 0xFF;
    const int32_t m = s * v / 255, p = v - m, k = 6 * m;
    if (h < 43) return Pack(a, p + (k * h >> 8), p, v);
    if (h < 85) return Pack(a, v, p, p + (k * (85 - h) >> 8));
    if (h < 128) return Pack(a, v, p + (k * (h - 85) >> 8), p);
    if (h < 171) return Pack(a, p + (k * (170 - h) >> 8), v, p);
    if (h < 213) return Pack(a, p, v, p + (k * (h - 171) >> 8));
    return Pack(a, p, p + (k * (255 - h) >> 8), v);
}

uint32_t RIP_rgb2hsv(uint32_t pixel) {
    const Channels c(pixel);
    const int32_t max = Largest(c), min = Smallest(c), sum = max + min, d = max - min;
    const int32_t light = (sum + 1) >> 1;
    if (d == 0) return PackModel(0, 0, light, c.top);
    const int32_t saturation = std::min(255, (d << 8) / (light > 128 ? 511 - sum : sum));
    const int32_t hue = max == c.red     ? ((c.green - c.blue) * 256 + d * 512) / (6 * d)
                        : max == c.green ? ((c.blue - c.red) * 256 + d * 1024) / (6 * d)
                                         : (c.red - c.green) * 256 / (6 * d);
    return PackModel(hue, saturation, light, c.top);
}

uint32_t RIP_hsv2rgb(uint32_t hsl) {
    const int32_t h = hsl >> 24, s = hsl >> 16 & 0xFF, l = hsl >> 8 & 0xFF, a = hsl & 0xFF;
    int32_t high = l <= 128 ? l * (s + 256) >> 8 : l + s - (s * l >> 8);
    int32_t low = 2 * l - high;
    const int32_t d = high - low, q = h * 6 * d / 255;
    high = std::min(high, 255);
    low = std::min(low, 255);
    const auto cap = [](int32_t x) { return std::min(x, 255); };
    if (h < 43) return Pack(a, cap(low + q), low, high);
    if (h < 85) return Pack(a, high, low, cap(low + 2 * d - q));
    if (h < 128) return Pack(a, high, low + (6 * d * (h - 85) >> 8), low);
    if (h < 171) return Pack(a, cap(low + 4 * d - q), high, low);
    if (h < 213) return Pack(a, low, high, cap(low - 4 * d + q));
    return Pack(a, low, cap(low + 6 * d - q), high);
}

uint32_t RIP_colormix1(uint32_t a, uint32_t b, uint16_t weight) {
    const int16_t* absorption = HostInfoStorage::absorption_table;
    const uint8_t* density = HostInfoStorage::density_table;
    const auto channel = [=](int shift) {
        const int32_t own = absorption[a >> shift & 0xFF], added = absorption[b >> shift & 0xFF];
        return static_cast<uint32_t>(density[own + (added * weight >> 16)]) << shift;
    };
    return channel(16) | channel(8) | channel(0);
}

void RIP_premultiply_alpha(uint32_t pixel, float& alpha, float& red, float& green, float& blue) {
    constexpr float kScale = 0.003921569f;
    const Channels c(pixel);
    alpha = static_cast<float>(c.top) * -kScale + 1.0f;
    red = alpha * (static_cast<float>(c.red) * kScale);
    green = static_cast<float>(c.green) * kScale * alpha;
    blue = static_cast<float>(c.blue) * kScale * alpha;
}

uint32_t RIP_unpremultiply_alpha(float alpha, float red, float green, float blue) {
    if (alpha == 0.0f) return 0xFF000000;
    const float k = 255.0f / alpha;
    const auto channel = [k](float x) { return static_cast<int32_t>(std::min(ClampChannel(x) * k, 255.0f)); };
    const auto top = static_cast<int32_t>(std::clamp(alpha * -255.0f + 255.0f, 0.0f, 255.0f));
    return Pack(top, channel(red), channel(green), channel(blue));
}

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
    if (d != 0) {
        saturation = d / (light > 0.5 ? 2.0 - sum : sum);
        saturation = saturation > 1.0 ? 255.0 : saturation * 255.0;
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
    const auto limited = [](double x) { return x > 1.0 ? 255.0 : x * 255.0; };
    const double high = limited(q);
    p = std::min(p, 1.0);
    const double low = 255.0 * p;

    const auto pack = [&](double red, double green, double blue) {
        const auto byte = [](double x) { return RoundHalfAway<int32_t>(static_cast<float>(x)) & 0xFF; };
        return CPixel(Pack(word & 0xFF, byte(red), byte(green), byte(blue)));
    };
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
    const auto w = static_cast<int32_t>(weight * 65536.0 + 0.5);
    // A weight of 0 or 1 gives a; its top byte stays in any case.
    return mix(a, b, w);
}
