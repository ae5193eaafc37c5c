/*
 * Joins the controls of the text panel to the text in hand, and keeps the settings with which the
 * next text begins. A control's handler passes an edit to change(), which applies it to settings()
 * and then either to the text, with undo, redrawing and script recording, or to chosen_for_next.
 * show_settings() sends the result back to the controls. update_text_state() switches between
 * these two cases when another layer becomes active, with own_next holding the painter's settings
 * meanwhile if need be. text_settings_for_shadow decides whether the shared controls mean the
 * letters or their shadow.
 */
#include "Platform/Basics/Resources.h"
#include "Platform/Basics/Text.h"
#include "Platform/Menus/Menus.h"
#include "Source/CanvasOps/Layers/BlendMenu.h"
#include "Source/CanvasOps/Layers/LayerHints.h"
#include "Source/CanvasOps/Layers/LayerWalk.h"
#include "Source/Colour/ColourState.h"
#include "Source/Core/FilledText.h"
#include "Source/Core/ResourceHelpers.h"
#include "Source/Dialogs/Alerts.h"
#include "Source/Dialogs/DialogPopups.h"
#include "Source/Dialogs/DialogSliders.h"
#include "Source/Dialogs/Hints.h"
#include "Source/Document/LayerTree.h"
#include "Source/Document/Masks/LayerMasks.h"
#include "Source/Document/Picture.h"
#include "Source/Document/Undo/UndoPool.h"
#include "Source/Framework/DataSource.h"
#include "Source/Palettes/ControlTables.h"
#include "Source/Palettes/Lists/Selectors.h"
#include "Source/Palettes/UpdateCategories.h"
#include "Source/Program/SettingsRecords.h"
#include "Source/Scripting/Playback.h"
#include "Source/Shapes/ShapePanel.h"
#include "Source/Shell/EventLoop.h"
#include "Source/Text/Outline/OutlineFont.h"
#include "Source/Text/TextLayer.h"
#include "Source/Text/TextMask.h"
#include "Source/Text/TextPanel.h"
#include "Source/Text/TextPlacement.h"
#include "Source/Text/TextTokens.h"
#include "Source/Text/TextTool.h"
#include "Source/Text/TextUndo.h"

#include <limits>
#include <numbers>
#include <utility>

namespace {

constexpr int16_t kDefaultFontList = 3004, kDefaultFont = 2, kSymbolFonts = 3006;

constexpr int16_t kShadowColourIsInList = 282, kShadowNeedsText = 283;

// Read by part(), and so by the opacity, blur and method controls, which serve letters and shadow
// alike.
bool text_settings_for_shadow = false;
bool in_drag = false; // its step of undo has been made

// As far as a text keeps it.
std::string font_name(const CFont& font) {
    Str255 name;
    font.fFont->GetName().ToPPtr(name);
    // One byte is left for the closing null. As font_names() holds the same shortened names, the
    // name kept by a text can be compared with them directly.
    return std::string(TextOf(name).substr(0, sizeof text_parameters::font - 1));
}

// In the order of the menu.
const std::vector<std::string>& font_names() {
    using namespace Tessary::Umbrane::Framework;
    // Filled once, at the first call. A name's index here is also the font's place in
    // the_font_list() and, counted from 0, in the menu; shown_font and translate_font_name depend
    // on that.
    static const DataSource<std::vector<std::string>> names(DataSourceNames::kTextFontDataSource, [] {
        std::vector<std::string> all;
        for (const CFont& font : the_font_list().fFonts)
            all.push_back(font_name(font));
        return all;
    }());
    return names.getValue();
}

bool valid_default_font(std::string_view name) {
    Str255 symbols;
    // The list of symbol fonts has no count: GetIndString gives an empty string behind the last
    // one, and that ends the loop.
    for (int16_t i = 1; GetIndString(symbols, kSymbolFonts, i), symbols[0] > 0; ++i)
        if (name == TextOf(symbols)) return false;
    return true;
}

// In the user's settings: the font's name, and the size behind it; the alignment in a record of its own.
constexpr ResType kNextText = 'TXNX';
constexpr int16_t kAlignmentRecord = 1;
constexpr size_t kSizePlace = sizeof text_parameters::font,
                 kNextTextSize = kSizePlace + sizeof text_parameters::point_size;

// Whatever is missing, out of range or not installed any more leaves the value that came in.
text_parameters as_last_time(text_parameters next) {
    const std::vector<uint8_t> alignment = LoadRecord(kNextText, kAlignmentRecord, 1);
    // The alignment is taken before the other record is looked at, so it counts even if that one
    // is missing.
    if (!alignment.empty() && alignment[0] <= kJustifyRight) next.justification = alignment[0];
    const std::vector<uint8_t> record = LoadRecord(kNextText, 0, kNextTextSize);
    if (record.empty()) return next;
    const FieldReader field{record.data()};
    std::string font;
    field(0, font, kSizePlace);
    float size = 0;
    field(kSizePlace, size);
    if (std::ranges::count(font_names(), font)) next.set_font(font);
    // A size that isn't a number fails both comparisons and is left out as well.
    if (size >= 4 && size <= 2000) next.point_size = size;
    return next;
}

text_parameters default_settings() {
    Str255 wanted;
    GetIndString(wanted, kDefaultFontList, kDefaultFont);
    auto font = std::ranges::find(font_names(), TextOf(wanted));
    // Without the wanted font the first that isn't a symbol font will do, so that a new text can
    // be read. If there is none, the parameters keep the name they are made with.
    if (font == font_names().end()) font = std::ranges::find_if(font_names(), valid_default_font);
    text_parameters first;
    if (font != font_names().end()) first.set_font(*font);
    return first;
}

text_parameters& settings() {
    // Made at the first call, as it needs the font list, the resources and the user's records.
    static text_parameters shown = as_last_time(default_settings());
    return shown;
}

// What was chosen while no text was: the next one begins with it.
text_parameters chosen_for_next;
// The painter's own, while a text is in hand that a script has made: the next one doesn't follow that.
std::optional<text_parameters> own_next;

TStandardProperties& part(text_parameters& p) { return text_settings_for_shadow ? p.shadow : p.body; }

// setting gives a reference, so one function serves both to show a value and to change it. It
// calls part() each time, and so follows the switch between letters and shadow without a second
// row.
struct TextSlider {
    const char* function;
    int16_t category;
    float& (*setting)(text_parameters&);
    // The slider control is given the address of this field, so the entry has to stay in place as
    // long as the panel does.
    Fixed value = 0;
};
TextSlider sliders[] = {
    {"Set Text Point Size", UpdateCategory::TextPointSize, [](auto& p) -> float& { return p.point_size; }},
    {"Set Text Tracking", UpdateCategory::TextTracking, [](auto& p) -> float& { return p.tracking; }},
    {"Set Text Leading", UpdateCategory::TextLeading, [](auto& p) -> float& { return p.leading; }},
    {"Set Text Opacity", UpdateCategory::TextOpacity, [](auto& p) -> float& { return part(p).opacity; }},
    {"Set Text Blur", UpdateCategory::TextBlur, [](auto& p) -> float& { return part(p).blur; }},
    {"Set Text Blur Direction", UpdateCategory::TextBlurDirection, [](auto& p) -> float& { return part(p).direction; }},
    {"Set Text Curve Centering", UpdateCategory::TextCurveCentering, [](auto& p) -> float& { return p.text_offset; }}};

void show_angle(float radians) {
    constexpr int16_t kAngle = 373;
    // The remainder keeps its sign, hence the 360 added below: -0.5 radians are -29 degrees, shown
    // as 331. Rounding comes first, so 359.7 gives 0 and not 360.
    const int degrees = static_cast<int>(std::lround(radians * 180 / std::numbers::pi)) % 360;
    const std::string text =
        filled_text(IndexedString(kTextList, kAngle), {std::to_string(degrees < 0 ? degrees + 360 : degrees)});
    update_text_dispatcher(UpdateCategory::TextAngleIndicator, PStr(text), true);
}

// Some faces have only a technical name in full, such as "Serif-BoldItalic", beside those of family and style.
std::string font_title(const CFont& font) {
    const TQzFont& face = *font.fFont;
    const std::string name = font_name(font);
    const bool technical = name.find('-') != name.npos && name.find(' ') == name.npos && face.GetStyleName().Length();
    return technical ? std::string(face.GetDisplayName().StrGet()) + ' ' + face.GetStyleName().StrGet() : name;
}

MenuRef font_menu() {
    constexpr int16_t kFontMenu = 1033;
    static const MenuRef menu = [] {
        const MenuRef made = NewMenu(kFontMenu, PStr("AbbrevFonts"));
        for (const CFont& font : the_font_list().fFonts) {
            const int16_t item = AppendMenuItemText(made, PStr(font_title(font)));
            // The name of a symbol font would be unreadable in its own signs, so it stays in the
            // face of the menu.
            if (valid_default_font(font_name(font))) SetMenuItemFace(made, item, font.fFont->GetID());
        }
        return made;
    }();
    return menu;
}

// Its place in the menu. One that isn't installed has the last, and says so, as long as it is shown.
ptrdiff_t shown_font(std::string_view name) {
    constexpr int16_t kMissing = 803;
    const ptrdiff_t place = std::ranges::find(font_names(), name) - font_names().begin();
    const auto last = static_cast<int16_t>(font_names().size() + 1);
    if (CountMenuItems(font_menu()) == last) DeleteMenuItem(font_menu(), last);
    // For an unknown name find gives the number of fonts, which is also the row of the item
    // appended here; the returned place fits both cases.
    if (place == std::ssize(font_names()) && !name.empty())
        AppendMenuItemText(font_menu(), PStr(std::string(name) + message_text(kMissing)));
    return place;
}

void show_settings() {
    constexpr int16_t kNextText = 374, kThisText = 375;
    const std::string whose = IndexedString(kTextList, text_in_hand() ? kThisText : kNextText);
    update_text_dispatcher(UpdateCategory::TextInHand, PStr(whose), false);
    text_parameters& p = settings();
    // Fills the value to which the slider points before telling the dispatcher.
    for (TextSlider& s : sliders)
        update_fixed_dispatcher(s.category, s.value = DoubleToFixed(s.setting(p)), false);
    // Some menus run against the numbers: right alignment and the inside shadow are row 0.
    // Subtracting turns a row into a value and back alike, so the handlers use the same formulas.
    const std::pair<int16_t, ptrdiff_t> choices[] = {
        {UpdateCategory::TextFont, shown_font(p.font)},
        {UpdateCategory::TextAlign, kJustifyRight - p.justification},
        {UpdateCategory::TextCompositeMethod, row_of_blend_method(part(p).method)},
        {UpdateCategory::TextCurveStyle, p.curve_mode},
        {UpdateCategory::TextSettingsFor, !text_settings_for_shadow},
        {UpdateCategory::TextShadowState, kInsideShadow - p.shadow_method}};
    for (const auto& [category, choice] : choices)
        update_short_dispatcher(category, static_cast<int16_t>(choice), false);
    const bool directional = part(p).blur_method != kDefocusBlur;
    update_bool_dispatcher(UpdateCategory::TextDirectionalBlur, directional, false);
    enable_disable_objects_in_updt_cat(directional, UpdateCategory::TextBlurDirection, false);
    enable_disable_objects_in_updt_cat(p.curve_mode != kNoCurve, UpdateCategory::TextCurveCentering, false);
    update_void_dispatcher(UpdateCategory::PBTextColorSelector, false);
    show_angle(p.angle);
}

// An edit reaches one text alone, even when several are selected.
void hint_at_unchanged_texts(canvas& doc) {
    constexpr int16_t kOneHasChanged = 287;
    int chosen = 0;
    CruiserIterator items(&doc.children, false, true);
    while (cruiser* item = items.next_item())
        chosen += item->selected && dynamic_cast<text_cruiser*>(item);
    if (chosen > 1) show_hint(kOneHasChanged);
}

// With a group the text tool is set for new texts.
void hint_at_new_texts(const canvas* doc) {
    constexpr int16_t kForNewTexts = 328, kForNextText = 369;
    if (is_left_text(active_text_layer())) return show_hint_once(kForNextText);
    auto* group = doc ? dynamic_cast<cruiser_group*>(doc->current_layer) : nullptr;
    if (!group || !group->selected || Tessary::Umbrane::Tools::CToolSelector::CurrentTool() != ToolNumber::Text) return;
    CruiserIterator items(&group->children, false, true);
    while (const cruiser* item = items.next_item())
        if (item->kind == CruiserKind::Text) return show_hint_once(kForNewTexts);
}

// For letters that are new on their curve, or of another size. In the same step of undo, but a script takes two. It
// also gets a new curve that fits already, and so can draw it larger.
void fit_curve(text_cruiser* item, const text_stand& before) {
    const bool was_straight = before.parameters.curve_mode == kNoCurve;
    const bool is_new = was_straight && item->text->Parameters().curve_mode != kNoCurve;
    const auto fitting =
        item->text->FittingCurve(was_straight ? std::numeric_limits<float>::infinity() : before.line_length);
    if (!fitting && !is_new) return;
    // The fitting belongs to the step that the edit has just made, which now stands for two
    // commands.
    if (undo_stack_entry* step = newest_undo_step(canvas::main_buffer)) step->commands = 2;
    if (fitting) {
        add_undo_text_curve_parameters(item);
        // The text's stand is noted between the edit and the fitting: change() has already taken
        // the mask as far as this, and take_mask_along needs just the rest of the way.
        const text_stand on_old_curve(*item);
        // A copy, since the redraw must also cover the area that the text leaves.
        const Rect bounds = item->bounds;
        item->text->TakeFittingCurve(*fitting);
        item->text->RedrawChange(bounds, false);
        take_mask_along(*item, on_old_curve);
    }
    // Reached without a fitting too, when the curve is new.
    rec_text_curve_change(item);
}

// To the active text, or else to the panel alone.
void change(const std::function<void(text_parameters&)>& edit, bool dragging = false) {
    text_cruiser* item = text_in_hand();
    // Gives the state before this call and sets the new one. The call that ends a drag therefore
    // still sees true and makes no second step.
    const bool was_in_drag = std::exchange(in_drag, dragging && item);
    // Kept between calls, as the mask and the curve are compared with the text before the first
    // movement.
    static std::optional<text_stand> first; // before the drag
    // The edit starts from what the text has now, which may differ from what the panel last
    // showed.
    if (item) settings() = item->text->Parameters();
    if (item && is_locked(item)) show_hint(LayerHint::Locked);
    // The edit is refused, but the controls have already moved, so they are set back to the text's
    // values.
    if (item && (is_locked(item) || in_moveable_modal)) return show_settings(); // a dialog relies on it
    edit(settings());
    if (item) {
        // Once the painter edits the text by hand, the next one may follow it after all.
        own_next.reset();
        if (!was_in_drag) remember_text_parameters(item), first.emplace(*item);
        // Copied before SetParameters, because the old area has to be drawn again as well.
        const Rect before = item->bounds;
        item->text->SetParameters(settings());
        item->text->RedrawChange(before, dragging);
        if (!dragging) take_mask_along(*item, *first), rec_text_parameter_change(item), fit_curve(item, *first);
    } else {
        // The same edit runs a second time, on other parameters, so an edit must not count on
        // being called once.
        edit(chosen_for_next);
    }
    if (dragging) return;
    show_settings();
    if (item)
        hint_at_unchanged_texts(*canvas::main_buffer);
    else
        hint_at_new_texts(canvas::main_buffer);
}

// A text that is centred stays in its place on the way to a curve and back.
void set_curve_style(int16_t choice) {
    constexpr int16_t kBendByItsEnds = 314;
    // Asked before change(), which puts the new style into settings().
    const bool new_curve = text_in_hand() && settings().curve_mode == kNoCurve && choice != kNoCurve;
    change([choice](text_parameters& p) {
        const int was_curved = p.curve_mode != kNoCurve, is_curved = choice != kNoCurve;
        // The factor is -1 on the way to a curve, 1 on the way back and 0 from one curve to
        // another. The centre thus moves by the stretch to the anchor on the curve and returns by
        // the same.
        if (const text_cruiser* item = text_in_hand())
            p.centre += item->text->GetCurve().WayTo(p.text_offset) * static_cast<float>(was_curved - is_curved);
        p.curve_mode = choice;
    });
    if (new_curve) show_hint(kBendByItsEnds);
}

void add_slider_rows(ControlTables& t, TextSlider& s) {
    const auto set = [&s](Fixed value, bool dragging) {
        // A Fixed has 16 bits of fraction, so 98304 becomes 1.5.
        change([&](text_parameters& p) { s.setting(p) = static_cast<float>(value) / kFixedOne; }, dragging);
    };
    // The slider reports each movement as dragging; the row of the same name below takes the final
    // value and so closes the drag.
    t.slider(
        s.function, [&s, set] { set(s.value, true); },
        [&s](slider* control) {
            constexpr Fixed kLargestDragged = 300 * kFixedOne; // larger sizes are typed
            control->value = &s.value;
            if (s.category == UpdateCategory::TextPointSize) control->maximum = kLargestDragged;
        });
    t.fixed(s.function, [set](Fixed value) { set(value, false); });
}

void add_choice_row(ControlTables& t, const char* function, void (*edit)(text_parameters&, int16_t choice)) {
    t.choice(function, [edit](int16_t choice) { change([&](text_parameters& p) { edit(p, choice); }); });
}

// The controls go to a new shadow, and leave one that goes.
void set_text_shadow_state(text_parameters& p, int16_t choice) {
    // The exchange gives the method before the edit. Going from one kind of shadow to another is
    // neither a gain nor a loss, and leaves the controls where they are.
    const bool had_none = std::exchange(p.shadow_method, kInsideShadow - choice) == kNoShadow;
    if (had_none || p.shadow_method == kNoShadow) text_settings_for_shadow = p.shadow_method != kNoShadow;
}

// What is copied back here stays as it was; font, size, spacing, alignment and curve return to the
// defaults. The shadow's method isn't copied, while its colour, blur and offset are, and so are
// there when it is chosen again.
void reset_text_tool(text_parameters& p) {
    text_parameters first = default_settings();
    first.centre = p.centre;
    first.ratio = p.ratio, first.angle = p.angle, first.slant = p.slant;
    first.body.colour = p.body.colour;
    first.body.blur_method = p.body.blur_method;
    first.shadow = p.shadow;
    first.shadow_offset = p.shadow_offset;
    p = first;
    text_settings_for_shadow = false;
}

void stuff_font_menu(popup_record* popup) { popup->menu = font_menu(); }

// A text can be in hand without being selected; then the colour controls treat it as none.
const text_cruiser* selected_text_layer() {
    const text_cruiser* item = text_in_hand();
    return item && item->selected ? item : nullptr;
}

uint32_t shown_colour() {
    const text_cruiser* item = selected_text_layer();
    if (text_settings_for_shadow) return item ? item->text->Parameters().shadow.colour : 0;
    return item ? item->text->Parameters().body.colour : fore_rgb_color;
}

// The letters take the foreground colour, which text_color_change carries on to the text. A shadow
// has no such colour of its own in the palette, so it is changed directly.
void pick_colour(uint32_t colour) {
    if (!text_settings_for_shadow)
        set_fg_bg_colors(colour, back_rgb_color);
    else if (selected_text_layer())
        change([colour](text_parameters& p) { p.shadow.colour = colour; });
    else
        show_hint(kShadowNeedsText);
}

} // namespace

const text_parameters& text_panel_settings() { return settings(); }

// Font, size, spacing and alignment follow the panel, and with it the text last shown. The rest,
// such as angle or shadow, comes from what was chosen while no text was in hand.
text_parameters next_text_settings() {
    if (own_next) return *own_next;
    text_parameters next = chosen_for_next;
    next.set_font(settings().font);
    next.point_size = settings().point_size;
    next.tracking = settings().tracking;
    next.leading = settings().leading;
    next.justification = settings().justification;
    // The anchor on a curve goes with the alignment: 1 gives 0.5, the middle.
    next.text_offset = static_cast<float>(next.justification) / 2;
    return next;
}

void set_next_text_settings(const text_parameters& next) {
    // The panel belongs to the text in hand, so the settings wait in own_next until
    // update_text_state takes them over.
    if (text_in_hand()) return own_next.emplace(next), void();
    settings() = chosen_for_next = next;
    show_settings();
}

void save_text_choice() {
    const text_parameters next = next_text_settings();
    // Filled with zeros, so that a short name is followed by nulls up to the size behind it.
    // as_last_time reads the same layout.
    std::array<uint8_t, kNextTextSize> record{};
    const FieldWriter field{record.data()};
    field(0, std::string(next.font), kSizePlace);
    field(kSizePlace, next.point_size);
    WriteRecord(kNextText, 0, record);
    const auto alignment = static_cast<uint8_t>(next.justification);
    WriteRecord(kNextText, kAlignmentRecord, {&alignment, 1});
}

void update_text_state(cruiser* item) {
    // Compared with other pointers but not followed, as the layer may be gone by the next call.
    static const text_cruiser* shown = nullptr;
    // A text that was left, or is hidden, counts as none.
    const auto* found = is_left_text(item) || (item && item->is_hidden()) ? nullptr : dynamic_cast<text_cruiser*>(item);
    const text_cruiser* last = std::exchange(shown, found);
    // With no text before or now, the painter's choices in the panel must stay untouched.
    if (!last && !found) return;
    // Taken out and cleared when another text or none is shown; for the same text own_next goes on
    // waiting.
    const auto own = found == last ? std::nullopt : std::exchange(own_next, std::nullopt);
    // A text that comes into hand ends the earlier choices, so that its successor begins plain but
    // for what next_text_settings takes from the panel.
    chosen_for_next = found ? text_parameters{} : own.value_or(chosen_for_next);
    const bool had_shadow = settings().shadow_method != kNoShadow;
    // When a text has been left, settings() still holds its values here, and next_text_settings
    // reads font and size from them before they are replaced.
    settings() = found ? found->text->Parameters() : own.value_or(next_text_settings());
    const bool lost_shadow = had_shadow && settings().shadow_method == kNoShadow; // by an undo
    if (found != last || lost_shadow) text_settings_for_shadow = false;           // each text begins with its letters
    show_settings();
}

void set_text_settings_for(bool shadow) {
    text_settings_for_shadow = shadow;
    show_settings();
}

// With another tool the colour is for that one. A script holds the changes of its texts as such.
void text_color_change(bool dragging) {
    static uint32_t known = fore_rgb_color;
    // While dragging, the known colour isn't renewed, so the last call still compares with the
    // colour before the drag.
    const bool is_new = !dragging && std::exchange(known, fore_rgb_color) != fore_rgb_color;
    const text_cruiser* item = is_typing() ? active_text_layer() : nullptr;
    const bool is_for_text = item && editing_current_color() && !global_pbs && !colours_are_lent &&
                             !layer_mask::IsLayerMaskSelected(item, canvas::main_buffer);
    if (is_for_text && text_settings_for_shadow) {
        if (is_new) show_hint(kShadowColourIsInList);
    } else if (is_for_text && (in_drag || item->text->Parameters().body.colour != (fore_rgb_color & 0xFFFFFF)))
        change([](text_parameters& p) { p.body.colour = fore_rgb_color; }, dragging);
    if (is_new && !global_pbs && !colours_are_lent) hint_at_new_texts(canvas::main_buffer);
    update_void_dispatcher(UpdateCategory::PBTextColorSelector, dragging);
}

// Names each missing font once, however many texts use it, and in a single alert.
void tell_missing_fonts(canvas& doc) {
    constexpr int16_t kFontsMissing = 804;
    std::vector<std::string> missing;
    CruiserIterator items(&doc.children, false, true);
    while (cruiser* item = items.next_item()) {
        const auto* found = dynamic_cast<text_cruiser*>(item);
        const std::string name = found ? found->text->Parameters().font : "";
        if (!name.empty() && !std::ranges::count(font_names(), name) && !std::ranges::count(missing, name))
            missing.push_back(name);
    }
    if (missing.empty()) return;
    std::string names;
    for (const std::string& name : missing)
        names += (names.empty() ? "" : ", ") + name;
    stop_alert(kMessageList, kFontsMissing, PStr(message_text(kFontsMissing) + " " + names));
}

const CFont* translate_font_name(std::string_view name) {
    const auto found = std::ranges::find(font_names(), name);
    if (found == font_names().end()) return UI_font();
    // The place among the names is the place in the font list, and the pointer leads into that
    // list.
    return &*std::next(the_font_list().fFonts.begin(), found - font_names().begin());
}

void add_text_controls(ControlTables& t) {
    for (TextSlider& s : sliders)
        add_slider_rows(t, s);
    t.menu("Text Font", stuff_font_menu);
    add_choice_row(t, "Set Text Font", [](text_parameters& p, int16_t choice) {
        // The item of a font that isn't installed has the number of fonts as its row, and choosing
        // it changes nothing.
        if (choice >= 0 && choice < std::ssize(font_names())) p.set_font(font_names()[choice]);
    });
    // A text on a curve goes to its start, middle or end.
    add_choice_row(t, "Set Text Align", [](text_parameters& p, int16_t choice) {
        p.justification = kJustifyRight - choice;
        p.text_offset = static_cast<float>(p.justification) / 2;
    });
    // The method is looked up when the menu is filled, so the menu fits whichever part is being
    // set.
    t.menu("Text Composite Method", [](popup_record* popup) { stuff_blend_menu(popup, part(settings()).method); });
    add_choice_row(t, "Set Text Composite Method",
                   [](text_parameters& p, int16_t row) { part(p).method = blend_method_in_row(row); });
    t.choice("Set Text Curve Style", set_curve_style);
    add_choice_row(t, "Set Text Shadow State", set_text_shadow_state);
    // Row 0 is the shadow, as show_settings has it.
    t.choice("Set Text Settings For", [](int16_t choice) { set_text_settings_for(choice == 0); });
    t.onOff("Toggle Text Directional Blur", [](bool on) {
        change([on](text_parameters& p) { part(p).blur_method = on ? kMotionBlur : kDefocusBlur; });
    });
    t.button("Reset Text Tool", [] { change(reset_text_tool); });
    add_colour_selector_row(t, "PB Text Color Selector", shown_colour, pick_colour);
    t.atStart(show_settings);
}
