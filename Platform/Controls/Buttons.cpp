// Push buttons, check boxes, radio buttons, bevel buttons, pop-ups and tabs.
#include "Platform/Basics/Text.h"
#include "Platform/Controls/ControlRecord.h"
#include "Platform/Drawing/CoreGraphics.h"
#include "Platform/Drawing/Images.h"
#include "Platform/Events/Keys.h"
#include "Platform/Menus/MenuItems.h"

#include <algorithm>
#include <utility>

namespace {

// A held space bar repeats as autoKey, which doesn't pass, so one press works the button once.
// Shift and Control make no difference; Command and Option rule the key out.
bool isSpace(const EventRecord& event) {
    return event.what == keyDown && (event.message & charCodeMask) == ' ' && !(event.modifiers & (cmdKey | optionKey));
}

// What all kinds of buttons do with the keyboard.
struct Button : Control {
    using Control::Control;
    bool takesFocus() const override { return true; }
    ControlPartCode key(const EventRecord& event) override {
        if (!isSpace(event)) return kControlNoPart;
        // A key has no place, so the top left corner stands for the click. The part is kept in a
        // local, which can be returned whatever the handlers that hit calls do to the control.
        const ControlPartCode part = partAt({bounds.top, bounds.left});
        hit(part);
        return part;
    }
};

struct PushButton : Button {
    PushButton(WindowRef owner, const Rect& place, std::string words) : Button(owner, place) {
        title = std::move(words);
    }
    void draw() override { Look::pushButton(bounds, title, state(), isDefault, font); }
    // The title gets 32 pixels more than its text but the button never falls below 68: text 20
    // wide gives 68, text 60 wide gives 92.
    void bestSize(int* width, int* height) override {
        *width = std::max(MeasureText(font, title) + 32, 68);
        *height = font.size >= 12 ? Look::kDialogControlHeight : Look::kPanelControlHeight;
    }
    OSStatus setData(ControlPartCode, OSType tag, size_t size, const void* data) override {
        // Accepted without being kept, so that callers who mark a cancel button get no error. It
        // can't be read back through getData.
        if (tag == kControlPushButtonCancelTag) return noErr;
        if (tag != kControlPushButtonDefaultTag) return errDataNotSupported;
        if (!ReadControlData(&isDefault, size, data)) return paramErr;
        refresh();
        return noErr;
    }
    OSStatus getData(ControlPartCode, OSType tag, size_t size, void* data, size_t* actual) override {
        if (tag != kControlPushButtonDefaultTag) return errDataNotSupported;
        return CopyControlData(&isDefault, sizeof isDefault, size, data, actual);
    }
    bool isDefault = false;
};

// Check boxes and radio buttons. Those that toggle by themselves ask handlers for the next value first.
struct Mark : Button {
    // The value runs from 0 for off through 1 for on to 2 for mixed, hence the maximum. The first
    // value is stored directly, so no handler hears of it.
    Mark(WindowRef owner, const Rect& place, bool radio, std::string words, int32_t first, bool toggles)
        : Button(owner, place), isRadio(radio) {
        title = std::move(words);
        value = first;
        autoToggle = toggles;
        maximum = 2;
    }
    void draw() override {
        Look::State look = state();
        look.on = value == 1;
        look.mixed = value > 1;
        isRadio ? Look::radioButton(bounds, title, look, font) : Look::checkBox(bounds, title, look, font);
    }
    // The title belongs to the target as much as the mark does. Radio buttons report the check box
    // part too.
    ControlPartCode partAt(Point) const override { return kControlCheckBoxPart; }
    // Lets a handler decide the next value before anything changes. The question goes to the
    // control's own target and no further. Controls that don't toggle by themselves leave their
    // value to the program.
    void hit(ControlPartCode part) override {
        if (!autoToggle) return;
        EventRef event = nullptr;
        if (CreateEvent(nullptr, kEventClassControl, kEventControlGetAutoToggleValue, GetCurrentEventTime(), 0,
                        &event) != noErr) {
            return;
        }
        // The cast makes the parameter hold a ControlRef, the type that its tag names, and not a
        // pointer to Mark.
        SetParameter(event, kEventParamDirectObject, typeControlRef, static_cast<ControlRef>(this));
        SetParameter(event, kEventParamControlPart, typeControlPartCode, part);
        const OSStatus status = SendEventToEventTargetWithOptions(event, target, kEventTargetDontPropagate);
        // A radio button can only go on, never off, by a click. A check box goes from 0 to 1, and
        // from on or mixed back to 0.
        const int32_t usual = isRadio || value == 0 ? 1 : 0;
        // The handler's value comes back in the event, which therefore has to live until it is
        // read. A handler that answers noErr but gives no value keeps the present one; with no
        // answer the usual step is taken.
        const int32_t next =
            EventParameter<int32_t>(event, kEventParamControlValue, typeSInt32, status == noErr ? value : usual);
        ReleaseEvent(event);
        if (IsValidControlHandle(this)) SetControl32BitValue(this, next);
    }
    // Text 50 pixels wide gives a width of 73. The height stays at 18 up to a font size of 12 and
    // then grows with it, so size 14 gives 20.
    void bestSize(int* width, int* height) override {
        *width = MeasureText(font, title) + 14 + 7 + 2;
        *height = std::max(18, font.size + 6);
    }
    bool isRadio;
};

struct BevelButton : Button {
    // The content record is copied, and null leaves it at its default. The button has no
    // destructor that would release the picture or image in it.
    BevelButton(WindowRef owner, const Rect& place, std::string words, uint16_t how,
                const ControlButtonContentInfo* shown)
        : Button(owner, place), behaviour(how) {
        title = std::move(words);
        font = Look::panelFont();
        if (shown) content = *shown;
    }
    void draw() override {
        const Look::State look = state();
        Look::bevelButton(bounds, look);
        // An active button mixes with the full weight of 256, an inactive one with 102, about two
        // fifths, which makes its title fainter.
        const uint32_t ink = Look::mix(Look::colours().panel, Look::colours().text, look.active ? 256 : 102);
        // The content type tells which member of the union holds something, so it is tested before
        // the member is read. A null image or picture leaves just the title.
        if (content.contentType == kControlContentCGImageRef && content.u.imageRef) {
            const int width = static_cast<int>(CGImageGetWidth(content.u.imageRef));
            const int height = static_cast<int>(CGImageGetHeight(content.u.imageRef));
            DrawImageInWindow(window, centred(width, height), content.u.imageRef, !look.active);
        } else if (content.contentType == kControlContentPictHandle && content.u.picture) {
            const auto picture = reinterpret_cast<PicHandle>(content.u.picture);
            const Rect frame = (*picture)->picFrame;
            const Rect place = centred(RectWidthOf(frame), RectHeightOf(frame));
            DrawPicture(picture, &place);
        }
        // The title comes last and lies over any image, since both are centred in the same bounds.
        Rect words = bounds;
        InsetRect(&words, 4, 1);
        Look::text(words, title, font, ink, Look::Align::centre);
    }
    // Toggling turns 0 into 1 and anything else into 0. Sticky sets 1 and leaves it there; with
    // both flags it has the last word. With neither, a click doesn't change the value.
    void hit(ControlPartCode) override {
        if (behaviour & kControlBehaviorToggles) SetControl32BitValue(this, value == 0);
        if (behaviour & kControlBehaviorSticky) SetControl32BitValue(this, 1);
    }
    // In bounds from 10 to 50, a width of 16 gives 22 to 38. Something wider than the button
    // sticks out equally on both sides: 60 gives 0 to 60.
    Rect centred(int width, int height) const {
        Rect place;
        const int left = (bounds.left + bounds.right - width) / 2, top = (bounds.top + bounds.bottom - height) / 2;
        SetRect(&place, left, top, left + width, top + height);
        return place;
    }
    uint16_t behaviour;
    ControlButtonContentInfo content;
};

struct PopupButton : Button {
    PopupButton(WindowRef owner, const Rect& place, std::string words, MenuRef shown, int labelWidth)
        : Button(owner, place) {
        title = std::move(words);
        // Menu items count from 1, and the value is the number of the chosen item. This must be
        // set before setMenu, which clamps the value to the range.
        minimum = 1;
        // A negative label width asks for the text to be measured: -1 with text 40 wide gives 48.
        // Without a title there is no label, whatever width was given.
        titleWidth = title.empty() ? 0 : labelWidth >= 0 ? labelWidth : MeasureText(font, title) + 8;
        // The menu given at creation stays the caller's; only the owned tag in setData hands one
        // over.
        setMenu(shown, false);
    }
    ~PopupButton() override {
        // An owned menu may already have been disposed of elsewhere, so it is checked first.
        if (ownsMenu && IsValidMenu(menu)) DisposeMenu(menu);
    }
    void draw() override {
        Rect button = bounds;
        if (titleWidth > 0) {
            Rect label = bounds;
            // The label ends 8 pixels before the button starts, and neither passes the right edge.
            // With bounds from 100 to 200 and a title width of 48, the label takes 100 to 140 and
            // the button 148 to 200.
            label.right = static_cast<int16_t>(std::min<int>(bounds.left + titleWidth - 8, bounds.right));
            Look::text(label, title, font, Look::colours().quiet, Look::Align::right);
            button.left = static_cast<int16_t>(std::min<int>(bounds.left + titleWidth, bounds.right));
        }
        const MenuItem* item = IsValidMenu(menu) ? menu->item(value) : nullptr;
        Look::popupButton(button, item ? item->text.utf8 : std::string(), state(), font);
    }
    ControlPartCode partAt(Point) const override { return kControlMenuPart; }
    // Sets only the height; the width keeps what the caller had in it.
    void bestSize(int*, int* height) override {
        *height = font.size >= 12 ? Look::kDialogControlHeight : Look::kPanelControlHeight;
    }

    // The menu opens on the press, and its own loop follows the mouse. A part is reported only if
    // an item was chosen.
    ControlPartCode track(Point, ControlPartCode part, EventModifiers, ControlActionUPP) override {
        return choose() ? part : kControlNoPart;
    }
    ControlPartCode key(const EventRecord& event) override {
        const int character = event.message & charCodeMask;
        if (isSpace(event)) return choose() ? kControlMenuPart : kControlNoPart;
        if (character != kUpCharacter && character != kDownCharacter) return kControlNoPart;
        // Arrows choose the neighbour without opening the menu.
        if (!IsValidMenu(menu)) return kControlNoPart;
        // Disabled items and those with a submenu are skipped: from 2, with 3 disabled, the down
        // arrow takes 4. The search doesn't wrap, and at either end the value stays while the key
        // still reports the menu part.
        for (int item = value + (character == kDownCharacter ? 1 : -1); menu->item(item);
             item += character == kDownCharacter ? 1 : -1) {
            if (!menu->item(item)->selectable() || menu->item(item)->submenu != 0) continue;
            take(menu, item);
            return kControlMenuPart;
        }
        return kControlMenuPart;
    }

    // Opens the menu over the button and waits for a choice. The pressed look and the temporary
    // mark are both taken back before the choice is acted on, so they also go when nothing is
    // chosen.
    bool choose() {
        if (!IsValidMenu(menu) || menu->items.empty()) return false;
        pressedPart = kControlMenuPart;
        refresh();
        Rect content;
        // The control's bounds count from the window's content, while the menu opens at a place on
        // the screen, so the content's corner is added.
        GetWindowBounds(window, kWindowContentRgn, &content);
        // The chosen item opens over the button, marked for the time.
        MenuItem* current = menu->item(value);
        // An item with a mark of its own keeps it; otherwise clearing the mark afterwards would
        // wipe out what the program had set.
        const bool marks = current && current->mark == 0;
        if (marks) current->mark = kCheckMark;
        // Centres a height of 22 on the button: a button 26 high moves the menu down by 2, one 20
        // high moves it up by 1.
        const int shift = (RectHeightOf(bounds) - 22) / 2;
        constexpr int kMarks = 17; // stand left of the button
        const int left = bounds.left + titleWidth - kMarks;
        const int32_t choice = PopUpMenuSelect(menu, static_cast<int16_t>(content.top + bounds.top + shift),
                                               static_cast<int16_t>(content.left + left), static_cast<int16_t>(value),
                                               bounds.right - left);
        // Events run while the menu is open, and the control may be gone afterwards. No member may
        // be touched before this check.
        if (!IsValidControlHandle(this)) return false;
        if (marks && IsValidMenu(menu)) {
            // The item is looked up again, because the menu may have changed while it was open and
            // the earlier pointer may no longer hold.
            if (MenuItem* item = menu->item(value)) item->mark = 0;
        }
        pressedPart = kControlNoPart;
        refresh();
        if (choice == 0) return false;
        // The high half is the menu's ID, the low half the item: 0x00810003 is item 3 of menu 129.
        // The ID differs from this menu's when the choice came from a submenu.
        const auto menuID = static_cast<MenuID>(choice >> 16);
        MenuRef chosen = menuID == GetMenuID(menu) ? menu : GetMenuHandle(menuID);
        take(chosen, choice & 0xFFFF);
        return true;
    }

    // Passes a choice on as a command. Only an item of the button's own menu becomes the value;
    // one from a submenu just sends its command, and the button goes on showing what it did. The
    // value is set first, so handlers of the command already find the new one.
    void take(MenuRef from, int item) {
        if (from == menu) SetControl32BitValue(this, item);
        EventRef event = nullptr;
        if (CreateEvent(nullptr, kEventClassCommand, kEventCommandProcess, GetCurrentEventTime(), 0, &event) != noErr)
            return;
        HICommand command;
        command.menu = {from, static_cast<MenuItemIndex>(item)};
        GetMenuItemCommandID(from, command.menu.menuItemIndex, &command.commandID);
        SetParameter(event, kEventParamDirectObject, typeHICommand, command);
        // Nothing after this touches the control, since a handler may dispose of it.
        SendEventToEventTarget(event, target);
        ReleaseEvent(event);
    }

    void setMenu(MenuRef shown, bool owned) {
        // Giving the same menu again must not dispose of it; then only the ownership changes.
        if (ownsMenu && menu != shown && IsValidMenu(menu)) DisposeMenu(menu);
        menu = shown;
        ownsMenu = owned;
        // At least 1 even for an empty menu, because std::clamp needs a maximum that is not below
        // the minimum. A value still in range is kept, while 5 becomes 3 in a menu of three items.
        maximum = std::max<int32_t>(CountMenuItems(menu), 1);
        value = std::clamp(value, minimum, maximum);
        refresh();
    }
    // The two tags differ only in who disposes of the menu: with the owned one the button does,
    // when it gets another menu or goes away.
    OSStatus setData(ControlPartCode, OSType tag, size_t size, const void* data) override {
        if (tag != kControlPopupButtonMenuHandleTag && tag != kControlPopupButtonOwnedMenuRefTag)
            return errDataNotSupported;
        MenuRef shown = nullptr;
        if (!ReadControlData(&shown, size, data)) return paramErr;
        setMenu(shown, tag == kControlPopupButtonOwnedMenuRefTag);
        return noErr;
    }
    OSStatus getData(ControlPartCode, OSType tag, size_t size, void* data, size_t* actual) override {
        if (tag != kControlPopupButtonMenuHandleTag) return errDataNotSupported;
        return CopyControlData(&menu, sizeof menu, size, data, actual);
    }

    MenuRef menu = nullptr;
    bool ownsMenu = false;
    // Includes the gap before the button; 0 means that there is no label.
    int titleWidth = 0;
};

// The value and the part codes are tab numbers from 1, while titles counts from 0. It builds on
// Control and not on Button, so the space bar does nothing here and the arrows choose.
struct Tabs : Control {
    Tabs(WindowRef owner, const Rect& place) : Control(owner, place) {
        font = Look::panelFont();
        minimum = 1;
        // No tabs until the program raises the maximum; naming them is not enough.
        maximum = 0;
    }
    static constexpr int kHeight = 22;

    // Adds up the tabs before this one. With bounds from 0 and texts 30 and 40 wide, the first tab
    // takes 4 to 54 and the second 56 to 116. The number must lie between 1 and count().
    Rect placeOf(int tab) const {
        int left = bounds.left + 4;
        for (int before = 0; before < tab - 1; ++before)
            left += widthOf(before) + 2;
        Rect place;
        SetRect(&place, left, bounds.top + 1, left + widthOf(tab - 1), bounds.top + kHeight - 2);
        return place;
    }
    int widthOf(int index) const { return MeasureText(font, titles[index]) + 20; }
    // The smaller of the two keeps drawing and hit testing within titles, whether the program sets
    // the maximum or the names first.
    int count() const { return std::min<int>(maximum, static_cast<int>(titles.size())); }

    void draw() override {
        Rect strip = bounds;
        strip.bottom = static_cast<int16_t>(bounds.top + kHeight);
        Look::fill(strip, Look::colours().head);
        strip.top = static_cast<int16_t>(strip.bottom - 1);
        Look::fill(strip, Look::colours().line);
        Look::State look = state();
        // The focus belongs to the control as a whole but shows only on the chosen tab, so it is
        // taken out here and given back in the loop.
        const bool hasFocus = std::exchange(look.focus, false);
        for (int tab = 1; tab <= count(); ++tab) {
            look.on = tab == value;
            look.focus = hasFocus && look.on;
            look.hover = false;
            look.pressed = tab == pressedPart;
            Look::tab(placeOf(tab), titles[tab - 1], look, font);
        }
    }
    ControlPartCode partAt(Point where) const override {
        for (int tab = 1; tab <= count(); ++tab) {
            const Rect place = placeOf(tab);
            if (PtInRect(where, &place)) return static_cast<ControlPartCode>(tab);
        }
        return kControlNoPart;
    }
    void hit(ControlPartCode part) override { SetControl32BitValue(this, part); }
    // With a single tab the arrows have nothing to choose.
    bool takesFocus() const override { return count() > 1; }
    ControlPartCode key(const EventRecord& event) override {
        const int character = event.message & charCodeMask;
        if (character != kLeftCharacter && character != kRightCharacter) return kControlNoPart;
        SetControl32BitValue(this, value + (character == kRightCharacter ? 1 : -1));
        // Read after the change, so this is the tab that is now chosen, whatever was asked for.
        return static_cast<ControlPartCode>(value);
    }
    OSStatus setData(ControlPartCode part, OSType tag, size_t size, const void* data) override {
        ControlTabInfoRec info;
        if (tag != kControlTabInfoTag) return errDataNotSupported;
        if (part < 1 || !ReadControlData(&info, size, data)) return paramErr;
        // Tabs may be named in any order: naming the third first leaves the first two with empty
        // titles.
        if (titles.size() < static_cast<size_t>(part)) titles.resize(part);
        titles[part - 1] = UTF8FromPascal(info.name);
        refresh();
        return noErr;
    }
    OSStatus getData(ControlPartCode, OSType tag, size_t size, void* data, size_t* actual) override {
        if (tag != kControlTabContentRectTag) return errDataNotSupported;
        // The content is what remains of the bounds below the strip.
        Rect content = bounds;
        content.top = static_cast<int16_t>(bounds.top + kHeight);
        return CopyControlData(&content, sizeof content, size, data, actual);
    }
    std::vector<std::string> titles;
};

} // namespace

OSStatus CreatePushButtonControl(WindowRef window, const Rect* bounds, CFStringRef title, ControlRef* control) {
    return MakeControl<PushButton>(control, window, bounds, UTF8FromCFString(title));
}

OSStatus CreateCheckBoxControl(WindowRef window, const Rect* bounds, CFStringRef title, int32_t value, bool autoToggle,
                               ControlRef* control) {
    return MakeControl<Mark>(control, window, bounds, false, UTF8FromCFString(title), value, autoToggle);
}

OSStatus CreateRadioButtonControl(WindowRef window, const Rect* bounds, CFStringRef title, int32_t value,
                                  bool autoToggle, ControlRef* control) {
    return MakeControl<Mark>(control, window, bounds, true, UTF8FromCFString(title), value, autoToggle);
}

// Parameters without a name have no effect here; callers may pass anything for them.
OSStatus CreateBevelButtonControl(WindowRef window, const Rect* bounds, CFStringRef title, uint16_t, uint16_t behaviour,
                                  const ControlButtonContentInfo* content, int16_t, uint16_t, uint16_t,
                                  ControlRef* control) {
    return MakeControl<BevelButton>(control, window, bounds, UTF8FromCFString(title), behaviour, content);
}

OSStatus CreatePopupButtonControl(WindowRef window, const Rect* bounds, CFStringRef title, int16_t menuID, bool,
                                  int16_t titleWidth, int16_t, uint8_t, ControlRef* control) {
    constexpr int16_t kMenuComesLater = -12345;
    // For this number no menu is looked up, and the button shows no text until
    // SetControlPopupMenuHandle supplies one.
    MenuRef menu = menuID == kMenuComesLater ? nullptr : GetMenu(menuID);
    return MakeControl<PopupButton>(control, window, bounds, UTF8FromCFString(title), menu, int{titleWidth});
}

OSStatus CreateTabsControl(WindowRef window, const Rect* bounds, ControlRef* control) {
    return MakeControl<Tabs>(control, window, bounds);
}

// The button doesn't own a menu set this way, so the caller still disposes of it. The result is
// dropped, so a control that refuses the tag stays as it was without notice.
void SetControlPopupMenuHandle(ControlRef control, MenuRef menu) {
    SetControlData(control, 0, kControlPopupButtonMenuHandleTag, sizeof menu, &menu);
}

MenuRef GetControlPopupMenuHandle(ControlRef control) {
    // Stays null when the control doesn't know the tag, so callers can test the answer.
    MenuRef menu = nullptr;
    GetControlData(control, 0, kControlPopupButtonMenuHandleTag, sizeof menu, &menu, nullptr);
    return menu;
}

OSStatus SetBevelButtonContentInfo(ControlRef control, const ControlButtonContentInfo* content) {
    // A control of another kind, like a null one, becomes null in the cast and gives paramErr.
    auto* button = dynamic_cast<BevelButton*>(control);
    if (!button || !content) return paramErr;
    button->content = *content;
    button->refresh();
    return noErr;
}
