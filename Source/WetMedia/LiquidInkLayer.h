// Layers of liquid ink.
#pragma once

#include "Source/Document/Picture.h"

struct liquid_ink_layer : layer {
    // A layer over a rectangle, linked nowhere; null when memory runs out.
    static liquid_ink_layer* Create(canvas* doc, const Rect* r);
};
