#include "Source/Dialogs/Hints.h"

#include "Platform/Basics/Text.h"
#include "Platform/Windows/Help.h"
#include "Source/Core/ResourceHelpers.h"
#include "Source/Dialogs/DialogHooks.h"

#include <set>

void show_hint(int16_t text) {
    if (!dialog_hooks.script_plays()) ShowPassingHelp(UTF8FromMacRoman(IndexedString(kTextList, text)));
}

static std::set<int16_t> shown_once;

bool hint_is_due(int16_t text) { return !dialog_hooks.script_plays() && !shown_once.contains(text); }

void show_hint_once(int16_t text) {
    if (!hint_is_due(text)) return;
    shown_once.insert(text);
    show_hint(text);
}
