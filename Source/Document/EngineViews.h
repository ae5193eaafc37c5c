// What the raster library and the brush engine see of documents. Start-up hands these to the engine's contract.
#pragma once

#include "RIPLib/Source/Raster/PictureView.h"

PictureView view_picture(picture* p);
DocumentView view_document(canvas* doc);
MaskView view_mask(mask_entry* entry);
canvas* as_document(picture* p); // null when the picture is none
// The plane that the open undo step saves tiles into, or null.
IPictureDatabase* undo_plane(canvas* doc, PictureLayerType plane);
