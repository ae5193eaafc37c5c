// Thin smooth lines: grids, carets, frames and guide curves.
#pragma once

#include "RIPLib/Source/Raster/PictureBuffers.h"

class CAALine {
public:
    // Both are borrowed; the clip lies within the picture.
    void SetContext(CPicture* target, const CRect* area) { picture = target, clip = area; }
    // One pixel thick; a weight below 65536 makes it fainter. Lines that continue each other join evenly.
    void LineTo(float x0, float y0, float x1, float y1, float weight, uint32_t colour);

private:
    bool Clip(float& x0, float& y0, float& x1, float& y1) const;
    // u runs along the major axis, v across it.
    void Inner(float u0, float v0, float u1, float v1, float weight, uint32_t colour, bool vertical);

    const CRect* clip = nullptr;
    CPicture* picture = nullptr;
};

// A pixel moved towards a colour by 0 to 256; its top byte stays.
uint32_t cmix(uint32_t colour, uint32_t pixel, int32_t fraction);
