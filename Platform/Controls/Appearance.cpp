#include "Platform/Controls/Appearance.h"

#include "Platform/Basics/Memory.h"
#include "Platform/Basics/Text.h"
#include "Platform/Controls/ControlRecord.h"
#include "Platform/Drawing/VectorContext.h"

#include <algorithm>
#include <array>
#include <bit>

struct ThemeDrawingStateRecord {
    GrafPtr port = nullptr;
    RGBColor foreground, background;
    PenState pen;
    int16_t font = 0, size = 0;
    uint8_t face = 0;
};

namespace {

uint32_t Look::Palette::*entryOf(ThemeBrush brush) {
    switch (brush) {
    case kThemeBrushPrimaryHighlightColor:
    case kThemeBrushSecondaryHighlightColor:
        return &Look::Palette::selected;
    case kThemeBrushListViewBackground:
        return &Look::Palette::field;
    case kThemeBrushPaletteFrame:
    case kThemeBrushSeparatorShade:
        return &Look::Palette::line;
    default:
        return &Look::Palette::panel;
    }
}

uint32_t colourOf(ThemeBrush brush) { return Look::colours().*entryOf(brush); }

Look::State stateOf(ThemeDrawState state) {
    return {.active = state != kThemeStateInactive && state != kThemeStateUnavailable,
            .pressed = state == kThemeStatePressed || state == kThemeStatePressedDown};
}

uint32_t portInk() {
    RGBColor colour;
    GetForeColor(&colour);
    return Look::packed(colour);
}

Look::Align alignOf(int16_t justification) {
    return justification == 1 ? Look::Align::centre : justification == -1 ? Look::Align::right : Look::Align::left;
}

// Pointers drawn in letters: X ink, . paper.
using CursorDrawing = std::array<const char*, 16>;

constexpr CursorDrawing kIBeam = {"                ", "    ... ...     ", "   .XXX.XXX.    ", "    ...X...     ",
                                  "      .X.       ", "      .X.       ", "      .X.       ", "      .X.       ",
                                  "      .X.       ", "      .X.       ", "      .X.       ", "      .X.       ",
                                  "    ...X...     ", "   .XXX.XXX.    ", "    ... ...     ", "                "};
constexpr CursorDrawing kOpenHand = {"       XX       ", "   XX X..XXX    ", "  X..XX..X..X   ", "  X..XX..X..X X ",
                                     "   X..X..X..XX.X", "   X..X..X..X..X", " XX X.......X..X", "X..XX..........X",
                                     "X...X.........X ", " X............X ", "  X...........X ", "  X..........X  ",
                                     "   X.........X  ", "    X.......X   ", "     X......X   ", "     X......X   "};
constexpr CursorDrawing kClosedHand = {"                ", "                ", "                ", "    XX XX XX    ",
                                       "   X..X..X..XX  ", "   X........X.X ", "    X.........X ", "   XX.........X ",
                                       "  X...........X ", "  X...........X ", "  X..........X  ", "   X.........X  ",
                                       "    X.......X   ", "     X......X   ", "     X......X   ", "                "};
constexpr CursorDrawing kPointingHand = {
    "     XX         ", "    X..X        ", "    X..X        ", "    X..X        ",
    "    X..XXX      ", "    X..X..XXX   ", " XX X..X..X..X  ", "X..XX........XX ",
    "X...X........X.X", " X............ X", "  X...........X ", "  X...........X ",
    "   X.........X  ", "    X........X  ", "    X.......X   ", "    XXXXXXXXX   "};
constexpr CursorDrawing kCopyArrow = {"X               ", "XX              ", "X.X             ", "X..X            ",
                                      "X...X           ", "X....X          ", "X.....X         ", "X..XXXXX        ",
                                      "X.X      XXXX   ", "XX       X..X   ", "X      XXX..XXX ", "       X......X ",
                                      "       X......X ", "       XXX..XXX ", "         X..X   ", "         XXXX   "};
constexpr CursorDrawing kPoof = {"X               ", "XX              ", "X.X             ", "X..X            ",
                                 "X...X   XXX     ", "X....X X...XX   ", "X..XXXX......X  ", "X.X   X.......X ",
                                 "XX   X........X ", "    X..........X", "    X..........X", "     X........X ",
                                 "      X.......X ", "       XX..XXX  ", "         XX     ", "                "};

Cursor cursorFrom(const CursorDrawing& drawing, Point hotSpot) {
    Cursor cursor;
    for (int row = 0; row < 16; ++row) {
        for (int column = 0; column < 16; ++column) {
            const uint16_t bit = static_cast<uint16_t>(0x8000 >> column);
            if (drawing[row][column] != ' ') cursor.mask[row] |= bit;
            if (drawing[row][column] == 'X') cursor.data[row] |= bit;
        }
    }
    cursor.hotSpot = hotSpot;
    return cursor;
}

} // namespace

// --- Buttons and tracks

OSStatus DrawThemeButton(const Rect* area, ThemeButtonKind kind, const ThemeButtonDrawInfo* info,
                         const ThemeButtonDrawInfo*, ThemeEraseUPP erase, ThemeButtonDrawUPP label, uint32_t data) {
    if (!area || !info) return paramErr;
    constexpr int16_t kDepth = 32;
    if (erase) erase(area, data, kDepth, true);
    Look::State state = stateOf(info->state);
    state.on = info->value == kThemeButtonOn;
    state.mixed = info->value == kThemeButtonMixed;
    state.focus = info->adornment & kThemeAdornmentFocus;
    switch (kind) {
    case kThemePushButton:
        Look::pushButton(*area, {}, state, info->adornment & kThemeAdornmentDefault, Look::dialogFont());
        break;
    case kThemeSmallCheckBox:
        state.pressed = info->state == kThemeStateActive;
        [[fallthrough]];
    case kThemeCheckBox:
        Look::checkBox(*area, {}, state, Look::panelFont());
        break;
    case kThemeRadioButton:
    case kThemeSmallRadioButton:
        Look::radioButton(*area, {}, state, Look::panelFont());
        break;
    case kThemePopupButton:
        Look::popupButton(*area, {}, state, Look::panelFont());
        break;
    default:
        Look::bevelButton(*area, state);
        break;
    }
    if (label) label(area, kind, info, data, kDepth, true);
    return noErr;
}

OSStatus DrawThemeTrack(const ThemeTrackDrawInfo* info, RgnHandle, ThemeEraseUPP erase, uint32_t data) {
    if (!info) return paramErr;
    if (erase) erase(&info->bounds, data, 32, true);
    const bool upright = !(info->attributes & kThemeTrackHorizontal);
    const int length = upright ? RectHeightOf(info->bounds) : RectWidthOf(info->bounds);
    const int64_t span = int64_t{info->max} - info->min;
    const int64_t value = std::clamp<int64_t>(int64_t{info->value} - info->min, 0, std::max<int64_t>(span, 0));
    const int place = span > 0 ? static_cast<int>(value * length / span) : 0;
    Look::State state{.active = info->enableState == kThemeTrackActive};
    state.pressed = info->trackInfo.slider.pressState == kThemeThumbPressed;
    if (info->kind == kThemeMediumProgressBar) {
        Look::progressBar(info->bounds, place, state);
    } else {
        Look::slider(info->bounds, place, state, upright);
    }
    return noErr;
}

OSStatus DrawThemeScrollBarArrows(const Rect* bounds, uint8_t, uint8_t, bool, Rect* track) {
    // Scroll bars of this look have no arrows: all of it is track.
    if (track) *track = *bounds;
    return noErr;
}

OSStatus DrawThemeEditTextFrame(const Rect* area, ThemeDrawState state) {
    Rect outer = *area;
    InsetRect(&outer, -1, -1);
    const Region ring = Region(outer) - Region(*area);
    const ClipGuard clip;
    GrafPtr port = nullptr;
    GetPort(&port);
    Region inside = port->clip & ring;
    SetClip(&inside);
    Look::field(outer, stateOf(state));
    return noErr;
}

OSStatus DrawThemeGenericWell(const Rect* area, ThemeDrawState state, bool fillCentre) {
    if (!fillCentre) return DrawThemeEditTextFrame(area, state);
    Rect outer = *area;
    InsetRect(&outer, -1, -1);
    Look::well(outer, stateOf(state));
    return noErr;
}

OSStatus DrawThemeStandaloneGrowBox(Point origin, uint16_t, bool isSmall, ThemeDrawState) {
    const int size = isSmall ? 11 : 15;
    Rect box;
    SetRect(&box, origin.h, origin.v, origin.h + size, origin.v + size);
    Look::growBox(box);
    return noErr;
}

OSStatus DrawThemeSeparator(const Rect* area, ThemeDrawState) {
    Look::separator(*area);
    return noErr;
}

// --- Text

OSStatus DrawThemeTextBox(CFStringRef text, ThemeFontID font, ThemeDrawState state, bool wrapToWidth, const Rect* box,
                          int16_t justification, CGContextRef context) {
    if (!text || !box) return paramErr;
    const Typeface typeface = ThemeTypeface(font);
    uint32_t ink = context ? context->state.fill & 0xFFFFFF : portInk();
    if (!stateOf(state).active) ink = Look::mix(Look::colours().panel, ink, 102);
    const std::string words = UTF8FromCFString(text);
    if (wrapToWidth) {
        Look::paragraph(*box, words, typeface, ink, alignOf(justification));
    } else {
        Look::text(*box, words, typeface, ink, alignOf(justification));
    }
    return noErr;
}

OSStatus GetThemeTextDimensions(CFStringRef text, ThemeFontID font, ThemeDrawState, bool wrapToWidth, Point* bounds,
                                int16_t* baseline) {
    if (!text || !bounds) return paramErr;
    const Typeface typeface = ThemeTypeface(font);
    const std::string words = UTF8FromCFString(text);
    int width = 0, height = 0;
    for (const std::string_view line : Look::lines(words, typeface, wrapToWidth ? bounds->h : INT16_MAX)) {
        width = std::max(width, MeasureText(typeface, line));
        height += Look::lineHeight(typeface);
    }
    *bounds = {static_cast<int16_t>(height), static_cast<int16_t>(std::min<int>(width, INT16_MAX))};
    const Rect lastLine{0, 0, static_cast<int16_t>(Look::lineHeight(typeface)), 0};
    if (baseline) *baseline = static_cast<int16_t>(Look::baselineIn(lastLine, typeface) - lastLine.bottom);
    return noErr;
}

OSStatus TruncateThemeText(CFMutableStringRef text, ThemeFontID font, ThemeDrawState, int16_t width, int16_t where,
                           bool* truncated) {
    if (!text) return paramErr;
    const std::string words = UTF8FromCFString(text);
    const std::string fitting = TruncateText(ThemeTypeface(font), words, width, where == truncMiddle);
    if (truncated) *truncated = fitting != words;
    if (fitting == words) return noErr;
    const CFStringRef replacement = CFStringCreateWithUTF8(fitting);
    CFStringReplaceAll(text, replacement);
    CFRelease(replacement);
    return noErr;
}

// --- Colours

OSStatus GetThemeBrushAsColor(ThemeBrush brush, int16_t, bool, RGBColor* colour) {
    *colour = Look::rgb(colourOf(brush));
    return noErr;
}

void LMGetHiliteRGB(RGBColor* colour) { *colour = Look::rgb(Look::colours().selected); }

OSStatus SetThemeBackground(ThemeBrush brush, int16_t, bool) {
    const RGBColor colour = Look::rgb(colourOf(brush));
    RGBBackColor(&colour);
    return noErr;
}

OSStatus SetThemeWindowBackground(WindowRef window, ThemeBrush brush, bool update) {
    if (!IsValidWindowPtr(window)) return errInvalidWindowPtr;
    SetWindowGround(window, entryOf(brush));
    const RGBColor colour = Look::rgb(colourOf(brush));
    const PortGuard port(GetWindowPort(window));
    RGBBackColor(&colour);
    return update ? InvalWindowRect(window, &GetWindowPort(window)->portRect) : noErr;
}

OSStatus GetThemeDrawingState(ThemeDrawingState* state) {
    auto saved = std::make_unique<ThemeDrawingStateRecord>();
    GetPort(&saved->port);
    GetForeColor(&saved->foreground);
    GetBackColor(&saved->background);
    GetPenState(&saved->pen);
    saved->font = saved->port->txFont;
    saved->size = saved->port->txSize;
    saved->face = saved->port->txFace;
    *state = saved.release();
    return noErr;
}

OSStatus SetThemeDrawingState(ThemeDrawingState state, bool disposeNow) {
    if (!state) return paramErr;
    RGBForeColor(&state->foreground);
    RGBBackColor(&state->background);
    SetPenState(&state->pen);
    TextFont(state->font);
    TextSize(state->size);
    TextFace(state->face);
    if (disposeNow) delete state;
    return noErr;
}

// --- Pointers and icons

OSStatus SetThemeCursor(ThemeCursor cursor) {
    Cursor picture;
    switch (cursor) {
    case kThemeCopyArrowCursor:
        picture = cursorFrom(kCopyArrow, {0, 0});
        break;
    case kThemeIBeamCursor:
        picture = cursorFrom(kIBeam, {7, 7});
        break;
    case kThemeOpenHandCursor:
        picture = cursorFrom(kOpenHand, {8, 8});
        break;
    case kThemeClosedHandCursor:
        picture = cursorFrom(kClosedHand, {8, 8});
        break;
    case kThemePointingHandCursor:
        picture = cursorFrom(kPointingHand, {0, 5});
        break;
    case kThemePoofCursor:
        picture = cursorFrom(kPoof, {0, 0});
        break;
    default:
        InitCursor();
        return noErr;
    }
    SetCursor(&picture);
    return noErr;
}

// The desktop makes its own thumbnails of pictures, so files carry no icons.
OSErr SetIconFamilyData(Handle, OSType, Handle) { return paramErr; }
