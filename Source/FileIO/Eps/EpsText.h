// Lines, words and numbers of an EPS text. The functions take what they read off the front of their text.
#pragma once

#include "Platform/Basics/Types.h"

#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace FileFormatAI {

struct LineSource {
    std::string_view rest;
    bool too_long = false; // such a line ends the text

    // Lines end with a return, a line feed, both, or a zero byte.
    bool get_line(std::string_view& line);
};

void skwhit(std::string_view& text);
bool take(std::string_view& text, std::string_view prefix);
std::string getid(std::string_view& text, bool upper); // empty when no word stands there
std::optional<Fixed> getfixed(std::string_view& text); // of at most four digits before the point
std::vector<Fixed> get_numbers(std::string_view& text);

} // namespace FileFormatAI
