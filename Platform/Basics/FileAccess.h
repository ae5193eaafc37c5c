// Files that are to take the place of others.
#pragma once

#include <string>

// Makes an empty file that nobody may use who may not use the model: it has the model's group, permissions, access list
// and other attributes, as far as the user may give them. Without a model it is as every new file. It has no companion.
// Answers 0 or the system's error number.
int CreateFileLike(const std::string& path, const std::string& model);
