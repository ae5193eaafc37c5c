/*
 * Shifts the hue, saturation and lightness of pixels, by the same amount or weighted pixel by
 * pixel. The menu command and script playback share one settings object and both go through
 * do_hue_shift(), while shift_colours() takes its own amounts and leaves that object alone. A
 * HueShift turns the settings into two lookup tables once, so that each pixel needs only the
 * conversion, the lookups and the way back.
 */
#include "Source/ToneEffects/AdjustColours.h"

#include "RIPLib/Source/BrushEngine/EngineMath.h"
#include "Source/ContentLibraries/CloneSettings.h"
#include "Source/Program/Commands/LastEffect.h"
#include "Source/Scripting/TokenForms.h"
#include "Source/Scripting/Vocabulary.h"
#include "Source/ToneEffects/EffectDialog.h"
#include "Source/ToneEffects/TransferTables.h"

#include <numeric>

namespace {
enum : int16_t { kUniform = 1, kPaper, kLuminance, kCloneLuminance, kBeforeMasks };
constexpr int kMost = 4095;

// Gives a 16.16 fraction, with 4095 just under one at 65534. The product fits in an int: 4095 *
// 262204 is 1073725380.
Fixed level_as_fraction(int level) { return level * 262204 >> 14; }
// Adding half before the shift rounds to the nearest level: 98304, which is 1.5, gives 2.
uint16_t rounded(int64_t level) { return static_cast<uint16_t>((level + 32768) >> 16); }

EffectSource source_of(int16_t choice) {
    if (choice == kPaper) return EffectSource::kPaper;
    if (choice == kLuminance) return EffectSource::kLuminance;
    if (choice == kCloneLuminance && clone_source) return EffectSource::kCloneLuminance;
    // Choice 6 becomes Mask(1). kUniform gets here too, as Mask(-4), and so does kCloneLuminance
    // without a clone source, as Mask(-1).
    return EffectSource::Mask(choice - kBeforeMasks);
}
} // namespace

HueShift::Table HueShift::PowerTable(Fixed amount) {
    Table table;
    std::iota(table.begin(), table.end(), 0);
    const Fixed exponent = FixExp(-amount);
    // The loop leaves 0 and 4095 as iota() set them, and an amount of 0 leaves the whole table so.
    // An amount of about 0.69 makes the exponent 0.5, and level 1024, a quarter, becomes about
    // 2048.
    for (int i = 1; i < kMost && amount; ++i)
        table[i] = rounded(int64_t{FixedPower(level_as_fraction(i), exponent)} * kMost);
    return table;
}

// Less saturation is a straight line, so that it can reach grey.
HueShift::Table HueShift::SaturationTable(Fixed amount) {
    if (amount >= 0) return PowerTable(amount);
    // Falls from kFixedOne at no change to 0 at -kLargestCorrection, and max() holds it there for
    // lower amounts.
    const int64_t factor = std::max(0, Truncate((amount / (kLargestCorrection * kFixedOne) + 1) * kFixedOne));
    Table table;
    // The first product is below 65534 * 4095 and fits in an int; the 64 bits of factor carry the
    // rest.
    for (int i = 0; i < kMost; ++i)
        table[i] = rounded(level_as_fraction(i) * kMost * factor / kFixedOne);
    // Set apart because level_as_fraction() stops short of one: with a factor of one half this
    // gives 2048, where the loop's formula would give 2047.
    table[kMost] = rounded(factor * kMost);
    return table;
}

HueShift::HueShift(const hue_shift_settings& settings)
    : hue_(std::min(settings.hue, 65535)), sat_gamma_table(SaturationTable(settings.saturation)),
      val_gamma_table(PowerTable(settings.value)), source_(source_of(settings.source)) {}

// An empty result tells the caller to use Shifted() without a weight.
std::span<const uint8_t> HueShift::Weights(const EffectPass& pass, int row, std::span<const uint32_t> pixels) {
    return source_.kind() == EffectSource::kNone ? std::span<const uint8_t>() : source_.Row(pass, row, pixels);
}

uint32_t HueShift::Shifted(const uint16_t* hsv) const {
    // The shift drops from 16 bits to 12, and the mask wraps it round the circle: 4000 plus a
    // quarter turn, 1024, is 5024 and becomes 928. Negative sums come back into range the same
    // way.
    const uint16_t shifted[] = {static_cast<uint16_t>((hsv[0] + (hue_ >> 4)) & kMost), sat_gamma_table[hsv[1]],
                                val_gamma_table[hsv[2]]};
    return hsv2rgb2(shifted);
}

uint32_t HueShift::Shifted(const uint16_t* hsv, int weight) const {
    // The factor 257 stretches weights of 0 to 255 over 0 to 65535. From 1000 to 2000, a weight of
    // 128 gives 1501.
    const auto toward = [=](int from, int to) {
        return static_cast<uint16_t>(from + ((to - from) * weight * 257 >> 16));
    };
    // The shift is scaled, not the resulting hue, since blending two hues could go the wrong way
    // round the circle. A weight of 128 makes a quarter turn add 514.
    const uint16_t shifted[] = {static_cast<uint16_t>((hsv[0] + ((weight * hue_ + 127) / 255 >> 4)) & kMost),
                                toward(hsv[1], sat_gamma_table[hsv[1]]), toward(hsv[2], val_gamma_table[hsv[2]])};
    return hsv2rgb2(shifted);
}

namespace {

// Shared by the dialog, the menu command and scripts, and kept from one run to the next.
hue_shift_settings settings;

constexpr token_field kStored[] = {
    {"h", kFixedField, offsetof(hue_shift_settings, hue), -0.5, 0.5, {222, list_row::kSlider}},
    {"s", kFixedField, offsetof(hue_shift_settings, saturation), -1.4, 1.4, {223, list_row::kSlider}},
    {"v", kFixedField, offsetof(hue_shift_settings, value), -1.4, 1.4, {224, list_row::kSlider}},
    {"using",
     kShortField,
     offsetof(hue_shift_settings, source),
     0,
     255,
     {121, list_row::kPopup},
     false,
     nullptr,
     true}};

bool hue_shift_rect(const EffectPass& pass, HueShift shift, ProgressTitle title = {}) {
    return change_rows(pass, title, [&](int row, std::span<uint32_t> pixels) {
        // Fetched before the loop overwrites the row, so that weights taken from these pixels are
        // those of the unchanged picture.
        const std::span<const uint8_t> weights = shift.Weights(pass, row, pixels);
        for (size_t i = 0; i < pixels.size(); ++i) {
            uint16_t hsv[3];
            rgb2hsv2(pixels[i], hsv);
            pixels[i] = with_colour(pixels[i], weights.empty() ? shift.Shifted(hsv) : shift.Shifted(hsv, weights[i]));
        }
    });
}

struct HueShiftDialog : EffectDialog {
    enum Item : int16_t { kHue = 4, kSource = 6, kSaturation, kValue, kReset };

    // Each preview builds a new HueShift, and so follows settings as they stand at that moment.
    explicit HueShiftDialog(const EffectPass& pass)
        : EffectDialog(137, pass, [](const EffectPass& p) { return hue_shift_rect(p, HueShift(settings)); },
                       {.whole_page = true}) {
        RestoreOnCancel(settings);
        const Popup& sources = AddSourcePopup(kSource, 93, settings.source);
        if (!clone_source && sources.menu) DisableMenuItem(sources.menu, kCloneLuminance);
        AddSlider(kHue, -0.5, 0.5, settings.hue, 78, percent_sign_report_proc);
        AddSlider(kSaturation, -kLargestCorrection, kLargestCorrection, settings.saturation, 79,
                  percent_sign_report_proc);
        AddSlider(kValue, -kLargestCorrection, kLargestCorrection, settings.value, 80, percent_sign_report_proc);
    }
    bool Hit(int16_t item, const EventRecord&) override {
        // Sets the three amounts back to 0 but keeps the chosen source.
        if (item == kReset) settings = {.source = settings.source};
        return item == kReset;
    }
};

} // namespace

void forget_missing_source(hue_shift_settings& of) {
    if (source_of(of.source).kind() == EffectSource::kNone) of.source = kUniform;
}

static void do_hue_shift(bool quiet) {
    static constexpr ProgressTitle kAdjusting{252};
    if (!canvas::main_buffer) return;
    // Done before anything else reads settings, so the dialog and the recorded script do not name
    // a source that is gone.
    forget_missing_source(settings);
    // These functions read settings when they run, so they see what the dialog has changed.
    run_effect({token_adjust_color,
                [](const EffectPass& pass) { return hue_shift_rect(pass, HueShift(settings), kAdjusting); },
                [] { rec_fields(token_adjust_color, kStored, &settings); }, ask_with<HueShiftDialog>},
               quiet);
}

void shift_colours(const EffectPass& pass, double hue, double saturation, double value) {
    const auto fixed = [](double amount) { return Truncate(amount * kFixedOne + 0.5); };
    // The source keeps its default of 1, so no weights come in.
    hue_shift_rect(pass, HueShift({fixed(hue), fixed(saturation), fixed(value)}));
}

// Only kPlayMode runs the effect, and does so quietly; in other modes handle_settings() does all
// the work.
bool proc_adjust_color(int16_t mode, session_channel* channel, token_header* header, char** cursor, bool alternate) {
    if (!handle_settings(token_adjust_color, kStored, kStored, settings, mode, channel, header, cursor, alternate))
        return false;
    if (mode == kPlayMode) do_hue_shift(true);
    return true;
}

EFFECT_COMMAND(HueShift, do_hue_shift(false))
