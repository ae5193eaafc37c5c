// Typing into a text, its clipboard commands, and selecting with the pointer.
#include "Platform/Basics/Time.h"
#include "Platform/Events/LateInput.h"
#include "Platform/Text/Typing.h"
#include "RIPLib/Source/BrushEngine/EngineMath.h"
#include "Source/CanvasOps/SystemClipboard.h"
#include "Source/Dialogs/Alerts.h"
#include "Source/Document/Picture.h"
#include "Source/Document/Undo/UndoPool.h"
#include "Source/Document/Undo/UndoStep.h"
#include "Source/Scripting/Vocabulary.h"
#include "Source/Shapes/ShapeEdit.h"
#include "Source/Text/TextLayer.h"
#include "Source/Text/TextPlacement.h"
#include "Source/Text/TextTokens.h"
#include "Source/Text/TextTool.h"
#include "Source/Text/TextUndo.h"

namespace {

// The end that stays when a click with the shift key moves the nearer one.
size_t FartherEnd(TextRange range, size_t from) {
    // With 10 to 20 selected, a click at 12 keeps 20 and one at 18 keeps 10; in the very middle,
    // at 15, the end stays. The test against range.end has to come first, because the subtractions
    // are unsigned.
    return from > range.end || (from >= range.start && range.end - from < from - range.start) ? range.start : range.end;
}

// The letter that was typed last.
struct {
    const CText* text = nullptr;
    uint32_t step = 0; // the stamp of its step of undo
    size_t caret = 0;  // behind it
    uint32_t when = 0;
} typed;

// Nothing else was done since, not even undone.
bool TypingIsLastStep(const CText* text) {
    const canvas* doc = canvas::main_buffer;
    const undo_stack_entry* last = doc ? newest_undo_step(doc) : nullptr;
    // Undoing a later step makes the typing the newest step again, and the stamp alone would
    // match. The steps waiting in the redo queue tell that case apart.
    return typed.text == text && last && last->stamp == typed.step && emptyqueue(&doc->redo_queue);
}

bool GoesOnTyping(const TextRange& range) {
    constexpr uint32_t kPause = 3 * 60; // ticks
    // At 60 ticks a second the pause is three seconds. The unsigned difference stays right when
    // the tick count wraps. A caret that has moved from behind the last letter ends the run as
    // well.
    return range.size() == 0 && range.start == typed.caret && TickCount() - typed.when < kPause;
}

} // namespace

// With its text null, `typed` matches no CText, so the next letter opens a step of its own.
void end_typing() { typed = {}; }

// Typing, deleting, cutting and pasting all change the characters here. Callers record the command
// first, as nothing is recorded here. An empty range with empty text leaves before a step of undo
// is opened.
void CText::Replace(int16_t command, const TextRange& range, std::string_view text, bool in_last_step) {
    if (range.size() == 0 && text.empty()) return;
    CChangesBool& dirty = canvas::main_buffer->dirty;
    const CChangesBool was_changed = dirty;
    // The step that is joined already holds the characters from before its first letter, so saving
    // them again would make undo stop in the middle of a word.
    if (in_last_step) {
        dirty = true;
    } else {
        begin_item_edit(command);
        add_undo_text_characters(fLayer);
        done_with_undo();
    }
    const Rect before = fLayer->bounds;
    // Taken before the characters change, since FittingCurve compares it with the new length.
    const float length = fPlacement->LineLength();
    fPlacement->Replace(range, text);
    UpdateFloaterBounds();
    if (const auto fitting = FittingCurve(length)) TakeFittingCurve(*fitting);
    update_text_layer_name(fLayer);
    RedrawChange(before, false);
    layers_changed();
    if (in_last_step && was_changed) dirty = was_changed; // that step takes it back, too
}

void CText::InsertCharacter(char code, std::optional<bool> goes_on) {
    const TextRange range = fPlacement->GetSelection();
    if (code == '\0') return;
    // What is selected gives way to the letter, so it doesn't count: a text of 1023 letters with
    // one selected still takes another.
    if (fPlacement->Count() - range.size() >= kLongestText) return SysBeep(1);
    // A script's answer replaces the test of caret and pause, but it can't join a letter to a step
    // that is no longer the newest.
    const bool joined = TypingIsLastStep(this) && goes_on.value_or(GoesOnTyping(range));
    rec_text_char(range, code, joined);
    Replace(token_text_char, range, {&code, 1}, joined);
    // Read after Replace, when the newest step is the one that holds this letter, whether it was
    // just opened or joined.
    if (const undo_stack_entry* step = newest_undo_step(canvas::main_buffer))
        typed = {this, step->stamp, range.start + 1, TickCount()};
}

void CText::DeleteCharacter() {
    if (Empty()) return;
    TextRange range = fPlacement->GetSelection();
    // Recorded before the range grows backwards, so a bare caret is recorded as an empty range.
    rec_text_range(token_text_delete, range);
    // At the start of the text there is nothing before the caret. The range stays empty then, and
    // Replace leaves without a step.
    if (range.size() == 0 && range.start > 0) --range.start;
    Replace(token_text_delete, range, {});
}

void CText::RemoveSelection(int16_t command) {
    const TextRange range = fPlacement->GetSelection();
    if (range.size() == 0) return;
    rec_text_range(command, range);
    Replace(command, range, {});
}

void CText::Copy() const {
    const TextRange range = fPlacement->GetSelection();
    if (range.size() == 0) return;
    write_text_scrap(GetText().substr(range.start, range.size()));
}

void CText::Cut() {
    // Copy has to read the selection before RemoveSelection takes it out. With nothing selected,
    // both leave clipboard and text as they were.
    Copy();
    RemoveSelection(token_text_cut);
}

void CText::Clear() { RemoveSelection(token_text_clear); }

void CText::Paste() {
    std::string text = read_text_scrap();
    // Each pass searches from the beginning again, so kInPlaceOfTab must not contain a tab itself,
    // or the loop would not end.
    for (size_t tab; (tab = text.find('\t')) != text.npos;)
        text.replace(tab, 1, kInPlaceOfTab);
    if (text.empty()) return;
    constexpr int16_t kTextFull = 805;
    // Worked out before PasteInner changes the count, and after the tabs, whose replacement may
    // have another length. The alert comes once the part that fits is in.
    const bool fits = text.size() <= kLongestText - (fPlacement->Count() - fPlacement->GetSelection().size());
    PasteInner(text);
    if (text_scrap_lacks_letters()) RefuseLetters(true);
    if (!fits) note_alert(kTextFull);
}

void CText::PasteInner(std::string_view text) {
    const TextRange range = fPlacement->GetSelection();
    // In a text of 1000 letters with 10 selected there is room for 1023 - 990 = 33. Without a null
    // character find gives npos, and the room alone decides.
    text = text.substr(0, std::min(text.find('\0'), kLongestText - (fPlacement->Count() - range.size())));
    rec_text_paste(range, text);
    Replace(token_text_paste, range, text);
}

void CText::SetSelection(const TextRange& range) {
    // Setting the selection that is already there doesn't break a run of typing.
    if (range != fPlacement->GetSelection()) end_typing();
    fPlacement->SetSelection(range);
    RedrawFloater();
}

bool CText::SelectionDown(Vector2D p, const DocEvent& e) {
    if (!fPlacement->PointInsideTextBox(p, zoom_of(*e.canvas))) return false;
    const size_t pressed = fPlacement->FindInsertionPoint(p);
    const bool extend = e.modifiers & shiftKey;
    const bool words = !extend && fLastClick.IsSecond(e.localPoint, LastInputTicks(), GetDblTime() - 1);
    // A click that extends or selects words isn't remembered, so the next press can't count as
    // second to it.
    extend || words ? fLastClick.Forget() : fLastClick.Remember(e.localPoint);

    const auto around = [&](size_t at) { return words ? fPlacement->WordSearch(at) : TextRange{at, at}; };
    // The anchor is fixed at the press and stays selected throughout the drag: the far end with
    // shift, the word on a second click, otherwise the caret.
    const TextRange anchor = around(extend ? FartherEnd(fPlacement->GetSelection(), pressed) : pressed);
    const auto reach = [&](size_t at) {
        // With the word 5 to 9 as anchor, reaching the word 12 to 15 selects 5 to 15, and reaching
        // back to the word 0 to 3 selects 0 to 9.
        const TextRange wanted{std::min(anchor.start, around(at).start), std::max(anchor.end, around(at).end)};
        if (wanted == fPlacement->GetSelection()) return;
        end_typing();
        fPlacement->SetSelection(wanted);
        RedrawChange(fLayer->bounds, true);
    };
    // Called before the pointer is followed, so that a click without movement also sets the
    // selection.
    reach(pressed);
    follow_pointer(
        e, {}, [&](fixed_pair place) { reach(fPlacement->FindInsertionPoint(FromFixed(place))); }, nullptr);
    SetSelection(fPlacement->GetSelection());
    return true;
}
