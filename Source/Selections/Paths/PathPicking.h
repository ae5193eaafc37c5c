// The selected paths: picking them, their handles, deleting and rendering them again, and their outlines during drags.
#pragma once

#include "Source/DocumentView/DocEvent.h"
#include "Source/Selections/Paths/SelectionPath.h"

// --- What the pen draws freehand, for lasso and quick curve: points without a closing one, with their bounds

extern frisket entry_frisket;
void entry_frisket_init();
// Points are 16.16 in the window, and show there in exclusive or.
void frisket_first_point(UmbrEditArea& area, const Fixed* window_point);
void frisket_next_point(UmbrEditArea& area, const Fixed* window_point);
void inval_bounds(UmbrEditArea& area, const Fixed* bounds);
void name_freehand_path(frisket* path);

// --- The selected ones

// From the last to the first; the function may free what it is given. With whole_groups it gets closed groups instead
// of their members.
void trav_q(queue* paths, const std::function<void(frisket*)>& function, bool all, bool whole_groups);
void trav_ss(const std::function<void(frisket*)>& function, bool whole_groups); // of the current document
void deselect_all_friskets();
void select_all_friskets(UmbrEditArea& area, picture* p);
void copy_selected_friskets(queue* paths); // the copies are selected instead
void kill_set(canvas* doc);
void delete_null_groups(queue* paths);
void delete_all_friskets(picture* p);

// --- Picking

// The path with an edge within two window pixels of one point, else the one around the other; or null.
frisket* frisket_at(UmbrEditArea& area, const DocPoint& near, const DocPoint& inside);
frisket* rt_pick_frisket(canvas* doc, const DocPoint& where);
// Begins a pick: without shift nothing stays selected, with it picks toggle.
void pickstart(UmbrEditArea& area, bool shift);
void selfrisket(frisket* path);
void pick_friskets_within(queue* paths, const Fixed* bounds);
void frisket_rt_select_down(const DocEvent& e); // follows a rubber band
// Tells each new place in the window until the button is up.
void follow_pointer(const DocEvent& e, bool snap, const std::function<void(Point)>& moved);
Point snapped_to_guides(canvas* doc, Point local);

// --- Handles: 0 is the top left one, the others follow counter-clockwise

CFixedPoint2 hotspot_of(const Fixed* bounds, int handle);
bool rt_frisket_hotspots(const UmbrEditArea& area, Point local, int16_t* handle); // under a point of the window
extern bool frisket_hotspots_shown;
void set_frisket_hotspot_display(UmbrEditArea& area, bool show);
void toggle_frisket_hotspot_display(UmbrEditArea& area); // in exclusive or
void show_hotspots_of_path_adjuster(UmbrEditArea& area); // when that is the tool

// --- Rendering

void derender_all_friskets(picture* p);
void rerender_all_friskets(picture* p);
void change_friskets(canvas* doc); // the selection follows its paths
bool are_selected_friskets_rendered();
// Takes a rectangle, which is cut to the picture, out of a picture's selection.
void clear_friskets(picture* p, Rect* r);

bool frisket_screen_rect(UmbrEditArea& area, frisket* path, Rect* out); // with its handles; false when it is empty
void inval_frisket(frisket* path);
void invalidate_friskets(); // the selected ones
void inval_unrendered_friskets(picture* p);

// --- Outlines in exclusive or, moved by 16.16 offsets

void xor_frisket(UmbrEditArea& area, const frisket* path, Fixed dx, Fixed dy);
void xor_frisket_queue(UmbrEditArea& area, const queue* paths, Fixed dx, Fixed dy);
void xor_frisket_rect(UmbrEditArea& area, const Rect* r);
