// Pictures of few colours: finding the one for each pixel. Colours are
// told apart by the upper five bits of their channels.
#pragma once

#include "Platform/Basics/Types.h"

#include <array>
#include <span>
#include <vector>

// At most 256 colours.
class IndexedColours {
public:
    explicit IndexedColours(std::vector<uint32_t> colours);
    uint8_t Find(uint32_t red, uint32_t green, uint32_t blue) const; // of five bits each
    uint8_t Find(uint32_t pixel) const { return Find(pixel >> 19 & 31, pixel >> 11 & 31, pixel >> 3 & 31); }
    const std::vector<uint32_t>& All() const { return colours; }

private:
    std::vector<uint32_t> colours;
    std::vector<uint8_t> nearest;
};

// Mixes colours that are missing from neighbouring pixels. Takes the rows of a picture from the top.
class Ditherer {
public:
    Ditherer(const IndexedColours& colours, size_t width);
    void Convert(std::span<const uint32_t> pixels, uint8_t* indices);

private:
    using Errors = std::array<std::vector<int>, 3>; // of a row's channels; one pixel more on each side

    const IndexedColours& colours;
    Errors rows[3]; // this one and the next two
};
