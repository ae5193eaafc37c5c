/*
 * Checks conversions between pixels and units in both directions, and the reading of numbers from
 * text within a range.
 */
#include "Source/Dialogs/NumericFields.h"
#include "Platform/Basics/Text.h"
#include "Source/Dialogs/Alerts.h"

TEST(NumericFields, ConvertLengths) {
    constexpr struct {
        int16_t unit;
        double pixels, value;
    } cases[] = {{1, 144, 144},    {2, 144, 2}, {3, 144, 5.08}, {4, 144, 144.54},
                 {5, 144, 12.045}, {6, 144, 1}, {7, 150, 50}};
    for (const auto& c : cases) {
        EXPECT_NEAR(pixels2units(c.pixels, c.unit, 72, 300), c.value, 1e-9) << c.unit;
        EXPECT_NEAR(units2pixels(c.value, c.unit, 72, 300), c.pixels, 1e-9) << c.unit;
    }
}

TEST(NumericFields, ReadNumbersOnlyInTheirRange) {
    constexpr struct {
        const char* text;
        bool good;
        double value;
    } cases[] = {{" 12.5", true, 12.5}, {"50%", true, 50},  {"1e1", true, 10},
                 {"", true, 0},         {"101", false, -1}, {"-1", false, -1},
                 {"12x", false, -1},    {"nan", false, -1}, {"29.7.093", false, -1}};
    for (const auto& c : cases) {
        // Starts at -1, outside the range, to show that a refused text leaves it untouched while
        // an empty one sets 0.
        double value = -1;
        EXPECT_EQ(GetDoubleFromString(PStr(c.text), &value, 0, 100, false), c.good) << c.text;
        EXPECT_EQ(value, c.value) << c.text;
    }
}
