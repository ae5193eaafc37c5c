// Brush looks: recorded states of the brush, its paper and its colours, by name.
#pragma once

#include <cstdint>

int16_t GetBrushLooksRsrcid(); // their resource file; -1 while none is open
