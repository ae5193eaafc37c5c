// Layers on which watercolour flows.
#pragma once

#include "Source/Document/Picture.h"

struct water_color_layer : layer {
    // A layer over a rectangle, linked nowhere; null when memory runs out.
    static water_color_layer* Create(canvas* doc, const Rect* r);
};
