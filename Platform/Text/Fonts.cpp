/*
 * Measures and draws text with FreeType behind the QuickDraw text calls. A Typeface is resolved by
 * faceOf to an open face, and sized keeps one SizedFace for each face and size, which draws each
 * glyph once and remembers it. Measuring and drawing both add up the same whole-pixel advances, so
 * they agree. The port calls work with the current port's font, mode and pen, while the others
 * take a Typeface. FreeType faces are shared between sizes, so the size is set again before a
 * glyph is loaded.
 */
#include "Platform/Text/Fonts.h"

#include "Platform/Basics/Text.h"
#include "Platform/Drawing/PortDrawing.h"
#include "Platform/Text/FontFiles.h"

#include <ft2build.h>
#include FT_FREETYPE_H
#include FT_OUTLINE_H
#include FT_TRUETYPE_TABLES_H

namespace {

constexpr int kUsualSize = 13;
// Larger sizes are drawn at this one.
constexpr int16_t kLargestSize = 1000;
// The font number whose digits all get the same advance, so that columns of figures line up.
constexpr int16_t kFiguresFont = 4;
constexpr std::string_view kEllipsis = "\u2026";

struct Glyph {
    int advance = 0;
    // Tops are negative above the baseline, as v grows downwards.
    Rect box; // from the pen's place on the baseline
    // One byte for each pixel, row after row with no padding, as wide as the box; empty for
    // blanks.
    std::vector<uint8_t> coverage;
};

// A face named by ID goes first, then the family. The interface font is never searched for here,
// which spares reading the installed fonts. Whatever can't be found or opened falls back to the
// interface.
FT_Face faceOf(const Typeface& typeface) {
    const FontFace* face = typeface.only                    ? FindFace(typeface.only)
                           : IsInterfaceFont(typeface.font) ? nullptr
                                                            : FindFace(typeface.font, typeface.face);
    FT_Face open = face ? OpenFace(face->path, face->index) : nullptr;
    return open ? open : OpenInterfaceFace(typeface.face);
}

// A face at one size, with the glyphs drawn so far.
class SizedFace {
public:
    SizedFace(FT_Face face, int size, bool equalFigures) : face_(face), size_(size) {
        int widest = 0;
        // The digits are drawn with their own widths to find the widest, then forgotten, so that
        // they are drawn again centred in the common width.
        if (equalFigures)
            for (char32_t figure = '0'; figure <= '9'; ++figure)
                widest = std::max(widest, glyph(figure).advance);
        figureWidth_ = widest;
        glyphs_.clear();
        FontInfo& info = info_;
        // The glyphs drawn above may have left another size on the shared face, and the metrics
        // read next belong to the size now set.
        if (!use(face_)) return;
        const FT_Size_Metrics& m = face_->size->metrics;
        // Pixels for each design unit: with 2048 units to the em and size 13, an ascender of 1900
        // gives 12.06, rounded to 12.
        double unit = static_cast<double>(size_) / std::max<int>(1, face_->units_per_EM);
        info.ascent = static_cast<int16_t>(std::lround(face_->ascender * unit));
        info.descent = static_cast<int16_t>(std::lround(-face_->descender * unit));
        info.leading =
            static_cast<int16_t>(std::max(0l, std::lround(face_->height * unit) - info.ascent - info.descent));
        // FreeType counts in 1/64 pixel here; adding 63 rounds up.
        info.widMax = static_cast<int16_t>(std::min<FT_Pos>(32767, (m.max_advance + 63) >> 6));
    }

    const FontInfo& info() const { return info_; }

    const Glyph& glyph(char32_t character) {
        // The reference returned stays good while more glyphs are added, as unordered_map doesn't
        // move its elements. A glyph that can't be drawn is remembered as a blank.
        auto [at, isNew] = glyphs_.try_emplace(character);
        if (isNew) at->second = draw(character);
        return at->second;
    }

private:
    bool use(FT_Face face) { return face && FT_Set_Pixel_Sizes(face, 0, size_) == 0; }

    // The face itself, or the first plain one installed that has the character.
    std::pair<FT_Face, FT_UInt> faceWith(char32_t character) const {
        if (!face_) return {nullptr, 0};
        // ASCII is never looked for in other fonts, so plain text doesn't cause the installed
        // fonts to be read.
        if (FT_UInt index = FT_Get_Char_Index(face_, character); index || character < 0x80) return {face_, index};
        for (const FontFace& other : InstalledFaces()) {
            if (other.styleBits) continue;
            FT_Face open = OpenFace(other.path, other.index);
            if (FT_UInt index = open ? FT_Get_Char_Index(open, character) : 0) return {open, index};
        }
        // Index 0 is the font's own sign for a missing character.
        return {face_, 0};
    }

    Glyph draw(char32_t character) {
        Glyph glyph;
        // Control characters take no room and leave no mark.
        if (character < 0x20) return glyph;
        auto [face, index] = faceWith(character);
        if (!use(face) || FT_Load_Glyph(face, index, FT_LOAD_TARGET_LIGHT | FT_LOAD_NO_BITMAP)) return glyph;
        FT_GlyphSlot slot = face->glyph;
        // The unrounded advance comes in 1/65536 pixel. For 7.4 pixels exact is 473, the advance
        // becomes 7 and the outline moves by (448 - 473) / 2 = -12, about a fifth of a pixel to
        // the left.
        int exact = static_cast<int>(slot->linearHoriAdvance >> 10); // in 1/64 pixel
        glyph.advance = (exact + 32) >> 6;
        if (figureWidth_ && character >= '0' && character <= '9') glyph.advance = figureWidth_;
        // What rounding adds or takes is shared by both sides, which spaces letters evenly.
        if (slot->format == FT_GLYPH_FORMAT_OUTLINE)
            FT_Outline_Translate(&slot->outline, (glyph.advance * 64 - exact) / 2, 0);
        // Must follow the shift, since it turns the outline into pixels. If it fails, the glyph
        // keeps its advance and the text its spacing.
        if (FT_Render_Glyph(slot, FT_RENDER_MODE_NORMAL)) return glyph;
        const FT_Bitmap& bitmap = slot->bitmap;
        if (bitmap.pixel_mode != FT_PIXEL_MODE_GRAY) return glyph;
        int width = static_cast<int>(bitmap.width), rows = static_cast<int>(bitmap.rows);
        // FreeType measures the bitmap's top upwards from the baseline, hence the change of sign.
        SetRect(&glyph.box, slot->bitmap_left, -slot->bitmap_top, slot->bitmap_left + width, rows - slot->bitmap_top);
        glyph.coverage.reserve(static_cast<size_t>(width) * rows);
        for (int y = 0; y < rows; ++y)
            glyph.coverage.insert(glyph.coverage.end(), bitmap.buffer + y * bitmap.pitch,
                                  bitmap.buffer + y * bitmap.pitch + width);
        return glyph;
    }

    FT_Face face_;
    int size_;
    // 0 while the digits are measured and for fonts that leave their widths alone.
    int figureWidth_ = 0;
    FontInfo info_;
    std::unordered_map<char32_t, Glyph> glyphs_;
};

SizedFace& sized(const Typeface& typeface) {
    // The key is the open face rather than the Typeface, so styles and families that end at the
    // same face share their glyphs. A map keeps the references it gave out valid.
    static std::map<std::tuple<FT_Face, int, bool>, SizedFace> faces;
    FT_Face face = faceOf(typeface);
    // Size 0 or less means the usual 13.
    int size = typeface.size > 0 ? std::min(typeface.size, kLargestSize) : kUsualSize;
    bool equalFigures = typeface.font == kFiguresFont;
    return faces.try_emplace({face, size, equalFigures}, face, size, equalFigures).first->second;
}

int widthOf(const Typeface& typeface, std::u32string_view text) {
    SizedFace& face = sized(typeface);
    int width = 0;
    for (char32_t c : text)
        width += face.glyph(c).advance;
    return width;
}

// Draws from h along the baseline and returns where the pen ends, which drawAtPen stores in the
// port. Nothing here wraps or clips the text; the drawing area limits what is painted.
int drawText(const Typeface& typeface, std::u32string_view text, int h, int baseline, int mode, int strength) {
    GrafPort& port = CurrentPort();
    SizedFace& face = sized(typeface);
    DrawingArea area(port);
    uint32_t color = WordOf((mode & 3) == srcBic ? port.background : port.foreground);
    int start = h;
    // This mode replaces what is behind the text, so the ground from ascent to descent is painted
    // before any letter; doing it letter by letter would cut off parts that reach into a
    // neighbour's space.
    if (mode == srcCopy) {
        Rect ground;
        SetRect(&ground, h, baseline - face.info().ascent, h + widthOf(typeface, text), baseline + face.info().descent);
        PaintRects(port, std::span(&ground, 1), Ink::OfBackground(port));
    }
    for (char32_t c : text) {
        const Glyph& glyph = face.glyph(c);
        // A copy, because the box is moved to the pen and the remembered glyph must stay as it is.
        Rect box = glyph.box;
        if (!area.empty() && !EmptyRect(&box)) {
            int width = RectWidthOf(box);
            OffsetRect(&box, h, baseline);
            PaintCoverage(port, area, {box, glyph.coverage.data(), width}, color, mode, strength);
        }
        h += glyph.advance;
    }
    // One row of full coverage just below the baseline. Without any advance there is no line to
    // make.
    if (typeface.face & underline && h > start) {
        std::vector<uint8_t> line(h - start, 255);
        Rect box;
        SetRect(&box, start, baseline + 1, h, baseline + 2);
        PaintCoverage(port, area, {box, line.data(), h - start}, color, mode, strength);
    }
    return h;
}

std::u32string fromMacRoman(std::string_view text) {
    std::u32string wide;
    for (char c : text)
        wide += UnicodeFromMacRoman(static_cast<uint8_t>(c));
    return wide;
}

std::string_view part(const void* text, int first, int count) {
    return {static_cast<const char*>(text) + first, static_cast<size_t>(std::max(0, count))};
}

void drawAtPen(std::u32string_view text) {
    GrafPort& port = CurrentPort();
    int end = drawText(PortTypeface(&port), text, port.pnLoc.h, port.pnLoc.v, port.txMode, 255);
    SetPt(&port.pnLoc, end, port.pnLoc.v);
}

int16_t widthInPort(std::u32string_view text) {
    // Limits the sum, which could otherwise wrap to a negative width in 16 bits.
    return static_cast<int16_t>(std::min(32767, widthOf(PortTypeface(&CurrentPort()), text)));
}

} // namespace

FontInfo MeasureTypeface(const Typeface& typeface) { return sized(typeface).info(); }
int MeasureText(const Typeface& typeface, std::string_view utf8) { return widthOf(typeface, UTF32FromUTF8(utf8)); }

// Some fonts have pictures in place of letters, or letters that are empty.
bool HasCharacters(const Typeface& typeface, std::string_view utf8) {
    constexpr FT_Byte kPictures = 5; // the kind of family
    // Asks the face itself, without the search through other fonts that drawing makes.
    FT_Face face = faceOf(typeface);
    if (!face || (face->charmap && face->charmap->encoding == FT_ENCODING_MS_SYMBOL)) return false;
    const auto* about = static_cast<const TT_OS2*>(FT_Get_Sfnt_Table(face, FT_SFNT_OS2));
    if (about && about->panose[0] == kPictures) return false;
    return std::ranges::all_of(UTF32FromUTF8(utf8), [&](char32_t c) {
        const FT_UInt glyph = FT_Get_Char_Index(face, c);
        // A space has to exist but is rightly empty; other characters need points in their
        // outline.
        if (!glyph || c == ' ') return glyph != 0;
        return !FT_Load_Glyph(face, glyph, FT_LOAD_NO_SCALE) && face->glyph->outline.n_points > 0;
    });
}

// Returns how many bytes of the text fit, ending after a whole character.
size_t FitText(const Typeface& typeface, std::string_view utf8, int width) {
    SizedFace& face = sized(typeface);
    std::string fitting;
    for (char32_t c : UTF32FromUTF8(utf8)) {
        width -= face.glyph(c).advance;
        if (width < 0) break;
        AppendUTF8(fitting, c);
    }
    // The bytes counted are those of the characters encoded anew, so the result is held to the
    // length of the input.
    return std::min(fitting.size(), utf8.size());
}

// Text that fits comes back unchanged. Otherwise the ellipsis takes its width first, and if
// nothing else fits it is returned alone, even when it is too wide itself.
std::string TruncateText(const Typeface& typeface, std::string_view utf8, int width, bool middle) {
    if (MeasureText(typeface, utf8) <= width) return std::string(utf8);
    std::u32string text = UTF32FromUTF8(utf8);
    int room = width - MeasureText(typeface, kEllipsis);
    SizedFace& face = sized(typeface);
    size_t head = 0, tail = 0;
    while (head + tail < text.size()) {
        // In the middle mode the two ends take turns, beginning with the head: if five letters of
        // "abcdefgh" fit, head is 3 and tail 2, which gives "abc…gh". Otherwise tail stays 0.
        bool atEnd = middle && tail < head;
        room -= face.glyph(atEnd ? text[text.size() - 1 - tail] : text[head]).advance;
        if (room < 0) break;
        ++(atEnd ? tail : head);
    }
    std::string result;
    for (char32_t c : text.substr(0, head))
        AppendUTF8(result, c);
    result += kEllipsis;
    for (char32_t c : text.substr(text.size() - tail))
        AppendUTF8(result, c);
    return result;
}

void DrawTextAt(const Typeface& typeface, std::string_view utf8, int h, int baseline, int strength) {
    drawText(typeface, UTF32FromUTF8(utf8), h, baseline, srcOr, strength);
}

// The interface font is shown larger than the old small sizes: 9 and 10 become 11, and 12 becomes
// 13. Other fonts keep the port's size.
Typeface PortTypeface(CGrafPtr port) {
    int16_t size = port->txSize;
    if (IsInterfaceFont(port->txFont)) {
        if (size == 9 || size == 10) size = 11;
        if (size == 12) size = kUsualSize;
    }
    return {port->txFont, size, port->txFace};
}

// Takes the size as given, without the changes that PortTypeface makes for the interface font.
OSStatus FetchFontInfo(int16_t family, int16_t size, int16_t style, FontInfo* info) {
    *info = MeasureTypeface({family, size, static_cast<uint8_t>(style)});
    return noErr;
}

// These four only store the setting; the next drawing or measuring call reads it from the port.
void TextFont(int font) { CurrentPort().txFont = static_cast<int16_t>(font); }
void TextSize(int size) { CurrentPort().txSize = static_cast<int16_t>(size); }
void TextFace(int styleBits) { CurrentPort().txFace = static_cast<uint8_t>(styleBits); }
void TextMode(int mode) { CurrentPort().txMode = static_cast<int16_t>(mode); }

void DrawString(ConstStr255Param text) { drawAtPen(fromMacRoman(TextOf(text))); }
void DrawText(const void* text, int first, int count) { drawAtPen(fromMacRoman(part(text, first, count))); }
void DrawTextUTF8(std::string_view text) { drawAtPen(UTF32FromUTF8(text)); }
// Only the low byte counts, as a Mac Roman character.
int16_t CharWidth(int character) {
    return widthInPort(std::u32string(1, UnicodeFromMacRoman(static_cast<uint8_t>(character))));
}
int16_t StringWidth(ConstStr255Param text) { return widthInPort(fromMacRoman(TextOf(text))); }
int16_t TextWidthUTF8(std::string_view text) { return widthInPort(UTF32FromUTF8(text)); }
