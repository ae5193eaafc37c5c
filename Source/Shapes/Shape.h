// Vector shapes: items of the layer tree made of cubic curves, with a fill, a stroke and further shapes as holes.
#pragma once

#include "Source/Document/Cruiser.h"

struct layer;

inline constexpr Fixed kEmptyBounds[4] = {INT32_MAX, INT32_MAX, INT32_MIN + 1, INT32_MIN + 1};

// A point and the two controls of the curve that leaves it. Packed shapes store it word for word.
struct control_point {
    uint32_t flags = 0;
    Fixed point[2] = {};
    Fixed out_wing[2] = {};
    Fixed next_in_wing[2] = {}; // the control that arrives at the next point
    int32_t reserved[3] = {};
};

struct shape : cruiser {
    uint16_t shape_kind = 0; // 100 path, 101 rectangle, 102 oval, 104 from text
    uint8_t cap_join = 0;
    uint8_t reserved_byte = 0;
    uint32_t fill_color = 0;
    uint32_t stroke_color = 0;
    Fixed stroke_width = 0;
    Fixed miter_limit = 0;
    uint16_t flatness = 0;
    int16_t n_points = 0;
    Handle point_handle = nullptr; // n_points + 1 control points; the last repeats the first
    queue children;                // owned
    Fixed bounds_fixed[4] = {};    // left, top, right, bottom with stroke and children
    uint16_t fill_opacity = 0;
    uint16_t stroke_opacity = 0;
    layer* fill_layer = nullptr; // rendered pixels, while shapes are composited as such
    layer* stroke_layer = nullptr;

    shape();
    // A copy names the source's points: give it its own at once.
    shape(const shape&);
    shape& operator=(const shape&);
    ~shape() override;

    bool is_filled() const { return flags & kCruiserFilled; }
    bool is_stroked() const { return flags & kCruiserStroked; }
    int16_t fill_method() const { return flags >> 20 & 0x3F; }
    int16_t stroke_method() const { return flags >> 26 & 0x3F; }
    // For flags from a file: a method that shapes do not have becomes the plain one.
    void keep_known_methods();
};

// What new shapes take their attributes from; it has no points.
extern std::unique_ptr<shape> shape_defaults;
void init_shape_defaults();

void shape_bounds(shape* item);
// A deep copy, linked nowhere; null when memory runs out.
shape* copyshape(const shape* item);
