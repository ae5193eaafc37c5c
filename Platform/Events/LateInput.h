// What the user did while the program was busy.
#pragma once

#include "Platform/Events/EventQueue.h"

#include <functional>
#include <optional>

// When the user did what was handed out last, in ticks. This tells two clicks from a double click, not when the program
// comes to them.
uint32_t LastInputTicks();

// Whether that was a press of the second button, which opens menus, or the third, which moves the page, however soon it
// was let go. Neither works buttons.
bool IsOtherButtonPress();
bool IsThirdButtonPress();
// Whether nobody has let that button go: the desktop took the pointer away, or a pen comes and it was the hand that
// holds it. That works no button either.
bool IsPressLost();
// Whether something was being dragged when the user did that.
bool WasInDrag();
// For dialogs: a Return or Escape that the hand touches while it drags a slider doesn't end them afterwards.
bool WaitNextDialogEvent(EventMask mask, EventRecord* event, uint32_t sleep, RgnHandle mouseRegion);

// Takes out a waiting click that began in this place of the screen, not before that time (ticks), with all that belongs
// to it, and says where it began.
std::optional<Point> TakeClickIn(const Rect& place, uint32_t since);

// For loops that take only some events: the screen follows the desktop's window. True when that had another size.
bool FollowScreenSize();

// The number of the press that was handed out last, among all that the user does.
uint32_t LastPressNumber();
// Once a press is over: drops the keys and the wheel's turns that came while it lasted, but for keys that are wanted.
void DropKeysOfPress(uint32_t press, const std::function<bool(const EventRecord& key)>& keeps);
