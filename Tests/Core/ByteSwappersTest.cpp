/*
 * Checks the conversion of records between the machine's byte order and the stored, big-endian
 * one. Fixed records show which bytes are reversed, others show that element sizes follow from the
 * record's length, and random ones go there and back. A round trip alone would also pass if
 * nothing were swapped, so it needs the tests with fixed offsets beside it. The expected bytes
 * hold for a little-endian machine.
 */
#include "Source/Core/ByteSwappers.h"
#include "Platform/Basics/Endian.h"

#include <gtest/gtest.h>
#include <random>

namespace {

using Bytes = std::vector<uint8_t>;

// Neighbouring bytes differ by 7, and as 7 is odd no value repeats within 256 bytes, so a reversed
// field can't look like an untouched one.
Bytes Numbered(size_t size) {
    Bytes bytes(size);
    for (size_t i = 0; i < size; ++i)
        bytes[i] = static_cast<uint8_t>(i * 7 + 1);
    return bytes;
}

// Writes in the machine's own order, so a record filled this way has to be swapped with
// kNativeToStored first.
void Put(Bytes& record, size_t offset, int16_t value) { std::memcpy(record.data() + offset, &value, 2); }

TEST(ByteSwappers, ReverseFieldsAtTheirPlaces) {
    struct Case {
        OSType type;
        size_t size;
        std::vector<std::pair<size_t, size_t>> fields; // offset and width of some that are reversed
        std::vector<size_t> untouched;
    };
    // The 7 bytes of 'BMP ' hold one whole four-byte field, and the three left over must stay as
    // they are.
    const Case cases[] = {
        {'MASK', 8, {{2, 2}, {4, 4}}, {0, 1}},
        {'BLSE', 240, {{0, 2}, {8, 4}, {12, 2}, {18, 2}, {28, 2}, {104, 2}, {108, 2}}, {2, 30, 112, 239}},
        {'KVEP', 4400, {{4, 12}, {478, 2}, {480, 12}, {504, 12}, {520, 12}, {640, 12}, {2338, 12}, {4398, 2}}, {}},
        {'GUID', 24, {{2, 4}, {14, 4}, {18, 4}}, {0, 12, 22}},
        {'GRST', 68, {{16, 4}, {34, 2}, {38, 2}, {62, 2}}, {36, 37, 46, 66}},
        {'LIPR', 50, {{28, 4}, {36, 2}, {40, 4}, {48, 2}}, {38}},
        {'UPPS', 48, {{0, 8}, {40, 8}}, {}},
        {'TRSL', 600, {}, {0, 1, 599}},
        {'BMP ', 7, {{0, 4}}, {4, 5, 6}},
    };
    for (const Case& c : cases) {
        const Bytes before = Numbered(c.size);
        Bytes after = before;
        ByteSwapRecord(kStoredToNative, c.type, static_cast<int32_t>(c.size), after.data());
        for (const auto& [offset, width] : c.fields)
            for (size_t i = 0; i < width; ++i)
                ASSERT_EQ(after[offset + i], before[offset + width - 1 - i]) << offset;
        for (const size_t offset : c.untouched)
            EXPECT_EQ(after[offset], before[offset]) << offset;
    }
}

TEST(ByteSwappers, TakePixelsByTheirSize) {
    for (const size_t bytesOfPixel : {4, 2, 1}) {
        // The numbers put below span 15 - 5 = 10 each way, so 100 pixels follow the first 8 bytes.
        // Nothing else tells the pixel size but the length: 408, 208 or 108.
        Bytes record = Numbered(8 + 100 * bytesOfPixel);
        for (const auto& [offset, value] : {std::pair{0, 5}, {2, 5}, {4, 15}, {6, 15}})
            Put(record, static_cast<size_t>(offset), static_cast<int16_t>(value));
        const Bytes native = record;
        ByteSwapRecord(kNativeToStored, 'KVPI', static_cast<int32_t>(record.size()), record.data());
        EXPECT_EQ(GetBig<int16_t>(record.data() + 6), 15);
        EXPECT_EQ(record[8], native[8 + bytesOfPixel - 1]);
    }
}

TEST(ByteSwappers, KnowOldAndNewStrokes) {
    for (const size_t pointSize : {32, 28, 30}) {
        Bytes record = Numbered(2 + 3 * pointSize);
        Put(record, 0, 3);
        const Bytes native = record;
        ByteSwapRecord(kNativeToStored, 'STRK', static_cast<int32_t>(record.size()), record.data());
        EXPECT_EQ(GetBig<int16_t>(record.data()), 3);
        // The last four bytes, at 94 of 98 for a point size of 32. Points of 32 and 28 bytes end
        // in a field that is reversed whole; with 30 it is not.
        const size_t lastField = 2 + 3 * pointSize - 4;
        EXPECT_EQ(record[lastField] == native[lastField + 3], pointSize != 30) << pointSize;
    }
}

// Every record comes back from a round trip, whatever its length and counts, and nothing outside it is touched (the
// vectors have no spare bytes for the address checker to overlook).
TEST(ByteSwappers, BringEveryRecordBack) {
    std::mt19937 random(5);
    for (const OSType* type = gl_AppResType; *type; ++type) {
        // 32767 claims more elements than the longest record here can hold, and -1 is no count at
        // all; the swapper must keep to the length all the same.
        for (const int16_t count : {0, 3, 32767, -1}) {
            // Each length up to 600 is tried, then one in 97, which keeps the run short.
            for (size_t size = 0; size < 6000; size += size < 600 ? 1 : 97) {
                Bytes record(size);
                for (uint8_t& byte : record)
                    byte = static_cast<uint8_t>(random());
                if (size >= 4) Put(record, 0, count), Put(record, 2, count);
                const Bytes native = record;
                ByteSwapRecord(kNativeToStored, *type, static_cast<int32_t>(size), record.data());
                ByteSwapRecord(kStoredToNative, *type, static_cast<int32_t>(size), record.data());
                ASSERT_EQ(record, native)
                    << "type " << type - gl_AppResType << ", size " << size << ", count " << count;
            }
        }
    }
}

TEST(ByteSwappers, FindTypesByIndex) {
    // The places in the table matter: 108 is the last type, and 109 is the zero that ends the loop
    // in the test above.
    EXPECT_EQ(gl_AppResType[108], OSType{'SAPS'});
    EXPECT_EQ(gl_AppResType[42], OSType{'SESP'});
    EXPECT_EQ(gl_AppResType[109], 0u);
    int32_t value = 0x01020304;
    ByteSwapper(kNativeToStored, 97, 4, &value);
    EXPECT_EQ(value, 0x04030201);
}

} // namespace
