// The dab that the user captured from a picture.
#pragma once

#include "Platform/Basics/Types.h"

extern Handle penpic_body; // a byte for each pixel, 255 where most paint goes; null for none
extern int16_t penpic_nrows, penpic_ncols;
void zap_penpic();                // there is none any more
void capture_penpic();            // from a selected rectangle of the canvas, where dark parts paint most
void build_brush_notify_change(); // the dabs of the brush are being built anew
