// Small pictures of gradients.
#pragma once

#include "Platform/Basics/Memory.h"
#include "Source/ContentLibraries/GradientRecord.h"
#include "Source/Palettes/SmallPictures.h"

// The message with which a palette asks for the pixels of a computed area.
inline constexpr int16_t kComputePixels = 2;
inline constexpr int16_t kPreviewSquareSide = 64;

// A gradient with its own type and angle; null when memory is short.
OwnedHandle ramp_square(ramp_record ramp);

// The current one as it fills, into a picture 64 wide and 64 or 32 high; and as a bar of any size.
void compute_grad_square(Handle pic, const Rect& area, int16_t message);
void compute_linear_grad(Handle pic, const Rect& area, int16_t message);
