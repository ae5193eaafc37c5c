// A lit relief from the heights that paper, the picture's lightness or a mask give.
#pragma once

#include "Frameworks/Renderer/Emap.h"
#include "Source/ToneEffects/EffectFrame.h"

struct surface_settings {
    int16_t source = 1;   // 1 paper, 2 luminance, from 4 on the masks
    int16_t amount = 100; // percent
    // Of 4096: the gloss, the picture's own colours, and the clone source mirrored.
    int16_t specular = 1638, diffuse = 4096, reflection = 0;
    float slope = 0; // the source's mean slope; 0: it is measured
    Fixed soften = 0;
    int16_t inverted = false;
};

bool apply_surface(const EffectPass& pass, const surface_settings& settings, const CEmap& light);
