/*
 * Turns four curves into transfer tables of 256 steps and puts the picture through them. In the
 * dialog a change recomputes the edited curve, chains the curves into the shared tables and
 * redraws the document through them. Once agreed, the tables are built again, copied for the
 * recording, applied and then set back to unity. A played token brings finished tables and skips
 * the curves. correct_tones stands apart: it works on the pixels of a pass with a curve of its own
 * and leaves the shared tables alone.
 */
#include "Source/ToneEffects/CorrectColours.h"

#include "Platform/Basics/FixMath.h"
#include "Platform/Basics/Rounding.h"
#include "Source/Dialogs/DialogUtilities.h"
#include "Source/Document/Display/LevelTables.h"
#include "Source/DocumentView/BesidePicture.h"
#include "Source/Program/Commands/LastEffect.h"
#include "Source/Scripting/TokenForms.h"
#include "Source/Scripting/Vocabulary.h"
#include "Source/ToneEffects/CurveDisplay.h"
#include "Source/ToneEffects/EffectDialog.h"
#include "Source/ToneEffects/TransferTables.h"

void set_unit_curve(cc_rec& curve) {
    curve.brightness = curve.contrast = 50;
    for (uint16_t i = 0; i < 256; ++i) {
        curve.levels[i] = i;
        curve.fractions[i] = FixRatio(i, 255);
    }
}

// Power moves the middle and steepness bends an S around one half, while 0 and 1 stay put. With
// power 1 and steepness 4, 0.25 becomes about 0.03 and 0.75 about 0.97. The cut at 1 is needed
// because summed steps can pass it slightly, and a negative base would give no number.
static double bc_function(double x, double power, double steepness) {
    const double p = std::pow(std::min(x, 1.0), power);
    return p < 0.5 ? std::pow(2 * p, steepness) * 0.5 : 1 - 0.5 * std::pow(2 * (1 - p), steepness);
}

void set_bc_curve(cc_rec& curve) {
    if (curve.brightness == 50 && curve.contrast == 50) return set_unit_curve(curve);
    constexpr double kStep = 0.02772; // 50 of them make a factor of 4
    // Brightness counts down because a power below 1 lightens: 100 gives about 1/4 and 0 about 4.
    // Contrast counts up, so 100 gives a steepness of about 4.
    const double power = std::exp((50 - curve.brightness) * kStep), steepness = std::exp((curve.contrast - 50) * kStep);
    double x = 0;
    for (int i = 0; i < 256; ++i, x += 1.0 / 255) {
        const double y = bc_function(x, power, steepness);
        curve.fractions[i] = Truncate(y * kFixedOne + 0.5);
        curve.levels[i] = Truncate<uint8_t>(y * 255 + 0.5);
    }
}

// The master curve comes last: if red takes 100 to 120 and the master takes 120 to 140, the red
// table holds 140 at 100. Curve levels must stay within 255, as they index the master's.
void comp_screen_transfer(const cc_curves& curves) {
    const auto master = [&](int level) { return static_cast<uint8_t>(curves[kMasterCurve].levels[level]); };
    for (int i = 0; i < 256; ++i) {
        transfer_table_red[i] = master(curves[kRedCurve].levels[i]);
        transfer_table_green[i] = master(curves[kGreenCurve].levels[i]);
        transfer_table_blue[i] = master(curves[kBlueCurve].levels[i]);
        transfer_table_alpha[i] = master(i);
    }
}

void correct_tones(const EffectPass& pass, int brightness, int contrast) {
    cc_rec curve{static_cast<int16_t>(brightness), static_cast<int16_t>(contrast)};
    set_bc_curve(curve);
    change_rows(pass, {}, [&](int, std::span<uint32_t> pixels) {
        for (uint32_t& pixel : pixels)
            pixel = with_colour(pixel, curve.levels[pixel >> 16 & 255] << 16 | curve.levels[pixel >> 8 & 255] << 8 |
                                           curve.levels[pixel & 255]);
    });
}

// --- The command

namespace {

constexpr body_token kForm{token_color_correction, {}, 32};
// This order is the layout of the token's body, 4 times 256 bytes; a new order would mix up the
// colours of tokens already recorded.
uint8_t* const kTables[] = {transfer_table_red, transfer_table_green, transfer_table_blue, transfer_table_alpha};

// The document is the preview.
class CorrectColoursDialog : public LiveDialog {
public:
    CorrectColoursDialog(const EffectPass& pass, cc_curves& curves)
        : LiveDialog(1309), pass_(pass), curves_(curves), preview_(pass) {
        if (!Dialog()) return;
        place_beside_picture(Dialog(), pass.in_document());
        constexpr int16_t kContrastTitle = 190, kBrightnessTitle = 34;
        display_.dialog = Dialog();
        display_.curves = &curves;
        display_.square = ItemArea(Dialog(), kSquare);
        AddHandler(kSquare);
        for (int16_t item = kFirstSwatch; item <= kLastSwatch; ++item)
            AddHandler(item);
        AddCurveSlider(kContrast, &cc_rec::contrast, kContrastTitle);
        AddCurveSlider(kBrightness, &cc_rec::brightness, kBrightnessTitle);
    }

private:
    // The names stand in the order of their swatches.
    enum Item : int16_t {
        // The square and the swatches must keep the numbers CurveDisplay::cc_update_proc knows
        // them by, since HandleItem passes the item on unchanged.
        kSquare = 3,
        kReset,
        kFirstSwatch,
        kLastSwatch = 8,
        kLastName = 12,
        kContrast = 17,
        kBrightness
    };

    cc_rec& Edited() { return curves_[display_.edited]; }

    // From -100 to 100 percent; a curve counts from 0 to 100.
    void AddCurveSlider(int16_t item, int16_t cc_rec::*setting, int16_t title) {
        AddSlider(
            item, -1, 1, title, percent_sign_report_proc, [=, this] { return (Edited().*setting - 50) / 50.0; },
            [=, this](double value) { Edited().*setting = RoundHalfUp<int16_t>(value * 50 + 50); });
    }
    void HandleItem(int16_t item) override { display_.cc_update_proc(item); }
    // Item 10 gives (10 - 5) % 4 = 1, the green curve, so a name picks the same curve as its
    // swatch. Returning true lets the base class move the sliders to the picked curve and call
    // Changed.
    bool Hit(int16_t item, const EventRecord&) override {
        if (item == kReset)
            std::ranges::for_each(curves_, set_unit_curve);
        else if (item >= kFirstSwatch && item <= kLastName)
            display_.edited = static_cast<CurveIndex>((item - kFirstSwatch) % std::ssize(curves_));
        else
            return false;
        for (int16_t swatch = kFirstSwatch; swatch <= kLastSwatch; ++swatch)
            RedrawItem(Dialog(), swatch);
        return true;
    }
    // The other curves were computed when they were last edited or reset, so one is enough here.
    // The tables must be complete before the document is shown through them.
    void Changed() override {
        set_bc_curve(Edited());
        comp_screen_transfer(curves_);
        unity_transfer = false;
        HandleItem(kSquare);
        preview_.Show(pass_.in_document());
    }

    const EffectPass& pass_;
    cc_curves& curves_;
    CurveDisplay display_;
    CorrectionPreview preview_;
};

void correct_colours() {
    cc_curves curves;
    std::ranges::for_each(curves, set_unit_curve);
    const auto agrees = [&curves](EffectPass& pass) { return CorrectColoursDialog(pass, curves).DoModal(); };
    if (!choose_effect_target(false, agrees)) return;
    comp_screen_transfer(curves);
    // Copied before set_unity_transfer replaces the tables, as the recording comes after it.
    std::vector<uint8_t> levels;
    for (const uint8_t* table : kTables)
        levels.insert(levels.end(), table, table + 256);
    const bool applied = apply_correction(kForm.token);
    set_unity_transfer();
    if (applied) rec_body(kForm, nullptr, levels);
}

} // namespace

// The token carries the finished tables.
bool proc_color_correction(int16_t mode, session_channel* channel, token_header* header, char** cursor,
                           bool alternate) {
    std::vector<uint8_t> levels;
    if (!handle_head(kForm.token, {}, nullptr, mode, channel, cursor) ||
        !handle_body(kForm, nullptr, 256 * std::size(kTables), levels, mode, channel, header, cursor))
        return false;
    if (mode != kPlayMode) return true;
    for (size_t i = 0; i < std::size(kTables); ++i)
        std::copy_n(&levels[256 * i], 256, kTables[i]);
    const bool applied = apply_correction(kForm.token);
    set_unity_transfer();
    if (applied) rec_body(kForm, nullptr, levels);
    return !effect_was_stopped();
}

void CMDColorCorrection(const CMDParams&) {
    if (!tracing_paper_is_off()) return;
    correct_colours();
    set_last_effect(CMDColorCorrection);
}
