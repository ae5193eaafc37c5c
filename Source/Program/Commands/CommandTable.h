// Every command of the menus and shortcuts: what it runs, when it may run, and its title. The rows stand in
// Commands.tsv, the menus that show them in Menus.txt.
#pragma once

#include "Platform/Menus/Menus.h"
#include "Source/Shell/EventLoop.h"

#include <span>
#include <string>

// How a command was called. Menu and item are 0 when it did not come from a menu.
struct CMDParams {
    bool mayRun;
    int16_t menuID;
    int16_t menuItem;
    KeyEvent keyEvent;

    CMDParams(int16_t menuID, int16_t menuItem, bool mayRun) : mayRun(mayRun), menuID(menuID), menuItem(menuItem) {}
};

// The menu item that is to be brought up to date for a command.
struct CMDUpdateParams {
    bool updateItem;
    int16_t menuID;
    int16_t menuItem;
    const std::string* guid;
};

inline constexpr uint32_t kNoCommandNumber = 7777;

struct UIITEM_DATA {
    const char* guid;
    uint32_t id; // the number that palettes and older menus know the command by, or kNoCommandNumber
    void (*execute)(const CMDParams&);
    const char* rule; // the name of its rule in CommandUpdates
};

// Titles of commands and of menus, each an entry of a string list of the application's resource file.
struct UIITEM_RESOURCE_DATA {
    const char* guid;
    uint32_t stringListID;
    uint32_t index;
};

std::span<const UIITEM_DATA> CommandRows();
std::span<const UIITEM_RESOURCE_DATA> TitleRows();

// Runs a command if its menu item would be enabled. Unknown GUIDs do nothing; they are compared byte for byte.
void execute_command(const std::string& guid, const CMDParams& params);
// Runs the first row with that number, whatever its item's state.
void execute_command(uint32_t id, const CMDParams& params);

// Commands that no loaded menu bar declares count as enabled.
bool is_command_enabled(const std::string& guid);
// What its menu item says now: the check mark, and the text where that changes, in Mac Roman.
struct CommandLook {
    bool enabled = true, checked = false;
    std::string text;
};
CommandLook look_of_command(const std::string& guid);
// Why its menu item can't be chosen now, in UTF-8; empty when it can.
std::string reason_against_command(const std::string& guid);
// For a command whose key or own button was pressed; when it can't run, that is explained beside the pointer.
bool can_run_by_hand(const std::string& guid);
bool CanExecute(const UIITEM_DATA& row);

// Enables, marks and titles a menu item as its command stands now.
void update_command(const CMDUpdateParams& params);

// The first row with that number; empty when there is none.
std::string get_guid(uint32_t id);
// Null for an unknown GUID.
void (*get_handler(const std::string& guid))(const CMDParams&);
const UIITEM_RESOURCE_DATA* GetUIItemResource(const std::string& guid);
// The title itself; "Bad Resource" for a GUID without one. Makes the application's resource file current meanwhile.
void get_command_title(const std::string& guid, unsigned char* title);

// Shows the shortcut of a command on a menu item.
void update_menu_sck(MenuRef menu, int16_t item, const std::string& guid);
void SetMenuCmdGlyph(MenuRef menu, int16_t item, uint32_t key);
