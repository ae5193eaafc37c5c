// The menus of the brush creator.
#pragma once

#include "Platform/Basics/Types.h"

void LoadVuvudAzoMenus();           // the brush creator's own
int16_t brush_creator_background(); // behind its pad: 1 none, 2 a colour, 3 checks, 4 a pattern, 5 a document
