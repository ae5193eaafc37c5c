// Paints dabs of the current brush on a sphere, or on spheres that grow on spheres, from the farthest to the nearest.
#pragma once

#include "Platform/Basics/Types.h"

#include <array>
#include <functional>
#include <vector>

struct place_settings {
    int16_t iterations = 100, points = 53, levels = 2;
    double radius_fraction = 1; // of the spheres that grow on one
    double oversizing = 2.5;    // the width of the world that fills the rectangle
    double ambient = 0.7;
    int16_t dot_power = 3;
    int16_t display = true, delay = 2, cull = true;
};

struct pe_sort {
    Point place; // in the document
    float depth = 0;
    std::array<float, 3> normal = {};
};

// Evenly spread by pushing them apart. `show` sees the places of the first sphere's points after each step; when it
// answers false, nothing is grown.
std::vector<pe_sort> grow_elements(const place_settings& settings, const Rect& area,
                                   const std::function<bool(const std::vector<Point>&)>& show = {});
