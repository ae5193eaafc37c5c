/*
 * Merges a row of source pixels into a destination row where both layers may be partly clear.
 * FindAlphaCombineProcedure picks the row procedure for a method; the row reads the layer's
 * opacity from IRIP::float_combine_opacity, which therefore has to be set before the call. Most
 * rows unpack both pixels to premultiplied floats, scale the source alone by the opacity, apply
 * the method's formula and pack the result over the destination. The dye and gel methods work
 * instead on absorptions, looked up in the tables of HostInfoStorage and turned back into channel
 * values through its density table.
 */
#include "RIPLib/Source/Combine/CombineAlpha.h"

#include "RIPLib/Source/Combine/ColourModels.h"
#include "RIPLib/Source/Combine/CombineProcedures.h"
#include "RIPLib/Source/PicDB/TileManager.h"
#include "RIPLib/Source/Raster/PixelWords.h"
#include "RIPLib/Source/Raster/RasterLibrary.h"

#include <algorithm>
#include <cmath>

namespace {
// A pixel with its colours multiplied by its alpha.
struct Pre {
    // Each colour lies between 0 and a, not 0 and 1; the formulas below count on that.
    float a, r, g, b;
    explicit Pre(uint32_t pixel) { RIP_premultiply_alpha(pixel, a, r, g, b); }
    Pre(float a_, float r_, float g_, float b_) : a(a_), r(r_), g(g_), b(b_) {}
    void Scale(float opacity) { RIP_ApplyOpacity(opacity, a, r, g, b); }
};

// Opacity is in units of 1/65536, so 32768 gives 0.5 and 65536 gives 1.
float OpacityFactor() { return static_cast<float>(IRIP::float_combine_opacity) * 0.0000152587890625f; }
// Two layers of alpha 0.5 cover 0.75 together.
float JointAlpha(float a, float b) { return a + b - a * b; }

// The result is divided by the joint alpha on packing, so channel has to return a premultiplied
// value.
template <typename Channel>
uint32_t Combine(const Pre& s, const Pre& d, Channel channel) {
    return RIP_unpremultiply_alpha(JointAlpha(s.a, d.a), channel(s.r, d.r), channel(s.g, d.g), channel(s.b, d.b));
}

uint32_t Over(const Pre& top, const Pre& below) {
    return Combine(top, below, [&](float ct, float cb) { return ct + (1 - top.a) * cb; });
}

// The methods that treat the channels alike: Cs and Cd with the alphas as and ad.
struct AlphaOver {
    static float Channel(float cs, float cd, float as, float) { return cs + (1 - as) * cd; }
};
// The product counts where both layers cover, and each colour stands alone where the other layer
// is clear.
struct AlphaMultiply {
    static float Channel(float cs, float cd, float as, float ad) { return cs * cd + cs * (1 - ad) + cd * (1 - as); }
};
struct AlphaScreen {
    static float Channel(float cs, float cd, float, float) { return cs + cd - cs * cd; }
};
// Where both cover, the destination is inverted, 0.2 to 0.8 when opaque. The source's own colour
// shows only where the destination is clear.
struct AlphaReverse {
    static float Channel(float cs, float cd, float as, float ad) { return cd + as * ad - 2 * as * cd + (1 - ad) * cs; }
};
// Compares the true colours cs / as and cd / ad by cross-multiplying, so an alpha of 0 needs no
// division. The choice is made for each channel, so one pixel can take red from the source and
// blue from the destination.
struct AlphaDarken {
    static float Channel(float cs, float cd, float as, float ad) {
        return as * cd > ad * cs ? cs + (1 - as) * cd : cd + (1 - ad) * cs;
    }
};
struct AlphaLighten {
    static float Channel(float cs, float cd, float as, float ad) {
        return ad * cs > as * cd ? cs + (1 - as) * cd : cd + (1 - ad) * cs;
    }
};
// For opaque pixels this is the plain distance: 0.7 and 0.2 give 0.9 - 2 * 0.2 = 0.5.
struct AlphaDifference {
    static float Channel(float cs, float cd, float as, float ad) { return cs + cd - 2 * std::min(cs * ad, cd * as); }
};
// The dark branch is a doubled multiply, the other a doubled screen. The caller decides which
// layer is tested against its middle: the destination for overlay, the source for hard light. Both
// branches give the same value at that middle, so there is no step.
float OverlayChannel(bool dark, float cs, float cd, float as, float ad) {
    return dark ? 2 * cs * cd + cs * (1 - ad) + cd * (1 - as)
                : as * ad - 2 * (ad - cd) * (as - cs) + cs * (1 - ad) + cd * (1 - as);
}
struct AlphaOverlay {
    static float Channel(float cs, float cd, float as, float ad) { return OverlayChannel(ad > 2 * cd, cs, cd, as, ad); }
};
struct AlphaHardLight {
    static float Channel(float cs, float cd, float as, float ad) { return OverlayChannel(as > 2 * cs, cs, cd, as, ad); }
};
struct AlphaSoftLight {
    static float Channel(float cs, float cd, float as, float ad) {
        // The destination's true colour, taken as 0 where it is clear to avoid dividing by zero.
        const float m = ad == 0 ? 0 : cd / ad;
        // Sources darker than the middle darken, lighter ones lighten; the three pieces meet.
        const auto shaded = [&](float x) { return cd * (as + x) + cs * (1 - ad) + cd * (1 - as); };
        if (as > 2 * cs) return shaded((1 - m) * (2 * cs - as));
        // The darkest eighth of the destination has a polynomial of its own in place of the square
        // root, which is very steep near 0.
        if (ad >= 8 * cd) return shaded((1 - m) * (2 * cs - as) * (3 - 8 * m));
        const double s = cs, d = cd, a = as, b = ad;
        // Opaque source 0.75 on 0.25: 0.25 + 0.5 * (0.5 - 0.25) gives 0.375.
        return static_cast<float>(a * d + (2 * s - a) * (std::sqrt(static_cast<double>(m)) * b - d) + s * (1 - b) +
                                  d * (1 - a));
    }
};

template <typename Method>
void ChannelRow(uint32_t* destination, const uint32_t* source, int16_t count) {
    const float opacity = OpacityFactor();
    for (int i = 0; i < count; ++i) {
        Pre s(source[i]);
        const Pre d(destination[i]);
        // Has to come before Combine, which uses the source's alpha both in the formula and in the
        // joint alpha.
        s.Scale(opacity);
        destination[i] = Combine(s, d, [&](float cs, float cd) { return Method::Channel(cs, cd, s.a, d.a); });
    }
}

// The methods that make their colour from parts of both pixels' model words; the colour counts where both cover.
// Their low byte is 0, so that the colour is opaque.
uint32_t Pick(uint32_t parts, uint32_t from, uint32_t rest) {
    return combine_model_words(parts, from, rest) & 0xFFFFFF00;
}
template <uint32_t kParts>
uint32_t BrightnessParts(uint32_t s, uint32_t d) {
    const uint32_t from = RIP_rgb2hsb(s), rest = RIP_rgb2hsb(d);
    // When grey has no say, the destination's colour is returned with a top byte of 0, as opaque
    // as the other results.
    return grey_has_no_say(kParts, from, rest) ? d & kColourBits : RIP_hsb2rgb(Pick(kParts, from, rest));
}
// Grey gets no exception here: a grey source brings saturation 0 and turns the destination grey at
// its own lightness.
uint32_t Colorized(uint32_t s, uint32_t d) {
    return RIP_hsv2rgb(Pick(kModelHue | kModelSaturation, RIP_rgb2hsv(s), RIP_rgb2hsv(d)));
}
// The shift moves the source's lightness into the place of the hue, so black gives hue 0, blue,
// and lightness 85 gives red. Saturation and lightness stay the destination's, so a grey
// destination stays grey.
uint32_t Pseudocoloured(uint32_t s, uint32_t d) {
    return RIP_hsv2rgb(Pick(kModelHue, RIP_rgb2hsv(s) << 16, RIP_rgb2hsv(d)));
}

// kColour sees the pixels before opacity is applied; opacity only weighs its result. With a source
// alpha of 0.5 on an opaque destination, half of the blend joins half of the old colour.
template <uint32_t (*kColour)(uint32_t, uint32_t)>
void ModelRow(uint32_t* destination, const uint32_t* source, int16_t count) {
    const float opacity = OpacityFactor();
    for (int i = 0; i < count; ++i) {
        Pre s(source[i]);
        const Pre d(destination[i]), blend(kColour(source[i], destination[i]));
        s.Scale(opacity);
        const auto channel = [&](float b, float cs, float cd) {
            return s.a * d.a * b + (1 - d.a) * cs + (1 - s.a) * cd;
        };
        destination[i] = RIP_unpremultiply_alpha(JointAlpha(s.a, d.a), channel(blend.r, s.r, d.r),
                                                 channel(blend.g, s.g, d.g), channel(blend.b, s.b, d.b));
    }
}

void BrighterRow(uint32_t* destination, const uint32_t* source, int16_t count) {
    const float opacity = OpacityFactor();
    for (int i = 0; i < count; ++i) {
        Pre s(source[i]);
        const Pre d(destination[i]);
        s.Scale(opacity);
        // Luminance is taken from the colour bytes alone, so neither transparency nor opacity
        // affects which pixel goes on top. On a tie the destination does, and an opaque
        // destination then stays as it was.
        destination[i] = pixel_luminance(source[i]) > pixel_luminance(destination[i]) ? Over(s, d) : Over(d, s);
    }
}

void DissolveRow(uint32_t* destination, const uint32_t* source, int16_t count) {
    const uint32_t opacity = IRIP::float_combine_opacity;
    for (int i = 0; i < count; ++i) {
        // 255 * 257 is 65535, so the product fits 32 bits up to an opacity of 65536. Top byte 127
        // at opacity 32768 weighs 16448.
        const uint32_t weight = (255 - (source[i] >> 24)) * 257 * opacity >> 16;
        if (weight < GetDissolveValue()) continue;
        Pre s(source[i]);
        // A pixel that passes the threshold is still laid with its own alpha and the opacity, not
        // at full strength.
        s.Scale(OpacityFactor());
        destination[i] = Over(s, Pre(destination[i]));
    }
}

constexpr float kAbsorptionUnit = 0.0009765625f;
float Absorption(uint32_t channel) { return HostInfoStorage::absorption_table[channel]; }
uint32_t Density(float index) {
    constexpr float kLast = 2046;
    // The comparison also sends NaN to entry 0. That happens where both layers are clear, as 0 is
    // then multiplied by 1024 / 0.
    return HostInfoStorage::density_table[static_cast<int>(index > 0 ? std::min(index, kLast) : 0)];
}
// Cuts where RIP_unpremultiply_alpha rounds: alpha 0.5 gives 127 here and 128 there.
uint32_t TopByte(float alpha) { return static_cast<uint32_t>(std::clamp(255 - 255 * alpha, 0.0f, 255.0f)) << 24; }
float Alpha(uint32_t pixel) { return static_cast<float>(pixel >> 24) * -0.003921569f + 1.0f; }

// Absorptions x and y (already weighted by their alphas) add where both layers cover and stand alone elsewhere.
uint32_t JoinedDensity(float x, float ax, float y, float ay, float scale) {
    return Density(((x + y) * (ax * ay) + y * (1 - ax) + x * (1 - ay)) * scale);
}

// The table values are scaled by 1/1024 and JoinedDensity gets 1024 / joint, so the index is back
// in table units and freed of the joint alpha. Opaque absorptions of 300 and 500 look up entry
// 800. A clear source still sends the destination's channels through both tables.
void DyeRow(uint32_t* destination, const uint32_t* source, int16_t count) {
    const float opacity = OpacityFactor();
    for (int i = 0; i < count; ++i) {
        const uint32_t s = source[i], d = destination[i];
        const float ad = Alpha(d), as = Alpha(s) * opacity, joint = ad + as - ad * as;
        uint32_t result = TopByte(joint);
        for (int shift : {0, 8, 16}) {
            const float x = kAbsorptionUnit * Absorption(s >> shift & 0xFF) * as;
            const float y = kAbsorptionUnit * Absorption(d >> shift & 0xFF) * ad;
            result |= JoinedDensity(x, as, y, ad, 1024 / joint) << shift;
        }
        destination[i] = result;
    }
}

void GelcoverRow(uint32_t* destination, const uint32_t* source, int16_t count) {
    for (int i = 0; i < count; ++i)
        destination[i] = colormix_gelcover_alpha(destination[i], source[i]);
}
} // namespace

uint32_t colormix_gelcover_alpha(uint32_t d, uint32_t s) {
    const float ad = Alpha(d), as = Alpha(s) * OpacityFactor();
    // The source's alpha is split: its square covers like ordinary paint, the rest stains like
    // dye. Alpha 0.5 gives 0.25 of each, and alpha 1 gives no stain, so an opaque source simply
    // covers.
    const float pull = as * as, stain = as - pull;
    const float first = ad + pull - ad * pull, joint = stain + first - first * stain;
    uint32_t result = TopByte(joint);
    for (int shift : {0, 8, 16}) {
        const auto sc = static_cast<float>(s >> shift & 0xFF), dc = static_cast<float>(d >> shift & 0xFF);
        // Lays the covering part over the destination and divides by their joint alpha. Source 100
        // at alpha 0.5 on an opaque 200 gives 0.25 * 100 + 0.75 * 200 = 175, whose absorption then
        // takes the stain.
        const float pulled = (sc * 0.003921569f * pull + dc * 0.003921569f * ad * (1 - pull)) * (255 / first);
        // Where both pixels are clear, first is 0 and pulled is NaN; the comparison turns that
        // into index 0 before the cast.
        const auto index = static_cast<uint32_t>(pulled > 0 ? std::min(pulled, 255.0f) : 0);
        const float x1 = first * kAbsorptionUnit * Absorption(index);
        const float x2 = kAbsorptionUnit * Absorption(s >> shift & 0xFF) * stain;
        result |= JoinedDensity(x2, stain, x1, first, 1024 / joint) << shift;
    }
    return result;
}

// Returns null for kCombineMethods and for numbers without a case, so the caller has to test the
// result before calling it.
CombineProcedure FindAlphaCombineProcedure(int16_t method) {
    switch (static_cast<CombineMethod>(method)) {
    case kCombineDefault:
    case kCombineNormal:
        return ChannelRow<AlphaOver>;
    case kCombineDye:
        return DyeRow;
    case kCombineColorize:
        return ModelRow<Colorized>;
    case kCombineReverseOut:
        return ChannelRow<AlphaReverse>;
    case kCombineShadowMap:
    case kCombineMultiply:
        return ChannelRow<AlphaMultiply>;
    case kCombineMagic:
        return BrighterRow;
    case kCombinePseudocolor:
        return ModelRow<Pseudocoloured>;
    case kCombineDissolve:
        return DissolveRow;
    case kCombineScreen:
        return ChannelRow<AlphaScreen>;
    case kCombineOverlay:
        return ChannelRow<AlphaOverlay>;
    case kCombineSoftLight:
        return ChannelRow<AlphaSoftLight>;
    case kCombineHardLight:
        return ChannelRow<AlphaHardLight>;
    case kCombineDarken:
        return ChannelRow<AlphaDarken>;
    case kCombineLighten:
        return ChannelRow<AlphaLighten>;
    case kCombineDifference:
        return ChannelRow<AlphaDifference>;
    case kCombineHue:
        return ModelRow<BrightnessParts<kModelHue>>;
    case kCombineSaturation:
        return ModelRow<BrightnessParts<kModelSaturation>>;
    case kCombineColor:
        return ModelRow<BrightnessParts<kModelHue | kModelSaturation>>;
    case kCombineLuminosity:
        return ModelRow<BrightnessParts<kModelLight>>;
    case kCombineGel:
        return GelcoverRow;
    case kCombineMethods:
        break;
    }
    return nullptr;
}
