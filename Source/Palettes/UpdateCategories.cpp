/*
 * Keeps a list of controls for each update category and passes changes on to them. The dispatchers
 * go through Push, which as a rule refreshes the buttons of the custom palettes before ForEach
 * tells the controls; enabling, hiding and titling use ForEach alone. Controls come and go through
 * update_table_manager. The table holds bare pointers, so remove_from_update_table must strike a
 * control out before it is destroyed.
 */
#include "Source/Palettes/UpdateCategories.h"

#include "Platform/Basics/Rounding.h"
#include "Platform/Basics/Text.h"
#include "Source/ContentLibraries/CloneSettings.h"
#include "Source/DocumentView/Tools/Tool.h"
#include "Source/Palettes/ControlNames.h"
#include "Source/Palettes/Controls/Areas.h"
#include "Source/Palettes/Controls/Buttons.h"
#include "Source/Palettes/Controls/PopupsAndText.h"
#include "Source/Palettes/Controls/Sliders.h"
#include "Source/Palettes/InfoPalette.h"
#include "Source/Palettes/ScoreCardPalettes.h"
#include "Source/Program/Commands/CommandTable.h"
#include "Source/Program/Preferences.h"

using namespace UpdateCategory;

// While this is true update_custom_palettes returns at once, but the controls in the categories
// are still told.
bool stop_update = false;

namespace {

using Slots = std::vector<palette_obj*>;

// Never destroyed: controls leave it as late as the program ends.
std::array<Slots, kUpdateCategories>& update_table() {
    // Only the reference is static, so no destructor empties the lists at exit.
    static auto& table = *new std::array<Slots, kUpdateCategories>;
    return table;
}

// A control that is told may add controls to the category, or remove them.
template <class Action>
void ForEach(int16_t category, Action action) {
    // The list is fetched again at each step because an addition may move its storage: an index
    // survives that, an iterator would not. A control added behind the current slot is told in the
    // same pass.
    for (size_t slot = 0; slot < update_slots(category).size(); ++slot)
        if (palette_obj* control = update_slots(category)[slot]) action(*control);
}

template <class Action>
void Push(int16_t category, Action action) {
    if (category != InfoPosition && category != AlignToPath) update_custom_palettes();
    ForEach(category, action);
}

template <class Control>
Control* First(int16_t category, int16_t type) {
    // The type field is all that vouches for the cast, so a caller must pair Control with the
    // matching ControlType.
    for (palette_obj* control : update_slots(category))
        if (control && control->type == type) return static_cast<Control*>(control);
    return nullptr;
}

void EnableAll(std::initializer_list<int16_t> categories, bool enable, bool redraw) {
    for (const int16_t category : categories)
        enable_disable_objects_in_updt_cat(enable, category, redraw);
}

void ShowRect(std::initializer_list<int16_t> tools, const Rect& rect, bool redraw) {
    // With another tool in hand the rectangle is dropped, not kept for later.
    if (std::ranges::find(tools, Tessary::Umbrane::Tools::CToolSelector::CurrentTool()) == tools.end()) return;
    InfoPal_SetSelRect(rect);
    InfoPal_ShowPlaces(redraw);
}

} // namespace

// --- The table

const Slots& update_slots(int16_t category) {
    // A category out of range yields a shared empty list, so the loops over it need no test of
    // their own.
    static const Slots none;
    return category >= 0 && category < kUpdateCategories ? update_table()[static_cast<size_t>(category)] : none;
}

// Adding looks for a null to fill, removing for the control itself. A full list doubles, from 0 to
// 1, 2, 4 and so on: a fifth control finds slot 4 past the end, the list grows to 8 and slots 5 to
// 7 stay null for later ones. Removing a control that isn't there changes nothing. One added twice
// has two slots, and each removal frees one.
void update_table_manager(bool add, int16_t category, palette_obj* control) {
    if (category < 0 || category >= kUpdateCategories) return;
    Slots& slots = update_table()[static_cast<size_t>(category)];
    const auto slot = static_cast<size_t>(std::ranges::find(slots, add ? nullptr : control) - slots.begin());
    if (add && slot == slots.size()) slots.resize(std::max<size_t>(1, 2 * slot));
    if (slot < slots.size()) slots[slot] = add ? control : nullptr;
}

void update_table_manager(bool add, std::string_view name, palette_obj* control) {
    update_table_manager(add, NameToCategory(name), control);
}

// Clears repeated entries too. The slots are emptied and not erased, since erasing would shift the
// rest and make a running ForEach skip a control.
void remove_from_update_table(const palette_obj* control) {
    for (Slots& slots : update_table())
        std::ranges::replace(slots, control, nullptr);
}

slider_object* get_slider_object(int16_t category) { return First<slider_object>(category, ControlType::Slider); }
popup_object* get_popup_object(int16_t category) { return First<popup_object>(category, ControlType::Popup); }
quickdraw_rect_object* get_qdraw_rect_object(int16_t category) {
    return First<quickdraw_rect_object>(category, ControlType::DrawingArea);
}
check_box_object* get_checkbox_object(int16_t category) {
    return First<check_box_object>(category, ControlType::CheckBox);
}

// --- Values

void update_void_dispatcher(int16_t category, bool redraw) {
    Push(category, [=](palette_obj& control) { control.Update(redraw); });
}
void update_bool_dispatcher(int16_t category, bool value, bool redraw) {
    Push(category, [=](palette_obj& control) { control.SetBool(value, redraw); });
}
void update_short_dispatcher(int16_t category, int16_t value, bool redraw) {
    Push(category, [=](palette_obj& control) { control.SetShort(value, redraw); });
}
void update_fixed_dispatcher(int16_t category, Fixed value, bool redraw) {
    Push(category, [=](palette_obj& control) { control.SetFixed(value, redraw); });
}
void update_text_dispatcher(int16_t category, const unsigned char* text, bool redraw) {
    Push(category, [=](palette_obj& control) { control.SetString(text, redraw); });
}
void update_pixel_dispatcher(int16_t category, uint32_t rgb, bool redraw) {
    Push(category, [=](palette_obj& control) { control.SetPixel(rgb, redraw); });
}

void update_custom_palettes() {
    if (stop_update) return;
    for (int16_t number = kFirstCustomCard; number < CScoreCardMgr::GetCount(); ++number) {
        const score_card_object* card = CScoreCardMgr::GetAt(number);
        if (!card || !card->Visible() || card->closed) continue;
        for (palette_obj* control : card->controls.Items())
            if (auto* button = dynamic_cast<push_btn_object*>(control)) {
                const CommandLook look = look_of_command(button->names().command_name);
                button->Enable(look.enabled, false);
                button->show_on(look.checked);
                // An empty text leaves the button's label as it is.
                if (!look.text.empty()) set_object_label(button, PStr(look.text));
            }
    }
}

// --- Whole categories

void enable_disable_objects_in_updt_cat(bool enable, int16_t category, bool redraw) {
    ForEach(category, [=](palette_obj& control) { control.Enable(enable, redraw); });
}

// Hidden controls are moved far to the right: one with its left at 120 goes to 10120 and later
// comes back to 120. The test uses half that distance, so a control that started somewhat left of
// zero, say at -30, still counts as away at 9970.
constexpr int kAway = 10000;
bool is_put_away(const palette_obj& control) { return control.draw_rect.left >= kAway / 2; }

void show_hide_objects_in_updt_cat(bool show, int16_t category, bool redraw) {
    ForEach(category, [=](palette_obj& control) {
        // Goes on only to show what is away or to hide what is not. A repeated call thus does
        // nothing, and the shifts can't add up.
        if (show != is_put_away(control)) return;
        // This comes before the move, while draw_rect still tells the place that the control
        // leaves or comes from.
        control.Refresh(control.draw_rect, false);
        control.translate(show ? -kAway : kAway, 0);
        control.Update(redraw);
    });
}

void set_slider_title_in_updt_cat(int16_t category, const unsigned char* title) {
    ForEach(category, [=](palette_obj& control) {
        if (control.type == ControlType::Slider) set_object_label(&control, title);
    });
}

void set_slider_tt_in_updt_cat(int16_t category, const unsigned char* tip) {
    ForEach(category, [=](palette_obj& control) {
        // The test of the type makes the cast valid, as other kinds of controls may share the
        // category.
        if (control.type == ControlType::Slider) static_cast<slider_object&>(control).tool_tip = TextOf(tip);
    });
}

void enable_disable_clone_controls(bool enable, bool redraw) {
    EnableAll({CloneLocationText, CloneLocationRandomness, CloneHowOftenRandomness, CloneSourceRandom, CloneType,
               CloneObeysSelection, CloneCopiesSelection},
              enable, redraw);
    // Tiling depends on clone_max as well: with 3 it is disabled even while the others are
    // enabled.
    enable_disable_objects_in_updt_cat(enable && clone_max == 4, CloneTiling, redraw);
}

void update_selection_rect_info(Rect rect, bool redraw) {
    using namespace ToolNumber;
    ShowRect({RectSelection, OvalSelection, Crop, PathAdjuster}, rect, redraw);
}

void update_floater_rect_info(Rect rect, bool redraw) {
    using namespace ToolNumber;
    ShowRect({LayerAdjuster, RectShape, OvalShape}, rect, redraw);
}

void UpdateTracingOpacity() {
    // An opacity of 1 gives item 0 and 0.5 gives item 5. An opacity of 0 would give 10, which is
    // cut to 9.
    const int choice = std::min(RoundHalfUp(10 - 10 * prefs.tracing_paper_opacity), 9); // the faintest in the menu
    update_short_dispatcher(CSTracingPaperOpacityUpdate, choice, false);
}
