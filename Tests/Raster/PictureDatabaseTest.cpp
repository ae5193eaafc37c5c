/*
 * Checks the tiled picture store by writing cells through one kind of access and reading them back
 * through another, against a plain array or worked-out numbers. Tests that need a picture build it
 * with the helpers of Pixels.h, which put the shared tile manager on its smallest budget. Tiles of
 * the larger pictures therefore leave memory and come back between calls, and a wrong reload shows
 * up as a wrong cell. Later tests turn to the bytes within a cell, to resizing, content bounds and
 * shared handles.
 */
#include "RIPLib/Source/PicDB/PictureDatabase.h"

#include "RIPLib/Source/PicDB/DatabaseAccess.h"
#include "RIPLib/Source/PicDB/TopBytes.h"
#include "RIPLib/Source/Raster/PixelWords.h"
#include "Tests/Raster/Pixels.h"

namespace {
constexpr int kWidth = 1000, kHeight = 700; // 5 x 3 tiles, so that the budget is exceeded

TEST(PictureDatabase, EveryAccessSeesTheSameCellsWhileTilesComeAndGo) {
    const auto cells = Noise(kWidth * kHeight);
    const Database db = NoiseDatabase(kWidth, kHeight, cells);
    // The picture's 15 tiles have been written by now, so at least seven must have left memory.
    // The reads below depend on their coming back unchanged.
    EXPECT_LE(ITileManager::instance()->get_n_tiles(), 8);
    EXPECT_EQ(ReadAll(db.get(), kWidth, kHeight), cells);
    const auto at = [&](int y, int x) { return cells[static_cast<size_t>(y) * kWidth + x]; };

    std::vector<uint32_t> column(kHeight);
    // 37 has no factor in common with the tile side of 240, so the columns fall on different
    // places within their tiles.
    for (int x = 0; x < kWidth; x += 37) {
        db->pb_get_column(0, x, kHeight, column.data());
        for (int y = 0; y < kHeight; ++y)
            ASSERT_EQ(column[y], at(y, x));
    }

    // The order is top, left, bottom, right: 500 - 230 = 270 rows and 730 - 100 = 630 columns. The
    // block crosses the tile edges at rows 240 and 480 and at columns 240, 480 and 720.
    const Rect r{230, 100, 500, 730};
    std::vector<uint32_t> block(270 * 630);
    db->pb_get_rect(&r, block.data());
    for (int y = 0; y < 270; ++y)
        for (int x = 0; x < 630; ++x)
            ASSERT_EQ(block[y * 630 + x], at(230 + y, 100 + x));

    std::vector<uint32_t> outside(kWidth + 500);
    ScanLineIter it;
    // Row 479 is the last of the second row of tiles. Starting at column -20, the first 20 cells
    // lie left of the grid and give the background 0. The result is read through the iterator, not
    // from the buffer handed in.
    db->pb_get_scanline(479, -20, kWidth, outside.data(), it);
    for (int x = -20; x < kWidth - 20; ++x, it++)
        ASSERT_EQ(*it, x < 0 ? 0 : at(479, x)) << x;

    // Only top and left count here, bottom and right stay 0. The square from (130, 350) reaches
    // row 369 and column 589, so it is put together from four tiles.
    const Rect corner{130, 350, 0, 0};
    const ITile* scratch = db->load_unaligned_tile(&corner, false);
    ASSERT_TRUE(scratch);
    for (int i = 0; i < kTileCells; i += 7)
        ASSERT_EQ(scratch->GetData()[i], at(130 + i / kTileSide, 350 + i % kTileSide));
}

TEST(PictureDatabase, RequestsBeyondTheGridGiveTheBackgroundOrNothing) {
    const Database db = SmallBudgetDatabase(240, 240, 7);
    const std::vector<uint32_t> line(600, 1);
    db->pb_put(10, -100, 600, line.data()); // covers the grid's row and nothing else
    // Row 240 is one past the last and column 300 lies right of the grid, so neither of these two
    // puts has a cell to land in.
    db->pb_put(240, 0, 10, line.data());
    db->pb_put_column(-5, 300, 10, line.data());

    // inside_from and inside_to are places within the request, the second exclusive, where it
    // meets the written row. A request of 300 from column -5 meets columns 0 to 239 at places 5 to
    // 244, hence 5 and 245.
    struct Case {
        int row, col, count, inside_from, inside_to;
    };
    for (const Case& c : {Case{10, -10, 5, 0, 0},
                          {10, -10, 20, 10, 20},
                          {10, 230, 30, 0, 10},
                          {10, -5, 300, 5, 245},
                          {240, 0, 10, 0, 0},
                          {-1, 0, 10, 0, 0},
                          {10, 240, 10, 0, 0}}) {
        // 99 is neither the written 1 nor the background 7, so a cell that the call leaves
        // untouched is noticed.
        std::vector<uint32_t> read(c.count, 99), walked(c.count, 99);
        db->pb_get_extended(c.row, c.col, c.count, read.data());
        ScanLineIter it;
        db->pb_get_scanline(c.row, c.col, c.count, walked.data(), it);
        for (int i = 0; i < c.count; ++i, it++) {
            const uint32_t expected = i >= c.inside_from && i < c.inside_to ? 1 : 7;
            EXPECT_EQ(read[i], expected) << c.row << ',' << c.col << '+' << i;
            EXPECT_EQ(*it, expected) << c.row << ',' << c.col << '+' << i;
        }
    }
}

TEST(PictureDatabase, PartsOfACellKeepTheOthers) {
    const Database db = SmallBudgetDatabase(10, 10, 0xFFABCDEF);
    const uint32_t value = 0x12345678;
    db->pb_put_nomask(0, 0, 1, &value);
    db->pb_put_alpha(0, 1, 1, &value);
    // The first put takes the lower three bytes of the value and keeps the top byte 0xFF. The
    // second takes only the top byte 0x12 and keeps the colour ABCDEF.
    EXPECT_EQ(db->GetPixel(0, 0), 0xFF345678);
    EXPECT_EQ(db->GetPixel(0, 1), 0x12ABCDEF);
    EXPECT_EQ(db->GetPixel(0, 2), 0xFFABCDEF);
}

TEST(PictureDatabase, MasksLieFourToACell) {
    constexpr int kMaskWidth = 1500;
    // 1500 mask pixels take 375 cells a row, so the picture is two tiles wide, and the edge
    // between them lies at mask pixel 960.
    const Database db = SmallBudgetDatabase(kMaskWidth / 4, 300, 0xFF00FF00);
    uint8_t values[4];
    // Starting at pixel 1 of a cell 0xFF00FF00 gives FF and then 00, so pixel 0 is the lowest
    // byte. Pixel 3 is the highest, and GetMaskPixel gives it in the top byte.
    db->pb_get_mask_packed(5, 1, 4, values, false);
    EXPECT_EQ(values[0], 0xFF);
    EXPECT_EQ(values[1], 0x00);
    EXPECT_EQ(db->GetMaskPixel(5, 3), 0xFF000000);

    // Across the edge between the two tiles, from one byte of the entries to another, and inverted.
    const auto entries = Noise(20);
    // Byte 2 of the entries is stored inverted, for pixels 950 to 969.
    db->pb_put_mask(250, 950, 20, entries.data(), 2, true);
    std::vector<uint32_t> read(20, 0x11111111);
    db->pb_get_mask(250, 950, 20, read.data(), 3, true);
    std::vector<uint8_t> packed(20);
    db->pb_get_mask_packed(250, 950, 20, packed.data(), false);
    for (int i = 0; i < 20; ++i) {
        const uint32_t byte = entries[i] >> 16 & 0xFF;
        // Inverting on the way in and again on the way out cancels, so byte 3 has the original
        // value, while the other three bytes keep their 0x11. The packed read doesn't invert and
        // shows what is really stored, 255 - byte.
        EXPECT_EQ(read[i], byte << 24 | 0x111111);
        EXPECT_EQ(packed[i], 255 - byte);
    }

    std::vector<uint32_t> down(300);
    db->pb_put_mask_column(0, 961, 300, Noise(300, 2).data(), 0);
    // The width of 962 ends in the middle of a cell, and column 961 is the last one inside it, so
    // it must still be inverted.
    db->invert_mask_database(300, 962);
    db->pb_get_mask_column(0, 961, 300, down.data(), 0);
    for (int i = 0; i < 300; ++i)
        EXPECT_EQ(down[i], 255 - (Noise(300, 2)[i] & 0xFF));
}

TEST(PictureDatabase, TopBytesAreKeptAndChangedApartFromColours) {
    std::vector<uint32_t> cells = Noise(kWidth * kHeight);
    const Database db = NoiseDatabase(kWidth, kHeight, cells);
    const Rect page{0, 0, kHeight, kWidth}, part{100, 30, 500, 961};
    // Makes the same change to the plain array, cell by cell, so that it stays the measure for the
    // picture.
    const auto change = [&](const Rect& r, auto with) {
        for (int y = r.top; y < r.bottom; ++y)
            for (int x = r.left; x < r.right; ++x)
                cells[y * kWidth + x] = with(cells[y * kWidth + x]);
    };
    // Copies the current top bytes into a new mask picture. Four go into a cell, and the width is
    // rounded up: (1000 + 3) / 4 = 250.
    const auto kept_of = [&] {
        Database masks = SmallBudgetDatabase((kWidth + 3) / 4, kHeight, 0);
        EXPECT_TRUE(KeepTopBytes(*db, page, *masks));
        return masks;
    };
    const std::vector<uint32_t> old = cells;
    const Database noise = kept_of();

    // Filling with 255, clearing the part and inverting it again leaves 255 on the whole page. The
    // last inversion then makes it 0 in the upper left 480 x 240, which the array reaches with one
    // OR and one XOR.
    FillTopBytes(*db, page, 255);
    FillTopBytes(*db, part, 0);
    InvertTopBytes(*db, part);
    InvertTopBytes(*db, {0, 0, 480, 240});
    change(page, [](uint32_t cell) { return cell | kTopBits; });
    change({0, 0, 480, 240}, [](uint32_t cell) { return cell ^ kTopBits; });
    ASSERT_EQ(ReadAll(db.get(), kWidth, kHeight), cells);
    std::vector<uint8_t> row(kWidth);
    // Row 479 and column 239 are the last inside the inverted area, so the change from 0 to 255
    // must come exactly between columns 239 and 240.
    ReadTopBytes(*db, 479, 0, kWidth, row.data());
    EXPECT_TRUE(row[239] == 0 && row[240] == 255);

    const Database plain = kept_of();
    // Only top bytes are put back, so equality with the old cells also shows that the fills and
    // inversions left the colours alone.
    RestoreTopBytes(*db, page, *noise);
    EXPECT_EQ(ReadAll(db.get(), kWidth, kHeight), old);
    RestoreTopBytes(*db, page, *plain);
    EXPECT_EQ(ReadAll(db.get(), kWidth, kHeight), cells);
}

TEST(PictureDatabase, TopBytesOfEmptyTilesNeedNoMemory) {
    const Database db = SmallBudgetDatabase(kWidth, kHeight, kUnselectedBits | 7);
    const Database masks = SmallBudgetDatabase((kWidth + 3) / 4, kHeight, 0);
    // Covers whole tiles, past the picture's own 700 x 1000, so that none is touched only in part
    // and has to be given cells of its own.
    const Rect whole{0, 0, 3 * kTileSide, 5 * kTileSide};
    FillTopBytes(*db, whole, 0);
    ASSERT_TRUE(KeepTopBytes(*db, whole, *masks));
    InvertTopBytes(*db, whole);
    RestoreTopBytes(*db, whole, *masks);
    // Clearing leaves 7, inverting sets the top bytes, and restoring the kept zeros brings 7 back.
    // The 15 tiles must get there as constants, without cells.
    for (int i = 0; i < 15; ++i)
        EXPECT_TRUE(db->GetTileControl(i)->IsConstant() && db->GetTileControl(i)->GetConstValue() == 7);
    // 250 cells by 700 rows make two by three mask tiles. The zeros kept in them equal their
    // background, so no buffer is needed.
    for (int i = 0; i < 6; ++i)
        EXPECT_FALSE(masks->GetTileControl(i)->GetTile());
}

TEST(PictureDatabase, ResizingMovesWholeTiles) {
    const auto cells = Noise(480 * 480);
    const Database db = NoiseDatabase(480, 480, cells);
    // The changes are in tiles, for top, left, bottom and right. Two by two tiles gain a row above
    // and lose the right column, so old row 470 is now row 710 and column 200 stays.
    ASSERT_TRUE(db->resize_database(1, 0, 0, -1));
    EXPECT_EQ(db->GetXTiles(), 1);
    EXPECT_EQ(db->GetYTiles(), 3);
    EXPECT_EQ(db->GetPixel(0, 0), 0u);
    EXPECT_EQ(db->GetPixel(240 + 470, 200), cells[470 * 480 + 200]);
    // One column is left, and taking it away would leave no picture, so the call is refused.
    EXPECT_FALSE(db->resize_database(0, -1, 0, 0));
}

TEST(PictureDatabase, ContentBoundsAreTiles) {
    const Database db = SmallBudgetDatabase(1200, 1200);
    int top, left, bottom, right;
    EXPECT_FALSE(db->FindDatabaseTileBounds(top, left, bottom, right, ~0u));
    const uint32_t value = 1;
    db->pb_put(2 * 240, 3 * 240, 1, &value);
    ASSERT_TRUE(db->FindDatabaseTileBounds(top, left, bottom, right, ~0u));
    // Bounds are tile numbers, and the last ones are inclusive: cell (480, 720) lies in tile row 2
    // and column 3, which is both the first and the last.
    EXPECT_EQ((std::array{top, left, bottom, right}), (std::array{2, 3, 2, 3}));
}

TEST(PictureDatabase, HandlesShareTheirDatabase) {
    picture_database first;
    picture_database::new_database(first, nullptr, 10, 10, 5, kPixelData, true, 0, 0);
    picture_database second = first;
    // Assigning a handle to itself must not drop the database it holds.
    first = *&first;
    first.release();
    ASSERT_TRUE(second.valid());
    EXPECT_EQ(second->GetPixel(0, 0), 5u);
    EXPECT_TRUE(second.flag());
    picture_database third = second;
    // Unlike release, which lets go of one handle only, dispose ends the database for the other
    // handles too.
    second.dispose();
    EXPECT_FALSE(third.valid());
}

TEST(PictureDatabase, TransparentPixelsAreSeenOverWhite) {
    int16_t t, r, g, b;
    EXPECT_TRUE(trans_mask_decode(0x80FF0000, t, r, g, b));
    // The top byte 128 lets about half of the white through: green and blue rise from 0 to 128,
    // and red is at 255 already.
    EXPECT_EQ((std::array{t, r, g, b}), (std::array<int16_t, 4>{128, 255, 128, 128}));
}
} // namespace
