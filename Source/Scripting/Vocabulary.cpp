/*
 * Turns the list in Vocabulary.inc into two tables fixed at compile time, one of tokens and one of
 * parameters, and enters them in the script registry. Static assertions walk both tables, so a
 * number used twice or taken from a retired operation stops the build. initialize_scripts empties
 * the registry, sets the retired numbers aside and then registers row by row, through the overload
 * of register_row that fits the row. The keyword lookups read the same tables and need no
 * registration first.
 */
#include "Source/Scripting/Vocabulary.h"

#include "Source/Scripting/SessionChannel.h"

#include <algorithm>

namespace {

// The order of the fields is that of the arguments after the name in TOKEN. An entry may stop
// early: with a number and a keyword alone it gets kDocument, no flags and no alternate.
struct token_row {
    script_handler* handler;
    int16_t token;
    const char* keyword;
    uint16_t conditions = kDocument;
    uint16_t flags = 0;
    const char* alternate = nullptr;
};
struct parameter_row {
    script_handler* handler;
    int16_t number;
    const char* keyword;
    bool is_long;
};

constexpr token_row kTokens[] = {
#define TOKEN(name, ...) {proc_##name, __VA_ARGS__},
#include "Source/Scripting/Vocabulary.inc"
};

constexpr parameter_row kParameters[] = {
#define LONG_PARAMETER(name, number, keyword) {proc_##name, number, keyword, true},
#define SHORT_PARAMETER(name, number, keyword) {proc_##name, number, keyword, false},
#include "Source/Scripting/Vocabulary.inc"
};

// Numbers of operations that are gone. Old sessions hold them.
constexpr int16_t kRetiredTokens[] = {82,  83,  84,  85,  137, 138, 151, 152, 155, 180, 181, 182, 186, 190, 211,
                                      212, 215, 216, 231, 232, 234, 235, 239, 240, 241, 242, 243, 244, 245, 246,
                                      247, 248, 249, 250, 251, 252, 262, 264, 280, 281, 64,  300, 131, 147, 283};
constexpr int16_t kRetiredParameters[] = {5, 6, 40};

// A count of 1 is the row finding itself; 2 means a clash.
static_assert(std::ranges::all_of(kTokens,
                                  [](const token_row& row) {
                                      return std::ranges::count(kTokens, row.token, &token_row::token) == 1 &&
                                             std::ranges::count(kRetiredTokens, row.token) == 0;
                                  }),
              "another token has this number; a new one takes the next");
static_assert(std::ranges::all_of(kParameters,
                                  [](const parameter_row& row) {
                                      return std::ranges::count(kParameters, row.number, &parameter_row::number) == 1 &&
                                             std::ranges::count(kRetiredParameters, row.number) == 0;
                                  }),
              "another parameter has this number; a new one takes the next");

void register_row(const token_row& row) {
    // With an alternate, both keywords lead to one handler, and the last argument tells the two
    // apart. A row without a keyword is still registered by its number.
    if (row.alternate) {
        register_keyword_alternate(row.keyword, row.handler, false);
        register_keyword_alternate(row.alternate, row.handler, true);
    } else if (row.keyword) {
        register_keyword(row.keyword, row.handler);
    }
    register_token(row.token, row.handler, row.conditions);
    if (row.flags) register_token_flags(row.token, row.flags);
}

void register_row(const parameter_row& row) {
    register_keyword(row.keyword, row.handler);
    register_parameter_number(row.number, row.handler, row.is_long);
}

} // namespace

bool initialize_scripts() {
    clear_script_registry();
    initqueue(&session_channels);
    temp_resume_broadcasting(false);
    // No handler stands behind these numbers; kTokenTaken marks them as used.
    for (const int16_t token : {kLongParameterToken, kShortParameterToken})
        register_token(token, nullptr, kTokenTaken);
    for (const int16_t token : kRetiredTokens)
        register_token(token, nullptr, kTokenTaken);
    for (const int16_t number : kRetiredParameters)
        register_parameter_number(number, nullptr, false);
    for (const token_row& row : kTokens)
        register_row(row);
    for (const parameter_row& row : kParameters)
        register_row(row);
    return true;
}

const char* keyword_of_token(int16_t token, bool alternate) {
    const auto* row = std::ranges::find(kTokens, token, &token_row::token);
    // Unknown tokens and those without a keyword both give an empty string, so callers never get
    // null. An alternate that is asked for but missing falls back to the keyword.
    if (row == std::end(kTokens) || !row->keyword) return "";
    return alternate && row->alternate ? row->alternate : row->keyword;
}

const char* keyword_of_parameter(int16_t number) {
    const auto* row = std::ranges::find(kParameters, number, &parameter_row::number);
    return row == std::end(kParameters) ? "" : row->keyword;
}
