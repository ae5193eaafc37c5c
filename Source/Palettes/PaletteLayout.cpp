/*
 * Shows, hides and resizes palettes and keeps named arrangements of them in the settings file.
 * ShowHidePaletteWindow is where one palette's window, its window object and the menus are brought
 * in line. Hiding with `remember` notes in was_shown what stood open, and end_palettes_hidden
 * reads that back, so the two calls belong together. Layouts are 'PLYT' resources. The menu is
 * rebuilt after one is saved or removed, and layouts_in_menu then leads from a chosen item back to
 * its resource.
 */
#include "Source/Palettes/PaletteLayout.h"

#include "Platform/Basics/Resources.h"
#include "Platform/Basics/Text.h"
#include "Source/Core/ResourceHelpers.h"
#include "Source/Dialogs/Alerts.h"
#include "Source/Dialogs/ListDialog.h"
#include "Source/Dialogs/NameDialog.h"
#include "Source/Framework/ItemFactory.h"
#include "Source/Palettes/PackedPalettes.h"
#include "Source/Palettes/PaletteDrawing.h"
#include "Source/Palettes/PaletteMode.h"
#include "Source/Palettes/PaletteWindows.h"
#include "Source/Palettes/ScoreCardPalettes.h"
#include "Source/Palettes/UpdateCategories.h"
#include "Source/Program/Commands/CommandHandlers.h"
#include "Source/Program/Commands/MenuCategories.h"
#include "Source/Program/Preferences.h"
#include "Source/Program/SharedMenus.h"
#include "Source/Program/WindowObjects.h"
#include "Source/Shell/Commands/CustomPalettes.h"
#include "Source/Shell/Welcome/Help.h"

#include <ranges>

bool palettes_hidden = false;
int16_t palette_layout_mode = 0;

// --- Showing and hiding

namespace {

// The first is the start of a run: the palette's distance from Tools is added to it, so the
// palette numbered one after Tools reports fact 60.
constexpr int16_t kToolsShownFact = 59, kPalettesShownFact = 67;

// Answers a list of its own, so that callers can show and hide windows without walking `windows`
// meanwhile. The cast rests on the member test before it.
std::vector<menu_window_object*> FloatingObjects() {
    std::vector<menu_window_object*> objects;
    for (window_object* object : windows)
        if (member(object, kMenuWindowObject)) objects.push_back(static_cast<menu_window_object*>(object));
    return objects;
}

} // namespace

// The order within the loop matters: was_shown must copy shown before shown is cleared, and the
// window is only hidden while shown still says that it is there.
void hide_palettes(bool remember) {
    for (menu_window_object* object : FloatingObjects()) {
        if (remember) object->was_shown = object->shown;
        if (object->shown) object->show_hide(false);
        if (remember) object->shown = false;
    }
    PutLayoutsAway(true);
    dispose_global_tool_tip();
    CQuickGuide::instance().Disable(false);
}

void end_palettes_hidden() {
    CQuickGuide::instance().Enable(true);
    palettes_hidden = false;
    PutLayoutsAway(false);
    update_menu_category(kPalettesShownFact, true);
    // A palette that was opened by itself in the meantime already has shown set and is passed
    // over.
    for (menu_window_object* object : FloatingObjects())
        if (object->was_shown && !object->shown) object->go_away();
}

// Without any floating object none_of is true, so an empty desktop counts as hidden.
void update_show_hide() {
    palettes_hidden = std::ranges::none_of(FloatingObjects(), &menu_window_object::shown);
    update_menu_category(kPalettesShownFact, !palettes_hidden);
    PaletteModeVisibilityHandler::instance().updateTooltip();
}

// all_controls also lists what lies on cards. Those are skipped here, so only controls that stand
// on no card are told.
void OnPaletteVisibilityChange(palette* p, bool visible) {
    for (palette_obj* control : p->all_controls())
        if (!control->card) control->OnPaletteVisibilityChange(visible);
}

void ShowHidePaletteWindow(palette* p, bool show, bool updateObject) {
    if (!p || !p->window) return;
    menu_window_object* object = FindPaletteWindowObj(p);
    // This and was_shown are cleared before the test for a change, so even a call that changes
    // nothing forgets them. Whoever wants was_shown to last must set it after this call, as
    // put_cards_away does.
    p->gave_way = false;
    if (object && updateObject) object->was_shown = false;
    if (IsWindowVisible(p->window) == show) return;
    // The focus is given up while the window can still be seen, so that no hidden control goes on
    // taking keys.
    if (const palette_obj* focus = get_obj_with_focus(); !show && focus && focus->owner == p)
        deactivate_obj_with_focus();
    OnPaletteVisibilityChange(p, show);
    ShowHide(p->window, show);
    Rect all;
    InvalWindowRect(p->window, GetWindowPortBounds(p->window, &all));
    p->visible = show;
    // With updateObject false, both flags of the object stay as they were, and a later restore
    // still finds the earlier state.
    if (object && updateObject) object->shown = show;
    if (p->number <= PaletteNumber::Controls)
        update_menu_category(static_cast<int16_t>(kToolsShownFact + p->number - PaletteNumber::Tools), show);
    score_card_palette_update_menu(p);
    if (p->number == PaletteNumber::Tools) place_brush_shelf();
    update_void_dispatcher(UpdateCategory::ObjectsList, false);
}

// --- Size

void resize_palette(palette* p, int dv, int dh) {
    palette_size& size = p->state ? static_cast<palette_size&>(*p->state) : *p;
    size.width += dh, size.height += dv;
    size_palette(p, p->width, p->height);
}

// Only a single visible card takes up the height itself and may be widened freely. With two or
// more, no card is passed and the list as a whole grows or shrinks.
void palette_grow_box_hit(palette* p, const EventRecord& event) {
    std::vector<score_card_object*> cards = score_cards(p);
    std::erase_if(cards, [](const score_card_object* card) { return !card->Visible(); });
    resize_beside_docked_cards(
        p, [&] { TrackPaletteResize(p, event.where, cards.size() == 1 ? cards.front() : nullptr, cards.size() == 1); });
}

void TrackPaletteResize(palette* p, Point start, score_card_object* card, bool freeWidth) {
    namespace CustomPalettes = Tessary::Umbrane::UI::Palettes::CustomPalettes;
    constexpr int kWidestCards = 270, kWidest = 16000;
    if (!(p->flags & PaletteFlag::ScoreCards)) return; // others never grow beyond their controls
    // The one pixel left of the cards and the strip right of them, 9 in all, as
    // palette_get_content_rect leaves them out.
    const int width = p->width, height = p->height, around = 1 + kCardStrip;
    const CardMetrics metrics = score_card_list_metrics(p);
    const int down = std::max(0, score_card_get_max_grow(p).screen_down);
    // What the window needs besides the card's content: a palette 300 high with 220 of content
    // leaves 80, so a card that needs at least 100 stops it at 180.
    const int around_card = height - (card ? card->content_height : 0);
    // Asked anew at each move, after the wrapping was fitted to the new width, since the room for
    // buttons may depend on it. Without a card the limit is 31, or the present height if that is
    // less.
    const auto lowest = [&] {
        return card ? around_card + std::max<int>(card->min_content_height, CustomPalettes::RoomForButtons(card).v)
                    : std::min(height, kGrowBoxHeight + 16);
    };
    // Without a card the window grows only until the list is fully in view or the screen ends: 500
    // in total with 300 visible and 150 of screen left gives 150 more.
    const int tallest = height + (card ? down : std::clamp(metrics.total - metrics.visible, 0, down));
    const bool fixed = card && !freeWidth;
    const int narrowest = fixed ? width : score_card_object::kWidth + around;
    const int widest = fixed ? width : card ? kWidest : kWidestCards + around;
    CustomPalettes::ButtonWrapping wrapping(card);
    follow_pointer(p->window, [&](Point where) {
        // Reckoned from the size and place at the start, not from the last move, so the edge meets
        // the pointer again after it has been beyond a limit.
        const int dh = std::clamp(width + where.h - start.h, narrowest, widest) - p->width;
        wrapping.FitTo(p->width + dh - around);
        // The upper limit is raised to the lower one where needed, because clamp requires them in
        // order.
        const int dv = std::clamp(height + where.v - start.v, lowest(), std::max(lowest(), tallest)) - p->height;
        if (!dh && !dv) return;
        resize_palette(p, dv, dh);
        // The window has its new size by now. The card follows it, then the list and its scroll
        // bar, and only then is everything drawn.
        if (card) card->OnParentResize(dh, dv);
        score_card_synch(p, false, true);
        score_card_redo_scroll_bar(p);
        draw_palette(p, nullptr, 0);
    });
}

// --- Layouts

namespace {

constexpr int16_t kMostLayouts = 33, kFirstUnlisted = 11000;

struct SavedLayout {
    int16_t id;
    std::string name; // Mac Roman
};

std::vector<SavedLayout> saved_layouts() {
    std::vector<SavedLayout> layouts;
    // Makes the settings file the current one, as the calls with a 1 in their names look in that
    // file alone. Resource indexes start at 1.
    const ResFileScope settings(SettingsFile());
    for (int16_t index = 1; index <= std::min(kMostLayouts, Count1Resources('PLYT')); ++index) {
        int16_t id = 0;
        Str255 name = {};
        GetResInfo(Get1IndResource('PLYT', index), &id, nullptr, name);
        // Layouts from 11000 up are left out of the menu, the dialogs and the count against the
        // limit.
        if (id < kFirstUnlisted) layouts.push_back({id, std::string(TextOf(name))});
    }
    return layouts;
}

std::vector<int16_t> layouts_in_menu; // their ids

} // namespace

bool has_saved_layouts() { return !saved_layouts().empty(); }

void CMDSavePaletteLayout(const CMDParams&) {
    constexpr int16_t kDialog = 1318, kFirst = 128, kReplace = 28, kLayout = 359, kTooManyLayouts = 589;
    std::string name;
    if (NameDialog asking(kDialog, ""); asking.DoModal()) name = asking.name;
    if (name.empty()) return;
    const std::vector<SavedLayout> layouts = saved_layouts();
    const auto same = std::ranges::find(layouts, name, &SavedLayout::name);
    // Set before either alert, since both may show this text.
    ParamText(PStr(IndexedString(kTextList, kLayout)), nullptr, nullptr, nullptr);
    if (same != layouts.end() && caution_alrt(kReplace) != 1) return;
    // The limit holds for new names only; replacing a layout adds none.
    if (same == layouts.end() && std::ssize(layouts) >= kMostLayouts) return void(stop_alert(kTooManyLayouts));
    // The lowest free id from 128: with 128 and 129 taken, it is 130. A replaced layout keeps its
    // id.
    int16_t id = kFirst;
    while (std::ranges::find(layouts, id, &SavedLayout::id) != layouts.end())
        ++id;
    save_interface_data(same == layouts.end() ? id : same->id, name, 'PLYT');
    rebuild_palette_layout_menu();
}

void CMDRemovePaletteLayout(const CMDParams&) {
    constexpr int16_t kDialog = 1321;
    const std::vector<SavedLayout> layouts = saved_layouts();
    std::vector<std::string> names;
    for (const SavedLayout& layout : layouts)
        names.push_back(layout.name);
    const int chosen = names.empty() ? -1 : choose_from_list(kDialog, names, 0, {}, false);
    if (chosen < 0) return;
    {
        // The scope ends before the menu is rebuilt, which opens one of its own.
        const ResFileScope settings(SettingsFile());
        DestroyResourceAndHandle(Get1Resource('PLYT', layouts[static_cast<size_t>(chosen)].id));
    }
    rebuild_palette_layout_menu();
}

void rebuild_palette_layout_menu() {
    if (!palette_layout_menu || SettingsFile() == -1) return;
    // Deleted from the end, so that the numbers of the remaining items do not shift.
    while (CountMenuItems(palette_layout_menu) >= first_pal_layout_menu_id)
        DeleteMenuItem(palette_layout_menu, static_cast<int16_t>(CountMenuItems(palette_layout_menu)));
    layouts_in_menu.clear();
    const std::vector<SavedLayout> layouts = saved_layouts();
    // AppendMenu reads this as a disabled dividing line. The names below go through
    // AppendMenuItemText, which takes such characters literally.
    if (!layouts.empty()) AppendMenu(palette_layout_menu, PStr("(-"));
    for (const auto& [id, name] : layouts) {
        layouts_in_menu.push_back(id);
        // Each runs the command of the item before the first, which tells them apart by their number.
        const auto item = static_cast<MenuItemIndex>(AppendMenuItemText(palette_layout_menu, PStr(name)));
        CopyMenuItemData(palette_layout_menu, static_cast<MenuItemIndex>(first_pal_layout_menu_id - 1),
                         palette_layout_menu, item);
        // Set once more, so that the name stands whatever the copied data brought along.
        SetMenuItemText(palette_layout_menu, static_cast<int16_t>(item), PStr(name));
    }
}

bool restore_palette_layout(ResType type, int16_t id) {
    const std::optional<interface_data> data = read_interface_data(type, id);
    if (data) restore_palette_layout(*data);
    return data.has_value();
}

// Item 1 is the first entry of layouts_in_menu. A number outside the list restores the default
// palettes, and the menus are brought up to date either way.
void cleanup_palettes(int16_t item) {
    if (item >= 1 && item <= std::ssize(layouts_in_menu))
        restore_palette_layout('PLYT', layouts_in_menu[static_cast<size_t>(item - 1)]);
    else
        RestoreDefaultPalettes();
    score_card_update_all_menus();
    update_show_hide();
}
