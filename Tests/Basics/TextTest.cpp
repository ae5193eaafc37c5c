/*
 * Checks conversions between Mac Roman, UTF-8 and UTF-16, the joining and splitting of accents,
 * comparing and sorting, the reading of numbers and dates, and the strings and addresses of Core
 * Foundation. Each test feeds fixed text to the functions and compares exact results, often there
 * and back again. The tests share no state and may run in any order.
 */
#include "Platform/Basics/Text.h"

#include "Platform/Basics/CoreFoundation.h"

#include <cstring>
#include <gtest/gtest.h>

TEST(TextTest, MacRomanAndBack) {
    std::string all;
    for (int c = 1; c < 256; ++c)
        all += static_cast<char>(c);
    EXPECT_EQ(MacRomanFromUTF8(UTF8FromMacRoman(all)), all);
    EXPECT_EQ(MacRomanFromUTF8("e\xCC\x81t\xC3\xA9"), "\x8Et\x8E"); // accents joined first
    // One sign for each character, though the second takes two units in UTF-16. The backslash
    // keeps the literal from being read as a trigraph.
    EXPECT_EQ(MacRomanFromUTF8("絵🎨!"), "?\?!");
    EXPECT_EQ(MacRomanFromUTF8("絵", 0), "");
}

TEST(TextTest, DamagedUTF8BecomesOneSignForEachByte) {
    // In turn an overlong form, half of a surrogate pair, a value beyond U+10FFFF and a character
    // cut short.
    for (const char* text : {"\xC0\xAF", "\xED\xA0\x80", "\xF5\x80\x80\x80", "\xE2\x82"}) {
        EXPECT_FALSE(IsValidUTF8(text));
        EXPECT_EQ(UTF16FromUTF8(text), std::u16string(std::strlen(text), u'\uFFFD'));
    }
    // The replacement sign itself is valid text, so finding it in a result doesn't prove damage.
    EXPECT_TRUE(IsValidUTF8("\xEF\xBF\xBD 🎨"));
    EXPECT_EQ(UTF8FromUTF16(UTF16FromUTF8("a🎨é")), "a🎨é");
}

TEST(TextTest, AccentsInAnyOrderMeanTheSame) {
    EXPECT_EQ(ComposeAccents(u"e\u0302\u0323"), u"\u1EC7");
    EXPECT_EQ(ComposeAccents(u"e\u0323\u0302"), u"\u1EC7");
    EXPECT_EQ(DecomposeAccents(u"\u1EC7"), u"e\u0323\u0302");
    EXPECT_EQ(ComposeAccents(u"\u0301x\u0301"), u"\u0301x\u0301"); // nothing to join
    EXPECT_EQ(DecomposeAccents(u"\u30D1\uD55C\uAE00\uB098"),
              u"\u30CF\u309A\u1112\u1161\u11AB\u1100\u1173\u11AF\u1102\u1161");
}

TEST(TextTest, ComparesAsPeopleSort) {
    const char* sorted[] = {"", "a", "A", "ä", "Ab", "b", "Z"};
    // Only the pair "a" and "A" answers 1: where nothing but case differs, the capital comes
    // first.
    for (size_t i = 0; i + 1 < std::size(sorted); ++i)
        EXPECT_EQ(CompareString(PStr(MacRomanFromUTF8(sorted[i])), PStr(MacRomanFromUTF8(sorted[i + 1])), nullptr),
                  sorted[i + 1] == std::string("A") ? 1 : -1)
            << sorted[i] << ' ' << sorted[i + 1];
    EXPECT_TRUE(EqualString(PStr("Ab"), PStr("aB"), false, true));
    EXPECT_FALSE(EqualString(PStr("Ab"), PStr("aB"), true, true));
}

TEST(TextTest, SortsNamesAsPeopleDo) {
    // By plain bytes a space comes before a full stop, and "Harbour backup.rif" would come before
    // "Harbour.rif".
    const std::vector<std::string> files{"Harbour.rif", "harbour 2.rif", "Harbour backup.rif", "Harbours.rif"};
    EXPECT_TRUE(std::ranges::is_sorted(files, NameSortsBefore)) << "a file before those with more in their names";
    const std::vector<std::string> letters{"Cat", "Çelik", "coast", "espaces", "Œuvre", "Smooth Pen", "zitrone"};
    EXPECT_TRUE(std::ranges::is_sorted(letters, NameSortsBefore));
}

TEST(TextTest, ReadsNumbersAndDates) {
    for (const auto& [text, number] :
         std::map<std::string, int32_t>{{" - 12", -12}, {"7x8", 7}, {"", 0}, {"+5", 5}, {"1-2", 1}}) {
        int32_t read = 99;
        StringToNum(PStr(text), &read);
        EXPECT_EQ(read, number) << text;
    }
    Str255 text;
    // Seconds count from 1904, so this is 24 January 1999. The first byte holds the length, which
    // is why reading starts one further on.
    DateString(3000000000u, abbrevDate, text, nullptr);
    LongDateRec date;
    int32_t used;
    EXPECT_EQ(StringToDate(reinterpret_cast<char*>(text) + 1, text[0], nullptr, &used, &date), 0);
    EXPECT_EQ(std::tuple(date.year, date.month, date.day, used), std::tuple(1999, 1, 24, text[0]));
    EXPECT_NE(StringToDate("40/40/40", 8, nullptr, &used, &date), 0);
    EXPECT_EQ(StringToTime("23:59", 5, nullptr, &used, &date), 0);
    EXPECT_NE(StringToTime("24:00", 5, nullptr, &used, &date), 0);
}

TEST(TextTest, StringsConvert) {
    const CFStringRef text = CFSTR("a絵🎨b");
    uint8_t bytes[32];
    CFIndex used = 0;
    // The range counts UTF-16 units: the picture sign takes two, so four characters make 5. With 0
    // as the substitute, converting stops after the "a".
    EXPECT_EQ(CFStringGetBytes(text, {0, 5}, kCFStringEncodingMacRoman, '?', false, bytes, 32, &used), 5);
    EXPECT_EQ(std::string(bytes, bytes + used), "a??b");
    EXPECT_EQ(CFStringGetBytes(text, {0, 5}, kCFStringEncodingMacRoman, 0, false, bytes, 32, &used), 1);
    EXPECT_EQ(CFStringGetBytes(text, {0, 5}, kCFStringEncodingUTF32LE, 0, false, bytes, 32, &used), 5);
    const CFStringRef back = CFStringCreateWithBytes(nullptr, bytes, used, kCFStringEncodingUTF32LE, false);
    EXPECT_TRUE(CFEqual(back, text));
    CFRelease(back);
    EXPECT_EQ(CFStringCreateWithCString(nullptr, "\xFF", kCFStringEncodingUTF8), nullptr);
}

TEST(TextTest, AddressesOfFilesAreEscaped) {
    const CFURLRef url = CFURLCreateWithFileSystemPath(nullptr, CFSTR("/a b/ü%.html"), kCFURLPOSIXPathStyle, false);
    const std::string address = UTF8FromCFString(CFURLGetString(url));
    EXPECT_EQ(address, "file:///a%20b/%C3%BC%25.html");
    EXPECT_EQ(PathFromURL(url), "/a b/ü%.html");
    CFRelease(url);
}
