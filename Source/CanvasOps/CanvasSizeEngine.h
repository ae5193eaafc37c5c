// Changing the size of a picture around its pixels. All are false when memory is short or the user has stopped them.
#pragma once

#include "Source/CanvasOps/CanvasSize.h"
#include "Source/CanvasOps/GeometryUndo.h"

// Commits the change; the caller finishes it.
bool do_canvas_size_on_background(GeometryChange& change, canvas& doc, const side_amounts& by, int16_t command);
// The amounts count from the layer's bounds; one of which nothing would be left stays as it is.
bool do_canvas_size_on_floater(GeometryChange& change, layer& item, const side_amounts& by);
