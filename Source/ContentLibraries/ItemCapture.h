// Gradients and patterns made from what is selected in the picture. Each asks for a name first.
#pragma once

void do_capture_ramp(); // of the top row, or of the left column when it is not wider than high
void do_capture_pattern();
