// What the toolbox and the property bars of the tools for viewing run.
#include "Source/DocumentView/EditArea.h"
#include "Source/DocumentView/Tools/ToolCommands.h"
#include "Source/Palettes/ControlTables.h"
#include "Source/Shell/MenuBar.h"

void add_view_controls(ControlTables& t) {
    t.choice("Set Tool", set_tool_toolbox);
    t.doubleClick("Tool", tool_double_click);
    t.special("Set Clone Source", [](const ControlCall& call) { choose_clone_source(call.item); });
}
