// Reading brush definitions inside other XML documents; whole files go through BrushDefinition::open_from_XML.
#pragma once

#include "Source/BrushLibrary/BrushDefinition.h"

#include <bitset>
#include <string>

// One reading. A document that embeds definitions can derive its own state from this.
struct TBrushDefinitionParserState {
    BrushDefinition* definition = nullptr;
    std::string file_name; // for messages
    void* parser = nullptr;
    uint16_t level = 0;        // 1 inside the root, 2 inside a group of parameters
    int element = 0;           // the group
    bool element_seen = false; // and no error since
    std::bitset<160> seen;     // by field

    void error(int16_t code); // shows a message of string list 502, with the place
};

// Element handlers for the parser; the user data is the state.
void brush_definition_start(void* state, const char* name, const char** attributes);
void brush_definition_end(void* state, const char* name);
