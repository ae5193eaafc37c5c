// Changing the draft of the current weave, and keeping it in the library.
#pragma once

void edit_weaving();
void rec_weaving_threads(); // as they are now
void save_weaving_btn();    // under a name that the user is asked for
