#pragma once

// Whether strokes can follow a path: the document has one and strokes are freehand. Turns the option off otherwise.
bool can_align_to_path();
bool get_toggle_to_path();

void set_clone_sample(bool on); // the brush takes its colour from the clone source
