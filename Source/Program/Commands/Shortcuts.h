// The workspace's menu and shortcut file: the keys of commands, and the menus built from its bars.
//
// A shortcut code holds the character in bits 0 to 7, the key's own code above it for keys without a printable
// character, and the modifiers of an event moved up by 16.
#pragma once

#include "Platform/Menus/Menus.h"
#include "Source/Program/Commands/CommandTable.h"

#include <map>
#include <memory>
#include <set>
#include <string>
#include <string_view>
#include <vector>

inline constexpr uint32_t kShortcutCommand = 0x01000000;
inline constexpr uint32_t kShortcutShift = 0x02000000;
inline constexpr uint32_t kShortcutOption = 0x08000000;
inline constexpr uint32_t kShortcutControl = 0x10000000;

// An item that a bar may show. The GUID comes first: menu items carry a pointer to it.
struct ItemData {
    std::string guid;
    std::string flyoutBarRef; // the bar that the item opens as a menu; empty for a plain command
};

struct BarData {
    std::string guid;
    std::vector<std::string> items;
    std::set<std::string> notCustomizable;
    std::set<std::string> indented;
    std::set<std::string> readOnly;
};

class CSCKManager {
public:
    static CSCKManager& Instance();

    // Reads the workspace's file anew, then the user's own shortcuts. False when the file was missing or damaged; what
    // was read before the damage holds.
    static bool InitSCKHandlers();
    static void FinalizeSCKManager();

    // Which table answers. An unknown name leaves none.
    static void SwitchTable(const std::string& name);

    // What a key runs: null, or the empty string, when it is free.
    static void (*GetHandler(uint32_t code))(const CMDParams&);
    static std::string GetSCKGuid(uint32_t code);
    // The key of a command, 0 without one; of several the smallest.
    static uint32_t GetSCKey(const std::string& guid);

    // Null unless the file declares the item.
    static const ItemData* GetItem(const std::string& guid);
    static const std::vector<std::unique_ptr<BarData>>& GetBarList();

    // Building the lists
    void NewMap(const std::string& name);                    // replaces a table of that name and makes it current
    void AddHandler(uint32_t code, const std::string& guid); // the first command keeps a key
    void AddItem(std::unique_ptr<ItemData> item);
    void AddBar(std::unique_ptr<BarData> bar);
    bool ReadSCKTables(std::string_view xml);

    void SaveFactoryDefault();
    void ReadFromSettings();

    using Table = std::map<uint32_t, std::string>; // the command of each key
    const Table& CurrentTable() const { return *current; }

private:
    static bool ReadSCKTable();

    std::map<std::string, Table> tables;
    Table* current = nullptr;
    std::vector<std::unique_ptr<BarData>> bars;
    std::vector<std::unique_ptr<ItemData>> items;
};

// Keys that are named rather than typed, "VK_F5".
struct VK_INFO {
    uint8_t key;
    uint8_t character;
};
const VK_INFO* FindVKey(std::string_view name);

// --- Menus

struct MENU_INFO {
    MenuRef menu = nullptr;
    MenuID id = 0;
};
// The menu built for an item, or an empty entry.
MENU_INFO GetMenuInfo(const std::string& guid);
void SetMenuInfo(const std::string& guid, const MENU_INFO& info);
// The menu in the corner of a palette, by the palette's number.
MenuRef GetPaletteMenuHandle(int16_t palette);

// Builds a menu for every item of a bar: in the menu bar, or else as submenus and pop-ups. With dontInsert they wait
// for AddMenuBar.
void InsertContainer(const std::string& barGUID, bool inMenuBar, bool dontInsert);
void AddMenuBar(const std::string& barGUID);
void RemoveMenuBar(const std::string& barGUID);
void UpdateContainer(const std::string& barGUID, bool enable);

// The GUID that a menu item carries, or null.
const std::string* GetMenuItemGuid(MenuRef menu, int16_t item);
void SetMenuItemGuid(MenuRef menu, int16_t item, const std::string& guid);
