// A ball under the lights of a relief, with a mark for each, as the dialogs show it in which they are set.
#pragma once

#include "Frameworks/Renderer/Emap.h"

#include <functional>

uint32_t color_of(const illuminant& light);
void set_color(illuminant& light, uint32_t color);
int compute_emap_maximum(const CEmap& emap); // 4096 is full light

// Into the current port. Light of the strength `white` shows as white; `chosen` is framed, and below 0 no marks show.
void display_emap_preview(const CEmap& emap, const Rect& area, int white, int chosen);
// For a press on it: a mark takes its light, a place beside them makes another, and the light follows the pointer.
void track_light(CEmap& emap, const Rect& area, bool marks_shown, int& chosen, const std::function<void()>& moved);
// Never the last one.
bool remove_light(CEmap& emap, int& chosen);
