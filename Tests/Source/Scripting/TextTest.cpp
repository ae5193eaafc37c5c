/*
 * Script text is imported into sessions and exported again, and the two texts are compared; for
 * faulty text the number of the error is compared instead. Reading stops at the first error and
 * leaves its number in the global err_code, which has to be looked at before anything else is
 * read. The number readers and the parameter lines are also called on their own. The remaining
 * tests cover brush looks, the rows of the script list, and randomly damaged input for both
 * directions.
 */
#include "Source/Scripting/RecordingSessions.h"
#include "Source/Scripting/ScriptList.h"
#include "Source/Scripting/TextReader.h"
#include "Source/Scripting/TextWriter.h"
#include "Source/Scripting/Vocabulary.h"
#include "Tests/Source/Scripting/ScriptFolder.h"

#include <random>

namespace {

class ScriptText : public ScriptFolder {
protected:
    // The text of a session after it was read from text; or the error that ended the reading.
    std::string ThereAndBack(std::string_view text) const {
        // Every call imports under the same name, so a successful one replaces the session of the
        // call before.
        if (!import_session(Put("in.txt", text).c_str(), PStr("Read"))) return "error " + std::to_string(err_code);
        EXPECT_TRUE(export_session(find_session(PStr("Read")), At("out.txt").c_str()));
        return TextIn(At("out.txt"));
    }

    template <typename T>
    static std::pair<T, std::string> Get(bool (*read)(char**, T*), std::string text) {
        // The readers move the cursor through the text, so it points into this function's own
        // copy; the rest is copied into the result before that copy goes away. "none" stands for a
        // failed reading, for which the value is compared too.
        char* cursor = text.data();
        T value{};
        const bool found = read(&cursor, &value);
        return {value, found ? std::string(cursor) : "none"};
    }
};

} // namespace

TEST_F(ScriptText, ReadsWhatItWrites) {
    Str255 time;
    DTR2string({.year = 2026, .month = 12, .day = 26, .hour = 9, .minute = 35}, time);
    // The spacing counts, as the comparison is exact. Hex data is written 64 bytes to a line: 126
    // zeros and "AF" are 128 digits, so a size of 66 leaves two bytes, "7FFF", for the second
    // line.
    const std::string script = "script_version_number version 3\n"
                               "artist_name \"Ada\"\n"
                               "start_time " +
                               std::string(TextOf(time)) +
                               "\n"
                               "playback_reference_rectangle top 1 left -2 bottom 300 right 400\n"
                               "start_random 7 -8\n"
                               "color red 224 green 29 blue 45\n"
                               "background_color red 0 green 255 blue 1\n"
                               "new_3 \"Sea\" width 640 height 480 resolution   72.00000 width_unit 1 height_unit 2 "
                               "resolution_unit 1 paper_color red 255 green 250 blue 240 movie 0 frames 1\n"
                               "quick_clone clear_image 1 tracing_paper 0 switch_brush 1 clone_color 0\n"
                               "instruction_string \"press hard\"\n"
                               "impasto_toggle visible 1\n"
                               "impasto_lighting amount 120 picture 100 shine 25 refl 0 exposure  1.500 nlights 2\n"
                               "light brightness  1.200 conc 4 dir_x -0.500 dir_y  0.500 dir_z  0.707 red  1.000 "
                               "green  0.500 blue  0.250\n"
                               "light brightness -1.000 conc 0 dir_x  0.000 dir_y  0.000 dir_z  1.000 red  0.000 "
                               "green  0.000 blue  1.000\n"
                               "end_impasto_lighting\n"
                               "variant_body \"Oils\" \"Wet\" \"Fan 2\" size 66\n"
                               "  hex_data  " +
                               std::string(126, '0') + "AF" + "\n  hex_data  7FFF\n" + "is_umbrane_3\n";
    EXPECT_EQ(ThereAndBack(script), script);
    std::string foreign;
    for (const char c : script)
        foreign += c == '\n' ? std::string("\r\n") : std::string(1, c);
    // Line ends of two characters and blank lines in front must make no difference. The last line
    // has no line end and is dropped without an error, although its words would not make a valid
    // colour.
    EXPECT_EQ(ThereAndBack("\n  \t\r" + foreign + "\ncolor without line end"), script);
}

TEST_F(ScriptText, ReadsBackAnyName) {
    // A Pascal string holds 255 characters at most, so this is the longest name possible, in a
    // line that is longer still.
    const std::string long_path = "umbrane5_open convert_paths 0 \"" + std::string(255, 'p') + "\"\n";
    EXPECT_EQ(ThereAndBack(long_path), long_path);

    std::string script = "artist_name \"`Ada`\"\n"
                         "incremental_frisket_selection op 0 create_undo\n"
                         "frisket points 2 holes 0 name \"`sky`\"\n"
                         "frisket_start_points\n"
                         "  fpnt x    1.00 y    2.00\n"
                         "  fpnt x    3.00 y    4.00\n"
                         "frisket_end_points\n"
                         "end_frisket\n"
                         "frisket_selection_end\n"
                         "variant_body \"`a`\" \"`b`\" \"`c`\" size 2\n"
                         "  hex_data  0000\n"
                         "paper_body \"`a`\" \"`b`\" size 2\n"
                         "  hex_data  0000\n"
                         "path_body \"`a`\" \"`b`\" size 2\n"
                         "  hex_data  0000\n";
    session_channel channel = InMemory({});
    ASSERT_TRUE(text_file_to_session(&channel, Put("in.txt", script).c_str()));
    // A quotation mark can't be written inside a name in text, so backquotes stand in until the
    // names are in the session. This replaces every byte of value 96, so no size or number in this
    // script may contain one.
    std::ranges::replace(channel.data, '`', '"');
    ASSERT_TRUE(export_session(Store(channel.data), At("out.txt").c_str()));
    std::ranges::replace(script, '`', '\''); // there are no escapes
    EXPECT_EQ(TextIn(At("out.txt")), script);
}

TEST_F(ScriptText, TellsWhatIsWrong) {
    // Keywords are matched with their case, and parameters in their fixed order, so blue in the
    // place of green is an error. Colour values out of range are not: 999 becomes 255 and -5
    // becomes 0. An empty file makes an empty script.
    const std::pair<const char*, const char*> cases[] = {
        {"42 color\n", "error 1"},
        {"Color red 1 green 2 blue 3\n", "error 2"},
        {"color red\n", "error 6"},
        {"color red blue\n", "error 7"},
        {"artist_name\n", "error 8"},
        {"artist_name \"Ada\n", "error 9"},
        {"color red 1 green 2 blue 3 4\n", "error 12"},
        {"printable_colors_only Checked\n", "error 14"},
        {"color red 1 2\n", "error 17"},
        {"color red 1 blue 2\n", "error 18"},
        {"color red 999 green -5 blue 2\n", "color red 255 green 0 blue 2\n"},
        {"", ""},
    };
    for (const auto& [text, answer] : cases)
        EXPECT_EQ(ThereAndBack(text), answer) << text;
    // A string of more than 255 characters gives the same error as one that is never closed.
    EXPECT_EQ(ThereAndBack("artist_name \"" + std::string(300, 'a') + "\"\n"), "error 9");
    EXPECT_EQ(all_sessions().size(), 1u); // what can't be read leaves nothing behind, and the old script as it was
}

TEST_F(ScriptText, ReadsNumbersOfAllKinds) {
    EXPECT_EQ(Get(getlong, "0x1F\r"), std::pair(31, std::string("\r")));
    // A leading 0 makes the number octal, so reading stops before the 9 and leaves it in the text.
    EXPECT_EQ(Get(getlong, "019\r"), std::pair(1, std::string("9\r")));
    EXPECT_EQ(Get(getlong, "-0x10\r"), std::pair(-16, std::string("\r")));
    EXPECT_EQ(Get(getlong, "- 1\r").second, "none");
    // The value wraps instead of being refused: 40000 - 65536 = -25536.
    EXPECT_EQ(Get(getshort, "40000\r"), std::pair(int16_t(-25536), std::string("\r")));
    const std::pair<const char*, std::pair<double, std::string>> cases[] = {
        {"1.5e2\r", {150, "\r"}}, {".5 x\r", {0.5, " x\r"}}, {"-.5\r", {-0.5, "\r"}}, {"  7\r", {7, "\r"}},
        {"+2.\r", {2, "\r"}},     {"abc\r", {0, "none"}},    {"e5\r", {0, "none"}},
    };
    for (const auto& [text, answer] : cases)
        EXPECT_EQ(Get(getdouble, text), answer) << text;
}

TEST_F(ScriptText, ReadsWholeParameterLines) {
    const auto recorded = [](const char* line, int16_t type) {
        // A line that fails sets this flag, and it has to be cleared before the next one is read.
        err_abort = false;
        std::string text(line);
        session_channel channel = InMemory({});
        input_long_parameter(&channel, text.data(), 3, type);
        token_header header;
        int32_t value = 0;
        // A refused line writes nothing, so the error is returned as a negative number, which
        // can't be mistaken for the positive values expected here.
        if (channel.data.empty() || !read_header(&channel, &header)) return -int32_t{err_code};
        session_get_bytes(&channel, &value, 4, kItemLongs);
        return value;
    };
    // Values are stored in units of 1/65536: 50 percent is 0.5 * 65536 = 32768, and 90 degrees is
    // half of pi, 1.5708 * 65536, rounded to 102944.
    EXPECT_EQ(recorded(" 50 percent\r", kPercent), 32768);
    EXPECT_EQ(recorded(" -5 percent\r", kPercent), -kTextNegativePercent);
    EXPECT_EQ(recorded(" 90 degrees\r", kDegrees), 102944);
    EXPECT_EQ(recorded(" 1.5\r", kReal), 98304);
    EXPECT_EQ(recorded(" 500\r", kInteger), 500 * 65536);
    EXPECT_EQ(recorded(" 5 6\r", kInteger), -kTextAfterEnd);
}

TEST_F(ScriptText, MakesBrushLooksBesideTheScripts) {
    ResourceFile& looks = *ContentsManager::GetInstance()->GetUmbraneLooks();
    // The looks are an object shared by the whole program, so the test lends it its own file and
    // takes it back at the end. An assertion that left the test early would skip that.
    looks.SetFRefNum(file, false);
    Str255 name;
    SetPascal(name, "Chalk");
    const std::string first = Put("a.txt", "color red 1 green 2 blue 3\n"), broken = Put("b.txt", "color\n");
    EXPECT_TRUE(import_brush_look(name, first.c_str(), true));
    EXPECT_EQ(find_session(name, kBrushLookSession), 1);
    EXPECT_TRUE(import_brush_look(name, first.c_str(), true));
    EXPECT_FALSE(import_brush_look(name, broken.c_str(), true));
    const ResFileScope stored(file);
    EXPECT_EQ(Count1Resources('BLKS'), 1); // replaced by what could be read, kept otherwise
    // Looks are kept in the same file as the scripts but must not turn up among them.
    EXPECT_TRUE(all_sessions().empty());
    delete_brush_look(name);
    EXPECT_EQ(Count1Resources('BLKS'), 0);
    looks.SetFRefNum(-1, false);
}

// It is one row to its end, or to the script's; with a damaged header in it the list ends.
TEST_F(ScriptText, ListsClosedStrokesWithoutTheirEnd) {
    std::vector<uint8_t> stroke = Recorded([](session_channel* channel) {
        for (const int16_t token : {token_stroke_start, token_point, token_stroke_end})
            rec_pascal_string_direct(channel, token, PStr("some payload"));
    });
    const auto rows = [](const std::vector<uint8_t>& script) {
        std::vector<int32_t> sizes;
        const int16_t id = Store(script);
        const int32_t count = for_all_script_list_elements(
            id, [&](const script_list_element& row, int32_t) { sizes.push_back(row.size); }, 1);
        delete_session(PStr("Script"));
        return std::pair(count, sizes);
    };
    // Each token has 8 bytes of header and 14 of payload, so 22 in all. The sizes tried are 66, 44
    // and 38: complete, without the end token, and cut within the second token's payload. They
    // must go down, because the same bytes are shortened each time.
    const size_t token_size = stroke.size() / 3;
    for (const size_t size : {3 * token_size, 2 * token_size, 2 * token_size - 6}) {
        stroke.resize(size);
        EXPECT_EQ(rows(stroke), std::pair(1, std::vector{static_cast<int32_t>(size)}));
    }
    // This is the high byte of the second token's number. It turns the number into one no token
    // has, while the first token stays intact.
    stroke[token_size] = 0x7F;
    EXPECT_EQ(rows(stroke).first, -1);
}

// Damaged scripts may say anything, but must be read within bounds.
TEST_F(ScriptText, SurvivesDamagedScripts) {
    // Each keyword gets a line with names, numbers and a string that it mostly doesn't expect. The
    // session below does the same for every token number.
    std::string text;
    for (const keyword_entry& entry : registered_keywords())
        text += std::string(entry.keyword) + " red 12 green 0x7 blue \"a b\" 1.5e3 percent\n";
    const std::vector<uint8_t> session = Recorded([](session_channel* channel) {
        rec_artist_name(channel);
        rec_start_time(channel);
        rec_start_rnd_direct(channel);
        rec_short_parameter_change_direct(channel, 77, 1);
        for (int16_t token = 1; token <= kLastToken; ++token)
            rec_pascal_string_direct(channel, token, PStr("some payload"));
    });
    // The fixed seed gives the same damage in every run, so a failure can be repeated.
    std::minstd_rand random{1};
    // The bytes are passed by value, so each round damages a fresh copy. Up to eight bytes are
    // changed, then the end is cut off at a random place, possibly down to nothing.
    const auto damage = [&random](auto bytes) {
        for (int i = 0; i < 8; ++i)
            bytes[random() % bytes.size()] = static_cast<char>(random());
        bytes.resize(random() % bytes.size());
        return bytes;
    };
    const ResUpdateScope notOnDisk;
    FILE* nowhere = std::fopen("/dev/null", "w");
    for (int i = 0; i < 300; ++i) {
        // Reading ends at the first error, so the text starts at a line near the middle of what is
        // left; otherwise only the first lines would ever be tried. If no line end is found, npos
        // + 1 is 0 and the whole text is used.
        const std::string broken = damage(text);
        import_session(
            Put("broken.txt", std::string_view(broken).substr(broken.rfind('\n', broken.size() / 2) + 1)).c_str(),
            PStr("Broken"));
        const int16_t id = Store(damage(session));
        // What is written doesn't matter, only that reading stays within bounds. The list is
        // walked without a callback for the same reason, and the session is deleted so that the
        // rounds don't pile up in the file.
        session_to_text_file(*Open(id), nowhere);
        for_all_script_list_elements(id, nullptr, 1);
        delete_session(PStr("Script"));
    }
    std::fclose(nowhere);
}
