// Where text is being typed, in a field or in the program's own documents. The desktop composes letters there.
#pragma once

#include "Platform/Drawing/QuickDraw.h"

#include <functional>

struct DocumentTyping {
    std::function<bool(Rect* caret)> caret;  // on the screen; false when no text of a document is being typed
    std::function<void(bool pasted)> refuse; // tells the user of letters that neither documents nor fields can hold
};
void SetDocumentTyping(DocumentTyping typing);

// The field that has the keyboard, else the document's text.
bool TypingCaret(Rect* caret);
// A letter that Mac Roman lacks was typed: the field takes it, or the user reads that nobody can. False when no text is
// being typed, and the key means a command.
bool TypeForeignLetter(char32_t letter);
// Letters can't be held; in place of pasted ones there are question marks.
void RefuseLetters(bool pasted);
