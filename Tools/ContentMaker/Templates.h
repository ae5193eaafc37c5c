// The empty pictures that File > New from Template offers.
#pragma once

#include <string>

bool write_templates(const std::string& folder);
