/*
 * Checks the stored forms of library items down to their bytes: the portfolio file with its tiles
 * and records, packed items, gradients, weaves and the layout of nozzles. The Portfolios fixture
 * creates a fresh file and holds it open in port; tests save through that port, call Reopen to
 * read from disk, and sometimes rewrite the file with chosen bytes in between. Expected sizes and
 * offsets are written out as numbers, so a change of the format shows here first.
 */
#include "Platform/Basics/Endian.h"
#include "Platform/Basics/Text.h"
#include "RIPLib/Source/Raster/RasterLibrary.h"
#include "Source/CanvasOps/ShiftPattern.h"
#include "Source/ContentLibraries/Gradients.h"
#include "Source/ContentLibraries/ImagePortfolio.h"
#include "Source/ContentLibraries/NozzleMaking.h"
#include "Source/ContentLibraries/PackedItems.h"
#include "Source/ContentLibraries/PaperRecord.h"
#include "Source/ContentLibraries/WeaveLanguage.h"
#include "Source/ContentLibraries/Weaving.h"
#include "Source/Document/PictureCreation.h"
#include "Source/strokes/BrushStartUp.h"
#include "Tests/FullDisk.h"
#include "Tests/Source/Workspaces/UserContent.h"

#include <fstream>

namespace {

class Portfolios : public UserContent {
protected:
    Portfolios() {
        // A static, so that the engine and the raster library are started once for the program.
        static const bool ready = (InitBrushEngine(), RIP_init());
        EXPECT_TRUE(ready);
        SpecFromPath(std::string(folder.c_str()) + "/test.portfolio", &file);
        EXPECT_TRUE(create_port_file(file.name, file.vRefNum, file.parID, kImagePortfolioType));
        Reopen();
    }
    // The argument of reset is worked out first, so the file is opened anew before the old port is
    // let go.
    void Reopen() { port.reset(open_port_file(file.name, file.vRefNum, file.parID)); }
    std::vector<uint8_t> Bytes() const {
        std::vector<uint8_t> bytes;
        ReadFile(PathFromSpec(file), &bytes);
        return bytes;
    }
    // Every pixel tells its place.
    static std::vector<uint8_t> Payload(int height, int width, uint32_t blue = 0) {
        // The header is six numbers and 72 zero bytes, 96 in all, followed by four bytes for each
        // pixel. Row, column and blue each have a byte of their own, so widths must stay at 256 or
        // less for the columns to be told apart.
        BigWriter out;
        out.Int(height).Int(width).Int(1).Int(0).Int(0).Int(65535).Zeros(72);
        for (int i = 0; i < height * width; ++i)
            out.Int(static_cast<uint32_t>(i / width << 16 | i % width << 8) | blue);
        return out.Release();
    }

    FSSpec file;
    OwnedPort port;
};

} // namespace

TEST_F(Portfolios, CarveRecordsFromTheEndOfTheFreeOne) {
    // A new file is one tile of 57856 bytes, and its free record starts at 164 and takes the rest:
    // 57856 - 164 = 57692.
    EXPECT_EQ(Bytes().size(), 57856u);
    EXPECT_EQ(GetBig<int32_t>(&Bytes()[164]), 57692);
    // A record has 16 bytes before its data, so 4096 bytes take 4112 from the end: 57856 - 4112 =
    // 53744. The free one keeps 53744 - 164 = 53580.
    EXPECT_EQ(add_attr_record(*port, std::vector<uint8_t>(4096), kThumbnailRecord), (attr_pointer{0, 53744}));
    EXPECT_EQ(GetBig<int32_t>(&Bytes()[164]), 53580);
    // This would fit but leave only 24 bytes free, so the record goes to a new tile instead.
    EXPECT_EQ(add_attr_record(*port, std::vector<uint8_t>(53580 - 16 - 24), kPathsRecord).tile,
              1); // too little would stay
    // With its 16 bytes this needs 57816, more than the 57692 that an empty tile offers, so it is
    // refused and not split.
    EXPECT_FALSE(add_attr_record(*port, std::vector<uint8_t>(57800), kPathsRecord));
}

TEST_F(Portfolios, GiveBackWhatWasStoredAndReuseItsTiles) {
    // The second round stores other pixels under the same name. There must still be one item, and
    // the file must not grow beyond its five tiles, so those of the first round are used again.
    for (const uint32_t blue : {1u, 2u}) {
        ASSERT_TRUE(save_item_payload(*port, "Item", Payload(121, 240, blue)));
        // Reading through a new port shows that the item reached the file and was not merely kept
        // in memory.
        Reopen();
        EXPECT_EQ(item_payload(lookup_FLOT_resource(port.get(), "Item")), Payload(121, 240, blue));
        EXPECT_EQ(port->header.item_count, 1);
        EXPECT_EQ(Bytes().size(), 5 * 57856u);
    }
    // Names are told apart by case.
    EXPECT_FALSE(lookup_FLOT_resource(port.get(), "item"));
    // A picture of 2 by 2 takes 96 + 16 = 112 bytes, so 100 of them are no whole item.
    EXPECT_FALSE(is_item_payload(kImagePortfolioType, std::span<const uint8_t>(Payload(2, 2)).first(100)));
    // A name that leads out of the folder is not opened, although a file of that name might be
    // there.
    EXPECT_EQ(open_port_file(PStr("../test.portfolio"), file.vRefNum, file.parID), nullptr);
}

TEST_F(Portfolios, PackedItemsLoseNothing) {
    // Wraps one member in a group record with its length before it. Used twice, it gives a group
    // within a group.
    const auto group_of = [](const std::vector<uint8_t>& member) {
        const auto size = static_cast<uint32_t>(member.size());
        return BigWriter().Int(UINT32_MAX).Short(3).Short(4).Byte(0).Pascal("Leaf").Int(size).Bytes(member).Release();
    };
    const std::pair<LibraryKind, std::vector<uint8_t>> items[] = {
        {LibraryKind::Portfolio, Payload(121, 240)},
        {LibraryKind::Portfolio, group_of(group_of(Payload(121, 240)))},
        {LibraryKind::Papers, pack_paper({241, 121, std::vector<uint8_t>(size_t{241} * 121, 7)})}, // of odd size
    };
    for (const auto& [kind, record] : items) {
        std::vector<uint8_t> packed = pack_item(kind, record, digest_of(record));
        ASSERT_TRUE(is_packed_item(packed));
        // The pictures and the paper are regular, so packing has to bring them below a quarter.
        EXPECT_LT(packed.size(), record.size() / 4);
        // The digest of the original can be had from the packed form and must agree with the one
        // worked out from the record.
        EXPECT_EQ(digest_of_form(packed), digest_of(record));
        EXPECT_EQ(unpack_item(packed), record);
        // Inverts one byte at a time, every 23rd from the fifth on. Either the damage is noticed
        // and the result is empty, or it did not matter and the record comes out whole.
        for (size_t at = 4; at < packed.size(); at += 23) { // none of them becomes another item
            std::vector<uint8_t> damaged = packed;
            damaged[at] ^= 0xFF;
            const std::vector<uint8_t> read = unpack_item(damaged);
            EXPECT_TRUE(read.empty() || read == record) << at;
        }
        // Half of a packed item gives nothing, not the first part of the record.
        EXPECT_EQ(unpack_item(std::span(packed).first(packed.size() / 2)), std::vector<uint8_t>());
    }
}

// Tokens are even, which a group's members needn't be.
TEST_F(Portfolios, GroupsInScriptsMayBeOddAndHoldEmptyOnes) {
    const std::unique_ptr<cruiser_group> group(make_empty_cruiser_group());
    // An empty group within a group is the smallest member there is; the name "Empty" has five
    // letters and helps to make the length odd.
    cruiser_group* inner = make_empty_cruiser_group();
    SetPascal(inner->name, "Empty");
    insqueue(&group->children, inner);
    ASSERT_TRUE(save_floating_item(*port, *group, "Group"));
    std::vector<uint8_t> payload = item_payload(lookup_FLOT_resource(port.get(), "Group"));
    ASSERT_EQ(payload.size() % 2, 1u);
    // One zero byte makes the length even, and the payload must still be accepted. Taking three
    // bytes off then removes the filler and two bytes of the item itself, which must be refused.
    payload.push_back(0);
    EXPECT_TRUE(is_item_payload(kImagePortfolioType, payload));
    EXPECT_FALSE(is_item_payload(kImagePortfolioType, std::span(payload).first(payload.size() - 3)));
}

TEST_F(Portfolios, NozzlesFromScriptsShowClearPartsWhite) {
    // Nozzles need a file of their own kind, so the port of the fixture is replaced by one for a
    // second file in the same folder.
    ASSERT_TRUE(create_port_file(PStr("nozzles"), file.vRefNum, file.parID, kNozzleLibraryType));
    port.reset(open_port_file(PStr("nozzles"), file.vRefNum, file.parID));
    BigWriter nozzle;
    nozzle.Int(32).Int(32).Int(32).Int(32).Int(1).Int(1).Int(1).Int(1).Int(1).Int(1).Zeros(72);
    // The upper 16 rows have the top byte full and no colour, the lower 16 have a colour and a top
    // byte of 0.
    for (int i = 0; i < 32 * 32; ++i)
        nozzle.Int(i / 32 < 16 ? 0xFF000000 : 0x00112233);
    ASSERT_TRUE(save_item_payload(*port, "Leaf", nozzle.Data()));
    const ItemThumbnail shown = pf_get_pict_resource(lookup_FLOT_resource(port.get(), "Leaf"));
    ASSERT_FALSE(shown.empty());
    // The thumbnail is 32 wide, so this is row 5, in the clear half, and the next is row 25. Clear
    // must show as white and not as the black its colour bytes hold.
    EXPECT_EQ(shown[5 * 32 + 5] & 0xFFFFFF, 0xFFFFFFu);
    EXPECT_EQ(shown[25 * 32 + 5] & 0xFFFFFF, 0x112233u);
}

TEST_F(Portfolios, StayWholeWhenTheDiskFills) {
    ASSERT_TRUE(save_item_payload(*port, "Item", Payload(10, 10)));
    const std::vector<uint8_t> before = Bytes();
    {
        // The allowance is enough for one more tile of 57856 bytes but not for two, while the new
        // picture needs 250000. The failure therefore comes after writing may have begun, and what
        // was written has to be undone.
        const FullDisk full(before.size() + 100000);
        EXPECT_FALSE(save_item_payload(*port, "Item", Payload(250, 250)));
    }
    // Byte for byte as before, in length too; the old item of the same name must also still be
    // readable.
    EXPECT_EQ(Bytes(), before);
    EXPECT_EQ(item_payload(lookup_FLOT_resource(port.get(), "Item")), Payload(10, 10));
}

TEST_F(Portfolios, SurviveDamageToAnyNumber) {
    ASSERT_TRUE(save_item_payload(*port, "Item", Payload(3, 3)));
    const std::vector<uint8_t> sound = Bytes();
    const auto item = static_cast<size_t>(lookup_FLOT_resource(port.get(), "Item").place.offset);
    // Damages the file's beginning, the free record at 164, the item's record and the part 248
    // bytes further on. In each stretch ten numbers are replaced in turn, once by 1 and once by
    // the largest positive number.
    for (const size_t start : {size_t{0}, size_t{164}, item, item + 248})
        for (size_t at = start; at < start + 40; at += 4)
            for (const uint32_t value : {1u, 0x7FFFFFFFu}) {
                std::vector<uint8_t> damaged = sound;
                PutBig<uint32_t>(&damaged[at], value);
                // Opening the stream empties the file first, so each pass starts from the sound
                // bytes with just one number changed.
                std::ofstream(PathFromSpec(file)).write(reinterpret_cast<char*>(damaged.data()), std::ssize(damaged));
                Reopen();
                // An item may be lost or read wrongly, but no false size may lead to more than one
                // tile's worth of pixels, 120 by 120.
                for (const StoredItem& found : portfolio_items(port.get()))
                    EXPECT_LE(item_payload(found).size(), 96u + 4 * 120 * 120);
            }
}

// A tile or a member that is named again and again would make a small file fill the memory.
TEST_F(Portfolios, HoldEveryPartOnlyOnce) {
    ASSERT_TRUE(save_item_payload(*port, "Item", Payload(121, 240)));
    const std::unique_ptr<cruiser_group> group(make_empty_cruiser_group());
    for (int i = 0; i < 2; ++i)
        insqueue(&group->children, make_empty_cruiser_group());
    ASSERT_TRUE(save_floating_item(*port, *group, "Group"));
    // The size is that of one entry: 4 bytes for a tile of the picture, 8 for a member of the
    // group.
    for (const auto& [name, size] : {std::pair("Item", 4), {"Group", 8}}) {
        const attr_pointer place = lookup_FLOT_resource(port.get(), name).place;
        // Makes sure that the item can be read before the damage, so that the empty result below
        // is due to it.
        EXPECT_FALSE(item_payload({port.get(), place}).empty());
        constexpr int kParts = 16 + 248; // from the record's start
        std::vector<uint8_t> bytes = Bytes();
        uint8_t* const first = &bytes[static_cast<size_t>(place.tile * kPortTileSize + place.offset + kParts)];
        // Copies the first entry over the second, so the item names the same part twice while its
        // counts and lengths stay right.
        std::copy_n(first, size, first + size);
        std::ofstream(PathFromSpec(file)).write(reinterpret_cast<char*>(bytes.data()), std::ssize(bytes));
        Reopen();
        EXPECT_TRUE(item_payload({port.get(), place}).empty()) << name;
    }
}

TEST_F(Portfolios, ShiftedPatternsStaySeamless) {
    layer* tile = make_picture_scrap(100, 100, 0);
    tile->wrap_kind = 2;
    // Neighbouring copies of the tile are displaced by 10, so whatever leaves at one side must
    // come in again at another height.
    tile->wrap_shift = 10;
    const uint32_t mark = 7;
    tile->color_plane->pb_put(97, 30, 1, &mark);
    tile->color_plane->pb_put(50, 30, 1, &mark);
    shift_pattern(*tile, *tile->color_plane.operator->(), 0, 5);
    // 97 + 5 = 102 passes the edge and becomes 2, and the displacement takes it from row 30 to 20.
    // The mark from 50 stays inside and only moves to 55.
    EXPECT_EQ(tile->color_plane->GetPixel(2, 20), mark);
    EXPECT_EQ(tile->color_plane->GetPixel(55, 30), mark);
    dispose_picture_scrap(tile);
}

TEST(Gradients, SpanTheRegionInTheirDirection) {
    global_ramp = ramp_record{.colors = {0x000000, 0xFFFFFF}};
    ramp_changed = true;
    ramp_type_index = RampType::Linear;
    test_update_ramp();
    // The extents depend on the angle, so they are worked out again after it is set and before the
    // pixel is drawn.
    const auto at = [](Fixed angle, int x, int y) {
        uint32_t pixel = 0;
        ramp_angle = angle;
        rectextents({0, 0, 256, 256}, {128, 128});
        ramp_scan(&pixel, x, y, 1);
        return pixel & 0xFF;
    };
    // At angle 0 the ramp runs along the row: the 256 columns take 256 levels, and from the middle
    // on they lie one lower.
    for (const auto& [column, level] : {std::pair(0, 0u), {1, 1u}, {64, 64u}, {128, 127u}, {192, 191u}, {255, 254u}})
        EXPECT_EQ(at(0, column, 9), level);
    // The angle is in radians with 16 bits after the point: 102944 / 65536 is 1.5708, a quarter
    // turn. The ramp then climbs from the bottom row to the top one.
    EXPECT_EQ(at(102944, 9, 0), 255u);
    EXPECT_LE(at(102944, 9, 255), 1u);
    // A full turn is 65536, so pointing left gives 32768, the diagonal 8192, and slightly below
    // zero wraps round to 65526. The roots are rounded up, 2 to 2 and 15 to 4, while 65536 gives
    // exactly 256.
    EXPECT_EQ((std::vector<int>{frac_atan2(0, -5), frac_atan2(5, 5), frac_atan2(-1, 1000), isqrt(2), isqrt(15),
                                isqrt(1 << 16)}),
              (std::vector<int>{32768, 8192, 65526, 2, 4, 256}));
    global_ramp.reset();
    EXPECT_FALSE(unpack_ramp(BigWriter().Short(1).Short(0).Short(9).Zeros(30).Data())); // fewer colours than it says
}

TEST(WeaveLanguage, ExpandsOrNamesTheMistake) {
    // Results of three digits from "1 2" on are error numbers. Operators apply from left to right:
    // in "1-4|*2" the range gives 1234, the mirror adds 32 without repeating the ends, and *2
    // doubles the whole. With "~" the shorter side starts over until the longer one is used up, so
    // 12 and 567 give 152617.
    const std::pair<const char*, const char*> cases[] = {{"1-4|*2", "123432123432"},
                                                         {"12,34*2", "12341234"},
                                                         {"1234 # 1", "4123"},
                                                         {"1234`", "4321"},
                                                         {"123 ~ 56", "152635"},
                                                         {"12 ~ 567", "152617"},
                                                         {"78 : 12", "7881"},
                                                         {"1234 perm 21", "2143"},
                                                         {"3214 pbox abcd", "cbad"},
                                                         {"1-3 -> 7", "1231231"},
                                                         {"[1 3, 2 2, 3 1|]", "11122322"},
                                                         {"12 updown 58", "12345432345678"},
                                                         {"6<'3", "67812345678123"},
                                                         {"A-C", "aBc"},
                                                         {"1 2", "418"},
                                                         {"(1 2)", "422"},
                                                         {"(12", "424"},
                                                         {"12)", "447"},
                                                         {"3-3", "425"},
                                                         {"9-0", "441"},
                                                         {"12*0", "428"},
                                                         {"12 -> 2000", "429"},
                                                         {"9 pbox 12", "429"},
                                                         {"[1]", "432"}};
    for (const auto& [text, expected] : cases) {
        const WeavePattern pattern = getpat(text, kThreadAlphabet);
        // The symbols are looked at only when the error is 0; after a mistake its number is
        // compared instead.
        EXPECT_EQ(pattern.error ? std::to_string(pattern.error) : *pattern.symbols, expected) << text;
    }
}

TEST(Weaves, BeginAsATwillAndComeBackFromTheirRecord) {
    const std::vector<uint8_t> record = pack_weaving(new_weaving());
    // The length of the record is fixed; a change here would mean that stored weaves no longer
    // match.
    ASSERT_EQ(record.size(), 6420u);
    const auto row = [cloth = *unpack_weaving(record)](int y) {
        std::vector<uint32_t> pixels(27);
        renderweaving(cloth, y, 0, 27, pixels.data());
        std::string shown;
        for (const uint32_t pixel : pixels)
            shown += pixel ? '.' : '#';
        return shown;
    };
    // Each thread is three pixels wide, so 27 pixels show nine threads, and the ninth repeats the
    // first. Row 3 begins the next thread and has the same pattern moved one thread to the right,
    // which makes the twill. After 8 threads, or 24 rows, it repeats: row 26 is like row 2.
    EXPECT_EQ(row(2), "######...###............###");
    EXPECT_EQ(row(3), "...######...###............");
    EXPECT_EQ(row(26), row(2));
}

TEST(Nozzles, ReadTheirLayoutFromANote) {
    const std::string note = "Image HOSE 12 by 3 items ( height 40 , width 30 )";
    // Twelve items of width 30 fill the 360 columns, and three of height 40 need 120 of the 160
    // rows. Two directions are given, so the third count is 1. Case and spacing do not matter.
    EXPECT_EQ(get_structured_clone_info(note, 160, 360), (NozzleLayout{30, 40, 2, {12, 3, 1}}));
    // Words after the note, a height of 0 and negative counts are refused; the product of -2 and
    // -2 would look like four good items.
    for (const std::string& wrong : {note + " more", std::string("image hose 1 items (height 0, width 3)"),
                                     std::string("image hose -2 by -2 items (height 4, width 3)")})
        EXPECT_FALSE(get_structured_clone_info(wrong, 160, 360)) << wrong;
    // Three rows of 40 need 120, more than a picture 80 high has.
    EXPECT_FALSE(get_structured_clone_info(note, 80, 360));
    // The grid is close to square, with the extra going to the columns, and may have empty places:
    // 5 items take 2 by 3, and 7 take 2 by 4.
    for (const auto& [items, rows, columns] : {std::tuple(1, 1, 1), {3, 2, 2}, {5, 2, 3}, {7, 2, 4}, {12, 3, 4}})
        EXPECT_EQ(std::pair(nozzle_grid(items).rows, nozzle_grid(items).columns), std::pair(rows, columns));
}
