// The control that shows a web page on a card.
#pragma once

#include "Source/Palettes/PaletteObject.h"

// Reads the part of its class; null when that is damaged.
std::unique_ptr<palette_obj> unpack_browser_object(const packed_palette_obj& header, BigReader& in);
