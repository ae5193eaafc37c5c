// The crop tool.
#pragma once

#include "Source/DocumentView/DocEvent.h"

void create_crop_info(canvas* doc);
void destroy_crop_info(canvas* doc);
Rect crop_rect(const canvas* doc);            // what would stay; empty when none is chosen
bool crop_tool_mouse_down(const DocEvent& e); // follows the press
void update_crop_info();                      // the tool's controls

// One step of the moving outline; false when there is none.
bool animate_crop(UmbrEditArea& area);
void remove_crop_rect(UmbrEditArea& area);
