/*
 * Keeps the current gradient's options in step between its record, the ramp_ globals that the
 * preview square draws from, and the controls. A new type or order is stored in the record and
 * then goes through options_changed(), which makes the gradient the fill, redraws and records. A
 * drag on the ring stores values through turn_to() as the pointer moves and calls
 * options_changed() once, at its end. Played script commands come in through the two proc_
 * functions, which store what they read, refresh the controls and record it again. While
 * spiral_angle holds a value, the ring works on spirality instead of the angle.
 */
#include "Source/ContentLibraries/GradientOptions.h"

#include "Platform/Basics/FixMath.h"
#include "Platform/Basics/Rounding.h"
#include "Platform/Basics/Text.h"
#include "Platform/Events/EventQueue.h"
#include "Source/ContentLibraries/Gradients.h"
#include "Source/ContentLibraries/PreviewDrag.h"
#include "Source/Core/ResourceHelpers.h"
#include "Source/Core/Utilities.h"
#include "Source/Framework/Controls/DisplayNames.h"
#include "Source/Palettes/UpdateCategories.h"
#include "Source/Program/ChangedSettings.h"
#include "Source/Program/Commands/MenuCategories.h"
#include "Source/Scripting/TextWriter.h"
#include "Source/Scripting/TokenForms.h"
#include "Source/Scripting/Vocabulary.h"
#include "Source/Selections/Fill/PaintBucket.h"
#include "Source/Workspaces/WorkspaceElements.h"

#include <numbers>

namespace {

std::optional<Fixed> spiral_angle; // of the pointer, while it winds a spiral

void show_colours(bool dragging) {
    for (const int16_t category :
         {UpdateCategory::GradPreview, UpdateCategory::LinearGrad, UpdateCategory::FillPreview})
        update_void_dispatcher(category, dragging);
}

// The number shown depends on spiral_angle: turns with one decimal while a spiral is wound,
// otherwise whole degrees. The sum with half of kFixedOne rounds to the nearest degree, and the
// clamp keeps the seam from reading 360: 359.6 degrees would round to 360 and is shown as 359.
void grad_angle_update_proc(bool dragging) {
    constexpr Fixed kDegreesInRadian = 3754925;
    constexpr int16_t kDegreesFormat = 106;
    const Fixed value = spiral_angle ? ramp_spirality : FixedProduct(ramp_angle, kDegreesInRadian);
    char text[32];
    if (spiral_angle) {
        std::snprintf(text, sizeof text, "%4.1f", 1.0 * value / kFixedOne);
        fix_decimal(text);
    } else {
        std::snprintf(text, sizeof text, IndexedString(kTextList, kDegreesFormat).c_str(),
                      std::clamp((value + kFixedOne / 2) >> 16, 0, 359));
    }
    update_fixed_dispatcher(UpdateCategory::GradAngle, value, dragging);
    update_text_dispatcher(UpdateCategory::GradAngle, PStr(text), dragging);
    update_void_dispatcher(UpdateCategory::GradAngleRing, dragging);
}

// The last step of a change that is already stored. It expects the record and the globals to hold
// the new values, because the controls and the recorded command are both filled from them here.
void options_changed() {
    constexpr int16_t kGradientCommands = 96;
    ramp_changed = true;
    changed_mask |= ChangedSetting::Gradient;
    external_set_fill_with(kFillGradient);
    show_colours(false);
    init_grads();
    update_menu_category(kGradientCommands, 0);
    rec_gradation_options();
}

Point middle_of(const Rect& ring) {
    return {static_cast<int16_t>((ring.top + ring.bottom) / 2 - 1),
            static_cast<int16_t>((ring.left + ring.right) / 2 - 1)};
}

// Against the clock from the right. On so small a ring a pixel is two degrees, and most gradients are to be level or
// upright: just beside an axis counts as on it. Farther out every angle can be had.
Fixed angle_in(const Rect& ring, Point where) {
    const Point middle = middle_of(ring);
    const auto settled = [](int way) { return std::abs(way) > 1 ? way : 0; };
    // Screen rows grow downward, so the vertical offset is taken as middle minus pointer to make
    // angles grow against the clock. A pointer straight below the middle gives minus a quarter
    // turn, which the next line lifts to three quarters, so the result stays within one turn from
    // 0.
    const Fixed angle = FixATan2(settled(where.h - middle.h), settled(middle.v - where.v));
    return angle < 0 ? angle + kFixedTurn : angle;
}

// Takes the pointer's angle while the button is down. It updates the record and the global
// together and redraws with the dragging flag set, but records nothing, so a long drag doesn't
// fill a script with steps.
void turn_to(Fixed angle) {
    if (spiral_angle) {
        Fixed step = angle - *std::exchange(spiral_angle, angle);
        // The angle jumps where the circle closes. Going from 350 to 10 degrees gives a step of
        // -340, which becomes +20 and adds 20/360, about 0.056 of a turn. Without this the spiral
        // would unwind by almost a whole turn at that point. Since steps add up, several rounds of
        // the pointer wind several turns.
        if (std::abs(step) > kFixedTurn / 2) step += step < 0 ? kFixedTurn : -kFixedTurn; // the shorter way round
        current_ramp().spirality = ramp_spirality += Truncate(1.0 * step / kFixedTurn * kFixedOne);
    } else {
        current_ramp().angle = ramp_angle = angle;
    }
    external_set_fill_with(kFillGradient);
    show_colours(true);
    grad_angle_update_proc(true);
}

// The options in the form in which they are recorded and played. kOptions reaches the fields by
// their offsets, so a field added or retyped here needs its entry there changed as well.
struct gradation_options {
    int16_t type = 0, order = 0;
    Fixed angle = 0, spirality = 0;
};
// A full turn in radians as a plain number, the upper limit for the recorded angle.
constexpr double kTurn = 1.0 * kFixedTurn / kFixedOne;
constexpr token_field kOptions[] = {
    {"type", kShortField, offsetof(gradation_options, type), 0, 255, {159, list_row::kRadioButtons, 4}},
    {"order", kShortField, offsetof(gradation_options, order), 0, 255, {163, list_row::kRadioButtons, 6}},
    {"angle", kFixedField, offsetof(gradation_options, angle), 0, kTurn, {169, list_row::kSlider}},
    {"spirality", kFixedField, offsetof(gradation_options, spirality), -10, 10, {170, list_row::kSlider}},
};

// The size is passed as a lone int32_t, hence the offset of 0. It goes ahead of the packed bytes
// and may be at most 100000.
constexpr token_field kSize[] = {{"size", kLongField, 0, 0, 100000, {0, list_row::kNone}}};
constexpr body_token kColours{token_gradient_colors, kSize};

// In text the angle is in degrees.
bool parse_options(session_channel* channel, char** cursor) {
    gradation_options options;
    double degrees = 0, turns = 0;
    if (!kw_short(cursor, "type", &options.type, 0, 255) || !kw_short(cursor, "order", &options.order, 0, 255) ||
        !kw_double(cursor, "angle", &degrees, 0, 360) || !kw_double(cursor, "spirality", &turns, -10, 10) ||
        !assure_eol(cursor))
        return false;
    // Degrees become fixed-point radians, and the added half rounds where Truncate alone would
    // cut: 90 degrees is 102943.7 and is stored as 102944.
    options.angle = Truncate(std::numbers::pi * degrees / 180 * kFixedOne + 0.5);
    options.spirality = Truncate(turns * kFixedOne + 0.5);
    rec_fields(token_gradation_options, kOptions, &options, false, channel);
    return true;
}

void print_options(const gradation_options& options) {
    char line[128];
    std::snprintf(line, sizeof line, "gradation_options type %d order %d angle %7.2f spirality %6.3f\n", options.type,
                  options.order, 180 / std::numbers::pi * options.angle / kFixedOne,
                  1.0 * options.spirality / kFixedOne);
    script_output(line);
}

} // namespace

void external_set_ramp_type(int16_t type) {
    current_ramp().type = ramp_type_index = type;
    options_changed();
}

void external_set_ramp_grad_order(int16_t order) {
    current_ramp().order = order;
    options_changed();
}

// The order comes from the record because it has no global of its own here; the other three come
// from the globals. With no current gradient there is nothing to record.
void rec_gradation_options() {
    if (!global_ramp) return;
    const gradation_options options{ramp_type_index, global_ramp->order, ramp_angle, ramp_spirality};
    rec_fields(token_gradation_options, kOptions, &options);
}

// The globals are copied before the controls are refreshed, since init_grads() and the preview
// square read them and not the record. Nothing is recorded here; proc_gradient_colors() does that
// after the call.
void take_ramp(const ramp_record& ramp) {
    global_ramp = ramp;
    ramp_type_index = ramp.type;
    ramp_angle = ramp.angle;
    ramp_spirality = ramp.spirality;
    ramp_changed = true;
    select_two_point_ramp();
    init_grads();
}

// Its name alone may mean another one elsewhere, and an edited one may not have been saved. The two-point gradient has
// the colours in hand.
void rec_gradient_colors() {
    if (!global_ramp || global_ramp->two_point) return;
    const std::vector<uint8_t> packed = pack_ramp(*global_ramp);
    const auto size = static_cast<int32_t>(packed.size());
    rec_body(kColours, &size, packed);
}

void drag_grad_ring(const Rect& ring, Point start, bool twist) {
    // Only a spiral can be wound; for other types a twist drag turns the angle as usual. Starting
    // from the pointer's own angle makes the first step 0, so pressing the button alone doesn't
    // change the spirality.
    if (twist && ramp_type_index == RampType::Spiral) spiral_angle = angle_in(ring, start);
    turn_to(angle_in(ring, start));
    follow_pointer([&](Point now) { turn_to(angle_in(ring, now)); });
    // This has to come before options_changed(), or the readout would go on showing turns instead
    // of returning to the angle in degrees.
    spiral_angle.reset();
    options_changed();
}

// The knob sits 6 pixels inside the rim, at the pointer's angle while a spiral is wound and at the
// gradient's otherwise. In a ring 40 pixels wide and high from 0, the middle is 19 and the radius
// 14, so angle 0 puts it at h 33, v 19.
Point grad_ring_indicator(const Rect& ring) {
    constexpr int kFromRim = 6;
    const Fixed angle = spiral_angle.value_or(ramp_angle);
    const auto part = [](Fract share, int side) {
        // Shifting by 14 turns a Fract into a Fixed, so that multiplying by a radius in pixels
        // leaves room in 32 bits; the half rounds to the nearest pixel.
        return ((share >> 14) * (side / 2 - kFromRim) + kFixedOne / 2) >> 16;
    };
    const Point middle = middle_of(ring);
    return {static_cast<int16_t>(middle.v - part(FracSin(angle), ring.bottom - ring.top)),
            static_cast<int16_t>(middle.h + part(FracCos(angle), ring.right - ring.left))};
}

void animate_grad_square() {
    constexpr Fixed kStep = 3072;
    const Fixed before = ramp_angle;
    while (StillDown()) {
        // Each tick adds about 0.047 radians for every turn of spirality. A negative spirality
        // turns the other way and 0 stands still. Only the global moves, because the preview reads
        // that; the record keeps its angle, and the global gets its old value back afterwards.
        ramp_angle += FixedProduct(ramp_spirality, kStep);
        update_void_dispatcher(UpdateCategory::GradPreview, true);
        Delay(1, nullptr);
    }
    ramp_angle = before;
    update_void_dispatcher(UpdateCategory::GradPreview, false);
}

void select_two_point_ramp() {
    update_text_dispatcher(UpdateCategory::GradName, PStr(item_name(LibraryKind::Gradients, global_ramp_name)), false);
    show_colours(false);
}

void init_grads() {
    grad_angle_update_proc(false);
    update_short_dispatcher(UpdateCategory::GradType, get_global_ramp_type(), false);
    update_short_dispatcher(UpdateCategory::GradOrder, get_global_ramp_grad_order(), false);
}

bool proc_gradation_options(int16_t mode, session_channel* channel, token_header* header, char** cursor,
                            bool alternate) {
    if (mode == kParseMode) return parse_options(channel, cursor);
    gradation_options options;
    // Printing needs the values read just as for playing, so it borrows that mode here; the
    // original mode still decides below that they are printed and not applied.
    const int16_t reading = mode == kPrintMode ? int16_t{kPlayMode} : mode;
    if (!handle_fields(token_gradation_options, kOptions, &options, reading, channel, header, cursor, alternate))
        return false;
    if (mode == kPrintMode) print_options(options);
    if (mode != kPlayMode) return true;
    ramp_record& ramp = current_ramp();
    ramp.order = options.order;
    // The token lets types up to 255 through, so larger ones are brought down to Spiral. An order
    // beyond the known ones is kept as it is, and in_order() treats it as plain.
    ramp.type = ramp_type_index = std::min<int16_t>(options.type, RampType::Spiral);
    ramp.angle = ramp_angle = options.angle;
    ramp.spirality = ramp_spirality = options.spirality;
    ramp_changed = true;
    init_grads();
    show_colours(false);
    rec_gradation_options();
    return true;
}

bool proc_gradient_colors(int16_t mode, session_channel* channel, token_header* header, char** cursor, bool) {
    std::vector<uint8_t> packed;
    if (!handle_bytes(kColours, packed, mode, channel, header, cursor)) return false;
    const auto ramp = mode == kPlayMode ? unpack_ramp(packed) : std::nullopt;
    // A record that can't be unpacked leaves the current gradient alone and still counts as
    // handled, as do the modes other than playing.
    if (!ramp) return true;
    take_ramp(*ramp);
    rec_gradient_colors();
    return true;
}
