/*
 * Round trips of a script through import and export show that its text comes back unchanged, and
 * checks on the imported bytes show how library items travel inside scripts. The fixture writes
 * text into a file, import_session turns it into a named session, and find_session leads to the
 * bytes or to the export. The later tests work on those bytes directly: they cut a script after
 * its first item, or enlarge an item until the shared store runs short.
 */
#include "Platform/Basics/Endian.h"
#include "Platform/Basics/Text.h"
#include "Source/ContentLibraries/LibraryTokens.h"
#include "Source/Scripting/ScriptStore.h"
#include "Tests/Source/Scripting/ScriptFolder.h"

using LibraryText = ScriptFolder;

TEST_F(LibraryText, IsPrintedAsItWasRead) {
    // The padding inside the numbers is part of the comparison. A hex line holds at most 64 bytes:
    // 8 + 120 digits make 64 bytes, the second line adds 6, and together they give the 70 of the
    // size. A body of size 0 has no hex line.
    const std::string script = "pattern_body \"Mine\" \"Odd\" size 70\n  hex_data  01020304" + std::string(120, 'A') +
                               "\n  hex_data  05060708090A\n"
                               "gradation_body \"Mine\" \"Even\" size 4\n  hex_data  01020304\n"
                               "weave_body \"Mine\" \"None\" size 0\n"
                               "nozzle_change \"Mine\" \"Stars\"\n"
                               "portfolio_place \"Leaf\" x 100 y -50\n"
                               "gradation_options type 3 order 1 angle   90.00 spirality  1.500\n"
                               "pattern_options pattern_type 2 offset 0.250\n"
                               "capture_pattern wrap_around 1 half_drop_offset   0.5000 name \"Tile\"\n"
                               "grain_position oper 0 row 3 column 5\n"
                               "super_soften radius    2.500 wraps 1\n"
                               "h_scale_slider 7\n"
                               "v_thick_slider 60 percent\n"
                               "get_color\n";
    const auto there_and_back = [&](const std::string& text) {
        EXPECT_TRUE(import_session(Put("in.txt", text).c_str(), PStr("Read")));
        EXPECT_TRUE(export_session(find_session(PStr("Read")), At("out.txt").c_str()));
        return TextIn(At("out.txt"));
    };
    EXPECT_EQ(there_and_back(script), script);
    // A body of odd size is filled up, so that the script does not end there.
    EXPECT_EQ(there_and_back("paper_body \"A\" \"B\" size 1\n  hex_data  07\nget_color\n"),
              "paper_body \"A\" \"B\" size 2\n  hex_data  0700\nget_color\n");
}

// The second time a script names an item, its digest is enough, unless the first time is cut away.
TEST_F(LibraryText, PartsOfScriptsHaveTheirItemsWhole) {
    const std::string script = "paper_body \"\" \"Cloth\" size 4\n  hex_data  01020304\n"
                               "get_color\n"
                               "paper_body \"\" \"Cloth\" size 16\n  hex_data  08D6C05A21512A79A1DFEB9D2A8F262F\n";
    ASSERT_TRUE(import_session(Put("in.txt", script).c_str(), PStr("Read")));
    const std::vector<uint8_t> bytes = *session_bytes(find_session(PStr("Read")));
    // The first item takes 22 bytes and get_color takes 10, so rest begins with the command and
    // ends with the item that has only the digest as its body.
    constexpr size_t kItem = 22, kCommand = 10;
    const std::span<const uint8_t> first = std::span(bytes).first(kItem), rest = std::span(bytes).subspan(kItem);
    std::vector<uint8_t> expected(rest.begin(), rest.begin() + kCommand);
    expected.insert(expected.end(), first.begin(), first.end());
    EXPECT_EQ(with_whole_items(rest, bytes), expected);
    // With the first item still in the script nothing needs to be filled in, so the bytes stay the
    // same.
    EXPECT_EQ(with_whole_items(bytes, bytes), bytes);
    EXPECT_EQ(without_whole_items(expected), std::vector<uint8_t>(rest.begin(), rest.end()));
}

// All scripts share 16 MB, and one that can't be stored would be lost.
TEST_F(LibraryText, LargeItemsLeaveRoomForScripts) {
    ASSERT_TRUE(
        import_session(Put("in.txt", "paper_body \"\" \"Large\" size 2\n  hex_data  0102\n").c_str(), PStr("Read")));
    std::vector<uint8_t> bytes = *session_bytes(find_session(PStr("Read")));
    bytes.resize(9 << 20);
    // The size of the body stands big-endian at byte 4 and has to grow along with the vector.
    PutBig<int32_t>(&bytes[4], 9 << 20);
    int32_t sizes[3];
    for (int32_t& size : sizes) {
        const int16_t script = Record([&](session_channel* channel) {
            channel->data = bytes;
            channel->carried = {{1}};
        });
        size = get_session_size(*Open(script));
    }
    // Two bodies of 9 MB would pass the 16 MB, so only the first script keeps its item whole; the
    // next two shrink below 100 bytes.
    EXPECT_EQ(sizes[0], 9 << 20);
    EXPECT_LT(std::max(sizes[1], sizes[2]), 100);
}
