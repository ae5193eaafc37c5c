// Commands that select, and what shows the selection.
#pragma once

class UmbrEditArea;
struct canvas;

void do_selection_none(canvas* doc);
void set_marquee_state(UmbrEditArea& area, bool shown);
void do_selection_all(bool drop_layers); // of the current document
void new_frame_select_all();             // the whole of a new movie frame, without a record
