// What a stroke has painted so far. Its parts that wait to be shown are the business of output_point_update.
#pragma once

#include "Platform/Drawing/Regions.h"

struct Extent {
    Rect rect;
    bool virgin = true; // nothing was added yet

    void add(const Rect& r) {
        if (virgin)
            rect = r;
        else
            UnionRect(&rect, &r, &rect);
        virgin = false;
    }
};

extern Extent stroke_extents; // in pixels of the painted picture
extern Extent global_extents; // in the document, as far as it was shown

void start_stroke_updates();
void finish_stroke_bounds(); // the painted layer's bounds are those of its paint again
