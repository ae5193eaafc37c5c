// Edit fields and static texts.
#include "Platform/Basics/Memory.h"
#include "Platform/Basics/Text.h"
#include "Platform/Controls/ControlRecord.h"
#include "Platform/Dialogs/DialogItems.h"
#include "Platform/Events/EventInternals.h"
#include "Platform/Text/TextEdit.h"
#include "Platform/Text/Typing.h"

namespace {

// Provides an editable field and a static text as controls, and decides what happens to single
// letters offered from elsewhere. EditText builds a TextEdit record from its bounds, font and
// style, then hands clicks, keys, idle time and activation to it; typed text lives in that record,
// not in title. A new title is written into the record, while a new font replaces the record.
// TypeForeignLetter tries the focused EditText first; if that does not take the letter but a caret
// exists, the letter is refused through the callbacks in documentTyping, or with a beep.
constexpr int kFieldMargin = 6;

// Figures stand at the right of their field.
bool isFigure(std::string_view text) {
    // At most 11 characters, with at least one digit and nothing but digits, spaces and .,+-%
    // among them. "-12.5 %" passes; an empty text, "--" and "10:30" do not.
    return !text.empty() && text.size() < 12 && text.find_first_of("0123456789") != text.npos &&
           text.find_first_not_of("0123456789.,+-% ") == text.npos;
}

struct EditText : Control {
    EditText(WindowRef owner, const Rect& place, const std::string& text, const ControlFontStyleRec* look)
        : Control(owner, place) {
        // Must come before makeRecord, whose call to align reads the style.
        if (look) style = *look;
        makeRecord(text);
    }
    ~EditText() override { TEDispose(record); }

    void makeRecord(const std::string& text) {
        // Read before the old record is disposed, so that a field which accepts any letters still
        // does so after a change of font.
        const bool anyLetters = record && TEFeatureFlag(teFAnyLetters, teBitTest, record);
        if (record) TEDispose(record);
        const PortGuard port(GetWindowPort(window));
        const PenGuard pen;
        // TENew takes font, size and face from the current port, so they have to be set there
        // first.
        TextFont(font.font);
        TextSize(font.size);
        TextFace(font.face);
        const Rect inside = textPlace();
        record = TENew(&inside, &inside);
        TEFeatureFlag(teFWhiteBackground, teBitSet, record);
        TEFeatureFlag(teFAnyLetters, anyLetters, record);
        TESetUTF8(text, record);
        align(text);
    }
    void align(std::string_view text) {
        // A justification asked for in the style wins. Otherwise a figure goes to the right if the
        // field is at most 160 wide: "250" in a field of 80 does, in one of 200 it keeps the
        // default side.
        const bool wanted = style.flags & kControlUseJustMask;
        constexpr int kWidestForFigures = 160;
        const bool figure = isFigure(text) && RectWidthOf(bounds) <= kWidestForFigures;
        TESetAlignment(wanted ? style.just : figure ? teFlushRight : teFlushDefault, record);
    }
    Rect textPlace() const {
        Rect inside = bounds;
        // A field 100 wide and 22 high leaves 88 by 18 for the text; one 60 high leaves 88 by 50.
        InsetRect(&inside, kFieldMargin, RectHeightOf(bounds) > 36 ? 5 : 2);
        return inside;
    }

    void draw() override {
        Look::State look = state();
        Look::field(bounds, look);
        // A hidden window's text was drawn nowhere, a disabled one stays readable.
        if (look.active) return TEUpdate(nullptr, record);
        Rect inside = textPlace();
        Look::text(inside, text(), font, Look::mix(Look::colours().field, Look::colours().text, 102),
                   (*record)->just == teFlushRight ? Look::Align::right : Look::Align::left);
    }
    ControlPartCode partAt(Point) const override { return kControlEditTextPart; }
    bool hasTextCursor() const override { return true; }
    bool takesFocus() const override { return true; }
    void focusChanged(bool focused) override {
        if (!focused) {
            TEDeactivate(record);
            return;
        }
        TEActivate(record);
        // TextEdit cuts the end back to the length of the text, so this selects everything and
        // typing replaces it.
        TESetSelect(0, 32767, record);
    }
    // What was selected stays so.
    void windowActivated(bool active) override { active ? TEActivate(record) : TEDeactivate(record); }
    void idle() override { TEIdle(record); }
    ControlPartCode track(Point where, ControlPartCode part, EventModifiers modifiers, ControlActionUPP) override {
        TEClick(where, modifiers & shiftKey, record);
        return part;
    }
    ControlPartCode key(const EventRecord& event) override {
        EventRecord passed = event;
        if (filter) {
            int16_t keyCode = static_cast<int16_t>((event.message & keyCodeMask) >> 8);
            int16_t character = static_cast<int16_t>(event.message & charCodeMask);
            // A blocked key still answers with the edit part, so the caller takes it as handled
            // although the text is unchanged.
            if (filter(this, &keyCode, &character, &passed.modifiers) == kControlKeyFilterBlockKey) {
                return kControlEditTextPart;
            }
            // The filter may have disposed of this control, so no member may be touched before
            // this check.
            if (!IsValidControlHandle(this)) return kControlNoPart;
            // The filter may have changed key and character, so the message is put together again:
            // key code 36 and character 13 give 0x240D. Changed modifiers are already in the copy;
            // the caller's event stays as it was.
            passed.message = static_cast<uint32_t>(keyCode) << 8 | static_cast<uint8_t>(character);
        }
        return TEKeyEvent(passed, record) ? kControlEditTextPart : kControlNoPart;
    }

    std::string text() const override { return TEGetUTF8(record); }
    void titleChanged() override {
        const bool hadFocus = (*record)->active;
        const int start = (*record)->selStart, end = (*record)->selEnd;
        // Taken before the text is replaced. If "100" was selected from 0 to 3, all of "2500" is
        // selected afterwards; a selection from 1 to 2 stays there. An empty field with focus
        // counts as fully selected too, so its new text ends up selected.
        const bool hadAll = hadFocus && start == 0 && end == (*record)->teLength;
        TESetUTF8(title, record);
        align(title);
        // The selection stays where the user left it, as far as the new text reaches.
        if (hadFocus) TESetSelect(hadAll ? 0 : start, hadAll ? 32767 : end, record);
    }
    void boundsChanged() override {
        (*record)->viewRect = (*record)->destRect = textPlace();
        TECalText(record);
    }
    // text() returns a copy, which outlives the old record that makeRecord disposes of before it
    // fills the new one.
    void fontChanged() override { makeRecord(text()); }
    void bestSize(int*, int* height) override {
        *height = font.size >= 12 ? Look::kDialogControlHeight : Look::kPanelControlHeight;
    }

    OSStatus setData(ControlPartCode, OSType tag, size_t size, const void* data) override {
        if (tag == kControlEditTextKeyFilterTag) return ReadControlData(&filter, size, data) ? noErr : paramErr;
        if (tag != kControlEditTextSelectionTag) return errDataNotSupported;
        ControlEditTextSelectionRec selection;
        if (!ReadControlData(&selection, size, data)) return paramErr;
        TESetSelect(selection.selStart, selection.selEnd, record);
        return noErr;
    }
    OSStatus getData(ControlPartCode, OSType tag, size_t size, void* data, size_t* actual) override {
        // The handle is lent: the control still owns the record and disposes of it at its own end
        // and at each change of font, so callers should ask again rather than keep it.
        if (tag == kControlEditTextTEHandleTag) return CopyControlData(&record, sizeof record, size, data, actual);
        if (tag != kControlEditTextSelectionTag) return errDataNotSupported;
        const ControlEditTextSelectionRec selection{(*record)->selStart, (*record)->selEnd};
        return CopyControlData(&selection, sizeof selection, size, data, actual);
    }

    TEHandle record = nullptr;
    ControlKeyFilterUPP filter = nullptr;
};

struct StaticText : Control {
    StaticText(WindowRef owner, const Rect& place, std::string words, const ControlFontStyleRec* look)
        : Control(owner, place) {
        title = std::move(words);
        if (look) style = *look;
    }
    void draw() override {
        const Look::Palette& c = Look::colours();
        // A label is quieter and, unless the style centres it, stands at the right. A colour from
        // the style replaces either ink, and the dimming for an inactive control comes last so
        // that it applies to that colour as well.
        uint32_t ink = isLabel ? c.quiet : c.text;
        if (style.flags & kControlUseForeColorMask) {
            ink = Look::packed(style.foreColor);
        }
        if (!isActive()) ink = Look::mix(WindowGround(window), ink, 102);
        const Look::Align align = style.just == 1               ? Look::Align::centre
                                  : style.just == -1 || isLabel ? Look::Align::right
                                                                : Look::Align::left;
        // title keeps its ^0 to ^3, so each drawing shows the ParamText of that moment.
        const std::string shown = SubstituteParamText(title);
        if (RectHeightOf(bounds) < 2 * Look::lineHeight(font)) {
            Look::text(bounds, shown, font, ink, align);
        } else {
            Look::paragraph(bounds, shown, font, ink, align);
        }
    }
    OSStatus setData(ControlPartCode, OSType tag, size_t size, const void* data) override {
        if (tag != kControlStaticTextIsLabelTag) return errDataNotSupported;
        return ReadControlData(&isLabel, size, data) ? noErr : paramErr;
    }
    ControlPartCode partAt(Point) const override { return kControlLabelPart; }
    ControlPartCode track(Point, ControlPartCode part, EventModifiers, ControlActionUPP) override { return part; }
    // The width is input here: the title is broken to it and the lines are counted.
    void bestSize(int* width, int* height) override {
        *height = static_cast<int>(Look::lines(title, font, *width).size()) * Look::lineHeight(font);
    }
    bool isLabel = false;
};

DocumentTyping documentTyping;

} // namespace

void SetDocumentTyping(DocumentTyping typing) { documentTyping = std::move(typing); }

bool TypingCaret(Rect* caret) { return FieldCaret(caret) || (documentTyping.caret && documentTyping.caret(caret)); }

// True means that the letter is dealt with, either typed or refused. False is left for the case
// where nothing has a caret, so the caller may use the letter otherwise. Without a front window or
// a focus the cast gives null and the field is passed over.
bool TypeForeignLetter(char32_t letter) {
    ControlRef focus = nullptr;
    if (const WindowRef window = FrontNonFloatingWindow()) GetKeyboardFocus(window, &focus);
    auto* field = dynamic_cast<EditText*>(focus);
    if (field && TELetter(letter, field->record)) return true;
    Rect caret;
    if (!TypingCaret(&caret)) return false;
    RefuseLetters(false);
    return true;
}

void RefuseLetters(bool pasted) { documentTyping.refuse ? documentTyping.refuse(pasted) : CurrentHost().Beep(); }

OSStatus CreateEditUnicodeTextControl(WindowRef window, const Rect* bounds, CFStringRef text, bool isPassword,
                                      const ControlFontStyleRec* style, ControlRef* control) {
    if (isPassword) return errDataNotSupported;
    return MakeControl<EditText>(control, window, bounds, UTF8FromCFString(text), style);
}

OSStatus CreateStaticTextControl(WindowRef window, const Rect* bounds, CFStringRef text,
                                 const ControlFontStyleRec* style, ControlRef* control) {
    return MakeControl<StaticText>(control, window, bounds, UTF8FromCFString(text), style);
}
