/*
 * Keeps the names set for the function keys in memory and copies them to and from the settings
 * file, one fixed-size record for each key. Editors work on a copy that read_fkeys_settings hands
 * out and write_fkeys_settings takes back and saves.
 */
#include "Source/Program/Commands/FunctionKeys.h"

#include "Platform/Basics/Resources.h"
#include "Platform/Basics/Text.h"
#include "Source/Core/ResourceHelpers.h"
#include "Source/Program/Preferences.h"

bool customizing_keys = false;
bool tearing_off_menu = false;
int16_t new_menu_id = 2;
int16_t new_menu_item_id = 1;

namespace {

fkeys_settings fkeys;

// One resource for each key, from 1: its four names with their length, each in 64 bytes.
constexpr ResType kFunctionKey = 'PFKY';
constexpr size_t kNameSize = 64;
using KeyRecord = std::array<unsigned char, 4 * kNameSize>;

} // namespace

void init_fkeys() { fkeys.keys = {}; }

void load_fkey_settings() {
    const int16_t file = SettingsFile();
    if (file == -1) return;
    int16_t id = 0;
    for (auto& names : fkeys.keys) {
        KeyRecord record = {};
        // The id goes up even when the read fails, so a missing record leaves its key empty and
        // the later keys keep their own ids.
        if (!read_resource(file, record.size(), record.data(), kFunctionKey, ++id)) continue;
        for (size_t i = 0; i < names.size(); ++i) {
            unsigned char* name = &record[i * kNameSize];
            // The length byte comes from the file. Capped at 63, it keeps TextOf inside this
            // name's 64 bytes.
            name[0] = std::min<unsigned char>(name[0], kNameSize - 1);
            names[i] = TextOf(name);
        }
    }
}

void save_fkey_settings() {
    const int16_t file = SettingsFile();
    if (file == -1) return;
    int16_t id = 0;
    for (const auto& names : fkeys.keys) {
        KeyRecord record = {};
        for (size_t i = 0; i < names.size(); ++i)
            SetPascal(&record[i * kNameSize], names[i], kNameSize - 1);
        ++id;
        if (!add_resource(file, record.size(), record.data(), kFunctionKey, id, PStr(""), true)) break;
    }
    UpdateResFile(file);
}

void read_fkeys_settings(fkeys_settings* settings) {
    if (!settings) return;
    *settings = fkeys;
    // Set in the caller's copy; write_fkeys_settings takes back the names alone.
    settings->loaded = true;
}

void write_fkeys_settings(const fkeys_settings* settings) {
    if (!settings) return;
    fkeys.keys = settings->keys;
    save_fkey_settings();
}

void set_new_fkey_mitem(int16_t menu, int16_t item) {
    new_menu_id = menu;
    new_menu_item_id = item;
}
