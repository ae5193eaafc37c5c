// The lists of the portfolios.
#pragma once

#include "Platform/Basics/Types.h"

// 1 as a list, 2 as thumbnails, 0 when it does not exist.
int16_t selection_list_mode();
int16_t image_list_mode();
