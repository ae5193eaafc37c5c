// Palettes as resources: how they are built, and where they last lay.
#pragma once

#include "Platform/Basics/Types.h"

#include <string>

// Builds every palette from the resources of a file and puts it where it lay; false when that can't be done.
bool restore_new_interface_data(int16_t resourceFile);
// Keeps the state of all palettes in the settings file.
void save_interface_data(int16_t id, const std::string& name, ResType type);
