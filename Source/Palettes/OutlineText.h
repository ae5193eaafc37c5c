// Text in an outline font, measured and drawn into pictures. Sizes, places and strengths are 16.16; the mode is a
// method of ScanLineCombine.h. Without a font nothing happens.
#pragma once

#include "Source/Text/Outline/OutlineFont.h"

#include <string_view>

// Both move the pen behind the character. Vertical text runs downwards.
void CharacterAdvance(CFont* font, uint8_t character, Fixed size, CFixedPoint2& pen, bool vertical);
void DrawCharacter(CPicture* picture, CFont* font, uint8_t character, Fixed size, CFixedPoint2& pen, CPixel colour,
                   Fixed strength, int16_t mode, bool vertical);

// One line, kerned, with tab stops every two and a half ems.
void DrawCStr(CPicture* picture, CFont* font, std::string_view text, Fixed size, CFixedPoint2 pen, CPixel colour,
              Fixed strength, int16_t mode, bool vertical);
Fixed StrWidth(CFont* font, std::string_view text, Fixed size);
