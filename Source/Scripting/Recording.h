// Recording of commands.
#pragma once

#include "Platform/Basics/Types.h"

// Records a command without parameters.
void rec_token(int16_t token);
void rec_short_parameter_change(int16_t number, int16_t value);

// While suspended nothing is recorded: commands that run other commands record only themselves.
bool temp_suspend_broadcasting();
void temp_resume_broadcasting(bool previous);

void rec_c_string(int16_t token, const char* text);
