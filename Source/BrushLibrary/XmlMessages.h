// Saying what is wrong in a file of the brush library, and where.
#pragma once

#include <cstdint>
#include <string>

// Message 0 is what the XML parser found; the others are entries of a string list whose first entry tells the place.
void show_xml_message(void* parser, const std::string& file_name, int16_t list, int16_t message);
// Answers false.
bool say_file_not_saved(const std::string& name);
