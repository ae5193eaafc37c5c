// Tokens that one table of fields does not describe: those whose text differs from what is stored, those with a line
// for each of their items, and those with a body of bytes.
#pragma once

#include "Source/Scripting/TokenFields.h"

#include <functional>
#include <vector>

using token_fields = std::span<const token_field>;

// As handle_fields, with a table of its own for the text: another order, or other limits than the script list's.
bool handle_fields(int16_t token, token_fields stored, token_fields text, void* values, int16_t mode,
                   session_channel* channel, token_header* header, char** cursor, bool alternate);

// The same for settings that last: only a token that is played changes them.
template <class Settings>
bool handle_settings(int16_t token, token_fields stored, token_fields text, Settings& settings, int16_t mode,
                     session_channel* channel, token_header* header, char** cursor, bool alternate) {
    Settings values = settings;
    if (!handle_fields(token, stored, text, &values, mode, channel, header, cursor, alternate)) return false;
    if (mode == kPlayMode) settings = values;
    return true;
}

// A stored field as a text has it that takes every number.
constexpr token_field unlimited(const token_field& field, const char* keyword, const char* format) {
    return {keyword, field.type, field.offset, 1, 0, {}, false, format};
}

// For a text that ends with a word when a flag among the values is set.
bool handle_flagged(int16_t token, token_fields stored, token_fields text, void* values, const char* word,
                    int16_t& flag, int16_t mode, session_channel* channel, token_header* header, char** cursor);

// False, after a message, for a token that holds other fields than these.
bool has_own_length(token_fields fields, int16_t mode, const token_header* header);

// A line for the head, one for each item, and a closing line.
struct listing_token {
    int16_t token;
    token_fields head, item;
    const char* item_keyword; // with the blanks that indent it
    const char* end_keyword;
};

// The parts of such a token. In any mode but parsing they read; they print or list when the mode says so.
bool handle_head(int16_t token, token_fields fields, void* values, int16_t mode, session_channel* channel,
                 char** cursor);
bool handle_item(const listing_token& form, void* values, int16_t mode, session_channel* channel, char** cursor);
bool handle_end(const listing_token& form, int16_t mode, char** cursor);

// Items go to every channel that records when there is none.
void put_header(session_channel* channel, int16_t token, int32_t payload);

template <class Item>
void rec_listing(const listing_token& form, const void* head, const std::vector<Item>& items,
                 session_channel* channel = nullptr) {
    put_header(channel, form.token,
               stored_size(form.head) + stored_size(form.item) * static_cast<int32_t>(items.size()));
    put_fields(form.head, head, channel);
    for (const Item& item : items)
        put_fields(form.item, &item, channel);
}

// For after the head, which has told how many there are. Parsing records the whole token.
template <class Item>
bool handle_items(const listing_token& form, const void* head, int count, std::vector<Item>& items, int16_t mode,
                  session_channel* channel, char** cursor) {
    items.clear();
    for (int i = 0; i < count; ++i)
        if (!handle_item(form, &items.emplace_back(), mode, channel, cursor)) return false;
    if (!handle_end(form, mode, cursor)) return false;
    if (mode == kParseMode) rec_listing(form, head, items, channel);
    return true;
}

// A head and `size` bytes behind it, which in text stand on lines of "hex_data". Parsing records the whole token.
struct body_token {
    int16_t token;
    token_fields head;
    size_t bytes_per_line = 64;
};
// Such lines for a token that is more than that. Reading leaves the cursor behind the last byte.
bool parse_hex_lines(char** cursor, size_t size, std::vector<uint8_t>& body);
void print_hex_lines(std::span<const uint8_t> body, size_t per_line = 64);
bool handle_body(const body_token& form, const void* head, int32_t size, std::vector<uint8_t>& body, int16_t mode,
                 session_channel* channel, const token_header* header, char** cursor);
// The whole of a token whose head tells only the size.
bool handle_bytes(const body_token& form, std::vector<uint8_t>& body, int16_t mode, session_channel* channel,
                  const token_header* header, char** cursor);
void rec_body(const body_token& form, const void* head, std::span<const uint8_t> body,
              session_channel* channel = nullptr);
