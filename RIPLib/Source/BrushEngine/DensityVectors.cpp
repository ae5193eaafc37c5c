/*
 * Paints like dye by working in absorption rather than in colour: a channel goes through
 * absorption_table, is added to or scaled there, and comes back as a channel value. The public
 * procedures differ mainly in the weight type or factor they hand to paint_dye and scale_density.
 * weigh_and_lay calls back with pieces of the run and a 16-bit weight for each pixel, and pixels
 * of weight zero are left untouched.
 */
#include "RIPLib/Source/BrushEngine/DensityVectors.h"
#include "RIPLib/Source/BrushEngine/FineDensity.h"
#include "RIPLib/Source/BrushEngine/VectorRows.h"
#include "RIPLib/Source/BrushEngine/VectorWeights.h"

namespace {

// Holds the paint colour as absorption, looked up once per run so that pixels need just scaling
// and adding.
struct Dye {
    uint32_t red, green, blue;

    Dye(const BrushStateRec& state, uint32_t color)
        : red(state.absorption_table[color >> 16 & 255]), green(state.absorption_table[color >> 8 & 255]),
          blue(state.absorption_table[color & 255]) {}
    // Weight is a fraction of 65536, so 0x8000 halves the dye. Absorption and weight both have to
    // fit 16 bits for the product to stay within 32.
    Dye scaled(uint32_t weight) const { return {red * weight >> 16, green * weight >> 16, blue * weight >> 16}; }

private:
    Dye(uint32_t r, uint32_t g, uint32_t b) : red(r), green(g), blue(b) {}
};

// Absorptions add up where colours would not. The sum is used directly as an index, so
// density_table has to cover the pixel's absorption plus the dye's. The top byte passes through
// unchanged.
uint32_t dyed(const BrushStateRec& state, uint32_t pixel, const Dye& dye) {
    const auto channel = [&](int shift, uint32_t added) {
        return uint32_t{state.density_table[state.absorption_table[pixel >> shift & 255] + added]} << shift;
    };
    return (pixel & 0xFF000000) | channel(16, dye.red) | channel(8, dye.green) | channel(0, dye.blue);
}

// amount: how much more opaque the paint makes a layer; opaque: it becomes so altogether.
void dye_pixel(const BrushStateRec& state, uint32_t& pixel, const Dye& dye, uint32_t amount, bool opaque = false) {
    if (!state.alter_transparency) {
        pixel = dyed(state, pixel, dye);
        return;
    }
    uint8_t t, r, g, b;
    // When the load declines, the pixel stays as it is. Otherwise the dye is mixed into the
    // unpacked colour, and the top byte is rewritten by the store.
    if (!trans_mask_load(pixel, amount, t, r, g, b)) return;
    const uint32_t mixed = dyed(state, uint32_t{r} << 16 | uint32_t{g} << 8 | b, dye);
    trans_mask_store(&pixel, opaque ? 0 : t, mixed >> 16, mixed >> 8 & 255, mixed & 255);
}

template <typename Weight>
void paint_dye(VectorBrushMessage* run, BrushStateRec* state) {
    const Weight weight{*state};
    const Dye dye(*state, state->color);
    // The amount is the weight's upper byte, so a weight of 0x8000 raises a layer's opacity by
    // 128.
    weigh_and_lay(*run, color_mask_row(*run), weight, weight, [&](const VectorPiece& piece, const uint16_t* weights) {
        for (int i = 0; i < piece.count; ++i)
            if (weights[i]) dye_pixel(*state, piece.pixels[i], dye.scaled(weights[i]), weights[i] >> 8);
    });
}

// Scales the absorption that is there by factor(weight).
template <typename Factor>
void scale_density(VectorBrushMessage* run, BrushStateRec* state, Factor factor) {
    const DensityWeight weight{*state};
    const Dither dither(*run);
    weigh_and_lay(*run, color_mask_row(*run), weight, weight, [&](const VectorPiece& piece, const uint16_t* weights) {
        for (int i = 0; i < piece.count; ++i) {
            if (weights[i] == 0) continue;
            const uint32_t scale = factor(uint32_t{weights[i]}), pixel = piece.pixels[i];
            // Dither goes by the place in the whole run, not in the piece, so the pattern does not
            // restart at piece borders. The three channels share one value.
            const int32_t due = dither(piece.start + i);
            const auto channel = [&](int shift) {
                const uint32_t absorption = state->absorption_table[pixel >> shift & 255];
                // The product has to fit a signed 32-bit number. The top byte is kept, and
                // alter_transparency is not consulted here.
                return seen(*state, static_cast<int32_t>(absorption * scale), due) << shift;
            };
            piece.pixels[i] = (pixel & 0xFF000000) | channel(16) | channel(8) | channel(0);
        }
    });
}

} // namespace

void pen_subtractive(VectorBrushMessage* run, BrushStateRec* state) { paint_dye<DyePenWeight>(run, state); }
void grain_pen_subtractive(VectorBrushMessage* run, BrushStateRec* state) { paint_dye<DyeGrainPenWeight>(run, state); }
void grain_bandpass_subtractive(VectorBrushMessage* run, BrushStateRec* state) {
    paint_dye<DyeGrainBandWeight>(run, state);
}
void bandpass_subtractive(VectorBrushMessage* run, BrushStateRec* state) { paint_dye<DyeBandWeight>(run, state); }

void grain_threshold_subtractive(VectorBrushMessage* run, BrushStateRec* state) {
    const ThresholdWeight weight{*state};
    // The dye has one strength for the whole run, so it is scaled once. Weights serve just as yes
    // or no below, and a hit makes a layer pixel fully opaque.
    const Dye dye = Dye(*state, state->color).scaled(state->opacity_u16);
    weigh_and_lay(*run, color_mask_row(*run), weight, weight, [&](const VectorPiece& piece, const uint16_t* weights) {
        for (int i = 0; i < piece.count; ++i)
            if (weights[i]) dye_pixel(*state, piece.pixels[i], dye, 255, true);
    });
}

void pen_remove_density(VectorBrushMessage* run, BrushStateRec* state) { scale_density(run, state, remainder_after); }
void pen_increase_density(VectorBrushMessage* run, BrushStateRec* state) { scale_density(run, state, burn_factor); }
