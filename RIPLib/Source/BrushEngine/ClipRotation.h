// Lays a rectangle of one picture onto another, turned and scaled about a point.
#pragma once

#include "Platform/Basics/Types.h"

#include <functional>

struct TurnedClip {
    Rect item;          // in the source
    Fixed h = 0, v = 0; // where its centre comes to lie
    Fixed scale = 0;
    uint16_t angle = 0; // 0x10000 is a turn, counter-clockwise on the screen

    // The pixels it can touch.
    Rect bounds() const;

    // Calls back for each row of pixels whose centres it covers within an area: row, first column, count, and the 16.16
    // place in the source of the first pixel with the step from one pixel to the next.
    struct Span {
        int row, column, count;
        Fixed x, y, step_x, step_y;
    };
    void for_each_span(const Rect& area, const std::function<void(const Span&)>&) const;

private:
    struct Corner {
        double x, y;
    };
    void corners(Corner out[4]) const;
};
