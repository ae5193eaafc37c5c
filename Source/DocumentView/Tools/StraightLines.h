// Strokes of straight lines: the first click sets their origin, each further one goes on from the line before.
#pragma once

#include "Source/DocumentView/DocEvent.h"

void external_set_draw_style_brush(bool straight); // whether the brush tools draw so

// The first point's time tells a straight line from freehand strokes, whose times are those of the pen's samples. Some
// brushes go another way along it.
inline constexpr int32_t kLineStartTime = 1000;

bool track_down_segmented(const DocEvent& e); // true when a line began
void track_move_segmented(const DocEvent& e);
void track_up_segmented(const DocEvent& e);

// The lines that the next click goes on, as far as a change of the whole picture moves them.
struct line_row {
    uint32_t number = 0; // 0 when there is none
    Fixed start[2] = {}, end[2] = {};
};
line_row open_row();
void go_on_with_row(const line_row& row); // the last one, which was forgotten meanwhile
void exchange_open_row(line_row& kept);   // unless another was begun

bool has_line_origin(); // when it is forgotten between press and release, the line goes back to it
void draw_segment_origin(const UmbrEditArea& area); // the mark that shows it, until a line goes on from there
void remove_segment_origin(UmbrEditArea& area);
void forget_line_origin();
