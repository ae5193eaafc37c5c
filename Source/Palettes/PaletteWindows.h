// The windows of the palettes.
#pragma once

extern bool palettes_hidden; // all at once, to be shown again
// Shows the palettes again that were visible before all were hidden.
void end_palettes_hidden();
