// Selection paths with curves: flattening them, fitting them to polygons, and making shapes of them.
#pragma once

#include "Source/Core/PlaneVectors.h"
#include "Source/Document/Outlines/Frisket.h"

#include <deque>
#include <functional>

struct canvas;
struct shape;

// Makes the polygons of a path and of all in it anew from their control points.
void bezier_to_frisket(frisket* path);
// The straight pieces of a path's own curves, one after the other.
void bezier_segments(const frisket* path, const std::function<void(CFixedPoint2, CFixedPoint2)>& piece);
bool point_inside_bezier(const frisket* path, CFixedPoint2 point);
void bezier_frisket_bounds(const frisket* path, Fixed* bounds); // widens them

void remove_coincident_points(frisket* path);
// Fits control points to the polygons of a path and its holes.
void frisket_to_bezier(frisket* path);

// Adds a control point and the curve that leaves it, in pixels.
void add_curve(frisket& path, vector2 anchor, vector2 c1, vector2 c2);
// Adds control points for one side of an outline, from corner to corner, with all points that its tracing found.
void fit_traced_side(frisket& path, const std::deque<CFixedPoint2>& side);

// For readers of documents: whether paths are to become shapes, and doing so. The queue keeps its groups.
enum class PathsAnswer : int16_t { drop, convert, cancel };
PathsAnswer ask_to_convert_paths_to_shapes();
void convert_frisket_q_to_shapes(queue* paths, canvas* doc);
// The selected paths of the current document, or the outline of its selection.
void convert_friskets_to_shapes();

// Of the fill or of the stroke; null when there is no such outline.
std::unique_ptr<frisket> shape_to_frisket(shape* item, bool stroke);
