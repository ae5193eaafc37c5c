// Moving selected pixels between pictures. Rectangles are the document's unless their name says otherwise.
#pragma once

#include "RIPLib/Source/Raster/PixelWords.h"
#include "Source/Document/Picture.h"
#include "Source/Document/PicturePixels.h"

using picture_plane = picture_database picture::*;
inline constexpr picture_plane kPicturePlanes[] = {&picture::color_plane, &picture::depth_plane, &picture::wet_plane,
                                                   &picture::digital_wet_plane, &picture::mosaic_plane};

bool is_reference_layer(const cruiser* item);
bool is_clear(const picture_database& plane, const Rect& own_area); // without any paint

// Gives a picture a plane like another's, unless it has one. False when memory is short.
bool assure_plane(picture& p, picture_plane plane, const picture& model);
void exchange_planes_and_place(picture& a, picture& b);
void copy_plane_area(const picture_database& from, const Rect& own_area, const picture_database& to, Point corner);

// Fills a layer within its bounds from all planes of a picture; masked, only as far as the document is selected, and
// with the selection's paths. False when memory is short.
bool copy_selected_planes(canvas* doc, picture& source, layer& target, bool masked);
// Paper takes the place of the document's pixels. A layer becomes clear, or the paper's colour where it is not.
void erase_selected_pixels(picture& p, const Rect& area, bool masked, bool keep_transparency);
