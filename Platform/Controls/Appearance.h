// The parts of the interface's look that the program draws itself, under their theme names. Look draws them.
#pragma once

#include "Platform/Basics/CoreFoundation.h"
#include "Platform/Drawing/Images.h"
#include "Platform/Events/EventQueue.h"
#include "Platform/Text/Fonts.h"
#include "Platform/Windows/Cursors.h"

// Pointers to these types are all that this header needs, so their names suffice.
struct Window;
using WindowRef = Window*;
struct CGContext;
using CGContextRef = CGContext*;

using ThemeBrush = int16_t;
// The type is signed because the highlight brushes are negative.
enum : ThemeBrush {
    kThemeBrushPrimaryHighlightColor = -3, // selected rows
    kThemeBrushSecondaryHighlightColor = -4,
    kThemeBrushDialogBackgroundActive = 1,
    kThemeBrushDialogBackgroundInactive = 2,
    kThemeBrushUtilityWindowBackgroundActive = 7,
    kThemeBrushListViewBackground = 10,
    kThemeBrushPaletteFrame = 27,
    kThemeBrushSeparatorShade = 40,
};

using ThemeDrawState = uint32_t;
// These are values to compare as a whole, not flags: 3 is a state of its own, not 1 and 2
// together.
enum : ThemeDrawState {
    kThemeStateInactive = 0,
    kThemeStateActive = 1,
    kThemeStatePressed = 2,
    kThemeStatePressedDown = 3,
    kThemeStateUnavailable = 7,
};

// With update the whole content is also marked for redrawing. A window that is not valid gives
// errInvalidWindowPtr.
OSStatus SetThemeWindowBackground(WindowRef window, ThemeBrush brush, bool update);

using ThemeCursor = uint32_t;
enum : ThemeCursor {
    kThemeArrowCursor = 0,
    kThemeCopyArrowCursor = 1,
    kThemeIBeamCursor = 4,
    kThemeClosedHandCursor = 8,
    kThemeOpenHandCursor = 9,
    kThemePointingHandCursor = 10,
    kThemePoofCursor = 22,
};
// A number without a drawing of its own shows the plain arrow and still gives noErr.
OSStatus SetThemeCursor(ThemeCursor cursor);
