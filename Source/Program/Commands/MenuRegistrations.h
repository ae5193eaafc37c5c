// Which facts concern the functions of menu items and palette buttons.
#pragma once

#include "Source/Program/Commands/MenuFacts.h"

#include <string_view>

struct MenuRegistration {
    std::string_view functions; // separated by |
    FactUses facts;
    int16_t primary; // the fact that mainly decides
};
std::span<const MenuRegistration> MenuRegistrations();
const MenuRegistration* find_registration(std::string_view function); // null when no fact concerns it
std::span<const FactUse> facts_about(std::string_view function);
