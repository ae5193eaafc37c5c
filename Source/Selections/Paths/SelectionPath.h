// The walks over a picture's selection paths.
#pragma once

#include "Source/Document/Outlines/Frisket.h"

#include <functional>

class UmbrEditArea;
struct picture;

// Visits paths from the last to the first, a group before its members, and notes their levels. Returns the path for
// which the visitor answered false, or null. The visitor may free a path that is no group.
using path_visitor = std::function<bool(frisket& path)>;
frisket* fri_list_traverse(queue& paths, const path_visitor& visit, int16_t level = 1); // enters open groups
frisket* fri_list_trav_2(queue& paths, const path_visitor& visit, int16_t level = 1);   // enters all groups

// Of the current document.
int16_t number_of_friskets();
void fri_deselect_all_friskets();
frisket* fri_outermost_enclosing_group(const frisket* path); // null at the top level and inside closed groups
// The feather that the path tools show: that of the selected path that was added last.
extern Fixed feather_radius;
void reset_feather();

void fri_derender_all_friskets(picture* p);
// With nothing left to show, painting goes anywhere again and the marquee is hidden.
void redo_fri_list(UmbrEditArea& area);
