// The pointer's picture: -1 is the arrow, every other number a cursor resource.
#pragma once

#include "Platform/Windows/Cursors.h"

#include <cstdint>

// The numbers in Resources/Cursors.xml.
enum CursorNumber : int {
    kArrowCursor = -1,
    kPlainCursor = 2,
    kWatchCursor = 4,
    kTextCursor = 98,
    kScaleRightTopCursor = 116,
    kScaleLeftTopCursor = 117,
    kScaleWidthCursor = 118,
    kScaleHeightCursor = 119,
    kScaleLeftBottomCursor = 120,
    kScaleRightBottomCursor = 121,
    kSlantSidewaysCursor = 122,
    kSlantUpwardsCursor = 123,
    kWandCursor = 139,
    kFingerCursor = 140,
    kDragPointCursor = 143,
    kShapeSelectionCursor = 144,
    kScissorsOpenCursor = 145,
    kScissorsClosedCursor = 146,
    kVerticalGuideCursor = 149,
    kHorizontalGuideCursor = 150,
    kNotNowCursor = 154,
    kBrushOutlineCursor = 155,
    kAddSelectionCursor = 156,
    kSubtractSelectionCursor = 157,
    kWandAddCursor = 158,
    kWandSubtractCursor = 159,
    kLockedCursor = 160,
    kAddPointCursor = 161,
    kRemovePointCursor = 162,
    kBucketCursor = 200,
    kDropperCursor = 204,
    kHandCursor = 205,
    kMixerCursor = 206,
    kZoomInCursor = 208,
    kZoomOutCursor = 209,
    kLassoCursor = 212,
    kSinglePixelCursor = 213,
    kMoveSelectionCursor = 216,
    kRotateCursor = 217,
    kLassoAddCursor = 220,
    kLassoSubtractCursor = 221,
    kMoveLayerCursor = 224,
    kSampleSeveralCursor = 255,
    kFirstBusyCursor = 300,
    kCopyLayerCursor = 402,
    kCopySelectionCursor = 405,
    kContextMenuCursor = 406,
    kMakingTextCursor = 3201,
};

namespace Tessary::Umbrane {

class CCursor {
public:
    // Shows a cursor, in colour when asked for and there, its first colour replaced by a tint. The brush outline goes
    // first, except for kBrushOutlineCursor.
    static void set_cursor(int id, bool colour = false, const uint32_t* tint = nullptr);
    // While suppressed, set_cursor does nothing: for work that must keep its own cursor.
    static void set_supress_cursor_change(bool suppress);

    // Loaded once. A missing cursor is the arrow; a missing colour cursor is null.
    static const Cursor* find_cursor(int id);
    static CCrsrHandle find_color_cursor(int id);
    // Gives the first colour that is not white this one, 0x00RRGGBB.
    static void colorize_cursor(CCrsrHandle cursor, uint32_t rgb);
};

} // namespace Tessary::Umbrane

// The brush's cursor in one of six styles, 1 to 6: a brush, a cross, a ring, a pencil, a triangle and an arrow. The
// index is 1 for a single pixel; 0 and 2 to 8 turn the picture by eighths.
int painting_cursor(uint16_t style, uint16_t index);

void set_arrow_cursor();
void set_wait_cursor();

// The watch while something takes its time.
class WaitCursor {
public:
    WaitCursor() { set_wait_cursor(); }
    WaitCursor(const WaitCursor&) = delete;
    WaitCursor& operator=(const WaitCursor&) = delete;
    ~WaitCursor() { set_arrow_cursor(); }
};
