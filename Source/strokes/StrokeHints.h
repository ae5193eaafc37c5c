// What painters are told after a stroke that shows nothing, or what they did not expect.
#pragma once

// Says why, when they may wonder. To be called before the stroke's step of undo is closed.
void tell_if_stroke_surprises();
