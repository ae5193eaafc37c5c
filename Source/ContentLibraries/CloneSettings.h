// What the cloning brushes read: the source, and the control points by which it is mapped to the picture.
#pragma once

#include "Platform/Basics/Types.h"

struct canvas;
struct picture;

extern picture* clone_source;

// Up to four points of the source, and where they come to lie; h and v.
extern double clone_src[4][2];
extern double clone_dest[4][2];
extern int16_t clone_org_h[4], clone_org_v[4];
extern int16_t clone_dest_h[4], clone_dest_v[4];
extern int16_t clone_cnt;      // points of the source that are placed
extern int16_t clone_max;      // that the clone type needs
extern int16_t clone_awaiting; // on the picture, still to be placed

// Source position less position on the picture; the second pair is kept for a whole stroke.
extern int16_t clone_delta_h, clone_delta_v;
extern int16_t master_clone_delta_h, master_clone_delta_v;
extern bool clone_following; // the source runs ahead along the stroke
extern Fixed master_clone_following_amount;

extern bool clone_movie; // the source's frames go on with those of the picture

// Each places the next point; when all are there, they begin anew.
void add_clone_src_cp(Point p);
void add_clone_dest_cp(Point p);
// A point has been moved: the mapping and what shows it follow.
void clone_points_changed();

// How the current brush maps the source. `quiet`: an unchanged type is not recorded; `force`: the points are set anew
// even then.
void set_clone_type(int16_t type, bool quiet, bool force);
// Whether only what is selected in the source is cloned, whether its selection is cloned too, and whether the source
// repeats beyond its four points.
void toggle_obey_source_selection(bool on);
void toggle_copy_source_selection(bool on);
void toggle_4_pt_tiling(bool on);
void reset_clone_cp();              // no points are placed
void set_clone_src_cp_to_corners(); // of the clone source
bool points_lie_in_place();         // each place is cloned from the same place

// The marker at the clone source while a stroke clones.
extern bool clone_marker_onscreen;
void init_clone_marker();
void update_clone_marker(int16_t h, int16_t v);
void remove_clone_marker();
// Draws it in exclusive or: a second call takes it away.
void redraw_clone_marker();
// The stroke clones at this place of what is painted on.
void clone_screen_update(Point p);

// Whether a document (null: the current one) has a clone source that tracing paper can show.
bool can_use_tracing_paper(canvas* doc);
bool has_picture_to_clone();                   // not only the pattern
bool source_has_other_size(const canvas& doc); // of a picture, not a pattern

// Brushes clone from it from now on, corner to corner. One that is only put back leaves a colour chosen meanwhile.
void use_as_clone_source(canvas* document, bool chosen = true);
// The same with the points where they are.
void change_clone_source(canvas* document, bool chosen = true);
