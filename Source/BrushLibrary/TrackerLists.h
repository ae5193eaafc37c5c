// The brushes used last, and the favourites.
#pragma once

void AddCurrentBrushToRecent();
