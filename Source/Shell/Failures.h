// What is thrown and caught nowhere nearer ends the command that it came from, and no more.
#pragma once

#include "Platform/Events/EventQueue.h"

#include <functional>
#include <optional>
#include <string>

struct Failure {
    std::string text;
    bool of_memory = false;
};
// Does the work; nothing when it throws nothing.
std::optional<Failure> failure_of(const std::function<void()>& work);

// The same, but the user is told, and can go on, or save. `cause` is the event that the work answers, as it stands at
// the end.
void outlive_failures(const EventRecord& cause, const std::function<void()>& work);

// Puts away what a failed command has left open: the press on a picture, dialogs, progress, a script, its step of undo.
void end_what_failed();
