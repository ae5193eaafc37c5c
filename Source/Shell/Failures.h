// What is thrown and caught nowhere nearer ends the command that it came from, and no more.
#pragma once

#include "Platform/Events/EventQueue.h"

#include <functional>

// Does the work. When it throws, the user is told, and can go on, or save. `cause` is the event that it answers, as it
// stands at the end.
void outlive_failures(const EventRecord& cause, const std::function<void()>& work);

// Puts away what a failed command has left open: dialogs, progress, a script, its step of undo.
void end_what_failed();
