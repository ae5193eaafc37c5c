/*
 * Makes 400 random steps on a tiled picture and on a flat array, and compares the two in full
 * whenever a snapshot is swapped in. The database and the array always change together, as do the
 * snapshot and the kept copy of the array. A snapshot must have been taken before it can be
 * swapped, so steps that come at the wrong time do nothing.
 */
#include "Tests/Raster/Pixels.h"

namespace {
// Random changes under the smallest budget, beside the same changes of a plain array; now and then a snapshot is taken,
// changed over, and swapped back and forth.
TEST(RandomWork, APictureEqualsAPlainArray) {
    constexpr int kWidth = 1150, kHeight = 940;
    // The fixed seed repeats the same steps in each run, so a failure can be repeated.
    std::mt19937 random(5);
    const auto below = [&](int n) { return static_cast<int>(random() % static_cast<unsigned>(n)); };
    const Database db = SmallBudgetDatabase(kWidth, kHeight);
    std::vector<uint32_t> cells(kWidth * kHeight, 0), kept;
    Database undo;

    for (int step = 0; step < 400; ++step) {
        const int row = below(kHeight), col = below(kWidth);
        // Both are at least 1 and end at the grid's edge at the latest: below(n) gives n - 1 at
        // most, so row + height can't pass kHeight.
        const int height = 1 + below(kHeight - row), width = 1 + below(kWidth - col);
        const auto set = [&](int y, int x, uint32_t value) { cells[(row + y) * kWidth + col + x] = value; };
        const bool flat = below(2);
        // Half of the steps write a single value, the others noise, so that both even and varied
        // tiles arise.
        auto values = flat ? std::vector<uint32_t>(width * height, random()) : Noise(width * height, random());
        switch (below(5)) {
        case 0:
            db->pb_put(row, col, width, values.data());
            for (int x = 0; x < width; ++x)
                set(0, x, values[x]);
            break;
        case 1:
            db->pb_put_column(row, col, height, values.data());
            for (int y = 0; y < height; ++y)
                set(y, 0, values[y]);
            break;
        case 2: {
            const Rect r = {static_cast<int16_t>(row), static_cast<int16_t>(col), static_cast<int16_t>(row + height),
                            static_cast<int16_t>(col + width)};
            db->pb_put_rect(&r, values.data());
            for (int i = 0; i < width * height; ++i)
                set(i / width, i % width, values[i]);
            break;
        }
        case 3:
            // One snapshot at a time: a second would replace the first together with the array
            // kept for it.
            if (undo) break;
            undo = SmallBudgetDatabase(kWidth, kHeight);
            kept = cells;
            // The picture is five tiles wide and four high, so tiles (0, 0) to (3, 4) are the
            // whole. If sharing fails there is no snapshot to swap later.
            if (!db->alias_db(true, undo.get(), 0, 0, 3, 4)) undo.reset();
            break;
        case 4:
            if (!undo) break;
            ASSERT_EQ(undo->cleanup_aliased_pdb(), 0);
            Rect r;
            // Now the picture has the snapshot's tiles and undo has the newer ones, which is why a
            // second swap brings the newer state back.
            db->SwapTileArrays(undo.get(), false, r);
            ASSERT_EQ(ReadAll(db.get(), kWidth, kHeight), kept);
            if (flat)
                cells = kept;
            else
                db->SwapTileArrays(undo.get(), false, r);
            // The snapshot goes before the comparison, so the picture must keep its cells although
            // the database it shared tiles with is gone.
            undo.reset();
            ASSERT_EQ(ReadAll(db.get(), kWidth, kHeight), cells);
            break;
        }
    }
}
} // namespace
