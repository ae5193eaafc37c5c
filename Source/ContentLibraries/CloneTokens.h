// The points of cloning in scripts.
#pragma once

#include "Platform/Basics/Types.h"

#include <array>
#include <functional>

struct canvas;

// Where brushes clone now, for a script that begins: nothing while each place is cloned from the same place.
void rec_clone_points();
std::function<void()> keep_clone_points(); // what this gives puts them where they are now
// Where they lie: four of the source, then four of the picture.
using clone_points = std::array<std::array<double, 2>, 8>;
clone_points placed_clone_points();
void place_clone_points(const clone_points& points);
bool clone_points_lie_on(const canvas& doc); // all that are placed, as far as is known
void rec_clone_move(bool source, int index, double dx, double dy);

// The rubber stamp clones within the picture that it paints on.
bool stamp_in_hand();
// Places the next point of the source, and records it. The document is cloned from then on.
void place_clone_source_point(canvas* doc, Point p);
