// Dialogs in which one name is chosen from a list.
#pragma once

#include "Platform/Basics/Types.h"

#include <functional>
#include <string>
#include <vector>

// Runs a dialog whose item 1 chooses, 2 cancels and 3 is the place of the list. `other` hears of further items and may
// change the names. The row chosen, or -1.
int choose_from_list(int16_t dialog, std::vector<std::string>& names, int selected,
                     const std::function<void(int16_t item)>& other, bool double_click_chooses = true);
