// A wide brush with liquid ink makes tens of thousands of small drops from one sample of the pen to the next. These
// loops are for them: they let many drops fall on a tile at once, and go through whole blocks of cells, which become
// vector code.
#pragma once

#include "RIPLib/Source/StrokeBrushes/BrushGeometry.h"

#include <algorithm>
#include <cstdint>
#include <span>

constexpr float kNoInk = -0.5f;

// Its ink or colour fades from a full middle to nothing, as far from its place as `inner` and `outer`.
struct InkDrop {
    InkDrop(CPoint2D place, float radius, float smoothness, float full, uint32_t ink = 0)
        : at{OnGrid(place.x), OnGrid(place.y)}, outer((1 + smoothness) * radius),
          inner(std::max(0.0f, (1 - smoothness) * radius)), steepness(outer > inner ? 1 / (outer - inner) : 0),
          amount(full), color(ink) {}

    CPoint2D at;
    float outer, inner, steepness; // without smoothness the edge is hard
    float amount;
    uint32_t color;

private:
    // From places in 1024ths of a pixel every cell lies an exact way off, whatever tile it is counted in.
    static float OnGrid(float place) { return static_cast<float>((DoubleToFixed(place) + 32) >> 6) / 1024; }
};

struct InkTile {
    uint32_t* cells;
    const float* open; // the share of ink that each cell lets through, in rows like theirs; null for all
    int left, top;
    CRect part; // where the drops fall, in the document as well
};

// Mixes a colour into a pixel with transparency.
uint32_t TransMix(uint32_t color, uint32_t pixel, Fixed weight);
Fixed weight_of(float share); // as it takes it

// Heights lie at the corners of pixels, colours in their middles.
void raise_heights(const InkTile&, std::span<const InkDrop>);
void erase_heights(const InkTile&, std::span<const InkDrop>);
void mix_colors(const InkTile&, std::span<const InkDrop>);

// How a drop weighs in a row of cells, the first so far from its place. The weights are filled in eights.
void weigh_cells(const InkDrop&, CVector2D first, int count, float* weights);
