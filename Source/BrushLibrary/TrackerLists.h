// The brushes used last, and the favourites.
#pragma once

#include "Platform/Menus/Menus.h"
void AddCurrentBrushToRecent();

namespace BLTrackerBuddy {
int16_t get_list_mode(); // 1 names, 2 thumbnails, 3 strokes
// "Lock" or "Unlock", as the chosen brush stands.
void AdjustLockVariantWording(MenuRef menu, int16_t item);
} // namespace BLTrackerBuddy
