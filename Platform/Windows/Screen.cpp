// The screen picture: backdrop, windows with their frames, menu bar, menus. Only what changed is composed and shown.
#include "Platform/Events/LateInput.h"
#include "Platform/Windows/WindowInternals.h"

namespace {

// Builds the whole desktop picture in one pixel buffer and hands the changed rectangles to the
// host. Marking gathers areas in the shared stale region, and PresentScreen adds what was drawn
// into the windows' ports and the menu bar. It then composes each stale rectangle from the
// backdrop, or from the frontmost window that hides everything below, up to the front. A width of
// 0 means that there is no screen yet, and NeedScreen makes it at first use. A new size replaces
// the buffer first and moves the windows afterwards, back to remembered places where there are
// any.
struct {
    int width = 0, height = 0;
    std::vector<uint32_t> pixels;
    CGrafPtr port = nullptr; // over these pixels, for frames and shadows
    Region stale;
    CGrafPtr menuBar = nullptr;
    std::function<void(int)> menuBarResized;
} screen;

// The address and row length change with each new buffer and the height with the menu bar's port,
// so SizeScreen and SetMenuBarPort both have to call this.
void TellDrawing() {
    SetMainScreen(screen.width, screen.height, screen.pixels.data(), screen.width * 4, GetMBarHeight());
}

void SizeScreen(int width, int height) {
    // A Rect holds 16-bit coordinates, so 32767 is the largest side. A side of 0 is ruled out
    // because a width of 0 stands for no screen.
    width = std::clamp(width, 1, 32767);
    height = std::clamp(height, 1, 32767);
    screen.pixels = std::vector<uint32_t>(size_t(width) * height); // without room for them all stays as it is
    screen.width = width;
    screen.height = height;
    if (screen.port) DisposePort(screen.port);
    TellDrawing();
    // CreateNewPort is given no address, so the new pixels must have been announced by TellDrawing
    // before.
    screen.port = CreateNewPort();
    // ScreenBounds comes back through NeedScreen, which returns at once because the width is
    // already set. Called before that, the two would call each other without end.
    screen.stale = Region(ScreenBounds());
}

void NeedScreen() {
    if (screen.width) return;
    Look::setDark(CurrentHost().DarkDesktop());
    const HostRect size = CurrentHost().ScreenSize();
    SizeScreen(size.right - size.left, size.bottom - size.top);
}

// The sums are made as int and cut to the 16-bit range: a left edge of -32760 grown by 20 gives
// -32768 and doesn't wrap round to the far right.
Rect Grown(const Rect& rect, const Look::FrameSizes& by) {
    return {static_cast<int16_t>(std::max(-32768, rect.top - by.top)),
            static_cast<int16_t>(std::max(-32768, rect.left - by.left)),
            static_cast<int16_t>(std::min(32767, rect.bottom + by.bottom)),
            static_cast<int16_t>(std::min(32767, rect.right + by.right))};
}

Rect Common(const Rect& a, const Rect& b) {
    Rect common;
    SectRect(&a, &b, &common);
    return common;
}

bool Covers(const Rect& outer, const Rect& inner) {
    return outer.left <= inner.left && outer.top <= inner.top && outer.right >= inner.right &&
           outer.bottom >= inner.bottom;
}

// A window without a frame has radius 0, which lets Copy and Hides take their simple paths.
int CornerOf(const Window& window) {
    const Look::Frame frame = FrameOf(window);
    return frame == Look::Frame::none ? 0 : Look::cornerRadius(frame);
}

// How much of a pixel, of 256 parts, lies within a round corner whose outer pixel is 0, 0.
int CornerShare(int radius, int x, int y) {
    // Takes 16 sample points in the pixel and counts those within the circle, so the result is a
    // multiple of 16. With radius 1, 13 points of pixel 0, 0 lie inside, which gives 13 * 256 / 16
    // = 208.
    constexpr int kSteps = 4;
    int inside = 0;
    for (int sample = 0; sample < kSteps * kSteps; ++sample) {
        const double dx = radius - (x + (sample % kSteps + 0.5) / kSteps);
        const double dy = radius - (y + (sample / kSteps + 0.5) / kSteps);
        inside += dx * dx + dy * dy <= double(radius) * radius;
    }
    return inside * 256 / (kSteps * kSteps);
}

// Red and blue are reckoned in one multiplication, as the empty byte between them takes up the
// carry; green goes alone. The share runs from 0 to 256: at 128, 255 over 0 becomes 127. The top
// byte of the result is 0.
uint32_t Blend(uint32_t below, uint32_t above, int share) {
    const uint32_t redBlue = ((below & 0xFF00FF) * (256 - share) + (above & 0xFF00FF) * share) >> 8 & 0xFF00FF;
    const uint32_t green = ((below & 0x00FF00) * (256 - share) + (above & 0x00FF00) * share) >> 8 & 0x00FF00;
    return redBlue | green;
}

// Both premultiplied; the whole is weakened to `strength` of 256 parts.
uint32_t LayOver(uint32_t below, uint32_t above, int strength) {
    const uint32_t redBlue = (above & 0xFF00FF) * strength >> 8 & 0xFF00FF;
    const uint32_t green = (above & 0x00FF00) * strength >> 8 & 0x00FF00;
    // Rounded so that both ends are exact at full strength: alpha 255 leaves 0 of what is below,
    // alpha 0 leaves all 256 parts. Alpha 128 leaves 127.
    const int rest = 256 - ((above >> 24) * strength + 254) / 255;
    const uint32_t belowRedBlue = (below & 0xFF00FF) * rest >> 8 & 0xFF00FF;
    const uint32_t belowGreen = (below & 0x00FF00) * rest >> 8 & 0x00FF00;
    return std::min(redBlue + belowRedBlue, 0xFF00FFu) | std::min(green + belowGreen, 0x00FF00u);
}

// One picture to be laid on the screen. The round corners are measured from the outer rectangle
// and not from the picture's place, because title bar and content are two pictures that share one
// window outline. A translucent picture brings its own alpha and is not rounded.
struct Layer {
    CGrafPtr port = nullptr;
    Rect place; // of the port's picture on the screen
    Rect outer; // whose corners are round
    int corner = 0;
    int strength = 256;
    bool translucent = false;
};

void Copy(const Layer& layer, const Rect& area) {
    const Rect part = Common(layer.place, area);
    if (EmptyRect(&part)) return;
    const uint32_t* pixels = PortPixels(layer.port);
    const int32_t rowWords = PortRowWords(layer.port);
    for (int v = part.top; v < part.bottom; ++v) {
        // Both pictures are addressed from the screen row: the source by its distance from the
        // layer's place, the target by the screen's width.
        const uint32_t* from = pixels + ptrdiff_t(v - layer.place.top) * rowWords + (part.left - layer.place.left);
        uint32_t* to = screen.pixels.data() + size_t(v) * screen.width + part.left;
        const int count = RectWidthOf(part);
        if (layer.translucent) {
            for (int i = 0; i < count; ++i)
                to[i] = LayOver(to[i], from[i], layer.strength);
            continue;
        }
        // Distance to the nearer of the top and bottom edges. A row at least a radius away from
        // both can't touch a round corner, so at full strength it is copied whole.
        const int fromEdge = std::min(v - layer.outer.top, layer.outer.bottom - 1 - v);
        if (layer.strength == 256 && fromEdge >= layer.corner) {
            std::copy_n(from, count, to);
            continue;
        }
        for (int i = 0; i < count; ++i) {
            const int h = part.left + i;
            const int x = std::min(h - layer.outer.left, layer.outer.right - 1 - h);
            const bool round = x < layer.corner && fromEdge < layer.corner;
            // Corner and window strength multiply: a share of 208 in a window at strength 128
            // becomes 104.
            const int share = round ? CornerShare(layer.corner, x, fromEdge) * layer.strength / 256 : layer.strength;
            to[i] = share == 256 ? from[i] : Blend(to[i], from[i], share);
        }
    }
}

// Draws the bar into a port of its own, made at first need and fitted to the present size, so that
// composing can copy it until MarkTitleBar calls it stale again.
void DrawTitleBar(Window& window, const Rect& bar) {
    const int width = std::max(1, RectWidthOf(bar)), height = std::max(1, RectHeightOf(bar));
    if (!window.bar) window.bar = NewPort(width, height);
    ResizePort(window.bar, width, height);
    const PortGuard guard(window.bar);
    Look::TitleBar look;
    look.title = window.title;
    look.active = window.hilited;
    look.closeBox = window.attributes & kWindowCloseBoxAttribute;
    look.collapseBox = window.attributes & kWindowCollapseBoxAttribute;
    look.zoomBox = window.attributes & kWindowFullZoomAttribute;
    look.modified = window.modified;
    look.pressedBox = window.pressedBox;
    look.hoverBoxes = window.pointerInBar;
    const Rect local{0, 0, static_cast<int16_t>(height), static_cast<int16_t>(width)};
    Look::titleBar(local, FrameOf(window), look);
    // The damage is taken and dropped, because barStale and the marked area, not the port, tell
    // when the bar has to be shown.
    TakePortDamage(window.bar);
    window.barStale = false;
}

// Lays one window over what the area holds already, in the order shadow, title bar, content, grow
// box. A later step covers an earlier one, so the grow box has to come after the content.
void ComposeWindow(Window& window, const Rect& area) {
    if (window.alpha == 0) return;
    const Rect structure = StructureOf(window);
    const Look::Frame frame = FrameOf(window);
    const int corner = CornerOf(window);
    // Rim and shadow are seen around the window and through its round corners.
    Rect inner = structure, shadow = Grown(structure, Look::shadowSizes(frame));
    // An area within this smaller rectangle sees neither rim nor shadow. With a radius of 8 and a
    // structure from 100 to 300, that is 108 to 292.
    InsetRect(&inner, corner, corner);
    const bool hasShadow = frame != Look::Frame::none && !(window.attributes & kWindowNoShadowAttribute);
    if (hasShadow && !EmptyRect(&structure) && !Covers(inner, area) && SectRect(&shadow, &area, &shadow))
        Look::windowShadow(structure, frame, window.hilited);
    Layer layer{.outer = structure, .corner = corner, .strength = static_cast<int>(window.alpha * 256)};
    const Rect bar = TitleBarOf(window);
    if (const Rect part = Common(bar, area); !EmptyRect(&part)) {
        if (window.barStale) DrawTitleBar(window, bar);
        layer.port = window.bar;
        layer.place = bar;
        Copy(layer, area);
    }
    // A collapsed window keeps its content rectangle, so its port must be left out here
    // explicitly.
    if (window.collapsed) return;
    layer.port = window.port;
    layer.place = window.content;
    // Set only now, so that the title bar above was copied as an opaque picture.
    layer.translucent = window.Translucent();
    Copy(layer, area);
    const Rect grow = GrowBoxOf(window);
    if (const Rect part = Common(grow, area); !EmptyRect(&part)) Look::growBox(grow);
}

// Nothing below the window can be seen within the area.
bool Hides(const Window& window, const Rect& area) {
    // Only the content counts as cover. The area must also keep clear of the corner rows or the
    // corner columns: with a radius of 8 and a structure from 0 to 200, rows 8 to 192 are enough,
    // whatever the columns.
    if (window.Translucent() || window.alpha < 1 || window.collapsed || !Covers(window.content, area)) return false;
    const Rect structure = StructureOf(window);
    const int corner = CornerOf(window);
    return corner == 0 || (area.top >= structure.top + corner && area.bottom <= structure.bottom - corner) ||
           (area.left >= structure.left + corner && area.right <= structure.right - corner);
}

void ComposeArea(const Rect& area) {
    const PortGuard guard(screen.port);
    // Frames, shadows and backdrop are drawn whole; the clip keeps them within the area, so that
    // nothing beside it is painted over.
    screen.port->clip = Region(area);
    const auto& windows = WindowList();
    const Rect bar{0, 0, GetMBarHeight(), static_cast<int16_t>(screen.width)};
    const bool touchesBar = area.top < bar.bottom;

    // Searches from the front for the first shown window that hides all below. If that is number 2
    // of five, lowest becomes 3 and the loop draws 2, 1 and 0; if there is none, the backdrop is
    // drawn and then all five.
    size_t lowest = 0;
    while (lowest < windows.size() && !(windows[lowest]->Shown() && Hides(*windows[lowest], area)))
        ++lowest;
    if (lowest == windows.size()) {
        Look::backdrop(ScreenBounds());
    } else {
        ++lowest;
    }
    // The menu bar is laid just before the first window that belongs above it, or after the loop
    // when there is no such window.
    bool barDrawn = !touchesBar || !screen.menuBar;
    for (size_t i = lowest; i-- > 0;) {
        Window& window = *windows[i];
        if (!barDrawn && IsAboveMenuBar(window)) {
            Copy({.port = screen.menuBar, .place = bar, .outer = bar}, area);
            barDrawn = true;
        }
        if (window.Shown()) ComposeWindow(window, area);
    }
    if (!barDrawn) Copy({.port = screen.menuBar, .place = bar, .outer = bar}, area);
}

// Moves the port's damage from its own coordinates to the screen's and marks it, cut to where the
// picture can be seen.
void TakeDamage(CGrafPtr port, int left, int top, const Rect& within) {
    const Region damaged = TakePortDamage(port);
    for (Rect damage : damaged.rects()) {
        OffsetRect(&damage, left, top);
        MarkScreen(Common(damage, within));
    }
}

} // namespace

// --- Frames

Look::Frame FrameOf(const Window& window) {
    switch (window.windowClass) {
    case kDocumentWindowClass:
        return window.attributes & kWindowNoTitleBarAttribute ? Look::Frame::none : Look::Frame::document;
    case kFloatingWindowClass:
    case kUtilityWindowClass:
        // A palette that can be closed keeps the strip by which it is moved.
        return (window.attributes & kWindowNoTitleBarAttribute) && !(window.attributes & kWindowCloseBoxAttribute)
                   ? Look::Frame::none
                   : Look::Frame::palette;
    case kMovableModalWindowClass:
        return Look::Frame::dialog;
    case kAlertWindowClass:
    case kModalWindowClass:
    case kPlainWindowClass:
    case kHelpWindowClass:
    case kMenuWindowClass:
        return Look::Frame::plain;
    // Overlays come here, too: without a frame they have no title bar, shadow or round corners.
    default:
        return Look::Frame::none;
    }
}

Look::FrameSizes FrameSizesOf(const Window& window) { return Look::frameSizes(FrameOf(window), !window.title.empty()); }

Rect StructureOf(const Window& window) {
    Rect structure = window.content;
    // Only the frame around an empty content is left, while window.content keeps the full height
    // for the time it is opened again.
    if (window.collapsed) structure.bottom = structure.top;
    return Grown(structure, FrameSizesOf(window));
}

Rect TitleBarOf(const Window& window) {
    const Look::FrameSizes sizes = FrameSizesOf(window);
    if (sizes.top == 0) return {};
    Rect bar = StructureOf(window);
    bar.bottom = window.content.top;
    return bar;
}

// --- Marking

void MarkScreen(const Rect& global) {
    // Nothing is lost without a screen, since SizeScreen marks all of it when it is made.
    if (!screen.width) return;
    const Rect part = Common(global, ScreenBounds());
    if (!EmptyRect(&part)) screen.stale = screen.stale | Region(part);
}

// Goes by where the window is now, so a move needs a call before it and another after it.
void MarkWindow(const Window& window) {
    if (window.visible) MarkScreen(Grown(StructureOf(window), Look::shadowSizes(FrameOf(window))));
}

void MarkTitleBar(Window& window) {
    // Set for a hidden window, too, so that its bar is drawn afresh when it is next composed.
    window.barStale = true;
    if (window.visible) MarkScreen(TitleBarOf(window));
}

// --- The screen

Rect ScreenBounds() {
    NeedScreen();
    return {0, 0, static_cast<int16_t>(screen.height), static_cast<int16_t>(screen.width)};
}

namespace {

// Nothing else can be done before a dialog is answered: all of it stays in sight.
Point LeastInSight(const Window& window, const Rect& place) {
    // A Point holds v first: 32 rows and 64 columns.
    if (!window.IsDialog()) return {32, 64};
    return {static_cast<int16_t>(RectHeightOf(place)), static_cast<int16_t>(RectWidthOf(place))};
}

// Panels in the right half keep their distance from the right edge, and no window is lost outside. Those that move
// together do it here, too.
Point MoveAfterResize(const Window& window, const Rect& before) {
    Rect place = StructureOf(window);
    if (window.group->attributes & kWindowGroupAttrMoveTogether)
        for (const auto& other : WindowList()) {
            const Rect beside = StructureOf(*other);
            if (other->group == window.group) UnionRect(&place, &beside, &place);
        }
    // When the screen shrinks from 1920 to 1280, a panel with its left edge beyond 960 moves by
    // -640. Documents are left out.
    const bool atRight =
        window.windowClass != kDocumentWindowClass && place.left > before.right / 2 && place.right <= before.right;
    int h = atRight ? screen.width - before.right : 0, v = 0;
    // What lay wholly beyond the old right or bottom edge was out of sight already and is not
    // fetched. Otherwise a dialog 400 wide at 1000 moves to 880 on a screen of 1280, that is by
    // -120.
    if (place.left < before.right && place.top < before.bottom) {
        const Point least = LeastInSight(window, place);
        h = std::min(h, std::max(0, screen.width - least.h) - place.left);
        v = std::min(v, std::max<int>(GetMBarHeight(), screen.height - least.v) - place.top);
        if (window.IsDialog()) h = std::max(h, -place.left);
    }
    return {static_cast<int16_t>(v), static_cast<int16_t>(h)};
}

Rect MovedBy(Rect r, int dh, int dv) {
    OffsetRect(&r, static_cast<int16_t>(dh), static_cast<int16_t>(dv));
    return r;
}

Rect PlaceAfterResize(Window& window, const Rect& before) {
    const Rect now = window.content;
    // Somebody has moved the window since the last change, so its remembered places no longer
    // hold.
    if (now.left != window.settled.left || now.top != window.settled.top) window.earlier.clear();
    const auto known = std::ranges::find(window.earlier, ScreenBounds(), &Window::Place::screen);
    if (known == window.earlier.end()) {
        window.earlier.push_back({before, now});
        const Point by = MoveAfterResize(window, before);
        return MovedBy(now, by.h, by.v);
    }
    const Rect place = known->content;
    // Going from 1920 to 1280 and back finds the entry for 1920 and drops it with those after it.
    // The place is copied before, because erasing ends the iterator.
    window.earlier.erase(known, window.earlier.end());
    // Documents may have been made smaller to fit. Panels are as large as what they show.
    if (window.windowClass == kDocumentWindowClass && now == window.settled) return place;
    return MovedBy(now, place.left - now.left, place.top - now.top);
}

} // namespace

void WindowsHaveSettled() {
    for (const auto& window : WindowList())
        window->settled = window->content;
}

void ScreenResized(int width, int height) {
    NeedScreen();
    if (width == screen.width && height == screen.height) return;
    const Rect before = ScreenBounds();
    SizeScreen(width, height);
    // Comes before the windows are placed, because MoveAfterResize asks for the height of the menu
    // bar.
    if (screen.menuBarResized) screen.menuBarResized(screen.width);
    std::vector<std::pair<WindowRef, Rect>> places;
    // All places are worked out before any window moves: a group that moves together is measured
    // as a whole, and members already moved would falsify it. The handlers told of a move may
    // dispose of windows, hence the test in the second loop.
    for (const WindowRef window : AllWindows())
        places.emplace_back(window, PlaceAfterResize(*window, before));
    for (const auto& [window, place] : places)
        if (IsValidWindowPtr(window)) ChangeContentBounds(window, place, false);
    WindowsHaveSettled();
    ScreensChanged();
}

// Takes a waiting change of size out of the queue ahead of other events and lets DispatchEvent
// carry it out. Tells whether there was one.
bool FollowScreenSize() {
    constexpr EventTypeSpec kResized{kEventClassApplication, kEventAppScreenResized};
    const OwnedEvent event = TakeQueuedEvent({&kResized, 1});
    if (event) DispatchEvent(event.get());
    return event != nullptr;
}

void FollowDesktopLook() {
    const bool dark = CurrentHost().DarkDesktop();
    if (dark == Look::isDark()) return;
    Look::setDark(dark);
    for (const auto& window : WindowList()) {
        // Title bars are kept pictures and would stay in the old colours; the contents are
        // invalidated to be drawn again.
        MarkTitleBar(*window);
        InvalWindowRect(window.get(), &window->port->portRect);
    }
    if (screen.menuBarResized) screen.menuBarResized(screen.width);
    MarkScreen(ScreenBounds());
}

void SetMenuBarPort(CGrafPtr port, std::function<void(int width)> resized) {
    NeedScreen();
    screen.menuBar = port;
    screen.menuBarResized = std::move(resized);
    TellDrawing();
    MarkScreen(ScreenBounds());
}

int16_t GetMBarHeight() {
    if (!screen.menuBar) return 0;
    Rect bounds;
    GetPortBounds(screen.menuBar, &bounds);
    return static_cast<int16_t>(RectHeightOf(bounds));
}

void PresentScreen() {
    NeedScreen();
    for (const auto& window : WindowList())
        if (window->Shown() && !window->collapsed)
            TakeDamage(window->port, window->content.left, window->content.top, window->content);
    if (screen.menuBar) TakeDamage(screen.menuBar, 0, 0, ScreenBounds());

    // What the program drew across all windows stays until these parts are composed again.
    const Rect across = Common(TakeScreenDamage(), ScreenBounds());
    if (screen.stale.empty() && EmptyRect(&across)) return;
    // Emptied before composing, so that a mark made meanwhile is kept for the next call.
    const Region stale = std::exchange(screen.stale, {});
    for (const Rect& area : stale.rects())
        ComposeArea(area);
    // Dropped, so that what composing drew isn't taken for the program's own drawing next time.
    TakeScreenDamage();

    std::vector<HostRect> shown;
    for (const Rect& area : stale.rects())
        shown.push_back({area.left, area.top, area.right, area.bottom});
    if (!EmptyRect(&across)) shown.push_back({across.left, across.top, across.right, across.bottom});
    CurrentHost().Show(screen.pixels.data(), screen.width, shown);
}

void QDFlushPortBuffer(CGrafPtr, RgnHandle) { PresentScreen(); }
bool QDIsPortBuffered(CGrafPtr) { return true; }
