// Selection paths as bytes of the selection: scan conversion with 4 by 4 samples to a pixel, and feathering.
#pragma once

#include "RIPLib/Source/PicDB/PictureDatabase.h"
#include "Source/Selections/Paths/SelectionPath.h"

// Each tells the rectangle that it changed. The first also brings the current document's selection state and marquee in
// step.
void render_frisket_queue(picture* p, queue* paths, Rect* rendered);
void render_frisket_and_feather(picture* p, frisket* path, Rect* rendered);
void render_frisket(picture* p, const frisket* path, Rect* rendered); // without its feather
