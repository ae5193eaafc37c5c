/*
 * Applies the choice of how a brush's colour varies and whether the brush takes its colour from
 * the clone source, and keeps the palette controls in step. The setters write the current brush
 * definition first and then refresh titles, dimming and colours from it; the script handlers go
 * through the same setters when a command is played. Recording differs between the two: the type
 * setter records itself, while set_clone_sample records nothing, so the toggle and the script
 * handler add the record.
 */
#include "Source/brushcontrols/ColourVariability.h"

#include "Platform/Basics/Text.h"
#include "RIPLib/Source/BrushEngine/PenType.h"
#include "Source/BrushLibrary/BrushDefinition.h"
#include "Source/Colour/ColourState.h"
#include "Source/Core/ResourceHelpers.h"
#include "Source/Dialogs/Hints.h"
#include "Source/DocumentView/Tools/BrushTool.h"
#include "Source/Palettes/UpdateCategories.h"
#include "Source/Scripting/Vocabulary.h"
#include "Source/brushcontrols/BrushSettings.h"
#include "Source/brushcontrols/BrushUse.h"
#include "Source/brushcontrols/DabAndStrokeType.h"

using Tessary::Umbrane::Tools::CToolSelector;

void show_color_variability_type() {
    constexpr int16_t kNames = 1011, kSliders = 3; // for HSV and then RGB: three titles, three tips
    const int16_t type = bdef.color_variability_type;
    update_short_dispatcher(UpdateCategory::ColorVariabilityType, type, false);
    // The shown type is refreshed even for a brush without colour variability; its slider texts
    // are left as they were.
    if (!brush_uses(BrushUse::ColorVariability)) return;
    for (int16_t i = 0; i < kSliders; ++i) {
        // Entries count from 1 and each type takes six, titles before tips. For type 1 and the
        // second slider the title is entry 1 + 6 + 1 = 8 and the tip 1 + 6 + 4 = 11.
        const auto text = [&](int entry) {
            return PStr(IndexedString(kNames, static_cast<int16_t>(1 + 2 * kSliders * type + entry)));
        };
        // Adding i works only as long as the categories of the three sliders are consecutive,
        // beginning with the hue.
        const auto category = static_cast<int16_t>(UpdateCategory::ColorVariabilityHue + i);
        set_slider_title_in_updt_cat(category, text(i));
        set_slider_tt_in_updt_cat(category, text(kSliders + i));
    }
}

void set_color_variability_type(int16_t type) {
    // Written first, since show_color_variability_type reads the type back from the definition.
    bdef.color_variability_type = type;
    show_color_variability_type();
    dim_brush_controls();
    rec_short_parameter_change(parameter_color_variability_type, type);
    set_standard_store_level_procs();
    color_squares_update(true, true);
    set_up_new_brushes();
}

// --- Colour from the clone source

void set_clone_sample(bool on) {
    bdef.clone_sample = on;
    update_short_dispatcher(UpdateCategory::UseCloneColor, on, false);
    // With a tool in hand that doesn't brush, the chosen colours stay enabled even while the brush
    // clones.
    show_colors_cloned(on && CToolSelector::GetCurrentTool()->IsBrushingTool());
    dim_brush_controls();
}

void show_colors_cloned(bool cloned) {
    for (const int16_t colors : {UpdateCategory::CurrentColor, UpdateCategory::BackgroundColor})
        enable_disable_objects_in_updt_cat(!cloned, colors, false);
    update_bool_dispatcher(UpdateCategory::UseCloneColorButton, cloned, false);
}

void tell_color_source() {
    constexpr int16_t kCurrentColorAgain = 232, kSourceColors = 242;
    show_hint(bdef.clone_sample ? kSourceColors : kCurrentColorAgain);
}

void toggle_use_clone_color() {
    set_clone_sample(!bdef.clone_sample);
    // With another tool in hand nothing shows it.
    if (!CToolSelector::GetCurrentTool()->IsBrushingTool()) tell_color_source();
    // Recorded after the flip, so the script holds the new state and not the fact of a toggle.
    rec_short_parameter_change(parameter_clone_sample_check_box, bdef.clone_sample);
}

// --- Scripts

bool proc_color_variability_type(int16_t mode, session_channel* channel, token_header*, char** cursor, bool) {
    int32_t type = 0;
    if (!handle_parameter({parameter_color_variability_type, kNumber, {45, list_row::kRadioButtons, 4}}, &type, mode,
                          channel, cursor))
        return false;
    if (mode == kPlayMode) set_color_variability_type(static_cast<int16_t>(type));
    return true;
}

bool proc_clone_sample_check_box(int16_t mode, session_channel* channel, token_header*, char** cursor, bool) {
    const auto change = [](bool on) {
        set_clone_sample(on);
        rec_short_parameter_change(parameter_clone_sample_check_box, on);
    };
    return handle_check_box(parameter_clone_sample_check_box, 15, change, mode, channel, cursor);
}
