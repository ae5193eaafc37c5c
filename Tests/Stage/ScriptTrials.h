// The whole vocabulary of scripts on trial, from a text with a sample of every token. See README.md.
#pragma once

#include "Tests/Stage/Stage.h"

// every-token FILE
void CheckEveryToken(Stage& stage, StageWords& words);
// hostile FILE commands|settings|KEYWORD...
void PlayHostileTokens(Stage& stage, StageWords& words);
// play-on-locked FILE
void PlayOnLocked(Stage& stage, StageWords& words);

// Whether a stored script has a step for the whole page, such as a crop, which takes locked layers along.
bool ChangesWholePage(int16_t script);
