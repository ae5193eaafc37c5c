// Surfaces that repeat without a seam, made of a few simple forms that are laid over each other.
#pragma once

#include <string>
#include <vector>

struct Surface {
    int columns = 0;
    int rows = 0;
    std::vector<float> heights;

    Surface(int columns, int rows) : columns(columns), rows(rows), heights(size_t(columns) * rows) {}
    float& at(int column, int row) { return heights[size_t(row) * columns + column]; }
};

// A form by its name: `size` is that of its features in cells, `seed` tells equal forms apart.
struct Form {
    std::string name; // noise, bumps, dimples, weave, lines, columns, fibres
    float size = 8;
    float uneven = 0.3f; // how much it strays from regularity
    float weight = 1;
    int seed = 1;
};

// False when there is no such form.
bool lay_form(Surface& surface, const Form& form);

// Heights to bytes, in which every value is as frequent as the others, so that each setting of a brush's grain shows a
// paper's character. A contrast below 1 keeps the values in the middle.
std::vector<unsigned char> even_bytes(const Surface& surface, float contrast);
