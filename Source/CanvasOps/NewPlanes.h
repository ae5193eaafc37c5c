// Making the planes of a picture anew in another size or position, for a GeometryChange.
#pragma once

#include "Source/CanvasOps/Engines/Resample.h"
#include "Source/CanvasOps/GeometryUndo.h"
#include "Source/CanvasOps/Layers/LayerPixels.h"

// One plane's part of the work: areas in the planes' own places.
struct plane_work {
    picture_plane plane;
    picture_database from;
    Rect from_area;
    picture_database to;
    Rect to_area;
    progress_share progress;
    Rect from_place, to_place; // the same areas in the document
    bool by_cover = false;     // see fill_by_cover

    // After so much of it; false when the user has stopped the work.
    bool Report(double done) const;
};

// A rectangle of that size around a place; empty when it does not fit into 16 bits with a margin.
Rect rect_around(Place centre, double width, double height);
Place centre_of(const Rect& r);

// A layer over new bounds with planes like the picture's, each filled from the picture's bounds by the function. For a
// document it has no margin, the paper's colour, and no mosaic plane. Null when the function answers false, the bounds
// are empty or memory is short.
layer* make_new_planes(picture& source, const Rect& bounds, const std::function<bool(const plane_work&)>& fill);

// For functions that mix neighbours: a layer's colours come to `fill`, and leave it, the darker the less they cover. So
// each counts as far as it shows, and clear pixels don't tint the edge of the paint.
bool fill_by_cover(const picture* source, const plane_work& work, const std::function<bool(const plane_work&)>& fill);

// The same for the values of a mask, in the top bytes of plain cells; new places hold the mask's own background.
bool make_new_mask(user_mask& mask, const Rect& from_size, const Rect& to_size,
                   const std::function<bool(const plane_work&)>& fill);
