// Verbs that work the controls of Umbrane's palettes by their names, and choose brushes and layers.
// README.md lists them.
#pragma once

#include "Source/Palettes/PaletteLayout.h"
#include "Tests/Stage/Stage.h"

void WorkControl(Stage& stage, StageWords& words);
void PickItem(Stage& stage, StageWords& words);
void ShowCard(Stage& stage, StageWords& words);
void TakeBrush(Stage& stage, StageWords& words);
void ChooseLayers(Stage& stage, StageWords& words);
inline void HidePalettes(Stage&, StageWords&) { hide_palettes(true); }
