/*
 * Builds the menus at the start, carries out what is chosen from them and keeps their items
 * enabled or grey. load_menus has to run first, since it fills the global menu handles and the
 * first item numbers that the rest relies on. A choice goes to do_menu, which tries the menu
 * table, then the item's command and last the menus that have neither. For updates, menu_update
 * refreshes the bar as a whole and UpdateMenuRef one menu. Both heed in_modal_menu_state, which
 * modal_menu_state switches as dialogs open and close.
 */
#include "Source/Shell/MenuBar.h"

#include "Platform/Basics/Resources.h"
#include "Platform/Basics/Text.h"
#include "Platform/Host/Host.h"
#include "Source/Colour/ColourManagement.h"
#include "Source/Dialogs/LengthUnits.h"
#include "Source/Document/Picture.h"
#include "Source/Document/PictureCreation.h"
#include "Source/DocumentView/EditArea.h"
#include "Source/DocumentView/Zoom.h"
#include "Source/Framework/ItemFactory.h"
#include "Source/Palettes/PaletteWindows.h"
#include "Source/Palettes/UpdateCategories.h"
#include "Source/PluginHost/PluginHost.h"
#include "Source/Program/Commands/CommandTable.h"
#include "Source/Program/Commands/FunctionKeys.h"
#include "Source/Program/Commands/LastEffect.h"
#include "Source/Program/Commands/MenuCategories.h"
#include "Source/Program/Commands/MenuTable.h"
#include "Source/Program/Commands/Shortcuts.h"
#include "Source/Program/SharedMenus.h"
#include "Source/Program/WindowObjects.h"
#include "Source/Scripting/LibraryDialog.h"
#include "Source/Scripting/Playback.h"
#include "Source/Shapes/ShapeTools.h"
#include "Source/Shell/DocumentMenus.h"
#include "Source/Shell/EventLoop.h"
#include "Source/Shell/Failures.h"
#include "Source/Shell/RecentDocuments.h"
#include "Source/Shell/Welcome/Help.h"
#include "Source/Shell/Welcome/WelcomeDialog.h"
#include "Source/VuvudAzo/BLMenus.h"
#include "Source/Workspaces/WorkspaceManager.h"
#include "Source/autopainting/Underpainting.h"
#include "Source/strokes/SavedStrokes.h"

#include <algorithm>

MenuRef apple_menu, file_menu, help_menu;
MenuRef interface_palettes_menu, palette_layout_menu;
// Where the variable part of a menu begins: items from this number on stand for windows, palettes
// or layouts. Set in load_menus, once the fixed items are in place.
int16_t first_window_on_menu, first_cust_pal_menu_id, first_pal_layout_menu_id;
MenuRef hGradSelectorMenu, hPaperSelectorMenu, hPatternSelectorMenu, hWeaveSelectorMenu, hLookSelectorMenu,
    hNozzleSelectorMenu, hScriptSelectorMenu, hVariantSelectorMenu, hBrushSimpleSelectorMenu, hColorSelectorMenu;
MenuID MenuIDPFloaters = -1;
bool in_modal_menu_state = false;

namespace {

// These are keys into the menu table, to be compared as whole strings. Menus are found by them and
// not by number or title.
const std::string kPaletteBar = "88E1D17F-FB79-4A34-B8AE-11021CE5D72C";
const std::string kFileMenu = "3304F01A-927A-47F4-9B44-4562F06AE19C";
const std::string kViewMenu = "7CEF0F41-1A95-42E7-9477-19D2BF07D792";
const std::string kPalettesMenu = "1D1B4EED-A9E9-4280-8C28-E4F679DA2757";
const std::string kWorkspaceMenu = "DF3D8530-98ED-4293-85C2-6054D837ABD8";
const std::string kPaletteLayoutMenu = "BD11FAEC-656D-4EA1-8572-67E784D3A4AC";

constexpr MenuID kApplicationMenuID = 1;
constexpr MenuID kScriptMenuID = 133;
constexpr uint32_t kBrushTrackingPrefs = 36;

// Menus beside selectors and in cards, from the resource file. Those with named functions go into the menu table, the
// others' items are understood by whoever shows them.
struct ResourceMenu {
    MenuID id;
    // Decides whether the menu's items are entered in the menu table by parse_a_menu.
    bool named;
    // Null for menus that are needed only through the menu table.
    MenuRef* shown_by_others = nullptr;
};
constexpr ResourceMenu resource_menus[] = {
    {28, true, &hGradSelectorMenu},
    {29, true, &hPaperSelectorMenu},
    {30, true, &hPatternSelectorMenu},
    {33, true, &hWeaveSelectorMenu},
    {25, true, &hLookSelectorMenu},
    {31, true, &hNozzleSelectorMenu},
    {165, true, &hScriptSelectorMenu},
    {26, false, &hVariantSelectorMenu},
    {34, true, &hBrushSimpleSelectorMenu},
    {36, true, &hColorSelectorMenu},
    {212, true}, // of the layers' relief
    {213, true}, // of the colours of automatic painting
};

void load_resource_menus() {
    for (const ResourceMenu& m : resource_menus) {
        const MenuRef menu = GetMenu(m.id);
        if (m.named) parse_a_menu(menu);
        if (m.shown_by_others) *m.shown_by_others = menu;
    }
}

// Links the position in the help menu to the number of the text, as empty texts are skipped. If
// only 2, 3, 5 and 8 have one, the second item added stands for entry 3.
std::vector<int16_t> help_entries; // of the items that the program has in the help menu
uint16_t first_help_item = 1;

void load_help_menu() {
    for (int16_t entry = 1; entry <= 9; ++entry) {
        Str255 text = {};
        GetIndString(text, 600, entry);
        if (!text[0]) continue;
        // The system's help menu is fetched only when the first text is found. On failure nothing
        // has been added, and the list stays empty.
        if (help_entries.empty() && HMGetHelpMenu(&help_menu, &first_help_item) != noErr) return;
        AppendMenu(help_menu, text);
        help_entries.push_back(entry);
    }
}

// The menu file's item for the preferences stands third, before what the resource has.
void finish_application_menu() {
    const MENU_INFO source = GetMenuInfo(kApplicationItems);
    // The third item is copied below, so a shorter menu is left alone, and so is a missing one.
    if (!apple_menu || !source.menu || CountMenuItems(source.menu) < 3) return;
    // Makes room behind the second item. The blank text is only a placeholder that the copy
    // overwrites, and the former third item moves to fourth place, where it gets its command.
    InsertMenuItem(apple_menu, PStr(" "), 2);
    CopyMenuItemData(source.menu, 3, apple_menu, 3);
    SetMenuItemGuid(apple_menu, 4, get_guid(kBrushTrackingPrefs));
}

int16_t item_count(MenuRef menu) { return menu ? static_cast<int16_t>(CountMenuItems(menu)) : int16_t{0}; }

// Goes from the last item to the first, because a deletion moves up those behind it. A null menu
// counts no items and is passed over.
void leave_out(MenuRef menu, std::initializer_list<std::string_view> commands) {
    for (int16_t item = item_count(menu); item > 0; --item)
        if (const std::string* guid = GetMenuItemGuid(menu, item); guid && std::ranges::count(commands, *guid))
            DeleteMenuItem(menu, item);
}

void leave_out_camera() {
    leave_out(file_menu, {"A58BDC34-0454-5659-BC82-824A43666348", "58C6B6FD-362F-5C4F-BCDE-BBB3D14B73FA"});
}

// --- Choices of menus without commands

void zoom_by(Fixed numerator, Fixed denominator) {
    UmbrEditArea* area = UmbrEditArea::GetCurrent();
    if (!area) return;
    // Zoom is a fixed-point number with 16 bits of fraction, so 65536 is 100 percent. The limits
    // are 1600 and about 1 percent.
    constexpr int64_t kLargest = 16 << 16;
    constexpr int64_t kSmallest = 65536 / 100;
    const int64_t zoom = area->GetCanvas()->zoom;
    const bool larger = numerator > denominator;
    // At the limit nothing is done, so the window isn't drawn again for the same zoom.
    if (larger ? zoom >= kLargest : zoom <= kSmallest) return;
    // From 65536, 10/9 gives 72817 and 9/10 leads back to 65535, as the division drops the rest. A
    // zoom of 1000000 would become 1111111 and is held at 1048576.
    zoom_window(static_cast<Fixed>(std::clamp(zoom * numerator / denominator, kSmallest, kLargest)), area, nullptr);
}

void choose_help(int16_t item) {
    // Items that the system has put before the program's own give a negative index and are
    // ignored.
    const int index = item - first_help_item;
    if (index < 0 || static_cast<size_t>(index) >= help_entries.size()) return;
    // Numbers of the texts in the resource, not positions in the menu.
    enum : int16_t { kVideos = 2, kGuidebook = 3, kManual = 5, kWelcomeScreen = 8 };
    switch (help_entries[index]) {
    case kVideos:
        do_video_browser("");
        break;
    case kGuidebook:
        open_guidebook();
        break;
    case kManual:
        do_html_help(HelpPage::manual);
        break;
    case kWelcomeScreen:
        do_welcome_screen(0, true);
        break;
    default:
        break;
    }
}

// Takes the choices that have neither an entry in the menu table nor a command. Unknown menus and
// items do nothing.
void choose_other(MenuID id, int16_t item) {
    if (id == kApplicationMenuID) {
        if (item == 1) do_welcome_screen(1, true);
    } else if (id == kScriptMenuID) {
        if (item == 1) execute_recording();
        // Two items enlarge; only the fourth makes smaller.
        if (item == 2 || item == 3) zoom_by(10, 9);
        if (item == 4) zoom_by(9, 10);
    } else if (help_menu && id == GetMenuID(help_menu)) {
        choose_help(item);
    } else if (id == GetMenuInfo(kStrokesMenu).id) {
        open_stroke_resource(item, true);
    } else if (id == GetMenuInfo(kTemplatesMenu).id) {
        open_template_file_from_menu(item);
    }
}

} // namespace

void load_menus() {
    // The table comes first, since the resource menus and containers that follow are entered in
    // it.
    init_menu_table();
    apple_menu = GetMenu(kApplicationMenuID);
    if (apple_menu) InsertMenu(apple_menu, 0);
    load_resource_menus();
    InsertContainer(kMainBar, true, false);
    InsertContainer(kPaletteBar, false, false);
    // The brush creator has shortcuts of its own. Its table is in force only while its bar is
    // inserted; without the switch back, later shortcuts would land there too.
    CSCKManager::SwitchTable(kBrushCreatorKeys);
    InsertContainer(kBrushCreatorBar, true, true);
    CSCKManager::SwitchTable(kMainKeys);
    load_help_menu();
    fill_unit_menus();
    init_stroke_menu();
    finish_application_menu();
    before_install_plugins();
    install_plugins();
    after_install_plugins();

    // Has to be set before the camera's items can be left out, as leave_out_camera works on this
    // handle.
    file_menu = GetMenuInfo(kFileMenu).menu;
    if (!CurrentHost().HasCamera()) leave_out_camera();
    offer_managed_display();
    add_recent_documents_list_to_menu();
    // One item stays free between the fixed ones and the windows: after 10 fixed items the first
    // window is number 12.
    first_window_on_menu = static_cast<int16_t>(item_count(GetMenuInfo(kWindowMenu).menu) + 2);
    interface_palettes_menu = GetMenuInfo(kPalettesMenu).menu;
    first_cust_pal_menu_id = static_cast<int16_t>(item_count(interface_palettes_menu) + 2);
    CWorkspaceManager::Initialize(GetMenuInfo(kWorkspaceMenu).menu);
    palette_layout_menu = GetMenuInfo(kPaletteLayoutMenu).menu;
    // Here the layouts follow directly, without a free item between.
    first_pal_layout_menu_id = static_cast<int16_t>(item_count(palette_layout_menu) + 1);
    DrawMenuBar();
}

void offer_managed_display() {
    const std::string command = "0E1F4CE7-0C35-5447-B0D7-4AE619FCCF7C";
    const MenuRef menu = GetMenuInfo(kViewMenu).menu;
    // Taken out first, so that repeated calls neither double the item nor leave it behind when the
    // preview is no longer available.
    leave_out(menu, {command});
    if (!menu || !GetUmbraneCMM()->IsPreviewAvailable()) return;
    Str255 title;
    get_command_title(command, title);
    const int16_t item = AppendMenuItemText(menu, title);
    // The item is only a title until it has its command; the shortcut is then looked up by that
    // command.
    SetMenuItemGuid(menu, item, command);
    update_menu_sck(menu, item, command);
}

// The upper half of the choice is the menu and the lower half the item: 0x00850002 is item 2 of
// menu 133.
void do_menu(int32_t choice, int16_t modifiers, palette_obj* control) {
    const auto id = static_cast<MenuID>(choice >> 16);
    const auto item = static_cast<int16_t>(choice);
    HiliteMenu(0);
    // While a menu item is being picked for a function key, the choice is handed over for that and
    // not carried out.
    if (tearing_off_menu) return set_new_fkey_mitem(id, item);
    // A menu in the table takes all of its choices. Only for others is the item's own command
    // looked for, and choose_other comes last.
    if (menu_table_item* entry = get_menu_table_item(id)) {
        execute_menu_command(*entry, item, modifiers, control);
    } else {
        const MenuRef menu = GetMenuHandle(id);
        if (const std::string* guid = menu ? GetMenuItemGuid(menu, item) : nullptr) {
            CMDParams params(id, item, true);
            params.keyEvent.modifiers = static_cast<uint16_t>(modifiers);
            execute_command(*guid, params);
        } else {
            choose_other(id, item);
        }
    }
    // Commands may ask for a new menu bar while they run. It is drawn once, after they have
    // finished, and the flag is cleared before that.
    if (need_DrawMenuBar) {
        need_DrawMenuBar = false;
        DrawMenuBar();
    }
    resume_mem_with_mainbuf();
}

namespace {

// Whether a menu holds anything to choose.
bool leads_somewhere(MenuRef menu) {
    // Searches submenus as well, so a menu that holds only separators and empty submenus counts as
    // empty. A null menu has no items and leads nowhere.
    for (int16_t item = 1; item <= item_count(menu); ++item) {
        MenuID submenu = 0;
        Str255 text = {};
        GetMenuItemText(menu, item, text);
        const bool opens = GetMenuItemHierarchicalID(menu, item, &submenu) == noErr && submenu;
        // An item that opens a submenu is judged by what is in there, whatever its own text says.
        if (opens ? leads_somewhere(GetMenuHandle(submenu)) : TextOf(text) != "-") return true;
    }
    return false;
}

} // namespace

OSStatus UpdateMenuRef(MenuRef menu) {
    for (int16_t item = 1; item <= item_count(menu); ++item) {
        MenuID submenu = 0;
        // An item whose submenu is empty turns grey. During a dialog this is left out, or items
        // that were switched off for it would come back.
        if (GetMenuItemHierarchicalID(menu, item, &submenu) == noErr && submenu && !in_modal_menu_state)
            leads_somewhere(GetMenuHandle(submenu)) ? EnableMenuItem(menu, item) : DisableMenuItem(menu, item);
        const std::string* guid = GetMenuItemGuid(menu, item);
        if (!guid) continue;
        // Any command can be put on a function key, even one that can't be carried out now.
        if (tearing_off_menu)
            EnableMenuItem(menu, item);
        else
            update_command({true, GetMenuID(menu), item, guid});
    }
    // Tells the system that the event isn't used up, so its own handling of the menu still
    // follows.
    return eventNotHandledErr;
}

void menu_update() {
    // In these states the menus are either not looked at or kept in a special condition that an
    // update would undo.
    if (full_playback || in_modal_menu_state || customizing_keys || tearing_off_menu) return;
    complete_menu_update();
    disable_enable_menu_item_smart("Last Effect", is_command_enabled(last_effect()));
    disable_enable_menu_item_smart("2nd Last Effect", is_command_enabled(second_last_effect()));
    update_custom_palettes();
    // The scratch pad of the brush creator is left out, so it shows no mark of unsaved changes.
    if (const UmbrEditArea* area = UmbrEditArea::GetCurrent(); area && !is_brush_lab_window(area->GetWindow()))
        UpdateWindowModification(area->GetWindow(), area->GetCanvas()->dirty);
}

// The two categories have to be marked before menu_update, which then brings them up to date along
// with the rest.
void update_last_commands() {
    update_menu_category(MenuFact::LastEffect, true);
    update_menu_category(MenuFact::SecondLastEffect, true);
    menu_update();
}

void UpdateWindowModification(WindowRef window, bool modified) {
    if (IsWindowModified(window) != modified) SetWindowModified(window, modified);
}

// Brings menus, palettes and layouts in line with in_modal_menu_state, which the caller has set
// already. It works from the state alone, so it can simply be run again.
static void show_modal_state() {
    if (in_modal_menu_state) {
        end_command_controls(); // the key that opened the dialog may still be down
        disable_enable_all_menu_items(false);
        // The application menu is not covered by the containers below, so its items are switched
        // off one by one, as far as they exist.
        for (const MenuItemIndex item : {1, 3, 4})
            if (item <= item_count(apple_menu)) DisableMenuItem(apple_menu, item);
    }
    // Item 0 stands for the menu as a whole.
    if (help_menu) in_modal_menu_state ? DisableMenuItem(help_menu, 0) : EnableMenuItem(help_menu, 0);
    UpdateContainer(kMainBar, !in_modal_menu_state);
    UpdateContainer(kPaletteBar, !in_modal_menu_state);
    namespace Messages = Tessary::Umbrane::Framework::Messages;
    NotifyLayouts(in_modal_menu_state ? Messages::kShowModalDialog : Messages::kCloseModalDialog);
    // Only one of them fits: menu_update returns at once while a dialog is open, so the custom
    // palettes are updated directly.
    in_modal_menu_state ? update_custom_palettes() : menu_update();
    UpdateUnderpaintingControls();
    DrawMenuBar();
}

void modal_menu_state(bool on) {
    static int dialogs = 0;              // one may open another
    if (on) deactivate_obj_with_focus(); // the keys are for the dialog
    // With two dialogs open, closing the inner one leaves 1 and the menus stay grey. A close
    // without an open is held at 0, so it can't swallow the next open.
    dialogs = std::max(0, dialogs + (on ? 1 : -1));
    if (in_modal_menu_state == (dialogs > 0)) return;
    // Has to be set before show_modal_state, which reads it.
    in_modal_menu_state = dialogs > 0;
    // A failed command ends its dialog in passing, and must not fail anew. Without a second try the menus stayed grey.
    if (failure_of(show_modal_state)) failure_of(show_modal_state);
}
