// How the keys of a desktop keyboard become classic ones: key codes of a US keyboard, Mac Roman characters and control
// characters, and modifiers. A key has the code of the US key with its letter, so that shortcuts are where the layout
// prints them; a layout without Latin letters has them where a US keyboard does. Ctrl is the command key unless the
// user's settings say otherwise.
#pragma once

#include "Platform/Basics/Types.h"

#include <string>
#include <string_view>
#include <vector>

// The modifiers of the desktop, as bits.
enum DesktopModifier : uint8_t {
    desktopShift = 1,
    desktopCtrl = 2,
    desktopAlt = 4,
    desktopSuper = 8,
    desktopCaps = 16
};

struct DesktopKey {
    uint32_t scanCode = 0; // as the kernel counts keys, whatever is printed on them
    uint32_t symbol = 0;   // the desktop library's name for the key: a capital letter, a sign, or a special value
    std::string text;      // what it types, UTF-8
    uint8_t modifiers = 0;
};

struct ClassicKey {
    uint8_t code = 0xFF;      // unknown
    std::string text;         // empty: it types nothing
    bool spendsShift = false; // on its sign: for shortcuts it isn't held
};

// The desktop's keys that stand for the program's two; the third one is then the control key.
struct KeyRoles {
    DesktopModifier command = desktopCtrl; // shortcuts
    DesktopModifier option = desktopAlt;   // marks sources, takes colours, moves copies

    friend bool operator==(const KeyRoles&, const KeyRoles&) = default;
};
std::string_view NameOfKey(DesktopModifier key); // "Ctrl"

class KeyTable {
public:
    // Lines "ctrl = command", "alt = option", "super = control", "key 58 = 53" (scan code, key code); # begins a
    // comment. Lines that make no sense are left out.
    void Read(std::string_view settings);

    ClassicKey Translate(const DesktopKey& key) const;
    uint16_t Modifiers(uint8_t desktopModifiers) const;
    KeyRoles Roles() const;

private:
    uint8_t CodeOf(const DesktopKey& key) const;

    uint16_t ctrl_ = 0x0100, alt_ = 0x0800, super_ = 0x1000;
    std::vector<std::pair<uint32_t, uint8_t>> own_;
};

// Reads the user's settings, the file "keys" in the program's folder for settings, at the first call.
const KeyTable& UserKeys();
// Holds at once; the file keeps what else it says. False when it can't be written.
bool SetUserKeys(KeyRoles roles);
// A text that names Ctrl, Alt or Super, with the keys that stand for them: "Ctrl+S" may be "Super+S".
std::string NameUserKeys(std::string_view text);
