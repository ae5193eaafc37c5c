// Surfaces that repeat without a seam, made of a few simple forms that are laid over each other.
#pragma once

#include "Tools/ResourceMaker/Source.h"

#include <vector>

struct Surface {
    int columns = 0;
    int rows = 0;
    std::vector<float> heights;

    Surface(int columns, int rows) : columns(columns), rows(rows), heights(size_t(columns) * rows) {}
    float& at(int column, int row) { return heights[size_t(row) * columns + column]; }
};

// Lays the forms that an entry's children name over each other; throws Fault. The forms are noise, bumps, dimples,
// drops, weave, lines, columns, fibres and leaves. Each has the `size` of its features in cells, says how far it strays
// from regularity (`uneven`) and how much it counts (`weight`); `seed` tells equal forms apart.
void lay_forms(Surface& surface, const Element& e);

// Heights to bytes, in which every value is as frequent as the others, so that each setting of a brush's grain shows a
// paper's character. A contrast below 1 keeps the values in the middle.
std::vector<unsigned char> even_bytes(const Surface& surface, float contrast);

// An attribute that is no whole number.
float decimal(const Element& e, const std::string& name, float standard);
