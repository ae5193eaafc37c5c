// Texts for users name commands in place of keys, so that they tell the keys that are in force.
#pragma once

#include <string>
#include <string_view>

// "{CMDUndo}" becomes the key of that command, or its place in the menus when it has none; "{menu CMDUndo}" is always
// its place, "Edit > Undo". Ctrl, Alt and Super become the keys that stand for them.
std::string WithKeysInForce(std::string_view text);

// The menus that lead to a command, as in "Effects > Tone > "; empty for one that no menu shows.
std::string MenusBefore(const std::string& guid);
