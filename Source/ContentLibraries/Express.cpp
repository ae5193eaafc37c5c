/*
 * Recolours a picture in one of two ways: by looking up each pixel's lightness in the sampled
 * gradient, or by adding a second grey source to the lightness and cutting the sum hard around a
 * threshold. For each way a pass function does the pixels, and run_effect receives it with a
 * token, a function that records and, where there is one, a dialog. The pass functions take no
 * settings of their own but read ei_thresh1 and texture. Sliders and played scripts must therefore
 * write these before the effect runs, and recording reads them back.
 */
#include "Source/ContentLibraries/Express.h"

#include "Platform/Basics/Text.h"
#include "Source/ContentLibraries/CloneSettings.h"
#include "Source/ContentLibraries/GradientPreviews.h"
#include "Source/ContentLibraries/Gradients.h"
#include "Source/Dialogs/DialogUtilities.h"
#include "Source/Scripting/TokenFields.h"
#include "Source/Scripting/Vocabulary.h"
#include "Source/ToneEffects/EffectDialog.h"
#include "Source/ToneEffects/EffectSources.h"
#include "Source/Workspaces/WorkspaceElements.h"

namespace {

constexpr ProgressTitle kApplying{112};

// --- In the gradient

double ei_thresh1 = 0; // how far the gradient is shifted round, 0 to 1
constexpr token_field kBias[] = {{"bias", kDoubleField, 0, 0, 1, {134, list_row::kSlider}, false, "%8.5f"}};

bool grad_express(const EffectPass& pass, double bias, ProgressTitle title) {
    constexpr int kWhiteLuminance = 25500;
    // A bias of 0.25 becomes 16384, a quarter of the way round in 16-bit fractions.
    const int shift = Truncate(bias * kFixedOne + 0.5);
    test_update_ramp();
    return change_rows(pass, title, [&](int, std::span<uint32_t> pixels) {
        for (uint32_t& pixel : pixels) {
            // Scales 0 to 25500 up to 0 to 65536, which still fits an int on the way. Shifted sums
            // wrap in 16 bits: with a shift of 16384, middle grey goes from 32768 to 49152 and
            // reads entry 3072, while white wraps to 16384 and reads entry 1024. Without a shift
            // the cast is left out, or white, 65536, would wrap to entry 0 instead of reading
            // entry 4096.
            const int lightness = static_cast<int>(pixel_luminance(pixel)) * kFixedOne / kWhiteLuminance;
            pixel =
                with_colour(pixel, sample_ramp[(shift ? static_cast<uint16_t>(lightness + shift) : lightness) >> 4]);
        }
    });
}
// Reads the bias at each call, so a run after the slider has moved uses the new value.
bool express_with_bias(const EffectPass& pass) { return grad_express(pass, ei_thresh1, kApplying); }

class BiasDialog : public EffectDialog {
public:
    explicit BiasDialog(const EffectPass& pass) : EffectDialog(38, pass, express_with_bias, {.whole_page = true}) {
        constexpr int16_t kTitle = 101;
        if (!Dialog()) return;
        // Must come before the slider, which works on ei_thresh1 itself and not on a copy.
        RestoreOnCancel(ei_thresh1);
        AddSlider(kSlider, 0, 1, ei_thresh1, kTitle, percent_sign_report_proc);
        AddHandler(kGradient);
        ShowName();
    }

private:
    enum Item : int16_t { kSlider = 4, kGradient = 6, kName };

    void ShowName() { SetText(kName, PStr(item_name(LibraryKind::Gradients, global_ramp_name))); }
    void HandleItem(int16_t item) override {
        if (item != kGradient) return EffectDialog::HandleItem(item);
        const Rect area = ItemArea(Dialog(), item);
        const OwnedHandle pic(make_new_pic(RectHeightOf(area), RectWidthOf(area)));
        if (!pic) return;
        compute_linear_grad(pic.get(), area, kComputePixels);
        draw_pic(pic.get(), area);
    }
    void ChangedBeside(uint16_t what) override {
        ShowName();
        RedrawItem(Dialog(), kGradient);
        EffectDialog::ChangedBeside(what);
    }
};

// As old scripts ask for it.
void express_image_in_ramp() {
    // The bias is a fixed 0, so the shift last chosen in the dialog neither counts here nor
    // changes.
    run_effect({token_express_in_image, [](const EffectPass& pass) { return grad_express(pass, 0, kApplying); },
                [] { rec_token(token_express_in_image); }},
               true);
}

// --- In a texture

struct texture_settings {
    // Values above kBeforeMasks are masks: 5 is mask 1, and 7, the most that kTexture allows, is
    // mask 3.
    enum Source : int16_t { kPaper = 1, kLuminance, kClone, kBeforeMasks };
    int16_t source = kPaper;
    double threshold = 1.1, weight = 0.8, contrast = 3;
};
texture_settings texture;
constexpr double kMost = 4;
constexpr token_field kTexture[] = {
    {"using", kShortField, offsetof(texture_settings, source), 1, 7, {95, list_row::kPopup}},
    {"thresh1",
     kDoubleField,
     offsetof(texture_settings, threshold),
     0,
     kMost,
     {180, list_row::kSlider},
     false,
     "%8.5f"},
    {"thresh2", kDoubleField, offsetof(texture_settings, weight), 0, kMost, {181, list_row::kSlider}, false, "%8.5f"},
    {"contrast",
     kDoubleField,
     offsetof(texture_settings, contrast),
     0,
     kMost,
     {182, list_row::kSlider},
     false,
     "%8.5f"},
};

EffectSource texture_source() {
    // Indexed by the source's number. A negative one is raised to 0, which is kNone and makes
    // grain_express return false.
    constexpr EffectSource::Kind kKinds[] = {EffectSource::kNone, EffectSource::kPaper, EffectSource::kLuminance,
                                             EffectSource::kCloneLuminance};
    return texture.source < texture.kBeforeMasks ? kKinds[std::max<int>(texture.source, 0)]
                                                 : EffectSource::Mask(texture.source - texture.kBeforeMasks);
}

bool grain_express(const EffectPass& pass) {
    EffectSource source = texture_source();
    if (source.kind() == EffectSource::kNone) return false;
    // With the first settings the threshold is 281, the weight 0.8 and the gain 9, as the contrast
    // is squared. A source value of 200 gives 160; with a lightness of 130 the sum is 290, 9 above
    // the threshold, so the level is 128 + 81 = 209. A sum right on the threshold gives middle
    // grey, and what falls outside 0 to 255 is clamped.
    const int64_t threshold = Truncate(255 * texture.threshold + 0.5),
                  weight = Truncate(kFixedOne * texture.weight + 0.5);
    const int64_t gain = Truncate(kFixedOne * texture.contrast * texture.contrast + 0.5);
    return change_rows(pass, kApplying, [&](int row, std::span<uint32_t> pixels) {
        // Steps on by one byte for each pixel, so the row must hold at least as many values as
        // there are pixels.
        const uint8_t* value = source.Row(pass, row, pixels).data();
        for (uint32_t& pixel : pixels) {
            const bool clear = pass.plane == EffectPlane::transparency;
            const int64_t base = clear                             ? pixel >> 24
                                 : pass.plane == EffectPlane::mask ? pixel & 0xFF
                                                                   : rounded_luminance_of(pixel);
            const auto level = static_cast<uint32_t>(
                std::clamp<int64_t>(128 + (((*value++ * weight >> 16) + base - threshold) * gain >> 16), 0, 255));
            // In the transparency plane the level goes into the top byte and the colour stays;
            // otherwise the level is repeated in all three colour bytes, 209 becoming 0xD1D1D1.
            pixel = clear ? with_colour(level << 24, pixel) : with_colour(pixel, level * 0x010101);
        }
    });
}

struct TextureDialog : EffectDialog {
    explicit TextureDialog(const EffectPass& pass) : EffectDialog(22, pass, grain_express) {
        constexpr int16_t kFirstSlider = 4, kFirstTitle = 97, kSource = 8, kSources = 95;
        if (!Dialog()) return;
        RestoreOnCancel(texture);
        // After RestoreOnCancel, so that cancelling brings back even a source that was replaced
        // here.
        if (texture_source().kind() == EffectSource::kNone) texture.source = texture.kPaper;
        // Sliders 4 to 6 take titles 97 to 99, so the settings must stay in the order of the
        // dialog's items.
        for (int16_t i = 0; double* setting : {&texture.threshold, &texture.weight, &texture.contrast}) {
            AddSlider(static_cast<int16_t>(kFirstSlider + i), 0, kMost, *setting, static_cast<int16_t>(kFirstTitle + i),
                      percent_sign_report_proc);
            ++i;
        }
        const Popup& sources = AddSourcePopup(kSource, kSources, texture.source);
        if (!clone_source) DisableMenuItem(sources.menu, texture.kClone);
    }
};

} // namespace

void do_grad_express(bool playback) {
    run_effect({token_new_express_gradation, express_with_bias,
                [] { rec_fields(token_new_express_gradation, kBias, &ei_thresh1); }, ask_with<BiasDialog>},
               playback);
}

void do_grain_express(bool playback) {
    // There may be no picture, so the pointer is tested before its plane is asked for.
    const bool transparency = canvas::main_buffer && selected_plane(*canvas::main_buffer) == EffectPlane::transparency;
    run_effect({token_express_texture, grain_express, [] { rec_fields(token_express_texture, kTexture, &texture); },
                ask_with<TextureDialog>, transparency, true},
               playback);
}

COMMAND_HANDLER(express_in_image, express_image_in_ramp)

bool proc_new_express_gradation(int16_t mode, session_channel* channel, token_header* header, char** cursor,
                                bool alternate) {
    double bias = 0;
    if (!handle_fields(token_new_express_gradation, kBias, &bias, mode, channel, header, cursor, alternate))
        return false;
    if (mode == kPlayMode) ei_thresh1 = bias, do_grad_express(true);
    return true;
}

bool proc_express_texture(int16_t mode, session_channel* channel, token_header* header, char** cursor, bool alternate) {
    // Read into a local first, so that a token that fails, or one that is not being played, leaves
    // the settings of the dialog alone.
    texture_settings read;
    if (!handle_fields(token_express_texture, kTexture, &read, mode, channel, header, cursor, alternate)) return false;
    if (mode == kPlayMode) texture = read, do_grain_express(true);
    return true;
}
