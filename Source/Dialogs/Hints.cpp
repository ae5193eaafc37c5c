#include "Source/Dialogs/Hints.h"

#include "Platform/Basics/Text.h"
#include "Platform/Windows/Help.h"
#include "Source/Core/ResourceHelpers.h"
#include "Source/Dialogs/DialogHooks.h"

#include <set>

void show_hint(int16_t text) {
    if (!dialog_hooks.script_plays()) ShowPassingHelp(UTF8FromMacRoman(IndexedString(kTextList, text)));
}

void show_hint_once(int16_t text) {
    static std::set<int16_t> shown;
    if (!dialog_hooks.script_plays() && shown.insert(text).second) show_hint(text);
}
