// Reference layers show a source picture through a transform, without changing it.
#pragma once

#include "Platform/Basics/Types.h"

struct layer;
struct picture;
struct pyramid;

// Lets go of a source's reduced copies, which several layers may share.
void dispose_pyramid(pyramid* levels);
// One more layer shows them.
void share_pyramid(pyramid* levels);
// Renders the layer anew after its transform has changed.
void redo_reference(layer* item);
