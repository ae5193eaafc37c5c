#include "Source/Dialogs/ItemTips.h"

#include "Platform/Basics/Text.h"
#include "Platform/Windows/Help.h"
#include "Source/Core/ResourceHelpers.h"

#include <map>

void set_tip(ControlRef control, int16_t text) {
    static std::map<int16_t, CFStringRef> texts; // the tips point to them
    CFStringRef& kept = texts[text];
    if (!kept) kept = CFStringCreateWithUTF8(UTF8FromMacRoman(IndexedString(kTextList, text)));
    HMHelpContent tip;
    tip.content[0] = {kHMCFStringContent, kept};
    HMSetControlHelpContent(control, &tip);
}
