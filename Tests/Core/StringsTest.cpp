/*
 * Compares byte strings of fixed and growing size with std::string, then checks their conversions,
 * a translation table and UTF-8 strings. The comparison applies the same random steps to both
 * strings and demands equal text, length and search results after each one. The conversion tests
 * show which targets cut a text short and which refuse it as a whole.
 */
#include "Platform/Basics/Files.h"
#include "Source/Core/Allocator.h"
#include "Source/Core/Qz/ByteString.h"
#include "Source/Core/Qz/UnicodeString.h"

#include <gtest/gtest.h>
#include <random>

namespace {

// The same steps on a string of ours and on a standard one; what is beyond the capacity is cut off.
void CompareWithStandard(TQzString& ours, size_t capacity) {
    // A fixed seed repeats the same steps on every run, so a failing step number can be found
    // again.
    std::mt19937 random(3);
    std::string standard;
    for (int step = 0; step < 20000; ++step) {
        const std::string piece(random() % 6, static_cast<char>('a' + random() % 26));
        // Positions up to 39 often lie beyond the end, which has to be harmless for the string
        // under test.
        const size_t at = random() % 40;
        const size_t count = random() % 10;
        switch (random() % 5) {
        case 0:
            ours += TQzString15(piece.c_str()), standard += piece;
            break;
        case 1:
            ours.InsertStr(TQzString15(piece.c_str()), static_cast<int32_t>(at));
            // std::string throws for a position beyond its end, where the other string stays
            // unchanged, so the step is left out here.
            if (at <= standard.size()) standard.insert(at, piece);
            break;
        case 2:
            ours.EraseStr(static_cast<int32_t>(at), static_cast<int32_t>(count));
            if (at < standard.size()) standard.erase(at, count);
            break;
        case 3:
            ours += 'x', standard += 'x';
            break;
        case 4:
            // SetLength only shortens. Without the minimum, resize would fill the standard string
            // with zeros.
            ours.SetLength(static_cast<uint32_t>(at + 20)), standard.resize(std::min(standard.size(), at + 20));
            break;
        }
        // The standard string may first grow too long. With a capacity of 31, inserting 3 letters
        // into 30 gives 33, and the last 2 are dropped from the end, not from the inserted piece.
        standard.resize(std::min(standard.size(), capacity));
        ASSERT_EQ(ours.StrGet(), standard) << step;
        ASSERT_EQ(ours.Length(), standard.size());
        const size_t found = at < standard.size() ? standard.find('x', at) : std::string::npos;
        // npos becomes -1 in the cast, the value FindCharPos gives when nothing is found.
        ASSERT_EQ(ours.FindCharPos('x', static_cast<int32_t>(at)), static_cast<int32_t>(found));
    }
}

} // namespace

TEST(ByteString, BehavesLikeAStandardStringUpToItsCapacity) {
    TQzString31 fixed;
    CompareWithStandard(fixed, 31);
    TQzDynamicString growing;
    // npos as the capacity means that nothing is ever cut off.
    CompareWithStandard(growing, std::string::npos);
}

TEST(ByteString, FindsAndCuts) {
    TQzDynamicString text("abcdcd");
    EXPECT_EQ(text.SearchStr(TQzString15("cd")), 2);
    // The search begins at 3, so the match at 2 is passed over and the one at 4 is found.
    EXPECT_EQ(text.SearchStr(TQzString15("cd"), 3), 4);
    EXPECT_EQ(text.SearchStr(TQzString15("x")), -1);
    // The search to the left includes its starting position.
    EXPECT_EQ(text.FindCharPosFromRight('a', 0), 0);
    EXPECT_FALSE(text.EraseStr(-1, 2) || text.EraseStr(0, 0));
    // A count beyond the end takes what is there, and a start beyond the end, as below, leaves an
    // empty string.
    text.SubString(2, 100);
    EXPECT_STREQ(text.StrGet(), "cdcd");
    text.SubString(10, 1);
    EXPECT_EQ(text.Length(), 0u);

    EXPECT_EQ(TQzDynamicString("12,345,678").ToInt32(), 12345678);
    unsigned char pascal[256];
    TQzDynamicString(std::string(300, 'x')).ToPPtr(pascal);
    // A length byte cannot count beyond 255, so 45 of the 300 letters are lost.
    EXPECT_EQ(pascal[0], 255);
}

TEST(ByteString, KeepsTheTextForThisPlatform) {
    // The part behind @M is kept in either order, and a text with only @W becomes empty. Without a
    // marker at its start the text stays whole, even if @M comes later.
    const std::pair<const char*, const char*> texts[] = {
        {"plain @M", "plain @M"}, {"@Wwin@Mmac", "mac"}, {"@Mmac@Wwin", "mac"}, {"@Mx", "x"}, {"@Wwin", ""}};
    for (const auto& [stored, ours] : texts) {
        TQzString63 text(stored);
        text.TranslateAfterRead();
        EXPECT_STREQ(text.StrGet(), ours) << stored;
    }
}

TEST(TranslationTable, StopsAtTheEndOfItsData) {
    std::vector<unsigned char> data(512);
    // The data runs down the columns but the table along the rows, so index 37 in the data becomes
    // 82 in the table.
    data[2 * 16 + 5] = 77; // column 2, row 5
    for (const char c : std::string("\4name\3ab"))
        data.push_back(static_cast<unsigned char>(c));
    TQzAsciiTranslationTable table;
    table.InitFromResourceData(data.data(), static_cast<uint32_t>(data.size()));
    EXPECT_EQ(table.tables[0][5 * 16 + 2], 77);
    EXPECT_EQ(table.names[0], "name");
    // The second length promises 3 bytes where only 2 are left, so this name stays empty.
    EXPECT_EQ(table.names[1], "");
    // Cuts the data at every length from 0 to 519, inside the tables as well as inside the names.
    for (size_t size = 0; size < data.size(); ++size) {
        const std::vector<unsigned char> cut(data.begin(), data.begin() + static_cast<ptrdiff_t>(size));
        TQzAsciiTranslationTable().InitFromResourceData(cut.data(), static_cast<uint32_t>(size));
    }
}

TEST(UnicodeString, ComparesWhatReadersSee) {
    // The same word with one combined letter and with an e followed by a separate accent. FromUTF8
    // takes UTF-8, while the constructor from std::string takes Mac Roman.
    const auto joined = TQzStringUTF8::FromUTF8("caf\u00e9"), apart = TQzStringUTF8::FromUTF8("cafe\u0301");
    EXPECT_TRUE(joined == apart);
    EXPECT_TRUE(TQzStringUTF8::FromUTF8("CAF\u00c9").IsEqualNotCaseSensitive(apart));
    EXPECT_FALSE(joined == TQzStringUTF8(std::string("cafe")));
    // The letter and its accent have to be joined first, as Mac Roman has one byte for the pair.
    EXPECT_EQ(std::string(apart), "caf\x8E"); // Mac Roman
    EXPECT_EQ(TQzStringUTF8(std::string("caf\x8E")).UTF8(), "caf\u00e9");
}

TEST(UnicodeString, ConvertsOnlyWhatFits) {
    const auto clef = TQzStringUTF8::FromUTF8("\U0001D11E!");
    // Length counts UTF-16 units: two for the clef and one for the exclamation mark.
    EXPECT_EQ(clef.Length(), 3u);
    EXPECT_EQ(std::wstring(clef), L"\U0001D11E!");
    EXPECT_EQ(TQzStringUTF8(std::wstring(clef)).UTF8(), clef.UTF8());
    // One character without a Mac Roman byte empties the whole result, although the "!" could be
    // converted.
    EXPECT_EQ(std::string(clef), "");
    unsigned char pascal[256];
    EXPECT_FALSE(clef.ToPPtr(pascal));

    char buffer[4];
    // Four letters need a fifth byte for the terminator.
    EXPECT_FALSE(TQzStringUTF8(std::string("four")).ToCPtr(buffer, 4));
    EXPECT_TRUE(TQzStringUTF8(std::string("two")).ToCPtr(buffer, 4));
    HFSUniStr255 name;
    EXPECT_EQ(TQzStringUTF8(std::string(255, 'n')).ToUnicode(&name), kQzFailed);
    EXPECT_EQ(TQzStringUTF8(std::string(254, 'n')).ToUnicode(&name), 0);
    EXPECT_EQ(name.length, 254);

    TQzString31 fixed("old");
    TQzStringUTF8(std::string(40, 'n')).ToTQzString(fixed);
    // A text too long for the target leaves it alone, unlike the byte strings, which cut.
    EXPECT_STREQ(fixed.StrGet(), "old");
}

// Names from old disks, beside letters that take two units.
TEST(UnicodeString, KeepsBytesThatAreNoText) {
    // The stray bytes include starts of sequences that never finish, such as \xF0\x9D next to a
    // complete clef. They must come back byte for byte.
    for (const std::string name : {"caf\xE9.jpg", "\xFF\xC3", "\U0001D11E \xF0\x9D.tif"})
        EXPECT_EQ(TQzStringUTF8::FromUTF8(name).UTF8(), name);
}

TEST(UnicodeString, KnowsNamesThatFoldersCanHave) {
    for (const char* name : {"a.b", "two words", "\u00e9t\u00e9"})
        EXPECT_TRUE(TQzStringUTF8::FromUTF8(name).IsFolderNameCompliant()) << name;
    // Refused are empty names, blanks at either end, a dot at the end, separators, control
    // characters and the question mark. Blanks and dots inside a name are fine.
    for (const char* name : {"", " ", "...", " a", "a ", "a.", "a/b", "a:b", "a\nb", "what?"})
        EXPECT_FALSE(TQzStringUTF8::FromUTF8(name).IsFolderNameCompliant()) << name;
}
