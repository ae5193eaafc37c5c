// Turns the picture into a pencil drawing of its edges.
#include "RIPLib/Source/PicDB/DatabaseConversion.h"
#include "RIPLib/Source/PicDB/FloatDatabase.h"
#include "Source/Core/ResourceHelpers.h"
#include "Source/Program/Commands/LastEffect.h"
#include "Source/Scripting/TokenForms.h"
#include "Source/Scripting/Vocabulary.h"
#include "Source/ToneEffects/EffectPresets.h"
#include "Source/ToneEffects/EffectSources.h"

#include <bit>

namespace {

// The fields are found by position in kFields, so they must all stay floats and keep this order.
// The dialog's sliders change G directly, and sketch_rect() reads it from there.
struct sketch_settings {
    float sensitivity = 1, smoothing = 1.2f, grain = 0, threshold_high = 0.4f, threshold_low = 0.1f;
} G;

// The index is turned into a byte offset: 3 gives 12, where threshold_high lies.
constexpr token_field number(const char* keyword, int index, double least, double most, int16_t label, int16_t shown) {
    return {keyword, kFloatField, index * sizeof(float), least, most, {label, list_row::kSlider, shown},
            false,   "%8.5f"};
}
// The ranges are those of the sliders in SketchDialog; change both together, or a script and the
// dialog will accept different values.
constexpr token_field kFields[] = {number("sensitivity", 0, 1, 4, 476, 3), number("smoothing", 1, 1, 6, 477, 3),
                                   number("grain", 2, 0, 2, 461, 3), number("threshold_high", 3, 0, 1, 462, 0),
                                   number("threshold_low", 4, 0, 1, 463, 0)};

// The paper breaks the lines up; what is nearly white stays so.
void add_grain(const EffectPass& pass, const picture_database& tones, ProgressCallback report) {
    // A paper value of 100 leaves the tone as it is. With a grain of 1, a value of 151 adds 51 /
    // 255 = 0.2 and one of 49 takes 0.2 away.
    const float gain = G.grain / 255, base = gain * 100;
    EffectSource paper(EffectSource::kPaper);
    std::vector<uint32_t> cells(pass.width());
    for (int row = pass.area.top; row < pass.area.bottom; ++row) {
        tones->pb_get(row, pass.area.left, pass.width(), cells.data());
        const uint8_t* grain = paper.Row(pass, row, cells).data();
        for (uint32_t& cell : cells) {
            // The cells hold the bits of floats, not pixels. The paper pointer moves on here,
            // before the test for white, so that it keeps step with the cells even where the tone
            // stays.
            const float tone = std::bit_cast<float>(cell),
                        rough = std::clamp(tone - base + *grain++ * gain, 0.0f, 1.0f);
            if (tone < 0.9f) cell = std::bit_cast<uint32_t>(rough);
        }
        tones->pb_put(row, pass.area.left, pass.width(), cells.data());
        if (report) report(static_cast<float>(row - pass.area.top) / static_cast<float>(pass.height()));
    }
}

bool sketch_rect(const EffectPass& pass) {
    // Six stages and the final writing of rows take a seventh of the progress each.
    constexpr float kStage = 1 / 7.0f;
    // The filters look at neighbouring pixels, so they work on a rectangle with 16 more around it,
    // and its border does not show up as a line in the drawing.
    constexpr int kMargin = 16;
    const Rect around = with_paper_beside(pass, kMargin), *r = &around;
    const picture_database tones = copy_on_paper(pass, around, kMargin), work = scratch_plane(*pass.target);
    CFloatDatabase filters;
    EffectProgress progress(pass, {159, kTextList});
    // They run in this order on the same plane: lightness, smoothing, edges, grain, thresholds,
    // and back from floats to pixels. Grain comes before the thresholds so that it can decide
    // where a line breaks. These count from white: settings of 0.4 and 0.1 become tones of 0.6 and
    // 0.9.
    const std::function<void(ProgressCallback)> stages[] = {
        [&](auto report) { convert_to_luminance(tones, r, report); },
        [&](auto report) { filters.Soften(tones, work, r, G.smoothing, report); },
        [&](auto report) { filters.EdgeDetect(tones, r, G.sensitivity, report); },
        [&](auto report) {
            if (G.grain != 0) add_grain(pass, tones, report);
        },
        [&](auto report) { filters.HysteresisThreshold(tones, r, 1 - G.threshold_high, 1 - G.threshold_low, report); },
        [&](auto report) { convert_to_pixel_classic(tones, r, report); }};
    for (const auto& stage : stages) {
        stage(progress.Stage(kStage));
        // Up to here the work is done on the copy and a scratch plane, so stopping leaves the
        // picture as it was.
        if (progress.Stopped()) return false;
    }
    std::vector<uint32_t> drawing(pass.width());
    // Only the colour is taken from the drawing; what else a pixel holds stays.
    return change_rows(pass, progress, 1 - kStage, [&](int row, std::span<uint32_t> pixels) {
        tones->pb_get(row, pass.area.left, pass.width(), drawing.data());
        std::ranges::transform(pixels, drawing, pixels.begin(), with_colour);
    });
}

struct SketchDialog : PresetDialog {
    explicit SketchDialog(const EffectPass& pass) : PresetDialog(544, pass, sketch_rect, {'SKPS', G}, 10, 11) {
        // Comes before the sliders, which write to G while the dialog is open.
        RestoreOnCancel(G);
        AddSlider(4, 1, 4, G.sensitivity, 178, f42_report_proc);
        AddSlider(5, 1, 6, G.smoothing, 179, f42_report_proc);
        AddSlider(6, 0, 2, G.grain, 180, f42_report_proc);
        AddSlider(7, 0, 1, G.threshold_high, 181, percent_sign_report_proc);
        AddSlider(8, 0, 1, G.threshold_low, 182, percent_sign_report_proc);
    }
};

void do_sketch(bool playback) {
    run_effect({token_sketch, sketch_rect, [] { rec_fields(token_sketch, kFields, &G); }, ask_with<SketchDialog>},
               playback);
}

} // namespace

bool proc_sketch(int16_t mode, session_channel* channel, token_header* header, char** cursor, bool alternate) {
    // Reads or writes the settings according to the mode; the effect itself runs in play mode
    // alone.
    if (!handle_settings(token_sketch, kFields, kFields, G, mode, channel, header, cursor, alternate)) return false;
    if (mode == kPlayMode) do_sketch(true);
    return true;
}

EFFECT_COMMAND(Sketch, do_sketch(false))
