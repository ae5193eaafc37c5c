// Short hints beside the pointer.
#pragma once

#include "Platform/Basics/Types.h"

// Says an entry of kTextList for some seconds, or until the hand goes on. What a script does needs no hints.
void show_hint(int16_t text);
