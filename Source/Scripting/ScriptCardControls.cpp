// What the Scripts card runs.
#include "Source/Palettes/ControlTables.h"
#include "Source/Palettes/Lists/ScriptSelector.h"
#include "Source/Scripting/Controls.h"

void add_script_controls(ControlTables& t) {
    add_selector_rows(t, "Current Script", []() -> CDropDownListControl* { return CScriptSelector::getInstance(); });
    t.onOff("Play Script", session_play);
    t.onOff("Pause Script", session_pause);
    t.onOff("Single Step Script", session_single_step);
    t.button("Stop Script", session_stop);
    t.button("Toggle Script Recording", toggle_full_recording);
}
