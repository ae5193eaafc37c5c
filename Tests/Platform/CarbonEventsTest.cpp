/*
 * Checks the order in which handlers on a chain of event targets run, how event parameters are
 * converted, and when event loop timers fire. For the order, one shared handler gets a Step as its
 * data and writes into a static log, which Send empties before it sends one event, so the log is
 * the trace of that event alone. The timer test keeps a string of its own and calls WaitNextEvent
 * to let its timers fire.
 */
#include "Platform/Events/CarbonEvents.h"

#include "Platform/Basics/Time.h"
#include "Tests/Platform/MemoryDesktop.h"

namespace {

class CarbonEventsTest : public MemoryDesktop {
protected:
    static inline std::string log;
    static constexpr EventTypeSpec kType{'test', 1};

    struct Step {
        const char* name;
        OSStatus status;
        bool callsNext = false;
        // Points to the variable, not to the handler itself, so it can be filled in after this
        // step has been installed.
        EventHandlerRef* removes = nullptr;
    };
    static OSStatus Note(EventHandlerCallRef call, EventRef event, void* data) {
        const auto& step = *static_cast<const Step*>(data);
        log += step.name;
        if (step.callsNext) CallNextEventHandler(call, event);
        // Closes the bracket after the next handlers have returned, so all that ran within the
        // call stands between "(" and ")".
        if (step.callsNext) log += ')';
        if (step.removes) RemoveEventHandler(*step.removes);
        return step.status;
    }
    // The handler keeps the address of the step, so the step must live for as long as events may
    // reach the target.
    static EventHandlerRef Install(EventTargetRef target, Step& step) {
        EventHandlerRef handler = nullptr;
        EXPECT_EQ(InstallEventHandler(target, Note, 1, &kType, &step, &handler), noErr);
        return handler;
    }
    static OSStatus Send(EventTargetRef target, uint32_t options = 0) {
        log.clear();
        EventRef event = nullptr;
        CreateEvent(nullptr, kType.eventClass, kType.eventKind, 0, 0, &event);
        const OSStatus status = SendEventToEventTargetWithOptions(event, target, options);
        ReleaseEvent(event);
        return status;
    }
};

TEST_F(CarbonEventsTest, LaterHandlersRunFirstThenTheStandardHandlingThenTheParent) {
    const EventTargetRef parent = NewEventTarget(nullptr), child = NewEventTarget(parent);
    Step first{"a", eventNotHandledErr}, second{"b(", eventNotHandledErr, true}, above{"p", noErr};
    Install(child, first);
    const EventHandlerRef later = Install(child, second);
    Install(parent, above);
    SetStandardHandler(child, [](EventRef) -> OSStatus {
        log += 's';
        return eventNotHandledErr;
    });
    // The handler installed last writes "b(" and calls on: "a" and the standard handling "s"
    // follow, then ")". As nobody has handled the event, the parent adds "p" and its noErr is the
    // result.
    EXPECT_EQ(Send(child), noErr);
    EXPECT_EQ(log, "b(as)p");
    EXPECT_EQ(Send(child, kEventTargetDontPropagate), eventNotHandledErr);
    EXPECT_EQ(log, "b(as)");

    // A handler may take itself and others away while they run.
    EventHandlerRef other = nullptr;
    // This step runs first and removes the "b(" handler before its turn, which leaves c, a, s and
    // p.
    Step third{"c", eventNotHandledErr, false, &other};
    Install(child, third);
    other = later;
    Send(child);
    EXPECT_EQ(log, "casp");
    DisposeEventTarget(child);
    EXPECT_NE(Send(child), noErr);
    DisposeEventTarget(parent);
}

TEST_F(CarbonEventsTest, ParametersComeInTheAskedType) {
    EventRef event = nullptr;
    CreateEvent(nullptr, 'test', 1, 0, 0, &event);
    // A Point has its vertical part first, so {-3, 40} becomes an x of 40.
    SetParameter(event, kEventParamMouseLocation, typeQDPoint, Point{-3, 40});
    SetParameter(event, kEventParamKeyModifiers, typeUInt32, uint32_t{cmdKey});
    struct {
        float x, y;
    } place;
    EXPECT_EQ(GetEventParameter(event, kEventParamMouseLocation, typeHIPoint, nullptr, sizeof place, nullptr, &place),
              noErr);
    EXPECT_EQ(place.x, 40);
    EXPECT_EQ(EventParameter<uint16_t>(event, kEventParamKeyModifiers, typeUInt16), cmdKey);
    EXPECT_EQ(EventParameter<Point>(event, kEventParamWindowMouseLocation, typeQDPoint, {7, 7}), (Point{7, 7}));
    EXPECT_NE(GetEventParameter(event, kEventParamKeyModifiers, typeWindowRef, nullptr, 8, nullptr, nullptr), noErr);
    ReleaseEvent(event);
}

TEST_F(CarbonEventsTest, TimersFireInOrderAndMayRemoveThemselves) {
    static std::string fired;
    fired.clear();
    EventLoopTimerRef once = nullptr, again = nullptr;
    const auto note = [](EventLoopTimerRef timer, void* data) {
        fired += *static_cast<const char*>(data);
        if (fired.size() >= 4) RemoveEventLoopTimer(timer);
    };
    InstallEventLoopTimer(GetMainEventLoop(), 0.1, 0.1, note, const_cast<char*>("r"), &again);
    InstallEventLoopTimer(GetMainEventLoop(), 0.05, 0, note, const_cast<char*>("o"), &once);

    PumpUntil([] { return false; }, {.timeout = 0.12});
    EXPECT_EQ(fired, "") << "not inside a drag";
    EventRecord event;
    const auto wait = [&event](uint32_t ticks) {
        for (const uint32_t end = TickCount() + ticks; TickCount() < end;)
            WaitNextEvent(everyEvent, &event, 3, nullptr);
    };
    // Both timers are overdue by now and fire by due time, 0.05 before 0.1, though "r" was
    // installed first.
    wait(1);
    EXPECT_EQ(fired, "or");
    // In this second "r" could fire about ten times, but at the fourth letter it removes itself.
    wait(60);
    EXPECT_EQ(fired, "orrr");
    // A timer without an interval stays installed after it has fired, so it can be set again.
    EXPECT_EQ(SetEventLoopTimerNextFireTime(once, 0.01), noErr);
    wait(6);
    EXPECT_EQ(fired, "orrro");
    EXPECT_NE(RemoveEventLoopTimer(once), noErr) << "it has removed itself";
    EXPECT_NE(RemoveEventLoopTimer(again), noErr);
}

} // namespace
