#include "Source/Dialogs/Hints.h"

#include "Platform/Basics/Text.h"
#include "Platform/Windows/Help.h"
#include "Source/Core/ResourceHelpers.h"
#include "Source/Dialogs/DialogHooks.h"

void show_hint(int16_t text) {
    if (!dialog_hooks.script_plays()) ShowPassingHelp(UTF8FromMacRoman(IndexedString(kTextList, text)));
}
