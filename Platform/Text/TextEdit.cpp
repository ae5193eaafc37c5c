/*
 * Keeps, lays out, draws and edits the text of input fields behind the TextEdit calls. Each record
 * is a Field with the text twice: as Unicode in letters, on which the work is done, and as Mac
 * Roman in hText for the program. Changes by key, paste, cut and delete go through edit, which
 * records an undo step and calls replaceText; that renews both texts and the lines. refresh then
 * scrolls to the caret and draws. Most calls that use the selection begin with takeSelection,
 * since the program may have written selStart and selEnd.
 */
#include "Platform/Text/TextEdit.h"

#include "Platform/Basics/Memory.h"
#include "Platform/Basics/Text.h"
#include "Platform/Basics/Time.h"
#include "Platform/Events/ClickMemory.h"
#include "Platform/Events/EventInternals.h"
#include "Platform/Events/Keys.h"
#include "Platform/Events/LateInput.h"
#include "Platform/Exchange/Scrap.h"
#include "Platform/Look/Look.h"
#include "Platform/Text/Fonts.h"

#include <algorithm>
#include <vector>

namespace {

// Lengths and selection ends are stored as int16_t, whose limit of 32767 lies above this.
constexpr int kMostText = 32000;
// A tick is about a sixtieth of a second, so the caret changes about twice a second.
constexpr uint32_t kCaretTicks = 32;
constexpr size_t kMostUndo = 200;

// One step of undo: at start, removed was replaced by inserted. The same record serves redo, with
// the two texts in exchanged roles.
struct Edit {
    int start = 0;
    std::u32string removed, inserted;
    int selStart = 0, selEnd = 0; // before it
    bool typing = false;
};

// The program sees only the TERec part. As master points into the object itself, a Field must stay
// where it was made and can't be copied or moved.
struct Field : TERec {
    TERec* master = this;   // what a TEHandle points to
    std::u32string letters; // the text; hText has the same in Mac Roman
    // When off, text that comes in is first reduced to what Mac Roman can hold.
    bool anyLetters = false;
    // Ascending, with 0 always first, so even an empty text has one line. A return belongs to the
    // line that it ends.
    std::vector<int> lineStarts;
    int anchor = 0, caret = 0; // selStart and selEnd in the order in which they were made
    bool autoScroll = true;
    bool usesLook = false; // the ground of fields, not the port's
    bool caretShown = true;
    uint32_t caretTime = 0;
    std::vector<Edit> undo, redo;
};

// Set by TEActivate and cleared by TEDeactivate and TEDispose, so that it doesn't outlive its
// record.
Field* typed = nullptr; // has the keyboard

// Valid only for handles from TENew, since the cast takes the record to be the base of a Field.
Field& fieldOf(TEHandle record) { return static_cast<Field&>(**record); }

std::u32string_view textOf(const Field& field) { return field.letters; }

std::string utf8Of(std::u32string_view letters) {
    std::string text;
    for (const char32_t letter : letters)
        AppendUTF8(text, letter);
    return text;
}

char romanOf(char32_t letter) {
    const uint8_t roman = MacRomanFromUnicode(letter);
    // One byte for one letter, with "?" for those that Mac Roman lacks, keeps positions in hText
    // and letters the same.
    return roman || !letter ? static_cast<char>(roman) : '?';
}

std::u32string lettersOf(std::string_view roman) { return UTF32FromUTF8(UTF8FromMacRoman(roman)); }

std::u32string lettersFor(const Field& field, std::string_view utf8) {
    return field.anyLetters ? UTF32FromUTF8(utf8) : lettersOf(MacRomanFromUTF8(utf8));
}

Typeface fontOf(const Field& field) { return {field.txFont, field.txSize, static_cast<uint8_t>(field.txFace)}; }

int widthOf(const Field& field, int from, int to) {
    // Widths are whole pixels without kerning, so the widths of parts add up to the width of the
    // whole. layOut and positionAt rely on this when they go letter by letter.
    return MeasureText(fontOf(field), utf8Of(textOf(field).substr(from, to - from)));
}

// A field of one line scrolls sideways and never wraps.
bool hasOneLine(const Field& field) { return RectHeightOf(field.viewRect) < 2 * field.lineHeight; }

// The program may have written the open selection itself.
void takeSelection(Field& field) {
    const int length = static_cast<int>(textOf(field).size());
    const int start = std::clamp<int>(field.selStart, 0, length), end = std::clamp<int>(field.selEnd, start, length);
    // Anchor and caret stay as they are while they still describe the same range. A selection from
    // 3 to 7 made leftwards keeps its caret at 3, and shift with an arrow goes on from there.
    if (std::min(field.anchor, field.caret) != start || std::max(field.anchor, field.caret) != end) {
        field.anchor = start;
        field.caret = end;
    }
}

void select(Field& field, int anchor, int caret) {
    const int length = static_cast<int>(textOf(field).size());
    // Both ends are clamped, so a caller may pass a place beyond the text, as select all does with
    // kMostText. The caret may lie before the anchor; selStart and selEnd are put in order here.
    field.anchor = std::clamp(anchor, 0, length);
    field.caret = std::clamp(caret, 0, length);
    field.selStart = static_cast<int16_t>(std::min(field.anchor, field.caret));
    field.selEnd = static_cast<int16_t>(std::max(field.anchor, field.caret));
    // The caret shows at once after a move, and its blinking starts anew.
    field.caretShown = true;
    field.caretTime = TickCount();
}

// --- Lines

void layOut(Field& field) {
    const std::u32string_view text = textOf(field);
    field.lineStarts = {0};
    if (!hasOneLine(field)) {
        const int room = RectWidthOf(field.destRect);
        // start is where the current line begins, lastBreak the place behind its last space, and
        // width what the line has so far. With letters 10 wide and room 50, "aa bbb" overflows at
        // its last letter; the line breaks at 3 and width starts again at 30.
        int start = 0, lastBreak = 0, width = 0;
        for (int i = 0; i < static_cast<int>(text.size()); ++i) {
            if (text[i] == 13) {
                field.lineStarts.push_back(start = lastBreak = i + 1);
                width = 0;
                continue;
            }
            width += widthOf(field, i, i + 1);
            // A space may hang over the right edge without breaking the line, so it doesn't move
            // to the start of the next one.
            if (text[i] == ' ') {
                lastBreak = i + 1;
            } else if (width > room && i > start) {
                // A word longer than the line is cut before the letter that didn't fit. The test i
                // > start leaves at least one letter on a line, however narrow the room.
                start = lastBreak > start ? lastBreak : i;
                lastBreak = start;
                width = widthOf(field, start, i + 1);
                field.lineStarts.push_back(start);
            }
        }
    }
    field.nLines = static_cast<int16_t>(field.lineStarts.size());
}

int lineEnd(const Field& field, size_t line) {
    const std::u32string_view text = textOf(field);
    if (line + 1 >= field.lineStarts.size()) return static_cast<int>(text.size());
    const int end = field.lineStarts[line + 1];
    // The return that ends a line is left out, so it is neither drawn nor measured, and a click
    // behind the line lands before it.
    return end > 0 && text[end - 1] == 13 ? end - 1 : end;
}

size_t lineOf(const Field& field, int position) {
    const auto after = std::ranges::upper_bound(field.lineStarts, position);
    return after - field.lineStarts.begin() - 1;
}

int lineLeft(const Field& field, size_t line) {
    if (field.just == teFlushDefault) return field.destRect.left;
    // Centred text wider than the room starts at the left edge and not before it. Flush right
    // leaves one pixel free for the caret.
    const int room = RectWidthOf(field.destRect) - widthOf(field, field.lineStarts[line], lineEnd(field, line));
    return field.destRect.left + (field.just == teCenter ? std::max(room / 2, 0) : room - 1);
}

Point placeOf(const Field& field, int position) {
    const size_t line = lineOf(field, position);
    const int x = lineLeft(field, line) + widthOf(field, field.lineStarts[line], position);
    // Gives the top of the line without roomAbove, which drawing and caretOf add. The clamp keeps
    // a very long single line from wrapping round in 16 bits.
    return {static_cast<int16_t>(field.destRect.top + static_cast<int>(line) * field.lineHeight),
            static_cast<int16_t>(std::clamp(x, INT16_MIN + 0, INT16_MAX + 0))};
}

int positionAt(const Field& field, Point local) {
    // Points above or below the text count for the first or last line. nLines is at least 1 after
    // layOut, so the range is valid.
    const int row =
        std::clamp((local.v - field.destRect.top) / std::max<int>(field.lineHeight, 1), 0, field.nLines - 1);
    int x = lineLeft(field, row);
    const int end = lineEnd(field, row);
    for (int i = field.lineStarts[row]; i < end; ++i) {
        const int width = widthOf(field, i, i + 1);
        // A click on the left half of a letter goes before it, on the right half behind it. For a
        // width of 7 the offsets 0 to 3 go before and 4 to 6 behind.
        if (local.h < x + (width + 1) / 2) return i;
        x += width;
    }
    return end;
}

bool isWordCharacter(char32_t character) {
    // Everything from 128 up counts as part of a word, which also keeps isalnum to the values it
    // accepts.
    return character >= 128 || std::isalnum(static_cast<uint8_t>(character)) || character == '_' || character == '\'';
}

// Whether the character at this place belongs to a word. A number is one word, with its sign, point and "%"; so is a
// colour's code with its "#".
bool isInWord(std::u32string_view text, int position) {
    const auto isDigit = [&](int at) {
        return at >= 0 && at < static_cast<int>(text.size()) && text[at] >= '0' && text[at] <= '9';
    };
    if (position < 0 || position >= static_cast<int>(text.size())) return false;
    const char32_t character = text[position];
    // The point in "3.14" joins its digits; the one that ends a sentence doesn't.
    const bool isPoint = (character == '.' || character == ',') && isDigit(position - 1) && isDigit(position + 1);
    const bool begins = position == 0 || text[position - 1] == ' ';
    // The sign counts only at the start or after a space, so "-5" is one word but "3-5" is two.
    const bool isSign = character == '-' && isDigit(position + 1) && begins;
    // This goes at most one call deeper, because the next character follows a "#" and so doesn't
    // begin anything itself.
    const bool isCode = character == '#' && begins && isInWord(text, position + 1);
    const bool isPercent = character == '%' && isDigit(position - 1);
    return isPoint || isSign || isCode || isPercent || isWordCharacter(character);
}

int wordStart(std::u32string_view text, int position) {
    // First over what lies between words, then over the word: from 5 in "foo, bar" this passes the
    // space and the comma and ends at 0.
    while (position > 0 && !isInWord(text, position - 1))
        --position;
    while (position > 0 && isInWord(text, position - 1))
        --position;
    return position;
}

int wordEnd(std::u32string_view text, int position) {
    const int length = static_cast<int>(text.size());
    // The mirror of wordStart: from 3 in "foo bar" it passes the space and ends at 7, behind
    // "bar".
    while (position < length && !isInWord(text, position))
        ++position;
    while (position < length && isInWord(text, position))
        ++position;
    return position;
}

// What a double click takes. The right half of a word's last letter, and the room behind a text, lie behind the word.
std::pair<int, int> wordsBetween(std::u32string_view text, int start, int end) {
    const auto isBehindWord = [&](int at) { return !isInWord(text, at) && isInWord(text, at - 1); };
    // In "foo bar" a double click at 3 takes 0 to 3, and one at 5 takes 4 to 7. wordStart looks at
    // the character before its position, hence start + 1; from a word's first letter it would
    // otherwise run into the word before.
    return {isBehindWord(start)     ? wordStart(text, start)
            : isInWord(text, start) ? wordStart(text, start + 1)
                                    : start,
            isBehindWord(end) ? end : wordEnd(text, end)};
}

// --- Drawing

// Keeps the caret in view, and no more empty room than needed behind the text.
void scrollToCaret(Field& field) {
    if (!field.autoScroll) return;
    const Rect& view = field.viewRect;
    const Point caret = placeOf(field, field.caret);
    if (hasOneLine(field)) {
        const int text = widthOf(field, 0, static_cast<int>(textOf(field).size()));
        int shift = 0;
        // The extra pixel is for the caret. Text that fits needs no scrolling, so flush left text
        // returns to the edge of the view.
        if (text + 1 <= RectWidthOf(view)) {
            if (field.just == teFlushDefault) shift = view.left - field.destRect.left;
        } else {
            // With a view from 0 to 100, a text of 150 and the caret at its end, shift is 99 - 150
            // = -51.
            if (caret.h > view.right - 1) shift = view.right - 1 - caret.h;
            if (caret.h < view.left) shift = view.left - caret.h;
            const int end = lineLeft(field, 0) + text + shift;
            // After deleting, the text may end too far to the left. If it shrinks to 130 at a
            // shift of -51, it ends at 79 and moves right by 20 to end at 99.
            if (end < view.right - 1) shift += view.right - 1 - end;
        }
        OffsetRect(&field.destRect, shift, 0);
        return;
    }
    const int bottom = caret.v + field.lineHeight;
    // The caret's line is brought in by the shortest way, from above or from below.
    const int shift = caret.v < view.top ? view.top - caret.v : bottom > view.bottom ? view.bottom - bottom : 0;
    OffsetRect(&field.destRect, 0, shift);
    // No room is left above the first line, whatever the step before has done.
    if (field.destRect.top > view.top) OffsetRect(&field.destRect, 0, view.top - field.destRect.top);
}

void drawSelection(const Field& field, size_t line, int top) {
    const int start = std::max<int>(field.selStart, field.lineStarts[line]);
    const int end = std::min<int>(field.selEnd, lineEnd(field, line));
    // start > end means that the selection doesn't touch this line. Equal values go on, because a
    // selected return on an empty line still has to show.
    if (start > end || field.selStart == field.selEnd || !field.active) return;
    const int left = lineLeft(field, line) + widthOf(field, field.lineStarts[line], start);
    // Four more pixels show that the selection goes on behind the end of this line.
    const int width = widthOf(field, start, end) + (field.selEnd > end ? 4 : 0);
    Rect area;
    SetRect(&area, left, top, left + width, top + field.lineHeight);
    if (width > 0) Look::fill(area, Look::colours().selected);
}

int roomAbove(const Field& field) {
    // Centres a single line in the height of its view. Clicks needn't take it into account, since
    // such a field has only row 0.
    return hasOneLine(field) ? std::max(0, (RectHeightOf(field.viewRect) - field.lineHeight) / 2) : 0;
}

Rect caretOf(Field& field) {
    const Point caret = placeOf(field, field.caret);
    // A caret behind the right edge is drawn on the last column of the view, so it stays visible.
    const int left = std::min<int>(caret.h, field.viewRect.right - 1), top = caret.v + roomAbove(field);
    Rect line;
    SetRect(&line, left, top, left + 1, top + field.lineHeight);
    return line;
}

void draw(Field& field) {
    if (!field.inPort) return;
    const PortGuard port(field.inPort);
    const ClipGuard clip;
    const PenGuard pen;
    // The view is cut with the clip the port already has, so a narrower clip, such as the one
    // TEUpdate sets, still holds.
    Region visible = field.inPort->clip & Region(field.viewRect);
    if (visible.empty()) return;
    SetClip(&visible);
    if (field.usesLook) {
        Look::fill(field.viewRect, Look::colours().field);
        const RGBColor ink = Look::rgb(Look::colours().text);
        RGBForeColor(&ink);
    } else {
        EraseRect(&field.viewRect);
    }
    const std::u32string_view text = textOf(field);
    const int above = roomAbove(field);
    for (size_t line = 0; line < field.lineStarts.size(); ++line) {
        const int top = field.destRect.top + static_cast<int>(line) * field.lineHeight + above;
        if (top + field.lineHeight < field.viewRect.top || top > field.viewRect.bottom) continue;
        // The selection comes before the letters, which would otherwise be painted over.
        drawSelection(field, line, top);
        const int start = field.lineStarts[line];
        DrawTextAt(fontOf(field), utf8Of(text.substr(start, lineEnd(field, line) - start)), lineLeft(field, line),
                   top + field.fontAscent);
    }
    if (field.active && field.caretShown && field.selStart == field.selEnd) {
        const Rect line = caretOf(field);
        PenNormal();
        PaintRect(&line);
    }
}

void refresh(Field& field) {
    // Scrolling moves destRect, from which draw takes the places of the lines, so it has to come
    // first.
    scrollToCaret(field);
    draw(field);
}

// --- Changes

bool replaceText(Field& field, int start, int end, std::u32string_view text) {
    std::u32string all(textOf(field));
    // A change that would pass the limit is refused as a whole, not cut.
    if (all.size() - (end - start) + text.size() > kMostText) return false;
    all.replace(start, end - start, text);
    SetHandleSize(field.hText, static_cast<int32_t>(all.size()));
    // Up to here only the copy has changed. When memory runs out, letters, teLength and the lines
    // still describe the old text.
    if (MemError() != noErr) return false;
    std::ranges::transform(all, *field.hText, romanOf);
    field.teLength = static_cast<int16_t>(all.size());
    field.letters = std::move(all);
    layOut(field);
    return true;
}

// Replaces the selection and remembers it. Typing of one word is one step.
void edit(Field& field, int start, int end, std::u32string_view text, bool typing) {
    // The removed text and the selection are taken before replaceText changes them. If that
    // refuses, neither the selection nor the undo list has been touched.
    const std::u32string removed(textOf(field).substr(start, end - start));
    Edit step{start, removed, std::u32string(text), field.selStart, field.selEnd, typing};
    if (!replaceText(field, start, end, text)) return;
    field.redo.clear();
    Edit* last = field.undo.empty() ? nullptr : &field.undo.back();
    // Typing joins the last step only directly behind it and only if nothing was selected. A
    // letter after a space begins a new step, so "one two" becomes "one " and "two", and undo
    // takes back a word at a time.
    const bool continues = typing && last && last->typing && removed.empty() && !last->inserted.empty() &&
                           last->start + static_cast<int>(last->inserted.size()) == start &&
                           !(last->inserted.back() == ' ' && text != U" ");
    if (continues) {
        last->inserted += text;
    } else if (!removed.empty() || !text.empty()) {
        // The oldest step makes room, so at most 200 are kept.
        if (field.undo.size() == kMostUndo) field.undo.erase(field.undo.begin());
        field.undo.push_back(std::move(step));
    }
    const int caret = start + static_cast<int>(text.size());
    select(field, caret, caret);
}

std::string clipboardData(ScrapFlavorType type) {
    ScrapRef scrap = nullptr;
    int32_t size = 0;
    if (GetCurrentScrap(&scrap) != noErr || GetScrapFlavorSize(scrap, type, &size) != noErr) return {};
    std::string text(std::max(size, 0), '\0');
    if (GetScrapFlavorData(scrap, type, &size, text.data()) != noErr) return {};
    // The size is filled in again with the data, so the text is cut to it but not made longer than
    // the buffer.
    text.resize(std::clamp<size_t>(size, 0, text.size()));
    return text;
}

std::string clipboardText() {
    const std::string text = clipboardData(kScrapFlavorTypeUTF8);
    // UTF-8 goes first because TECopy adds it when Mac Roman can't hold the whole text.
    return text.empty() ? UTF8FromMacRoman(clipboardData(kScrapFlavorTypeText)) : text;
}

// Where an arrow or another moving key leads from the caret; -1 for other keys.
int destination(Field& field, int character, bool byWord, bool toEdge) {
    const std::u32string_view text = textOf(field);
    const int length = static_cast<int>(text.size());
    const size_t line = lineOf(field, field.caret);
    // Keeps the caret's horizontal pixel place and looks for the nearest position in the other
    // line. The column isn't remembered, so after passing a shorter line the caret goes on from
    // that line's end.
    const auto sameColumn = [&](size_t target) {
        Point place = placeOf(field, field.caret);
        place.v = static_cast<int16_t>(field.destRect.top + static_cast<int>(target) * field.lineHeight);
        return positionAt(field, place);
    };
    switch (character) {
    case kLeftCharacter:
        return toEdge ? field.lineStarts[line] : byWord ? wordStart(text, field.caret) : std::max(field.caret - 1, 0);
    case kRightCharacter:
        return toEdge ? lineEnd(field, line) : byWord ? wordEnd(text, field.caret) : std::min(field.caret + 1, length);
    case kUpCharacter:
        // Up in the first line leads to the start of the text, and down in the last line to its
        // end.
        return line == 0 ? 0 : sameColumn(line - 1);
    case kDownCharacter:
        return line + 1 == field.lineStarts.size() ? length : sameColumn(line + 1);
    case kHomeCharacter:
        return byWord ? 0 : field.lineStarts[line];
    case kEndCharacter:
        return byWord ? length : lineEnd(field, line);
    default:
        return -1;
    }
}

bool isMovingKey(int character) {
    // The range relies on the codes of the arrows following one another, with left first and down
    // last.
    return (character >= kLeftCharacter && character <= kDownCharacter) || character == kHomeCharacter ||
           character == kEndCharacter;
}

void moveCaret(Field& field, int character, bool extend, bool byWord) {
    int target = destination(field, character, byWord, false);
    // Without shift, left and right only close an open selection: from 3 to 7, left goes to 3 and
    // right to 7, not one letter further.
    if (!extend && field.selStart != field.selEnd && !byWord) {
        if (character == kLeftCharacter) target = field.selStart;
        if (character == kRightCharacter) target = field.selEnd;
    }
    // While extending, the anchor stays and only the caret moves, which lets the selection shrink
    // and turn round.
    select(field, extend ? field.anchor : target, target);
}

void erase(Field& field, bool forwards, bool byWord) {
    int start = field.selStart, end = field.selEnd;
    const std::u32string_view text = textOf(field);
    // An open selection is removed as it is, whatever the direction or word setting. Otherwise one
    // letter or word is chosen here; at the edge of the text the range stays empty and no step is
    // recorded.
    if (start == end) {
        if (forwards) {
            end = byWord ? wordEnd(text, end) : std::min<int>(end + 1, static_cast<int>(text.size()));
        } else {
            start = byWord ? wordStart(text, start) : std::max(start - 1, 0);
        }
    }
    if (start != end) edit(field, start, end, {}, false);
}

bool takeBack(Field& field, std::vector<Edit>& from, std::vector<Edit>& to, bool forwards) {
    if (from.empty()) return false;
    Edit step = std::move(from.back());
    from.pop_back();
    // For a step at 4 that put "dog!" in place of "cat", undo replaces 4 to 8 with "cat" and redo
    // replaces 4 to 7 with "dog!".
    const std::u32string& gone = forwards ? step.removed : step.inserted;
    const std::u32string& back = forwards ? step.inserted : step.removed;
    // Calls replaceText and not edit, which would record a new step and clear the redo list.
    if (!replaceText(field, step.start, step.start + static_cast<int>(gone.size()), back)) return false;
    const int end = step.start + static_cast<int>(back.size());
    if (forwards) {
        select(field, end, end);
    } else {
        // Undo brings back the selection from before the change, while redo leaves the caret
        // behind the text.
        select(field, step.selStart, step.selEnd);
    }
    // Later typing then begins its own step and doesn't join one that was undone and done again.
    step.typing = false;
    to.push_back(std::move(step));
    refresh(field);
    return true;
}

} // namespace

TEHandle TENew(const Rect* destRect, const Rect* viewRect) {
    GrafPtr port = nullptr;
    GetPort(&port);
    Handle text = NewHandle(0);
    if (!port || !text) return nullptr;
    Field* field = new Field;
    field->destRect = *destRect;
    field->viewRect = *viewRect;
    field->hText = text;
    // Font, style and size are taken from the current port now; a later change to the port doesn't
    // reach the field.
    field->txFont = port->txFont;
    field->txFace = port->txFace;
    field->txSize = port->txSize;
    field->inPort = port;
    const FontInfo info = MeasureTypeface(fontOf(*field));
    field->fontAscent = info.ascent;
    field->lineHeight = static_cast<int16_t>(info.ascent + info.descent + info.leading);
    layOut(*field);
    // The handle is the address of master, so it is valid until TEDispose deletes the Field.
    return &field->master;
}

void TEDispose(TEHandle record) {
    if (!record) return;
    // The text handle belongs to the record, so one obtained from TEGetText ends with it.
    DisposeHandle((*record)->hText);
    if (typed == &fieldOf(record)) typed = nullptr;
    delete &fieldOf(record);
}

void TESetText(const void* text, int32_t length, TEHandle record) {
    // A negative length counts as an empty text.
    TESetUTF8(UTF8FromMacRoman({static_cast<const char*>(text), static_cast<size_t>(std::max(length, 0))}), record);
}

void TESetUTF8(std::string_view text, TEHandle record) {
    Field& field = fieldOf(record);
    // Cut to the limit first, so that replaceText doesn't refuse a long text.
    const std::u32string letters = lettersFor(field, text).substr(0, kMostText);
    const int size = static_cast<int>(letters.size());
    replaceText(field, 0, static_cast<int>(textOf(field).size()), letters);
    // The positions in the old steps mean nothing in the new text.
    field.undo.clear();
    field.redo.clear();
    select(field, size, size);
    OffsetRect(&field.destRect, hasOneLine(field) ? field.viewRect.left - field.destRect.left : 0, 0);
}

std::string TEGetUTF8(TEHandle record) { return utf8Of(textOf(fieldOf(record))); }

// The record's own handle and not a copy. A program that writes into it has to call TECalText
// afterwards, so that letters and the lines follow.
CharsHandle TEGetText(TEHandle record) { return (*record)->hText; }

void TESetSelect(int32_t start, int32_t end, TEHandle record) {
    Field& field = fieldOf(record);
    // An end before the start gives a caret at start.
    select(field, start, std::max(start, end));
    refresh(field);
}

void TESetAlignment(int16_t alignment, TEHandle record) {
    (*record)->just = alignment;
    // Line breaks don't depend on the alignment, so scrolling and drawing are enough.
    refresh(fieldOf(record));
}

int16_t TEFeatureFlag(int16_t feature, int16_t action, TEHandle record) {
    Field& field = fieldOf(record);
    bool* flag = feature == teFAutoScroll        ? &field.autoScroll
                 : feature == teFWhiteBackground ? &field.usesLook
                 : feature == teFAnyLetters      ? &field.anyLetters
                                                 : nullptr;
    if (!flag) return 0;
    const bool before = *flag;
    // teBitTest only reads, teBitSet sets, and other actions clear. The answer is the value from
    // before.
    if (action != teBitTest) *flag = action == teBitSet;
    return before;
}

void TEAutoView(bool scrollCaretIntoView, TEHandle record) { fieldOf(record).autoScroll = scrollCaretIntoView; }

void TECalText(TEHandle record) {
    Field& field = fieldOf(record);
    const std::span<uint8_t> open = HandleBytes(field.hText);
    // teLength may have been written by the program, so it is held within the real size of the
    // handle.
    const std::string roman(open.begin(), open.begin() + std::clamp<ptrdiff_t>(field.teLength, 0, std::ssize(open)));
    // Letters are read anew only if the Mac Roman text differs. Otherwise a letter that hText
    // holds as "?" would be lost although nobody changed the text.
    if (!std::ranges::equal(roman, field.letters, {}, {}, romanOf)) field.letters = lettersOf(roman);
    layOut(field);
    takeSelection(field);
}

void TEActivate(TEHandle record) {
    Field& field = fieldOf(record);
    if (field.active) return;
    field.active = 1;
    typed = &field;
    takeSelection(field);
    field.caretShown = true;
    field.caretTime = TickCount();
    draw(field);
}

void TEDeactivate(TEHandle record) {
    if (!(*record)->active) return;
    (*record)->active = 0;
    // Another field may have been activated before this one was left, and it then keeps the
    // keyboard.
    if (typed == &fieldOf(record)) typed = nullptr;
    draw(fieldOf(record));
}

bool FieldCaret(Rect* caret) {
    if (!typed) return false;
    const PortGuard port(typed->inPort);
    *caret = caretOf(*typed);
    Point corner{};
    // The port's origin in screen coordinates is the distance by which the local caret has to
    // move.
    LocalToGlobal(&corner);
    OffsetRect(caret, corner.h, corner.v);
    return true;
}

// Turns digits of other scripts into 0 to 9 for a field limited to Mac Roman, which lacks them:
// U+0663 becomes "3". Other letters, and those for a field that takes any, come back unchanged.
char32_t LetterForField(char32_t letter) {
    if (!typed || typed->anyLetters) return letter;
    // Arabic, Persian, Hindi, Bengali, Thai, Japanese
    for (const char32_t zero : {U'\u0660', U'\u06F0', U'\u0966', U'\u09E6', U'\u0E50', U'\uFF10'})
        if (letter >= zero && letter < zero + 10) return U'0' + (letter - zero);
    return letter;
}

void TEIdle(TEHandle record) {
    Field& field = fieldOf(record);
    // Has to be called regularly for the caret to blink. With an open selection there is no caret
    // to draw, so nothing happens.
    if (!field.active || field.selStart != field.selEnd || TickCount() - field.caretTime < kCaretTicks) return;
    field.caretShown = !field.caretShown;
    field.caretTime = TickCount();
    draw(field);
}

void TEClick(Point local, bool extend, TEHandle record) {
    // Shared by the fields, and kept between calls so that quick clicks add up: one sets the
    // caret, two take words, three or more the whole text.
    static ClickMemory last(3);
    static int count = 0;
    Field& field = fieldOf(record);
    takeSelection(field);
    count = last.Add(local, LastInputTicks(), GetDblTime() - 1) ? count + 1 : 1;

    const int first = positionAt(field, local);
    // Held for the whole drag, because select changes field.anchor when a double click widens the
    // range to words.
    const int anchor = extend ? field.anchor : first;
    const auto follow = [&](Point where) {
        const std::u32string_view text = textOf(field);
        const int position = positionAt(field, where);
        if (count >= 3) {
            select(field, 0, static_cast<int>(text.size()));
        } else if (count == 2) {
            // The ends are put in order, so dragging leftwards takes whole words too.
            const auto [start, end] = wordsBetween(text, std::min(anchor, position), std::max(anchor, position));
            select(field, start, end);
        } else {
            select(field, anchor, position);
        }
        refresh(field);
    };
    follow(local);
    MouseTrackingResult result = 0;
    Point where = local;
    // A timeout after 0.05 seconds also leads to follow, so the field goes on scrolling while the
    // mouse is held still outside the view.
    while (TrackMouseLocationWithOptions(field.inPort, 0, 0.05, &where, nullptr, &result) == noErr ||
           result == kMouseTrackingTimedOut) {
        if (result == kMouseTrackingMouseUp) break;
        follow(where);
    }
}

void TEKey(int16_t character, TEHandle record) {
    Field& field = fieldOf(record);
    takeSelection(field);
    if (isMovingKey(character)) {
        moveCaret(field, character, false, false);
    } else if (character == kBackspaceCharacter || character == kDeleteCharacter) {
        erase(field, character == kDeleteCharacter, false);
    } else if (character >= ' ' || (character == kReturnCharacter && !hasOneLine(field))) {
        const char32_t letter = UnicodeFromMacRoman(static_cast<uint8_t>(character));
        edit(field, field.selStart, field.selEnd, {&letter, 1}, true);
    }
    refresh(field);
}

bool TELetter(char32_t letter, TEHandle record) {
    Field& field = fieldOf(record);
    // A field limited to Mac Roman refuses, and the caller has to send the letter another way,
    // such as TEKey.
    if (!field.anyLetters) return false;
    takeSelection(field);
    edit(field, field.selStart, field.selEnd, {&letter, 1}, true);
    refresh(field);
    return true;
}

void TEUpdate(const Rect* area, TEHandle record) {
    Field& field = fieldOf(record);
    const PortGuard port(field.inPort);
    const ClipGuard clip;
    // Without an area the whole view is drawn. draw cuts its own clip from this one, so nothing
    // outside the area is painted.
    Region visible = field.inPort->clip & Region(area ? *area : field.viewRect);
    SetClip(&visible);
    draw(field);
}

void TECopy(TEHandle record) {
    Field& field = fieldOf(record);
    takeSelection(field);
    // With nothing selected, the clipboard keeps what it has.
    if (field.selStart == field.selEnd) return;
    const std::string whole = utf8Of(textOf(field).substr(field.selStart, field.selEnd - field.selStart));
    const std::string text = MacRomanFromUTF8(whole);
    ScrapRef scrap = nullptr;
    if (ClearCurrentScrap() != noErr || GetCurrentScrap(&scrap) != noErr) return;
    PutScrapFlavor(scrap, kScrapFlavorTypeText, kScrapFlavorMaskNone, static_cast<int32_t>(text.size()), text.data());
    // The second form is added only when the first can't hold every letter; clipboardText then
    // prefers it.
    if (!FitsMacRoman(whole))
        PutScrapFlavor(scrap, kScrapFlavorTypeUTF8, kScrapFlavorMaskNone, static_cast<int32_t>(whole.size()),
                       whole.data());
}

void TECut(TEHandle record) {
    TECopy(record);
    TEDelete(record);
}

void TEPaste(TEHandle record) {
    Field& field = fieldOf(record);
    takeSelection(field);
    std::string text = clipboardText();
    if (text.empty()) return;
    if (hasOneLine(field)) {
        // Returns at the end are dropped and the others become spaces, as a single line can't show
        // them: "a", return, "b", return becomes "a b".
        while (!text.empty() && text.back() == 13)
            text.pop_back();
        std::ranges::replace(text, '\r', ' ');
    }
    edit(field, field.selStart, field.selEnd, lettersFor(field, text), false);
    refresh(field);
    // Tells the program that the field couldn't take some of the pasted letters as they were.
    if (!field.anyLetters && !FitsMacRoman(text)) QueueEvent(MakeEvent(kEventClassApplication, kEventLettersReplaced));
}

void TEDelete(TEHandle record) {
    Field& field = fieldOf(record);
    takeSelection(field);
    if (field.selStart != field.selEnd) edit(field, field.selStart, field.selEnd, {}, false);
    refresh(field);
}

// The two lists trade places between undo and redo, so a step taken from one goes to the other.
bool TEUndo(TEHandle record) { return takeBack(fieldOf(record), fieldOf(record).undo, fieldOf(record).redo, false); }
bool TERedo(TEHandle record) { return takeBack(fieldOf(record), fieldOf(record).redo, fieldOf(record).undo, true); }

bool TEKeyEvent(const EventRecord& event, TEHandle record) {
    Field& field = fieldOf(record);
    takeSelection(field);
    const int character = event.message & charCodeMask;
    const bool command = event.modifiers & cmdKey, shift = event.modifiers & shiftKey;
    if (isMovingKey(character)) {
        // A single line has no use for up and down, so false leaves them to the caller.
        if (hasOneLine(field) && (character == kUpCharacter || character == kDownCharacter)) return false;
        // Shift extends the selection, and command moves by words, or with home and end to the
        // edges of the text.
        moveCaret(field, character, shift, command);
    } else if (character == kBackspaceCharacter || character == kDeleteCharacter) {
        erase(field, character == kDeleteCharacter, command);
    } else if (command) {
        // With shift held the character may arrive as a capital, and shift-command-Z has to reach
        // the same case.
        switch (std::tolower(character)) {
        case 'a':
            select(field, 0, kMostText);
            break;
        case 'c':
            TECopy(record);
            break;
        case 'x':
            TECut(record);
            break;
        case 'v':
            TEPaste(record);
            break;
        case 'z':
            shift ? TERedo(record) : TEUndo(record);
            break;
        case 'y':
            TERedo(record);
            break;
        default:
            // Unknown commands go back to the caller and aren't typed as letters, which is why
            // command is tested before the text keys.
            return false;
        }
    } else if (character >= ' ' || (character == kReturnCharacter && !hasOneLine(field))) {
        TEKey(static_cast<int16_t>(character), record);
    } else {
        return false;
    }
    refresh(field);
    return true;
}
