// Adding to the sides of the document or cutting them off, as one step of undo. With a current layer it is the layer
// that is cut; layers grow by themselves.
#pragma once

#include "Source/CanvasOps/CanvasSizeEngine.h"

void canvas_size(const side_amounts& by);
