/*
 * Keeps account of which layers belong to which frame of a movie, and of the bare canvas beneath
 * layers whose paint was stored with a frame. Stored notes what went into a frame and Leave
 * records the live state of the one frame being worked at, so Stored has to come first. TurnTo
 * then picks the layers to show on the next frame, whose pixels must already be in the colour
 * plane. Layers are held as plain pointers, so the sets are cleared of lost ones before use.
 * KeepForRevert and Revert swap in copies of all layers, and DocumentLent lends out the document
 * and puts it back afterwards.
 */
#include "Source/FileIO/Frames/FrameLayers.h"

#include "RIPLib/Source/Raster/PixelWords.h"
#include "Source/CanvasOps/Layers/FloatingLayers.h"
#include "Source/CanvasOps/Layers/LayerWalk.h"
#include "Source/CanvasOps/ReferenceLayer.h"
#include "Source/Core/ScopedValue.h"
#include "Source/Dialogs/Progress.h"
#include "Source/Document/Changes.h"
#include "Source/Document/Compositing/LayerStack.h"
#include "Source/Document/DigitalWet.h"
#include "Source/Document/Picture.h"
#include "Source/Document/PictureCreation.h"
#include "Source/Document/Undo/UndoPool.h"
#include "Source/FileIO/Frames/FrameStack.h"
#include "Source/FileIO/Frames/FrameWindow.h"
#include "Source/Scripting/Recording.h"
#include "Source/Selections/FloatAndDrop.h"
#include "Source/WetMedia/Impasto.h"
#include "Source/brushcontrols/WaterControls.h"

#include <algorithm>
#include <ranges>
#include <utility>

namespace {

// The order of the walk matters to callers: with_relatives goes through it backwards, and
// KeepForRevert and Revert pair originals with copies by their place in it.
std::vector<cruiser*> all_layers(cruiser_group& root) {
    std::vector<cruiser*> layers;
    flo_list_traverse_deep(&root, [&](auto, cruiser* item, auto, auto) {
        layers.push_back(item);
        return true;
    });
    return layers;
}

using Layers = FrameLayers::Layers;
using Pixels = std::vector<uint32_t>;

Layers visible_layers(canvas& doc) {
    Layers visible;
    for (const cruiser* item : all_layers(doc))
        if (!item->is_hidden()) visible.insert(item);
    return visible;
}

// What lies in a group or floats on a layer goes along with it, and a group with all that it holds.
Layers with_relatives(Layers layers, canvas& doc) {
    const std::vector<cruiser*> all = all_layers(doc);
    for (cruiser* item : all | std::views::reverse) { // inner groups first
        const std::vector<cruiser*> held = with_members(item);
        // The item itself passes, since the question is whether its members are enough to bring it
        // in. With A and B in the set, a group of just these two joins it; with A alone it
        // doesn't. An outer group then finds the inner one already in.
        const auto is_in = [&](const cruiser* member) { return member == item || layers.contains(member); };
        const bool is_filled_group = item->kind == CruiserKind::Group && held.size() > 1;
        if (layers.contains(item) || (is_filled_group && std::ranges::all_of(held, is_in)))
            layers.insert(held.begin(), held.end());
    }
    return layers;
}

bool share_any(const Layers& some, const Layers& others) {
    return std::ranges::any_of(some, [&](const cruiser* item) { return others.contains(item); });
}

// Calls a procedure only for layers whose state differs from the wanted one: a hidden one in the
// set is shown, a visible one outside it is hidden.
void show_only(const Layers& visible, canvas& doc) {
    for (cruiser* item : all_layers(doc))
        if (item->is_hidden() == visible.contains(item))
            (item->is_hidden() ? set_visible_proc : set_invisible_proc)(item);
}

// `get_row` reads a row into its place.
Pixels rows_of(const canvas& doc, const auto& get_row) {
    const auto width = static_cast<size_t>(doc.width);
    Pixels pixels(width * static_cast<size_t>(doc.height));
    for (int16_t y = 0; y < doc.height; ++y)
        get_row(y, &pixels[static_cast<size_t>(y) * width]);
    return pixels;
}

Pixels pixels_of(IPictureDatabase* plane, const canvas& doc) {
    return rows_of(doc, [&](int16_t y, uint32_t* row) { plane->pb_get(y, 0, doc.width, row); });
}

// The pixels must cover the whole document, row after row as rows_of lays them out; a shorter
// vector would be read past its end.
void put_pixels(const Pixels& pixels, IPictureDatabase* plane, const canvas& doc) {
    for (int y = 0; y < doc.height; ++y)
        plane->pb_put(y, 0, doc.width, &pixels[static_cast<size_t>(y) * static_cast<size_t>(doc.width)]);
}

// Invalid without memory.
picture_database plane_of(const Pixels& pixels, const canvas& doc) {
    picture_database plane;
    if (picture_database::new_database(plane, nullptr, doc.width, doc.height, kColourBits, kPixelData, false, 0, 0))
        put_pixels(pixels, plane, doc);
    return plane;
}

// What is selected stays so.
void put_colours(const Pixels& pixels, canvas& doc) {
    for (int y = 0; y < doc.height; ++y)
        doc.color_plane->pb_put_nomask(y, 0, doc.width,
                                       &pixels[static_cast<size_t>(y) * static_cast<size_t>(doc.width)]);
}

// The canvas alone, with wet paint and the light on thick paint.
Pixels look_of(canvas& doc) {
    composite_start();
    return rows_of(doc, [&](int16_t y, uint32_t* row) { pb_get_layer_rendered(&doc, &doc, y, 0, doc.width, row); });
}

// A number for how the canvas looks with its layers.
size_t look_with_layers(canvas& doc) {
    const ScopedValue with_its_paint(hidden_canvas_counts, true);
    composite_start();
    Pixels pixels =
        rows_of(doc, [&](int16_t y, uint32_t* row) { pb_get_composited(&doc, y, 0, doc.width, row, false); });
    for (uint32_t& pixel : pixels)
        pixel &= kColourBits; // not what is selected
    // std::hash promises the same number for the same bytes only within one run of the program, so
    // the result is fit for comparing here but not for keeping in a file.
    return std::hash<std::string_view>()(
        {reinterpret_cast<const char*>(pixels.data()), pixels.size() * sizeof pixels[0]});
}

// Whether the steps since the frame was turned to, without those undone, are all of the canvas or the selection.
bool layers_are_as_before(const canvas& doc) {
    // An empty queue gives true. A single step on a layer or a mask is enough for false.
    for (const undo_stack_entry* step : listed<const undo_stack_entry>(doc.undo_queue)) {
        const bool of_canvas = step->kind == kUndoPixels && step->target == step->canvas && !step->mask;
        if (!of_canvas && step->kind != kUndoFriskets) return false;
    }
    return true;
}

} // namespace

// Groups don't count by themselves, as the walk also comes to what they hold. A plain layer counts
// unless it is blank, and an item of another kind counts in any case.
bool has_painted_layers(canvas& doc) {
    return std::ranges::any_of(all_layers(doc), [](cruiser* item) {
        return item->kind != CruiserKind::Group &&
               !(item->kind == CruiserKind::Layer && is_blank(*static_cast<layer*>(item)));
    });
}

void flatten_canvas(canvas& doc) {
    const bool has_relief = has_content(doc.depth_plane);
    // Has to be taken before dry_canvas empties the depth plane, or the light on the paint would
    // be lost. It is put back after the drying, so that it replaces whatever colours that leaves.
    const Pixels look = has_relief ? look_of(doc) : Pixels();
    dry_canvas(doc);
    if (has_relief) put_pixels(look, doc.color_plane, doc);
}

void dry_canvas(canvas& doc) {
    const RecordingPause pause;
    DigitalWet::DryAll(&doc, global_wet_fringe);
    doc.depth_plane = {};
    if (doc.impasto) create_impasto_db(&doc); // the layers keep their light
}

void with_flat_canvas(canvas& doc, const std::function<void()>& use) {
    const picture_database flat = has_content(doc.depth_plane) ? plane_of(look_of(doc), doc) : picture_database();
    // Without relief, and also when there is no memory for the flat copy, the work is done on the
    // canvas as it is.
    if (!flat.valid()) return use();
    // The flat copy already has the light and the wet paint in its colours, so relief and wet
    // paint are taken out meanwhile; otherwise they would count twice.
    const ScopedValue colours(doc.color_plane, flat), relief(doc.depth_plane, {});
    const ScopedValue wet(doc.digital_wet, nullptr);
    if (doc.impasto) create_impasto_db(&doc);
    use();
}

// Layers in aside are hidden only because of the frame that is turned to, so they still count as
// in use.
Layers FrameLayers::InUse(canvas& doc) const {
    Layers in_use = visible_layers(doc);
    in_use.insert(aside.begin(), aside.end());
    return in_use;
}

// Where the canvas is still as it was, it may be the paint of layers.
Pixels FrameLayers::BackgroundOf(const Pixels& canvas_now) const {
    // An empty `bare` means that the frame had no kept background or one equal to its canvas, so
    // there is nothing to take out.
    if (bare.empty()) return canvas_now;
    Pixels background = canvas_now;
    size_t unchanged = 0;
    for (size_t i = 0; i < background.size(); ++i) {
        // A pixel painted over since the turn keeps its new colour. One of the same colour as then
        // gets the bare colour, while its top bits, the selection, stay as they are now.
        if ((canvas_now[i] ^ canvas_then[i]) & kColourBits) continue;
        background[i] = (canvas_now[i] & kTopBits) | (bare[i] & kColourBits);
        ++unchanged;
    }
    constexpr size_t kFew = 16; // one in so many: a cleared frame, part of which was of its new colour already
    // On a canvas of 320 by 240, which is 76800 pixels, at least 4800 must be unchanged. With 4799
    // the canvas counts as filled anew, and the few equal pixels must not bring old paint back.
    return unchanged < background.size() / kFew ? canvas_now : background;
}

// Most frames have the same one.
picture_database FrameLayers::Keep(const Pixels& background, const canvas& doc) const {
    // The comparison covers whole pixels, selection bits included, so a different selection alone
    // leads to a new plane.
    if (work.background.valid() && pixels_of(work.background, doc) == background) return work.background;
    return plane_of(background, doc);
}

// The user sees layers there that are new or came along, or has changed those of the frame before.
bool FrameLayers::IsWorkedAt(int32_t frame, canvas& doc) const {
    const Layers visible = visible_layers(doc);
    if (!AreIn(frame) || visible.empty()) return false;
    if (is_new || frame == work.frame || !work.stands || share_any(visible, shown)) return true;
    // Here every visible layer has appeared since the turn. Merely showing one that belongs to the
    // work elsewhere doesn't move the work to this frame; a step on something other than the
    // canvas or the selection must come with it.
    return share_any(visible, work.in_use) && !layers_are_as_before(doc);
}

void FrameLayers::NoteHidden(int32_t frame, canvas& doc) {
    // The set lasts from one storing to the next. A visible layer is struck off and one the user
    // hid is added, but one in aside changes nothing, because turning hid it and not the user.
    Layers& hidden = left_out[frame];
    for (const cruiser* item : all_layers(doc))
        if (!item->is_hidden())
            hidden.erase(item);
        else if (!aside.contains(item))
            hidden.insert(item);
}

void FrameLayers::Stored(int32_t frame, canvas& doc, bool with_layers) {
    NoteHidden(frame, doc);
    const Pixels canvas_now = look_of(doc), background = BackgroundOf(canvas_now);
    Layers in = with_layers ? visible_layers(doc) : Layers();
    const bool has_prints = background != canvas_now; // perhaps of layers that are gone
    // Paint of layers stored earlier is still in the canvas, so their names must stay with the
    // frame even if they don't show now. The entry is written anew below, or dropped when no layer
    // is left.
    if (has_prints) in.merge(drawn[frame]);
    backgrounds.erase(frame);
    if (has_prints || !in.empty()) backgrounds[frame] = Keep(background, doc);
    drawn.erase(frame);
    if (!in.empty()) drawn[frame] = std::move(in);

    // Asked before `work` is replaced, since the answer depends on the work so far.
    const bool is_worked_at = IsWorkedAt(frame, doc);
    const auto kept = backgrounds.find(frame);
    // A frame that was worked at but is no more gets a record that doesn't stand, so that
    // TakeUpWork won't bring back its old state. Storing some other frame that isn't worked at
    // leaves the record alone.
    if (is_worked_at || frame == work.frame)
        work = {.frame = frame,
                .visible = visible_layers(doc),
                .in_use = InUse(doc),
                .background = kept == backgrounds.end() ? Keep(background, doc) : kept->second,
                .stands = is_worked_at,
                .canvas = {}};
}

// Must run while the document still shows the frame as it was worked on: the canvas and the look
// taken here are what TakeUpWork restores and checks against.
void FrameLayers::Leave(int32_t frame, canvas& doc) {
    if (frame != work.frame || !work.stands) return;
    work.canvas = pixels_of(doc.color_plane, doc);
    work.look = look_with_layers(doc);
}

void FrameLayers::PutBackground(int32_t frame, canvas& doc) const {
    const auto its = backgrounds.find(frame);
    if (its != backgrounds.end() && its->second.valid()) put_pixels(pixels_of(its->second, doc), doc.color_plane, doc);
}

// Layers hidden since the turn don't count. If A and B were shown, A alone gives false, while A
// with a new C gives true.
bool FrameLayers::SomeAppeared(canvas& doc) const { return !std::ranges::includes(shown, visible_layers(doc)); }

bool FrameLayers::LookAsTurnedTo(canvas& doc) const {
    if (look == 0) return false; // no layer showed that could have changed
    const Layers visible = visible_layers(doc);
    // Hiding or showing a layer would change the look by itself. So the layers of the turn are
    // shown for the comparison, and the present ones again after it.
    show_only(shown, doc);
    const bool same = look_with_layers(doc) == look;
    show_only(visible, doc);
    return same;
}

// A new layer may come to lie in memory where one was that is gone, and is in no frame yet.
void FrameLayers::ForgetLost(canvas& doc) {
    // The pointers in the sets are only compared and never followed, as the layers behind them may
    // be freed already.
    const std::vector<cruiser*> all = all_layers(doc);
    const Layers here(all.begin(), all.end());
    const auto is_lost = [&](const cruiser* item) { return !here.contains(item); };
    for (auto* of_frames : {&drawn, &left_out})
        for (auto& [frame, layers] : *of_frames)
            std::erase_if(layers, is_lost);
    std::erase_if(drawn, [](const auto& of_frame) { return of_frame.second.empty(); });
    for (Layers* layers : {&aside, &work.visible, &work.in_use})
        std::erase_if(*layers, is_lost);
}

// True, and all is there as it was left, unless the layers have changed since.
bool FrameLayers::TakeUpWork(int32_t frame, canvas& doc) {
    if (frame != work.frame || !work.stands) return false;
    // On entry the colour plane holds the frame as stored, with the layers printed in. This is
    // kept in case the attempt fails.
    const Pixels stored = pixels_of(doc.color_plane, doc);
    const Layers visible = visible_layers(doc);
    show_only(work.visible, doc);
    put_pixels(work.canvas, doc.color_plane, doc);
    // The old state is set up first and then judged by its look. If a layer was changed meanwhile,
    // the stored pixels and the visibility return, and the record stays invalid until Stored
    // renews it.
    work.stands = look_with_layers(doc) == work.look;
    if (!work.stands) put_pixels(stored, doc.color_plane, doc), show_only(visible, doc);
    return work.stands;
}

void FrameLayers::TurnTo(int32_t frame, canvas& doc, Turn turn) {
    // Comes first, so that a lost layer is in none of the sets used below. It also leaves aside,
    // by which `chosen` is cleared further down instead of being selected.
    ForgetLost(doc);
    is_new = turn == Turn::toNew;
    Layers in_use = InUse(doc);
    const Layers were_aside = aside;
    if (is_new) // those that the user hid on the frame before go no further, though shown elsewhere since
        for (const cruiser* item : left_out[frame - 1])
            in_use.erase(item);
    if (TakeUpWork(frame, doc)) {
        in_use.insert(work.in_use.begin(), work.in_use.end());
        shown = work.visible;
    } else {
        // A new frame takes along all that is in use, a jump elsewhere starts with no layers, and
        // other turns begin with what is visible now.
        shown = is_new ? in_use : turn == Turn::elsewhere ? Layers() : visible_layers(doc);
        Layers stay_behind = left_out[frame];
        // Layers printed into this frame would show twice, so they stay behind. Going onward,
        // those of later frames do too: with layers drawn in 5 and 8, turning onward to 6 holds
        // back those of 8, while another kind of turn to 6 holds back none of either.
        const auto end = turn == Turn::onward ? drawn.end() : drawn.upper_bound(frame);
        for (auto its = drawn.lower_bound(frame); its != end; ++its)
            stay_behind.insert(its->second.begin(), its->second.end());
        for (const cruiser* item : with_relatives(std::move(stay_behind), doc))
            shown.erase(item);
        show_only(shown, doc);
    }
    // Nothing gets lost here, as in_use took in the old ones before, less those the user hid when
    // the frame is new.
    aside.clear();
    std::ranges::set_difference(in_use, shown, std::inserter(aside, aside.end()));

    if (!were_aside.contains(chosen)) chosen = nullptr; // it could have been chosen again, had the user wanted it
    // What is painted now belongs to the frame, not to a layer that doesn't show.
    if (aside.contains(doc.current_layer)) {
        chosen = doc.current_layer;
        deselect_floater(&doc, false);
    } else if (!doc.current_layer && were_aside.contains(chosen) && shown.contains(chosen)) {
        // Selected again only if it comes back from aside in this very turn and no other layer is
        // selected.
        set_floating_picture(&doc, chosen);
    }
    if (!in_use.empty()) note_change(Change::layers);

    canvas_then.clear(), bare.clear();
    if (const auto its = backgrounds.find(frame); its != backgrounds.end() && its->second.valid()) {
        // Read after TakeUpWork, which may have replaced the colours, so that BackgroundOf
        // compares with what the user really starts from.
        canvas_then = pixels_of(doc.color_plane, doc);
        bare = pixels_of(its->second, doc);
        // Equal pixels mean that no layer is printed here; both are emptied, which is the sign
        // BackgroundOf and LieOverBackground test for.
        if (bare == canvas_then) canvas_then.clear(), bare.clear();
    }
    look = shown.empty() || AreIn(frame) ? 0 : look_with_layers(doc);
}

bool FrameLayers::LieOverBackground(int32_t frame) const {
    // A negative frame means that there is no work yet. Otherwise the layers must be live on the
    // frame of the work, with none set aside and no layer paint in the canvas.
    return work.frame < 0 || (frame == work.frame && work.stands && aside.empty() && bare.empty());
}

void FrameLayers::PutOverBackground(canvas& doc, Layers visible, int32_t last_frame) const {
    Layers others = aside;
    others.insert(work.in_use.begin(), work.in_use.end());
    if (const auto hidden = left_out.find(last_frame); hidden != left_out.end())
        for (const cruiser* item : hidden->second)
            others.erase(item);
    // Merged after the erasing, so what the caller passes as visible shows even if it was left out
    // on the last frame.
    visible.merge(others);
    show_only(visible, doc);
    if (work.background.valid()) put_colours(pixels_of(work.background, doc), doc);
    if (doc.impasto) create_impasto_db(&doc);
}

static std::unique_ptr<cruiser_group> copy_layers(canvas& doc) {
    const ScopedValue quiet(wk_suppress_progress, true);
    std::unique_ptr<cruiser_group> copies(make_empty_cruiser_group());
    for (cruiser* item : listed<cruiser>(doc.children)) {
        cruiser* copy = copies ? duplicate_cruiser(item, &item->bounds) : nullptr;
        // One copy that fails gives up all of them, since a partial set couldn't be paired with
        // the originals.
        if (!copy) return nullptr;
        take_sources_along(copy);
        // Inserted behind the last child, which keeps the order of the originals.
        insqueue(copies->children.prev, copy);
    }
    return copies;
}

void FrameLayers::KeepForRevert(canvas& doc, bool layers_changed) {
    constexpr uint32_t kNotDuplicated = kCruiserHidden | kCruiserLocked | kCruiserCloneReference;
    revert_to.canvas = look_of(doc);
    std::vector<cruiser*> layers = all_layers(doc);
    // Copying is skipped while the same layers stand in the same order and the caller reports no
    // change. Their flags are still brought up to date below.
    if (layers_changed || layers != revert_to.originals) revert_to.copies = copy_layers(doc);
    revert_to.originals = std::move(layers);
    if (!revert_to.copies) return;
    const std::vector<cruiser*> copies = all_layers(*revert_to.copies);
    for (size_t i = 0; i < copies.size(); ++i)
        copies[i]->flags = (copies[i]->flags & ~kNotDuplicated) | (revert_to.originals[i]->flags & kNotDuplicated);
}

void FrameLayers::Revert(canvas& doc) {
    dry_canvas(doc);
    put_colours(revert_to.canvas, doc);
    if (!revert_to.copies) return;
    std::map<const cruiser*, cruiser*> copy_of;
    const std::vector<cruiser*> copies = all_layers(*revert_to.copies);
    for (size_t i = 0; i < copies.size(); ++i)
        copy_of[revert_to.originals[i]] = copies[i];
    const auto renew = [&](Layers& layers) {
        Layers renewed;
        // A layer without a copy was made after the last keeping and will be disposed of, so it
        // drops out of the set.
        for (const cruiser* item : layers)
            if (const auto copy = copy_of.find(item); copy != copy_of.end()) renewed.insert(copy->second);
        layers = std::move(renewed);
    };
    for (auto* of_frames : {&drawn, &left_out})
        for (auto& [frame, layers] : *of_frames)
            renew(layers);
    for (Layers* layers : {&aside, &shown, &work.visible, &work.in_use})
        renew(*layers);
    // For null, or a layer without a copy, operator[] adds an entry with null, so nothing is
    // chosen then.
    chosen = copy_of[chosen];

    // Looked up before the deselecting clears current_layer and before the originals are freed.
    cruiser* const current = copy_of[doc.current_layer];
    deselect_floater(&doc, false);
    free_records<cruiser>(doc.children, dispose_cruiser);
    move_records(revert_to.copies->children, doc.children);
    set_floating_picture(&doc, current);
    // The copies now belong to the document, so a second revert needs new ones, paired with these
    // as originals.
    KeepForRevert(doc, true);
}

// Sets aside the pixels, wet paint, relief and visibility and leaves the canvas showing without
// layers, so that frames can pass through the document. The destructor undoes all this, so the
// frames and their document must outlive the loan.
DocumentLent::DocumentLent(multiframe_file& frames)
    : frames(frames), own_frame(frames.current), pixels(pixels_of(frames.document->color_plane, *frames.document)),
      wet(std::exchange(frames.document->digital_wet, nullptr)),
      relief(std::exchange(frames.document->depth_plane, {})), visible(visible_layers(*frames.document)),
      hidden(frames.document->flags & kCruiserHidden) {
    initqueue(&taken);
    // `hidden` holds just this one bit or 0, so setting it with |= later either hides the canvas
    // again or changes nothing.
    frames.document->flags &= ~kCruiserHidden;
    show_only({}, *frames.document);
    frames.document_is_lent = true;
}

void DocumentLent::ShowWork() {
    frames.document->flags |= hidden;
    frames.layers.PutOverBackground(*frames.document, visible, frames.count() - 1);
}

void DocumentLent::TakeLayersAway() {
    // The selected layer is about to leave the document, so current_layer mustn't go on pointing
    // to it.
    chosen = std::exchange(frames.document->current_layer, nullptr);
    move_records(frames.document->children, taken);
}

DocumentLent::~DocumentLent() {
    canvas& doc = *frames.document;
    // The queue is empty unless TakeLayersAway was called; then current_layer was left alone and
    // `chosen` has nothing to restore. The layers must be back before show_only, which finds them
    // through the document.
    if (!emptyqueue(&taken)) {
        move_records(taken, doc.children);
        doc.current_layer = chosen;
    }
    put_pixels(pixels, doc.color_plane, doc);
    doc.flags |= hidden;
    doc.digital_wet = wet;
    doc.depth_plane = relief;
    show_only(visible, doc);
    frames.current = own_frame;
    frames.document_is_lent = false;
    doc.dirty = false; // it was saved before
    doc.Invalidate();
    note_change(Change::layers);
    inval_thumbnails();
}
