// The menus of the brush creator, and what lies behind the strokes on its scratch pad.
#pragma once

#include "Platform/Basics/Types.h"

struct canvas;

void VuvudAzoToggleMenuBar(bool on); // with its keys, and a list of the open documents

int16_t brush_creator_background();      // 1 none, 2 a colour, 3 checks, 4 a pattern, 5 a document
int16_t brush_creator_background_item(); // that document's place in the list; 0 when none is behind the pad
void refill_scratch_pad(canvas& pad);

extern uint32_t bl_user_color; // for that background
