// The mixer: a pad on which the painter smears and mixes paint, and from which brushes take it up. Its pixels have
// plain alpha, which tells how much paint lies there.
#pragma once

#include "Source/Colour/Mixer/MixerBrushes.h"

#include <span>

// The picture in which the pad is shown.
struct MixerDisplay {
    uint32_t* pixels = nullptr;
    int width = 0, height = 0;
};

class CColorMixCanvas {
public:
    static constexpr int kSide = 800, kSwatches = 11;
    enum Tool : int16_t { kNoTool = -1, kPaint, kSample, kMultiSample };

    CColorMixCanvas();

    static bool IsMixerBrushLoading(); // of the program's pad, as the next
    static bool IsSubtractiveMode();

    // --- The paint
    uint32_t* Row(int y) { return &Pixels()[static_cast<size_t>(y) * kSide]; }
    const uint32_t* Row(int y) const { return &Pixels()[static_cast<size_t>(y) * kSide]; }
    std::span<uint32_t> Pixels() const; // made when they are first asked for
    void Clear();
    void Erase(gCRPoint from, gCRPoint to, float radius);
    void Invalidate(const CRect& changed) { invalid_.Add(changed); }

    // --- How it is shown
    float scale = 1;
    gCRPoint pan{0.5f, 0.5f}; // of the way that it can be moved
    uint32_t background = 0xFFFFFFFB;

    void ZoomIn() { scale *= scale < 7 ? 2 : 1; }
    void ZoomOut() { scale /= scale > 0.26f ? 2 : 1; }
    void PanBy(const MixerDisplay&, gCRPoint dragged);
    gCRPoint ScalePanMousePoint(const MixerDisplay&, gCRPoint in_display) const;
    // A reduced pad is averaged unless it has to be quick.
    void Render(const MixerDisplay&, bool quick);
    CRect RenderChanges(const MixerDisplay&); // answers what they cover there

    // --- Tools
    Tool tool = kPaint;
    CColorMixOilPaint oil_paint;
    CColorMixSmearTool smear;

    void SetMixerBrushSize(float pixels);
    void ToggleMixingMode();
    uint32_t Sample(gCRPoint) const; // the colour that is seen
    void MultiColourSampleAroundPoint2D(gCRPoint, float radius);

    // --- Swatches
    std::array<uint32_t, kSwatches> swatches;
    int current_swatch = -1;
    void ResetSwatches();

    // --- Paint for the brushes: a row of colours across a flat brush, and a square of them for a round one
    bool LoadsBrush() const { return loads_brush_; } // strokes on the pad leave their paint there
    bool ToggleUseMixerBrushLoading() { return loads_brush_ = !loads_brush_; }
    void InvalidateWells() { flat_loaded_ = square_loaded_ = false; }
    bool GetCanvasWells(MixerWells&, bool& reversed) const; // false, with nothing changed, when there is none
    void SetCanvasWells(const MixerWells&, bool reversed, gCRPoint direction);
    void CopyToMixerBrushWells(const uint32_t* wells, bool reversed);
    void CopyTo2DMixerBrushWells(const uint32_t* table);
    bool ChargeWellFromMixer() const { return square_loaded_; }
    uint32_t MixerWellColor(float u, float v) const;

    // For scripts: the row of 100 or the square of 10,000 colours, none when it isn't loaded.
    std::vector<uint32_t> LoadedPaint(bool square) const;
    void LoadPaint(std::span<const uint32_t> colours, bool reversed);
    bool IsReversed() const { return reversed_; }

private:
    gCRPoint Range(const MixerDisplay&) const;
    gCRPoint Corner(const MixerDisplay&) const;
    uint32_t Average(int left, int top) const;
    void RenderPart(const MixerDisplay&, const CRect& part, bool quick);
    void FlattenWells();

    mutable std::vector<uint32_t> pixels_;
    CRect invalid_;
    MixerWells flat_wells_{};
    std::array<MixerWells, kMixerWells> square_wells_{};
    bool flat_loaded_ = false, square_loaded_ = false, reversed_ = false, loads_brush_ = true;
};

extern CColorMixCanvas g_ColorMixCanvas;

// For the brush engine, of that pad.
void InvalidateMixerWells();
bool GetMixerBrushWells(uint32_t* wells, uint32_t* copy, bool& reversed); // 100 colours each
void CopyToMixerBrushWells(const uint32_t* wells, bool reversed);
void CopyTo2DMixerBrushWells(const uint32_t* table); // 100 by 100
bool ChargeWellFromMixer();
uint32_t MixerWellColor(float x, float y); // from -1 to 1

int16_t GetMixerPaletteCursor(); // of the pad's current tool
