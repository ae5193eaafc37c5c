/*
 * Builds the two affine maps between picture and window from their centres, a zoom and a matrix,
 * and carries points, vectors and rectangles through them. Point and rectangle conversions go
 * through FixedToFixed and are rounded to whole pixels only at the end. The canvas methods add
 * lengths scaled by the zoom, clipping to the view, and positions in the display raster.
 * CanvasTransforms::Init has to run before a conversion is asked for.
 */
#include "Source/Document/ViewTransforms.h"

#include <algorithm>

#include "Platform/Basics/Rounding.h"
#include "Source/Document/Picture.h"

namespace {

int16_t narrow(int64_t value) { return static_cast<int16_t>(std::clamp<int64_t>(value, INT16_MIN, INT16_MAX)); }

// Windows at high zoom reach beyond what points and rectangles hold: everything stops at their ends.
int64_t whole(Fixed value) { return (int64_t{value} + 15) >> 16; }

struct Extent {
    int32_t left, top, right, bottom;
};

// Starts from the first corner and compares the other three, so the corners may come in any order,
// as they do when the page is turned.
Extent extent_of(const int32_t* corners) {
    Extent e{corners[0], corners[1], corners[0], corners[1]};
    for (int i = 2; i < 8; i += 2) {
        e.left = std::min(e.left, corners[i]);
        e.right = std::max(e.right, corners[i]);
        e.top = std::min(e.top, corners[i + 1]);
        e.bottom = std::max(e.bottom, corners[i + 1]);
    }
    return e;
}

// Coefficients keep the 24 significant bits of a float.
Fixed coefficient(double value) { return Truncate(static_cast<float>(Truncate(value))); }

} // namespace

// The 1 is added even to an exact edge: corners at 2.0 and 10.0 give 2 to 11, and so do 2.0 and
// 10.5.
void Rect4Bounds(const Fixed* corners, Rect* out) {
    const Extent e = extent_of(corners);
    *out = {narrow(whole(e.top)), narrow(whole(e.left)), narrow(whole(e.bottom) + 1), narrow(whole(e.right) + 1)};
}

// Unlike Rect4Bounds this adds nothing: the largest corner itself is the right and bottom edge.
void longrect4Bounds(const int32_t* corners, long_rect* out) {
    const Extent e = extent_of(corners);
    *out = {e.top, e.left, e.bottom, e.right};
}

// The zoom must not be zero. Here m[1] and m[2] change places, but not in the map back: the two
// undo each other because a rotation's transpose is its inverse. At zoom 2.0 they scale by 2 and
// 0.5.
void CanvasTransforms::Init(const Fixed* picture_centre, const Fixed* window_centre, Fixed zoom, const Fixed* m) {
    const double in = zoom / 65536.0, out = 65536.0 / zoom;
    Fixed centre[2] = {window_centre[0], window_centre[1]};
    const auto init = [&] {
        picture_to_window.Init(coefficient(m[0] * in), coefficient(m[2] * in), coefficient(m[1] * in),
                               coefficient(m[3] * in), centre[0], centre[1], picture_centre[0], picture_centre[1]);
    };
    init();
    if (zoom == kFixedOne && m[1] == 0 && m[2] == 0) {
        // The middle of a window may lie between two pixels. The page is shown on whole ones, and so the pointer finds
        // it there.
        CFixedPoint2 corner{0, 0};
        picture_to_window.Transform(corner);
        // Adds what the page's corner lacks to the next whole pixel: at 10.5 the low 16 bits of
        // its negative are 32768, which moves it to 11.0. A corner already on a whole pixel stays.
        centre[0] += -corner.x & 0xFFFF, centre[1] += -corner.y & 0xFFFF;
        init();
    }
    // Has to come after the shift of centre, or the pointer would be mapped back from where the
    // page no longer is.
    window_to_picture.Init(coefficient(m[0] * out), coefficient(m[1] * out), coefficient(m[2] * out),
                           coefficient(m[3] * out), picture_centre[0], picture_centre[1], centre[0], centre[1]);
}

void CanvasTransforms::picture_fixed_to_window_real64(const Fixed* from, double* to) const {
    to[0] = from[0];
    to[1] = from[1];
    picture_to_window.Transform(to);
}

void ViewMapping::FixedToFixed(const Fixed* from, Fixed* to) const {
    CFixedPoint2 p{from[0], from[1]};
    Transform(p);
    to[0] = p.x;
    to[1] = p.y;
}

void ViewMapping::VectorToVector(const Fixed* from, Fixed* to) const {
    CFixedVector2 v{from[0], from[1]};
    VecTransform(v);
    to[0] = v.x;
    to[1] = v.y;
}

void ViewMapping::PointToFixed(Point from, Fixed* to) const {
    const Fixed fixed[2] = {from.h * kFixedOne, from.v * kFixedOne};
    FixedToFixed(fixed, to);
}

void ViewMapping::FixedToPoint(const Fixed* from, Point* to) const {
    Fixed fixed[2];
    FixedToFixed(from, fixed);
    *to = {narrow(whole(fixed[1])), narrow(whole(fixed[0]))};
}

void ViewMapping::PointToPoint(Point from, Point* to) const {
    const Fixed fixed[2] = {from.h * kFixedOne, from.v * kFixedOne};
    FixedToPoint(fixed, to);
}

// draw_page_rim relies on this order: the first and the last pair are opposite corners.
void ViewMapping::RectToCorners(const Rect* from, Fixed* corners) const {
    PointToFixed({from->top, from->left}, corners);
    PointToFixed({from->top, from->right}, corners + 2);
    PointToFixed({from->bottom, from->left}, corners + 4);
    PointToFixed({from->bottom, from->right}, corners + 6);
}

// On a turned view this is the upright box around the turned rectangle, so it also takes in pixels
// outside it.
void ViewMapping::RectToRect(const Rect* from, Rect* to) const {
    Fixed corners[8];
    RectToCorners(from, corners);
    Rect4Bounds(corners, to);
}

// Scales lengths only, without offset or rotation, and rounds halves up: 3 at zoom 0.5 becomes 2,
// and -3 becomes -1.
void canvas::_picture_to_window_pair(int16_t* a, int16_t* b) const {
    for (int16_t* n : {a, b})
        *n = narrow((int64_t{*n} * zoom + 32768) >> 16);
}

// The size of one window pixel in the picture, as 16.16: at zoom 2.0 it is 32768, half a picture
// pixel.
Fixed canvas::_one_pixel() const { return Truncate(65536.0 * 65536.0 / zoom); }

Fixed canvas::_at_least_one_pixel() const { return zoom >= kFixedOne ? kFixedOne : _one_pixel(); }

// The result is empty when none of the rectangle lies in the view.
void canvas::_screen_bounding_rect(const Rect* r, Rect* out) const {
    const Rect all = whole();
    transforms.picture_rect_to_window_rect(r ? r : &all, out);
    SectRect(out, &view_rect, out);
}

void canvas::_picture_fixed_to_raster_long(const Fixed* from, long_point* to) const {
    // In 24.8 units, which hold the raster of any document.
    const Fixed from_centre[2] = {(from[0] >> 8) - (width / 2 << 8), (from[1] >> 8) - (height / 2 << 8)};
    Fixed moved[2];
    transforms.picture_fixed_to_window_fixed_vector(from_centre, moved);
    // Measures from the raster's middle and rounds to the nearest pixel. With a width of 1000 at
    // zoom 2.0 and a raster 2000 wide, x = 600.0 lies 100 from the centre, which becomes 200, and
    // lands on 1200.
    const auto place = [](int32_t size, int32_t distance) {
        return static_cast<int32_t>((int64_t{size / 2} * 256 + distance + 128) >> 8);
    };
    to->h = place(raster_rect.right - raster_rect.left, moved[0]);
    to->v = place(raster_rect.bottom - raster_rect.top, moved[1]);
}

void canvas::_picture_rect_to_raster_longrect4(const Rect* r, int32_t* corners) const {
    const Point points[4] = {{r->top, r->left}, {r->top, r->right}, {r->bottom, r->left}, {r->bottom, r->right}};
    for (Point p : points) {
        const Fixed fixed[2] = {p.h * kFixedOne, p.v * kFixedOne};
        long_point raster;
        _picture_fixed_to_raster_long(fixed, &raster);
        *corners++ = raster.h;
        *corners++ = raster.v;
    }
}

void canvas::_raster_bounding_longrect(const Rect* r, long_rect* out) const {
    const Rect all = whole();
    int32_t corners[8];
    _picture_rect_to_raster_longrect4(r ? r : &all, corners);
    longrect4Bounds(corners, out);
}
