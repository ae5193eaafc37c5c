// Recording what is done to text layers.
#pragma once

#include "Platform/Basics/Types.h"

#include <string_view>

struct TextRange;
struct text_cruiser;

void rec_text_create(const Fixed* where);
// Each with the selection as it is before.
void rec_text_char(const TextRange& range, char code, bool joined); // to the step of the letter before
void rec_text_range(int16_t token, const TextRange& range);         // delete, cut or clear
void rec_text_paste(const TextRange& range, std::string_view text);
// Each as the text is afterwards.
void rec_text_parameter_change(const text_cruiser* item);
void rec_text_curve_change(const text_cruiser* item);
