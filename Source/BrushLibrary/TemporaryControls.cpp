/*
 * Rebuilds the brush settings in the property bar to suit the tool in hand and the current brush.
 * UpdateBrushPropBar finds the bar's state for the tool, takes out what an earlier call added, and
 * has a Row put labels, fields and perhaps a caution icon after the controls that last. A flag on
 * each added control is all that tells the two kinds apart. A button at the end of the lasting
 * controls is moved behind the new ones, and then the whole window is redrawn.
 */
#include "Source/BrushLibrary/TemporaryControls.h"

#include "Source/BrushLibrary/BrushDefinition.h"
#include "Source/BrushLibrary/MethodControls.h"
#include "Source/Core/ResourceHelpers.h"
#include "Source/DocumentView/Tools/BrushSubstitution.h"
#include "Source/Palettes/Controls/Areas.h"
#include "Source/Palettes/Controls/PopupsAndText.h"
#include "Source/Palettes/Controls/Sliders.h"
#include "Source/Palettes/PackedPalettes.h"
#include "Source/Palettes/PaletteWindows.h"
#include "Source/Palettes/UpdateCategories.h"
#include "Source/brushcontrols/SizeOpacityGrain.h"

namespace {

// AddTempBrushObject sets it and RemoveTempBrushControls looks for it; a control added without it
// would stay in the bar for good.
constexpr uint32_t kTemporary = 0x80000; // among a control's flags

// Entries of the list of labels and tips.
enum Label : int16_t { kGrain = 4, kPull, kOpacity, kStrength, kSize, kUsualTip = 0, kLightens = 9, kDarkens, kErases };

struct ToolState {
    int16_t tool, state;
    bool own_brush;
};
// The first entry also serves tools that aren't listed: tool 19 shows state 16 with a brush of its
// own, an unlisted one shows state 4.
constexpr ToolState kToolStates[] = {{1, 4, false},   {19, 16, true}, {20, 17, true},
                                     {24, 14, false}, {25, 13, true}, {26, 15, true}};

// Some methods don't lay down colour, so the opacity field says what it does for them. kUsualTip
// leaves the field's own tip in place.
Label opacity_tip(const BrushDefinition& brush) {
    switch (brush.pen_type) {
    case PenMethod::RemoveDensity:
        return kLightens;
    case PenMethod::IncreaseDensity:
        return kDarkens;
    case PenMethod::WetRemoveDensity:
    case PenMethod::DigitalWetRemoveDensity:
        return kErases;
    default:
        return kUsualTip;
    }
}

void RemoveTempBrushControls(palette_state& state) {
    for (const palette_obj* control : state.controls.Items()) {
        if (!(control->flags & kTemporary)) continue;
        // Must come before the removal, which would leave the focus on a control that is gone.
        if (control == get_obj_with_focus()) set_obj_with_focus(nullptr);
        state.controls.Remove(control);
    }
}

// Puts controls one after the other at the end of a state.
struct Row {
    palette& bar;
    palette_state& state;
    int x;

    // Takes the control over and places it at x, centred in the height of the bar: 20 high in a
    // bar of 30, it goes to a top of 5. Its size has to be settled by IdealResize first, since
    // both the centring and the step of x depend on it.
    void AddTempBrushObject(std::unique_ptr<palette_obj> control) {
        control->flags |= kTemporary;
        control->owner = &bar;
        control->state = &state;
        control->state_id = state.id;
        control->id = state.controls.Count();
        control->IdealResize();
        const Rect place = control->draw_rect;
        control->translate(x - place.left, (RectHeightOf(palette_bounds(&bar)) - RectHeightOf(place)) / 2 - place.top);
        x += RectWidthOf(place);
        state.controls.PushBack(std::move(control));
    }

    // Adds a label and its field, or neither when the category has no slider.
    void AddSetting(Label label, int16_t category, Label tip = kUsualTip) {
        constexpr int16_t kLabels = 9877, kLabelHeight = 20;
        const slider_object* slider = get_slider_object(category);
        if (!slider) return;
        const packed_palette_obj header{.type = ControlType::Label,
                                        .hit_rect = {0, 0, kLabelHeight, 0},
                                        .draw_rect = {0, 0, kLabelHeight, 0},
                                        .name = IndexedString(kLabels, label)};
        AddTempBrushObject(std::make_unique<text_object>(header, packed_text_object{}));
        x += kBarGapAfterLabel;
        // Reads subst_controls_on as the field is made, so the caller must set it before the call.
        auto field =
            std::make_unique<edit_text_object>(*slider, &bar, &state, subst_controls_on ? kSubstitutionControl : 0);
        if (tip != kUsualTip) field->tool_tip = IndexedString(kLabels, tip);
        field->AddRemoveUpdateTable(true);
        AddTempBrushObject(std::move(field));
        x += kBarGap;
    }

    void AddCaution() {
        constexpr Rect kPlace = {0, 0, 20, 20};
        packed_quickdraw_rect_object area;
        area.update_category = "Brush Caution Icon";
        const packed_palette_obj header{.type = ControlType::DrawingArea, .hit_rect = kPlace, .draw_rect = kPlace};
        AddTempBrushObject(std::make_unique<quickdraw_rect_object>(header, area));
    }
};

} // namespace

void UpdateBrushPropBar() {
    palette* bar = CPaletteMgr::GetAt(PaletteNumber::Controls);
    const auto* tool =
        std::ranges::find(kToolStates, Tessary::Umbrane::Tools::CToolSelector::CurrentTool(), &ToolState::tool);
    if (tool == std::end(kToolStates)) tool = kToolStates; // the brush tool's, for when it is taken again
    palette_state* state = bar ? bar->find_state(tool->state) : nullptr;
    if (!state) return;
    RemoveTempBrushControls(*state);
    // Taken after the removal, or the old temporary controls would count as lasting and the row
    // would start behind them.
    std::vector<palette_obj*> lasting = state->controls.Items();
    palette_obj* reset = nullptr; // stays the last
    if (!lasting.empty() && lasting.back()->type == ControlType::PictureButton) {
        reset = lasting.back();
        lasting.pop_back();
    }
    Row row{*bar, *state, (lasting.empty() ? 0 : lasting.back()->draw_rect.right) + kBarGap};

    const BrushDefinition& brush = *BrushSubstitution::instance().getCurrentBrush();
    const bool round = brush.dab_type == DabType::Circular || brush.dab_type == DabType::SinglePixel;
    const bool textured = brush.dab_type == DabType::StaticBristle || brush.dab_type == DabType::Captured;
    update_substitution_globals();
    subst_controls_on = tool->own_brush;
    row.AddSetting(kSize, UpdateCategory::BrushSize);
    // The label depends on dab and method, while the setting behind it stays the same: a round
    // plugin brush shows its opacity as strength. Grain is treated likewise below, and left out
    // for brushes that don't use it.
    row.AddSetting(round && get_methods_category() == MethodCategory::Plugin ? kStrength : kOpacity,
                   UpdateCategory::BrushOpacity, opacity_tip(brush));
    if (brush.uses_grain())
        row.AddSetting(textured && get_methods_category() == MethodCategory::Drip ? kPull : kGrain,
                       UpdateCategory::BrushGrain);
    subst_controls_on = false;
    if (!tool->own_brush) row.AddCaution();
    if (reset) {
        // Shifted sideways only. Putting it back at the end of the controls matters as well: the
        // next call recognizes it by being the last.
        reset->translate(row.x - reset->draw_rect.left, 0);
        state->controls.PushBack(state->controls.Remove(reset));
    }

    Rect all;
    InvalWindowRect(bar->window, GetWindowPortBounds(bar->window, &all));
}
