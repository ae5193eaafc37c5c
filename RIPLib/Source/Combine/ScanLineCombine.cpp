/*
 * Blends a row of source pixels, or one flat colour, into a row of destination pixels, with a
 * weight per pixel made from coverage and opacity. The composite functions do nothing at zero
 * opacity, and those that take coverage run plain replacement at full opacity in loops of their
 * own. Nearly all else goes to Composite, which picks a method type once per row; Row builds the
 * method from the source and Step applies it pixel by pixel. The functions keep no state of their
 * own between calls.
 */
#include "RIPLib/Source/Combine/ScanLineCombine.h"

#include "RIPLib/Source/BrushEngine/EngineMath.h"
#include "RIPLib/Source/Combine/ColourModels.h"
#include "RIPLib/Source/Raster/PixelWords.h"

#include <cstdlib>

namespace {

// Each method is made from its source pixel, once for a flat colour, and then blends destination pixels. Blend gives
// the colour toward which a pixel moves by its weight; a method with an Apply of its own does the whole step.

struct Replace {
    CPixel s;
    CPixel Blend(CPixel) const { return s; }
};

// Red, green and blue alike, with the source's top byte.
template <int (*kBlend)(int d, int s)>
struct PerChannel {
    CPixel s;
    CPixel Blend(CPixel d) const {
        const auto channel = [&](int shift) {
            // The shift binds tighter than the mask, so both values lie in 0 to 255. kBlend must
            // stay in that range too: its result is shifted into place unmasked, and a larger one
            // would spill into the next channel.
            const int dc = d.Get() >> shift & 0xFF, sc = s.Get() >> shift & 0xFF;
            return static_cast<uint32_t>(kBlend(dc, sc)) << shift;
        };
        return CPixel((s.Get() & kTopBits) | channel(16) | channel(8) | channel(0));
    }
};
// Divides by 256 with a shift, so 255 on 255 gives 254.
int Multiply(int d, int s) { return d * s >> 8; }
int Screen(int d, int s) { return 255 - (255 - d) * (255 - s) / 255; }
// At s 128 the factor is 511 - 256 = 255, which returns d unchanged. For s 64 and d 200 the first
// branch gives 25600 / 255 = 100.
int HardLight(int d, int s) { return s <= 127 ? 2 * d * s / 255 : 255 - (255 - d) * (511 - 2 * s) / 255; }
// With the arguments swapped, the destination picks the branch.
int Overlay(int d, int s) { return HardLight(s, d); }
// For d 200, s 0 takes off 200 * 128 / 510 = 50, s 255 adds 55 * 127 / 510 = 13, and s 128 changes
// nothing.
int SoftLight(int d, int s) { return s <= 127 ? d - d * (128 - s) / 510 : d + (255 - d) * (s - 128) / 510; }
int Darken(int d, int s) { return std::min(d, s); }
int Lighten(int d, int s) { return std::max(d, s); }

// The source pixel is ignored; the constructor accepts it so that Row can build this method like
// the others.
struct Reverse {
    explicit Reverse(CPixel) {}
    CPixel Blend(CPixel d) const { return CPixel(~d.Get()); }
};

// Replaces only where the source is strictly brighter, so equal luminance leaves the destination
// alone.
struct LuminanceReplace {
    CPixel s;
    uint32_t luminance;
    explicit LuminanceReplace(CPixel source) : s(source), luminance(pixel_luminance(source.Get())) {}
    CPixel Apply(CPixel d, Fixed w) const { return luminance > pixel_luminance(d.Get()) ? mix(d, s, w) : d; }
};

struct Dissolve {
    CPixel s;
    // The weight is the chance of taking the source whole; from 65535 up it is certain. One number
    // is drawn per pixel whatever its weight, so skipping pixels would shift the sequence for
    // those that follow.
    CPixel Apply(CPixel d, Fixed w) const { return w >= (eng_rnd() >> 12 & 65535) ? s : d; }
};

// The weight scales the source, rounded to nearest, before the subtraction. With s 200, d 60 and w
// 32768 the scaled value is 100 and the channel becomes 40.
struct Difference {
    CPixel s;
    CPixel Apply(CPixel d, Fixed w) const {
        const auto channel = [&](int shift) {
            const int64_t scaled = (int64_t{s.Get() >> shift & 0xFF} * w + 32768) >> 16;
            return static_cast<uint32_t>(std::abs(static_cast<int64_t>(d.Get() >> shift & 0xFF) - scaled)) << shift;
        };
        return CPixel((d.Get() & kTopBits) | channel(16) | channel(8) | channel(0));
    }
};

// Parts of the source's model word in that of the destination.
CPixel Pick(uint32_t parts, uint32_t from, CPixel rest) { return CPixel(combine_model_words(parts, from, rest.Get())); }

template <uint32_t kParts>
struct Brightness {
    uint32_t model;
    explicit Brightness(CPixel s) : model(RIP_rgb2hsb(s.Get())) {}
    CPixel Blend(CPixel d) const {
        const CPixel rest = rgb2hsb(d);
        // Where the source's parts would not count, the pixel is returned as it came, without a
        // trip through the model and back.
        return grey_has_no_say(kParts, model, rest.Get()) ? d : hsb2rgb(Pick(kParts, model, rest));
    }
};
struct Colorize {
    uint32_t model;
    explicit Colorize(CPixel s) : model(RGBToHSV(s).Get()) {}
    CPixel Blend(CPixel d) const { return hsv2rgb(Pick(kModelHue | kModelSaturation, model, RGBToHSV(d))); }
};
struct Pseudocolour {
    uint32_t model;
    // The shift drops the upper half of the source's word, so the bits picked as hue are ones that
    // stood 16 places lower.
    explicit Pseudocolour(CPixel s) : model(RGBToHSV(s).Get() << 16) {}
    CPixel Blend(CPixel d) const { return hsv2rgb(Pick(kModelHue, model, RGBToHSV(d))); }
};

template <typename Method>
CPixel Step(const Method& method, CPixel d, Fixed w) {
    // Chosen at compile time. An Apply is called for a weight of zero as well and must cope with
    // it.
    if constexpr (requires { method.Apply(d, w); })
        return method.Apply(d, w);
    else
        return w > 0 ? mix(d, method.Blend(d), w) : d;
}

// A type of its own selects the Row that builds the method once, so a conversion such as RGBToHSV
// of the source runs once per row.
struct FlatColour {
    CPixel colour;
};

// Weight gives a pixel's 16.16 weight by its index.
template <typename Method, typename Weight>
void Row(CPixel* destination, const CPixel* source, int count, Weight weight) {
    for (int i = 0; i < count; ++i)
        destination[i] = Step(Method{source[i]}, destination[i], weight(i));
}
template <typename Method, typename Weight>
void Row(CPixel* destination, FlatColour source, int count, Weight weight) {
    const Method method{source.colour};
    for (int i = 0; i < count; ++i)
        destination[i] = Step(method, destination[i], weight(i));
}

template <typename Source, typename Weight>
void Composite(int16_t method, CPixel* destination, Source source, int count, Weight weight) {
    // Switching here gives each method its own loop. An unknown number leaves the row untouched.
    switch (method) {
    case kScanReplace:
        return Row<Replace>(destination, source, count, weight);
    case kScanColorize:
        return Row<Colorize>(destination, source, count, weight);
    case kScanReverse:
        return Row<Reverse>(destination, source, count, weight);
    case kScanLuminanceReplace:
        return Row<LuminanceReplace>(destination, source, count, weight);
    case kScanPseudocolor:
        return Row<Pseudocolour>(destination, source, count, weight);
    case kScanDissolve:
        return Row<Dissolve>(destination, source, count, weight);
    case kScanMultiply:
        return Row<PerChannel<Multiply>>(destination, source, count, weight);
    case kScanScreen:
        return Row<PerChannel<Screen>>(destination, source, count, weight);
    case kScanOverlay:
        return Row<PerChannel<Overlay>>(destination, source, count, weight);
    case kScanSoftLight:
        return Row<PerChannel<SoftLight>>(destination, source, count, weight);
    case kScanHardLight:
        return Row<PerChannel<HardLight>>(destination, source, count, weight);
    case kScanDarken:
        return Row<PerChannel<Darken>>(destination, source, count, weight);
    case kScanLighten:
        return Row<PerChannel<Lighten>>(destination, source, count, weight);
    case kScanDifference:
        return Row<Difference>(destination, source, count, weight);
    case kScanHue:
        return Row<Brightness<kModelHue>>(destination, source, count, weight);
    case kScanSaturation:
        return Row<Brightness<kModelSaturation>>(destination, source, count, weight);
    case kScanColor:
        return Row<Brightness<kModelHue | kModelSaturation>>(destination, source, count, weight);
    case kScanLuminosity:
        return Row<Brightness<kModelLight>>(destination, source, count, weight);
    default:
        return;
    }
}

auto WeightOf(const Fixed* coverage, Fixed opacity) {
    return [=](int i) { return ((coverage[i] >> 1) * (opacity >> 3)) >> 12; };
}
// A byte times 257 fills 16 bits. Full coverage and opacity give 32767 * 8192 >> 12 = 65534,
// slightly under one.
auto WeightOf(const uint8_t* coverage, Fixed opacity) {
    return [=](int i) { return ((coverage[i] * 257 >> 1) * (opacity >> 3)) >> 12; };
}

CPixel KeepTop(CPixel top, CPixel colour) { return CPixel((top.Get() & kTopBits) | (colour.Get() & kColourBits)); }
} // namespace

void composite_scan(int16_t method, Fixed opacity, CPixel* destination, const CPixel* source, const Fixed* coverage,
                    int16_t count) {
    if (opacity == 0) return;
    if (method == kScanReplace && opacity == kFixedOne) {
        for (int i = 0; i < count; ++i)
            destination[i] = mix(destination[i], source[i], coverage[i]);
        return;
    }
    Composite(method, destination, source, count, WeightOf(coverage, opacity));
}

void composite_scan8(int16_t method, Fixed opacity, CPixel* destination, const CPixel* source, const uint8_t* coverage,
                     int16_t count) {
    if (opacity == 0) return;
    if (method == kScanReplace && opacity == kFixedOne) {
        // 255 * 257 is 65535, one short of 65536, so full coverage copies the source directly, top
        // byte included.
        for (int i = 0; i < count; ++i)
            destination[i] = coverage[i] == 255 ? source[i] : mix(destination[i], source[i], coverage[i] * 257);
        return;
    }
    Composite(method, destination, source, count, WeightOf(coverage, opacity));
}

void composite_flat_color(int16_t method, Fixed opacity, CPixel* destination, CPixel colour, const Fixed* coverage,
                          int16_t count) {
    if (opacity == 0) return;
    if (method != kScanReplace || opacity != kFixedOne) {
        Composite(method, destination, FlatColour{colour}, count, WeightOf(coverage, opacity));
        return;
    }
    // Toward black the difference is rounded down, toward other colours the result.
    const bool black = colour == kPixelBlack;
    for (int i = 0; i < count; ++i) {
        if (coverage[i] <= 0) continue;
        // From 65536 up the colour is written whole, top byte included; below that the
        // destination's top byte stays.
        if (coverage[i] > 65535) {
            destination[i] = colour;
            continue;
        }
        const int32_t w = coverage[i] >> 1;
        const uint32_t d = destination[i].Get();
        uint32_t result = d & kTopBits;
        for (int shift : {0, 8, 16}) {
            const int32_t dc = d >> shift & 0xFF, cc = colour.Get() >> shift & 0xFF;
            // With dc 201 and coverage 32768, w is 16384. The black branch takes off 100 and
            // leaves 101; the other, with cc 0, would add -101 and leave 100, as the shift rounds
            // toward minus infinity.
            result |= static_cast<uint32_t>(black ? dc - (dc * w >> 15) : dc + ((cc - dc) * w >> 15)) << shift;
        }
        destination[i] = CPixel(result);
    }
}

void composite_flat_color8(int16_t method, Fixed opacity, CPixel* destination, CPixel colour, const uint8_t* coverage,
                           int16_t count) {
    if (opacity == 0) return;
    if (method == kScanReplace && opacity == kFixedOne) {
        for (int i = 0; i < count; ++i) {
            if (coverage[i] == 0) continue;
            destination[i] =
                coverage[i] == 255 ? KeepTop(destination[i], colour) : mix(destination[i], colour, coverage[i] * 257);
        }
        return;
    }
    const auto weight = WeightOf(coverage, opacity);
    // Dissolve answers with the whole source pixel, so KeepTop puts the destination's top byte
    // back; by way of Composite the colour's own would be written.
    if (method == kScanDissolve) {
        const Dissolve dissolve{colour};
        for (int i = 0; i < count; ++i)
            destination[i] = KeepTop(destination[i], dissolve.Apply(destination[i], weight(i)));
        return;
    }
    Composite(method, destination, FlatColour{colour}, count, weight);
}

void composite_overlay_flat_color(int16_t method, Fixed opacity, CPixel* destination, CPixel colour, int16_t count) {
    // The opacity serves as the weight unscaled, without the bits that WeightOf drops.
    if (opacity != 0) Composite(method, destination, FlatColour{colour}, count, [=](int) { return opacity; });
}
