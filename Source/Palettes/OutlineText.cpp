/*
 * Measures and draws text from a font's outlines, in 16.16 fixed point. DrawCStr moves a pen along
 * the line: it adds the kerning, then has each character drawn, either by the font's cache or by
 * DrawCharacter, which moves the pen on through CharacterAdvance. StrWidth adds up the same
 * kerning and advances without drawing.
 */
#include "Source/Palettes/OutlineText.h"

namespace {

// Multiplies in 64 bits, since the product of two 16.16 numbers does not fit 32: 0.5 times 12.0 is
// 0x8000 * 0xC0000 / 0x10000, or 0x60000, which is 6.0.
Fixed Scaled(Fixed length, Fixed size) { return static_cast<Fixed>(int64_t{length} * size / kFixedOne); }

// At the start of a line the character before is 0, and after a tab it is a control character;
// neither kerns.
Fixed Kerning(const CFont& font, uint8_t before, uint8_t character, Fixed size) {
    return before >= ' ' ? Scaled(font.GetKerningOffset(before, character), size) : 0;
}

} // namespace

void CharacterAdvance(CFont* font, uint8_t character, Fixed size, CFixedPoint2& pen, bool vertical) {
    if (!font) return;
    TCharacterMetrics metrics;
    font->GetMetrics(character, metrics);
    const Fixed along = Scaled(metrics.advance_x, size), across = Scaled(metrics.advance_y, size);
    // Vertical text is turned by a quarter, so the advance along the line goes down and the one
    // across it goes left.
    pen.x += vertical ? -across : along;
    pen.y += vertical ? along : across;
}

void DrawCharacter(CPicture* picture, CFont* font, uint8_t character, Fixed size, CFixedPoint2& pen, CPixel colour,
                   Fixed strength, int16_t mode, bool vertical) {
    std::list<CShape>* outlines =
        font && character != ' ' && character != '\r' ? font->BeginUsingShapes(character) : nullptr;
    if (outlines) {
        const CAffine2D place =
            vertical ? CAffine2D{0, size, -size, 0, pen.x, pen.y} : CAffine2D{size, 0, 0, size, pen.x, pen.y};
        const CRect whole(0, 0, picture->Height(), picture->Width());
        for (CShape& outline : *outlines) {
            // The font's own outlines are changed, so colour and strength are set anew before each
            // is rendered.
            outline.fFillColor = colour;
            outline.fFillOpacity = strength;
            RenderShapeIntoPicture(font->ScanConverter(), &outline, mode, &place, picture, &whole);
        }
    }
    CharacterAdvance(font, character, size, pen, vertical);
}

void DrawCStr(CPicture* picture, CFont* font, std::string_view text, Fixed size, CFixedPoint2 pen, CPixel colour,
              Fixed strength, int16_t mode, bool vertical) {
    constexpr Fixed kLargestCached = 19 * kFixedOne;
    if (!font) return;
    // Rounded to whole pixels and at least 1, as it is a divisor below. Size 12 gives stops every
    // 30: a pen 35 behind the start goes to 60, and one exactly at 30 also goes to 60.
    const Fixed start = pen.x, tab = std::max(1, (size * 5 / 2 + 0x8000) >> 16) * kFixedOne;
    // The cache is used only for horizontal text of a whole size up to 19 on a whole baseline; the
    // pen may still be at a fraction across.
    const bool cached = !vertical && size % kFixedOne == 0 && size <= kLargestCached && pen.y % kFixedOne == 0;
    for (uint8_t before = 0; const uint8_t character : text) {
        if (character == '\t') {
            pen.x = start + ((pen.x - start) / tab + 1) * tab;
        } else if (character != '\r' && character != '\n') {
            (vertical ? pen.y : pen.x) += Kerning(*font, before, character, size);
            if (cached)
                font->CachedDrawCharacter(picture, character, size, pen, colour, strength, mode, nullptr);
            else
                DrawCharacter(picture, font, character, size, pen, colour, strength, mode, vertical);
        }
        before = character;
    }
}

Fixed StrWidth(CFont* font, std::string_view text, Fixed size) {
    CFixedPoint2 pen;
    if (!font) return 0;
    for (uint8_t before = 0; const uint8_t character : text) {
        pen.x += Kerning(*font, std::exchange(before, character), character, size);
        CharacterAdvance(font, character, size, pen, false);
    }
    return pen.x;
}
