// Reference layers show a source picture through a transform, without changing it.
#pragma once

#include "Platform/Basics/Types.h"

struct layer;
struct picture;
struct pyramid;

// A source point lands on the destination point; offsets from it turn by the forwards matrix. The backwards matrix is
// its inverse. All 16.16.
struct ref_trans {
    Fixed source_x = 0, source_y = 0;
    Fixed forwards_xx = 0, forwards_xy = 0, forwards_yx = 0, forwards_yy = 0;
    Fixed backwards_xx = 0, backwards_xy = 0, backwards_yx = 0, backwards_yy = 0;
    Fixed dest_x = 0, dest_y = 0;
};

// Lets go of a source's reduced copies, which several layers may share.
void dispose_pyramid(pyramid* levels);
// One more layer shows them.
void share_pyramid(pyramid* levels);
// Renders the layer anew after its transform has changed.
void redo_reference(layer* item);
