// The menus of the brush creator, and what lies behind the strokes on its scratch pad.
#pragma once

#include "Platform/Basics/Types.h"

#include <string>

struct canvas;

// Of the two menu bars, and their tables of keys.
inline const std::string kMainBar = "3BC99309-677C-49D1-8B4C-096E89A6CCCC";
inline const std::string kBrushCreatorBar = "EDAE7C10-ADF0-4CB0-AC48-FD9C1F91EC7B";
inline const std::string kMainKeys = "79A807A4-CC19-4AE7-BC6D-02B74BD1F235";
inline const std::string kBrushCreatorKeys = "C1B58420-11A1-4F75-929B-B6689495C5E6";

void VuvudAzoToggleMenuBar(bool on); // with its keys, and a list of the open documents

int16_t brush_creator_background();      // 1 none, 2 a colour, 3 checks, 4 a pattern, 5 a document
int16_t brush_creator_background_item(); // that document's place in the list; 0 when none is behind the pad
void refill_scratch_pad(canvas& pad);

extern uint32_t bl_user_color; // for that background
