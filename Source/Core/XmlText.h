#pragma once

#include <string>

// A text in Mac Roman as the value of an attribute. Letters beyond ASCII go by their numbers, so that the file reads
// the same whatever encoding a reader assumes; control characters, for which XML has no place, become blanks.
std::string TextForXml(std::string mac_roman);
