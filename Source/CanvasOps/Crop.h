#pragma once

class UmbrEditArea;
struct canvas;

void destroy_crop_info(canvas* doc);

// One step of the moving outline; false when there is none.
bool animate_crop(UmbrEditArea& area);
void remove_crop_rect(UmbrEditArea& area);
