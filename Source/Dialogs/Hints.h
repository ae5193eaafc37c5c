// Short hints beside the pointer.
#pragma once

#include "Platform/Basics/Types.h"

#include <string>
#include <vector>

// Says an entry of kTextList for some seconds, or until the hand goes on. What a script does needs no hints. Names, in
// UTF-8, take the places of %s.
void show_hint(int16_t text, const std::vector<std::string>& names = {});
// The same, but only the first time: for what many do on purpose, again and again.
void show_hint_once(int16_t text, const std::vector<std::string>& names = {});
// The same, but again for other names, whether or not the text says them, and after some minutes: for what surprises
// whoever has forgotten it.
void show_hint_seldom(int16_t text, const std::vector<std::string>& names);
// The same for what comes many times in a row, such as leafing: again each time, or it would be gone before it is read.
void show_hint_until_rest(int16_t text);
// Whether that would show it, for those who must look long before they know.
bool hint_is_due(int16_t text);
