// The dab that the user captured from a picture.
#pragma once

#include "Platform/Basics/Types.h"

extern int16_t penpic_nrows, penpic_ncols;
void build_brush_notify_change(); // the dabs of the brush are being built anew
