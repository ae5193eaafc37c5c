#include "Source/ToneEffects/CorrectColours.h"

#include "Platform/Basics/FixMath.h"
#include "Platform/Basics/Rounding.h"
#include "Source/Scripting/TokenForms.h"
#include "Source/Scripting/Vocabulary.h"
#include "Source/ToneEffects/EffectFrame.h"
#include "Source/ToneEffects/TransferTables.h"

void set_unit_curve(cc_rec& curve) {
    curve.brightness = curve.contrast = 50;
    for (uint16_t i = 0; i < 256; ++i) {
        curve.levels[i] = i;
        curve.fractions[i] = FixRatio(i, 255);
    }
}

static double bc_function(double x, double power, double steepness) {
    const double p = std::pow(std::min(x, 1.0), power);
    return p < 0.5 ? std::pow(2 * p, steepness) * 0.5 : 1 - 0.5 * std::pow(2 * (1 - p), steepness);
}

void set_bc_curve(cc_rec& curve) {
    if (curve.brightness == 50 && curve.contrast == 50) return set_unit_curve(curve);
    constexpr double kStep = 0.02772; // 50 of them make a factor of 4
    const double power = std::exp((50 - curve.brightness) * kStep), steepness = std::exp((curve.contrast - 50) * kStep);
    double x = 0;
    for (int i = 0; i < 256; ++i, x += 1.0 / 255) {
        const double y = bc_function(x, power, steepness);
        curve.fractions[i] = Truncate(y * kFixedOne + 0.5);
        curve.levels[i] = Truncate<uint8_t>(y * 255 + 0.5);
    }
}

void comp_screen_transfer(const cc_curves& curves) {
    const auto master = [&](int level) { return static_cast<uint8_t>(curves[kMasterCurve].levels[level]); };
    for (int i = 0; i < 256; ++i) {
        transfer_table_red[i] = master(curves[kRedCurve].levels[i]);
        transfer_table_green[i] = master(curves[kGreenCurve].levels[i]);
        transfer_table_blue[i] = master(curves[kBlueCurve].levels[i]);
        transfer_table_alpha[i] = master(i);
    }
}

void do_brightness_contrast(int brightness, int contrast) {
    cc_curves curves;
    for (cc_rec& curve : curves)
        set_unit_curve(curve);
    curves[kMasterCurve].brightness = static_cast<int16_t>(brightness);
    curves[kMasterCurve].contrast = static_cast<int16_t>(contrast);
    set_bc_curve(curves[kMasterCurve]);
    comp_screen_transfer(curves);
    apply_correction(0);
    set_unity_transfer();
}

// The token carries the finished tables.
bool proc_color_correction(int16_t mode, session_channel* channel, token_header* header, char** cursor,
                           bool alternate) {
    constexpr body_token kForm{token_color_correction, {}, 32};
    uint8_t* const tables[] = {transfer_table_red, transfer_table_green, transfer_table_blue, transfer_table_alpha};
    std::vector<uint8_t> levels;
    if (!handle_head(kForm.token, {}, nullptr, mode, channel, cursor) ||
        !handle_body(kForm, nullptr, 256 * std::size(tables), levels, mode, channel, header, cursor))
        return false;
    if (mode != kPlayMode) return true;
    for (size_t i = 0; i < std::size(tables); ++i)
        std::copy_n(&levels[256 * i], 256, tables[i]);
    const bool applied = apply_correction(kForm.token);
    set_unity_transfer();
    if (applied) rec_body(kForm, nullptr, levels);
    return !effect_was_stopped();
}
