// The two small fonts of labels and numbers in dialogs and palettes, which the translation of the program chooses, the
// keyboard's script, and a few effects.
#pragma once

#include "Platform/Drawing/CoreGraphics.h"
#include "Platform/Drawing/QuickDraw.h"

// Into the current port.
void set_9pt_label_font();
int16_t get_numeric_font();
int16_t get_numeric_font_size();

// Fields for numbers take the Roman keyboard. True when it was another one, to be put back afterwards.
bool SetRomanKeyScript(int16_t& previous);
void SetPreviousKeyScript(int16_t script);

// The little cloud in which something vanishes, around a point of the screen; returns when it has gone.
bool ShowPoof(Point where, int16_t size);

// A soft gradient made of one colour (0 to 1.0), darker at the bottom.
void DrawGradientInRect(CGContextRef context, float red, float green, float blue, const CGRect& area);

// A picture of a window with its controls as they are now; the caller releases it.
struct Window;
CGImageRef NSWindowGetCGImageRef(Window* window);
