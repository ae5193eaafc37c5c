/*
 * Asks for one colour in the platform's dialog, converting between packed pixels and RGBColor;
 * `chosen` is untouched when the user cancels.
 */
#include "Source/Colour/ColourPicker.h"

#include "Platform/Basics/Text.h"
#include "Platform/Dialogs/ColorPicker.h"
#include "Platform/Look/Look.h"

bool choose_local_color(uint32_t color, uint32_t& chosen, const unsigned char* prompt) {
    const RGBColor start = Look::rgb(color);
    RGBColor answer;
    if (!GetColor(Point{}, prompt ? prompt : PStr(""), &start, &answer)) return false;
    chosen = Look::packed(answer);
    return true;
}
