// The program from its start to its end.
#pragma once

#include "Platform/Host/Host.h"

#include <memory>

// Runs on this desktop until the user quits; the exit status of the process.
int RunUmbrane(std::unique_ptr<Host> host);
