// Papers, gradients, weaves, patterns, nozzles and other library items in scripts.
#pragma once

#include <string>

void rec_paper_change(const std::string& library, const std::string& paper);
// Records which items are current, with their libraries and settings.
void rec_current_library_items();
