// The program's window on the real desktop.
#pragma once

#include "Platform/Host/Host.h"

// What a start names: a path, or the address of a file as some desktops give it.
std::string PathOfArgument(const char* argument);

// Null when there is no display, or one with few colours. `files` are handed to the program first.
std::unique_ptr<Host> MakeDesktopHost(int& argc, char** argv, std::vector<std::string> files);
