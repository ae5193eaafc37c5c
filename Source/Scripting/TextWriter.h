// Sessions written as script text.
#pragma once

#include "Platform/Basics/Time.h"
#include "Platform/Basics/Types.h"

#include <cstdio>
#include <string>

struct session_channel;

// What can't be written as text ends it there; false then.
bool session_to_text_file(session_channel& session, FILE* file);

// For handlers in print mode: a whole line, its line end included.
void script_output(const char* text);
[[gnu::format(printf, 1, 2)]] void script_printf(const char* format, ...);
std::string quoted(std::string text); // in quotation marks; there are no escapes, so those within become apostrophes
void output_slider_change(const char* label, int32_t value, int16_t type); // a SliderParameterType
void output_check_box(const char* label, int16_t value);
void output_popup(const char* label, int16_t item);
void DTR2string(const DateTimeRec& time, unsigned char* out); // read again by string2DTR
