// The program's one event queue: pointer, keys, updates, activation and idle events, stamped by one clock of 1/60 s
// (TickCount in Basics/Time.h). Everything that waits, waits here.
#pragma once

#include "Platform/Basics/Types.h"

#include <functional>

class Region;
using RgnHandle = Region*;

using EventKind = uint16_t;
using EventMask = uint16_t;
using EventModifiers = uint16_t;

enum : EventKind {
    nullEvent = 0,
    mouseDown = 1,
    mouseUp = 2,
    keyDown = 3,
    keyUp = 4,
    autoKey = 5,
    updateEvt = 6,
    activateEvt = 8,
    osEvt = 15,
    kHighLevelEvent = 23,
};

enum : EventMask {
    mDownMask = 1 << mouseDown,
    mUpMask = 1 << mouseUp,
    keyDownMask = 1 << keyDown,
    keyUpMask = 1 << keyUp,
    autoKeyMask = 1 << autoKey,
    updateMask = 1 << updateEvt,
    activMask = 1 << activateEvt,
    highLevelEventMask = 0x0400,
    osMask = 1 << osEvt,
    everyEvent = 0xFFFF,
};

// No other bit ever appears in the modifiers of an event, except activeFlag in an activateEvt.
enum : EventModifiers {
    activeFlag = 0x0001,
    cmdKey = 0x0100,
    shiftKey = 0x0200,
    alphaLock = 0x0400,
    optionKey = 0x0800,
    controlKey = 0x1000,
};

// The message of a key event: character in Mac Roman, then the key's code on a US keyboard.
inline constexpr uint32_t charCodeMask = 0x000000FF;
inline constexpr uint32_t keyCodeMask = 0x0000FF00;

// The message of an osEvt: its kind in the highest of 32 bits.
inline constexpr uint32_t mouseMovedMessage = 0xFA;
inline constexpr uint32_t suspendResumeMessage = 0x01;
inline constexpr uint32_t resumeFlag = 1;
inline constexpr uint32_t convertClipboardFlag = 2;

struct EventRecord {
    EventKind what = nullEvent;
    uintptr_t message = 0; // of an update or activate event: the WindowRef
    uint32_t when = 0;     // ticks
    Point where;           // on the whole screen
    EventModifiers modifiers = 0;
};

// Hands out the next event that no installed handler has dealt with; false with a null event when `sleep` ticks have
// passed without one. With a region (global), an osEvt tells when the pointer is outside it. Runs timers meanwhile.
bool WaitNextEvent(EventMask mask, EventRecord* event, uint32_t sleep, RgnHandle mouseRegion);
// Takes a waiting event of these kinds, without waiting; the others stay in order.
bool GetNextEvent(EventMask mask, EventRecord* event);
// Looks at it and leaves it there. Sees input that arrived while the program was busy, and runs no handler.
bool EventAvail(EventMask mask, EventRecord* event);
// Drops waiting presses, releases and keys of the first mask, up to the first event of the second.
void FlushEvents(EventMask which, EventMask stop);
OSErr PostEvent(EventKind what, uint32_t message);

// True when Escape or command-period waits; takes that key press out.
bool CheckEventQueueForUserCancel();

// The devices as the user had them at what the program handles: what came after a press's release still waits.
bool Button();
uint32_t GetCurrentButtonState(); // a bit for each button held
uint32_t GetCurrentKeyModifiers();
void GetMouse(Point* local); // in the current port
void GetGlobalMouse(Point* global);
using KeyMap = uint8_t[16]; // key code k is down when bit k % 8 of byte k / 8 is set
void GetKeys(KeyMap keys);

// True while the button has been held since the last mouse-down, and once more when it was let go in another place.
bool StillDown();
// Waits until the pointer has left this global point (true) or the button is up (false).
bool WaitMouseMoved(Point initial);
// Ticks within which two clicks are a double click.
uint32_t GetDblTime();
// Waits, showing first what was drawn.
void Delay(uint32_t ticks, uint32_t* finalTicks);
void SysBeep(int16_t duration); // one short sound, whatever the duration; returns at once

// The inner loop on which every tracking loop and every wait stands. It may run inside itself. It reads the desktop
// and shows what was drawn; it hands out no events.
struct PumpOptions {
    double timeout = -1;  // in seconds; below 0: none
    bool timers = false;  // event-loop timers may fire
    bool updates = false; // handlers of windows that wait for redrawing may run
};
enum class PumpResult { done, timedOut, closed }; // closed: the desktop is gone, and no input will come any more
PumpResult PumpUntil(const std::function<bool()>& condition, const PumpOptions& options = {});
