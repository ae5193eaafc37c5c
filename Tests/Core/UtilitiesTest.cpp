/*
 * Checks small helpers for length-prefixed strings, rounding, bounding boxes, number texts and
 * character conversion. Most of them write into a buffer of the caller, so the tests use inputs
 * longer than the field and look at where the text stops. The expected values fix the edge cases:
 * halves, touching boxes and letters without a Mac Roman form.
 */
#include "Source/Core/Utilities.h"
#include "Platform/Basics/Text.h"

#include <gtest/gtest.h>

namespace {

std::string Percent(int16_t value, bool trimmed) {
    Str255 text;
    (trimmed ? percent_to_pstring_trimmed : percent_to_pstring)(value, text, true);
    return p2string(text);
}

} // namespace

TEST(PascalStrings, StayInsideTheirFields) {
    Str255 text;
    pstrcpy(text, PStr(std::string(200, 'a')));
    safe_pstrcat(text, PStr(std::string(100, 'b')));
    // safe_pstrcat stops at 254 characters, so 54 of the 100 fit. pstrcat goes on to 255, which
    // leaves room for the c but not the d.
    EXPECT_EQ(p2string(text), std::string(200, 'a') + std::string(54, 'b'));
    pstrcat(text, PStr("cd"));
    EXPECT_EQ(text[0], 255);
    pstrcpy(text, nullptr);
    EXPECT_EQ(text[0], 0);

    // Two fields side by side, each a length byte with 31 or 63 characters, and one spare byte
    // that must stay 0.
    unsigned char fields[32 + 64 + 1] = {};
    p32strcpy(fields, PStr(std::string(40, 'x')));
    p63strcpy(fields + 32, PStr(std::string(80, 'y')));
    EXPECT_EQ(p2string(fields), std::string(31, 'x'));
    EXPECT_EQ(p2string(fields + 32), std::string(63, 'y'));
    EXPECT_EQ(fields[96], 0);
}

TEST(Rounding, TakesHalvesAsNamed) {
    // iround takes halves away from zero and drnd takes them towards zero. Other fractions go to
    // the nearest number.
    EXPECT_TRUE(iround(2.5f) == 3 && iround(-2.5f) == -3);
    EXPECT_TRUE(drnd(2.5) == 2 && drnd(-2.5) == -2 && drnd(2.6) == 3 && drnd(-2.6) == -3);
    // A tick is a sixtieth of a second, so 1/15 gives 4. Times before zero give 0.
    EXPECT_EQ(EventTimeToTicks(1.0 / 15), 4u);
    EXPECT_EQ(EventTimeToTicks(-1), 0u);
}

TEST(Bounds, GrowFromNothing) {
    int32_t bounds[4], other[4] = {5, 6, 9, 9};
    // Empty bounds must let the first point set both corners, which gives 3, 4, 3, 4 below.
    null_bounds(bounds);
    const int32_t point[] = {3, 4};
    add_point_to_bounds(point, bounds);
    EXPECT_EQ(std::vector(bounds, bounds + 4), (std::vector<int32_t>{3, 4, 3, 4}));
    EXPECT_TRUE(bounds_outside_bounds(bounds, other));
    add_bounds_to_bounds(other, bounds);
    EXPECT_TRUE(point_within_bounds(point, bounds) && bounds_within_bounds(other, bounds));
    const int32_t touching[] = {9, 9, 12, 12};
    // The boxes share only the corner 9, 9. Edges belong to a box, so this is not outside.
    EXPECT_FALSE(bounds_outside_bounds(bounds, touching));
}

TEST(NumberTexts, AreAlignedOrTrimmed) {
    EXPECT_EQ(Percent(7, false), "  7%");
    EXPECT_EQ(Percent(-12, false), "-12%");
    EXPECT_EQ(Percent(-123, true), "-123%");
    const std::pair<float, const char*> values[] = {
        {12.5f, "12.5"}, {100, "100"}, {2000, "2000"}, {0, "0"}, {99.25f, "99.25"}};
    for (const auto& [value, expected] : values) {
        char text[64];
        float_percent_to_cstring_trimmed(value, text, false);
        std::string shown = expected;
        // The helper uses the decimal sign of the system, so the expected text has to follow it.
        std::replace(shown.begin(), shown.end(), '.', GetDecimalPoint());
        EXPECT_EQ(text, shown);
    }
}

TEST(TextHelpers, ConvertInPlace) {
    char text[32] = "  cd";
    strip_leading_blanks(text);
    // Puts the first 2 characters of "abxx" in front of the "cd" that is left.
    strntac(text, "abxx", 2);
    EXPECT_STREQ(text, "abcd");
    ToPstr(text);
    EXPECT_EQ(p2string(reinterpret_cast<unsigned char*>(text)), "abcd");

    std::string plain = "\xA9\r\xD2x\xD3";
    CMacRomanHelper::getMacRomanExpanded(plain);
    // The text grows from 5 to 7 bytes, because one sign becomes "(C)".
    EXPECT_EQ(plain, "(C)\n\"x\"");

    Str255 name;
    SetPascal(name, "caf\u00e9");
    // Four Mac Roman letters exceed the limit of 3. The refused name keeps its UTF-8 bytes, so the
    // next call can still convert it.
    EXPECT_FALSE(StringEncoding::toMacRoman(name, 3));
    EXPECT_TRUE(StringEncoding::toMacRoman(name, 31));
    EXPECT_EQ(p2string(name), "caf\x8E");
    SetPascal(name, "\u65e5");
    EXPECT_FALSE(StringEncoding::toMacRoman(name, 31));

    std::wostringstream number;
    number.imbue(CLocaleHelper::getLocale(L','));
    number << 12345.5;
    // Only the decimal sign changes; no thousands are grouped.
    EXPECT_EQ(number.str(), L"12345,5");
}
