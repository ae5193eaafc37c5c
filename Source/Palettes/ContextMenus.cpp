/*
 * Opens the context menu of a tool over a document and carries out the item that is picked.
 * DoSelect finds the tool's row in kMenus, loads the menu resource, lets the row's prepare
 * function adapt it, shows it, and hands the item number to the row's choose function. The two
 * functions of a row must therefore agree on the numbering. The layer menu also shares
 * layers_offered between them, which is filled before the menu shows and read after it.
 */
#include "Source/Palettes/ContextMenus.h"

#include "Platform/Basics/Resources.h"
#include "Platform/Basics/Text.h"
#include "Platform/Events/EventQueue.h"
#include "Platform/Menus/Menus.h"
#include "Source/BrushLibrary/BrushSelectors.h"
#include "Source/BrushLibrary/VariantEditing.h"
#include "Source/BrushLibrary/VariantSelection.h"
#include "Source/CanvasOps/Crop.h"
#include "Source/CanvasOps/Layers/LayerMoveTokens.h"
#include "Source/CanvasOps/SavedStateGuard.h"
#include "Source/Core/ResourceHelpers.h"
#include "Source/Dialogs/Alerts.h"
#include "Source/Dialogs/Cursors.h"
#include "Source/Document/LayerTree.h"
#include "Source/Document/Picture.h"
#include "Source/DocumentView/DocEvent.h"
#include "Source/DocumentView/Overlays/GoldenGrid.h"
#include "Source/DocumentView/Overlays/LayoutGrid.h"
#include "Source/DocumentView/Tools/Tool.h"
#include "Source/DocumentView/Zoom.h"
#include "Source/Program/Commands/CommandTable.h"
#include "Source/Program/Preferences.h"
#include "Source/Selections/Fill/PaintBucket.h"
#include "Source/Selections/FloatAndDrop.h"
#include "Source/Selections/FloaterPicking.h"
#include "Source/Selections/SelectionCommands.h"
#include "Source/Selections/SelectionState.h"
#include "Source/Selections/SelectionTools.h"
#include "Source/brushcontrols/SizeOpacityGrain.h"

#include <numbers>

namespace {

// --- Views

void show_actual_size(const DocEvent& e) {
    if (e.canvas->zoom != kFixedOne) zoom_window(kFixedOne, e.area, nullptr);
}

void choose_view(const DocEvent& e, int item) {
    switch (item) {
    case 1:
        return center_window(*e.area);
    case 2:
        return zoom_to_fit(true, e.area);
    case 3:
        show_actual_size(e);
        return center_window(*e.area);
    }
}

// The first two items zoom; those after them are the items of choose_view moved by two, so item 3
// centres the window as its item 1 does.
void choose_zoom(const DocEvent& e, int item) { item <= 2 ? mag_tool_hit(e, item == 1) : choose_view(e, item - 2); }

// The next quarter turn in one direction; a page that lies straight turns by a whole one.
double next_quarter(double angle, bool forward) {
    constexpr double kQuarter = std::numbers::pi / 2, kMargin = 0.01;
    const double quarters = std::remainder(angle, 4 * kQuarter) / kQuarter;
    // The margin counts an angle within a hundredth of a quarter as lying on it, so rounding can't
    // cause a tiny turn. At 0.995 quarters, forward gives floor(1.005) + 1 = 2 and not 1. From
    // 0.64 quarters, forward leads to 1 and backward to 0.
    return kQuarter * (forward ? std::floor(quarters + kMargin) + 1 : std::ceil(quarters - kMargin) - 1);
}

void prepare_rotation(MenuRef menu, const DocEvent& e) {
    if (e.canvas->angle == 0) DisableMenuItem(menu, 1);
}
void choose_rotation(const DocEvent& e, int item) {
    // The canvas keeps its angle as a fixed-point number, while next_quarter reckons in radians.
    const double angle = e.canvas->angle / double{kFixedOne};
    rotate_page(*e.area, item == 1 ? 0 : next_quarter(angle, item == 3));
}

// --- Grids: one item, which shows or hides

void name_grid_item(MenuRef menu, bool shown) {
    constexpr int16_t kShowGrid = 153, kHideGrid = 154;
    Str255 text = {};
    // The item names what a click will do, so a grid that is shown gets the text for hiding.
    GetIndString(text, kTextList, shown ? kHideGrid : kShowGrid);
    SetMenuItemText(menu, 1, text);
}
void prepare_golden_grid(MenuRef menu, const DocEvent& e) { name_grid_item(menu, e.canvas->golden_grid.on); }
void prepare_layout_grid(MenuRef menu, const DocEvent& e) { name_grid_item(menu, e.canvas->layout_grid.on); }
void choose_golden_grid(const DocEvent&, int) { toggle_enable_golden_grid(); }
void choose_layout_grid(const DocEvent&, int) { toggle_enable_layout_grid(); }

// --- Brushes: larger, smaller, restore, and the variants of the category

enum BrushItem { kLarger = 1, kSmaller = 2, kRestore = 4, kFirstVariant = 6 };

void list_variants(MenuRef menu, const DocEvent&) {
    const CVariantSelector& variants = *CVariantSelector::getInstance();
    // Must come before the loop: the variants take over the places from item 6 on. Cell 0 becomes
    // item 6 and cell 2 item 8, and choose_brush subtracts kFirstVariant to get the cell back.
    DeleteMenuItems(menu, kFirstVariant, 2);
    for (int i = 0; i < variants.GetCellCount(); ++i) {
        const int16_t item = AppendMenuItemText(menu, PStr(variants.GetDisplayName(i)));
        CheckMenuItem(menu, item, variants.GetKey(i) == CurrentBrushSelection::getVariantKey());
        if (!is_variant_usable(i)) DisableMenuItem(menu, static_cast<MenuItemIndex>(item));
    }
}
// Begins one item earlier than list_variants does, so items 5 to 7 go and the restore item keeps
// its number.
void leave_variants_out(MenuRef menu, const DocEvent&) { DeleteMenuItems(menu, kFirstVariant - 1, 3); }

void choose_brush(const DocEvent&, int item) {
    auto& tool = *Tessary::Umbrane::Tools::CToolSelector::GetCurrentTool();
    if (item == kLarger || item == kSmaller)
        change_brush_size(item == kLarger ? prefs.brush_size_step : -prefs.brush_size_step);
    else if (item == kRestore) // the brush in hand
        tool.IsSubstitutedBrushTool() ? tool.ResetTool() : remove_user_variant(false);
    else if (item >= kFirstVariant)
        set_brush_variant(item - kFirstVariant);
}

// --- Selections and fills

constexpr int16_t kNoSelectionMenu = 1509, kSelectionMenu = 1510;

void choose_selection(const DocEvent& e, int item) {
    // Without a selection DoSelect has shown the other menu, where whichever item is picked
    // selects all. The numbers below hold just for the menu with a selection.
    if (!is_selection(e.canvas, nullptr))
        do_selection_all(false);
    else if (item == 1)
        select_nothing(e.canvas);
    else if (item == 2)
        invert_selection(true);
    else
        new_layer_via(e, item == 3);
}

// As the Select menu does, which also knows what no piece can be made of.
void name_pieces(MenuRef menu, const DocEvent& e) {
    constexpr uint32_t kCutToNewLayer = 138; // the command's number
    // The menu for no selection has other items, so 3 and 4 must not be touched there.
    if (!is_selection(e.canvas, nullptr)) return;
    const bool possible = is_command_enabled(get_guid(kCutToNewLayer));
    for (const auto& [item, title] : {std::pair{3, kCopyToPieceTitle}, {4, kCutToPieceTitle}}) {
        if (makes_a_piece()) SetMenuItemText(menu, item, PStr(IndexedString(kTextList, title)));
        if (!possible) DisableMenuItem(menu, item);
    }
}

void choose_fill(const DocEvent&, int item) { external_set_fill_with(static_cast<int16_t>(item - 1)); }

// The item that is chosen, or 0. The menu goes: the next one begins from the resource again.
int pop_up(MenuRef menu, Point global) {
    // The menu has to be in the menu list before PopUpMenuSelect can track it, and is taken out of
    // the list again before it is disposed of.
    InsertMenu(menu, kInsertHierarchicalMenu);
    set_arrow_cursor();
    // The result holds the menu's number in its high word and the item in its low one: 0x05E00002
    // is item 2 of menu 1504. The call takes the vertical coordinate first.
    const int item = PopUpMenuSelect(menu, global.v, global.h, 1) & 0xFFFF;
    DeleteMenu(GetMenuID(menu));
    DisposeMenu(menu);
    return item;
}

// --- Layers

void choose_crop(const DocEvent& e, int item) { item == 1 ? crop(e.canvas) : crop_tool_cancel(e.canvas); }

// Item n of the menu stands for entry n - 1. The pointers are borrowed from the document and are
// meant for the one menu that list_layers has just filled.
std::vector<cruiser*> layers_offered; // above the canvas

void list_layers(MenuRef menu, const DocEvent& e) {
    DeleteMenuItems(menu, 1, 1);
    append_menu_with_floaters(layers_offered = floaters_at(e), menu);
}
void choose_layer(const DocEvent& e, int item) {
    const SavedStateGuard guard(e.canvas);
    // With three layers offered, item 4 is the canvas. This test also keeps the index below within
    // the list.
    if (item > std::ssize(layers_offered)) return activate_canvas(e.canvas);
    cruiser* chosen = layers_offered[item - 1];
    const bool is_alone = chosen == e.canvas->current_layer && selected_layers(e.canvas).size() < 2;
    // Nothing is left to do when the layer is already the sole one selected. A layer that no
    // enclosing group is found for is not touched either.
    if (is_alone || !real_find_enclosing_group(e.canvas, chosen)) return;
    // Climbs from the layer outwards until the canvas itself is reached, so that closed groups at
    // every level are opened. The exchange opens a group and tells whether it was open before;
    // those that were need no redraw and no record.
    for (cruiser* group = chosen; (group = find_tightest_enclosing_group(e.canvas, group)) != e.canvas;) {
        if (group->kind != CruiserKind::Group || std::exchange(group->open, true)) continue;
        e.canvas->Invalidate(); // a closed one stood for its members, marks and all
        rec_floater_list_attributes(group);
    }
    deselect_floater(e.canvas, false); // and what was chosen with it
    select_floater(e.canvas, chosen, {.show_tool_state = true, .record = true});
}

// --- By tool

struct ToolMenu {
    int16_t tool;
    int16_t menu;
    void (*choose)(const DocEvent& e, int item);
    void (*prepare)(MenuRef menu, const DocEvent& e) = nullptr;
};
// Tools may share a menu resource and still differ in how it is prepared, as the brush and the
// eraser do with 1504. A row without a prepare function shows its resource unchanged.
constexpr ToolMenu kMenus[] = {
    {ToolNumber::Brush, 1504, choose_brush, list_variants},
    {ToolNumber::Cloner, 1504, choose_brush, list_variants},
    {ToolNumber::Dodge, 1504, choose_brush, leave_variants_out},
    {ToolNumber::Burn, 1504, choose_brush, leave_variants_out},
    {ToolNumber::RubberStamp, 1504, choose_brush, leave_variants_out},
    {ToolNumber::Eraser, 1504, choose_brush, leave_variants_out},
    {ToolNumber::RectSelection, kSelectionMenu, choose_selection, name_pieces},
    {ToolNumber::OvalSelection, kSelectionMenu, choose_selection, name_pieces},
    {ToolNumber::Lasso, kSelectionMenu, choose_selection, name_pieces},
    {ToolNumber::MagicWand, kSelectionMenu, choose_selection, name_pieces},
    {ToolNumber::PathAdjuster, kSelectionMenu, choose_selection, name_pieces},
    {ToolNumber::Fill, 1505, choose_fill},
    {ToolNumber::Crop, 1503, choose_crop},
    {ToolNumber::LayerAdjuster, 1511, choose_layer, list_layers},
    {ToolNumber::Magnifier, 1500, choose_zoom},
    {ToolNumber::Hand, 1501, choose_view},
    {ToolNumber::Dropper, 1506, choose_view},
    {ToolNumber::RotatePage, 1502, choose_rotation, prepare_rotation},
    {ToolNumber::GoldenGrid, 1519, choose_golden_grid, prepare_golden_grid},
    {ToolNumber::LayoutGrid, 1520, choose_layout_grid, prepare_layout_grid},
};

} // namespace

void no_context_menu() {
    constexpr int16_t kNoContextMenu = 632;
    caution_alert(kNoContextMenu);
}

void CToolContextMMngr::DoSelect(EventRecord* event, int16_t tool) {
    const auto kind = std::ranges::find(kMenus, tool, &ToolMenu::tool);
    const DocEvent e(*event, true, true);
    if (kind == std::end(kMenus) || !e.IsValid()) return;
    // The table names just the menu for an existing selection; the swap is made here, before
    // prepare sees the menu.
    const MenuRef menu =
        GetMenu(kind->menu == kSelectionMenu && !is_selection(e.canvas, nullptr) ? kNoSelectionMenu : kind->menu);
    if (!menu) return no_context_menu();
    if (kind->prepare) kind->prepare(menu, e);
    // Zero means that the menu was closed without a choice. By now the menu is disposed of, so
    // choose functions get the item number alone.
    if (const int item = pop_up(menu, e.globalPoint)) kind->choose(e, item);
}
