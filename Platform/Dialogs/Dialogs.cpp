// Dialogs and their items. Every item is a control, user items too; a dialog only keeps their numbers and kinds.
#include "Platform/Dialogs/Dialogs.h"

#include "Platform/Basics/Endian.h"
#include "Platform/Basics/Resources.h"
#include "Platform/Basics/Text.h"
#include "Platform/Controls/ControlRecord.h"
#include "Platform/Dialogs/DialogItems.h"
#include "Platform/Host/KeyTable.h"
#include "Platform/Windows/Cursors.h"

#include <algorithm>
#include <array>
#include <cstring>

namespace {

// Hidden items are moved this far to the right, and a left edge from kHiddenFrom on is the sign
// that an item is hidden.
constexpr int kHiddenShift = 16384;
constexpr int kHiddenFrom = 8192;
constexpr int kLabelGap = 14; // from a label to what it names, at the most

// The texts for ^0 to ^3 in UTF-8, shared by all dialogs.
std::array<std::string, 4> paramTexts;

// An item drawn by the program. It keeps its dialog and number rather than a pointer to its Item,
// because the vector of items may move them when it grows.
struct UserItem : Control {
    UserItem(WindowRef owner, const Rect& place, DialogRef its, DialogItemIndex at)
        : Control(owner, place), dialog(its), number(at) {}
    void draw() override {
        // Until SetDialogItem supplies a procedure, nothing is drawn.
        if (procedure) procedure(dialog, number);
    }
    ControlPartCode partAt(Point) const override;
    // Clicks inside are the program's to follow; the arrow keys go on where the pointer left off.
    ControlPartCode track(Point, ControlPartCode part, EventModifiers, ControlActionUPP) override {
        if (takesKeys) SetKeyboardFocus(window, this, part);
        return part;
    }
    bool takesFocus() const override { return takesKeys; }
    ControlPartCode key(const EventRecord& event) override {
        const auto character = static_cast<char>(event.message & charCodeMask);
        // Space, the arrow keys, Home and End count as a hit, other keys as unused. Nothing
        // changes here: the dialog reports the item, and the program acts on the key.
        return std::string_view(" \x1c\x1d\x1e\x1f\x01\x04").find(character) == std::string_view::npos
                   ? kControlNoPart
                   : kControlButtonPart;
    }
    DialogRef dialog;
    DialogItemIndex number;
    UserItemUPP procedure = nullptr;
    bool takesKeys = false;
};

// Owns its icon from construction to destruction. If the icon can't be loaded, the item stays in
// the list and draws nothing.
struct IconItem : Control {
    IconItem(WindowRef owner, const Rect& place, int16_t id) : Control(owner, place), icon(GetCIcon(id)) {}
    ~IconItem() override {
        if (icon) DisposeCIcon(icon);
    }
    void draw() override {
        if (icon) PlotCIcon(&bounds, icon);
    }
    // Reports the hit as soon as the button goes down, without waiting for its release.
    ControlPartCode track(Point, ControlPartCode part, EventModifiers, ControlActionUPP) override { return part; }
    CIconHandle icon;
};

// The control is always set once makeItem has run, so code that has an Item uses it without a null
// test.
struct Item {
    int16_t kind = 0; // with the bit of disabled ones
    ControlRef control = nullptr;
};

} // namespace

// What a DialogRef points to. The list in dialogs() owns it, and the window owns the controls.
struct Dialog {
    WindowRef window = nullptr;
    std::vector<Item> items;
    DialogItemIndex defaultItem = 0;
    DialogItemIndex cancelItem = 0;

    // Numbers start at 1, so item(1) is items[0], and item(0) or one past the end gives null. The
    // pointer holds only until items are added.
    Item* item(int number) {
        return number >= 1 && static_cast<size_t>(number) <= items.size() ? &items[number - 1] : nullptr;
    }
    DialogItemIndex numberOf(ControlRef control) const {
        for (size_t i = 0; i < items.size(); ++i) {
            // Climbs through the parents, so a control embedded in an item's control counts as
            // that item. If several items contain it, the lowest number wins, not the nearest
            // parent. A null control gives 0.
            for (ControlRef one = control; one; one = one->parent) {
                if (items[i].control == one) return static_cast<DialogItemIndex>(i + 1);
            }
        }
        return 0;
    }
};

namespace {

// All open dialogs. Being in this list is what makes a DialogRef valid, and the unique_ptr keeps
// each address fixed while the list changes.
std::vector<std::unique_ptr<Dialog>>& dialogs() {
    static std::vector<std::unique_ptr<Dialog>> open;
    return open;
}

// The kind without the disabled bit; compare kinds through this, or a disabled item won't match.
int kindOf(const Item& item) { return item.kind & ~kItemDisableBit; }

// Clicks go through a disabled one to what it frames.
ControlPartCode UserItem::partAt(Point) const {
    // The item is looked up on each call, so a change of the disabled bit through SetDialogItem
    // takes effect at once. While the control is still being made its number isn't in the list
    // yet, and it counts as enabled.
    const Item* item = dialog->item(number);
    return item && (item->kind & kItemDisableBit) ? kControlNoPart : kControlButtonPart;
}

// Makes the control for one item. `data` is the title or text for buttons and texts, and a
// resource ID for controls, icons and pictures.
ControlRef makeItem(Dialog& dialog, int number, int kind, const Rect& place, std::string_view data) {
    const std::string words = UTF8FromMacRoman(data);
    const CFStringRef text = CFStringCreateWithUTF8(kind == kStaticTextDialogItem ? NameUserKeys(words) : words);
    // The ID is big-endian, as item lists are; with fewer than two bytes it is 0.
    const auto resourceID = [&] { return data.size() >= 2 ? GetBig<int16_t>(data.data()) : int16_t{0}; };
    ControlRef control = nullptr;
    switch (kind) {
    case kButtonDialogItem:
        CreatePushButtonControl(dialog.window, &place, text, &control);
        break;
    case kCheckBoxDialogItem:
        CreateCheckBoxControl(dialog.window, &place, text, 0, false, &control);
        break;
    case kRadioButtonDialogItem:
        CreateRadioButtonControl(dialog.window, &place, text, 0, false, &control);
        break;
    case kResourceControlDialogItem:
        control = GetNewControl(resourceID(), dialog.window);
        // The rectangle in the item list takes precedence over the one in the control's resource.
        if (control) SetControlBounds(control, &place);
        break;
    case kStaticTextDialogItem:
        CreateStaticTextControl(dialog.window, &place, text, nullptr, &control);
        break;
    case kEditTextDialogItem:
        CreateEditUnicodeTextControl(dialog.window, &place, text, false, nullptr, &control);
        break;
    case kIconDialogItem:
        MakeControl<IconItem>(&control, dialog.window, &place, resourceID());
        break;
    case kPictureDialogItem: {
        ControlButtonContentInfo content;
        content.contentType = kControlContentPictRes;
        content.u.resID = resourceID();
        CreatePictureControl(dialog.window, &place, &content, false, &control);
        break;
    }
    default:
        break;
    }
    // The string was created above for every kind, used or not, so it is released on this one
    // path.
    CFRelease(text);
    // User items come here, and so do unknown kinds and controls that couldn't be made. Each entry
    // of the list thus yields a control, and the numbers of later items don't shift.
    if (!control) MakeControl<UserItem>(&control, dialog.window, &place, &dialog, static_cast<DialogItemIndex>(number));
    return control;
}

// The items of a 'DITL': a count less 1, then for each 4 bytes, rectangle, kind and data, padded to an even size.
bool addItems(Dialog& dialog, std::span<const uint8_t> data, int left, int top) {
    BigReader record(data);
    // An empty list stores -1, which gives a count of 0 and no pass through the loop.
    const int count = record.Short() + 1;
    for (int i = 0; i < count; ++i) {
        record.Skip(4);
        Rect place = record.GetRect();
        const int16_t kind = record.Byte();
        const std::string_view content = record.Pascal();
        // The length byte and the kind make two bytes, so only text of odd length needs padding:
        // five characters are followed by one filler byte.
        if (content.size() % 2) record.Skip(1);
        // Checked before anything is made from the entry. Items added from earlier entries stay;
        // makeDialog disposes of the whole dialog in that case.
        if (!record.Good()) return false;
        OffsetRect(&place, left, top);
        // Counts on from the items already there, so an appended list continues the numbering.
        const int number = static_cast<int>(dialog.items.size()) + 1;
        ControlRef control = makeItem(dialog, number, kind & ~kItemDisableBit, place, content);
        // The kind is stored with its disabled bit, though the control was made without regard to
        // it.
        dialog.items.push_back({kind, control});
    }
    return true;
}

// A text at the left of a field, slider, pop-up, button for a choice or changing text in the same row names it: it is
// quiet and stands close to it.
void styleLabels(Dialog& dialog, size_t from) {
    // Only texts from `from` on are restyled, but they are compared with the whole dialog, so an
    // added text can name an older field.
    for (size_t i = from; i < dialog.items.size(); ++i) {
        if (kindOf(dialog.items[i]) != kStaticTextDialogItem) continue;
        const Rect& label = dialog.items[i].control->bounds;
        const bool hasText = !dialog.items[i].control->title.empty();
        const bool names = std::ranges::any_of(dialog.items, [&](const Item& other) {
            const int kind = kindOf(other);
            // An empty text beside one with words is taken as a place the program fills later, so
            // the words are its label.
            const bool isFilled = kind == kStaticTextDialogItem && hasText && other.control->title.empty();
            if (kind != kEditTextDialogItem && kind != kResourceControlDialogItem && kind != kUserDialogItem &&
                kind != kRadioButtonDialogItem && kind != kCheckBoxDialogItem && !isFilled)
                return false;
            Rect b = other.control->bounds;
            // A field 100 high from top 60 is treated as 60 to 84, so a label beside its first
            // line still matches.
            if (kind == kEditTextDialogItem) b.bottom = std::min<int16_t>(b.bottom, b.top + 24); // its first line
            const int gap = b.left - label.right;
            return gap >= 0 && gap <= kLabelGap && RectHeightOf(b) < 32 &&
                   std::abs(b.top + b.bottom - label.top - label.bottom) <= 10;
        });
        if (!names) continue;
        const bool isLabel = true;
        SetControlData(dialog.items[i].control, 0, kControlStaticTextIsLabelTag, sizeof isLabel, &isLabel);
    }
}

// Builds the window, then the items, then the default button and focus, and shows the window last,
// so that it appears complete. Returns null if the window can't be made or the item list is cut
// short.
DialogRef makeDialog(const Rect& bounds, ConstStr255Param title, bool visible, int16_t procID, WindowRef behind,
                     bool goAway, void* reference, std::span<const uint8_t> items) {
    WindowRef window =
        NewCWindow(nullptr, &bounds, title, false, procID, behind, goAway, reinterpret_cast<intptr_t>(reference));
    if (!window) return nullptr;
    SetWindowGround(window, &Look::Palette::panel);
    // The dialog enters the list before its items are made: user items keep its address, and
    // DisposeDialog finds it there if addItems fails.
    Dialog& dialog = *dialogs().emplace_back(std::make_unique<Dialog>());
    dialog.window = window;
    if (!addItems(dialog, items, 0, 0)) {
        DisposeDialog(&dialog);
        return nullptr;
    }
    styleLabels(dialog, 0);
    // Item 1 becomes the default only if it is a push button, which SetDialogDefaultItem checks.
    // Item 2 becomes the cancel item on the same condition.
    SetDialogDefaultItem(&dialog, kStdOkItemIndex);
    const Item* second = dialog.item(kStdCancelItemIndex);
    if (second && kindOf(*second) == kButtonDialogItem) dialog.cancelItem = kStdCancelItemIndex;
    for (const Item& item : dialog.items) {
        if (kindOf(item) != kEditTextDialogItem) continue;
        // The first edit field gets the focus; without one, no focus is set here.
        SetKeyboardFocus(window, item.control, kControlEditTextPart);
        break;
    }
    if (visible) ShowWindow(window);
    return &dialog;
}

// True for a push button that can be pressed now: visible and active. A number outside the list
// gives false.
bool isPushButton(DialogRef dialog, DialogItemIndex number) {
    const Item* item = dialog->item(number);
    return item && kindOf(*item) == kButtonDialogItem && IsControlVisible(item->control) && item->control->isActive();
}

} // namespace

// The index must be 0 to 3; it is not checked.
void ParamTextUTF8(int index, const std::string& text) { paramTexts[index] = text; }

std::string SubstituteParamText(const std::string& text) {
    std::string result;
    for (size_t i = 0; i < text.size(); ++i) {
        // The length is tested before the next character is read, so a ^ at the end stays as it
        // is, as does one before anything but 0 to 3.
        const bool isMark = text[i] == '^' && i + 1 < text.size() && text[i + 1] >= '0' && text[i + 1] <= '3';
        // The increment steps over the digit too. With "Notes" as the first text, "Save ^0?"
        // becomes "Save Notes?". Marks inside the inserted text are not replaced again.
        isMark ? result += paramTexts[text[++i] - '0'] : result += text[i];
    }
    return result;
}

void ParamText(ConstStr255Param text0, ConstStr255Param text1, ConstStr255Param text2, ConstStr255Param text3) {
    const ConstStr255Param texts[] = {text0, text1, text2, text3};
    for (int i = 0; i < 4; ++i) {
        // A null leaves the earlier text in place; an empty string clears it.
        if (texts[i]) paramTexts[i] = UTF8FromPascal(texts[i]);
    }
}

// --- Dialogs

DialogRef GetNewDialog(int16_t dialogID, void*, WindowRef behind) {
    // Builds a dialog from its 'DLOG' record and the 'DITL' that the record names. The storage
    // argument is ignored. Null if either is absent or the record is too short.
    Handle resource = GetResource('DLOG', dialogID);
    // The fixed part has 20 bytes: 8 for the rectangle, 6 for three shorts, 4 for the reference
    // and 2 for the item list.
    if (!resource || GetHandleSize(resource) < 20) return nullptr;
    // 'DLOG' records come in native order.
    struct Fields {
        Rect bounds;
        int16_t procID, visible, goAway;
        int32_t reference;
        int16_t items;
    } fields;
    const char* record = *resource;
    // Fields are copied one by one because the record is packed: the reference starts at byte 14
    // there, but at 16 in the struct, where the compiler aligns it.
    const auto read = [&record](auto& field) {
        std::memcpy(&field, record, sizeof field);
        record += sizeof field;
    };
    read(fields.bounds), read(fields.procID), read(fields.visible), read(fields.goAway), read(fields.reference);
    read(fields.items);
    Str255 title;
    const std::span<uint8_t> all = HandleBytes(resource);
    // The title follows the fixed part and may be missing, which leaves it empty.
    SetPascal(title, all.size() > 20 ? BigReader(all.subspan(20)).Pascal() : std::string_view());
    Handle items = GetResource('DITL', fields.items);
    if (!items) return nullptr;
    return makeDialog(fields.bounds, title, fields.visible != 0, fields.procID, behind ? behind : kFirstWindow,
                      fields.goAway != 0, reinterpret_cast<void*>(intptr_t{fields.reference}), HandleBytes(items));
}

DialogRef NewDialog(void*, const Rect* bounds, ConstStr255Param title, bool visible, int16_t procID, WindowRef behind,
                    bool goAway, void* reference, Handle items) {
    // Takes over the item list, also when no dialog comes of it, so the caller must not use the
    // handle afterwards.
    const OwnedHandle owned(items);
    return makeDialog(*bounds, title, visible, procID, behind, goAway, reference, HandleBytes(items));
}

void DisposeDialog(DialogRef dialog) {
    const auto found = std::ranges::find_if(dialogs(), [&](const auto& one) { return one.get() == dialog; });
    // A pointer that isn't in the list, such as null or a dialog already closed, is ignored.
    if (found == dialogs().end()) return;
    // User items may still be drawn while the window goes.
    const std::unique_ptr<Dialog> kept = std::move(*found);
    // Leaves the list before the window goes, so GetDialogFromWindow already answers null for this
    // window during DisposeWindow.
    dialogs().erase(found);
    DisposeWindow(kept->window);
}

WindowRef GetDialogWindow(DialogRef dialog) { return dialog ? dialog->window : nullptr; }

// Null for windows that aren't dialogs. The window is only compared, so callers use this to ask
// whether a dialog outlived an event.
DialogRef GetDialogFromWindow(WindowRef window) {
    const auto found = std::ranges::find_if(dialogs(), [&](const auto& one) { return one->window == window; });
    return window && found != dialogs().end() ? found->get() : nullptr;
}

CGrafPtr GetDialogPort(DialogRef dialog) { return GetWindowPort(dialog->window); }

OSStatus SetDialogDefaultItem(DialogRef dialog, DialogItemIndex item) {
    const auto mark = [&](DialogItemIndex number, bool isDefault) {
        const Item* found = dialog->item(number);
        if (!found || kindOf(*found) != kButtonDialogItem) return false;
        SetControlData(found->control, 0, kControlPushButtonDefaultTag, sizeof isDefault, &isDefault);
        return true;
    };
    // The old mark is removed first; in the other order, naming the same button again would leave
    // it unmarked.
    mark(dialog->defaultItem, false);
    // With anything but a push button the dialog has no default item, and Return finds nothing to
    // press.
    dialog->defaultItem = mark(item, true) ? item : DialogItemIndex{0};
    return noErr;
}

OSStatus SetDialogCancelItem(DialogRef dialog, DialogItemIndex item) {
    // Kept without a check of its kind. PressDialogButton refuses it later if it isn't a push
    // button.
    dialog->cancelItem = item;
    return noErr;
}

DialogItemIndex GetDialogDefaultItem(DialogRef dialog) { return dialog->defaultItem; }
DialogItemIndex DialogCancelItem(DialogRef dialog) { return dialog->cancelItem; }

// --- Items

int16_t CountDITL(DialogRef dialog) { return static_cast<int16_t>(dialog->items.size()); }

// Adds a list to an open dialog, at its right, below it, over an item or, for other methods, at
// the origin. Only the first two enlarge the window.
void AppendDITL(DialogRef dialog, Handle items, int16_t method) {
    if (!items) return;
    const Rect content = GetWindowPort(dialog->window)->portRect;
    int left = 0, top = 0;
    if (method == appendDITLRight) left = RectWidthOf(content);
    if (method == appendDITLBottom) top = RectHeightOf(content);
    // A negative method lays the list into the item of that number.
    if (const Item* place = method < 0 ? dialog->item(-method) : nullptr) {
        left = place->control->bounds.left;
        top = place->control->bounds.top;
    }
    const size_t first = dialog->items.size();
    addItems(*dialog, HandleBytes(items), left, top);
    styleLabels(*dialog, first);
    if (method != appendDITLRight && method != appendDITLBottom) return;
    // Starts from the present size, so the window can grow but not shrink. Each new item gets 8
    // pixels of margin: one ending at 300 in a window 280 wide makes it 308.
    int right = RectWidthOf(content), bottom = RectHeightOf(content);
    for (size_t i = first; i < dialog->items.size(); ++i) {
        right = std::max<int>(right, dialog->items[i].control->bounds.right + 8);
        bottom = std::max<int>(bottom, dialog->items[i].control->bounds.bottom + 8);
    }
    SizeWindow(dialog->window, static_cast<int16_t>(right), static_cast<int16_t>(bottom), true);
    DrawDialog(dialog);
}

// Any of the outputs may be null. For a number that doesn't exist they get 0, an empty rectangle
// and null.
void GetDialogItem(DialogRef dialog, DialogItemIndex number, int16_t* kind, Handle* handle, Rect* area) {
    const Item* item = dialog ? dialog->item(number) : nullptr;
    if (kind) *kind = item ? item->kind : 0;
    if (area) *area = item ? item->control->bounds : Rect{};
    if (!handle) return;
    // The handle of a user item stands for its drawing procedure, that of any other item is its
    // control in disguise. GetDialogItemText and SetDialogItemText turn the latter back, and
    // nobody has to release it.
    const auto* user = item ? dynamic_cast<UserItem*>(item->control) : nullptr;
    *handle = user ? UserItemHandle(user->procedure) : item ? reinterpret_cast<Handle>(item->control) : nullptr;
}

void SetDialogItem(DialogRef dialog, DialogItemIndex number, int16_t kind, Handle handle, const Rect* area) {
    Item* item = dialog->item(number);
    if (!item) return;
    // An item of another kind becomes one that the program draws.
    if ((kind & ~kItemDisableBit) == kUserDialogItem && !dynamic_cast<UserItem*>(item->control)) {
        const Rect place = item->control->bounds;
        // The old control goes and a user item takes its place with the same rectangle and number,
        // so the other items keep theirs. Changes between other kinds replace only the stored
        // kind.
        DisposeControl(item->control);
        MakeControl<UserItem>(&item->control, dialog->window, &place, dialog, number);
    }
    // The disabled bit comes in with the kind, so this is also how an item is enabled or disabled.
    item->kind = kind;
    if (area) SetControlBounds(item->control, area);
    // For a user item the handle is its drawing procedure, and null stops it from drawing. For
    // other items it is ignored.
    if (auto* user = dynamic_cast<UserItem*>(item->control)) user->procedure = reinterpret_cast<UserItemUPP>(handle);
}

void TakeKeysInUserItem(DialogRef dialog, DialogItemIndex number) {
    const Item* item = dialog->item(number);
    // Other kinds of item and unknown numbers are passed over.
    if (auto* user = item ? dynamic_cast<UserItem*>(item->control) : nullptr) user->takesKeys = true;
}

bool HasUserItemFocus(DialogRef dialog, DialogItemIndex number) {
    const Item* item = dialog->item(number);
    ControlRef focus = nullptr;
    GetKeyboardFocus(dialog->window, &focus);
    return item && item->control == focus;
}

void BeginInUserItem(DialogRef dialog, DialogItemIndex number) {
    const Item* item = dialog->item(number);
    ControlRef focus = nullptr;
    GetKeyboardFocus(dialog->window, &focus);
    // Leaves an existing focus alone, so it doesn't take the keys from an edit field that
    // makeDialog chose.
    if (item && !focus) SetKeyboardFocus(dialog->window, item->control, kControlButtonPart);
}

OSErr GetDialogItemAsControl(DialogRef dialog, DialogItemIndex number, ControlRef* control) {
    const Item* item = dialog ? dialog->item(number) : nullptr;
    // User items are refused although they are controls inside; `control` then stays as it was.
    if (!item || kindOf(*item) == kUserDialogItem) return errControlNotFound;
    *control = item->control;
    return noErr;
}

DialogItemIndex FindDialogItem(DialogRef dialog, Point local) {
    for (size_t i = 0; i < dialog->items.size(); ++i) {
        const ControlRef control = dialog->items[i].control;
        // Counts from 0, unlike the other calls here: a hit on item 1 returns 0, and a miss
        // returns -1. Where items overlap, the first in the list wins.
        if (control->visible && PtInRect(local, &control->bounds)) return static_cast<DialogItemIndex>(i);
    }
    return -1;
}

void HideDialogItem(DialogRef dialog, DialogItemIndex number) {
    const Item* item = dialog->item(number);
    // An item already hidden isn't shifted twice. A left of 100 becomes 16484; a second shift
    // would give 32868, too much for 16 bits.
    if (!item || item->control->bounds.left >= kHiddenFrom) return;
    SetControlVisibility(item->control, false, true);
    // Shifted after it was made invisible, so its old place is the one redrawn. Programs that read
    // the rectangle can tell from it that the item is hidden.
    MoveControl(item->control, static_cast<int16_t>(item->control->bounds.left + kHiddenShift),
                item->control->bounds.top);
}

void ShowDialogItem(DialogRef dialog, DialogItemIndex number) {
    const Item* item = dialog->item(number);
    // An item that isn't shifted is left alone, as subtracting would push it off to the left.
    if (!item || item->control->bounds.left < kHiddenFrom) return;
    MoveControl(item->control, static_cast<int16_t>(item->control->bounds.left - kHiddenShift),
                item->control->bounds.top);
    // Shown after the move back, so that it is drawn in its proper place.
    SetControlVisibility(item->control, true, true);
}

OSErr MoveDialogItem(DialogRef dialog, DialogItemIndex number, int16_t left, int16_t top) {
    const Item* item = dialog->item(number);
    if (!item) return paramErr;
    MoveControl(item->control, left, top);
    return noErr;
}

OSErr SizeDialogItem(DialogRef dialog, DialogItemIndex number, int16_t width, int16_t height) {
    const Item* item = dialog->item(number);
    if (!item) return paramErr;
    SizeControl(item->control, width, height);
    return noErr;
}

void GetDialogItemText(Handle item, Str255 text) {
    const auto control = reinterpret_cast<ControlRef>(item);
    // The handle may be a user item's procedure or belong to a control that is gone, so it is
    // checked before use; such a handle gives an empty text.
    PascalFromUTF8(text, IsValidControlHandle(control) ? control->text() : std::string());
}

void SetDialogItemText(Handle item, ConstStr255Param text) {
    const auto control = reinterpret_cast<ControlRef>(item);
    if (IsValidControlHandle(control)) control->setText(UTF8FromPascal(text));
}

void SelectItemText(Handle item) {
    const auto control = reinterpret_cast<ControlRef>(item);
    const DialogRef dialog = IsValidControlHandle(control) ? GetDialogFromWindow(control->window) : nullptr;
    // The control leads back to its dialog through its window, so the handle alone is enough.
    if (dialog) SelectDialogItemText(dialog, dialog->numberOf(control), 0, 32767);
}

void SelectDialogItemText(DialogRef dialog, DialogItemIndex number, int16_t start, int16_t end) {
    const Item* item = dialog->item(number);
    // Items without editable text, and numbers outside the list, leave focus and selection
    // unchanged.
    if (!item || kindOf(*item) != kEditTextDialogItem) return;
    SetKeyboardFocus(dialog->window, item->control, kControlEditTextPart);
    const ControlEditTextSelectionRec selection{start, end};
    SetControlData(item->control, 0, kControlEditTextSelectionTag, sizeof selection, &selection);
}

DialogItemIndex GetDialogKeyboardFocusItem(DialogRef dialog) {
    ControlRef focus = nullptr;
    GetKeyboardFocus(dialog->window, &focus);
    const DialogItemIndex number = dialog->numberOf(focus);
    // -1 stands for no edit field in focus, even if some other item has it.
    return number > 0 && kindOf(*dialog->item(number)) == kEditTextDialogItem ? number : DialogItemIndex{-1};
}

DialogItemIndex GetDialogFocusedButton(DialogRef dialog) {
    ControlRef focus = nullptr;
    GetKeyboardFocus(dialog->window, &focus);
    const DialogItemIndex number = DialogItemOfControl(dialog, focus);
    // A disabled button counts as none, because DialogItemOfControl answers 0 for it, and
    // isPushButton rejects 0.
    return isPushButton(dialog, number) ? number : DialogItemIndex{0};
}

// --- Drawing

void DrawDialog(DialogRef dialog) { DrawControls(dialog->window); }

// --- What the event code asks

DialogItemIndex DialogItemOfControl(DialogRef dialog, ControlRef control) {
    const DialogItemIndex number = dialog->numberOf(control);
    return number > 0 && !(dialog->items[number - 1].kind & kItemDisableBit) ? number : DialogItemIndex{0};
}

bool PressDialogButton(DialogRef dialog, DialogItemIndex number) {
    if (!isPushButton(dialog, number)) return false;
    // Ticks are sixtieths of a second, so the button shows as pressed for a tenth of one.
    constexpr uint32_t kFlashTicks = 6;
    HiliteControl(dialog->item(number)->control, kControlButtonPart);
    Delay(kFlashTicks, nullptr);
    if (!GetDialogFromWindow(dialog->window)) return false;
    HiliteControl(dialog->item(number)->control, kControlNoPart);
    return true;
}

DialogItemIndex DialogButtonWithLetter(DialogRef dialog, char32_t letter) {
    for (size_t i = 0; i < dialog->items.size(); ++i) {
        const int kind = kindOf(dialog->items[i]);
        const bool isButton =
            kind == kButtonDialogItem || kind == kCheckBoxDialogItem || kind == kRadioButtonDialogItem;
        const ControlRef control = dialog->items[i].control;
        // Decoded first, so that a first letter outside ASCII is compared whole and not by its
        // first byte.
        const std::u32string title = UTF32FromUTF8(control->title);
        // Case doesn't matter, and inactive or hidden items are skipped, so a later item with the
        // same letter can still be found.
        if (isButton && !title.empty() && ToLower(title[0]) == ToLower(letter) && control->isActive() &&
            IsControlVisible(control)) {
            return static_cast<DialogItemIndex>(i + 1);
        }
    }
    return 0;
}
