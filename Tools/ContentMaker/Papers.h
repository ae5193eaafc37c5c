// The paper library: surfaces as brushes feel them.
#pragma once

#include "Tools/ResourceMaker/Records.h"

#include <string>
#include <vector>

struct Paper {
    std::string name;
    int columns = 0;
    int rows = 0;
    std::vector<uint8_t> cells; // 0 stands out most
};

std::vector<Paper> make_papers(const std::string& source); // throws Fault
// Each paper as a 'KVPG' with its icon.
std::vector<Record> paper_records(const std::vector<Paper>& papers);
