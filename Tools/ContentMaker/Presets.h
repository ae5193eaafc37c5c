// What the presets hold that is reckoned: saved strokes, and the small picture of each lighting style.
#pragma once

#include <string>

void complete_presets(const std::string& presets_file);
