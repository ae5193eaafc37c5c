// What the controls of the layer panel, the layer adjuster and the crop tool do.
#include "Source/CanvasOps/Crop.h"
#include "Source/CanvasOps/Layers/BlendMenu.h"
#include "Source/CanvasOps/Layers/LayerAttributes.h"
#include "Source/CanvasOps/Layers/LayerCommands.h"
#include "Source/CanvasOps/Layers/LayerPanel.h"
#include "Source/CanvasOps/Layers/LayerSettings.h"
#include "Source/Dialogs/DialogPopups.h"
#include "Source/Dialogs/DialogSliders.h"
#include "Source/Document/Changes.h"
#include "Source/Document/Picture.h"
#include "Source/Palettes/ControlTables.h"
#include "Source/Palettes/UpdateCategories.h"
#include "Source/Program/Preferences.h"

// Entries pair a control's name with what it does. Those made by choice and fixed hand their value
// to the callback, which sets it and then calls the matching respond procedure, so the setting is
// in place before the response to it runs.
void add_layer_controls(ControlTables& t) {
    add_layer_list_rows(t);
    // Rows of this menu go through blend_method_in_row, since a row is not itself a method number;
    // the depth choice below is passed on as the method unchanged.
    t.choice("Set Floater Composite Method", [](int16_t row) {
        set_composite_method(blend_method_in_row(row));
        respond_composite_menu();
    });
    t.choice("Set Floater Composite Depth", [](int16_t method) {
        set_composite_depth_method(method);
        respond_composite_depth_menu();
    });
    t.fixed("Set Floater Opacity", [](Fixed opacity) {
        set_floater_opacity(opacity);
        opacity_floating_respond_proc();
    });
    t.fixed("Set Floater Feather", [](Fixed feather) {
        set_floater_feather(feather);
        feather_floating_respond_proc();
    });
    // A choice of 0 is passed on as 1. The menu entry below shifts the same way, so that mask
    // value 0 shows as row 1.
    t.choice("Set Floater Mask View Mode",
             [](int16_t choice) { masking_floating_respond_proc(static_cast<int16_t>(choice + 1)); });
    t.menu("Floater Mask View Mode",
           [](popup_record* popup) { *popup->selection = static_cast<int16_t>(get_item_mask_value() + 1); });
    t.menu("Floater Composite Method", [](popup_record* popup) { stuff_blend_menu(popup, algorithm); });
    t.menu("Floater Composite Depth",
           [](popup_record* popup) { *popup->selection = static_cast<int16_t>(depth_algorithm + 1); });
    // The first callback takes no argument: it reads the variable whose address the second one
    // gives to the slider. Both must name the same variable, or moving the slider would apply a
    // value it never wrote. Stroke width, opacity and feather are also registered under the same
    // names with fixed, where the value comes as an argument.
    t.slider(
        "Set Shape Stroke Width", [] { set_shape_linewidth(local_lineWidth); },
        [](slider* s) { s->value = &local_lineWidth; });
    t.slider(
        "Set Floater Opacity", [] { set_floater_opacity(floater_opacity); },
        [](slider* s) { s->value = &floater_opacity; });
    t.slider(
        "Set Floater Feather", [] { set_floater_feather(floater_feather); },
        [](slider* s) { s->value = &floater_feather; });
    t.onOff("Toggle Preserve Transparency", preserve_transparency_changeproc);
    t.onOff("Toggle Pick Up Underlying Color", pick_up_underlying_color_changeproc);

    t.onOff("Toggle Auto Select Layer", auto_select_layer_changeproc);
    t.documentButton("Move Plugin Floater To Front", front_btn_proc);
    t.documentButton("Move Plugin Floater Forwards One Layer", forwards_btn_proc);
    t.documentButton("Move Plugin Floater Back One Layer", backwards_btn_proc);
    t.documentButton("Move Plugin Floater To Back", back_btn_proc);
    t.documentButton("Trim Floater", trim_btn_proc);
    t.documentButton("Expand Floater", expand_btn_proc);
    t.button("Reset Layer Adjuster", [] { auto_select_layer_changeproc(false); });
    t.documentButton("Drop Floaters", drop_btn_proc);
    t.button("Toggle Drop Floater With Mask", toggle_drop_with_mask);
    t.button("Toggle Display Floater Marquee", toggle_display_item_marquee);
    // Clears the lock bit of the current layer alone, whatever its state, so repeating it changes
    // nothing. toggle_layer_lock would flip the bit and take the members along.
    t.documentButton("Unlock Floater", [] {
        if (!canvas::main_buffer || !canvas::main_buffer->current_layer) return;
        canvas::main_buffer->current_layer->flags &= ~kCruiserLocked;
        note_change(Change::layers);
    });
    t.onOff("Toggle Shape Fill", shape_fill_changeproc);
    t.fixed("Set Shape Stroke Width", [](Fixed width) {
        set_shape_linewidth(width);
        linewidth_shape_respond_proc();
    });

    t.onOff("Toggle Crop Aspect Ratio", toggle_crop_aspect_ratio);
    t.fixed("Set Crop Ratio Width", set_crop_ratio_width);
    t.fixed("Set Crop Ratio Height", set_crop_ratio_height);
    // Turns the constraint off and puts the ratio back to 1:1.
    t.button("Reset Crop", [] {
        toggle_crop_aspect_ratio(false);
        set_crop_ratio_width(kFixedOne);
        set_crop_ratio_height(kFixedOne);
    });

    // Sends the stored preferences out once, so that what listens to these categories begins with
    // the saved state and not at the first click on a toggle.
    t.atStart([] {
        update_bool_dispatcher(UpdateCategory::PreserveTransparency, prefs.preserve_transparency, false);
        update_bool_dispatcher(UpdateCategory::PickUpUnderlyingColor, prefs.pick_up_underlying_color, false);
        update_bool_dispatcher(UpdateCategory::AutoSelectLayer, prefs.auto_select_layer, false);
        update_crop_info();
        note_change(Change::layers);
    });
}
