// Questions about resource files that few ask.
#pragma once

#include <string>

// Opening it again gives the same number, which then is not to be closed.
bool IsResourceFileOpen(const std::string& path);
