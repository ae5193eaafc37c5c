#pragma once

// Whether strokes can follow a path: the document has one and strokes are freehand. Turns the option off otherwise.
bool can_align_to_path();
