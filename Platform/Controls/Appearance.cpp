/*
 * Maps theme names to the program's own look: brushes to entries of Look's palette, and pointer
 * numbers to 16 by 16 drawings kept as text. SetThemeWindowBackground gives the window the palette
 * entry itself and gives its port the colour that the entry holds now. SetThemeCursor picks a
 * drawing with its hot spot, cursorFrom turns the letters into bits, and SetCursor shows the
 * result. Pointers without a drawing here become the plain arrow.
 */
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

// Names the place in the palette without reading it, so the same answer serves for any palette;
// colourOf applies it to the one that Look::colours() returns at the time of the call.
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
    // The dialog and utility window brushes have no case of their own and take the panel colour,
    // as does any unknown number.
    default:
        return &Look::Palette::panel;
    }
}

uint32_t colourOf(ThemeBrush brush) { return Look::colours().*entryOf(brush); }

// Pointers drawn in letters: X ink, . paper.
using CursorDrawing = std::array<const char*, 16>;

// One string for each row, from the top. Every row needs its full 16 characters, spaces included,
// since cursorFrom reads all the columns without looking for an end.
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

// The leftmost column is the highest bit. Ink sets a bit in both mask and data, paper in the mask
// alone, and a space in neither, so the screen shows through. The stem of the I-beam has paper in
// columns 6 and 8 and ink in 7, which gives mask 0x0380 and data 0x0100.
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

// --- Text

// --- Colours

OSStatus SetThemeWindowBackground(WindowRef window, ThemeBrush brush, bool update) {
    // Must come first, because all that follows reaches into the window or its port.
    if (!IsValidWindowPtr(window)) return errInvalidWindowPtr;
    SetWindowGround(window, entryOf(brush));
    const RGBColor colour = Look::rgb(colourOf(brush));
    // RGBBackColor works on the current port, so the window's port has to be current before it is
    // called.
    const PortGuard port(GetWindowPort(window));
    RGBBackColor(&colour);
    // Without update nothing is marked for redrawing, so what already stands in the window stays
    // until something else redraws it.
    return update ? InvalWindowRect(window, &GetWindowPort(window)->portRect) : noErr;
}

// --- Pointers and icons

OSStatus SetThemeCursor(ThemeCursor cursor) {
    Cursor picture;
    switch (cursor) {
    case kThemeCopyArrowCursor:
        picture = cursorFrom(kCopyArrow, {0, 0});
        break;
    case kThemeIBeamCursor:
        // The middle of the stem, so that the text position is taken from the line itself and not
        // from a corner of the drawing.
        picture = cursorFrom(kIBeam, {7, 7});
        break;
    case kThemeOpenHandCursor:
        picture = cursorFrom(kOpenHand, {8, 8});
        break;
    case kThemeClosedHandCursor:
        picture = cursorFrom(kClosedHand, {8, 8});
        break;
    case kThemePointingHandCursor:
        // Point holds v before h, so this is row 0, column 5: the tip of the raised finger.
        picture = cursorFrom(kPointingHand, {0, 5});
        break;
    case kThemePoofCursor:
        // The drawing has an arrow in its top left corner, and the tip of it points.
        picture = cursorFrom(kPoof, {0, 0});
        break;
    default:
        // The plain arrow and unknown numbers both end here, and neither counts as an error.
        InitCursor();
        return noErr;
    }
    SetCursor(&picture);
    return noErr;
}
