// The pair of transforms between a picture and the window that shows it zoomed and rotated.
#pragma once

#include "Platform/Basics/Types.h"
#include "Source/Text/Outline/OffsetAffine.h"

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

// "Fixed" points are two 16.16 values, x first. Whole points come from (value + 15) >> 16 and saturate.
struct CanvasTransforms {
    COffsetAffine2D window_to_picture;
    COffsetAffine2D picture_to_window;

    void Init(const Fixed* picture_centre, const Fixed* window_centre, Fixed zoom, const Fixed* matrix);

    void picture_fixed_to_window_fixed(const Fixed* from, Fixed* to) const;
    void picture_fixed_to_window_fixed_vector(const Fixed* from, Fixed* to) const;
    void picture_point_to_window_fixed(Point from, Fixed* to) const;
    void picture_fixed_to_window_point(const Fixed* from, Point* to) const;
    void picture_point_to_window_point(Point from, Point* to) const;
    // The corners (left, top), (right, top), (left, bottom), (right, bottom).
    void picture_rect_to_window_rect4(const Rect* from, Fixed* corners) const;
    void picture_rect_to_window_rect(const Rect* from, Rect* to) const;
    void picture_fixed_to_window_real64(const Fixed* from, double* to) const;

    void window_fixed_to_picture_fixed(const Fixed* from, Fixed* to) const;
    void window_fixed_to_picture_fixed_vector(const Fixed* from, Fixed* to) const;
    void window_point_to_picture_fixed(Point from, Fixed* to) const;
    void window_fixed_to_picture_point(const Fixed* from, Point* to) const;
    void window_point_to_picture_point(Point from, Point* to) const;
    void window_rect_to_picture_rect4(const Rect* from, Fixed* corners) const;
    void window_rect_to_picture_rect(const Rect* from, Rect* to) const;
};

// The bounds of four 16.16 corners, and of four raster points.
void Rect4Bounds(const Fixed* corners, Rect* out);
void longrect4Bounds(const int32_t* corners, long_rect* out);
