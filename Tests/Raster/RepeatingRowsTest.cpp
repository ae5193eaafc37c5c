/*
 * Reads rows of eight cells from a repeating source of 4 x 3 and compares them with rows written
 * out by hand. The reader passed in makes up cells on request, counts its calls and checks that
 * none runs past the source's row.
 */
#include "RIPLib/Source/Raster/LayerSampling.h"

namespace {
// Each pixel of the source tells its own place.
struct Case {
    bool wrap;
    int16_t kind;
    int row, col;
    std::vector<uint32_t> expected;
};

TEST(RepeatingRows, RowsRepeatAsThePatternLies) {
    // The source's cells are 10 * row + column, at most 23, so 999 can only be the background.
    constexpr uint32_t kBack = 999;
    // With kind 2 a repeat further down is shifted by one column: row 4 is row 1 of the second
    // repeat and starts with 13. With kind 3 the next repeat to the right is shifted by one row:
    // 12, 13, then 0 to 3, then 20, 21.
    for (const Case& c : {Case{false, 1, 1, -2, {kBack, kBack, 10, 11, 12, 13, kBack, kBack}},
                          {false, 1, -1, 0, {kBack, kBack, kBack, kBack, kBack, kBack, kBack, kBack}},
                          {true, 1, 4, 3, {13, 10, 11, 12, 13, 10, 11, 12}},
                          {true, 2, 4, 0, {13, 10, 11, 12, 13, 10, 11, 12}},
                          {true, 2, -1, 0, {21, 22, 23, 20, 21, 22, 23, 20}},
                          {true, 3, 1, 2, {12, 13, 0, 1, 2, 3, 20, 21}},
                          {true, 3, 0, -2, {12, 13, 0, 1, 2, 3, 20, 21}},
                          {true, 4, 0, 0, {7, 7, 7, 7, 7, 7, 7, 7}}}) {
        PictureView source;
        source.width = 4;
        source.height = 3;
        source.wrap_on = c.wrap;
        source.wrap_kind = c.kind;
        source.wrap_shift = 1;
        // The 7s show that kind 4 leaves the buffer as it was.
        std::vector<uint32_t> buf(8, 7);
        int reads = 0;
        const auto read = [&](int row, int col, int count, uint32_t* out) {
            ++reads;
            ASSERT_LE(col + count, 4);
            for (int i = 0; i < count; ++i)
                out[i] = static_cast<uint32_t>(10 * row + col + i);
        };
        read_repeating_row(source, c.row, c.col, 8, buf.data(), read, kBack);
        EXPECT_EQ(buf, c.expected) << c.kind << " at " << c.row << ',' << c.col;
        // Eight cells that start within a row of four fall into three pieces at most, such as 2 +
        // 4 + 2, and each needs one read.
        EXPECT_LE(reads, 3);
    }
}
} // namespace
