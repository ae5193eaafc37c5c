/*
 * Dries or spreads the wet paint of the current layer or canvas, and runs the dial that sets the
 * wind. Both paint commands find their picture through the same check, and return before changing
 * anything when it gives null. The wind's direction is kept in the current brush, in radians;
 * dragging the dial and playing a script both write it there and then call the update function,
 * which refreshes the dial and the text. A drag is recorded once, at its end.
 */
#include "Source/brushcontrols/WaterControls.h"

#include "Platform/Basics/Text.h"
#include "Platform/Dialogs/Dialogs.h"
#include "Platform/Look/Look.h"
#include "Platform/Look/Surface.h"
#include "Source/BrushLibrary/BrushDefinition.h"
#include "Source/CanvasOps/Layers/LayerHints.h"
#include "Source/CanvasOps/Layers/LayerWalk.h"
#include "Source/Core/ResourceHelpers.h"
#include "Source/Dialogs/Alerts.h"
#include "Source/Dialogs/Hints.h"
#include "Source/Document/DigitalWet.h"
#include "Source/Document/Picture.h"
#include "Source/Document/Undo/UndoStep.h"
#include "Source/Palettes/Controls/Areas.h"
#include "Source/Palettes/SmallPictures.h"
#include "Source/Palettes/UpdateCategories.h"
#include "Source/Program/Preferences.h"
#include "Source/Scripting/TokenFields.h"
#include "Source/Scripting/Vocabulary.h"

void rec_dry() { rec_token(token_dry); }

bool dry_digital_wet_dialog(picture* target, bool& ask) {
    constexpr int16_t kMustDry = 229, kQuestion = 146;
    if (ask) {
        ParamText(PStr(IndexedString(kTextList, kMustDry)), nullptr, nullptr, nullptr);
        // The answer goes back into `ask`, so the caller's variable is true after a yes and false
        // after a no.
        if (ask = caution_alrt(kQuestion) == 1; !ask) return false;
    }
    if (!target->digital_wet) return true;
    DigitalWet::DryAll(target, global_wet_fringe);
    // The picture owns this object. Its pointer is null before the delete runs, so it never points
    // to a deleted one.
    delete std::exchange(target->digital_wet, nullptr);
    return true;
}

// The current layer of pixels, or else the canvas: null when nothing there is wet, or it is locked.
static picture* wet_target(canvas* doc) {
    if (!doc) return nullptr;
    // A current layer of another kind, such as a group, is passed over and the canvas is taken.
    const bool on_layer = doc->current_layer && doc->current_layer->kind == CruiserKind::Layer;
    picture* target = on_layer ? static_cast<picture*>(doc->current_layer) : doc;
    if (!target->digital_wet || target->digital_wet->AllDry()) return nullptr;
    // The lock is tested last, so the hint appears only where there is wet paint to work on.
    return is_locked(target) ? show_hint(LayerHint::Locked), nullptr : target;
}

void dry_wet_paint() {
    canvas* doc = canvas::main_buffer;
    picture* target = wet_target(doc);
    if (!target) return;
    // The step is saved before DryAll, while the pixels are still as undo must bring them back.
    if (target == doc)
        save_for_undo(doc, &doc->bounds, token_dry);
    else
        save_floating_for_undo_inner(doc, nullptr, false, token_dry);
    DigitalWet::DryAll(target, global_wet_fringe);
    done_with_undo();
    doc->dirty = true;
}

COMMAND_HANDLER(dry, dry_wet_paint)

void diffuse_wet_paint() {
    picture* target = wet_target(canvas::main_buffer);
    if (!target) return;
    target->digital_wet->PostDiffuse(target, canvas::main_buffer, get_prefs_preserve_transparency());
    canvas::main_buffer->dirty = true;
    rec_token(token_diffuse_wet_layer);
}

COMMAND_HANDLER(diffuse_wet_layer, diffuse_wet_paint)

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
    // In other modes the fields are only handled; the brush keeps its direction.
    if (mode != kPlayMode) return true;
    bdef.diffuse_direction = recorded.direction;
    wind_direction_update_proc(true);
    return true;
}

void wind_direction_update_proc(bool live) {
    constexpr float kDegreesInRadian = 57.295776f;
    // Adding 0.5 before the cut rounds to the nearest degree: 1.5708 gives 90. 6.28 comes to 360.3
    // and is held at 359.
    const int degrees = std::clamp(static_cast<int>(kDegreesInRadian * bdef.diffuse_direction + 0.5f), 0, 359);
    update_void_dispatcher(UpdateCategory::WindDirection, live);
    update_text_dispatcher(UpdateCategory::WindDirectionIndicator,
                           PStr(MacRomanFromUTF8(std::to_string(degrees) + "°")), live);
}

void wind_direction_calc(masked_24_bit_object* dial) {
    constexpr float kBarbTurn = 0.5f, kLineWidth = 1.5f;
    const PicView pic(dial->picture.get());
    const float radius = std::min(pic.width, pic.height) / 2.f, reach = radius - 4;
    const auto at = [&](float angle, float length) {
        // Angles run counterclockwise from the right; the sine is subtracted because rows count
        // downwards. A negative length gives the point opposite.
        return std::pair(radius + length * std::cos(angle), radius - length * std::sin(angle));
    };
    const float direction = bdef.diffuse_direction;
    const auto from_tip = [&](std::pair<float, float> end) {
        const auto [x, y] = at(direction, reach);
        return Look::Stroke{x, y, end.first, end.second, kLineWidth};
    };
    // All three lines start at the tip. In a dial of 40 by 40 with direction 0 the tip is at (36,
    // 20), the shaft ends at (4, 20) and the barbs at about (27, 16) and (27, 24).
    const Look::Stroke shaft = from_tip(at(direction, -reach)), left = from_tip(at(direction + kBarbTurn, reach / 2)),
                       right = from_tip(at(direction - kBarbTurn, reach / 2));
    const auto cover = [](float distance) { return static_cast<int>(255 * std::clamp(0.5f - distance, 0.f, 1.f)); };
    for (int v = 0; v < pic.height; ++v)
        for (int h = 0; h < pic.width; ++h) {
            const float x = h + 0.5f, y = v + 0.5f;
            const int arrow = cover(std::min({shaft(x, y), left(x, y), right(x, y)}));
            // The top byte is 255 outside the disc and 0 inside; wind_direction_hit reads it to
            // tell the two apart.
            const auto clear = static_cast<uint32_t>(255 - cover(Look::Disc{radius, radius, radius}(x, y)));
            pic.row(v)[h] = clear << 24 | Look::mix(Look::colours().field, Look::colours().text, arrow);
        }
}

bool wind_direction_hit(masked_24_bit_object* dial, const EventRecord& event) {
    constexpr float kDeadMiddle = 3, kFullTurn = 6.2831855f;
    const Rect place = dial->hit_rect;
    const PicView pic(dial->picture.get());
    Point where = event.where;
    const int row = where.v - place.top, column = where.h - place.left;
    // The bounds are tested before the pixel is read. Fully clear pixels, the corners around the
    // disc, don't take the click.
    if (dial->disabled || row < 0 || row >= pic.height || column < 0 || column >= pic.width ||
        pic.row(row)[column] >> 24 == 255)
        return false;
    const PortGuard port(GetWindowPort(dial->window()));
    for (MouseTrackingResult step = 0; step != kMouseTrackingMouseUp;) {
        const float x = where.h - (place.left + place.right) / 2.f, y = (place.top + place.bottom) / 2.f - where.v;
        // Close to the centre a tiny movement would swing the angle wildly, so the last direction
        // stays.
        if (std::hypot(x, y) >= kDeadMiddle) {
            const float angle = std::atan2(y, x);
            // atan2 gives minus pi to pi, while the recorded field runs from 0 to a full turn:
            // -1.57 becomes 4.71.
            bdef.diffuse_direction = angle < 0 ? angle + kFullTurn : angle;
            wind_direction_update_proc(true);
        }
        if (TrackMouseLocation(GetWindowPort(dial->window()), &where, &step) != noErr) break;
    }
    rec_wind_direction_change();
    return true;
}
