/*
 * Turns an entry of kTextList from Mac Roman into UTF-8 and attaches it to a control as help
 * content.
 */
#include "Source/Dialogs/ItemTips.h"

#include "Platform/Basics/Text.h"
#include "Platform/Windows/Help.h"
#include "Source/Core/ResourceHelpers.h"

void set_tip(ControlRef control, int16_t text) {
    HMHelpContent tip;
    tip.content[0] = {kHMCFStringContent, CFSTR(UTF8FromMacRoman(IndexedString(kTextList, text)).c_str())};
    HMSetControlHelpContent(control, &tip);
}
