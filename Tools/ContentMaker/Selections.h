// The selection portfolio that ships with the program.
#pragma once

#include "Tools/ResourceMaker/ResourceFile.h"

#include <string>
#include <vector>

std::vector<Record> selection_records(const std::string& source);
