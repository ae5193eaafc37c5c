// Choices of tools in scripts.
#include "Source/DocumentView/Tools/BrushSubstitution.h"
#include "Source/DocumentView/Tools/ToolCommands.h"
#include "Source/Scripting/TokenFields.h"
#include "Source/Scripting/Vocabulary.h"

namespace {

// The highest tool number a script may name, as End comes right after the last tool.
constexpr int16_t kLastTool = ToolNumber::End - 1;
constexpr int16_t kToolNames = 9; // the menu that names them in the script list

struct tool_value {
    int16_t id = 0;
    int16_t subtool = 0;
};
constexpr token_field kTool[] = {
    {nullptr, kShortField, offsetof(tool_value, id), 0, kLastTool, {kToolNames, list_row::kPopup}}};
// The 2 is the widest range, for the three selection tools; parse_subtool narrows it to the tool
// that was read.
constexpr token_field kSubtool[] = {
    {"tool", kShortField, offsetof(tool_value, id), 0, kLastTool, {kToolNames, list_row::kPopup}},
    {"subindex", kShortField, offsetof(tool_value, subtool), 0, 2, {250}}};

// The tools that share a button, or the two ways of a tool.
int choices_of(int16_t tool) {
    // A tool that isn't listed has one choice, so 0 is its sole subindex.
    switch (tool) {
    case ToolNumber::RectSelection:
    case ToolNumber::OvalSelection:
    case ToolNumber::Lasso:
        return 3;
    case ToolNumber::LayerAdjuster:
    case ToolNumber::PathAdjuster:
    case ToolNumber::Dodge:
    case ToolNumber::Burn:
    case ToolNumber::Eraser:
    case ToolNumber::RubberStamp:
        return 2;
    default:
        return 1;
    }
}

// Reads the tool before the subindex, since the tool decides how far the subindex may go: a lasso
// has 3 choices and takes 0 to 2, an eraser 0 to 1, a hand just 0. The range is set in a copy,
// because the table is constant and rec_subtool and proc_subtool use it too.
bool parse_subtool(tool_value& tool, char** cursor) {
    token_field subindex = kSubtool[1];
    if (!parse_fields(std::span(kSubtool).first(1), &tool, cursor, false)) return false;
    subindex.max = choices_of(tool.id) - 1;
    return parse_fields({&subindex, 1}, &tool, cursor);
}

} // namespace

void rec_new_mode(int16_t id) {
    // The subtool stays 0 here, and kTool has no field that would write it.
    const tool_value tool{id};
    rec_fields(token_new_mode, kTool, &tool);
    rec_hard_mode(id); // a stored stroke that is played next takes the brush of that edge, and doesn't tell which
}

void rec_subtool(int16_t id, int16_t index) {
    const tool_value tool{id, index};
    rec_fields(token_subtool, kSubtool, &tool);
}

bool proc_new_mode(int16_t mode, session_channel* channel, token_header* header, char** cursor, bool alternate) {
    tool_value tool;
    if (!handle_fields(token_new_mode, kTool, &tool, mode, channel, header, cursor, alternate)) return false;
    // Just playing changes the tool; in the other modes handle_fields has done all there is to do.
    if (mode == kPlayMode) set_tool(tool.id);
    return true;
}

bool proc_subtool(int16_t mode, session_channel* channel, token_header* header, char** cursor, bool alternate) {
    tool_value tool;
    // Parsing can't go through handle_fields with the fixed table, as the range of the second
    // field depends on the first. So the fields are read by parse_subtool and recorded to the
    // channel here.
    if (mode == kParseMode) {
        if (!parse_subtool(tool, cursor)) return false;
        rec_fields(token_subtool, kSubtool, &tool, alternate, channel);
        return true;
    }
    if (!handle_fields(token_subtool, kSubtool, &tool, mode, channel, header, cursor, alternate)) return false;
    if (mode != kPlayMode) return true;
    // For these two the index is the hard or soft way, which is set for the tool named in the
    // token. For the others set_subtool gets the index alone.
    if (tool.id == ToolNumber::Eraser || tool.id == ToolNumber::RubberStamp)
        SetHardMode(tool.id, tool.subtool);
    else
        set_subtool(tool.subtool);
    return true;
}
