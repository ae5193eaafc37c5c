#pragma once

#include "Platform/Basics/Types.h"

struct shape;

// Moves the points of a shape and its children, and its exact bounds.
void translate_shape(shape* item, const Fixed* offset);
