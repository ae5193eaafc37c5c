/*
 * Runs a modal dialog that edits the attributes of the selected shapes or the defaults for new
 * ones. shape_name_dialog gathers starting values and the set of attributes on which the shapes
 * agree, and ask runs the dialog and settles the paint colours afterwards. Inside, buttons,
 * switches, sliders and colours go through Change, which updates the values, marks the attribute
 * as changed and applies it to the selected shapes at once; the name waits for OK. Because shapes
 * change live, their state is saved for undo before the dialog opens, and the step is kept only
 * after a confirmed change.
 */
#include "Source/Shapes/AttributesDialog.h"

#include "Platform/Basics/Text.h"
#include "Platform/Look/Look.h"
#include "Source/CanvasOps/Layers/LayerHints.h"
#include "Source/CanvasOps/UndoneUnlessKept.h"
#include "Source/Colour/ColourPicker.h"
#include "Source/Colour/ColourSetPalette.h"
#include "Source/Colour/ColourState.h"
#include "Source/Core/ResourceHelpers.h"
#include "Source/Core/ScopedValue.h"
#include "Source/Dialogs/Alerts.h"
#include "Source/Dialogs/DialogHandler.h"
#include "Source/Dialogs/DialogUtilities.h"
#include "Source/Document/Outlines/ShapeRaster.h"
#include "Source/DocumentView/EditArea.h"
#include "Source/Fonts/TextDrawing.h"
#include "Source/Scripting/Vocabulary.h"
#include "Source/Shapes/ShapeAttributes.h"
#include "Source/Shapes/ShapeDisplay.h"
#include "Source/Shapes/ShapeEdit.h"
#include "Source/Shapes/ShapePanel.h"
#include "Source/Shell/EventLoop.h"

namespace {

constexpr int16_t kOfShapes = 305, kOfDefaults = 316;
constexpr int16_t kOk = 1, kStrokeSwatch = 3, kFillSwatch = 14, kName = 20, kMakeDefault = 21;
constexpr int16_t kStrokePrompt = 535, kFillPrompt = 536, kLabels = 2;

// Sliders start at 0, so -1 can't be a value that one was set to.
constexpr Fixed kSeveralValues = -1;
constexpr const char* kDiffer = "–";

template <SliderReport report>
void report_shared(Fixed value, unsigned char* text, bool percent_sign) {
    // A slider whose shapes differ shows the dash instead of a number until it is moved.
    value == kSeveralValues ? SetPascal(text, MacRomanFromUTF8(kDiffer)) : report(value, text, percent_sign);
}

// `label` is an index into the string list kLabels, and `max` is the top of a range that starts at
// 0.
struct slider_item {
    int16_t item, label;
    ShapeAttribute attribute;
    double max;
    SliderReport report;
};
constexpr slider_item kSliders[] = {{5, 130, kStrokeOpacity, 1, report_shared<percent_report_proc>},
                                    {12, 131, kStrokeWidth, 50, report_shared<f41_report_proc>},
                                    {13, 132, kMiterLimit, 50, report_shared<f41_report_proc>},
                                    {16, 133, kFillOpacity, 1, report_shared<percent_report_proc>},
                                    {19, 134, kFlatness, 100, report_shared<integer_pixels_report_proc>}};
struct choice_item {
    int16_t item;
    ShapeAttribute attribute;
    int32_t value;
};
// Items with the same attribute form a group of which one at most is marked, as each stands for
// another value.
constexpr choice_item kChoices[] = {{6, kCap, kButtCap},    {7, kCap, kRoundCap},    {8, kCap, kSquareCap},
                                    {9, kJoin, kMiterJoin}, {10, kJoin, kRoundJoin}, {11, kJoin, kBevelJoin},
                                    {17, kEvenOddFill, 0},  {18, kEvenOddFill, 1}};
constexpr std::pair<int16_t, ShapeAttribute> kSwitches[] = {{4, kHasStroke}, {15, kHasFill}};

// A small shape that shows what a choice does.
void draw_sample(const choice_item& choice, const Rect& area) {
    // A Point is given as v, then h. The star crosses itself, so the two fill rules differ in its
    // middle. The corner's ends lie at v = 26, below the 24 pixels of the sample, and the line
    // starts at h = -4, so that only the join or one cap is seen.
    const std::vector<Point> star = {{1, 12}, {22, 19}, {9, 1}, {9, 23}, {22, 5}},
                             corner = {{26, 4}, {9, 12}, {26, 20}}, end = {{12, -4}, {12, 13}};
    std::vector<control_point> points;
    for (const Point p : choice.attribute == kCap ? end : choice.attribute == kJoin ? corner : star) {
        const fixed_pair place(p.h * kFixedOne, p.v * kFixedOne);
        // The wing that arrives at a point is stored in the point before it, so it can be set only
        // once the next place is known. With each wing on its own point the sides are straight.
        if (!points.empty()) points.back().next_in_wing = place;
        points.push_back({kPointCurve, place, place, place});
    }
    shape sample;
    shape_values look;
    const auto ink = static_cast<int32_t>(Look::colours().text);
    const bool stroked = choice.attribute != kEvenOddFill;
    // The list goes by position and must follow the order of ShapeAttribute, by which the next
    // line indexes it. A sample is either stroked or filled, never both.
    look.number = {
        stroked, ink,      (choice.attribute == kCap ? 12 : 7) * kFixedOne, kFixedOne, 0, 0, 7 * kFixedOne, !stroked,
        ink,     kFixedOne};
    look.number[choice.attribute] = choice.value;
    sample.flags = kPathOpen;
    look.apply(&sample, ~attribute_set());
    sample.set_points(points);
    shape_bounds(&sample);

    constexpr int16_t kSide = 24;
    constexpr Rect kWhole{0, 0, kSide, kSide};
    // The ground is the colour with which HandleItem fills the item, so the sample has no visible
    // edge.
    std::vector<uint32_t> pixels(kSide * kSide, Look::colours().control);
    render_shape(&sample, &kWhole, 1, pixels.data(), kSide, kSide, &kWhole, stroked, false, false);
    for (int i = 0; i < kSide * kSide; ++i) {
        Rect dot{0, 0, 1, 1};
        // Pixels are stored row by row: number 50 is in column 2 of row 2, as 50 = 2 * 24 + 2.
        OffsetRect(&dot, area.left + i % kSide, area.top + i / kSide);
        set_draw_color(pixels[i] & 0xFFFFFF);
        PaintRect(&dot);
    }
}

// Anything but the stroke's swatch counts as the fill's, so call it for the two swatches only.
ShapeAttribute colour_of(int16_t swatch) { return swatch == kStrokeSwatch ? kStrokeColor : kFillColor; }

void make_default(const shape_values& values) {
    set_shape_defaults(values);
    rec_set_default_shape_attributes(values);
}

// The selected shapes show every change at once. The colour palette edits the colour of one swatch: the stroke's as the
// current colour, the fill's as the background.
class AttributesDialog : public CDialogHandler {
public:
    AttributesDialog(bool defaults, const shape_values& values, attribute_set shared)
        : CDialogHandler(defaults ? kOfDefaults : kOfShapes, nullptr), values(values), defaults(defaults),
          shared(shared) {
        // Without a dialog there are no items to set up.
        if (!Dialog()) return;
        AddHandler(kStrokeSwatch), AddHandler(kFillSwatch);
        for (const choice_item& choice : kChoices)
            AddHandler(choice.item);
        // A switch on which the shapes differ starts as off, since Is is false for it.
        for (const auto& [item, attribute] : kSwitches)
            SetControlValue(item, Is(attribute, 1));
        for (const slider_item& s : kSliders) {
            // `shown` refers to the entry in `sliders` that OnEvent later compares with
            // applied_sliders, so it must not become a copy.
            Fixed& shown = sliders.number[s.attribute] =
                shared[s.attribute] ? values.number[s.attribute] : kSeveralValues;
            MakeSlider(s.item, 0, s.max, shown, IndexedString(kLabels, s.label), s.report, 72);
        }
        // Copied once all sliders have their start values, so that the first event finds no
        // difference and changes nothing.
        applied_sliders = sliders;
        // The stroke gets the focus only if it surely is all that shows: on, wider than 0 and
        // without a fill shared by all. In doubt it goes to the fill.
        const bool only_stroked =
            Is(kHasStroke, 1) && shared[kStrokeWidth] && values.number[kStrokeWidth] > 0 && !Is(kHasFill, 1);
        FocusOn(only_stroked ? kStrokeSwatch : kFillSwatch);
        if (defaults) return;
        SetText(kName, PStr(shared[kShapeName] ? values.name : MacRomanFromUTF8(kDiffer)));
        if (shared[kShapeName])
            SelectDialogItemText(Dialog(), kName, 0, INT16_MAX);
        else
            Disable(kName); // several shapes keep their own names
    }

    shape_values values;
    // What was really altered here. It decides whether there is something to undo and which
    // attributes are recorded.
    attribute_set changed;
    bool made_default = false; // by the button

private:
    // False for every value while the shapes differ, so no choice is marked and a click on any of
    // them counts as a change.
    bool Is(ShapeAttribute attribute, int32_t value) const {
        return shared[attribute] && values.number[attribute] == value;
    }

    // The values and `shared` are updated first, because the redrawing below asks Is. If one shape
    // has a butt cap and another a round one, neither item is marked; a click on the round one
    // makes the value shared, gives it to both shapes and marks item 7.
    void Change(ShapeAttribute attribute, int32_t value) {
        if (Is(attribute, value)) return;
        values.number[attribute] = value;
        shared.set(attribute), changed.set(attribute);
        // Passes this one attribute alone, so that others on which the shapes differ stay as they
        // are.
        if (!defaults) apply_to_selected_shapes(values, attribute_set().set(attribute));
        // The whole group is redrawn, as the item marked before has to lose its mark.
        for (const choice_item& choice : kChoices)
            if (choice.attribute == attribute) RedrawItem(Dialog(), choice.item);
    }

    uint32_t Colour(int16_t swatch) const { return static_cast<uint32_t>(values.number[colour_of(swatch)]); }

    // Hands the dialog's colours to the palette and tells it which to edit. Both swatches are
    // redrawn because one loses the frame that the other gets.
    void FocusOn(int16_t swatch) {
        sn_color_focus = swatch;
        set_fg_bg_colors(Colour(kStrokeSwatch), Colour(kFillSwatch));
        edit_color(swatch == kStrokeSwatch); // which shows it on the ring, too
        RedrawItem(Dialog(), kStrokeSwatch), RedrawItem(Dialog(), kFillSwatch);
    }

    void ChooseColour(int16_t swatch) {
        const PStr prompt(message_text(swatch == kStrokeSwatch ? kStrokePrompt : kFillPrompt));
        if (uint32_t chosen = 0; choose_local_color(Colour(swatch), chosen, prompt))
            Change(colour_of(swatch), static_cast<int32_t>(chosen));
    }

    // Events outside the dialog may go to the colour palette, which sets the global colours.
    // Comparing them before and after the event shows which colour was chosen, and Change then
    // treats it like any other choice.
    DialogChoice OnDeactivate(const EventRecord& event) override {
        const uint32_t current = fore_rgb_color, background = back_rgb_color;
        process_modal_event(event, Dialog());
        if (fore_rgb_color != current) Change(kStrokeColor, static_cast<int32_t>(fore_rgb_color));
        if (back_rgb_color != background) Change(kFillColor, static_cast<int32_t>(back_rgb_color));
        if (event.what != nullEvent && event.what != updateEvt) {
            // Here the dialog follows the palette, whereas FocusOn makes the palette follow the
            // dialog.
            sn_color_focus = editing_current_color() ? kStrokeSwatch : kFillSwatch;
            RedrawItem(Dialog(), kStrokeSwatch), RedrawItem(Dialog(), kFillSwatch);
        }
        return DialogChoice::None;
    }

    DialogChoice OnEvent(int16_t hit, const EventRecord&) override {
        if (hit == kStrokeSwatch || hit == kFillSwatch) {
            // The colour is chosen before FocusOn, which then passes the new one to the palette.
            if (IsDblClicked(hit)) ChooseColour(hit);
            FocusOn(hit);
        }
        // Takes effect at once with the values of this moment, and a later Cancel does not take it
        // back.
        if (hit == kMakeDefault) make_default(values), made_default = true;
        for (const choice_item& choice : kChoices)
            if (choice.item == hit) Change(choice.attribute, choice.value);
        // Where the shapes differ, Is is false, so the first click switches the attribute on for
        // all of them and the next one off. The control is set last, from the new state.
        for (const auto& [item, attribute] : kSwitches)
            if (item == hit) Change(attribute, !Is(attribute, 1)), SetControlValue(item, Is(attribute, 1));
        // Every event checks all sliders, whichever item was hit. Exchanging the applied value
        // makes each new position count once, and a slider still at kSeveralValues applies
        // nothing.
        for (const slider_item& s : kSliders)
            if (const Fixed now = sliders.number[s.attribute];
                std::exchange(applied_sliders.number[s.attribute], now) != now)
                Change(s.attribute, now);
        // An empty name can't be confirmed.
        if (hit == kName) (ok_allowed = !TextIn(kName).empty()) ? Enable(kOk) : Disable(kOk);
        return DialogChoice::None;
    }

    bool OnOk() override {
        // If the names differ, the field holds only the dash, which must not become a name.
        if (defaults || !shared[kShapeName] || TextIn(kName) == values.name) return true;
        values.name = TextIn(kName);
        apply_to_selected_shapes(values, changed.set(kShapeName));
        return true;
    }

    // Draws a choice as a sample and a swatch as its colour, both in a frame that is accented and
    // one pixel thicker when chosen.
    void HandleItem(int16_t item) override {
        Rect area = ItemArea(Dialog(), item);
        const PenGuard pen;
        const auto choice = std::ranges::find(kChoices, item, &choice_item::item);
        const bool is_choice = choice != std::end(kChoices);
        const Look::Palette& colours = Look::colours();
        const bool chosen = is_choice ? Is(choice->attribute, choice->value) : item == sn_color_focus;
        Look::fill(area, chosen ? colours.accent : colours.line);
        InsetRect(&area, chosen ? 2 : 1, chosen ? 2 : 1);
        Look::fill(area, colours.control);
        if (is_choice) {
            // Two pixels are taken off each side whether chosen or not, so the sample doesn't
            // shift when the mark changes. For swatches the sum is three.
            if (!chosen) InsetRect(&area, 1, 1);
            return draw_sample(*choice, area);
        }
        InsetRect(&area, chosen ? 1 : 2, chosen ? 1 : 2);
        if (shared[colour_of(item)]) {
            set_draw_color(Colour(item));
            PaintRect(&area);
        } else {
            set_draw_color(colours.text);
            // A cross stands for differing colours. The pen hangs below and to the right of its
            // place, hence the - 1 to stay inside.
            MoveTo(area.left, area.top), LineTo(area.right - 1, area.bottom - 1);
            MoveTo(area.left, area.bottom - 1), LineTo(area.right - 1, area.top);
        }
    }

    const bool defaults;
    // Starts as the attributes on which the shapes agree and grows with each change, as a changed
    // value is the same for all.
    attribute_set shared;
    // Positions now, and those already passed to Change.
    shape_values sliders, applied_sliders;
    int16_t sn_color_focus = kFillSwatch;
};

// One goes on painting with the colours from before, but for one that was chosen for new shapes.
bool ask(bool defaults, shape_values& values, attribute_set shared, attribute_set& changed) {
    const ScopedValue lent(colours_are_lent, true);
    // All of this is read before the dialog is made, because its constructor already puts the
    // shape's colours in their place.
    const bool edited = editing_current_color();
    const uint32_t current = fore_rgb_color, background = back_rgb_color;
    const uint32_t current_hsv = fore_hsv_color, background_hsv = back_hsv_color;
    AttributesDialog dialog(defaults, values, shared);
    const bool confirmed = dialog.DoModal();
    if (confirmed && defaults) make_default(dialog.values);
    // Picks the new colour or the one from before. If the defaults are confirmed after only the
    // fill was altered, the background becomes the new fill and the current colour returns to what
    // it was. After an edit of selected shapes both return, unless the button was used.
    const auto kept = [&](ShapeAttribute colour, uint32_t now, uint32_t before) {
        return confirmed && (dialog.made_default || (defaults && dialog.changed[colour])) ? now : before;
    };
    // Both are picked before the colours are set and stored after it, so that the setting can't
    // alter them.
    const uint32_t hsv = kept(kStrokeColor, fore_hsv_color, current_hsv);
    const uint32_t other_hsv = kept(kFillColor, back_hsv_color, background_hsv);
    set_fg_bg_colors(kept(kStrokeColor, fore_rgb_color, current), kept(kFillColor, back_rgb_color, background));
    fore_hsv_color = hsv, back_hsv_color = other_hsv; // with the hue of a grey
    // Without a chosen colour none is kept as the shapes' own. With one, the loop below keeps each
    // colour that was changed or whose stroke or fill is on.
    const bool chose_colour = dialog.made_default || dialog.changed[kStrokeColor] || dialog.changed[kFillColor];
    if (dialog.made_default || (confirmed && defaults)) {
        keep_colours_of_new_shapes();
        // The one that is seen beside it was left as it is.
        for (const auto& [on, colour] : {std::pair(kHasStroke, kStrokeColor), std::pair(kHasFill, kFillColor)})
            if (chose_colour && (dialog.changed[colour] || dialog.values.number[on]))
                keep_own_colour_of_new_shapes(colour);
    }
    edit_color(edited);
    mark_color_in_hand(); // a swatch may have been clicked for the shape
    values = dialog.values, changed = dialog.changed;
    return confirmed;
}

} // namespace

bool shape_name_dialog(bool defaults) {
    if (defaults && !draws_shapes()) begin_shapes_with_current_colour(); // a tool that draws them has done so
    // For new shapes these are the values to edit, and all attributes count as shared.
    shape_values values = default_shape_values();
    attribute_set shared = ~attribute_set();
    if (!defaults && !scan_selected_shapes(values, shared)) return tell_why_no_shape(), false;
    UndoneUnlessKept step;
    // Must come before the dialog, which changes the shapes while it is open.
    if (!defaults) save_shape_attributes_for_undo();
    attribute_set changed;
    const bool confirmed = ask(defaults, values, shared, changed);
    if (defaults) return confirmed;
    // OK without any change is handled like Cancel. Otherwise one record with the final values
    // stands for all the steps in the dialog.
    if (confirmed && changed.any()) {
        step.Keep();
        rec_set_shape_attributes(values, changed);
    } else {
        step.TakeBack();
        inval_shapes(canvas::main_buffer);
    }
    layers_changed();
    return confirmed;
}
