// Text without the blanks around it.
#pragma once

#include <string_view>

inline std::string_view WithoutBlanks(std::string_view text) {
    constexpr std::string_view kBlanks = " \t\r";
    const size_t first = text.find_first_not_of(kBlanks);
    // Text of blanks alone ends here as an empty view; otherwise a last non-blank surely exists
    // too.
    return first == text.npos ? std::string_view() : text.substr(first, text.find_last_not_of(kBlanks) + 1 - first);
}
