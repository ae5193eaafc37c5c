#pragma once

class CColorMixCanvas {
public:
    static bool IsMixerBrushLoading(); // strokes take up the paint of the pad
    static bool IsSubtractiveMode();   // colours mix like pigments
};
