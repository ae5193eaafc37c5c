// Dragging things between windows of the program, and files from the desktop into it.
#pragma once

#include "Platform/Basics/Files.h"
#include "Platform/Events/CarbonEvents.h"

// In the path of a picture that came as pixels, not as a file: its folder goes when the program ends.
inline constexpr char kDroppedPictures[] = "/umbrane-dropped-";

struct DragSession;
using DragRef = DragSession*;
using DragItemRef = uintptr_t;
using FlavorType = OSType;
using DragTrackingMessage = int16_t;
struct CGImage;
using CGImageRef = CGImage*;
struct CGPoint;

enum : DragTrackingMessage {
    kDragTrackingEnterHandler = 1,
    kDragTrackingEnterWindow = 2,
    kDragTrackingInWindow = 3,
    kDragTrackingLeaveWindow = 4,
    kDragTrackingLeaveHandler = 5,
};
enum : uint32_t {
    kDragHasLeftSenderWindow = 1,
    kDragInsideSenderApplication = 2,
    kDragInsideSenderWindow = 4,
};
inline constexpr OSErr dragNotAcceptedErr = -1857;
inline constexpr OSErr badDragRefErr = -1850;
inline constexpr OSErr badDragItemErr = -1851;
inline constexpr OSErr badDragFlavorErr = -1852;
inline constexpr FlavorType flavorTypeHFS = 'hfs '; // a file from the desktop
struct HFSFlavor {
    OSType fileType = 0;
    OSType fileCreator = 0;
    uint16_t fdFlags = 0;
    FSSpec fileSpec;
};
inline constexpr uint32_t kDragBehaviorZoomBackAnimation = 1;

// --- A drag and what it carries

OSErr NewDrag(DragRef* drag);
OSErr DisposeDrag(DragRef drag);
OSErr AddDragItemFlavor(DragRef drag, DragItemRef item, FlavorType type, const void* data, size_t size, uint32_t flags);
OSErr CountDragItems(DragRef drag, uint16_t* count);
OSErr GetDragItemReferenceNumber(DragRef drag, uint16_t index, DragItemRef* item);      // from 1
OSErr GetFlavorFlags(DragRef drag, DragItemRef item, FlavorType type, uint32_t* flags); // an error when it has none
OSErr GetFlavorDataSize(DragRef drag, DragItemRef item, FlavorType type, size_t* size);
OSErr GetFlavorData(DragRef drag, DragItemRef item, FlavorType type, void* data, size_t* size, size_t offset);
OSErr GetDragMouse(DragRef drag, Point* mouse, Point* pinned); // global; either may be null
OSErr ChangeDragBehaviors(DragRef drag, uint32_t set, uint32_t clear);
OSStatus SetDragImageWithCGImage(DragRef drag, CGImageRef image, const CGPoint* offset, uint32_t flags);
// Follows the pointer until the release and drops there; dragNotAcceptedErr when nobody took it.
OSErr TrackDrag(DragRef drag, const EventRecord* event, RgnHandle outline);
OSErr ShowDragHilite(DragRef drag, RgnHandle frame, bool inside);
OSErr HideDragHilite(DragRef drag);

// --- Windows and controls that take drops. A null window stands for all that have no handler of their own.

using DragTrackingHandlerUPP = OSErr (*)(DragTrackingMessage message, WindowRef window, void* data, DragRef drag);
using DragReceiveHandlerUPP = OSErr (*)(WindowRef window, void* data, DragRef drag);
OSErr InstallTrackingHandler(DragTrackingHandlerUPP handler, WindowRef window, void* data);
OSErr InstallReceiveHandler(DragReceiveHandlerUPP handler, WindowRef window, void* data);
OSErr RemoveTrackingHandler(DragTrackingHandlerUPP handler, WindowRef window);
OSErr RemoveReceiveHandler(DragReceiveHandlerUPP handler, WindowRef window);
OSStatus SetControlDragTrackingEnabled(ControlRef control, bool enabled);
OSStatus SetAutomaticControlDragTrackingEnabledForWindow(WindowRef window, bool enabled);
