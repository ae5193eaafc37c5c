// A colour to calculate with, also a sum or difference of colours, whose levels may lie beyond 0 to 255.
#pragma once

#include <algorithm>
#include <cmath>
#include <cstdint>

struct Rgb {
    int r = 0, g = 0, b = 0;

    Rgb() = default;
    Rgb(int red, int green, int blue) : r(red), g(green), b(blue) {}
    explicit Rgb(uint32_t pixel) : r(pixel >> 16 & 255), g(pixel >> 8 & 255), b(pixel & 255) {}
    uint32_t Pixel() const {
        const auto byte = [](int level) { return static_cast<uint32_t>(std::clamp(level, 0, 255)); };
        return byte(r) << 16 | byte(g) << 8 | byte(b);
    }
    Rgb operator+(const Rgb& o) const { return {r + o.r, g + o.g, b + o.b}; }
    Rgb operator-(const Rgb& o) const { return {r - o.r, g - o.g, b - o.b}; }
    // A difference times itself is the square of the distance.
    int operator*(const Rgb& o) const { return r * o.r + g * o.g + b * o.b; }
    Rgb Share(float share) const {
        const auto part = [share](int level) { return static_cast<int>(std::lround(share * level)); };
        return {part(r), part(g), part(b)};
    }
};
