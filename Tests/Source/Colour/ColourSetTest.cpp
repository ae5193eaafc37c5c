/*
 * Checks colour sets from their text form to their use on a picture, and the geometry of the
 * colour wheel. The set is one global list, which the tests load from files in a temporary user
 * folder, change, and read back as records or text. Later tests go through whole starts and saves
 * of the user's own set, including damaged files and changes made by another program. The last two
 * check colour exchange in a picture and the conversion between places and colours.
 */
#include "Source/Colour/ColourExchange.h"
#include "Source/Colour/ColourSetFile.h"
#include "Source/Colour/ColourSetMaking.h"
#include "Source/Colour/ColourWheel.h"
#include "Source/Scripting/Recording.h"
#include "Source/Scripting/SessionChannel.h"
#include "Source/Scripting/Vocabulary.h"
#include "Tests/Source/ToneEffects/EffectPicture.h"
#include "Tests/Source/Workspaces/UserContent.h"

#include <fstream>

namespace {

class ColourSets : public UserContent {
protected:
    // A constructor can't use ASSERT, which returns, so EXPECT is used. The flag is global and may
    // still be set by an earlier test.
    ColourSets() {
        EXPECT_EQ(Start(), noErr);
        color_set_changes = false;
    }
    std::string File(const std::string& text) const {
        // The temporary stream is closed at the end of the statement, so the text is on disk
        // before the path is returned. A second call overwrites the first file.
        std::ofstream(folder + "/set.colors") << text;
        return folder + "/set.colors";
    }
};

} // namespace

TEST_F(ColourSets, ReadWhatPeopleWriteAndWriteOneForm) {
    ASSERT_TRUE(
        read_color_set(File("r : 300 , g : -4 , b : 7\r\rR:1,G:2,B:3 AR:9,AG:8,AB:7 HV:0.5,SV:0,VV:0.25 Arctic Blue\r"
                            "R:4,G:5,B:6 Arctic\rWIDTH 0\rCOLS 3\r")));
    EXPECT_EQ(color_set_text(), "ROWS 10\nCOLS 3\nWIDTH 1\nHEIGHT 32\nTEXTHEIGHT 18\nMODIFIED 0\nSPACING 2\n"
                                "R: 255, G:000, B:007 HV:0.00, SV:0.00, VV:0.00 \n"
                                "R: 001, G:002, B:003 HV:0.50, SV:0.00, VV:0.25 Arctic Blue\n"
                                "R: 004, G:005, B:006 HV:0.00, SV:0.00, VV:0.00 Arctic\n");
    // Both names begin with Arc, yet the exact word in record 2 is wanted, not the earlier Arctic
    // Blue. The other search takes the nearest colour, here record 0.
    EXPECT_EQ(find_color_by_name("Arc"), 2);
    EXPECT_EQ(lookup_color2(0xE01010, nullptr), 0);
}

TEST_F(ColourSets, StayAsTheyAreWhenAFileIsRefused) {
    ASSERT_TRUE(read_color_set(File("R:1,G:2,B:3 " + std::string(1000, 'n'))));
    // A missing blue, a keyword in small letters and a grid of a million cells are each refused,
    // and the set loaded before stays, its long name cut to 255 characters.
    for (const char* text : {"R:1,G:2\n", "rows 3\n", "ROWS 1000\nCOLS 1000\nR:1,G:1,B:1\nR:2,G:2,B:2\n"}) {
        EXPECT_FALSE(read_color_set(File(text))) << text;
        ASSERT_EQ(n_colors_in_set, 1);
        EXPECT_EQ(color_name(color_set_records()[0]).size(), 255u);
    }
    // Blank lines aren't counted: the incomplete colour is the third line that has text.
    EXPECT_EQ(parse_color_set("ROWS 1\n\n\nR:1,G:2,B:3\nR:1", false).bad_line, 3);
}

TEST_F(ColourSets, SortBackAndRefuseChangesWhileLocked) {
    ASSERT_TRUE(read_color_set(File("R:255,G:255,B:255\nR:0,G:0,B:0\nR:9,G:9,B:9\n")));
    sort_colors(ColorSetOrder::Luminance);
    EXPECT_EQ(color_set_records()[0].color, 0u);
    toggle_color_set_lock();
    // While the set is locked, sorting, adding and deleting change nothing: black stays first and
    // three colours remain.
    sort_colors(ColorSetOrder::Saved);
    add_color_to_color_set(0x123456);
    delete_color_from_color_set(1);
    EXPECT_EQ(color_set_records()[0].color, 0u);
    EXPECT_EQ(n_colors_in_set, 3);
    toggle_color_set_lock();
    sort_colors(ColorSetOrder::Saved);
    EXPECT_EQ(color_set_records()[0].color, 0xFFFFFFu);
    // In the saved order white, black, grey, index 1 is black, so the grey moves up.
    delete_color_from_color_set(1);
    ASSERT_EQ(n_colors_in_set, 2);
    EXPECT_EQ(color_set_records()[1].color, 0x090909u);
}

TEST_F(ColourSets, MadeOfAPictureAreRecordedWithTheirColours) {
    session_channel script;
    script.kind = kMemorySession;
    {
        // Recording lasts as long as this object, so the inner scope ends it before the script is
        // read.
        const RecordingInto recording(&script);
        add_colors_to_set(std::array{0x102030u, 0x405060u});
    }
    std::vector<int16_t> tokens;
    // Reading a header leaves its parameters unread; skip_token passes over them to reach the next
    // header.
    for (token_header header; read_header(&script, &header); skip_token(&script, &header))
        tokens.push_back(header.token);
    EXPECT_EQ(tokens.front(), token_new_color_set);
    EXPECT_EQ(std::ranges::count(tokens, token_add_color_to_color_set), 2);
}

TEST_F(ColourSets, OfAPictureBeginWithWhatWasPainted) {
    // The row has 100 blue pixels, 99 yellow ones and a single one between them, and the set comes
    // out in that order.
    std::vector<uint32_t> row(200, 0xE0C020);
    std::fill_n(row.begin(), 100, 0x2040C0);
    row[100] = 0x607090;
    make_color_set_of(1, [&](int) { return std::span<const uint32_t>(row); });
    ASSERT_EQ(n_colors_in_set, 3);
    EXPECT_EQ(color_set_records()[0].color, 0x2040C0u);
    EXPECT_EQ(color_set_records()[2].color, 0x607090u);
}

TEST_F(ColourSets, GiveWayToWhatShipsWhenTheyAreDamagedAndSaySoOnce) {
    ASSERT_TRUE(open_default_color_set());
    const int16_t shipped = n_colors_in_set;
    const std::string own = ContentsManager::GetInstance()->PathOf(ContentDomain::User, ContentType::ColorSet);
    // The user's file is replaced once by a cut-off record and once by a folder. Each time the
    // shipped colours must load with exactly one alert.
    for (const bool is_folder : {false, true}) {
        std::filesystem::remove(own);
        if (is_folder)
            std::filesystem::create_directory(own);
        else
            std::ofstream(own) << "R: 12, G";
        const int before = alerts_so_far();
        ASSERT_TRUE(open_default_color_set());
        EXPECT_EQ(n_colors_in_set, shipped);
        EXPECT_EQ(alerts_so_far() - before, 1);
        // Whatever was put aside under this name is removed, so that the second round starts like
        // the first.
        std::filesystem::remove(own.substr(0, own.rfind('/') + 1) + "Damaged Umbrane.colors");
    }
}

// However many there are, the next start takes the file that was written.
TEST_F(ColourSets, ThatGrewLargeAreThereAfterTheNextStart) {
    ASSERT_TRUE(open_default_color_set());
    const int16_t before = n_colors_in_set;
    std::string many;
    for (int i = 0; i < 16500; ++i)
        many += "R:" + std::to_string(i >> 8) + ",G:" + std::to_string(i & 255) + ",B:77\n";
    const std::string file = File(many);
    ASSERT_TRUE(append_color_set(file));
    EXPECT_FALSE(append_color_set(file)) << "more than a set can hold";
    ASSERT_TRUE(test_color_set_changes());
    const int before_start = alerts_so_far();
    ASSERT_TRUE(open_default_color_set());
    EXPECT_EQ(n_colors_in_set, before + 16500);
    EXPECT_EQ(alerts_so_far(), before_start);
}

TEST_F(ColourSets, KeepWhatAnotherProgramStoredMeanwhile) {
    ASSERT_TRUE(open_default_color_set());
    add_specific_color_to_set(0x010203, "Both had it");
    ASSERT_TRUE(save_color_set(true));
    const std::string shared = color_set_text();
    add_specific_color_to_set(0x040506, "Theirs");
    ASSERT_TRUE(save_color_set(true)); // as the other program does
    const int16_t theirs = n_colors_in_set;
    std::string file;
    // The folder is searched for the stored set by its extension, so no other .colors file may lie
    // in it. For that reason this test doesn't use File.
    for (const auto& entry : std::filesystem::recursive_directory_iterator(folder))
        if (entry.is_regular_file() && entry.path().extension() == ".colors") file = entry.path();
    std::ifstream stored(file);
    const std::string with_theirs{std::istreambuf_iterator<char>(stored), {}};

    // The file is put back to what both had and loaded, and then changed behind the program's
    // back. Saving must now merge: their colour is in the file only, ours in memory only.
    std::ofstream(file) << shared;
    ASSERT_TRUE(open_default_color_set());
    add_specific_color_to_set(0x070809, "Ours");
    std::ofstream(file) << with_theirs;
    ASSERT_TRUE(save_color_set(true));
    EXPECT_EQ(n_colors_in_set, theirs + 1);
    EXPECT_GE(find_color_by_name("Theirs"), 0);
    EXPECT_GE(find_color_by_name("Ours"), 0);
}

TEST_F(EffectPicture, ExchangesColoursWithTheirSoftEdges) {
    constexpr uint32_t kBlue = 0x2040C0, kRed = 0xE02000, kWhite = 0xFFFFFF, kCream = 0xFFF0C0, kGrey = 0x808080;
    ASSERT_TRUE(empty_color_set());
    add_color_to_set("", {.color = kBlue, .alternate = kRed});
    add_color_to_set("", {.color = kWhite, .alternate = kCream});
    // Half blue lies between blue and white, then between blue and a grey that the set doesn't have.
    const std::vector<uint32_t> before{kBlue, kBlue,    0x8FA0E0, kWhite, kWhite, kWhite, kBlue,
                                       kBlue, 0x5060A0, kGrey,    kGrey,  kGrey,  kGrey,  kGrey};
    const std::vector<uint32_t> after{kRed, kRed,     0xEF8860, kCream, kCream, kCream, kRed,
                                      kRed, 0xB05040, kGrey,    kGrey,  kGrey,  kGrey,  kGrey};
    const EffectPass pass = Painted(14, 3, [&](int x, int) { return before[x]; });
    EXPECT_TRUE(swap_rgb_colors(pass));
    const std::vector<uint32_t> all = Colours(pass);
    EXPECT_EQ(std::vector(all.begin() + 14, all.begin() + 28), after);
    EXPECT_FALSE(swap_rgb_colors(pass));
}

TEST(ColourWheel, FindsTheColourWhereItShowsIt) {
    constexpr HueRing ring{150, 150};
    EXPECT_EQ(ring.hue_at({74, 145}), 192);
    EXPECT_EQ(ring.hue_at({145, 74}), 0);
    for (int hue = 0; hue < 256; ++hue)
        EXPECT_LE(std::abs(static_cast<int8_t>(ring.hue_at(ring.place_of(static_cast<uint8_t>(hue))) - hue)), 1) << hue;

    constexpr ColourTriangle triangle{85, 97};
    // Points are given as row and column. The high byte of the shade grows towards the right
    // corner, the low byte falls from top to bottom, and places outside take the shade of the
    // nearest edge or corner.
    constexpr std::pair<Point, uint16_t> kCases[] = {
        {{-9, -9}, 0x00FF}, {{200, -9}, 0x0000}, {{49, 300}, 0xFF80}, {{48, 42}, 0x7F80}, {{-200, 5}, 0x00FF},
        {{1, 3}, 0x00FF},   {{94, 1}, 0x0000},   {{47, 82}, 0xFF80},  {{72, 41}, 0xFF3E}, {{48, 1}, 0x0080}};
    for (const auto& [where, shade] : kCases)
        EXPECT_EQ(triangle.shade_at(where), shade) << where.h << ", " << where.v;
}
