/*
 * Holds the setters behind the layer panel's check boxes, and the script commands that use the
 * same setters. A setter stores the value, brings the display or the pen up to date where the
 * setting concerns them, tells the controls and records the change for scripts. The toggles pass
 * the opposite of the stored value to a setter, so a change from a command or a script takes the
 * same path.
 */
#include "Source/CanvasOps/Layers/LayerSettings.h"

#include "RIPLib/Source/BrushEngine/PenType.h"
#include "Source/Document/LayerTree.h"
#include "Source/Document/Picture.h"
#include "Source/DocumentView/Redraw.h"
#include "Source/Palettes/UpdateCategories.h"
#include "Source/Program/Commands/CommandHandlers.h"
#include "Source/Program/Preferences.h"
#include "Source/Scripting/TokenFields.h"
#include "Source/Scripting/Vocabulary.h"
#include "Source/Selections/FloatingSelection.h"
#include "Source/strokes/StrokeDriver.h"

bool display_item_marquee = true;

// Strokes on the current layer heed the settings from now on.
static void rebuild_pen() {
    // Without an active item, or with one that is no layer, such as a shape or a group, the pen is
    // left alone.
    if (!active_item() || active_item()->kind != CruiserKind::Layer) return;
    set_drawing_buffer();
    set_pen_type();
}

void display_marquee_changeproc(bool on) {
    display_item_marquee = on;
    inval_layer_choices();
    rec_short_parameter_change(parameter_show_selection_marquee, on);
    update_bool_dispatcher(UpdateCategory::FloaterShowMarquee, on, false);
}
void toggle_display_item_marquee() { display_marquee_changeproc(!display_item_marquee); }
void CMDToggleLayerMarquee(const CMDParams& params) {
    if (params.mayRun) toggle_display_item_marquee();
}

void store_on_drop_changeproc(bool on) {
    drop_store_mask = on;
    rec_short_parameter_change(parameter_drop_with_mask, on);
    update_bool_dispatcher(UpdateCategory::FloaterDropWithMask, on, false);
}
void toggle_drop_with_mask() { store_on_drop_changeproc(!drop_store_mask); }

void auto_select_layer_changeproc(bool on) {
    prefs.auto_select_layer = on;
    update_bool_dispatcher(UpdateCategory::AutoSelectLayer, on, false);
    rec_short_parameter_change(parameter_auto_select_layer, on);
}

void preserve_transparency_changeproc(bool on) {
    prefs.preserve_transparency = on;
    // The preference is stored first, so that the pen is set up with the new value.
    rebuild_pen();
    update_bool_dispatcher(UpdateCategory::PreserveTransparency, on, false);
    rec_short_parameter_change(parameter_preserve_transparency, on);
    // Playing back the line above switches picking up colour off, so a script needs this second
    // line to have it on again.
    if (prefs.pick_up_underlying_color) rec_short_parameter_change(parameter_pick_up_underlying_color, 1);
}

void pick_up_underlying_color_changeproc(bool on) {
    prefs.pick_up_underlying_color = on;
    rebuild_pen();
    update_bool_dispatcher(UpdateCategory::PickUpUnderlyingColor, on, false);
    rec_short_parameter_change(parameter_pick_up_underlying_color, on);
}

// --- In scripts

bool proc_show_selection_marquee(int16_t mode, session_channel* channel, token_header*, char** cursor, bool) {
    return handle_check_box(parameter_show_selection_marquee, 118, display_marquee_changeproc, mode, channel, cursor);
}

bool proc_drop_with_mask(int16_t mode, session_channel* channel, token_header*, char** cursor, bool) {
    return handle_check_box(parameter_drop_with_mask, 117, store_on_drop_changeproc, mode, channel, cursor);
}

bool proc_auto_select_layer(int16_t mode, session_channel* channel, token_header*, char** cursor, bool) {
    return handle_check_box(parameter_auto_select_layer, 438, auto_select_layer_changeproc, mode, channel, cursor);
}

bool proc_preserve_transparency(int16_t mode, session_channel* channel, token_header*, char** cursor, bool) {
    const auto change = [](bool on) {
        // Runs for either value of the box: after this command picking up colour is off, until a
        // command of its own follows.
        pick_up_underlying_color_changeproc(false);
        preserve_transparency_changeproc(on);
    };
    return handle_check_box(parameter_preserve_transparency, 439, change, mode, channel, cursor);
}

bool proc_pick_up_underlying_color(int16_t mode, session_channel* channel, token_header*, char** cursor, bool) {
    // Unlike the command before, this one leaves the other setting as it is.
    return handle_check_box(parameter_pick_up_underlying_color, 483, pick_up_underlying_color_changeproc, mode, channel,
                            cursor);
}
