// Pictures of few colours: finding the one for each pixel.
#pragma once

#include "Platform/Basics/Types.h"

#include <array>
#include <span>
#include <vector>

// At most 256 colours.
class IndexedColours {
public:
    explicit IndexedColours(std::vector<uint32_t> colours);
    uint8_t Find(uint32_t pixel);
    const std::vector<uint32_t>& All() const { return colours; }

private:
    std::vector<uint32_t> colours;
    std::vector<int16_t> nearest; // to the pixels of a cell, once one was looked for
};

// Mixes colours that are missing from neighbouring pixels. Takes the rows of a picture from the top.
class Ditherer {
public:
    Ditherer(IndexedColours& colours, size_t width);
    void Convert(std::span<const uint32_t> pixels, uint8_t* indices);

private:
    using Errors = std::array<std::vector<int>, 3>; // of a row's channels; one pixel more on each side

    IndexedColours& colours;
    Errors rows[3]; // this one and the next two
};
