/*
 * Runs modal dialogs as objects. DoModal fetches one event at a time, HandleEvent sorts it by kind
 * and by the window under the pointer, and HandleDialogEvent offers the dialog's own events to
 * sliders, keys and DialogSelect in turn before the virtual methods hear of them. A DialogChoice
 * travels back up the same path, and anything but None may end the loop. The window's reference
 * constant holds the object, which is how the static DrawItem finds its handler.
 */
#include "Source/Dialogs/DialogHandler.h"

#include "Platform/Basics/Text.h"
#include "Platform/Controls/Controls.h"
#include "Platform/Dialogs/Dialogs.h"
#include "Platform/Drawing/QuickDraw.h"
#include "Platform/Events/EventQueue.h"
#include "Platform/Events/Keys.h"
#include "Platform/Events/LateInput.h"
#include "Platform/Menus/Menus.h"
#include "Platform/Windows/Windows.h"
#include "Source/Dialogs/Cursors.h"
#include "Source/Dialogs/DialogHooks.h"
#include "Source/Dialogs/DialogPopups.h"
#include "Source/Dialogs/DialogSliders.h"
#include "Source/Dialogs/DialogUtilities.h"
#include "Source/Dialogs/NumericFields.h"

#include <algorithm>
#include <optional>

namespace {

constexpr int16_t kOk = 1, kCancel = 2;
constexpr int16_t kHiddenFrom = 8192; // items lie far to the right then

// GlobalToLocal works in the current port, so the window's port is made current for its duration.
Point LocalTo(WindowRef window, Point where) {
    const PortGuard port(GetWindowPort(window));
    GlobalToLocal(&where);
    return where;
}

// Null events count too: the pointer's place decides whose cursor is tracked. Keys and updates
// belong to a window wherever the pointer is.
bool IsPointerEvent(const EventRecord& event) {
    return event.what == nullEvent || event.what == mouseDown || event.what == mouseUp;
}

// Dialogs that share a handler needn't all have the item.
ControlRef ControlIfThere(DialogRef dialog, int16_t item) {
    ControlRef control = nullptr;
    GetDialogItemAsControl(dialog, item, &control);
    return control;
}

} // namespace

// Only a dialog with a position uses behind. popup_initialize clears records that still name this
// window, so it comes before a derived class installs its own.
CDialogHandler::CDialogHandler(int16_t id, WindowRef edit_window, const Point* position, WindowRef behind)
    : edit_window(edit_window), dialog(position ? GetCarbonDialog(id, nullptr, behind) : GetCenterDialogNoShow(id)) {
    if (!dialog) return;
    if (position) Move(*position);
    popup_initialize(dialog);
    SetWRefCon(GetDialogWindow(dialog), reinterpret_cast<intptr_t>(this));
}

// Popup members of a derived class are already destroyed here and have left the list themselves.
// popup_terminate finds the remaining ones by the dialog's window, so it must come before
// DisposeDialog.
CDialogHandler::~CDialogHandler() {
    for (slider* s : sliders)
        dispose_slider(s);
    if (!dialog) return;
    popup_terminate(dialog);
    DisposeDialog(dialog);
}

void CDialogHandler::Move(Point to) { SetDialogPosition(dialog, to.h, to.v); }

bool CDialogHandler::DoModal(bool keep_menus) {
    if (!dialog) return false;
    set_arrow_cursor();
    ShowWindow(GetDialogWindow(dialog));
    // Lives until the function returns, so the modal hook hears its closing call on either way
    // out.
    std::optional<ModalMenus> menus;
    if (!keep_menus) menus.emplace();
    constexpr int32_t kSleep = 6;
    for (;;) {
        EventRecord event;
        GetModalEvent(everyEvent, &event, kSleep);
        const DialogChoice choice = HandleEvent(event);
        // What EndWith left counts only when the event itself gave no answer. The exchange sets it
        // back to None, so an Ok that OnOk refuses isn't tried again with each following event.
        switch (choice == DialogChoice::None ? std::exchange(ending, choice) : choice) {
        case DialogChoice::Cancel:
            OnCancel();
            return false;
        case DialogChoice::Ok:
            if (ok_allowed && OnOk()) return true;
            break;
        default:
            break;
        }
    }
}

// inContent leaves out the title bar and the rest of the frame. A null window is never under the
// pointer.
bool CDialogHandler::IsOver(WindowRef window, const EventRecord& event) const {
    WindowRef under = nullptr;
    return window && FindWindow(event.where, &under) == inContent && under == window;
}

DialogChoice CDialogHandler::HandleEvent(EventRecord& event) {
    const WindowRef own = GetDialogWindow(dialog);
    if (event.what == nullEvent) OnNullEvent(event);
    if (event.what == updateEvt) {
        const PortGuard port(GetDialogPort(dialog));
        OnUpdateEvent();
    }
    // A press in the dialog's own title bar is used up by the drag and reaches no item.
    if (WindowRef under = nullptr;
        event.what == mouseDown && FindWindow(event.where, &under) == inDrag && under == own) {
        DragWindow(own, event.where, nullptr);
        return DialogChoice::None;
    }
    // While something outside holds the keyboard, all keys go to OnDeactivate. A press in the
    // dialog first sends the ending key there in a copy of the event, then goes on below as the
    // press it was.
    if (const char end_key = dialog_hooks.end_beside()) {
        if (event.what == keyDown || event.what == autoKey) return OnDeactivate(event);
        if (event.what == mouseDown && IsOver(own, event)) {
            EventRecord end = event; // as a key, so that the dialog takes over what the field changes
            end.what = keyDown, end.message = end_key;
            OnDeactivate(end);
        }
    }
    // A press or null event elsewhere must not reach DialogSelect; it goes to the edit window or
    // to OnDeactivate below.
    const bool is_own = !IsPointerEvent(event) || IsOver(own, event);
    if (is_own && event.what != osEvt && IsDialogEvent(&event)) return HandleDialogEvent(event);
    if (event.what == nullEvent) {
        HandleOtherNullEvent(event);
        return DialogChoice::None;
    }
    if (event.what == mouseDown && IsOver(edit_window, event)) {
        OnEventEditWindow(event, LocalTo(edit_window, event.where));
        return DialogChoice::None;
    }
    return OnDeactivate(event);
}

DialogChoice CDialogHandler::OnDeactivate(const EventRecord& event) {
    if (event.what == updateEvt) dialog_hooks.other_event(event, dialog);
    return DialogChoice::None;
}

// The arrow comes back here; otherwise the edit window's last cursor would stay after the pointer
// left it.
void CDialogHandler::HandleOtherNullEvent(const EventRecord& event) {
    if (IsOver(edit_window, event))
        NullEventEditWindow(event, LocalTo(edit_window, event.where));
    else
        set_arrow_cursor();
}

DialogChoice CDialogHandler::HandleDialogEvent(EventRecord& event) {
    int16_t item = 0;
    // Typing ends before the press is looked at, so the number shows its value again. A press on
    // the number can start it anew in track_slider.
    if (event.what == mouseDown) end_typing_into_dialog_slider();
    // A slider already being typed into gets its figures before OnKey. If none is, OnKey sees the
    // key first and the slider gets what it leaves, so figures can serve as shortcuts until typing
    // begins.
    const bool typed = is_typing_into_dialog_slider(dialog) && type_into_dialog_slider(dialog, event, &item);
    if (!typed && (event.what == keyDown || event.what == autoKey)) {
        const char character = static_cast<char>(event.message & charCodeMask);
        if (OnKey(character, event)) return DialogChoice::None;
        if (character == kEscapeCharacter) return DialogChoice::Cancel;
        // With the keyboard focus on a button neither key means OK; it goes on to DialogSelect for
        // that button.
        const bool accepts = character == kEnterCharacter || (character == kReturnCharacter && return_means_ok);
        if (accepts && !GetDialogFocusedButton(dialog)) return DialogChoice::Ok;
        if (character == kDeleteCharacter) return DialogChoice::None;
    }
    if (event.what == nullEvent) TrackCursor(LocalEvent(GetDialogWindow(dialog), event));
    if (!typed && !type_into_dialog_slider(dialog, event, &item)) {
        DialogRef hit = nullptr;
        if (!DialogSelect(&event, &hit, &item) || hit != dialog) return DialogChoice::None;
        if (item == kOk) return DialogChoice::Ok;
        if (item == kCancel) return DialogChoice::Cancel;
        key_dialog_slider(dialog, item, event);
    }
    // After a key the pointer's place means nothing. moved_by_key makes track_slider return at
    // once, and OnEvent still hears of the item.
    if (slider* hit_slider = SliderIn(item)) {
        const PortGuard port(GetDialogPort(dialog));
        const Point where = LocalTo(GetDialogWindow(dialog), event.where);
        track_slider(hit_slider, &where);
    }
    return OnEvent(item, event);
}

void CDialogHandler::TrackCursor(const EventRecord&) { set_arrow_cursor(); }

// The drawing procedure is given no object, just dialog and item. Sliders are drawn here, the rest
// by HandleItem, and hidden items by neither.
void CDialogHandler::DrawItem(DialogRef dialog, int16_t item) {
    auto* handler = reinterpret_cast<CDialogHandler*>(GetWRefCon(GetDialogWindow(dialog)));
    if (!handler || ItemArea(dialog, item).left >= kHiddenFrom) return;
    slider* in_item = handler->SliderIn(item);
    if (!in_item) return handler->HandleItem(item);
    const PortGuard port(GetDialogPort(dialog));
    draw_slider(in_item);
}

void CDialogHandler::AddHandler(int16_t item) { SetItemDrawing(dialog, item, DrawItem); }

// The slider keeps a pointer to value, which must outlive it. Title room comes off the left,
// number room off the right when there is a report. The limits are rounded to the nearest Fixed:
// 0.1 is 6553.6 and becomes 6554.
slider* CDialogHandler::MakeSlider(int16_t item, double minimum, double maximum, Fixed& value, const std::string& title,
                                   SliderReport report, int16_t title_width) {
    Rect area = ItemArea(dialog, item);
    area.left = static_cast<int16_t>(area.left + title_width);
    if (report) area.right = static_cast<int16_t>(area.right - kSliderNumberRoom);
    const auto fixed = [](double number) { return static_cast<Fixed>(number * kFixedOne + 0.5); };
    slider* made = make_slider(&area, fixed(minimum), fixed(maximum), &value, dialog, nullptr, title.c_str(), report);
    if (made) {
        // SliderIn searches for the item that the slider found under its own left edge, not for
        // the number given here. The item must therefore be a user item with no smaller one at
        // that point.
        sliders.push_back(made);
        if (report) BeginInUserItem(dialog, made->item);
    }
    AddHandler(item);
    return made;
}

slider* CDialogHandler::SliderIn(int16_t item) const {
    const auto found = std::ranges::find(sliders, item, &slider::item);
    return found == sliders.end() ? nullptr : *found;
}

// A pair is used up by setting -1, so a third hit starts afresh. With a double-click time of 30,
// hits at 100, 120 and 140 give false, true, false. The unsigned difference holds when the tick
// count wraps.
bool CDialogHandler::IsDblClicked(int16_t item) {
    const uint32_t now = LastInputTicks();
    const bool twice = item == clicked_item && now - click_ticks <= GetDblTime();
    clicked_item = twice ? int16_t{-1} : item;
    click_ticks = now;
    return twice;
}

Handle CDialogHandler::GetHandle(int16_t item) const { return ItemText(dialog, item); }
void CDialogHandler::GetText(int16_t item, Str255 text) const { GetDialogItemText(GetHandle(item), text); }
std::string CDialogHandler::TextIn(int16_t item) const {
    Str255 text;
    GetText(item, text);
    return std::string(TextOf(text));
}
void CDialogHandler::SetText(int16_t item, const unsigned char* text) { SetDialogItemText(GetHandle(item), text); }
void CDialogHandler::PutLong(int16_t item, int32_t value) {
    RefuseLetters(dialog, item);
    PutLongIText(GetHandle(item), value);
}

void CDialogHandler::PutDouble(int16_t item, double value, int16_t decimals) {
    RefuseLetters(dialog, item);
    PutDoubleITextPrec(GetHandle(item), value, decimals);
}

void CDialogHandler::SetControlValue(int16_t item, int16_t value) {
    if (const ControlRef control = ControlIfThere(dialog, item)) ::SetControlValue(control, value);
}

void CDialogHandler::Enable(int16_t item) {
    if (const ControlRef control = ControlIfThere(dialog, item)) HiliteControl(control, kControlNoPart);
}

void CDialogHandler::Disable(int16_t item) {
    if (const ControlRef control = ControlIfThere(dialog, item)) HiliteControl(control, kControlInactivePart);
}

// SetDialogItem writes kind, handle and area together, so all are read first and only the bit
// differs. A kind of 16 becomes 144 with hits off.
void CDialogHandler::ReportHits(int16_t item, bool report) {
    int16_t kind = 0;
    Handle handle = nullptr;
    Rect area;
    GetDialogItem(dialog, item, &kind, &handle, &area);
    SetDialogItem(dialog, item, static_cast<int16_t>(report ? kind & ~kItemDisableBit : kind | kItemDisableBit), handle,
                  &area);
}

void CDialogHandler::FrameTitledBox(int16_t item, bool with_title) {
    frame_the_titled_box(dialog, ItemArea(dialog, item), item, with_title);
}

// Deletes from the end and counts anew each time. Modify has to follow a change of items, or a
// control keeps its old maximum.
void Popup::Empty() {
    while (menu && CountMenuItems(menu))
        DeleteMenuItem(menu, static_cast<int16_t>(CountMenuItems(menu)));
}

void Popup::Append(const unsigned char* text) {
    if (menu) AppendMenuItemText(menu, text);
}
