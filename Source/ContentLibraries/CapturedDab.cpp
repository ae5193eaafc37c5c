/*
 * Keeps the brush dab that was captured from a picture, as one byte of density per pixel, together
 * with its size. It comes from a rectangular selection, a dab file or an older script, and each of
 * these replaces the one before through zap_penpic. The encoded file is made on demand and kept
 * beside the pixels until they are replaced.
 */
#include "Source/ContentLibraries/CapturedDab.h"

#include "Platform/Basics/Memory.h"
#include "RIPLib/Source/BrushEngine/BrushDefinitionRecord.h"
#include "Source/BrushLibrary/BrushDefinition.h"
#include "Source/BrushLibrary/CarriedBrush.h"
#include "Source/BrushLibrary/VariantFiles.h"
#include "Source/ContentLibraries/ItemCapture.h"
#include "Source/ContentLibraries/LibraryTokens.h"
#include "Source/Dialogs/Alerts.h"
#include "Source/Dialogs/Hints.h"
#include "Source/Document/Compositing/Span.h"
#include "Source/Document/Picture.h"
#include "Source/DocumentView/EditArea.h"
#include "Source/Scripting/TokenForms.h"
#include "Source/Scripting/Vocabulary.h"
#include "Source/Selections/SelectionState.h"
#include "Source/VuvudAzo/BLView/BLView.h"
#include "Source/brushcontrols/BrushSettings.h"
#include "Source/brushcontrols/DabAndStrokeType.h"

Handle penpic_body = nullptr;
int16_t penpic_nrows = 0, penpic_ncols = 0;

static DabFile file_of_dab; // made when it is first wanted

void zap_penpic() {
    // The file goes with the pixels, or captured_dab_file would hand out the file of a dab that is
    // gone.
    DisposeHandle(penpic_body);
    penpic_body = nullptr;
    penpic_nrows = penpic_ncols = 0;
    file_of_dab.reset();
}

// Null while there is no dab. Whoever holds the file keeps it alive after the dab is replaced, as
// the pointer is shared.
DabFile captured_dab_file() {
    if (penpic_body && !file_of_dab)
        file_of_dab =
            std::make_shared<std::vector<uint8_t>>(encode_pen_picture(HandleBytes(penpic_body), penpic_ncols));
    return file_of_dab;
}

bool take_dab_file(const DabFile& file) {
    // Compares the pointers and not the contents: the very file that belongs to the present dab
    // needs no decoding.
    if (file && file == file_of_dab) return true;
    // The old dab goes before the new file is decoded, so a null or unreadable file leaves none at
    // all.
    zap_penpic();
    PenPicture picture = file ? decode_pen_picture(*file) : PenPicture{};
    if (!picture.pixels) return false;
    penpic_nrows = picture.rows;
    penpic_ncols = picture.columns;
    penpic_body = picture.pixels.release();
    file_of_dab = file;
    return true;
}

void rec_captured_dab() {
    if (penpic_body && is_recording()) rec_own_brush({}, brush_record(nullptr));
}

void take_captured_dab(int16_t rows, int16_t columns, std::span<const uint8_t> pixels) {
    // `pixels` must not point into the present dab, which is disposed of here, and has to hold at
    // least rows times columns bytes.
    zap_penpic();
    // The largest size, 32767 by 32767, still fits in 32 bits.
    const int32_t size = int32_t{rows} * columns;
    penpic_body = size > 0 ? NewHandle(size) : nullptr;
    // No dab is left when the size isn't positive or memory is short.
    if (!penpic_body) return;
    std::ranges::copy(pixels.first(static_cast<size_t>(size)), HandleBytes(penpic_body).begin());
    penpic_nrows = rows;
    penpic_ncols = columns;
}

// --- In scripts of earlier versions, which have it behind their brush

namespace {
struct dab_size {
    int16_t rows = 0, columns = 0;
};
constexpr token_field kSize[] = {
    {"rows", kShortField, offsetof(dab_size, rows), 1, INT16_MAX, {0, list_row::kNone}},
    {"columns", kShortField, offsetof(dab_size, columns), 1, INT16_MAX, {0, list_row::kNone}}};
constexpr body_token kDab{token_captured_dab, kSize};
} // namespace

bool proc_captured_dab(int16_t mode, session_channel* channel, token_header* header, char** cursor, bool) {
    dab_size size;
    std::vector<uint8_t> pixels;
    if (!handle_head(kDab.token, kSize, &size, mode, channel, cursor) ||
        !handle_body(kDab, &size, size.rows * size.columns, pixels, mode, channel, header, cursor))
        return false;
    if (mode != kPlayMode || pixels.empty()) return true;
    take_captured_dab(size.rows, size.columns, pixels);
    // Recorded anew in the present form when a recording runs during the replay.
    rec_captured_dab();
    return true;
}

static uint8_t density(uint32_t pixel) {
    // A third, rounded up, so that white comes out as exactly 255: 765 * 21846 >> 16 is 255 and
    // its density 0. With 21845 it would be 254, and blank paper would leave marks.
    constexpr uint32_t kThird = 21846; // of 65536
    const uint32_t sum = (pixel >> 16 & 255) + (pixel >> 8 & 255) + (pixel & 255);
    return static_cast<uint8_t>(255 - (sum * kThird >> 16));
}

// At a pen's usual spacing a dab with corners would leave steps along the stroke. What the painter has set stays.
static void keep_edge_smooth() {
    constexpr float kWidestOfLine = 0.25f; // beyond it the prints shall show
    if (!(bdef.behavior_flags & BehaviorFlag::FullEdge) || bdef.advance > kWidestOfLine) return;
    const auto stored = open_base_variant_file(CurrentBrushSelection::keys());
    // Only a spacing that still equals the stored variant's is narrowed, to a hundredth. If the
    // variant can't be opened, the spacing stays.
    if (stored && stored->advance == bdef.advance)
        set_brush_slider(slider_of_parameter(parameter_advance_slider), kFixedOne / 100);
}

void capture_penpic(bool from_script) {
    constexpr int16_t kNothingDark = 400, kTooLarge = 835;
    canvas* doc = canvas::main_buffer;
    bool is_rect = false;
    if (!is_selection(doc, &is_rect) || !is_rect) return;
    // Tested before anything is copied or allocated.
    if (RectWidthOf(doc->effect_rect) * RectHeightOf(doc->effect_rect) > PenPicture::kMostPixels)
        return static_cast<void>(stop_alert(kTooLarge));
    // A floating selection is read from a copy of its own, within that copy's bounds, and a plain
    // one straight from the document.
    const OwnedLayer paint = is_floating(doc) ? copy_selected(*doc, from_script) : nullptr;
    if (is_floating(doc) && !paint) return;
    const Rect r = paint ? paint->bounds : doc->effect_rect;
    picture* from = paint ? static_cast<picture*>(paint.get()) : doc;
    const int rows = r.bottom - r.top, columns = r.right - r.left;
    OwnedHandle dab(NewHandle(rows * columns));
    if (!dab) return;
    std::vector<uint32_t> pixels(static_cast<size_t>(columns));
    uint8_t* out = HandleBytes(dab.get()).data();
    for (int row = r.top; row < r.bottom; ++row) {
        read_wet_combined(from, {false, row, r.left, columns}, pixels.data());
        // `out` moves on by one row each time, so the rows end up without gaps between them.
        out = std::ranges::transform(pixels, out, density).out;
    }
    const bool leaves_marks = std::ranges::any_of(HandleBytes(dab.get()), [](uint8_t value) { return value > 0; });
    // A painter who captures blank paper gets a hint and keeps the old dab. A script gets the
    // blank dab.
    if (!leaves_marks && !from_script) return show_hint(kNothingDark);
    // From here on nothing can fail, so the old dab is given up only now.
    zap_penpic();
    penpic_body = dab.release();
    penpic_nrows = static_cast<int16_t>(rows);
    penpic_ncols = static_cast<int16_t>(columns);

    keep_edge_smooth();
    {
        // Replaying the capture token sets the dab type too, so the change isn't to be recorded by
        // itself. The pause has to end before rec_token below.
        const RecordingPause pause;
        set_dab_type(DabType::Captured);
    }
    UmbrEditArea::invalidateBrushGhost();
    rec_token(token_capture_brush);
}

void build_brush_notify_change() { BLBrushController::instance().currentBrushChanged(); }

COMMAND_HANDLER(capture_brush, [] { capture_penpic(true); })
