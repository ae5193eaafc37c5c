// Buttons, fields, sliders, scroll bars, tabs and panes in a window, and controls that the program draws itself by
// installing handlers on them. A control belongs to one window and, when embedded, to another control.
//
// Rectangles are in the window's local coordinates, also those of embedded controls.
#pragma once

#include "Platform/Basics/CoreFoundation.h"
#include "Platform/Windows/Windows.h"

struct Menu;
using MenuRef = Menu*;
struct CGImage;
using CGImageRef = CGImage*;

using ControlPartCode = int16_t;
inline constexpr ControlPartCode kControlNoPart = 0;
inline constexpr ControlPartCode kControlLabelPart = 1;
inline constexpr ControlPartCode kControlMenuPart = 2;
inline constexpr ControlPartCode kControlEditTextPart = 5;
inline constexpr ControlPartCode kControlPicturePart = 6;
inline constexpr ControlPartCode kControlButtonPart = 10;
inline constexpr ControlPartCode kControlCheckBoxPart = 11;
inline constexpr ControlPartCode kControlRadioButtonPart = 11;
inline constexpr ControlPartCode kControlUpButtonPart = 20;
inline constexpr ControlPartCode kControlDownButtonPart = 21;
inline constexpr ControlPartCode kControlPageUpPart = 22;
inline constexpr ControlPartCode kControlPageDownPart = 23;
inline constexpr ControlPartCode kControlIndicatorPart = 129;
inline constexpr ControlPartCode kControlInactivePart = 255;
inline constexpr ControlPartCode kControlEntireControl = 0;
inline constexpr ControlPartCode kControlStructureMetaPart = -1;
inline constexpr ControlPartCode kControlContentMetaPart = -2;

using ControlActionUPP = void (*)(ControlRef control, ControlPartCode part);

inline constexpr OSStatus errControlNotFound = -30580;
inline constexpr OSStatus errDataNotSupported = -30581;
inline constexpr OSStatus errInvalidPartCode = -30587;

// --- Making controls

struct ControlFontStyleRec {
    int16_t flags = 0; // which of the fields count: 1 font, 2 face, 4 size, 8 mode, 16 fore colour, 64 justification
    int16_t font = 0;  // also kControlFontSmallSystemFont and its like
    int16_t size = 0;
    int16_t style = 0;
    int16_t just = 0; // 0 left, 1 centred, -1 right
    RGBColor foreColor;
    RGBColor backColor;
};
inline constexpr int16_t kControlUseFontMask = 1;
inline constexpr int16_t kControlUseFaceMask = 2;
inline constexpr int16_t kControlUseSizeMask = 4;
inline constexpr int16_t kControlUseForeColorMask = 16;
inline constexpr int16_t kControlUseJustMask = 64;
inline constexpr int16_t kControlFontBigSystemFont = -1;
inline constexpr int16_t kControlFontSmallSystemFont = -2;
inline constexpr int16_t kControlFontSmallBoldSystemFont = -3;
inline constexpr int16_t kControlFontMiniSystemFont = -5;

// What a bevel button or picture control shows besides its title.
struct ControlButtonContentInfo {
    int16_t contentType = 0;
    union {
        int16_t resID;
        Handle picture = nullptr;
        CGImageRef imageRef;
    } u;
};
inline constexpr int16_t kControlContentTextOnly = 0;
inline constexpr int16_t kControlContentPictRes = 3;
inline constexpr int16_t kControlContentPictHandle = 131;
inline constexpr int16_t kControlContentCGImageRef = 134;

inline constexpr uint16_t kControlBevelButtonSmallBevel = 0;
inline constexpr uint16_t kControlBehaviorPushbutton = 0;
inline constexpr uint16_t kControlBehaviorToggles = 0x0100;
inline constexpr uint16_t kControlBehaviorSticky = 0x0200;

inline constexpr uint32_t kControlSupportsEmbedding = 1 << 1;
inline constexpr uint32_t kControlSupportsFocus = 1 << 2;
inline constexpr uint32_t kControlHandlesTracking = 1 << 5;
inline constexpr uint32_t kControlHasSpecialBackground = 1 << 7;

OSStatus CreateRootControl(WindowRef window, ControlRef* root);
OSStatus GetRootControl(WindowRef window, ControlRef* root);

OSStatus CreatePushButtonControl(WindowRef window, const Rect* bounds, CFStringRef title, ControlRef* control);
OSStatus CreateCheckBoxControl(WindowRef window, const Rect* bounds, CFStringRef title, int32_t value, bool autoToggle,
                               ControlRef* control);
OSStatus CreateRadioButtonControl(WindowRef window, const Rect* bounds, CFStringRef title, int32_t value,
                                  bool autoToggle, ControlRef* control);
OSStatus CreateBevelButtonControl(WindowRef window, const Rect* bounds, CFStringRef title, uint16_t thickness,
                                  uint16_t behaviour, const ControlButtonContentInfo* content, int16_t menuID,
                                  uint16_t menuBehaviour, uint16_t menuPlacement, ControlRef* control);
// menuID -12345: the menu comes later, with SetControlData or SetControlPopupMenuHandle.
OSStatus CreatePopupButtonControl(WindowRef window, const Rect* bounds, CFStringRef title, int16_t menuID,
                                  bool variableWidth, int16_t titleWidth, int16_t titleJustification,
                                  uint8_t titleStyle, ControlRef* control);
OSStatus CreateEditUnicodeTextControl(WindowRef window, const Rect* bounds, CFStringRef text, bool isPassword,
                                      const ControlFontStyleRec* style, ControlRef* control);
OSStatus CreateStaticTextControl(WindowRef window, const Rect* bounds, CFStringRef text,
                                 const ControlFontStyleRec* style, ControlRef* control);
OSStatus CreateSliderControl(WindowRef window, const Rect* bounds, int32_t value, int32_t minimum, int32_t maximum,
                             uint16_t orientation, uint16_t tickMarks, bool liveTracking, ControlActionUPP liveAction,
                             ControlRef* control);
OSStatus CreateScrollBarControl(WindowRef window, const Rect* bounds, int32_t value, int32_t minimum, int32_t maximum,
                                int32_t viewSize, bool liveTracking, ControlActionUPP liveAction, ControlRef* control);
OSStatus CreateSeparatorControl(WindowRef window, const Rect* bounds, ControlRef* control);
OSStatus CreatePictureControl(WindowRef window, const Rect* bounds, const ControlButtonContentInfo* content,
                              bool dontTrack, ControlRef* control);
OSStatus CreateUserPaneControl(WindowRef window, const Rect* bounds, uint32_t features, ControlRef* control);

// Classes of the program's own controls, by name, with the handlers that every control of the class gets.
struct ControlClass;

// By classic procedure id.
enum : int16_t {
    pushButProc = 0,
    checkBoxProc = 1,
    radioButProc = 2,
    scrollBarProc = 16,
    kControlBevelButtonSmallBevelProc = 32,
    kControlBevelButtonNormalBevelProc = 33,
    kControlSliderProc = 48,
    kControlTabSmallProc = 129,
    kControlSeparatorLineProc = 144,
    kControlGroupBoxTextTitleProc = 160,
    kControlUserPaneProc = 256,
    kControlEditTextProc = 272,
    kControlStaticTextProc = 288,
    kControlPushButtonProc = 368,
    kControlCheckBoxProc = 369,
    kControlRadioButtonProc = 370,
    kControlScrollBarLiveProc = 386,
    kControlPopupButtonProc = 400,
};
ControlRef NewControl(WindowRef window, const Rect* bounds, ConstStr255Param title, bool visible, int16_t value,
                      int16_t minimum, int16_t maximum, int16_t procID, void* reference);
// From the 'CNTL' resource.
ControlRef GetNewControl(int16_t id, WindowRef window);
// Disposes of embedded controls too. Safe inside the control's own handlers, and for one whose window is gone.
void DisposeControl(ControlRef control);
bool IsValidControlHandle(ControlRef control);

// --- Place and state

WindowRef GetControlOwner(ControlRef control);
OSStatus EmbedControl(ControlRef control, ControlRef container);
OSStatus GetSuperControl(ControlRef control, ControlRef* parent);
Rect* GetControlBounds(ControlRef control, Rect* bounds);
void SetControlBounds(ControlRef control, const Rect* bounds);
void MoveControl(ControlRef control, int16_t left, int16_t top);
void SizeControl(ControlRef control, int16_t width, int16_t height);

void ShowControl(ControlRef control);
void HideControl(ControlRef control);
OSStatus SetControlVisibility(ControlRef control, bool visible, bool draw);
// False as well when a container is hidden.
bool IsControlVisible(ControlRef control);
OSStatus ActivateControl(ControlRef control);
OSStatus DeactivateControl(ControlRef control);
bool IsControlActive(ControlRef control);
// A part shown as pressed, 0 none, 255 inactive.
void HiliteControl(ControlRef control, ControlPartCode part);
int16_t GetControlHilite(ControlRef control);

int16_t GetControlValue(ControlRef control);
void SetControlValue(ControlRef control, int16_t value);
int16_t GetControlMinimum(ControlRef control);
void SetControlMinimum(ControlRef control, int16_t minimum);
int16_t GetControlMaximum(ControlRef control);
void SetControlMaximum(ControlRef control, int16_t maximum);
// Values are kept within their range. Setting one never calls the action procedure.
int32_t GetControl32BitValue(ControlRef control);
void SetControl32BitValue(ControlRef control, int32_t value);
int32_t GetControl32BitMinimum(ControlRef control);
void SetControl32BitMinimum(ControlRef control, int32_t minimum);
int32_t GetControl32BitMaximum(ControlRef control);
void SetControl32BitMaximum(ControlRef control, int32_t maximum);
// How much of the range a scroll bar shows at once: the thumb's length.
void SetControlViewSize(ControlRef control, int32_t viewSize);

StringPtr GetControlTitle(ControlRef control, Str255 title);
void SetControlTitle(ControlRef control, ConstStr255Param title);
OSStatus SetControlTitleWithCFString(ControlRef control, CFStringRef title);
OSStatus SetControlFontStyle(ControlRef control, const ControlFontStyleRec* style);
void* GetControlReference(ControlRef control);
void SetControlReference(ControlRef control, void* reference);
void SetControlAction(ControlRef control, ControlActionUPP action);
void SetControlPopupMenuHandle(ControlRef control, MenuRef menu);
MenuRef GetControlPopupMenuHandle(ControlRef control);
OSStatus SetBevelButtonContentInfo(ControlRef control, const ControlButtonContentInfo* content);

// --- Data by tag

// Procedures of a user pane; a handler installed for the matching event comes first.
using ControlUserPaneDrawUPP = void (*)(ControlRef control, ControlPartCode part);
using ControlUserPaneHitTestUPP = ControlPartCode (*)(ControlRef control, Point where);

// Judges a key before it reaches a field, and may change it.
using ControlKeyFilterResult = int16_t;
inline constexpr ControlKeyFilterResult kControlKeyFilterBlockKey = 0;
inline constexpr ControlKeyFilterResult kControlKeyFilterPassKey = 1;
using ControlKeyFilterUPP = ControlKeyFilterResult (*)(ControlRef control, int16_t* keyCode, int16_t* character,
                                                       EventModifiers* modifiers);

struct ControlEditTextSelectionRec {
    int16_t selStart = 0;
    int16_t selEnd = 0;
};
struct ControlTabInfoRec {
    int16_t version = 0;
    int16_t iconSuiteID = 0;
    Str255 name = {};
};

enum : OSType {
    kControlEditTextTextTag = 'text',     // Mac Roman bytes; static text and titles have it too
    kControlEditTextCFStringTag = 'cfst', // a string reference; the caller releases what it gets
    kControlStaticTextTextTag = 'text',
    kControlStaticTextIsLabelTag = 'labl', // bool: it names what stands at its right
    kControlEditTextSelectionTag = 'sele', // ControlEditTextSelectionRec
    kControlEditTextKeyFilterTag = 'fltr', // ControlKeyFilterUPP
    kControlEditTextTEHandleTag = 'than',  // TEHandle, only to be read
    kControlFontStyleTag = 'font',         // ControlFontStyleRec
    kControlSizeTag = 'size',              // uint16_t: 0 normal, 1 small, 3 mini
    kControlPopupButtonMenuHandleTag = 'mhan',
    kControlPopupButtonMenuRefTag = 'mhan',
    kControlPopupButtonOwnedMenuRefTag = 'omrf', // disposed of with the control
    kControlPictureHandleTag = 'pich',
    kControlTabInfoTag = 'tabi',                          // ControlTabInfoRec of the tab whose number is the part
    kControlTabContentRectTag = 'rect',                   // Rect
    kControlPushButtonDefaultTag = 'dflt',                // bool
    kControlPushButtonCancelTag = 'cncl',                 // bool
    kControlDataBrowserIncludesFrameAndFocusTag = 'brdr', // bool
    kControlUserPaneDrawProcTag = 'draw',
    kControlUserPaneHitTestProcTag = 'hitt',
};
inline constexpr uint16_t kControlSizeNormal = 0;
inline constexpr uint16_t kControlSizeSmall = 1;
inline constexpr uint16_t kControlSizeMini = 3;

OSStatus SetControlData(ControlRef control, ControlPartCode part, OSType tag, size_t size, const void* data);
OSStatus GetControlData(ControlRef control, ControlPartCode part, OSType tag, size_t size, void* data,
                        size_t* actualSize);

// --- Drawing, clicks and keys

void Draw1Control(ControlRef control);
void DrawControls(WindowRef window);
void UpdateControls(WindowRef window, RgnHandle area);

ControlPartCode FindControl(Point local, WindowRef window, ControlRef* control);
// The innermost control there, also an inactive one.
ControlRef FindControlUnderMouse(Point local, WindowRef window, ControlPartCode* part);
ControlPartCode TestControl(ControlRef control, Point local);
// Tracks until release and answers the part, 0 when it was released outside. The action (-1: the control's own) is
// called again and again while a part is held, also without movement.
ControlPartCode TrackControl(ControlRef control, Point local, ControlActionUPP action);
ControlPartCode HandleControlClick(ControlRef control, Point local, EventModifiers modifiers, ControlActionUPP action);
inline const ControlActionUPP kControlOwnAction = reinterpret_cast<ControlActionUPP>(intptr_t{-1});
OSStatus HandleControlSetCursor(ControlRef control, Point local, EventModifiers modifiers, bool* cursorWasSet);
// Types into a field, presses a button, moves a slider; the part hit, 0 when the key means nothing here.
ControlPartCode HandleControlKey(ControlRef control, const EventRecord& event);

// --- The keyboard focus of a window

inline constexpr ControlPartCode kControlFocusNoPart = 0;
inline constexpr ControlPartCode kControlFocusNextPart = -1;
inline constexpr ControlPartCode kControlFocusPrevPart = -2;
OSStatus SetKeyboardFocus(WindowRef window, ControlRef control, ControlPartCode part);
OSStatus GetKeyboardFocus(WindowRef window, ControlRef* control);
OSStatus ClearKeyboardFocus(WindowRef window);
OSStatus AdvanceKeyboardFocus(WindowRef window);
OSStatus ReverseKeyboardFocus(WindowRef window);

EventTargetRef GetControlEventTarget(ControlRef control);
OSStatus InstallControlEventHandler(ControlRef control, EventHandlerUPP handler, size_t count,
                                    const EventTypeSpec* types, void* data, EventHandlerRef* installed);
