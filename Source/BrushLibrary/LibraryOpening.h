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

// Old scripts name a brush as the user read it. True when its keys were found and have taken the place of the names.
struct BrushKeys;
bool is_legacy_variant(BrushKeys& brush);
void assure_umbrane6_brush_file(); // back to the library of the preferences
