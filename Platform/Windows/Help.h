// Help tags beside the pointer, and the help pages.
#pragma once

#include "Platform/Controls/Controls.h"
#include "Platform/Menus/Menus.h"

#include <string>

inline constexpr int32_t kMacHelpVersion = 3;
using HMContentType = uint32_t;
inline constexpr HMContentType kHMNoContent = 'none';
inline constexpr HMContentType kHMCFStringContent = 'cfst';
inline constexpr int16_t kHMDefaultSide = 0;

struct HMHelpContent {
    struct Text {
        HMContentType contentType = kHMNoContent;
        CFStringRef tagCFString = nullptr; // kept alive by the caller
    };
    int32_t version = kMacHelpVersion;
    Rect absHotRect; // of HMDisplayTag in global coordinates; all 0 means the whole control
    int16_t tagSide = kHMDefaultSide;
    Text content[2]; // the second, longer text is shown below the first
};

OSStatus HMSetControlHelpContent(ControlRef control, const HMHelpContent* content);
// Shows a tag at once; it goes when the pointer leaves the hot rectangle, at a click and at a key.
OSStatus HMDisplayTag(const HMHelpContent* content);
OSStatus HMHideTag();
bool IsHelpTagShown();
// Milliseconds that the pointer rests before a control's tag comes.
OSStatus HMSetTagDelay(uint32_t milliseconds);

// What an item of a menu does, or why it can't be chosen now, in UTF-8. Shown while the pointer rests on it, or at
// once.
void SetMenuItemHelp(MenuRef menu, MenuItemIndex item, const std::string& text);
std::string GetMenuItemHelp(MenuRef menu, MenuItemIndex item);
void ShowMenuItemHelp(MenuRef menu, MenuItemIndex item);

// The pointer rests at or leaves a control; called by the control layer.
void TrackControlHelp(ControlRef control);
// Says something beside the pointer for some seconds, or until the hand goes on; after a press, when that has ended.
void ShowPassingHelp(const std::string& text);
// A key ends what is said; letters leave time to read a passing hint. Called by the control layer.
void EndHelpAtKey(const EventRecord& key);
// Until the pointer leaves the rectangle, below the pointer or to the right of that; called by the menu layer.
void ShowHelpTag(const std::string& text, const Rect& hot, bool beside = false);
