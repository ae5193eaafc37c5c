// The pair of transforms between a picture and the window that shows it zoomed and rotated.
#pragma once

#include "Platform/Basics/Types.h"
#include "Source/Core/OffsetAffine.h"

// Positions in the display raster, which outgrow QuickDraw's points at high zoom.
struct long_point {
    int32_t v = 0;
    int32_t h = 0;
    friend bool operator==(const long_point&, const long_point&) = default;
};

struct long_rect {
    int32_t top = 0;
    int32_t left = 0;
    int32_t bottom = 0;
    int32_t right = 0;
    friend bool operator==(const long_rect&, const long_rect&) = default;
};

// One direction between picture and window. "Fixed" points are two 16.16 values, x first. Whole points come from
// (value + 15) >> 16 and stop at the ends of their range.
class ViewMapping : public COffsetAffine2D {
public:
    void FixedToFixed(const Fixed* from, Fixed* to) const;
    void VectorToVector(const Fixed* from, Fixed* to) const; // the matrix alone
    void PointToFixed(Point from, Fixed* to) const;
    void FixedToPoint(const Fixed* from, Point* to) const;
    void PointToPoint(Point from, Point* to) const;
    // The corners (left, top), (right, top), (left, bottom), (right, bottom), and their bounds.
    void RectToCorners(const Rect* from, Fixed* corners) const;
    void RectToRect(const Rect* from, Rect* to) const;
};

struct CanvasTransforms {
    ViewMapping window_to_picture;
    ViewMapping picture_to_window;

    void Init(const Fixed* picture_centre, const Fixed* window_centre, Fixed zoom, const Fixed* matrix);

    // The program's names for the conversions.
    void picture_fixed_to_window_fixed(const Fixed* f, Fixed* t) const { picture_to_window.FixedToFixed(f, t); }
    void picture_fixed_to_window_fixed_vector(const Fixed* f, Fixed* t) const {
        picture_to_window.VectorToVector(f, t);
    }
    void picture_point_to_window_fixed(Point f, Fixed* t) const { picture_to_window.PointToFixed(f, t); }
    void picture_fixed_to_window_point(const Fixed* f, Point* t) const { picture_to_window.FixedToPoint(f, t); }
    void picture_point_to_window_point(Point f, Point* t) const { picture_to_window.PointToPoint(f, t); }
    void picture_rect_to_window_rect4(const Rect* f, Fixed* t) const { picture_to_window.RectToCorners(f, t); }
    void picture_rect_to_window_rect(const Rect* f, Rect* t) const { picture_to_window.RectToRect(f, t); }
    void picture_fixed_to_window_real64(const Fixed* from, double* to) const;

    void window_fixed_to_picture_fixed(const Fixed* f, Fixed* t) const { window_to_picture.FixedToFixed(f, t); }
    void window_fixed_to_picture_fixed_vector(const Fixed* f, Fixed* t) const {
        window_to_picture.VectorToVector(f, t);
    }
    void window_point_to_picture_fixed(Point f, Fixed* t) const { window_to_picture.PointToFixed(f, t); }
    void window_point_to_picture_point(Point f, Point* t) const { window_to_picture.PointToPoint(f, t); }
    void window_rect_to_picture_rect(const Rect* f, Rect* t) const { window_to_picture.RectToRect(f, t); }
};

// The bounds of four 16.16 corners, and of four raster points.
void Rect4Bounds(const Fixed* corners, Rect* out);
void longrect4Bounds(const int32_t* corners, long_rect* out);
