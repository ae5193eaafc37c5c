// Short hints beside the pointer.
#pragma once

#include "Platform/Basics/Text.h"
#include "Platform/Windows/Help.h"
#include "Source/Core/ResourceHelpers.h"
#include "Source/Scripting/Playback.h"

// Says an entry of kTextList for some seconds, or until the hand goes on. What a script does needs no hints.
inline void show_hint(int16_t text) {
    if (!global_pbs) ShowPassingHelp(UTF8FromMacRoman(IndexedString(kTextList, text)));
}
