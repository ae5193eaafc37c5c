// Lines, pictures, group boxes and panes that the program draws; controls by classic procedure id or from resources.
#include "Platform/Basics/Endian.h"
#include "Platform/Basics/Resources.h"
#include "Platform/Basics/Text.h"
#include "Platform/Controls/ControlRecord.h"
#include "Platform/Controls/HIView.h"
#include "Platform/Drawing/Images.h"
#include "Platform/Windows/Cursors.h"

#include <map>

// Supplies the plainer kinds of control and the older ways of asking for one. The kinds are
// subclasses of Control that override drawing and hit testing; a user pane hands both to
// procedures of the program. NewControl turns a procedure id into a call of the matching create
// function, and GetNewControl feeds it from a resource. Views of composited windows take another
// path: HIObjectCreate makes a hidden view without a window, HIViewAddSubview gives it one, and
// HIViewSetFrame then places it relative to its parent, so they are best called in that order.
struct ControlClass {
    std::vector<EventTypeSpec> types;
    EventHandlerUPP handler = nullptr;
    void* data = nullptr;
};

namespace {

// Answers no part for any point, so a press on the line hits nothing.
struct Separator : Control {
    using Control::Control;
    void draw() override { Look::separator(bounds); }
    ControlPartCode partAt(Point) const override { return kControlNoPart; }
};

struct GroupBox : Control {
    GroupBox(WindowRef owner, const Rect& place, std::string words) : Control(owner, place) {
        title = std::move(words);
    }
    void draw() override { Look::groupBox(bounds, title, font); }
    ControlPartCode partAt(Point) const override { return kControlNoPart; }
};

// Shows an image or a picture. The content record is copied, but the image or picture it points to
// is not retained here, so it has to stay alive as long as the control may draw.
struct PictureControl : Control {
    PictureControl(WindowRef owner, const Rect& place, const ControlButtonContentInfo* shown, bool onlyShows)
        : Control(owner, place), dontTrack(onlyShows) {
        if (shown) content = *shown;
    }
    void draw() override {
        if (content.contentType == kControlContentCGImageRef) {
            // An image is stretched to the bounds and dimmed when inactive; a picture further down
            // keeps its own size.
            if (content.u.imageRef) DrawImageInWindow(window, bounds, content.u.imageRef, !isActive());
            return;
        }
        // A picture given by resource id is fetched anew at each draw, and one that cannot be
        // found draws nothing.
        const auto picture = content.contentType == kControlContentPictRes
                                 ? GetPicture(content.u.resID)
                                 : reinterpret_cast<PicHandle>(content.u.picture);
        if (!picture) return;
        Rect place = (*picture)->picFrame;
        // Centres the frame by comparing sums of edges, which works wherever the frame starts.
        // With bounds from 100 to 200 and a frame from 10 to 42, the shift is (300 - 52) / 2 =
        // 124, giving 134 to 166.
        OffsetRect(&place, (bounds.left + bounds.right - place.left - place.right) / 2,
                   (bounds.top + bounds.bottom - place.top - place.bottom) / 2);
        DrawPicture(picture, &place);
    }
    ControlPartCode partAt(Point) const override { return dontTrack ? kControlNoPart : kControlPicturePart; }
    OSStatus setData(ControlPartCode, OSType tag, size_t size, const void* data) override {
        if (tag != kControlPictureHandleTag) return errDataNotSupported;
        if (!ReadControlData(&content.u.picture, size, data)) return paramErr;
        // The type decides which member of the union is read in draw, so it changes together with
        // the picture, and only after the read has succeeded.
        content.contentType = kControlContentPictHandle;
        refresh();
        return noErr;
    }
    ControlButtonContentInfo content;
    bool dontTrack;
};

// Leaves its look and its hit test to procedures installed through setData. Either may be missing:
// without the first nothing is drawn, without the second no point hits a part.
struct UserPane : Control {
    UserPane(WindowRef owner, const Rect& place, uint32_t wanted) : Control(owner, place) { features = wanted; }
    void draw() override {
        if (drawProcedure) drawProcedure(this, kControlEntireControl);
    }
    bool showsGround() const override { return false; }
    bool showsHover() const override { return false; }
    ControlPartCode partAt(Point where) const override {
        // The procedure takes a plain ControlRef, hence the cast away from const in this const
        // method.
        return hitTest ? hitTest(const_cast<UserPane*>(this), where) : kControlNoPart;
    }
    // Panes act on the press in their hit test; the release is theirs as well.
    ControlPartCode track(Point, ControlPartCode part, EventModifiers, ControlActionUPP) override { return part; }
    // Installing a procedure does not redraw the pane, unlike a new picture in PictureControl.
    OSStatus setData(ControlPartCode, OSType tag, size_t size, const void* data) override {
        if (tag == kControlUserPaneDrawProcTag) return ReadControlData(&drawProcedure, size, data) ? noErr : paramErr;
        if (tag == kControlUserPaneHitTestProcTag) return ReadControlData(&hitTest, size, data) ? noErr : paramErr;
        return errDataNotSupported;
    }
    ControlUserPaneDrawUPP drawProcedure = nullptr;
    ControlUserPaneHitTestUPP hitTest = nullptr;
};

// Drawn by handlers alone.
struct CustomControl : Control {
    using Control::Control;
    void draw() override {}
    bool showsGround() const override { return false; }
    bool showsHover() const override { return false; }
};

} // namespace

// Draws through a Core Graphics context on the window's port. QuickDraw counts down from the top
// and Core Graphics up from the bottom, so each rectangle is given by its distance from the port's
// lower edge. In a port from 0 to 400, an area from 50 to 90 gets y = 400 - 90 = 310 and height
// 40.
void DrawImageInWindow(WindowRef window, const Rect& area, CGImageRef image, bool dimmed) {
    CGrafPtr port = GetWindowPort(window);
    CGContextRef context = nullptr;
    if (QDBeginCGContext(port, &context) != noErr) return;
    const Rect& all = port->portRect;
    if (!port->clip.empty()) {
        // Just the rectangle around the clip region is used, so a region in several pieces also
        // lets the gaps between them be painted.
        const Rect clip = port->clip.bounds();
        CGContextClipToRect(
            context, CGRectMake(clip.left - all.left, all.bottom - clip.bottom, RectWidthOf(clip), RectHeightOf(clip)));
    }
    // Clip and alpha act on later drawing alone, so both must be set before the image is drawn.
    if (dimmed) CGContextSetAlpha(context, 0.4f);
    CGContextDrawImage(
        context, CGRectMake(area.left - all.left, all.bottom - area.bottom, RectWidthOf(area), RectHeightOf(area)),
        image);
    QDEndCGContext(port, &context);
}

OSStatus CreateSeparatorControl(WindowRef window, const Rect* bounds, ControlRef* control) {
    return MakeControl<Separator>(control, window, bounds);
}

OSStatus CreatePictureControl(WindowRef window, const Rect* bounds, const ControlButtonContentInfo* content,
                              bool dontTrack, ControlRef* control) {
    return MakeControl<PictureControl>(control, window, bounds, content, dontTrack);
}

OSStatus CreateUserPaneControl(WindowRef window, const Rect* bounds, uint32_t features, ControlRef* control) {
    return MakeControl<UserPane>(control, window, bounds, features);
}

// The create functions' results are not looked at; a control that is still null after the switch
// means failure or an unknown id, and null is returned. The title string is released before that
// test, so it is freed on both ways out.
ControlRef NewControl(WindowRef window, const Rect* bounds, ConstStr255Param title, bool visible, int16_t value,
                      int16_t minimum, int16_t maximum, int16_t procID, void* reference) {
    const std::string words = UTF8FromPascal(title);
    const CFStringRef text = CFStringCreateWithUTF8(words);
    ControlRef control = nullptr;
    switch (procID) {
    case pushButProc:
    case kControlPushButtonProc:
        CreatePushButtonControl(window, bounds, text, &control);
        break;
    case checkBoxProc:
    case kControlCheckBoxProc:
        CreateCheckBoxControl(window, bounds, text, value, false, &control);
        break;
    case radioButProc:
    case kControlRadioButtonProc:
        CreateRadioButtonControl(window, bounds, text, value, false, &control);
        break;
    case scrollBarProc:
    case kControlScrollBarLiveProc:
        // The view size of 0 stands for unknown; the two ids differ in whether the action runs
        // during a drag of the thumb.
        CreateScrollBarControl(window, bounds, value, minimum, maximum, 0, procID == kControlScrollBarLiveProc, nullptr,
                               &control);
        break;
    case kControlBevelButtonSmallBevelProc:
    case kControlBevelButtonNormalBevelProc:
        CreateBevelButtonControl(window, bounds, text, 0, 0, nullptr, 0, 0, 0, &control);
        break;
    case kControlSliderProc:
        CreateSliderControl(window, bounds, value, minimum, maximum, 0, 0, true, nullptr, &control);
        break;
    case kControlTabSmallProc:
        CreateTabsControl(window, bounds, &control);
        break;
    case kControlSeparatorLineProc:
        CreateSeparatorControl(window, bounds, &control);
        break;
    case kControlGroupBoxTextTitleProc:
        MakeControl<GroupBox>(&control, window, bounds, words);
        break;
    case kControlUserPaneProc:
        // The value carries the feature bits here. Going through 16 unsigned bits stops the sign
        // from spreading: -32768 becomes 0x8000, not 0xFFFF8000.
        CreateUserPaneControl(window, bounds, static_cast<uint16_t>(value), &control);
        break;
    case kControlEditTextProc:
        CreateEditUnicodeTextControl(window, bounds, text, false, nullptr, &control);
        break;
    case kControlStaticTextProc:
        CreateStaticTextControl(window, bounds, text, nullptr, &control);
        break;
    // A pop-up's minimum is its menu, its maximum the width of its title.
    case kControlPopupButtonProc:
        CreatePopupButtonControl(window, bounds, text, minimum, false, maximum, 0, 0, &control);
        break;
    default:
        break;
    }
    CFRelease(text);
    if (!control) return nullptr;
    control->reference = reference;
    // Scroll bars and sliders received their range on creation, with the value already clamped,
    // and a pop-up's numbers are no range at all. Copying them again would undo the clamp or turn
    // a menu id into a minimum.
    const bool hasOwnRange = procID == scrollBarProc || procID == kControlScrollBarLiveProc ||
                             procID == kControlSliderProc || procID == kControlPopupButtonProc;
    // Without a real range, such as 0 to 0, the control keeps what its create function set.
    if (!hasOwnRange && maximum > minimum) {
        control->minimum = minimum;
        control->maximum = maximum;
        control->value = value;
    }
    if (!visible) SetControlVisibility(control, false, true);
    return control;
}

// Reads the big-endian fields strictly in the order they are stored, where the maximum comes
// before the minimum; NewControl takes them the other way round.
ControlRef GetNewControl(int16_t id, WindowRef window) {
    Handle resource = GetResource('CNTL', id);
    if (!resource) return nullptr;
    BigReader record(HandleBytes(resource));
    const Rect bounds = record.GetRect();
    const int16_t value = record.Short();
    const bool visible = record.Short() != 0;
    const int16_t maximum = record.Short(), minimum = record.Short(), procID = record.Short();
    const int32_t reference = record.Int();
    Str255 title;
    SetPascal(title, record.Pascal());
    // One test after the last read covers the whole record, so a resource that is too short makes
    // no control.
    if (!record.Good()) return nullptr;
    // The stored reference has 32 bits and is widened with its sign to the size of a pointer.
    return NewControl(window, &bounds, title, visible, value, minimum, maximum, procID,
                      reinterpret_cast<void*>(intptr_t{reference}));
}

// --- Views of composited windows

OSStatus HIObjectCreate(CFStringRef, EventRef, HIObjectRef* object) {
    // The class and the event passed in are ignored, so each call makes the same kind of view,
    // without a place until HIViewSetFrame sets one.
    const Rect nowhere;
    // It gets its window with its parent.
    auto view = std::make_unique<CustomControl>(nullptr, nowhere);
    // Stays hidden until it is shown, for example with HIViewSetVisible.
    view->visible = false;
    *object = InstallLooseControl(std::move(view));
    return noErr;
}

// Window and event target are linked before embedding, since the view was made with neither window
// nor parent. The parent's window is read at this moment, so the parent must already have one.
OSStatus HIViewAddSubview(HIViewRef parent, HIViewRef child) {
    if (!IsValidControlHandle(parent) || !IsValidControlHandle(child)) return paramErr;
    child->window = parent->window;
    SetEventTargetParent(child->target, GetWindowEventTarget(parent->window));
    return EmbedControl(child, parent);
}

namespace {
// The root stands for the whole window.
Point originOf(HIViewRef view) {
    // A view without a parent, or directly below the root, counts from the window's own corner.
    if (!view->parent || !view->parent->parent) return {};
    return {view->parent->bounds.top, view->parent->bounds.left};
}
} // namespace

// Bounds are kept in window coordinates while the frame is relative to the parent. A parent at
// left 20, top 50 and a frame at 5, 10 of size 100 by 30 give left 25, top 60, right 125, bottom
// 90. Position and size each lose their fractions separately. Before the view is embedded, the
// frame is taken as it stands.
OSStatus HIViewSetFrame(HIViewRef view, const HIRect* frame) {
    const Point origin = originOf(view);
    Rect place;
    const int left = origin.h + static_cast<int>(frame->origin.x), top = origin.v + static_cast<int>(frame->origin.y);
    SetRect(&place, left, top, left + static_cast<int>(frame->size.width), top + static_cast<int>(frame->size.height));
    SetControlBounds(view, &place);
    return noErr;
}

OSStatus HIViewSetVisible(HIViewRef view, bool visible) { return SetControlVisibility(view, visible, true); }
