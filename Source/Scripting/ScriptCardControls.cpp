// What the Scripts and Looks cards and their menus run.
#include "Source/BrushLibrary/BrushLooks.h"
#include "Source/Palettes/ControlTables.h"
#include "Source/Palettes/Lists/ScriptSelector.h"
#include "Source/Program/Commands/CommandHandlers.h"
#include "Source/Scripting/Controls.h"
#include "Source/Scripting/ListEditor.h"

void add_script_controls(ControlTables& t) {
    // What is passed is a way to get the selector, not the selector itself, so the lookup can wait
    // until the function is called.
    add_selector_rows(t, "Current Script", []() -> CDropDownListControl* { return CScriptSelector::getInstance(); });
    t.onOff("Play Script", session_play);
    t.onOff("Pause Script", session_pause);
    t.onOff("Single Step Script", session_single_step);
    t.button("Stop Script", session_stop);
    // A plain button, although it toggles. It runs the same function as the menu command below, so
    // both start and end a recording alike.
    t.button("Toggle Script Recording", toggle_full_recording);
    add_script_list_rows(t);
    add_selector_rows(t, "Current Brush Look", look_selector);
    t.choice("Set Brush Look", set_brush_look_by_index);
}

// The handlers ignore their parameters and pass straight on. None asks whether a script is open or
// an item is selected, so such conditions belong in the procedures they call.
void CMDRecordScript(const CMDParams&) { toggle_full_recording(); }
void CMDNewScript(const CMDParams&) { new_script_btn_proc(); }
void CMDOpenScript(const CMDParams&) { open_script_btn_proc(); }
void CMDCloseScript(const CMDParams&) { close_script_btn_proc(); }
void CMDCutScriptListItem(const CMDParams&) { cut_script_btn_proc(); }
void CMDCopyScriptListItem(const CMDParams&) { copy_script_btn_proc(); }
void CMDPasteScriptListItem(const CMDParams&) { paste_script_btn_proc(); }
void CMDClearScriptListItem(const CMDParams&) { clear_script_btn_proc(); }
void CMDSelectAllScriptListItems(const CMDParams&) { select_all_script_proc(); }
void CMDDeselectScriptListItem(const CMDParams&) { deselect_script_proc(); }
