// Following the pointer through a press in a document's window.
#pragma once

#include "Platform/Basics/Types.h"

#include <functional>

class DocEvent;
class UmbrEditArea;

// Tells each place in the window until the button is up, the last one included. False when the window has gone
// meanwhile.
bool track_in_area(const UmbrEditArea& area, const std::function<void(Point local)>& follow);
bool is_drag(const DocEvent& press, Point local); // and no click of an unsteady hand
bool becomes_drag(const DocEvent& press);         // waits until that is known
// Whoever drags where only clicks count reads this entry of kTextList, once the button is up.
void hint_if_dragged(const DocEvent& press, int16_t text);
