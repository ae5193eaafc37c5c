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

// What the hand touches while it holds a button belongs to that press, and is handed out only if the program says that
// it counts. In dialogs Return and Escape don't, when something is dragged.
struct TouchedInPress {
    EventRecord key;     // a null event for a wheel that is turned
    uint32_t press = 0;  // its number, see below
    bool inDrag = false; // not in a mere click
};
void SetKeysOfPress(std::function<bool(const TouchedInPress&)> count);

// Takes out a waiting click that began in this place of the screen, not before that time (ticks), with all that belongs
// to it, and says where it began.
std::optional<Point> TakeClickIn(const Rect& place, uint32_t since);

// For loops that take only some events: the screen follows the desktop's window. True when that had another size.
bool FollowScreenSize();

// The number of the press that was handed out last, among all that the user does.
uint32_t LastPressNumber();
// The first such place to which the press in hand went; its movements must still wait.
std::optional<Point> FindInPress(const std::function<bool(Point place)>& isIt);
// Whether the last thing that the user did was with a key, not with the pointer.
bool IsHandOnKeys();
