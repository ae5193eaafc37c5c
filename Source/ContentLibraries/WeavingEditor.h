// Changing the draft of the current weave, and keeping it in the library.
#pragma once

void edit_weaving();
void rec_weaving_changes(); // its draft and its threads, when they aren't those that ship under its name
void save_weaving_btn();    // under a name that the user is asked for
