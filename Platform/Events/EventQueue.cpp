/*
 * Turns the host's input into a queue of events and hands them out to callers that ask the classic
 * way, by event type or by polling the devices. ReadDesktop drains the host into Accept, which
 * updates the latest device state and appends events that carry a snapshot of it. Take removes an
 * event and moves the followed state on to that snapshot, so a program that lags behind the user
 * sees pointer and buttons as they were at the event it handles. FollowedDevices chooses between
 * the two states. Waiting loops look at the queue, show the screen and read the host in turn.
 */
#include "Platform/Events/EventQueue.h"
#include "Platform/Events/LateInput.h"

#include "Platform/Basics/Text.h"
#include "Platform/Basics/Time.h"
#include "Platform/Controls/Controls.h"
#include "Platform/Events/ClickMemory.h"
#include "Platform/Events/EventInternals.h"
#include "Platform/Events/Keys.h"
#include "Platform/Events/PenTap.h"
#include "Platform/Text/TextEdit.h"
#include "Platform/Text/Typing.h"
#include "Platform/Windows/WindowInternals.h"

#include <deque>

namespace {

// How often loops that only look read the desktop, and how often they show what was drawn meanwhile.
constexpr double kGlanceSeconds = 0.004;
constexpr double kShowSeconds = 1 / 60.0;
constexpr double kForever = 1e9;
constexpr uint8_t kEscapeKey = 0x35;
constexpr int kClickSlop = 3;

// The mask may name kinds that are gone, but it must not miss one that waits: FindEvent takes a
// clear bit as proof and doesn't search. Whoever adds an event has to add its mask too.
struct {
    std::deque<OwnedEvent> events;
    uint32_t waiting = 0; // the classic masks of all events in it, and perhaps of some that are gone
    uint32_t inputs = 0;  // all that the user has done
    bool isTyped = false; // the last of it was with a key
} queue;

// Decides whether a key or the wheel means something during a press when no dialog is in front.
// While it is empty, they all count.
std::function<bool(const TouchedInPress&)> keysCount;

// The devices as the desktop told them last.
struct : DeviceState {
    double wheelX = 0, wheelY = 0; // what is left of turns smaller than a notch
} devices;

// How far the program has followed the user: the last input that was handed out.
struct {
    DeviceState devices;
    uint32_t ticks = 0;
    uint32_t number = 0;
    uint32_t press = 0;       // the number of the last press
    bool pressIsNews = false; // nobody has asked for the pointer since the press
    Point asked;              // where it was when StillDown was asked last
} followed;

// The time starts far enough in the past that the first click of a run is not taken for the second
// of a pair.
struct {
    double time = -10;
    Point where;
    uint32_t count = 0;
} lastClick;

double lastGlance = -1;
double lastShown = -1;
bool mergesMoves = true;
// The place and modifiers that PointerLeft reported last. The start value lies off any screen, so
// the first question about a region is answered from the region itself.
Point reportedMouse{-32768, -32768};
uint32_t reportedModifiers = 0;

// The two parameters are the place and the modifiers that EventOf sets. A move that carries pen
// data has more, so it is not plain and no sample of a pen is merged away.
bool IsPlainMove(const CarbonEvent& event) {
    return event.eventClass == kEventClassMouse && event.kind == kEventMouseMoved && event.parameters.size() == 2;
}

void SetModifiers(CarbonEvent& event, uint32_t modifiers) {
    SetParameter(&event, kEventParamKeyModifiers, typeUInt32, modifiers);
}

// Only an event with a device snapshot counts, so callers may read its devices without asking
// again.
bool IsButtonEvent(const CarbonEvent& event, uint32_t kind) {
    return event.devices && event.eventClass == kEventClassMouse && event.kind == kind;
}
bool IsPress(const OwnedEvent& event) { return IsButtonEvent(*event, kEventMouseDown); }

bool InputWaits() {
    if (followed.ticks == 0) return false; // a key that is held while the program starts means something
    return std::ranges::any_of(queue.events, [](const OwnedEvent& event) { return event->devices.has_value(); });
}

// The devices for whoever asks while it handles something: what the user did after that still waits.
DeviceState FollowedDevices() {
    // Between presses the latest state is right only when no input waits. Otherwise the program
    // would see a pointer that is ahead of the events it has yet to handle.
    if (IsPressOver()) return InputWaits() ? followed.devices : devices;
    // During a press whatever came after it belongs to it, up to its release; that of an earlier press may still wait.
    if (!(queue.waiting & (mDownMask | mUpMask))) return devices;
    // The number keeps out events that are not newer than the one being handled, such as posted
    // ones, which carry the number of the event followed then.
    const auto next = std::ranges::find_if(queue.events, [](const OwnedEvent& event) {
        return event->number > followed.number && (IsPress(event) || IsButtonEvent(*event, kEventMouseUp));
    });
    if (next == queue.events.end()) return devices;
    // A release gives the place where the press ended. If a new press comes first, the release is
    // no longer in the queue, and the last followed place has to do. Either way the button is up:
    // with press 5 followed and moves 6 and 7 and release 8 waiting, the answer is the place of 8
    // with no buttons.
    DeviceState state = IsPress(*next) ? followed.devices : *(*next)->devices;
    state.buttons = 0;
    return state;
}

// Events without devices, such as activation or a resize, leave the followed state as it is. The
// number of the last press outlives its release, so that what was touched during it can still be
// recognized.
void Follow(CarbonEvent& event) {
    if (!event.devices) return;
    followed.devices = *event.devices;
    followed.ticks = TicksOfEvent(&event);
    followed.number = event.number;
    followed.pressIsNews = IsButtonEvent(event, kEventMouseDown);
    if (!followed.pressIsNews) return;
    followed.press = event.number;
    followed.asked = event.devices->Place();
}

// Callers bring the devices up to date first, because the snapshot is taken here. Each call counts
// as one more input, even when the event is later merged away. Without a time from the host the
// event keeps the one that MakeEvent gave it.
OwnedEvent EventOf(const HostInput& input, uint32_t eventClass, uint32_t kind) {
    OwnedEvent event = MakeEvent(eventClass, kind);
    event->devices = devices;
    event->number = ++queue.inputs;
    queue.isTyped = eventClass != kEventClassMouse;
    if (input.time > 0) event->time = TimeOfTicks(TicksFromSeconds(input.time));
    event->SetPlace(kEventParamMouseLocation, devices.x, devices.y);
    SetModifiers(*event, input.modifiers);
    return event;
}

void AddPen(CarbonEvent& event, const HostInput& input) {
    const HostPen& pen = *input.pen;
    // Clamping comes before scaling, so that a value out of range can't overflow the 16-bit
    // fields. Pressure 0.5 becomes 32768, a tilt of 32 becomes 16384 and a rotation of 90 becomes
    // 5760.
    const auto scaled = [](double value, double low, double high, double factor) {
        return std::lround(std::clamp(value, low, high) * factor);
    };
    TabletPointRec point;
    point.absX = static_cast<int32_t>(input.x);
    point.absY = static_cast<int32_t>(input.y);
    point.absZ = static_cast<int32_t>(pen.z);
    point.buttons = static_cast<uint16_t>(devices.buttons);
    point.pressure = static_cast<uint16_t>(scaled(pen.pressure, 0, 1, 65535));
    point.tiltX = static_cast<int16_t>(scaled(pen.tiltX, -64, 64, 32767 / 64.0));
    point.tiltY = static_cast<int16_t>(scaled(-pen.tiltY, -64, 64, 32767 / 64.0));
    point.rotation = static_cast<uint16_t>(scaled(pen.rotation, 0, 360, 64));
    point.tangentialPressure = static_cast<int16_t>(scaled(pen.tangential, 0, 1, 32767));
    point.deviceID = static_cast<uint16_t>(pen.id);
    SetParameter(&event, kEventParamTabletEventType, typeUInt32, uint32_t{kEventTabletPoint});
    SetParameter(&event, kEventParamTabletPointRec, typeTabletPointRec, point);
    event.SetPlace(kEventParamPenPlace, input.x, input.y);
}

// What was told last about a pen coming or going. It is empty until there was one, and
// RepeatProximity then has nothing to repeat.
std::optional<TabletProximityRec> lastProximity;

void QueueProximity(const TabletProximityRec& record) {
    OwnedEvent event = MakeEvent(kEventClassTablet, kEventTabletProximity);
    event->SetPlace(kEventParamMouseLocation, devices.x, devices.y);
    SetParameter(event.get(), kEventParamTabletEventType, typeUInt32, uint32_t{kEventTabletProximity});
    SetParameter(event.get(), kEventParamTabletProximityRec, typeTabletProximityRec, record);
    QueueEvent(std::move(event));
}

// The record is kept before it is queued, so IsPenNear already answers for the new state while the
// event still waits.
void NoteProximity(const HostPen& pen, bool entering) {
    TabletProximityRec record;
    record.deviceID = static_cast<uint16_t>(pen.id);
    record.pointerSerialNumber = static_cast<uint32_t>(pen.id);
    record.uniqueID = pen.id;
    record.capabilityMask = pen.capabilities;
    record.pointerType = static_cast<uint8_t>(pen.end);
    record.enterProximity = entering;
    lastProximity = record;
    QueueProximity(record);
}

bool IsPenNear() { return lastProximity && lastProximity->enterProximity; }

// A pen that did not announce itself, that was turned round or that shows more of what it measures does so now.
void NoticePen(const HostInput& input) {
    // An unchanged pen returns here, or each of its movements would queue another proximity event.
    if (!input.pen || (IsPenNear() && lastProximity->uniqueID == input.pen->id &&
                       lastProximity->capabilityMask == input.pen->capabilities))
        return;
    NoteProximity(*input.pen, true);
}

// The slip is allowed on each axis by itself, so the area is a square: with a slip of 3, an offset
// of 3 across and 3 down is still near.
bool AreNear(Point a, Point b, int slip) { return std::abs(a.h - b.h) <= slip && std::abs(a.v - b.v) <= slip; }

void NoteDrag(uint32_t kind) {
    static Point pressed;
    if (kind == kEventMouseDown) pressed = devices.Place();
    // Once set, it stays set while the button is held, even if the pointer comes back. After a
    // press at 100, a drag to 103 is still a click, 104 makes it a drag and 101 leaves it one. A
    // press, a release or a plain move clears it.
    devices.drags = kind == kEventMouseDragged && (devices.drags || !AreNear(devices.Place(), pressed, kClickSlop));
}

uint32_t CountClick(const HostInput& input) {
    const Point where = devices.Place();
    const double time = input.time > 0 ? input.time : SecondsSinceStart();
    // Time and place are compared with the previous click, not with the first of the row. Quick
    // clicks in one spot thus count 1, 2, 3 and on, and a pause or a jump starts again at 1.
    const bool again = time - lastClick.time < CurrentHost().DoubleClickSeconds() &&
                       AreNear(where, lastClick.where, input.pen ? kPenSlip : kClickSlop);
    lastClick = {time, where, again ? lastClick.count + 1 : 1};
    return lastClick.count;
}

void AcceptPointer(const HostInput& input) {
    static PenTap tap;
    // The tap filter sees each pointer input, and is told of a press only if no button was down
    // before. The place it answers is the one that all the rest here works with.
    const auto [x, y] = tap.Follow(input, input.kind == HostInput::Kind::pointerDown && !devices.buttons);
    devices.x = x;
    devices.y = y;
    devices.isPen = input.pen.has_value();
    NoticePen(input);
    uint32_t kind = devices.buttons ? kEventMouseDragged : kEventMouseMoved;
    uint16_t button = input.button;
    if (input.kind != HostInput::Kind::pointerMove) {
        if (button < kEventMouseButtonPrimary || button > kEventMouseButtonTertiary) return;
        const uint32_t bit = 1u << (button - 1);
        // Down is also what the checks below compare with the held bits. An ignored press of the
        // third button sets no bit, so its release is dropped there as one told twice.
        const bool down = input.kind == HostInput::Kind::pointerDown;
        // The third button is for pictures alone.
        if (down && button == kEventMouseButtonTertiary && !IsOverDocument(devices.Place())) return;
        if (down == ((devices.buttons & bit) != 0)) return; // a press or release told twice
        // One button at a time: a second one pressed meanwhile would begin a click within a click.
        const uint32_t before = std::exchange(devices.buttons, down ? devices.buttons | bit : devices.buttons & ~bit);
        // The held bits change even when no event comes of it. If the first button goes down, then
        // the second, and both come up again, only the first press and the last release are told.
        if (down ? before != 0 : devices.buttons != 0) return;
        devices.isLost = input.isLost;
        // EventOf raises the count by one just after this, so the press gets the number of its own
        // event. It must be set before that call, which copies the devices; drags then carry the
        // number of their press, and a release carries 0.
        devices.press = down ? queue.inputs + 1 : 0;
        kind = down ? kEventMouseDown : kEventMouseUp;
    }
    NoteDrag(kind);
    OwnedEvent event = EventOf(input, kEventClassMouse, kind);
    if (kind == kEventMouseDown || kind == kEventMouseUp) {
        // The second button asks for what control asks for.
        if (button == 2) SetModifiers(*event, input.modifiers | controlKey);
        SetParameter(event.get(), kEventParamMouseButton, typeMouseButton, button);
        SetParameter(event.get(), kEventParamClickCount, typeUInt32,
                     kind == kEventMouseDown ? CountClick(input) : lastClick.count);
    }
    if (input.pen) AddPen(*event, input);
    // Only the newest event may be replaced: a move before a click or a key has to stay, or that
    // event would follow from the wrong place. Drags are never merged, so the path of a stroke
    // stays complete.
    if (mergesMoves && IsPlainMove(*event) && !queue.events.empty() && IsPlainMove(*queue.events.back()))
        queue.events.pop_back();
    QueueEvent(std::move(event));
}

void AcceptWheel(const HostInput& input) {
    devices.x = input.x;
    devices.y = input.y;
    // Fine wheels send parts of a notch, which add up here. Three turns of 0.4 give nothing,
    // nothing and then one notch, with about 0.2 left over. The cast cuts toward zero, so turning
    // back works the same way.
    const auto turn = [&](double& rest, double notches, uint16_t axis) {
        rest += notches;
        const auto whole = static_cast<int32_t>(rest);
        if (whole == 0) return;
        rest -= whole;
        OwnedEvent event = EventOf(input, kEventClassMouse, kEventMouseWheelMoved);
        SetParameter(event.get(), kEventParamMouseWheelAxis, typeMouseWheelAxis, axis);
        SetParameter(event.get(), kEventParamMouseWheelDelta, typeSInt32, whole);
        QueueEvent(std::move(event));
    };
    turn(devices.wheelX, input.wheelX, kEventMouseWheelAxisX);
    turn(devices.wheelY, input.wheelY, kEventMouseWheelAxisY);
}

// The character is passed apart from the input because one key may yield several, each of which
// becomes an event of its own with the same key code.
void QueueKey(const HostInput& input, uint32_t kind, uint8_t character) {
    OwnedEvent event = EventOf(input, kEventClassKeyboard, kind);
    SetParameter(event.get(), kEventParamKeyMacCharCodes, typeChar, character);
    SetParameter(event.get(), kEventParamKeyCode, typeUInt32, uint32_t{input.keyCode});
    QueueEvent(std::move(event));
}

// What Mac Roman lacks can't be a key event of the program: it goes to the text that is being typed, in its turn.
void QueueLetters(const HostInput& input) {
    // Each letter is judged alone, so those with a counterpart in Mac Roman still become ordinary
    // keys and the order of typing is kept. A repeated key is queued as a press here.
    for (const char32_t letter : UTF32FromUTF8(input.text)) {
        if (const uint8_t roman = MacRomanFromUnicode(LetterForField(letter))) {
            QueueKey(input, kEventRawKeyDown, roman);
            continue;
        }
        OwnedEvent event = EventOf(input, kEventClassApplication, kEventForeignLetter);
        SetParameter(event.get(), kEventParamForeignLetter, typeUInt32, uint32_t{letter});
        SetParameter(event.get(), kEventParamKeyCode, typeUInt32, uint32_t{input.keyCode});
        QueueEvent(std::move(event));
    }
}

void AcceptKey(const HostInput& input) {
    const bool up = input.kind == HostInput::Kind::keyUp;
    if (input.keyCode < 128) {
        // The key map has one bit for each of 128 key codes: code 53 is bit 5 of byte 6. It is
        // changed before any event is made, so the snapshot in the event already shows the key
        // down or up.
        uint8_t& byte = devices.keys[input.keyCode / 8];
        const uint8_t bit = 1 << (input.keyCode % 8);
        byte = up ? byte & ~bit : byte | bit;
    }
    const uint32_t kind = up                                         ? kEventRawKeyUp
                          : input.kind == HostInput::Kind::keyRepeat ? kEventRawKeyRepeat
                                                                     : kEventRawKeyDown;
    if (input.text.empty()) { // a modifier key, or a dead key that waits for its letter
        QueueEvent(EventOf(input, kEventClassKeyboard, kEventRawKeyModifiersChanged));
        return;
    }
    const std::string characters = MacRomanFromUTF8(input.text, 0);
    // The whole text could not be turned into Mac Roman. Its letters are queued one by one on the
    // way down; the release tells nothing, as a foreign letter has no key-up event.
    if (characters.empty()) {
        if (!up) QueueLetters(input);
        return;
    }
    for (const char character : characters)
        QueueKey(input, kind, static_cast<uint8_t>(character));
}

// Windows move with the screen, and that is told to their handlers: it waits for its turn. The last size counts.
void QueueResize(int width, int height) {
    const auto isResize = [](const OwnedEvent& event) {
        return event->eventClass == kEventClassApplication && event->kind == kEventAppScreenResized;
    };
    // The old size is removed rather than changed in place, so the new one takes its turn behind
    // all that waits now.
    std::erase_if(queue.events, isResize);
    OwnedEvent event = MakeEvent(kEventClassApplication, kEventAppScreenResized);
    event->SetPlace(kEventParamDimensions, width, height);
    QueueEvent(std::move(event));
    MarkScreen(ScreenBounds()); // until then the desktop shows the old picture in its new window
}

void Accept(const HostInput& input) {
    using Kind = HostInput::Kind;
    switch (input.kind) {
    case Kind::pointerMove:
    case Kind::pointerDown:
    case Kind::pointerUp:
        devices.modifiers = input.modifiers;
        return AcceptPointer(input);
    case Kind::wheel:
        devices.modifiers = input.modifiers;
        return AcceptWheel(input);
    case Kind::penEnter:
        return NoticePen(input);
    case Kind::penLeave:
        if (IsPenNear() && input.pen) NoteProximity(*input.pen, false);
        return;
    case Kind::keyDown:
    case Kind::keyRepeat:
    case Kind::keyUp:
        devices.modifiers = input.modifiers;
        return AcceptKey(input);
    case Kind::resize:
        return QueueResize(input.width, input.height);
    case Kind::activate:
    case Kind::deactivate:
        // Keys may be let go while another program has the keyboard, and that would not be told
        // here; without clearing they would seem held for good. The buttons are left alone.
        if (input.kind == Kind::deactivate) { // a stroke goes on
            devices.modifiers = 0;
            std::ranges::fill(devices.keys, 0);
        }
        return ApplicationActivated(input.kind == Kind::activate);
    case Kind::filesDropped:
    case Kind::filesOpened:
        return FilesArrived(input.files, input.kind == Kind::filesDropped,
                            {static_cast<int16_t>(input.y), static_cast<int16_t>(input.x)});
    case Kind::clipboardChanged:
        return ClipboardChanged();
    case Kind::closeRequest:
        return QuitRequested();
    }
}

void Show() {
    lastShown = SecondsSinceStart();
    PresentScreen();
}

// Finds the first waiting event of the mask without taking it out. Any change of the queue may
// make the place invalid, so callers use it at once or search again.
std::deque<OwnedEvent>::iterator FindEvent(EventMask mask) {
    if (!(queue.waiting & mask)) return queue.events.end();
    // Activation comes before all that the user did meanwhile.
    if (mask & activMask & queue.waiting) {
        const auto found = std::ranges::find_if(
            queue.events, [](const OwnedEvent& event) { return ClassicMaskOf(*event) == activMask; });
        if (found != queue.events.end()) return found;
    }
    const auto found = std::ranges::find_if(
        queue.events, [mask](const OwnedEvent& event) { return (ClassicMaskOf(*event) & mask) != 0; });
    // A set bit led to nothing, so it was left over from an event that is gone. The mask is built
    // anew, and the next search for that kind ends at the first line.
    if (found == queue.events.end()) {
        queue.waiting = 0;
        for (const OwnedEvent& event : queue.events)
            queue.waiting |= ClassicMaskOf(*event);
    }
    return found;
}

// Moving the followed state on belongs to taking an event out: the pointer and button questions
// that its handler asks are answered from it.
OwnedEvent Take(std::deque<OwnedEvent>::iterator place) {
    OwnedEvent event = std::move(*place);
    queue.events.erase(place);
    Follow(*event);
    return event;
}

bool EndsDialogs(const EventRecord& key) {
    const uintptr_t character = key.message & charCodeMask;
    return character == kReturnCharacter || character == kEnterCharacter || character == kEscapeCharacter;
}

// Whether a key or the wheel was touched by the hand that holds a button, and means nothing.
bool IsTouchedByChance(CarbonEvent& event) {
    // What counts is the press that lasted when the key was touched, not whether a button is held
    // now. Events that carry no devices were not made by the user's hand and pass.
    if (!event.devices || event.devices->press == 0) return false;
    const bool isWheel = event.eventClass == kEventClassMouse && event.kind == kEventMouseWheelMoved;
    const bool isForeign = event.eventClass == kEventClassApplication && event.kind == kEventForeignLetter;
    if (!isWheel && !isForeign && !(ClassicMaskOf(event) & (keyDownMask | autoKeyMask))) return false;
    // The record stays nearly empty for the wheel and for foreign letters, which have no classic
    // form; the letter at least says that it was a key.
    TouchedInPress touched{{}, event.devices->press, event.devices->drags};
    touched.key.when = TicksOfEvent(&event);
    if (isForeign) touched.key.what = keyDown;
    if (!isWheel && !isForeign) ConvertEventRefToEventRecord(&event, &touched.key);
    const WindowRef front = FrontNonFloatingWindow();
    // In a dialog, input older than its appearance was meant for what came before. After that only
    // Return, Enter and Escape typed during a drag are dropped, since they would close it.
    if (front && front->IsDialog()) // which may have come after a stroke, and a letter may answer it
        return event.number <= front->shownAfter || (touched.inDrag && EndsDialogs(touched.key));
    return keysCount && !keysCount(touched);
}

// Hands events to their handlers until one is left for the caller.
bool NextClassicEvent(EventMask mask, EventRecord* record) {
    // A handler may add or remove events, which makes the old place invalid, so the search begins
    // anew after each one. An event that is dropped, handled or without a classic form is gone for
    // good.
    for (auto found = FindEvent(mask); found != queue.events.end(); found = FindEvent(mask)) {
        const OwnedEvent event = Take(found);
        if (IsTouchedByChance(*event)) continue;
        if (!event->classicOnly && DispatchEvent(event.get())) continue;
        if (ConvertEventRefToEventRecord(event.get(), record)) return true;
    }
    return false;
}

// For events that are not in the queue. Place and modifiers come from the followed state, so an
// update or null event doesn't run ahead of clicks that still wait.
void MakeRecord(EventRecord* record, EventKind what, uintptr_t message) {
    const DeviceState now = FollowedDevices();
    *record = {what, message, TickCount(), now.Place(), now.modifiers};
}

bool NextUpdate(EventMask mask, EventRecord* record) {
    if (!(mask & updateMask)) return false;
    // Who asks for updates alone wants those that were put off.
    const WindowRef window = ServeUpdate(mask == updateMask);
    if (window) MakeRecord(record, updateEvt, reinterpret_cast<uintptr_t>(window));
    return window != nullptr;
}

// A modifier key may change what the pointer does where it is, so it counts as a movement.
bool PointerLeft(RgnHandle region) {
    const DeviceState now = FollowedDevices();
    const Point where = now.Place();
    const bool changed = now.modifiers != reportedModifiers;
    // Without a change of modifiers, a pointer that stays where it was reported is not told again
    // even outside the region; otherwise a caller that keeps its region would get this event
    // without end.
    if (!region || (!changed && (where == reportedMouse || PtInRgn(where, region)))) return false;
    reportedModifiers = now.modifiers;
    reportedMouse = where;
    return true;
}

bool Matches(const CarbonEvent& event, std::span<const EventTypeSpec> types) {
    return types.empty() || std::ranges::find(types, EventTypeSpec{event.eventClass, event.kind}) != types.end();
}

// What the pointer does after a press that waits belongs to that press, and is not for whoever follows an earlier one.
std::deque<OwnedEvent>::iterator FindEvent(std::span<const EventTypeSpec> types) {
    bool pressWaits = false;
    return std::ranges::find_if(queue.events, [&](const OwnedEvent& event) {
        // With drag 6, release 7, press 8 and drag 9 waiting, a search for drags finds 6. Once 6
        // and 7 are taken it finds nothing until press 8 is taken. Presses themselves, keys and
        // other classes are found in any case.
        const bool isLater = pressWaits && event->eventClass == kEventClassMouse && !IsPress(event);
        pressWaits |= IsPress(event);
        return !isLater && Matches(*event, types);
    });
}

} // namespace

bool IsOverDocument(Point where) {
    WindowRef window = nullptr;
    if (FindWindow(where, &window) != inContent || window->windowClass != kDocumentWindowClass ||
        IsWindowBlocked(window))
        return false;
    const Rect& content = window->content;
    ControlPartCode part = kControlNoPart;
    // Controls are looked up in coordinates of the window's content, so its top left corner is
    // subtracted from the screen place.
    FindControlUnderMouse({static_cast<int16_t>(where.v - content.top), static_cast<int16_t>(where.h - content.left)},
                          window, &part);
    return part == kControlNoPart || part == kControlPicturePart;
}

void RepeatProximity() {
    if (lastProximity) QueueProximity(*lastProximity);
}

// --- The queue

void QueueEvent(OwnedEvent event) {
    // The mask has to be read before the event is moved away.
    queue.waiting |= ClassicMaskOf(*event);
    queue.events.push_back(std::move(event));
}

// Setting all bits only forces the next search to look; one that finds nothing puts the mask right
// again.
void LookAtAllEvents() { queue.waiting = everyEvent; }

void ForgetWindowEvents(WindowRef window) {
    std::erase_if(queue.events, [window](const OwnedEvent& event) { return event->window == window; });
}

void ReadDesktop(double seconds) {
    Host& host = CurrentHost();
    if (seconds > 0) {
        Rect caret{};
        const bool typing = TypingCaret(&caret);
        host.SetTextPlace(caret.left, caret.top, typing ? std::max(RectHeightOf(caret), 1) : 0);
    }
    // Only the first call may wait. Once something has come, the rest is drained without waiting,
    // so the caller can react to it at once.
    while (const auto input = host.Next(seconds)) {
        Accept(*input);
        seconds = 0;
    }
    lastGlance = SecondsSinceStart();
}

void GlanceAtDesktop() {
    const double now = SecondsSinceStart();
    if (now - lastGlance < kGlanceSeconds) return;
    ReadDesktop(0);
    if (now - lastShown >= kShowSeconds) Show();
}

namespace {

// For loops that follow the devices by themselves. One that asks again and again only waits for the user, so a moment's
// rest does no harm.
void PollDevices() {
    constexpr int kIdlePolls = 50;
    static int polls = 0;
    static double glance = 0;
    // Equal times mean that nobody else has read the desktop since the last poll, so the caller
    // does nothing but ask. After 50 such polls each one shows the screen and rests up to 2
    // milliseconds for input.
    polls = glance == lastGlance ? polls + 1 : 0;
    if (polls >= kIdlePolls) {
        Show();
        ReadDesktop(0.002);
    } else {
        GlanceAtDesktop();
    }
    glance = lastGlance;
}

} // namespace

void SettleActivation() {
    for (size_t i = 0; i < queue.events.size(); ++i) {
        if (ClassicMaskOf(*queue.events[i]) != activMask || queue.events[i]->classicOnly) continue;
        // The extra reference keeps the event alive if its handler empties the queue. It is marked
        // classic first, so that it is not sent to handlers again, neither by a nested call nor
        // later.
        const OwnedEvent event(RetainEvent(queue.events[i].get()));
        event->classicOnly = true;
        if (!DispatchEvent(event.get())) continue;
        // It is looked up by its address because the handler may have shifted the queue. For the
        // same reason the search starts over: the index wraps round and the loop's increment
        // brings it to 0.
        std::erase(queue.events, event);
        i = -1;
    }
}

bool WaitNextEvent(EventMask mask, EventRecord* event, uint32_t sleep, RgnHandle mouseRegion) {
    const double end = SecondsSinceStart() + sleep / 60.0;
    ReadDesktop(0);
    // Only on the first call, and after the first reading, so that files the host already had to
    // offer have arrived by then.
    if (static bool started = false; !std::exchange(started, true)) ProgramStarted();
    for (;;) {
        RunDueTimers();
        // Queued events come before updates, and both before a report of the pointer. With a sleep
        // of 0 all of this is still tried once before the null event.
        if (NextClassicEvent(mask, event) || NextUpdate(mask, event)) return true;
        if ((mask & osMask) && PointerLeft(mouseRegion)) {
            MakeRecord(event, osEvt, mouseMovedMessage << 24);
            return true;
        }
        Show();
        const double rest = end - SecondsSinceStart();
        if (rest <= 0 || CurrentHost().Gone()) break;
        const double timer = SecondsToNextTimer();
        // The wait ends early for a timer: with a sleep of 30 ticks and a timer due in 0.1 seconds
        // it lasts 0.1, and the loop then runs the timer and waits for what is left.
        ReadDesktop(timer >= 0 ? std::min(rest, timer) : rest);
    }
    MakeRecord(event, nullEvent, 0);
    return false;
}

bool GetNextEvent(EventMask mask, EventRecord* event) {
    ReadDesktop(0);
    if (NextClassicEvent(mask, event) || NextUpdate(mask, event)) return true;
    MakeRecord(event, nullEvent, 0);
    return false;
}

bool EventAvail(EventMask mask, EventRecord* event) {
    GlanceAtDesktop();
    // Nothing is taken out, no handler runs and the followed state stays, so the same event can be
    // asked for again.
    for (auto waiting = FindEvent(mask); waiting != queue.events.end(); ++waiting)
        if ((ClassicMaskOf(**waiting) & mask) && ConvertEventRefToEventRecord(waiting->get(), event)) return true;
    if (mask & updateMask)
        for (const WindowRef window : AllWindows()) {
            if (!IsWindowVisible(window) || !IsWindowUpdatePending(window)) continue;
            MakeRecord(event, updateEvt, reinterpret_cast<uintptr_t>(window));
            return true;
        }
    MakeRecord(event, nullEvent, 0);
    return false;
}

std::optional<Point> TakeClickIn(const Rect& place, uint32_t since) {
    GlanceAtDesktop();
    const auto press = std::ranges::find_if(queue.events, [&](const OwnedEvent& event) {
        return IsPress(event) && TicksOfEvent(event.get()) >= since && PtInRect(event->devices->Place(), &place);
    });
    if (press == queue.events.end()) return {};
    const Point where = (*press)->devices->Place();
    // The press goes together with its drags and its release, so that no release is left without a
    // press. Keys in between stay, and a further press ends the search. The followed state does
    // not move.
    for (auto event = queue.events.erase(press); event != queue.events.end() && !IsPress(*event);) {
        const bool isRelease = IsButtonEvent(**event, kEventMouseUp);
        event = (*event)->eventClass == kEventClassMouse ? queue.events.erase(event) : event + 1;
        if (isRelease) break;
    }
    return where;
}

uint32_t LastPressNumber() { return followed.press; }
bool IsHandOnKeys() { return queue.isTyped; }

std::optional<Point> FindInPress(const std::function<bool(Point place)>& isIt) {
    const auto found = std::ranges::find_if(queue.events, [&](const OwnedEvent& event) {
        // A release carries press number 0, so only the press itself, its drags and the keys
        // touched meanwhile are looked at.
        return event->devices && event->devices->press == followed.press && isIt(event->devices->Place());
    });
    if (found == queue.events.end()) return {};
    return (*found)->devices->Place();
}

void SetKeysOfPress(std::function<bool(const TouchedInPress&)> count) { keysCount = std::move(count); }

void FlushEvents(EventMask which, EventMask stop) {
    constexpr EventMask input = mDownMask | mUpMask | keyDownMask | keyUpMask | autoKeyMask;
    // Activation, updates and the like can't be flushed, whatever the caller asks for.
    which &= input;
    ReadDesktop(0);
    for (auto event = queue.events.begin(); event != queue.events.end();) {
        const EventMask mask = ClassicMaskOf(**event);
        // The event that stops the flushing stays in the queue with all that follows it.
        if (mask & stop) break;
        event = mask & which ? queue.events.erase(event) : event + 1;
    }
}

OSErr PostEvent(EventKind what, uint32_t message) {
    OwnedEvent event;
    switch (what) {
    case mouseDown:
    case mouseUp:
        event = MakeEvent(kEventClassMouse, what == mouseDown ? kEventMouseDown : kEventMouseUp);
        break;
    case keyDown:
    case keyUp:
    case autoKey:
        event = MakeEvent(kEventClassKeyboard, what == keyDown ? kEventRawKeyDown
                                               : what == keyUp ? kEventRawKeyUp
                                                               : kEventRawKeyRepeat);
        // The message holds the character in its low byte and the key code in the next: 0x351B is
        // key 0x35 with character 0x1B.
        SetParameter(event.get(), kEventParamKeyMacCharCodes, typeChar, static_cast<uint8_t>(message & charCodeMask));
        SetParameter(event.get(), kEventParamKeyCode, typeUInt32, (message & keyCodeMask) >> 8);
        break;
    default:
        return paramErr;
    }
    // A posted event takes the devices and number of the last followed one, so it doesn't count as
    // new input. It goes to the front, before what waits; of two posted in a row the second comes
    // out first.
    event->devices = followed.devices;
    event->number = followed.number;
    event->SetPlace(kEventParamMouseLocation, followed.devices.x, followed.devices.y);
    SetModifiers(*event, followed.devices.modifiers);
    event->classicOnly = true;
    queue.waiting |= ClassicMaskOf(*event);
    queue.events.push_front(std::move(event));
    return noErr;
}

bool CheckEventQueueForUserCancel() {
    GlanceAtDesktop();
    if (!(queue.waiting & keyDownMask)) return false;
    const auto found = std::ranges::find_if(queue.events, [](const OwnedEvent& event) {
        EventRecord record;
        if (ClassicMaskOf(*event) != keyDownMask) return false;
        // What was touched in a press doesn't stop what its release does.
        const uint32_t press = event->devices ? event->devices->press : 0;
        if (press != 0 && press == followed.press && IsPressOver()) return false;
        ConvertEventRefToEventRecord(event.get(), &record);
        return (record.message & keyCodeMask) >> 8 == kEscapeKey ||
               ((record.modifiers & cmdKey) && (record.message & charCodeMask) == '.');
    });
    if (found == queue.events.end()) return false;
    // The key is taken out, so it cancels once and is not handled as a typed key later. Events in
    // front of it stay.
    Take(found);
    return true;
}

// --- Event by event

OSStatus ReceiveNextEvent(size_t count, const EventTypeSpec* types, double timeout, bool pull, EventRef* event) {
    const std::span wanted(types, count);
    GlanceAtDesktop();
    auto found = FindEvent(wanted);
    if (found == queue.events.end() && timeout != kEventDurationNoWait) {
        // The place is found again by the condition itself, and PumpUntil returns as soon as that
        // holds, so nothing can change the queue before it is used.
        const auto arrived = [&] { return (found = FindEvent(wanted)) != queue.events.end(); };
        if (PumpUntil(arrived, {.timeout = timeout}) == PumpResult::closed) return eventLoopQuitErr;
    }
    if (found == queue.events.end()) return eventLoopTimedOutErr;
    *event = pull ? Take(found).release() : RetainEvent(found->get());
    return noErr;
}

// No reference is added: the event still belongs to the queue, and the pointer is good only as
// long as it waits there.
EventRef FindQueuedEvent(size_t count, const EventTypeSpec* types) {
    GlanceAtDesktop();
    const auto found = FindEvent(std::span(types, count));
    return found == queue.events.end() ? nullptr : found->get();
}

OwnedEvent TakeQueuedEvent(std::span<const EventTypeSpec> types) {
    const auto found = FindEvent(types);
    return found == queue.events.end() ? nullptr : Take(found);
}

OSStatus SetMouseCoalescingEnabled(bool enabled, bool* previous) {
    if (previous) *previous = mergesMoves;
    mergesMoves = enabled;
    return noErr;
}

// --- The devices

Point PointerPlace() { return FollowedDevices().Place(); }

bool Button() { return GetCurrentButtonState() != 0; }

uint32_t GetCurrentButtonState() {
    PollDevices();
    return FollowedDevices().buttons;
}

uint32_t GetCurrentKeyModifiers() {
    GlanceAtDesktop();
    return FollowedDevices().modifiers;
}

void GetGlobalMouse(Point* global) {
    PollDevices();
    *global = std::exchange(followed.pressIsNews, false) ? followed.devices.Place() : PointerPlace();
}

void GetMouse(Point* local) {
    GetGlobalMouse(local);
    GlobalToLocal(local);
}

void GetKeys(KeyMap keys) {
    GlanceAtDesktop();
    // During a press, too, those of its last event count: the space bar may be up before the button is.
    std::ranges::copy(InputWaits() ? followed.devices.keys : devices.keys, keys);
}

uint32_t LastInputTicks() { return followed.ticks; }

bool AreOnePlace(Point a, Point b, int mouse) { return AreNear(a, b, followed.devices.isPen ? kPenSlip : mouse); }

bool IsThirdButtonPress() { return followed.devices.buttons == 1u << (kEventMouseButtonTertiary - 1); }
bool IsOtherButtonPress() {
    return followed.devices.buttons == 1u << (kEventMouseButtonSecondary - 1) || IsThirdButtonPress();
}

bool IsPressLost() { return followed.devices.isLost; }

uint32_t LastInputNumber() {
    ReadDesktop(0);
    return queue.inputs;
}

bool IsButtonHeld() { return FollowedDevices().buttons != 0; }
bool IsPressOver() { return followed.devices.buttons == 0; }

bool StillDown() {
    PollDevices();
    followed.pressIsNews = false;
    const DeviceState now = FollowedDevices();
    // If the pointer moved between the last question and the release, one more true is given, so a
    // drawing loop gets the end point. Asked at 10 and released at 14, it answers true once and
    // then false.
    const bool movedOn = std::exchange(followed.asked, now.Place()) != now.Place();
    return now.buttons || (movedOn && !IsPressOver());
}

bool WaitMouseMoved(Point initial) {
    bool moved = false;
    PumpUntil([&] {
        // For a mouse one pixel is a movement; a pen has to leave its slip first.
        moved = !AreOnePlace(PointerPlace(), initial, 0);
        return moved || !IsButtonHeld();
    });
    // The followed press decides, not the live button: a quick move and release that both still
    // wait count as a movement.
    return moved && !IsPressOver();
}

uint32_t GetDblTime() { return static_cast<uint32_t>(CurrentHost().DoubleClickSeconds() * 60); }

void Delay(uint32_t ticks, uint32_t* finalTicks) {
    // The condition never holds, so the time limit ends it, or the host's going. Input is still
    // read into the queue and the screen shown meanwhile.
    PumpUntil([] { return false; }, {.timeout = ticks / 60.0});
    if (finalTicks) *finalTicks = TickCount();
}

void SysBeep(int16_t) { CurrentHost().Beep(); }

// --- The inner loop

PumpResult PumpUntil(const std::function<bool()>& condition, const PumpOptions& options) {
    const double end = options.timeout < 0 ? kForever : SecondsSinceStart() + options.timeout;
    for (;;) {
        // The condition is asked before the time is looked at, so it gets a chance even with a
        // timeout of 0 and once more after the last wait.
        if (condition()) return PumpResult::done;
        if (options.timers) RunDueTimers();
        if (options.updates) ServeUpdate(false);
        // Timers and updates may have drawn, so the screen is shown after them and before the
        // wait.
        Show();
        const double rest = end - SecondsSinceStart();
        if (rest <= 0) return PumpResult::timedOut;
        if (CurrentHost().Gone()) return PumpResult::closed;
        const double timer = options.timers ? SecondsToNextTimer() : -1;
        ReadDesktop(timer >= 0 ? std::min(rest, timer) : rest);
    }
}
