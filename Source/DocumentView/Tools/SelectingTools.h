// The tools that make and adjust selections.
#pragma once

#include "Source/DocumentView/Tools/Tool.h"

// Rectangle, oval, lasso, magic wand and selection adjuster; null for other numbers.
std::unique_ptr<Tessary::Umbrane::Tools::CTool> MakeSelectionTool(int16_t id);

// What a press does without modifier keys, in the order of the property bar.
enum SelectionMode : int16_t { kSubtractSelectionMode, kAddSelectionMode, kNewSelectionMode };
int16_t GetSelectionMode();
void SetSelectionMode(int16_t mode);
int16_t GetWandSelectionMode();
void SetWandSelectionMode(int16_t mode);
void reset_selection_tool();
