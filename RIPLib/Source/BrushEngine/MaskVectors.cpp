/*
 * Applies one run of a dab to mask bytes, either moving them towards a paint value or changing
 * their absorption. One shared loop handles the selection, coverage and grain, and asks a weight
 * type how strongly each byte is hit. A small function then gives the new byte. The public
 * procedures mostly just pair a weight with such a change, so a rule altered in the loop alters
 * them all.
 */
#include "RIPLib/Source/BrushEngine/MaskVectors.h"
#include "RIPLib/Source/BrushEngine/VectorRows.h"
#include "RIPLib/Source/BrushEngine/VectorWeights.h"

namespace {

// Asks change(v, weight, i) for the new value of each mask byte that has a weight.
template <typename Weight, typename Change>
void paint_mask(VectorBrushMessage* run, const BrushStateRec* state, Weight weight, Change change) {
    // Any other kind of mask leaves the run unpainted.
    const uint8_t kind = run->mask_kind();
    if (kind < MaskMode::Unmasked || kind > MaskMode::InvertedSelection) return;
    const SelectedShare selected(kind);
    uint8_t* byte = run->mask_bytes();
    for (int i = 0; i < run->count; ++i, byte += state->mask_stride) {
        const uint32_t c = run->coverage[i], g = run->grain_row ? run->grain_row[i] : 0;
        if (c == 0) continue;
        // A weight type needs both call forms, with and without the selected share. The selection
        // row is read only when the run is masked.
        const uint32_t w = kind == MaskMode::Unmasked ? weight(c, g) : weight(c, selected(run->selection_row[i]), g);
        if (w) *byte = static_cast<uint8_t>(change(int32_t{*byte}, w, i));
    }
}

template <typename Weight>
void move_mask(VectorBrushMessage* run, BrushStateRec* state, int32_t paint) {
    // With a fixed half as bias, a step of 1 at weight 8192 gives 24576 >> 15 = 0 however many
    // dabs pass. Thin paint therefore takes its bias from even_roundings, where 24576 or more
    // carries the step.
    const bool by_chance = is_thin(*state);
    paint_mask(run, state, Weight{*state}, [=](int32_t v, uint32_t w, int i) {
        const auto bias = static_cast<int32_t>(by_chance ? *even_roundings(*run, i) : 16384);
        return v + (((paint - v) * static_cast<int32_t>(w) + bias) >> 15);
    });
}
int32_t mask_paint(const BrushStateRec* state) { return state->color & 255; }

template <typename Weight>
void dye_mask(VectorBrushMessage* run, BrushStateRec* state) {
    // Absorptions add where values would not. A dye of 400 at weight 32768 adds 200, and more
    // absorption means a lower mask byte.
    const uint32_t dye = state->absorption_table[state->color & 255];
    paint_mask(run, state, Weight{*state}, [state, dye](int32_t v, uint32_t w, int) {
        return state->density_table[state->absorption_table[v] + (dye * w >> 16)];
    });
}

template <typename Factor>
void scale_mask_density(VectorBrushMessage* run, BrushStateRec* state, Factor factor) {
    paint_mask(run, state, DensityWeight{*state}, [state, factor](int32_t v, uint32_t w, int) {
        // The factor is in 16.16, so 65536 changes nothing and 32768 halves an absorption of 400
        // to 200.
        return state->density_table[state->absorption_table[v] * factor(w) >> 16];
    });
}

// The result is itself the byte to store, not a share: coverage 200 at opacity 0.5 gives 100. The
// clamp keeps an unmasked result from exceeding its coverage.
struct RaisingWeight {
    const BrushStateRec& s;
    uint32_t operator()(uint32_t c, uint32_t) const {
        return c * static_cast<uint32_t>(std::clamp(s.opacity, 0, kFixedOne)) >> 16;
    }
    uint32_t operator()(uint32_t c, uint32_t m, uint32_t) const { return c * s.opacity_k257 * m >> 16; }
};

} // namespace

void pen_mask(VectorBrushMessage* run, BrushStateRec* state) { move_mask<PenWeight>(run, state, mask_paint(state)); }
void flat_mask_overwrite(VectorBrushMessage* run, BrushStateRec* state) {
    move_mask<FlatWeight>(run, state, mask_paint(state));
}
// Erasing moves towards 255, whatever the colour.
void mask_eraser(VectorBrushMessage* run, BrushStateRec* state) { move_mask<PenWeight>(run, state, 255); }
void grain_pen_opacity_mask(VectorBrushMessage* run, BrushStateRec* state) {
    move_mask<GrainWeight>(run, state, mask_paint(state));
}
void grain_bandpass_opacity_mask(VectorBrushMessage* run, BrushStateRec* state) {
    move_mask<BandWeight>(run, state, mask_paint(state));
}
void grain_threshold_overwrite_mask(VectorBrushMessage* run, BrushStateRec* state) {
    move_mask<ThresholdWeight>(run, state, mask_paint(state));
}

void mask_remove_density(VectorBrushMessage* run, BrushStateRec* state) {
    scale_mask_density(run, state, dodge_factor);
}
void mask_increase_density(VectorBrushMessage* run, BrushStateRec* state) {
    scale_mask_density(run, state, burn_factor);
}

// Taking the larger value means that overlapping dabs do not build up.
void pen_zbuf_mask(VectorBrushMessage* run, BrushStateRec* state) {
    paint_mask(run, state, RaisingWeight{*state},
               [](int32_t v, uint32_t w, int) { return std::max(v, static_cast<int32_t>(w)); });
}

void pen_subtractive_mask(VectorBrushMessage* run, BrushStateRec* state) { dye_mask<DyePenWeight>(run, state); }
void grain_pen_subtractive_mask(VectorBrushMessage* run, BrushStateRec* state) {
    dye_mask<DyeGrainPenWeight>(run, state);
}
void grain_bandpass_subtractive_mask(VectorBrushMessage* run, BrushStateRec* state) {
    dye_mask<DyeGrainBandWeight>(run, state);
}
void bandpass_subtractive_mask(VectorBrushMessage* run, BrushStateRec* state) { dye_mask<DyeBandWeight>(run, state); }

void grain_threshold_subtractive_mask(VectorBrushMessage* run, BrushStateRec* state) {
    // Opacity is applied to the dye once, ahead of the loop. The threshold weight then decides
    // whether a byte is dyed, not how much.
    const int32_t dye = state->absorption_table[state->color & 255] * state->opacity_u16 >> 16;
    paint_mask(run, state, ThresholdWeight{*state}, [state, dye](int32_t v, uint32_t, int) {
        return state->density_table[state->absorption_table[v] + dye];
    });
}
