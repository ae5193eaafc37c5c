/*
 * Draws the head of a bending brush into an overlay window that ignores clicks. Initialize makes
 * the window; each picture then begins with Clear, which opens a context with its origin in the
 * middle, goes on with DrawLine and DrawFerule, and ends with Update, which closes the context and
 * moves the window over the head. Without a context the two drawing methods do nothing.
 */
#include "Source/DocumentView/Overlays/BrushHeadWindow.h"

#include "Source/DocumentView/EditArea.h"

namespace {

constexpr uint32_t kRed = 0xC80000, kDark = 0x78645A, kLight = 0xF0DCAA, kSteelLight = 0xD2D2C8, kSteelDark = 0xA0A096;

void use_colour(CGContextRef context, uint32_t rgb) {
    // Takes one byte of the colour as a share of 255: the red of 0xC80000 is 200 / 255, about
    // 0.78.
    const auto part = [rgb](int shift) { return static_cast<CGFloat>(rgb >> shift & 255) / 255; };
    CGContextSetRGBFillColor(context, part(16), part(8), part(0), 1);
    CGContextSetRGBStrokeColor(context, part(16), part(8), part(0), 1);
}

} // namespace

void BrushHeadWindow::Initialize(int size) {
    // A second call would otherwise lose the window of the first without disposing of it.
    Terminate();
    half_ = size / 2;
    Rect bounds;
    SetRect(&bounds, 0, 0, size, size);
    constexpr WindowAttributes kAttributes = kWindowIgnoreClicksAttribute | kWindowNoActivatesAttribute;
    if (CreateNewWindow(kOverlayWindowClass, kAttributes, &bounds, &window_) == noErr) ShowWindow(window_);
}

void BrushHeadWindow::Terminate() {
    if (window_) DisposeWindow(std::exchange(window_, nullptr));
}

double BrushHeadWindow::Clear() {
    if (window_ && QDBeginCGContext(GetWindowPort(window_), &context_) == noErr) {
        // The extra pixel covers odd sizes: 101 gives a half_ of 50, and 101 pixels are cleared.
        CGContextClearRect(context_, CGRectMake(0, 0, 2 * half_ + 1, 2 * half_ + 1));
        CGContextTranslateCTM(context_, half_, half_);
    }
    const UmbrEditArea* area = UmbrEditArea::GetCurrent();
    return area ? static_cast<double>(area->GetCanvas()->zoom) / kFixedOne : 1;
}

void BrushHeadWindow::DrawLine(Line kind, CPoint2D from, CPoint2D to) {
    static constexpr struct Pass {
        uint32_t colour;
        CGFloat width;
    } kPasses[][2] = {
        {{kRed, 1}, {}}, {{kLight, 2}, {kDark, 1}}, {{kSteelLight, 2}, {kSteelDark, 1}}, {{kLight, 5}, {kDark, 3}}};
    const CGPoint ends[] = {{from.x, from.y}, {to.x, to.y}};
    // The rows stand in the order of the Line values. A narrower dark pass over a wide light one
    // leaves a light edge, one unit on each side for 5 and 3; a width of 0 means there is no
    // second pass.
    for (const Pass& pass : kPasses[kind]) {
        if (!context_ || pass.width == 0) return;
        use_colour(context_, pass.colour);
        CGContextSetLineWidth(context_, pass.width);
        CGContextStrokeLineSegments(context_, ends, 2);
    }
}

void BrushHeadWindow::DrawFerule(CVector2D lean, float width, float height, float angle) {
    if (!context_) return;
    // The dark ellipse comes first, so that the light one, moved by the lean, leaves a strip of it
    // in sight as the side of the ferule.
    for (const auto& [colour, centre] : {std::pair{kSteelDark, CVector2D{}}, {kSteelLight, lean}}) {
        CGContextSaveGState(context_);
        CGContextTranslateCTM(context_, centre.x, centre.y);
        CGContextRotateCTM(context_, angle);
        use_colour(context_, colour);
        CGContextFillEllipseInRect(context_, CGRectMake(-width / 2, -height / 2, width, height));
        CGContextRestoreGState(context_);
    }
}

void BrushHeadWindow::Update(CPoint2D head_in_picture) {
    // Comes before the early return, so that the context is closed even when no document is open.
    if (context_) QDEndCGContext(GetWindowPort(window_), &context_);
    context_ = nullptr;
    const UmbrEditArea* area = UmbrEditArea::GetCurrent();
    if (!window_ || !area) return;
    const Fixed head[2] = {DoubleToFixed(head_in_picture.x), DoubleToFixed(head_in_picture.y)};
    Fixed shown[2];
    area->picture_fixed_to_window_fixed(head, shown);
    Rect content;
    GetWindowBounds(area->GetWindow(), kWindowContentRgn, &content);
    // Puts the window's middle on the head: with the content at 100, the head at 50.5 and a half_
    // of 40, the left edge is 100 + 50 - 40 = 110.
    MoveWindow(window_, static_cast<int16_t>(content.left + (shown[0] >> 16) - half_),
               static_cast<int16_t>(content.top + (shown[1] >> 16) - half_), false);
}
