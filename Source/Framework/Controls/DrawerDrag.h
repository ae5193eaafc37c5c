// Brushes on their way between the list of the drawer and the favourites.
#pragma once

#include "Platform/Exchange/Drag.h"
#include "Source/BrushLibrary/TrackerLists.h"

namespace Tessary::Umbrane::Framework {

// Travels with a drag as it lies in memory.
struct DrawerDragData {
    // From a row of the listed category; false when its file can't be read.
    bool FillFromBrushList(int index);
    void FillFromTrackerItem(const BLTrackerItem& item);
    static std::optional<DrawerDragData> ofDrag(DragRef drag);

    bool CheckUnique() const; // the favourites don't have this brush yet
    void InsertToFavorites(int index) const;

    Str255 displayName = {}, key = {}, categoryKey = {};
    BrushDefinition brush;

private:
    BLTrackerItem item() const;
};

// Runs until the release; true when there was a drag, whether anything took the drop or not.
bool DoDrawerDragDrop(const DrawerDragData& data, const NativePicture* image, bool zoomBack);

} // namespace Tessary::Umbrane::Framework
