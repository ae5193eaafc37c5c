/*
 * Fills the selection, layer, mask or page with a colour, gradient, clone source or weave. The
 * menu command and three script forms all end in do_fill, which finds the target, asks through
 * FillDialog if no source is given, and fills by fill_target and fill_rect. The choice lives in
 * the shared fill_with and fill_opacity, which the dialog changes as it goes so that its preview
 * runs through the same filling code; cancelling puts them back. Text or a shape may become pixels
 * on the way, and that is undone if the user cancels.
 */
#include "Source/CanvasOps/EditFill.h"

#include "Platform/Basics/Rounding.h"
#include "Platform/Basics/Text.h"
#include "Platform/Controls/Controls.h"
#include "Platform/Drawing/QuickDraw.h"
#include "Platform/Drawing/Regions.h"
#include "Platform/Events/EventQueue.h"
#include "Platform/Look/Look.h"
#include "RIPLib/Source/Raster/PictureView.h"
#include "Source/CanvasOps/Layers/LayerHints.h"
#include "Source/CanvasOps/Layers/LayerPixels.h"
#include "Source/CanvasOps/UndoneUnlessKept.h"
#include "Source/Colour/ColourState.h"
#include "Source/ContentLibraries/CloneSettings.h"
#include "Source/ContentLibraries/GradientPreviews.h"
#include "Source/ContentLibraries/Gradients.h"
#include "Source/ContentLibraries/LibraryFiles.h"
#include "Source/ContentLibraries/Patterns.h"
#include "Source/ContentLibraries/Weaving.h"
#include "Source/Core/ScopedValue.h"
#include "Source/Dialogs/Alerts.h"
#include "Source/Dialogs/Cursors.h"
#include "Source/Dialogs/DialogHandler.h"
#include "Source/Dialogs/DialogSliders.h"
#include "Source/Dialogs/DialogUtilities.h"
#include "Source/Dialogs/Hints.h"
#include "Source/Document/Compositing/Span.h"
#include "Source/Document/Masks/Channels.h"
#include "Source/Document/Picture.h"
#include "Source/Document/PicturePixels.h"
#include "Source/Document/PixelEdit.h"
#include "Source/Document/Undo/UndoPool.h"
#include "Source/DocumentView/Display/DialogPreview.h"
#include "Source/Framework/Controls/DisplayNames.h"
#include "Source/Palettes/ScoreCardPalettes.h"
#include "Source/Program/ChangedSettings.h"
#include "Source/Program/Commands/CommandHandlers.h"
#include "Source/Program/Commands/CommandTable.h"
#include "Source/Program/Commands/LastEffect.h"
#include "Source/Program/Preferences.h"
#include "Source/Scripting/Recording.h"
#include "Source/Scripting/SessionChannel.h"
#include "Source/Scripting/TokenFields.h"
#include "Source/Scripting/TokenRegistry.h"
#include "Source/Scripting/Vocabulary.h"
#include "Source/Selections/Fill/FillApplication.h"
#include "Source/Selections/Fill/FillBitset.h"
#include "Source/Selections/Fill/PaintBucket.h"
#include "Source/Selections/SelectionState.h"
#include "Source/Shell/EventLoop.h"
#include "Source/Workspaces/WorkspaceElements.h"
#include "Source/strokes/StrokeDriver.h"

#include <cstddef>

double fill_opacity = 1;

namespace {

// What a script step holds. A step that carries no opacity leaves the 1 in place.
struct filling {
    int16_t with = kFillColour;
    double opacity = 1;
};
// The first field also serves alone for token_umbrane3_fill, so the source has to stay in front.
constexpr token_field kFillFields[] = {
    {"with", kShortField, offsetof(filling, with), 0, 255, {99, list_row::kRadioButtons, 4}},
    {"opacity", kDoubleField, offsetof(filling, opacity), 0, 1, {108, list_row::kSlider}, false, "%8.5f"}};
constexpr token_field kOldestFields[] = {
    {"with", kShortField, offsetof(filling, with), 0, 20, {99, list_row::kRadioButtons, 4}, true}};

// While transparency is locked, a filling shows only where a layer has paint.
Rect part_that_shows(const PixelTarget& target, const Rect& area) {
    const layer* only_paint = get_prefs_preserve_transparency() ? target.as_layer() : nullptr;
    Rect painted;
    // A layer that does not touch the area leaves it as it was; the result is not emptied.
    return only_paint && SectRect(&area, &only_paint->bounds, &painted) ? painted : area;
}

Rect area_to_fill(const PixelTarget& target) {
    canvas& doc = target.document();
    return is_selection(&doc, nullptr) ? doc.selection_bounds : part_that_shows(target, doc.whole());
}

// Transparency is locked, and nothing was painted there before.
bool stays_clear(const PixelTarget& target) {
    // own_rect turns the area from the page's coordinates into those of the pixels, where the
    // plane is looked at.
    return prefs.preserve_transparency && target.as_layer() &&
           is_clear(target.pixels().color_plane, own_rect(target.pixels(), area_to_fill(target)));
}

// The preview has all of a gradient in the part that it shows.
bool fill_rect(const PixelTarget& target, bool preview) {
    const WaitCursor wait;
    bool is_rect = false;
    // For a rectangular selection its bounds already say everything, so only other shapes need the
    // filling to go through the selection.
    const bool shaped = is_selection(&target.document(), &is_rect) && !is_rect;
    Rect area = area_to_fill(target);
    if (picture* shown = nullptr; preview) {
        // Narrows the area to what the preview shows. That part is counted from the picture's own
        // corner, so the picture's offset is added to get back to the page.
        preview_clip_rect(&shown, &area, false);
        if (shown) OffsetRect(&area, shown->offset_h, shown->offset_v);
    }
    return fill_area(target, area, shaped ? Through::selection : Through::everything, fill_opacity, preview,
                     token_fill);
}

// A text or shape that becomes pixels to be filled keeps its outline. It still does when it is filled anew, as long as
// the first time can be undone.
bool keeps_outline(const canvas* doc, const cruiser* item) {
    if (!item) return false;
    if (item->kind == CruiserKind::Shape || item->kind == CruiserKind::Text) return true;
    for (const undo_stack_entry* step : listed<const undo_stack_entry>(doc->undo_queue))
        if (step->outlined && step->target == item) return true;
    return false;
}

// Where nothing is left of it, or what is selected lies beside it, there is no outline to keep.
bool has_paint_to_fill(const PixelTarget& target) {
    canvas& doc = target.document();
    const picture& p = target.pixels();
    return !is_clear(p.color_plane, is_selection(&doc, nullptr) ? own_rect(p, doc.selection_bounds) : p.whole());
}

// A whole document, or a pattern side by side, in the size of a swatch.
void shrink_into(Handle pic, picture& source) {
    const PicView small(pic);
    const int across =
        source.is_document ? source.width : std::max<int>(source.width, source.height * small.width / small.height);
    const int down = source.is_document ? source.height : across * small.height / small.width;
    std::vector<uint32_t> row(source.width);
    for (int y = 0; y < small.height; ++y) {
        read_wet_combined(&source, {false, y * down / small.height % source.height, 0, source.width}, row.data());
        for (int x = 0; x < small.width; ++x)
            small.row(y)[x] = row[x * across / small.width % source.width] & kColourBits;
    }
}

// The frame alone already shows a plain colour, so only the other sources get a picture, laid one
// pixel inside it. If that picture cannot be made, the empty well remains.
void draw_source(int16_t source, Rect area, bool on_mask) {
    const bool is_gradient = source == kFillGradient;
    // A mask holds no colours, so the swatch shows the grey of the same brightness.
    const uint32_t colour = on_mask ? compute_gray_color(fill_luminance(fore_rgb_color)) : fore_rgb_color;
    Look::roundRect(area, 3, source == kFillColour ? colour : Look::colours().well, Look::colours().line);
    InsetRect(&area, 1, 1);
    if (source == kFillColour || (source == kFillCloneSource && !clone_source)) return;
    // A gradient is computed at a fixed size, twice as wide as high, and left to draw_pic to fit;
    // the other sources are made in the size of the swatch.
    const OwnedHandle pic(make_new_pic(is_gradient ? kPreviewSquareSide / 2 : RectHeightOf(area),
                                       is_gradient ? kPreviewSquareSide : RectWidthOf(area)));
    if (!pic) return;
    if (is_gradient)
        compute_grad_square(pic.get(), area, kComputePixels);
    else if (source == kFillWeave)
        compute_weaving_preview(pic.get(), area, kComputePixels);
    else
        shrink_into(pic.get(), *clone_source);
    draw_pic(pic.get(), area);
}

std::string clone_source_name() {
    if (!clone_source) return {};
    const auto* doc = dynamic_cast<const canvas*>(clone_source);
    return doc ? doc->getFileName().StrGet() : item_name(LibraryKind::Patterns, GetCurrentPatternName());
}

// Changes fill_with and fill_opacity as the user goes, for the preview.
class FillDialog : public CDialogHandler {
public:
    explicit FillDialog(const PixelTarget& target) : CDialogHandler(222, nullptr), target(target) {
        if (!Dialog()) return;
        constexpr int16_t kTitleWidth = 60;
        MakeSlider(kOpacity, 0, 1, opacity, "Opacity", percent_report_proc, kTitleWidth);
        init_weaves();
        for (int16_t each = kFillColour; each <= kFillWeave; ++each)
            AddHandler(kFirstPicture + each);
        ShowSources();
        // The preview works in the picture's own coordinates, so the page's offsets are taken off.
        // If nothing of the area lies on the picture, or the preview cannot start, the pane gets
        // no handler.
        picture& pixels = target.pixels();
        Rect source = part_that_shows(target, area_to_fill(target));
        const Rect pane = ItemArea(Dialog(), kPreview), planes = pixels.whole();
        OffsetRect(&source, -pixels.offset_h, -pixels.offset_v);
        if (SectRect(&source, &planes, &source) &&
            preview_init(Dialog(), &pixels, &source, &pane, !get_prefs_preserve_transparency(), false, false))
            AddHandler(kPreview);
    }
    ~FillDialog() override { preview_term(); }

private:
    static constexpr int16_t kFirstSource = 3, kOpacity = 7, kPreview = 8, kFirstPicture = 9, kFirstName = 13;

    // As the cards have them now.
    void ShowSources() {
        constexpr int16_t kPattern = 358;
        clone_source ? Enable(kFirstSource + kFillCloneSource) : Disable(kFirstSource + kFillCloneSource);
        const auto* source_document = dynamic_cast<const canvas*>(clone_source);
        if (clone_source && (!clone_source->is_document || (source_document && source_document->wrap_on)))
            SetControlTitle(ItemControl(Dialog(), kFirstSource + kFillCloneSource), PStr(message_text(kPattern)));
        SetText(kFirstName, PStr(item_name(LibraryKind::Gradients, global_ramp_name)));
        SetText(kFirstName + 1, PStr(clone_source_name()));
        SetText(kFirstName + 2, PStr(item_name(LibraryKind::Weaves, global_weaving_name)));
        // In that case the choice falls back to plain colour.
        const bool no_source = !clone_source || clone_source == &target.document(); // a picture on itself shows nothing
        Choose(fill_with == kFillCloneSource && no_source ? int16_t{kFillColour} : fill_with);
    }

    // Writes the shared fill_with at once, so that the next preview already uses the new source.
    void Choose(int16_t source) {
        fill_with = source;
        for (int16_t each = kFillColour; each <= kFillWeave; ++each)
            SetControlValue(kFirstSource + each, each == source);
    }

    // Who presses what is chosen already wants to change it.
    void ChoosePicture(int16_t source) {
        // In the order of the sources, since the source is the index.
        constexpr int16_t kCards[] = {CardNumber::Colour, CardNumber::Gradients, CardNumber::Patterns,
                                      CardNumber::Weaves};
        // Compared before Choose changes fill_with; the other way round, every press would count
        // as a second one and open the palette. A missing clone source cannot be chosen this way.
        if (source == fill_with) ShowHideScoreCard(find_score_card(kCards[source]), true, true);
        if (source != kFillCloneSource || clone_source) Choose(source);
    }

    // Swatches paint themselves. For the preview the filling itself runs again at each redraw,
    // with the settings as they stand.
    void HandleItem(int16_t item) override {
        if (item >= kFirstPicture) return draw_source(item - kFirstPicture, ItemArea(Dialog(), item), target.mask());
        fill_rect(target, true);
        draw_preview();
    }

    DialogChoice OnEvent(int16_t item, const EventRecord& event) override {
        if (item >= kFirstSource && item <= kFirstSource + kFillWeave) Choose(item - kFirstSource);
        if (const int picture = item - kFirstPicture; picture >= kFillColour && picture <= kFillWeave)
            ChoosePicture(static_cast<int16_t>(picture));
        if (item == kPreview) {
            EventRecord local = event;
            GlobalToLocal(&local.where);
            preview_mouse_down(local);
        }
        // The slider works in 16.16, the filling in fractions. This runs after every event,
        // whichever item was hit, and the preview follows.
        fill_opacity = opacity / double{kFixedOne};
        RedrawItem(Dialog(), kPreview);
        return DialogChoice::None;
    }

    DialogChoice OnDeactivate(const EventRecord& event) override {
        process_modal_event(event, Dialog());
        // The button of fill_with is off when the source was changed elsewhere, for instance on a
        // palette. If it is on and nothing else has changed, the slow redraw is spared.
        const bool source_shown = GetControlValue(ItemControl(Dialog(), kFirstSource + fill_with));
        if (!changed_mask && source_shown) return DialogChoice::None;
        ShowSources();
        for (int16_t each = kFillColour; each <= kFillWeave; ++each)
            RedrawItem(Dialog(), kFirstPicture + each);
        RedrawItem(Dialog(), kPreview);
        return DialogChoice::None;
    }

    // Only referred to, so the target must outlive the dialog.
    const PixelTarget& target;
    // Rounded to the nearest 16.16 value: 0.25 becomes 16384, and OnEvent divides that back to
    // 0.25.
    Fixed opacity = Truncate(fill_opacity * kFixedOne + 0.5);
};

bool ask_how_to_fill(const PixelTarget& target) {
    // Copied before the dialog opens, because the dialog writes to both settings while it is up.
    const filling before{fill_with, fill_opacity};
    const bool confirmed = FillDialog(target).DoModal();
    if (!confirmed) fill_with = before.with, fill_opacity = before.opacity;
    init_bucket_palette();
    return confirmed;
}

// Finding the target may turn the current layer into pixels. That must not be recorded on its own
// here, as do_fill decides afterwards whether a step for it is needed.
std::optional<PixelTarget> unrecorded_target(canvas* doc) {
    const RecordingPause pause;
    return bucket_target(doc);
}

bool handle_fill(int16_t token, std::span<const token_field> fields, int16_t mode, session_channel* channel,
                 token_header* header, char** cursor, bool alternate) {
    filling read;
    // Does the reading, parsing, listing and printing for all three forms; only playing goes on
    // from here.
    if (!handle_fields(token, fields, &read, mode, channel, header, cursor, alternate)) return false;
    if (mode != kPlayMode) return true;
    // The field ranges allow up to 255 or 20, so numbers that name no source are refused here.
    if (read.with < kFillColour || read.with > kFillWeave) return false;
    const ScopedValue with(fill_with, read.with);
    // token_fill has no opacity and takes the current one, whereas token_umbrane3_fill gets the
    // default of 1. Both settings return to what they were after playing.
    const ScopedValue opacity(fill_opacity, token == token_fill ? fill_opacity : read.opacity);
    do_fill(fill_with, true);
    return true;
}

// False when it could not be done, which the user is told.
bool fill_target(canvas* doc, const PixelTarget& target, bool outlined, bool record) {
    constexpr int16_t kNoCloneSource = 52;
    const filling done{fill_with, fill_opacity};
    if (!fill_rect(target, false)) {
        stop_alert(fill_with == kFillCloneSource ? kNoCloneSource : kNoMemoryMessage);
        return false;
    }
    // Whatever form was played, the recording gets the one with source and opacity.
    if (record) rec_fields(token_k7_fill_with_opacity, kFillFields, &done);
    // The mark that keeps_outline looks for when the same pixels are filled again.
    if (undo_stack_entry* step = newest_undo_step(doc)) step->outlined = outlined;
    return true;
}

} // namespace

// A negative source asks the user if the step is to be recorded, and otherwise takes fill_with as
// it is. The order matters: what depends on the old layer is noted first, then the target is made,
// then the filling is done.
void do_fill(int16_t source, bool record) {
    canvas* doc = canvas::main_buffer;
    if (!doc || IsLayerLocked()) return;
    // Asked before the target is made, as making it can change the layers.
    const bool takes_more = takes_layer_for_piece(*doc);
    if (is_floating(doc) && !is_channel(doc->get_selected_mask())) drop_pending_floater(doc);
    const cruiser* before = doc->current_layer;
    // Takes the conversion back on any early return below, such as a cancelled dialog, unless Keep
    // is reached.
    UndoneUnlessKept conversion;
    const bool outlined = keeps_outline(doc, before);
    const std::optional<PixelTarget> target = unrecorded_target(doc);
    if (!target) return;
    const bool converted = before != doc->current_layer;
    bool filled = false;
    {
        const bool only_paint = outlined && has_paint_to_fill(*target);
        // Locks transparency for the dialog and the filling, so that the paint of a former text is
        // recoloured and its surroundings stay clear. Where there is no paint, a lock would let
        // nothing through. The user's own setting returns at the end of the block.
        const ScopedValue preserved(prefs.preserve_transparency, prefs.preserve_transparency || only_paint);
        if (source < 0 && record && !ask_how_to_fill(*target)) return;
        // A given source holds for this filling only. One picked in the dialog is already in
        // fill_with and stays.
        const ScopedValue wanted(fill_with, source >= 0 ? source : fill_with);
        filled = fill_target(doc, *target, outlined, record);
    }
    // Reached even when the filling failed: the conversion then stands by itself.
    conversion.Keep();
    // Playing a recorded filling converts the layer again by itself. The conversion needs its own
    // step only when no filling was recorded.
    if (converted && !(filled && record)) rec_token(token_commit_to_floater);
    if (takes_more) return show_hint(LayerHint::PieceMerged);
    // Looked at after the block, so it goes by the user's own lock and not the temporary one.
    // Asking after the filling is no problem, as a locked layer's clear parts stay clear.
    stays_clear(*target) ? show_hint(LayerHint::ClearStays) : tell_if_hidden(&target->pixels());
}

void fill_with_checkerboard(picture* p, PictureLayerType plane, uint32_t first, uint32_t second, int16_t size) {
    if (!p) return;
    std::vector<uint32_t> row(p->width);
    // Adding 1 makes the first row and column of squares one pixel smaller: with a size of 8,
    // pixels 0 to 6 have the first colour and pixel 7 begins the second. The size must not be
    // zero.
    for (int y = 0; y < p->height; ++y) {
        for (int x = 0; x < p->width; ++x)
            row[x] = ((x + 1) / size + (y + 1) / size) % 2 ? second : first;
        if (p->is_document && plane == kColorPlane)
            p->color_plane->pb_put_nomask(y, 0, p->width, row.data());
        else
            p->plane(plane)->pb_put(y, 0, p->width, row.data());
    }
}

// The -1 stands for no source, which opens the dialog.
void CMDFill(const CMDParams&) {
    do_fill(-1, true);
    set_last_effect(CMDFill);
}

bool proc_k7_fill_with_opacity(int16_t mode, session_channel* channel, token_header* header, char** cursor,
                               bool alternate) {
    return handle_fill(token_k7_fill_with_opacity, kFillFields, mode, channel, header, cursor, alternate);
}

bool proc_umbrane3_fill(int16_t mode, session_channel* channel, token_header* header, char** cursor, bool alternate) {
    return handle_fill(token_umbrane3_fill, std::span(kFillFields).first(1), mode, channel, header, cursor, alternate);
}

bool proc_fill(int16_t mode, session_channel* channel, token_header* header, char** cursor, bool alternate) {
    return handle_fill(token_fill, kOldestFields, mode, channel, header, cursor, alternate);
}
