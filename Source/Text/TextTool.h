// Typing into the current text layer.
#pragma once

#include "Source/DocumentView/DocEvent.h"

void insert_text_character(canvas* doc, uint8_t character);
void delete_text_character(canvas* doc, uint8_t key); // before the caret, or behind it
void text_tool_return(canvas* doc);
void text_arrow_key(canvas* doc, uint8_t key);
void text_arrow_key_select(canvas* doc, uint8_t key);
void text_loop(canvas* doc);         // blinks the caret
void text_tool_changed(canvas* doc); // its box shows otherwise; an empty text goes
void select_all_text(canvas* doc);   // of its current layer
