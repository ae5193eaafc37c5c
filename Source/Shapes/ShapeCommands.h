// Commands on the selected shapes and points, and whether they can run now.
#pragma once

#include <cstdint>

class UmbrEditArea;

bool only_shapes_selected(); // and there are some
bool average_legal(const UmbrEditArea* area);
void do_average(bool x, bool y); // moves the selected points onto their mean along these axes
bool make_compound_legal(const UmbrEditArea* area);
bool release_compound_legal(const UmbrEditArea* area);
bool join_legal();
bool convert_shapes_to_selections_legal();

// Clicks on the colour squares: a double one gives the selected shapes the default colour.
void shapes_fill_hit();
void shapes_stroke_hit();

struct blend_options {
    enum : int16_t { kLinear = 1, kEaseIn, kEaseOut, kEaseInAndOut };
    enum : int16_t { kRgb = 1, kHueRising, kHueFalling };
    float perspective = 1;
    int16_t count = 10;
    int16_t ramp_kind = kLinear;
    int16_t color_space = kRgb;
    int16_t arc_length = true;   // points are matched by their place along the path, not by their number
    int16_t align_starts = true; // closed paths then start at their lowest point
};
// 0 when they can be blended, 1 when there are too few, 2 when one is of the wrong kind.
int tween_legal(const UmbrEditArea* area);
// Puts a group of steps between each two selected items; false when they can't be blended.
bool tweenproc(const blend_options& options);
