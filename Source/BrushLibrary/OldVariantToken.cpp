// Old scripts bring brushes along that the player may not have: their names and their record of that time.
#include "Platform/Basics/Text.h"
#include "Source/BrushLibrary/OldLibraryImport.h"
#include "Source/Core/ByteSwappers.h"
#include "Source/Scripting/ScriptList.h"
#include "Source/Scripting/SessionChannel.h"
#include "Source/Scripting/TextWriter.h"
#include "Source/Scripting/TokenForms.h"
#include "Source/Scripting/Vocabulary.h"

#include <vector>

namespace {

constexpr int32_t kLargestRecord = 1'000'000;

// The names are Pascal strings, a length byte and then the characters, because the channel stores
// them in that form.
struct variant_body {
    Str255 library = {}, category = {}, variant = {};
    std::vector<uint8_t> record; // big-endian
};

// The text form is three quoted names, "size" with a number and, from the next line on, that many
// bytes as hex. The number must lie between 0 and kLargestRecord before any hex is read.
bool parse(char** cursor, variant_body& body) {
    for (unsigned char* name : {body.library, body.category, body.variant})
        if (!input_qstring(cursor, name)) return false;
    int32_t size = 0;
    return kw_long(cursor, "size", &size, 0, kLargestRecord) && assure_eol(cursor) &&
           parse_hex_lines(cursor, size, body.record);
}

// Layout in the channel: header, a two-byte length of the names, the names, the record. Names of
// 5, 4 and 8 characters take 6 bytes, then 5 and a pad byte, then 9 and another, so names_size is
// 22 and the header's length is kTokenHeaderSize + 2 + 22 + size.
void record(session_channel* channel, const variant_body& body) {
    std::vector<uint8_t> names;
    for (const unsigned char* name : {body.library, body.category, body.variant}) {
        names.insert(names.end(), name, name + name[0] + 1);
        names.resize((names.size() + 1) & ~size_t{1});
    }
    const auto names_size = static_cast<int16_t>(names.size());
    const auto size = static_cast<int32_t>(body.record.size());
    const token_header header{token_variant_body, 0, kTokenHeaderSize + 2 + names_size + size};
    token_put_inner(channel, &header, kTokenHeaderSize, kItemHeader);
    token_put_inner(channel, &names_size, 2, kItemShorts);
    token_put_inner(channel, names.data(), names_size, kItemBytes);
    token_put_inner(channel, body.record.data(), size, kItemBytes);
}

bool read(session_channel* channel, const token_header& header, variant_body& body, bool listed) {
    int16_t names_size = 0;
    if (session_get_bytes(channel, &names_size, 2, kItemShorts) != kSessionRead) return false;
    int16_t label = 36;
    for (unsigned char* name : {body.library, body.category, body.variant}) {
        // Taken before the read moves on, so that the list entry points to the start of the name.
        // Its length counts the pad byte: 4 characters give (4 + 2) & ~1 = 6.
        const int32_t offset = get_session_offset(channel);
        if (session_get_pstring2(channel, name) != kSessionRead) return false;
        if (listed) add_sl_pascal_string(label++, offset, (name[0] + 2) & ~1);
    }
    // The record's size isn't stored; it is what the header's length leaves after the names. A
    // length too short for them gives a negative size, which has to be refused before the resize.
    const int32_t size = header.length - kTokenHeaderSize - 2 - names_size;
    if (size < 0 || size > kLargestRecord) return false;
    body.record.resize(static_cast<size_t>(size));
    return session_get_bytes(channel, body.record.data(), size, kItemBytes) == kSessionRead;
}

void print(const variant_body& body) {
    const auto name = [](const unsigned char* text) { return ' ' + quoted(std::string(TextOf(text))); };
    script_output(("variant_body" + name(body.library) + name(body.category) + name(body.variant) + " size " +
                   std::to_string(body.record.size()) + '\n')
                      .c_str());
    print_hex_lines(body.record);
}

void play(variant_body& body) {
    // Swaps the record in place from the big-endian form of the script, so afterwards body no
    // longer holds what print would show.
    ByteSwapRecord(kStoredToNative, 'KVVG', static_cast<int32_t>(body.record.size()), body.record.data());
    const auto text = [](const unsigned char* name) { return std::string(TextOf(name)); };
    assure_variant({text(body.library), text(body.category), text(body.variant)}, body.record);
}

} // namespace

// Parsing goes from text to channel, the other modes from channel to body. These read the whole
// token even when nothing is done with it, which leaves the channel behind it for the next one.
bool proc_variant_body(int16_t mode, session_channel* channel, token_header* header, char** cursor, bool) {
    variant_body body;
    if (mode == kParseMode) {
        if (!parse(cursor, body)) return false;
        record(channel, body);
        return true;
    }
    if (!read(channel, *header, body, mode == kListMode)) return false;
    if (mode == kPrintMode) print(body);
    if (mode == kPlayMode) play(body);
    return true;
}
