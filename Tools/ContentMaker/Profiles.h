// The colour profiles that a new style names: sRGB for the screen, the scanner and documents, and the standard press
// for both printers.
#pragma once

#include <string>

bool write_profiles(const std::string& folder);
