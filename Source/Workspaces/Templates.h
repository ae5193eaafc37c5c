// The pictures that new documents can begin with: those that ship, and the user's own beside his libraries.
#pragma once

#include "Platform/Dialogs/ChooserPlace.h"

#include <string>
#include <vector>

// The user's, beside the usual places in the choosers of files. Its folder is made when it is missing.
ChooserPlace place_of_templates();
bool holds_users_templates(const std::string& folder); // in any workspace
// All paths, sorted by the files' names.
std::vector<std::string> template_files();
bool is_template(const std::string& path);
// The one that was there when a script was recorded, which may lie elsewhere by now, or here. Empty for other files.
std::string recorded_template(const std::string& path);
