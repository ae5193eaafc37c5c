// The script whose steps the scripts palette shows.
#pragma once

bool script_is_shown();
bool script_is_selected();    // one of its steps is selected
bool script_list_has_scrap(); // steps were cut or copied
void scr_playback_paused();   // marks the step that comes next
