/*
 * Turns the desktop's key presses into classic key codes, texts and modifier bits. A KeyTable
 * holds the roles of Ctrl, Alt and Super and the user's own codes for single keys, both read from
 * lines of settings. The one table for the user is built at first use, from defaults for some
 * desktops and then the settings file; SetUserKeys changes that same table and writes the file
 * anew. NameUserKeys goes the other way and puts the user's key names into texts that are written
 * with the usual ones.
 */
#include "Platform/Host/KeyTable.h"

#include "Platform/Basics/Blanks.h"
#include "Platform/Basics/Files.h"
#include "Platform/Basics/Text.h"
#include "Platform/Events/EventQueue.h"

#include <Qt>

#include <charconv>
#include <filesystem>
#include <sstream>

namespace {

// A symbol of 0 keeps a row out of the search by symbol, so that its key is found by print or
// place. A character of 0 leaves the text to what the desktop reports.
struct Row {
    uint32_t scanCode;
    uint8_t code;
    char character = 0; // of keys that type no text
    uint32_t symbol = 0;
};

constexpr char kFunctionKey = 16;

// The first row that fits wins. Tab has two rows because Qt reports it with Shift as a symbol of
// its own; the two Shift keys share one code.
constexpr Row rows[] = {
    {1, 0x35, 27, Qt::Key_Escape},
    {2, 0x12}, // the digits
    {3, 0x13},
    {4, 0x14},
    {5, 0x15},
    {6, 0x17},
    {7, 0x16},
    {8, 0x1A},
    {9, 0x1C},
    {10, 0x19},
    {11, 0x1D},
    {12, 0x1B}, // - =
    {13, 0x18},
    {14, 0x33, 8, Qt::Key_Backspace},
    {15, 0x30, 9, Qt::Key_Tab},
    {15, 0x30, 9, Qt::Key_Backtab},
    {16, 0x0C}, // Q to P
    {17, 0x0D},
    {18, 0x0E},
    {19, 0x0F},
    {20, 0x11},
    {21, 0x10},
    {22, 0x20},
    {23, 0x22},
    {24, 0x1F},
    {25, 0x23},
    {26, 0x21}, // [ ]
    {27, 0x1E},
    {28, 0x24, 13, Qt::Key_Return},
    {30, 0x00}, // A to L
    {31, 0x01},
    {32, 0x02},
    {33, 0x03},
    {34, 0x05},
    {35, 0x04},
    {36, 0x26},
    {37, 0x28},
    {38, 0x25},
    {39, 0x29}, // ; ' `
    {40, 0x27},
    {41, 0x32},
    {42, 0x38, 0, Qt::Key_Shift},
    {43, 0x2A}, // backslash
    {44, 0x06}, // Z to M
    {45, 0x07},
    {46, 0x08},
    {47, 0x09},
    {48, 0x0B},
    {49, 0x2D},
    {50, 0x2E},
    {51, 0x2B}, // , . /
    {52, 0x2F},
    {53, 0x2C},
    {54, 0x38, 0, Qt::Key_Shift},
    {55, 0x43}, // the number pad
    {57, 0x31},
    {58, 0x39, 0, Qt::Key_CapsLock},
    {59, 0x7A, kFunctionKey, Qt::Key_F1},
    {60, 0x78, kFunctionKey, Qt::Key_F2},
    {61, 0x63, kFunctionKey, Qt::Key_F3},
    {62, 0x76, kFunctionKey, Qt::Key_F4},
    {63, 0x60, kFunctionKey, Qt::Key_F5},
    {64, 0x61, kFunctionKey, Qt::Key_F6},
    {65, 0x62, kFunctionKey, Qt::Key_F7},
    {66, 0x64, kFunctionKey, Qt::Key_F8},
    {67, 0x65, kFunctionKey, Qt::Key_F9},
    {68, 0x6D, kFunctionKey, Qt::Key_F10},
    {71, 0x59},
    {72, 0x5B},
    {73, 0x5C},
    {74, 0x4E},
    {75, 0x56},
    {76, 0x57},
    {77, 0x58},
    {78, 0x45},
    {79, 0x53},
    {80, 0x54},
    {81, 0x55},
    {82, 0x52},
    {83, 0x41},
    {86, 0x0A}, // the key beside the left shift that US keyboards lack
    {87, 0x67, kFunctionKey, Qt::Key_F11},
    {88, 0x6F, kFunctionKey, Qt::Key_F12},
    {96, 0x4C, 3, Qt::Key_Enter},
    {98, 0x4B},
    {102, 0x73, 1, Qt::Key_Home},
    {103, 0x7E, 30, Qt::Key_Up},
    {104, 0x74, 11, Qt::Key_PageUp},
    {105, 0x7B, 28, Qt::Key_Left},
    {106, 0x7C, 29, Qt::Key_Right},
    {107, 0x77, 4, Qt::Key_End},
    {108, 0x7D, 31, Qt::Key_Down},
    {109, 0x79, 12, Qt::Key_PageDown},
    {110, 0x72, 5, Qt::Key_Insert},
    {111, 0x75, 127, Qt::Key_Delete},
    {183, 0x69, kFunctionKey, Qt::Key_F13},
    {184, 0x6B, kFunctionKey, Qt::Key_F14},
    {185, 0x71, kFunctionKey, Qt::Key_F15},
};

constexpr struct {
    std::string_view name;
    uint16_t bit;
    uint8_t code;
} modifierKeys[] = {
    {"command", cmdKey, 0x37}, {"shift", shiftKey, 0x38}, {"option", optionKey, 0x3A}, {"control", controlKey, 0x3B}};

uint8_t CodeOfModifier(uint16_t bit) {
    for (const auto& key : modifierKeys)
        if (key.bit == bit) return key.code;
    return 0xFF;
}

// The whole text must be a decimal number: "12x" and an empty text are refused.
bool ReadNumber(std::string_view text, uint32_t& number) {
    const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), number);
    return error == std::errc() && end == text.data() + text.size();
}

// Some keyboards need Shift for a sign that a US one has without: "/" above the 7. Digits count by their place.
bool IsShiftedSign(const DesktopKey& key) {
    constexpr std::string_view kSigns = "`-=[]\\;',./";
    return key.modifiers & desktopShift && key.symbol < 127 &&
           kSigns.find(static_cast<char>(key.symbol)) != kSigns.npos;
}

// The US key with the letter or sign that is printed on this one; 0xFF when there is none.
uint8_t CodeOfPrinted(const DesktopKey& key) {
    constexpr uint32_t kFirst = 2, kLast = 53, kBesideShift = 86; // all that types, but for the number pad
    // Without this limit a "+" or a digit from the number pad would get the code of the main keys.
    if ((key.scanCode < kFirst || key.scanCode > kLast) && key.scanCode != kBesideShift) return 0xFF;
    const bool isLetter = key.symbol >= 'A' && key.symbol <= 'Z';
    const bool isPlain = key.symbol > ' ' && key.symbol < 127 && !(key.modifiers & desktopShift);
    const bool isSign = isPlain || key.symbol == '+' || IsShiftedSign(key); // "+" is above "=", or above the 1
    if (!isLetter && !isSign) return 0xFF;
    // Qt names letter keys by their capitals, while the US table is asked without Shift and
    // answers in small letters: 'Q' is looked for as 'q'.
    const uint32_t printed = isLetter ? key.symbol - 'A' + 'a' : key.symbol == '+' ? '=' : key.symbol;
    // The highest code among the letter and sign keys in the rows above; Backspace comes right
    // after it, and the number pad further up.
    constexpr uint8_t kLastPrinted = 0x32;
    for (uint8_t code = 0; code <= kLastPrinted; ++code)
        if (KeyTranslate(nullptr, code, nullptr) == printed) return code;
    return 0xFF;
}

// What the key would type on a US keyboard.
std::string LetterOfPlace(uint8_t code, uint8_t modifiers) {
    // Only Shift is passed on, as Ctrl or Super must not change which letter is found.
    const uint16_t shift = modifiers & desktopShift ? shiftKey : 0;
    const auto letter = static_cast<char>(KeyTranslate(nullptr, static_cast<uint16_t>(code | shift), nullptr));
    return code < 128 && letter > ' ' ? std::string(1, letter) : "";
}

} // namespace

// Adds to what the table has, so it can be called several times: a later role replaces the earlier
// one. Lines without "=", and names or values that aren't known, change nothing.
void KeyTable::Read(std::string_view settings) {
    while (!settings.empty()) {
        const size_t end = std::min(settings.find('\n'), settings.size());
        // The "#" is searched for in all that is left; the smaller position wins, so one on a
        // later line doesn't cut this one.
        const std::string_view line = settings.substr(0, std::min(end, settings.find('#')));
        settings.remove_prefix(std::min(settings.size(), end + 1));
        const size_t sign = line.find('=');
        if (sign == line.npos) continue;
        const std::string_view name = WithoutBlanks(line.substr(0, sign)), value = WithoutBlanks(line.substr(sign + 1));
        uint32_t scanCode = 0, code = 0;
        // "key 30 = 1" gives the key with scan code 30 the code 1. Codes from 128 on are dropped,
        // and for a scan code that is named twice CodeOf takes the earlier line.
        if (name.starts_with("key ") && ReadNumber(WithoutBlanks(name.substr(4)), scanCode) &&
            ReadNumber(value, code)) {
            if (code < 128) own_.emplace_back(scanCode, static_cast<uint8_t>(code));
            continue;
        }
        uint16_t* modifier = name == "ctrl" ? &ctrl_ : name == "alt" ? &alt_ : name == "super" ? &super_ : nullptr;
        const auto* key = std::ranges::find(modifierKeys, value, [](const auto& row) { return row.name; });
        if (modifier && key != std::end(modifierKeys)) *modifier = key->bit;
    }
}

// The user's own codes come before everything else, even for modifier keys. 0xFF means that no
// step has found one.
uint8_t KeyTable::CodeOf(const DesktopKey& key) const {
    for (const auto& [scanCode, code] : own_)
        if (scanCode == key.scanCode) return code;
    // These three follow their roles, so that the code agrees with the bits from Modifiers: with
    // "ctrl = command" the Ctrl key gives 0x37 and cmdKey.
    switch (key.symbol) {
    case Qt::Key_Control:
        return CodeOfModifier(ctrl_);
    case Qt::Key_Alt:
        return CodeOfModifier(alt_);
    case Qt::Key_Meta:
    case Qt::Key_Super_L:
    case Qt::Key_Super_R:
        return CodeOfModifier(super_);
    }
    // Special keys by what they do (the number pad's change with Num Lock), others by what is printed on them, and the
    // rest by where they are.
    for (const Row& row : rows)
        if (row.symbol && row.symbol == key.symbol) return row.code;
    // Print goes before place: on a German keyboard the key with scan code 21 has a Z, and gets
    // 0x06 instead of the 0x10 of its row.
    if (const uint8_t printed = CodeOfPrinted(key); printed != 0xFF) return printed;
    for (const Row& row : rows)
        if (row.scanCode == key.scanCode) return row.code;
    return 0xFF;
}

ClassicKey KeyTable::Translate(const DesktopKey& key) const {
    ClassicKey classic{CodeOf(key), {}, IsShiftedSign(key)};
    // Keys with a fixed character take it whatever the desktop typed. The search goes by the code
    // found above, so a key that the user has mapped to Return types 13 as well.
    const auto* row = std::ranges::find_if(
        rows, [&](const Row& candidate) { return candidate.character && candidate.code == classic.code; });
    if (row != std::end(rows)) {
        classic.text = row->character;
        return classic;
    }
    // The cast matters: bytes of UTF-8 beyond ASCII are negative where char is signed, and would
    // count as control characters.
    const bool printable = !key.text.empty() && static_cast<uint8_t>(key.text[0]) >= 32 && key.text[0] != 127;
    // Symbols between these two are letters and signs outside ASCII; from the second on Qt has its
    // special keys, such as Escape.
    constexpr uint32_t kFirstForeign = 0x80, kFirstSpecial = 0x01000000;
    const bool isForeign = key.symbol >= kFirstForeign && key.symbol < kFirstSpecial;
    if (isForeign && (key.modifiers & (desktopCtrl | desktopSuper))) {
        classic.text = LetterOfPlace(classic.code, key.modifiers); // a shortcut, in a layout without Latin letters
    } else if (printable) {
        classic.text = key.text;
    } else if (key.symbol >= 32 && key.symbol < 127) {
        // With Ctrl held the desktop types control characters; shortcuts are known by the letter.
        auto letter = static_cast<char>(key.symbol);
        // Ctrl and C come with the symbol 'C', which becomes 'c'; with Shift held as well it stays
        // 'C'.
        if (letter >= 'A' && letter <= 'Z' && !(key.modifiers & desktopShift)) letter += 'a' - 'A';
        classic.text = letter;
    }
    return classic;
}

// Two desktop keys may have the same role; then either of them sets the bit.
uint16_t KeyTable::Modifiers(uint8_t desktopModifiers) const {
    uint16_t classic = 0;
    if (desktopModifiers & desktopShift) classic |= shiftKey;
    if (desktopModifiers & desktopCtrl) classic |= ctrl_;
    if (desktopModifiers & desktopAlt) classic |= alt_;
    if (desktopModifiers & desktopSuper) classic |= super_;
    if (desktopModifiers & desktopCaps) classic |= alphaLock;
    return classic;
}

KeyRoles KeyTable::Roles() const {
    KeyRoles roles;
    // The order settles which key is named when several share a role: the last one wins, so Ctrl
    // goes before Alt, and Alt before Super.
    for (const auto& [key, bit] : {std::pair(desktopSuper, super_), {desktopAlt, alt_}, {desktopCtrl, ctrl_}}) {
        if (bit == cmdKey) roles.command = key;
        if (bit == optionKey) roles.option = key;
    }
    return roles;
}

namespace {

std::string KeysFile() {
    const char* folder = std::getenv("XDG_CONFIG_HOME");
    const char* home = std::getenv("HOME");
    // An empty variable counts as unset, and the folder is then .config in the home folder.
    return (folder && *folder ? folder : std::string(home ? home : "") + "/.config") + "/umbrane/keys";
}

std::string SettingsText() {
    std::vector<uint8_t> text;
    ReadFile(KeysFile(), &text);
    return {text.begin(), text.end()};
}

// These desktops keep Alt and a click for moving windows.
bool DesktopKeepsAlt() {
    const char* desktops = std::getenv("XDG_CURRENT_DESKTOP"); // "ubuntu:GNOME"
    std::istringstream names(desktops ? desktops : "");
    for (std::string name; std::getline(names, name, ':');)
        if (name == "XFCE" || name == "MATE" || name == "LXDE" || name == "X-Cinnamon") return true;
    return false;
}

KeyTable& TheUserKeys() {
    static KeyTable table = [] {
        KeyTable read;
        // Read first, so that lines in the user's file override it. Option moves to Super, since a
        // click with Alt would not reach the program.
        if (DesktopKeepsAlt()) read.Read("alt = control\nsuper = option");
        read.Read(SettingsText());
        return read;
    }();
    return table;
}

// The order of the rows counts: NameUserKeys takes them as the usual keys for command, option and
// control.
constexpr struct {
    DesktopModifier key;
    std::string_view name, setting;
} kRoleKeys[] = {{desktopCtrl, "Ctrl", "ctrl"}, {desktopAlt, "Alt", "alt"}, {desktopSuper, "Super", "super"}};

} // namespace

std::string_view NameOfKey(DesktopModifier key) {
    const auto* found = std::ranges::find(kRoleKeys, key, [](const auto& row) { return row.key; });
    return found == std::end(kRoleKeys) ? "" : found->name;
}

const KeyTable& UserKeys() { return TheUserKeys(); }

// Replaces the lines for the three roles and keeps the others, such as comments and codes for
// single keys. The result tells only whether the file was written.
bool SetUserKeys(KeyRoles roles) {
    std::string text;
    std::istringstream before(SettingsText());
    for (std::string line; std::getline(before, line);) {
        // A line without "=" is compared as a whole, so a comment passes through unchanged.
        const std::string_view name = WithoutBlanks(std::string_view(line).substr(0, line.find('=')));
        if (std::ranges::none_of(kRoleKeys, [&](const auto& row) { return row.setting == name; })) text += line + '\n';
    }
    for (const auto& row : kRoleKeys) {
        // A key that has neither role becomes control, so each of the three gets a line.
        const char* role = row.key == roles.command ? "command" : row.key == roles.option ? "option" : "control";
        text += std::string(row.setting) + " = " + role + '\n';
    }
    // Before the file is written, so that the choice holds for this run even when writing fails.
    TheUserKeys().Read(text);
    const std::string path = KeysFile();
    std::error_code error;
    std::filesystem::create_directories(std::filesystem::path(path).parent_path(), error);
    return ReplaceFileContents(path, {reinterpret_cast<const uint8_t*>(text.data()), text.size()}) == noErr;
}

std::string NameUserKeys(std::string_view text) {
    const auto [command, option] = UserKeys().Roles();
    // Control gets the key that is left over, which needs command and option to be two different
    // keys. With command on Super and option on Alt, "Ctrl" becomes "Super", "Alt" stays, and
    // "Super" becomes "Ctrl".
    const DesktopModifier inPlace[] = {
        command, option, static_cast<DesktopModifier>((desktopCtrl | desktopAlt | desktopSuper) & ~(command | option))};
    const auto isLetter = [&](size_t at) { return at < text.size() && std::isalpha(static_cast<uint8_t>(text[at])); };
    std::string named;
    for (size_t at = 0; at < text.size();) {
        size_t end = at;
        while (isLetter(end))
            ++end;
        // Whole runs of letters are compared, so "Alternate" is left alone. Anything else is
        // copied byte by byte; the minimum of 1 keeps the loop moving.
        const std::string_view word = text.substr(at, std::max<size_t>(end - at, 1));
        const auto* row = std::ranges::find(kRoleKeys, word, [](const auto& one) { return one.name; });
        named += row == std::end(kRoleKeys) ? word : NameOfKey(inPlace[row - kRoleKeys]);
        at += word.size();
    }
    return named;
}
