// Shadows with a smooth edge, in a pic that holds `area` of a window. The softness is the width of that edge; the
// strength, a 16.16 fraction, is that of the darkest place. Inverted they lighten.
#pragma once

#include "Platform/Basics/Types.h"

#include <array>

inline constexpr int16_t shadow_softness = 6, shadow_x_offset = 3, shadow_y_offset = 3;

// Cast by a rectangle, at an offset.
void render_outside_shadow(const Rect& rect, int dh, int dv, int softness, Fixed strength, Handle pic, const Rect& area,
                           bool invert);
// Inside its top and left edges.
void render_inside_shadow(const Rect& rect, int softness, Fixed strength, Handle pic, const Rect& area, bool invert);

// The edge: a cubic from 4096 down to 0.
inline constexpr std::array<uint16_t, 512> arbshadow_kernal_table = [] {
    std::array<uint16_t, 512> table{};
    for (int i = 0; i < 512; ++i) {
        const int64_t x = i * 128, a = (256 * i - 196608) * x / 65536;
        table[i] = static_cast<uint16_t>((x * a / 65536 + 65536) >> 4);
    }
    return table;
}();
