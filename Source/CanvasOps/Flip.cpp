/*
 * Mirrors what is selected, or the whole document, sideways or upside down. flip_target chooses
 * between a mask or channel, plain pixels and layers: the first two are mirrored in place here,
 * while layers and the whole document hand a Mirror to the reshaping code. A flip runs inside
 * all_or_nothing with recording paused, and its one token is recorded only after success. The
 * pixel and mask paths save for undo before they write a cell.
 */
#include "Source/CanvasOps/Flip.h"

#include "Source/CanvasOps/GeometryUndo.h"
#include "Source/CanvasOps/Layers/LayerPixels.h"
#include "Source/CanvasOps/Layers/LayerWalk.h"
#include "Source/CanvasOps/NewPlanes.h"
#include "Source/CanvasOps/Reshaping.h"
#include "Source/CanvasOps/UndoCommands.h"
#include "Source/Dialogs/Hints.h"
#include "Source/Dialogs/Progress.h"
#include "Source/Document/DigitalWet.h"
#include "Source/Document/Masks/Channels.h"
#include "Source/Document/Outlines/Shape.h"
#include "Source/Document/Picture.h"
#include "Source/Document/Thumbnails.h"
#include "Source/Document/Undo/UndoPool.h"
#include "Source/Document/Undo/UndoStep.h"
#include "Source/PluginHost/PluginLayers.h"
#include "Source/Program/Commands/CommandHandlers.h"
#include "Source/Program/Commands/LastEffect.h"
#include "Source/Scripting/TokenFields.h"
#include "Source/Scripting/Vocabulary.h"
#include "Source/Selections/Masks/MaskCommands.h"
#include "Source/Selections/SelectionState.h"

namespace {

constexpr int16_t kFlippingSideways = 48, kFlippingUpsideDown = 49;

// The selection of a document lies in the top bytes of its colours, and stays.
void keep_top_bytes(std::vector<uint32_t>& row, const std::vector<uint32_t>& before) {
    for (size_t x = 0; x < row.size(); ++x)
        row[x] = with_top_byte(row[x], top_byte(before[x]));
}

// Both databases may be the same.
bool mirror_area(const plane_work& work, bool sideways, bool keeps_top_bytes) {
    // Rows are taken in pairs from the outside in, and both are read before either is written;
    // that is what lets from and to be one database. False leaves the area partly mirrored, so the
    // caller has to put it back.
    const int height = RectHeightOf(work.from_area), width = RectWidthOf(work.from_area);
    std::vector<uint32_t> upper(width), lower(width), turned(width);
    // What a new plane holds from the start needs no writing there, and no memory.
    const bool is_new = static_cast<IPictureDatabase*>(work.to) != work.from;
    const auto is_there = [&](uint32_t cell) { return is_new && cell == work.to->GetConstValue(); };
    const auto write = [&](int row, const std::vector<uint32_t>& own, const std::vector<uint32_t>& opposite) {
        // own is what stood in this row, opposite what stood in its partner. Sideways needs the
        // first alone, upside down the second.
        sideways ? void(std::ranges::reverse_copy(own, turned.begin())) : void(turned = opposite);
        if (keeps_top_bytes) keep_top_bytes(turned, own);
        // Only the ends are trimmed. With a constant of 0, the cells 0 0 5 0 7 0 give first 2 and
        // end 5, so three cells are written, the 0 between them included.
        int first = 0, end = width;
        while (first < end && is_there(turned[first]))
            ++first;
        while (first < end && is_there(turned[end - 1]))
            --end;
        work.to->pb_put(work.to_area.top + row, work.to_area.left + first, end - first, turned.data() + first);
    };
    // With an odd height the last round has top equal to bottom and writes the middle row twice
    // with the same cells.
    for (int top = 0, bottom = height - 1; top <= bottom; ++top, --bottom) {
        work.from->pb_get_extended(work.from_area.top + top, work.from_area.left, width, upper.data());
        work.from->pb_get_extended(work.from_area.top + bottom, work.from_area.left, width, lower.data());
        write(top, upper, lower);
        write(bottom, lower, upper);
        // top stops near half the height, hence the 2: with 100 rows the last report is 2 * 49 /
        // 100 = 0.98.
        if (!work.Report(2.0 * top / height)) return false;
    }
    return true;
}

// Reflects about a line through the middle of a rectangle. Begin sets the axis for an item, so it
// has to run before Map or NewBounds is asked about that item.
class Mirror : public Reshaping {
public:
    Mirror(bool sideways, const Rect& about, bool each_in_place)
        : sideways(sideways), each_in_place(each_in_place), common(centre_of(about)), axis(common) {}

    Place Map(Place at) const override {
        // With the axis at 50 a place at 10 goes to 2 * 50 - 10 = 90; mapping that again gives 10.
        return sideways ? Place{2 * axis.x - at.x, at.y} : Place{at.x, 2 * axis.y - at.y};
    }

private:
    void Begin(cruiser& item) override {
        axis = each_in_place && !consists_of_shapes(&item) ? centre_of(item.bounds) : common;
    }
    Rect NewBounds(const Rect& r, const cruiser&) const override {
        return mapped_rect(r, [this](Place at) { return Map(at); });
    }
    bool Fill(const picture* source, const plane_work& work) override {
        // Only the document's colour plane carries the selection in its top bytes; a layer's
        // colours are mirrored whole.
        return mirror_area(work, sideways, source && source->is_document && work.plane == &picture::color_plane);
    }
    bool RemakeMask(user_mask& mask, const Rect& from, const Rect&, const cruiser&, const Rect&) override {
        const int height = RectHeightOf(from), width = RectWidthOf(from);
        return sideways ? mask.FlipHorizontal(height, width) : mask.FlipVertical(height, width);
    }
    // Matches Fill, which leaves the selection bytes of the document where they are.
    bool MovesSelection() const override { return false; }

    bool sideways, each_in_place;
    // The order counts: axis starts as a copy of common, which must be there before it.
    Place common, axis;
};

// Keeps a channel's pixels for undo. The swap leaves the other state in the record, so one replay
// serves both Undo and Redo. The channel is held by reference and must still exist at a replay.
struct channel_pixels : undo_item {
    user_mask& channel;
    picture_database other;

    explicit channel_pixels(user_mask& channel) : channel(channel), other(channel.pixels) {}
    void replay(undo_stack_entry&, bool) override {
        std::swap(other, channel.pixels);
        CThumbnails::Forget(&channel);
    }
};

void flip_channels(canvas& doc, bool sideways) {
    for (user_mask* channel : listed<user_mask>(doc.user_masks)) {
        if (open_undo_step) add_undo_item(std::make_unique<channel_pixels>(*channel));
        sideways ? channel->FlipHorizontal(doc.height, doc.width) : channel->FlipVertical(doc.height, doc.width);
        CThumbnails::Forget(channel);
    }
}

bool flip_pixels(canvas& doc, const Rect& area, bool sideways, int16_t command) {
    save_for_undo(&doc, &area, command);
    const ProgressScope progress(sideways ? kFlippingSideways : kFlippingUpsideDown);
    for (const picture_plane plane : {&picture::color_plane, &picture::depth_plane, &picture::digital_wet_plane}) {
        const plane_work work{plane, doc.*plane, area, doc.*plane, area};
        if (!work.from.valid() || mirror_area(work, sideways, plane == &picture::color_plane)) continue;
        // Stopped part of the way: the planes done so far and the half done one go back through
        // the open step. The assignment then clears the flag and supplies the false to return.
        if (open_undo_step) undo(true);
        return aborted = false;
    }
    // Channels have no part in the flip of a smaller area; they go along only when it is the whole
    // page.
    if (EqualRect(&area, &doc.bounds)) flip_channels(doc, sideways);
    done_with_undo();
    if (doc.digital_wet) doc.digital_wet->SetWetRect(&doc);
    return true;
}

bool flip_mask(canvas& doc, mask_entry& entry, Rect area, bool sideways, int16_t command) {
    const Rect extent = mask_extent(&doc, entry);
    // The mask turns about the middle of what its extent and the area share; nothing shared means
    // nothing to do.
    if (!SectRect(&area, &extent, &area)) return false;
    if (!save_mask_for_undo(&doc, &entry, extent, command)) return false; // a shape or text has a mask, too
    // From places in the document to the mask's own cells: an area from 20 to 30 in an extent that
    // begins at 20 becomes 0 to 10.
    OffsetRect(&area, -extent.left, -extent.top);
    const picture_database& values = entry.mask->pixels;
    std::vector<uint8_t> upper(RectWidthOf(area)), lower(upper);
    for (int top = area.top, bottom = area.bottom - 1; top <= bottom; ++top, --bottom) {
        values->pb_get_mask_packed(top, area.left, RectWidthOf(area), upper.data(), false);
        values->pb_get_mask_packed(bottom, area.left, RectWidthOf(area), lower.data(), false);
        // Sideways each row is reversed and goes back where it was; upside down the two change
        // places.
        sideways ? void((std::ranges::reverse(upper), std::ranges::reverse(lower))) : upper.swap(lower);
        values->pb_put_mask_packed(top, area.left, RectWidthOf(area), upper.data());
        values->pb_put_mask_packed(bottom, area.left, RectWidthOf(area), lower.data());
    }
    done_with_undo();
    return true;
}

bool flip_target(canvas& doc, bool sideways, int16_t command) {
    bool plain = true;
    const bool selects = is_selection(&doc, &plain);
    Rect area = !selects ? doc.bounds : plain ? doc.effect_rect : doc.selection_bounds;
    SectRect(&area, &doc.bounds, &area);
    if (mask_entry* entry = doc.get_selected_mask(); is_channel(entry))
        return flip_mask(doc, *entry, area, sideways, command);
    if (!doc.current_layer && (!selects || plain)) return flip_pixels(doc, area, sideways, command);
    if (!prepare_reshaping(doc, false)) return false;
    const auto is_text = [](const cruiser* item) { return item->kind == CruiserKind::Text; };
    const bool each_in_place = std::ranges::none_of(selected_floaters(), is_text); // a text keeps to what it stands on
    Mirror mirror(sideways, selected_floaters_rect(), each_in_place);
    return reshape_selected(doc, mirror, command, sideways ? kFlippingSideways : kFlippingUpsideDown);
}

bool flip(bool sideways, int16_t token) {
    canvas* doc = canvas::main_buffer;
    if (!doc) return false;
    // The pause ends with this if statement, so the token below is recorded while the steps inside
    // are not.
    if (const RecordingPause pause; !all_or_nothing(*doc, L"Flip", [&] { return flip_target(*doc, sideways, token); }))
        return false;
    inval_picture_rect(doc, nullptr);
    doc->dirty = true;
    rec_token(token);
    return true;
}

void flip_by_hand(bool sideways, int16_t token) {
    canvas* doc = canvas::main_buffer;
    if (!doc) return;
    const mask_entry* mask = doc->get_selected_mask();
    if (!is_channel(mask)) {
        const auto prepare = [doc] { return !doc->current_layer || prepare_reshaping(*doc, false); };
        return reshape_by_hand(*doc, L"Flip", prepare, [&] { return flip(sideways, token); });
    }
    constexpr int16_t kMaskAlone = 334;
    const bool of_layer = mask->kind == MaskKind::LayerMask;
    if (flip(sideways, token) && of_layer) show_hint_once(kMaskAlone);
}

void flip_canvas(bool sideways, int16_t token) {
    canvas* doc = canvas::main_buffer;
    if (!doc) return;
    const auto work = [&] {
        if (!commit_layers_dialog([](const cruiser*) { return true; })) return false;
        // When a step below fails, the destructor of change puts back what was kept, unless Commit
        // has already passed the records on.
        GeometryChange change(*doc);
        Mirror mirror(sideways, doc->bounds, false);
        if (!reshape_document(change, *doc, mirror, token, sideways ? kFlippingSideways : kFlippingUpsideDown))
            return false;
        // Replace maps the guides but not the grids, so these are flipped here, before Finish
        // closes the step and redraws.
        doc->FlipGrids(sideways);
        change.Finish();
        return true;
    };
    if (const RecordingPause pause; !all_or_nothing(*doc, L"Flip", work)) return;
    rec_token(token);
}

} // namespace

void do_flip_horizontal() { flip(true, token_flip_horizontal); }
void do_flip_vertical() { flip(false, token_flip_vertical); }
void do_flip_canvas_horizontal() { flip_canvas(true, token_flip_canvas_horizontal); }
void do_flip_canvas_vertical() { flip_canvas(false, token_flip_canvas_vertical); }

COMMAND_HANDLER(flip_horizontal, do_flip_horizontal)
COMMAND_HANDLER(flip_vertical, do_flip_vertical)
COMMAND_HANDLER(flip_canvas_horizontal, do_flip_canvas_horizontal)
COMMAND_HANDLER(flip_canvas_vertical, do_flip_canvas_vertical)

void CMDFlipHorizontal(const CMDParams&) {
    flip_by_hand(true, token_flip_horizontal);
    set_last_effect(CMDFlipHorizontal);
}
void CMDFlipVertical(const CMDParams&) {
    flip_by_hand(false, token_flip_vertical);
    set_last_effect(CMDFlipVertical);
}
// Unlike the two flips above, those of the canvas obey mayRun and do not become the last effect.
void CMDFlipCanvasHoriz(const CMDParams& params) {
    if (params.mayRun) do_flip_canvas_horizontal();
}
void CMDFlipCanvasVert(const CMDParams& params) {
    if (params.mayRun) do_flip_canvas_vertical();
}
