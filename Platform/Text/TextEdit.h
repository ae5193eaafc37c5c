// Fields of text in one style: typing, selection, clipboard and undo of typing. Controls and dialogs use the same
// records for their edit items.
//
// Text is Mac Roman, lines end with 13. A field with teFAnyLetters takes other letters too; its open text has a
// question mark for each.
#pragma once

#include "Platform/Events/EventQueue.h"

#include <string>
#include <string_view>

struct GrafPort;
using CGrafPtr = GrafPort*;

// The open part of a record; the layer keeps more behind it.
struct TERec {
    Rect destRect; // lines are laid out in its width
    Rect viewRect; // and drawn inside this one
    int16_t lineHeight = 0;
    int16_t fontAscent = 0;
    int16_t selStart = 0;
    int16_t selEnd = 0;
    int16_t active = 0; // bit 0: shows caret or selection
    int16_t just = 0;
    int16_t teLength = 0;
    Handle hText = nullptr; // teLength bytes without a terminator
    int16_t txFont = 0;
    int16_t txFace = 0;
    int16_t txSize = 0;
    CGrafPtr inPort = nullptr;
    int16_t nLines = 0;
};
using TEPtr = TERec*;
using TEHandle = TERec**;
using CharsHandle = char**;

// Takes over the current port with its font, face and size. Null without memory.
TEHandle TENew(const Rect* destRect, const Rect* viewRect);
void TEDispose(TEHandle record);

void TESetText(const void* text, int32_t length, TEHandle record);
CharsHandle TEGetText(TEHandle record);
void TESetUTF8(std::string_view text, TEHandle record);
std::string TEGetUTF8(TEHandle record);
// 0 to 32767 selects everything.
void TESetSelect(int32_t start, int32_t end, TEHandle record);
inline constexpr int16_t teFlushDefault = 0;
inline constexpr int16_t teCenter = 1;
inline constexpr int16_t teFlushRight = -1;
void TESetAlignment(int16_t alignment, TEHandle record);
inline constexpr int16_t teFAutoScroll = 0;
inline constexpr int16_t teFWhiteBackground = 4;
inline constexpr int16_t teFAnyLetters = 16;
inline constexpr int16_t teBitClear = 0;
inline constexpr int16_t teBitSet = 1;
inline constexpr int16_t teBitTest = -1;
// Answers the feature's earlier state.
int16_t TEFeatureFlag(int16_t feature, int16_t action, TEHandle record);
void TEAutoView(bool scrollCaretIntoView, TEHandle record);
// Lays the lines out again after the open fields were changed.
void TECalText(TEHandle record);

void TEActivate(TEHandle record);
void TEDeactivate(TEHandle record);
// Blinks the caret; call it on null events.
void TEIdle(TEHandle record);
// Places the caret and follows the pointer until release. Two clicks take a word, three everything.
void TEClick(Point local, bool extend, TEHandle record);
// Types a character or does what a key stands for: 8, 127, arrows 28 to 31, 1 home, 4 end.
void TEKey(int16_t character, TEHandle record);
// Where the field that has the keyboard shows its caret, on the screen; false when there is none.
bool FieldCaret(Rect* caret);
// A digit of another script is the plain one where a field that can't hold it has the keyboard.
char32_t LetterForField(char32_t letter);
bool TELetter(char32_t letter, TEHandle record); // one that Mac Roman lacks; false when the field takes none
void TEUpdate(const Rect* area, TEHandle record);

void TECut(TEHandle record);
void TECopy(TEHandle record);
void TEPaste(TEHandle record);
void TEDelete(TEHandle record);
// Takes back typing by words and other edits one by one; false when there is nothing left.
bool TEUndo(TEHandle record);
bool TERedo(TEHandle record);
// The keys that people expect in any field, with their modifiers: words and lines by arrows, select all, clipboard,
// undo. False when the key is none of the field's.
bool TEKeyEvent(const EventRecord& event, TEHandle record);
