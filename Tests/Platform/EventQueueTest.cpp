/*
 * Plays presses, moves, pen samples and keys, and checks what the program gets from the event
 * queue, from handlers and from calls that poll the pointer. Settle empties the queue and returns
 * what was left in it, so tests use it both to clear the way and to see the remainder. A rule
 * behind many of the tests is that the pointer, button and keys are reported as they were at the
 * event the program has reached, not as the newest input has them.
 */
#include "Platform/Events/EventQueue.h"

#include "Platform/Basics/Time.h"
#include "Tests/Platform/MemoryDesktop.h"

namespace {

class EventQueueTest : public MemoryDesktop {};

TEST_F(EventQueueTest, PeeksTakesByKindAndKeepsTheOrderOfTheRest) {
    Play(Kind::pointerDown, 10, 20, shiftKey);
    PlayKey("a", 0);
    Play(Kind::pointerUp, 11, 21);

    EventRecord event;
    // The key may not have arrived at the first look, so a second one follows a tick later.
    // EventAvail leaves the event queued; GetNextEvent then takes it, which is why the try after
    // that finds none.
    ASSERT_TRUE(EventAvail(keyDownMask, &event) || (Delay(1, nullptr), EventAvail(keyDownMask, &event)));
    EXPECT_EQ(event.message, uint32_t{'a'});
    ASSERT_TRUE(GetNextEvent(keyDownMask, &event));
    EXPECT_FALSE(GetNextEvent(keyDownMask, &event));

    const std::vector<EventRecord> rest = Settle();
    ASSERT_EQ(rest.size(), 2u);
    EXPECT_EQ(rest[0].what, mouseDown);
    EXPECT_EQ(rest[0].where, (Point{20, 10}));
    EXPECT_EQ(rest[0].modifiers, shiftKey);
    EXPECT_EQ(rest[1].what, mouseUp);
}

TEST_F(EventQueueTest, NullEventsComeAtTheAskedRate) {
    const uint32_t start = TickCount();
    EventRecord event;
    for (int i = 0; i < 10; ++i)
        EXPECT_FALSE(WaitNextEvent(everyEvent, &event, 6, nullptr));
    EXPECT_EQ(event.what, nullEvent);
    // Ten empty waits of 6 ticks each add up to 60, give or take one tick.
    EXPECT_NEAR(TickCount() - start, 60, 1);
}

TEST_F(EventQueueTest, HandlersSeeAPressBeforeTheProgramWithTheSameTimeAndPlace) {
    struct Seen {
        uint32_t ticks = 0;
        Point where;
    } seen;
    const EventTypeSpec press{kEventClassMouse, kEventMouseDown};
    // Turns the event's seconds into ticks, 60 to the second, rounded to the nearest, for
    // comparison with the record's when. Answering eventNotHandledErr lets the press go on to the
    // program.
    const auto note = [](EventHandlerCallRef, EventRef event, void* data) -> OSStatus {
        *static_cast<Seen*>(data) = {static_cast<uint32_t>(GetEventTime(event) * 60 + 0.5),
                                     EventParameter<Point>(event, kEventParamMouseLocation, typeQDPoint)};
        return eventNotHandledErr;
    };
    EventHandlerRef handler = nullptr;
    InstallApplicationEventHandler(note, 1, &press, &seen, &handler);
    for (int i = 0; i < 50; ++i) {
        HostInput input = Pointer(Kind::pointerDown, 100 + i, 50);
        // A tick is about 0.0167 seconds, so steps of 0.00371 put the presses at different points
        // within a tick, where handler and record could round apart. The last ones are stamped up
        // to 0.18 seconds ahead, yet when must not be later than TickCount on delivery.
        input.time = SecondsSinceStart() + i * 0.00371;
        Desktop().Play(input);
        EventRecord event;
        ASSERT_TRUE(WaitNextEvent(mDownMask, &event, 60, nullptr));
        EXPECT_EQ(event.when, seen.ticks);
        EXPECT_EQ(event.where, seen.where);
        EXPECT_LE(event.when, TickCount());
        Play(Kind::pointerUp, 100, 50);
        Settle();
    }
    // The handler writes to seen, a local, so it has to go before the test returns.
    RemoveEventHandler(handler);
}

TEST_F(EventQueueTest, CancelIsFoundDuringLongWorkAndUsedUp) {
    EXPECT_FALSE(CheckEventQueueForUserCancel());
    PlayKey("x", 7);
    PlayKey("\x1B", 0x35);
    bool cancelled = false;
    // Plays the part of long work that keeps asking. The bound turns a cancel that is never found
    // into a failure instead of a hang.
    for (int i = 0; i < 2000 && !cancelled; ++i)
        cancelled = CheckEventQueueForUserCancel();
    EXPECT_TRUE(cancelled);
    EXPECT_FALSE(CheckEventQueueForUserCancel());
    const std::vector<EventRecord> rest = Settle();
    ASSERT_EQ(rest.size(), 1u);
    // The x typed before the Escape stays queued. Its message also carries the key code, 7, so the
    // mask picks out the character.
    EXPECT_EQ(rest[0].message & charCodeMask, uint32_t{'x'});
}

TEST_F(EventQueueTest, EveryPenSampleArrivesWithItsOwnDataAndMouseMovesAreMerged) {
    struct Sample {
        float x;
        uint16_t pressure;
    };
    std::vector<Sample> samples;
    int moves = 0;
    // The handler is a lambda without captures, so it reaches the test's locals through these
    // static pointers, which are set anew in each run.
    static std::vector<Sample>* penSamples;
    static int* mouseMoves;
    penSamples = &samples;
    mouseMoves = &moves;
    const EventTypeSpec types[] = {{kEventClassMouse, kEventMouseMoved}};
    const auto note = [](EventHandlerCallRef, EventRef event, void*) -> OSStatus {
        struct {
            float x, y;
        } place = {};
        GetEventParameter(event, kEventParamMouseLocation, typeHIPoint, nullptr, sizeof place, nullptr, &place);
        TabletPointRec point;
        // Only the pen samples carry a tablet record, so a failed fetch marks a plain mouse move.
        if (GetEventParameter(event, kEventParamTabletPointRec, typeTabletPointRec, nullptr, sizeof point, nullptr,
                              &point) == noErr)
            penSamples->push_back({place.x, point.pressure});
        else
            ++*mouseMoves;
        return eventNotHandledErr;
    };
    EventHandlerRef handler = nullptr;
    InstallApplicationEventHandler(note, 1, types, nullptr, &handler);
    for (int i = 0; i < 20; ++i) {
        HostInput input = Pointer(Kind::pointerMove, 100.25 + i, 50);
        input.pen = HostPen{.id = 5, .pressure = i / 20.0};
        Desktop().Play(input);
    }
    Settle();
    for (int i = 0; i < 20; ++i)
        Play(Kind::pointerMove, 200 + i, 50);
    Settle();
    RemoveEventHandler(handler);
    ASSERT_EQ(samples.size(), 20u);
    EXPECT_FLOAT_EQ(samples[7].x, 107.25F);
    // Sample 10 was played with 10 / 20.0 = 0.5, which is 32768 on the 16-bit scale.
    EXPECT_EQ(samples[10].pressure, 32768);
    EXPECT_EQ(moves, 1);
}

TEST_F(EventQueueTest, ADragFollowsThePointerAndEndsWithItsRelease) {
    const WindowRef window = MakeWindow({100, 100, 300, 300});
    Play(Kind::pointerDown, 150, 150);
    Settle();
    PlayInTurn({Pointer(Kind::pointerMove, 160, 170), Pointer(Kind::pointerMove, 400, 500),
                Pointer(Kind::pointerUp, 400, 500)});
    std::vector<Point> places;
    Point where;
    MouseTrackingResult result = 0;
    while (TrackMouseLocation(GetWindowPort(window), &where, &result) == noErr && result != kMouseTrackingMouseUp)
        places.push_back(where);
    // Places are local to the window, whose corner is at 100, 100, with the vertical part first: x
    // 160, y 170 becomes {70, 60}. The second lies outside the window and is still reported.
    EXPECT_EQ(places, (std::vector<Point>{{70, 60}, {400, 300}}));
    EXPECT_TRUE(Settle().empty()) << "the release belongs to the drag";
}

TEST_F(EventQueueTest, APressIsFollowedWhileTheReleaseOfAnEarlierOneWaits) {
    EventRecord event;
    // Asking for presses only passes over the first release, which still waits when the second
    // press is taken. The pointer must then be at 50, 50 and not back at 10, 10 with that release.
    for (const int place : {10, 50}) {
        Play(Kind::pointerDown, place, place);
        Play(Kind::pointerUp, place, place);
        ASSERT_TRUE(WaitNextEvent(mDownMask, &event, 60, nullptr));
    }
    Point where;
    GetGlobalMouse(&where); // once for the press itself
    GetGlobalMouse(&where);
    EXPECT_EQ(where, (Point{50, 50}));
}

// A message that another program shows takes the focus, not the pointer.
TEST_F(EventQueueTest, ADragGoesOnWithoutTheFocus) {
    Play(Kind::pointerDown, 150, 150);
    Settle();
    HostInput away;
    away.kind = Kind::deactivate;
    PlayInTurn({away, Pointer(Kind::pointerMove, 170, 150), Pointer(Kind::pointerUp, 190, 150)});
    Point where;
    std::vector<int> places;
    // The place is stored after each call, the one that reports the release included, so 190 is in
    // the list.
    for (MouseTrackingResult result = 0; result != kMouseTrackingMouseUp; places.push_back(where.h))
        ASSERT_EQ(TrackMouseLocation(nullptr, &where, &result), noErr);
    EXPECT_EQ(places, (std::vector{170, 190}));
}

TEST_F(EventQueueTest, LoopsThatOnlyPollSeeTheRelease) {
    Play(Kind::pointerDown, 150, 150);
    Settle();
    PlayInTurn({Pointer(Kind::pointerMove, 170, 150), Pointer(Kind::pointerUp, 170, 150)});
    Point where;
    int polls = 0;
    while (StillDown() && ++polls < 100000)
        GetGlobalMouse(&where);
    EXPECT_LT(polls, 100000);
    EXPECT_EQ(where.h, 170);
}

// A busy program comes to all of it late: two drags, and the pointer has gone on. Whichever way a drag is followed, it
// has its own places.
TEST_F(EventQueueTest, ALateDragGoesWhereItWent) {
    const auto poll = [](std::vector<Point>& places) {
        for (Point where; StillDown();)
            GetMouse(&where), places.push_back(where);
    };
    const auto pollFirst = [](std::vector<Point>& places) {
        do {
            Point where;
            GetMouse(&where), places.push_back(where);
        } while (StillDown());
    };
    const auto track = [](std::vector<Point>& places) {
        Point where;
        for (MouseTrackingResult result = 0; result != kMouseTrackingMouseUp; places.push_back(where))
            ASSERT_EQ(TrackMouseLocation(nullptr, &where, &result), noErr);
    };
    // The second wait answers false because the button is up by then, so the last place is that of
    // the release.
    const auto waitForMove = [](std::vector<Point>& places) {
        Point where;
        GetGlobalMouse(&where), places.push_back(where);
        EXPECT_TRUE(WaitMouseMoved(where));
        GetGlobalMouse(&where), places.push_back(where);
        EXPECT_FALSE(WaitMouseMoved(where));
    };
    for (const auto& follow :
         std::initializer_list<std::function<void(std::vector<Point>&)>>{poll, pollFirst, track, waitForMove}) {
        for (const double start : {100, 300}) {
            Play(Kind::pointerDown, start, 50, shiftKey);
            Play(Kind::pointerMove, start + 40, 60, shiftKey);
            Play(Kind::pointerUp, start + 80, 70, shiftKey);
            Play(Kind::pointerMove, 500, 500);
        }
        for (const int16_t start : {100, 300}) {
            EventRecord event;
            // Throws away anything left of the earlier drag, such as its move to 500, 500, and
            // stops once the next press is taken.
            while (WaitNextEvent(everyEvent, &event, 0, nullptr) && event.what != mouseDown) {
            }
            std::vector<Point> places;
            follow(places);
            ASSERT_FALSE(places.empty());
            for (const Point place : places)
                EXPECT_TRUE(place.h >= start && place.h <= start + 80) << place.h;
            EXPECT_EQ(places.back(), (Point{70, static_cast<int16_t>(start + 80)}));
            // Shift and the button are as they were at the release just reached; the move to 500,
            // 500 comes later and has no Shift.
            EXPECT_EQ(GetCurrentKeyModifiers(), uint32_t{shiftKey});
            EXPECT_FALSE(Button());
        }
        Settle();
    }
}

TEST_F(EventQueueTest, AKeyThatWasHeldAtALatePressCounts) {
    constexpr uint8_t kSpace = 49;
    HostInput space = Key(" ", kSpace);
    Desktop().Play(space);
    Play(Kind::pointerDown, 100, 50);
    space.kind = Kind::keyUp;
    Desktop().Play(space);
    Play(Kind::pointerUp, 180, 70);
    const auto isHeld = [] {
        KeyMap keys;
        GetKeys(keys);
        // The map has one bit for each key code: 49 is bit 1 of byte 6.
        return (keys[kSpace / 8] >> kSpace % 8 & 1) != 0;
    };
    EventRecord event;
    ASSERT_TRUE(GetNextEvent(mDownMask, &event));
    // The space bar is already up again in the input played, but the program has only come to the
    // press, when it was down.
    EXPECT_TRUE(isHeld());
    Settle();
    EXPECT_FALSE(isHeld());
}

TEST_F(EventQueueTest, TellsWhenThePointerLeavesARegion) {
    // The region is the single pixel at 50, 50, as the right and bottom edges lie outside it, so a
    // move to 51 leaves it.
    Region place(Rect{50, 50, 51, 51});
    Play(Kind::pointerMove, 50, 50);
    EventRecord event;
    EXPECT_FALSE(WaitNextEvent(everyEvent, &event, 3, &place));
    Play(Kind::pointerMove, 51, 50);
    ASSERT_TRUE(WaitNextEvent(everyEvent, &event, 3, &place));
    EXPECT_EQ(event.what, osEvt);
    EXPECT_EQ(event.message >> 24, mouseMovedMessage);
    EXPECT_FALSE(WaitNextEvent(everyEvent, &event, 3, &place)) << "a pointer at rest lets idle events through";
    HostInput held = Pointer(Kind::pointerMove, 51, 50);
    held.modifiers = cmdKey;
    Desktop().Play(held);
    EXPECT_TRUE(WaitNextEvent(everyEvent, &event, 3, &place)) << "a modifier key may change what the pointer does";
}

TEST_F(EventQueueTest, ModifierKeysBringThePointersPictureUpToDate) {
    static int moves;
    moves = 0;
    const EventTypeSpec types[] = {{kEventClassMouse, kEventMouseMoved}};
    const auto count = [](EventHandlerCallRef, EventRef event, void*) -> OSStatus {
        uint32_t modifiers = 0;
        GetEventParameter(event, kEventParamKeyModifiers, typeUInt32, nullptr, sizeof modifiers, nullptr, &modifiers);
        // Counts only moves whose modifiers are exactly cmdKey. No pointer input is played here,
        // so the one expected comes from the key.
        moves += modifiers == cmdKey;
        return eventNotHandledErr;
    };
    EventHandlerRef handler = nullptr;
    InstallApplicationEventHandler(count, 1, types, nullptr, &handler);
    HostInput key;
    key.kind = Kind::keyDown;
    key.keyCode = 0x37;
    key.modifiers = cmdKey;
    Desktop().Play(key);
    Settle();
    EXPECT_EQ(moves, 1);
    RemoveEventHandler(handler);
}

TEST_F(EventQueueTest, ControlButtonAsksForWhatTheControlKeyAsksFor) {
    HostInput input = Pointer(Kind::pointerDown, 5, 5);
    input.button = 2;
    Desktop().Play(input);
    const std::vector<EventRecord> events = Settle();
    ASSERT_EQ(events.size(), 1u);
    EXPECT_EQ(events[0].modifiers, controlKey);
    // Releases the button so that the test doesn't end with it held.
    input.kind = Kind::pointerUp;
    Desktop().Play(input);
}

} // namespace
