// The gradients, weaves, patterns, nozzles and portfolio pictures that ship.
#pragma once

#include <string>

int make_libraries(const std::string& resources, const std::string& sources); // the program's exit code
