// The text tool: it makes text layers, and types into the current one.
#pragma once

#include "Source/DocumentView/Tools/Tool.h"

#include <functional>
#include <string_view>

struct cruiser;
struct text_cruiser;

std::unique_ptr<Tessary::Umbrane::Tools::CTool> MakeTextTool();

text_cruiser* active_text_layer();      // the current layer of the active document, when it is one
bool is_left_text(const cruiser* item); // by Escape, and still chosen
text_cruiser* text_in_hand();           // the active one. Once it is left, or hidden, the bar is for the next
bool is_typing();                       // the text tool is current, and that layer selected
bool typing_caret(Rect* screen);        // where that shows its caret; false when nothing is being typed
bool is_in_text_box(const cruiser* item, const DocEvent& e);
bool is_on_chosen_text(const DocEvent& e); // which has letters in sight
bool is_over_text_box(const DocEvent& e);  // that a click takes up
float zoom_of(const canvas& doc);

// A new, selected text at a 16.16 place, as a step of undo.
text_cruiser* create_text_layer(canvas* doc, const Fixed* where);

inline constexpr std::string_view kInPlaceOfTab = "    "; // texts have no tab stops
void insert_text_character(canvas* doc, uint8_t character);
void delete_text_character(canvas* doc, uint8_t key, bool word = false); // before the caret, or behind it
void text_tool_return(canvas* doc);
// An arrow, Home or End; the others change nothing. By words, Home and End go through the whole text.
void move_text_caret(canvas* doc, uint8_t key, bool by_words = false);
void extend_text_selection(canvas* doc, uint8_t key, bool by_words = false);
void before_text_is_picked(canvas* doc, const cruiser* text); // in a list: leaving it goes back to what is chosen now
void forget_text(const cruiser* text);                        // it is being freed, and another may get its address
// What this gives leaves a text that a script has chosen meanwhile, and sets the next one's settings as they are now.
std::function<void()> keep_next_text();
void leave_text(canvas* doc); // an empty one goes; another stays chosen, and keys are shortcuts again
// One that a command chooses in place of the last, as when that is deleted, is left as that was.
void leave_next_text(const cruiser* last, cruiser* next);
// Before new paint is laid: a text goes on being one, and its painter goes on with the layer from before. One that he
// has chosen in the list stays chosen. Not for what changes only what is there: that may be the letters.
void leave_text_to_paint(canvas* doc);
void text_loop(canvas* doc); // blinks the caret
// An empty text goes, and the layer is chosen again that was chosen before it was made or picked. So it is after one
// that was left, but the layer adjuster takes that.
void text_tool_changed(canvas* doc);
void select_all_text(canvas* doc); // of its current layer
// Cut, copy, paste or clear, by their tokens.
void text_edit_command(text_cruiser* item, int16_t command);
void text_handle_down(text_cruiser* item, const DocEvent& e, int handle); // scales, turns or slants it
