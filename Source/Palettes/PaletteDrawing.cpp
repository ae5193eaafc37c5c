/*
 * Draws the texts, pictures and simple shapes of palettes in the current colours of Look, and
 * follows the mouse through presses and drags. Text ends in Look::text after conversion to UTF-8.
 * Icons and blended pictures end in Blit, which recolours and fades copies, so the handles that
 * callers pass in keep their pixels. Presses are tracked on top of follow_pointer, while drags run
 * their own loop in a port for the whole screen. Much of the drawing goes to whatever port is
 * current, so callers must set it first.
 */
#include "Source/Palettes/PaletteDrawing.h"

#include "Platform/Basics/Resources.h"
#include "Platform/Basics/Text.h"
#include "Platform/Events/LateInput.h"
#include "Source/Core/ByteSwappers.h"
#include "Source/Dialogs/Alerts.h"
#include "Source/Dialogs/Monitors.h"
#include "Source/Palettes/SmallPictures.h"
#include "Source/Program/StartFacts.h"

// --- Text

uint32_t dimmed(uint32_t colour) { return Look::mix(Look::colours().panel, colour, 102); }

// Returns the line height in v and the width in h; empty text draws nothing and gives zero for
// both.
Point DrawQDText(const unsigned char* text, const Rect& rect, uint16_t font, int16_t justification, uint32_t colour) {
    if (TextOf(text).empty()) return {};
    const uint32_t usual = Look::colours().text;
    // Two colours act as signals, compared without their top byte: black asks for the usual text
    // colour, and the disabled colour for a dimmed form of it. True black therefore cannot be
    // requested.
    const uint32_t ink = (colour & 0xFFFFFF) == 0                     ? usual
                         : (colour & 0xFFFFFF) == text_disabled_color ? dimmed(usual)
                                                                      : colour;
    const auto align = justification == kJustCentre  ? Look::Align::centre
                       : justification == kJustRight ? Look::Align::right
                                                     : Look::Align::left;
    const Typeface face = Look::panelFont(font == kTitleFont);
    const int width = Look::text(rect, UTF8FromPascal(text), face, ink, align);
    return {static_cast<int16_t>(Look::lineHeight(face)), static_cast<int16_t>(width)};
}

Point DrawQDText(const unsigned char* text, const Rect& rect, uint16_t font, int16_t justification, bool disabled) {
    return DrawQDText(text, rect, font, justification, disabled ? text_disabled_color : 0);
}

// Picks its typeface just as DrawQDText does, and the two must stay alike for measured sizes to
// fit. Empty text has no height either.
Point MeasureQDText(const unsigned char* text, uint16_t font) {
    if (TextOf(text).empty()) return {};
    const Typeface face = Look::panelFont(font == kTitleFont);
    return {static_cast<int16_t>(Look::lineHeight(face)),
            static_cast<int16_t>(MeasureText(face, UTF8FromPascal(text)))};
}

static void DrawLine(std::string_view text, const Rect& rect, uint32_t colour, bool enabled, Look::Align align) {
    Look::text(rect, UTF8FromMacRoman(text), Look::panelFont(), enabled ? colour : dimmed(colour), align);
}

void draw_label(std::string_view text, const Rect& rect, bool enabled) {
    DrawLine(text, rect, Look::colours().quiet, enabled, Look::Align::left);
}

void draw_value(std::string_view text, const Rect& rect, bool enabled, Look::Align align) {
    DrawLine(text, rect, Look::colours().text, enabled, align);
}

void draw_two_lines(std::string_view text, const Rect& rect, bool enabled) {
    const std::string words = UTF8FromMacRoman(text);
    const std::vector<std::string_view> lines = Look::lines(words, Look::panelFont(), RectWidthOf(rect));
    const std::string_view first = lines.empty() ? "" : lines.front();
    // Everything after the first line goes on the second, without further wrapping. The + 1 skips
    // the character at the break: "Wet Paint" broken after "Wet" continues at 4, with "Paint".
    // When one line holds it all, min stops at the end and the rest is empty.
    const std::string_view rest = std::string_view(words).substr(std::min(words.size(), first.size() + 1));
    const int height = Look::lineHeight(Look::panelFont());
    // The pair meets at the middle of the rectangle: from 0 to 40 with a line height of 14, the
    // lines take 6 to 20 and 20 to 34. A single line stays in the upper place.
    const auto top = static_cast<int16_t>((rect.top + rect.bottom) / 2 - height);
    Rect line = make_rect(top, rect.left, top + height, rect.right);
    for (const std::string_view shown : {first, rest}) {
        const uint32_t colour = Look::colours().text;
        Look::text(line, shown, Look::panelFont(), enabled ? colour : dimmed(colour), Look::Align::centre);
        OffsetRect(&line, 0, static_cast<int16_t>(height));
    }
}

int label_width(std::string_view text) { return MeasureText(Look::panelFont(), UTF8FromMacRoman(text)); }

// --- Pictures

namespace {

// A 16.16 fraction, about 0.4.
constexpr int32_t kDimmedOpacity = 0x6666;

// The top byte of a pixel tells how clear it is, 0 being opaque. Opacity is a 16.16 fraction,
// except that 0 means unfaded, not invisible.
void Blit(Handle pic, const Rect& destination, uint32_t ink, int32_t opacity) {
    // Two copies, because recolouring overwrites the top byte that the mask is made from.
    const OwnedHandle colours(duplicate_pic(pic)), mask(duplicate_pic(pic));
    if (!colours || !mask) return;
    for (uint32_t& pixel : PicView(colours.get()).all())
        if ((pixel & 0xFFFFFF) == kIconInk) pixel = ink;
    for (uint32_t& pixel : PicView(mask.get()).all()) {
        const uint64_t clear = pixel >> 24;
        // The factor 257 stretches 255 to 65535, so that the shift by 24 brings the product back
        // to a byte. An opaque pixel at 0x8000 gives 65535 * 32768 >> 24 = 127, so the mask gets
        // 128; at 0x6666 it gives 102, and the mask 153. The multiplication at the end repeats the
        // byte in all four channels.
        pixel = static_cast<uint32_t>(opacity ? 255 - ((255 - clear) * 257 * opacity >> 24) : clear) * 0x01010101;
    }
    draw_masked_pic(colours.get(), destination, mask.get(), false);
}

} // namespace

// The picture is not scaled: a destination of another size is reported as an error. A missing
// picture or one wholly outside the clip is passed over silently.
void AlphaBlit(WindowRef window, Handle pic, const Rect& destination, const Rect& clip, int32_t opacity) {
    const PicView view(pic);
    if (!view || !rects_overlap(destination, clip)) return;
    if (view.height != RectHeightOf(destination) || view.width != RectWidthOf(destination))
        return error("AlphaBlit: size mismatch");
    const CRegionClipper clipped(clip, window);
    Blit(pic, destination, Look::colours().text, opacity);
}

// Dimming halves the opacity; otherwise 0 leaves the picture unfaded.
void AlphaBlit(WindowRef window, Handle pic, const Rect& destination, const Rect& clip, bool dim) {
    AlphaBlit(window, pic, destination, clip, int32_t{dim ? 0x8000 : 0});
}

void draw_icon(Handle pic, const Rect& box, uint32_t ink, bool enabled) {
    if (!load_pic(pic)) return;
    const PicView view(pic);
    Blit(pic, centred_rect(box, view.height, view.width), ink, enabled ? 0 : kDimmedOpacity);
}

// Only the application's own resource file is searched, so an icon of the same name in another
// open file cannot take its place.
void draw_icon(std::string_view name, const Rect& box, bool enabled) {
    const ResFileScope application(application_rsrcid);
    draw_icon(Get1NamedResource('K7PC', PStr(name)), box, Look::colours().text, enabled);
}

// On wins over pressed, and pressed over hover, which needs an active control. In any other state
// nothing is painted and the old background stays. The result is the ink for the icon that goes on
// top.
uint32_t draw_icon_ground(const Rect& box, const Look::State& state) {
    const Look::Palette& colours = Look::colours();
    if (state.on)
        Look::roundRect(box, 3, state.active ? colours.accent : dimmed(colours.accent));
    else if (state.pressed)
        Look::roundRect(box, 3, colours.field, colours.line);
    else if (state.hover && state.active)
        Look::roundRect(box, 3, colours.control);
    return state.on ? colours.onAccent : colours.text;
}

// The handle is the resource itself, shared by all who get it; duplicate it before changing it, as
// DrawPikt does.
Handle shipped_pic(ResType type, int16_t id) {
    const ResFileScope application(application_rsrcid);
    return Get1Resource(type, id);
}

// Swaps in place and keeps no note of the present order, so a second call in the same direction
// would spoil the picture.
void ByteSwapPIKT(Handle pic, bool toHost) {
    if (pic && *pic) ByteSwapRecord(toHost ? kStoredToNative : kNativeToStored, 'K7PC', GetHandleSize(pic), *pic);
}

void DrawPikt(int16_t id, const Rect& rect, const Rect& clip, WindowRef window) {
    // Swapping the resource itself would leave it swapped for the next call, which would then swap
    // it again.
    const OwnedHandle pic(duplicate_pic(shipped_pic('PIKT', id)));
    ByteSwapPIKT(pic.get(), true);
    const PicView view(pic.get());
    // A picture larger than the rectangle would be centred to start outside it, and is moved back
    // to the left and top edges. With the rectangle at 100, 20 wide, and a picture of 30, the
    // place starts at 95 and moves by 5.
    const Rect place = centred_rect(rect, view.height, view.width);
    AlphaBlit(window, pic.get(),
              offset_rect(place, std::max(0, rect.left - place.left), std::max(0, rect.top - place.top)), clip, false);
}

// A picture that already has the size of the rectangle is drawn as it is, even in Double mode.
void draw_preview_pic(Handle pic, const Rect& rect, PreviewMode mode) {
    const PicView view(pic);
    const bool fills =
        mode == PreviewMode::Stretched || (view.height == RectHeightOf(rect) && view.width == RectWidthOf(rect));
    const int scale = mode == PreviewMode::Double ? 2 : 1;
    draw_pic(pic, fills ? rect : centred_rect(rect, view.height * scale, view.width * scale));
}

// --- Shapes and colours

void NormalizeQDColors() {
    // CopyBits tints what it copies with the port's colours; black on white leaves pixels
    // unchanged.
    ForeColor(blackColor);
    BackColor(whiteColor);
}

uint32_t GetHighlightColor() { return Look::colours().selected; }

// Without a port it paints in the current one. The guard puts the caller's port back.
void PaintRect(CGrafPtr port, const Rect& rect, uint32_t colour, bool) {
    const PortGuard before;
    if (port) SetPort(port);
    Look::fill(rect, colour & 0xFFFFFF);
}

// Draws lines from the base towards the point, each a pixel shorter at both ends. A base from 0 to
// 8 gives 0-8, 1-7, 2-6, 3-5 and 4-4, so its length alone sets the depth. The tests rely on the
// directions being numbered left, right, up, down.
void palette_draw_triangle(const Rect& r, int16_t direction) {
    if (direction < kPointLeft || direction > kPointDown) return;
    const bool upright = direction <= kPointRight;
    const int step = direction == kPointLeft || direction == kPointUp ? -1 : 1;
    int line = upright ? (step < 0 ? r.right - 1 : r.left) : (step < 0 ? r.bottom - 1 : r.top);
    for (int from = upright ? r.top : r.left, to = upright ? r.bottom : r.right; from <= to;
         ++from, --to, line += step) {
        upright ? MoveTo(line, from) : MoveTo(from, line);
        upright ? LineTo(line, to) : LineTo(to, line);
    }
}

// Drawn with xor, so a second call with the same rectangle removes the outline. The given port
// stays current unless a window is named in then.
void xor_gray_rect(GrafPtr port, WindowRef then, const Rect& rect) {
    const Rect outline = make_rect(rect.top - 13, rect.left - 1, rect.bottom + 2, rect.right + 2);
    Pattern gray;
    SetPort(port);
    PenPat(GetQDGlobalsGray(&gray));
    PenMode(patXor);
    FrameRect(&outline);
    PenNormal();
    if (then) SetPortWindowPort(then);
}

static CGrafPtr PortOf(WindowRef window) {
    GrafPtr current = nullptr;
    GetPort(&current);
    return window ? GetWindowPort(window) : current;
}

CRegionClipper::CRegionClipper(const Rect& rect, WindowRef window) : port_(PortOf(window)) {
    Region clip;
    GetClip(&clip);
    // Intersecting with the clip already there means that nested clippers can only narrow it.
    clip = clip & Region(rect);
    SetClip(&clip);
}

// --- The pointer

Rect global_rect(WindowRef window, const Rect& local) {
    Rect content;
    GetWindowBounds(window, kWindowContentRgn, &content);
    return offset_rect(local, content.left, content.top);
}

Point global_point(WindowRef window, Point local) {
    // LocalToGlobal converts from the current port, so the window's port has to be set first.
    const PortGuard port(GetWindowPort(window));
    LocalToGlobal(&local);
    return local;
}

void GetMenuBarRect(Rect& rect) {
    rect = Monitors::instance().getRect(0);
    // The first monitor's rectangle starts below the menu bar, so its top becomes the bar's
    // bottom: a top of 24 gives a bar from 0 to 24.
    rect.bottom = std::exchange(rect.top, 0);
}

// Points are local to the window. The callback also gets the point of release, since it runs
// before the loop tests for mouse up, and it runs again whenever the pause passes without
// movement. A tracking error ends the loop without a call.
void follow_pointer(WindowRef window, const std::function<void(Point)>& moved, double pause) {
    Point where;
    for (MouseTrackingResult what = 0; what != kMouseTrackingMouseUp; moved(where))
        if (TrackMouseLocationWithOptions(GetWindowPort(window), 0, pause, &where, nullptr, &what) != noErr) return;
}

// Calls show only when the pointer crosses the edge, not for every move.
bool track_press(WindowRef window, const Rect& rect, const std::function<void(bool)>& show) {
    bool inside = true;
    show(true);
    follow_pointer(window, [&](Point where) {
        if (PtInRect(where, &rect) != inside) show(inside = !inside);
    });
    // A release outside has already taken the pressed look away. This comes before the test for a
    // lost press, so the look is cleared then too.
    if (inside) show(false);
    return inside && !IsPressLost();
}

// Bounds, start and slop are in screen coordinates. The drag begins once the pointer leaves the
// slop; a release before that is kNotDragged and leaves delta untouched.
DragResult DoDragDropRect(Rect bounds, Point start, Rect slop, Point& delta, void (*action)()) {
    const PortGuard before;
    const std::unique_ptr<GrafPort, void (*)(CGrafPtr)> screen(CreateNewPort(), DisposePort);
    SetPort(screen.get());
    MouseTrackingResult what = 0;
    for (Point where = start; PtInRect(where, &slop);)
        if (TrackMouseLocation(screen.get(), &where, &what) != noErr || what == kMouseTrackingMouseUp)
            return kNotDragged;
    Region outline(bounds);
    if (DragGrayRgn(&outline, start, &dragLimitRect, &dragLimitRect, 0, action) == kDragCancelled) return kDragGivenUp;
    SetPt(&delta, outline.bounds().left - bounds.left, outline.bounds().top - bounds.top);
    Point end;
    SetPt(&end, start.h + delta.h, start.v + delta.v);
    Rect menuBar;
    GetMenuBarRect(menuBar);
    // A drop whose end point is still within the old bounds, or on the menu bar, counts as given
    // up, although delta has been set by then.
    return PtInRect(end, &bounds) || PtInRect(end, &menuBar) ? kDragGivenUp : kDropped;
}

// The negative inset grows the start point into a square: slop 4 around 50 runs from 46 to 54.
// With 0 the square is empty and the drag begins at once.
DragResult DoDragDropRect(Rect bounds, Point start, int16_t slop, Point& delta, void (*action)()) {
    return DoDragDropRect(bounds, start, inset_rect({start.v, start.h, start.v, start.h}, -slop, -slop), delta, action);
}
