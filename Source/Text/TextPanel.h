// The settings of the current text layer.
#pragma once

void text_color_change(bool redraw); // it takes the current colour
