// Exchanges the colours of the open set for their alternates.
#pragma once

struct EffectPass;

// A pixel of a soft edge takes the same mixture of what the colours on its two sides become. False when nothing has
// changed.
bool swap_rgb_colors(const EffectPass& pass);
