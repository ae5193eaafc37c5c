/*
 * Papers are written into a library as resources, chosen by name and read back cell by cell from
 * the grain, the repeating pattern that they are unfolded into. set_paper brings along the
 * settings kept for a paper, while load_fill_pattern applies whatever paper_state holds at that
 * moment. Other tests open, join and refill libraries, capture papers from a picture and compute
 * them from halftone screens. After a library changes, change_paper_lib has to run before the
 * selector is asked about its items.
 */
#include "Source/ContentLibraries/PaperGrain.h"

#include "Platform/Basics/Endian.h"
#include "Platform/Basics/Text.h"
#include "RIPLib/Source/Raster/RasterLibrary.h"
#include "Source/ContentLibraries/HalftonePapers.h"
#include "Source/ContentLibraries/LibraryFiles.h"
#include "Source/ContentLibraries/LibrarySelectors.h"
#include "Source/ContentLibraries/PaperCapture.h"
#include "Source/ContentLibraries/PaperLibrary.h"
#include "Source/Core/ByteSwappers.h"
#include "Source/Core/Digest.h"
#include "Source/Core/ResourceHelpers.h"
#include "Source/Document/Picture.h"
#include "Source/Document/PictureCreation.h"
#include "Tests/FullDisk.h"
#include "Tests/Source/Workspaces/UserContent.h"

namespace {

// Opens the settings and the paper library for each test and adds two papers with known cells. The
// texture file is closed again at the end, so that the next test can open its own.
class Papers : public UserContent {
protected:
    Papers() {
        // A static, so that the setup of the process runs once however many tests use the fixture;
        // the comma makes InstallFlippers run before RIP_init.
        static const bool ready = (InstallFlippers(), RIP_init());
        EXPECT_TRUE(ready);
        EXPECT_EQ(Start(), noErr);
        EXPECT_EQ(contents().GetUmbraneSettings()->Open(PStr("Settings"), ContentDomain::User, 'KVST'), noErr);
        EXPECT_TRUE(init_papers());
        Add("Four", 2, 2, {20, 60, 100, 200});
        Add("Plain", 1, 1, {128});
    }
    ~Papers() override { contents().GetPaperTextures()->Close(); }

    // Builds a record by hand: three 16-bit numbers at the start (2, columns, rows), the offset of
    // the cells at byte 18, and the cells from byte 22 on. The bytes between stay zero. The size
    // is not checked against the number of cells, which lets a test store a broken paper.
    static void Add(const char* name, int16_t columns, int16_t rows, std::vector<uint8_t> cells,
                    bool scramble = false) {
        const Handle record = NewHandleClear(22 + static_cast<int32_t>(cells.size()));
        const int16_t size[] = {2, columns, rows};
        const int32_t start = 22;
        memcpy(*record, size, sizeof size);
        memcpy(*record + 18, &start, sizeof start);
        std::ranges::copy(cells, *record + 22);
        if (scramble) EncryptHandle(record);
        // AddResource and Unique1ID work on the current resource file, so the library must be made
        // current before them.
        const ResFileScope library(GetGrainRsrcid());
        AddResource(record, 'KVPG', Unique1ID('KVPG'), PStr(name));
        WriteResource(record);
        // Once added, the handle belongs to the resource file, so it is released and not disposed
        // of, and only after it has been written.
        ReleaseResource(record);
    }
    static std::vector<int> Row(int16_t row, int16_t column, int16_t count) {
        // Filled with 7 first, so that a cell grain_get leaves out shows up in the comparison. The
        // result is in ints because bytes would be printed as characters.
        std::vector<uint8_t> cells(static_cast<size_t>(count), 7);
        grain_get(row, column, count, cells.data());
        return {cells.begin(), cells.end()};
    }
    using Cells = std::vector<int>;
};

} // namespace

TEST_F(Papers, RepeatOverTheCanvas) {
    set_paper("Four");
    EXPECT_EQ(Row(0, 0, 5), (Cells{20, 60, 20, 60, 20}));
    // Row -1 is the last row of the paper and column -1 its last column, so the cells 200 and 100
    // come before the repeat.
    EXPECT_EQ(Row(-1, -1, 3), (Cells{200, 100, 200}));
    grain_row_org = 1;
    EXPECT_EQ(Row(1, 0, 2), (Cells{20, 60}));
    // The two columns are repeated up to a row length of 300, so index 300 + 241 is row 1, column
    // 241, an odd column with the value 200.
    EXPECT_EQ(grain_x_ncols, 300);
    // As brushes read it: on, without a look at the end of the paper.
    EXPECT_EQ(static_cast<uint8_t>((*grain_body)[grain_x_ncols + 241]), 200);
    EXPECT_EQ((Cells{gGrainMin, gGrainMedian, gGrainMax}), (Cells{20, 100, 200}));
}

TEST_F(Papers, KeepTheirSettings) {
    set_paper("Four");
    paper_state.contrast = kFixedOne / 2;
    paper_state.brightness = kFixedOne;
    paper_state.inverted = true;
    // Changing the paper puts the settings of the old one aside and brings in those of the new
    // one, so Plain shows its 128 untouched.
    set_paper("Plain");
    EXPECT_EQ(Row(0, 0, 1), Cells{128});
    save_paper_states();
    set_paper("Four");
    // Half as far from the middle, 128 lighter, then turned over between the lightest and the darkest.
    EXPECT_EQ(Row(0, 0, 2), (Cells{255, 235}));
    invert_grain();
    EXPECT_EQ(Row(0, 0, 2), (Cells{202, 222}));
    int32_t stored[4] = {};
    ASSERT_TRUE(
        read_resource(contents().GetUmbraneSettings()->GetFRefNum(), sizeof stored, stored, 'PDTA', PStr("Four")));
    EXPECT_EQ(stored[2], kFixedOne / 2);
}

TEST_F(Papers, ChangeTheirSize) {
    paper_state.scale = 2 * kFixedOne;
    ASSERT_TRUE(load_fill_pattern("Four"));
    EXPECT_EQ((Cells{grain_ncols, grain_nrows}), (Cells{4, 4}));
    // The new cells lie halfway between their neighbours, and the last column lies between 60 and
    // the 20 that follows in the repeat, which gives 40.
    EXPECT_EQ(Row(0, 0, 5), (Cells{20, 40, 60, 40, 20})); // on over the edge
    EXPECT_EQ(Row(2, 0, 4), (Cells{100, 150, 200, 150}));
    paper_state.scale = kFixedOne / 2;
    ASSERT_TRUE(load_fill_pattern("Four"));
    EXPECT_EQ((Cells{grain_ncols, grain_nrows}), (Cells{1, 1}));
    // One that would become too wide for the grain keeps its own size.
    Add("Wide", 8150, 1, std::vector<uint8_t>(8150, 9));
    // Four times 8150 would be 32600 columns. The load still succeeds, only without the scaling.
    paper_state.scale = 4 * kFixedOne;
    ASSERT_TRUE(load_fill_pattern("Wide"));
    EXPECT_EQ(grain_ncols, 8150);
    paper_state.scale = kFixedOne;
}

TEST_F(Papers, ThatCannotBeHadLeaveTheGrainAsItIs) {
    Add("Scrambled", 2, 1, {1, 2}, true);
    // Empty has no columns, and Cut claims 10000 cells but holds 3.
    Add("Empty", 0, 2, {});
    Add("Cut", 100, 100, {1, 2, 3});
    set_paper("Scrambled");
    // The scrambled record comes back as plain cells, and it is the paper that the failures below
    // must leave in place.
    EXPECT_EQ(Row(0, 0, 2), (Cells{1, 2}));
    for (const char* name : {"Missing", "Empty", "Cut"}) {
        set_paper(name);
        EXPECT_EQ(Row(0, 0, 2), (Cells{1, 2})) << name;
        EXPECT_EQ(cur_grain_name, "Scrambled");
    }
}

TEST_F(Papers, OfAnotherLibraryReplaceTheUsersOwn) {
    const std::string other = At("Others.papers");
    ASSERT_EQ(CopyFile(ShippedFile("Umbrane.papers"), other), noErr);
    const FSSpec spec = SpecOf(other);
    ASSERT_TRUE(open_grain_file({"Others.papers", spec.vRefNum, spec.parID}));
    change_paper_lib();
    EXPECT_EQ(library_selector(LibraryKind::Papers).GetIndexByKey("Artist Canvas") >= 0, true);
    // Four was added to the user's own library, which is no longer the open one.
    EXPECT_FALSE(load_fill_pattern("Four"));
    EXPECT_EQ(grain_file_name, "Others.papers");

    const FSSpec none = SpecOf(Put("None.papers", "no resources"));
    // A file that can't be opened as a library leaves the previous one open, so its papers still
    // load.
    EXPECT_FALSE(open_grain_file({"None.papers", none.vRefNum, none.parID}));
    EXPECT_TRUE(load_fill_pattern("Artist Canvas"));
}

TEST_F(Papers, OfAnotherLibraryJoinTheOpenOne) {
    const auto place_of = [](const std::string& path) { return LibraryPlace::of(SpecOf(path)); };
    ASSERT_TRUE(save_texture({2, 1, {1, 2}}, "Mine"));
    const std::string other = At("Others.papers");
    // The copy is taken while Mine is still {1, 2}; the next save changes only the open library.
    ASSERT_EQ(CopyFile(current_library(LibraryKind::Papers).path(), other), noErr);
    ASSERT_TRUE(save_texture({2, 1, {3, 4}}, "Mine"));
    // The first round finds the name taken by other cells and adds the paper as Mine 2. The second
    // finds the same cells there already and adds nothing.
    for (int i = 0; i < 2; ++i)
        ASSERT_TRUE(append_papers(place_of(other)));
    set_paper("Mine");
    EXPECT_EQ(Row(0, 0, 2), (Cells{3, 4}));
    set_paper("Mine 2");
    EXPECT_EQ(Row(0, 0, 2), (Cells{1, 2}));
    EXPECT_EQ(library_selector(LibraryKind::Papers).GetIndexByKey("Mine 3"), -1);
    EXPECT_FALSE(append_papers(place_of(Put("None.papers", "no resources"))));
}

TEST_F(Papers, CapturedFromAPictureRepeatWithoutASeam) {
    canvas* doc = make_picture(60, 100, nullptr, 0, false);
    for (int row = 0; row < 60; ++row) {
        std::vector<uint32_t> pixels;
        for (uint32_t column = 0; column < 100; ++column)
            pixels.push_back((column + static_cast<uint32_t>(row)) * 0x010101u);
        doc->color_plane->pb_put(row, 0, 100, pixels.data());
    }
    // The overlap is taken off both sides: 100 - 30 and 60 - 30 here, 100 - 16 and 60 - 16 below.
    const PaperCells halved = capture_texture(*doc, doc->bounds, 40); // the height allows for no more than 30
    EXPECT_EQ((Cells{halved.columns, halved.rows}), (Cells{70, 30}));
    const PaperCells paper = capture_texture(*doc, doc->bounds, 16);
    EXPECT_EQ((Cells{paper.columns, paper.rows}), (Cells{84, 44}));
    dispose_picture(doc);

    ASSERT_TRUE(save_texture(paper, "Slope"));
    change_paper_lib();
    const int count = library_selector(LibraryKind::Papers).GetCellCount();
    ASSERT_TRUE(save_texture(paper, "Slope")); // in its own place
    change_paper_lib();
    EXPECT_EQ(library_selector(LibraryKind::Papers).GetCellCount(), count);
    goto_library_item(LibraryKind::Papers, "Slope");
    // Columns 82 and 83 of row 20 hold 82 + 20 and 83 + 20. Then the paper starts again at column
    // 0, which goes on with 104 where the bare picture would fall back to 20.
    EXPECT_EQ(Row(20, 82, 4), (Cells{102, 103, 104, 104})); // over its edge
}

TEST_F(Papers, HaveAFullGrainFromAPalePictureToo) {
    // From 210 to 230 the greys are stretched to the full range, and 220 lands on 10 * 255 / 20,
    // cut to 127. The stretch has a limit: one step between 240 and 241 grows to 15, not to 255. A
    // paper of one grey stays as it is.
    for (const auto& [captured, spread] : {std::pair{Cells{210, 220, 230}, Cells{0, 127, 255}},
                                           {Cells{0, 128, 255}, Cells{0, 128, 255}},
                                           {Cells{240, 241, 241}, Cells{120, 135, 135}},
                                           {Cells{240, 240, 240}, Cells{240, 240, 240}}}) {
        PaperCells paper{3, 1, {captured.begin(), captured.end()}};
        spread_greys(paper);
        EXPECT_EQ(Cells(paper.cells.begin(), paper.cells.end()), spread);
    }
    PaperCells scratched{500, 1, std::vector<uint8_t>(500, 200)}; // a few specks don't count beside it
    scratched.cells[7] = 180;
    spread_greys(scratched);
    EXPECT_EQ(scratched.cells[7], 0);
    EXPECT_EQ(scratched.cells[8], 255);
}

TEST_F(Papers, StayWholeWhenTheDiskFills) {
    Add("Old", 2, 1, {20, 60});
    {
        // The disk is full only until this block ends, for a paper that would be replaced as well
        // as for a new one.
        const FullDisk full(1000);
        EXPECT_FALSE(save_texture({1, 1, {9}}, "Old"));
        EXPECT_FALSE(save_texture({1, 1, {9}}, "New"));
    }
    // The first run looks at the library as it was left open, the second at what is read from the
    // disk after reopening. Plain is set in between so that Old has to be loaded anew.
    for (int run = 0; run < 2; ++run) {
        set_paper("Plain");
        set_paper("Old");
        EXPECT_EQ(Row(0, 0, 2), (Cells{20, 60}));
        EXPECT_TRUE(save_texture({1, 1, {9}}, "Later"));
        contents().GetPaperTextures()->Close();
        ASSERT_TRUE(init_papers());
        EXPECT_FALSE(load_fill_pattern("New"));
    }
}

TEST_F(Papers, MadeOfAScreenRepeatItsSpotsExactly) {
    std::vector<uint8_t> levels = make_halftone(1, 5, 0).cells;
    std::ranges::sort(levels);
    // The 25 cells have 25 different levels, evenly spaced: 256 / 26 gives 9 for the first and
    // 6400 / 26 gives 246 for the last.
    for (size_t k = 0; k < 25; ++k)
        EXPECT_EQ(levels.at(k), 256 * (k + 1) / 26);

    // With a and b as the rounded cosine and sine parts, the side is (a * a + b * b) / gcd(a, b):
    // 4 and 3 give 25, 6 and 6 give 72 / 6 = 12, 49 and 9 give 2482. The last screen would need 95
    // * 95 + 32 * 32 = 10049 and gets its wavelength of 100 instead.
    const struct {
        double wavelength, angle;
        int side;
    } screens[] = {{5, 0, 5}, {5, 0.6435, 25}, {8.5, 0.7854, 12}, {1, 0, 1}, {50, 0.1745, 2482}, {100, 0.33, 100}};
    for (const auto& screen : screens)
        for (int16_t spot = 1; spot <= (screen.side > 100 ? 1 : 8); ++spot) {
            SCOPED_TRACE(testing::Message() << screen.wavelength << " at " << screen.angle << ", spot " << spot);
            const PaperCells paper = make_halftone(spot, screen.wavelength, screen.angle);
            ASSERT_EQ(paper.columns, screen.side);
            ASSERT_EQ(paper.cells.size(), static_cast<size_t>(screen.side * screen.side));
            // One cell further to the side everything comes again.
            const int a = static_cast<int>(std::lround(screen.wavelength * std::cos(screen.angle)));
            const int b = static_cast<int>(std::lround(screen.wavelength * std::sin(screen.angle)));
            // The two large screens are checked for size only. At a side of 100 a shift of 95 and
            // 32 need not come out even.
            if (screen.wavelength > 30) continue;
            int changed = 0;
            // Both indexes wrap around at the side, so the comparison covers the seams too.
            // Differences are counted to give one message per paper.
            for (int y = 0; y < screen.side; ++y)
                for (int x = 0; x < screen.side; ++x)
                    changed +=
                        paper.cells[static_cast<size_t>(y * screen.side + x)] !=
                        paper.cells[static_cast<size_t>((y + a) % screen.side * screen.side + (x + b) % screen.side)];
            EXPECT_EQ(changed, 0);
        }
}
