// Papers, gradients, weaves, patterns, nozzles and other library items in scripts.
#pragma once

#include <string>

void rec_paper_change(const std::string& library, const std::string& paper);
void rec_current_paper(); // with its settings
// Records which of the other libraries' items are current, with their settings.
void rec_current_library_items();
