/*
 * Moves tokens between text, a session channel and values in memory where one table of fields is
 * not enough: text that differs from the stored form, a line for each item, or a body of bytes.
 * Parsing records only after the whole token has been accepted, so a bad line leaves no half token
 * in the channel. The other modes read the channel in stored order, then print or list what they
 * read. The head goes first, since it supplies the count or size of what follows and brings the
 * channel up to it.
 */
#include "Source/Scripting/TokenForms.h"

#include "Source/Dialogs/Alerts.h"
#include "Source/Scripting/SessionChannel.h"
#include "Source/Scripting/TextWriter.h"
#include "Source/Scripting/Vocabulary.h"

#include <cstring>
#include <string>

// Both tables describe the same values, so their offsets must refer to one struct: parsing fills
// it by `text` and records it by `stored`.
bool handle_fields(int16_t token, token_fields stored, token_fields text, void* values, int16_t mode,
                   session_channel* channel, token_header* header, char** cursor, bool alternate) {
    if (mode == kParseMode) {
        if (!parse_fields(text, values, cursor)) return false;
        rec_fields(token, stored, values, alternate, channel);
        return true;
    }
    // Printing asks for play mode here, which only fills the values; print mode would already
    // write a line by the stored table.
    const int16_t reading = mode == kPrintMode ? int16_t{kPlayMode} : mode;
    if (!handle_fields(token, stored, values, reading, channel, header, cursor, alternate)) return false;
    if (mode == kPrintMode) print_line(keyword_of_token(token, header->flags & kAlternateToken), text, values);
    return true;
}

bool handle_flagged(int16_t token, token_fields stored, token_fields text, void* values, const char* word,
                    int16_t& flag, int16_t mode, session_channel* channel, token_header* header, char** cursor) {
    if (mode == kParseMode) {
        if (!parse_fields(text, values, cursor, false)) return false;
        // The flag is one of the stored values, so it has to be set before rec_fields. The line's
        // end is checked only now because the word may still follow the fields.
        flag = kw_optional(cursor, word);
        if (!assure_eol(cursor)) return false;
        rec_fields(token, stored, values, false, channel);
        return true;
    }
    const int16_t reading = mode == kPrintMode ? int16_t{kPlayMode} : mode;
    if (!handle_fields(token, stored, values, reading, channel, header, cursor, false)) return false;
    if (mode == kPrintMode)
        print_line(keyword_of_token(token, false), text, values, flag ? (std::string(" ") + word).c_str() : "");
    return true;
}

// While parsing there is no stored token to measure, so the header is not looked at. Otherwise the
// length must match exactly; a longer token is refused as well as a shorter one.
bool has_own_length(token_fields fields, int16_t mode, const token_header* header) {
    if (mode == kParseMode || header->length == kTokenHeaderSize + stored_size(fields)) return true;
    constexpr int16_t kUnknownCommand = 19;
    error_scripting(kUnknownCommand);
    return false;
}

namespace {

bool handle_line(const char* keyword, token_fields fields, void* values, int16_t mode, session_channel* channel,
                 char** cursor) {
    if (mode == kParseMode) return parse_fields(fields, values, cursor);
    if (!read_fields(fields, values, channel, mode == kListMode)) return false;
    if (mode == kPrintMode) print_line(keyword, fields, values);
    return true;
}

// The next line of the text, by a cursor of its own: the caller's stays at the end of the first.
template <class Parse>
bool parse_next_line(const char* keyword, Parse parse) {
    // The indent belongs to printing only: an item keyword of "  stop" is looked for as "stop".
    char* cursor = nullptr;
    return continuation_line(&cursor, keyword + std::strspn(keyword, " ")) && parse(&cursor);
}

} // namespace

bool handle_head(int16_t token, token_fields fields, void* values, int16_t mode, session_channel* channel,
                 char** cursor) {
    return handle_line(keyword_of_token(token, false), fields, values, mode, channel, cursor);
}

bool handle_item(const listing_token& form, void* values, int16_t mode, session_channel* channel, char** cursor) {
    if (mode != kParseMode) return handle_line(form.item_keyword, form.item, values, mode, channel, cursor);
    return parse_next_line(form.item_keyword, [&](char** line) { return parse_fields(form.item, values, line); });
}

// The closing line exists in text alone. Playing and listing therefore read nothing here, and the
// channel already stands behind the last item.
bool handle_end(const listing_token& form, int16_t mode, char** cursor) {
    if (mode == kPrintMode) print_line(form.end_keyword, {}, nullptr);
    return mode != kParseMode || parse_next_line(form.end_keyword, assure_eol);
}

// The length in the header counts the header itself, so a payload of 10 is stored as
// kTokenHeaderSize + 10. Readers subtract both again.
void put_header(session_channel* channel, int16_t token, int32_t payload) {
    const token_header header{token, 0, kTokenHeaderSize + payload};
    put_item(channel, &header, kTokenHeaderSize, kItemHeader);
}

// Bytes may be spread over the lines in any way, as only their total counts. With a size of 0 no
// line is fetched and the cursor stays where it was, so the caller's check for the line's end
// falls on the head.
bool parse_hex_lines(char** cursor, size_t size, std::vector<uint8_t>& body) {
    while (body.size() < size) {
        if (!continuation_line(cursor, "hex_data")) return false;
        for (; **cursor != '\r' && body.size() < size; skwhit(cursor))
            if (!gethexbyte(cursor, &body.emplace_back())) return text_error(kTextBadHex), false;
    }
    return true;
}

void print_hex_lines(std::span<const uint8_t> body, size_t per_line) {
    constexpr char kDigits[] = "0123456789ABCDEF";
    for (size_t at = 0; at < body.size(); at += per_line) {
        std::string line = "  hex_data  ";
        for (const uint8_t byte : body.subspan(at, std::min(per_line, body.size() - at)))
            line += {kDigits[byte >> 4], kDigits[byte & 15]};
        script_output((line + '\n').c_str());
    }
}

// The head must store its size as a 32-bit value at offset 0, because `size` is all the memory it
// gets. The && makes sure it is filled before it is passed on.
bool handle_bytes(const body_token& form, std::vector<uint8_t>& body, int16_t mode, session_channel* channel,
                  const token_header* header, char** cursor) {
    int32_t size = 0;
    return handle_head(form.token, form.head, &size, mode, channel, cursor) &&
           handle_body(form, &size, size, body, mode, channel, header, cursor);
}

void rec_body(const body_token& form, const void* head, std::span<const uint8_t> body, session_channel* channel) {
    constexpr size_t kPiece = 32000;
    const auto size = static_cast<int32_t>(body.size());
    // An odd body counts one byte more: 5 bytes add 6 to the length, matching the filler put at
    // the end. The head keeps the true size.
    put_header(channel, form.token, stored_size(form.head) + size + size % 2);
    put_fields(form.head, head, channel);
    // A body of 70000 bytes goes out as pieces of 32000, 32000 and 6000.
    for (size_t at = 0; at < body.size(); at += kPiece)
        put_item(channel, &body[at], static_cast<int32_t>(std::min(kPiece, body.size() - at)), kItemBytes);
    if (size % 2) put_item(channel, "", 1, kItemBytes); // tokens are of even length
}

bool handle_body(const body_token& form, const void* head, int32_t size, std::vector<uint8_t>& body, int16_t mode,
                 session_channel* channel, const token_header* header, char** cursor) {
    body.clear();
    if (mode == kParseMode) {
        if (!parse_hex_lines(cursor, size, body) || !assure_eol(cursor)) return false;
        rec_body(form, head, body, channel);
        return true;
    }
    // What is left includes the filler byte, so it may exceed the size by one. All of it is read
    // to bring the channel to the token's end, then the body is cut back: for a size of 5, 6 bytes
    // are read and 5 kept.
    const int32_t left = header->length - kTokenHeaderSize - stored_size(form.head);
    if (size < 0 || size > left) return false;
    // In pieces, so that a length that lies costs no memory.
    constexpr int32_t kPiece = 32000;
    for (int32_t at = 0; at < left; at += kPiece) {
        const int32_t piece = std::min(kPiece, left - at);
        body.resize(at + piece);
        if (session_get_bytes(channel, &body[at], piece, kItemBytes) != kSessionRead) return false;
    }
    body.resize(size);
    if (mode == kPrintMode) print_hex_lines(body, form.bytes_per_line);
    return true;
}
