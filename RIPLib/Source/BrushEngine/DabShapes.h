// Parts of the dab building that its two files share.
#pragma once

#include "RIPLib/Source/BrushEngine/DabPlan.h"

// The pixels of a dab that is shifted by (dx, dy) of a pixel, around its centre.
Rect dab_extent(const DabPlan&, Fixed radius, Fixed dx, Fixed dy);
