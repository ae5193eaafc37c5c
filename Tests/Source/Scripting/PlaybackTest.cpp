/*
 * Strokes, colours and other actions are recorded into a script by Record, replayed by Play, and
 * the result compared with what was there before, as pixels, colours or bytes. The painting goes
 * through the same drawing calls a painter's would, and playback works on global state: global_pbs
 * points to the innermost open script, and the fixture's doc to the canvas in use. A test that
 * compares pixels therefore opens a second canvas between recording and playing. Other tests write
 * tokens straight into a channel, or call the mapping and selection functions without a script.
 */
#include "Source/Scripting/Playback.h"
#include "Platform/Basics/Rounding.h"
#include "Platform/Basics/Text.h"
#include "Source/CanvasOps/UndoCommands.h"
#include "Source/Colour/ColourState.h"
#include "Source/Colour/ColourTokens.h"
#include "Source/Dialogs/Alerts.h"
#include "Source/Document/Undo/UndoPool.h"
#include "Source/Document/Undo/UndoStep.h"
#include "Source/DocumentView/WindowLifeCycle.h"
#include "Source/Scripting/Ownership.h"
#include "Source/Scripting/RecordedDocuments.h"
#include "Source/Scripting/RecordingSessions.h"
#include "Source/Scripting/ScriptStore.h"
#include "Source/Scripting/SessionChannel.h"
#include "Source/Scripting/Vocabulary.h"
#include "Source/strokes/StrokeDriver.h"
#include "Tests/Source/Document/Support.h"
#include "Tests/Source/strokes/PaintingBrush.h"

#include <cmath>
#include <filesystem>
#include <fstream>
#include <functional>

namespace {

using Channel = std::unique_ptr<session_channel>;

// Some tests leave a playback open or swap the canvas, so the destructor stops whatever still runs
// before the session file is taken away and alerts are turned on again.
class Playback : public DocumentTest {
protected:
    static void SetUpTestSuite() { StartBrushes(); }
    Playback() {
        Build();
        NoAlerts = true;
        SetSessionRsrcid(CurResFile());
        initialize_scripts();
        doc = Open(240, 480);
    }
    ~Playback() override {
        playback_stop(true);
        clear_drawing_buffer();
        SetSessionRsrcid(-1);
        NoAlerts = false;
    }

    // The work runs between opening and closing the session, so whatever it records lands in this
    // script, after the entry made by rec_start_rnd. The name is given only after token_end, so a
    // script that plays itself by name can't be found under that name while it is being recorded.
    // The result is the id of the first chunk, which is what playback_init takes.
    static int16_t Record(const std::function<void()>& work, const char* name = "Script") {
        const Channel channel(start_recording_session(false));
        rec_start_rnd();
        work();
        token_end(channel.get());
        name_session(*channel, PStr(name), true);
        return channel->first_chunk_id;
    }
    // Steps until the script ends; how many playbacks were open at most.
    static int Play(int16_t id) {
        EXPECT_TRUE(playback_init(id, kScriptSession));
        int most = 0;
        do {
            int open = 0;
            // A step may open a nested script or finish one, so global_pbs is read anew in every
            // round and the chain counted before each step. The first count comes before any step,
            // so a script that opens no other gives 1.
            for (const playback_state* at = global_pbs; at; at = at->previous)
                ++open;
            most = std::max(most, open);
        } while (playback_step(global_pbs, false));
        playback_stop(true);
        return most;
    }

    // The first point is taken without a test, so the list must not be empty. A single point skips
    // the loop and makes a stroke of just a start and an end.
    static void Draw(std::vector<BrushSavePnt> points) {
        draw_first_point(&points[0]);
        for (size_t i = 1; i < points.size(); ++i)
            draw_next_point(&points[i]);
        draw_end();
    }
    // Rows are stored one after another from the top, so the pixel at x, y is element y * width +
    // x. The dimensions are those of whatever canvas doc points to now.
    std::vector<uint32_t> Pixels() const {
        std::vector<uint32_t> pixels(size_t(doc->width) * doc->height);
        for (int y = 0; y < doc->height; ++y)
            doc->color_plane->pb_get(y, 0, doc->width, &pixels[size_t(y) * doc->width]);
        return pixels;
    }

    // As a member it is built before the constructor's body, which asks for CurResFile, and is
    // destroyed only after the destructor's body has run.
    const TestResources scripts;
    canvas* doc = nullptr;
};

// The points run around an ellipse centred at (200, 120), starting at x 290, y 120. With 65 points
// the last angle is 64 * 0.2 = 12.8, a little over two turns, so the stroke crosses its own paint.
std::vector<BrushSavePnt> Curve(int count) {
    std::vector<BrushSavePnt> points;
    for (int i = 0; i < count; ++i) {
        const double turn = i * 0.2;
        // Pressure climbs by 2311 per point and wraps, staying within 0 to 65536: point 28 has
        // 64708, and point 29 has 67019 - 65537 = 1482. The sudden drops make the replay depend on
        // every single point.
        points.push_back({.x = Truncate((200 + 90 * std::cos(turn)) * kFixedOne),
                          .y = Truncate((120 + 70 * std::sin(turn)) * kFixedOne),
                          .time = i * 2,
                          .pressure = i * 2311 % 65537,
                          .tilt = i * 100,
                          .wheel = kFixedOne});
    }
    return points;
}

} // namespace

TEST_F(Playback, PaintsTheSamePixelsAgain) {
    const int16_t id = Record([&] {
        set_fg_bg_colors(0xE01D2D, 0xFFFFFF);
        Draw(Curve(65));
        set_fg_bg_colors(0x2040C0, 0xFFFFFF);
        Draw({{.x = 300 << 16, .y = 50 << 16, .pressure = kFixedOne},
              {.x = 20 << 16, .y = 200 << 16, .pressure = 0x8000}});
        // This stroke of one point is taken back at once. The replay has to carry out the undo as
        // well, or the point would remain on the second canvas.
        Draw(Curve(1));
        undo(false);
    });
    const std::vector<uint32_t> painted = Pixels();
    // Without this check two blank canvases would also count as equal. The mask drops the top
    // byte, which isn't part of the colour compared here.
    EXPECT_GT(std::ranges::count(painted, 0xE01D2Du, [](uint32_t p) { return p & 0xFFFFFF; }), 1000);
    doc = Open(240, 480);
    // Neither recorded stroke used black, so the pixels can only match if playback brings the
    // colours along. They must not outlast it either, unlike the colour change recorded in
    // SkipsWhatCantBeDone, which stays.
    set_fg_bg_colors(0, 0);
    Play(id);
    EXPECT_TRUE(Pixels() == painted);
    EXPECT_EQ(fore_rgb_color, 0u); // the painter has his own back
}

// The selection's token is too long to be stored, so the script has undo, redo and undo but not
// the step they belong to. In the recording they moved only the selection, and the stroke stayed.
// In the replay the stroke is the only step there is, and an undo that took it back would leave
// the canvas blank.
TEST_F(Playback, TakesNoOtherStepBackForOneThatWasTooLong) {
    const int16_t id = Record([&] {
        Draw(Curve(65));
        // A failing assertion here leaves only the lambda; Record still closes and names the
        // session, and the test goes on.
        ASSERT_TRUE(init_other_undo(doc, kUndoRecords, token_frisket_selection, false));
        done_with_undo();
        const token_header longest{token_frisket_selection, 0, kLongestToken};
        token_put(&longest, kTokenHeaderSize, kItemHeader);
        undo(false);
        redo();
        undo(false);
    });
    const std::vector<uint32_t> painted = Pixels();
    doc = Open(240, 480);
    Play(id);
    EXPECT_TRUE(Pixels() == painted);
}

TEST_F(Playback, PaintsWhatATextSays) {
    const std::string path = std::filesystem::temp_directory_path() / "umbrane-script.txt";
    // The stream is a temporary, so the file is closed and complete at the end of this statement,
    // before it is imported.
    std::ofstream(path) << "color red 224 green 29 blue 45\n"
                           "stroke_start\n"
                           "pnt x 100 y 50 time 0\n"
                           "pnt x 200 y 50 time 10 prs 1.7\n"
                           "stroke_end\n";
    // Import stores the script as a session, which is why the file can be removed before playing
    // and the script is then looked up by name.
    ASSERT_TRUE(import_session(path.c_str(), PStr("Line")));
    std::filesystem::remove(path);
    Play(find_session(PStr("Line")));
    // GetPixel takes the row first, so this walks along y 50 from one point to the other. The
    // expected colour is the text's own: 224, 29 and 45 are 0xE0, 0x1D and 0x2D. It must be
    // reached although the second point asks for a pressure of 1.7, more than full.
    for (int x = 100; x <= 200; x += 10)
        EXPECT_EQ(doc->color_plane->GetPixel(50, x) & 0xFFFFFF, 0xE01D2Du) << x;
}

TEST_F(Playback, ReadsOldStrokes) {
    // A point of 24 bytes, then a step of (2.0, 0) with full pressure.
    const std::vector<uint8_t> stroke{0,   1, 0, 0, 0,  0, 0, 8, 0,    53,   0, 0, 0, 0, 0, 40, 0, 2, 0,
                                      100, 0, 0, 0, 50, 0, 0, 0, 0,    0,    9, 0, 1, 0, 0, 0,  0, 0, 0,
                                      0,   0, 0, 0, 2,  0, 0, 0, 0xFF, 0xFF, 0, 3, 0, 0, 0, 0,  0, 8};
    const Channel old(token_start(kResourceSession, kScriptSession));
    // The bytes are put in place directly, so the session holds the old form, which the recording
    // functions would not write.
    old->data = stroke;
    token_end(old.get());
    const Channel renewed(token_start(kResourceSession, kScriptSession));
    // While the old script plays, this second channel receives what playback records, so its data
    // shows the stroke as it is written today. It is opened only after the old one has ended.
    renewed->flags |= session_channel::kReceivesAll;
    recorded_document = doc;
    Play(old->first_chunk_id);
    const std::vector<uint8_t> expected{0, 1,  0, 0, 0, 0, 0, 8, 1, 0x4F, 0,    0,    0, 0, 0, 48, 0, 2, 0, 100, 0, 0,
                                        0, 50, 0, 0, 0, 0, 0, 9, 0, 1,    0,    0,    0, 0, 0, 0,  0, 0, 0, 0,   0, 1,
                                        0, 0,  0, 0, 0, 0, 2, 0, 0, 0,    0xFF, 0xFF, 0, 3, 0, 0,  0, 0, 0, 8};
    EXPECT_EQ(renewed->data, expected);
}

// Each session starts with a proper stroke and continues with twelve tokens of random kind, flags
// and payload. The lengths in the headers are right, so reading gets past each header and the
// handlers meet the nonsense. Apart from playback_init succeeding, nothing is expected but that
// playing comes to an end.
TEST_F(Playback, SurvivesDamagedStrokes) {
    constexpr int16_t kTokens[] = {token_stroke_start,
                                   token_point,
                                   token_stroke_multipoint,
                                   token_point_9,
                                   token_stroke_multipoint_9,
                                   token_stroke_multipoint_6,
                                   token_stroke_end,
                                   token_color_change,
                                   token_playback_reference,
                                   token_start_rnd,
                                   token_script_version_number,
                                   token_undo};
    const ResUpdateScope notOnDisk;
    for (int i = 0; i < 300; ++i) {
        const Channel session(token_start(kResourceSession, kScriptSession));
        rec_token_direct(session.get(), token_stroke_start);
        for (int j = 0; j < 12; ++j) {
            const int16_t token = kTokens[random() % std::size(kTokens)];
            std::string payload(2 * (random() % 25), '\0');
            for (char& byte : payload)
                byte = static_cast<char>(random() >> 8);
            // Numbers are stored with the high byte first, so clearing the first byte keeps a
            // leading count below 256: 0x7A05 would be 31237, 0x0005 is 5. Half of the longer
            // payloads stay as they are, for absurd counts.
            if (payload.size() > 2 && random() % 2) payload[0] = 0; // a likely number of points
            const auto size = static_cast<int32_t>(payload.size());
            const token_header header{token, static_cast<uint16_t>(random() % 64), kTokenHeaderSize + size};
            token_put_inner(session.get(), &header, kTokenHeaderSize, kItemHeader);
            token_put_inner(session.get(), payload.data(), size, kItemBytes);
        }
        token_end(session.get());
        Play(session->first_chunk_id);
        delete_last_recording(session.get());
    }
}

TEST_F(Playback, MapsPlacesToTheSelection) {
    playback_state state;
    state.scale_x = 2 * kFixedOne;
    state.scale_y = kFixedOne / 2;
    state.target_x = 10 * kFixedOne;
    state.target_y = 20 * kFixedOne;
    // A Point holds the vertical value first. So 50 becomes 50 * 0.5 + 20 = 45 down and 50 * 2 +
    // 10 = 110 across.
    Point place{50, 50};
    xform_pnt(&state, &place);
    EXPECT_EQ(place, (Point{45, 110}));
    // This would map to -30 and -190; places are held at 0 instead.
    place = {-100, -100};
    xform_pnt(&state, &place);
    EXPECT_EQ(place, (Point{0, 0}));
    // A distance is scaled but not moved by the target: -3 * 0.5 = -1.5, which rounds to -1.
    int16_t distance = -3;
    xform_delta_y(&state, &distance);
    EXPECT_EQ(distance, -1); // halves go up
    // Here the horizontal value comes first: 0.5 * 2 + 10 = 11. The huge second value only has to
    // be survived; its result isn't checked.
    double exact[] = {0.5, 1e9};
    xform_double_pnt(&state, exact);
    EXPECT_EQ(exact[0], 11);
}

TEST_F(Playback, SkipsWhatCantBeDone) {
    const int16_t id = Record([] {
        rec_token(token_drop);     // needs a layer
        rec_token(token_undo);     // needs something to undo
        rec_color_change(true, 7); // goes on
    });
    set_fg_bg_colors(0, 0);
    Play(id);
    EXPECT_EQ(fore_rgb_color, 7u);

    // Without a document nothing goes on, and the caller learns of it.
    Close();
    // The script can still be opened without a canvas; the failure shows in the result of
    // playback_stop, which must also leave no playback behind.
    ASSERT_TRUE(playback_init(id, kScriptSession));
    while (playback_step(global_pbs, false)) {
    }
    EXPECT_FALSE(playback_stop(false));
    EXPECT_EQ(global_pbs, nullptr);
}

TEST_F(Playback, NestsTwelveDeep) {
    // The script calls itself, so only the limit on nesting ends it. Twelve counts the outermost
    // playback too: a thirteenth isn't opened, and all twelve run to their end.
    const int16_t id = Record([] { rec_pascal_string(token_playback, PStr("Again")); }, "Again");
    EXPECT_EQ(Play(id), 12);
    // "Inner" doesn't exist yet when this is recorded, so the name must be looked up during
    // playback. The background colour follows the nested call and proves that the outer script
    // goes on after it.
    const int16_t outer = Record([] {
        rec_pascal_string(token_playback, PStr("Inner"));
        rec_color_change(false, 8);
    });
    Record([] { rec_color_change(true, 9); }, "Inner");
    EXPECT_EQ(Play(outer), 2);
    EXPECT_TRUE(fore_rgb_color == 9 && back_rgb_color == 8);
}

TEST_F(Playback, TakesNoLayerForItsOwnThatThePainterHasMadeInItsPlace) {
    // The playback stays open for the whole test, since layers are told apart only between a
    // script and the painter; the fixture's destructor stops it.
    ASSERT_TRUE(playback_init(Record([] {}), kScriptSession));
    buffers = {doc};
    layer* own = AddLayer({0, 0, 30, 60}, 0);
    hand_over_to_painter();
    remqueue(own);
    // Number, size and position of the layers are the same as at the hand-over, so comparing any
    // of these would take this layer for the script's own.
    const layer* his = AddLayer({0, 0, 30, 60}, 0); // and no step of undo tells any more how it came
    take_over_from_painter(false);
    EXPECT_TRUE(counts_in_script(own));
    EXPECT_FALSE(counts_in_script(his));
    // Once taken out of the canvas's list the layer no longer goes away with the canvas, so it is
    // disposed of here, after the last check that uses it. The buffers are emptied so that the
    // global list doesn't keep a pointer to this canvas.
    dispose_cruiser(own);
    buffers.clear();
}

TEST_F(Playback, FindsLayersByTheirPath) {
    layer* bottom = AddLayer({0, 0, 50, 50}, 1);
    cruiser_group* group = make_empty_cruiser_group();
    insqueue(doc->children.prev, group);
    layer* inner = AddLayer({0, 0, 50, 50}, 2, group);
    layer* top = AddLayer({0, 0, 50, 50}, 3);
    // Numbers count from the top, starting at 1: top is 1, the group 2, bottom 3, and 0 means the
    // bottom one. A slash leads into a group, so "/2/1" is inner, while "/1/1" fails because top
    // is no group.
    const struct {
        const char* path;
        bool found;
        std::vector<cruiser*> selected;
    } cases[] = {
        {"/1,3", true, {top, bottom}},
        {"/2/1", true, {inner}},
        {"/0", true, {bottom}},
        {"", true, {}},
        {"2", false, {}},
        {"/x", false, {}},
        {"/9", false, {}},
        {"/1/1", false, {}},
    };
    // The cases run in turn on one canvas, so the empty path has to clear what "/0" selected. The
    // current layer is the first one the path names, for "/1,3" the top one.
    for (const auto& [path, found, selected] : cases) {
        EXPECT_EQ(set_float_path(PStr(path)), found) << path;
        for (cruiser* item : std::initializer_list<cruiser*>{bottom, group, inner, top})
            EXPECT_EQ(item->selected, std::ranges::count(selected, item) == 1) << path;
        EXPECT_EQ(doc->current_layer, selected.empty() ? nullptr : selected[0]) << path;
    }
}
