/*
 * Works palette controls, lists, score cards, brushes and layers for test scenarios, finding them
 * by name. Each verb reads its arguments from StageWords in a fixed order. MoveTo places the
 * pointer at once, while presses, releases and keys are handed to Stage::Then as steps, so a verb
 * places the pointer first and then adds its click. A name that isn't found, or a state other than
 * the expected one, ends the verb with a StageFailure.
 */
#include "Tests/Stage/PaletteVerbs.h"

#include "Platform/Basics/Rounding.h"
#include "Platform/Basics/Text.h"
#include "Source/BrushLibrary/VariantSelection.h"
#include "Source/CanvasOps/Layers/LayerWalk.h"
#include "Source/Document/Picture.h"
#include "Source/Palettes/Controls/Areas.h"
#include "Source/Palettes/Controls/Buttons.h"
#include "Source/Palettes/Controls/PopupsAndText.h"
#include "Source/Palettes/Controls/Sliders.h"
#include "Source/Palettes/Lists/ListBuddies.h"
#include "Source/Palettes/PaletteWindows.h"
#include "Source/Palettes/ScoreCardPalettes.h"
#include "Source/Palettes/SmallPictures.h"
#include "Source/Program/WindowObjects.h"
#include "Source/Scripting/Playback.h"
#include "Source/Shell/MenuBar.h"
#include "Source/brushcontrols/SizeOpacityGrain.h"

namespace {

// A hidden palette contributes an empty list here. Controls with neither a state nor a card are
// taken without asking whether they are in sight, but they too have to be clickable.
std::vector<palette_obj*> ControlsInSight() {
    std::vector<palette_obj*> controls;
    for (const palette* p : all_palettes())
        for (palette_obj* control : is_palette_visible(p) ? p->all_controls() : std::vector<palette_obj*>())
            if ((control->in_sight() || (!control->state && !control->card)) &&
                (control->flags & ControlFlag::Clickable))
                controls.push_back(control);
    return controls;
}

// Scrolls it into sight.
palette_obj& FindControl(const std::string& utf8) {
    // Control names are compared in Mac Roman, so the scenario's UTF-8 is converted first.
    const std::string name = MacRomanFromUTF8(utf8);
    for (palette_obj* control : ControlsInSight()) {
        const control_names& names = control->names();
        // Any of four names will do, and the first match wins. Score cards themselves are passed
        // over, so a card's title can't be taken for a control of the same name.
        if (control->type == ControlType::ScoreCard || (control->name != name && names.tool_tip != name &&
                                                        names.command_name != name && names.update_category != name))
            continue;
        // Scrolls no further than needed. In a palette 600 high, a control from 580 to 620 gives
        // min(580, 20), so 20 down. One whose top is at -30 gives min(-30, 0), so 30 back up. The
        // top also limits the way down, so the upper edge of a tall control stays in sight.
        if (palette* p = control->owner; control->card)
            score_card_new_scroll_offset(
                p, p->scroll_offset +
                       std::min<int>(control->hit_rect.top, std::max(0, control->hit_rect.bottom - p->height)));
        return *control;
    }
    throw StageFailure{"no control \"" + utf8 + "\" is in sight"};
}

void MoveTo(Stage& stage, WindowRef window, const Rect& local, double across = 0.5, double down = 0.5) {
    const Rect r = global_rect(window, local);
    // Fractions run from the first pixel to the last one inside: with a width of 101, 0.5 gives
    // left + 50 and 1 gives left + 100.
    stage.MovePointer(r.left + across * (RectWidthOf(r) - 1), r.top + down * (RectHeightOf(r) - 1));
}

// Searches the lists as they stand at the moment of the call. Where a press has to come first, the
// call belongs in a step of its own, as in CarryToItem.
void MoveToListed(Stage& stage, const std::string& utf8, double across) {
    for (palette_obj* control : ControlsInSight()) {
        const auto* area = dynamic_cast<quickdraw_rect_object*>(control);
        if (!area || !area->buddy) continue;
        for (const auto& [name, place] : area->buddy->NamedPlaces(area->hit_rect))
            if (name == MacRomanFromUTF8(utf8)) return MoveTo(stage, area->window(), place, across);
    }
    throw StageFailure{"no list in sight has \"" + utf8 + '"'};
}

void Click(Stage& stage, bool twice = false) {
    stage.Then([](Stage& now) { now.PressButton(true); }, 0.5); // too late to be a second click
    stage.Then([](Stage& now) { now.PressButton(false); });
    if (!twice) return;
    // The short pauses keep the second click close enough to the first to count as a double click.
    stage.Then([](Stage& now) { now.PressButton(true); }, 0.02);
    stage.Then([](Stage& now) { now.PressButton(false); }, 0.02);
}

// The button goes down where the pointer already is, on the item to be carried. The name is read
// now, while the words are at hand, but its place is looked up only after the press.
void CarryToItem(Stage& stage, StageWords& words) {
    stage.Then([](Stage& now) { now.PressButton(true); }, 1.0);
    stage.Then([name = words.Text()](Stage& now) { MoveToListed(now, name, 0.6); });
    stage.Then([](Stage& now) { now.PressButton(false); });
}

void ChooseAlternate(Stage& stage, const rect_rb_icon_object& icon) {
    const int width = RectWidthOf(icon.hit_rect) - 1;
    // The alternates lie in a row, one width apart, starting at the icon's own place. With a
    // rectangle 25 wide the step is 24, so the icon whose id is first_id + 2 is found 48 to the
    // right.
    const Rect there = offset_rect(icon.hit_rect, (icon.id - icon.alternates->first_id) * width, 0);
    stage.Then([](Stage& now) { now.PressButton(true); });
    stage.Then([window = icon.window(), there](Stage& now) { MoveTo(now, window, there, 0.2); }, 1.0);
    stage.Then([](Stage& now) { now.PressButton(false); });
}

// Expects the pointer to be on the control already, since the click that opens the menu goes
// wherever it is. The menu and title are copied into the last step, which doesn't depend on the
// caller's variables.
void ChooseInPopUp(Stage& stage, MenuRef menu, const std::string& title) {
    Click(stage);
    stage.Then([](Stage& now) { now.PressKey("\x01", 0x73); }); // Home
    stage.Then([=](Stage& now) { ChooseInOpenMenu(now, menu, title); });
}

std::string ShownText(palette_obj& control) {
    // Cleared first, so that a control that writes nothing reads as an empty Pascal string.
    Str255 text = {};
    control.GetString(text);
    // The special kinds come before the general question about a bool: a slider answers with its
    // value text, an icon or radio button with its selection.
    if (const auto* bar = dynamic_cast<slider_object*>(&control)) return UTF8FromMacRoman(bar->ValueText(true));
    if (const auto* icon = dynamic_cast<rect_rb_icon_object*>(&control)) return icon->selected ? "on" : "off";
    if (const auto* radio = dynamic_cast<radio_btn_object*>(&control)) return radio->selected ? "on" : "off";
    return !control.HasBool() ? UTF8FromPascal(text) : control.GetBool() ? "on" : "off";
}

void Expect(palette_obj& control, std::string wanted) {
    // Numbers stand here with a point, and on the screen with the user's own sign.
    if (wanted.find_first_not_of("-0123456789.") == wanted.npos) std::ranges::replace(wanted, '.', DecimalSeparator());
    // These two words ask about the control's ability to be used, not its text, so a control whose
    // text is "enabled" can't be checked for that text.
    const bool ability = wanted == "enabled" || wanted == "disabled";
    const std::string shown = !ability ? ShownText(control) : control.IsEnabled() ? "enabled" : "disabled";
    if (shown != wanted) throw StageFailure{"it is \"" + shown + '"'};
}

} // namespace

void WorkControl(Stage& stage, StageWords& words) {
    palette_obj& control = FindControl(words.Text());
    // A question is answered before the pointer moves, so asking doesn't disturb what is under it.
    if (words.Take("is")) return Expect(control, words.Text());
    MoveTo(stage, control.window(), control.hit_rect);
    if (words.Take("type")) {
        // A slider takes typed numbers in its readout, so the click has to land there and not on
        // the bar.
        if (control.type == ControlType::Slider) MoveTo(stage, control.window(), control.readout_rect);
        Click(stage);
        for (const char letter : words.Text())
            stage.Then([letter](Stage& now) { now.PressKey(std::string(1, letter), 0); });
        // Return ends the entry after the last letter.
        return stage.Then([](Stage& now) { now.PressKey("\r", 0x24); });
    }
    if (words.Take("choose")) {
        const auto* popup = dynamic_cast<popup_object*>(&control);
        const auto* button = dynamic_cast<rect_picture_menu_object*>(&control);
        if (!popup && !button) throw StageFailure{"it has no menu"};
        // One of the two casts has succeeded here, so the menu comes from whichever isn't null.
        return ChooseInPopUp(stage, popup ? popup->record.menu : button->record.menu, words.Text());
    }
    if (words.Take("at")) {
        // Read in a statement of its own, because the order in which arguments of a call are
        // evaluated isn't fixed, and the first number must be the one across.
        const double across = words.Number();
        MoveTo(stage, control.window(), control.hit_rect, across, words.NextIsNumber() ? words.Number() : 0.5);
    }
    // An icon that isn't showing lies behind one of its alternates and has to be chosen from the
    // row that a long press opens.
    if (const auto* icon = dynamic_cast<rect_rb_icon_object*>(&control); icon && !icon->shows())
        return ChooseAlternate(stage, *icon);
    Click(stage, words.Take("twice"));
}

void PickItem(Stage& stage, StageWords& words) {
    if (words.Take("onto")) return CarryToItem(stage, words);
    // Null when the selector is of another type; the code below then goes straight to the lists in
    // the palettes.
    auto* list = dynamic_cast<CDropDownListControl*>(GetSelectorWindowObject()->selector);
    if (words.Take("menu")) {
        if (!list || !list->IsListShown()) throw StageFailure{"no drop-down list is open"};
        MoveTo(stage, GetSelectorWindow(), list->MenuButton());
        return ChooseInPopUp(stage, list->GetSelectorMenu(), words.Text());
    }
    const std::string utf8 = words.Text(), name = MacRomanFromUTF8(utf8);
    // An open drop-down list has precedence over the palettes. RevealCell supplies the place to
    // click, so a row further down can be reached too.
    for (int i = 0; list && list->IsListShown() && i < list->GetCellCount(); ++i)
        if (list->GetShownName(i) == name) return MoveTo(stage, GetSelectorWindow(), list->RevealCell(i)), Click(stage);
    // Without a number the pointer goes a little right of the middle, at 0.6 of the item's width.
    MoveToListed(stage, utf8, words.Take("at") ? words.Number() : 0.6);
    if (!words.Take("right")) return Click(stage, words.Take("twice"));
    stage.Then([](Stage& now) { now.PressButton(true, 2); });
    stage.Then([](Stage& now) { now.PressButton(false, 2); });
}

void ShowCard(Stage& stage, StageWords& words) {
    const std::string title = words.Text();
    for (const palette* p : all_palettes())
        for (score_card_object* card : score_cards(p)) {
            if (card->name != MacRomanFromUTF8(title)) continue;
            if (words.Take("is")) {
                // Being hidden is asked first: a hidden card is reported as hidden even if it is
                // closed as well.
                const std::string now = !is_score_card_shown(card->card_number) ? "hidden"
                                        : card->closed                          ? "closed"
                                                                                : "open";
                if (now != words.Text()) throw StageFailure{"it is " + now};
                return;
            }
            if (words.Take("close")) return card->close(true);
            // The card is shown before its menu is used, since the click needs the menu button on
            // the screen.
            ShowHideScoreCard(card, true, true);
            if (!words.Take("menu")) return;
            MoveTo(stage, card->window(), card->menu_button());
            return ChooseInPopUp(stage, card->menu, words.Text());
        }
    throw StageFailure{"there is no card \"" + title + '"'};
}

void TakeBrush(Stage&, StageWords& words) {
    const std::string category = words.Text(), variant = words.Text();
    // The variant is looked for only after its category has been taken, as it is chosen within
    // that category.
    if (!select_category(category, false) || !select_variant(category, variant, false))
        throw StageFailure{"no brush " + category + ", " + variant};
    if (words.AtEnd()) return;
    // The size is turned into fixed point: 12.5 becomes 12.5 times kFixedOne, rounded. The release
    // then follows, as at the end of a drag on the slider.
    set_max_radius(RoundHalfAway(words.Number() * kFixedOne), false);
    brush_size_released();
}

void ChooseLayers(Stage&, StageWords& words) {
    const auto chosen = [] {
        canvas* doc = canvas::main_buffer;
        return doc ? std::pair(doc->current_layer, selected_layers(doc)) : throw StageFailure{"no picture is open"};
    };
    const bool expected = words.Take("are");
    // Taken even when nothing is expected, since this also stops the verb when no picture is open.
    // With "are", the named layers are chosen anew, and the choice must come out the same as
    // before.
    const auto before = chosen();
    if (!set_float_path(PStr(words.Text()))) throw StageFailure{"no such layers"};
    menu_update();
    if (expected && chosen() != before) throw StageFailure{"others are chosen"};
}
