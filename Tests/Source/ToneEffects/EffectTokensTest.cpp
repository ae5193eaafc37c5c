/*
 * Checks that effect commands in a script survive reading and writing. Each text is imported from
 * a file as a session, the session is looked up by name and exported, and the new file must equal
 * the text byte for byte.
 */
#include "Source/Scripting/TextReader.h"
#include "Source/Scripting/TextWriter.h"
#include "Tests/Source/Scripting/ScriptFolder.h"

using EffectTokens = ScriptFolder;

TEST_F(EffectTokens, TextsComeBackAsTheyWere) {
    // The texts have the exact form that the writer gives them, with its padding and number of
    // decimals, because any other spelling would not come back the same.
    for (const std::string text : {
             "brightness_contrast brightness 0.50000 contrast 0.25000\n",
             "equalize black_point 5 white_point 200 gamma 89 gamma_width 178 entire_image\n",
             "fade 30\n",
             "apply_screen using 9 threshold1  0.50000 threshold2  1.00000 red1 1 green1 2 blue1 3 red2 4 green2 5 "
             "blue2 6 red3 7 green3 8 blue3 9\n",
             "pop_art using 2 scale  1.5 red1 1 green1 2 blue1 3 red2 4 green2 5 blue2 6 inverted 1 contrast  "
             "2.00000\n",
             "adjust_dye_concentration maximum  2.00000 minimum  0.50000 using 2\n",
             "blobs n 3 min_size    1.00000 max_size    5.00000 subsample 4 method 2 seed 77\n",
             "color_overlay opacity  0.25000 using 2 model 1\n",
             "enforce_video_legal system 1\n",
             "apply_surface_texture amount 50 light_direction 3 using 2 shiny\n",
             "adjust_colors using 9 h    0.25000 s    0.50000 v    1.00000\n",
             "adjust_selected_colors using 1 h 0.250 s 0.500 v 0.750 hf 0.500 he 0.125 sf 0.250 se 0.750 vf 1.000 ve "
             "0.375 red 1 green 2 blue 3\n",
             "color_mask hf    1.50000 he    0.50000 sf    0.25000 se    0.75000 vf    2.00000 ve    1.00000 red 1 "
             "green 2 blue 3 inv 1\n",
             "sketch sensitivity  1.50000 smoothing  1.00000 grain  0.25000 threshold_high  0.50000 threshold_low "
             " 0.12500\n",
         }) {
        // All texts use the same session name, so the lookup has to find the latest import. A
        // failed import or export ends the test, as out.txt could still hold the text before.
        ASSERT_TRUE(import_session(Put("in.txt", text).c_str(), PStr("Read"))) << text;
        ASSERT_TRUE(export_session(find_session(PStr("Read")), At("out.txt").c_str())) << text;
        EXPECT_EQ(TextIn(At("out.txt")), text);
    }
}
