// The brushes of the mixer pad: one that brings paint and takes up what it meets, and one that only smears.
#pragma once

#include "RIPLib/Source/StrokeBrushes/ValueNoise.h"
#include "Source/Colour/Mixer/MixerTool.h"

class CColorMixOilPaint : public CColorMixToolBase {
public:
    CColorMixOilPaint();

protected:
    enum class Stage : uint8_t { Square, First, Ordinary, Turn, Last };
    // What sets the two brushes apart.
    struct Temper {
        float lose, weak_gain, strong_gain; // paint lost at a dab; eagerness over less and over more paint
        int weak_most, strong_most;         // alpha of what is taken up
        float end_noise_scale, end_noise_range;
        bool uneven; // wells differ by chance
    };

    void DoFirstDab(CColorMixCanvas&, gCRPoint) override;
    void DoDab(CColorMixCanvas&, gCRPoint) override;
    void DoLastDab(CColorMixCanvas&, gCRPoint) override;
    void ApplyPaint(uint32_t& pixel, gCRPoint uv, float width, float coverage) override;

    Temper temper_{200, 10, 30, 128, 158, 1, 65535, true};
    std::array<float, kMixerWells> shape_profile_, pickup_profile_;

private:
    void Sweep(CColorMixCanvas&, const BrushEdge& to);
    void SampleCanvasPaint(const CColorMixCanvas&, const BrushEdge&);
    void PickUp(int well, uint32_t pixel, float noise_scale);
    float Texture(gCRPoint uv, float width) const; // the share of paint that a ragged end keeps
    void Advance(float by) { stroke_position_ += static_cast<uint32_t>(RoundReal(by)); }
    float Noise(float along, float across) const;

    uint32_t stroke_position_ = 0; // in the noise, over all strokes
    Stage stage_ = Stage::Square;
    gCRandom noise_;
};

class CColorMixSmearTool : public CColorMixOilPaint {
public:
    CColorMixSmearTool();

private:
    void DoFirstDab(CColorMixCanvas&, gCRPoint) override { saved_ = wells_ = {}; }
};
