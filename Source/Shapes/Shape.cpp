/*
 * Manages the life of a shape: its empty start, copying, release of its points and children, and
 * the defaults for new shapes. The defaults stay null until init_shape_defaults has run, so it
 * must come before their first use.
 */
#include "Source/Shapes/Shape.h"

#include <algorithm>

#include "Platform/Basics/Memory.h"
#include "RIPLib/Source/Combine/CombineProcedures.h"

shape::shape() { initqueue(&children); }

shape::shape(const shape& other) : cruiser() {
    initqueue(&children);
    *this = other;
}

// Children and rendered layers are left out: the target keeps the ones it had, and a newly
// constructed copy has none.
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
    free_records<shape>(children);
}

void shape::keep_known_methods() {
    // Gel is ruled out by name, whatever KnownCombineMethod says of it. Clearing the six bits
    // leaves method 0.
    const auto is_known = [](int16_t method) { return method != kCombineGel && KnownCombineMethod(method) == method; };
    if (!is_known(fill_method())) flags &= ~(0x3Fu << 20);
    if (!is_known(stroke_method())) flags &= ~(0x3Fu << 26);
}

std::unique_ptr<shape> shape_defaults;

void init_shape_defaults() {
    shape_defaults = std::make_unique<shape>();
    shape& s = *shape_defaults;
    s.kind = CruiserKind::Shape;
    s.level = 1;
    s.flags = kCruiserFilled;
    s.shape_kind = 100;
    s.cap_join = 0x11;
    // Widths and limits are 16.16, so this is 3.0.
    s.stroke_width = 3 << 16;
    s.miter_limit = 7 << 16;
    s.flatness = 1;
    s.fill_opacity = s.stroke_opacity = 0xFFFF;
}
