/*
 * Fills, inverts, clears and feathers masks: the selected channel, or the document's selection
 * where no channel is selected. A command first saves what it will change for undo, then changes
 * values, then closes the undo step, and is recorded for scripts last. Row-by-row work runs under
 * a progress display; when it is stopped, the open step is rolled back and nothing is recorded.
 * The settings for generating and feathering live in two variables shared by dialogs, commands and
 * script playback, so each use starts from the settings left by the one before.
 */
#include "Source/CanvasOps/MaskOperations.h"

#include "Platform/Basics/Resources.h"
#include "Platform/Basics/Rounding.h"
#include "Platform/Basics/Text.h"
#include "Platform/Basics/Types.h"
#include "Platform/Controls/Controls.h"
#include "Platform/Dialogs/Dialogs.h"
#include "Platform/Drawing/Regions.h"
#include "Platform/Events/EventQueue.h"
#include "Platform/Menus/Menus.h"
#include "Platform/Windows/Windows.h"
#include "RIPLib/Source/Raster/CloneSampling.h"
#include "RIPLib/Source/Raster/PictureView.h"
#include "RIPLib/Source/Raster/RasterTypes.h"
#include "Source/CanvasOps/Engines/Feather.h"
#include "Source/CanvasOps/MetaUndo.h"
#include "Source/CanvasOps/UndoneUnlessKept.h"
#include "Source/Colour/ColourState.h"
#include "Source/ContentLibraries/CloneSettings.h"
#include "Source/ContentLibraries/PaperGrain.h"
#include "Source/Core/ResourceHelpers.h"
#include "Source/Dialogs/Alerts.h"
#include "Source/Dialogs/DialogHandler.h"
#include "Source/Dialogs/DialogPopups.h"
#include "Source/Dialogs/NumericFields.h"
#include "Source/Dialogs/Progress.h"
#include "Source/Document/Display/TileRasteriser.h"
#include "Source/Document/Masks/Channels.h"
#include "Source/Document/Picture.h"
#include "Source/Document/PixelEdit.h"
#include "Source/Document/Undo/UndoItems.h"
#include "Source/Document/Undo/UndoStep.h"
#include "Source/PluginHost/PluginLayers.h"
#include "Source/Program/Commands/CommandHandlers.h"
#include "Source/Program/Commands/CommandTable.h"
#include "Source/Scripting/Playback.h"
#include "Source/Scripting/Recording.h"
#include "Source/Scripting/SessionChannel.h"
#include "Source/Scripting/TextReader.h"
#include "Source/Scripting/TextWriter.h"
#include "Source/Scripting/TokenFields.h"
#include "Source/Scripting/TokenRegistry.h"
#include "Source/Scripting/Vocabulary.h"
#include "Source/Selections/Fill/SeedFill.h"
#include "Source/Selections/Masks/MaskCommands.h"
#include "Source/Selections/Paths/DrawingMode.h"
#include "Source/Selections/Paths/PathPicking.h"
#include "Source/Selections/SelectionCommands.h"
#include "Source/Selections/SelectionState.h"

#include <cstddef>

namespace {

// The numbers serve three ends at once: they are stored in scripts, limited to 1 to 6 by the field
// table, and used as item numbers in the dialog's popup menu. Reordering them would change what
// recorded scripts mean.
enum MaskSource : int16_t {
    kPaperGrain = 1,
    kCloneDistance,
    kCloneSelection,
    kLuminance,
    kCloneLuminance,
    kColourDistance
};

// Holds the settings of the last generation. The dialog edits a copy, while playback overwrites
// this directly before it generates.
struct generation {
    int16_t source = kLuminance;
    int16_t inverted = 0;
} generating;
// A 16.16 number, at first 3.0.
Fixed feather_amount = 3 * kFixedOne;

// Both fields are unnamed, because the script text gives the source as a bare number and the
// inversion as a word; proc_generate_mask reads and prints that text itself.
constexpr token_field kGenerationFields[] = {
    {nullptr, kShortField, offsetof(generation, source), 1, 6, {127, list_row::kPopup}},
    {nullptr, kShortField, offsetof(generation, inverted), 0, 1, {103, list_row::kCheckBox}},
};
// A whole number, unlike feather_amount: it has to be multiplied by kFixedOne before the two are
// compared.
constexpr Fixed kLargestFeather = 127;
constexpr token_field kFeatherField[] = {
    {"feather", kFixedField, 0, 0, kLargestFeather, {104, list_row::kSlider}, false, "%7.3f"}};

// The selection of a clone source counts only if it has pixels or rendered friskets; the other two
// clone sources need no more than an open clone source. Numbers outside the enum are unavailable,
// so this also serves as a range check.
bool is_available(int16_t source) {
    if (source == kCloneSelection)
        return clone_source && (clone_source->selection_pixels || are_rendered_friskets(clone_source));
    return source == kCloneDistance || source == kCloneLuminance ? clone_source != nullptr
                                                                 : source >= kPaperGrain && source <= kColourDistance;
}

// Gives one mask value for a pixel and its counterpart in the clone source. Paper grain has no
// case of its own: it gets the luminance, which is what grain_get then finds in the row.
uint32_t generated_value(uint32_t pixel, uint32_t cloned) {
    const CPixel own(generating.source == kCloneLuminance ? cloned : pixel), colour(fore_rgb_color);
    switch (generating.source) {
    case kCloneDistance:
        return weighted_rgb_diff(pixel, cloned);
    case kCloneSelection:
        return top_byte(cloned);
    case kColourDistance:
        // Ten times the summed channel differences from the current colour, at most 255.
        // Differences of 3, 4 and 5 give 120; from a sum of 26 on the result is 255.
        return std::min(255, 10 * (std::abs(own.Red() - colour.Red()) + std::abs(own.Green() - colour.Green()) +
                                   std::abs(own.Blue() - colour.Blue())));
    default:
        // The weights add up to 100, so white stays 255. Red 200, green 100 and blue 50 give 12450
        // / 100, cut to 124.
        return (30 * own.Red() + 59 * own.Green() + 11 * own.Blue()) / 100;
    }
}

// Changes the values of a mask within a rectangle of the document, as far as they are selected. False when it was
// stopped.
bool change_mask(canvas* doc, mask_entry& entry, Rect r, int16_t title,
                 const std::function<void(int y, int x, std::span<uint8_t>)>& change) {
    const Rect extent = mask_extent(doc, entry);
    // Clipping to the mask's extent keeps the offsets used for writing below from going negative.
    SectRect(&r, &extent, &r);
    const ProgressScope progress(title);
    const bool selected = is_selection(doc, nullptr);
    std::vector<uint8_t> old(RectWidthOf(r)), row;
    std::vector<uint32_t> selection(old.size());
    for (int y = r.top; y < r.bottom; ++y) {
        get_mask_values(*entry.mask, extent, 0, y, r.left, old);
        // The callback works on a copy, because the old values are still needed for blending at
        // soft edges of the selection.
        change(y, r.left, row = old);
        if (selected) doc->color_plane->pb_get_extended(y, r.left, RectWidthOf(r), selection.data());
        // The top byte of a selection pixel weighs the old value and selected_amount the new one;
        // the division expects the two to add up to 255. With new 100 at weight 204 and old 200 at
        // weight 51, the result is 30727 / 255, or 120. Adding 127 rounds to the nearest value.
        for (size_t x = 0; selected && x < row.size(); ++x)
            row[x] = static_cast<uint8_t>(
                (row[x] * selected_amount(selection[x]) + old[x] * top_byte(selection[x]) + 127) / 255);
        entry.mask->pixels->pb_put_mask_packed(y - extent.top, r.left - extent.left, RectWidthOf(r), row.data());
        // Rows written before a stop remain in the mask here. The callers ignore the result and
        // leave it to conclude to take them back, so conclude must follow each call.
        if (wk_fraction((y - r.top) / (1.0 * RectHeightOf(r)), true)) return false;
    }
    return true;
}

// Closes the open step of undo, or takes it back after a stop.
bool conclude(canvas* doc) {
    // Reading the flag also clears it, so that the next command doesn't take this stop for its
    // own. The rollback has to come while the step is still open.
    const bool stopped = std::exchange(aborted, false);
    if (stopped) roll_back_open_step();
    close_mask_step(doc);
    is_channel(doc->get_selected_mask()) ? void(doc->dirty = true) : note_selection_change(doc);
    return !stopped;
}

// Edits its own copy of the settings, so cancelling leaves the shared ones alone. The popup holds
// a pointer into that copy, which must therefore live as long as the dialog.
class GenerateDialog : public CDialogHandler {
public:
    GenerateDialog() : CDialogHandler(118, nullptr) {
        if (!Dialog()) return;
        constexpr int16_t kMenu = 99;
        sources.Install(CurResFile(), Dialog(), kSources, kMenu, nullptr, &chosen.source, true);
        // Goes through the menu by source number, which works only while menu order and enum order
        // agree.
        for (int16_t source = kPaperGrain; source <= kColourDistance; ++source)
            is_available(source) ? EnableMenuItem(sources.menu, source) : DisableMenuItem(sources.menu, source);
        SetControlValue(kInverted, chosen.inverted);
    }

    generation chosen = generating;

private:
    enum Item : int16_t { kSources = 4, kInverted };
    DialogChoice OnEvent(int16_t item, const EventRecord&) override {
        if (item == kSources) popup_respond(&sources);
        if (item == kInverted) SetControlValue(kInverted, chosen.inverted = !chosen.inverted);
        return DialogChoice::None;
    }
    Popup sources;
};

// Unlike GenerateDialog, this one writes to the shared setting itself, and only once the number in
// the field has been accepted.
class FeatherDialog : public CDialogHandler {
public:
    explicit FeatherDialog(bool selection) : CDialogHandler(191, nullptr) {
        if (!Dialog()) return;
        constexpr int16_t kFeatherChannel = 66, kFeatherSelection = 67;
        SetWTitle(GetDialogWindow(Dialog()),
                  PStr(IndexedString(kTextList, selection ? kFeatherSelection : kFeatherChannel)));
        PutDouble(kRadius, feather_amount / double{kFixedOne}, 2);
        SelectDialogItemText(Dialog(), kRadius, 0, INT16_MAX);
    }

private:
    static constexpr int16_t kRadius = 3;
    bool OnOk() override {
        constexpr int16_t kTooWide = 403;
        constexpr double kMost = 50;
        const Handle field = GetHandle(kRadius);
        double radius = 0;
        // The first reading permits far more than 50, so that a radius that is merely too large
        // can be told from other bad input and get its own alert. The second reading enforces the
        // real limit.
        if (GetDoubleIText(field, &radius, 0, INT16_MAX, false) && radius > kMost) {
            stop_alert(kTooWide);
            SelectDialogItemText(Dialog(), kRadius, 0, INT16_MAX);
            return false;
        }
        if (!GetDoubleIText(field, &radius, 0, kMost, true)) return false;
        // Rounds to the nearest 16.16 value: 2.5 becomes 163840.
        feather_amount = Truncate(radius * kFixedOne + 0.5);
        return true;
    }
};

} // namespace

namespace {

// False for a layer without pixels that stays as it is.
bool gives_a_mask(cruiser& item, bool playback) {
    // Groups are refused outright. Anything else that isn't a plain pixel layer has to be
    // committed first, without a question during playback because nobody may be there to answer
    // it.
    if (item.kind == CruiserKind::Group) return false;
    if (item.kind == CruiserKind::Layer && !static_cast<layer&>(item).is_reference()) return true;
    return playback ? commit_to_floater(&item) : commit_to_floater_dialog(&item);
}

bool choose_generation() {
    GenerateDialog asking;
    if (!asking.DoModal()) return false;
    generating = asking.chosen;
    return true;
}

// The selected one, or a new one that is selected and shown. Null when there is no room.
mask_entry* mask_to_generate(canvas* doc) {
    // The undo copy is made before the entry is handed out, so the caller may write to it at once.
    // For a new channel, add_channel receives the token instead.
    mask_entry* entry = doc->get_selected_mask();
    if (is_channel(entry)) {
        if (!save_mask_for_undo(doc, entry, doc->whole(), token_generate_mask)) return nullptr;
    } else if ((entry = add_channel(doc, nullptr, token_generate_mask))) {
        select_mask(doc, entry);
        set_mask_visibility(doc, entry, true);
    }
    return entry;
}

void generate(canvas* doc, mask_entry& entry, const Rect& area, const PixelTarget& source) {
    constexpr int16_t kGenerating = 228;
    std::vector<uint32_t> pixels, cloned;
    change_mask(doc, entry, area, kGenerating, [&](int y, int x, std::span<uint8_t> row) {
        const auto count = static_cast<int16_t>(row.size());
        pixels.resize(count), cloned.resize(count);
        source.read(y, x, std::span(pixels));
        // When no clone pixels are fetched, the buffer must still have the row's length: the
        // transform below stops at the end of the shorter input.
        if (generating.source != kLuminance && generating.source != kColourDistance)
            clone_get(y, x, count, cloned.data());
        std::ranges::transform(pixels, cloned, row.begin(), generated_value);
        if (generating.source == kPaperGrain) grain_get(y, x, count, row.data());
        // Inversion comes last so that it covers paper grain too; 30 becomes 225. Blending with
        // the selection follows in change_mask, so unselected values are not inverted.
        for (uint8_t& value : row)
            value ^= generating.inverted ? 255 : 0;
    });
}

} // namespace

void do_generate_mask(bool playback) {
    canvas* doc = canvas::main_buffer;
    if (!doc) return;
    const mask_entry* selected = doc->get_selected_mask();
    // With a document channel selected, or without a current layer, item is null and the values
    // come from the document's own picture.
    cruiser* item = selected && selected->kind == MaskKind::DocumentChannel ? nullptr : doc->current_layer;
    // Has to exist before gives_a_mask can convert a layer. Each return before Keep, such as a
    // cancelled dialog, then undoes the conversion.
    UndoneUnlessKept conversion;
    if (item && !gives_a_mask(*item, playback)) return;
    // The remembered source may have lost its clone source since. Falling back before the dialog
    // opens also keeps the popup from starting on a disabled item.
    if (!is_available(generating.source)) generating.source = kLuminance;
    if (!playback && !choose_generation()) return;
    conversion.Keep();

    // The layer is taken from the document again, since item was fetched before a possible
    // conversion; from here on item only tells whether a layer is the source.
    const PixelTarget source(*doc, item ? *static_cast<picture*>(doc->current_layer) : *doc);
    // Joins adding or changing the channel and dropping the selection below into one step for the
    // user.
    const CMetaUndo one_step(doc, L"Undo", L"Generate Mask");
    mask_entry* entry = mask_to_generate(doc);
    if (!entry) return;
    Rect area = doc->whole();
    // Without a selection only the layer's own rectangle is filled. With one, the whole document
    // is walked and the selection does the limiting.
    if (item && !is_selection(doc, nullptr)) SectRect(&area, &source.pixels().bounds, &area);
    generate(doc, *entry, area, source);
    if (!conclude(doc)) return;
    {
        // Playing the generation back drops the selection by itself, so recording that as well
        // would do it twice.
        const RecordingPause pause;
        select_nothing(doc);
    }
    // The final true sets the alternate flag, without which proc_generate_mask stores the settings
    // but generates nothing.
    rec_fields(token_generate_mask, kGenerationFields, &generating, true);
}

void invert_the_mask() {
    canvas* doc = canvas::main_buffer;
    mask_entry* entry = doc ? doc->get_selected_mask() : nullptr;
    if (!entry) return;
    if (is_channel(entry)) {
        constexpr int16_t kInverting = 393;
        if (!save_mask_for_undo(doc, entry, mask_extent(doc, *entry), token_invert_mask)) return;
        change_mask(doc, *entry, mask_extent(doc, *entry), kInverting, [](int, int, std::span<uint8_t> row) {
            for (uint8_t& value : row)
                value ^= 255;
        });
        // Values beyond the stored extent are represented by this single one, so it turns with the
        // rest, 255 to 0 for example. Under a selection it stays, as only selected parts change.
        if (!is_selection(doc, nullptr)) entry->mask->SetOutside(entry->mask->Outside() ^ 255);
    } else if (!invert_selected_bytes(doc, token_invert_mask)) {
        return;
    }
    if (conclude(doc)) rec_token(token_invert_mask);
}

void clear_the_mask() {
    canvas* doc = canvas::main_buffer;
    if (!doc) return;
    if (mask_entry* entry = doc->get_selected_mask(); is_channel(entry)) {
        if (!save_mask_for_undo(doc, entry, mask_extent(doc, *entry), token_clear_mask)) return;
        clear_mask_rect(entry, mask_extent(doc, *entry));
        // The value beyond the extent is set too, so the channel is uniform wherever it is read.
        entry->mask->SetOutside(255);
    } else {
        save_selection_undo(doc, token_clear_mask);
        clear_selection(doc);
        take_selection_out_of_force(doc);
    }
    finish_mask_command(doc);
    rec_token(token_clear_mask);
}

void feather_mask(bool no_dialog, bool selection) {
    canvas* doc = canvas::main_buffer;
    if (!doc || (!selection && !is_channel(doc->get_selected_mask()))) return;
    if (!no_dialog && !FeatherDialog(selection).DoModal()) return;
    if (selection) {
        Rect r = doc->selection_bounds;
        // The saving must precede the deletion of the friskets, or undo would have nothing to
        // bring back.
        save_selection_undo(doc, token_feather_mask);
        delete_all_friskets(doc);
        feather_frisket_rendering(&r, feather_amount, doc, false, false);
        // A feathered edge can no longer be described by a plain rectangle.
        doc->rect_selection = false;
        if (!aborted) dirty_selection(&r);
    } else {
        mask_entry* entry = doc->get_selected_mask();
        Rect r = mask_extent(doc, *entry);
        if (!save_mask_for_undo(doc, entry, r, token_feather_mask)) return;
        feather_user_mask(doc, &r, feather_amount);
    }
    if (conclude(doc)) rec_fields(token_feather_mask, kFeatherField, &feather_amount, !selection);
}

// --- In scripts

bool proc_generate_mask(int16_t mode, session_channel* channel, token_header* header, char** cursor, bool alternate) {
    // Parsing turns text into a record and ends there; the other modes first read the record back
    // through handle_fields. Only playing touches the shared settings or the document.
    generation read;
    if (mode == kParseMode) {
        if (!kw_short(cursor, nullptr, &read.source, kPaperGrain, kColourDistance)) return false;
        read.inverted = kw_optional(cursor, "inverted");
        rec_fields(token_generate_mask, kGenerationFields, &read, alternate, channel);
        return assure_eol(cursor);
    }
    // Its text has a word in place of the second number.
    if (!handle_fields(token_generate_mask, kGenerationFields, &read, mode == kPrintMode ? int16_t{kPlayMode} : mode,
                       channel, header, cursor, alternate))
        return false;
    const bool of_mask = header->flags & kAlternateToken;
    // Source 4 with inversion is printed as the keyword followed by "4 inverted", the form that
    // the parsing branch above accepts.
    if (mode == kPrintMode)
        script_printf("%s %d%s\n", keyword_of_token(token_generate_mask, of_mask), read.source,
                      read.inverted ? " inverted" : "");
    if (mode != kPlayMode) return true;
    generating = read;
    if (of_mask) do_generate_mask(true);
    return true;
}

bool proc_feather_mask(int16_t mode, session_channel* channel, token_header* header, char** cursor, bool alternate) {
    Fixed radius = 0;
    if (!handle_fields(token_feather_mask, kFeatherField, &radius, mode, channel, header, cursor, alternate))
        return false;
    if (mode != kPlayMode) return true;
    // The limit is applied after played_length, so its result can't exceed 127 in 16.16, which is
    // 8323072.
    feather_amount = std::min(played_length(radius, played_state(cursor)), kLargestFeather * kFixedOne);
    // The alternate flag stands for a mask and its absence for the selection, the reverse of the
    // parameter, matching how feather_mask records it.
    feather_mask(true, !(header->flags & kAlternateToken));
    return true;
}

COMMAND_HANDLER(clear_mask, clear_the_mask)
COMMAND_HANDLER(invert_mask, invert_the_mask)

void CMDInvertMask(const CMDParams&) { invert_the_mask(); }
void CMDClearMask(const CMDParams&) { clear_the_mask(); }
void CMDAutoMask(const CMDParams&) { do_generate_mask(false); }
void CMDFeatherMask(const CMDParams&) { feather_mask(false, false); }
void CMDFeatherSelect(const CMDParams&) { feather_mask(false, true); }
