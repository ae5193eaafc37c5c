// The preview of an effect in its dialog: part of the picture, which the user drags about. The effect computes it row
// by row, like the real thing; it then shows among the document's layers. There is one at a time.
#pragma once

#include "Platform/Dialogs/Dialogs.h"
#include "Platform/Events/EventQueue.h"

#include <functional>

struct picture;

// Shows a part of a picture, in the picture's own coordinates, in a pane of the dialog. Effects that change
// transparency say so. With composited the effect reads what the document shows rather than the picture's own pixels.
// With whole, a larger part may be asked for later. False when there is no memory.
bool preview_init(DialogRef dialog, picture* p, const Rect* source, const Rect* pane, bool modifies_mask,
                  bool composited, bool whole);
void preview_term();
// From here on the pane has all of the page, made smaller where that is larger: for effects that look at each pixel by
// itself. These then work on one line after the other, as preview_clip_rect says; false when the work fails. While the
// pane is pressed, it has that place at its own size, which `draw` shows.
void preview_whole_page(std::function<void()> draw);
bool preview_by_lines(const std::function<bool()>& work);
extern picture* preview_p; // null: no preview is shown

// What the pane shows now: the effect works on this. A null picture when there is no preview.
void preview_clip_rect(picture** p, Rect* r, bool whole);
// Gives the first row, filled with the source. The next ones follow at the distance that next_scan answers; the end
// takes the row after the last, and how many were written.
uint32_t* preview_write_start();
int16_t preview_write_next_scan(uint32_t* row, int16_t count);
void preview_write_end(uint32_t* next_row, int16_t rows);
// The byte of each pixel into which a selected mask is read, 3 (the top one) at first.
void preview_mask_component(int16_t byte);

void draw_preview();
void preview_inval();
extern bool preview_error; // the pane stays grey
bool preview_get_pixel(Point where, uint32_t* pixel);

// The place of these events is local to the dialog.
void preview_null_event(const EventRecord& event);
void preview_mouse_down(const EventRecord& event);
