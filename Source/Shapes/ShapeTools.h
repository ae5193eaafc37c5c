// The toolbox's tools that draw and edit shapes.
#pragma once

#include "Source/DocumentView/Tools/Tool.h"

// Null for other tools.
std::unique_ptr<Tessary::Umbrane::Tools::CTool> MakeShapeTool(int16_t id);
// Whether points and outlines show while that tool is current.
bool is_shape_tool(int16_t id);
// The delete key takes the selected points, or the last one drawn; false when it is not meant for points.
bool delete_with_shape_tool();

// The cursor of the shape and text tools. While the command key is held the property bar is that of the layer adjuster.
void set_floater_cursor_and_palettes(const DocEvent& e);
bool has_command_controls();
void end_command_controls(); // the key is up, wherever the pointer is
