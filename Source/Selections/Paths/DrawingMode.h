// Whether painting keeps to the selection, the colour of the mask, and clearing.
#pragma once

#include "Platform/Basics/Types.h"

class UmbrEditArea;

enum DrawingMode : int16_t { kDrawAnywhere, kDrawOutside, kDrawInside };

// Of the current document.
int16_t get_pencil_value();
void external_set_pencil(int16_t mode);
void frisket_draw_select(int16_t mode); // the same, recorded
// Shows the selection and keeps painting inside it.
void assure_frisket_display(UmbrEditArea& area);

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
