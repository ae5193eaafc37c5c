// Which facts concern the functions of menu items and palette buttons.
#pragma once

#include <cstdint>
#include <span>
#include <string_view>
#include <vector>

// Facts are numbers of menu categories. E: enabled while it is so; D: disabled while it is so; C: has a check mark; T:
// the fact writes the item's text.
struct MenuRegistration {
    std::string_view facts;
    int16_t primary;            // the fact that mainly decides
    std::string_view functions; // separated by |
};
std::span<const MenuRegistration> MenuRegistrations();
const MenuRegistration* find_registration(std::string_view function); // null when no fact concerns it

struct MenuFactUse {
    int16_t fact = 0;
    char letter = 0; // as above
};
std::vector<MenuFactUse> facts_about(std::string_view function);
