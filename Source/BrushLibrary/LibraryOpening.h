// Choosing the brush library. The name is that of its folder, or, in old scripts, of its old file.
#pragma once

#include <string>
#include <vector>

// Makes a library current; false, after a message if wanted, when there is none with brushes, and the old one stays.
// With `refresh` the categories are listed anew and a brush is chosen.
bool open_brush_library(const std::string& name, bool refresh, bool alerts);
// The same unless it is current.
bool select_library(const std::string& name, bool alert);
// The libraries that ship and the user's, each once, sorted by bytes.
std::vector<std::string> EnumerateBrushLibraries();

void do_brush_library(); // the user chooses
