// The glyphs of text layers, at 36 units to the em and with the pen at (0, 0).
#pragma once

#include "Source/Text/Geometry/FloatOutline.h"

#include <optional>

class CFont;

inline constexpr float kTextEm = 36;
inline constexpr char kCarriageReturn = '\r';

struct Glyph {
    std::vector<DTShape> contours; // clockwise, with their holes
    float width = 0;
};

// Built once for all texts. Null when the font is damaged there.
const Glyph* GetCharacter(const CFont& font, uint8_t code);
float GetKerning(const CFont& font, uint8_t first, uint8_t second);

struct CCharacter {
    char code = 0;
    const Glyph* glyph = nullptr;   // none for a carriage return
    Vector2D point;                 // on the baseline
    float box_width = 0;            // with the tracking and kerning before the next
    std::optional<DTBounds> bounds; // in the picture, once they have been asked for

    float GetWidth() const { return glyph ? glyph->width : 0; }
    Vector2D GetMiddlePoint() const { return {point.x + GetWidth() / 2, point.y}; }
};
