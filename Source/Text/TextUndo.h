// Steps of undo for text. Their records are declared with all others.
#pragma once

#include "Source/Document/Undo/UndoItems.h"

struct text_cruiser;

// A whole step, before the change. How a new, empty text is set belongs to the step that made it.
void remember_text_parameters(text_cruiser* item);
void remember_text_curve(text_cruiser* item);
// The next letter begins a step of its own.
void end_typing();
