/*
 * Tests text and byte streams over fixed buffers, and string lists read from resource files.
 * Stream tests write values into a buffer, then compare its bytes or seek back and read them
 * again. The resource tests build a small file in memory, store it in the test folder and look
 * strings up by list id and index. Damaged or short input must end in a failure result.
 */
#include "Platform/Basics/Endian.h"
#include "Source/Core/Qz/ResourceFile.h"
#include "Source/Core/Qz/Stream.h"
#include "Tests/Core/CoreFolder.h"

#include <gtest/gtest.h>

namespace {

// The stream works directly on the string's bytes, so the string must outlive it and must not be
// resized meanwhile.
TQzTextStream Text(std::string& buffer) { return {std::span(buffer.data(), buffer.size()), true}; }

template <class T>
std::string Written(T value) {
    std::string buffer(64, 0);
    TQzTextStream stream = Text(buffer);
    stream << value;
    // Going through c_str() ends the text at the first zero left in the buffer, which drops the
    // unused part.
    return buffer.c_str();
}

// A resource file with one string list, as other programs write it.
std::vector<uint8_t> StringListFile(int16_t id, std::initializer_list<std::string_view> strings) {
    BigWriter list;
    list.Short(static_cast<int>(strings.size()));
    for (const std::string_view text : strings)
        list.Pascal(text);
    BigWriter file;
    // The data part is the list and the 4-byte length before it. For "one" and "two" the list has
    // 2 + 4 + 4 = 10 bytes, so dataSize is 14, the map starts at 30 and the file has 16 + 14 + 50
    // = 80 bytes.
    const auto dataSize = static_cast<uint32_t>(list.Size() + 4);
    file.Int(16).Int(16 + dataSize).Int(dataSize).Int(50).Int(dataSize - 4).Bytes(list.Data());
    // The type list starts 28 bytes into the map and the reference list 10 bytes after that, at
    // 38. Both counts are stored less one, so 0 means one type and one resource. The offsets must
    // change with any field added here.
    file.Zeros(24).Short(28).Short(50).Short(0).Int('STR#').Short(0).Short(10);
    file.Short(id).Short(0xFFFF).Int(0).Int(0);
    return file.Release();
}

std::string_view AsText(const std::vector<uint8_t>& bytes) {
    return {reinterpret_cast<const char*>(bytes.data()), bytes.size()};
}

} // namespace

using ResourceFile = CoreFolder;

TEST(TextStream, ReadsNumbers) {
    const std::pair<const char*, double> numbers[] = {{"1.5e2", 150}, {" 3.25 ", 3.25}, {"-.5", -0.5}, {"1e7", 0},
                                                      {"2/", 2},      {"2:3", 2},       {"5e-1", 0.5}};
    for (const auto& [text, expected] : numbers) {
        std::string buffer = text;
        // A start value that no case expects shows that even the 0 for "1e7" was really stored.
        double value = -99;
        TQzTextStream stream = Text(buffer);
        stream >> value;
        EXPECT_DOUBLE_EQ(value, expected) << text;
        EXPECT_FALSE(stream.fail());
    }
    std::string buffer = "  -12 34 56abc -1 x";
    TQzTextStream stream = Text(buffer);
    int32_t a = 0, b = 0, c = 0;
    uint16_t d = 0;
    char word[3];
    // The third number stops at the first letter and leaves "abc" for readWord. That keeps two
    // letters in its three bytes and passes over the c, so the next number read is -1, which wraps
    // to 65535 in 16 bits.
    stream >> a >> b >> c;
    stream.readWord(word, sizeof word);
    stream >> d;
    EXPECT_TRUE(a == -12 && b == 34 && c == 56 && d == 65535);
    EXPECT_STREQ(word, "ab");
    stream >> a;
    EXPECT_TRUE(stream.fail());
}

TEST(TextStream, WritesNumbersCutOff) {
    EXPECT_EQ(Written(3.5), "3.5");
    EXPECT_EQ(Written(2.0), "2");
    EXPECT_EQ(Written(-0.125), "-0.125");
    EXPECT_EQ(Written(1.0 / 3), "0.33333333");
    // Values beyond the range of int32_t are held at its largest number.
    EXPECT_EQ(Written(3e9), "2147483647");
    EXPECT_EQ(Written(int32_t{-7}), "-7");
}

TEST(TextStream, QuotesStrings) {
    const TQzDynamicString text("a \"b\" \\ c");
    std::string buffer(400, ' ');
    TQzTextStream stream = Text(buffer);
    stream << text << TQzDynamicString(std::string(300, 'x'));
    stream.seek(0);
    TQzDynamicString first, second;
    stream >> first >> second;
    EXPECT_TRUE(first == text);
    // Of the 300 letters 256 come back.
    EXPECT_EQ(second.Length(), 256u);
}

TEST(TextStream, AFullBufferIsFlushedOrFails) {
    struct Spilling : TQzTextStream {
        using TQzTextStream::TQzTextStream;
        // Hands over what has been written so far and sets the position back to 0 in the same
        // step, which makes the whole buffer free again.
        void FlushBuffer() override { spilt.append(buffer.data(), std::exchange(position, 0)); }
        std::string spilt;
    };
    char room[4];
    Spilling spilling(room, true);
    // "abc" leaves one byte of four, too little for "12", so the buffer is flushed in between.
    // "too long" would not fit even an empty buffer.
    spilling << "abc" << 12;
    EXPECT_TRUE(spilling.good());
    EXPECT_EQ(spilling.spilt, "abc");
    EXPECT_TRUE((spilling << "too long").fail());

    TQzTextStream plain(room, true);
    EXPECT_TRUE((plain << "abc" << 12).fail());
    // The number is written whole or not at all: one digit would have fitted, yet the position
    // stays at 3.
    EXPECT_EQ(plain.tell(), 3);
}

TEST(ByteSwapStream, IsBigEndianAndStopsAtTheEnd) {
    char buffer[16] = {};
    TQzByteSwapStream stream(buffer);
    stream << int32_t{258} << TQzString31("ab") << 0.5;
    EXPECT_EQ(std::string(buffer, 8), std::string("\0\0\1\2\2ab\x3F", 8));
    // The values before took 4 + 3 + 8 = 15 of the 16 bytes, so two more do not fit.
    stream << int16_t{1};
    EXPECT_TRUE(stream.fail());
    stream.seek(0);
    int32_t number = 0;
    TQzString31 text;
    stream >> number >> text;
    EXPECT_EQ(number, 258);
    EXPECT_STREQ(text.StrGet(), "ab");

    // A length beyond the data.
    char cut[] = {0, 0, 16, 0, 'x'};
    // The length reads as 4096 with a single byte behind it. The string ends up empty instead of
    // keeping "old", and a seek past the 5 bytes leaves the position at 4.
    TQzByteSwapStream damaged(cut);
    TQzDynamicString lost("old");
    damaged >> lost;
    EXPECT_TRUE(damaged.fail());
    EXPECT_EQ(lost.Length(), 0u);
    damaged.seek(6);
    EXPECT_EQ(damaged.tell(), 4);
}

TEST_F(ResourceFile, FindsStringsDownTheChain) {
    const auto open = [&](const char* name, int16_t id) {
        TQzCountedPtr<TQzFile> file;
        TQzFile::Create(&file);
        // The view points into a temporary vector, which lives until this statement ends, long
        // enough for Write.
        file->SetWithFullPathName(Write(name, AsText(StringListFile(id, {"one", "two", "three"}))), false);
        return std::make_unique<TQzResourceFile>(file);
    };
    TQzDynamicString text("old");
    EXPECT_EQ(QzGetIndString(text, 128, 1), kQzNoResource);
    const auto first = open("first", 128), second = open("second", 129);
    // The chain holds a plain pointer while the unique_ptr owns the file, so second must exist as
    // long as lookups run through first.
    first->SetNext(second.get());
    TQzResourceFile::SetCurrent(first.get());
    // Indexes count from 1 to 3. A failed lookup leaves the text as it was.
    EXPECT_EQ(QzGetIndString(text, 128, 0), kQzNoResource);
    EXPECT_EQ(QzGetIndString(text, 128, 4), kQzNoResource);
    EXPECT_STREQ(text.StrGet(), "old");
    EXPECT_EQ(QzGetIndString(text, 129, 3), 0);
    EXPECT_STREQ(text.StrGet(), "three");
    // With true the search stays in this one file, so the list in second is not found.
    EXPECT_EQ(first->GetIndString(text, 129, 3, true), kQzNoResource);
    TQzResourceFile::ShutDown();
}

TEST_F(ResourceFile, SurvivesDamage) {
    const std::vector<uint8_t> whole = StringListFile(128, {"one", "two"});
    const auto read = [&](const std::vector<uint8_t>& bytes) {
        TQzCountedPtr<TQzFile> file;
        TQzFile::Create(&file);
        file->SetWithFullPathName(Write("damaged", AsText(bytes)), false);
        const TQzResourceFile resources(file);
        TQzDynamicString text;
        return resources.GetIndString(text, 128, 2, true);
    };
    ASSERT_EQ(read(whole), 0);
    for (size_t i = 0; i < whole.size(); ++i) {
        EXPECT_EQ(read({whole.begin(), whole.begin() + static_cast<ptrdiff_t>(i)}), kQzNoResource);
        for (const uint8_t value : {0, 0x7F, 0xFF}) {
            std::vector<uint8_t> damaged = whole;
            damaged[i] = value;
            // The result is not checked, since some changes leave the second string readable. The
            // call only has to return.
            read(damaged);
        }
    }
}
