/*
 * Turns a brightness and a contrast into 256-step lookup tables, shows their effect live in the
 * window and then writes the corrected pixels into the picture. The transfer tables and
 * unity_transfer are shared state: the dialog refills them on each change, and CorrectionPreview
 * has the window redrawn and resets them when it goes. bc_selection therefore builds the tables
 * again after the dialog, applies them to the target's rows, records the token and returns to
 * unity. The menu command and the played token both arrive there, the token without a dialog.
 */
#include "Source/ToneEffects/TransferTables.h"

#include "RIPLib/Source/BrushEngine/EngineMath.h"
#include "Source/ContentLibraries/CloneSettings.h"
#include "Source/Dialogs/Alerts.h"
#include "Source/Dialogs/DialogUtilities.h"
#include "Source/Document/Display/LevelTables.h"
#include "Source/Document/Masks/Channels.h"
#include "Source/DocumentView/BesidePicture.h"
#include "Source/DocumentView/ViewTokens.h"
#include "Source/Palettes/PaletteDrawing.h"
#include "Source/Palettes/SmallPictures.h"
#include "Source/Program/Commands/LastEffect.h"
#include "Source/Scripting/TokenForms.h"
#include "Source/Scripting/Vocabulary.h"
#include "Source/Shell/EventLoop.h"
#include "Source/Shell/MenuBar.h"
#include "Source/ToneEffects/EffectDialog.h"

#include <numeric>

// Takes 256 entries. Alpha gets the same curve as the colours, so a mask is corrected just as the
// picture would be.
void set_all_transfer_tables(const uint8_t* table) {
    for (uint8_t* each : {transfer_table_red, transfer_table_green, transfer_table_blue, transfer_table_alpha})
        std::copy_n(table, 256, each);
}

void set_unity_transfer() {
    uint8_t same[256];
    std::iota(std::begin(same), std::end(same), 0);
    set_all_transfer_tables(same);
    unity_transfer = true;
    transfer_everywhere = false;
}

// Sends the top byte through the alpha table and keeps the colours already in the target. Source
// and target may be the same row, as they are in apply_correction.
void transfer_mask(const uint32_t* from, uint32_t* to, int32_t count) {
    for (int32_t i = 0; i < count; ++i)
        to[i] = with_colour(uint32_t{transfer_table_alpha[from[i] >> 24]} << 24, to[i]);
}

// Uses whatever the transfer tables hold, so they must be built before the call. The selected
// plane decides whether the alpha or the pixels as a whole are changed, row by row and in place.
bool apply_correction(int16_t command, EffectPass pass, int16_t title) {
    pass.plane = selected_plane(*pass.doc);
    const auto transfer = pass.plane == EffectPlane::transparency ? transfer_mask : transfer_pixels;
    const auto work = [&](const EffectPass& rows) {
        return change_rows(rows, {title}, [&](int, std::span<uint32_t> pixels) {
            transfer(pixels.data(), pixels.data(), rows.width());
        });
    };
    return apply_effect({command, work}, pass);
}

bool apply_correction(int16_t command) {
    constexpr int16_t kCorrecting = 10;
    const std::optional<EffectPass> pass = choose_effect_target(false);
    return pass && apply_correction(command, *pass, kCorrecting);
}

// True means that the command may go on: either no tracing paper was showing, or the user agreed
// and it has been turned off.
bool tracing_paper_is_off() {
    if (!clone_source || !clone_tracing) return true;
    constexpr int16_t kTurnItOff = 81, kGoOn = 1;
    if (stop_alrt(kTurnItOff) != kGoOn) return false;
    toggle_tracing_paper(true);
    menu_update();
    return true;
}

// If the selected mask is a channel of the document, the view is switched to it for as long as
// this object lives; the destructor switches back.
CorrectionPreview::CorrectionPreview(const EffectPass& pass)
    : doc_(pass.doc),
      channel_alone_(doc_->get_selected_mask() && doc_->get_selected_mask()->kind == MaskKind::DocumentChannel) {
    if (!channel_alone_) return;
    temp_view_mask(true);
    doc_->Invalidate();
}

// Leaves the tables at unity after OK as well as after Cancel, so whoever wants to apply the
// values has to build the tables again.
CorrectionPreview::~CorrectionPreview() {
    if (channel_alone_) temp_view_mask(false);
    set_unity_transfer();
    doc_->Invalidate();
}

// Handling the update events at once makes the picture follow the slider while it is still being
// dragged.
void CorrectionPreview::Show(const Rect& document_area) {
    inval_picture_rect(doc_, &document_area);
    MainDispatcher::HandleOldUpdateEvents();
}

// --- Brightness and contrast

namespace {

struct correction {
    Fixed brightness = 0, contrast = 0;
};
constexpr token_field kStored[] = {{nullptr,
                                    kFixedField,
                                    offsetof(correction, brightness),
                                    -kLargestCorrection,
                                    kLargestCorrection,
                                    {71, list_row::kSlider}},
                                   {nullptr,
                                    kFixedField,
                                    offsetof(correction, contrast),
                                    -kLargestCorrection,
                                    kLargestCorrection,
                                    {72, list_row::kSlider}}};
constexpr token_field kText[] = {
    {"brightness", kFixedField, offsetof(correction, brightness), 1, 0, {}, false, "%7.5f"},
    {"contrast", kFixedField, offsetof(correction, contrast), 1, 0, {}, false, "%7.5f"}};

// The level to the power `bri`, then bent about the middle with the steepness `con`.
Fixed cw_function(Fixed x, Fixed bri, Fixed con) {
    constexpr Fixed kTiny = 1999; // too few digits are left of such a power
    const Fixed p = FixedPower(x, bri);
    // A power of at most 1999 / 65536, about 0.03, has lost most of its digits. The same curve is
    // then reached without it: (2p)^con / 2 equals 2^(con - 1) * x^(bri * con).
    if (x > 0 && p <= kTiny && bri > kFixedOne)
        return FixedProduct(FixedPower(2 * kFixedOne, con - kFixedOne), FixedPower(x, FixedProduct(bri, con)));
    // The upper half mirrors the lower, and the middle stays put. With con at 2, a p of 0.25 gives
    // 0.5^2 / 2 = 0.125, and 0.75 gives 0.875.
    if (p < kFixedOne / 2) return FixedPower(2 * p, con) / 2;
    return kFixedOne - FixedPower(2 * (kFixedOne - p), con) / 2;
}

class CorrectionDialog : public LiveDialog {
public:
    CorrectionDialog(const EffectPass& pass, correction& values)
        : LiveDialog(2), preview_(pass), area_(pass.in_document()), values_(values) {
        constexpr int16_t kBrightnessTitle = 41, kContrastTitle = 190;
        place_beside_picture(Dialog(), area_);
        AddSlider(kContrast, -kLargestCorrection, kLargestCorrection, values.contrast, kContrastTitle, Report);
        AddSlider(kBrightness, -kLargestCorrection, kLargestCorrection, values.brightness, kBrightnessTitle, Report);
        AddHandler(kSigns);
    }

private:
    enum Item : int16_t { kContrast = 3, kBrightness, kReset, kSigns };

    static void Report(Fixed value, unsigned char* text, bool) {
        percent_sign_report_proc(RoundHalfUp(value / kLargestCorrection), text, true);
    }
    void HandleItem(int16_t) override {
        const PortGuard port(GetDialogPort(Dialog()));
        const Rect signs = ItemArea(Dialog(), kSigns);
        const int side = RectWidthOf(signs);
        Look::fill(signs, Look::colours().panel);
        draw_icon("brightness", make_rect(signs.top, signs.left, signs.top + side, signs.right));
        draw_icon("contrast", make_rect(signs.bottom - side, signs.left, signs.bottom, signs.right));
    }
    // Fills the shared tables before the redraw that reads them.
    void Changed() override {
        build_correction_tables(values_.brightness, values_.contrast);
        preview_.Show(area_);
    }
    // Reset sets both values to zero, for which build_correction_tables goes back to unity.
    bool Hit(int16_t item, const EventRecord&) override {
        if (item == kReset) values_ = {};
        return item == kReset;
    }

    CorrectionPreview preview_;
    Rect area_;
    correction& values_;
};

} // namespace

void build_correction_tables(Fixed brightness, Fixed contrast) {
    if (brightness == 0 && contrast == 0) return set_unity_transfer();
    // Exponentials turn the signed settings into positive powers. A brightness of 0.5 gives a
    // power of about 0.61, which lifts a level of 0.5 to about 0.66. The lower bound keeps the
    // negation from overflowing.
    const Fixed bri = FixExp(-std::max(brightness, -INT32_MAX)), con = FixExp(contrast);
    uint8_t table[256] = {};
    table[255] = 255;
    // The ends stay fixed at 0 and 255. A factor of 257 spreads a level over the 16-bit fraction,
    // and adding 32768 rounds on the way back: with both powers at 1, level 128 becomes 32896 and
    // returns as 128.
    for (int i = 1; i < 255; ++i)
        table[i] = static_cast<uint8_t>((int64_t{cw_function(257 * i, bri, con)} * 255 + 32768) >> 16);
    set_all_transfer_tables(table);
    unity_transfer = false;
}

// The two pointers are read in playback alone, so the menu command may pass null. Without playback
// the values start at zero each time.
void bc_selection(bool playback, const Fixed* brightness, const Fixed* contrast) {
    correction values;
    if (playback) values = {*brightness, *contrast};
    const auto agrees = [&](EffectPass& pass) { return playback || CorrectionDialog(pass, values).DoModal(); };
    if (!choose_effect_target(playback, agrees)) return;
    // Needed even after a preview with the same values, because closing the dialog has reset the
    // tables.
    build_correction_tables(values.brightness, values.contrast);
    unity_transfer = true; // the window must not correct what is corrected already
    if (apply_correction(token_correction)) rec_fields(token_correction, kStored, &values);
    set_unity_transfer();
}

bool proc_correction(int16_t mode, session_channel* channel, token_header* header, char** cursor, bool alternate) {
    correction values;
    if (!handle_fields(token_correction, kStored, kText, &values, mode, channel, header, cursor, alternate))
        return false;
    if (mode == kPlayMode) bc_selection(true, &values.brightness, &values.contrast);
    return true;
}

// mayRun is tested first, so a command that may not run never raises the question about tracing
// paper.
void CMDBrightnessContrast(const CMDParams& params) {
    if (!params.mayRun || !tracing_paper_is_off()) return;
    bc_selection(false, nullptr, nullptr);
    set_last_effect(CMDBrightnessContrast);
}
