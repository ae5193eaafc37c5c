/*
 * Carries size, opacity and grain between the controls and two brushes, the main one and its
 * substitute. Controls work on globals, which hold sizes as logarithms, while the brush
 * definitions hold plain radii. During a drag the values are stored and shown; the release then
 * records them, and the update functions go the other way and refill the globals from the brushes.
 * Scripts are played through the same setters, with the middle and spread of older ones first
 * turned into a radius and a smallest fraction.
 */
#include "Source/brushcontrols/SizeOpacityGrain.h"

#include "RIPLib/Source/BrushEngine/BrushState.h"
#include "RIPLib/Source/BrushEngine/EngineMath.h"
#include "Source/BrushLibrary/BrushBuild.h"
#include "Source/BrushLibrary/BrushDefinition.h"
#include "Source/BrushLibrary/MethodControls.h"
#include "Source/Dialogs/Hints.h"
#include "Source/DocumentView/Tools/BrushSubstitution.h"
#include "Source/Palettes/UpdateCategories.h"
#include "Source/Scripting/Playback.h"
#include "Source/Scripting/PlayedSizes.h"
#include "Source/Scripting/TokenFields.h"
#include "Source/Scripting/Vocabulary.h"
#include "Source/brushcontrols/BrushSettings.h"
#include "Source/brushcontrols/DabAndStrokeType.h"

namespace Framework = Tessary::Umbrane::Framework;

Fixed pdw_max_radius_log = 0;
// Size and opacity are data sources whose listeners below pass a change on to the substitute. The
// grain is a plain number, so brush_grain_dragged has to store it itself.
Framework::DataSource<Fixed> subst_max_radius_log(Framework::DataSourceNames::kBrushSubstitutionRadius, 0);
Framework::DataSource<Fixed> subst_opacity(Framework::DataSourceNames::kBrushSubstitutionOpacity, 0);
Fixed subst_grain = 0;
bool subst_controls_on = false;

namespace {

float as_float(Fixed value) { return static_cast<float>(value) / kFixedOne; }

// Null when there is none to set.
BrushDefinition* brush_to_set(bool substitution) {
    BrushSubstitution& brushes = BrushSubstitution::instance();
    return substitution ? brushes.getSubstitution() : brushes.getMainBrush();
}

// Gives the tool's brush what a control has written into one of its sources.
struct SubstitutionListener : Framework::IDataListener {
    // The source is given the address of this object, so a listener must live as long as its
    // source can notify; the two below are globals for that.
    SubstitutionListener(Framework::DataSource<Fixed>& source, void (*store)(BrushDefinition&)) : take(store) {
        source.registerForChangeNotifications(this, false);
    }
    void onSourceChanged(const Framework::IDataSource*) override {
        if (BrushDefinition* brush = brush_to_set(true)) take(*brush);
    }
    void (*take)(BrushDefinition&);
};
// Defined after the sources on purpose of order: globals of one file are constructed from top to
// bottom, and a source must exist before a listener registers with it.
SubstitutionListener Substitution_Radius(subst_max_radius_log, [](BrushDefinition& brush) {
    // Compared as logarithms, so a notification without a real change doesn't shift the radius by
    // the rounding of FixLog and FixExp.
    if (FixLog(to_fixed(brush.radius)) != subst_max_radius_log) brush.radius = as_float(FixExp(subst_max_radius_log));
});
SubstitutionListener Substitution_Opacity(subst_opacity, [](BrushDefinition& brush) {
    if (to_fixed(brush.opacity) != subst_opacity) brush.opacity = as_float(subst_opacity);
});

void size_changed(bool live) {
    set_up_new_brushes();
    update_fixed_dispatcher(UpdateCategory::BrushSize, pdw_max_radius_log, live);
    draw_brush_preview(true);
}

} // namespace

void set_max_radius(Fixed radius, bool substitution) {
    BrushDefinition* brush = brush_to_set(substitution);
    // A radius that agrees in 16.16 keeps its exact float value. The logarithm below is updated
    // even when there is no brush to set.
    if (brush && to_fixed(brush->radius) != radius) brush->radius = as_float(radius);
    if (substitution)
        subst_max_radius_log = FixLog(radius);
    else
        pdw_max_radius_log = FixLog(radius);
    size_changed(false);
}

void set_max_radius_log(Fixed log, bool substitution) { set_max_radius(FixExp(log), substitution); }

void change_brush_size(float by) {
    constexpr float kSmallest = 1, kLargest = 750;
    const BrushSubstitution& brushes = BrushSubstitution::instance();
    // Steps from the radius of the current brush and stays within 1 and 750: radius 3 changed by
    // -5 gives 1 and not -2, and 748 changed by 5 gives 750.
    const float radius = std::clamp(brushes.getCurrentBrush()->radius + by, kSmallest, kLargest);
    set_max_radius(to_fixed(radius), brushes.getSubstitution() != nullptr);
    brush_size_released();
}

void brush_size_dragged() {
    // The main brush takes its radius here and the substitute through its listener, which the
    // notification wakes. Nothing is recorded until the release.
    if (BrushDefinition* brush = brush_to_set(false)) brush->radius = as_float(FixExp(pdw_max_radius_log));
    subst_max_radius_log.notify();
    size_changed(true);
}

void brush_size_released() {
    // The plain radius is recorded, not its logarithm, as proc_max_radius_slider reads it back
    // that way.
    rec_long_parameter_change(parameter_max_radius_slider, to_fixed(brush_to_set(false)->radius));
    standard_build_test();
}

void set_brush_opacity(Fixed opacity, bool substitution) {
    BrushDefinition* brush = brush_to_set(substitution);
    if (brush && to_fixed(brush->opacity) != opacity) brush->opacity = as_float(opacity);
    if (substitution)
        subst_opacity = opacity;
    else
        global_opacity = opacity;
    update_fixed_dispatcher(UpdateCategory::BrushOpacity, global_opacity, false);
}

void brush_opacity_dragged() {
    // The control has written both globals by now: the notification hands one to the substitute,
    // and the call after it hands the other to the main brush.
    subst_opacity.notify();
    set_brush_opacity(global_opacity, false);
}

void brush_opacity_released() {
    // Drops an opacity remembered from before a pattern was tried, so that a later change of kind
    // doesn't replace the value just chosen.
    opacity_chosen();
    rec_long_parameter_change(parameter_conc_slider, global_opacity);
    set_brush_state_opacity(global_opacity);
    if (global_opacity && get_methods_category() == MethodCategory::Drip) show_hint_once(kSmudgesAtZero);
}

void set_brush_grain(Fixed grain, bool substitution) {
    if (BrushDefinition* brush = brush_to_set(substitution)) brush->grain = as_float(grain);
    (substitution ? subst_grain : global_grain) = grain;
    update_fixed_dispatcher(UpdateCategory::BrushGrain, global_grain, false);
}

void brush_grain_dragged() {
    set_brush_grain(subst_grain, true);
    set_brush_grain(global_grain, false);
}

void brush_grain_released() {
    rec_long_parameter_change(parameter_opacity_slider, global_grain);
    set_brush_state_grain(global_grain);
}

void update_size_globals() {
    // Zero has no logarithm, so the radius counts as at least 1, the smallest step of 16.16. The
    // same holds for the substitute.
    pdw_max_radius_log = FixLog(std::max(to_fixed(bdef.radius), 1));
    update_substitution_globals();
}

void update_substitution_globals() {
    const BrushDefinition* brush = brush_to_set(true);
    // Without a substitute its globals keep their last values.
    if (!brush) return;
    subst_max_radius_log = FixLog(std::max(to_fixed(brush->radius), 1));
    subst_opacity = to_fixed(brush->opacity);
    subst_grain = to_fixed(brush->grain);
}

void show_brush_size() { update_fixed_dispatcher(UpdateCategory::BrushSize, pdw_max_radius_log, false); }

// --- Scripts

namespace {

constexpr double kLargestLog = 6.62008; // of the radius 750

// The size as older scripts have it: the middle between the largest and the smallest radius and how far they lie from
// it, both as logarithms.
struct SizeRange {
    double middle, spread;
};

SizeRange size_range() {
    const double largest = std::log(std::max(bdef.radius, 0x1p-16f));
    // The smallest radius is the largest times the fraction, so half of -log(fraction) is the
    // spread. Radius 100 with fraction 0.25 has the logarithm 4.605, spread 0.693 and middle
    // 3.912. With a fraction of 0 the smallest radius is taken as 1, whose logarithm is 0, which
    // makes the spread half of the largest.
    const double spread = bdef.min_radius_fraction > 0 ? std::log(double{bdef.min_radius_fraction}) / -2 : largest / 2;
    return {largest - spread, spread};
}

void set_size_range(const SizeRange& range) {
    // Undoes size_range: middle 3.912 and spread 0.693 give back the radius exp(4.605) = 100 and
    // the fraction exp(-1.386) = 0.25.
    set_max_radius(to_fixed(std::exp(range.middle + range.spread)), false);
    set_brush_slider(slider_of_parameter(parameter_min_radius_fraction_slider), to_fixed(std::exp(-2 * range.spread)));
}

} // namespace

void put_back_radius_after_playing(Fixed recorded) {
    // The radius as played is captured by value, so this must be called after it has been set. If
    // the brush has another radius by the time it is put back, that one stays.
    put_back_after_playing(parameter_max_radius_slider, [recorded, played = bdef.radius] {
        if (bdef.radius != played) return;
        set_max_radius(recorded, false);
        standard_build_test();
    });
}

bool proc_max_radius_slider(int16_t mode, session_channel* channel, token_header*, char** cursor, bool) {
    constexpr parameter_field kField{parameter_max_radius_slider, kReal, {51, list_row::kSlider}, 0, 750};
    Fixed radius = 0;
    if (!handle_parameter(kField, &radius, mode, channel, cursor)) return false;
    if (mode != kPlayMode) return true;
    set_max_radius(played_length(radius, played_state(cursor)), false);
    // Records the radius that the brush got, which played_length may have changed from the one in
    // the script.
    rec_long_parameter_change(parameter_max_radius_slider, to_fixed(bdef.radius));
    standard_build_test();
    if (played_state(cursor).mapping) put_back_radius_after_playing(radius);
    return true;
}

bool proc_radius_slider(int16_t mode, session_channel* channel, token_header*, char** cursor, bool) {
    constexpr parameter_field kField{parameter_radius_slider, kReal, {51, list_row::kSlider, 6}, 0, kLargestLog};
    Fixed mean = 0;
    if (!handle_parameter(kField, &mean, mode, channel, cursor)) return false;
    if (mode != kPlayMode) return true;
    // played_length works on plain lengths, so the logarithm is undone for it and taken again
    // afterwards.
    mean = FixLog(played_length(FixExp(mean), played_state(cursor)));
    // With the spread kept, the largest and the smallest radius change by the same factor.
    set_size_range({mean / double{kFixedOne}, size_range().spread});
    rec_long_parameter_change(parameter_radius_slider, mean);
    standard_build_test();
    return true;
}

bool proc_rdelta_slider(int16_t mode, session_channel* channel, token_header*, char** cursor, bool) {
    constexpr parameter_field kField{parameter_rdelta_slider, kReal, {52, list_row::kSlider, 7}, 0, 1};
    Fixed spread = 0;
    if (!handle_parameter(kField, &spread, mode, channel, cursor)) return false;
    if (mode != kPlayMode) return true;
    // With the middle kept, a wider spread raises the largest radius and lowers the smallest by
    // the same factor.
    set_size_range({size_range().middle, spread / double{kFixedOne}});
    rec_long_parameter_change(parameter_rdelta_slider, spread);
    standard_build_test();
    return true;
}
