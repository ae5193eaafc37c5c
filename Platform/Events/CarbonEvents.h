// Events with a class, a kind and named parameters; handlers that are installed on windows, controls and the
// application; timers; and the calls by which a drag follows the pointer.
//
// Handlers installed later run first. A handler that answers eventNotHandledErr lets the next one run, then the
// standard handling, then the target's parent: control, window, application.
#pragma once

#include "Platform/Events/EventQueue.h"

struct GrafPort;
using CGrafPtr = GrafPort*;
struct Window;
using WindowRef = Window*;
struct Control;
using ControlRef = Control*;

struct CarbonEvent;
using EventRef = CarbonEvent*;
struct EventTarget;
using EventTargetRef = EventTarget*;
struct EventHandlerCall;
using EventHandlerCallRef = EventHandlerCall*;
struct EventHandler;
using EventHandlerRef = EventHandler*;
struct EventLoop;
using EventLoopRef = EventLoop*;
struct EventLoopTimer;
using EventLoopTimerRef = EventLoopTimer*;
struct MouseTrackingRegion;
using MouseTrackingRef = MouseTrackingRegion*;

using EventTime = double; // seconds since start-up
using EventHandlerUPP = OSStatus (*)(EventHandlerCallRef call, EventRef event, void* data);
using EventLoopTimerUPP = void (*)(EventLoopTimerRef timer, void* data);

inline constexpr OSStatus eventNotHandledErr = -9874;
inline constexpr OSStatus eventParameterNotFoundErr = -9870;
inline constexpr OSStatus eventLoopTimedOutErr = -9875;
inline constexpr OSStatus eventLoopQuitErr = -9876;
inline constexpr OSStatus eventTargetGoneErr = -9877;

struct EventTypeSpec {
    uint32_t eventClass = 0;
    uint32_t eventKind = 0;
    friend bool operator==(const EventTypeSpec&, const EventTypeSpec&) = default;
};

enum : uint32_t {
    kEventClassMouse = 'mous',
    kEventClassKeyboard = 'keyb',
    kEventClassTextInput = 'text',
    kEventClassApplication = 'appl',
    kEventClassAppleEvent = 'eppc',
    kEventClassMenu = 'menu',
    kEventClassWindow = 'wind',
    kEventClassControl = 'cntl',
    kEventClassCommand = 'cmds',
    kEventClassTablet = 'tblt',
    kEventClassHIObject = 'hiob',
};

// kEventClassMouse
enum : uint32_t {
    kEventMouseDown = 1,
    kEventMouseUp = 2,
    kEventMouseMoved = 5,
    kEventMouseDragged = 6,
    kEventMouseEntered = 8,
    kEventMouseExited = 9,
    kEventMouseWheelMoved = 10,
};
// kEventClassKeyboard
enum : uint32_t { kEventRawKeyDown = 1, kEventRawKeyRepeat = 2, kEventRawKeyUp = 3, kEventRawKeyModifiersChanged = 4 };
// kEventClassApplication
enum : uint32_t {
    kEventAppActivated = 1,
    kEventAppDeactivated = 2,
    kEventAppQuit = 3,
};
// kEventClassAppleEvent
enum : uint32_t { kEventAppleEvent = 1 };
// kEventClassMenu
enum : uint32_t { kEventMenuOpening = 4, kEventMenuClosed = 5, kEventMenuPopulate = 9 };
// kEventClassCommand
enum : uint32_t { kEventCommandProcess = 1 };
// kEventClassHIObject
enum : uint32_t { kEventHIObjectInitialize = 2 };
// kEventClassTablet
enum : uint32_t { kEventTabletPoint = 1, kEventTabletProximity = 2 };
// kEventClassWindow
enum : uint32_t {
    kEventWindowUpdate = 1,
    kEventWindowDrawContent = 2,
    kEventWindowActivated = 5,
    kEventWindowDeactivated = 6,
    kEventWindowGetClickActivation = 7,
    kEventWindowShown = 24,
    kEventWindowHidden = 25,
    kEventWindowBoundsChanging = 26,
    kEventWindowBoundsChanged = 27,
    kEventWindowResizeStarted = 28,
    kEventWindowResizeCompleted = 29,
    kEventWindowDragStarted = 30,
    kEventWindowDragCompleted = 31,
    kEventWindowClosed = 32,
    kEventWindowClickContentRgn = 37,
    kEventWindowCursorChange = 40,
    kEventWindowCollapse = 66,
    kEventWindowClose = 72,
    kEventWindowZoom = 75,
    kEventWindowContextualMenuSelect = 78,
    kEventWindowGetIdealSize = 80,
    kEventWindowGetMinimumSize = 81,
    kEventWindowFocusAcquired = 200,
    kEventWindowPaint = 1013,
};
// kEventClassControl
enum : uint32_t {
    kEventControlHit = 1,
    kEventControlHitTest = 3,
    kEventControlDraw = 4,
    kEventControlSetFocusPart = 7,
    kEventControlSetCursor = 11,
    kEventControlContextualMenuClick = 12,
    kEventControlClick = 13,
    kEventControlGetAutoToggleValue = 15,
    kEventControlDragEnter = 18,
    kEventControlDragWithin = 19,
    kEventControlDragLeave = 20,
    kEventControlDragReceive = 21,
    kEventControlBoundsChanged = 154,
};

// Names of parameters, and the types they are asked for in.
enum : OSType {
    kEventParamDirectObject = '----',
    kEventParamMouseLocation = 'mloc',       // global; in a set-cursor event local to the window
    kEventParamWindowMouseLocation = 'wmou', // local to the window
    kEventParamMouseButton = 'mbtn',
    kEventParamClickCount = 'ccnt',
    kEventParamMouseWheelAxis = 'mwax',
    kEventParamMouseWheelDelta = 'mwdl',
    kEventParamMouseTrackingRef = 'mtrf',
    kEventParamKeyModifiers = 'kmod',
    kEventParamKeyCode = 'kcod',
    kEventParamKeyMacCharCodes = 'kchr',
    kEventParamTabletEventType = 'tblt',
    kEventParamTabletPointRec = 'tbrc',
    kEventParamTabletProximityRec = 'tbpx',
    kEventParamWindowRef = 'wind',
    kEventParamWindowPartCode = 'wpar',
    kEventParamClickActivation = 'clac',
    kEventParamOriginalBounds = 'obnd',
    kEventParamPreviousBounds = 'pbnd',
    kEventParamCurrentBounds = 'cbnd',
    kEventParamDimensions = 'dims',
    kEventParamAttributes = 'attr',
    kEventParamControlRef = 'ctrl',
    kEventParamControlPart = 'cprt',
    kEventParamControlValue = 'cval',
    kEventParamControlWouldAcceptDrop = 'cldg',
    kEventParamDragRef = 'drag',
    kEventParamCGContextRef = 'cntx',
    kEventParamMenuRef = 'menu',
    kEventParamHICommand = 'hcmd',

    typeWindowRef = 'wind',
    typeControlRef = 'ctrl',
    typeMenuRef = 'menu',
    typeDragRef = 'drag',
    typeCGContextRef = 'cntx',
    typeMouseTrackingRef = 'mtrf',
    typeQDPoint = 'QDpt',
    typeHIPoint = 'hipt', // two floats, x first, or two doubles, as the given size tells
    typeQDRectangle = 'qdrt',
    typeUInt32 = 'magn',
    typeSInt32 = 'long',
    typeUInt16 = 'ushr',
    typeSInt16 = 'shor',
    typeBoolean = 'bool',
    typeChar = 'TEXT',
    typeTabletPointRec = 'tbrc',
    typeTabletProximityRec = 'tbpx',
    typeMouseButton = 'mbtn',
    typeMouseWheelAxis = 'mwax',
    typeControlPartCode = 'cpar',
    typeClickActivationResult = 'clac',
    typeHICommand = 'hcmd',
    typeWildCardParameter = '****', // as it is
};

enum : uint16_t { kEventMouseButtonPrimary = 1, kEventMouseButtonSecondary = 2, kEventMouseButtonTertiary = 3 };
enum : uint16_t { kEventMouseWheelAxisX = 0, kEventMouseWheelAxisY = 1 };
enum : uint32_t {
    kActivateAndHandleClick = 0,
    kDoNotActivateAndHandleClick = 1,
    kActivateAndIgnoreClick = 2,
    kDoNotActivateAndIgnoreClick = 3,
};

// A pen's sample, in a mouse event or a tablet event. Where the tip was, with fractions of a pixel, tells
// kEventParamPenPlace: the mouse location rests during a tap.
struct TabletPointRec {
    int32_t absX = 0, absY = 0, absZ = 0;
    uint16_t buttons = 0;
    uint16_t pressure = 0;        // 0 to 65535
    int16_t tiltX = 0, tiltY = 0; // -32767 to 32767 for 64 degrees to the left or right, and to the user or away
    uint16_t rotation = 0;        // degrees times 64
    int16_t tangentialPressure = 0;
    uint16_t deviceID = 0;
};

struct TabletProximityRec {
    uint16_t vendorID = 0, tabletID = 0, pointerID = 0, deviceID = 0, systemTabletID = 0;
    uint16_t vendorPointerType = 0;
    uint32_t pointerSerialNumber = 0;
    uint64_t uniqueID = 0;       // the same for one physical pen end during a session
    uint32_t capabilityMask = 0; // 0x200 z, 0x400 pressure, 0x800 tangential pressure, 0x1000 tilt and rotation
    uint8_t pointerType = 0;     // 0 unknown, 1 pen, 2 cursor, 3 eraser
    uint8_t enterProximity = 0;
};

// --- An event and its parameters

enum : uint32_t { kEventAttributeNone = 0, kEventAttributeUserEvent = 1 };
OSStatus CreateEvent(void* allocator, uint32_t eventClass, uint32_t kind, EventTime when, uint32_t attributes,
                     EventRef* event);
EventRef RetainEvent(EventRef event);
void ReleaseEvent(EventRef event);
uint32_t GetEventClass(EventRef event);
uint32_t GetEventKind(EventRef event);
EventTime GetEventTime(EventRef event);
EventTime GetCurrentEventTime();
OSStatus GetEventParameter(EventRef event, OSType name, OSType type, OSType* actualType, size_t size,
                           size_t* actualSize, void* data);
OSStatus SetEventParameter(EventRef event, OSType name, OSType type, size_t size, const void* data);
// False when the event has no counterpart among the classic records.
bool ConvertEventRefToEventRecord(EventRef event, EventRecord* record);

// The same for C++ callers: the value, or the fallback when the event does not carry it.
template <class T>
T EventParameter(EventRef event, OSType name, OSType type, T fallback = {}) {
    T value;
    return GetEventParameter(event, name, type, nullptr, sizeof value, nullptr, &value) == noErr ? value : fallback;
}
template <class T>
void SetParameter(EventRef event, OSType name, OSType type, const T& value) {
    SetEventParameter(event, name, type, sizeof value, &value);
}

// --- Handlers

EventTargetRef GetApplicationEventTarget();
EventTargetRef GetWindowEventTarget(WindowRef window);
// Controls own their target: the control layer makes it with the window's as parent and disposes of it. A target may be
// disposed of while its handlers run.
EventTargetRef NewEventTarget(EventTargetRef parent);
void SetEventTargetParent(EventTargetRef target, EventTargetRef parent);
void DisposeEventTarget(EventTargetRef target);

OSStatus InstallEventHandler(EventTargetRef target, EventHandlerUPP handler, size_t count, const EventTypeSpec* types,
                             void* data, EventHandlerRef* installed);
OSStatus InstallApplicationEventHandler(EventHandlerUPP handler, size_t count, const EventTypeSpec* types, void* data,
                                        EventHandlerRef* installed);
OSStatus InstallWindowEventHandler(WindowRef window, EventHandlerUPP handler, size_t count, const EventTypeSpec* types,
                                   void* data, EventHandlerRef* installed);
OSStatus RemoveEventHandler(EventHandlerRef handler);
OSStatus AddEventTypesToHandler(EventHandlerRef handler, size_t count, const EventTypeSpec* types);
// Runs the rest of the chain now, the standard handling included.
OSStatus CallNextEventHandler(EventHandlerCallRef call, EventRef event);

enum : uint32_t { kEventTargetDontPropagate = 1 };
OSStatus SendEventToEventTarget(EventRef event, EventTargetRef target);
OSStatus SendEventToEventTargetWithOptions(EventRef event, EventTargetRef target, uint32_t options);
// The handling that follows when no handler of this target took the event; a layer installs its own once.
void SetStandardHandler(EventTargetRef target, std::function<OSStatus(EventRef)> handler);

// --- The queue, event by event

inline constexpr double kEventDurationForever = -1;
inline constexpr double kEventDurationNoWait = 0;
// The next event of these types (all when there are none), without running handlers; left in the queue unless `pull`.
// Menus and pop-ups follow the pointer, the wheel and the keys with it. Release the event afterwards.
OSStatus ReceiveNextEvent(size_t count, const EventTypeSpec* types, double timeout, bool pull, EventRef* event);
// The same without waiting and without taking: null when none is there. Not to be released.
EventRef FindQueuedEvent(size_t count, const EventTypeSpec* types);
// Off: every sample of a movement is delivered. Pen samples are never merged.
OSStatus SetMouseCoalescingEnabled(bool enabled, bool* previous);

// --- Following the pointer inside a mouse-down handler

enum : uint16_t {
    kMouseTrackingMouseDown = 1,
    kMouseTrackingMouseUp = 2,
    kMouseTrackingMouseExited = 3,
    kMouseTrackingMouseEntered = 4,
    kMouseTrackingMouseDragged = 5,
    kMouseTrackingKeyModifiersChanged = 6,
    kMouseTrackingTimedOut = 8,
    kMouseTrackingMouseMoved = 9,
};
using MouseTrackingResult = uint16_t;
// Waits until the pointer moves or the button goes up; the point is local to the port (null: the current one). A lost
// release counts as one. No update, activate or key event is delivered meanwhile.
OSStatus TrackMouseLocation(CGrafPtr port, Point* where, MouseTrackingResult* result);
OSStatus TrackMouseLocationWithOptions(CGrafPtr port, uint32_t options, double timeout, Point* where,
                                       uint32_t* modifiers, MouseTrackingResult* result);

// --- Regions of a window that tell when the pointer comes and goes

struct MouseTrackingRegionID {
    OSType signature = 0;
    int32_t id = 0;
};
enum : uint32_t { kMouseTrackingOptionsLocalClip = 0, kMouseTrackingOptionsGlobalClip = 1 };
OSStatus CreateMouseTrackingRegion(WindowRef window, RgnHandle region, RgnHandle clip, uint32_t options,
                                   MouseTrackingRegionID id, void* data, EventTargetRef target,
                                   MouseTrackingRef* tracking);
OSStatus ReleaseMouseTrackingRegion(MouseTrackingRef tracking);
OSStatus GetMouseTrackingRegionID(MouseTrackingRef tracking, MouseTrackingRegionID* id);

// --- Timers: they fire between handlers, from the main loop and from inner loops that allow them

EventLoopRef GetMainEventLoop();
// An interval of 0 makes a timer that fires once; it stays valid until it is removed, also inside its own procedure.
OSStatus InstallEventLoopTimer(EventLoopRef loop, double firstDelay, double interval, EventLoopTimerUPP procedure,
                               void* data, EventLoopTimerRef* timer);
OSStatus SetEventLoopTimerNextFireTime(EventLoopTimerRef timer, double delay);
OSStatus RemoveEventLoopTimer(EventLoopTimerRef timer);
