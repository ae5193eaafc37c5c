// What the function keys are set to, and the menu choice that is noted instead of run while one is being picked.
#pragma once

#include "Platform/Basics/Types.h"

#include <array>
#include <string>

// Four names for each of F1 to F12, of at most 63 characters.
struct fkeys_settings {
    std::array<std::array<std::string, 4>, 12> keys;
    bool loaded = false;
};

void init_fkeys();
void load_fkey_settings();
void save_fkey_settings();
void read_fkeys_settings(fkeys_settings* settings);
void write_fkeys_settings(const fkeys_settings* settings); // and saves them

extern bool customizing_keys; // a menu choice is wanted for a key
extern bool tearing_off_menu; // a menu choice is wanted for a custom palette

void set_new_fkey_mitem(int16_t menu, int16_t item);
extern int16_t new_menu_id;
extern int16_t new_menu_item_id;
