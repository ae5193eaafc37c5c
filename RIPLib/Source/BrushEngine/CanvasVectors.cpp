/*
 * Mixes paint into a run of 32-bit pixels whose top byte is transparency or a mask. A typical
 * procedure chooses a weight and a paint, and weigh_and_lay hands back the run in pieces with
 * their weights, which mix_piece lays down. The state decides whether paint makes a layer more
 * opaque or leaves the top byte alone, and whether rounding is left to chance. Short unmasked pen
 * runs take a shorter way through lay_unmasked, and the threshold procedure writes its pixels
 * directly.
 */
#include "RIPLib/Source/BrushEngine/CanvasVectors.h"
#include "RIPLib/Source/BrushEngine/BrushDefinitionRecord.h"
#include "RIPLib/Source/BrushEngine/VectorRows.h"
#include "RIPLib/Source/BrushEngine/VectorWeights.h"
#include "RIPLib/Source/Raster/RasterLibrary.h"

#include <cstring>

namespace {

// Below this opacity the channels would fall behind each other, were they rounded to the nearest value.
bool takes_chance(const BrushStateRec& state) { return state.opacity < kFixedOne / 4; }

// The random rounding biases of a run from one of its pixels on, which keep many thin layers from settling into bands.
const uint32_t* roundings(const VectorBrushMessage& run, ptrdiff_t from, const BrushStateRec& state, bool over_layer) {
    // Grain takes more away from an already weak opacity, so such a run may need even roundings
    // though is_thin does not say so.
    const bool thinned_by_grain = run.grain_row && takes_chance(state);
    if (!over_layer && (is_thin(state) || thinned_by_grain)) return even_roundings(run, from);
    auto& random = *RIP::RRandomData::instance();
    // Counting from the run's start keeps the sequence whole across pieces: a piece at 64 in a run
    // of rounding 100 starts at place 164. Only the start is wrapped to the ring, so reading goes
    // on past its end by up to the length laid.
    return random.get_airrand_run(0) + (run.rounding + static_cast<uint32_t>(from)) % random.kRing;
}

// How paint is mixed in.
struct Mixing {
    bool over_layer; // which becomes more opaque
    bool by_chance;  // rounded so
};

void mix_piece(const VectorBrushMessage& run, const BrushStateRec& state, Mixing how, const VectorPiece& piece,
               const uint32_t* paint, const uint16_t* weights) {
    // Chance changes the mixer only over a layer; where the top byte is kept, it changes the bias
    // alone.
    const auto mix = !how.over_layer ? mix_keeping_top : how.by_chance ? mix_finely_over_layer : mix_over_layer;
    const uint32_t* bias = how.by_chance ? roundings(run, piece.start, state, how.over_layer) : kRoundingBias.data();
    mix(piece.pixels, paint, weights, bias, piece.count);
}

// Colours from a clone source, whose selection may hold paint back or be copied along.
template <typename Weight>
void paint_clone(VectorBrushMessage* run, BrushStateRec* state, bool by_chance, bool flat = false) {
    const Weight weight{*state};
    const uint8_t flags = glbUmbrane.bdef->clone_flags;
    const bool obeys = flags & CloneFlag::ObeySourceSelection, copies = flags & CloneFlag::CopySourceSelection;
    const auto lay = [&](const VectorPiece& piece, uint16_t* weights) {
        if (obeys) {
            for (int i = 0; i < piece.count; ++i) {
                // The source's top byte says how far a pixel lies outside the selection. At 51, a
                // weight of 200 becomes 200 * 204 / 255 = 160. Flat paint knows no half measure:
                // from 128 on the pixel is left out, below that it keeps its full weight.
                const uint32_t outside = piece.source[i] >> 24;
                if (flat)
                    weights[i] = outside >= 128 ? 0 : weights[i];
                else
                    weights[i] = static_cast<uint16_t>(weights[i] * (255 - outside) / 255);
            }
        }
        // When the selection is copied along, the top byte is a mask and must come through the
        // mixing unchanged, because the loop below still compares it with the source's.
        const Mixing how{.over_layer = !copies && state->alter_transparency != 0, .by_chance = by_chance};
        mix_piece(*run, *state, how, piece, piece.source, weights);
        if (!copies) return;
        for (int i = 0; i < piece.count; ++i) {
            if (weights[i] == 0) continue;
            // The mask can only fall: 200 under a source of 80 becomes 80, and under 255 it stays
            // 200. Pixels without weight are passed over, so a source pixel held back above does
            // not leave its mask either.
            const uint32_t top = std::min(piece.pixels[i] & 0xFF000000, piece.source[i] & 0xFF000000);
            piece.pixels[i] = top | (piece.pixels[i] & 0xFFFFFF);
        }
    };
    weigh_and_lay(*run, color_mask_row(*run), weight, weight, lay);
}

template <typename Weight>
void paint(VectorBrushMessage* run, const BrushStateRec& state, uint32_t color, Mixing how) {
    const Weight weight{state};
    uint32_t colors[kPieceLength];
    // One piece's worth of colour is enough, since each piece reads it from the start again.
    std::fill_n(colors, std::min<int>(run->count, kPieceLength), color);
    weigh_and_lay(*run, color_mask_row(*run), weight, weight, [&](const VectorPiece& piece, const uint16_t* weights) {
        mix_piece(*run, state, how, piece, colors, weights);
    });
}

template <typename Weight>
void paint_color(VectorBrushMessage* run, const BrushStateRec* state, bool by_chance) {
    paint<Weight>(run, *state, state->color, {state->alter_transparency != 0, by_chance});
}

// From the first pixel to the last whose coverage is at least so much, which is more than none. The clear corners of a
// round dab are passed over eight pixels at a time.
struct PaintedPart {
    int first = 0, end;

    PaintedPart(const uint8_t* coverage, int count, uint8_t least) : end(count) {
        const auto eight_are_clear = [=](int i) {
            uint64_t eight;
            // Copied because a coverage row may begin at any address, while reading it through a
            // 64-bit pointer would need an aligned one.
            std::memcpy(&eight, coverage + i, sizeof eight);
            return eight == 0;
        };
        // Only zeros are skipped by eights; faint coverage below the least is left to the single
        // steps. Nine zeros, 3, 40 and eight zeros with a least of 5 leave first at 10 and end at
        // 11.
        while (end - first >= 8 && eight_are_clear(first))
            first += 8;
        while (first < end && coverage[first] < least)
            ++first;
        while (end - first >= 8 && eight_are_clear(end - 8))
            end -= 8;
        while (end > first && coverage[end - 1] < least)
            --end;
    }
};

void lay_unmasked(const VectorBrushMessage& run, const BrushStateRec& state) {
    const uint32_t strength = state.opacity_k16447;
    // Has to be turned away before the division below.
    if (strength == 0) return;
    // Rounded up, so that coverage times strength reaches 64: a strength of 10 asks for 7, and
    // that of full opacity, 16447, for 1.
    const uint32_t least_coverage = (64 + strength - 1) / strength; // has a weight of 1
    if (least_coverage > 255) return;
    const auto [first, end] = PaintedPart(run.coverage, run.count, static_cast<uint8_t>(least_coverage));
    if (first == end) return;
    // The pixels around it do no harm and fill up a step.
    const int from = std::max(std::min(first, run.count - kRowStep), 0);
    const int count = std::min(std::max(end - from, kRowStep), run.count - from);
    const auto lay = state.alter_transparency ? lay_pen_over_layer : lay_pen_keeping_top;
    // The roundings start at the same pixel as the paint, so widening the part does not shift them
    // against the dab.
    lay(run.colors() + from, run.coverage + from, state.color, strength,
        roundings(run, from, state, state.alter_transparency), count);
}

} // namespace

void flat_overwrite(VectorBrushMessage* run, BrushStateRec* state) {
    paint_color<FlatWeight>(run, state, takes_chance(*state));
}
void grain_flat_opacity(VectorBrushMessage* run, BrushStateRec* state) {
    paint_color<GrainAsCoverage>(run, state, takes_chance(*state));
}
void grain_pen_opacity(VectorBrushMessage* run, BrushStateRec* state) {
    paint_color<GrainWeight>(run, state, takes_chance(*state));
}
void grain_bandpass_opacity(VectorBrushMessage* run, BrushStateRec* state) {
    paint_color<BandWeight>(run, state, takes_chance(*state));
}

// Rounds by chance at every opacity, unlike the other clone procedures here.
void clone_pen_opacity(VectorBrushMessage* run, BrushStateRec* state) { paint_clone<PenWeight>(run, state, true); }
void grain_clone_opacity(VectorBrushMessage* run, BrushStateRec* state) {
    paint_clone<GrainWeight>(run, state, takes_chance(*state));
}
void grain_clone_bandpass_opacity(VectorBrushMessage* run, BrushStateRec* state) {
    paint_clone<BandWeight>(run, state, takes_chance(*state));
}
void clone_flat_overwrite(VectorBrushMessage* run, BrushStateRec* state) {
    // Gives two ways to weigh: by coverage and grain, or with a mask between them. The second uses
    // the mask alone, so a selection's soft edge still counts although the dab is flat.
    struct Weight {
        const BrushStateRec& s;
        uint32_t operator()(uint32_t c, uint32_t g) const { return FlatWeight{s}(c, g); }
        uint32_t operator()(uint32_t, uint32_t m, uint32_t) const { return PenWeight{s}(m, 0); }
    };
    paint_clone<Weight>(run, state, takes_chance(*state), true);
}

void pen_opacity(VectorBrushMessage* run, BrushStateRec* state) {
    // The run is laid in one call there, so it must be no longer than a piece. Masked or longer
    // runs go through the pieces, also rounded by chance.
    if (run->mask_kind() == MaskMode::Unmasked && run->count <= kPieceLength) return lay_unmasked(*run, *state);
    paint_color<PenWeight>(run, state, true);
}

void grain_threshold_overwrite(VectorBrushMessage* run, BrushStateRec* state) {
    const ThresholdWeight weight{*state};
    // The weight only says whether to paint, so the colour replaces the old one outright. Paint
    // 0xFF0000 on 0x80112233 gives 0x80FF0000, or 0x00FF0000, wholly opaque, where transparency
    // may change.
    const uint32_t color = state->color & 0xFFFFFF, kept = state->alter_transparency ? 0 : 0xFF000000;
    weigh_and_lay(*run, color_mask_row(*run), weight, weight, [&](const VectorPiece& piece, const uint16_t* weights) {
        for (int i = 0; i < piece.count; ++i)
            if (weights[i]) piece.pixels[i] = (piece.pixels[i] & kept) | color;
    });
}

void pen_eraser(VectorBrushMessage* run, BrushStateRec* state) {
    // Moves pixels toward the paper's colour and keeps their top byte, even where painting may
    // change transparency.
    paint<PenWeight>(run, *state, state->paper_color, {false, takes_chance(*state)});
}

void mask_colorize(VectorBrushMessage* run, BrushStateRec* state) {
    if (!state->mask_table) return;
    const PenWeight weight{*state};
    uint32_t paint[kPieceLength];
    // The pixels themselves serve as the mask row, whatever kind of mask the run names.
    weigh_and_lay(*run, run->colors(), weight, weight, [&](const VectorPiece& piece, const uint16_t* weights) {
        for (int i = 0; i < piece.count; ++i)
            paint[i] = state->mask_table[piece.pixels[i] >> 24];
        mix_piece(*run, *state, {false, takes_chance(*state)}, piece, paint, weights);
    });
}

void grain_colorize(VectorBrushMessage* run, BrushStateRec* state) {
    if (!state->mask_table) return;
    const PenWeight weight{*state};
    uint32_t paint[kPieceLength];
    weigh_and_lay(*run, color_mask_row(*run), weight, weight, [&](const VectorPiece& piece, const uint16_t* weights) {
        for (int i = 0; i < piece.count; ++i)
            paint[i] = state->mask_table[piece.grain[i]];
        mix_piece(*run, *state, {state->alter_transparency != 0, takes_chance(*state)}, piece, paint, weights);
    });
}

void vector_nop(VectorBrushMessage*, BrushStateRec*) {}

void trans_mask_store(uint32_t* pixel, uint32_t t, uint32_t r, uint32_t g, uint32_t b) {
    *pixel = trans_mask_encode(t, r, g, b);
}
