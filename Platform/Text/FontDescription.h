// What font files say of themselves, read without opening the fonts: machines have thousands of them.
#pragma once

#include <array>
#include <string>
#include <vector>

struct FontDescription {
    std::array<std::string, 7> names; // by FontNameCode, UTF-8
    bool isBold = false;
    bool isItalic = false;
    bool isCubic = false;
};

// The faces of a TrueType or OpenType file or collection; none when it is damaged or has no outlines.
std::vector<FontDescription> DescribeFontFile(const std::string& path);
