// Making selections, and putting them out of force.
#pragma once

#include "Platform/Basics/Types.h"

#include <span>

class UmbrEditArea;
struct Coverage;
struct canvas;

enum class SelectionStyle : int16_t { replace, add, subtract };

// Each is one step of undo; false when nothing of the picture is met.
bool make_rect_selection(canvas* doc, const Rect& rect, SelectionStyle style);
bool make_oval_selection(canvas* doc, const Rect& rect, SelectionStyle style);
bool make_polygon_selection(canvas* doc, std::span<const Point> corners, SelectionStyle style);
// The command names the step of undo.
bool select_covered(canvas* doc, const Coverage& shape, SelectionStyle style, int16_t command);
void invert_selection(canvas* doc);

void do_selection_none(canvas* doc); // it can come back
void do_selection_reselect(canvas* doc);
void set_marquee_state(UmbrEditArea& area, bool shown);
void do_selection_all(bool drop_layers); // of the current document
void new_frame_select_all();             // the whole of a new movie frame, without a record
