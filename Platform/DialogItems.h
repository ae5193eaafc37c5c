// What dialogs, their events and their controls share.
#pragma once

#include "Platform/Dialogs.h"

#include <string>

// The text with ^0 to ^3 replaced by those of ParamText.
std::string SubstituteParamText(const std::string& text);

DialogItemIndex DialogCancelItem(DialogRef dialog);
// 0 for controls that belong to no item, and for items that are never hit.
DialogItemIndex DialogItemOfControl(DialogRef dialog, ControlRef control);
// Shows an active push button as pressed for a moment; false when the item is none.
bool PressDialogButton(DialogRef dialog, DialogItemIndex item);
// The first button or box whose title begins with the letter; 0 for none.
DialogItemIndex DialogButtonWithLetter(DialogRef dialog, char32_t letter);
