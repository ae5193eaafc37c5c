/*
 * Checks measuring, shortening, font lookup and glyph outlines against the font library and known
 * traits of the Inter fonts. The tests find a font by its PostScript name through fontNamed and
 * pass the id on to the calls under test. For outlines, AreaSink receives the steps of the walk,
 * writes them down and can break it off with an error. The width test also draws, so it makes a
 * port of its own and sets it as the current one first.
 */
#include "Platform/Text/Fonts.h"
#include "Platform/Basics/Text.h"
#include "Platform/Drawing/QuickDraw.h"

#include <ft2build.h>
#include FT_FREETYPE_H

namespace {

// Asks for the number of fonts first, to size the list, and then for the ids. The first exact
// match wins; 0 means that no font has the name.
ATSUFontID fontNamed(std::string_view postscript) {
    uint32_t count = 0;
    ATSUFontCount(&count);
    std::vector<ATSUFontID> ids(count);
    ATSUGetFontIDs(ids.data(), count, nullptr);
    for (ATSUFontID id : ids)
        if (std::string name; ATSUFindFontName(id, kFontPostscriptName, &name) == noErr && name == postscript)
            return id;
    return 0;
}

// Sums the area of a polygon through the outline's points and tells what it saw.
struct AreaSink : GlyphOutlineSink {
    // Every step hands on its end point alone. Control points are dropped, so top and bottom are
    // the extremes of the end points, which is exact for outlines of straight lines.
    OSStatus moveTo(OutlinePoint p) override { return add(p, 'm'); }
    OSStatus lineTo(OutlinePoint p) override { return add(p, 'l'); }
    OSStatus quadTo(OutlinePoint, OutlinePoint p) override { return add(p, 'q'); }
    OSStatus cubicTo(OutlinePoint, OutlinePoint, OutlinePoint p) override { return add(p, 'c'); }
    OSStatus closePath() override {
        steps += 'z';
        return stopAt == 'z' ? 7 : noErr;
    }
    OSStatus add(OutlinePoint p, char step) {
        steps += step;
        top = std::min(top, p.y);
        bottom = std::max(bottom, p.y);
        return step == stopAt ? 7 : noErr;
    }
    std::string steps;
    // Both start beyond any real outline, on the wrong side, so the first point replaces them.
    float top = 1e9f, bottom = -1e9f;
    // Holds the letter of the step that shall fail with 7. Zero matches no letter, so the walk
    // runs to its end.
    char stopAt = 0;
};

} // namespace

// The font library alone says how wide text is: each advance rounded to whole pixels.
TEST(Fonts, WidthsAgreeWithTheFontLibrary) {
    std::string path;
    int index = 0;
    ASSERT_EQ(FontFileOf(fontNamed("Inter-Regular"), &path, &index), noErr);
    FT_Library library;
    FT_Face face;
    FT_Init_FreeType(&library);
    ASSERT_EQ(FT_New_Face(library, path.c_str(), index, &face), 0);
    CGrafPtr port = NewPort(10, 10);
    SetPort(port);
    for (int size : {11, 13, 24})
        for (const char* text : {"Opacity", "Undo Brush Stroke", "99.00", "Wet \x8A la carte"}) {
            FT_Set_Pixel_Sizes(face, 0, size);
            int width = 0;
            for (const char* c = text; *c; ++c) {
                FT_Load_Char(face, UnicodeFromMacRoman(static_cast<uint8_t>(*c)), FT_LOAD_NO_HINTING);
                // The advance is in 16.16 fixed point, so adding 0x8000, one half, before the
                // shift rounds it: 7.5 becomes 8 and 7.25 becomes 7. Each letter is rounded by
                // itself, not the sum.
                width += static_cast<int>((face->glyph->linearHoriAdvance + 0x8000) >> 16);
            }
            EXPECT_EQ(MeasureText({0, static_cast<int16_t>(size), 0}, UTF8FromMacRoman(text)), width) << text;
            TextFont(3);
            TextSize(size);
            EXPECT_EQ(StringWidth(PStr(text)), width) << text;
            MoveTo(0, 5);
            DrawString(PStr(text));
            // The pen started at 0, so its place after drawing is the drawn width.
            EXPECT_EQ(port->pnLoc.h, StringWidth(PStr(text)));
        }
    // Digits of this family share one width, so any five of them measure alike.
    EXPECT_EQ(MeasureText({4, 11, 0}, "11111"), MeasureText({4, 11, 0}, "80808"));
    DisposePort(port);
    FT_Done_Face(face);
    FT_Done_FreeType(library);
}

TEST(Fonts, LongTextIsCutToTheWidth) {
    Typeface label{0, 11, 0};
    std::string whole = "Bristle spray, caf\u00E9 noir";
    for (int width : {0, 12, 40, 90, 500})
        for (bool middle : {false, true}) {
            std::string cut = TruncateText(label, whole, width, middle);
            // Below 12 pixels the result may be wider than asked for: even a width of 0 is allowed
            // up to 12.
            EXPECT_LE(MeasureText(label, cut), std::max(width, 12)) << cut;
            EXPECT_EQ(cut == whole, width == 500);
            EXPECT_EQ(cut.ends_with("noir"), width == 500 || (middle && width == 90)) << cut;
            // The é takes two bytes, and a cut must not fall between them.
            EXPECT_TRUE(IsValidUTF8(cut));
        }
}

TEST(Fonts, FamiliesAndFacesFindEachOther) {
    ATSUFontID boldItalic = fontNamed("Inter-BoldItalic");
    int16_t family = 0, byName = 0;
    uint8_t style = 0;
    ASSERT_EQ(ATSUFontIDtoFOND(boldItalic, &family, &style), noErr);
    EXPECT_EQ(family, GetSysFont());
    EXPECT_EQ(style, bold | italic);
    GetFNum(PStr("inter"), &byName);
    EXPECT_EQ(byName, family);
    GetFNum(PStr("No such font"), &byName);
    EXPECT_EQ(byName, 0);

    // Bold italic above belongs to the system font's family and differs by style bits; the thin
    // face is found under a family name of its own.
    ASSERT_EQ(ATSUFontIDtoFOND(fontNamed("Inter-Thin"), &family, &style), noErr);
    Str255 name;
    GetFontName(family, name);
    EXPECT_EQ(TextOf(name), "Inter Thin");
}

TEST(Fonts, OutlinesAndKerningComeInTheSizeAskedFor) {
    ATSUFontID font = fontNamed("Inter-Regular");
    AreaSink sink;
    ASSERT_EQ(WalkGlyphOutline(font, 100, GlyphOfCharacter(font, 'H'), sink), noErr);
    EXPECT_EQ(sink.steps, "mllllllllllllz");
    EXPECT_NEAR(sink.top, -72.7, 0.5); // capitals of this font are 0.727 high, y grows downwards
    EXPECT_EQ(sink.bottom, 0);
    // The sink is used again, now to fail at the first curve. The O is made of curves, and the
    // walk has to return the sink's 7 unchanged.
    sink.stopAt = 'c';
    EXPECT_EQ(WalkGlyphOutline(font, 100, GlyphOfCharacter(font, 'O'), sink), 7);

    auto kerning = [&](char a, char b) {
        return GlyphKerning(font, 100, GlyphOfCharacter(font, a), GlyphOfCharacter(font, b));
    };
    EXPECT_LT(kerning('A', 'V'), -2);
    EXPECT_EQ(kerning('H', 'H'), 0);
}
