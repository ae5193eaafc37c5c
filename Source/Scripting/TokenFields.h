// A token's payload said once, as a table of its fields in stored order. From it a handler parses a line of text,
// prints it, plays it and lists it, and the operation records itself:
//
//   struct posterize_settings { int16_t levels = 4; };
//   constexpr token_field kFields[] = {{"levels", kShortField, offsetof(posterize_settings, levels), 2, 128, {232}}};
//
//   bool proc_posterize(int16_t mode, session_channel* channel, token_header* header, char** cursor, bool alternate) {
//       posterize_settings read;
//       if (!handle_fields(token_posterize, kFields, &read, mode, channel, header, cursor, alternate)) return false;
//       if (mode == kPlayMode) posterize(read);
//       return true;
//   }
//   void rec_posterize(const posterize_settings& values) { rec_fields(token_posterize, kFields, &values); }
#pragma once

#include "Source/Scripting/Recording.h"
#include "Source/Scripting/TextReader.h"
#include "Source/Scripting/TokenRegistry.h"

#include <functional>
#include <span>

enum FieldType : uint8_t {
    kShortField,  // int16_t
    kLongField,   // int32_t
    kFixedField,  // Fixed
    kFractField,  // Fract
    kFloatField,  // float
    kDoubleField, // double
    kStringField, // Str255
    kColourField, // uint32_t 0x00RRGGBB; in text "red 224 green 29 blue 45"
};

// How the script list shows a value.
struct list_row {
    enum Kind : uint8_t { kPlain, kCheckBox, kRadioButtons, kPopup, kSlider, kNone };
    int16_t label = 0; // an entry of string list 24; of a pop-up its menu
    Kind kind = kPlain;
    int16_t detail = 0; // how many radio buttons; a pop-up's first item; a slider's way to show its value
};

struct token_field {
    const char* keyword; // null: the value alone
    FieldType type;
    size_t offset;           // in the values
    double min = 1, max = 0; // without limits when min is above max
    list_row row = {};
    bool optional = false; // may be missing at the end of a line and of an old token: the value then stays
    const char* format =
        nullptr;        // of the printed value, for printf; null: the usual one. A colour's: what ends its words
    bool leads = false; // in text it stands before the others
};

// Parses a line and records it, prints, reads or lists a token, as the mode asks. In play mode the values are filled in
// and the caller performs the operation.
bool handle_fields(int16_t token, std::span<const token_field> fields, void* values, int16_t mode,
                   session_channel* channel, token_header* header, char** cursor, bool alternate);
// Records a token; without a channel into every one that records.
void rec_fields(int16_t token, std::span<const token_field> fields, const void* values, bool alternate = false,
                session_channel* channel = nullptr);

// The same for tokens without payload.
bool handle_bare_token(int16_t token, int16_t mode, session_channel* channel, token_header* header, char** cursor,
                       bool alternate);
// And runs the command in play mode.
bool handle_command(int16_t token, int16_t mode, session_channel* channel, token_header* header, char** cursor,
                    bool alternate, void (*run)());
// The handler of a token that does nothing else: COMMAND_HANDLER(trim, trim_btn_proc)
#define COMMAND_HANDLER(name, ...)                                                                                     \
    bool proc_##name(int16_t mode, session_channel* channel, token_header* header, char** cursor, bool alternate) {    \
        return handle_command(token_##name, mode, channel, header, cursor, alternate, __VA_ARGS__);                    \
    }

// The same for a setting that is recorded as a parameter change. In play mode the caller uses the value and records it
// again.
struct parameter_field {
    int16_t number;
    SliderParameterType text; // how its value is written
    list_row row = {};
    double min = 1, max = 0; // shown in the script list
};
bool handle_parameter(const parameter_field& field, int32_t* value, int16_t mode, session_channel* channel,
                      char** cursor);
// A check box, whose value `change` gets in play mode.
bool handle_check_box(int16_t parameter, int16_t label, const std::function<void(bool)>& change, int16_t mode,
                      session_channel* channel, char** cursor);

// --- The steps of the above, for tokens of other forms; see also TokenForms.h

bool parse_fields(std::span<const token_field> fields, void* values, char** cursor, bool whole_line = true);
void print_line(const char* keyword, std::span<const token_field> fields, const void* values, const char* end = "");
bool read_fields(std::span<const token_field> fields, void* values, session_channel* channel, bool list);
int32_t stored_size(std::span<const token_field> fields, const void* values = nullptr); // strings need the values
// With the byte that makes it even.
inline int32_t padded_string_size(const unsigned char* text) { return (text[0] + 2) & ~1; }
// Without a channel into every one that records.
void put_fields(std::span<const token_field> fields, const void* values, session_channel* channel);
void put_item(session_channel* channel, const void* data, int32_t size, int16_t type);
