#include "Platform/Basics/Types.h"

// Stored records and shared buffers rely on these sizes.
static_assert(sizeof(Fixed) == 4 && sizeof(Point) == 4 && sizeof(Rect) == 8 && sizeof(RGBColor) == 6);
static_assert('KVPC' == 0x4B565043);
