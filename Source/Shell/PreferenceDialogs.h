// The dialog with the preferences.
#pragma once

#include "Platform/Basics/Types.h"

void activate_prefs_dialog(int16_t page); // 1 general, 2 brush tracking, 3 memory
