#include "Source/CanvasOps/Layers/LayerAttributes.h"

#include "RIPLib/Source/BrushEngine/PenType.h"
#include "Source/Document/Picture.h"
#include "Source/Palettes/UpdateCategories.h"
#include "Source/Scripting/TokenFields.h"
#include "Source/Scripting/Vocabulary.h"
#include "Source/Shell/Preferences.h"
#include "Source/strokes/StrokeDriver.h"

namespace {

// Strokes on the current layer heed the settings from now on.
void rebuild_pen() {
    const canvas* doc = canvas::main_buffer;
    if (!doc || !doc->current_layer || doc->current_layer->kind != CruiserKind::Layer) return;
    set_drawing_buffer();
    set_pen_type();
}

} // namespace

void auto_select_layer_changeproc(bool on) {
    prefs.auto_select_layer = on;
    update_bool_dispatcher(UpdateCategory::AutoSelectLayer, on, false);
    rec_short_parameter_change(parameter_auto_select_layer, on);
}

void preserve_transparency_changeproc(bool on) {
    prefs.preserve_transparency = on;
    rebuild_pen();
    update_bool_dispatcher(UpdateCategory::PreserveTransparency, on, false);
    rec_short_parameter_change(parameter_preserve_transparency, on);
    if (prefs.pick_up_underlying_color) rec_short_parameter_change(parameter_pick_up_underlying_color, 1);
}

void pick_up_underlying_color_changeproc(bool on) {
    prefs.pick_up_underlying_color = on;
    rebuild_pen();
    update_bool_dispatcher(UpdateCategory::PickUpUnderlyingColor, on, false);
    rec_short_parameter_change(parameter_pick_up_underlying_color, on);
}

// --- In scripts

namespace {

bool handle_check_box(const parameter_field& field, void (*change)(bool), int16_t mode, session_channel* channel,
                      char** cursor) {
    int32_t on = 0;
    if (!handle_parameter(field, &on, mode, channel, cursor)) return false;
    if (mode == kPlayMode) change(on);
    return true;
}

} // namespace

bool proc_auto_select_layer(int16_t mode, session_channel* channel, token_header*, char** cursor, bool) {
    static constexpr parameter_field kField{parameter_auto_select_layer, kChecked, {438, list_row::kCheckBox}};
    return handle_check_box(kField, auto_select_layer_changeproc, mode, channel, cursor);
}

bool proc_preserve_transparency(int16_t mode, session_channel* channel, token_header*, char** cursor, bool) {
    static constexpr parameter_field kField{parameter_preserve_transparency, kChecked, {439, list_row::kCheckBox}};
    const auto change = [](bool on) {
        pick_up_underlying_color_changeproc(false);
        preserve_transparency_changeproc(on);
    };
    return handle_check_box(kField, change, mode, channel, cursor);
}

bool proc_pick_up_underlying_color(int16_t mode, session_channel* channel, token_header*, char** cursor, bool) {
    static constexpr parameter_field kField{parameter_pick_up_underlying_color, kChecked, {483, list_row::kCheckBox}};
    return handle_check_box(kField, pick_up_underlying_color_changeproc, mode, channel, cursor);
}
