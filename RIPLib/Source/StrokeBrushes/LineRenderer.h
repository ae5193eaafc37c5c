// Thin lines, about a pixel wide, whose colour and opacity change along their way: what single bristles leave.
#pragma once

#include "RIPLib/Source/StrokeBrushes/DabPainting.h"

#include <optional>

struct LineEnd {
    CPoint2D at;
    float opacity = 1;
    uint32_t color = 0; // or a depth, while override_depth is set
};

struct CLineState {
    CPoint2D from, to;
};

// Sets colour and opacity for a place along a line, from 0 to 1.
using LinePaint = std::function<void(float along, uint32_t& color, Fixed& opacity)>;

// Draws the lines of one step of a stroke.
class CAntiAliasedLine {
public:
    CAntiAliasedLine(picture* target, canvas* document);

    // Where the line goes on from the bristle's previous one, the pixel that both share gets no more paint than others.
    // `changed` grows by what was painted.
    void Paint(LineEnd from, LineEnd to, const CLineState* previous, CRect& changed, const LinePaint& paint = {});
    // The average of the colours (or depths, or mask values) under a line; none when it covers nothing.
    std::optional<uint32_t> Sample(CPoint2D from, CPoint2D to);

private:
    PaintTarget& Painted();

    picture* target_;
    canvas* document_;
    bool repeats_;
    std::optional<PaintTarget> colors_, depths_;
};
