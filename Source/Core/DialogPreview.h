// The preview of an effect in its dialog: part of the picture, which the user drags about.
#pragma once

#include "Platform/EventQueue.h"

struct picture;

extern picture* preview_p; // null: no preview is shown
// The place of these events is local to the dialog.
void preview_null_event(const EventRecord& event);
void preview_mouse_down(const EventRecord& event);
void preview_inval();
