// What scripts can do: for each token number, parameter number and keyword the function that handles it.
#pragma once

#include <cstdint>
#include <span>

struct session_channel;
struct token_header;

// How a handler is called. In the first mode it parses the rest of a text line and records its token into the channel;
// in the others the channel stands at the token's payload, which it reads to the end. False stops the caller.
enum ScriptMode : int16_t {
    kParseMode = 1, // the cursor stands behind the keyword; alternate tells which of two keywords it was
    kPrintMode = 2, // writes the token as a line of text
    kPlayMode = 3,  // performs the operation; the cursor carries the playback_state, see played_state
    kListMode = 4   // adds the token's values to the script list
};
using script_handler = bool(int16_t mode, session_channel* channel, token_header* header, char** cursor,
                            bool alternate);

// What must be there for a token to be played.
enum TokenConditions : uint16_t {
    kAlways = 0,
    kDocument = 0x0002,
    kLayer = 0x0004,
    kSelectionOrLayer = 0x0008,
    kShapedSelection = 0x0010, // one that is not a plain rectangle
    kClipboard = 0x0020,
    kUndoStep = 0x0040,
    kWatercolourLayer = 0x0080,
    kSteppedOver = 0x0100, // no condition: playing step by step does not pause after it
    kFreeLayer = 0x0200,   // the current layer, if there is one, is not locked; other handlers see to that themselves
    kTokenTaken = 0x4000   // no condition: the number is in use, with or without a handler
};
enum TokenFlags : uint16_t {
    kSwitchesDocument = 0x0001, // opens, closes or switches to a document
    kMakesDocument = 0x0008
};

struct token_entry {
    script_handler* handler = nullptr;
    uint16_t flags = 0;
    uint16_t conditions = 0;
};
struct parameter_entry {
    script_handler* handler = nullptr;
    bool is_long = false;
    bool taken = false;
};
struct keyword_entry {
    const char* keyword;
    script_handler* handler;
    bool alternate;
};

// Null for numbers out of range.
const token_entry* find_token(int16_t token);
const parameter_entry* find_parameter(int16_t number);
std::span<const keyword_entry> registered_keywords();
// What handles a token, also a parameter change. Null when nothing does, and for a change of the wrong width.
script_handler* handler_of(const token_header& header);

// Registering, at start-up only; keywords must outlive the program's run. A number or alternate keyword that is taken,
// and a number out of range, is reported and left out. A null handler keeps a retired number from being used again.
void register_token(int16_t token, script_handler* handler, uint16_t conditions);
void register_token_flags(int16_t token, uint16_t flags);
void register_parameter_number(int16_t number, script_handler* handler, bool is_long);
void register_keyword(const char* keyword, script_handler* handler);
void register_keyword_alternate(const char* keyword, script_handler* handler, bool alternate);
void clear_script_registry();
