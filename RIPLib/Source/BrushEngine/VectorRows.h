// The frame that the vector procedures share: a run is cut into short pieces, each pixel gets a weight from coverage,
// mask and grain, and the weighted paint is mixed in. Without weight a pixel stays as it is.
#pragma once

#include "RIPLib/Source/BrushEngine/CanvasVectors.h"
#include "RIPLib/Source/BrushEngine/VectorWeights.h"

#include <algorithm>
#include <array>

// For rows of pixels: compiled once for plain processors and once for wide ones. Address checking would need its
// tables before the choice between the two is made.
#if defined(__x86_64__) && defined(__OPTIMIZE__) && !defined(__SANITIZE_ADDRESS__)
#define WIDE_ROWS [[gnu::target_clones("avx2", "default")]]
#else
#define WIDE_ROWS
#endif

inline constexpr int kRowStep = 8; // pixels that a wide processor takes at a time
inline constexpr int kPieceLength = 256;

struct VectorPiece {
    int start = 0; // in the run
    int count = 0;
    uint32_t* pixels = nullptr;
    const uint8_t* coverage = nullptr;
    const uint8_t* grain = nullptr;
    const uint32_t* source = nullptr; // the clone row
    const uint32_t* mask = nullptr;   // in the top byte
};

// Weights are 16-bit fractions or 15-bit ones, as the procedure has it. plain(c, g) and masked(c, m, g) compute them
// from coverage, mask and grain; lay(piece, weights) does the rest.
template <typename Plain, typename Masked, typename Lay>
void weigh_and_lay(const VectorBrushMessage& run, const uint32_t* mask_row, Plain plain, Masked masked, Lay lay) {
    const uint8_t kind = run.mask_kind();
    if (kind < MaskMode::Unmasked || kind > MaskMode::InvertedSelection) return;
    const uint8_t* grain_row = run.grain_row ? run.grain_row : run.coverage;
    const SelectedShare selected(kind);
    uint16_t weights[kPieceLength];
    for (int start = 0; start < run.count; start += kPieceLength) {
        const VectorPiece piece{.start = start,
                                .count = std::min(run.count - start, kPieceLength),
                                .pixels = run.colors() + start,
                                .coverage = run.coverage + start,
                                .grain = grain_row + start,
                                .source = run.clone_row ? run.clone_row + start : nullptr,
                                .mask = mask_row + start};
        const uint8_t* __restrict coverage = piece.coverage;
        const uint8_t* __restrict grain = piece.grain;
        const uint32_t* __restrict mask = piece.mask;
        if (kind == MaskMode::Unmasked) {
            for (int i = 0; i < piece.count; ++i) {
                const uint32_t c = coverage[i], weight = plain(c, uint32_t{grain[i]});
                weights[i] = static_cast<uint16_t>(c ? weight : 0);
            }
        } else {
            for (int i = 0; i < piece.count; ++i) {
                const uint32_t c = coverage[i], weight = masked(c, selected(mask[i]), uint32_t{grain[i]});
                weights[i] = static_cast<uint16_t>(c ? weight : 0);
            }
        }
        lay(piece, weights);
    }
}

// Where colour procedures find their mask: in the painted pixels of a document, beside those of a layer.
inline const uint32_t* color_mask_row(const VectorBrushMessage& run) {
    return painting_a_layer() ? run.selection_row : run.colors();
}

// Move pixels towards the paint by 15-bit weights. Bias rounds; 16384 to the nearest.
inline constexpr auto kRoundingBias = [] {
    std::array<uint32_t, kPieceLength> bias{};
    bias.fill(16384);
    return bias;
}();
// The random biases that thin paint is rounded by, for a run from one of its pixels on.
const uint32_t* even_roundings(const VectorBrushMessage& run, ptrdiff_t from);
void mix_keeping_top(uint32_t* pixels, const uint32_t* paint, const uint16_t* weights, const uint32_t* bias, int count);
// The same on a layer, which becomes more opaque by the weight.
void mix_over_layer(uint32_t* pixels, const uint32_t* paint, const uint16_t* weights, const uint32_t* bias, int count);
// The same with random biases, which round the opacity too: paint that is thinner than 1/255 adds up.
void mix_finely_over_layer(uint32_t* pixels, const uint32_t* paint, const uint16_t* weights, const uint32_t* bias,
                           int count);

// A whole run of one colour in one go, for the commonest brushes: strength times coverage is the weight.
void lay_pen_keeping_top(uint32_t* pixels, const uint8_t* coverage, uint32_t color, uint32_t strength,
                         const uint32_t* bias, int count);
void lay_pen_over_layer(uint32_t* pixels, const uint8_t* coverage, uint32_t color, uint32_t strength,
                        const uint32_t* bias, int count);
