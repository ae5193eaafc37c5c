// Colour correction by curves: one each for red, green and blue, all followed by a master curve.
#pragma once

#include "Source/ToneEffects/EffectFrame.h"

#include <array>

struct cc_rec {
    int16_t brightness = 50, contrast = 50; // 0 to 100
    Fixed fractions[256] = {};
    uint16_t levels[256] = {};
};
enum CurveIndex { kRedCurve, kGreenCurve, kBlueCurve, kMasterCurve };
using cc_curves = std::array<cc_rec, 4>;

void set_unit_curve(cc_rec& curve);
void set_bc_curve(cc_rec& curve);                   // from its brightness and contrast
void comp_screen_transfer(const cc_curves& curves); // into the transfer tables

// Through such a master curve, without undo and progress.
void correct_tones(const EffectPass& pass, int brightness, int contrast);
