/*
 * Checks text from its glyph outlines to its stored record. Glyph coverage is judged by FreeType
 * and line width by HarfBuzz's command-line tool; the other tests count inked pixels, compare
 * renderings or look at the packed bytes. Nearly all of them build a Text, which sets default
 * parameters, lets the test edit them, then sets the characters, and can render the result in
 * bands onto a white page.
 */
#include "Source/Text/Outline/OutlineFont.h"
#include "Source/Text/TextLayer.h"
#include "Source/Text/TextPanel.h"
#include "Source/Text/TextPlacement.h"

#include <gtest/gtest.h>

#include <ft2build.h>
#include FT_FREETYPE_H

#include <random>

namespace {

constexpr int kWidth = 400, kHeight = 200;
constexpr uint32_t kWhite = 0xFFFFFF;
constexpr float kResolutionOfPixels = 72.27f * 3 / 2.05f / 1.5f; // the em has as many pixels as points

struct Text : text_cruiser {
    // The edit runs after the defaults, so it may replace the font or the centre, and before the
    // parameters are handed over. EXPECT is used because a fatal assertion cannot return from a
    // constructor.
    Text(std::string_view characters, const std::function<void(text_parameters&)>& edit) {
        text = new CText(this, kResolutionOfPixels);
        text_parameters p;
        p.set_font("DejaVu Sans");
        p.centre = {40, 140};
        edit(p);
        EXPECT_TRUE(text->SetParameters(p));
        text->ChangeText(characters);
    }

    // rows_at_once must divide kHeight, or the last band would reach past the end of the pixels.
    // Each band's rectangle starts at zero; the transform tells which row of the page it stands
    // for.
    std::vector<uint32_t> Rendered(int rows_at_once) const {
        std::vector<uint32_t> pixels(kWidth * kHeight, kWhite);
        const Rect band{0, 0, static_cast<int16_t>(rows_at_once), kWidth};
        for (int y = 0; y < kHeight; y += rows_at_once)
            text->Render(DTAffine2D().From({y, 0, y, 0}), &pixels[y * kWidth], rows_at_once, kWidth, &band);
        return pixels;
    }
};

// A command that fails shows only as short or empty output, as its exit status is not looked at.
std::string Output(const std::string& command) {
    std::string all;
    FILE* pipe = popen(command.c_str(), "r");
    // Kept as an int, so that a byte of 0xFF is not taken for the end.
    for (int c; (c = fgetc(pipe)) != EOF;)
        all += static_cast<char>(c);
    pclose(pipe);
    return all;
}

// With quadratic and with cubic outlines.
constexpr const char* kFonts[] = {"DejaVu Sans", "Inter Black Italic"};

// translate_font_name answers an unknown name with UI_font(), so that result counts as not
// installed. Of several files with the same full name the first is taken, and its newline is
// removed so that the path can go straight into a call or another command.
std::string FileOf(const std::string& font) {
    EXPECT_NE(translate_font_name(font), UI_font()) << font << " is not installed";
    return Output("fc-list -f '%{file}\\n' ':fullname=" + font + "' | head -n 1 | tr -d '\\n'");
}

TEST(Text, GlyphsCoverWhatFreeTypeCovers) {
    constexpr int kEm = 128, kFiner = 4; // so that the judge's own flattening hardly counts
    FT_Library library;
    ASSERT_EQ(FT_Init_FreeType(&library), 0);
    for (const char* font : kFonts) {
        FT_Face face;
        ASSERT_EQ(FT_New_Face(library, FileOf(font).c_str(), 0, &face), 0);
        // FreeType draws at four times the size, so sixteen of its pixels fall on one of ours.
        // Their sum divided by 16 is the coverage to expect, from 0 to 255.
        FT_Set_Pixel_Sizes(face, 0, kEm * kFiner);
        for (const char code : std::string_view("ABQaegs08%&@?")) {
            ASSERT_EQ(FT_Load_Char(face, code, FT_LOAD_RENDER | FT_LOAD_NO_HINTING), 0);
            const FT_Bitmap& bitmap = face->glyph->bitmap;
            std::vector<int> wanted(kWidth * kHeight);
            // bitmap_top counts upwards from the baseline and rows count downwards, hence the
            // subtraction. The point 40, 140 is the centre that Text sets, taken here as the
            // glyph's origin on the baseline.
            const int top = 140 * kFiner - face->glyph->bitmap_top, left = 40 * kFiner + face->glyph->bitmap_left;
            for (unsigned y = 0; y < bitmap.rows; ++y)
                for (unsigned x = 0; x < bitmap.width; ++x)
                    wanted[(top + y) / kFiner * kWidth + (left + x) / kFiner] += bitmap.buffer[y * bitmap.pitch + x];
            const auto pixels =
                Text({&code, 1}, [&](auto& p) { p.set_font(font), p.point_size = kEm; }).Rendered(kHeight);
            int worst = 0;
            // The glyph darkens a white page, so 255 less the lowest byte is its coverage, on the
            // same scale as the wanted sum.
            for (size_t i = 0; i < pixels.size(); ++i)
                worst =
                    std::max(worst, std::abs(255 - static_cast<int>(pixels[i] & 255) - wanted[i] / (kFiner * kFiner)));
            EXPECT_LE(worst, 32) << font << " " << code; // flattened curves are within 1/8 pixel
        }
    }
    FT_Done_FreeType(library);
}

TEST(Text, LinesAreAsWideAsHarfBuzzShapesThem) {
    for (const char* font : kFonts) {
        for (const std::string line : {"AVATAR To Wave", "Type, yes. LT 1234"}) {
            // Shaped at a thousand times the size of 36, so that advances in whole numbers keep
            // three decimals. Ligatures and contextual alternates are off, so they cannot change
            // the width.
            const std::string shaped =
                Output("hb-shape --font-size=36000 --features=-liga,-calt --no-glyph-names --no-clusters '" +
                       FileOf(font) + "' '" + line + "'");
            double width = 0;
            // Each advance follows a plus sign, and atof stops at the first character behind the
            // number: +24624 adds 24.624. Stepping past the sign also lets the next search move
            // on.
            for (size_t at = 0; (at = shaped.find('+', at)) != shaped.npos;)
                width += std::atof(&shaped[++at]) / 1000;
            const Text ours(line, [&](auto& p) { p.set_font(font), p.point_size = kTextEm, p.tracking = 0.1f; });
            // The line starts at x = 40. A tracking of 0.1 em at 36 adds 3.6 for every character,
            // the last one included, before the caret.
            EXPECT_NEAR(ours.text->Placement().CalculateCaretBounds().left - 40, width + 3.6 * line.size(), 0.02)
                << font << ": " << line;
        }
    }
}

TEST(Text, BorrowsLettersThatItsFontLacks) {
    constexpr uint8_t kInfinity = 0xB0;
    const CFont& light = *translate_font_name("DejaVu Sans ExtraLight");
    // If the light font were not installed, both names would lead to the same font and the widths
    // below would prove nothing.
    ASSERT_NE(&light, UI_font());
    const Glyph *borrowed = GetCharacter(light, kInfinity), *own = GetCharacter(*UI_font(), kInfinity);
    ASSERT_TRUE(borrowed && own);
    EXPECT_EQ(borrowed->width, own->width);
    // The letter a is in both fonts and differs in width, which shows that the equal width above
    // comes from borrowing and not from fonts that are alike.
    EXPECT_NE(GetCharacter(light, 'a')->width, GetCharacter(*UI_font(), 'a')->width);
}

TEST(Text, ADoubleClickTakesAWordWithoutItsMarks) {
    // Positions count bytes, one for each character. In the first sentence 31 is the very end,
    // behind the full stop, and still finds the last word. An apostrophe or hyphen stays inside a
    // word, a dash parts two words, and a run of marks alone is taken whole. Literals are split
    // where a letter from a to f follows a hexadecimal escape, which would otherwise swallow it.
    const struct {
        std::string text; // in Mac Roman
        size_t position;
        std::string word;
    } cases[] = {{"Here sits a word, and a friend.", 13, "word"},
                 {"Here sits a word, and a friend.", 31, "friend"},
                 {"\xE3Gr\x9F\xA7"
                  "e\xD2 aus Ulm",
                  3,
                  "Gr\x9F\xA7"
                  "e"},
                 {"(Anna\xD5s well-known tea)", 2, "Anna\xD5s"},
                 {"(Anna\xD5s well-known tea)", 9, "well-known"},
                 {"tea\xD1"
                  "and cake",
                  5, "and"},
                 {"what ?!", 6, "?!"}};
    for (const auto& c : cases) {
        const Text text(c.text, [](text_parameters&) {});
        const TextRange found = text.text->Placement().WordSearch(c.position);
        EXPECT_EQ(c.text.substr(found.start, found.size()), c.word) << c.text;
    }
}

TEST(Text, BlursAreTheSameRowByRowAndAtOnce) {
    for (const int32_t shadow : {kDropShadow, kInsideShadow}) {
        for (const int32_t method : {kDefocusBlur, kMotionBlur}) {
            const Text text("Hg", [&](text_parameters& p) {
                p.point_size = 120, p.shadow_method = shadow;
                p.body = {.colour = 0xFF8000, .blur = 2};
                p.shadow = {.blur = 5, .blur_method = method, .direction = 1};
            });
            // A blur reaches over neighbouring rows, so a band of a single row has to take in ink
            // from rows outside it. Rounding may differ by one level.
            const auto by_rows = text.Rendered(1), at_once = text.Rendered(kHeight);
            // More than 5000 of the 80000 pixels must be inked, or two blank pages would pass as
            // equal.
            EXPECT_LT(std::ranges::count(at_once, kWhite), kWidth * kHeight - 5000);
            int worst = 0;
            for (size_t i = 0; i < by_rows.size(); ++i)
                worst = std::max(worst, std::abs(CPixel(by_rows[i]).Green() - CPixel(at_once[i]).Green()));
            EXPECT_LE(worst, 1) << shadow << " " << method;
        }
    }
}

TEST(Text, StaysOnACurveWithAPieceOfNoLength) {
    for (const int32_t mode : {kUprightOnCurve, kTurnedOnCurve, kBentOnCurve}) {
        const Text text("Wave", [&](text_parameters& p) { p.curve_mode = mode; });
        // The first piece has all its points at zero, so it has neither length nor direction to
        // place a letter by; the second runs straight on to 150.
        text.text->SetCurve({0, 0, {{}, {{50, 0}, {100, 0}, {150, 0}}}}, {40, 140});
        EXPECT_LT(std::ranges::count(text.Rendered(kHeight), kWhite), kWidth * kHeight - 200);
        EXPECT_TRUE(text.text->Placement().PointInsideTextBox({50, 135}, 12));
        EXPECT_FALSE(text.text->Placement().PointInsideTextBox({50, 170}, 12));
    }
}

TEST(Text, RecordHasItsLayoutAndKeepsAMissingFont) {
    const Text text("Hi", [](text_parameters& p) {
        p.set_font("Absent");
        p.justification = kJustifyRight, p.shadow_offset = {4.4f, 2.6f}, p.body.colour = 0x123456;
    });
    const std::vector<uint8_t> record = text.text->PackData();
    // The size holds for this text and font name only, since both are stored within the record.
    ASSERT_EQ(record.size(), 148u);
    EXPECT_EQ(GetBig<uint32_t>(&record[0]), 4u << 16 | 148);
    EXPECT_EQ(GetBig<uint32_t>(&record[44]), 140u << 16 | 40);
    // The offset of 4.4 and 2.6 is stored here rounded, with y above x; the exact values come at
    // the end, from byte 140.
    EXPECT_EQ(GetBig<uint32_t>(&record[60]), 3u << 16 | 4);
    EXPECT_EQ(record[65], 128);
    // Text and font name stand side by side without a separator, so the places of the fields
    // behind them depend on both lengths.
    EXPECT_EQ(std::string(&record[76], &record[84]), "HiAbsent");
    EXPECT_EQ(GetBig<uint32_t>(&record[85]), 0x123456u);
    EXPECT_EQ(GetBig<float>(&record[140]), 4.4f);

    const Text read("", [](auto&) {});
    ASSERT_TRUE(read.text->UnpackData(record, false));
    // Equal bytes show that the name of the absent font survives reading, though the text has to
    // be drawn in another font.
    EXPECT_EQ(read.text->PackData(), record);
    EXPECT_LT(std::ranges::count(read.Rendered(kHeight), kWhite), kWidth * kHeight - 50);

    // The oldest layout: flags in one byte, no curve, and the size in pixels.
    std::vector<uint8_t> old(record.begin(), record.begin() + 94);
    // Taking out bytes 68 to 75 moves the text from 76 to 68.
    old.erase(old.begin() + 68, old.begin() + 76);
    old[1] = 1, old[64] = 0x88;
    ASSERT_TRUE(read.text->UnpackData(old, false));
    EXPECT_EQ(read.text->GetText(), "Hi");
    EXPECT_FLOAT_EQ(read.text->GetPixelSize(), 24);
    EXPECT_EQ(read.text->GetShadowMethod(), kDropShadow);
    EXPECT_EQ(read.text->Parameters().body.blur_method, kMotionBlur);
    // This layout has only the rounded offset, so 4.4 and 2.6 come back as 4 and 3.
    EXPECT_EQ(read.text->Parameters().shadow_offset, (Vector2D{4, 3}));
}

TEST(Text, DamagedRecordsAreRefusedOrCanBeDrawn) {
    const Text text("Hi", [](text_parameters& p) { p.curve_mode = kBentOnCurve, p.shadow_method = kDropShadow; });
    const std::vector<uint8_t> record = text.text->PackData();
    // Cut at every length from nothing to one byte short, the record must be refused.
    for (size_t size = 0; size < record.size(); ++size)
        EXPECT_FALSE(text.text->UnpackData({record.data(), size}, false)) << size;
    // A fixed seed gives the same damage in every run, so a failure can be repeated.
    std::mt19937 random(1);
    for (int i = 0; i < 400; ++i) {
        std::vector<uint8_t> damaged = record;
        for (int k = 0; k < 3; ++k)
            damaged[random() % damaged.size()] = static_cast<uint8_t>(random());
        // Damage may go unnoticed, for instance in a colour. What is accepted must then be drawn
        // without a crash, which is why there is no expectation on the pixels.
        if (text.text->UnpackData(damaged, false)) text.Rendered(kHeight);
    }
}

} // namespace
