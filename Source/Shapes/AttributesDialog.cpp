#include "Source/Shapes/AttributesDialog.h"

#include "Platform/Basics/Text.h"
#include "Source/Colour/ColourPicker.h"
#include "Source/Colour/ColourState.h"
#include "Source/Core/ResourceHelpers.h"
#include "Source/Core/Utilities.h"
#include "Source/Dialogs/DialogHandler.h"
#include "Source/Dialogs/DialogUtilities.h"
#include "Source/Document/Undo/UndoCommands.h"
#include "Source/Document/Undo/UndoItems.h"
#include "Source/DocumentView/EditArea.h"
#include "Source/Fonts/TextDrawing.h"
#include "Source/Scripting/Recording.h"
#include "Source/Scripting/Vocabulary.h"
#include "Source/Shapes/ShapeAttributes.h"
#include "Source/Shapes/ShapeEdit.h"
#include "Source/Shapes/ShapeRaster.h"
#include "Source/Shell/MenuBar.h"

namespace {

constexpr int16_t kOfShapes = 305, kOfDefaults = 316;
constexpr int16_t kOk = 1, kStrokeSwatch = 3, kFillSwatch = 14, kName = 20, kMakeDefault = 21;
constexpr int16_t kMessages = 1, kSeveralNames = 6, kStrokePrompt = 535, kFillPrompt = 536, kLabels = 2;

struct slider_item {
    int16_t item, label;
    ShapeAttribute attribute;
    double max;
    SliderReport report;
};
constexpr slider_item kSliders[] = {{5, 130, kStrokeOpacity, 1, percent_report_proc},
                                    {12, 131, kStrokeWidth, 50, f41_report_proc},
                                    {13, 132, kMiterLimit, 50, f41_report_proc},
                                    {16, 133, kFillOpacity, 1, percent_report_proc},
                                    {19, 134, kFlatness, 100, f41_report_proc}};
struct choice_item {
    int16_t item;
    ShapeAttribute attribute;
    int32_t value;
};
constexpr choice_item kChoices[] = {{6, kCap, kButtCap},    {7, kCap, kRoundCap},    {8, kCap, kSquareCap},
                                    {9, kJoin, kMiterJoin}, {10, kJoin, kRoundJoin}, {11, kJoin, kBevelJoin},
                                    {17, kEvenOddFill, 0},  {18, kEvenOddFill, 1}};
constexpr std::pair<int16_t, ShapeAttribute> kSwitches[] = {{4, kHasStroke}, {15, kHasFill}};

// A small shape that shows what a choice does.
void draw_sample(const choice_item& choice, const Rect& area) {
    const std::vector<Point> star = {{1, 12}, {22, 19}, {9, 1}, {9, 23}, {22, 5}},
                             corner = {{26, 4}, {9, 12}, {26, 20}}, end = {{12, -4}, {12, 13}};
    std::vector<control_point> points;
    for (const Point p : choice.attribute == kCap ? end : choice.attribute == kJoin ? corner : star) {
        const fixed_pair place(p.h * kFixedOne, p.v * kFixedOne);
        if (!points.empty()) points.back().next_in_wing = place;
        points.push_back({kPointCurve, place, place, place});
    }
    shape sample;
    shape_values look;
    const bool stroked = choice.attribute != kEvenOddFill;
    look.number = {
        stroked,  0xE0E0E0, (choice.attribute == kCap ? 12 : 7) * kFixedOne, kFixedOne, 0, 0, 7 * kFixedOne, !stroked,
        0xE0E0E0, kFixedOne};
    look.number[choice.attribute] = choice.value;
    sample.flags = kPathOpen;
    look.apply(&sample, ~attribute_set());
    sample.set_points(points);
    shape_bounds(&sample);

    constexpr int16_t kSide = 24;
    constexpr Rect kWhole{0, 0, kSide, kSide};
    std::vector<uint32_t> pixels(kSide * kSide, 0x303034);
    render_shape(&sample, &kWhole, 1, pixels.data(), kSide, kSide, &kWhole, stroked, false, false);
    for (int i = 0; i < kSide * kSide; ++i) {
        Rect dot{0, 0, 1, 1};
        OffsetRect(&dot, area.left + i % kSide, area.top + i / kSide);
        set_draw_color(pixels[i] & 0xFFFFFF);
        PaintRect(&dot);
    }
}

// The selected shapes show every change at once.
class AttributesDialog : public CDialogHandler {
public:
    AttributesDialog(bool defaults, const shape_values& values, attribute_set shared)
        : CDialogHandler(defaults ? kOfDefaults : kOfShapes, nullptr), values(values), defaults(defaults),
          shared(shared) {
        if (!Dialog()) return;
        AddHandler(kStrokeSwatch), AddHandler(kFillSwatch);
        for (const choice_item& choice : kChoices)
            AddHandler(choice.item);
        for (const auto& [item, attribute] : kSwitches)
            SetControlValue(item, Is(attribute, 1));
        for (const slider_item& s : kSliders) {
            Fixed& shown = sliders.number[s.attribute] = shared[s.attribute] ? values.number[s.attribute] : 0;
            MakeSlider(s.item, 0, s.max, shown, IndexedString(kLabels, s.label), s.report, 72, 40);
        }
        applied_sliders = sliders;
        if (defaults) return;
        SetText(kName, PStr(shared[kShapeName] ? values.name : IndexedString(kMessages, kSeveralNames)));
        SelectDialogItemText(Dialog(), kName, 0, INT16_MAX);
    }

    shape_values values;
    attribute_set changed;

private:
    bool Is(ShapeAttribute attribute, int32_t value) const {
        return shared[attribute] && values.number[attribute] == value;
    }

    void Change(ShapeAttribute attribute, int32_t value) {
        if (Is(attribute, value)) return;
        values.number[attribute] = value;
        shared.set(attribute), changed.set(attribute);
        if (!defaults) apply_to_selected_shapes(values, attribute_set().set(attribute));
        for (const choice_item& choice : kChoices)
            if (choice.attribute == attribute) RedrawItem(Dialog(), choice.item);
    }

    void ChooseColour(int16_t item) {
        const ShapeAttribute attribute = item == kStrokeSwatch ? kStrokeColor : kFillColor;
        const PStr prompt(IndexedString(kMessages, item == kStrokeSwatch ? kStrokePrompt : kFillPrompt));
        if (uint32_t chosen = 0;
            choose_local_color(static_cast<uint32_t>(values.number[attribute]), chosen, prompt, nullptr))
            Change(attribute, static_cast<int32_t>(chosen));
        RedrawItem(Dialog(), item);
    }

    DialogChoice OnEvent(int16_t hit, const EventRecord&) override {
        if (hit == kStrokeSwatch || hit == kFillSwatch) ChooseColour(hit);
        if (hit == kMakeDefault) set_shape_defaults(values), rec_set_default_shape_attributes(values);
        for (const choice_item& choice : kChoices)
            if (choice.item == hit) Change(choice.attribute, choice.value);
        for (const auto& [item, attribute] : kSwitches)
            if (item == hit) Change(attribute, !Is(attribute, 1)), SetControlValue(item, Is(attribute, 1));
        for (const slider_item& s : kSliders)
            if (const Fixed now = sliders.number[s.attribute];
                std::exchange(applied_sliders.number[s.attribute], now) != now)
                Change(s.attribute, now);
        if (hit == kName) (ok_allowed = !Name().empty()) ? Enable(kOk) : Disable(kOk);
        return DialogChoice::None;
    }

    std::string Name() const {
        Str255 text;
        GetText(kName, text);
        return std::string(TextOf(text));
    }

    bool OnOk() override {
        if (defaults || !shared[kShapeName] || Name() == values.name) return true;
        values.name = Name();
        apply_to_selected_shapes(values, changed.set(kShapeName));
        return true;
    }

    void HandleItem(int16_t item) override {
        constexpr uint32_t kFrame = 0x606066, kChosen = 0xFF9A20;
        Rect area = ItemArea(Dialog(), item);
        const PenGuard pen;
        const auto choice = std::ranges::find(kChoices, item, &choice_item::item);
        const bool is_choice = choice != std::end(kChoices);
        set_draw_color(is_choice && Is(choice->attribute, choice->value) ? kChosen : kFrame);
        PaintRect(&area);
        InsetRect(&area, 2, 2);
        if (const ShapeAttribute colour = item == kStrokeSwatch ? kStrokeColor : kFillColor; is_choice) {
            draw_sample(*choice, area);
        } else if (shared[colour]) {
            set_draw_color(static_cast<uint32_t>(values.number[colour]));
            PaintRect(&area);
        } else {
            set_draw_color(0);
            MoveTo(area.left, area.top), LineTo(area.right - 1, area.bottom - 1);
            MoveTo(area.left, area.bottom - 1), LineTo(area.right - 1, area.top);
        }
    }

    const bool defaults;
    attribute_set shared;
    shape_values sliders, applied_sliders;
};

} // namespace

bool shape_name_dialog(bool defaults) {
    shape_values values = default_shape_values();
    attribute_set shared = ~attribute_set();
    if (!defaults && !scan_selected_shapes(values, shared)) return false;
    const bool was_dirty = !defaults && canvas::main_buffer->dirty;
    if (!defaults) save_shape_attributes_for_undo();
    AttributesDialog dialog(defaults, values, shared);
    const bool confirmed = dialog.DoModal();
    if (defaults) {
        if (confirmed) set_shape_defaults(dialog.values), rec_set_default_shape_attributes(dialog.values);
        return confirmed;
    }
    if (confirmed && dialog.changed.any()) {
        rec_set_shape_attributes(dialog.values, dialog.changed);
    } else if (!canvas::main_buffer->undo_off) {
        const RecordingPause pause;
        undo(true);
        canvas::main_buffer->dirty = was_dirty;
        canvas::main_buffer->Invalidate();
    }
    layers_changed();
    return confirmed;
}
