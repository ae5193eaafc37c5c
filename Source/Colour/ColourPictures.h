// The pictures that show the current colour in the toolbox and in the fill tool's property bar.
#pragma once

void update_color_pictures();
