// Following the pointer through a press in a document's window.
#pragma once

#include "Platform/Basics/Types.h"

#include <functional>

class UmbrEditArea;

// Tells each place in the window until the button is up, the last one included. False when the window has gone
// meanwhile.
bool track_in_area(const UmbrEditArea& area, const std::function<void(Point local)>& follow);
