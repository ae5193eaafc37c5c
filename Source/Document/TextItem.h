// A text as its document sees it: an item that draws itself wherever it is needed.
#pragma once

#include "Source/Document/Cruiser.h"

struct DTAffine2D;

struct text_item : cruiser {
    // The view leads from the picture to the pixels, of which those in `rect` are drawn.
    virtual void Render(const DTAffine2D& view, uint32_t* pixels, int32_t rows, int32_t columns, const Rect* rect) = 0;
    // Whatever its opacity and composite method, as for a thumbnail.
    virtual void RenderOpaque(const DTAffine2D& view, uint32_t* pixels, int32_t rows, int32_t columns,
                              const Rect* rect) = 0;
    virtual bool LetsThrough() const = 0; // something of what lies below its letters or its shadow
};
