/*
 * Keeps events with typed parameters, carries them through targets' handlers, and runs timers. An
 * event is made and given its parameters, then sent to a target, where one pass runs the matching
 * handlers and the standard handling before the event climbs to the parent. References to targets,
 * handlers and timers are bare pointers, so most calls first look them up among the live ones.
 * Events count references instead. Timers share nothing with targets but that habit, and run when
 * a loop calls for the due ones.
 */
#include "Platform/Events/CarbonEvents.h"

#include "Platform/Basics/Time.h"
#include "Platform/Events/EventInternals.h"

#include <cstring>

// --- Events and parameters

namespace {

// The pointer leads into the event's own list, so it holds only until a parameter is added.
const CarbonEvent::Parameter* FindParameter(const CarbonEvent& event, OSType name) {
    for (const auto& parameter : event.parameters)
        if (parameter.name == name) return &parameter;
    return nullptr;
}

// 0 marks a type that isn't an integer, which makes GetEventParameter refuse the conversion.
int IntegerSize(OSType type) {
    switch (type) {
    case typeUInt32:
    case typeSInt32:
    case typeClickActivationResult:
        return 4;
    case typeUInt16:
    case typeSInt16:
    case typeMouseButton:
    case typeMouseWheelAxis:
    case typeControlPartCode:
        return 2;
    case typeBoolean:
        return 1;
    default:
        return 0;
    }
}

// The form in which points are stored. Points that arrive as whole pixels or as two floats are
// widened to it, so reading has to convert from one form only.
struct Place {
    double x = 0, y = 0;
};

// Reports the full size even when less is copied: a 4-byte value asked for with room for 2 copies
// 2 bytes and reports 4. Without `data` it only tells the size.
void Answer(const void* value, size_t valueSize, size_t size, size_t* actualSize, void* data) {
    if (actualSize) *actualSize = valueSize;
    if (data) std::memcpy(data, value, std::min(size, valueSize));
}

} // namespace

// Passes two doubles, 16 bytes, which SetEventParameter stores directly. With two floats it would
// come back here without end.
void CarbonEvent::SetPlace(OSType name, double x, double y) {
    const Place place{x, y};
    SetEventParameter(this, name, typeHIPoint, sizeof place, &place);
}

OwnedEvent MakeEvent(uint32_t eventClass, uint32_t kind) {
    OwnedEvent event(new CarbonEvent);
    event->eventClass = eventClass;
    event->kind = kind;
    event->time = TimeOfTicks(TickCount());
    return event;
}

// The caller owns the new event and has to release it. A time of 0 leaves the present one that
// MakeEvent set; the allocator and the attributes are ignored.
OSStatus CreateEvent(void*, uint32_t eventClass, uint32_t kind, EventTime when, uint32_t, EventRef* event) {
    if (!event) return paramErr;
    *event = MakeEvent(eventClass, kind).release();
    if (when != 0) (*event)->time = when;
    return noErr;
}

EventRef RetainEvent(EventRef event) {
    if (event) ++event->references;
    return event;
}

void ReleaseEvent(EventRef event) {
    if (event && --event->references == 0) delete event;
}

uint32_t GetEventClass(EventRef event) { return event->eventClass; }
uint32_t GetEventKind(EventRef event) { return event->kind; }
EventTime GetEventTime(EventRef event) { return event->time; }
EventTime GetCurrentEventTime() { return SecondsSinceStart(); }

// Answers in the stored type, or converts between point forms and between integer types. A null
// event counts as one without the parameter. `actualType` tells the stored type, not the one asked
// for, and is set even if the conversion then fails.
OSStatus GetEventParameter(EventRef event, OSType name, OSType type, OSType* actualType, size_t size,
                           size_t* actualSize, void* data) {
    const auto* parameter = event ? FindParameter(*event, name) : nullptr;
    if (!parameter) return eventParameterNotFoundErr;
    if (actualType) *actualType = parameter->type;

    if (parameter->type == typeHIPoint && (type == typeHIPoint || type == typeQDPoint)) {
        Place place;
        std::memcpy(&place, parameter->data.data(), sizeof place);
        if (type == typeQDPoint) {
            // Rounds down rather than towards zero, so that -0.5 falls in pixel -1 and not in
            // pixel 0 with 0.5. Point takes the vertical coordinate first.
            const Point point{static_cast<int16_t>(std::floor(place.y)), static_cast<int16_t>(std::floor(place.x))};
            Answer(&point, sizeof point, size, actualSize, data);
        } else if (size == 2 * sizeof(float)) {
            // Room for exactly 8 bytes means two floats. Any other size, also 0 from a caller who
            // only asks for the length, is answered with the two doubles.
            const float floats[2] = {static_cast<float>(place.x), static_cast<float>(place.y)};
            Answer(floats, sizeof floats, size, actualSize, data);
        } else {
            Answer(&place, sizeof place, size, actualSize, data);
        }
        return noErr;
    }
    if (type != parameter->type && type != typeWildCardParameter) {
        const int have = IntegerSize(parameter->type), want = IntegerSize(type);
        if (!have || !want) return eventParameterNotFoundErr;
        int32_t value = 0;
        // The bytes land at the low end of a zeroed value, as a little-endian machine needs it.
        // Answering with fewer bytes then keeps the low part: 0x00012345 asked for as 16 bits
        // gives 0x2345.
        std::memcpy(&value, parameter->data.data(), have);
        // Carries the sign up: a stored -3 is 0xFFFD and would otherwise read as 65533 when 32
        // bits are wanted.
        if (parameter->type == typeSInt16) value = static_cast<int16_t>(value);
        Answer(&value, want, size, actualSize, data);
        return noErr;
    }
    Answer(parameter->data.data(), parameter->data.size(), size, actualSize, data);
    return noErr;
}

// A name occurs once per event: setting it again replaces both value and type. Null data is
// accepted with size 0, which stores an empty value.
OSStatus SetEventParameter(EventRef event, OSType name, OSType type, size_t size, const void* data) {
    if (!event || (size && !data)) return paramErr;
    // Stored as a typeHIPoint, so that is the actual type reported later, though a typeQDPoint can
    // still be read back.
    if (type == typeQDPoint && size == sizeof(Point)) {
        Point point;
        std::memcpy(&point, data, sizeof point);
        event->SetPlace(name, point.h, point.v);
        return noErr;
    }
    if (type == typeHIPoint && size == 2 * sizeof(float)) {
        float floats[2];
        std::memcpy(floats, data, sizeof floats);
        event->SetPlace(name, floats[0], floats[1]);
        return noErr;
    }
    const auto* bytes = static_cast<const uint8_t*>(data);
    for (auto& parameter : event->parameters) {
        if (parameter.name != name) continue;
        parameter.type = type;
        parameter.data.assign(bytes, bytes + size);
        return noErr;
    }
    event->parameters.push_back({name, type, {bytes, bytes + size}});
    return noErr;
}

namespace {

// Clicks that were already directed at a window's content or a control count as mouseDown too.
// Activation and deactivation share one kind; the record tells them apart by a flag. nullEvent
// means no counterpart.
EventKind ClassicKindOf(const CarbonEvent& event) {
    switch (event.eventClass) {
    case kEventClassMouse:
        if (event.kind == kEventMouseDown) return mouseDown;
        if (event.kind == kEventMouseUp) return mouseUp;
        break;
    case kEventClassKeyboard:
        if (event.kind == kEventRawKeyDown) return keyDown;
        if (event.kind == kEventRawKeyRepeat) return autoKey;
        if (event.kind == kEventRawKeyUp) return keyUp;
        break;
    case kEventClassWindow:
        if (event.kind == kEventWindowActivated || event.kind == kEventWindowDeactivated) return activateEvt;
        if (event.kind == kEventWindowUpdate) return updateEvt;
        if (event.kind == kEventWindowClickContentRgn) return mouseDown;
        break;
    case kEventClassApplication:
        if (event.kind == kEventAppActivated || event.kind == kEventAppDeactivated) return osEvt;
        break;
    case kEventClassAppleEvent:
        return kHighLevelEvent;
    case kEventClassControl:
        if (event.kind == kEventControlClick) return mouseDown;
        break;
    }
    return nullEvent;
}

} // namespace

EventMask ClassicMaskOf(const CarbonEvent& event) {
    const EventKind kind = ClassicKindOf(event);
    // An empty mask matches no request, so a held event stays out of sight of callers who choose
    // by mask.
    if (kind == kHighLevelEvent) return HoldsFiles(event) ? EventMask{0} : EventMask{highLevelEventMask};
    // The kind is the number of the bit: mouseDown, 1, gives 2. Events without a counterpart go
    // under osMask, although their record says nullEvent.
    return kind == nullEvent ? EventMask{osMask} : static_cast<EventMask>(1 << kind);
}

// Time, place and modifiers are filled in even when the result is false. Neither argument may be
// null.
bool ConvertEventRefToEventRecord(EventRef event, EventRecord* record) {
    *record = {};
    record->what = ClassicKindOf(*event);
    record->when = TicksOfEvent(event);
    // An event that carries no location gets the pointer's.
    record->where = EventParameter<Point>(event, kEventParamMouseLocation, typeQDPoint, PointerPlace());
    record->modifiers = static_cast<uint16_t>(EventParameter<uint32_t>(event, kEventParamKeyModifiers, typeUInt32));
    switch (record->what) {
    case keyDown:
    case autoKey:
    case keyUp:
        // The character goes into the low byte and the key code above it: character 0x61 with key
        // code 2 gives 0x0261.
        record->message = EventParameter<uint8_t>(event, kEventParamKeyMacCharCodes, typeChar) |
                          EventParameter<uint32_t>(event, kEventParamKeyCode, typeUInt32) << 8;
        break;
    case activateEvt:
    case updateEvt:
        record->message = reinterpret_cast<uintptr_t>(event->window);
        if (event->kind == kEventWindowActivated) record->modifiers |= activeFlag;
        break;
    case osEvt:
        // The top byte names the sort of os event. Only an activation adds the resume flag and the
        // attributes below it.
        record->message = suspendResumeMessage << 24;
        if (event->kind == kEventAppActivated)
            record->message |= resumeFlag | EventParameter<uint32_t>(event, kEventParamAttributes, typeUInt32);
        break;
    case kHighLevelEvent:
        record->message = MessageOfAppleEvent(event);
        break;
    default:
        break;
    }
    return record->what != nullEvent;
}

// --- Targets and handlers

struct EventHandler {
    EventHandlerUPP procedure = nullptr;
    void* data = nullptr;
    std::vector<EventTypeSpec> types;
    // Followed only by RemoveEventHandler, after it has found the handler among the live ones.
    // Disposing of the target takes its handlers off that list, so this isn't followed to a target
    // that is gone.
    EventTargetRef target = nullptr;
    // A pass under way may still hold the handler after its removal; this flag makes the pass skip
    // it.
    bool removed = false;
};

struct EventTarget {
    // Not owned, and may outlive what it points to; sending looks it up among the live targets
    // before following it.
    EventTargetRef parent = nullptr;
    std::vector<std::shared_ptr<EventHandler>> handlers; // the last one runs first
    std::function<OSStatus(EventRef)> standard;
};

// One pass of an event through a target. It keeps what it needs, so that handlers may remove themselves or dispose of
// the target.
struct EventHandlerCall {
    std::vector<std::shared_ptr<EventHandler>> handlers;
    std::function<OSStatus(EventRef)> standard;

    // What has run is gone from the list, so a nested call goes on where the pass stands. With A
    // installed before B, B runs first; if B calls CallNextEventHandler, A and the standard
    // handling run inside B. Should B then still answer eventNotHandledErr, nothing is left here
    // and the event goes to the parent.
    OSStatus Continue(EventRef event) {
        while (!handlers.empty()) {
            // A copy of the shared pointer, not a reference: it keeps the handler alive while its
            // procedure runs, even if that removes it.
            const auto handler = handlers.back();
            handlers.pop_back();
            if (handler->removed) continue;
            const OSStatus status = handler->procedure(this, event, handler->data);
            if (status != eventNotHandledErr) return status;
        }
        // Emptied before the call, so that the standard handling runs at most once in a pass.
        if (auto last = std::exchange(standard, nullptr)) return last(event);
        return eventNotHandledErr;
    }
};

namespace {

// The live ones: a reference to one that is gone is told from a live one by a look here. Neither list is ever taken
// down, for what lives as long as the program removes its handlers at the very end.
std::unordered_map<EventTargetRef, std::unique_ptr<EventTarget>>& Targets() {
    static auto& targets = *new std::unordered_map<EventTargetRef, std::unique_ptr<EventTarget>>;
    return targets;
}
std::unordered_map<EventHandlerRef, std::shared_ptr<EventHandler>>& Handlers() {
    static auto& handlers = *new std::unordered_map<EventHandlerRef, std::shared_ptr<EventHandler>>;
    return handlers;
}

} // namespace

// Made on first use. It starts without a parent, so the climb of an event ends here.
EventTargetRef GetApplicationEventTarget() {
    static const EventTargetRef application = NewEventTarget(nullptr);
    return application;
}

EventTargetRef NewEventTarget(EventTargetRef parent) {
    auto target = std::make_unique<EventTarget>();
    target->parent = parent;
    const EventTargetRef reference = target.get();
    Targets()[reference] = std::move(target);
    return reference;
}

void SetEventTargetParent(EventTargetRef target, EventTargetRef parent) { target->parent = parent; }

void SetStandardHandler(EventTargetRef target, std::function<OSStatus(EventRef)> handler) {
    target->standard = std::move(handler);
}

// A reference that isn't live is ignored. Targets that have this one as parent aren't changed;
// their events simply stop climbing here.
void DisposeEventTarget(EventTargetRef target) {
    const auto found = Targets().find(target);
    if (found == Targets().end()) return;
    for (const auto& handler : found->second->handlers) {
        handler->removed = true;
        Handlers().erase(handler.get());
    }
    Targets().erase(found);
}

// The live list and the target share ownership of the handler. The types are copied, `data` is
// handed back to the procedure as it is, and the reference holds until the handler is removed or
// the target disposed of.
OSStatus InstallEventHandler(EventTargetRef target, EventHandlerUPP procedure, size_t count, const EventTypeSpec* types,
                             void* data, EventHandlerRef* installed) {
    if (!Targets().contains(target) || !procedure) return paramErr;
    auto handler = std::make_shared<EventHandler>();
    handler->procedure = procedure;
    handler->data = data;
    handler->types.assign(types, types + count);
    handler->target = target;
    if (installed) *installed = handler.get();
    Handlers()[handler.get()] = handler;
    target->handlers.push_back(std::move(handler));
    return noErr;
}

OSStatus InstallApplicationEventHandler(EventHandlerUPP handler, size_t count, const EventTypeSpec* types, void* data,
                                        EventHandlerRef* installed) {
    return InstallEventHandler(GetApplicationEventTarget(), handler, count, types, data, installed);
}

OSStatus InstallWindowEventHandler(WindowRef window, EventHandlerUPP handler, size_t count, const EventTypeSpec* types,
                                   void* data, EventHandlerRef* installed) {
    return InstallEventHandler(GetWindowEventTarget(window), handler, count, types, data, installed);
}

OSStatus RemoveEventHandler(EventHandlerRef handler) {
    const auto found = Handlers().find(handler);
    if (found == Handlers().end()) return paramErr;
    handler->removed = true;
    // The live list's entry has to go last, since it supplies the pointer that is searched for in
    // the target's list.
    std::erase(handler->target->handlers, found->second);
    Handlers().erase(found);
    return noErr;
}

// Takes effect with the next pass; one under way chose its handlers at its start. A type given
// twice does no harm, as a handler is picked once per pass.
OSStatus AddEventTypesToHandler(EventHandlerRef handler, size_t count, const EventTypeSpec* types) {
    if (!Handlers().contains(handler)) return paramErr;
    handler->types.insert(handler->types.end(), types, types + count);
    return noErr;
}

// The call lives on the stack of the sending function, so it may be used only while the handler
// that received it runs.
OSStatus CallNextEventHandler(EventHandlerCallRef call, EventRef event) { return call->Continue(event); }

OSStatus SendEventToEventTarget(EventRef event, EventTargetRef target) {
    return SendEventToEventTargetWithOptions(event, target, 0);
}

// Climbs from the target through its parents until somebody answers anything but
// eventNotHandledErr; errors stop it too.
OSStatus SendEventToEventTargetWithOptions(EventRef event, EventTargetRef target, uint32_t options) {
    if (!event || !Targets().contains(target)) return eventTargetGoneErr;
    // Holds a reference of its own, so that the event survives a handler that releases it.
    const OwnedEvent kept(RetainEvent(event));
    const EventTypeSpec type{event->eventClass, event->kind};
    const EventTargetRef first = target;
    while (Targets().contains(target)) {
        // A handler may send an event on to a target that lies on its way anyhow; once is enough.
        const bool seen = std::ranges::find(event->seenBy, target) != event->seenBy.end();
        // Read before any handler runs, because a handler may dispose of the target and its parent
        // must still be reached.
        const EventTargetRef parent = target->parent;
        // The target named by the caller runs even if it saw the event before; those above it are
        // skipped then. If a control's handler sends the event to the window itself, the window
        // handles it there, and the outer climb passes it by.
        if (target == first || !seen) {
            if (!seen) event->seenBy.push_back(target);
            EventHandlerCall call;
            // The order of installation is kept, since the pass takes handlers from the back.
            for (const auto& handler : target->handlers)
                if (std::ranges::find(handler->types, type) != handler->types.end()) call.handlers.push_back(handler);
            call.standard = target->standard;
            const OSStatus status = call.Continue(event);
            if (status != eventNotHandledErr) return status;
        }
        if (options & kEventTargetDontPropagate) break;
        target = parent;
    }
    return eventNotHandledErr;
}

// Looks at this target's own handlers only, not at the standard handling or the parents. The
// target must be live.
bool HasHandlerFor(EventTargetRef target, EventTypeSpec type) {
    return std::ranges::any_of(target->handlers, [type](const auto& handler) {
        return std::ranges::find(handler->types, type) != handler->types.end();
    });
}

// --- Timers

struct EventLoopTimer {
    double next = -1; // below 0: not armed
    double interval = 0;
    EventLoopTimerUPP procedure = nullptr;
    void* data = nullptr;
    // Keeps a timer from being started again when its own procedure runs an inner loop that lets
    // timers fire.
    bool running = false;
};

namespace {

std::vector<std::unique_ptr<EventLoopTimer>>& Timers() {
    static std::vector<std::unique_ptr<EventLoopTimer>> timers;
    return timers;
}
// Compares addresses without following the pointer, so a removed timer can be asked about.
EventLoopTimerRef LiveTimer(EventLoopTimerRef timer) {
    for (const auto& live : Timers())
        if (live.get() == timer) return timer;
    return nullptr;
}

} // namespace

EventLoopRef GetMainEventLoop() {
    // Only its address matters, as a reference that isn't null; the timers here ignore which loop
    // they are given.
    static char loop;
    return reinterpret_cast<EventLoopRef>(&loop);
}

OSStatus InstallEventLoopTimer(EventLoopRef, double firstDelay, double interval, EventLoopTimerUPP procedure,
                               void* data, EventLoopTimerRef* timer) {
    if (!procedure) return paramErr;
    auto made = std::make_unique<EventLoopTimer>();
    // A negative delay installs the timer unarmed, to wait for SetEventLoopTimerNextFireTime.
    // There a negative delay means at once instead.
    made->next = firstDelay < 0 ? -1 : SecondsSinceStart() + firstDelay;
    made->interval = interval;
    made->procedure = procedure;
    made->data = data;
    if (timer) *timer = made.get();
    Timers().push_back(std::move(made));
    return noErr;
}

OSStatus SetEventLoopTimerNextFireTime(EventLoopTimerRef timer, double delay) {
    if (!LiveTimer(timer)) return paramErr;
    timer->next = SecondsSinceStart() + std::max(0.0, delay);
    return noErr;
}

OSStatus RemoveEventLoopTimer(EventLoopTimerRef timer) {
    return std::erase_if(Timers(), [timer](const auto& live) { return live.get() == timer; }) ? OSStatus{noErr}
                                                                                              : paramErr;
}

// Collects the due timers before running one, as procedures may install or remove timers and so
// change the list.
void RunDueTimers() {
    const double now = SecondsSinceStart();
    std::vector<std::pair<double, EventLoopTimerRef>> due;
    for (const auto& timer : Timers())
        if (timer->next >= 0 && timer->next <= now && !timer->running) due.emplace_back(timer->next, timer.get());
    // Earliest first; those due at the same time keep the order in which they were installed.
    std::ranges::stable_sort(due, {}, &std::pair<double, EventLoopTimerRef>::first);
    for (const auto& [time, timer] : due) {
        // An earlier one may have removed or re-armed it.
        if (!LiveTimer(timer) || timer->next != time) continue;
        // Set before the procedure runs, so that a new time chosen there stands. With time 10 and
        // interval 0.5, a run at 10.1 gives 10.5 and keeps the rhythm; a run at 12 gives 12, so
        // the missed beats aren't all made up for.
        timer->next = timer->interval > 0 ? std::max(time + timer->interval, now) : -1;
        timer->running = true;
        timer->procedure(timer, timer->data);
        // The procedure may have removed its own timer, which destroys it.
        if (LiveTimer(timer)) timer->running = false;
    }
}

// -1 when nothing is armed, 0 when one is overdue. Running timers are left out: RunDueTimers would
// skip them, and a wait based on them would end at once over and over.
double SecondsToNextTimer() {
    double next = -1;
    for (const auto& timer : Timers())
        if (timer->next >= 0 && !timer->running && (next < 0 || timer->next < next)) next = timer->next;
    return next < 0 ? -1 : std::max(0.0, next - SecondsSinceStart());
}
