// The program's window on the real desktop.
#pragma once

#include "Platform/Host/Host.h"

// Null when there is no display. `files` are handed to the program first.
std::unique_ptr<Host> MakeDesktopHost(int& argc, char** argv, std::vector<std::string> files);
