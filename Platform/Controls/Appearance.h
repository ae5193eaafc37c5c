// The parts of the interface's look that the program draws itself, under their theme names. Look draws them.
#pragma once

#include "Platform/Basics/CoreFoundation.h"
#include "Platform/Drawing/Images.h"
#include "Platform/Events/EventQueue.h"
#include "Platform/Text/Fonts.h"
#include "Platform/Windows/Cursors.h"

struct Window;
using WindowRef = Window*;
struct CGContext;
using CGContextRef = CGContext*;

using ThemeBrush = int16_t;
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
enum : ThemeDrawState {
    kThemeStateInactive = 0,
    kThemeStateActive = 1,
    kThemeStatePressed = 2,
    kThemeStatePressedDown = 3,
    kThemeStateUnavailable = 7,
};

using ThemeButtonKind = uint16_t;
enum : ThemeButtonKind {
    kThemePushButton = 0,
    kThemeCheckBox = 1,
    kThemeRadioButton = 2,
    kThemeBevelButton = 3,
    kThemePopupButton = 5,
    kThemeSmallBevelButton = 8,
    kThemeSmallCheckBox = 13,
    kThemeSmallRadioButton = 14,
    kThemeRoundedBevelButton = 15,
};
inline constexpr uint16_t kThemeButtonOff = 0;
inline constexpr uint16_t kThemeButtonOn = 1;
inline constexpr uint16_t kThemeButtonMixed = 2;
inline constexpr uint16_t kThemeAdornmentNone = 0;
inline constexpr uint16_t kThemeAdornmentDefault = 1;
inline constexpr uint16_t kThemeAdornmentFocus = 4;
struct ThemeButtonDrawInfo {
    ThemeDrawState state = kThemeStateActive;
    uint16_t value = kThemeButtonOff;
    uint16_t adornment = kThemeAdornmentNone;
};
using ThemeEraseUPP = void (*)(const Rect* area, uint32_t data, int16_t depth, bool isColour);
using ThemeButtonDrawUPP = void (*)(const Rect* content, ThemeButtonKind kind, const ThemeButtonDrawInfo* info,
                                    uint32_t data, int16_t depth, bool isColour);
// `previous`, the procedures and the data may be null and 0. `label` draws over the button.
OSStatus DrawThemeButton(const Rect* area, ThemeButtonKind kind, const ThemeButtonDrawInfo* info,
                         const ThemeButtonDrawInfo* previous, ThemeEraseUPP erase, ThemeButtonDrawUPP label,
                         uint32_t data);

using ThemeTrackKind = uint16_t;
enum : ThemeTrackKind {
    kThemeMediumSlider = 2,
    kThemeMediumProgressBar = 3,
    kThemeMiniSlider = 10,
    kThemeMediumScrollBar = 0,
};
inline constexpr uint16_t kThemeTrackHorizontal = 1;
inline constexpr uint16_t kThemeTrackShowThumb = 4;
inline constexpr uint8_t kThemeTrackActive = 0;
inline constexpr uint8_t kThemeTrackDisabled = 1;
inline constexpr uint8_t kThemeThumbPressed = 1;
struct ThemeTrackDrawInfo {
    ThemeTrackKind kind = kThemeMediumSlider;
    Rect bounds;
    int32_t min = 0;
    int32_t max = 0;
    int32_t value = 0;
    uint32_t reserved = 0;
    uint16_t attributes = 0;
    uint8_t enableState = kThemeTrackActive;
    struct {
        struct {
            uint8_t thumbDir = 0;
            uint8_t pressState = 0;
        } slider;
        struct {
            uint8_t phase = 0;
        } progress;
    } trackInfo;
};
OSStatus DrawThemeTrack(const ThemeTrackDrawInfo* info, RgnHandle ghost, ThemeEraseUPP erase, uint32_t data);
OSStatus DrawThemeScrollBarArrows(const Rect* bounds, uint8_t enableState, uint8_t pressState, bool horizontal,
                                  Rect* track);

// Frames lie around the rectangle: a field's by 1 pixel, a well's by up to 2.
OSStatus DrawThemeEditTextFrame(const Rect* area, ThemeDrawState state);
OSStatus DrawThemeGenericWell(const Rect* area, ThemeDrawState state, bool fillCentre);
inline constexpr uint16_t kThemeGrowRight = 1;
inline constexpr uint16_t kThemeGrowDown = 2;
OSStatus DrawThemeStandaloneGrowBox(Point origin, uint16_t direction, bool isSmall, ThemeDrawState state);
OSStatus DrawThemeSeparator(const Rect* area, ThemeDrawState state);

// Text in the port's foreground colour.
inline constexpr int16_t teJustRight = -1;
OSStatus DrawThemeTextBox(CFStringRef text, ThemeFontID font, ThemeDrawState state, bool wrapToWidth, const Rect* box,
                          int16_t justification, CGContextRef context);
// In `bounds` the width to wrap at; out height and width. `baseline` counts from the bottom, as a negative number.
OSStatus GetThemeTextDimensions(CFStringRef text, ThemeFontID font, ThemeDrawState state, bool wrapToWidth,
                                Point* bounds, int16_t* baseline);
inline constexpr int16_t truncEnd = 0;
inline constexpr int16_t truncMiddle = 0x4000;
OSStatus TruncateThemeText(CFMutableStringRef text, ThemeFontID font, ThemeDrawState state, int16_t width,
                           int16_t where, bool* truncated);

OSStatus GetThemeBrushAsColor(ThemeBrush brush, int16_t depth, bool isColour, RGBColor* colour);
// The colour behind selected rows.
void LMGetHiliteRGB(RGBColor* colour);
// So that EraseRect gives the brush in the current port.
OSStatus SetThemeBackground(ThemeBrush brush, int16_t depth, bool isColour);
OSStatus SetThemeWindowBackground(WindowRef window, ThemeBrush brush, bool update);

struct ThemeDrawingStateRecord;
using ThemeDrawingState = ThemeDrawingStateRecord*;
OSStatus GetThemeDrawingState(ThemeDrawingState* state);
OSStatus SetThemeDrawingState(ThemeDrawingState state, bool disposeNow);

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
OSStatus SetThemeCursor(ThemeCursor cursor);

// A file's own icon from a picture; data of another type is refused.
OSErr SetIconFamilyData(Handle iconFamily, OSType type, Handle data);
