#pragma once

class UmbrEditArea;
struct canvas;

void do_selection_none(canvas* doc);
void set_marquee_state(UmbrEditArea& area, bool shown);
void do_selection_all(bool drop_layers); // of the current document
