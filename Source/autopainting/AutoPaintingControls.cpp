/*
 * Ties the controls of the card to the settings in the one AutoPainting object, which a run works
 * from. Sliders, check boxes and menus write into that object, partly through two tables that pair
 * a control's name with an update category and a member of RandomStrokes. The way back is
 * show_auto_painting_state, which sends the settings to the controls and enables those that apply;
 * handlers that change more than their own control end with it. The dialog for custom strokes
 * works on a copy, which reaches the settings and the current style only when it is confirmed.
 */
#include "Platform/Basics/Text.h"
#include "Source/BrushLibrary/BrushSelectors.h"
#include "Source/Palettes/ControlTables.h"
#include "Source/Palettes/UpdateCategories.h"
#include "Source/Program/Commands/CommandHandlers.h"
#include "Source/ToneEffects/EffectDialog.h"
#include "Source/autopainting/AutoPainter.h"
#include "Source/autopainting/AutoPaintingPalette.h"
#include "Source/autopainting/StyleChoice.h"
#include "Source/strokes/SavedStrokes.h"

#include <numbers>

namespace {

// Names without a number follow the one before: kStop is 414, kShape 417, kStyle 418,
// kSmartSettings 428 and kSpeed 429. The numbers 419 to 426 belong to the two tables below.
enum Category : int16_t {
    kPlay = 413,
    kStop,
    kRandom = 416,
    kShape,
    kStyle,
    kSmart = 427,
    kSmartSettings,
    kSpeed,
    kColour = 431,
    kDialogButton = 488
};

AutoPainting& painting() { return AutoPainting::instance(); }

// The member pointer lets one row serve for registering a control and for showing its value, so a
// new slider needs only a row here and its category in the enabling list of
// show_auto_painting_state.
constexpr struct {
    const char* function;
    int16_t category;
    Fixed RandomStrokes::*setting;
} kSliders[] = {{"AutoPaint Randomness", 419, &RandomStrokes::randomness},
                {"AutoPaint Pressure", 420, &RandomStrokes::pressure},
                {"AutoPaint Length", 421, &RandomStrokes::length},
                {"AutoPaint Direction", 422, &RandomStrokes::rotation},
                {"AutoPaint Size", 423, &RandomStrokes::brush_size}};
constexpr struct {
    const char* function;
    int16_t category;
    bool RandomStrokes::*setting;
} kChecks[] = {{"AutoPaint Pres Rnd", 424, &RandomStrokes::random_pressure},
               {"AutoPaint Length Rnd", 425, &RandomStrokes::random_length},
               {"AutoPaint Direction Rnd", 426, &RandomStrokes::random_rotation}};

// Visits nothing when there is no menu. The name is a local buffer with its length in front, so a
// visitor has to copy it if it is to outlive the call.
void for_saved_strokes(const std::function<void(const unsigned char* name)>& visit) {
    for (int16_t item = 1; stroke_resource_menu && item <= CountMenuItems(stroke_resource_menu); ++item) {
        Str255 name;
        GetMenuItemText(stroke_resource_menu, item, name);
        visit(name);
    }
}

// The card's own list of them, brought up to date: the one in the menu bar goes with the bar.
MenuRef saved_strokes_menu() {
    constexpr int16_t kStrokes = 216;
    static const MenuRef menu = NewMenu(kStrokes, PStr(""));
    // Emptied first, or the names would double with each call. The menu itself stays the same one,
    // so a popup that was given it earlier sees the new names.
    DeleteMenuItems(menu, 1, CountMenuItems(menu));
    for_saved_strokes([](const unsigned char* name) { AppendMenuItemText(menu, name); });
    return menu;
}

// The controls are bound to the fields of s and change them while the dialog is open, so the
// caller passes a copy that it can drop.
struct RandomStrokesDialog : LiveDialog {
    explicit RandomStrokesDialog(RandomStrokes& s) : LiveDialog(800) {
        if (!Dialog()) return;
        constexpr int16_t kEmptyMenu = 534;
        Popup& shapes = AddPopup(4, kEmptyMenu, s.shape);
        for_saved_strokes([&](const unsigned char* name) { shapes.Append(name); });
        // The popup is made with an empty menu, so it is brought up to date once the names are in.
        shapes.Modify();
        recheck_popup(&shapes, false);
        AddSlider(6, 0, 1, s.randomness, 200, percent_sign_report_proc);
        AddSlider(8, 0, 1, s.pressure, 201, percent_sign_report_proc);
        AddSlider(10, 0, 1, s.length, 202, percent_sign_report_proc);
        // The rotation is kept in radians and reported in degrees: the middle of the slider is pi,
        // or 180 degrees. Size and number of strokes below start at 0.01 and so cannot be set to
        // nothing.
        AddSlider(12, 0, 2 * std::numbers::pi, s.rotation, 203, degrees_report_proc);
        AddSlider(14, 0.01, 1, s.brush_size, 204, percent_sign_report_proc);
        AddSlider(16, 0.01, 1, s.number_of_strokes, 205, percent_sign_report_proc);
        AddCheckBox(7, s.random_pressure);
        AddCheckBox(9, s.random_length);
        AddCheckBox(11, s.random_rotation);
    }
};

void CustomStrokesDialog() {
    // Unless a photograph is the source, the dialog starts from the random strokes of the style
    // and not from what the card's sliders were last set to.
    if (!AutoPainting::currently_photopainting()) painting().random = current_auto_painting_style().random;
    if (RandomStrokes edited = painting().random; RandomStrokesDialog(edited).DoModal()) {
        painting().random = edited;
        change_style([&](AutoPaintingStyle& style) { style.random = edited; });
    }
    show_auto_painting_state();
}

void SetEnableRandomStrokes(bool on) {
    // Switching random strokes off has to pick another mode: smart strokes if the style has them,
    // otherwise copying the source.
    const int16_t mode = on                                                 ? kRandomStrokes
                         : current_auto_painting_style().smart_stroke_style ? kSmartStrokes
                                                                            : kCopySource;
    change_style([=](AutoPaintingStyle& style) { style.stroke_mode = mode; });
    use_stroke_mode(mode);
}

void SetEnableSmartStroke(bool on) {
    // The two flags are kept opposite, so switching smart strokes off means random ones. The
    // stroke mode stored in the style is left alone here, unlike in SetEnableRandomStrokes.
    painting().smart_strokes = on;
    painting().random_strokes = !on;
    show_auto_painting_state();
}

void SetEnableSmartSettings(bool on) {
    painting().smart_settings = on;
    // Switching on also moves the brush selector to the category for smart strokes, and the change
    // is announced only if that category could be selected. Since on is tested first, switching
    // off leaves the selector as it is.
    if (CBrushSelector* categories = CBrushSelector::getInstance();
        on && categories->SelectByKey("Smart Stroke Brushes"))
        categories->OnSelectionChanged();
    show_auto_painting_state();
}

} // namespace

void show_auto_painting_state() {
    const AutoPainting& p = painting();
    for (const int16_t button : {kPlay, kStop, kColour})
        update_void_dispatcher(button, true);
    update_bool_dispatcher(kRandom, p.random_strokes, true);
    update_bool_dispatcher(kSmart, p.smart_strokes, true);
    update_bool_dispatcher(kSmartSettings, p.smart_settings, true);
    update_fixed_dispatcher(kSpeed, p.speed, true);
    update_short_dispatcher(kStyle, auto_painting_style_item(), true);
    // Called for its effect, not its answer: the list is refilled before the chosen shape is sent,
    // so that the item is looked up among the strokes that exist now.
    saved_strokes_menu();
    // Shapes count from 1 and items from 0, so shape 3 is sent as 2.
    update_short_dispatcher(kShape, static_cast<int16_t>(p.random.shape - 1), true);
    for (const auto& row : kSliders)
        update_fixed_dispatcher(row.category, p.random.*row.setting, true);
    for (const auto& row : kChecks)
        update_bool_dispatcher(row.category, p.random.*row.setting, true);
    enable_disable_objects_in_updt_cat(p.smart_strokes, kSmartSettings, true);
    enable_disable_objects_in_updt_cat(p.random_strokes, kDialogButton, true);
    // These depend on smart strokes being off, not on random strokes being on. When both are off
    // they stay enabled, while the dialog button above does not.
    for (const int16_t category : {417, 419, 420, 421, 422, 423, 424, 425, 426, 430})
        enable_disable_objects_in_updt_cat(!p.smart_strokes, category, true);
}

void CMDDeleteStroke(const CMDParams&) {
    // Copied first, because the comparison after the deletion needs the item that was removed,
    // whatever becomes of the global.
    const int16_t deleted = last_checked_stroke_item;
    if (!stroke_resource_menu || deleted < 1) return;
    const int before = CountMenuItems(stroke_resource_menu);
    delete_stroke_resource(stroke_resource_menu, deleted);
    const int left = CountMenuItems(stroke_resource_menu);
    int16_t& shape = painting().random.shape;
    // A smaller count is the sign that the stroke really went. With five strokes and shape 4,
    // deleting item 2 makes the shape 3, still the same stroke. With shape 5, deleting item 5
    // makes it 4, the new last one.
    if (left < before && (shape > deleted || shape > left)) --shape; // the random strokes keep theirs
    show_auto_painting_state();
}

void add_auto_painting_controls(ControlTables& t) {
    for (const auto& row : kSliders) {
        // The slider is given this address and works on the setting directly, which holds because
        // the AutoPainting object is a single shared one.
        Fixed* value = &(painting().random.*row.setting);
        t.slider(
            row.function, [=] { update_fixed_dispatcher(row.category, *value, true); },
            [=](slider* s) { s->value = value; });
        t.fixed(row.function, [=](Fixed moved) { *value = moved; });
    }
    // The assignment inside the call stores the new state and passes it on in one go. The lambda
    // copies the row, not the loop's reference to it.
    for (const auto& row : kChecks)
        t.onOff(row.function,
                [=](bool on) { update_bool_dispatcher(row.category, painting().random.*row.setting = on, false); });
    add_auto_painting_buttons(t);
    t.slider("AP Speed", nullptr, [](slider* s) { s->value = &painting().speed; });
    t.fixed("AP Speed", [](Fixed speed) { painting().speed = speed; });
    t.button("AP Play Script", [] { painting().play(); });
    t.button("AP Stop Script", [] { painting().stop(); });
    t.button("Custom Strokes", CustomStrokesDialog);
    t.onOff("AP Enable Smart Stroke", SetEnableSmartStroke);
    t.onOff("AP Enable Smart Settings", SetEnableSmartSettings);
    t.onOff("AP Random Strokes", SetEnableRandomStrokes);
    // Refilled whenever the popup asks for its menu, so strokes saved or deleted since then are
    // accounted for.
    t.menu("AutoPaint Stroke", [](popup_record* popup) { popup->menu = saved_strokes_menu(); });
    t.choice("AutoPaint Stroke", [](int16_t item) { painting().random.shape = static_cast<int16_t>(item + 1); });
    t.menu("Auto Painting Style", [](popup_record* popup) { popup->menu = auto_painting_style_menu(); });
    t.choice("Auto Painting Style", SetAutoPaintingStyle);
    t.choice("Auto Painting Color", SetAutoPaintingColor);
    t.atStart(show_auto_painting_state);
}
