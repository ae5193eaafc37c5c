// Flattens texture and noise, and keeps edges and colours: the lightness flows as total variation has it.
#pragma once

#include "Source/ToneEffects/EffectFrame.h"

// An amount of 1 is 32 steps.
bool SmartBlur(const EffectPass& pass, bool show_progress, float amount);
