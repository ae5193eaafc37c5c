// The rectangles of paint that wells for colour and depth carry, and how they read a picture: beyond its edges its
// first and last pixels go on.
#pragma once

#include "RIPLib/Source/BrushEngine/BrushState.h"
#include "RIPLib/Source/BrushEngine/EngineContract.h"
#include "RIPLib/Source/BrushEngine/PixelWell.h"
#include "RIPLib/Source/BrushEngine/TileWalk.h"

#include <algorithm>

inline int well_width() { return wellbuf_rect.right - wellbuf_rect.left; }
inline int well_height() { return wellbuf_rect.bottom - wellbuf_rect.top; }

// get(row, column, count, out) reads within the picture. False when no column lies in it.
template <typename Get>
bool get_clamped_row(const PictureView& view, int row, int column, int count, uint32_t* out, Get get) {
    const int first = std::max(column, 0), end = std::min(column + count, int{view.width});
    if (first >= end || view.height <= 0) return false;
    get(std::clamp(row, 0, view.height - 1), first, end - first, out + (first - column));
    std::fill(out, out + (first - column), out[first - column]);
    std::fill(out + (end - column), out + count, out[end - 1 - column]);
    return true;
}

// The well's pixel for the dab's top left corner.
inline uint32_t* well_origin(uint32_t* well, const pen_header* dab) {
    return well + (-dab->center_v - wellbuf_rect.top) * well_width() + (-dab->center_h - wellbuf_rect.left);
}

// Reads what lies under a dab into a well, from its origin on.
template <typename Get>
void read_under_dab(uint32_t* origin, const Rect& dab, Get get) {
    const PictureView view = glbFunc.view_picture(*glbUmbrane.main_drawing_picture);
    for (int row = dab.top; row < dab.bottom; ++row, origin += well_width())
        if (!get_clamped_row(view, row, dab.left, dab.right - dab.left, origin, get)) return;
}

// Fills a whole well from around a point, unless that lies off the picture.
template <typename Get>
void read_well(uint32_t* well, Point point, Get get) {
    const PictureView view = glbFunc.view_picture(*glbUmbrane.main_drawing_picture);
    const auto moved = [](int a, int b) { return static_cast<int16_t>(a + b); };
    const Rect area = {moved(wellbuf_rect.top, point.v), moved(wellbuf_rect.left, point.h),
                       moved(wellbuf_rect.bottom, point.v), moved(wellbuf_rect.right, point.h)};
    if (area.top < view.height && area.bottom > 0) read_under_dab(well, area, get);
}

// A dab that has grown finds the paint of the old edges in its new parts. True when there were any.
inline bool expand_well(const pen_header* dab, uint32_t* well) {
    Rect d;
    get_pen_rect(dab, {}, &d);
    const Rect l = last_wellbuf_rect;
    const auto at = [&](int row, int column) {
        return well + (row - wellbuf_rect.top) * well_width() + (column - wellbuf_rect.left);
    };
    for (int row = std::max(d.top, l.top); row < std::min(d.bottom, l.bottom); ++row) {
        if (d.left < l.left) std::fill(at(row, d.left), at(row, l.left), *at(row, l.left));
        if (d.right > l.right) std::fill(at(row, l.right), at(row, d.right), *at(row, l.right - 1));
    }
    for (int row = d.top; row < l.top; ++row)
        std::copy(at(l.top, d.left), at(l.top, d.right), at(row, d.left));
    for (int row = l.bottom; row < d.bottom; ++row)
        std::copy(at(l.bottom - 1, d.left), at(l.bottom - 1, d.right), at(row, d.left));
    return d.left < l.left || d.right > l.right || d.top < l.top || d.bottom > l.bottom;
}
