// The values of the script list: how they read, and the dialogs that change them.
#pragma once

#include "Source/Scripting/ScriptList.h"

#include <optional>
#include <string>
#include <vector>

// The label and the value, in Mac Roman. The channel stays where it stands.
std::string row_text(const script_list_element& row, session_channel* channel);
// Asks for a new value, and answers it as it is stored; nothing when cancelled, or for a row that can't be changed.
std::optional<std::vector<uint8_t>> edit_row_value(const script_list_element& row, session_channel* channel);
