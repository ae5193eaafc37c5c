/*
 * Connects the settings and the position of the paper with the controls, the recorder and scripts.
 * A slider's value goes into paper_state and the paper is loaded again, while inverting works on
 * the cells in place and a new position only changes the origin used for reading. The setters of
 * the two switches don't record; the toggles and the script handlers do that after calling them.
 * paper_slider_respond and set_grain_position record by themselves.
 */
#include "Source/ContentLibraries/PaperSettings.h"

#include "Platform/Basics/FixMath.h"
#include "Source/ContentLibraries/GradientPreviews.h"
#include "Source/ContentLibraries/PreviewDrag.h"
#include "Source/Dialogs/Cursors.h"
#include "Source/Dialogs/FormDialog.h"
#include "Source/Palettes/UpdateCategories.h"
#include "Source/Program/ChangedSettings.h"
#include "Source/Program/Commands/CommandHandlers.h"
#include "Source/Scripting/Playback.h"
#include "Source/Scripting/PlayedSizes.h"
#include "Source/Scripting/TokenFields.h"
#include "Source/Scripting/Vocabulary.h"

#include <cstring>

namespace {

// Ties a member of grain_state to its control and its script parameter, so that the same functions
// serve all three sliders.
struct PaperSlider {
    Fixed grain_state::*value;
    int16_t category;
    int16_t parameter;
};
constexpr PaperSlider kScale{&grain_state::scale, UpdateCategory::PaperScale, parameter_scale_slider};
constexpr PaperSlider kContrast{&grain_state::contrast, UpdateCategory::PaperContrast, parameter_pp_contrast_slider};
constexpr PaperSlider kBrightness{&grain_state::brightness, UpdateCategory::PaperBrightness,
                                  parameter_pp_brightness_slider};

// Only stores and shows the value; the grain follows when the paper is loaded again.
void set(const PaperSlider& slider, Fixed value) {
    paper_state.*slider.value = value;
    update_fixed_dispatcher(slider.category, value, false);
}

bool handle_slider(const PaperSlider& slider, int16_t mode, session_channel* channel, char** cursor) {
    constexpr int16_t kLabel = 231;
    constexpr double kLeast = 0.25, kMost = 4;
    Fixed value = 0;
    if (!handle_parameter({slider.parameter, kReal, {kLabel}, kLeast, kMost}, &value, mode, channel, cursor))
        return false;
    if (mode != kPlayMode) return true;
    const playback_state& state = played_state(cursor);
    // The address tells which slider it is, so callers have to pass kScale itself and not a copy.
    if (&slider == &kScale && state.mapping) {
        // The scale follows the size at which the script is played: a recorded 1.0 with a scale_x
        // of 2 plays at 2.0, and 1.0 is put back afterwards.
        const Fixed recorded = std::exchange(value, FixedProduct(value, state.scale_x));
        put_back_after_playing(slider.parameter, [recorded, played = value] {
            // A scale that has been changed again in the meantime is left alone.
            if (paper_state.scale == played) paper_slider_respond(kScale.value, recorded);
        });
    }
    paper_slider_respond(slider.value, value);
    return true;
}

bool handle_switch(int16_t parameter, int16_t label, void (*set_switch)(bool), int16_t mode, session_channel* channel,
                   char** cursor) {
    const auto change = [&](bool on) {
        set_switch(on);
        rec_short_parameter_change(parameter, on);
    };
    return handle_check_box(parameter, label, change, mode, channel, cursor);
}

} // namespace

void set_paper_scale(Fixed scale) { set(kScale, scale); }

// Each load starts from the stored record, so the effects of contrast and brightness don't pile up
// over several changes.
void reload_paper(bool dragging) {
    load_fill_pattern(cur_grain_name);
    update_void_dispatcher(UpdateCategory::PaperSquare, dragging);
    set_arrow_cursor();
}

void paper_slider_respond(Fixed grain_state::*setting, Fixed value) {
    // What is neither the scale nor the contrast is taken as the brightness.
    const PaperSlider& slider = setting == kScale.value ? kScale : setting == kContrast.value ? kContrast : kBrightness;
    set(slider, value);
    reload_paper(false);
    rec_long_parameter_change(slider.parameter, value);
}

static Point square_origin;

void compute_paper_square(Handle pic, const Rect&, int16_t message) {
    if (message != kComputePixels) return;
    const PicView view(pic);
    // Adding the grain's position cancels its subtraction in read_grain, so the preview depends on
    // its own origin and not on where the paper lies on the canvas.
    for (int y = 0; y < view.height; ++y)
        grain_get_expanded(static_cast<int16_t>(y + square_origin.v + grain_row_org),
                           static_cast<int16_t>(square_origin.h + grain_col_org), static_cast<int16_t>(view.width),
                           view.row(y));
    // grain_get_expanded puts the grey into the top byte as well.
    for (uint32_t& pixel : view.all())
        pixel &= 0x00FFFFFF;
}

void drag_paper_square() { drag_preview(square_origin, UpdateCategory::PaperSquare); }

void init_paper_textures() {
    // Each value is set to itself, just to bring the controls up to date; nothing is loaded.
    for (const PaperSlider& slider : {kScale, kContrast, kBrightness})
        set(slider, paper_state.*slider.value);
    update_bool_dispatcher(UpdateCategory::PaperInverted, paper_state.inverted, false);
    update_bool_dispatcher(UpdateCategory::DirectionalGrain, directional_grain, false);
    show_paper();
}

void set_grain_inverted(bool inverted) {
    // invert_grain turns over whatever is there, so a second call with the same value would undo
    // the inversion.
    if (inverted == paper_state.inverted) return;
    paper_state.inverted = inverted;
    update_bool_dispatcher(UpdateCategory::PaperInverted, inverted, false);
    // No load is needed, because load_fill_pattern inverts last, too, and both ways lead to the
    // same cells.
    invert_grain();
    update_void_dispatcher(UpdateCategory::PaperSquare, false);
    changed_mask |= ChangedSetting::Paper;
}

// This flag doesn't affect the cells, so the paper isn't loaded again.
void set_directional_grain(bool directional) {
    directional_grain = directional;
    update_bool_dispatcher(UpdateCategory::DirectionalGrain, directional, false);
}

void toggle_invert_grain() {
    set_grain_inverted(!paper_state.inverted);
    // Recorded after the change, so that the script gets the new state.
    rec_short_parameter_change(parameter_invert_check_box, paper_state.inverted);
}

void toggle_directional_paper_grain() {
    set_directional_grain(!directional_grain);
    rec_short_parameter_change(parameter_dirgrain_checkbox, directional_grain);
}

bool proc_scale_slider(int16_t mode, session_channel* channel, token_header*, char** cursor, bool) {
    return handle_slider(kScale, mode, channel, cursor);
}
bool proc_pp_contrast_slider(int16_t mode, session_channel* channel, token_header*, char** cursor, bool) {
    return handle_slider(kContrast, mode, channel, cursor);
}
bool proc_pp_brightness_slider(int16_t mode, session_channel* channel, token_header*, char** cursor, bool) {
    return handle_slider(kBrightness, mode, channel, cursor);
}
bool proc_invert_check_box(int16_t mode, session_channel* channel, token_header*, char** cursor, bool) {
    return handle_switch(parameter_invert_check_box, 230, set_grain_inverted, mode, channel, cursor);
}
bool proc_dirgrain_checkbox(int16_t mode, session_channel* channel, token_header*, char** cursor, bool) {
    return handle_switch(parameter_dirgrain_checkbox, 504, set_directional_grain, mode, channel, cursor);
}

namespace {

// kFields reaches the members by their offsets and as shorts, so the two have to be changed
// together.
struct position {
    int16_t oper = 0, row = 0, column = 0;
};
// Rows and columns have to fit an int16_t, which ends at 32767.
constexpr double kFarthest = 30000;
constexpr token_field kFields[] = {
    {"oper", kShortField, offsetof(position, oper), 0, 2, {227}},
    {"row", kShortField, offsetof(position, row), 0, kFarthest, {228}},
    {"column", kShortField, offsetof(position, column), 0, kFarthest, {229}},
};

} // namespace

Point grain_position() { return {grain_row_org, grain_col_org}; }

void set_grain_position(Point place) {
    // No cells move: read_grain subtracts the origin and wraps the rest, so an origin beyond the
    // paper's size works as well. With 100 rows, an origin of 250 puts the first row at canvas
    // rows 50, 150 and 250.
    grain_row_org = place.v;
    grain_col_org = place.h;
    rec_grain_position();
}

void rec_grain_position() {
    const position place{.row = grain_row_org, .column = grain_col_org};
    rec_fields(token_grain_position_change, kFields, &place);
}

void CMDSetGrainPosition(const CMDParams&) {
    constexpr int16_t kDialog = 1319;
    position place{.row = grain_row_org, .column = grain_col_org};
    FormDialog asking(kDialog);
    asking.AddNumber(3, place.column, 0, kFarthest);
    asking.AddNumber(4, place.row, 0, kFarthest);
    // A Point takes the row first, although the column has the lower item number in the dialog.
    // Nothing changes or is recorded when the dialog is cancelled.
    if (asking.DoModal()) set_grain_position({place.row, place.column});
}

bool proc_grain_position_change(int16_t mode, session_channel* channel, token_header* header, char** cursor,
                                bool alternate) {
    position place;
    // Older texts say "col".
    if (mode == kParseMode &&
        std::string_view(*cursor, std::strcspn(*cursor, "\r")).find("column") == std::string_view::npos) {
        // Only the line being parsed was searched, up to its return character, so a "column"
        // further down doesn't count. The table is constant and shared, so the keyword is changed
        // in a copy.
        token_field fields[] = {kFields[0], kFields[1], kFields[2]};
        fields[2].keyword = "col";
        return handle_fields(token_grain_position_change, fields, &place, mode, channel, header, cursor, alternate);
    }
    if (!handle_fields(token_grain_position_change, kFields, &place, mode, channel, header, cursor, alternate))
        return false;
    // Only playing moves the paper; in the other modes the fields are just converted.
    if (mode == kPlayMode) set_grain_position({place.row, place.column});
    return true;
}
