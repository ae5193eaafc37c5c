// The list of the layer panel: a row for each item outside closed groups, and a last one for the canvas.
#pragma once

#include "Source/CanvasOps/Layers/LayerAttributes.h"

class ControlTables;
struct canvas;

void add_layer_list_rows(ControlTables& t);
void refresh_flo_list(); // the thumbnails alone
// Painting goes to the current layer's mask, or to its pixels again.
void choose_mask(canvas* doc, bool layer_mask);
// Whoever chooses or makes a layer goes on with that, and no longer with a channel of the picture.
void leave_channel(canvas* doc);
