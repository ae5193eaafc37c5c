// The geometry of the hue ring, the triangle of saturation and value, and the hue strip. Colours are packed as rgb2hsv
// does; places count from the top left of the control.
#pragma once

#include "Platform/Basics/Types.h"

struct HueRing {
    int width, height;

    uint8_t hue_at(Point where) const; // 192 lies at the right, 0 at the bottom
    Point place_of(uint8_t hue) const;
    void paint(Handle pic) const;
};

// White at the top left, black at the bottom left, the pure hue at the right.
struct ColourTriangle {
    static constexpr int kReach = 4; // so far around it a click still counts
    int width, height;

    // Saturation << 8 | value. A place outside counts as the nearest one on the edge.
    uint16_t shade_at(Point where) const;
    Point place_of(uint8_t saturation, uint8_t value) const;
    void paint(Handle pic, uint8_t hue) const; // with its reach around it

private:
    int half() const { return (height - 1) / 2; }
    int row_width(int row) const;
};

// Along its longer side.
struct HueStrip {
    int width, height;

    uint8_t hue_at(Point where) const;
    void paint(Handle pic) const;
};
