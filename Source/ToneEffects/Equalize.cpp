/*
 * Stretches the tones between a black and a white point over all levels, bent by a gamma.
 * eq_selection counts the target's levels, and its dialog proposes the points and previews the
 * result before apply_equalization makes the change; a played token brings its own values and
 * joins at that last step. Both ways go through `settings`, from which fill_tables makes the
 * transfer tables, so the settings must be right before the tables are filled.
 */
#include "Source/ToneEffects/Equalize.h"

#include "Platform/Basics/Text.h"
#include "Platform/Events/CarbonEvents.h"
#include "Platform/Look/Look.h"
#include "Source/Core/Utilities.h"
#include "Source/Dialogs/Alerts.h"
#include "Source/Dialogs/Cursors.h"
#include "Source/Dialogs/DialogUtilities.h"
#include "Source/Dialogs/Progress.h"
#include "Source/Document/Display/LevelTables.h"
#include "Source/DocumentView/BesidePicture.h"
#include "Source/Program/Commands/LastEffect.h"
#include "Source/Scripting/SessionChannel.h"
#include "Source/Scripting/TokenForms.h"
#include "Source/Scripting/Vocabulary.h"
#include "Source/Shell/EventLoop.h"
#include "Source/ToneEffects/EffectDialog.h"
#include "Source/ToneEffects/EffectSources.h"
#include "Source/ToneEffects/TransferTables.h"

#include <numeric>

void find_equalize_points(const histogram& counts, equalization& values) {
    const uint64_t total = std::accumulate(counts.begin(), counts.end(), uint64_t{0});
    if (total == 0) return;
    // Passes over up to a hundredth of the pixels at each end. With 1000 pixels, 6 at level 0 and
    // 7 at level 1, the sum 6 does not exceed 10 but 13 does, so black is 1. As the total is not
    // 0, the sum passes that share before the levels run out.
    const auto first_beyond = [&](int level, int step) {
        for (uint64_t sum = counts[level]; sum <= total / 100; sum += counts[level])
            level += step;
        return static_cast<int16_t>(level);
    };
    values.black = first_beyond(0, 1);
    values.white = first_beyond(255, -1);
    // A single tone would leave no span: 200 becomes 199 to 200, and 0 becomes 0 to 1.
    if (values.black == values.white) values.white == 0 ? ++values.white : --values.black;
    if (values.white <= values.black) values.black = 0, values.white = 255;
}

void compute_equalize_table(const equalization& values, uint8_t* table) {
    const int span = values.white - values.black;
    double exponent = 1;
    if (span > 1) {
        const int track = values.gamma_width - 1;
        // Carries the slider's place over to the levels between the points, rounded. The clamp
        // keeps it off 0 and off the span, where the logarithm would be infinite or zero.
        const int middle = std::clamp(((span - 1) * values.gamma + track / 2) / track, 1, span - 1);
        // Sends the middle to half brightness: at a quarter of the span the logarithm is -2, the
        // exponent 0.5, and 0.25 to that power is 0.5.
        exponent = -1 / (std::log(double(middle) / span) / std::log(2.0));
    }
    // Levels up to black give 0 and those from white on 255. With points 50 and 150 and exponent
    // 1, level 100 gives 128.
    for (int i = 0; i < 256; ++i)
        table[i] =
            Truncate<uint8_t>(std::pow(std::clamp(double(i - values.black) / span, 0.0, 1.0), exponent) * 255 + 0.5);
}

namespace {

equalization settings;

constexpr token_field kFields[] = {
    {nullptr, kShortField, offsetof(equalization, whole_picture), 0, 1, {109, list_row::kCheckBox}},
    {"black_point", kShortField, offsetof(equalization, black), 0, 255, {110}},
    {"white_point", kShortField, offsetof(equalization, white), 0, 255, {111}},
    {"gamma", kShortField, offsetof(equalization, gamma), 0, 300, {112}},
    {"gamma_width", kShortField, offsetof(equalization, gamma_width), 50, 300, {113}, true}};

void fill_tables() {
    uint8_t table[256];
    compute_equalize_table(settings, table);
    set_all_transfer_tables(table);
}

EffectPass widened(EffectPass pass) {
    if (!settings.whole_picture) return pass;
    pass.masked = false;
    if (!pass.on_layer()) pass.area = pass.doc->whole();
    return pass;
}

void apply_equalization(const EffectPass& pass) {
    constexpr int16_t kEqualizing = 166;
    fill_tables();
    if (apply_correction(token_equalize, widened(pass), kEqualizing)) rec_fields(token_equalize, kFields, &settings);
    // Runs whether the correction was made or not, as the tables outlive this call.
    set_unity_transfer();
}

bool compute_histogram(EffectPass pass, histogram& counts) {
    constexpr int16_t kMeasuring = 167;
    const bool of_mask = selected_plane(*pass.doc) == EffectPlane::mask;
    if (of_mask) pass.plane = EffectPlane::mask;
    const bool read = read_rows(pass, {kMeasuring}, [&](int, std::span<uint32_t> pixels) {
        for (const uint32_t pixel : pixels)
            ++counts[of_mask ? pixel & 255 : rounded_luminance_of(on_paper(pass, pixel))];
    });
    // Paint of a single tone fills its layer's bounds: it is measured against the paper around it.
    const uint32_t total = std::accumulate(counts.begin(), counts.end(), 0u);
    // With 500 pixels at level 90 and paper of level 240, both levels count 500 and become the two
    // points. A mask has no paper and is left out.
    if (pass.on_layer() && !of_mask && *std::ranges::max_element(counts) == total)
        counts[rounded_luminance_of(pass.doc->paper_color)] += total;
    return read;
}

std::string tenths_of_percent(int tenths) {
    return std::to_string(tenths / 10) + GetDecimalPoint() + std::to_string(tenths % 10) + '%';
}

class EqualizeDialog : public LiveDialog {
public:
    EqualizeDialog(const EffectPass& pass, const histogram& counts)
        : LiveDialog(67), pass_(pass), counts_(counts), preview_(pass) {
        if (!Dialog()) return;
        place_beside_picture(Dialog(), pass.in_document());
        constexpr int16_t kMiddleTones = 34;
        // Comes before the points are found, as it copies the settings: cancelling brings back
        // those from before the dialog.
        RestoreOnCancel(settings);
        find_equalize_points(counts, settings);
        settings.whole_picture = !pass.on_layer() && !pass.masked && pass.area == pass.doc->whole();
        AddCheckBox(kWhole, settings.whole_picture);
        if (pass.on_layer() || settings.whole_picture) Disable(kWhole);
        AddHandler(kHistogram);
        title_width = 70;
        slider_ = AddSlider(kGamma, 0, 1, gamma_, kMiddleTones, [](Fixed value, unsigned char* text, bool) {
            SetPascal(text, tenths_of_percent(static_cast<int>(DivideHalfUp(value * 1000, kFixedOne))));
        });
        ShowPoints();
        Changed();
    }

private:
    enum Item : int16_t { kHistogram = 3, kGamma, kBlackText, kWhiteText, kWhole };
    static constexpr int kMarkerHeight = 8, kMarkerReach = 4;

    void Changed() override {
        if (!slider_) return;
        // The position and travel are stored in place of gamma_, since compute_equalize_table
        // reckons in steps of the track.
        settings.gamma = slider_->position;
        settings.gamma_width = slider_->travel();
        fill_tables();
        transfer_everywhere = settings.whole_picture;
        unity_transfer = settings.black == 0 && settings.white == 255 && gamma_ == kFixedOne / 2;
        // Also what was corrected while the whole picture was meant.
        const bool was_whole = std::exchange(shows_whole_, settings.whole_picture);
        preview_.Show(shows_whole_ || was_whole ? pass_.doc->whole() : pass_.in_document());
    }

    void ShowPoints() {
        // Counts darkness: a point at 0 shows 100.0%, at 51 80.0% and at 255 0.0%.
        SetText(kBlackText, PStr(tenths_of_percent((255 - settings.black) * 1000 / 255)));
        SetText(kWhiteText, PStr(tenths_of_percent((255 - settings.white) * 1000 / 255)));
    }

    // Where the bars stand: one for each level.
    Rect Bars() const {
        Rect r = ItemArea(Dialog(), kHistogram);
        r.bottom -= kMarkerHeight;
        // Centres 256 columns in the item, so that a level is the distance from the left side, on
        // which Hit and the markers rely.
        InsetRect(&r, (RectWidthOf(r) - 256) / 2, 1);
        return r;
    }

    void HandleItem(int16_t) override {
        const PortGuard port(GetDialogPort(Dialog()));
        const Rect bars = Bars();
        Rect box = bars;
        InsetRect(&box, -1, -1);
        Look::fill(ItemArea(Dialog(), kHistogram), Look::colours().panel);
        Look::well(box, {});
        const double largest = std::max(1u, *std::ranges::max_element(counts_));
        for (int16_t level = 0; level < 256; ++level) {
            // Built downwards from 0, then moved to stand on the lower side; the tallest bar stays
            // 5 pixels below the top.
            Rect bar{0, level, Truncate<int16_t>(counts_[level] / largest * (RectHeightOf(bars) - 5)),
                     int16_t(level + 1)};
            OffsetRect(&bar, bars.left, bars.bottom - bar.bottom);
            const bool kept = level >= settings.black && level <= settings.white;
            Look::fill(bar, kept ? Look::colours().text : Look::colours().quiet);
        }
        DrawMarker(bars.left + settings.black, box.bottom, 0);
        DrawMarker(bars.left + settings.white, box.bottom, 0xFFFFFF);
    }

    static void DrawMarker(int x, int top, uint32_t colour) {
        for (int down = 0; down < kMarkerHeight; ++down) {
            Rect row{0, 0, 1, 1};
            OffsetRect(&row, x, top + down);
            // Widens downwards: the row at 0 is 1 pixel wide, the one at 7 reaches 4 to each side
            // and is 9. The colour lies one pixel further in and is left out of the last row,
            // which leaves an outline.
            InsetRect(&row, -(down + 1) * kMarkerReach / kMarkerHeight, 0);
            Look::fill(row, Look::colours().quiet);
            InsetRect(&row, 1, 0);
            if (down < kMarkerHeight - 1) Look::fill(row, colour);
        }
    }

    // The nearer point follows the pointer, and never passes the other.
    bool Hit(int16_t item, const EventRecord& event) override {
        if (item != kHistogram) return false;
        Point where = LocalEvent(GetDialogWindow(Dialog()), event).where;
        const int left = Bars().left;
        // Chosen once, before the loop, so that a drag keeps its point; a tie goes to white.
        const bool black = std::abs(where.h - left - settings.black) < std::abs(where.h - left - settings.white);
        for (MouseTrackingResult what = 0;;) {
            if (black)
                settings.black = static_cast<int16_t>(std::clamp(where.h - left, 0, settings.white - 1));
            else
                settings.white = static_cast<int16_t>(std::clamp(where.h - left, settings.black + 1, 255));
            HandleItem(kHistogram);
            ShowPoints();
            // Tested after the values are set, so that the place of release counts too. Returning
            // true reports the change, so the picture follows then and not during the drag.
            if (what == kMouseTrackingMouseUp || TrackMouseLocation(GetDialogPort(Dialog()), &where, &what) != noErr)
                return true;
        }
    }

    void TrackCursor(const EventRecord& local) override {
        const Rect bars = Bars();
        if (PtInRect(local.where, &bars) || (slider_ && pt_in_slider(local.where, slider_)))
            Tessary::Umbrane::CCursor::set_cursor(kPlainCursor);
        else
            set_arrow_cursor();
    }

    const EffectPass& pass_;
    const histogram& counts_;
    CorrectionPreview preview_;
    Fixed gamma_ = kFixedOne / 2;
    slider* slider_ = nullptr;
    bool shows_whole_ = false;
};

// The span and gamma_width less 1 are divisors in compute_equalize_table. gamma needs no test, as
// the middle made from it is clamped there.
bool is_sound(const equalization& values) {
    return values.black >= 0 && values.black < values.white && values.white <= 255 && values.gamma_width >= 2;
}

void eq_selection() {
    histogram counts = {};
    // Measuring and asking happen inside the choice, so that stopping or cancelling also undoes a
    // conversion of the layer. The dialog keeps references to `chosen` and `counts`, which both
    // outlive it.
    const std::optional<EffectPass> pass = choose_effect_target(false, [&counts](EffectPass& chosen) {
        return compute_histogram(chosen, counts) && EqualizeDialog(chosen, counts).DoModal();
    });
    if (pass) apply_equalization(*pass);
}

} // namespace

bool proc_equalize(int16_t mode, session_channel* channel, token_header* header, char** cursor, bool alternate) {
    // Old tokens lack the width of the track.
    equalization values{.gamma_width = mode == kPlayMode ? settings.gamma_width : int16_t{0}};
    if (!handle_flagged(token_equalize, kFields, token_fields(kFields).subspan(1), &values, "entire_image",
                        values.whole_picture, mode, channel, header, cursor))
        return false;
    if (mode != kPlayMode) return true;
    // Tested before `settings` is replaced, so that a damaged token leaves the last ones alone.
    if (!is_sound(values)) {
        constexpr int16_t kDamaged = 14;
        return error_scripting(kDamaged), false;
    }
    settings = values;
    const std::optional<EffectPass> pass = choose_effect_target(false);
    if (pass) apply_equalization(*pass);
    // Having no target counts as played; a stop by the user makes it fail.
    return !pass || !effect_was_stopped();
}

void CMDEqualize(const CMDParams&) {
    if (!tracing_paper_is_off()) return;
    eq_selection();
    set_last_effect(CMDEqualize);
}
