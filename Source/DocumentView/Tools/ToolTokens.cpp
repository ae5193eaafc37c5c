// Choices of tools in scripts.
#include "Source/DocumentView/Tools/BrushSubstitution.h"
#include "Source/DocumentView/Tools/ToolCommands.h"
#include "Source/Scripting/TokenFields.h"
#include "Source/Scripting/Vocabulary.h"

namespace {

constexpr int16_t kLastTool = 32;
constexpr int16_t kToolNames = 9; // the menu that names them in the script list

struct tool_value {
    int16_t id = 0;
    int16_t subtool = 0;
};
constexpr token_field kTool[] = {
    {nullptr, kShortField, offsetof(tool_value, id), 0, kLastTool, {kToolNames, list_row::kPopup}}};
constexpr token_field kSubtool[] = {
    {"tool", kShortField, offsetof(tool_value, id), 0, kLastTool, {kToolNames, list_row::kPopup}},
    {"subindex", kShortField, offsetof(tool_value, subtool), 0, 2, {250}}};

} // namespace

void rec_new_mode(int16_t id) {
    const tool_value tool{id};
    rec_fields(token_new_mode, kTool, &tool);
}

void rec_subtool(int16_t id, int16_t index) {
    const tool_value tool{id, index};
    rec_fields(token_subtool, kSubtool, &tool);
}

bool proc_new_mode(int16_t mode, session_channel* channel, token_header* header, char** cursor, bool alternate) {
    tool_value tool;
    if (!handle_fields(token_new_mode, kTool, &tool, mode, channel, header, cursor, alternate)) return false;
    if (mode == kPlayMode) set_tool(tool.id);
    return true;
}

bool proc_subtool(int16_t mode, session_channel* channel, token_header* header, char** cursor, bool alternate) {
    tool_value tool;
    if (!handle_fields(token_subtool, kSubtool, &tool, mode, channel, header, cursor, alternate)) return false;
    if (mode != kPlayMode) return true;
    if (tool.id == ToolNumber::Eraser || tool.id == ToolNumber::RubberStamp)
        SetHardMode(tool.id, tool.subtool);
    else
        set_subtool(tool.subtool);
    return true;
}
