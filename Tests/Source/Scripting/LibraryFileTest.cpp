/*
 * Checks the library file in which scripts are kept on pages of 65536 bytes: how it begins, how
 * freed pages are used again, which damage makes it refused and how a script grows beside another.
 * The fixture creates an empty library, and tests write to it through the file that Reopen gives
 * them. Opening it anew shows what really reached the disk.
 */
#include "Source/Scripting/ScriptLibrary.h"

#include "Tests/Source/Scripting/ScriptFolder.h"

#include <fstream>

namespace {

using Bytes = std::vector<uint8_t>;

class LibraryFile : public ScriptFolder {
protected:
    LibraryFile() { create_script_file(place.name, place.vRefNum, place.parID); }
    ~LibraryFile() override { close_all_script_files(); }

    // Closing drops the open library, so a pointer from an earlier call must not be used after
    // this one.
    scr_file* Reopen() const {
        close_all_script_files();
        return open_script_file(place.name, place.vRefNum, place.parID, fsRdWrPerm);
    }
    static int16_t Add(scr_file* library, const Bytes& session) {
        const int16_t slot = make_new_script_header(library);
        EXPECT_TRUE(write_script(library, slot, session));
        return slot;
    }
    size_t Pages() const { return TextIn(At("Library")).size() / 65536; }

    // Members are initialised before the constructor's body runs, so the place is ready when the
    // file is created there.
    const FSSpec place = SpecOf(At("Library"));
};

} // namespace

TEST_F(LibraryFile, BeginsAsOnePage) {
    const std::string stored = TextIn(At("Library"));
    ASSERT_EQ(stored.size(), 65536u);
    EXPECT_EQ(Bytes(stored.begin(), stored.begin() + 30),
              (Bytes{0, 0,    3,    0x1C, 0xF, 0x8C, 0, 1, 0, 1,    0,    0, 0, 30, 0,
                     0, 0xA1, 0xCE, 0,    0,   0xE0, 0, 0, 0, 0xA1, 0xCE, 0, 0, 0,  0}));
}

TEST_F(LibraryFile, UsesFreedPagesAgainAndKeepsTheOtherScripts) {
    scr_file* library = Reopen();
    const int16_t gone = Add(library, Bytes(65537, 1)), kept = Add(library, Bytes(65536, 2));
    const std::vector<uint32_t> picture(64 * 64, 0x123456);
    ASSERT_TRUE(add_script_thumbnail(library, kept, picture));
    // One page is the header's, 65537 bytes take two, 65536 fit on one, and the picture takes
    // another.
    EXPECT_EQ(Pages(), 5u);
    delete_script(library, gone);
    EXPECT_EQ(Add(library, Bytes(100000, 3)), gone);
    // 100000 bytes need two pages, just those that were freed, so the file does not grow.
    EXPECT_EQ(Pages(), 5u);

    ASSERT_TRUE(library = Reopen());
    EXPECT_TRUE(read_script(library, gone) == Bytes(100000, 3));
    EXPECT_TRUE(read_script(library, kept) == Bytes(65536, 2));
    EXPECT_TRUE(load_script_thumbnail(library, kept) == picture);
}

TEST_F(LibraryFile, IsRefusedWhenDamaged) {
    Add(Reopen(), Bytes(10, 1));
    // Closed first, so that the copy read next is complete.
    close_all_script_files();
    const std::string sound = TextIn(At("Library"));
    // The header's fields, the script's chain and size, a chain that is a ring, and the header as a script's page.
    const std::pair<size_t, uint16_t> damages[] = {{0, 797},   {2, 0},     {4, 9000},     {6, 101}, {8, 0},
                                                   {12, 31},   {16, 100},  {20, 100},     {24, 3},  {62, 7},
                                                   {66, 0x10}, {41424, 0}, {41422, 41422}};
    for (const auto& [offset, value] : damages) {
        std::string damaged = sound;
        // Numbers have their high byte first: 797 is written as 3 and 0x1D. Each damage goes into
        // a fresh copy, so only one is tested at a time.
        damaged[offset] = static_cast<char>(value >> 8), damaged[offset + 1] = static_cast<char>(value);
        // The stream lives for this statement only, so the file is written out before it is opened
        // again.
        std::ofstream(At("Library"), std::ios::binary) << damaged;
        EXPECT_EQ(Reopen(), nullptr) << offset;
    }
}

TEST_F(LibraryFile, AScriptThatGrowsLeavesItsNeighbourAlone) {
    const Bytes step{0, 45, 0, 0, 0, 0, 0, 8};
    const int16_t first = Record([&](session_channel*c) { c->data = step; }, "First"), second = Store(step);
    Bytes longer;
    // 8750 steps of eight bytes make exactly 70000, more than one page holds.
    while (longer.size() < 70000)
        longer.insert(longer.end(), step.begin(), step.end());
    const int16_t grown = rewrite_session(first, longer);
    // Rewriting may give the script another number, but its name has to lead to the new one.
    EXPECT_EQ(find_session(PStr("First")), grown);
    EXPECT_TRUE(session_bytes(grown) == longer);
    EXPECT_TRUE(session_bytes(second) == step);
}
