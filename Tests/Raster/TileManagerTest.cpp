/*
 * Checks how the tile manager shares its buffers among pictures, blocks and the temporary file.
 * The manager is one object for the whole program, so budget, counts and error flags carry over
 * from test to test. Tests that depend on the budget set it first, mostly through
 * SmallBudgetDatabase, and the full disk fixture puts its settings back. What leaves memory is
 * decided by the order of use, so the order of the load calls matters.
 */
#include "RIPLib/Source/PicDB/TileManager.h"
#include "RIPLib/Source/PicDB/RoomForBlocks.h"
#include "RIPLib/Source/PicDB/SpareBuffers.h"

#include "Tests/FullDisk.h"
#include "Tests/Raster/Pixels.h"

namespace {
TEST(TileManager, BudgetFollowsTheMemory) {
    constexpr uint64_t kMiB = 1 << 20;
    struct Case {
        uint64_t memory;
        uint32_t percent, tiles;
    };
    // Small memories share one budget: 128 and 200 MiB both give 54 at 75 percent, three quarters
    // of the 72 at 100 percent. Even 0 percent leaves eight tiles.
    for (const Case& c : {Case{128 * kMiB, 75, 54},
                          {200 * kMiB, 75, 54},
                          {192 * kMiB, 100, 72},
                          {256 * kMiB, 75, 218},
                          {512 * kMiB, 80, 1164},
                          {1024 * kMiB, 80, 3028},
                          {2048 * kMiB, 80, 6756},
                          {65536 * kMiB, 80, 237876},
                          {1024 * kMiB, 0, 8}})
        EXPECT_EQ(ITileManager::TileBudget(c.memory, c.percent), c.tiles) << c.memory;
}

TEST(TileManager, TakesFreeBuffersFirstAndThenTheLeastRecentlyUsed) {
    ITileManager* manager = ITileManager::instance();
    const Database db = SmallBudgetDatabase(240 * 9, 240);
    ITile* tiles[8];
    // Eight loads use up the budget, with tile 0 as the oldest.
    for (int i = 0; i < 8; ++i)
        tiles[i] = db->load_tile(i, 0, true, false);
    // Using tile 0 again makes tile 1 the oldest, so the ninth tile gets the buffer of tile 1.
    db->load_tile(0, 0, false, false);
    EXPECT_EQ(db->load_tile(8, 0, true, false), tiles[1]);

    // Tile 2 is the oldest now and gives up its buffer. Once let go, that buffer is free and is
    // taken before any tile has to leave.
    ITile* grabbed = manager->grab_tile();
    EXPECT_EQ(grabbed, tiles[2]);
    manager->ungrab_tile(grabbed);
    EXPECT_EQ(db->load_tile(1, 0, true, false), grabbed);

    // A negative request frees nothing and comes back as it is. A request for one byte costs a
    // whole tile, and even the largest one leaves a single buffer.
    EXPECT_EQ(manager->free_mem(-5), -5);
    EXPECT_EQ(manager->free_mem(1), kTileAccountedBytes);
    EXPECT_EQ(manager->get_n_tiles(), 7);
    manager->free_mem(INT32_MAX);
    EXPECT_EQ(manager->get_n_tiles(), 1);
}

TEST(TileManager, KeepsBlocksUntilTheirTileIsWrittenOrTheirBufferIsWanted) {
    const Database db = SmallBudgetDatabase(240 * 9, 240);
    ITile* tile = db->load_tile(0, 0, true, false);
    ITile::LRU += 100; // as if other tiles had been used since the pool last grew for blocks
    KeptBlocks* blocks = keep_blocks(tile, 1, 120);
    ASSERT_TRUE(blocks);
    // A mark to see the blocks being reset: loading the tile for writing sets it to 0, since
    // blocks made from the old cells no longer fit.
    blocks->last = 5;
    db->load_tile(0, 0, true, false);
    EXPECT_EQ(blocks->last, 0);

    // Tile 0 is used again after each load, only for reading, so it stays in memory and keeps its
    // blocks. Tile 0, the blocks and six more tiles fill the eight buffers, and the seventh load
    // takes the blocks' buffer.
    for (int i = 1; i < 8; ++i) {
        EXPECT_TRUE(tile->blocks.cells) << i;
        db->load_tile(i, 0, true, false);
        db->load_tile(0, 0, false, false);
    }
    EXPECT_FALSE(tile->blocks.cells);
    ITile::LRU += 100;
    EXPECT_FALSE(keep_blocks(tile, 1, 120)); // pictures need all of them
}

TEST(TileManager, MakesRoomAtRestForBlocksThatFoundNone) {
    const Database db = SmallBudgetDatabase(240 * 3, 240);
    // Starts from a single buffer, so that tiles and blocks have to compete for room.
    ITileManager::instance()->free_mem(INT32_MAX);
    int without = 0;
    for (int i = 0; i < 3; ++i)
        without += !keep_blocks(db->load_tile(i, 0, true, false), 1, 240);
    EXPECT_GT(without, 0);
    EXPECT_TRUE(lacks_room_for_blocks());
    // Making room is a step of its own, after which the same three tiles find place for their
    // blocks.
    EXPECT_TRUE(make_room_for_blocks());
    EXPECT_FALSE(lacks_room_for_blocks());
    for (int i = 0; i < 3; ++i)
        EXPECT_TRUE(keep_blocks(db->load_tile(i, 0, false, false), 1, 240)) << i;
}

TEST(TileManager, GivesTheMemoryOfClosedPicturesBack) {
    ITileManager* manager = ITileManager::instance();
    // A budget of eight could never hold the 300 tiles counted below.
    manager->SetPhysicalMemoryUsage(75);
    constexpr int kTiles = 300;
    {
        Database db(new IPictureDatabase);
        db->new_database(kTileSide * kTiles / 10, kTileSide * 10, 0, kPixelData, 0, 0);
        for (int i = 0; i < kTiles; ++i)
            db->load_tile(i / 10, i % 10, true, false);
        // With the picture open its buffers are in use, so there are none of them to give back.
        // Only after the block has ended and the database is gone can the count fall.
        give_back_spare_buffers();
        EXPECT_GE(manager->get_n_tiles(), kTiles) << "none of a picture that is open";
    }
    give_back_spare_buffers();
    EXPECT_LT(manager->get_n_tiles(), kTiles);
    EXPECT_GT(manager->get_n_tiles(), 100) << "the next picture finds some";
}

// Counts the calls of the callback below, which is a plain function pointer and so can't capture a
// member.
int asked;

class FullDiskTest : public testing::Test {
protected:
    void SetUp() override {
        // Each test begins without a temporary file, so slots left from earlier ones can't take in
        // its tiles.
        ASSERT_TRUE(manager->close_temp_file());
        asked = 0;
        // Answers yes twice and no the third time, so a caller that asks until nothing more can be
        // freed comes to an end.
        HostInfoStorage::pfnAppFreeMemCallback = [] { return ++asked % 3 != 0; };
    }
    // The manager outlives the test, so its settings and flags and the callback would otherwise
    // reach the next one.
    void TearDown() override {
        HostInfoStorage::pfnAppFreeMemCallback = nullptr;
        manager->SetFreeMemoryToKeep(512u << 20);
        manager->SetTempFileOverflow(false);
        manager->SetDiskError(false);
    }
    ITileManager* manager = ITileManager::instance();
    static constexpr int kSide = 4 * kTileSide;
    const std::vector<uint32_t> cells = Noise(kSide * kSide);
};

TEST_F(FullDiskTest, NothingPaintedIsLostWhileThereIsMemory) {
    manager->SetFreeMemoryToKeep(0);
    Database db;
    {
        // Eight tiles in memory and four on the disk make twelve of 16. The rest can only be kept
        // by going beyond the budget, which the 0 above allows.
        const FullDisk full(4 * kTileBytes);
        db = NoiseDatabase(kSide, kSide, cells);
        EXPECT_EQ(asked, 0) << "steps of undo went, though there is memory";
        EXPECT_FALSE(manager->GetTempFileOverflow());
        EXPECT_GT(manager->get_n_tiles(), 8);
        EXPECT_EQ(ReadAll(db.get(), kSide, kSide), cells);
    }
    manager->SetTempFileOverflow(false);
    EXPECT_EQ(ReadAll(db.get(), kSide, kSide), cells);
    for (int i = 0; i < 200; ++i) // a full disk isn't asked each time
        manager->ungrab_tile(manager->grab_tile());
    EXPECT_LE(manager->get_n_tiles(), 8); // back within the budget
    EXPECT_EQ(ReadAll(db.get(), kSide, kSide), cells);
}

TEST_F(FullDiskTest, AsTheLastResortTilesBecomeAMarker) {
    // More free memory is to be kept than there can be, so the pool can't grow past its budget as
    // in the test before.
    manager->SetFreeMemoryToKeep(UINT64_MAX / 2);
    const FullDisk full(4 * kTileBytes);
    const Database db = NoiseDatabase(kSide, kSide, cells);
    EXPECT_TRUE(manager->GetTempFileOverflow());
    // Reads the flag and clears it in one step, so that the check after the loop sees whether it
    // was set again.
    EXPECT_TRUE(std::exchange(memory_runs_out, false)) << "it was to be told before";
    EXPECT_TRUE(manager->memory_prep(1000)); // what the host needs to draw an icon
    int lost = 0;
    // Looks at the first cell of each of the 16 tiles: it is either the marker or the cell
    // painted, nothing between.
    for (int y = 0; y < kSide; y += kTileSide)
        for (int x = 0; x < kSide; x += kTileSide) {
            const uint32_t cell = db->GetPixel(y, x);
            lost += cell == 0x00FF003F;
            EXPECT_TRUE(cell == 0x00FF003F || cell == cells[y * kSide + x]);
        }
    EXPECT_FALSE(memory_runs_out) << "once";
    EXPECT_GE(lost, 1);
    EXPECT_LE(lost, 16 - 8); // those in memory are safe
}

TEST_F(FullDiskTest, AFailedWriteKeepsTheTileToBeWrittenAgain) {
    const Database db = SmallBudgetDatabase(480, 240);
    db->pb_put(0, 0, 480, cells.data());
    manager->flush_tile(db->GetTileControl(0)->GetTile(), true); // the file and its slots are there
    {
        const FullDisk full(0);
        ITile* tile = db->GetTileControl(1)->GetTile();
        // A failed write reports false and leaves the tile dirty. That flag is what makes the
        // later flush write it again instead of taking it for stored.
        EXPECT_FALSE(manager->flush_tile(tile, true));
        EXPECT_TRUE(manager->GetDiskError());
        EXPECT_TRUE(tile->GetFlag(kTileDirty));
        // Cleared by hand, so that the second failure can show that it doesn't set the flag again.
        manager->SetDiskError(false);
        EXPECT_FALSE(manager->flush_tile(tile, true));
        EXPECT_FALSE(manager->GetDiskError()) << "that is told once";
    }
    EXPECT_TRUE(manager->flush_tile(db->GetTileControl(1)->GetTile(), true));
    EXPECT_EQ(db->GetPixel(0, 479), cells[479]);
}
} // namespace
