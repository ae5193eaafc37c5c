// Whether painting keeps to the selection.
#pragma once

#include "Platform/Basics/Types.h"

class UmbrEditArea;
struct picture;

void external_set_pencil(int16_t mode); // 0 anywhere, 1 outside, 2 inside the selection
void frisket_draw_select(int16_t mode); // the same, recorded
// Shows the selection and keeps painting inside it.
void assure_frisket_display(UmbrEditArea& area);
// Takes a rectangle out of a picture's selection.
void clear_friskets(picture* p, Rect* r, bool with_progress);
void fri_reset(bool redo_list);
void frisket_new_file(); // another document is current
void inval_frisket_commands();
