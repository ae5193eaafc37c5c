#include "Source/Shapes/Shape.h"

#include <algorithm>

#include "Platform/Basics/Memory.h"

shape::shape() { initqueue(&children); }

shape::shape(const shape& other) : cruiser() {
    initqueue(&children);
    *this = other;
}

shape& shape::operator=(const shape& other) {
    if (this == &other) return *this;
    cruiser::operator=(other);
    shape_kind = other.shape_kind;
    cap_join = other.cap_join;
    reserved_byte = other.reserved_byte;
    fill_color = other.fill_color;
    stroke_color = other.stroke_color;
    stroke_width = other.stroke_width;
    miter_limit = other.miter_limit;
    flatness = other.flatness;
    n_points = other.n_points;
    point_handle = other.point_handle;
    std::copy_n(other.bounds_fixed, 4, bounds_fixed);
    fill_opacity = other.fill_opacity;
    stroke_opacity = other.stroke_opacity;
    return *this;
}

shape::~shape() {
    DisposeHandle(point_handle);
    while (!emptyqueue(&children)) {
        queue* first = children.next;
        remqueue(first);
        delete static_cast<shape*>(first);
    }
}
