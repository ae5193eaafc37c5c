// Shapes as selection paths, and as the selection.
#pragma once

#include "Source/Document/Outlines/Shape.h"
#include "Source/Selections/Paths/SelectionPath.h"
#include "Source/Selections/SelectionCommands.h"

// Combines the fill of a shape of the document with its selection, and removes the shape: into the open step of undo
// with keep_undo, else for good.
bool shape_to_selection(canvas* doc, shape* item, SelectionStyle style, bool keep_undo, bool record);
// The selected closed shapes become the selection.
void convert_sel_proc();
