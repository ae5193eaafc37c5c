// Strokes in scripts: every stroke is recorded as it is painted, and painted again when a script plays.
#pragma once

#include "RIPLib/Source/BrushEngine/BrushState.h"

#include <optional>

struct canvas;
struct playback_state;
struct session_channel;

// In pixels of the painted picture. While something records, a point is rounded to what a script keeps; the caller
// paints it as it comes back. Points are held until there are enough for a token.
void rec_stroke_start();
void rec_point(BrushSavePnt* p);
void rec_stroke_end();
void flush_stroke_buffer();                                       // points wait until there are enough for a token
void flush_stroke_buffer_direct(struct session_channel* channel); // those of a text that is being read

// Whether the stroke that is painted now is a straight line, as the tool or the script that plays says.
bool stroke_is_straight();

// Makes the current item a layer when a played stroke couldn't paint on it, as with a text or a shape. Its mask takes
// strokes as it is. False: it stays what it was.
bool make_paintable(const canvas& document);

// Ends a stroke that is being played, also when its script stops in the middle.
void stroke_end_playback(playback_state* state);

// Size and opacity between a stroke's start and its first point are those of the tool's own brush.
struct token_header;
bool is_tool_brush_setting(const token_header& header, const playback_state& state);
bool play_tool_brush_setting(const token_header& header, playback_state& state);
