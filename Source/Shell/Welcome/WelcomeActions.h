// What the links of the welcome pages do, and the lists that the program writes into the pages.
#pragma once

#include <string>

class CWebControl;

void associate_welcome_links();
void WriteTemplateList(CWebControl& view);
void WriteMRUList(CWebControl& view);

std::string url_decode(std::string_view text);
