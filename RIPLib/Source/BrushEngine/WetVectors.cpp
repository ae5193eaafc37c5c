#include "RIPLib/Source/BrushEngine/WetVectors.h"
#include "RIPLib/Source/BrushEngine/BrushDefinitionRecord.h"
#include "RIPLib/Source/BrushEngine/DyePixel.h"
#include "RIPLib/Source/BrushEngine/EngineContract.h"
#include "RIPLib/Source/BrushEngine/FineDensity.h"
#include "RIPLib/Source/BrushEngine/TipWater.h"
#include "RIPLib/Source/BrushEngine/VectorWeights.h"
#include "RIPLib/Source/StrokeBrushes/BrushGeometry.h"

#include <bit>
#include <utility>

namespace {

// Calls lay(i, c, m) for every covered pixel that the mask leaves open; m is 255 on runs without a mask.
template <typename Lay>
void for_each_wet_pixel(const VectorBrushMessage& run, Lay lay) {
    const uint8_t kind = run.mask_kind();
    if (kind < MaskMode::Unmasked || kind > MaskMode::InvertedSelection) return;
    const SelectedShare selected(kind);
    for (int i = 0; i < run.count; ++i) {
        const uint32_t c = run.coverage[i];
        const uint32_t m = kind == MaskMode::Unmasked ? 255 : selected(run.selection_row[i]);
        if (c != 0 && m != 0) lay(i, c, m);
    }
}

// By a table of dyes for channel values: watercolour layers have a scale of their own.
struct PaintDye {
    int32_t cyan, magenta, yellow;

    PaintDye(uint32_t color, const auto& table)
        : cyan(table[color >> 16 & 255]), magenta(table[color >> 8 & 255]), yellow(table[color & 255]) {}
};

// How much the paper's relief holds: 256 evenly, from half to one and a half of it.
uint32_t grain_modulation(int32_t g, uint16_t grain_k257) {
    return static_cast<uint32_t>((((g - 128) * grain_k257) + 0x10000) >> 8) & 0xFFFF;
}

constexpr int32_t kFullDye = 256;

// Lays water and dye on a watercolour layer; mix(d, paint, w) gives a dye's new amount, w = kFullDye for full paint.
template <typename Mix>
void lay_watercolor(VectorBrushMessage* run, const BrushStateRec& state, Mix mix) {
    const PaintDye paint(state.color, ColorConverter::GetRGB2CMYTable());
    const BrushDefinitionRecord& brush = *glbUmbrane.bdef;
    const TipWash tip = wash_of_dab(brush);
    const auto more_dye = static_cast<int32_t>(tip.dye * 256);
    const bool masked = run->mask_kind() != MaskMode::Unmasked;
    const float water = (masked ? 1.0f / 65025 : 1.0f / 255) * brush.wetness * brush.opacity * tip.water;
    for_each_wet_pixel(*run, [&](int i, uint32_t c, uint32_t m) {
        const uint32_t hold = grain_modulation(run->grain_row[i], state.grain_k257);
        const auto own = static_cast<int32_t>(masked ? (hold * state.opacity_k257 * m >> 16) * c * 257 >> 16
                                                     : hold * c * state.opacity_k257 >> 16);
        const int32_t w = std::min((own * more_dye + 128) >> 8, std::max(own, kFullDye));
        dyePixel dye(run->colors()[i]);
        const auto mixed = [&](uint32_t d, int32_t p) {
            return static_cast<uint32_t>(std::max(mix(static_cast<int32_t>(d), p, w), 0));
        };
        dye.StoreLimit(mixed(dye.GetCyan(), paint.cyan), mixed(dye.GetMagenta(), paint.magenta),
                       mixed(dye.GetYellow(), paint.yellow));
        const bool changes = std::exchange(run->colors()[i], dye.Get()) != dye.Get();
        const float wetter = std::bit_cast<float>(run->wet_row[i]) + static_cast<float>(masked ? c * m : c) * water;
        run->wet_row[i] = std::bit_cast<uint32_t>(wetter);
        if (run->paint_left && changes) run->paint_left[i] = kFreshPaint;
    });
}

uint32_t remainder(const BrushStateRec& state, uint32_t c, uint32_t m, bool masked) {
    return remainder_after((masked ? c * m * state.opacity_u16 : c * state.opacity_u16 * 257) >> 16);
}

// The edge that a digital-wet pixel keeps in its top byte: even coverage is a rising edge, odd coverage the body of a
// dab.
uint32_t joined_edge(uint32_t old, uint32_t c) {
    if ((old & 1) == 0) return c & 1 ? c : std::max(old, c);
    return c & 1 ? std::min(old, c) : old;
}

constexpr int kWeightPlaces = 12;
constexpr int kFullWeight = 1 << kWeightPlaces;

int32_t share(int32_t fine, int32_t weight) { return static_cast<int32_t>(int64_t{fine} * weight >> kWeightPlaces); }

// How the paper takes up the paint, as weights: thick paint by the grain's factor, thin paint more in the hollows.
struct PaperHold {
    int32_t thick, thin;

    PaperHold(uint32_t g, const BrushStateRec& state) {
        const auto opacity = static_cast<int32_t>(state.opacity_u16);
        const auto factor = static_cast<int32_t>(grain_factor(g, state.grain)) - 128;
        const int32_t relief = (static_cast<int32_t>(g) - 128) * static_cast<int32_t>(state.grain_u16 >> 4) >> 8;
        thick = factor * (opacity >> 4) >> 8;
        thin = static_cast<int32_t>(int64_t{relief} * (65535 - opacity) >> 16);
    }
};

// mix(base, paint, hold) gives a channel's new fine absorption without a mask.
template <typename Mix>
void lay_digital_wet(VectorBrushMessage* run, const BrushStateRec& state, Mix mix) {
    const PaintDye paint(state.color, state.absorption_table);
    const bool keeps_clear = painting_a_layer() && !state.alter_transparency;
    const Dither dither(*run);
    for_each_wet_pixel(*run, [&](int i, uint32_t c, uint32_t m) {
        uint32_t& pixel = run->colors()[i];
        const uint32_t edge = pixel >> 24;
        if (keeps_clear && edge == 0 && run->wet_row[i] >> 24 == 255) return;
        const uint32_t base = pixel ? pixel : 0xFFFFFF;
        const uint32_t kept = ((pixel ? joined_edge(edge, c) : c) & ~2u) | state.digital_wet;
        const PaperHold hold(run->grain_row[i], state);
        const int32_t due = dither(i);
        const auto channel = [&](int shift, int32_t dye) {
            const int32_t old = state.absorption_table[base >> shift & 255] << kFinePlaces;
            const int64_t change = mix(old, dye << kFinePlaces, hold) - old;
            return seen(state, old + static_cast<int32_t>(change * m / 255), due) << shift;
        };
        pixel = kept << 24 | channel(16, paint.cyan) | channel(8, paint.magenta) | channel(0, paint.yellow);
    });
}

} // namespace

// Towards the paint's dye; the paper's peaks may take it beyond, but never below none.
void grain_wet_subtractive(VectorBrushMessage* run, BrushStateRec* state) {
    lay_watercolor(run, *state, [](int32_t d, int32_t paint, int32_t w) { return d + (((paint - d) * w + 128) >> 8); });
}
void wet_subtractive(VectorBrushMessage* run, BrushStateRec* state) {
    lay_watercolor(run, *state, [](int32_t d, int32_t paint, int32_t w) { return d + ((paint * w + 128) >> 8); });
}

// Rounded down each time, many dabs would lift pale washes also where a soft edge leaves them next to nothing to take.
void wet_remove_density(VectorBrushMessage* run, BrushStateRec* state) {
    const bool masked = run->mask_kind() != MaskMode::Unmasked;
    const Dither dither(*run);
    for_each_wet_pixel(*run, [&](int i, uint32_t c, uint32_t m) {
        const uint32_t left = remainder(*state, c, m, masked), due = static_cast<uint32_t>(dither(i));
        const auto kept = [&](uint32_t dye) { return (dye * left + due) >> 16; };
        for (uint32_t* entry : {&run->colors()[i], &run->wet_row[i]}) {
            dyePixel dye(*entry);
            dye.Store(kept(dye.GetCyan()), kept(dye.GetMagenta()), kept(dye.GetYellow()));
            *entry = dye.Get();
        }
        if (run->paint_left) run->paint_left[i] = static_cast<uint8_t>(std::max(kept(run->paint_left[i]), 1u));
    });
}

void grain_digital_wet_subtractive(VectorBrushMessage* run, BrushStateRec* state) {
    const int32_t opacity = state->opacity_u16 >> 4;
    lay_digital_wet(run, *state, [=](int32_t base, int32_t paint, PaperHold hold) {
        const int32_t mixed = base + share(paint - base, share(opacity, kFullWeight + hold.thin));
        return mixed + share(mixed, share(hold.thick, opacity));
    });
}

void digital_wet_diffuse_subtractive(VectorBrushMessage* run, BrushStateRec* state) {
    const int32_t opacity = state->opacity_u16 >> 4;
    lay_digital_wet(run, *state, [=](int32_t base, int32_t paint, PaperHold hold) {
        return base + share(paint, share(opacity, kFullWeight + hold.thick + hold.thin));
    });
}

void digital_wet_remove_density(VectorBrushMessage* run, BrushStateRec* state) {
    const bool masked = run->mask_kind() != MaskMode::Unmasked;
    const Dither dither(*run);
    for_each_wet_pixel(*run, [&](int i, uint32_t c, uint32_t m) {
        uint32_t& pixel = run->colors()[i];
        if (pixel == 0) return;
        const uint32_t left = remainder(*state, c, m, masked);
        const int32_t due = dither(i);
        const auto channel = [&](int shift) {
            const uint32_t absorption = state->absorption_table[pixel >> shift & 255];
            return seen(*state, static_cast<int32_t>(absorption * left), due) << shift;
        };
        const uint32_t edge = (pixel >> 24 & ~2u) | state->digital_wet;
        pixel = edge << 24 | channel(16) | channel(8) | channel(0);
    });
}
