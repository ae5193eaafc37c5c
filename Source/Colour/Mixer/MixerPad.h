// The mixer's paint, which brushes can take up.
#pragma once

#include "Platform/Basics/Types.h"

class CColorMixCanvas {
public:
    static bool IsMixerBrushLoading(); // strokes take up the paint of the pad
    static bool IsSubtractiveMode();   // colours mix like pigments
};

void InvalidateMixerWells();
// 100 colours each.
bool GetMixerBrushWells(uint32_t* wells, uint32_t* copy, bool& reversed);
void CopyToMixerBrushWells(const uint32_t* wells, bool reversed);
void CopyTo2DMixerBrushWells(const uint32_t* table); // 100 by 100
bool ChargeWellFromMixer();
uint32_t MixerWellColor(float x, float y);

int16_t GetMixerPaletteCursor(); // of the pad's current tool
