// The points of cloning in scripts.
#pragma once

// Where brushes clone now, for a script that begins: nothing while each place is cloned from the same place.
void rec_clone_points();
