// The crop tool.
#pragma once

#include "Source/DocumentView/DocEvent.h"

void create_crop_info(canvas* doc);
void destroy_crop_info(canvas* doc);
Rect crop_rect(const canvas* doc); // what would stay; empty when none is chosen
bool has_crop_frame(const canvas* doc);
bool crop_tool_mouse_down(const DocEvent& e); // follows the press
void crop(canvas* doc);                       // to that rectangle
void crop_tool_cancel(canvas* doc);
// The whole picture is cropped, whatever layers are chosen. Once that is over they are again, unless others are.
void put_layers_aside(canvas* doc, bool record);
void choose_layers_again(canvas* doc);

// The proportion to which drags may be held; its terms are 16.16.
void set_crop_ratio_width(Fixed width);
void set_crop_ratio_height(Fixed height);
void toggle_crop_aspect_ratio(bool on);
void update_crop_info(); // the tool's controls

// One step of the moving outline; false when there is none.
bool animate_crop(UmbrEditArea& area);
void remove_crop_rect(UmbrEditArea& area);
