// What fills take their colours from, and painting a region that a search has marked.
#pragma once

#include "Source/Document/PixelEdit.h"
#include "Source/Selections/Fill/SeedFill.h"

enum FillWith : int16_t { kFillColour, kFillGradient, kFillCloneSource, kFillWeave };
extern int16_t fill_with;

// The colours of that source for an area of the document, while it lives. A gradient's extents are set before.
class FillSource {
public:
    explicit FillSource(const Rect& area);
    FillSource(const FillSource&) = delete;
    ~FillSource();

    bool started = true;
    void Get(int y, int x, std::span<uint32_t> out) const; // with top bytes of 0
};

// What a fill covers has no relief any more. The top byte of each colour says how clear it is. On a layer whose clear
// places are kept, a fill only gives the paint another colour.
void level_under_fill(const PixelTarget& target, int y, int x, std::span<const uint32_t> colours);

// What a colour stands for in a mask.
inline uint8_t fill_luminance(uint32_t colour) {
    const CPixel pixel(colour);
    return static_cast<uint8_t>((30 * pixel.Red() + 59 * pixel.Green() + 11 * pixel.Blue() + 50) / 100);
}

// Each is one step of undo; false when the source cannot be had.
bool fillbitset(const PixelTarget& target, const FillRegion& region);
// Colours within the tolerance get all of the source, those within the feather beyond it and those at the edge less.
bool feather_fillbitset(const PixelTarget& target, FillRegion& region, int tolerance, int feather, bool antialias);
bool cel_fillbitset(const PixelTarget& target, const FillRegion& region); // darker as the top bytes are lower

// A colour laid over a pixel of a layer, which becomes as much more opaque.
uint32_t laid_over(uint32_t old, uint32_t colour, uint32_t amount);
