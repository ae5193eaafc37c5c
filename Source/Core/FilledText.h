// Texts of the interface with places for names and numbers.
#pragma once

#include <string>
#include <vector>

// What comes takes the places that say %s or %d, one after the other.
inline std::string filled_text(std::string text, const std::vector<std::string>& parts) {
    size_t at = 0;
    for (const std::string& part : parts) {
        while ((at = text.find('%', at)) != text.npos && text.find_first_of("sd", at + 1) != at + 1)
            ++at;
        if (at == text.npos) break;
        text.replace(at, 2, part);
        at += part.size();
    }
    return text;
}
