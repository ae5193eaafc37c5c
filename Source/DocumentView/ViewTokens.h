// Views that can be switched on, such as tracing paper over a clone; and the cursor of painting.
#pragma once

struct canvas;

extern bool clone_tracing; // tracing paper is on

void toggle_impasto(); // of the front document
void toggle_color_management();
void toggle_tracing_paper(bool force);
void update_tracing_paper_state(); // follows its preference
// A document that is made or opened, or gets a source of its own, has the paper over that as it is wanted. Over another
// source there would be that of the picture before it.
void lay_own_tracing_paper(canvas& doc);
float get_tracing_paper_opacity(); // 0 to 1

void toggle_screen_mode(); // the front document alone on the whole screen, or back

void set_painting_cursor();
