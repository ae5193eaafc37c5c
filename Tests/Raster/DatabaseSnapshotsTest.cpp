/*
 * Checks that an undo database can take over the contents of a live picture and give them back,
 * either by taking its tile slots or by copying. The fixture pairs a noise picture of four by four
 * tiles with a second database of the same size. A full step goes through alias_db, painting,
 * cleanup_aliased_pdb and two calls of SwapTileArrays, the first undoing the paint and the second
 * redoing it. The later tests disturb an open step by growing the picture, dropping the undo
 * database or failing a write.
 */
#include "Tests/Raster/Pixels.h"

namespace {
constexpr int kSide = 4 * kTileSide;

class Snapshots : public testing::TestWithParam<bool> {
protected:
    // Has to be declared ahead of live, whose initializer reads it.
    const std::vector<uint32_t> before = Noise(kSide * kSide);
    Database live = NoiseDatabase(kSide, kSide, before);
    Database undo = SmallBudgetDatabase(kSide, kSide);

    int Undone() const {
        int count = 0;
        for (int i = 0; i < 16; ++i)
            count += undo->GetTileControl(i)->IsUndone();
        return count;
    }
    void Paint(int row, int col) {
        const uint32_t value = 42;
        live->pb_put(row, col, 1, &value);
    }
};
INSTANTIATE_TEST_SUITE_P(HandingSlotsOverOrCopying, Snapshots, testing::Bool());

TEST_P(Snapshots, GiveThePictureBackAndForth) {
    ASSERT_TRUE(live->alias_db(GetParam(), undo.get(), 0, 0, 3, 3));
    EXPECT_EQ(ReadAll(live.get(), kSide, kSide), before);
    Paint(300, 500);
    auto after = before;
    after[300 * kSide + 500] = 42;
    EXPECT_EQ(undo->cleanup_aliased_pdb(), 0);
    // With slots handed over, the cleanup gives the 15 unpainted tiles back and undo keeps one;
    // with copies it keeps all 16.
    EXPECT_EQ(Undone(), GetParam() ? 1 : 16);
    EXPECT_EQ(ReadAll(live.get(), kSide, kSide), after);

    std::vector<uint32_t> row(kSide);
    undo->pb_get_combined(live.get(), 300, 0, kSide, row.data());
    EXPECT_TRUE(std::equal(row.begin(), row.end(), before.begin() + 300 * kSide));

    // Starts inside out, so the first swapped tile sets all four bounds. Pixel (300, 500) lies in
    // tile row 1, column 2, which gives rows 240 to 480 and columns 480 to 720.
    Rect changed{32767, 32767, -32767, -32767};
    live->SwapTileArrays(undo.get(), false, changed);
    EXPECT_EQ(changed, (GetParam() ? Rect{240, 480, 480, 720} : Rect{0, 0, kSide, kSide}));
    EXPECT_EQ(undo->GetUndoneRect(), changed);
    EXPECT_EQ(ReadAll(live.get(), kSide, kSide), before);
    live->SwapTileArrays(undo.get(), false, changed);
    EXPECT_EQ(ReadAll(live.get(), kSide, kSide), after);
}

TEST_F(Snapshots, FirstTouchKeepsACopy) {
    live->TouchTile(undo.get(), 2, 1);
    Paint(300, 500);
    // The tile is already painted by now, so a second copy would overwrite the kept pixel with 42.
    live->TouchTile(undo.get(), 2, 1);
    EXPECT_EQ(Undone(), 1);
    EXPECT_EQ(undo->GetPixel(300, 500), before[300 * kSide + 500]);
}

// A layer may get another margin while its step is open.
TEST_F(Snapshots, BothHalvesKeepTheirContentsWhenThePictureGrows) {
    ASSERT_TRUE(live->alias_db(true, undo.get(), 0, 0, 3, 3));
    ASSERT_TRUE(live->resize_database(1, 1, 0, 0));
    EXPECT_EQ(undo->cleanup_aliased_pdb(), 0);
    EXPECT_EQ(ReadAll(undo.get(), kSide, kSide), before);
    // One tile was added above and one to the left, so old positions move by kTileSide both ways.
    EXPECT_EQ(live->GetPixel(kTileSide + 300, kTileSide + 500), before[300 * kSide + 500]);
}

// The host may drop an undo step whose contents the picture still needs.
TEST_F(Snapshots, ADroppedUndoDatabaseReturnsWhatItHolds) {
    ASSERT_TRUE(live->alias_db(true, undo.get(), 0, 0, 3, 3));
    undo.reset();
    EXPECT_EQ(ReadAll(live.get(), kSide, kSide), before);
}

TEST_F(Snapshots, WhatCannotBeReturnedIsCopiedBack) {
    ASSERT_TRUE(live->alias_db(true, undo.get(), 0, 0, 3, 3));
    // A buffer of the undo database that cannot be written out: its slot is refused.
    ITile* stuck = undo->load_tile(1, 1, true, false);
    ITileManager::instance()->SetDiskError(true);
    stuck->Lock();
    undo->cleanup_aliased_pdb();
    stuck->Unlock();
    ITileManager::instance()->SetDiskError(false);
    undo->cleanup_aliased_pdb();
    undo.reset();
    EXPECT_EQ(ReadAll(live.get(), kSide, kSide), before);
}
} // namespace
