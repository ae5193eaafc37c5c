// The attributes of layers that the layer palette edits.
#pragma once

#include "Platform/Basics/Types.h"

struct picture;

extern bool display_item_marquee; // selected layers show their outline

// How the current layer and its depth lie on what is below; the palette shows it.
void set_composite_method(int16_t method);
void set_composite_depth_method(int16_t method);

// Gives a layer's selection mask soft edges; 16.16 pixels.
void new_feather_value(picture* item, Fixed feather, bool with_undo);

// Settings of the layer palette: a click chooses the layer below it; strokes keep what is clear as it is; brushes pick
// up colour from the layers below.
void auto_select_layer_changeproc(bool on);
void preserve_transparency_changeproc(bool on);
void pick_up_underlying_color_changeproc(bool on);
