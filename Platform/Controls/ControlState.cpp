// Place, visibility, values, titles and data of controls.
#include "Platform/Basics/Text.h"
#include "Platform/Controls/ControlRecord.h"

#include <algorithm>

namespace {

// Stores what a control is and shows, and brings the screen up to date after a change. A setter
// compares with the stored value, stores the new one, calls the control's own hook such as
// valueChanged, and then lets refresh draw it. The 16-bit calls and the calls for parts of a
// rectangle end in the same few functions, so limits and redrawing are handled there. Hiding or
// deactivating a control also takes the focus from it, which can run handlers. Data tags go to the
// control first and are answered here when it does not know them.
int16_t shortOf(int32_t value) { return static_cast<int16_t>(std::clamp<int32_t>(value, INT16_MIN, INT16_MAX)); }

// Shows again what lay under an area that a control has left.
void uncover(WindowRef window, const Rect& area) {
    // Where the layer draws the ground itself, the area can be painted at once. A composited
    // window waits for its update, and without a layer ground the program has to paint first.
    if (HasWindowGround(window) && !IsComposited(window)) {
        RedrawWindowArea(window, area);
    } else {
        InvalWindowRect(window, &area);
    }
}

} // namespace

// --- Place and visibility

Rect* GetControlBounds(ControlRef control, Rect* bounds) {
    *bounds = control->bounds;
    return bounds;
}

void SetControlBounds(ControlRef control, const Rect* bounds) {
    // A call that changes nothing ends before the hook and the drawing.
    if (control->bounds == *bounds) return;
    const Rect before = control->bounds;
    const int dh = bounds->left - before.left, dv = bounds->top - before.top;
    control->bounds = *bounds;
    control->boundsChanged();
    // Children keep their bounds in window coordinates, not relative to the container, so they
    // must move along: a container going from left 10 to 30 takes a child from 15 to 35. A change
    // of size alone leaves them where they are.
    if (dh != 0 || dv != 0) {
        for (ControlRef child : control->children) {
            Rect place = child->bounds;
            OffsetRect(&place, dh, dv);
            SetControlBounds(child, &place);
        }
    }
    if (!control->isShown()) return;
    // The new bounds are stored by now, so redrawing the old area finds the control at its new
    // place.
    uncover(control->window, before);
    control->refresh();
}

void MoveControl(ControlRef control, int16_t left, int16_t top) {
    Rect place = control->bounds;
    OffsetRect(&place, left - place.left, top - place.top);
    SetControlBounds(control, &place);
}

void SizeControl(ControlRef control, int16_t width, int16_t height) {
    Rect place = control->bounds;
    SetRect(&place, place.left, place.top, place.left + width, place.top + height);
    SetControlBounds(control, &place);
}

OSStatus SetControlVisibility(ControlRef control, bool visible, bool draw) {
    if (control->visible == visible) return noErr;
    // Dropping the focus sends events, and a handler may dispose of this control; its memory must
    // last until the end of the function.
    const ControlWork work;
    // Asked before the flag changes, because a control that is being hidden would no longer count
    // as shown afterwards.
    const bool couldBeSeen = control->isShown();
    control->visible = visible;
    // Done even when nothing is to be drawn: a hidden control must not go on taking keys. The flag
    // has to be cleared first, since DropLostFocus tests it.
    if (!visible) DropLostFocus(control->window);
    if (!draw) return noErr;
    if (visible) {
        // Draws nothing when a container or the window is hidden, as refresh checks that itself.
        control->refresh();
    } else if (couldBeSeen) {
        uncover(control->window, control->bounds);
    }
    return noErr;
}

void ShowControl(ControlRef control) { SetControlVisibility(control, true, true); }
void HideControl(ControlRef control) { SetControlVisibility(control, false, true); }

// Hidden containers count, but the window does not: a control can be visible here while its window
// is hidden. Null gives false.
bool IsControlVisible(ControlRef control) {
    for (const Control* one = control; one; one = one->parent) {
        if (!one->visible) return false;
    }
    return control != nullptr;
}

// --- State

OSStatus ActivateControl(ControlRef control) {
    if (control->active) return noErr;
    control->active = true;
    control->refresh();
    return noErr;
}

OSStatus DeactivateControl(ControlRef control) {
    if (!control->active) return noErr;
    const ControlWork work;
    control->active = false;
    // The flag is cleared before this call, which looks for a focus that is no longer active.
    DropLostFocus(control->window);
    control->refresh();
    return noErr;
}

bool IsControlActive(ControlRef control) { return control->isActive(); }

void HiliteControl(ControlRef control, ControlPartCode part) {
    if (part == kControlInactivePart) {
        DeactivateControl(control);
        return;
    }
    // An inactive control is left to ActivateControl, which draws it with the new part already
    // stored. So it is drawn once, not twice.
    const bool changes = control->active && control->pressedPart != part;
    control->pressedPart = part;
    if (changes) control->refresh();
    ActivateControl(control);
}

// Looks at the control's own flag, so an inactive container does not show in the answer.
int16_t GetControlHilite(ControlRef control) { return control->active ? control->pressedPart : kControlInactivePart; }

int32_t GetControl32BitValue(ControlRef control) { return control->value; }
int32_t GetControl32BitMinimum(ControlRef control) { return control->minimum; }
int32_t GetControl32BitMaximum(ControlRef control) { return control->maximum; }

void SetControl32BitValue(ControlRef control, int32_t value) {
    // The inner max keeps the limits in order, as std::clamp requires. With minimum 5 and maximum
    // 3 the upper limit becomes 5, and so does the value.
    value = std::clamp(value, control->minimum, std::max(control->minimum, control->maximum));
    if (value == control->value) return;
    control->value = value;
    control->valueChanged();
    control->refresh();
}

void SetControl32BitMinimum(ControlRef control, int32_t minimum) {
    if (minimum == control->minimum) return;
    control->minimum = minimum;
    SetControl32BitValue(control, control->value); // within the new limits before it is drawn
    // Needed although the line above may have drawn: when the value already fits, that call
    // returns early, yet the new limit can change the look.
    control->refresh();
}

void SetControl32BitMaximum(ControlRef control, int32_t maximum) {
    if (maximum == control->maximum) return;
    control->maximum = maximum;
    // A value of 80 becomes 50 when the maximum falls from 100 to 50.
    SetControl32BitValue(control, control->value);
    control->refresh();
}

void SetControlViewSize(ControlRef control, int32_t viewSize) {
    if (viewSize == control->viewSize) return;
    control->viewSize = viewSize;
    control->refresh();
}

// Values beyond 16 bits are held at the limit instead of wrapping: 40000 reads as 32767.
int16_t GetControlValue(ControlRef control) { return shortOf(control->value); }
void SetControlValue(ControlRef control, int16_t value) { SetControl32BitValue(control, value); }
int16_t GetControlMinimum(ControlRef control) { return shortOf(control->minimum); }
void SetControlMinimum(ControlRef control, int16_t minimum) { SetControl32BitMinimum(control, minimum); }
int16_t GetControlMaximum(ControlRef control) { return shortOf(control->maximum); }
void SetControlMaximum(ControlRef control, int16_t maximum) { SetControl32BitMaximum(control, maximum); }

StringPtr GetControlTitle(ControlRef control, Str255 title) {
    // Asks text() and not the title field, since a kind of control may keep its text elsewhere.
    PascalFromUTF8(title, control->text());
    return title;
}

void SetControlTitle(ControlRef control, ConstStr255Param title) { control->setText(UTF8FromPascal(title)); }

OSStatus SetControlTitleWithCFString(ControlRef control, CFStringRef title) {
    control->setText(UTF8FromCFString(title));
    return noErr;
}

OSStatus SetControlFontStyle(ControlRef control, const ControlFontStyleRec* style) {
    if (!style) return paramErr;
    // The whole record is kept, but only the fields named in its flags change the typeface.
    control->style = *style;
    Typeface& font = control->font;
    if (style->flags & kControlUseFontMask) {
        switch (style->font) {
        case kControlFontBigSystemFont:
            font = Look::dialogFont();
            break;
        case kControlFontSmallSystemFont:
            font = Look::panelFont();
            break;
        case kControlFontSmallBoldSystemFont:
            font = Look::panelFont(true);
            break;
        case kControlFontMiniSystemFont:
            font = Look::panelFont(), font.size = 10;
            break;
        default:
            // A number that is none of the special ones is taken as the font itself; size and face
            // stay as they were.
            font.font = style->font;
        }
    }
    // Comes after the choice of font, so that a given size wins: the mini font with size 12 ends
    // at 12, not 10. Zero or less is ignored.
    if ((style->flags & kControlUseSizeMask) && style->size > 0) font.size = style->size;
    if (style->flags & kControlUseFaceMask) font.face = static_cast<uint8_t>(style->style);
    control->fontChanged();
    control->refresh();
    return noErr;
}

void* GetControlReference(ControlRef control) { return control->reference; }
void SetControlReference(ControlRef control, void* reference) { control->reference = reference; }
void SetControlAction(ControlRef control, ControlActionUPP action) { control->action = action; }

OSStatus SetControlData(ControlRef control, ControlPartCode part, OSType tag, size_t size, const void* data) {
    // The control's own answer stands, errors included; only errDataNotSupported leads on to the
    // tags common to all kinds.
    const OSStatus status = control->setData(part, tag, size, data);
    if (status != errDataNotSupported) return status;
    const char* text = static_cast<const char*>(data);
    switch (tag) {
    case kControlStaticTextTextTag:
        // The length comes from size, so the text needs no closing zero.
        control->setText(UTF8FromMacRoman({text, size}));
        return noErr;
    case kControlEditTextCFStringTag: {
        CFStringRef string = nullptr;
        // Refuses null data and a size that is not exactly that of the reference.
        if (!ReadControlData(&string, size, data)) return paramErr;
        return SetControlTitleWithCFString(control, string);
    }
    case kControlFontStyleTag: {
        ControlFontStyleRec style;
        return ReadControlData(&style, size, data) ? SetControlFontStyle(control, &style) : paramErr;
    }
    case kControlSizeTag: {
        uint16_t wanted = 0;
        if (!ReadControlData(&wanted, size, data)) return paramErr;
        // Whatever is not the normal size gets the panel font.
        control->font = wanted == kControlSizeNormal ? Look::dialogFont() : Look::panelFont();
        control->fontChanged();
        control->refresh();
        return noErr;
    }
    default:
        return errDataNotSupported;
    }
}

OSStatus GetControlData(ControlRef control, ControlPartCode part, OSType tag, size_t size, void* data,
                        size_t* actualSize) {
    const OSStatus status = control->getData(part, tag, size, data, actualSize);
    if (status != errDataNotSupported) return status;
    if (tag == kControlStaticTextTextTag) {
        const std::string text = MacRomanFromUTF8(control->text());
        // Copies no more than fits but reports the full length: 20 bytes of text into a buffer of
        // 8 copies 8 and reports 20.
        return CopyControlData(text.data(), text.size(), size, data, actualSize);
    }
    if (tag == kControlEditTextCFStringTag) {
        // A call without a buffer only asks for the size, so no string is made that nobody would
        // receive.
        const CFStringRef string = data ? CFStringCreateWithUTF8(control->text()) : nullptr;
        return CopyControlData(&string, sizeof string, size, data, actualSize);
    }
    return errDataNotSupported;
}
