// Keeping the layer palette in step with the layers.
#pragma once

void flo_reset(bool redo_list);
void init_flo_list();
// Makes the first selected layer current and shows its settings.
void redo_floating_picture();
