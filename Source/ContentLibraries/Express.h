// The effects that express a picture in the current gradient, and in a texture.
#pragma once

// Each pixel takes the gradient's colour for its lightness.
void do_grad_express(bool playback);
// The picture becomes a hard grey rendering of itself and the paper, the clone source or a mask.
void do_grain_express(bool playback);
