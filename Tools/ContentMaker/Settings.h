// The settings with which a new user begins.
#pragma once

#include <string>

// False when the file can't be written. The program's own resource file must be open.
bool write_first_settings(const std::string& resources);
