// The looks and the sample scripts that ship.
#pragma once

#include "Tools/ContentMaker/Brushes.h"
#include "Tools/ContentMaker/Papers.h"
#include "Tools/ResourceMaker/ResourceFile.h"

// Both read script texts, each begun by a line "# Name", and throw when one can't be read. A look's picture is a
// stroke of its brush on its paper.
std::vector<Record> script_records(const std::string& source);
std::vector<Record> look_records(const std::string& source, const std::vector<BrushCategory>& brushes,
                                 const std::vector<Paper>& papers);
