/*
 * Checks how a font list converts style bits, settles which of two faces with one name it keeps,
 * finds faces by name and hands out outlines. Insertion and search run on a local list filled with
 * faces made by hand, while the outline test takes the installed fonts and so depends on the
 * machine. There BuildOutline drives a Measure, which sums up the letter as the calls come in.
 */
#include "Source/Fonts/FontList.h"

#include <cmath>

namespace {

std::unique_ptr<TQzFont> Face(const char* name, const char* family, const char* style_name, QzFontType type,
                              uint32_t style) {
    auto font = std::make_unique<TQzFont>();
    font->name = TQzDynamicString(name);
    font->display_name = TQzDynamicString(family);
    font->style_name = TQzDynamicString(style_name);
    font->type = type;
    font->style = style;
    // Has to follow the style bits it works from: the bold italic face goes in with an empty style
    // name and reads "Bold Italic" in the list.
    font->FillinStyleNameFromStyle();
    return font;
}

// The area that an outline encloses, and where it lies.
struct Measure : TQzOutlineSink {
    double area = 0, bottom = 1e9, top = -1e9;
    int contours = 0, stop_after = 1000, steps = 0;
    TOutlinePoint first, last;

    int32_t Go(const TOutlinePoint& to) {
        // Half the cross product of each step adds up to the enclosed area: the square 0,0 2,0 2,2
        // 0,2 gives 0 + 2 + 2 + 0 = 4. The sign follows the direction, so an inner contour running
        // the other way is taken off. Curves count as their chords.
        area += (double{last.x} * to.y - double{to.x} * last.y) / 2;
        bottom = std::min<double>(bottom, to.y);
        top = std::max<double>(top, to.y);
        last = to;
        return ++steps > stop_after ? 77 : 0;
    }
    int32_t BeginPath(const TOutlinePoint& p, bool) override {
        ++contours;
        first = last = p;
        return 0;
    }
    int32_t LineTo(const TOutlinePoint& p) override { return Go(p); }
    int32_t CurveTo(const TOutlinePoint&, const TOutlinePoint& p) override { return Go(p); }
    int32_t BezierTo(const TOutlinePoint&, const TOutlinePoint&, const TOutlinePoint& p) override { return Go(p); }
    int32_t EndPath() override { return Go(first); }
};

} // namespace

TEST(FontList, ConvertsStyles) {
    EXPECT_EQ(MacStyle2QzFontStyle(1 | 8 | 64), uint32_t{kQzBold | kQzOutline | kQzExtended});
    for (int style = 0; style < 128; ++style)
        EXPECT_EQ(QzFontStyle2MacStyle(MacStyle2QzFontStyle(static_cast<uint8_t>(style))), style);
}

TEST(FontList, KeepsTheBetterOfTwoFacesWithOneName) {
    TFontList list;
    EXPECT_TRUE(list.InsertFontOrdered(Face("Rowan", "Rowan", "", kQzTrueType, 0)));
    EXPECT_TRUE(list.InsertFontOrdered(Face("Rowan Bold Italic", "Rowan", "", kQzTrueType, kQzBold | kQzItalic)));
    EXPECT_TRUE(list.InsertFontOrdered(Face("Alder", "Alder", "Book", kQzTrueType, kQzNamedFace)));
    // False means that the list has not grown, not that the face was refused: the second Alder
    // gives false too, yet its PostScript type then stands at index 0.
    EXPECT_FALSE(list.InsertFontOrdered(Face("Rowan", "Rowan", "Regular", kQzTrueType, 0))) << "its name is real";
    EXPECT_FALSE(list.InsertFontOrdered(Face("Alder", "Alder", "Book", kQzPostScript, 0)));
    ASSERT_EQ(list.Fonts().size(), 3);
    EXPECT_EQ(list.Fonts()[0]->type, kQzPostScript);
    EXPECT_EQ(std::string(list.Fonts()[2]->style_name), "Bold Italic");
    EXPECT_EQ(list.FindFont(TQzDynamicString("_rowan")), list.Fonts()[1].get());
    EXPECT_EQ(list.FindFont(TQzDynamicString("Rowan Bold Italic")), nullptr) << "by name alone only plain faces";
    EXPECT_TRUE(list.FindFont(TQzDynamicString("Rowan Bold Italic"), kQzAnyFontType, kQzAnyStyle));
    TQzFont* found = nullptr;
    EXPECT_EQ(list.FindFont(TQzDynamicString("Rowan"), kQzAnyFontType, 0, found, -1), 2);
    EXPECT_EQ(list.FindFont(TQzDynamicString("Rowan"), kQzAnyFontType, 0, found, 2), -1) << "there is no second one";
}

TEST(FontList, GivesOutlinesOfInstalledFonts) {
    const TFontList& list = TFontList::GetFontList();
    ASSERT_TRUE(list.DefaultFont());
    EXPECT_EQ(list.GetSystemFont()->GetFontNum(), GetSysFont());
    int outlined = 0;
    for (const auto& font : list.Fonts()) {
        Measure letter;
        TQzCharacterMetrics metrics;
        ASSERT_EQ(font->BuildOutline('O', metrics, letter), 0) << std::string(font->GetName());
        if (letter.contours != 2) continue; // signs
        ++outlined;
        EXPECT_GT(metrics.advance.x, 0);
        EXPECT_GT(letter.top, 0.5 * font->GetSize()) << "upwards";
        EXPECT_LT(std::abs(letter.area), font->GetSize() * font->GetSize());
        Measure stopped;
        stopped.stop_after = 2;
        // The third step returns 77, and BuildOutline must hand a sink's own result back
        // unchanged.
        EXPECT_EQ(font->BuildOutline('O', metrics, stopped), 77);
    }
    EXPECT_GT(outlined, 0);
    EXPECT_LT(list.DefaultFont()->FindKerning('A', 'V'), 0);
}
