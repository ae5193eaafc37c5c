// The colour set in a window of its own, laid out in the set's rows and columns with the names below the swatches. No
// command shows it: it comes with a palette layout that has it open.
#pragma once

void make_csw();      // another set was opened; the first one makes the window
void redo_csw_list(); // the colours or their layout have changed
void select_csw_cell(int index);

// Its place and whether it shows, from and into the header of the palette layout.
void restore_csw_place();
void remember_csw_place();

int colorset_visibility(); // 1 shown, 0 hidden, 2 there is none
