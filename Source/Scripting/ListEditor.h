// The script whose steps the Scripts card shows. Every change is written straight into the script.
#pragma once

#include "Platform/Basics/Types.h"

class ControlTables;

bool script_is_shown();
bool script_is_selected();    // one of its steps is selected
bool script_list_has_scrap(); // steps were cut or copied

void new_script_btn_proc();
void open_script_btn_proc();
void list_chosen_script(); // in place of the one that is shown, if any
void close_script_btn_proc();
void select_all_script_proc();
void deselect_script_proc();
void cut_script_btn_proc();
bool copy_script_btn_proc(); // false unless all that is selected was copied
void paste_script_btn_proc();
void clear_script_btn_proc();

void scr_playback_paused();   // marks the step that comes next
void scr_playback_ended();    // takes that mark away
void scr_reset(bool rebuild); // after a change of the script or its selection
void add_script_list_rows(ControlTables& t);
