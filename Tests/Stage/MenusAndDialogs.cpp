// Menus are opened by a click and worked with the keyboard, dialog items by a click.
#include "Platform/Basics/Text.h"
#include "Platform/Dialogs/Dialogs.h"
#include "Platform/Menus/MenuItems.h"
#include "Tests/Stage/Stage.h"

namespace {

// PressKey takes a character and a key code; these are the codes, and the helpers below pair them
// with their characters.
constexpr uint8_t kReturnKey = 0x24, kRightKey = 0x7C, kDownKey = 0x7D;

void PressReturn(Stage& stage) { stage.PressKey("\r", kReturnKey); }
void PressRight(Stage& stage) { stage.PressKey("\x1D", kRightKey); }
void PressDown(Stage& stage) { stage.PressKey("\x1F", kDownKey); }

// Titles are compared without the dots that say that a dialog follows.
bool SameTitle(std::string a, std::string b) {
    // The parameters are copies and may be cut. Both endings are three bytes long, as the single
    // character for the dots takes three in UTF-8, so "Open..." equals "Open" in either spelling.
    for (std::string* text : {&a, &b}) {
        if (text->ends_with("...")) text->resize(text->size() - 3);
        if (text->ends_with("\u2026")) text->resize(text->size() - 3);
    }
    return a == b;
}

// A menu that the keyboard has opened begins with its first item chosen.
void ChooseItem(Stage& stage, MenuRef menu, std::vector<std::string> path, bool byKeyboard, int level = 1) {
    // The count includes the item looked for. For the third selectable item this makes three
    // presses after a click, but two when the keyboard opened the menu. `path` must not be empty.
    int steps = byKeyboard ? -1 : 0;
    for (const MenuItem& item : menu->items) {
        // Items that can't be selected are passed over by the arrow key, so they add no step, but
        // they are still compared to give a clearer failure.
        steps += item.selectable();
        if (!SameTitle(item.text.utf8, path.front())) continue;
        if (!item.selectable()) throw StageFailure{"\"" + path.front() + "\" can't be chosen", level};
        for (int i = 0; i < steps; ++i)
            stage.Then(PressDown);
        // From here on the path holds only what is to be chosen in submenus.
        path.erase(path.begin());
        if (path.empty()) {
            stage.Then(PressReturn);
            return;
        }
        const MenuRef submenu = SubmenuOf(item);
        if (!submenu) throw StageFailure{"\"" + item.text.utf8 + "\" has no menu of its own", level};
        stage.Then(PressRight);
        // Queued behind the key that opens the submenu, with its own copy of the shortened path.
        // `level` grows with each open menu and goes into every failure.
        stage.Then([=](Stage& now) { ChooseItem(now, submenu, path, true, level + 1); });
        return;
    }
    throw StageFailure{"there is no \"" + path.front() + "\" in the menu", level};
}

// menu "File" "Open..."
void ChooseMenu(Stage& stage, StageWords& words) {
    // The first word is the menu's title; the rest lead down to the item and may be missing.
    std::vector<std::string> path;
    const std::string title = words.Text();
    while (!words.AtEnd())
        path.push_back(words.Text());
    const auto bar = MenuTitlePlaces();
    const auto found = std::ranges::find_if(bar, [&](auto& one) { return SameTitle(one.first->title.utf8, title); });
    // Both checks come before the pointer moves, so a failure here leaves no menu open and needs
    // no level.
    if (found == bar.end()) throw StageFailure{"there is no menu \"" + title + "\""};
    const auto& [menu, place] = *found;
    if (!menu->enabled) throw StageFailure{"the menu \"" + title + "\" can't be opened"};
    // A little inside the corner of the title, to be surely within it.
    stage.MovePointer(place.left + 5, place.top + 5);
    stage.Then([](Stage& now) { now.PressButton(true); });
    stage.Then([](Stage& now) { now.PressButton(false); });
    // A menu opened without a path gets a single key instead of a choice.
    if (path.empty())
        stage.Then([](Stage& now) { now.PressKey("\x1B", 0x35); });
    else
        stage.Then([path, open = menu](Stage& now) { ChooseItem(now, open, path, false); });
}

// Throws rather than return null, so callers can use the result at once.
DialogRef FrontDialog() {
    const WindowRef window = FrontNonFloatingWindow();
    const DialogRef dialog = window ? GetDialogFromWindow(window) : nullptr;
    if (!dialog) throw StageFailure{"no dialog is in front"};
    return dialog;
}

void PressItem(Stage& stage, DialogRef dialog, int16_t item) {
    int16_t kind = 0;
    Handle handle = nullptr;
    Rect area, content;
    GetDialogItem(dialog, item, &kind, &handle, &area);
    GetWindowBounds(GetDialogWindow(dialog), kWindowContentRgn, &content);
    // The item's area is relative to the window's content: from 20 to 80 in a window whose content
    // starts at 100, the middle is at 150.
    stage.MovePointer(content.left + (area.left + area.right) / 2, content.top + (area.top + area.bottom) / 2);
    stage.Then([](Stage& now) { now.PressButton(true); }, 0.5); // too late to be a second click
    stage.Then([](Stage& now) { now.PressButton(false); });
}

// item 3, item "Cancel": in the dialog in front
void ClickItem(Stage& stage, StageWords& words) {
    const DialogRef dialog = FrontDialog();
    // 0 stands for a search by title, as items are numbered from 1.
    const int number = words.NextIsNumber() ? static_cast<int>(words.Number()) : 0;
    const std::string title = number ? "" : words.Text();
    for (int16_t item = 1; item <= CountDITL(dialog); ++item) {
        ControlRef control = nullptr;
        Str255 found = {};
        // Items that are no controls keep an empty title, so they can be reached by number only,
        // unless an empty title is asked for.
        if (GetDialogItemAsControl(dialog, item, &control) == noErr && control) GetControlTitle(control, found);
        // The first item that matches is clicked; later ones with the same title need their
        // number.
        if (number ? item != number : !SameTitle(UTF8FromPascal(found), title)) continue;
        return PressItem(stage, dialog, item);
    }
    throw StageFailure{"the dialog has no such item"};
}

void ClickBox(Stage& stage, DialogRef dialog, int16_t item, ControlRef box) {
    Rect area, window;
    GetControlBounds(box, &area);
    GetWindowBounds(GetDialogWindow(dialog), kWindowContentRgn, &window);
    // The area is relative to the window, so its left edge is compared with the width. Such boxes,
    // and inactive ones, are passed over without a failure.
    if (area.left > window.right - window.left || !IsControlActive(box)) return; // hidden items lie aside
    PressItem(stage, dialog, item);
    // The value is taken while this step is being queued, before the click itself has run; the
    // comparison follows once the button is up again.
    stage.Then([box, before = GetControlValue(box)](Stage&) {
        Str255 title;
        GetControlTitle(box, title);
        if (GetControlValue(box) == before) throw StageFailure{"nothing follows from \"" + UTF8FromPascal(title) + '"'};
    });
}

// boxes: those of the dialog in front, each clicked twice
void ClickBoxes(Stage& stage, StageWords&) {
    const DialogRef dialog = FrontDialog();
    for (int16_t item = 1; item <= CountDITL(dialog); ++item) {
        int16_t kind = 0;
        Handle handle = nullptr;
        Rect area;
        ControlRef box = nullptr;
        GetDialogItem(dialog, item, &kind, &handle, &area);
        // The upper bit of the kind only says that the item is disabled, so it is masked off
        // before the comparison.
        if ((kind & 127) != kCheckBoxDialogItem || GetDialogItemAsControl(dialog, item, &box) != noErr) continue;
        // Each click is a step of its own, so ClickBox sees the box as earlier clicks have left
        // it. The second click sets an ordinary box back to its first value.
        for (int click = 0; click < 2; ++click)
            stage.Then([=](Stage& now) { ClickBox(now, dialog, item, box); });
    }
}

} // namespace

// Any other word gives a null verb.
StageVerb FindMenuOrDialogVerb(const std::string& word) {
    return word == "menu" ? ChooseMenu : word == "item" ? ClickItem : word == "boxes" ? ClickBoxes : nullptr;
}

// For a menu that is already open with its first item chosen, so one press fewer is needed. The
// title has to be in that menu itself, not in a submenu.
void ChooseInOpenMenu(Stage& stage, MenuRef menu, const std::string& title) {
    if (!menu) throw StageFailure{"there is no menu"};
    ChooseItem(stage, menu, {title}, true);
}
