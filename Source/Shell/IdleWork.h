// What the program does while the user does nothing.
#pragma once

#include "Source/Shell/EventLoop.h"

void DoIdleWork(const EventRecord& event, IdleStateParams* idle);
