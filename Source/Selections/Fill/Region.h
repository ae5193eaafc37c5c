// Connected pixels of a like colour, as the paint bucket and the magic wand take them.
#pragma once

#include "Platform/Drawing/Regions.h"

struct picture;

// How much of each pixel of a rectangle belongs to a shape, 0 to 255, row by row.
struct Coverage {
    Rect bounds;
    std::vector<uint8_t> bytes;

    bool empty() const { return bytes.empty(); }
    uint8_t at(int x, int y) const {
        return bytes[static_cast<size_t>(y - bounds.top) * static_cast<size_t>(RectWidthOf(bounds)) +
                     static_cast<size_t>(x - bounds.left)];
    }
    uint8_t* row(int y) {
        return bytes.data() + static_cast<size_t>(y - bounds.top) * static_cast<size_t>(RectWidthOf(bounds));
    }
};

// The pixels of a picture that hang together with a seed, within a rectangle, whose difference from it is within a
// tolerance. Those around them belong to the region as far as they are like it, which makes its edge smooth. Where a
// layer is clear at the seed, transparency counts and not colour.
Coverage find_region(picture& source, Point seed, const Rect& limit, int tolerance);
bool is_clear_at(picture& source, Point place);
