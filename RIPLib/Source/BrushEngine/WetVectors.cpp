#include "RIPLib/Source/BrushEngine/WetVectors.h"
#include "RIPLib/Source/BrushEngine/BrushDefinitionRecord.h"
#include "RIPLib/Source/BrushEngine/DyePixel.h"
#include "RIPLib/Source/BrushEngine/EngineContract.h"
#include "RIPLib/Source/BrushEngine/VectorWeights.h"

#include <bit>

namespace {

// Calls lay(i, c, m) for every covered pixel that the mask leaves open; m is 255 on runs without a mask.
template <typename Lay>
void for_each_wet_pixel(const VectorBrushMessage& run, bool skips_masked, Lay lay) {
    const uint8_t kind = run.mask_kind();
    if (kind < MaskMode::Unmasked || kind > MaskMode::InvertedSelection) return;
    const uint32_t flip = kind == MaskMode::InvertedSelection ? 255 : 0;
    for (int i = 0; i < run.count; ++i) {
        const uint32_t c = run.coverage[i];
        const uint32_t m = kind == MaskMode::Unmasked ? 255 : run.selection_row[i] >> 24 ^ flip;
        if (c != 0 && (m != 0 || !skips_masked)) lay(i, c, m);
    }
}

struct PaintDye {
    int32_t cyan, magenta, yellow;

    explicit PaintDye(const BrushStateRec& state)
        : cyan(state.absorption_table[state.color >> 16 & 255]),
          magenta(state.absorption_table[state.color >> 8 & 255]), yellow(state.absorption_table[state.color & 255]) {}
};

// How much the paper's relief holds: 256 evenly, from half to one and a half of it.
uint32_t grain_modulation(int32_t g, uint16_t grain_k257) {
    return static_cast<uint32_t>((((g - 128) * grain_k257) + 0x10000) >> 8) & 0xFFFF;
}

// Lays water and dye on a watercolour layer; mix(d, paint, w) gives a dye's new amount, w = 256 for full paint.
template <typename Mix>
void lay_watercolor(VectorBrushMessage* run, const BrushStateRec& state, Mix mix) {
    const PaintDye paint(state);
    const BrushDefinitionRecord& brush = *glbUmbrane.bdef;
    const bool masked = run->mask_kind() != MaskMode::Unmasked;
    const float water = (masked ? 1.0f / 65025 : 1.0f / 255) * brush.wetness * brush.opacity;
    for_each_wet_pixel(*run, true, [&](int i, uint32_t c, uint32_t m) {
        const uint32_t hold = grain_modulation(run->grain_row[i], state.grain_k257);
        const auto w = static_cast<int32_t>(masked ? (hold * state.opacity_k257 * m >> 16) * c * 257 >> 16
                                                   : hold * c * state.opacity_k257 >> 16);
        dyePixel dye(run->colors()[i]);
        const auto mixed = [&](uint32_t d, int32_t p) {
            return static_cast<uint32_t>(mix(static_cast<int32_t>(d), p, w));
        };
        dye.StoreLimit(mixed(dye.GetCyan(), paint.cyan), mixed(dye.GetMagenta(), paint.magenta),
                       mixed(dye.GetYellow(), paint.yellow));
        run->colors()[i] = dye.Get();
        const float wetter = std::bit_cast<float>(run->wet_row[i]) + static_cast<float>(masked ? c * m : c) * water;
        run->wet_row[i] = std::bit_cast<uint32_t>(wetter);
    });
}

// What removing leaves of a dye, as a 16-bit fraction.
uint32_t remainder(const BrushStateRec& state, uint32_t c, uint32_t m, bool masked) {
    return 65535 - ((masked ? c * m * state.opacity_u16 : c * state.opacity_u16 * 257) >> 16);
}

// The edge that a digital-wet pixel keeps in its top byte: even coverage is a rising edge, odd coverage the body of a
// dab.
uint32_t joined_edge(uint32_t old, uint32_t c) {
    if ((old & 1) == 0) return c & 1 ? c : std::max(old, c);
    return c & 1 ? std::min(old, c) : old;
}

// mix(base, paint) gives a channel's new absorption, which the density table turns into the channel.
template <typename Strength, typename Mix>
void lay_digital_wet(VectorBrushMessage* run, const BrushStateRec& state, Strength strength, Mix mix) {
    const PaintDye paint(state);
    const bool keeps_clear = painting_a_layer() && !state.alter_transparency;
    const bool masked = run->mask_kind() != MaskMode::Unmasked;
    for_each_wet_pixel(*run, true, [&](int i, uint32_t c, uint32_t m) {
        uint32_t& pixel = run->colors()[i];
        const uint32_t edge = pixel >> 24;
        if (keeps_clear && edge == 0 && run->wet_row[i] >> 24 == 255) return;
        const uint32_t base = pixel ? pixel : 0xFFFFFF;
        const uint32_t kept = ((pixel ? joined_edge(edge, c) : c) & ~2u) | state.digital_wet;
        const auto k = static_cast<int32_t>(strength(grain_factor(run->grain_row[i], state.grain), m, masked));
        const auto channel = [&](int shift, int32_t dye) {
            const int32_t sum = mix(state.absorption_table[base >> shift & 255], dye, k);
            return uint32_t{state.density_table[std::clamp(sum, 0, 2046)]} << shift;
        };
        pixel = kept << 24 | channel(16, paint.cyan) | channel(8, paint.magenta) | channel(0, paint.yellow);
    });
}

} // namespace

// Towards the paint's dye; the paper's peaks may take it beyond.
void grain_wet_subtractive(VectorBrushMessage* run, BrushStateRec* state) {
    lay_watercolor(run, *state, [](int32_t d, int32_t paint, int32_t w) { return d + (((paint - d) * w + 128) >> 8); });
}
void wet_subtractive(VectorBrushMessage* run, BrushStateRec* state) {
    lay_watercolor(run, *state, [](int32_t d, int32_t paint, int32_t w) { return d + ((paint * w + 128) >> 8); });
}

void wet_remove_density(VectorBrushMessage* run, BrushStateRec* state) {
    const bool masked = run->mask_kind() != MaskMode::Unmasked;
    for_each_wet_pixel(*run, false, [&](int i, uint32_t c, uint32_t m) {
        const uint32_t left = remainder(*state, c, m, masked);
        for (uint32_t* entry : {&run->colors()[i], &run->wet_row[i]}) {
            dyePixel dye(*entry);
            dye.Store(dye.GetCyan() * left >> 16, dye.GetMagenta() * left >> 16, dye.GetYellow() * left >> 16);
            *entry = dye.Get();
        }
    });
}

void grain_digital_wet_subtractive(VectorBrushMessage* run, BrushStateRec* state) {
    const int32_t half = state->opacity_u16 >> 1;
    const auto strength = static_cast<uint16_t>(uint32_t{state->opacity_k257} * state->opacity_u16 >> 16);
    lay_digital_wet(
        run, *state,
        [=](uint32_t grain, uint32_t m, bool masked) {
            const uint32_t k = grain_modulation(static_cast<int32_t>(grain), strength);
            return masked ? k * m >> 8 : k;
        },
        [=](int32_t base, int32_t paint, int32_t k) {
            return static_cast<int16_t>(base + (((paint - base) * half + 0x4000) >> 15)) * k >> 8;
        });
}

void digital_wet_diffuse_subtractive(VectorBrushMessage* run, BrushStateRec* state) {
    lay_digital_wet(
        run, *state,
        [=](uint32_t grain, uint32_t m, bool masked) {
            const uint32_t k = grain_modulation(static_cast<int32_t>(grain), state->opacity_k257);
            return masked ? k * state->opacity_k257 * m >> 16 : k * state->opacity_u16 >> 16;
        },
        [](int32_t base, int32_t paint, int32_t k) { return base + (paint * k >> 8); });
}

void digital_wet_remove_density(VectorBrushMessage* run, BrushStateRec* state) {
    const bool masked = run->mask_kind() != MaskMode::Unmasked;
    for_each_wet_pixel(*run, false, [&](int i, uint32_t c, uint32_t m) {
        uint32_t& pixel = run->colors()[i];
        if (pixel == 0) return;
        const uint32_t left = remainder(*state, c, m, masked);
        const auto channel = [&](int shift) {
            const uint32_t absorption = state->absorption_table[pixel >> shift & 255];
            return uint32_t{state->density_table[(absorption * left + 0x8000) >> 16]} << shift;
        };
        const uint32_t edge = (pixel >> 24 & ~2u) | state->digital_wet;
        pixel = edge << 24 | channel(16) | channel(8) | channel(0);
    });
}
