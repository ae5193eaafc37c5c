// The program from its start to its end.
#pragma once

#include "Platform/Host/Host.h"

#include <memory>
#include <span>

// Runs on this desktop until the user quits; the exit status of the process.
int RunUmbrane(std::unique_ptr<Host> host);

// The steps of starting, in their order. The first that fails ends the program.
struct StartUpStep {
    const char* name;
    bool (*run)();
    int16_t message =
        0; // of string list 9876, shown when it fails; 0: the step is named, unless it says itself what is wrong
};
std::span<const StartUpStep> StartUpSteps();
int RunUmbrane(std::unique_ptr<Host> host, std::span<const StartUpStep> steps);

// --- Quitting

extern bool can_quit; // set while the program waits for events; commands that quit set it first
// Asks for unsaved work, then puts everything away. False when the program stays.
bool quit_check();
// Saves what is kept from run to run; false when the user would rather stay than lose something.
bool serialize_quit();
// At the end of the main loop, and of the program.
void clean_up();
void finalize_statics();
