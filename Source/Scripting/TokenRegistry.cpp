/*
 * Keeps the tables that lead from a token number, parameter number or keyword to its handler.
 * Registration fills them and reports a number that is out of range or taken instead of
 * overwriting an entry. Lookups by number index an array directly, while keywords form a list in
 * the order they were registered.
 */
#include "Source/Scripting/TokenRegistry.h"

#include "Source/Dialogs/Alerts.h"
#include "Source/Scripting/Recording.h"
#include "Source/Scripting/Vocabulary.h"

#include <array>
#include <cstring>
#include <vector>

namespace {

// Messages of string list 1.
constexpr int16_t kTooManyKeywords = 458;
constexpr int16_t kKeywordTaken = 459;
constexpr int16_t kTokenOutOfRange = 460;
constexpr int16_t kTokenNumberTaken = 461;
constexpr int16_t kParameterOutOfRange = 462;
constexpr int16_t kParameterNumberTaken = 463;

std::array<token_entry, kLastToken + 1> tokens;
std::array<parameter_entry, kLastParameter + 1> parameters;
// An upper bound for the list: 100 tokens and 50 parameters would allow 250 keywords.
constexpr size_t kMostKeywords = 2 * std::size(tokens) + std::size(parameters); // a token may have two
std::vector<keyword_entry> keywords;

template <typename Table>
auto* entry_of(Table& table, int16_t number) {
    // A negative number wraps to 32768 or more, -1 to 65535, so a single comparison covers both
    // ends of the range.
    const auto index = static_cast<uint16_t>(number);
    return index < table.size() ? &table[index] : nullptr;
}

void add_keyword(const keyword_entry& entry) {
    if (keywords.size() == kMostKeywords)
        stop_alert(kTooManyKeywords);
    else
        keywords.push_back(entry);
}

} // namespace

const token_entry* find_token(int16_t token) { return entry_of(tokens, token); }
const parameter_entry* find_parameter(int16_t number) { return entry_of(parameters, number); }
// This is a view of the vector, not a copy. Registering another keyword or clearing the registry
// can invalidate it, so fetch it again afterwards.
std::span<const keyword_entry> registered_keywords() { return keywords; }

script_handler* handler_of(const token_header& header) {
    if (header.token == kLongParameterToken || header.token == kShortParameterToken) {
        const parameter_entry* entry = find_parameter(header.parameter());
        // The width must agree with the registration: a long change of a parameter registered as
        // short finds no handler.
        return entry && entry->is_long == (header.token == kLongParameterToken) ? entry->handler : nullptr;
    }
    const token_entry* entry = find_token(header.token);
    return entry ? entry->handler : nullptr;
}

// Also frees the numbers that were marked as taken, so everything can be registered anew.
void clear_script_registry() {
    tokens = {};
    parameters = {};
    keywords.clear();
}

// With a null handler the number stays occupied only if the conditions include kTokenTaken. Flags
// are left alone, so register_token_flags may be called before or after.
void register_token(int16_t token, script_handler* handler, uint16_t conditions) {
    token_entry* entry = entry_of(tokens, token);
    if (!entry) {
        stop_alert(kTokenOutOfRange);
    } else if (entry->handler || entry->conditions & kTokenTaken) {
        stop_alert(kTokenNumberTaken);
    } else {
        entry->handler = handler;
        entry->conditions = conditions;
    }
}

void register_token_flags(int16_t token, uint16_t flags) {
    if (token_entry* entry = entry_of(tokens, token))
        entry->flags |= flags;
    else
        stop_alert(kTokenOutOfRange);
}

void register_parameter_number(int16_t number, script_handler* handler, bool is_long) {
    parameter_entry* entry = entry_of(parameters, number);
    if (!entry)
        stop_alert(kParameterOutOfRange);
    else if (entry->taken)
        stop_alert(kParameterNumberTaken);
    else
        *entry = {handler, is_long, true};
}

// Does not look for duplicates, unlike register_keyword_alternate, so a word can stand in the list
// twice.
void register_keyword(const char* keyword, script_handler* handler) { add_keyword({keyword, handler, false}); }

void register_keyword_alternate(const char* keyword, script_handler* handler, bool alternate) {
    for (const keyword_entry& entry : keywords) {
        if (std::strcmp(entry.keyword, keyword) == 0) {
            stop_alert(kKeywordTaken);
            return;
        }
    }
    add_keyword({keyword, handler, alternate});
}
