// The one walk over a shape's points or flattened segments, and the flattening of a segment.
#pragma once

#include "Source/Document/Outlines/Shape.h"

#include <array>
#include <functional>

using bezier = std::array<fixed_pair, 4>;
inline bezier segment_between(const control_point& from, const control_point& to) {
    return {from.point, from.out_wing, from.next_in_wing, to.point};
}
inline bool is_straight(const bezier& b) { return b[0] == b[1] && b[2] == b[3]; }

struct curve_point {
    fixed_pair at;
    Fixed t; // within its segment
};
// From the first point to the last; good until the next call.
std::span<const curve_point> bezeval(bezier curve, Fixed flatness);

enum WalkOptions : uint16_t {
    kWalkStop = 0x01,   // a callback that answers true ends the walk
    kWalkInvert = 0x02, // a walk that is not stopped answers true
    kWalkPoints = 0x04, // call cp_proc
    kWalkCurves = 0x08, // flatten, and call fp_proc and np_proc
    kWalkNoChildren = 0x20,
    kWalkClose = 0x40, // an open path ends with its first point
};

// Empty callbacks are skipped. Places are in the picture. Callbacks for flattened points must flatten nothing.
struct shape_procs {
    explicit shape_procs(uint16_t flags, Fixed flatness = kFixedOne) : flags(flags), flatness(flatness) {}

    uint16_t flags;
    Fixed flatness;
    std::function<void(shape*)> start_proc, end_proc;
    std::function<void(shape* child, shape* parent)> up_proc;
    std::function<bool(shape*)> last_proc; // after its own path
    // With the record whose segment arrives at the point; null at the start of an open path.
    std::function<bool(control_point& cp, control_point* before)> cp_proc;
    std::function<bool(curve_point&)> fp_proc, np_proc; // the first and every next point

    // Where the walk was stopped.
    shape* return_shape = nullptr;
    int16_t return_cpoint = -1; // the segment, if a flattened point stopped it
    Fixed return_t = 0;
};

bool proc_edgequeue(shape* item, shape_procs& procs); // its own path
bool process_shape(shape* item, shape_procs& procs);  // children are holes
// For picking: children inside the shape are holes, those outside are further parts.
bool process_shape_select(shape* item, shape_procs& procs);
