/*
 * Paints the ground on the main screen, either whole or as a frame around a clear work area.
 * create makes the window and its group before the data source is bound; the message that loading
 * has finished shows it and sets the mode, and later changes of the source store the preference
 * and set the mode again. Mode changes, resizes and new hints all end in Paint. The hint belongs
 * to the file and not to the window, so ShowOnGround can take one before a window exists.
 */
#include "Source/Framework/Controls/BackgroundWindow.h"

#include "Platform/Look/Look.h"
#include "Source/Dialogs/Monitors.h"
#include "Source/Framework/ItemFactory.h"
#include "Source/Program/Preferences.h"

#include <numbers>

namespace Tessary::Umbrane::Framework {

DataSource<int16_t> backgroundWindowStateDS(DataSourceNames::kBackgroundWindowSource, kBackgroundWindowMaximized);

// Looked up at each call, so no pointer outlives the window; null while the layout has none.
static Background_Window* Ground() {
    for (const auto& container : ItemFactory::instance()->getContainers())
        if (auto* background = dynamic_cast<Background_Window*>(container.get())) return background;
    return nullptr;
}

int32_t DragThreshold() {
    const Background_Window* background = Ground();
    return background ? background->DragThreshold() : Background_Window::kUsualDragThreshold;
}

static struct {
    ::Rect area;
    std::string text;
} hint;

void ShowOnGround(const ::Rect& area, const std::string& utf8) {
    // Saves a repaint when nothing would change; without text the area does not matter.
    if (utf8 == hint.text && (utf8.empty() || area == hint.area)) return;
    hint = {area, utf8};
    if (Background_Window* background = Ground()) background->Paint();
}

Background_Window::Background_Window(Object* parent, const Attributes& attributes)
    : WindowObject(parent, attributes), noBackgroundWindow(attributes["no-background-window"] == "yes") {
    attributes.readHex("color", *colour);
    // Without a colour of its own, Paint asks the Look for its ground each time.
    if (attributes["color"] == "ground") colour.reset();
    attributes.read("padding", padding);
    attributes.read("corner-radius", cornerRadius);
    attributes.read("drawer-corner-radius", drawerCornerRadius);
    attributes.read("drag-threshold", dragThreshold);
}

Background_Window::~Background_Window() {
    if (group) ReleaseWindowGroup(group);
}

Rect Background_Window::getContentBounds() const { return Rect(Monitors::instance().getMain(true)); }

void Background_Window::create() {
    createWindow(kOverlayWindowClass, kWindowIgnoreClicksAttribute);
    if (window) {
        installWindowEventHandler({{kEventClassWindow, kEventWindowDrawContent}});
        CreateWindowGroup(kWindowGroupAttrMoveTogether | kWindowGroupAttrLayerTogether, &group);
        SetWindowGroupParent(group, GetWindowGroupOfClass(kSimpleWindowClass));
        SetWindowGroup(window, group);
        SetWindowGroupLevel(group, 1);
    }
    // Binding tells the source's value, which must not replace the stored preference.
    backgroundWindowStateDS = prefs.background_window != 0;
    Object::create();
}

void Background_Window::notify(const std::string& message, const Attributes&) {
    if (message == Messages::kApplication_FinishedLoading) {
        show();
        // The layout's flag overrules the preference but does not change it, since this goes past
        // the data source.
        setMode(noBackgroundWindow ? kBackgroundWindowNormal : prefs.background_window);
    } else if (message == Messages::kMainFrame_Resize) {
        updateNative();
        Paint();
    }
}

void Background_Window::onSourceChanged(const IDataSource* source) {
    const int16_t* value = valueOf<int16_t>(source);
    if (!value) return;
    prefs.background_window = static_cast<uint8_t>(*value);
    setMode(*value);
}

void Background_Window::setMode(int16_t newMode) {
    mode = newMode;
    if (!window) return;
    // In normal mode the window joins the floating ones; group is kept for the way back.
    SetWindowGroup(window, mode != kBackgroundWindowNormal ? group : GetWindowGroupOfClass(kFloatingWindowClass));
    SendBehind(window, nullptr);
    Paint();
}

OSStatus Background_Window::windowEventHandler(EventHandlerCallRef, EventRef) {
    Paint();
    return noErr;
}

void Background_Window::Paint() {
    CGContextRef context = nullptr;
    if (!window || QDBeginCGContext(GetWindowPort(window), &context) != noErr) return;
    // The top byte is the opacity: 0x80FF0000 is red at 128 / 255, about half. The Look's colour
    // gets 0xFF there.
    const uint32_t fill = colour.value_or(0xFF000000 | Look::colours().ground);
    const auto channel = [&](int shift) { return static_cast<CGFloat>(fill >> shift & 0xFF) / 255; };
    CGContextSetRGBFillColor(context, channel(16), channel(8), channel(0), channel(24));
    const Rect all = getContentBounds();
    const CGRect whole = CGRectMake(0, 0, all.width, all.height);
    // The fill may be translucent and the work area is not painted, so old pixels must go first.
    CGContextClearRect(context, whole);
    if (mode > kBackgroundWindowNormal) {
        CGContextFillRect(context, whole);
    } else {
        CGContextAddRect(context, whole);
        CreatePath(context, all);
        // With the even-odd rule, what lies inside both rectangle and path counts twice and stays
        // clear.
        CGContextEOFillPath(context);
    }
    QDEndCGContext(GetWindowPort(window), &context);
    if (hint.text.empty()) return;
    const PortGuard port(GetWindowPort(window));
    ::Rect line = hint.area;
    // The hint comes in screen coordinates; on a screen that starts at left 1000, 1200 becomes
    // 200.
    OffsetRect(&line, static_cast<int16_t>(-all.left), static_cast<int16_t>(-all.top));
    Look::text(line, hint.text, Look::menuFont(), Look::colours().quiet, Look::Align::centre);
}

// The outline of what stays clear, with y upwards.
void Background_Window::CreatePath(CGContextRef context, const Rect& all) const {
    constexpr CGFloat kQuarter = std::numbers::pi_v<CGFloat> / 2, kLeftGap = 4;
    const Rect usable = Rect::getMainWindowRect();
    const CGFloat insetLeft = usable.left - all.left;
    // With y upwards this is the gap below the usable area: a screen 800 high from 0 and an area
    // 728 high from 22 leave 50.
    const CGFloat insetBottom = all.top + all.height - usable.top - usable.height;
    const CGFloat insetRight = all.left + all.width - usable.left - usable.width;
    const ::Rect docked = DockedMargins();
    const auto* cards = valueOf<int32_t>(DataSourceRegistry::instance().find(DataSourceNames::kDockedPalettesWidth));

    const CGFloat r = cornerRadius, d = drawerCornerRadius;
    const CGFloat left = insetLeft + kLeftGap + docked.left + padding;
    const CGFloat right = all.width - docked.right - (cards ? *cards : 0) - insetRight;
    const CGFloat top = all.height - docked.top - padding + 1;
    CGContextMoveToPoint(context, 0, 0);
    CGContextAddLineToPoint(context, insetLeft, 0);
    CGContextAddLineToPoint(context, insetLeft, insetBottom);
    // CGContextAddArc first draws a line from the current point to the start of its arc, which
    // makes the straight sides, so the arcs must follow each other along the outline. The two
    // lower ones curve outwards, the two upper ones round the corners.
    CGContextAddArc(context, left - d, insetBottom + d, d, -kQuarter, 0, false);
    CGContextAddArc(context, left + r, top - r, r, 2 * kQuarter, kQuarter, true);
    CGContextAddArc(context, right - r, top - r, r, kQuarter, 0, true);
    CGContextAddArc(context, right + r, insetBottom + r, r, -2 * kQuarter, -kQuarter, false);
    CGContextAddLineToPoint(context, all.width - insetRight + r, insetBottom);
    CGContextAddLineToPoint(context, all.width - insetRight, 0);
    CGContextClosePath(context);
}

} // namespace Tessary::Umbrane::Framework
