/*
 * Checks that pen and mouse input played on an in-memory desktop comes back from the tablet as
 * scaled packets, stroke by stroke. The press is first taken from the event queue; its time and
 * place go to SyncOSMouseDown, which must accept them before ReadScaledPacket is asked for the
 * samples of that stroke. Changes of the pen's end and hovering are read through calls of their
 * own. The last test covers the conversion of tilt and needs no desktop.
 */
#include "Source/Tablet/Tablet.h"
#include "Tests/Platform/MemoryDesktop.h"

namespace {

class Tablet : public MemoryDesktop {
protected:
    // The pen leaves while the desktop can still play input, so no pen stays near after the test.
    void TearDown() override {
        HostInput away;
        away.kind = Kind::penLeave;
        away.pen = HostPen{};
        Desktop().Play(away);
        MemoryDesktop::TearDown();
    }
    static void Pen(Kind kind, double x, double pressure, HostPen::End end = HostPen::End::pen) {
        HostInput input = Pointer(kind, x, 50);
        // The id depends on the end, so the tip and the eraser appear as two tools with different
        // serial numbers.
        input.pen = HostPen{.end = end, .id = 40 + uint64_t(end), .capabilities = 0x400, .pressure = pressure};
        Desktop().Play(input);
    }
    // The press or release, as the main loop hands it out.
    static EventRecord HandedOut(EventKind what) {
        EventRecord event;
        // Events of other kinds are taken from the queue and dropped. If the queue runs dry first,
        // the caller gets whatever the last call left in the event.
        while (WaitNextEvent(everyEvent, &event, 0, nullptr))
            if (event.what == what) break;
        return event;
    }
    static EventRecord Press() { return HandedOut(mouseDown); }

    // The next sample that is not the last one again.
    TQzScaledTabletPacket Next() {
        const TQzScaledTabletPacket before = last;
        // A sample counts as new when x or the button differs; a change of pressure alone is
        // passed over. The bound keeps a lost sample from hanging the test: the old one is
        // returned and the caller's expectations fail.
        for (int i = 0; i < 100000 && last.x == before.x && last.button_down == before.button_down; ++i)
            last = tablet.ReadScaledPacket();
        return last;
    }

    TQzTablet tablet;
    TQzScaledTabletPacket last;
};

} // namespace

TEST_F(Tablet, HandsOutAStrokeFromItsPressToItsRelease) {
    Pen(Kind::pointerDown, 10.25, 0.25);
    const EventRecord press = Press();
    // A press one pixel off is refused, and the refusal must not use up the real press, which the
    // next line still has to match.
    EXPECT_FALSE(tablet.SyncOSMouseDown(press.when, press.where.h + 1, press.where.v));
    ASSERT_TRUE(tablet.SyncOSMouseDown(press.when, press.where.h, press.where.v));
    Pen(Kind::pointerMove, 20.5, 0.5);
    Pen(Kind::pointerMove, 30.75, 1);
    Pen(Kind::pointerUp, 30.75, 0);

    const double places[] = {10.25, 20.5, 30.75}, pressures[] = {0.25, 0.5, 1};
    for (int i = 0; i < 3; ++i) {
        const TQzScaledTabletPacket sample = Next();
        EXPECT_TRUE(sample.button_down);
        EXPECT_DOUBLE_EQ(sample.x, places[i]);
        EXPECT_NEAR(sample.pressure, pressures[i], 0.001);
    }
    // The release has the same x as the last move, 30.75, so only the button sets it apart.
    EXPECT_FALSE(Next().button_down);
}

// A quick hand on a busy machine: all of it has happened before the first stroke is read.
TEST_F(Tablet, LeavesTheNextStrokeAlone) {
    for (const double start : {10, 110}) {
        Play(Kind::pointerDown, start, 50);
        Play(Kind::pointerMove, start + 10, 50);
        Play(Kind::pointerUp, start + 20, 50);
    }
    for (const double start : {10, 110}) {
        const EventRecord press = Press();
        ASSERT_TRUE(tablet.SyncOSMouseDown(press.when, press.where.h, press.where.v));
        HandedOut(mouseUp); // the main loop is ahead of the reader
        std::vector<double> places;
        // Stops at the first sample with the button up, so the release at start + 20 is not among
        // the places. The limit of nine ends the loop if the strokes run together or the release
        // never comes.
        while ((last = tablet.ReadScaledPacket()).button_down && places.size() < 9)
            places.push_back(last.x);
        EXPECT_EQ(places, (std::vector{start, start + 10}));
    }
}

TEST_F(Tablet, RepeatsTheLastSampleWhileThePenRests) {
    Play(Kind::pointerDown, 10, 50);
    const EventRecord press = Press();
    ASSERT_TRUE(tablet.SyncOSMouseDown(press.when, press.where.h, press.where.v));
    for (int i = 0; i < 3; ++i) {
        // Read directly, since Next would skip the very repeats that are looked for here.
        last = tablet.ReadScaledPacket();
        EXPECT_TRUE(last.button_down);
        EXPECT_EQ(last.x, 10);
        EXPECT_EQ(last.pressure, 1) << "a mouse presses fully";
    }
    Play(Kind::pointerUp, 10, 50);
    EXPECT_FALSE(Next().button_down);
}

TEST_F(Tablet, TellsWhichEndOfThePenComesNear) {
    Pen(Kind::pointerMove, 10, 0);
    Pen(Kind::pointerMove, 11, 0, HostPen::End::eraser);
    Settle();
    ASSERT_TRUE(tablet.HasNewProximityEvent());
    // Declarators are initialised from left to right, so the first call fetches the older change,
    // the tip, and the second the eraser.
    const TQzTabletEventData tip = tablet.ProximityChangeHook(), eraser = tablet.ProximityChangeHook();
    EXPECT_EQ(tip.cursor_type, CursorType::Pen);
    EXPECT_EQ(eraser.cursor_type, CursorType::Eraser);
    EXPECT_NE(tip.serial_number, eraser.serial_number);
    EXPECT_FALSE(tablet.HasNewProximityEvent());
    TQzScaledTabletPacket hover;
    ASSERT_TRUE(tablet.ReadScaledHoverPacket(hover));
    EXPECT_TRUE(hover.eraser);
    PlayKey("", 0x38, shiftKey);
    Settle();
    tablet.ReadScaledHoverPacket(hover);
    EXPECT_TRUE(hover.eraser) << "a modifier key takes no pen away";
}

TEST(PenTilt, TurnsIntoAltitudeAndBearing) {
    // Altitude depends on how far the pen leans and not on the direction: 63 along either axis
    // gives 153/256. Bearing is a fraction of a turn that starts at positive x, reaches about a
    // quarter at positive y, a half at negative x and three quarters at negative y.
    const struct {
        int x, y;
        double altitude, bearing;
    } cases[] = {{0, 0, 0, 0},
                 {7, 0, 17 / 256.0, 0},
                 {0, 63, 153 / 256.0, 63 / 256.0},
                 {-63, 0, 153 / 256.0, 127 / 256.0},
                 {0, -63, 153 / 256.0, 191 / 256.0}};
    for (const auto& c : cases) {
        const PenLean lean = LeanOfTilt(c.x, c.y);
        EXPECT_NEAR(lean.altitude, c.altitude, 0.005) << c.x << ' ' << c.y;
        EXPECT_NEAR(lean.bearing, c.bearing, 0.005) << c.x << ' ' << c.y;
    }
    // Just before a whole turn the bearing does not fall back to the middle.
    EXPECT_GT(LeanOfTilt(63, -3).bearing, 0.95);
}
