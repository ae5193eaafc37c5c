/*
 * Connects sliders, pop-ups and buttons with the settings in g_underpaint and with the stored
 * presets. A new value goes into the settings, the photograph is prepared anew if they changed,
 * and show_underpainting_settings then writes them back to the controls. Presets pass through
 * record, which the store fills on loading and reads on saving. The enabling of controls also
 * looks after a pending preview, which is applied once the program's state no longer suits it.
 */
#include "Source/autopainting/UnderpaintingControls.h"

#include "Platform/Basics/Text.h"
#include "Source/CanvasOps/Layers/LayerWalk.h"
#include "Source/Palettes/ControlTables.h"
#include "Source/Palettes/UpdateCategories.h"
#include "Source/Program/Commands/CommandHandlers.h"
#include "Source/Program/Commands/MenuFacts.h"
#include "Source/Shell/MenuBar.h"
#include "Source/ToneEffects/EffectPresets.h"
#include "Source/autopainting/AutoPainter.h"
#include "Source/autopainting/StyleChoice.h"
#include "Source/autopainting/Underpainting.h"

#include <cmath>

namespace {

enum Category : int16_t {
    kCard = 409,
    kPending,
    kEdgeAmount = 432,
    kPreset,
    kAddPreset,
    kDeletePreset,
    kEdgeType = 442
};

// A slider from -1 to 1 about the neutral setting.
struct StyleSlider {
    const char* function;
    int16_t category;
    double UnderpaintStyle::*setting;
    double neutral = 0, reach = 1;
    Fixed value = 0;
};
// The slider's value is (setting - neutral) / reach: a contrast of 75 gives (75 - 50) / 50 = 0.5,
// or 32768. The controls keep pointers to these rows, so the array must stay where it is.
StyleSlider sliders[] = {{"UP Set Hue", 436, &UnderpaintStyle::hue},
                         {"UP Set Saturation", 437, &UnderpaintStyle::saturation},
                         {"UP Set Value", 438, &UnderpaintStyle::value},
                         {"UP Set Contrast", 439, &UnderpaintStyle::contrast, 50, 50},
                         {"UP Set Brightness", 440, &UnderpaintStyle::brightness, 50, 50},
                         {"Set Smart Blur", 408, &UnderpaintStyle::smartBlur}};
Fixed edge_amount = kFixedOne / 4;

UnderpaintStyle record; // as it goes to and from the presets
// Bound to record, which therefore has to be defined before it.
PresetStore presets('UPPS', record);
int16_t preset = 0; // in the pop-up, whose first item is none; -1: changed since

MenuRef preset_menu() {
    constexpr int16_t kPresets = 215;
    static const MenuRef menu = GetMenu(kPresets);
    return menu;
}

// Item 1, none, stays. Deleting item 2 again and again works because the later items move up.
void list_presets() {
    while (CountMenuItems(preset_menu()) > 1)
        DeleteMenuItem(preset_menu(), 2);
    for (const std::string& name : presets.Names())
        AppendMenuItemText(preset_menu(), PStr(name));
}

// Changes the settings only; callers prepare the photograph and show the result. If loading fails
// or a number isn't finite, the defaults apply and the pop-up shows none.
void use_preset(int index) {
    UnderpaintStyle& style = g_underpaint.mStyle;
    const bool sound = presets.Load(index) && std::ranges::all_of(sliders, [](const StyleSlider& s) {
                           return std::isfinite(record.*s.setting);
                       });
    if (!sound) record = {};
    // The blur in force outlasts a change of preset, since it also belongs to the style of
    // automatic painting (see release).
    record.smartBlur = style.smartBlur;
    style = record;
    preset = static_cast<int16_t>(sound ? index + 1 : 0);
}

void release(StyleSlider& slider, Fixed value) {
    // The inverse of show_underpainting_settings: 32768 for contrast gives 50 + 50 * 0.5 = 75. The
    // product is a double, so the division keeps its fraction.
    g_underpaint.mStyle.*slider.setting = slider.neutral + slider.reach * value / kFixedOne;
    if (slider.setting == &UnderpaintStyle::smartBlur)
        change_style([=](AutoPaintingStyle& style) { style.smart_blur = value; });
    if (g_underpaint.DoEffectIfStyleChanged()) preset = -1;
    show_underpainting_settings();
}

void add_preset() {
    record = g_underpaint.mStyle;
    const int saved = presets.Save();
    // A negative result means that nothing was saved, so list and choice stay. Otherwise the index
    // is one less than the pop-up's item, because none comes first.
    if (saved < 0) return;
    list_presets();
    preset = static_cast<int16_t>(saved + 1);
    show_underpainting_settings();
}

void delete_preset() {
    // The button is enabled only for items above 0, which keeps the index from falling below 0.
    if (presets.Remove(preset - 1)) preset = -1; // its settings stay
    list_presets();
    show_underpainting_settings();
}

} // namespace

void InitUnderpaintingStyles() {
    preset = 0;
    list_presets();
}

void UpdateUnderpaintingControls() {
    const canvas* doc = canvas::main_buffer;
    constexpr int16_t kOutOfReach[] = {MenuFact::SeveralLayersSelected, MenuFact::GroupSelected,
                                       MenuFact::ChannelCurrent, MenuFact::LayerMaskCurrent, MenuFact::NotPlainLayer};
    // Done first, because the last line below asks whether a preview is still pending. In the
    // states listed here it is applied by force; otherwise ApplyIfNeeded checks the target.
    // Applying can lead back into this function through Finish, but by then nothing is pending, so
    // it goes no deeper.
    if (g_underpaint.IsPending())
        g_underpaint.ApplyIfNeeded(
            in_modal_menu_state || (doc && doc->current_layer && is_locked(doc->current_layer)) ||
            std::ranges::any_of(kOutOfReach, [](int16_t fact) { return get_update_cat_value(fact) == 1; }));
    // Neither none (0) nor a changed style (-1) is a preset that could be deleted.
    enable_disable_objects_in_updt_cat(preset > 0, kDeletePreset, true);
    const bool has_photograph = AutoPainting::currently_photopainting();
    for (const StyleSlider& slider : sliders)
        enable_disable_objects_in_updt_cat(has_photograph, slider.category, true);
    enable_disable_objects_in_updt_cat(has_photograph && g_underpaint.mEdgeType != kNoEdge, kEdgeAmount, true);
    enable_disable_objects_in_updt_cat(doc, kCard, true);
    enable_disable_objects_in_updt_cat(g_underpaint.IsPending(), kPending, true);
}

// Call this after any change to the settings. It also refreshes the variables that the sliders
// point to, and ends by enabling what fits the new state.
void show_underpainting_settings() {
    for (StyleSlider& slider : sliders) {
        slider.value = RoundHalfUp((g_underpaint.mStyle.*slider.setting - slider.neutral) / slider.reach * kFixedOne);
        update_fixed_dispatcher(slider.category, slider.value, true);
    }
    update_fixed_dispatcher(kEdgeAmount, edge_amount = RoundHalfUp(g_underpaint.mEdgeAmount * kFixedOne), true);
    update_short_dispatcher(kEdgeType, g_underpaint.mEdgeType, true);
    update_void_dispatcher(kEdgeType, true); // its button among those of automatic painting
    update_void_dispatcher(UpdateCategory::AutoPaintingColor, true);
    update_short_dispatcher(kPreset, preset, true);
    UpdateUnderpaintingControls();
}

void SetUnderpaintingStyle(const std::string& name, bool update) {
    const std::vector<std::string> names = presets.Names();
    // For an unknown name the index is one past the last preset, and use_preset falls back to the
    // defaults when that can't be loaded.
    use_preset(static_cast<int>(std::ranges::find(names, name) - names.begin()));
    // Without update, the new style still differs from the applied one, so a later call of
    // DoEffectIfStyleChanged catches up.
    if (update) g_underpaint.DoEffectIfStyleChanged();
    show_underpainting_settings();
}

MenuRef edge_type_menu() {
    constexpr int16_t kEdges = 217;
    static const MenuRef menu = GetMenu(kEdges);
    return menu;
}

void choose_edge_type(int16_t type) {
    // The type is kept twice, in the style of automatic painting and in the settings that the
    // effect reads, and both must agree.
    change_style([=](AutoPaintingStyle& style) { style.edge_effect = type; });
    g_underpaint.SetEdgeEffectType(type);
    show_underpainting_settings();
}

void CMDUnderpaintingApply(const CMDParams&) { ApplyUnderpainting(); }
void CMDUnderpaintingReset(const CMDParams&) { ResetUnderpainting(); }

// Registers two entries for a slider under one name: the first ties the control to its variable,
// the second receives a new value. The callbacks hold references to the rows, which last as long
// as the program.
void add_underpainting_controls(ControlTables& t) {
    for (StyleSlider& row : sliders) {
        t.slider(
            row.function, [&row] { update_fixed_dispatcher(row.category, row.value, true); },
            [&row](slider* s) { s->value = &row.value; });
        t.fixed(row.function, [&row](Fixed value) { release(row, value); });
    }
    t.slider("Set Edge Amount", nullptr, [](slider* s) { s->value = &edge_amount; });
    t.fixed("Set Edge Amount", [](Fixed value) { g_underpaint.SetEdgeAmount(value / double{kFixedOne}); });
    t.menu("Edge Effect Type", [](popup_record* popup) { popup->menu = edge_type_menu(); });
    t.choice("Edge Effect Type", choose_edge_type);
    t.choice("UP Color Scheme", [](int16_t scheme) { g_underpaint.SelectColorScheme(scheme); });
    t.menu("Underpainting Style", [](popup_record* popup) {
        list_presets();
        popup->menu = preset_menu();
    });
    t.choice("Underpainting Style", [](int16_t item) {
        // Items count from 0 here: 0 is none and gives -1, while 1 gives the first preset, 0.
        use_preset(item - 1);
        g_underpaint.DoEffectIfStyleChanged();
        show_underpainting_settings();
    });
    t.button("UP Add Preset", add_preset);
    t.button("UP Delete Preset", delete_preset);
    t.atStart(show_underpainting_settings);
}
