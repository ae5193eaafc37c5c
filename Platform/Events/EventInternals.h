// What the files of the event and window code share; nobody else includes it.
#pragma once

#include "Platform/Events/CarbonEvents.h"
#include "Platform/Host/Host.h"
#include "Platform/Windows/Windows.h"

#include <span>
#include <vector>

// Pointer, buttons and keys at one moment.
struct DeviceState {
    double x = 0, y = 0;
    uint32_t buttons = 0; // a bit for each that is held
    uint16_t modifiers = 0;
    KeyMap keys = {};
    bool isPen = false;  // what points
    bool isLost = false; // the last release, which nobody made
    bool drags = false;  // since the press the pointer has moved farther than in a click
    uint32_t press = 0;  // the number of the press that lasts; 0 while no button is held

    Point Place() const { return {static_cast<int16_t>(std::floor(y)), static_cast<int16_t>(std::floor(x))}; }
};

struct CarbonEvent {
    struct Parameter {
        OSType name = 0;
        OSType type = 0;
        std::vector<uint8_t> data;
    };
    uint32_t eventClass = 0;
    uint32_t kind = 0;
    EventTime time = 0;
    int references = 1;
    std::vector<Parameter> parameters;
    WindowRef window = nullptr;         // where it happened
    bool classicOnly = false;           // posted as a classic event: no handler sees it
    std::vector<EventTargetRef> seenBy; // targets that had it already
    std::optional<DeviceState> devices; // of what the user did: as it left them
    uint32_t number = 0;                // of what the user did, counted from 1

    // A place is kept as two doubles, so that fractions of a pixel survive.
    void SetPlace(OSType name, double x, double y);
};

// Of kEventClassApplication: the desktop's window has another size, and the screen follows when it is this event's
// turn.
inline constexpr uint32_t kEventAppScreenResized = 100;
// Of the same class: a letter that Mac Roman lacks was typed. Where no text is being typed, its key counts.
inline constexpr uint32_t kEventForeignLetter = 101;
inline constexpr OSType kEventParamForeignLetter = 'flet';
// Of the same class: a field has taken question marks for pasted letters. The user is told when it is done with the
// key.
inline constexpr uint32_t kEventLettersReplaced = 102;

struct EventReleaser {
    void operator()(EventRef event) const { ReleaseEvent(event); }
};
using OwnedEvent = std::unique_ptr<CarbonEvent, EventReleaser>;
OwnedEvent MakeEvent(uint32_t eventClass, uint32_t kind);

inline uint32_t TicksOfEvent(EventRef event) { return static_cast<uint32_t>(event->time * 60 + 0.5); }
// Event times are whole ticks, so that every way of computing ticks from them gives the same.
inline EventTime TimeOfTicks(uint32_t ticks) { return ticks / 60.0; }

void QueueEvent(OwnedEvent event);
void LookAtAllEvents(); // some that nobody could take may be taken now
// Runs the handlers of activation events that wait; what they leave is handed out the classic way.
void SettleActivation();
// Events of a window that goes are dropped.
void ForgetWindowEvents(WindowRef window);
EventMask ClassicMaskOf(const CarbonEvent& event);

bool HasHandlerFor(EventTargetRef target, EventTypeSpec type);
// Sends the event where it belongs (window, application), then the standard handling. True when somebody took it.
bool DispatchEvent(EventRef event);

// Reads the desktop when that was not done in the last milliseconds.
void GlanceAtDesktop();
// Reads it now, after waiting up to `seconds` for input.
void ReadDesktop(double seconds);
// The pointer in screen pixels, and whether a button is held, as far as the program has followed the user.
Point PointerPlace();
bool IsButtonHeld();
// The release of the last press was handed out: whoever took it has used up the press.
bool IsPressOver();
// The number of the last thing that the user has done until now.
uint32_t LastInputNumber();
// The first waiting event of these types, taken out; null when there is none.
OwnedEvent TakeQueuedEvent(std::span<const EventTypeSpec> types);

// Calls `follow` with each new place of the pointer until the button is up or it answers false.
void FollowDrag(Point start, const PumpOptions& options, const std::function<bool(Point)>& follow);

void RunDueTimers();
double SecondsToNextTimer(); // below 0: there is none

// The pointer moved without a button: cursor events, tracking regions.
void FollowPointer(EventRef moved);
void ForgetTrackingRegions(WindowRef window);
// The desktop's window got another size.
void ScreenResized(int width, int height);
void ApplicationActivated(bool active);
// Handlers of the first window that waits for redrawing run; the window that must be told the classic way, or null.
WindowRef ServeUpdate(bool again);
OSStatus StandardWindowHandling(WindowRef window, EventRef event);
// Whether a dialog keeps this window from input.
bool IsWindowBlocked(WindowRef window);
bool IsOverDocument(Point where); // that takes input: over its picture, and no menu, palette or scroll bar

void FilesArrived(const std::vector<std::string>& paths, bool dropped, Point where);
void QuitRequested();
void ScreensChanged();
// Before the first event: the program was started without files, when none have come.
void ProgramStarted();
// Offers files that were dropped on a window to its drag handlers; false: the program is to open them.
bool TakeDroppedFiles(EventRef event);
bool HoldsFiles(const CarbonEvent& event); // which are held
bool DropFiles(const std::vector<std::string>& paths, Point where);
// The pen's last coming or going is told again.
void RepeatProximity();
void ClipboardChanged();
uintptr_t MessageOfAppleEvent(EventRef event);
