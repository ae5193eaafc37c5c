// Choosing tools: by commands, the toolbox, menus and scripts.
#pragma once

#include "Source/DocumentView/Tools/Tool.h"

struct session_channel;
struct token_header;

// Makes a tool current, with its property bar, and records the change.
void set_tool(int16_t id);
void new_mode(int16_t id);  // the same without the property bar
inline int16_t get_tool() { // from 0, as old scripts count
    return static_cast<int16_t>(Tessary::Umbrane::Tools::CToolSelector::CurrentTool() - 1);
}
inline bool selects_area(int16_t id) { return id >= ToolNumber::RectSelection && id <= ToolNumber::Lasso; }
inline bool draws_paths(int16_t id) { return id == ToolNumber::Pen || id == ToolNumber::QuickCurve; }
inline bool shows_control_points(int16_t id) {
    return id == ToolNumber::ShapeSelection || id == ToolNumber::WholeShapeSelection;
}
inline bool only_looks(int16_t id) {
    return id == ToolNumber::Magnifier || id == ToolNumber::Hand || id == ToolNumber::RotatePage;
}
void show_controls_of(int16_t tool); // in the property bar
void show_layer_adjuster_state();    // in the property bar, while that tool is current
void show_tool_heading();            // the property bar's left end: the brush, or the name of a tool without
void rec_new_mode(int16_t id);
void rec_subtool(int16_t id, int16_t index);

// By the place in the toolbox, 0 to 30; others do nothing.
void set_tool_toolbox(int16_t position);
void tool_double_click(int16_t position);
bool share_bar(int16_t position, int16_t other); // the property bar's controls are the same for both

// Tools that share a button: rectangle, oval, lasso; layer adjuster, selection adjuster.
int16_t get_subtool();
void set_subtool(int16_t index);
int16_t get_rect_subtool();
void set_rect_subtool(int16_t index);
int16_t get_pointer_subtool();
void set_pointer_subtool(int16_t index);
