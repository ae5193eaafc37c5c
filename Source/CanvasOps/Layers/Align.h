// Lining up the selected layers along the rectangle around them all. Text takes no part.
#pragma once

#include <cstdint>

enum Justification : int16_t { kAlignStart, kAlignCentre, kAlignEnd, kAlignNone };

void align_proc(int16_t h_just, int16_t v_just);   // one step of undo
void align_layers(int16_t h_just, int16_t v_just); // the same, recorded
