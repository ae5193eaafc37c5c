// Freeing, copying, orienting and measuring selection paths.
#pragma once

#include "Source/Document/Outlines/Frisket.h"

#include <functional>

inline void freefrisket(frisket* path) { delete path; }
void free_frisket_queue(queue* paths);

inline frisket* copyfrisket(const frisket* path) { return new frisket(*path); }
// These two start the destination anew. The second takes a group whole when anything in it is rendered.
void copy_frisket_queue(queue* to, const queue* from);
void copy_rendered_frisket_queue(queue* to, const queue* from);
// Appends the rendered paths alone, without their groups and not selected.
void copy_rendered_friskets(const queue* from, queue* to);
bool are_rendered_friskets_in(const frisket* path);

bool pts_ort(const frisket* path); // counter-clockwise on the screen
void rev_pts(frisket* path);
// Holes get the other direction.
void orient_frisket(frisket* path, bool counter_clockwise);

// How the edge between two points crosses the ray from a point to the right: -1, 0 or 1.
int findcrossing(CFixedPoint2 point, CFixedPoint2 a, CFixedPoint2 b);
bool pt_in_frisket(CFixedPoint2 point, const frisket* path);
frisket* pt_in_frisket_queue(CFixedPoint2 point, queue* paths); // a rendered one

// Finds the bounds anew; true when there is nothing in them.
bool frisket_bounds(frisket* path);
void frisket_bounds_queue(queue* paths, bool groups_only);
void add_to_bounds(CFixedPoint2 point, Fixed* bounds);
Rect pixels_of_bounds(const Fixed* bounds); // all that they touch

// Moves the points and control points of a path and of everything in it. Bounds stay.
using point_map = std::function<CFixedPoint2(CFixedPoint2)>;
void process_frisket(frisket* path, const point_map& map);
void scale_feather(frisket* path, double growth); // with everything in it
// Offsets and centres are x and y. Of a queue only the rendered paths are translated.
void translate_frisket(frisket* path, const Fixed* offset);
void translate_frisket_queue(queue* paths, const Fixed* offset);
void compute_frisket_queue_bounds(const queue* paths, Fixed* out);
// The matrix is xx, xy, yx, yy: a point goes to (xx dx + yx dy, xy dx + yy dy) from the new centre.
CFixedPoint2 transformed(CFixedPoint2 point, CFixedPoint2 old_centre, const Fixed* matrix, CFixedPoint2 new_centre);
void rotate_frisket_queue(queue* paths, const Fixed* old_centre, const Fixed* matrix, const Fixed* new_centre);
void scale_frisket_queue(queue* paths, const Fixed* old_centre, Fixed x_factor, Fixed y_factor,
                         const Fixed* new_centre);

bool all_representative_friskets(const queue* paths);

// Rendered and selected, with a polygon of its corners.
frisket* make_rectangle_frisket(const Rect& r);
