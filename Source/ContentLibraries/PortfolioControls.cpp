// The card of the image portfolio.
#include "Platform/Basics/Rounding.h"
#include "Platform/Basics/Text.h"
#include "Source/ContentLibraries/ImagePortfolio.h"
#include "Source/ContentLibraries/LibraryResources.h"
#include "Source/DocumentView/DocEvent.h"
#include "Source/DocumentView/EditArea.h"
#include "Source/DocumentView/WindowLifeCycle.h"
#include "Source/Palettes/Controls/Areas.h"
#include "Source/Palettes/Lists/ListBuddies.h"
#include "Source/Palettes/SmallPictures.h"
#include "Source/Palettes/UpdateCategories.h"

#include <numeric>

namespace {

// Lists the portfolio's items by icon, with the item's name as key. An item gets into a document
// by being dragged out or double-clicked, and both ways end in Place.
class CImageListBuddy : public CListBuddy {
public:
    CImageListBuddy() : CListBuddy(true) {
        settings_id = 1;
        ReadSettings();
        // Called here because a virtual call from the base's constructor would not reach this
        // class's override.
        ResetData();
    }

    // Items without an icon are left out, so a place in the list need not match a place in the
    // portfolio. The list item takes over the icon's handle.
    void ResetData() override {
        items.clear();
        for (const StoredItem& item : portfolio_items(GetImagePortfolioPort()))
            if (OwnedHandle icon = stored_item_icon(item))
                items.push_back(std::make_unique<CListItem>(icon.release(), item.name));
        CListBuddy::ResetData();
    }

    void OnChange() override {
        // With nothing selected the name shown is emptied, but cur_floater_name keeps its last
        // value.
        const CListItem* item = Item(selected);
        if (item) cur_floater_name = item->key;
        update_text_dispatcher(UpdateCategory::CurrentImage, PStr(item ? NameOf(*item) : ""), false);
        update_void_dispatcher(UpdateCategory::CurrentImage, false);
    }

private:
    std::string GetWorkspaceClassName() const override { return "imageportfolio"; }

    Point SelectedSize() const {
        const CListItem* item = Item(selected);
        // Zero when nothing is selected, which TearOffSetup takes as nothing to drag.
        return item ? stored_item_size(lookup_FLOT_resource(GetImagePortfolioPort(), item->key)) : Point{};
    }

    // With its middle at a place of the window.
    void Place(const UmbrEditArea& area, Point local) const {
        if (!Item(selected)) return;
        const Point size = SelectedSize();
        Point where;
        area.window_point_to_picture_point(local, &where);
        // From the middle to the top left: an item 100 wide and 40 high, dropped at 300 across and
        // 200 down, begins at 250 and 180.
        SetPt(&where, where.h - size.h / 2, where.v - size.v / 2);
        place_portfolio_item(where, lookup_FLOT_resource(GetImagePortfolioPort(), Item(selected)->key));
    }

    bool TearOffSetup(int16_t* height, int16_t* width) override {
        const Point size = SelectedSize();
        if (!canvas::main_buffer || !size.h) return false;
        // The zoom is 16.16: at 0x8000 an item 200 wide is dragged as an outline 100 wide.
        const double scale = canvas::main_buffer->zoom / double{kFixedOne};
        *height = RoundHalfUp<int16_t>(size.v * scale);
        *width = RoundHalfUp<int16_t>(size.h * scale);
        return true;
    }

    void TearOff(Point global) override {
        UmbrEditArea* area = UmbrEditArea::GetFromPoint(global);
        if (!area) return;
        // place_portfolio_item is given no document, so the one under the pointer is made the
        // active one first.
        make_buffer_active(area->GetCanvas());
        Place(*area, DocEvent(area->GetWindow(), global, false, 0).localPoint);
    }

    void DoubleClick() override {
        const UmbrEditArea* area = UmbrEditArea::GetCurrent();
        if (!area) return;
        // In window coordinates, as Place expects; it converts them to the picture's.
        const Rect& shown = area->GetCanvas()->image_rect;
        Place(*area, {std::midpoint(shown.top, shown.bottom), std::midpoint(shown.left, shown.right)});
    }
};

void draw_image_preview(quickdraw_rect_object* area, const Rect&) {
    const CListBuddy* list = find_list_buddy(UpdateCategory::ImageList);
    // Draws nothing without a list or a selected icon.
    if (const Handle icon = list ? list->GetSelectedIcon() : nullptr) draw_pic(icon, area->hit_rect);
}

} // namespace

void redo_portfolio() {
    CListBuddy* list = find_list_buddy(UpdateCategory::ImageList);
    if (!list) return;
    list->ResetData();
    // After the items are there anew, so that the name and preview follow what is now selected.
    list->OnChange();
    update_void_dispatcher(UpdateCategory::ImageList, false);
}

void add_portfolio_controls(ControlTables& t) {
    t.buddy("Image List", [](quickdraw_rect_object*) { return std::make_unique<CImageListBuddy>(); });
    add_list_scroll_rows(t, "Image List");
    t.draw("Current Image", draw_image_preview);
    t.atStart(redo_portfolio);
}
