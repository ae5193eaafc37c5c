// Soften and Sharpen, for colours, for a layer's transparency or for the selected mask.
#include "RIPLib/Source/PicDB/PixelDatabase.h"
#include "Source/Core/Rectangles.h"
#include "Source/Program/Commands/LastEffect.h"
#include "Source/Scripting/TokenForms.h"
#include "Source/Scripting/Vocabulary.h"
#include "Source/ToneEffects/EffectDialog.h"

namespace {

// The switches are 16 bits wide because the field table reads and writes them as shorts at these
// offsets.
struct focus_settings {
    int16_t sharpen = false;
    float radius = 3;
    float highlight = 1, shadow = 1;
    int16_t red = true, green = true, blue = true;
};
// Each command keeps its own values from one use to the next. The dialog edits them in place, and
// playback overwrites them.
focus_settings softening, sharpening{.sharpen = true, .radius = 2};

constexpr double kLargestRadius = 60;
using S = focus_settings;
// One table serves both recording and playback, so a setting has to be listed here to survive in a
// script.
constexpr token_field kFields[] = {
    {"sharpen", kShortField, offsetof(S, sharpen), 0, 1, {600, list_row::kCheckBox}},
    {"radius", kFloatField, offsetof(S, radius), 1, kLargestRadius, {601, list_row::kSlider}},
    {"highlight", kFloatField, offsetof(S, highlight), 0, 2, {602, list_row::kSlider}},
    {"shadow", kFloatField, offsetof(S, shadow), 0, 2, {603, list_row::kSlider}},
    {"red", kShortField, offsetof(S, red), 0, 1, {604, list_row::kCheckBox}},
    {"green", kShortField, offsetof(S, green), 0, 1, {605, list_row::kCheckBox}},
    {"blue", kShortField, offsetof(S, blue), 0, 1, {606, list_row::kCheckBox}}};

// A softened layer spreads beyond its edges.
bool spreads(const EffectPass& pass, const S& s) {
    // Area, choice of filter and written plane all depend on this answer and have to agree;
    // otherwise the softened edge would be computed but cut off, or written without its
    // transparency.
    return !s.sharpen && pass.on_layer() && pass.plane != EffectPlane::mask;
}

EffectPass grown(EffectPass pass, const S& s) {
    const int margin = CPixelDatabase::SoftenSidebearing(s.radius);
    // The margin is the filter's reach for this radius, and the area never grows beyond the
    // target.
    pass.area = grown_within(pass.area, margin, margin, pass.target->whole());
    return pass;
}

// All that it may change, unless something is selected.
EffectPass reaching(const EffectPass& pass, S s, double radius) {
    // Works on its own copy of the settings, so that the dialog can ask for the area of the
    // largest radius without changing the chosen one.
    s.radius = static_cast<float>(radius);
    return spreads(pass, s) && !pass.doc->selection_active ? grown(pass, s) : pass;
}

// The filters work on a copy that reaches further, so that the rectangle's edges see what lies beside them.
bool focus_rect(const EffectPass& pass, const S& s) {
    // There are three nested areas: the result is written to pass.area, the filters compute
    // around, and they read from an area grown once more. With a reach of 4 these lie 4 and 8
    // pixels further out, except where the picture ends.
    const EffectPass around = grown(pass, s);
    picture* of = pass.target;
    const bool alpha = pass.plane == EffectPlane::transparency, mask = pass.plane == EffectPlane::mask;
    const bool sharpens_paint = s.sharpen && !alpha;
    const Rect read = grown(around, s).area;
    const int reach = CPixelDatabase::SoftenSidebearing(s.radius);
    // The filters leave their result in copy, which is read again below; work and backup are only
    // their scratch planes. Paint and masks to be sharpened are copied on paper, so their result
    // has to be taken off it again at the end.
    const picture_database copy = (sharpens_paint ? copy_on_paper : copy_to_filter)(pass, read, reach),
                           work = scratch_plane(*of), backup = scratch_plane(*of);
    EffectProgress progress(pass, s.sharpen ? ProgressTitle{2, 176} : ProgressTitle{101});
    // Filtering gets the first nine tenths of the progress bar, and writing the rows starts from
    // there.
    constexpr float kFiltering = 0.9f;
    const ProgressCallback report = progress.Stage(kFiltering);
    CPixelDatabase filter;
    // The settings select one of five calls. Transparency has filters of its own, and a spreading
    // layer needs the masked one. A mask is sharpened with blue switched on, whatever the check
    // box says, as the colour boxes are not meant for it.
    if (s.sharpen && alpha)
        filter.SharpenAlpha(of, copy, work, backup, &around.area, s.radius, s.highlight, s.shadow, report);
    else if (s.sharpen)
        filter.Sharpen(of, copy, work, backup, &around.area, s.radius, s.highlight, s.shadow, s.red, s.green,
                       s.blue || mask, report, false);
    else if (alpha)
        filter.SoftenAlpha(of, copy, work, &around.area, s.radius, report);
    else if (spreads(pass, s))
        filter.MaskedSoften(of, copy, work, &around.area, s.radius, report);
    else
        filter.Soften(of, copy, work, &around.area, s.radius, report, false);
    // Up to here only the copies have changed, so a stop leaves the picture as it was.
    if (progress.Stopped()) return false;
    EffectPass written = pass;
    // Softened paint reaches pixels that were clear before, so the transparency must be written
    // along with it.
    if (spreads(pass, s)) written.plane = EffectPlane::transparency;
    // One buffer, as wide as the area, serves all rows.
    std::vector<uint32_t> sharpened(pass.width());
    return change_rows(written, progress, kFiltering, [&](int row, std::span<uint32_t> pixels) {
        if (!sharpens_paint) return copy->pb_get(row, pass.area.left, pass.width(), pixels.data());
        copy->pb_get(row, pass.area.left, pass.width(), sharpened.data());
        // Pairs each pixel as it is in the picture with its sharpened look on paper, from which
        // off_paper makes the new pixel.
        std::ranges::transform(pixels, sharpened, pixels.begin(),
                               [&](uint32_t pixel, uint32_t seen) { return off_paper(pass, pixel, seen); });
    });
}

// The work holds the settings by reference, so each run uses what the controls have set by then.
// Sharpen's slider ends at a radius of 15, a quarter of what playback accepts, and Soften has no
// controls beyond the radius.
struct FocusDialog : EffectDialog {
    FocusDialog(const EffectPass& pass, S& s)
        : EffectDialog(s.sharpen ? 561 : 560, pass, [&s](const EffectPass& p) { return focus_rect(p, s); },
                       {.changes_transparency = spreads(pass, s)}) {
        RestoreOnCancel(s);
        if (!s.sharpen) title_width = 56;
        AddSlider(4, 1, s.sharpen ? kLargestRadius / 4 : kLargestRadius, s.radius, 191, f41_report_proc);
        if (!s.sharpen) return;
        AddSlider(5, 0, 2, s.highlight, 192, percent_sign_report_proc);
        AddSlider(6, 0, 2, s.shadow, 193, percent_sign_report_proc);
        AddCheckBox(7, s.red);
        AddCheckBox(8, s.green);
        AddCheckBox(9, s.blue);
    }
};

void do_image_processor(bool sharpen, bool playback) {
    S& s = sharpen ? sharpening : softening;
    std::optional<EffectPass> pass = choose_effect_target(playback, [&](EffectPass& chosen) {
        // The dialog gets an area that is large enough for any radius the user may choose in it.
        // Playback skips the dialog, and its values must be in the settings before.
        chosen.plane = selected_plane(*chosen.doc);
        return playback || FocusDialog(reaching(chosen, s, kLargestRadius), s).DoModal();
    });
    if (!pass) return;
    // Found anew from the chosen target, now with the final radius, so that no more than needed is
    // changed.
    pass = reaching(*pass, s, s.radius);
    apply_effect({.command = sharpen ? token_sharpen : token_soften,
                  .work = [&](const EffectPass& p) { return focus_rect(p, s); },
                  .record = [&] { rec_fields(token_image_processor, kFields, &s); },
                  .changes_transparency = spreads(*pass, s)},
                 *pass);
}

} // namespace

bool proc_image_processor(int16_t mode, session_channel* channel, token_header* header, char** cursor, bool alternate) {
    S values;
    if (!has_own_length(kFields, mode, header) ||
        !handle_fields(token_image_processor, kFields, &values, mode, channel, header, cursor, alternate))
        return false;
    // In the other modes the work ends with the handling of the fields.
    if (mode != kPlayMode) return true;
    // Values from a script are brought into the range the filters are used with: 0.2 becomes 1 and
    // 200 becomes 60. A NaN fails the comparison and becomes 1 too.
    values.radius = values.radius >= 1 ? std::min<float>(values.radius, kLargestRadius) : 1;
    (values.sharpen ? sharpening : softening) = values;
    do_image_processor(values.sharpen, true);
    return true;
}

EFFECT_COMMAND(Sharpen, do_image_processor(true, false))
EFFECT_COMMAND(Soften, do_image_processor(false, false))
