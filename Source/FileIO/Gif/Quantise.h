// Pictures of few colours: choosing those that stand for many pixels, and finding the one for each pixel. Colours are
// told apart by the upper five bits of their channels.
#pragma once

#include "Platform/Basics/Types.h"

#include <array>
#include <span>
#include <vector>

class ColourHistogram {
public:
    ColourHistogram();
    void Add(std::span<const uint32_t> pixels);
    // Fewer when the pixels don't have so many.
    std::vector<uint32_t> ChooseColours(int count) const;

private:
    struct Box;
    uint32_t PixelsIn(const Box& box) const;
    uint32_t Slice(Box box, int axis, int cell) const;
    void Squeeze(Box& box) const;
    void Weigh(Box& box) const;
    bool Split(Box& box, Box& rest) const;
    uint32_t ColourOf(const Box& box) const;

    std::vector<uint16_t> cells;
    uint32_t total = 0;
};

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
