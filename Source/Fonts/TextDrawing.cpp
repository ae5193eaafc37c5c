/*
 * Cuts Pascal strings to a width in the port's font and sets its colours from colour words.
 */
#include "Source/Fonts/TextDrawing.h"

#include "Platform/Basics/Text.h"
#include "Platform/Drawing/QuickDraw.h"
#include "Source/Core/Utilities.h"

bool limit_length(unsigned char* text, int16_t width) {
    if (StringWidth(text) <= width) return false;
    constexpr char kEllipsis = '\xC9';
    std::string shown = p2string(text);
    // The first character stays, even if the result is then still too wide.
    do {
        if (shown.size() > 1) shown.pop_back();
        SetPascal(text, shown + kEllipsis);
    } while (shown.size() > 1 && StringWidth(text) > width);
    return true;
}

void set_draw_color(uint32_t word) {
    RGBColor colour;
    make_RGBColor(&colour, word);
    RGBForeColor(&colour);
}

void set_back_color(uint32_t word) {
    RGBColor colour;
    make_RGBColor(&colour, word);
    RGBBackColor(&colour);
}
