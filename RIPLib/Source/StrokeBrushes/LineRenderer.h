// Thin lines whose colour and opacity change along their way: what single bristles leave.
#pragma once

#include "RIPLib/Source/BrushEngine/PlaceValues.h"
#include "RIPLib/Source/StrokeBrushes/BrushGeometry.h"
#include "RIPLib/Source/StrokeBrushes/DabPainting.h"

#include <memory>
#include <optional>
#include <vector>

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

// What lies under the painted layer stays as it is during a stroke, and bristles ask for each pixel many times.
class ColorsBelow {
public:
    uint32_t At(canvas* document, picture* layer, int x, int y); // a place of the document
    void Forget() { *this = {}; }

private:
    PlaceValues<uint32_t> colors_; // with a top byte where the colour is known
};

class LineCoverage;

// Draws the lines of one step of a stroke.
class CAntiAliasedLine {
public:
    // The thickness of what it paints is in pixels, 1 or more.
    CAntiAliasedLine(picture* target, canvas* document, ColorsBelow* below = nullptr, float thickness = 1);
    ~CAntiAliasedLine();

    float water_share = 1; // of the brush's wetness
    bool streaked = false; // a thick line is that of a bundle of hairs
    // Which come down and lift one after the other: cut straight, their line would be a strip of paper.
    enum class Hairs : uint8_t { AllDown, ComingDown, Lifting } hairs = Hairs::AllDown;

    // Where the line goes on from the bristle's previous one, the pixel that both share gets no more paint than others.
    // `changed` grows by what was painted.
    void Paint(LineEnd from, LineEnd to, const CLineState* previous, CRect& changed, const LinePaint& paint = {});
    // The average of the colours (or depths, or mask values) under a line; none when it covers nothing.
    std::optional<uint32_t> Sample(CPoint2D from, CPoint2D to);

private:
    PaintTarget& Painted();
    void SeeThrough();
    template <typename Visit>
    void ForTiles(CPoint2D from, CPoint2D to, CVector2D cut, TileUse, Visit);

    picture* target_;
    canvas* document_;
    ColorsBelow* below_;
    float thickness_;
    bool repeats_;
    std::unique_ptr<LineCoverage> coverage_; // of the last line: colour, depth and samples share it
    std::optional<PaintTarget> colors_, depths_;
    struct {
        std::vector<uint32_t> pixels, below;
        std::vector<Point> places;
        std::vector<uint64_t> shares;
    } sheer_; // the sampled pixels of a tile that do not cover
};
