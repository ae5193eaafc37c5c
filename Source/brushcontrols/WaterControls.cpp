#include "Source/brushcontrols/WaterControls.h"

#include "Source/BrushLibrary/BrushDefinition.h"
#include "Source/Document/Picture.h"
#include "Source/Palettes/UpdateCategories.h"
#include "Source/Scripting/TokenFields.h"
#include "Source/Scripting/Vocabulary.h"
#include "Source/Shell/Preferences.h"
#include "Source/WetMedia/DigitalWet.h"

void rec_dry() { rec_token(token_dry); }

static picture* target_of_scripts() {
    canvas* document = canvas::main_buffer;
    return document && document->current_layer ? dynamic_cast<picture*>(document->current_layer) : document;
}

bool proc_dry(int16_t mode, session_channel* channel, token_header* header, char** cursor, bool alternate) {
    if (!handle_bare_token(token_dry, mode, channel, header, cursor, alternate)) return false;
    picture* target = mode == kPlayMode ? target_of_scripts() : nullptr;
    if (target && target->digital_wet) DigitalWet::DryAll(target, global_wet_fringe);
    return true;
}

bool proc_diffuse_wet_layer(int16_t mode, session_channel* channel, token_header* header, char** cursor,
                            bool alternate) {
    if (!handle_bare_token(token_diffuse_wet_layer, mode, channel, header, cursor, alternate)) return false;
    picture* target = mode == kPlayMode ? target_of_scripts() : nullptr;
    if (target && target->digital_wet)
        target->digital_wet->PostDiffuse(target, canvas::main_buffer, get_prefs_preserve_transparency());
    return true;
}

// --- The wind

namespace {

struct wind {
    float direction = 0; // radians
};
constexpr token_field kWind[] = {{nullptr, kFloatField, offsetof(wind, direction), 0, 6.2831855, {320}, false, "%f"}};

} // namespace

void rec_wind_direction_change() {
    const wind now{bdef.diffuse_direction};
    rec_fields(token_wind_direction_change, kWind, &now);
}

bool proc_wind_direction_change(int16_t mode, session_channel* channel, token_header* header, char** cursor,
                                bool alternate) {
    wind recorded;
    if (!handle_fields(token_wind_direction_change, kWind, &recorded, mode, channel, header, cursor, alternate))
        return false;
    if (mode != kPlayMode) return true;
    bdef.diffuse_direction = recorded.direction;
    update_void_dispatcher(UpdateCategory::WindDirection, true);
    return true;
}
