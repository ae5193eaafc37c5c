// The numbers of all tokens and parameters by name (token_undo, parameter_radius_slider), and their handlers
// (proc_undo, proc_radius_slider). A handler is defined where its operation lives. An undo step is named by its
// command's token too.
#pragma once

#include "Source/Scripting/TokenRegistry.h"

#include <algorithm>

enum : int16_t {
#define TOKEN(name, number, ...) token_##name = number,
#define LONG_PARAMETER(name, number, keyword) parameter_##name = number,
#define SHORT_PARAMETER(name, number, keyword) parameter_##name = number,
#include "Source/Scripting/Vocabulary.inc"
};

#define TOKEN(name, ...) script_handler proc_##name;
#define LONG_PARAMETER(name, number, keyword) script_handler proc_##name;
#define SHORT_PARAMETER(name, number, keyword) script_handler proc_##name;
#include "Source/Scripting/Vocabulary.inc"

// The highest numbers.
inline constexpr int16_t kLastToken = std::max<int16_t>({
#define TOKEN(name, ...) token_##name,
#include "Source/Scripting/Vocabulary.inc"
});
inline constexpr int16_t kLastParameter = std::max<int16_t>({
#define LONG_PARAMETER(name, ...) parameter_##name,
#define SHORT_PARAMETER(name, ...) parameter_##name,
#include "Source/Scripting/Vocabulary.inc"
});

// Registers everything. Called once, before any other use of scripts.
bool initialize_scripts();

// The keyword that begins a token's line of text; empty for tokens without one.
const char* keyword_of_token(int16_t token, bool alternate);
const char* keyword_of_parameter(int16_t number);
