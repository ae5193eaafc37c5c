#include "Platform/Basics/Text.h"
#include "Source/Scripting/ScriptStore.h"
#include "Tests/Source/Scripting/ScriptFolder.h"

using LibraryText = ScriptFolder;

TEST_F(LibraryText, IsPrintedAsItWasRead) {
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
