// Recording the choice of content from libraries.
#pragma once

#include <string>

void rec_paper_change(const std::string& library, const std::string& paper);
