// The points of cloning in scripts.
#pragma once

#include "Platform/Basics/Types.h"
#include "Source/CanvasOps/GeometryUndo.h"

#include <functional>

struct canvas;

// Where brushes clone now, for a script that begins: nothing while each place is cloned from the same place.
void rec_clone_points();
std::function<void()> keep_clone_points(); // what this gives puts them where they are now
// Those on this picture go along with it, as far as is known that they lie there.
void move_clone_points(const canvas& doc, const place_map& map);
void rec_clone_move(bool source, int index, double dx, double dy);

// The rubber stamp clones within the picture that it paints on.
bool stamp_in_hand();
// Places the next point of the source, and records it. The document is cloned from then on.
void place_clone_source_point(canvas* doc, Point p);
