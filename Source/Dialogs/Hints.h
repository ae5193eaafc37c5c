// Short hints beside the pointer.
#pragma once

#include "Platform/Basics/Text.h"
#include "Platform/Windows/Help.h"
#include "Source/Core/ResourceHelpers.h"

// Says an entry of kTextList for some seconds, or until the hand goes on.
inline void show_hint(int16_t text) { ShowPassingHelp(UTF8FromMacRoman(IndexedString(kTextList, text))); }
