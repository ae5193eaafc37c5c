// The small picture of each lighting style: plaster under its lights.
#pragma once

#include <string>

void add_lighting_pictures(const std::string& presets_file);
