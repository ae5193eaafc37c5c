// Keeping the layer palette in step with the layers.
#pragma once

void flo_reset(bool redo_list);
void refresh_flo_list(); // the thumbnails alone
void init_flo_list();
// Makes the first selected layer current and shows its settings.
void redo_floating_picture();
void flo_accomodate(struct cruiser* item); // scrolls its row into view
