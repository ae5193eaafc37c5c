/*
 * Turns a method number and a mode into a function that merges a row of source pixels into a
 * destination row, and supplies those functions. Methods that treat the channels alike come from
 * the table that Lanes() picks once: the vector one where there is one, otherwise LaneRow in plain
 * integers. Whole-pixel methods run through Blocks, which builds a row of colours and hands it to
 * the table's lane_mix, or through Pixels, which gives the method each pixel's weight. The weights
 * depend on IRIP::float_combine_opacity, read during the call, so it must be set first. Dissolve
 * also counts pixels in file-level variables, which SetDissolvePosition starts.
 */
#include "RIPLib/Source/Combine/CombineProcedures.h"

#include "RIPLib/Source/Combine/ColourModels.h"
#include "RIPLib/Source/Combine/CombineAlpha.h"
#include "RIPLib/Source/PicDB/TileManager.h"
#include "RIPLib/Source/Raster/PixelWords.h"
#include "RIPLib/Source/Raster/RasterLibrary.h"

#include <cstdlib>
#include <utility>

namespace {
// One channel of one pixel.
struct Lane {
    // Signed, because the blends form differences such as b - a that are negative until Mix has
    // scaled them.
    int32_t v;
    static constexpr Lane All(int x) { return {x}; }
};
constexpr Lane operator+(Lane a, Lane b) { return {a.v + b.v}; }
constexpr Lane operator-(Lane a, Lane b) { return {a.v - b.v}; }
constexpr Lane operator*(Lane a, Lane b) { return {a.v * b.v}; }
template <int kBits>
constexpr Lane ShiftRight(Lane x) {
    return {x.v >> kBits};
}
// Multiplies unsigned because 65535 * 65535 does not fit a signed 32-bit integer. The product's
// upper half is then 65534, so a full cover at full opacity ends one below 65535.
constexpr Lane MulHigh(Lane a, Lane b) {
    return {static_cast<int32_t>(static_cast<uint32_t>(a.v) * static_cast<uint32_t>(b.v) >> 16)};
}
constexpr Lane Min(Lane a, Lane b) { return {std::min(a.v, b.v)}; }
constexpr Lane Max(Lane a, Lane b) { return {std::max(a.v, b.v)}; }
constexpr Lane Distance(Lane a, Lane b) { return {a.v > b.v ? a.v - b.v : b.v - a.v}; }
constexpr Lane Above127(Lane x) { return {x.v > 127}; }
constexpr Lane IsZero(Lane x) { return {x.v == 0}; }
// Both sides are already computed when this runs. The one not taken may be out of range, as soft
// light's light side is for s below 128, and is dropped here.
constexpr Lane Select(Lane which, Lane yes, Lane no) { return which.v ? yes : no; }
// Halving w makes 65535 into 32767, and adding 16383 before the shift by 15 still lets full weight
// reach b exactly: from 0 to 255 the step is 8371968 >> 15 = 255. Weight 0 gives a step of 0. At w
// = 32768 the step from 0 to 255 is 127.
constexpr Lane Mix(Lane a, Lane b, Lane w) { return {a.v + (((b.v - a.v) * (w.v >> 1) + 16383) >> 15)}; }
} // namespace

#include "RIPLib/Source/Combine/CombineLanes.h"

namespace {

template <typename Blend, CombineMode kMode, Scaling kScaling>
struct LaneRow {
    // One weight per pixel serves all three channels, taken from both top bytes before anything is
    // written. Each blend returns 0 to 255, so the shifted channels cannot spill into each other
    // or into the kept top byte.
    static void Run(uint32_t* destination, const uint32_t* source, int16_t count) {
        const Lane opacity{IRIP::float_combine_opacity};
        for (int i = 0; i < count; ++i) {
            const uint32_t s = source[i], d = destination[i];
            const Lane st{static_cast<int32_t>(s >> 24)}, dt{static_cast<int32_t>(d >> 24)};
            const Lane w = ScaledWeight<kMode, kScaling>(st, dt, opacity);
            uint32_t result = d & kTopBits;
            for (int shift : {0, 8, 16}) {
                const Lane from{static_cast<int32_t>(d >> shift & 0xFF)}, by{static_cast<int32_t>(s >> shift & 0xFF)};
                result |= static_cast<uint32_t>(Blend::Apply(from, by, w).v) << shift;
            }
            destination[i] = result;
        }
    }
};
constexpr LaneProcedures kPlainProcedures = MakeLaneProcedures<LaneRow>();

// The processor is asked on the first call only; later calls reuse the answer.
const LaneProcedures& Lanes() {
    static const LaneProcedures* wide = WideLaneProcedures();
    return wide ? *wide : kPlainProcedures;
}

// Builds one table of nine procedures per Row, indexed by the mode's number. mask_flat_alpha is
// number 9 and lies past its end, so FindCombineProcedure must turn that mode away before it gets
// here.
template <template <CombineMode> typename Row>
CombineProcedure InMode(CombineMode mode) {
    static constexpr auto table = []<int... kMode>(std::integer_sequence<int, kMode...>) {
        return std::array<CombineProcedure, kMaskModes>{Row<static_cast<CombineMode>(kMode)>::Run...};
    }
    (std::make_integer_sequence<int, kMaskModes>());
    return table[static_cast<int>(mode)];
}

// The methods that make a colour from whole pixels, toward which the destination then moves like a plain layer. Each
// fills blend for a block of pixels; its top bytes are taken from the source afterwards.
constexpr int kBlock = 256;

// Some parts of the source's model word, the rest from the destination's. lift moves the source's bytes up first.
template <auto kToModel, auto kFromModel, uint32_t kParts, int kLift = 0>
struct ModelColours {
    // The buffers on the stack hold kBlock words, so count may not exceed 256; Blocks cuts its
    // rows to fit. With a lift of 16 a source word 0x00112233 enters the combination as
    // 0x22330000.
    static void Fill(const uint32_t* d, const uint32_t* s, uint32_t* blend, int count) {
        uint32_t from_s[kBlock], from_d[kBlock], combined[kBlock];
        kToModel(s, from_s, count);
        kToModel(d, from_d, count);
        for (int i = 0; i < count; ++i)
            combined[i] = combine_model_words(kParts, from_s[i] << kLift, from_d[i]);
        kFromModel(combined, blend, count);
        // Where grey_has_no_say holds, the destination pixel itself replaces the colour that came
        // back from the model. Lifted words skip this test, since from_s holds them as they were
        // before the lift.
        if constexpr (kLift == 0)
            for (int i = 0; i < count; ++i)
                if (grey_has_no_say(kParts, from_s[i], from_d[i])) blend[i] = d[i];
    }
};
template <uint32_t kParts>
using Brightness = ModelColours<rgb2hsb_row, hsb2rgb_row, kParts>;
using Colorize = ModelColours<rgb2hsv_row, hsv2rgb_row, kModelHue | kModelSaturation>;
using Pseudocolour = ModelColours<rgb2hsv_row, hsv2rgb_row, kModelHue, 16>;

// Picks whole pixels by luminance, unlike LightenBlend, which decides for each channel. On equal
// luminance the destination stays.
struct Brighter {
    static void Fill(const uint32_t* d, const uint32_t* s, uint32_t* blend, int count) {
        for (int i = 0; i < count; ++i)
            blend[i] = pixel_luminance(d[i]) < pixel_luminance(s[i]) ? s[i] : d[i];
    }
};

template <typename Method>
struct Blocks {
    template <CombineMode kMode>
    struct Row {
        // A row of 600 pixels goes in blocks of 256, 256 and 88. Fill reads the destination before
        // mix changes it, so the colours are made from what lay below.
        static void Run(uint32_t* destination, const uint32_t* source, int16_t count) {
            const CombineProcedure mix = Lanes().of[lane_mix][static_cast<int>(kMode)];
            uint32_t blend[kBlock];
            for (int at = 0; at < count; at += kBlock) {
                const int n = std::min(kBlock, count - at);
                Method::Fill(destination + at, source + at, blend, n);
                // mix works out its weight from the top bytes of the row it is given, so the
                // source's must be put back over whatever Fill left there.
                for (int i = 0; i < n; ++i)
                    blend[i] = (blend[i] & kColourBits) | (source[at + i] & kTopBits);
                mix(destination + at, blend, static_cast<int16_t>(n));
            }
        }
    };
};

// The methods that take the weight in their own way: each gives the new colour of d for a source s of weight w.
struct Dye {
    static uint32_t Apply(uint32_t d, uint32_t s, uint16_t w) { return RIP_colormix1(d, s, w); }
};
struct Gelcover {
    static uint32_t Apply(uint32_t d, uint32_t s, uint16_t w) { return colormix_gelcover(d, s, w); }
};
struct Dissolve {
    // The weight acts as a chance: the pixel is replaced whole or not at all. The strict
    // comparison keeps the destination at weight 0, whatever the number.
    static uint32_t Apply(uint32_t d, uint32_t s, uint16_t w) { return w > GetDissolveValue() ? s : d; }
};

template <typename Method>
struct Pixels {
    template <CombineMode kMode>
    struct Row {
        // Dissolve must take its number even for clear pixels, so that its count stays in step
        // with the columns; the skip below is therefore limited to Dye. The method's top byte is
        // discarded and the destination's kept.
        static void Run(uint32_t* destination, const uint32_t* source, int16_t count) {
            const Lane opacity{IRIP::float_combine_opacity};
            for (int i = 0; i < count; ++i) {
                const uint32_t s = source[i], d = destination[i];
                const Lane st{static_cast<int32_t>(s >> 24)}, dt{static_cast<int32_t>(d >> 24)};
                // The tables need not give back a colour that is mixed with nothing.
                if (std::is_same_v<Method, Dye> && kMode == CombineMode::mask_flat && st.v == 255) continue;
                const auto w = static_cast<uint16_t>(Weight<kMode>(st, dt, opacity).v);
                destination[i] = (d & kTopBits) | (Method::Apply(d, s, w) & kColourBits);
            }
        }
    };
};

// The column of the next dissolve number and the row it belongs to, shared by all dissolve calls.
// Only the column moves on by itself.
int32_t dissolve_x = 0;
int32_t dissolve_y = 0;

// Packs x into the upper half and y into the lower, stirs the bits and folds both halves into 16.
// It keeps no state, so a position repeats its number; (0, 0) gives 0, which any weight above 0
// passes.
uint16_t hash(int16_t x, int16_t y) {
    int32_t k = static_cast<int32_t>(static_cast<uint32_t>(x) << 16) + y;
    k += ~(k << 15);
    k ^= k >> 10;
    k *= 9;
    k ^= k >> 6;
    k += ~(k << 11);
    return static_cast<uint16_t>(k ^ (k >> 16));
}
} // namespace

// `full` matters to the plain method alone: lane_max leaves out the multiplication by the opacity.
// Numbers without a case, such as 7 or 10, fall through to null, and the caller must handle that.
CombineProcedure FindCombineProcedure(int16_t method, CombineMode mode, bool full) {
    if (mode == CombineMode::mask_flat_alpha) return FindAlphaCombineProcedure(method);
    const auto lane = [mode](LaneMethod of) { return Lanes().of[of][static_cast<int>(mode)]; };
    switch (static_cast<CombineMethod>(method)) {
    case kCombineDefault:
    case kCombineNormal:
        return lane(full ? lane_max : lane_opacity);
    case kCombineDye:
        return InMode<Pixels<Dye>::Row>(mode);
    case kCombineColorize:
        return InMode<Blocks<Colorize>::Row>(mode);
    case kCombineReverseOut:
        return lane(lane_reverse);
    case kCombineShadowMap:
    case kCombineMultiply:
        return lane(lane_multiply);
    case kCombineMagic:
        return InMode<Blocks<Brighter>::Row>(mode);
    case kCombinePseudocolor:
        return InMode<Blocks<Pseudocolour>::Row>(mode);
    case kCombineDissolve:
        return InMode<Pixels<Dissolve>::Row>(mode);
    case kCombineScreen:
        return lane(lane_screen);
    case kCombineOverlay:
        return lane(lane_overlay);
    case kCombineSoftLight:
        return lane(lane_soft_light);
    case kCombineHardLight:
        return lane(lane_hard_light);
    case kCombineDarken:
        return lane(lane_darken);
    case kCombineLighten:
        return lane(lane_lighten);
    case kCombineDifference:
        return lane(lane_difference);
    case kCombineHue:
        return InMode<Blocks<Brightness<kModelHue>>::Row>(mode);
    case kCombineSaturation:
        return InMode<Blocks<Brightness<kModelSaturation>>::Row>(mode);
    case kCombineColor:
        return InMode<Blocks<Brightness<kModelHue | kModelSaturation>>::Row>(mode);
    case kCombineLuminosity:
        return InMode<Blocks<Brightness<kModelLight>>::Row>(mode);
    case kCombineGel:
        return InMode<Pixels<Gelcover>::Row>(mode);
    case kCombineMethods:
        break;
    }
    return nullptr;
}

// Asking in one mode is enough, because the switch knows the same numbers in all of the first
// nine. Number 7 becomes 0, while 11 stays 11.
int16_t KnownCombineMethod(int16_t number) {
    return FindCombineProcedure(number, CombineMode::mask_flat, false) ? number : int16_t{kCombineDefault};
}

// This and the next two leave the opacity out of the weight, so they suit layers at 65535 only.
void RIP_fc_max_mask_flat(uint32_t* destination, const uint32_t* source, int16_t count) {
    Lanes().of[lane_max][static_cast<int>(CombineMode::mask_flat)](destination, source, count);
}
void RIP_fc_max_mask_norm(uint32_t* destination, const uint32_t* source, int16_t count) {
    Lanes().of[lane_max][static_cast<int>(CombineMode::mask_norm)](destination, source, count);
}
void RIP_fc_max_mask_inv(uint32_t* destination, const uint32_t* source, int16_t count) {
    Lanes().of[lane_max][static_cast<int>(CombineMode::mask_inv)](destination, source, count);
}
// These three scale by IRIP::float_combine_opacity as it stands when they are called.
void RIP_fc_opacity_mask_flat(uint32_t* destination, const uint32_t* source, int16_t count) {
    Lanes().of[lane_opacity][static_cast<int>(CombineMode::mask_flat)](destination, source, count);
}
void RIP_fc_opacity_mask_norm(uint32_t* destination, const uint32_t* source, int16_t count) {
    Lanes().of[lane_opacity][static_cast<int>(CombineMode::mask_norm)](destination, source, count);
}
void RIP_fc_opacity_mask_inv(uint32_t* destination, const uint32_t* source, int16_t count) {
    Lanes().of[lane_opacity][static_cast<int>(CombineMode::mask_inv)](destination, source, count);
}

// Multiplying by 0x010101 copies the byte into all three channels: 0x80 becomes 0x808080. A clear
// source pixel, 255, therefore shows white and an opaque one black.
void RIP_fc_max_viewmask_flat(uint32_t* destination, const uint32_t* source, int16_t count) {
    for (int i = 0; i < count; ++i)
        destination[i] = (destination[i] & kTopBits) | (source[i] >> 24) * 0x010101;
}
void RIP_fc_viewmask_flat(uint32_t* destination, const uint32_t* source, int16_t count) {
    const uint16_t opacity = IRIP::float_combine_opacity;
    for (int i = 0; i < count; ++i)
        destination[i] =
            (destination[i] & kTopBits) | RIP_mix_colors(destination[i], (source[i] >> 24) * 0x010101, opacity);
}
// Leaves the row as it is. It stands in wherever nothing is to be drawn, so that the procedure
// pointer need not be null.
void RIP_fc_zero_opacity(uint32_t*, const uint32_t*, int16_t) {}

// The two ends return a colour directly, without a trip through the tables. The result has no top
// byte; Pixels adds the destination's.
uint32_t colormix_gelcover(uint32_t d, uint32_t s, uint16_t w) {
    if (w == 0) return d & kColourBits;
    if (w == 65535) return s & kColourBits;
    const int16_t* absorption = HostInfoStorage::absorption_table;
    const uint8_t* density = HostInfoStorage::density_table;
    // The gel pulls the colour toward its own by the square of its cover, then adds its own absorption in the middle.
    const int32_t h = w >> 1, pull = (h * h) >> 14, stain = (h * ((65535 - w) >> 1)) >> 14;
    // At w = 32768 pull is 16384, a quarter of 65536: a channel of 200 under a gel of 100 moves to
    // 175. About a quarter of the gel's absorption is then added, and density_table must have an
    // entry for every such sum.
    const auto channel = [=](int shift) {
        const int32_t dc = d >> shift & 0xFF, sc = s >> shift & 0xFF;
        const int32_t pulled = dc + (((sc - dc) * pull) >> 16);
        return static_cast<uint32_t>(density[absorption[pulled] + ((absorption[sc] * stain) >> 16)]) << shift;
    };
    return channel(16) | channel(8) | channel(0);
}

// Belongs before each row, since the row number does not advance when a row ends.
void SetDissolvePosition(int32_t x, int32_t y) {
    dissolve_x = x;
    dissolve_y = y;
}

// Each call uses up one column: after a position of (10, 3) the numbers are those of (10, 3), (11,
// 3) and so on. Only the low 16 bits of the position count.
uint16_t GetDissolveValue() { return hash(static_cast<int16_t>(dissolve_x++), static_cast<int16_t>(dissolve_y)); }
