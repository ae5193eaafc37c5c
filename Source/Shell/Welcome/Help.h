// Help pages, shown by the desktop's browser.
#pragma once

#include "Platform/Basics/Types.h"

#include <string>

void do_html_help(int16_t list, int16_t index, bool online); // the page that a string list names
void do_html_help(const std::wstring& category, const std::wstring& key, bool online);
void goto_zelk_online(const char* address);
void do_video_browser(const std::string& url);
