/*
 * Carries a brush through a drag as the raw bytes of a DrawerDragData. The sending side fills the
 * record from a list row or a tracker item and hands it to DoDrawerDragDrop; the receiving side
 * gets a copy from ofDrag, tests it with CheckUnique and adds it with InsertToFavorites. Both
 * sides rely on the same item number and flavour.
 */
#include "Source/Framework/Controls/DrawerDrag.h"

#include "Platform/Basics/Text.h"
#include "Platform/Controls/Appearance.h"
#include "Source/BrushLibrary/BrushCache.h"
#include "Source/BrushLibrary/BrushSelectors.h"

namespace Tessary::Umbrane::Framework {

namespace {

constexpr FlavorType kBrushFlavor = 'brus';
constexpr DragItemRef kItem = 1;
// The record is copied byte for byte into and out of the drag, so it can't hold std::string or
// other owning members.
static_assert(std::is_trivially_copyable_v<DrawerDragData>);

} // namespace

bool DrawerDragData::FillFromBrushList(int index) {
    const CVariantSelector& variants = *CVariantSelector::getInstance();
    update_brush_cache();
    const auto variant = open_variant_as_left({brush_library_name, variants.category(), variants.GetKey(index)});
    // Without a readable variant the record keeps its old contents.
    if (variant)
        FillFromTrackerItem({variants.category(), variants.GetKey(index), variants.GetDisplayName(index), *variant});
    return variant.has_value();
}

void DrawerDragData::FillFromTrackerItem(const BLTrackerItem& item) {
    SetPascal(displayName, item.display_name);
    SetPascal(key, item.key);
    SetPascal(categoryKey, item.brush_style);
    brush = item.brush;
}

std::optional<DrawerDragData> DrawerDragData::ofDrag(DragRef drag) {
    DrawerDragData data;
    size_t size = 0;
    // A drag without this flavour, or with data of another size, gives an empty result instead of
    // a half-filled record.
    if (GetFlavorDataSize(drag, kItem, kBrushFlavor, &size) != noErr || size != sizeof data ||
        GetFlavorData(drag, kItem, kBrushFlavor, &data, &size, 0) != noErr)
        return {};
    return data;
}

BLTrackerItem DrawerDragData::item() const {
    BLTrackerItem item{std::string(TextOf(categoryKey)), std::string(TextOf(key)), std::string(TextOf(displayName)),
                       brush};
    // The dab doesn't travel in the record, so it is looked up anew.
    item.dab = find_dab_of(item);
    return item;
}

bool DrawerDragData::CheckUnique() const {
    // Without a list of favourites the answer is false too.
    const auto& favourites = get_tracker_buddy("favorites");
    return favourites && !favourites->CheckForDuplicate(item());
}

void DrawerDragData::InsertToFavorites(int index) const {
    if (const auto& favourites = get_tracker_buddy("favorites")) favourites->insertTrackerItem(item(), index + 1);
}

bool DoDrawerDragDrop(const DrawerDragData& data, const NativePicture* image, bool zoomBack) {
    constexpr uint32_t kOpaque = 3;
    DragRef drag = nullptr;
    if (NewDrag(&drag) != noErr) return false;
    const bool ready = AddDragItemFlavor(drag, kItem, kBrushFlavor, &data, sizeof data, 0) == noErr;
    if (ready) {
        if (image && image->Valid()) {
            // Puts the pointer in the middle: a picture of 48 by 34 is offset by (-24, -17).
            const CGPoint centred{-static_cast<CGFloat>(image->getWidth() / 2),
                                  -static_cast<CGFloat>(image->getHeight() / 2)};
            SetDragImageWithCGImage(drag, image->GetPicture(), &centred, kOpaque);
        }
        if (!zoomBack) ChangeDragBehaviors(drag, 0, kDragBehaviorZoomBackAnimation);
        // TrackDrag wants the press that began the drag; the caller passes none, so one is made
        // from the present time and pointer position.
        EventRecord press{.what = mouseDown, .when = TickCount()};
        GetGlobalMouse(&press.where);
        Region noOutline;
        TrackDrag(drag, &press, &noOutline);
    }
    DisposeDrag(drag);
    SetThemeCursor(kThemeArrowCursor);
    return ready;
}

} // namespace Tessary::Umbrane::Framework
