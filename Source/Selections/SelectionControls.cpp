// The property bars of the selection tools and the paint bucket, and the card of the selection portfolio.
#include "Platform/Basics/FixMath.h"
#include "Platform/Basics/Rounding.h"
#include "Platform/Basics/Text.h"
#include "Platform/Drawing/Regions.h"
#include "Platform/Look/Look.h"
#include "Source/ContentLibraries/CloneSettings.h"
#include "Source/ContentLibraries/LibrarySelectors.h"
#include "Source/Dialogs/DialogSliders.h"
#include "Source/Document/EngineViews.h"
#include "Source/Document/Outlines/PathPrimitives.h"
#include "Source/Document/Picture.h"
#include "Source/DocumentView/DocEvent.h"
#include "Source/DocumentView/EditArea.h"
#include "Source/DocumentView/Tools/SelectingTools.h"
#include "Source/DocumentView/Tools/Tool.h"
#include "Source/DocumentView/Tools/ToolCommands.h"
#include "Source/DocumentView/WindowLifeCycle.h"
#include "Source/FileIO/DocumentThumbnails.h"
#include "Source/Palettes/ControlTables.h"
#include "Source/Palettes/Controls/Areas.h"
#include "Source/Palettes/Lists/DropDownList.h"
#include "Source/Palettes/Lists/ListBuddies.h"
#include "Source/Palettes/Lists/Selectors.h"
#include "Source/Palettes/PaletteDrawing.h"
#include "Source/Palettes/SmallPictures.h"
#include "Source/Palettes/UpdateCategories.h"
#include "Source/Program/Commands/CommandHandlers.h"
#include "Source/Selections/Fill/PaintBucket.h"
#include "Source/Selections/MagicWand.h"
#include "Source/Selections/Paths/DrawingMode.h"
#include "Source/Selections/Paths/PackedPaths.h"
#include "Source/Selections/Paths/PathLibrary.h"
#include "Source/Selections/SelectionCommands.h"

#include <numeric>

namespace {

// The list of the selection portfolio. Each item has a frisket library name as its key, and the
// paths are fetched from the library by that key when they are needed. Both ways of using an item,
// tearing it off and double clicking it, end in Place, which installs its paths in a document.
class CSelectionBuddy : public CListBuddy {
public:
    // The id is set before ReadSettings, so that the settings are read with it in place. The items
    // are filled in last.
    CSelectionBuddy() : CListBuddy(true) {
        settings_id = 2;
        ReadSettings();
        ResetData();
    }

    // Builds the items anew from the library's names. The base class's part comes last, when the
    // new items are in place.
    void ResetData() override {
        items.clear();
        for (const std::string& name : frisket_library_items())
            items.push_back(std::make_unique<CListItem>(frisket_library_thumbnail(name), name));
        CListBuddy::ResetData();
    }

private:
    std::string GetWorkspaceClassName() const override { return "selectionportfolio"; }

    // The first update goes out whatever the choice is. The name follows only if `selected` refers
    // to an item, so an empty list sends no name.
    void OnChange() override {
        update_void_dispatcher(UpdateCategory::CurrentSelection, false);
        if (const CListItem* item = Item(selected))
            update_text_dispatcher(UpdateCategory::CurrentSelection, PStr(NameOf(*item)), false);
    }

    // The item is tested before its key is read, so with nothing chosen this is false and `bounds`
    // is left alone.
    bool Bounds(Fixed* bounds) const {
        return Item(selected) && frisket_handle_bounds(frisket_library_item(Item(selected)->key), bounds);
    }

    // With its middle at a place of the window.
    void Place(UmbrEditArea& area, Point local) const {
        Fixed b[4], offset[2];
        if (!Bounds(b)) return;
        area.window_point_to_picture_fixed(local, offset);
        // Moves the paths' middle to the point, with the two sides of an axis at b[i] and b[i +
        // 2]. Each is halved on its own, which keeps their sum from overflowing. The mask then
        // rounds down to whole pixels: a point at 100 and sides at 10 and 31 give 100 - 5 - 15.5 =
        // 79.5, hence 79.
        for (int i = 0; i < 2; ++i)
            offset[i] = (offset[i] - b[i] / 2 - b[i + 2] / 2) & ~0xFFFF;
        const std::string& name = Item(selected)->key;
        install_frisket(area, offset, name, frisket_library_item(name));
    }

    // Gives the size of the dragged outline as it will look in the current document. At a zoom of
    // 2.0, paths 30 pixels high give 60, and at 0.5 paths 25 pixels high give 12.5, rounded to 13.
    // Without a document or a chosen item there is nothing to drag.
    bool TearOffSetup(int16_t* height, int16_t* width) override {
        Fixed b[4];
        if (!canvas::main_buffer || !Bounds(b)) return false;
        const double scale = canvas::main_buffer->zoom / double{kFixedOne};
        *height = RoundHalfUp<int16_t>(RectHeightOf(pixels_of_bounds(b)) * scale);
        *width = RoundHalfUp<int16_t>(RectWidthOf(pixels_of_bounds(b)) * scale);
        return true;
    }

    void TearOff(Point global) override {
        UmbrEditArea* area = UmbrEditArea::GetFromPoint(global);
        // Let go outside an edit area, the item is dropped without effect.
        if (!area) return;
        // The document under the pointer becomes the current one before anything is installed in
        // it.
        if (!area->IsCurrent()) goto_buffer(area->GetCanvas());
        // The event is made just to turn the global point into one of the window, which is what
        // Place takes.
        Place(*area, DocEvent(area->GetWindow(), global, false, 0).localPoint);
    }

    void DoubleClick() override {
        UmbrEditArea* area = UmbrEditArea::GetCurrent();
        if (!area) return;
        // image_rect is in the window's coordinates, as Place needs them, so the selection lands
        // in the middle of the shown image.
        const Rect& shown = area->GetCanvas()->image_rect;
        Place(*area, {std::midpoint(shown.top, shown.bottom), std::midpoint(shown.left, shown.right)});
    }
};

void choose_selection_tool(int16_t choice) {
    // Indexed by the control's choice: 0 is the lasso, 1 the oval, 2 the rectangle. The order has
    // to match that of the buttons, and other choices leave the tool as it is.
    constexpr int16_t kTools[] = {ToolNumber::Lasso, ToolNumber::OvalSelection, ToolNumber::RectSelection};
    if (choice >= 0 && choice < std::ssize(kTools)) set_tool(kTools[choice]);
}

CMainColorSelector& GetMainColorSelector() {
    static auto* const selector = new CMainColorSelector; // windows point to it to the end
    return *selector;
}

// The selector of what the bucket pours, when it isn't a colour. Instead of a cloned picture a pattern can be chosen.
CDropDownListControl* fill_library_selector() {
    if (fill_with == kFillGradient) return &library_selector(LibraryKind::Gradients);
    if (fill_with == kFillCloneSource) return &library_selector(LibraryKind::Patterns);
    // Null tells both callers to go on to their own branch for the plain colour.
    return fill_with == kFillWeave ? &library_selector(LibraryKind::Weaves) : nullptr;
}

OwnedHandle small_picture_of(canvas& doc, int height, int width) {
    OwnedHandle pic(make_new_pic(static_cast<int16_t>(height), static_cast<int16_t>(width)));
    // Without a pixel map the picture is returned unpainted. The map is given back below, while
    // `pic` still owns the picture.
    if (const PixMapHandle map = make_pic_pixmap(pic.get())) {
        Rect area = PicView(pic.get()).bounds();
        // The background shows beside a document whose proportions differ from those of the face.
        fill_pic_rect(pic.get(), &area, Look::colours().control);
        // The smaller ratio makes the whole document fit. One of 400 by 200 in a face of 20 by 20
        // has ratios of 0.05 and 0.1, and at 0.05 it is drawn 20 high and 10 wide.
        draw_thumbnail(&doc, &area, map, std::min(FixRatio(height, doc.height), FixRatio(width, doc.width)));
        free_pic_pixmap(map);
    }
    return pic;
}

void draw_fill_selector(quickdraw_rect_object* area, const Rect&) {
    const Rect& face = area->hit_rect;
    // A clone source that is an open document goes before the pattern selector, which has the same
    // fill kind and is drawn when as_document gives null.
    if (canvas* source = fill_with == kFillCloneSource ? as_document(clone_source) : nullptr)
        CDropDownListControl::DrawCompact(
            area->window(), face, small_picture_of(*source, RectHeightOf(face) - 2, RectWidthOf(face) - 2).get());
    else if (CDropDownListControl* selector = fill_library_selector())
        selector->OnDraw(area->window(), face, true);
    else if (fill_with == kFillColour)
        GetMainColorSelector().OnDraw(area->window(), face);
}

bool fill_selector_hit(quickdraw_rect_object* area, const EventRecord& event) {
    // With a clone source this opens the patterns even while a document's thumbnail is drawn
    // there, which is how one changes from a cloned picture to a pattern.
    if (CDropDownListControl* selector = fill_library_selector()) {
        selector->SelectorMouseDown(global_rect(area->window(), area->hit_rect), event);
        return true;
    }
    return fill_with == kFillColour &&
           GetMainColorSelector().OnHit(area->window(), area->hit_rect, event.where, event.when, event.modifiers);
}

void draw_selection_preview(quickdraw_rect_object* area, const Rect&) {
    // The list may not exist, or have no icon to give; then nothing is drawn.
    const CListBuddy* list = find_list_buddy(UpdateCategory::SelectionList);
    if (const Handle icon = list ? list->GetSelectedIcon() : nullptr) draw_pic(icon, area->hit_rect);
}

void show_settings() {
    // The mode is set to the value it has already, for what the setter does besides storing it.
    SetSelectionMode(GetSelectionMode());
    update_wand_info();
    init_bucket_palette();
}

} // namespace

void add_selection_controls(ControlTables& t) {
    t.choice("Set Selection Tool", choose_selection_tool);
    // The mode of the selection tools is passed on to the wand as well. The control below sets the
    // wand's mode alone.
    t.choice("Set Selection Mode", [](int16_t mode) { SetSelectionMode(mode), SetWandSelectionMode(mode); });
    t.choice("Set Wand Selection Mode", SetWandSelectionMode);
    t.choice("Set Mask Mode", frisket_draw_select);
    t.button("Reset Selection Tool", reset_selection_tool);
    t.documentButton("Edit Rectangular Selection", edit_rectangular_selection);
    t.documentButton("Clear Path", frisket_clear_btn_proc);

    t.fixed("Set Wand Tolerance", set_wand_tolerance);
    t.fixed("Set Wand Color Feather", set_wand_color_feather);
    // The slider gets the address of the wand's own field and so works on the live value, not on a
    // copy.
    t.slider("Set Wand Tolerance", update_wand_info, [](slider* s) { s->value = &wand.tolerance; });
    t.slider("Set Wand Color Feather", update_wand_info, [](slider* s) { s->value = &wand.feather; });
    t.onOff("Toggle Wand Antialias", set_wand_antialias);
    t.onOff("Toggle Wand Contiguous", set_wand_contiguous);
    t.button("Reset Magic Wand", reset_magic_wand);

    t.fixed("Set Bucket Tolerance", set_bucket_tolerance);
    t.fixed("Set Bucket Color Feather", set_bucket_color_feather);
    t.onOff("Toggle Bucket Antialias", toggle_bucket_antialias);
    t.choice("Set What To Fill", external_set_what_to_fill);
    t.choice("Set Fill With", external_set_fill_with);
    t.button("Reset Paint Bucket", reset_paint_bucket);
    t.draw("Fill Selector", draw_fill_selector);
    t.areaHit("Fill Selector", fill_selector_hit);

    // The name has to be the same as the one given to add_list_scroll_rows, which ties the
    // scrolling to this list.
    t.buddy("Selection List", [](quickdraw_rect_object*) { return std::make_unique<CSelectionBuddy>(); });
    add_list_scroll_rows(t, "Selection List");
    t.draw("Current Selection", draw_selection_preview);
    t.documentButton("Make Selection", save_frisket);
    t.atStart(show_settings);
    t.atStart([] {
        if (CListBuddy* list = find_list_buddy(UpdateCategory::SelectionList)) list->OnChange(); // names the chosen one
    });
}
