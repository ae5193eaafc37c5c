// The dab that the user captured from a picture.
#pragma once

#include "Platform/Basics/Types.h"

extern Handle penpic_body; // a byte for each pixel, 255 where most paint goes; null for none
extern int16_t penpic_nrows, penpic_ncols;
void zap_penpic(); // there is none any more
// From a selected rectangle of the canvas or the current layer, where dark parts paint most.
void capture_penpic(bool from_script = false);
void build_brush_notify_change(); // the dabs of the brush are being built anew
