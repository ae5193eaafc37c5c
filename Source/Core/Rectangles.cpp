/*
 * Updates rectangles in place: union and intersection work side by side, and a clip can be carried
 * over to a second rectangle without scaling.
 */
#include "Source/Core/Rectangles.h"

void merge_rect(const Rect& added, Rect& rect) {
    rect = {std::min(rect.top, added.top), std::min(rect.left, added.left), std::max(rect.bottom, added.bottom),
            std::max(rect.right, added.right)};
}

void intersect_rect(const Rect& limit, Rect& rect) {
    rect = {std::max(rect.top, limit.top), std::max(rect.left, limit.left), std::min(rect.bottom, limit.bottom),
            std::min(rect.right, limit.right)};
}

void parallel_clip_rect(Rect& rect, Rect& other, const Rect& clip) {
    const Rect before = rect;
    intersect_rect(clip, rect);
    // Adds the change of each side: a left side clipped from 0 to 10 moves other.left from 100 to
    // 110.
    other = make_rect(other.top + rect.top - before.top, other.left + rect.left - before.left,
                      other.bottom + rect.bottom - before.bottom, other.right + rect.right - before.right);
}
