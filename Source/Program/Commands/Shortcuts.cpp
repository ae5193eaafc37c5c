/*
 * Reads the shortcut tables, command items and command bars from an XML file and answers which
 * command a key stands for, and the reverse. The expat callbacks collect each element in a
 * ReadState and hand it to the manager when it closes. Lookups use the one table that is current,
 * which after reading is the last one in the file. That table is then saved to the settings file
 * as the factory set, and replaced by the set the user has chosen, if there is one.
 * InitSCKHandlers starts all this afresh.
 */
#include "Source/Program/Commands/Shortcuts.h"

#include "Platform/Basics/Resources.h"
#include "Platform/Basics/Text.h"
#include "Source/Core/Qz/File.h"
#include "Source/Core/ResourceHelpers.h"
#include "Source/Program/Preferences.h"
#include "Source/Workspaces/ContentsManager.h"

#include <algorithm>
#include <cstring>
#include <expat.h>

namespace {

// The function keys all share 0x10 as their second number, so only the first tells them apart.
// This is why key_code puts both into the code.
constexpr struct {
    std::string_view name;
    VK_INFO key;
} named_keys[] = {
    {"VK_F1", {0x7A, 0x10}},    {"VK_F2", {0x78, 0x10}},     {"VK_F3", {0x63, 0x10}},     {"VK_F4", {0x76, 0x10}},
    {"VK_F5", {0x60, 0x10}},    {"VK_F6", {0x61, 0x10}},     {"VK_F7", {0x62, 0x10}},     {"VK_F8", {0x64, 0x10}},
    {"VK_F9", {0x65, 0x10}},    {"VK_F10", {0x6D, 0x10}},    {"VK_F11", {0x67, 0x10}},    {"VK_F12", {0x6F, 0x10}},
    {"VK_TAB", {0x30, 0x09}},   {"VK_BACKSPACE", {0x33, 8}}, {"VK_INSERT", {0x72, 0x05}}, {"VK_DELETE", {0x75, 0x7F}},
    {"VK_HOME", {0x73, 0x01}},  {"VK_END", {0x77, 0x04}},    {"VK_PAGEUP", {0x74, 0x0B}}, {"VK_PAGEDOWN", {0x79, 12}},
    {"VK_UP", {0x7E, 0x1E}},    {"VK_DOWN", {0x7D, 0x1F}},   {"VK_LEFT", {0x7B, 0x1C}},   {"VK_RIGHT", {0x7C, 0x1D}},
    {"VK_NUMLOCK", {0x47, 27}}, {"VK_SPACE", {0x31, 0x20}},
};

// What has been read of the element that is open. Elements act on the bar, item or table that was begun last, however
// they are nested.
struct ReadState {
    // Item and bar are owned here until their element ends and are then moved to the manager. That
    // leaves them null, so an item element after a closed bar is not added to it.
    CSCKManager& manager;
    std::unique_ptr<ItemData> item;
    std::unique_ptr<BarData> bar;
    std::string bar_item;
    bool bar_item_wanted = false; // not meant for another system
    bool customizable = true;
    bool indented = false;
    bool read_only = false;
    std::string command; // whose key is being read
    uint32_t code = 0;
    bool in_key = false;
    std::string key_text;
};

const char* attribute(const char** attributes, std::string_view name) {
    // Expat passes names and values in turn, with a null pointer after the last pair.
    for (; *attributes; attributes += 2)
        if (name == attributes[0]) return attributes[1];
    return nullptr;
}
std::string text_of(const char* value) { return value ? value : ""; }
bool is_true(const char* value) { return value && !std::strcmp(value, "true"); }

void begin_element(void* data, const char* name, const char** attributes) {
    auto& state = *static_cast<ReadState*>(data);
    const std::string_view element = name;
    const auto value = [&](std::string_view which) { return attribute(attributes, which); };
    if (element == "table") {
        state.manager.NewMap(text_of(value("tableID")));
    } else if (element == "itemData") {
        state.item = std::make_unique<ItemData>(ItemData{text_of(value("guid")), text_of(value("flyoutBarRef"))});
    } else if (element == "commandBarData") {
        state.bar = std::make_unique<BarData>();
        state.bar->guid = text_of(value("guid"));
    } else if (element == "item") {
        const char* system = value("os");
        state.bar_item = text_of(value("guidRef"));
        // An item without an "os" attribute is meant for all systems.
        state.bar_item_wanted = !system || !std::strcmp(system, "mac");
        // This is the one flag that is true when its attribute is missing; the others have to say
        // "true".
        state.customizable = !value("customizable") || is_true(value("customizable"));
        state.indented = is_true(value("indent"));
        state.read_only = is_true(value("readonly"));
    } else if (element == "keySequence") {
        state.command = text_of(value("itemRef"));
        state.code = 0;
    } else if (element == "key") {
        // Each key starts again from 0, so of several keys in one sequence the last one counts.
        state.code = 0;
        if (is_true(value("cmd"))) state.code |= kShortcutCommand;
        if (is_true(value("shift"))) state.code |= kShortcutShift;
        if (is_true(value("alt"))) state.code |= kShortcutOption;
        if (is_true(value("ctrl"))) state.code |= kShortcutControl;
        state.key_text.clear();
        state.in_key = true;
    }
}

uint32_t key_code(const std::string& text) {
    // A single byte stands for itself, so "s" gives 0x73. Longer text has to be a name from the
    // table; an unknown one gives 0 and leaves only the modifiers in the code.
    if (text.size() == 1) return static_cast<uint8_t>(text[0]);
    const VK_INFO* key = FindVKey(text);
    return key ? key->key << 8 | key->character : 0;
}

void end_element(void* data, const char* name) {
    auto& state = *static_cast<ReadState*>(data);
    const std::string_view element = name;
    if (element == "itemData") {
        state.manager.AddItem(std::move(state.item));
    } else if (element == "commandBarData") {
        state.manager.AddBar(std::move(state.bar));
    } else if (element == "item" && state.bar && state.bar_item_wanted) {
        // Only the bar's item list keeps the order of the file; the sets just mark which of these
        // items have a property.
        state.bar->items.push_back(state.bar_item);
        if (!state.customizable) state.bar->notCustomizable.insert(state.bar_item);
        if (state.indented) state.bar->indented.insert(state.bar_item);
        if (state.read_only) state.bar->readOnly.insert(state.bar_item);
    } else if (element == "key") {
        state.code |= key_code(state.key_text);
        state.in_key = false;
    } else if (element == "keySequence") {
        // The command is entered when the sequence closes, because its code is complete only after
        // the key within it has ended.
        state.manager.AddHandler(state.code, state.command);
    }
}

// The parser may give the text of one key in several pieces.
void add_text(void* data, const char* text, int length) {
    auto& state = *static_cast<ReadState*>(data);
    if (state.in_key) state.key_text.append(text, length);
}

// Holds the one manager, so that it can be thrown away and made anew. Instance fills it whenever
// it is empty.
std::unique_ptr<CSCKManager>& manager() {
    static std::unique_ptr<CSCKManager> instance;
    return instance;
}

// --- The user's own keys. A record is a GUID in 64 bytes, ending in a zero, and the code. The resource manager's
// converters give the numbers of these resources in the machine's own order.

constexpr ResType kFactoryKeys = 'SCKD';
constexpr ResType kUserKeys = 'SCKT';
// Resource 1 of this type holds the ID of the chosen kUserKeys resource, as a 16-bit number.
constexpr ResType kChosenKeys = 'SCKS';
constexpr size_t kGuidSize = 64;
// 68 bytes, so a table of 100 keys takes 6800.
constexpr size_t kKeyRecordSize = kGuidSize + 4;

} // namespace

const VK_INFO* FindVKey(std::string_view name) {
    const auto found = std::ranges::find(named_keys, name, [](const auto& k) { return k.name; });
    return found == std::end(named_keys) ? nullptr : &found->key;
}

CSCKManager& CSCKManager::Instance() {
    if (!manager()) manager() = std::make_unique<CSCKManager>();
    return *manager();
}

// The old manager goes with its tables, items and bars, so pointers from GetItem and the list from
// GetBarList must not be kept across this call.
bool CSCKManager::InitSCKHandlers() {
    manager().reset();
    return ReadSCKTable();
}

void CSCKManager::FinalizeSCKManager() {
    // The current table lies within the tables, so the pointer is dropped before they are. Lookups
    // then find nothing, while items and bars stay.
    Instance().current = nullptr;
    Instance().tables.clear();
}

bool CSCKManager::ReadSCKTable() {
    Str255 name;
    GetIndString(name, 3, 78);
    FSRef ref;
    TQzStringUTF8 path;
    // A workspace may have a file of its own.
    const ContentsManager& contents = *ContentsManager::GetInstance();
    const FSRef workspace = contents.IsInitialized() ? contents.GetFSRef(ContentDomain::User) : FSRef{};
    const bool own = contents.IsInitialized() && FSMakeFSRefChild(&workspace, name, &ref) == noErr;
    if ((!own && !getLocalizedResource(TQzStringUTF8::FromUTF8(UTF8FromPascal(name)), &ref)) ||
        !GetPathFromFSRef(path, &ref, TQzStringUTF8(), false))
        return false;
    TQzCountedPtr<TQzFile> file;
    TQzFile::Create(&file);
    file->SetPermissions(kFileRead);
    uint64_t size = 0;
    // These calls return something other than zero when they fail.
    if (file->SetWithPathName(path, false) || file->Open() || file->GetSize(size)) return false;
    std::string xml(size, 0);
    uint32_t got = 0;
    const bool read = !file->Read(xml.data(), static_cast<uint32_t>(size), &got) && got == size;
    file->Close();
    if (!read) return false;
    // The order matters: the factory set has to be saved before ReadFromSettings puts the user's
    // keys into the same table. Both also run when the XML turns out to be broken, with whatever
    // was read up to there; only the result tells.
    const bool whole = Instance().ReadSCKTables(xml);
    Instance().SaveFactoryDefault();
    Instance().ReadFromSettings();
    return whole;
}

bool CSCKManager::ReadSCKTables(std::string_view xml) {
    // The callbacks get the address of this state, so it has to last until the parser is done.
    ReadState state{*this};
    const std::unique_ptr<XML_ParserStruct, decltype(&XML_ParserFree)> parser(XML_ParserCreate(nullptr),
                                                                              XML_ParserFree);
    XML_SetUserData(parser.get(), &state);
    XML_SetElementHandler(parser.get(), begin_element, end_element);
    XML_SetCharacterDataHandler(parser.get(), add_text);
    // The text is given in one piece and marked as final, so an element left open at its end is an
    // error.
    return XML_Parse(parser.get(), xml.data(), static_cast<int>(xml.size()), true) == XML_STATUS_OK;
}

// A table name that comes up again starts empty, so the later table replaces the earlier one.
void CSCKManager::NewMap(const std::string& name) {
    tables[name].clear();
    current = &tables[name];
}

void CSCKManager::SwitchTable(const std::string& name) {
    CSCKManager& keys = Instance();
    const auto found = keys.tables.find(name);
    // With an unknown name no table is current, and until another switch or NewMap, lookups find
    // nothing and AddHandler adds nothing.
    keys.current = found == keys.tables.end() ? nullptr : &found->second;
}

void CSCKManager::AddHandler(uint32_t code, const std::string& guid) {
    // An entry that already has this code is not overwritten by emplace.
    if (current) current->emplace(code, guid);
}

void CSCKManager::AddItem(std::unique_ptr<ItemData> item) {
    if (item) items.push_back(std::move(item));
}

void CSCKManager::AddBar(std::unique_ptr<BarData> bar) {
    if (bar) bars.push_back(std::move(bar));
}

std::string CSCKManager::GetSCKGuid(uint32_t code) {
    const Table* table = Instance().current;
    if (!table) return {};
    const auto found = table->find(code);
    return found == table->end() ? std::string() : found->second;
}

// A key without a command reaches get_handler as an empty GUID.
void (*CSCKManager::GetHandler(uint32_t code))(const CMDParams&) { return get_handler(GetSCKGuid(code)); }

// Searches the whole table, since it is ordered for the other direction. When several keys run the
// command, the first in the table's order is given; 0 means none.
uint32_t CSCKManager::GetSCKey(const std::string& guid) {
    const Table* table = Instance().current;
    if (!table) return 0;
    const auto found = std::ranges::find(*table, guid, &Table::value_type::second);
    return found == table->end() ? 0 : found->first;
}

const ItemData* CSCKManager::GetItem(const std::string& guid) {
    const auto& items = Instance().items;
    // The return type is spelled out so that the search compares the GUIDs in place instead of
    // copying each one.
    const auto found =
        std::ranges::find(items, guid, [](const auto& item) -> const std::string& { return item->guid; });
    return found == items.end() ? nullptr : found->get();
}

const std::vector<std::unique_ptr<BarData>>& CSCKManager::GetBarList() { return Instance().bars; }

void CSCKManager::SaveFactoryDefault() {
    const int16_t file = SettingsFile();
    if (file == -1 || !current || current->empty()) return;
    std::vector<uint8_t> records(current->size() * kKeyRecordSize);
    uint8_t* record = records.data();
    for (const auto& [code, guid] : *current) {
        // The buffer starts out as zeros and at most 63 bytes are copied, so a GUID always ends in
        // a zero; a longer one is cut.
        std::memcpy(record, guid.data(), std::min(guid.size(), kGuidSize - 1));
        std::memcpy(record + kGuidSize, &code, 4);
        record += kKeyRecordSize;
    }
    const ResourceHelper settings(file);
    int16_t id = 1;
    add_resource(file, static_cast<int32_t>(records.size()), records.data(), kFactoryKeys, id, PStr("Factory"), true);
    Str255 name;
    GetIndString(name, 298, 42);
    // The first user set starts as a copy of the factory keys. Once it exists it is left alone, or
    // each start would undo the user's changes.
    if (!Get1Resource(kUserKeys, 1))
        add_resource(file, static_cast<int32_t>(records.size()), records.data(), kUserKeys, id, name, false);
    UpdateResFile(file);
}

void CSCKManager::ReadFromSettings() {
    const int16_t file = SettingsFile();
    int16_t chosen = 0;
    // Without a recorded choice the keys just read from the file stay in force.
    if (file == -1 || !current || !read_resource(file, 2, &chosen, kChosenKeys, 1)) return;
    const ResourceHelper settings(file, true);
    const Handle data = Get1Resource(kUserKeys, chosen);
    if (!data) return;
    // The table is emptied only once the set has been found. The set replaces the file's keys
    // instead of adding to them, so a key missing from it does nothing.
    current->clear();
    const auto* record = reinterpret_cast<const uint8_t*>(*data);
    // Only whole records count: 150 bytes hold two of them, and the last 14 bytes are ignored.
    for (size_t left = GetHandleSize(data) / kKeyRecordSize; left; --left, record += kKeyRecordSize) {
        const auto* guid = reinterpret_cast<const char*>(record);
        uint32_t code;
        std::memcpy(&code, record + kGuidSize, 4);
        // The length is limited to the field, so a GUID without its zero cannot run on into the
        // code.
        AddHandler(code, std::string(guid, strnlen(guid, kGuidSize)));
    }
}
