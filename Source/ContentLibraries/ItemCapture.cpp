/*
 * Makes gradients and patterns from what a document shows and stores them in the libraries. The
 * menu commands ask for a name and settings, the script commands read them from their fields, and
 * both meet in capture_ramp or capture_pattern. These read pixels through CapturedRows, whatever
 * kind of layer is current, and record the command only after the item has been stored. For
 * scripts the dialogs and the hints about clear pixels are left out.
 */
#include "Source/ContentLibraries/ItemCapture.h"

#include "Platform/Basics/Text.h"
#include "RIPLib/Source/BrushEngine/EngineMath.h"
#include "RIPLib/Source/Raster/LayerSampling.h"
#include "RIPLib/Source/Raster/PixelWords.h"
#include "Source/CanvasOps/Engines/Resample.h"
#include "Source/CanvasOps/UndoneUnlessKept.h"
#include "Source/ContentLibraries/Gradients.h"
#include "Source/ContentLibraries/LibraryFiles.h"
#include "Source/ContentLibraries/LibraryResources.h"
#include "Source/ContentLibraries/LibrarySelectors.h"
#include "Source/ContentLibraries/Patterns.h"
#include "Source/ContentLibraries/PreviewDrag.h"
#include "Source/Core/ResourceHelpers.h"
#include "Source/Dialogs/Alerts.h"
#include "Source/Dialogs/DialogUtilities.h"
#include "Source/Dialogs/Hints.h"
#include "Source/Dialogs/NameDialog.h"
#include "Source/Dialogs/Progress.h"
#include "Source/Document/Compositing/LayerStack.h"
#include "Source/Document/Compositing/Span.h"
#include "Source/Document/PictureCreation.h"
#include "Source/Palettes/SmallPictures.h"
#include "Source/PluginHost/PluginLayers.h"
#include "Source/Scripting/Playback.h"
#include "Source/Scripting/TokenFields.h"
#include "Source/Scripting/Vocabulary.h"
#include "Source/Selections/FloatingSelection.h"
#include "Source/Selections/SelectionState.h"
#include "Source/ToneEffects/EffectDialog.h"
#include "Source/WetMedia/WatercolourDrying.h"
#include "Source/Workspaces/WorkspaceElements.h"

namespace {

constexpr int16_t kNotStored = 246, kLayerIsEmpty = 363;
constexpr int16_t kReplacePattern = 131, kReplaceGradient = 174;

// A script captures again what it has captured itself; what else has that name it replaces only with the user's leave.
bool script_may_take_name(playback_state& state, LibraryKind kind, const std::string& name, int16_t question) {
    // The list is kept in the outermost script, so scripts that run within one another share it. A
    // name counts for one kind of item only.
    auto& taken = outermost(state).captured_items;
    if (taken.contains({kind, name})) return true;
    // A refusal does not just skip this capture; it raises aborted for the playback as well.
    if (!may_take_name(kind, name, question)) return aborted = true, false;
    // The name was not in the list a moment ago, so the insertion succeeds and this returns true.
    return taken.emplace(kind, name).second;
}

// What the current layer or group shows on the paper, or all that the canvas shows. The top byte tells what is clear.
class CapturedRows {
public:
    // Nothing without pixels.
    static std::optional<CapturedRows> Of(canvas& doc) {
        const bool on_layer = is_selection_effect(&doc).on_layer;
        CapturedRows rows(doc);
        cruiser* item = on_layer ? doc.current_layer : nullptr;
        // Three cases arise. A plain layer becomes the target and is read directly; a group or a
        // layer of another kind goes to seen_ and is drawn; without a current layer seen_ stays
        // null and the target remains the document, so the whole canvas is read.
        if (is_plain_layer(item))
            rows.source_.target = static_cast<picture*>(item);
        else
            rows.seen_ = item;
        composite_start();
        return EmptyRect(&rows.area) ? std::nullopt : std::optional(rows);
    }

    void Read(int y, int x, std::span<uint32_t> row) const {
        // Longer rows are read in pieces: one of two and a half times kLongestSpan takes three
        // reads, each starting where the last one ended.
        if (row.size() > kLongestSpan) {
            Read(y, x, row.first(kLongestSpan));
            return Read(y, x + kLongestSpan, row.subspan(kLongestSpan));
        }
        const int count = static_cast<int>(row.size());
        if (seen_) return ReadSeen(static_cast<int16_t>(y), static_cast<int16_t>(x), row);
        if (!source_.on_layer()) return pb_get_composited(source_.doc, y, x, count, row.data(), false);
        read_shown(*static_cast<layer*>(source_.target), {false, y, x, count}, row.data());
        for (uint32_t& pixel : row)
            pixel = on_paper(source_, pixel);
    }

    // What was read is an empty part of a layer.
    bool IsEmpty(std::span<const uint32_t> pixels) const {
        const auto is_clear = [](uint32_t pixel) { return pixel >> 24 == 255; };
        // The canvas as a whole never counts as empty, even if it is plain paper. In a layer, a
        // top byte of 255 marks a pixel as clear.
        return (seen_ || source_.on_layer()) && std::ranges::all_of(pixels, is_clear);
    }

    Rect area; // of the document

private:
    explicit CapturedRows(canvas& doc) : area(doc.effect_rect), source_{&doc, &doc} {}

    void ReadSeen(int16_t y, int16_t x, std::span<uint32_t> row) const {
        // The item is drawn over solid paper, after which the colours no longer tell where it was
        // clear. So clear_along is asked separately, and its answer goes into the top byte.
        std::ranges::fill(row, source_.doc->paper_color & kColourBits);
        lay_item(seen_, y, x, row);
        const std::vector<uint8_t> clear = clear_along({&seen_, 1}, y, x, static_cast<int>(row.size()));
        for (size_t i = 0; i < row.size(); ++i)
            row[i] = with_top_byte(row[i], clear[i]);
    }

    EffectPass source_;
    cruiser* seen_ = nullptr; // a group, or a layer of another kind
};

// --- Gradients

struct ramp_name {
    Str255 name = {};
};
constexpr token_field kRampName[] = {{nullptr, kStringField, offsetof(ramp_name, name), 1, 0, {171}}};

void capture_ramp(canvas& doc, const std::string& name, bool from_script) {
    constexpr int16_t kEdgeIsClear = 366;
    const std::optional<CapturedRows> shown = CapturedRows::Of(doc);
    Rect line;
    if (!shown || !SectRect(&shown->area, &doc.bounds, &line)) return;
    // A gradient is taken from a single line of pixels: the top row if the area is wider than
    // high, otherwise the left column. An area of 300 by 200 gives 300 colours from its top row,
    // and one of 200 by 200 gives 200 from its left column.
    if (RectWidthOf(line) > RectHeightOf(line))
        line.bottom = static_cast<int16_t>(line.top + 1);
    else
        line.right = static_cast<int16_t>(line.left + 1);
    const ramp_record& before = current_ramp();
    // The layout is taken over from the current gradient; the colours are what is captured.
    ramp_record ramp{ramp_record::kCaptured, false, before.type, before.order, before.angle, before.spirality};
    ramp.colors.resize(static_cast<size_t>(RectWidthOf(line) * RectHeightOf(line)));
    for (int y = line.top; y < line.bottom; ++y)
        shown->Read(y, line.left,
                    std::span(ramp.colors).subspan((y - line.top) * RectWidthOf(line), RectWidthOf(line)));
    // This must come before the top bytes are stripped below, since they are what tells that a
    // pixel is clear. A script may capture a clear edge all the same.
    if (!from_script && shown->IsEmpty(ramp.colors)) return show_hint(kEdgeIsClear);
    for (uint32_t& colour : ramp.colors)
        colour &= kColourBits;
    // When storing fails, the item is neither shown nor recorded.
    if (!store_library_item(LibraryKind::Gradients, GetRampRsrcid(), name, pack_ramp(ramp))) {
        stop_alert(kNotStored);
        return;
    }
    {
        const RecordingPause pause; // the item is not there yet when a script comes to this place
        show_new_library_item(LibraryKind::Gradients, name);
    }
    // The pause has ended with the block above, so this command does get recorded.
    ramp_name recorded;
    SetPascal(recorded.name, name);
    rec_fields(token_capture_gradation, kRampName, &recorded);
}

// --- Patterns

struct pattern_capture {
    int16_t type = PatternType::Rectangular;
    float offset = 0;
    Str255 name = {};
};
constexpr token_field kCapture[] = {
    {"wrap_around", kShortField, offsetof(pattern_capture, type), 0, 2, {440, list_row::kRadioButtons, 3}, true},
    {"half_drop_offset", kFloatField, offsetof(pattern_capture, offset), 0, 1, {443, list_row::kSlider}, true, "%8.4f"},
    {"name", kStringField, offsetof(pattern_capture, name), 1, 0, {444}, true},
};
pattern_capture last_chosen; // by the painter himself

// All of a picture that is a pattern itself repeats as that does.
pattern_capture as_painted(const canvas& doc) {
    // Only a capture of the full picture can repeat as the picture does; a part of it would not
    // join up at its edges, so the painter's last choice is proposed.
    if (!doc.wrap_on || !EqualRect(&doc.effect_rect, &doc.bounds)) return last_chosen;
    if (doc.wrap_kind == kPlainGrid) return {};
    // The shift is stored in pixels but chosen as a share of the side it runs along. Rows shifted
    // by 50 in a picture 200 wide give 0.25. The wrap kinds are one higher than the pattern types.
    const int side = doc.wrap_kind == kRowsShifted ? doc.width : doc.height;
    return {static_cast<int16_t>(doc.wrap_kind - 1), static_cast<float>(doc.wrap_shift) / static_cast<float>(side)};
}

} // namespace

OwnedLayer copy_selected(canvas& doc, bool from_script) {
    // Wet paint must have dried into the layer before its pixels are read.
    let_watercolour_dry(doc);
    const std::optional<CapturedRows> shown = CapturedRows::Of(doc);
    if (!shown) return nullptr;
    const Rect& area = shown->area;
    // The copy starts out clear, and each row is then overwritten from the document. The caller
    // owns it, and gets null if there is no area, no memory or, outside scripts, nothing but clear
    // pixels.
    OwnedLayer copy(make_picture_scrap(static_cast<int16_t>(RectHeightOf(area)),
                                       static_cast<int16_t>(RectWidthOf(area)), 0xFF000000));
    if (!copy) {
        stop_alert(kNoMemoryMessage);
        return nullptr;
    }
    copy->bounds = copy->whole();
    std::vector<uint32_t> row(static_cast<size_t>(copy->width));
    // Starting with false for a script means that its capture is never refused as empty. Otherwise
    // the first row with something in it settles the matter, and later rows are no longer checked.
    bool is_empty = !from_script;
    for (int16_t y = area.top; y < area.bottom; ++y) {
        shown->Read(y, area.left, row);
        is_empty = is_empty && shown->IsEmpty(row);
        copy->color_plane->pb_put(y - area.top, 0, copy->width, row.data());
    }
    if (is_empty) return show_hint(kLayerIsEmpty), nullptr;
    return copy;
}

namespace {

class PatternDialog : public NameDialog {
public:
    PatternDialog(const picture& tile, canvas& doc, pattern_capture& wanted)
        : NameDialog(39, message_text(kUntitledMessage)), wanted(wanted), type(wanted.type),
          offset(to_fixed(wanted.offset)) {
        constexpr int16_t kTitles = 2, kOffsetTitle = 101, kTitleWidth = 50;
        constexpr int kLongerSide = 48;
        if (!Dialog()) return;
        const int longer = std::max(tile.height, tile.width);
        // Scales the tile so that its longer side becomes 48. For 300 by 100 the shorter side is
        // (100 * 48 + 150) / 300 = 16, and a very thin tile still keeps one pixel.
        const auto reduced = [&](int side) {
            return static_cast<int16_t>(std::max((side * kLongerSide + longer / 2) / longer, 1));
        };
        small.reset(make_picture_scrap(reduced(tile.height), reduced(tile.width), 0));
        if (small) resize_area(tile.color_plane, tile.whole(), small->color_plane, small->whole(), false);
        open = this;
        // The slider's callback captures nothing, so it finds the dialog through the static
        // pointer, which must be set by then.
        if (slider* s = MakeSlider(kOffset, 0, 1, offset, IndexedString(kTitles, kOffsetTitle),
                                   percent_sign_report_proc, kTitleWidth))
            s->changed = [] { open->HandleItem(kPreview); };
        SetControlValue(static_cast<int16_t>(kFirstType + type), 1);
        if (!is_selection_effect(&doc).on_layer) HideDialogItem(Dialog(), kOneLayer);
        AddHandler(kPreview);
    }

private:
    enum Item : int16_t { kFirstType = 4, kOffset = 7, kPreview, kOneLayer = 10 };
    static inline PatternDialog* open = nullptr;

    void HandleItem(int16_t) override {
        const PortGuard port(GetDialogPort(Dialog()));
        const Rect area = ItemArea(Dialog(), kPreview);
        const OwnedHandle pic(
            make_new_pic(static_cast<int16_t>(RectHeightOf(area)), static_cast<int16_t>(RectWidthOf(area))));
        const PicView view(pic.get());
        // Without memory for the small tile or the picture the preview stays undrawn, but the
        // dialog can still be used.
        if (!small || !view) return;
        // The shift is worked out for the small tile from the same share, so the preview repeats
        // in the proportions of the full pattern.
        const PictureView tiles{.height = small->height,
                                .width = small->width,
                                .wrap_on = true,
                                .wrap_kind = static_cast<int16_t>(type + 1),
                                .wrap_shift = pattern_shift(type, offset, small->height, small->width)};
        const auto read = [&](int y, int x, int count, uint32_t* out) { small->color_plane->pb_get(y, x, count, out); };
        for (int y = 0; y < view.height; ++y)
            read_repeating_row(tiles, origin.v + y, origin.h, view.width, view.row(y), read, std::nullopt);
        draw_pic(pic.get(), area);
    }
    DialogChoice OnEvent(int16_t item, const EventRecord&) override {
        if (item == kPreview) {
            const PortGuard port(GetDialogPort(Dialog()));
            drag_preview(origin, [this] { HandleItem(kPreview); });
        }
        if (item >= kFirstType && item < kOffset) {
            // The exchange stores the new type and yields the old one, whose button is switched
            // off. The new button is switched on after that, so a click on the one already chosen
            // leaves it on.
            SetControlValue(
                static_cast<int16_t>(kFirstType + std::exchange(type, static_cast<int16_t>(item - kFirstType))), 0);
            SetControlValue(item, 1);
            HandleItem(kPreview);
        }
        return DialogChoice::None;
    }
    bool OnOk() override {
        if (!NameDialog::OnOk()) return false;
        // Compared before wanted is overwritten. Accepting the proposed layout unchanged does not
        // count as a choice, so a pattern captured as it was painted leaves last_chosen alone.
        const bool has_chosen = type != wanted.type || offset != to_fixed(wanted.offset);
        wanted = {type, static_cast<float>(offset) / kFixedOne};
        if (has_chosen) last_chosen = wanted;
        // The name is set after last_chosen was copied, so the remembered choice carries none.
        SetPascal(wanted.name, new_key(LibraryKind::Patterns, name));
        return true;
    }

    pattern_capture& wanted;
    OwnedLayer small;
    Point origin; // of the preview
    int16_t type;
    Fixed offset;
};

// A pattern is made of an image layer. False when a layer of another kind may not become one.
bool becomes_image(canvas& doc, bool from_script) {
    cruiser* item = is_selection_effect(&doc).on_layer ? doc.current_layer : nullptr;
    // A group needs no conversion, because CapturedRows draws it as it is seen. The same goes for
    // a capture of the whole canvas.
    if (!item || item->kind == CruiserKind::Group || is_plain_layer(item)) return true;
    let_watercolour_dry(doc);
    return from_script ? commit_to_floater(item) : commit_to_floater_dialog(item);
}

void capture_pattern(const pattern_capture* scripted) {
    constexpr int16_t kLocked = 563;
    constexpr LibraryKind kKind = LibraryKind::Patterns;
    if (!canvas::main_buffer) return;
    // Asked before anything else, so that neither a conversion nor a dialog happens for a library
    // that cannot be written.
    if (!writable_user_port(kKind)) return static_cast<void>(stop_alert(kLocked));
    const bool from_script = scripted;
    // Must exist before becomes_image changes the layer. Leaving early, be it through a cancelled
    // dialog, a refused name or a failed save, then undoes the conversion.
    UndoneUnlessKept conversion;
    if (!becomes_image(*canvas::main_buffer, from_script)) return;
    const OwnedLayer tile = copy_selected(*canvas::main_buffer, from_script);
    pattern_capture wanted = scripted ? *scripted : as_painted(*canvas::main_buffer);
    if (!tile || (!from_script && !PatternDialog(*tile, *canvas::main_buffer, wanted).DoModal())) return;
    const std::string name(TextOf(wanted.name));
    // The layout travels with the stored layer itself. The shift is worked out anew from the full
    // tile's size, not from the preview's.
    tile->wrap_kind = static_cast<int16_t>(wanted.type + 1);
    tile->wrap_shift = pattern_shift(wanted.type, to_fixed(wanted.offset), tile->height, tile->width);
    // A script has already been asked about the name in proc_capture_pattern, so the question is
    // put to the painter only.
    if ((!from_script && !may_take_name(kKind, name, kReplacePattern)) ||
        !save_floating_item(*writable_user_port(kKind), *tile, name))
        return;
    conversion.Keep();
    rec_fields(token_capture_pattern, kCapture, &wanted);
    // From here on recording rests, so that showing the new item does not add a second command
    // after the one just recorded.
    const RecordingPause pause;
    show_new_library_item(kKind, name);
}

} // namespace

void do_capture_ramp() {
    constexpr int16_t kNameDialog = 173, kProposal = 267;
    if (!canvas::main_buffer) return;
    NameDialog dialog(kNameDialog, message_text(kProposal));
    if (!dialog.DoModal()) return;
    const std::string name = new_key(LibraryKind::Gradients, dialog.name);
    // The question is about the finished key, since that is the name under which the item is
    // stored.
    if (may_take_name(LibraryKind::Gradients, name, kReplaceGradient)) capture_ramp(*canvas::main_buffer, name, false);
}

void do_capture_pattern() { capture_pattern(nullptr); }

bool proc_capture_gradation(int16_t mode, session_channel* channel, token_header* header, char** cursor,
                            bool alternate) {
    ramp_name read;
    if (!handle_fields(token_capture_gradation, kRampName, &read, mode, channel, header, cursor, alternate))
        return false;
    if (mode != kPlayMode) return true;
    const std::string name = new_key_for_script(LibraryKind::Gradients, std::string(TextOf(read.name)));
    // A refusal has already raised aborted, so returning false ends the command before anything is
    // captured.
    if (!script_may_take_name(played_state(cursor), LibraryKind::Gradients, name, kReplaceGradient)) return false;
    capture_ramp(*canvas::main_buffer, name, true);
    return true;
}

bool proc_capture_pattern(int16_t mode, session_channel* channel, token_header* header, char** cursor, bool alternate) {
    pattern_capture read;
    // Set before the fields are read, so that it holds as the name when a script gives none.
    SetPascal(read.name, message_text(kUntitledMessage));
    if (!handle_fields(token_capture_pattern, kCapture, &read, mode, channel, header, cursor, alternate)) return false;
    if (mode != kPlayMode) return true;
    const std::string name = new_key_for_script(LibraryKind::Patterns, std::string(TextOf(read.name)));
    if (!script_may_take_name(played_state(cursor), LibraryKind::Patterns, name, kReplacePattern)) return false;
    // capture_pattern takes the name from the record, so the finished key has to be written back
    // into it.
    SetPascal(read.name, name);
    // The type plus one becomes the wrap kind of the stored tile, so it is held to the three known
    // types first.
    read.type = std::clamp<int16_t>(read.type, PatternType::Rectangular, PatternType::ColumnsShifted);
    capture_pattern(&read);
    return true;
}
