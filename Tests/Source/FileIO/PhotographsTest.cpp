/*
 * Checks that rows of a picture in any of the eight orientations land upright, and that the
 * orientation is found in notes of either byte order, with 1 as the answer when it cannot be read.
 */
#include "Source/FileIO/Photographs.h"

#include <gtest/gtest.h>

namespace {

TEST(Photographs, StandUprightWhicheverWayTheCameraWasHeld) {
    const char* const expected[] = {"abc/def",  "cba/fed",  "fed/cba",  "def/abc",
                                    "ad/be/cf", "da/eb/fc", "fc/eb/da", "cf/be/ad"};
    for (int orientation = 1; orientation <= 8; ++orientation) {
        // A picture on its side turns from 3 by 2 into 2 by 3. With the slashes, each row takes
        // width + 1 characters, so in orientation 6 the first a goes to row 0, column 1.
        const int width = is_on_its_side(orientation) ? 2 : 3;
        std::string picture = width == 2 ? "../../.." : ".../...";
        UprightRows<char> rows(orientation, 3, 2, [&](int row, int column, std::span<const char> piece) {
            std::ranges::copy(piece, picture.begin() + row * (width + 1) + column);
        });
        rows.Add(std::string("abc"));
        rows.Add(std::string("def"));
        EXPECT_EQ(picture, expected[orientation - 1]) << orientation;
    }
}

TEST(Photographs, TellInTheirNotesHowTheyWereTaken) {
    const auto notes = [](std::string_view text) {
        return orientation_of_notes({reinterpret_cast<const uint8_t*>(text.data()), text.size()});
    };
    using std::literals::operator""sv;
    EXPECT_EQ(notes("MM\0*\0\0\0\x08\0\x01\x01\x12\0\x03\0\0\0\x01\0\x06\0\0"sv), 6);
    EXPECT_EQ(notes("II*\0\x08\0\0\0\x01\0\x12\x01\x03\0\x01\0\0\0\x08\0\0\0"sv), 8);
    EXPECT_EQ(notes("MM\0*\xFF\xFF\xFF\xF0\0\x01"sv), 1) << "the directory lies elsewhere";
    EXPECT_EQ(notes(""), 1);
}

} // namespace
