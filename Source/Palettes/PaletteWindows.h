// The windows of the palettes.
#pragma once

// The control that gets the keys.
void deactivate_obj_with_focus(); // also runs its command, when a text was changed
void idle_obj_with_focus();       // its caret blinks
