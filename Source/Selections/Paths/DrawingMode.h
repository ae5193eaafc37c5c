// Whether painting keeps to the selection, the colour of the mask, and clearing.
#pragma once

#include "Source/Document/Selection.h"

struct canvas;

// Of the current document.
void external_set_pencil(int16_t mode);
void frisket_draw_select(int16_t mode); // the same, recorded
void show_drawing_mode();               // in the bar
// Before something is selected: it lets paint land inside, also where the painter had chosen the outside.
void tell_if_outside_ends();
// Hides the selection and keeps its data, which Reselect brings back.
void take_selection_out_of_force(canvas* doc);

// After commands on paths.
void fri_reset(bool redo_list);
inline void inval_frisket_commands() { fri_reset(true); }
void frisket_new_file(); // another document is current

extern uint32_t frisket_color; // 0x00RRGGBB
void set_mask_color(uint32_t colour);
void choose_mask_color();

// Clears the pixel selection, or else the selected paths, with undo.
void clear_out_frisket();
void frisket_clear_btn_proc();
