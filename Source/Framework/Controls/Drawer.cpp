/*
 * Slides a panel in and out by moving a picture of it in an overlay window while the real window
 * is hidden. A press elsewhere publishes false, and the change of the boolean source reaches
 * onSourceChanged, which calls setOpen and announces the toggle. setOpen sets the width and window
 * order and starts the slide; a timer then drives animationTimer until endAnimation clears the
 * shared animation record.
 */
#include "Source/Framework/Controls/Drawer.h"

#include "Platform/Exchange/Drag.h"
#include "Source/Dialogs/Cursors.h"
#include "Source/DocumentView/EditArea.h"
#include "Source/DocumentView/Tools/ToolCommands.h"
#include "Source/Fonts/InterfaceFonts.h"
#include "Source/Framework/StringTable.h"

namespace Tessary::Umbrane::Framework {

namespace {

DataSource<std::wstring> g_OpenCloseButtonTooltip(DataSourceNames::kDrawerOpenCloseButtonTooltip, L"");

} // namespace

// The layout's width is the open one, so openWidth takes it before a closed drawer narrows bounds
// to closedWidth.
Drawer::Drawer(Object* parent, const Attributes& attributes)
    : WindowObject(parent, attributes), open(attributes["state"] == "open"), openWidth(bounds.width) {
    attributes.read("animation-time", animationTime);
    attributes.read("closed-width", closedWidth);
    attributes.read("open-height", openHeight);
    if (!open) bounds.width = closedWidth;
}

void Drawer::create() {
    onParentSizeChanged();
    createWindow(kFloatingWindowClass,
                 kWindowNoTitleBarAttribute | kWindowNoShadowAttribute | kWindowNoActivatesAttribute);
    if (window) SetAutomaticControlDragTrackingEnabledForWindow(window, true);
    installWindowEventHandler({{kEventClassWindow, kEventWindowCursorChange}});
    installApplicationEventHandler(
        {{kEventClassMouse, kEventMouseDown}, {kEventClassApplication, kEventAppDeactivated}});
    Object::create();
}

Rect Drawer::getContentBounds() const { return Mac::toGlobal(Mac::windowOfParent(*this), bounds); }

void Drawer::onSourceChanged(const IDataSource* source) {
    const bool* opens = valueOf<bool>(source);
    if (!opens) return;
    setOpen(*opens);
    updateTooltip();
    notify(Messages::kDrawer_Toggle, {{Messages::kDrawer_Toggle, open ? "open" : "close"}});
}

void Drawer::notify(const std::string& message, const Attributes& parameters) {
    if (message == Messages::kApplication_FinishedLoading) updateTooltip();
    Object::notify(message, parameters);
}

void Drawer::updateTooltip() const {
    const std::wstring key = open ? L"Close Brush Drawer" : L"Open Brush Drawer";
    g_OpenCloseButtonTooltip = String::Table::instance()->getString(L"Toolbox Tooltips", key);
}

void Drawer::setOpen(bool opens) {
    if (open == opens) return;
    // A slide still running is cut off first; with its overlay gone, isWindowShown lets the real
    // window show again.
    endAnimation();
    updateNative();
    // Closing must start here, while bounds and window are still those of the open drawer, since
    // the overlay takes its place and picture from them. Opening waits for the end for the same
    // reason.
    if (!opens) startAnimation(false);
    open = opens;
    bounds.width = open ? openWidth : closedWidth;
    getParentPtr()->notify(Messages::kDrawer_Resize);
    if (!window) return;
    const WindowRef shelf = Mac::windowOfParent(*this);
    if (open)
        BringToFront(shelf), BringToFront(window);
    else // palettes lie over it
        SendBehind(window, nullptr), SendBehind(shelf, nullptr);
    ChangeWindowAttributes(window, open ? kWindowNoAttributes : kWindowNoShadowAttribute,
                           open ? kWindowNoShadowAttribute : kWindowNoAttributes);
    if (opens) startAnimation(true);
}

// --- Sliding

void Drawer::startAnimation(bool opening) {
    constexpr int kFramesPerSecond = 60;
    if (!window || !visible || animationTime <= 0) return;
    const ::Rect place = getContentBounds().getMacRect();
    if (CreateNewWindow(kOverlayWindowClass, kWindowIgnoreClicksAttribute, &place, &animation.overlay) != noErr) return;
    animation.image = NSWindowGetCGImageRef(window);
    animation.opening = opening;
    // 250 ms gives 15 frames. Below 17 ms the division gives 0, so the minimum of 1 keeps
    // animationTimer from dividing by zero.
    animation.frames = std::max(1, animationTime * kFramesPerSecond / 1000);
    const auto tick = [](EventLoopTimerRef, void* drawer) { static_cast<Drawer*>(drawer)->animationTimer(); };
    InstallEventLoopTimer(GetMainEventLoop(), 1.0 / kFramesPerSecond, 1.0 / kFramesPerSecond, tick, this,
                          &animation.timer);
    // Frame 0 is drawn before the overlay appears. Only then does updateNative hide the real
    // window, as isWindowShown is false while an overlay exists.
    animationTimer();
    ShowHide(animation.overlay, true);
    updateNative();
}

void Drawer::animationTimer() {
    if (animation.frame >= animation.frames) {
        endAnimation();
        return updateNative();
    }
    // The frame counts even if drawing fails below, so the slide still ends. With widths of 251
    // and 51 and 10 frames, frame 5 hides 100 of the 200 pixels; opening starts at 200, closing at
    // 0.
    const float progress = static_cast<float>(animation.frame++) / static_cast<float>(animation.frames);
    const float hidden =
        std::round(static_cast<float>(openWidth - closedWidth) * (animation.opening ? 1 - progress : progress));
    const CGrafPtr port = GetWindowPort(animation.overlay);
    CGContextRef context = nullptr;
    if (QDBeginCGContext(port, &context) != noErr) return;
    CGRect all = CGRectMake(0, 0, CGImageGetWidth(animation.image), CGImageGetHeight(animation.image));
    CGContextClearRect(context, all);
    all.origin.x = -hidden;
    CGContextDrawImage(context, all, animation.image);
    QDEndCGContext(port, &context);
}

// May run when nothing slides: null handles are passed over, and the reset record leaves a second
// call nothing to free. The timer goes first, as its ticks use the overlay and the image.
void Drawer::endAnimation() {
    if (animation.timer) RemoveEventLoopTimer(animation.timer);
    if (animation.overlay) DisposeWindow(animation.overlay);
    CGImageRelease(animation.image);
    animation = {};
}

// --- Events

OSStatus Drawer::windowEventHandler(EventHandlerCallRef, EventRef) {
    if (UmbrEditArea* area = UmbrEditArea::GetCurrent())
        Tools::CToolSelector::GetCurrentTool()->EraseGhost(area, false);
    set_arrow_cursor();
    return eventNotHandledErr;
}

// Its own palette has the button that closes it.
OSStatus Drawer::applicationEventHandler(EventHandlerCallRef, EventRef event) {
    // Presses in the palette's window are left to its button, while a deactivation is never
    // nearby. The event is passed on, so a press still reaches its target.
    const bool nearby =
        GetEventClass(event) == kEventClassMouse &&
        (contentContains(event) ||
         EventParameter<WindowRef>(event, kEventParamWindowRef, typeWindowRef) == Mac::windowOfParent(*this));
    if (open && !nearby) publish(false);
    return eventNotHandledErr;
}

} // namespace Tessary::Umbrane::Framework
