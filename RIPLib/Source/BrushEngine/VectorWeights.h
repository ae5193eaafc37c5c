// How strongly a dab paints a pixel, from its coverage c, the paper grain g and, on masked runs, the mask m, all 0 to
// 255. Each kind of brush has one weight, which its procedures for colours and for masks share.
#pragma once

#include "RIPLib/Source/BrushEngine/EngineContract.h"

#include <algorithm>

// The mask m that a selection makes of a pixel's top byte.
class SelectedShare {
public:
    explicit SelectedShare(uint8_t mask_kind = pBSR->mask_mode)
        : flip_(mask_kind == MaskMode::InvertedSelection ? 255 : 0), least_(pBSR->whole_edge ? 255 : 0) {}
    uint32_t operator()(uint32_t pixel) const {
        const uint32_t share = pixel >> 24 ^ flip_;
        return share == 0 ? 0 : share | least_;
    }

private:
    uint32_t flip_, least_;
};

// So thin that a dab moves a pixel by a few steps at most. Rounded to the nearest value, some channels would never
// move, and many light strokes of ochre give yellow.
inline bool is_thin(const BrushStateRec& state) { return state.opacity < kFixedOne / 51; }

// How much of the grain counts: 255 ignores it.
inline uint32_t grain_factor(uint32_t g, Fixed grain) {
    return 255 - ((255 - g) * static_cast<uint32_t>(std::clamp(grain, 0, kFixedOne)) >> 16);
}

// The soft threshold against the grain, 0 to 255; bound is coverage times the grain setting.
inline uint32_t band_edge(uint32_t bound, uint32_t g) {
    const int32_t above = static_cast<int32_t>(bound) - static_cast<int32_t>(g >> 3);
    return static_cast<uint32_t>(std::clamp(8 * above, 0, 255));
}

// The same for coverage c. The grain only thins the paint of a tip that is finer than itself: faint dabs between two
// rows of pixels would all stay below the threshold, and a slanting line would be a dotted one.
struct GrainEdge {
    const BrushStateRec& s;
    uint32_t operator()(uint32_t c, uint32_t g) const { return thinned(band_edge(c * s.grain_u16 >> 16, g), c, g); }
    uint32_t operator()(uint32_t c, uint32_t m, uint32_t g) const {
        return thinned(band_edge(c * m * s.grain_k257 >> 16, g), c * m / 255, g);
    }

private:
    uint32_t thinned(uint32_t edge, uint32_t c, uint32_t g) const {
        if (s.fineness == 0) return edge;
        return std::max(edge, band_edge(255 * s.grain_u16 >> 16, g) * c * s.fineness / (255 * 255));
    }
};

// Of the procedures that move a pixel towards the paint: 15 bits.
struct FlatWeight {
    const BrushStateRec& s;
    uint32_t operator()(uint32_t, uint32_t) const { return s.opacity_u16 >> 1; }
    uint32_t operator()(uint32_t, uint32_t m, uint32_t) const { return m * s.opacity_k257 >> 1; }
};
struct PenWeight {
    const BrushStateRec& s;
    uint32_t operator()(uint32_t c, uint32_t) const { return (c * s.opacity_k16447 + 64) >> 7; }
    uint32_t operator()(uint32_t c, uint32_t m, uint32_t) const { return (c * m * s.opacity_k516 + 512) >> 10; }
};
struct GrainWeight {
    const BrushStateRec& s;
    uint32_t operator()(uint32_t c, uint32_t g) const {
        return (c * grain_factor(g, s.grain) * s.opacity_k516 + 512) >> 10;
    }
    uint32_t operator()(uint32_t c, uint32_t m, uint32_t g) const {
        return c * grain_factor(g, s.grain) * m * s.opacity_k257 >> 17;
    }
};
// Flat, but the grain takes the place of the coverage.
struct GrainAsCoverage {
    const BrushStateRec& s;
    uint32_t operator()(uint32_t, uint32_t g) const { return PenWeight{s}(g, 0); }
    uint32_t operator()(uint32_t, uint32_t m, uint32_t g) const { return PenWeight{s}(g, m, 0); }
};
struct BandWeight {
    const BrushStateRec& s;
    uint32_t operator()(auto... at) const {
        const uint32_t edge = GrainEdge{s}(at...);
        // In whole 257ths a light hand would leave nothing.
        return is_thin(s) ? edge * s.opacity_u16 * 257 >> 17 : edge * s.opacity_k257 >> 1;
    }
};
// All or nothing.
struct ThresholdWeight {
    const BrushStateRec& s;
    uint32_t operator()(uint32_t c, uint32_t g) const { return g <= c * s.grain_u16 >> 13 ? 32767 : 0; }
    uint32_t operator()(uint32_t c, uint32_t m, uint32_t g) const {
        return m > 0 && g <= c * m * s.grain_k257 >> 13 ? 32767 : 0;
    }
};

// Of the procedures that add dye: 16 bits.
struct DyePenWeight {
    const BrushStateRec& s;
    uint32_t operator()(uint32_t c, uint32_t) const { return c * s.opacity_u16 * 257 >> 16; }
    uint32_t operator()(uint32_t c, uint32_t m, uint32_t) const { return c * m * s.opacity_k258 >> 8; }
};
struct DyeGrainPenWeight {
    const BrushStateRec& s;
    uint32_t operator()(uint32_t c, uint32_t g) const { return c * grain_factor(g, s.grain) * s.opacity_k258 >> 8; }
    uint32_t operator()(uint32_t c, uint32_t m, uint32_t g) const {
        return c * grain_factor(g, s.grain) * m * s.opacity_k257 >> 16;
    }
};
struct DyeGrainBandWeight {
    const BrushStateRec& s;
    uint32_t operator()(auto... at) const { return GrainEdge{s}(at...) * s.opacity_k257; }
};
// Without the paper the grain setting is a hardness.
struct DyeBandWeight {
    const BrushStateRec& s;
    uint32_t operator()(uint32_t c, uint32_t) const { return DyeGrainBandWeight{s}(c, 0); }
    uint32_t operator()(uint32_t c, uint32_t m, uint32_t) const { return DyeGrainBandWeight{s}(c, m, 0); }
};

// Of dodge and burn: 16 bits, and by how much it scales the absorption that is there, in 16.16.
struct DensityWeight {
    const BrushStateRec& s;
    uint32_t operator()(uint32_t c, uint32_t) const { return c * s.opacity_u16 * 257 >> 16; }
    uint32_t operator()(uint32_t c, uint32_t m, uint32_t) const { return c * m * s.opacity_u16 >> 16; }
};
inline uint32_t dodge_factor(uint32_t weight) { return 65535 - weight; }
inline uint32_t burn_factor(uint32_t weight) { return 65536 + (weight & ~1u); }
