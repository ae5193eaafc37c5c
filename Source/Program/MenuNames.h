// Names of the user's files as menus list them: with all their letters, and told apart.
#pragma once

#include "Platform/Menus/Menus.h"

#include <string>
#include <vector>

// In UTF-8 and shown as it is, whatever signs it holds. Answers the number of the item.
int16_t append_menu_name(MenuRef menu, const std::string& name);

// What tells files of one name apart, like " (harbour)": as much of their folders as that takes. Empty for a name that
// is there once.
std::vector<std::string> folders_that_tell(const std::vector<std::string>& paths);
