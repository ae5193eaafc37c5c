// Two ways to a few flat colours through a texture.
#pragma once

#include "Source/ToneEffects/EffectFrame.h"

struct screen_settings {
    uint32_t colours[3] = {0xFFFFFF, 0x008000, 0};
    double thresholds[2] = {1.1, 0.8}; // of luminance plus texture; 1.0 is 255
    int16_t source = 1;                // 1 paper, 2 luminance, from 4 on the masks
};
extern screen_settings gs_settings;
bool apply_screen(const EffectPass& pass);

struct pop_art_settings {
    int16_t source = 1; // 1 the picture, 2 the gradient, 3 the clone source, from 5 on the masks
    Fixed scale = kFixedOne;
    uint32_t dot = 0, background = 0xFFFFFF;
    int16_t inverted = false;
    double contrast = 3;
};
extern pop_art_settings pop_art;
bool pop_art_fill(const EffectPass& pass);
