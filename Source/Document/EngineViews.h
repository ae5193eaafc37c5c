// What the raster library and the brush engine see of documents. Start-up hands these to the engine's contract.
#pragma once

#include "RIPLib/Source/Raster/PictureView.h"

#include <optional>

PictureView view_picture(picture* p);
DocumentView view_document(canvas* doc);
MaskView view_mask(mask_entry* entry);
canvas* as_document(picture* p); // null when the picture is none
// The plane that the open undo step saves tiles into, or null.
IPictureDatabase* undo_plane(canvas* doc, PictureLayerType plane);

// What the stroke paints on that is going on: null while there is none.
extern picture* main_drawing_picture;
extern canvas* main_drawing_buffer; // its document
extern mask_entry* main_drawing_mask;

// How far the page was turned on which the stroke was painted that a script plays now, in radians.
extern std::optional<Fixed> played_page_angle;
