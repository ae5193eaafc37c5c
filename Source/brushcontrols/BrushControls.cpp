// What the controls of the brush's settings do: a row for each line of the three tables, and the few that are special.
#include "Source/Dialogs/DialogSliders.h"
#include "Source/DocumentView/Tools/SnapToShape.h"
#include "Source/Palettes/ControlTables.h"
#include "Source/Scripting/Vocabulary.h"
#include "Source/WetMedia/Impasto.h"
#include "Source/brushcontrols/BrushSettings.h"
#include "Source/brushcontrols/ColourVariability.h"
#include "Source/brushcontrols/DabAndStrokeType.h"
#include "Source/brushcontrols/MediaControls.h"
#include "Source/brushcontrols/SizeOpacityGrain.h"
#include "Source/brushcontrols/WaterControls.h"

namespace {

// The callbacks keep a reference to their row, which is sound because the rows lie in constant
// tables that outlive the controls.
void add_table_rows(ControlTables& t) {
    for (const BrushSlider& setting : brush_sliders()) {
        // These two are registered by add_shared_slider instead, as their fields may have to show
        // the substituted value.
        if (setting.value == &global_opacity || setting.value == &global_grain) continue;
        t.slider(
            setting.function, [&setting] { brush_slider_dragged(setting); },
            [&setting](slider* s) { s->value = setting.value; });
        t.fixed(setting.function, [&setting](Fixed value) {
            // set_brush_slider neither records nor builds dabs, so a typed number must go through
            // the release step as well.
            set_brush_slider(setting, value);
            brush_slider_released(setting);
        });
    }
    for (const BrushSwitch& setting : brush_switches())
        t.onOff(setting.function, [&setting](bool on) { turn_brush_switch(setting, on); });
    for (const BrushExpression& setting : brush_expressions())
        t.choice(setting.function, [&setting](int16_t item) { choose_brush_expression(setting, item); });
}

// Their fields in the property bar may stand for the brush of the tool in hand.
void add_shared_slider(ControlTables& t, std::string_view name, Fixed* own, Fixed* substituted, void (*dragged)(),
                       void (*set)(Fixed, bool), void (*released)()) {
    // subst_controls_on is read each time the slider is set up, not when it is registered, so one
    // row can point at either value.
    t.slider(name, dragged, [=](slider* s) { s->value = subst_controls_on ? substituted : own; });
    t.special(name, [=](const ControlCall& call) {
        // A call that carries no number leaves the brush alone.
        if (!call.fixed()) return;
        set(*call.fixed(), call.modifiers == kSubstitutionControl);
        // Entering a number ends the change at once, so the work that a drag leaves for its
        // release is done here.
        released();
    });
}

// The slider writes straight into value, so the drag callback passes that same number to set to
// bring its consequences about. Dragging records nothing here, while a number given through fixed
// is recorded under parameter.
void add_plain_slider(ControlTables& t, std::string_view name, Fixed* value, void (*set)(Fixed), int16_t parameter) {
    t.slider(
        name, [=] { set(*value); }, [=](slider* s) { s->value = value; });
    t.fixed(name, [=](Fixed now) {
        set(now);
        // The number is recorded as it was given, after set has run.
        rec_long_parameter_change(parameter, now);
    });
}

} // namespace

// Only registers callbacks; no setting of the brush changes here.
void add_brush_controls(ControlTables& t) {
    add_table_rows(t);
    add_shared_slider(t, "Set Brush Size", &pdw_max_radius_log, subst_max_radius_log.address(), brush_size_dragged,
                      set_max_radius_log, brush_size_released);
    add_shared_slider(t, "Set Brush Opacity", &global_opacity, subst_opacity.address(), brush_opacity_dragged,
                      set_brush_opacity, brush_opacity_released);
    add_shared_slider(t, "Set Brush Grain", &global_grain, &subst_grain, brush_grain_dragged, set_brush_grain,
                      brush_grain_released);
    add_plain_slider(t, "Set Brush Dryout", &global_resat_taper, set_resat_taper, parameter_resat_taper_slider);
    add_plain_slider(t, "Set Min Spread", &global_min_spread, set_min_spread, parameter_min_spread_slider);

    t.choice("Set Dab Type", choose_dab_type);
    t.choice("Set Stroke Type", set_stroke_type);
    t.choice("Set Brush Source", choose_brush_source);
    // Items count from 0, so the menu must keep the order of DabProfile from Cusp on: item 2 gives
    // Cusp + 2. The oil tips below count from SoftRound in the same way.
    t.choice("Set Brush Tip", [](int16_t index) { set_brush_tip(DabProfile::Cusp + index); });
    t.choice("Set Artists' Oils Brush Tip", [](int16_t index) { set_brush_oil_tip(DabProfile::SoftRound + index); });
    t.choice("Set Color Variability Type", set_color_variability_type);
    t.choice("Set Impasto Draw To", draw_to_changeproc);
    t.choice("Set Impasto Depth Method", depth_method_changeproc);
    t.documentButton("Impasto Lighting", [] { impasto_dialog(); });
    t.choice("Set Brush Rividi Der Type", set_liquid_ink_type);
    t.button("Toggle Align to Path", toggle_align_to_path);

    t.pictureDraw("Wind Direction", wind_direction_calc);
    t.pictureHit("Wind Direction", wind_direction_hit);
    // Handed over as a callback, not called here.
    t.atStart(show_brush_settings);
}
