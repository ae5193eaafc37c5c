// The stored stroke: captured from the user or loaded. Brushes that paint a stroke several times over keep theirs here
// until the pen is lifted.
#pragma once

#include "RIPLib/Source/BrushEngine/BrushState.h"

inline constexpr int16_t kMostStrokePoints = 32000; // a minute and more of a pen, half a minute of a quick mouse

extern BrushSavePnt* stroke_array;
extern int16_t nstroke;       // points in it
extern double stroke_steps;   // how long they had to be for the brush that painted it; 0 for any
extern int16_t gstrokeoffset; // the next one whose pen data a live stroke takes
extern bool use_stroke_data;  // live strokes take their pressure and the like from it

void toggle_use_stroke_data();

bool init_stroke(); // at start-up

void start_stroke();              // empties it
void save_stroke(BrushSavePnt*);  // adds a point, while there is room
void measure_stroke();            // after points were loaded, which are centred already
void center_stroke();             // around (0, 0)
void uncenter_stroke(bool first); // moves a centred stroke so that its first point lies there, or back
void stroke_max_rect(Rect* out);  // of a centred stroke, a pixel larger on each side

// Paints it once, moved by (ox, oy) and by (px, py) dab radii. With a step above 1 or a time budget (ticks) points are
// left out. False when it was stopped.
bool replay_stroke(Fixed ox, Fixed oy, Fixed px, Fixed py, uint32_t color, bool abortable, int16_t step,
                   int16_t budget);
// Paints it as often as the brush says, each time a little aside.
void replay_multi(Fixed ox, Fixed oy, bool busy_cursor);
// Paints it at a place of the document: its centre lands there, or its first point.
bool play_stroke(const Fixed* point, bool centred, bool abortable, int16_t step, int16_t budget);
