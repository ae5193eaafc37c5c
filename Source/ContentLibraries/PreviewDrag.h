// Following the pointer in previews and editors, in the current port.
#pragma once

#include "Platform/Basics/Types.h"

#include <functional>

// Tells of every new place until the button is let go.
void follow_pointer(const std::function<void(Point now)>& moved);
// Moves the place that a preview shows in its corner so that the picture follows the hand; its controls show each step.
void drag_preview(Point& origin, int16_t category);
void drag_preview(Point& origin, const std::function<void()>& show);
