/*
 * Tests the arithmetic and the records that the rest is built on: rounding, fixed-point and 80-bit
 * numbers, big-endian records, dates, and memory blocks. Expected values are mostly exact, down to
 * single bits. Results that don't fit are held at the nearest limit, and failures of memory are
 * brought about on purpose by RefuseMemoryRequest.
 */
#include "Platform/Basics/Endian.h"
#include "Platform/Basics/FixMath.h"
#include "Platform/Basics/Memory.h"
#include "Platform/Basics/Rounding.h"
#include "Platform/Basics/Time.h"

#include <cmath>
#include <gtest/gtest.h>
#include <limits>

TEST(NumbersTest, Rounds) {
    // The value just below one half catches rounding by adding 0.5 and cutting, since that sum is
    // itself rounded to 1. What is out of range stops at the limits, and NAN gives 0.
    const struct {
        double value;
        int32_t cut, up, away, even;
    } cases[] = {
        {2.5, 2, 3, 3, 2},
        {3.5, 3, 4, 4, 4},
        {-2.5, -2, -2, -3, -2},
        {-3.5, -3, -3, -4, -4},
        {0.49999999999999994, 0, 0, 0, 0},
        {-0.5, 0, 0, -1, 0},
        {1e10, INT32_MAX, INT32_MAX, INT32_MAX, INT32_MAX},
        {-INFINITY, INT32_MIN, INT32_MIN, INT32_MIN, INT32_MIN},
        {NAN, 0, 0, 0, 0},
    };
    for (const auto& [value, cut, up, away, even] : cases)
        EXPECT_EQ(std::tuple(Truncate(value), RoundHalfUp(value), RoundHalfAway(value), RoundHalfEven(value)),
                  std::tuple(cut, up, away, even))
            << value;
    // This is 2 to the power of 31, one more than fits.
    EXPECT_EQ(Truncate<int32_t>(2147483648.0f), INT32_MAX);
    EXPECT_EQ(Truncate<uint8_t>(-1.0f), 0);
    // Halves below zero tell the two apart: -6 / 4 is -1.5, which gives -1 half up and -2 half
    // away.
    for (int64_t value = -20; value <= 20; ++value) {
        EXPECT_EQ(DivideHalfUp(value, 4), std::floor(value / 4.0 + 0.5)) << value;
        EXPECT_EQ(DivideHalfAway(value, 4), std::round(value / 4.0)) << value;
    }
}

// Scripts and the snapping of lines depend on these to the last bit.
TEST(NumbersTest, FixedPoint) {
    // 65536 / 3 is 21845.33 and goes down; two thirds are 43690.67 and go up, away from zero.
    EXPECT_EQ(FixRatio(1, 3), 21845);
    EXPECT_EQ(FixRatio(-2, 3), -43691);
    EXPECT_EQ(FixRatio(2, -3), -43691);
    EXPECT_EQ(FixRatio(5, 0), INT32_MAX);
    EXPECT_EQ(FixRatio(-5, 0), INT32_MIN);
    EXPECT_EQ(FixATan2(1, 0), 0);
    // The horizontal part comes first, so this is a right angle: half of pi times 65536.
    EXPECT_EQ(FixATan2(0, 7), 102944);
    EXPECT_EQ(FixATan2(-1, 0), 205887);
    EXPECT_EQ(FixATan2(3, -3), -51472);
    EXPECT_EQ(FracCos(0), kFractOne);
    EXPECT_LE(std::abs(FracCos(102944)), 8000); // the angle itself is rounded to 1/65536
    EXPECT_EQ(FixedVectorLength(3 * kFixedOne, -4 * kFixedOne), 5 * kFixedOne);
    EXPECT_EQ(FixedProduct(-1, 1), 0); // toward zero
    // -32768 squared is far above the largest fixed number, just under 32768.
    EXPECT_EQ(FixedProduct(INT32_MIN, INT32_MIN), INT32_MAX);
    EXPECT_EQ(FixedQuotient(-kFixedOne, 0), INT32_MIN);
}

TEST(NumbersTest, ExtendedNumbers) {
    Extended80 extended;
    const double one = -1.5;
    dtox80(&one, &extended);
    // The sign and the exponent 16383 make 0xBFFF, which is repeated in the second word; the
    // fraction 1.5 begins with 0xC000.
    EXPECT_EQ(extended.words[0], 0xBFFF);
    EXPECT_EQ(extended.words[1], 0xBFFF);
    EXPECT_EQ(extended.words[2], 0xC000);
    for (const double value :
         {0.0, -0.0, 1.0 / 3, 1e300, std::numeric_limits<double>::denorm_min(), 3e-310, HUGE_VAL}) {
        dtox80(&value, &extended);
        // Bits are compared because 0.0 and -0.0 are equal as numbers.
        EXPECT_EQ(std::bit_cast<uint64_t>(x80tod(&extended)), std::bit_cast<uint64_t>(value)) << value;
    }
}

TEST(NumbersTest, RecordsAreReadWholeAndJudgedOnce) {
    const std::vector<uint8_t> bytes = BigWriter().Short(-2).Put<double>(0.1).Pascal("text").Byte(9).Release();
    BigReader in(bytes);
    EXPECT_EQ(in.Short(), -2);
    EXPECT_EQ(in.Get<double>(), 0.1);
    EXPECT_EQ(in.Pascal(), "text");
    EXPECT_TRUE(in.Good());
    // The 9 is read as a length. From here on reads give empty values and Good stays false, so one
    // check after a whole record is enough.
    EXPECT_EQ(in.Pascal(), ""); // 9 letters that are not there
    EXPECT_EQ(in.Int(), 0);
    EXPECT_FALSE(in.Good());
}

TEST(NumbersTest, DatesCountFrom1904) {
    // February 2024 has 29 days, so the 30th is 1 March, a Friday: day 6 when Sunday is 1.
    DateTimeRec date{2024, 2, 30, 12, 0, 1, 0}; // runs on into March
    uint32_t seconds;
    DateToSeconds(&date, &seconds);
    SecondsToDate(seconds, &date);
    EXPECT_EQ(std::tuple(date.month, date.day, date.hour, date.second, date.dayOfWeek), std::tuple(3, 1, 12, 1, 6));
    date = {1904, 1, 1, 0, 0, 0, 0};
    DateToSeconds(&date, &seconds);
    EXPECT_EQ(seconds, 0u);
}

TEST(MemoryTest, KeepsExactSizesAndContents) {
    const Handle handle = NewHandle(5);
    std::ranges::copy(std::string("12345"), *handle);
    SetHandleSize(handle, 100000);
    EXPECT_EQ(GetHandleSize(handle), 100000);
    RefuseMemoryRequest(1);
    SetHandleSize(handle, 200000);
    EXPECT_EQ(MemError(), memFullErr);
    EXPECT_EQ(GetHandleSize(handle), 100000);
    EXPECT_EQ(std::string(*handle, 5), "12345");
    // Lets one request through and refuses the one after it, so NewPtr works and NewPtrClear
    // fails.
    RefuseMemoryRequest(2);
    const Ptr first = NewPtr(3);
    EXPECT_EQ(GetPtrSize(first), 3);
    EXPECT_EQ(NewPtrClear(3), nullptr);
    EXPECT_EQ(NewHandle(-1), nullptr);
    DisposePtr(first);
    DisposeHandle(handle);
}
