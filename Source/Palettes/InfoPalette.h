#pragma once

#include "Platform/Basics/Types.h"

void InfoPal_SetMousePt(Point picture); // shown with the next refresh
