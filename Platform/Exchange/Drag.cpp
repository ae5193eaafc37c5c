/*
 * Carries data from one place on the screen to another and tells windows and controls about it on
 * the way. A caller fills a DragSession with items, each holding its data in one or more flavors,
 * and TrackDrag then follows the pointer until the button is up. At each new place DragPicture
 * moves the image and DragPlace sends enter, within and leave messages; its Drop offers the data
 * first to the control, then to the window's receive handlers. Files that come from outside take
 * the same way through DragPlace, without tracking. Handlers and controls that take drops stand in
 * lists shared by all drags.
 */
#include "Platform/Exchange/Drag.h"

#include "Platform/Controls/Controls.h"
#include "Platform/Drawing/CoreGraphics.h"
#include "Platform/Windows/WindowInternals.h"

#include <cstring>

struct DragSession {
    struct Flavor {
        FlavorType type = 0;
        uint32_t flags = 0;
        std::vector<uint8_t> data;
    };
    struct Item {
        // The caller's own number for the item, not its position in the list.
        DragItemRef reference = 0;
        std::vector<Flavor> flavors;
    };
    std::vector<Item> items;
    Point mouse;
    uint32_t attributes = 0;
    bool zoomsBack = true;
    // Nothing here retains or releases the image, so it must live until TrackDrag has drawn it
    // into the picture's window.
    CGImageRef image = nullptr;
    CGPoint imageOffset;
    // Empty while nothing is hilited, which is how HideDragHilite knows that there is nothing to
    // undo.
    Region hilited; // on the screen

    // The result points into the vectors, so adding an item or flavor may make it void.
    const Flavor* Find(DragItemRef item, FlavorType type) const {
        const auto found = std::ranges::find(items, item, &Item::reference);
        if (found == items.end()) return nullptr;
        const auto flavor = std::ranges::find(found->flavors, type, &Flavor::type);
        return flavor == found->flavors.end() ? nullptr : &*flavor;
    }
};

namespace {

// With a null window the handler serves the windows that have no tracking handler of their own;
// HandlersFor makes the choice.
struct TrackingHandler {
    DragTrackingHandlerUPP procedure;
    WindowRef window;
    void* data;
};
struct ReceiveHandler {
    DragReceiveHandlerUPP procedure;
    WindowRef window;
    void* data;
};

std::vector<TrackingHandler>& TrackingHandlers() {
    static std::vector<TrackingHandler> handlers;
    return handlers;
}
std::vector<ReceiveHandler>& ReceiveHandlers() {
    static std::vector<ReceiveHandler> handlers;
    return handlers;
}
std::vector<ControlRef>& DropControls() {
    static std::vector<ControlRef> controls;
    return controls;
}

// A copy: handlers may install and remove others.
template <class Handler>
std::vector<Handler> HandlersFor(const std::vector<Handler>& all, WindowRef window) {
    std::vector<Handler> found;
    std::ranges::copy_if(all, std::back_inserter(found), [=](const Handler& one) { return one.window == window; });
    // A window's own handlers replace the general ones and don't add to them. With one handler for
    // window A and one for null, A gets only its own, and window B gets the general one.
    if (found.empty() && window)
        std::ranges::copy_if(all, std::back_inserter(found), [](const Handler& one) { return !one.window; });
    return found;
}

// Sends the messages in the order given, each to all handlers before the next. The list is read
// anew for each message, so a handler installed during one hears the following one.
void Tell(DragRef drag, WindowRef window, std::initializer_list<DragTrackingMessage> messages) {
    if (!IsValidWindowPtr(window)) return;
    for (const DragTrackingMessage message : messages)
        for (const TrackingHandler& handler : HandlersFor(TrackingHandlers(), window))
            handler.procedure(message, window, handler.data, drag);
}

// Sends a control event about the drag, with the mouse in screen coordinates. It goes to this
// control alone, since DropControlAt has already chosen the one that takes drops.
OSStatus TellControl(DragRef drag, ControlRef control, uint32_t kind, bool* accepts = nullptr) {
    const OwnedEvent event = MakeEvent(kEventClassControl, kind);
    SetParameter(event.get(), kEventParamDirectObject, typeControlRef, control);
    SetParameter(event.get(), kEventParamDragRef, typeDragRef, drag);
    event->SetPlace(kEventParamMouseLocation, drag->mouse.h, drag->mouse.v);
    const OSStatus status =
        SendEventToEventTargetWithOptions(event.get(), GetControlEventTarget(control), kEventTargetDontPropagate);
    // The handler answers through this parameter of the event; without an answer the drop counts
    // as refused.
    if (accepts) *accepts = EventParameter(event.get(), kEventParamControlWouldAcceptDrop, typeBoolean, false);
    return status;
}

ControlRef DropControlAt(WindowRef window, Point global) {
    if (!window || DropControls().empty()) return nullptr;
    const Point local{static_cast<int16_t>(global.v - window->content.top),
                      static_cast<int16_t>(global.h - window->content.left)};
    // One that takes drops also takes those on the controls inside it.
    ControlRef control = FindControlUnderMouse(local, window, nullptr);
    // Climbs from the control under the pointer to the nearest one in the list. There is no result
    // when the climb runs out of parents.
    while (control && std::ranges::find(DropControls(), control) == DropControls().end())
        if (GetSuperControl(control, &control) != noErr) return nullptr;
    return control;
}

// Where the drag is now: its window and the control that would take it.
class DragPlace {
public:
    explicit DragPlace(DragRef drag) : drag_(drag) {}

    // Must be called with the starting place before Drop. The mouse and attributes are updated
    // first, so handlers that are told of leaving already see the new place.
    void MoveTo(Point global) {
        drag_->mouse = global;
        WindowRef window = nullptr;
        if (FindWindow(global, &window) == inMenuBar) window = nullptr;
        // The window under the first place counts as the sender for the rest of the drag.
        if (!started_) sender_ = window;
        started_ = true;
        // Only the mark of having left the sender survives from move to move. Over the sender the
        // drag is inside application and window; outside, inside the application and marked as
        // having left; back again, all three bits are set.
        drag_->attributes = (drag_->attributes & kDragHasLeftSenderWindow) | kDragInsideSenderApplication;
        drag_->attributes |= window == sender_ ? kDragInsideSenderWindow : kDragHasLeftSenderWindow;

        if (window != window_) {
            // The control is left before its window, and the old window before the new one is
            // entered, so the messages nest properly.
            LeaveControl();
            Tell(drag_, window_, {kDragTrackingLeaveWindow, kDragTrackingLeaveHandler});
            window_ = window;
            Tell(drag_, window_, {kDragTrackingEnterHandler, kDragTrackingEnterWindow});
        }
        Tell(drag_, window_, {kDragTrackingInWindow});
        const ControlRef control = DropControlAt(window_, global);
        // A control that refuses is remembered too, so it isn't asked again at each movement while
        // the pointer stays on it.
        if (control != control_) {
            LeaveControl();
            control_ = control;
            if (control_) TellControl(drag_, control_, kEventControlDragEnter, &accepts_);
        }
        if (control_ && accepts_) TellControl(drag_, control_, kEventControlDragWithin);
    }

    // Returns whether someone took the data. The control comes first if it accepted on entry; then
    // the window's handlers are tried until one returns noErr.
    bool Drop() {
        bool taken = control_ && accepts_ && TellControl(drag_, control_, kEventControlDragReceive) == noErr;
        if (!taken && IsValidWindowPtr(window_))
            for (const ReceiveHandler& handler : HandlersFor(ReceiveHandlers(), window_)) {
                taken = handler.procedure(window_, handler.data, drag_) == noErr;
                // A handler may have closed the window, and the remaining ones must not be called
                // with it.
                if (taken || !IsValidWindowPtr(window_)) break;
            }
        // A control that took the drop gets no leave event; the window's tracking handlers below
        // get theirs in either case.
        if (!taken) LeaveControl();
        Tell(drag_, window_, {kDragTrackingLeaveWindow, kDragTrackingLeaveHandler});
        HideDragHilite(drag_);
        return taken;
    }

private:
    void LeaveControl() {
        // Cleared before the event is sent, so that a nested call finds no control to leave a
        // second time. A control that refused on entry isn't told of leaving.
        if (const ControlRef control = std::exchange(control_, nullptr); control && accepts_)
            TellControl(drag_, control, kEventControlDragLeave);
        accepts_ = false;
    }

    DragRef drag_;
    WindowRef window_ = nullptr, sender_ = nullptr;
    ControlRef control_ = nullptr;
    bool accepts_ = false, started_ = false;
};

// The dragged picture, in a window that lets the pointer through.
class DragPicture {
public:
    explicit DragPicture(const DragSession& drag) : offset_(drag.imageOffset) {
        // Without an image, or when the window can't be made, window_ stays null and the drag goes
        // on without a picture.
        if (!drag.image) return;
        const auto width = static_cast<int16_t>(CGImageGetWidth(drag.image));
        const auto height = static_cast<int16_t>(CGImageGetHeight(drag.image));
        const Rect bounds{0, 0, height, width};
        constexpr WindowAttributes attributes = kWindowIgnoreClicksAttribute | kWindowNoConstrainAttribute;
        if (CreateNewWindow(kOverlayWindowClass, attributes, &bounds, &window_) != noErr) return;
        CGContextRef context = nullptr;
        if (QDBeginCGContext(GetWindowPort(window_), &context) == noErr) {
            CGContextDrawImage(context, CGRectMake(0, 0, width, height), drag.image);
            QDEndCGContext(GetWindowPort(window_), &context);
        }
        // Placed while still hidden, so it first appears at the pointer and not at the corner of
        // the screen.
        MoveTo(drag.mouse);
        ShowHide(window_, true);
    }
    ~DragPicture() {
        if (window_) DisposeWindow(window_);
    }
    // A copy would dispose of the same window twice.
    DragPicture(const DragPicture&) = delete;
    DragPicture& operator=(const DragPicture&) = delete;

    void MoveTo(Point mouse) {
        if (window_)
            MoveWindow(window_, static_cast<int16_t>(mouse.h + offset_.x), static_cast<int16_t>(mouse.v + offset_.y),
                       false);
    }

private:
    WindowRef window_ = nullptr;
    // From the pointer to the picture's top left corner: with an x of -8 and the mouse at h 100,
    // the window's left is 92.
    CGPoint offset_;
};

} // namespace

// --- A drag and what it carries

OSErr NewDrag(DragRef* drag) {
    *drag = new DragSession;
    return noErr;
}

// Frees the items and their copied data, but not the image. Only for drags from NewDrag; the one
// in DropFiles lives on the stack.
OSErr DisposeDrag(DragRef drag) {
    delete drag;
    return noErr;
}

OSErr AddDragItemFlavor(DragRef drag, DragItemRef item, FlavorType type, const void* data, size_t size,
                        uint32_t flags) {
    // A flavor can be added to an item only once; the first data stay.
    if (drag->Find(item, type)) return badDragFlavorErr;
    auto found = std::ranges::find(drag->items, item, &DragSession::Item::reference);
    // A new reference makes a new item at the end, so items are counted in the order of their
    // first flavor. The iterator is taken again because the insertion may move the vector.
    if (found == drag->items.end()) found = drag->items.insert(found, {item, {}});
    const auto* bytes = static_cast<const uint8_t*>(data);
    // The bytes are copied, so the caller may free its own at once.
    found->flavors.push_back({type, flags, {bytes, bytes + size}});
    return noErr;
}

OSErr CountDragItems(DragRef drag, uint16_t* count) {
    *count = static_cast<uint16_t>(drag->items.size());
    return noErr;
}

OSErr GetDragItemReferenceNumber(DragRef drag, uint16_t index, DragItemRef* item) {
    // The index counts from 1: with two items, 1 and 2 are valid, and 0 and 3 give badDragItemErr.
    if (index < 1 || index > drag->items.size()) return badDragItemErr;
    *item = drag->items[index - 1].reference;
    return noErr;
}

OSErr GetFlavorFlags(DragRef drag, DragItemRef item, FlavorType type, uint32_t* flags) {
    const auto* flavor = drag->Find(item, type);
    if (!flavor) return badDragFlavorErr;
    *flags = flavor->flags;
    return noErr;
}

OSErr GetFlavorDataSize(DragRef drag, DragItemRef item, FlavorType type, size_t* size) {
    const auto* flavor = drag->Find(item, type);
    if (!flavor) return badDragFlavorErr;
    *size = flavor->data.size();
    return noErr;
}

// On entry size holds the room in data, on return the bytes copied. Of 10 bytes, a request for 4
// from offset 8 yields 2; one from offset 15 is moved to 10 and yields 0, still with noErr.
OSErr GetFlavorData(DragRef drag, DragItemRef item, FlavorType type, void* data, size_t* size, size_t offset) {
    const auto* flavor = drag->Find(item, type);
    if (!flavor) return badDragFlavorErr;
    offset = std::min(offset, flavor->data.size());
    *size = std::min(*size, flavor->data.size() - offset);
    std::memcpy(data, flavor->data.data() + offset, *size);
    return noErr;
}

OSErr GetDragMouse(DragRef drag, Point* mouse, Point* pinned) {
    if (mouse) *mouse = drag->mouse;
    if (pinned) *pinned = drag->mouse;
    return noErr;
}

OSErr ChangeDragBehaviors(DragRef drag, uint32_t set, uint32_t clear) {
    if (clear & kDragBehaviorZoomBackAnimation) drag->zoomsBack = false;
    if (set & kDragBehaviorZoomBackAnimation) drag->zoomsBack = true;
    return noErr;
}

// To be called before TrackDrag, which draws the image and copies the offset at its start. A null
// offset puts the picture's corner at the pointer.
OSStatus SetDragImageWithCGImage(DragRef drag, CGImageRef image, const CGPoint* offset, uint32_t) {
    drag->image = image;
    drag->imageOffset = offset ? *offset : CGPoint{};
    return noErr;
}

// Returns only when the drag is over, with dragNotAcceptedErr when nobody took the data. Timers
// and redrawing go on meanwhile.
OSErr TrackDrag(DragRef drag, const EventRecord* event, RgnHandle outline) {
    // Set before the picture is made, because its constructor places the window by this point.
    drag->mouse = event->where;
    DragPlace place(drag);
    DragPicture picture(*drag);
    // FollowDrag doesn't report the start, so it is told here; this also settles which window is
    // the sender.
    place.MoveTo(event->where);
    FollowDrag(event->where, {.timers = true, .updates = true}, [&](Point now) {
        picture.MoveTo(now);
        place.MoveTo(now);
        return true;
    });
    return place.Drop() ? OSErr{noErr} : dragNotAcceptedErr;
}

OSErr ShowDragHilite(DragRef drag, RgnHandle frame, bool inside) {
    // Only one region is remembered, so an earlier hilite has to be undone before it is replaced.
    HideDragHilite(drag);
    // Inverted in the window that is current, so that drawing it again takes it away.
    constexpr int kWidth = 2;
    Region inner = *frame;
    InsetRgn(&inner, kWidth, kWidth);
    // Inside, only a rim of 2 pixels remains: of a frame 100 by 50, the inner 96 by 46 are left
    // out.
    drag->hilited = inside ? *frame - inner : *frame;
    InvertRgn(&drag->hilited);
    return noErr;
}

// Inverting the same region again restores the pixels. Once cleared, further calls do nothing, so
// Drop can call this whether or not a handler has hilited.
OSErr HideDragHilite(DragRef drag) {
    if (!drag->hilited.empty()) InvertRgn(&drag->hilited);
    drag->hilited.clear();
    return noErr;
}

// --- Who takes drops

OSErr InstallTrackingHandler(DragTrackingHandlerUPP handler, WindowRef window, void* data) {
    // Added without a look for duplicates: a handler installed twice for a window is called twice.
    TrackingHandlers().push_back({handler, window, data});
    return noErr;
}
OSErr InstallReceiveHandler(DragReceiveHandlerUPP handler, WindowRef window, void* data) {
    ReceiveHandlers().push_back({handler, window, data});
    return noErr;
}
OSErr RemoveTrackingHandler(DragTrackingHandlerUPP handler, WindowRef window) {
    // Removes every entry with this procedure and window, whatever its data.
    std::erase_if(TrackingHandlers(),
                  [=](const auto& one) { return one.procedure == handler && one.window == window; });
    return noErr;
}
OSErr RemoveReceiveHandler(DragReceiveHandlerUPP handler, WindowRef window) {
    std::erase_if(ReceiveHandlers(), [=](const auto& one) { return one.procedure == handler && one.window == window; });
    return noErr;
}

OSStatus SetControlDragTrackingEnabled(ControlRef control, bool enabled) {
    // Removed first in either case, so that a control enabled twice is listed once.
    std::erase(DropControls(), control);
    if (enabled) DropControls().push_back(control);
    return noErr;
}

// Controls that take drops get them in every window.
OSStatus SetAutomaticControlDragTrackingEnabledForWindow(WindowRef, bool) { return noErr; }

// Returns false without telling anyone when none of the paths can be resolved. The session ends
// with this call, so handlers must not keep its reference.
bool DropFiles(const std::vector<std::string>& paths, Point where) {
    DragSession drag;
    for (const std::string& path : paths) {
        HFSFlavor file;
        FInfo info;
        if (SpecFromPath(path, &file.fileSpec) != noErr) continue;
        // A file whose info can't be read is still dropped, with the type and creator that
        // HFSFlavor starts with.
        if (FSpGetFInfo(&file.fileSpec, &info) == noErr) {
            file.fileType = info.fdType;
            file.fileCreator = info.fdCreator;
        }
        // Numbers run on over skipped paths: if the second of three fails, the others become items
        // 1 and 2.
        AddDragItemFlavor(&drag, drag.items.size() + 1, flavorTypeHFS, &file, sizeof file, 0);
    }
    if (drag.items.empty()) return false;
    DragPlace place(&drag);
    // There was no tracking, so this one move does the entering, and asks the control whether it
    // accepts, before the drop.
    place.MoveTo(where);
    // MoveTo has taken the window under the files for the sender. With the bits cleared, the
    // handlers that Drop calls see a drag from outside the application.
    drag.attributes = 0;
    return place.Drop();
}
