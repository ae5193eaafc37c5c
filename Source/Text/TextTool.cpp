/*
 * Turns presses and keys into text layers, letters and selections, and decides which layer is
 * chosen once a text is done with. A press takes up a text under it or makes a new one; keys then
 * go to the selected text. Four marks, last_taken, listed_text, left_text and left_and_moved,
 * outlive a single call and hold bare layer addresses, so forget_text() has to run when a text is
 * freed. The layer to go back to is noted while the earlier layer is still current, before the
 * deselecting.
 */
#include "Source/Text/TextTool.h"

#include "Platform/Events/Keys.h"
#include "Source/CanvasOps/Layers/LayerCommands.h"
#include "Source/CanvasOps/Layers/LayerHints.h"
#include "Source/CanvasOps/Layers/LayerPanel.h"
#include "Source/CanvasOps/Layers/LayerWalk.h"
#include "Source/CanvasOps/SavedStateGuard.h"
#include "Source/Dialogs/Hints.h"
#include "Source/Document/LayerTree.h"
#include "Source/Document/Masks/Channels.h"
#include "Source/Document/Masks/LayerMasks.h"
#include "Source/Document/Picture.h"
#include "Source/Document/Undo/UndoStep.h"
#include "Source/DocumentView/EditArea.h"
#include "Source/DocumentView/Tools/ToolCommands.h"
#include "Source/Palettes/PaletteDrawing.h"
#include "Source/Program/Commands/CommandHandlers.h"
#include "Source/Scripting/Playback.h"
#include "Source/Scripting/Vocabulary.h"
#include "Source/Selections/FloatAndDrop.h"
#include "Source/Selections/FloaterPicking.h"
#include "Source/Shapes/PointEditing.h"
#include "Source/Shapes/ShapeEdit.h"
#include "Source/Shapes/ShapeTools.h"
#include "Source/Text/TextLayer.h"
#include "Source/Text/TextPanel.h"
#include "Source/Text/TextPlacement.h"
#include "Source/Text/TextTokens.h"
#include "Source/Text/TextUndo.h"

using Tessary::Umbrane::Tools::CTool;
using Tessary::Umbrane::Tools::CToolSelector;

namespace {

constexpr uint8_t kForwardDeleteKey = 127;

bool changes_line(uint8_t key) { return key == kUpCharacter || key == kDownCharacter; }
bool goes_forward(uint8_t key) { return key == kRightCharacter || key == kEndCharacter || key == kDownCharacter; }
bool moves_caret(uint8_t key) {
    return goes_forward(key) || key == kLeftCharacter || key == kHomeCharacter || key == kUpCharacter;
}

// Home and End go to the ends of the line, or of the text.
size_t caret_after(const CText& text, size_t caret, uint8_t key, bool by_words) {
    // Up and Down are answered first, so by_words makes no difference to them.
    if (changes_line(key)) return text.Placement().OnNextLine(caret, key == kDownCharacter);
    const std::string letters = text.GetText();
    if (by_words && key == kHomeCharacter) return 0;
    if (by_words && key == kEndCharacter) return letters.size();
    if (by_words) return text.Placement().NextWord(caret, goes_forward(key));
    // In the last line find() gives npos, which min() turns into the end of the text.
    if (key == kEndCharacter) return std::min(letters.find(kCarriageReturn, caret), letters.size());
    if (key == kRightCharacter) return std::min(caret + 1, letters.size());
    // Keeps caret - 1 below from wrapping round.
    if (caret == 0) return 0;
    // With the letters ab, return, cd and the caret at 4, rfind() starts at 3, finds the return at
    // 2, and Home gives 3. In the first line it finds nothing, and npos + 1 wraps to 0.
    return key == kHomeCharacter ? letters.rfind(kCarriageReturn, caret - 1) + 1 : caret - 1;
}

// Null for no document, for a current layer that is no text, and for a text that is current but
// not selected.
CText* selected_text(canvas* doc) {
    const auto* item = doc ? dynamic_cast<text_cruiser*>(doc->current_layer) : nullptr;
    return item && item->selected ? item->text : nullptr;
}

// For what changes letters: a locked layer shows its hint here and then counts as no text, so
// callers just stop.
CText* editable_text(canvas* doc) {
    CText* text = selected_text(doc);
    return text && is_locked(doc->current_layer) ? show_hint(LayerHint::Locked), nullptr : text;
}

bool is_on_text(const DocEvent& e) {
    CruiserIterator walk(&e.canvas->children, false, true);
    while (const cruiser* item = walk.next_item())
        if (!item->is_hidden() && is_in_text_box(item, e)) return true;
    return false;
}

// The text that was made or picked last, and the layer that was chosen before: it may be gone by now.
struct {
    // Only compared, never followed. forget_text() clears it before another layer can get the same
    // address.
    const cruiser* text = nullptr;
    // Looked up in the document before it is used, as forget_text() does not clear it when this
    // layer alone is freed. Null means that nothing was chosen.
    cruiser* before = nullptr;
} last_taken;

// The next one below that a brush can paint on, and that stands in the list.
cruiser* layer_below(canvas* doc, const cruiser* text) {
    CruiserIterator walk(&doc->children, false, false);
    bool is_below = false;
    while (cruiser* item = walk.prev_item()) {
        const bool is_listed = !walk.find_enclosing_closed_group(nullptr);
        if (is_below && is_listed && item->has_pixels() && !item->is_hidden() && !is_locked(item)) return item;
        // Set after the test above, so the text itself is never the answer.
        is_below |= item == text;
    }
    return nullptr;
}

// From one text to the next it stays the same. A text that its file had chosen, and one whose layer has gone, give way
// to the layer below.
cruiser* layer_before_text(canvas* doc) {
    cruiser* chosen = doc->current_layer;
    // Without a selected text, the current layer is itself the one to go back to; it may be null.
    if (!selected_text(doc)) return chosen;
    cruiser* before = last_taken.before;
    // A null before counts as known: nothing was chosen then, and null is the answer.
    const bool is_known = chosen == last_taken.text && (!before || real_find_enclosing_group(doc, before));
    return is_known ? before : layer_below(doc, chosen);
}

// Written to its end: it stays chosen, but keys and the bar are no longer for it.
cruiser* left_text = nullptr;
// Chosen in the list, and not written into since: whoever paints then may mean it.
const cruiser* listed_text = nullptr;
// The layer adjuster took it, to move it: back with the text tool it is as before.
const cruiser* left_and_moved = nullptr;

void choose_layer_before_text(canvas* doc) {
    const SavedStateGuard guard(doc);
    // Worked out first, because it goes by the current layer, which the next call gives up.
    cruiser* before = layer_before_text(doc);
    deselect_floater(doc, true);
    if (before) select_floater(doc, before, {.record = true});
}

// The chosen text comes first, if it is in sight; a press on another chooses that.
bool press_on_text(const DocEvent& e) {
    const Vector2D place = FromFixed(picture_place(e));
    CText* text = selected_text(e.canvas);
    if (!text || e.canvas->current_layer->is_hidden() || !text->SelectionDown(place, e)) {
        cruiser* other = text_hit_test(e);
        if (!other) return false;
        const SavedStateGuard guard(e.canvas);
        // Has to see the old layer as current, so it comes before the deselecting. It also marks
        // the text as chosen in the list, which a press in the picture is not, so the next line
        // takes that back.
        before_text_is_picked(e.canvas, other);
        listed_text = nullptr;
        deselect_floater(e.canvas, true);
        select_floater(e.canvas, other, {.record = true});
        // The same press goes on to the text just chosen, so no second click is needed.
        selected_text(e.canvas)->SelectionDown(place, e);
    }
    // A press on a text that was left makes it take keys again.
    left_text = nullptr;
    end_typing();
    update_text_state(e.canvas->current_layer);
    return true;
}

void text_layer_down(const DocEvent& e) {
    if (e.modifiers & cmdKey) return shapes_pointer_down(e);
    leave_channel(e.canvas);
    choose_mask(e.canvas, false);
    const fixed_pair place = picture_place(*e.area, e.localPoint, true);
    if (press_on_text(e)) return;
    // Asked before the new text is made, which could be found here itself.
    const bool over_earlier_text = is_on_text(e);
    text_parameters first = next_text_settings();
    left_text = nullptr;
    // Also taken beforehand, since making the text changes the current layer. If a text is
    // current, this is not that text but the layer to go back to from it.
    cruiser* chosen = layer_before_text(e.canvas);
    text_cruiser* item = create_text_layer(e.canvas, place);
    last_taken = {item, chosen};
    const Rect before = item->bounds;
    // The settings for the next text replace the new layer's own, except for its place and colour.
    // On a curve, the place is moved by the curve's way to minus the offset.
    first.centre = item->text->Parameters().centre;
    if (first.curve_mode != kNoCurve) first.centre += item->text->GetCurve().WayTo(-first.text_offset);
    first.body.colour = item->text->Parameters().body.colour;
    item->text->SetParameters(first);
    item->text->RedrawChange(before, false);
    update_text_state(item);
    rec_text_parameter_change(item); // the panel may stand otherwise when the script is played
    constexpr int16_t kChooseItsLayer = 262;
    if (over_earlier_text) show_hint(kChooseItsLayer);
}

class CTextTool : public CTool {
    void OnMouseDown(const DocEvent& e) override {
        // With the Option key the press belongs to the dropper, and no text is touched.
        if (!DropperDownIfOptionKey(e)) text_layer_down(e);
    }
    void OnTrackCursor(const DocEvent& e) override { set_floater_cursor_and_palettes(e); }
};

} // namespace

std::unique_ptr<CTool> MakeTextTool() { return std::make_unique<CTextTool>(); }

// Goes by the kind of layer alone: the text may be hidden, deselected or left. text_in_hand()
// narrows that down, and is_typing() further.
text_cruiser* active_text_layer() {
    return canvas::main_buffer ? dynamic_cast<text_cruiser*>(canvas::main_buffer->current_layer) : nullptr;
}

text_cruiser* text_in_hand() {
    text_cruiser* item = active_text_layer();
    return item && !item->is_hidden() && !is_left_text(item) ? item : nullptr;
}

bool is_left_text(const cruiser* item) { return item && item == left_text; }

// Both marks are read before either moves on. last is only compared, but it must still carry its
// marks, so this has to come before forget_text(last). A next that is no text inherits nothing.
void leave_next_text(const cruiser* last, cruiser* next) {
    const bool was_left = is_left_text(last), is_moved = last && last == left_and_moved;
    if (!(was_left || is_moved) || !dynamic_cast<text_cruiser*>(next)) return;
    if (last_taken.text == last) last_taken.text = next;
    if (was_left) left_text = next;
    if (is_moved) left_and_moved = next;
}

// Both tests of the layer are needed: text_in_hand() rules out hidden and left texts,
// selected_text() one that is current but not selected.
bool is_typing() {
    return CToolSelector::CurrentTool() == ToolNumber::Text && text_in_hand() && selected_text(canvas::main_buffer) &&
           !global_pbs; // scripts have commands of their own for letters
}

// Writes to screen only when the answer is true. The caret goes from picture to window to screen
// coordinates.
bool typing_caret(Rect* screen) {
    if (!canvas::main_buffer || !is_typing()) return false;
    const UmbrEditArea* area = canvas::main_buffer->GetEditArea();
    if (!area) return false;
    const Rect caret = selected_text(canvas::main_buffer)->Placement().CalculateCaretBounds().PixelRect();
    Rect local;
    area->picture_rect_to_window_rect(&caret, &local);
    *screen = global_rect(area->GetWindow(), local);
    return true;
}

bool is_in_text_box(const cruiser* item, const DocEvent& e) {
    const auto* found = dynamic_cast<const text_cruiser*>(item);
    return found && found->text->Placement().PointInsideTextBox(FromFixed(picture_place(e)), zoom_of(*e.canvas));
}

// Unlike is_over_text_box(), this asks for letters and a visible layer, and does not look at other
// texts.
bool is_on_chosen_text(const DocEvent& e) {
    const cruiser* chosen = e.canvas->current_layer;
    const CText* text = selected_text(e.canvas);
    return text && !text->Empty() && !chosen->is_hidden() && is_in_text_box(chosen, e);
}

bool is_over_text_box(const DocEvent& e) {
    return (selected_text(e.canvas) && is_in_text_box(e.canvas->current_layer, e)) || text_hit_test(e);
}

// The scale is a Fixed: twice kFixedOne gives 2.0.
float zoom_of(const canvas& doc) { return static_cast<float>(doc.transforms.picture_to_window.GetScale()) / kFixedOne; }

text_cruiser* create_text_layer(canvas* doc, const Fixed* where) {
    text_cruiser* item = new_text(where, doc);
    if (const CText* last = selected_text(doc)) last->RedrawFloater();
    flo_deselect(doc);
    begin_item_edit(token_text_create); // Undo chooses again what is chosen now
    deselect_all_items();
    insqueue(doc->children.prev, item);
    // Recorded once the layer is in the list, and within the step begun above.
    add_undo_insert(item, nullptr);
    done_with_undo();
    const Vector2D place = item->text->Parameters().centre;
    // Taken from the text's own centre and not from where, so the script gets the place that the
    // text really has.
    rec_text_create(fixed_pair(DoubleToFixed(place.x), DoubleToFixed(place.y)));
    select_floater(doc, item);
    update_text_state(item);
    set_text_settings_for(false);
    item->text->RedrawFloater();
    layers_changed();
    return item;
}

// Control characters other than the tab insert nothing. A tab goes in as separate spaces, so each
// of them is deleted by itself.
void insert_text_character(canvas* doc, uint8_t character) {
    CText* text = editable_text(doc);
    if (!text) return;
    // Not reached for a locked layer: a refused letter leaves the choice in the list as it was.
    listed_text = nullptr;
    if (character == kTabCharacter) {
        constexpr int16_t kNoTabStops = 371;
        std::ranges::for_each(kInPlaceOfTab, [text](char space) { text->InsertCharacter(space); });
        show_hint_once(kNoTabStops);
    } else if (character >= ' ') {
        text->InsertCharacter(static_cast<char>(character));
    }
}

void delete_text_character(canvas* doc, uint8_t key, bool word) {
    CText* text = editable_text(doc);
    if (!text) return;
    const TextRange range = text->Placement().GetSelection();
    const bool forward = key == kForwardDeleteKey;
    // A plain backward delete leaves the bare caret to DeleteCharacter(). A forward or word delete
    // first selects what is to go: in abc with the caret at 1, forward selects 1 to 2.
    if (range.size() == 0 && (forward || word)) {
        const size_t end = caret_after(*text, range.end, forward ? kRightCharacter : kLeftCharacter, word);
        // Nothing lies that way. Without this, a forward delete at the end of abc would reach
        // DeleteCharacter() with a bare caret and take the c before it.
        if (end == range.end) return;
        // Going backwards, the end handed over here lies before the start.
        text->SetSelection({range.start, end});
    }
    text->DeleteCharacter();
}

void text_tool_return(canvas* doc) {
    if (CText* text = editable_text(doc)) text->InsertCharacter(kCarriageReturn);
}

void move_text_caret(canvas* doc, uint8_t key, bool by_words) {
    CText* text = selected_text(doc);
    if (!text || !moves_caret(key)) return;
    const TextRange range = text->Placement().GetSelection();
    size_t caret = goes_forward(key) ? range.end : range.start;
    const bool by_one = !by_words && (key == kLeftCharacter || key == kRightCharacter);
    // Read before the caret moves, and given back after SetSelection() when the key was Up or
    // Down.
    const float column = text->Placement().Column(caret);
    // With letters selected, Left or Right only drops the selection to that edge: from 3 to 7,
    // Right gives 7 and Left gives 3. Other keys, and moves by words, go on from the edge.
    if (range.size() == 0 || !by_one) caret = caret_after(*text, caret, key, by_words);
    text->SetSelection({caret, caret});
    if (changes_line(key)) text->Placement().KeepColumn(column);
}

void extend_text_selection(canvas* doc, uint8_t key, bool by_words) {
    // The end that stays put while a selection grows or shrinks. It outlives the call, since a
    // range alone does not tell at which end it was begun.
    static size_t startpos = 0;
    CText* text = selected_text(doc);
    if (!text || !moves_caret(key) || changes_line(key)) return;
    const TextRange range = text->Placement().GetSelection();
    if (range.size() == 0) startpos = range.start;
    // With startpos 5 and 5 to 8 selected, Left and Right both move the end. With 3 to 5 selected
    // both move the start, as the end is not beyond startpos.
    const bool end_moves =
        goes_forward(key) ? range.size() == 0 || range.end > startpos : range.size() > 0 && range.start >= startpos;
    const auto [stays, moves] = end_moves ? std::pair(range.start, range.end) : std::pair(range.end, range.start);
    // The moving end may cross the other: from 5 to 8 in the first line, Home hands over 5 and 0,
    // and the selection then lies before startpos.
    text->SetSelection({stays, caret_after(*text, moves, key, by_words)});
}

void before_text_is_picked(canvas* doc, const cruiser* text) {
    // The right side is worked out with the old last_taken still in place, so going from text to
    // text keeps the layer from before the first.
    last_taken = {text, layer_before_text(doc)};
    listed_text = text;
    left_text = nullptr;
    left_and_moved = nullptr;
}

// Goes by the address alone, so the layer may already be on its way out.
void forget_text(const cruiser* text) {
    if (listed_text == text) listed_text = nullptr;
    if (left_text == text) left_text = nullptr;
    if (left_and_moved == text) left_and_moved = nullptr;
    if (last_taken.text == text) last_taken = {};
}

// Call it only while a text is selected. The mark is set before the refresh, so that
// text_in_hand() no longer gives this text by then.
void leave_text(canvas* doc) {
    const CText* text = selected_text(doc);
    if (text->Empty()) return choose_layer_before_text(doc);
    left_text = doc->current_layer;
    end_typing();
    update_text_state(doc->current_layer);
    text->RedrawFloater();
}

void leave_text_to_paint(canvas* doc) {
    // With a channel selected, the paint is not for the layer, and the text can stay chosen.
    const bool is_meant = doc->current_layer == listed_text || is_channel(doc->get_selected_mask());
    if (selected_text(doc) && !is_meant) choose_layer_before_text(doc);
}

std::function<void()> keep_next_text() {
    cruiser* chosen = canvas::main_buffer ? canvas::main_buffer->current_layer : nullptr;
    // All is taken when keep_next_text() is called, not when the result runs. The layers may be
    // gone by then: was_in_hand is only compared, and chosen is looked up before it is used as
    // last_taken.before.
    return [own = next_text_settings(), was_in_hand = text_in_hand(), chosen] {
        text_cruiser* text = text_in_hand();
        // The same text is still in hand, so its settings stay as they are now, and own is
        // dropped.
        if (text && text == was_in_hand) return;
        if (text) {
            last_taken = {text, chosen};
            // Under another tool the text is not left yet, but text_tool_changed() makes it so
            // when the text tool comes back.
            if (CToolSelector::CurrentTool() == ToolNumber::Text)
                left_text = text;
            else
                left_and_moved = text;
            update_text_state(text);
            text->text->RedrawFloater();
        }
        set_next_text_settings(own);
    };
}

void text_loop(canvas* doc) {
    CText* text = is_typing() ? selected_text(doc) : nullptr;
    if (!text || !text->Placement().BlinkCaret()) return;
    Rect caret = text->Placement().CalculateCaretBounds().PixelRect();
    // A negative inset widens the rectangle by the margin of the marks.
    InsetRect(&caret, -text_marks_margin(*doc), -text_marks_margin(*doc));
    inval_picture_rect(doc, &caret);
}

// A left text moves from left_text to left_and_moved when the layer adjuster comes, and stays
// chosen. When the text tool follows, moved matches the current layer and the text is left again.
// For most other tools the layer from before is chosen instead.
void text_tool_changed(canvas* doc) {
    end_typing();
    const CText* text = selected_text(doc);
    // Has to be read before the next line clears left_text.
    const bool was_left = text && is_left_text(doc->current_layer) && !global_pbs; // scripts choose layers themselves
    if (!global_pbs && real_find_enclosing_group(doc, left_text)) left_text = nullptr; // not one of another document
    const cruiser* moved = std::exchange(left_and_moved, was_left ? doc->current_layer : nullptr);
    if (!text) return;
    if (moved == doc->current_layer && CToolSelector::CurrentTool() == ToolNumber::Text) left_text = doc->current_layer;
    // An empty text is given up here only if it was the last one made or picked, and not while a
    // script runs.
    const bool is_given_up = text->Empty() && doc->current_layer == last_taken.text && !global_pbs;
    const bool stays = CToolSelector::CurrentTool() == ToolNumber::LayerAdjuster ||
                       layer_mask::IsLayerMaskSelected(doc->current_layer, doc);
    if (is_given_up || (was_left && !stays)) return choose_layer_before_text(doc);
    update_text_state(doc->current_layer);
    text->RedrawFloater();
    // Comes last, as the text may be gone after it.
    delete_empty_text_floater(doc);
}

void select_all_text(canvas* doc) {
    if (CText* text = selected_text(doc)) text->SetSelection({0, kLongestText});
}

void text_edit_command(text_cruiser* item, int16_t command) {
    constexpr int16_t kNoLettersSelected = 330;
    const bool takes_letters = command == token_copy || command == token_cut;
    // Tested before the lock, so cutting without a selection speaks of the missing letters even in
    // a locked text.
    if (takes_letters && item->text->Placement().GetSelection().size() == 0) return show_hint(kNoLettersSelected);
    if (command == token_copy) return item->text->Copy();
    // Copying has returned by now: it changes nothing, so a lock does not stop it.
    if (is_locked(item)) return show_hint(LayerHint::Locked);
    if (command == token_cut) item->text->Cut();
    if (command == token_paste) item->text->Paste();
    if (command == token_clear) item->text->Clear();
}

void CMDSetTextTool(const CMDParams& params) {
    if (params.mayRun) set_tool(ToolNumber::Text);
}
void CMDConvertTextToShapes(const CMDParams&) { convert_text_to_shapes(); }
