// Making selections, and putting them out of force.
#pragma once

#include "Platform/Basics/Types.h"

#include <memory>

class UmbrEditArea;
struct canvas;
struct frisket;

enum class SelectionStyle : int16_t { replace, add, subtract };

// Makes a path part of the current document's selection. The caller has saved for undo, and shows the result.
void combine_with_selection(canvas* doc, std::unique_ptr<frisket> path, SelectionStyle style, bool record);

// Each is recorded, and shown with painting kept inside it. False when there is nothing to select.
bool make_rect_selection(canvas* doc, const Rect& rect, SelectionStyle style, bool with_undo = true);
inline bool make_new_rect_selection(canvas* doc, const Rect& rect, bool with_undo) {
    return make_rect_selection(doc, rect, SelectionStyle::replace, with_undo);
}
bool make_oval_selection(canvas* doc, const Rect& rect, SelectionStyle style, bool with_undo = true);
inline void make_new_oval_selection(canvas* doc, const Rect& rect) {
    make_oval_selection(doc, rect, SelectionStyle::replace, false);
}
bool make_lasso_selection(canvas* doc, std::unique_ptr<frisket> path, SelectionStyle style);

// Of the current document.
void do_selection_all(bool drop_layers);
void sel_window(); // what its window shows
void edit_rectangular_selection();

bool do_selection_none(canvas* doc);   // its bytes and paths stay; false when there was none
void do_selection_remove(canvas* doc); // they go, but a copy is kept
void select_nothing(canvas* doc);      // the same as a step of its own, also when a script plays it
// For tools and layers whose choice deselects. It is no step: Undo of the one before brings the selection back too.
// False when there was none.
bool deselect_in_passing(canvas* doc);
void remove_selection_with_undo(canvas* doc); // undoing the newest step brings it back
void add_undo_selection(canvas* doc);         // that record alone
void do_selection_reselect(canvas* doc);
void set_marquee_state(UmbrEditArea& area, bool shown);

void rec_rect_selection(const Rect& rect, SelectionStyle style);
void rec_deselect(bool selection); // else the current layer is let go of

// Asks for a rectangle by its size or by its corners; false when the user gave up.
bool get_sel_rect(Rect* rect, bool* size_mode);
