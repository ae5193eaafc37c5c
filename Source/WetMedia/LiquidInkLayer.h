// Layers of liquid ink.
#pragma once

#include "Source/Document/Picture.h"

struct liquid_ink_layer : layer {
    // A layer over a rectangle, linked nowhere; null when memory runs out.
    static liquid_ink_layer* Create(canvas* doc, const Rect* r);
    // Puts an image layer in its place, with undo records; false when nothing has changed.
    bool Commit();

    // Makes the visible pixels of a part anew; null for all.
    void m2d_draw_R(const Rect* r);

    // Rows that all such layers render with.
    static uint32_t* gRowVal1;
    static uint32_t* gScanBuf;
    static uint32_t* gSoftenBuf;
    static int32_t gSoftenBufSize;
};

// Adds one to the current document, to paint on.
void do_new_liquid_ink_layer(bool first, bool floating);
