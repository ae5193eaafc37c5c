// The combine methods that treat red, green and blue alike, written once over "lanes": one channel of one pixel, or
// many channels side by side in a vector register. Lanes hold 16 bits; every product below fits.
//
// The vector file includes this header under its own compiler target. All templates here must therefore be used with
// lane types that are private to the including file.
#pragma once

#include "RIPLib/Source/Combine/CombineProcedures.h"

#define LANE [[gnu::always_inline]] static inline

// x / 255 for x up to 255 * 255.
template <typename L>
LANE L Div255(L x) {
    return ShiftRight<8>(x + L::All(1) + ShiftRight<8>(x));
}

struct PlainBlend {
    template <typename L>
    LANE L Apply(L d, L s, L w) {
        return Mix(d, s, w);
    }
};
struct ReverseBlend {
    template <typename L>
    LANE L Apply(L d, L, L w) {
        return Mix(d, L::All(255) - d, w);
    }
};
struct MultiplyBlend {
    template <typename L>
    LANE L Apply(L d, L s, L w) {
        return Mix(d, ShiftRight<8>(d * s), w);
    }
};
struct ScreenBlend {
    template <typename L>
    LANE L Apply(L d, L s, L w) {
        const L full = L::All(255);
        return Mix(d, full - Div255((full - d) * (full - s)), w);
    }
};
struct HardLightBlend {
    template <typename L>
    LANE L Colour(L d, L s) {
        const L full = L::All(255);
        const L dark = Div255(s * d + s * d);
        const L light = full - Div255((full - d) * (L::All(511) - s - s));
        return Select(Above127(s), light, dark);
    }
    template <typename L>
    LANE L Apply(L d, L s, L w) {
        return Mix(d, Colour(d, s), w);
    }
};
struct OverlayBlend {
    template <typename L>
    LANE L Apply(L d, L s, L w) {
        return Mix(d, HardLightBlend::Colour(s, d), w);
    }
};
struct SoftLightBlend {
    template <typename L>
    LANE L Apply(L d, L s, L w) {
        const L middle = L::All(128);
        const L light = d + ShiftRight<1>(Div255((s - middle) * (L::All(255) - d)));
        const L dark = d - ShiftRight<1>(Div255(d * (middle - s)));
        return Mix(d, Select(Above127(s), light, dark), w);
    }
};
struct DarkenBlend {
    template <typename L>
    LANE L Apply(L d, L s, L w) {
        return Mix(d, Min(d, s), w);
    }
};
struct LightenBlend {
    template <typename L>
    LANE L Apply(L d, L s, L w) {
        return Mix(d, Max(d, s), w);
    }
};
struct DifferenceBlend {
    template <typename L>
    LANE L Apply(L d, L s, L w) {
        return Distance(d, MulHigh(s, w));
    }
};

// The weight of a pixel from the top bytes of source and destination, before the opacity.
template <CombineMode kMode, typename L>
LANE L Cover(L st, L dt) {
    const L full = L::All(255), widen = L::All(257);
    switch (kMode) {
    case CombineMode::mask_flat:
        return (full - st) * widen;
    case CombineMode::mask_norm:
        return (full - st) * dt;
    case CombineMode::mask_inv:
        return (full - st) * (full - dt);
    case CombineMode::invmask_flat:
        return st * widen;
    case CombineMode::invmask_norm:
        return st * dt;
    case CombineMode::invmask_inv:
        return st * (full - dt);
    case CombineMode::unmask_norm:
        return dt * widen;
    case CombineMode::unmask_inv:
        return (full - dt) * widen;
    default:
        return L::All(65535);
    }
}

template <CombineMode kMode, typename L>
LANE L Weight(L st, L dt, L opacity) {
    if constexpr (kMode == CombineMode::unmask_flat) return opacity;
    return MulHigh(Cover<kMode>(st, dt), opacity);
}

// The plain method mixes opaque pixels by the opacity itself.
template <CombineMode kMode, typename L>
LANE L PlainWeight(L st, L dt, L opacity) {
    const L weight = Weight<kMode>(st, dt, opacity);
    if constexpr (kMode == CombineMode::mask_flat) return Select(IsZero(st), opacity, weight);
    return weight;
}

inline constexpr int kLaneMethods = 12;
inline constexpr int kMaskModes = 9;

// For every method in the order below, its procedures in the order of the modes.
struct LaneProcedures {
    CombineProcedure of[kLaneMethods][kMaskModes];
};
enum LaneMethod {
    lane_max,
    lane_opacity,
    lane_mix, // as lane_opacity, with the common weight for opaque pixels too
    lane_reverse,
    lane_multiply,
    lane_screen,
    lane_overlay,
    lane_soft_light,
    lane_hard_light,
    lane_darken,
    lane_lighten,
    lane_difference
};

// Row is a template<typename Blend, CombineMode, Scaling> with a static function Run.
enum class Scaling { none, plain, opacity };

template <template <typename, CombineMode, Scaling> typename Row>
constexpr LaneProcedures MakeLaneProcedures() {
    LaneProcedures table{};
    const auto method = [&]<typename Blend, Scaling kScaling>(int index) {
        [&]<int... kMode>(std::integer_sequence<int, kMode...>) {
            ((table.of[index][kMode] = Row<Blend, static_cast<CombineMode>(kMode), kScaling>::Run), ...);
        }
        (std::make_integer_sequence<int, kMaskModes>());
    };
    method.template operator()<PlainBlend, Scaling::none>(lane_max);
    method.template operator()<PlainBlend, Scaling::plain>(lane_opacity);
    method.template operator()<PlainBlend, Scaling::opacity>(lane_mix);
    method.template operator()<ReverseBlend, Scaling::opacity>(lane_reverse);
    method.template operator()<MultiplyBlend, Scaling::opacity>(lane_multiply);
    method.template operator()<ScreenBlend, Scaling::opacity>(lane_screen);
    method.template operator()<OverlayBlend, Scaling::opacity>(lane_overlay);
    method.template operator()<SoftLightBlend, Scaling::opacity>(lane_soft_light);
    method.template operator()<HardLightBlend, Scaling::opacity>(lane_hard_light);
    method.template operator()<DarkenBlend, Scaling::opacity>(lane_darken);
    method.template operator()<LightenBlend, Scaling::opacity>(lane_lighten);
    method.template operator()<DifferenceBlend, Scaling::opacity>(lane_difference);
    return table;
}

template <CombineMode kMode, Scaling kScaling, typename L>
LANE L ScaledWeight(L st, L dt, L opacity) {
    if constexpr (kScaling == Scaling::none) return Cover<kMode>(st, dt);
    if constexpr (kScaling == Scaling::plain) return PlainWeight<kMode>(st, dt, opacity);
    return Weight<kMode>(st, dt, opacity);
}

// The vector forms, or null where the processor has none.
const LaneProcedures* WideLaneProcedures();
