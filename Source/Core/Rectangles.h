// Rectangles as values.
#pragma once

#include "Platform/Basics/Types.h"

#include <algorithm>

// Narrows to 16 bits, so a sum past 32767 wraps round to a negative side.
inline Rect make_rect(int top, int left, int bottom, int right) {
    return {static_cast<int16_t>(top), static_cast<int16_t>(left), static_cast<int16_t>(bottom),
            static_cast<int16_t>(right)};
}
// Negative amounts grow the rectangle instead; grown_within relies on that.
inline Rect inset_rect(const Rect& r, int dh, int dv) {
    return make_rect(r.top + dv, r.left + dh, r.bottom - dv, r.right - dh);
}
inline Point offset_point(Point p, int dh, int dv) {
    return {static_cast<int16_t>(p.v + dv), static_cast<int16_t>(p.h + dh)};
}
inline Rect offset_rect(const Rect& r, int dh, int dv) {
    return make_rect(r.top + dv, r.left + dh, r.bottom + dv, r.right + dh);
}
// The halving truncates, so an odd spare row ends up at the bottom: height 5 in a box from 0 to 10
// gives 2 to 7.
inline Rect centred_rect(const Rect& box, int height, int width) {
    const int top = box.top + (box.bottom - box.top - height) / 2, left = box.left + (box.right - box.left - width) / 2;
    return make_rect(top, left, top + height, left + width);
}
// Strict comparisons, so rectangles that merely share an edge do not overlap.
inline bool rects_overlap(const Rect& a, const Rect& b) {
    return a.top < b.bottom && a.bottom > b.top && a.left < b.right && a.right > b.left;
}
// All zero when there is none.
inline Rect common_part(const Rect& a, const Rect& b) {
    const Rect r{std::max(a.top, b.top), std::max(a.left, b.left), std::min(a.bottom, b.bottom),
                 std::min(a.right, b.right)};
    // Disjoint or touching inputs leave a pair of sides crossed or equal, and such a shape is
    // replaced by the zero rectangle.
    return r.top < r.bottom && r.left < r.right ? r : Rect{};
}
inline Rect grown_within(const Rect& r, int dh, int dv, const Rect& limit) {
    return common_part(inset_rect(r, -dh, -dv), limit);
}

void merge_rect(const Rect& added, Rect& rect);
void intersect_rect(const Rect& limit, Rect& rect); // may leave it inside out
// Clips `rect`, and moves the sides of `other` along with its sides.
void parallel_clip_rect(Rect& rect, Rect& other, const Rect& clip);
