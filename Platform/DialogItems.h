// What dialogs and controls share.
#pragma once

#include <string>

// The text with ^0 to ^3 replaced by those of ParamText.
std::string SubstituteParamText(const std::string& text);
