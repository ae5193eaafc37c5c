// The dialog in which a menu item is chosen for a custom palette. While it is up, menus only note what is chosen.
#include "Platform/Basics/Text.h"
#include "Source/Core/ResourceHelpers.h"
#include "Source/Dialogs/Cursors.h"
#include "Source/Dialogs/DialogHandler.h"
#include "Source/Palettes/Controls/ScoreCards.h"
#include "Source/Program/Commands/CommandHandlers.h"
#include "Source/Program/Commands/FunctionKeys.h"
#include "Source/Program/Commands/LastEffect.h"
#include "Source/Program/Commands/MenuCategories.h"
#include "Source/Program/Commands/Shortcuts.h"
#include "Source/Program/SharedMenus.h"
#include "Source/Program/StartFacts.h"
#include "Source/Shell/Commands/CustomPalettes.h"
#include "Source/Shell/MenuBar.h"

namespace CustomPalettes = Tessary::Umbrane::UI::Palettes::CustomPalettes;

namespace {

// A choice packs the menu's ID into its high 16 bits and the item into its low 16: 0x00810003 is
// item 3 of menu 129. A null menu matches nothing.
bool IsMenu(MenuRef menu, int32_t choice) { return menu && GetMenuID(menu) == choice >> 16; }

// Items that stand for a place in a list which changes make no buttons.
bool CanBeTornOff(int32_t choice) {
    const MenuRef menu = GetMenuHandle(static_cast<MenuID>(choice >> 16));
    if (!menu || IsMenu(apple_menu, choice) || IsMenu(help_menu, choice)) return false;
    // The cast drops the high half and leaves the item's number.
    const std::string* guid = GetMenuItemGuid(menu, static_cast<int16_t>(choice));
    const auto run = guid ? get_handler(*guid) : nullptr;
    // An item without a GUID or a handler fails here. The others are compared by handler, so it
    // doesn't matter in which menu a command stands.
    return run && run != CMDToggleCustomPalette && run != CMDCleanUpPalettes && run != CMDSetCurrentImage &&
           run != CMDOpenRecent;
}

class TearOffDialog : public CDialogHandler {
public:
    // If the dialog can't be made, nothing is filled in, and do_tear_off_menu_dlog gives up on the
    // same test.
    explicit TearOffDialog(int32_t proposed) : CDialogHandler(kDialog, nullptr) {
        if (!Dialog()) return;
        AddHandler(kBox);
        targets.Install(main_rsrcid, Dialog(), kTarget, kTargetMenu, nullptr, &target, true);
        // The separator becomes item 2 and the first palette item 3, which is what kFirstPalette
        // counts on. The menu itself must therefore bring just one item, the new palette.
        if (!cards.empty()) AppendMenu(targets.menu, PStr("(-"));
        for (const score_card_object* card : cards)
            targets.Append(PStr(card->name));
        targets.Modify();
        // With two palettes the count is 4, and Target() then takes cards.at(1).
        if (!cards.empty()) target = CountMenuItems(targets.menu); // the latest
        recheck_popup(&targets, true);
        set_new_fkey_mitem(static_cast<int16_t>(proposed >> 16), static_cast<int16_t>(proposed));
        ShowChoice();
        ShowName();
    }

    // Packs the two globals as IsMenu and CanBeTornOff unpack them. Zero stands for no choice yet.
    int32_t Choice() const { return new_menu_id * 65536 + new_menu_item_id; }
    // Null means a new palette. The separator, item 2, also lies below kFirstPalette and gives
    // null.
    score_card_object* Target() const { return target < kFirstPalette ? nullptr : cards.at(target - kFirstPalette); }
    std::string Name() const { return TextIn(kName); }

private:
    static constexpr int16_t kDialog = 526, kTargetMenu = 524, kNewPalette = 1, kFirstPalette = 3;
    enum Item : int16_t { kOk = 1, kChosen = 5, kTarget = 7, kBox = 8, kName = 10 };

    void HandleItem(int16_t item) override { FrameTitledBox(item, true); }

    DialogChoice OnEvent(int16_t item, const EventRecord&) override {
        if (item == kTarget) {
            popup_respond(&targets);
            // From now on typing changes the name alone and leaves the palette as it is.
            target_chosen = true;
            ShowChoice();
            ShowName();
        }
        // Whoever types another name for a palette that is only proposed wants another palette.
        if (item == kName && Target() && !target_chosen && Name() != Target()->name) {
            // The name field is left alone here, since ShowName() would overwrite what is being
            // typed.
            target = kNewPalette;
            recheck_popup(&targets, true);
            ShowChoice();
        }
        return DialogChoice::None;
    }

    // A press in the menu bar falls outside the dialog, so the menus are tracked from here; what
    // they note is read back by ShowChoice(). Other events get the usual treatment of a modal
    // dialog.
    DialogChoice OnDeactivate(const EventRecord& event) override {
        WindowRef window = nullptr;
        if (event.what == mouseDown && FindWindow(event.where, &window) == inMenuBar) {
            set_arrow_cursor();
            do_menu(MenuSelect(event.where), 0, nullptr);
        } else {
            process_modal_event(event, Dialog());
        }
        if (event.what == mouseDown) ShowChoice();
        return DialogChoice::None;
    }

    void ShowChoice() {
        const bool possible = CanBeTornOff(Choice());
        // An item that can't be torn off keeps OK disabled even when an existing palette is the
        // target.
        ok_allowed = possible || (!Choice() && Target()); // which then only gets its name
        constexpr int16_t kNoButton = 280;
        Str255 text = {};
        if (possible)
            get_command_title(*GetMenuItemGuid(GetMenuHandle(new_menu_id), new_menu_item_id), text);
        else if (Choice())
            GetIndString(text, kTextList, kNoButton);
        SetText(kChosen, text);
        ok_allowed ? Enable(kOk) : Disable(kOk);
    }

    void ShowName() {
        SetText(kName, PStr(Target() ? Target()->name : CustomPalettes::NextTitle()));
        // With all of the name selected, the first letter typed replaces it.
        SelectDialogItemText(Dialog(), kName, 0, INT16_MAX);
    }

    const std::vector<score_card_object*> cards = custom_palettes();
    int16_t target = kNewPalette;
    bool target_chosen = false; // and not only proposed
    Popup targets;
};

// Every menu item can be chosen meanwhile, but for those of menus that hold no commands.
class TearingOff {
public:
    // The order counts: all items are enabled first, and only then are the menus without commands
    // shut off again.
    TearingOff() {
        tearing_off_menu = true;
        disable_enable_all_menu_items(true);
        EnableOthers(false);
        NamePastEffects();
    }
    // The flag falls before menu_update(), so that the items are worked out for normal use.
    ~TearingOff() {
        tearing_off_menu = false;
        EnableOthers(true);
        menu_update();
    }
    // A copy's destructor would end the state while the dialog is still up.
    TearingOff(const TearingOff&) = delete;
    TearingOff& operator=(const TearingOff&) = delete;

private:
    // Otherwise the items of the last two effects bear the names of these, which their buttons can't keep.
    static void NamePastEffects() {
        constexpr const char* kEffectsMenu = "5BA7096D-87B6-5F25-BE30-8A46477590CF";
        const MenuRef menu = GetMenuInfo(kEffectsMenu).menu;
        for (int16_t item = menu ? static_cast<int16_t>(CountMenuItems(menu)) : 0; item > 0; --item) {
            const std::string* guid = GetMenuItemGuid(menu, item);
            if (!guid || !runs_past_effect(*guid)) continue;
            Str255 title;
            get_command_title(*guid, title);
            SetMenuItemText(menu, item, title);
        }
    }
    static void EnableOthers(bool enable) {
        // Item 0 stands for the menu as a whole. Menus that don't exist are skipped.
        for (const MenuRef menu : {apple_menu, help_menu, palette_layout_menu, GetMenuInfo(kCloneSourceMenu).menu})
            if (menu) enable ? EnableMenuItem(menu, 0) : DisableMenuItem(menu, 0);
        DrawMenuBar();
    }
};

} // namespace

void do_tear_off_menu_dlog(int32_t choice) {
    // Menus stay usable while the dialog is up, so this command could be chosen again; the flag
    // keeps a second dialog from opening.
    if (tearing_off_menu || IsMenu(apple_menu, choice) || IsMenu(help_menu, choice)) return;
    score_card_object* target = nullptr;
    std::string name;
    {
        TearOffDialog dialog(choice);
        if (!dialog.Dialog()) return;
        // Declared after the dialog, it is undone before the dialog goes, on Cancel as well as on
        // OK. Both are gone by the time tear_off_menu() runs, which is why the answers are copied
        // out of the block.
        const TearingOff tearing;
        if (!dialog.DoModal(true)) return;
        choice = dialog.Choice();
        target = dialog.Target();
        name = dialog.Name();
    }
    tear_off_menu(choice, target, name);
}

// Zero proposes no item; OK then waits for a choice from the menus, or for an existing palette to
// rename.
void CMDTearOffMenu(const CMDParams&) { do_tear_off_menu_dlog(0); }
