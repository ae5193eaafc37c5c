// Alerts: a sign, what happened, and buttons. Their items are laid out here, so that every text fits and all look
// alike.
#include "Platform/Basics/Endian.h"
#include "Platform/Basics/Resources.h"
#include "Platform/Basics/Text.h"
#include "Platform/Controls/ControlRecord.h"
#include "Platform/Dialogs/DialogItems.h"

#include <algorithm>
#include <cstring>

namespace {

// Builds alerts from resources or from plain strings, arranges their texts and buttons, and
// returns the number of the button chosen, or -1 if there was no choice or the alert could not be
// made. Both ways end in run, which creates a hidden dialog, sets its default and cancel items,
// lays it out, sizes the window around the result and then loops over ModalDialog. The default and
// cancel items must be set before the layout, since the order of the buttons depends on them.
// AskQuestion passes its text through ParamText slot 0 and puts the former text back afterwards.
constexpr int kSignSize = 32;
constexpr int kMargin = 16;
constexpr int kTopMargin = 8; // below the frame's own
constexpr int kGap = 8;
constexpr int kTextWidth = 330;
constexpr int kSmallestButton = 76;
constexpr int16_t kMovableDialogProc = 5;
constexpr uint16_t kSecondIsDefault = 0x0008;

// The buttons that Return and Escape press.
struct Answers {
    DialogItemIndex usual;
    DialogItemIndex cancel;
};

struct AlertSign : Control {
    AlertSign(WindowRef owner, const Rect& place, Look::Sign shown) : Control(owner, place), sign(shown) {}
    void draw() override { Look::alertSign(bounds, sign); }
    ControlPartCode partAt(Point) const override { return kControlNoPart; }
    Look::Sign sign;
};

int16_t kindOf(DialogRef dialog, DialogItemIndex item) {
    int16_t kind = 0;
    GetDialogItem(dialog, item, &kind, nullptr, nullptr);
    // The disable bit is masked out so that kinds can be compared directly. The kind starts as 0,
    // which matches neither button nor text.
    return kind & ~kItemDisableBit;
}

ControlRef controlOf(DialogRef dialog, DialogItemIndex item) {
    ControlRef control = nullptr;
    GetDialogItemAsControl(dialog, item, &control);
    return control;
}

void place(DialogRef dialog, DialogItemIndex item, int left, int top, int width, int height) {
    MoveDialogItem(dialog, item, static_cast<int16_t>(left), static_cast<int16_t>(top));
    SizeDialogItem(dialog, item, static_cast<int16_t>(width), static_cast<int16_t>(height));
}

// Below one another, beside the sign if there is one. Answers where the buttons begin.
int stackTexts(DialogRef dialog, const std::vector<DialogItemIndex>& texts, int left, bool hasSign) {
    int top = kTopMargin;
    for (const DialogItemIndex item : texts) {
        // Measured with ^0 to ^3 filled in, as it will be drawn; the raw title could be far
        // shorter.
        const std::string text = SubstituteParamText(controlOf(dialog, item)->title);
        if (text.empty()) {
            // An empty text takes neither height nor gap, so it leaves no hole between its
            // neighbours.
            place(dialog, item, left, top, 0, 0);
            continue;
        }
        const int lines = static_cast<int>(Look::lines(text, Look::dialogFont(), kTextWidth).size());
        const int height = lines * Look::lineHeight(Look::dialogFont());
        place(dialog, item, left, top, kTextWidth, height);
        top += height + kGap;
    }
    // A short text stands beside the middle of the sign.
    const int spare = hasSign ? (kTopMargin + kSignSize - (top - kGap)) / 2 : 0;
    for (const DialogItemIndex item : texts) {
        const Rect& at = controlOf(dialog, item)->bounds;
        if (spare > 0) MoveDialogItem(dialog, item, at.left, static_cast<int16_t>(at.top + spare));
    }
    // The buttons begin no higher than 52, which keeps them clear of a sign beside a short text;
    // the same minimum holds without a sign.
    return std::max(top, kTopMargin + kSignSize + 4) + kGap;
}

// The default button at the right, then the one that cancels, others at the left. Answers where the row ends, which is
// further to the right when they need more room.
int lineUpButtons(DialogRef dialog, std::vector<DialogItemIndex> buttons, int left, int right, int top) {
    const auto rank = [&](DialogItemIndex item) {
        // An item that is both default and cancel ranks as default. The stable sort keeps the
        // remaining buttons in the order of their items.
        return item == GetDialogDefaultItem(dialog) ? 0 : item == DialogCancelItem(dialog) ? 1 : 2;
    };
    std::ranges::stable_sort(buttons, {}, rank);
    const auto widthOf = [&](DialogItemIndex item) {
        return std::max(MeasureText(Look::dialogFont(true), controlOf(dialog, item)->title) + 32, kSmallestButton);
    };
    int needed = 0;
    for (const DialogItemIndex item : buttons)
        needed += widthOf(item) + kGap;
    right = std::max(right, kMargin + needed);
    int fromRight = right, fromLeft = left;
    for (const DialogItemIndex item : buttons) {
        const int width = widthOf(item);
        // Take three buttons 76 wide between 64 and 394, the first default and the second cancel:
        // they go to 318 and 234, and the third to 64. With one or two buttons all are placed from
        // the right.
        const bool atLeft = buttons.size() > 2 && rank(item) == 2;
        place(dialog, item, atLeft ? fromLeft : fromRight - width, top, width, Look::kDialogControlHeight);
        (atLeft ? fromLeft : fromRight) += atLeft ? width + kGap : -width - kGap;
    }
    return right;
}

// False for alerts with items of other kinds than texts and buttons, which keep their places.
bool layOut(DialogRef dialog, bool hasSign, int* width, int* height) {
    std::vector<DialogItemIndex> texts, buttons;
    for (DialogItemIndex item = 1; item <= CountDITL(dialog); ++item) {
        const int16_t kind = kindOf(dialog, item);
        // Leaves before anything has been moved and without writing width or height, so the caller
        // keeps the window as the resource describes it.
        if (kind != kButtonDialogItem && kind != kStaticTextDialogItem) return false;
        (kind == kButtonDialogItem ? buttons : texts).push_back(item);
    }
    // Texts start at 64 beside a sign and at 16 without one.
    const int left = kMargin + (hasSign ? kSignSize + kMargin : 0);
    const int top = stackTexts(dialog, texts, left, hasSign);
    *width = lineUpButtons(dialog, buttons, left, left + kTextWidth, top) + kMargin;
    *height = top + Look::kDialogControlHeight + kMargin;
    return true;
}

DialogItemIndex run(Handle items, Rect bounds, Answers answers, const Look::Sign* sign, ModalFilterUPP filter) {
    // Remembered before the dialog exists, so that the caller goes on drawing in its own port once
    // the dialog and its port are gone.
    const GrafPtr port = [] {
        GrafPtr current = nullptr;
        GetPort(&current);
        return current;
    }();
    DialogRef dialog =
        NewDialog(nullptr, &bounds, nullptr, false, kMovableDialogProc, kFirstWindow, false, nullptr, items);
    if (!dialog) return -1;
    const WindowRef window = GetDialogWindow(dialog);
    SetDialogDefaultItem(dialog, answers.usual);
    // An alert with a single button has no second item to cancel with, so Escape then presses item
    // 1.
    const bool canCancel = kindOf(dialog, answers.cancel) == kButtonDialogItem;
    SetDialogCancelItem(dialog, canCancel ? answers.cancel : DialogItemIndex{1});
    if (sign) {
        Rect place;
        SetRect(&place, kMargin, kTopMargin, kMargin + kSignSize, kTopMargin + kSignSize);
        ControlRef control = nullptr;
        MakeControl<AlertSign>(&control, window, &place, *sign);
    }
    int width = 0, height = 0;
    if (layOut(dialog, sign != nullptr, &width, &height)) {
        // The place that was asked for is the middle.
        const int left = (bounds.left + bounds.right - width) / 2, top = (bounds.top + bounds.bottom - height) / 2;
        SizeWindow(window, static_cast<int16_t>(width), static_cast<int16_t>(height), true);
        // Keeps the window from starting left of the screen or under the menu bar, even if it is
        // larger than the place allows.
        MoveWindow(window, static_cast<int16_t>(std::max(left, 0)),
                   static_cast<int16_t>(std::max<int>(top, GetMBarHeight() + 10)), true);
    }
    DrawDialog(dialog);
    ShowWindow(window);
    SelectWindow(window);
    DialogItemIndex item = 0;
    do {
        ModalDialog(filter, &item);
    } while (item > 0 && kindOf(dialog, item) != kButtonDialogItem);
    DisposeDialog(dialog);
    SetPort(port);
    return item == 0 ? DialogItemIndex{-1} : item;
}

Rect middleOfScreen() {
    const Rect screen = ScreenBounds();
    // Gives an empty rectangle, a mere point that run centres the window on. On a screen of 1000
    // by 800 from 0, 0 it is 500, 320, so an alert 410 wide starts at 295.
    const int middle = (screen.left + screen.right) / 2, height = screen.top + RectHeightOf(screen) * 2 / 5;
    Rect place;
    SetRect(&place, middle, height, middle, height);
    return place;
}

DialogItemIndex runResource(int16_t alertID, ModalFilterUPP filter, const Look::Sign* sign) {
    // 'ALRT' records come in native order.
    struct Record {
        Rect bounds;
        int16_t items;
        uint16_t stages;
    } record;
    Handle resource = GetResource('ALRT', alertID);
    if (!resource || GetHandleSize(resource) < static_cast<int32_t>(sizeof record)) return -1;
    std::memcpy(&record, *resource, sizeof record);
    Handle items = GetResource('DITL', record.items);
    // The dialog frees the list it is given, so it gets a copy and the resource remains usable.
    if (!items || HandToHand(&items) != noErr) return -1;
    if (record.bounds.left == 0 && record.bounds.top == 0) record.bounds = middleOfScreen();
    // Item 2 is always proposed for cancelling; run falls back to item 1 if it is no button.
    return run(items, record.bounds, {record.stages & kSecondIsDefault ? DialogItemIndex{2} : DialogItemIndex{1}, 2},
               sign, filter);
}

DialogItemIndex runSign(int16_t alertID, ModalFilterUPP filter, Look::Sign sign) {
    return runResource(alertID, filter, &sign);
}

} // namespace

DialogItemIndex StopAlert(int16_t alertID, ModalFilterUPP filter) { return runSign(alertID, filter, Look::Sign::stop); }
DialogItemIndex NoteAlert(int16_t alertID, ModalFilterUPP filter) { return runSign(alertID, filter, Look::Sign::note); }
DialogItemIndex CautionAlert(int16_t alertID, ModalFilterUPP filter) {
    return runSign(alertID, filter, Look::Sign::caution);
}

Handle MakeItemList(const std::vector<ItemSource>& items) {
    BigWriter record;
    // Item lists store their count less one, so an empty list begins with -1.
    record.Short(static_cast<int>(items.size()) - 1);
    for (const ItemSource& item : items) {
        const std::string text = MacRomanFromUTF8(item.text);
        record.Int(0).PutRect(item.place).Byte(static_cast<uint8_t>(item.kind)).Pascal(text);
        // Each item must take an even number of bytes. "OK" needs 4 + 8 + 1 + 1 + 2 = 16, "Yes"
        // needs 17 and gets a zero. The length is capped at 255, the most a Pascal string can
        // hold.
        if (std::min<size_t>(text.size(), 255) % 2) record.Byte(0);
    }
    // Stays null if no memory is found, which AskQuestion checks. The handle belongs to the
    // caller, and run passes it on to the dialog.
    Handle handle = nullptr;
    PtrToHand(record.Data().data(), &handle, static_cast<int32_t>(record.Size()));
    return handle;
}

DialogItemIndex AskQuestion(Look::Sign sign, const std::string& text, const std::vector<std::string>& buttons,
                            DialogItemIndex cancelItem, ModalFilterUPP filter) {
    std::vector<ItemSource> items;
    // The buttons come first so that the answer counts them from 1: answer 2 means buttons[1].
    // Their places are left empty because layOut sets them.
    for (const std::string& button : buttons)
        items.push_back({kButtonDialogItem, {}, button});
    const std::string before = SubstituteParamText("^0"); // the program's, which a dialog behind may show
    ParamTextUTF8(0, text);                               // names of files may have letters that the list itself lacks
    items.push_back({kStaticTextDialogItem, {}, "^0"});
    Handle list = MakeItemList(items);
    const DialogItemIndex answer =
        list ? run(list, middleOfScreen(), {1, cancelItem}, &sign, filter) : DialogItemIndex{-1};
    // Restored only after the alert has closed, because its text is filled in from slot 0 each
    // time it is drawn.
    ParamTextUTF8(0, before);
    return answer;
}
