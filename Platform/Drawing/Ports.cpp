/*
 * Creates, resizes and frees drawing ports and holds the current one, which calls without a port
 * argument reach through CurrentPort. Size, address and row length are read through MapOf, which
 * first brings the record of a screen port up to date. Changed rectangles enter at AddPortDamage
 * and end in a picture recorder, the main device or the port's own Damage list, which
 * TakePortDamage empties. The guards remember the port that was current when they were made, so
 * that port has to outlive them.
 */
#include "Platform/Drawing/PictureRecorder.h"
#include "Platform/Drawing/PortDrawing.h"
#include "Platform/Drawing/QuickDraw.h"

namespace {

constexpr Rect kWholePlane{-32767, -32767, 32767, 32767};
constexpr Pattern kBlack{{0xFF, 0xFF, 0xFF, 0xFF, 0xFF, 0xFF, 0xFF, 0xFF}};
constexpr uint32_t kWhitePixel = 0xFFFFFF;

GrafPort* currentPort = nullptr;

Rect sizeRect(int width, int height) {
    Rect r;
    SetRect(&r, 0, 0, std::max(0, width), std::max(0, height));
    return r;
}

// The handle in portPixMap points at a member of the port itself, so a started port must stay at
// its address; moving or copying it would leave the handle pointing at the old one.
void startPort(GrafPort& port, const PixMap& map) {
    port.ownMap = std::make_unique<PixMap>(map);
    port.ownMap->port = &port;
    port.ownMapPointer = port.ownMap.get();
    port.portPixMap = &port.ownMapPointer;
    port.portRect = map.bounds;
    port.clip.setRect(kWholePlane);
    port.visible.setRect(port.portRect);
    port.pnPat = kBlack;
    port.background = {0xFFFF, 0xFFFF, 0xFFFF};
}

} // namespace

GrafPort& CurrentPort() {
    // Measuring and drawing without a port are harmless: they go to one without pixels.
    static CGrafPtr nowhere = NewPort(0, 0);
    return currentPort ? *currentPort : *nowhere;
}

CGrafPtr NewPort(int width, int height) {
    auto port = std::make_unique<GrafPort>();
    PixMap map;
    // Negative sizes become 0 and large ones stop at 32767. Row length and buffer are computed
    // from these clamped bounds, not from the arguments, so they agree: a width of 40000 gives
    // 32767 pixels and 131068 bytes a row.
    map.bounds = sizeRect(width, height);
    map.rowBytes = map.bounds.right * 4;
    port->pixels.assign(static_cast<size_t>(map.bounds.right) * map.bounds.bottom, kWhitePixel);
    map.baseAddr = reinterpret_cast<Ptr>(port->pixels.data());
    startPort(*port, map);
    return port.release();
}

void ResizePort(CGrafPtr port, int width, int height) {
    PixMap& map = *port->ownMap;
    Rect size = sizeRect(width, height);
    int oldWidth = RectWidthOf(map.bounds), oldHeight = RectHeightOf(map.bounds);
    if (size.right == oldWidth && size.bottom == oldHeight) return;
    // New pixels of an overlay start at 0, which covers nothing.
    std::vector<uint32_t> pixels(static_cast<size_t>(size.right) * size.bottom, port->hasCoverage ? 0 : kWhitePixel);
    // Rows are copied one at a time because their length changes with the width.
    for (int y = 0; y < std::min<int>(oldHeight, size.bottom); ++y)
        std::copy_n(&port->pixels[static_cast<size_t>(y) * oldWidth], std::min<int>(oldWidth, size.right),
                    &pixels[static_cast<size_t>(y) * size.right]);
    port->pixels = std::move(pixels);
    // The old buffer is gone after the move, so addresses taken from PortPixels before a resize
    // are stale.
    map.baseAddr = reinterpret_cast<Ptr>(port->pixels.data());
    map.rowBytes = size.right * 4;
    // The top left keeps its local coordinates: bounds starting at (10, 20) and resized to 100 by
    // 50 run from 10 to 110 and from 20 to 70.
    OffsetRect(&size, map.bounds.left, map.bounds.top);
    map.bounds = port->portRect = size;
    port->visible.setRect(size);
    AddPortDamage(port, size);
}

// The port gets its own copy of the device's map record but shares the device's pixels; its own
// pixel vector stays empty.
CGrafPtr CreateNewPort() {
    auto port = std::make_unique<GrafPort>();
    GDHandle device = GetGDevice();
    port->onScreen = device == GetMainDevice();
    startPort(*port, **(*device)->gdPMap);
    return port.release();
}

void DisposePort(CGrafPtr port) {
    if (!port) return;
    // Later calls then fall back to the port without pixels instead of using freed memory.
    if (currentPort == port) currentPort = nullptr;
    DropRecorder(*port);
    delete port;
}

// Joins the rectangle to the one where the union shows the fewest unchanged pixels, or opens a new
// slot. Take 10 by 10 squares: 20 apart from edge to edge along a row, their union has 400 pixels
// and wastes 200, so they join; 90 apart, it has 1100 and wastes 900, above the limit of 256, so
// they stay separate.
void Damage::add(const Rect& rect) {
    constexpr int64_t kSmallWaste = 256; // pixels shown in vain for one rectangle less
    auto area = [](const Rect& r) { return int64_t{RectWidthOf(r)} * RectHeightOf(r); };
    if (EmptyRect(&rect)) return;
    size_t best = 0;
    int64_t least = INT64_MAX;
    Rect joined;
    for (size_t i = 0; i < count_; ++i) {
        UnionRect(&rects_[i], &rect, &joined);
        // Negative when the rectangles overlap, which favours joining.
        int64_t waste = area(joined) - drawn_[i] - area(rect);
        if (waste < least) best = i, least = waste;
    }
    // Otherwise half of a joined rectangle has to be worth its showing.
    bool joins = count_ > 0 && least <= std::max(kSmallWaste, drawn_[best] + area(rect));
    // With all slots taken, the join happens however much it wastes.
    if (!joins && count_ < rects_.size()) {
        rects_[count_] = rect;
        drawn_[count_++] = area(rect);
        return;
    }
    UnionRect(&rects_[best], &rect, &rects_[best]);
    // Overlapping drawing is counted twice, so the sum is capped: the same 100 pixels drawn twice
    // stay 100, not 200.
    drawn_[best] = std::min(drawn_[best] + area(rect), area(rects_[best]));
}

Region TakePortDamage(CGrafPtr port) {
    Region region;
    // The exchange empties the port's list, and the old one lives until the end of the statement,
    // long enough for setRects to read it and merge overlaps.
    region.setRects(std::exchange(port->damage, {}).rects());
    return region;
}

void AddPortDamage(CGrafPtr port, const Rect& rect) {
    const PixMap& map = MapOf(*port);
    Rect part;
    if (!SectRect(&rect, &map.bounds, &part)) return;
    // The recorder gets local coordinates, before the shift below, and the port itself notes no
    // damage.
    if (port->recorder) {
        RecordDamage(*port, part);
        return;
    }
    // From here on the rectangle counts from the pixels' top left: with bounds starting at 100,
    // columns 120 to 140 become 20 to 40.
    OffsetRect(&part, -map.bounds.left, -map.bounds.top);
    if (port->onScreen)
        UnionRect(&(*GetMainDevice())->damage, &part, &(*GetMainDevice())->damage);
    else
        port->damage.add(part);
}

uint32_t* PortPixels(CGrafPtr port) { return reinterpret_cast<uint32_t*>(MapOf(*port).baseAddr); }
int32_t PortRowWords(CGrafPtr port) { return MapOf(*port).rowBytes / 4; }

// Screen ports fetch address and size anew on each call, so they follow a changed screen. A map
// that was put in place of the port's own is left alone.
PixMap& MapOf(GrafPort& port) {
    PixMap& map = **port.portPixMap;
    if (port.onScreen && &map == port.ownMap.get()) {
        const PixMap& screen = **(*GetMainDevice())->gdPMap;
        map.baseAddr = screen.baseAddr;
        map.rowBytes = screen.rowBytes;
        // Left and top stay, which preserves the port's local coordinates; the screen's right and
        // bottom serve as width and height, so its bounds have to start at 0.
        map.bounds.right = static_cast<int16_t>(map.bounds.left + screen.bounds.right);
        map.bounds.bottom = static_cast<int16_t>(map.bounds.top + screen.bounds.bottom);
    }
    return map;
}
// The cast is needed because the refresh writes to the map record even for a const port.
const PixMap& MapOf(const GrafPort& port) { return MapOf(const_cast<GrafPort&>(port)); }

void GetPort(GrafPtr* port) { *port = currentPort; }
void SetPort(GrafPtr port) { currentPort = port; }

Rect* GetPortBounds(CGrafPtr port, Rect* bounds) {
    *bounds = port->portRect;
    return bounds;
}
PixMapHandle GetPortPixMap(CGrafPtr port) {
    // Called for its refresh alone, so that the handle leads to current values.
    MapOf(*port);
    return port->portPixMap;
}
const BitMap* GetPortBitMapForCopyBits(CGrafPtr port) { return &MapOf(*port); }

RgnHandle GetPortVisibleRegion(CGrafPtr port, RgnHandle region) {
    *region = port->visible;
    return region;
}

void GetClip(RgnHandle region) { *region = CurrentPort().clip; }
void SetClip(RgnHandle region) { CurrentPort().clip = *region; }
void ClipRect(const Rect* rect) { CurrentPort().clip.setRect(*rect); }

// With the screen origin at 200 and the bounds starting at 10, a global 250 becomes a local 60.
// LocalToGlobal is the exact inverse unless SetPt clamps a coordinate.
void GlobalToLocal(Point* point) {
    const GrafPort& port = CurrentPort();
    const Rect& bounds = MapOf(port).bounds;
    SetPt(point, point->h - port.screenOrigin.h + bounds.left, point->v - port.screenOrigin.v + bounds.top);
}

void LocalToGlobal(Point* point) {
    const GrafPort& port = CurrentPort();
    const Rect& bounds = MapOf(port).bounds;
    SetPt(point, point->h + port.screenOrigin.h - bounds.left, point->v + port.screenOrigin.v - bounds.top);
}

void RGBForeColor(const RGBColor* color) { CurrentPort().foreground = *color; }
void RGBBackColor(const RGBColor* color) { CurrentPort().background = *color; }

static RGBColor classicColor(int32_t color) {
    switch (color) {
    case whiteColor:
        return {0xFFFF, 0xFFFF, 0xFFFF};
    case redColor:
        return {0xFFFF, 0, 0};
    case greenColor:
        return {0, 0xFFFF, 0};
    case blueColor:
        return {0, 0, 0xFFFF};
    // Takes blackColor as well as unknown numbers.
    default:
        return {};
    }
}
void ForeColor(int32_t color) { CurrentPort().foreground = classicColor(color); }
void BackColor(int32_t color) { CurrentPort().background = classicColor(color); }

ClipGuard::ClipGuard() : port_(&CurrentPort()), saved_(port_->clip) {}
ClipGuard::~ClipGuard() { port_->clip = std::move(saved_); }

// PenGuard fills this by position, so the order of the fields has to match its list. The colour
// pattern is saved as a handle, not as pixels.
struct PenGuard::State {
    Point location, size;
    int16_t mode;
    Pattern pattern;
    PixPatHandle colorPattern;
    RGBColor foreground, background;
    int16_t font, textSize, textMode;
    uint8_t face;
};

PenGuard::PenGuard() : port_(&CurrentPort()) {
    const GrafPort& p = *port_;
    state_ = std::make_unique<State>(State{p.pnLoc, p.pnSize, p.pnMode, p.pnPat, p.pnPixPat, p.foreground, p.background,
                                           p.txFont, p.txSize, p.txMode, p.txFace});
}

PenGuard::~PenGuard() {
    GrafPort& p = *port_;
    const State& s = *state_;
    p.pnLoc = s.location, p.pnSize = s.size, p.pnMode = s.mode, p.pnPat = s.pattern, p.pnPixPat = s.colorPattern;
    p.foreground = s.foreground, p.background = s.background;
    p.txFont = s.font, p.txSize = s.textSize, p.txMode = s.textMode, p.txFace = s.face;
}

// Pen location and port colours stay as they are.
void PenNormal() {
    GrafPort& port = CurrentPort();
    port.pnSize = {1, 1};
    port.pnMode = patCopy;
    port.pnPat = kBlack;
    port.pnPixPat = nullptr;
}

void PenSize(int width, int height) { SetPt(&CurrentPort().pnSize, width, height); }
void PenMode(int mode) { CurrentPort().pnMode = static_cast<int16_t>(mode); }
void PenPat(const Pattern* pattern) {
    CurrentPort().pnPat = *pattern;
    CurrentPort().pnPixPat = nullptr;
}
void GetPen(Point* location) { *location = CurrentPort().pnLoc; }

Pattern* GetQDGlobalsBlack(Pattern* pattern) { return &(*pattern = kBlack); }
Pattern* GetQDGlobalsGray(Pattern* pattern) { return &(*pattern = {{0xAA, 0x55, 0xAA, 0x55, 0xAA, 0x55, 0xAA, 0x55}}); }
