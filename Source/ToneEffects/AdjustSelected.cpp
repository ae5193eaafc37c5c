/*
 * Shifts the hue, saturation and value of pixels, each in proportion to its nearness to a chosen
 * colour. NearColours turns the colour and its three reaches into one table a scale, so that
 * Nearness costs a pixel only a few lookups; selcc_rect then mixes the pixel with its shifted self
 * by that share. The dialog, the recorder and the script reader all work on selcc_settings, so its
 * values must be in place before selcc_rect runs, which builds its tables from them once a pass.
 */
#include "Source/ToneEffects/AdjustSelected.h"

#include "Platform/Basics/Text.h"
#include "RIPLib/Source/BrushEngine/EngineMath.h"
#include "Source/Colour/ColourPicker.h"
#include "Source/ContentLibraries/CloneSettings.h"
#include "Source/Dialogs/DialogUtilities.h"
#include "Source/Program/Commands/LastEffect.h"
#include "Source/Scripting/TokenForms.h"
#include "Source/Scripting/Vocabulary.h"
#include "Source/ToneEffects/NearColourDialog.h"
#include "Source/ToneEffects/TransferTables.h"

// The smooth step from 1 down to 0.
static Fixed feather_function(Fixed t) {
    // Computes 2ttt - 3tt + 1 in 16.16, which is flat at both ends; a t of 0.5 gives 16384 - 49152
    // + 65536 = 32768, or half. The clamp holds what rounding may push past either end.
    const Fixed square = FixedProduct(t, t);
    return std::clamp(2 * FixedProduct(t, square) - 3 * square + kFixedOne, 0, kFixedOne);
}

namespace {

// A spread of up to 12 levels counts fully as grey and one from 16 on not at all; 14 gives (16 -
// 14) / 4, a half.
constexpr int kGrey = 12, kColour = 16; // levels between the least and the most of red, green and blue

struct Tint {
    explicit Tint(uint32_t colour) {
        const auto [least, most] = std::minmax({colour >> 16 & 255, colour >> 8 & 255, colour & 255});
        spread = static_cast<int>(most - least), brightness = static_cast<int>(most);
    }

    // 0 for a colour, 1.0 for what passes for grey.
    Fixed Greyness() const { return std::clamp(kColour - spread, 0, kColour - kGrey) * kFixedOne / (kColour - kGrey); }

    // How much its hue says, 0 to 1.0: in the dark, few levels make a colour.
    Fixed HueCounts() const {
        // Enough runs from 4 levels in black to 12 at full brightness. There a spread of 6 counts
        // for nothing, 9 for 6/12 and 12 fully, while at brightness 31 a spread of 5 already
        // counts in full.
        const int enough = 4 + (brightness + 1) / 32;
        return std::clamp(2 * spread - enough, 0, enough) * kFixedOne / enough;
    }

    int spread, brightness;
};

} // namespace

NearColours::NearColours(uint32_t colour, const std::array<colour_reach, 3>& reaches) {
    const Tint tint(colour);
    is_grey_ = tint.spread <= kGrey;
    // From brightness 36 up this is the opposite of is_grey_. Below that the bar sinks: brightness
    // 24 with spread 10 is both grey, 10 being at most 12, and of a hue, 10 being over 8.
    has_hue_ = tint.spread > std::min(kGrey, tint.brightness / 3);
    uint16_t hsv[3];
    rgb2hsv2(colour, hsv);
    if (!has_hue_) hsv[1] = 0;
    for (int scale = 0; scale < 3; ++scale) {
        const auto [extent, soft] = reaches[scale];
        for (int level = 0; level < 4096; ++level) {
            int distance = std::abs(level - hsv[scale]);
            if (scale == 0) distance = std::min(distance, 4096 - distance); // hues go round
            // With no softness the first two cases take every distance, so the ratio is not
            // reached with a divisor of 0.
            tables_[scale][level] = distance > extent + soft ? 0
                                    : distance <= extent - soft
                                        ? kFixedOne
                                        : feather_function(FixRatio(distance - extent + soft, 2 * soft));
        }
    }
    // No hue is farther than the opposite one, so this is above 0 only when the hue reach goes all
    // the way round; Nearness then lets in pixels whose own hue says little.
    any_hue_ = tables_[0][(hsv[0] + 2048) % 4096];
}

Fixed NearColours::Nearness(uint32_t pixel, const uint16_t* hsv) const {
    const Tint tint(pixel);
    const Fixed hue = has_hue_ ? FixedProduct(tables_[0][hsv[0]], tint.HueCounts()) : 0;
    const Fixed as_colour = FixedProduct(std::max(hue, any_hue_), tables_[1][hsv[1]]);
    const Fixed as_grey = is_grey_ ? tint.Greyness() : 0; // whatever the hue, and the saturation near black
    return FixedProduct(std::max(as_colour, as_grey), tables_[2][hsv[2]]);
}

NearColours NearColours::Around(uint32_t colour, const Fixed (&values)[6]) {
    const auto levels = [](Fixed share) { return static_cast<int>(int64_t{share} * 4095 >> 16); };
    // The second of a pair is a share of the first, so soft stays within extent while the share is
    // at most 1.0. The default hue pair 13107 and 6554 gives extent 818 and soft 81: full nearness
    // up to 737 levels, none past 899.
    const auto reach = [&](int i) {
        return colour_reach{levels(values[i]), levels(FixedProduct(values[i + 1], values[i]))};
    };
    return {colour, {reach(0), reach(2), reach(4)}};
}

selected_shift_settings selcc_settings;

bool selcc_rect(const EffectPass& pass) {
    constexpr int16_t kAdjusting = 252;
    HueShift shift(selcc_settings.shift);
    const NearColours near = NearColours::Around(selcc_settings.colour, selcc_settings.reach);
    return change_rows(pass, {kAdjusting}, [&](int row, std::span<uint32_t> pixels) {
        const std::span<const uint8_t> weights = shift.Weights(pass, row, pixels);
        for (size_t i = 0; i < pixels.size(); ++i) {
            uint16_t hsv[3];
            rgb2hsv2(pixels[i], hsv);
            const uint32_t shifted = weights.empty() ? shift.Shifted(hsv) : shift.Shifted(hsv, weights[i]);
            // 1.0 is 65536, which would turn to 0 in 16 bits.
            const auto share = static_cast<uint16_t>(std::min(near.Nearness(pixels[i], hsv), 65535));
            pixels[i] = with_colour(pixels[i], RIP_mix_colors(pixels[i], shifted, share));
        }
    });
}

namespace {

struct AdjustSelectedDialog : NearColourDialog {
    enum Item : int16_t { kPane = 4, kColour, kSource, kFirstSlider, kHue = 13, kSaturation, kValue, kReset };

    explicit AdjustSelectedDialog(const EffectPass& pass)
        : NearColourDialog(1306, pass, selcc_rect, {.item = kPane}, selcc_settings.colour, selcc_settings.reach,
                           kFirstSlider) {
        RestoreOnCancel(selcc_settings);
        hue_shift_settings& shift = selcc_settings.shift;
        const Popup& sources = AddSourcePopup(kSource, 93, shift.source);
        constexpr int16_t kCloneLuminance = 4;
        if (!clone_source && sources.menu) DisableMenuItem(sources.menu, kCloneLuminance);
        AddSlider(kHue, -0.5, 0.5, shift.hue, 78, percent_sign_report_proc);
        AddSlider(kSaturation, -kLargestCorrection, kLargestCorrection, shift.saturation, 79, percent_sign_report_proc);
        AddSlider(kValue, -kLargestCorrection, kLargestCorrection, shift.value, 80, percent_sign_report_proc);
        if (Dialog()) AddHandler(kColour);
    }

private:
    void HandleItem(int16_t item) override {
        if (item == kColour) return draw_swatch(Dialog(), item, selcc_settings.colour);
        NearColourDialog::HandleItem(item);
    }
    void Changed() override {
        RedrawItem(Dialog(), kColour);
        NearColourDialog::Changed();
    }
    bool Hit(int16_t item, const EventRecord&) override {
        // Only the source outlives a reset of the shift; the chosen colour and the reaches stay as
        // they are.
        if (item == kReset) selcc_settings.shift = {.source = selcc_settings.shift.source};
        return item == kReset ||
               (item == kColour && choose_local_color(selcc_settings.colour, selcc_settings.colour, PStr("")));
    }
};

constexpr token_field amount(const char* keyword, size_t offset, double least, double most, int16_t label) {
    return {keyword, kFixedField, offset, least, most, {label, list_row::kSlider}, false, "%5.3f"};
}
using S = selected_shift_settings;
// The reach entries follow the pairs that Around reads, an extent and then its soft share; an
// extent may go to 2.0, twice the whole scale.
constexpr token_field kFields[] = {
    amount("h", offsetof(S, shift.hue), -0.5, 0.5, 222),
    amount("s", offsetof(S, shift.saturation), -1.4, 1.4, 223),
    amount("v", offsetof(S, shift.value), -1.4, 1.4, 224),
    amount("hf", offsetof(S, reach[0]), 0, 2, 214),
    amount("he", offsetof(S, reach[1]), 0, 1, 215),
    amount("sf", offsetof(S, reach[2]), 0, 2, 216),
    amount("se", offsetof(S, reach[3]), 0, 1, 217),
    amount("vf", offsetof(S, reach[4]), 0, 2, 218),
    amount("ve", offsetof(S, reach[5]), 0, 1, 219),
    {nullptr, kColourField, offsetof(S, colour), 1, 0, {220}},
    {"using", kShortField, offsetof(S, shift.source), 0, 255, {121, list_row::kPopup}, false, nullptr, true}};

} // namespace

static void adjust_selected_colours(bool playback) {
    if (canvas::main_buffer) forget_missing_source(selcc_settings.shift);
    run_effect({token_adjust_selected_color, selcc_rect,
                [] { rec_fields(token_adjust_selected_color, kFields, &selcc_settings); },
                ask_with<AdjustSelectedDialog>},
               playback);
}

bool proc_adjust_selected_color(int16_t mode, session_channel* channel, token_header* header, char** cursor,
                                bool alternate) {
    if (!handle_settings(token_adjust_selected_color, kFields, kFields, selcc_settings, mode, channel, header, cursor,
                         alternate))
        return false;
    if (mode == kPlayMode) adjust_selected_colours(true);
    return true;
}

EFFECT_COMMAND(AdjustSelectedColors, adjust_selected_colours(false))
