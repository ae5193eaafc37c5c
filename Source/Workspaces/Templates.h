// The pictures that new documents can begin with: those that ship, and the user's own beside his libraries.
#pragma once

#include <string>
#include <vector>

// Made when it is missing, so that pictures can be saved there.
std::string users_templates_folder();
// All paths, sorted by the files' names.
std::vector<std::string> template_files();
