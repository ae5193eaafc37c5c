/*
 * Opens, fills and closes the undo step of a command. An init function opens it through open_step,
 * which first closes the step before, then puts the new one at the head of the document's undo
 * queue and into open_undo_step. The save functions copy tiles, paths or selection bytes into it
 * and must run before the command changes them. done_with_undo closes it, and throws it away if it
 * was a stroke that changed nothing. Redo steps are forgotten when a step opens or, for a stroke
 * that may still go, once it is known to count.
 */
#include "Source/Document/Undo/UndoStep.h"

#include "Platform/Drawing/Regions.h"
#include "RIPLib/Source/PicDB/PictureDatabase.h"
#include "RIPLib/Source/PicDB/TileManager.h"
#include "RIPLib/Source/PicDB/TopBytes.h"
#include "RIPLib/Source/Raster/PictureView.h"
#include "RIPLib/Source/Raster/RasterLibrary.h"
#include "Source/Document/Changes.h"
#include "Source/Document/Cruiser.h"
#include "Source/Document/DocumentHooks.h"
#include "Source/Document/LayerTree.h"
#include "Source/Document/Masks/Channels.h"
#include "Source/Document/Masks/LayerMasks.h"
#include "Source/Document/Outlines/PathPrimitives.h"
#include "Source/Document/Outlines/ShapeRaster.h"
#include "Source/Document/Picture.h"
#include "Source/Document/PictureCreation.h"
#include "Source/Document/Selection.h"
#include "Source/Document/Thumbnails.h"
#include "Source/Document/Undo/UndoItems.h"
#include "Source/Document/Undo/UndoPlanes.h"
#include "Source/Document/Undo/UndoPool.h"

#include <algorithm>
#include <array>
#include <new>
#include <utility>
#include <vector>

bool stroke_begins = false;
// While this is set, steps may open and close in that document without its Redo steps being
// forgotten.
const canvas* undecided_document = nullptr;
// While this is on, new steps copy their tiles and none are handed over.
bool saves_ahead = false;
Fixed rubberlast[2] = {};

namespace {

// A step of which nobody knows yet whether its stroke changes anything.
struct {
    const undo_stack_entry* step = nullptr;
    CChangesBool was_changed; // the document, before it
} open_stroke;

void discard_step(undo_stack_entry* step) {
    remqueue(step);
    dispose_undo_stack_entry(step);
}

// A stroke beside the page leaves nothing to undo, nor does the eraser where there is no paint.
bool is_idle(undo_stack_entry& step) {
    // Reading tiles can call for memory, and done_with_undo has already let go of open_undo_step.
    // So this mark is what keeps the step from being thrown away while it is compared.
    const KeepUndoStep keep(&step);
    const auto as_kept = [](IPictureDatabase* live, IPictureDatabase* kept) {
        const int columns = kept->GetXTiles(), tiles = columns * kept->GetYTiles();
        if (live->GetXTiles() != columns || live->GetYTiles() * columns != tiles) return false;
        std::array<uint32_t, kTileSide> now, before;
        for (int i = 0; i < tiles; ++i) {
            // Tiles that were not saved are taken as unchanged, which is why drop_if_idle asks
            // first that no save has failed.
            if (!kept->GetTileControl(i)->IsUndone()) continue;
            for (int row = 0; row < kTileSide; ++row) {
                // With 3 columns, tile 7 is in row 2 and column 1, so its first value is at v 480
                // and h 240.
                const int v = i / columns * kTileSide + row, h = i % columns * kTileSide;
                live->pb_get(v, h, kTileSide, now.data());
                kept->pb_get(v, h, kTileSide, before.data());
                if (now != before) return false;
            }
        }
        return true;
    };
    const picture& target = *step.target;
    // A kept selection or a record counts as a change without a closer look, since comparing
    // pixels would not show it.
    if (step.selection || !emptyqueue(&step.items)) return false;
    const picture_database& painted = step.mask ? step.mask->pixels : target.color_plane;
    return as_kept(painted, step.color) && std::ranges::all_of(kUndoPlanes, [&](const undo_plane_copy& plane) {
               return !(step.*plane.kept) || as_kept(target.*plane.plane, step.*plane.copy);
           });
}

// True when the step has gone. What could not be saved may have changed.
bool drop_if_idle(undo_stack_entry* step, bool all_saved) {
    // The stroke is forgotten here whatever comes of it. A step that was no stroke stays, and
    // open_step has already dealt with its Redo steps.
    if (std::exchange(open_stroke.step, nullptr) != step) return false;
    canvas& doc = *step->canvas;
    if (all_saved && is_idle(*step)) {
        discard_step(step);
        // The command may have marked the document as changed; with nothing painted, it gets back
        // the mark it had when the step opened.
        doc.dirty = open_stroke.was_changed;
        return true;
    }
    // Now that the stroke counts, the Redo steps that open_step left in place have to go.
    if (&doc != undecided_document) forget_redo(doc);
    return false;
}

undo_stack_entry* open_step(canvas* doc, picture* target, int16_t kind, int16_t command) {
    // Comes before the test of undo_off, so the last command's step is closed even if this command
    // gets none.
    done_with_undo();
    if (!doc || doc->undo_off) return nullptr;
    const bool may_go = doc == undecided_document || (stroke_begins && target->kind != CruiserKind::WaterColor);
    // Before the allocation, which hands out the pool's spare entry just while steps wait for
    // Redo.
    if (!may_go) forget_redo(*doc);
    document_hooks.before_step(*doc, *target, kind, command);
    undo_stack_entry* step = alloc_undo_stack_entry(doc);
    if (!step) return nullptr;
    open_stroke = {stroke_begins ? step : nullptr, doc->dirty};
    step->kind = kind;
    step->command = command;
    step->canvas = doc;
    step->target = target;
    step->bounds = target->bounds;
    step->meta_group = doc->meta_undo_group;
    step->aliased = RIP_GetTempFileOpen() && !saves_ahead;
    insqueue(&doc->undo_queue, step);
    open_undo_step = step;
    return step;
}

// The mask that a command on the selected line of the mask list changes.
user_mask* mask_to_save(canvas* doc, picture* target, mask_entry* entry) {
    if (!entry) entry = doc->get_selected_mask();
    if (!entry) return nullptr;
    // A layer mask will do whatever the target is, but a channel has to belong to the target
    // itself. Otherwise the answer is null, and a step for masks alone then saves the target's
    // colour plane.
    const bool is_saved = entry->kind == MaskKind::LayerMask ||
                          (entry->kind == MaskKind::DocumentChannel && target == doc) ||
                          (entry->kind == MaskKind::LayerChannel && target == entry->layer);
    return is_saved ? entry->mask : nullptr;
}

// The copies start without tiles; the save functions fill them. The first one that cannot be made
// ends the attempt, and the caller then discards the step together with the copies made so far.
bool copy_planes(undo_stack_entry* step, const picture_database& shown) {
    picture* target = step->target;
    bool made = new_undo_copy(step->color, step->canvas, shown);
    for (const auto& [copy, kept, plane] : kUndoPlanes) {
        if (step->mask_only || !made || !(target->*plane).valid()) continue;
        made = new_undo_copy(step->*copy, step->canvas, target->*plane);
        step->*kept = made;
    }
    return made;
}

void know_layer(undo_stack_entry* step, layer* target) {
    step->layer_step = true;
    step->water_ways = target->WaterForUndo();
    step->saved_size = planes_size(*target);
}

undo_stack_entry* open_pixel_step(canvas* doc, picture* target, bool mask_only, int16_t command, mask_entry* entry) {
    undo_stack_entry* step = open_step(doc, target, kUndoPixels, command);
    if (!step) return nullptr;
    step->mask_only = mask_only;
    step->mask = mask_only ? mask_to_save(doc, target, entry) : nullptr;
    const auto* mask = dynamic_cast<layer_mask*>(step->mask);
    // Notes where the saved pixels lay: a layer mask has a place of its own, all else goes by the
    // target's offset.
    step->saved_offset =
        mask ? Point{mask->GetFullRect().top, mask->GetFullRect().left} : Point{target->offset_v, target->offset_h};
    std::copy_n(rubberlast, 2, step->rubber_end);

    if (!copy_planes(step, step->mask ? step->mask->pixels : target->color_plane)) {
        discard_step(step);
        return nullptr;
    }
    note_change(Change::commands);
    return step;
}

// Saves the tiles under a rectangle of the live plane. Tiles are 240 values high and `width` wide.
void save_tiles(undo_stack_entry* step, const picture_database& live, const picture_database& copy, const Rect& r,
                int width) {
    const auto tile = [](int at, int side, int tiles) {
        return static_cast<int16_t>(std::clamp(at / side, 0, tiles - 1));
    };
    if (r.bottom <= 0 || r.right <= 0 || EmptyRect(&r)) return;
    // The last row and column are those of the last value inside. A rectangle from 100 down to 480
    // covers rows 0 and 1, since 479 / 240 is 1, while 480 itself would add a third row. A failed
    // save is counted, so that drop_if_idle keeps the step.
    if (!undo_save_tile_loop(step, live, copy, tile(r.top, kTileSide, live->GetYTiles()),
                             tile(r.left, width, live->GetXTiles()), tile(r.bottom - 1, kTileSide, live->GetYTiles()),
                             tile(r.right - 1, width, live->GetXTiles())))
        ++undo_errors_in_operation;
}

// The selection's bytes, of which the paths know nothing.
struct selection_bytes : undo_item {
    picture_database kept;

    // Copies the top byte of each pixel of the colour plane, where the selection is kept, into a
    // plane as large as the document.
    bool Keep(canvas& doc) {
        return new_mask_database(kept, &doc, doc.height, doc.width, kUnselected) &&
               KeepTopBytes(*doc.color_plane, doc.whole(), *kept);
    }
    void replay(undo_stack_entry& step, bool) override {
        // The present bytes are copied before the old ones go back, so that the record can be
        // replayed the other way. Without memory for that copy, the document and the record both
        // stay as they are.
        selection_bytes now;
        if (!now.Keep(*step.canvas)) return;
        RestoreTopBytes(*step.canvas->color_plane, step.canvas->whole(), *kept);
        std::swap(kept, now.kept);
    }
};

} // namespace

void forget_redo(canvas& doc) {
    free_records<undo_stack_entry>(doc.redo_queue, dispose_redo_stack_entry);
    note_change(Change::commands);
}

bool redo_stays(const canvas* doc) {
    const bool may_be_idle = open_undo_step && open_undo_step == open_stroke.step && open_undo_step->canvas == doc;
    return may_be_idle || doc == undecided_document;
}

bool init_undo(canvas* doc, bool mask_only, int16_t command, mask_entry* mask) {
    return open_pixel_step(doc, doc, mask_only, command, mask);
}

bool init_floating_undo(canvas* doc, layer* target, bool mask_only, int16_t command, mask_entry* mask) {
    if (!target) {
        done_with_undo();
        return false;
    }
    undo_stack_entry* step = open_pixel_step(doc, target, mask_only, command, mask);
    if (!step) return false;
    know_layer(step, target);
    return true;
}

undo_stack_entry* stroke_to_redo(const layer* item) {
    const canvas* doc = canvas::main_buffer;
    if (!doc || emptyqueue(&doc->redo_queue)) return nullptr;
    auto* next = static_cast<undo_stack_entry*>(doc->redo_queue.next);
    return next->kind == kUndoPixels && next->target == item && !next->mask ? next : nullptr;
}

undo_stack_entry* step_before_redo(layer* item) {
    constexpr int16_t kNoCommand = 0; // a script redoes both at once
    undo_stack_entry* next = stroke_to_redo(item);
    // A step that already bears this mark was made here earlier, so calling this again adds no
    // second one.
    if (!next || next->commands == kNoCommand) return next;

    canvas* doc = canvas::main_buffer;
    undo_stack_entry* step = new_step_beside_pool();
    if (!step) return nullptr;
    // The shared group number makes the pair one command, and drop_oldest_step goes by it to take
    // both.
    if (next->meta_group == 0) next->meta_group = new_undo_group();
    step->meta_group = next->meta_group;
    step->meta_name = next->meta_name, step->menu_name = next->menu_name;
    step->kind = next->kind, step->command = next->command, step->commands = kNoCommand;
    step->stamp = next->stamp, step->selected = next->selected, step->undone = true;
    step->canvas = doc, step->target = item, step->bounds = item->bounds;
    step->saved_offset = {item->offset_v, item->offset_h};
    // It goes in as a step already undone, ahead of the stroke, so Redo meets it first. open_step
    // is not used, as that would close the open step and could forget the Redo steps.
    insqueue(&doc->redo_queue, step);
    know_layer(step, item);
    if (copy_planes(step, item->color_plane)) return step;
    discard_step(step);
    return nullptr;
}

bool init_other_undo(canvas* doc, int16_t kind, int16_t command, bool with_digital_wet) {
    undo_stack_entry* step = open_step(doc, doc, kind, command);
    if (!step) return false;
    step->floater_mask_on = doc->floater_mask_on;
    step->floater_mask_inverted = doc->floater_mask_inverted;
    step->on_mask = layer_mask::IsLayerMaskSelected(doc->current_layer, doc);
    bool made = !undo_frame_has_ud(step) || new_undo_copy(step->color, doc, doc->color_plane);
    if (made && with_digital_wet && doc->digital_wet && doc->digital_wet_plane.valid())
        step->has_digital_wet = made = new_undo_copy(step->digital_wet, doc, doc->digital_wet_plane);
    if (!made) {
        discard_step(step);
        return false;
    }
    note_change(Change::commands);
    return true;
}

bool init_operations_undo(int16_t command) {
    canvas* doc = canvas::main_buffer;
    if (!init_other_undo(doc, kUndoOperations, command, false)) return false;
    // The current and the chosen layers have to be noted now, before the command can change them.
    open_undo_step->position = doc->current_layer;
    open_undo_step->chosen = selected_layers(doc);
    return true;
}

void begin_item_edit(int16_t command) {
    init_operations_undo(command);
    // Marked even if undo is off and no step was made. It has to follow the opening, which takes
    // down the earlier mark.
    canvas::main_buffer->dirty = true;
}

void save_for_undo_inner(canvas* doc, const Rect* rect, bool mask_only, int16_t command) {
    if (init_undo(doc, mask_only, command, nullptr)) background_undo_save(doc, rect, mask_only);
}

void save_for_undo(canvas* doc, const Rect* rect, int16_t command) { save_for_undo_inner(doc, rect, false, command); }

void save_floating_for_undo_inner(canvas* doc, cruiser* item, const Rect* rect, bool mask_only, int16_t command) {
    auto* target = dynamic_cast<layer*>(item);
    if (!target || !target->has_pixels()) return;
    if (!init_floating_undo(doc, target, mask_only, command, nullptr)) return;
    const Rect whole = target->whole();
    // Null stands for the whole layer; save_pixels_for_undo itself needs a rectangle.
    save_pixels_for_undo(doc, target, rect ? rect : &whole, mask_only);
}

void save_floating_for_undo(canvas* doc, cruiser* layer, const Rect* rect, int16_t command) {
    save_floating_for_undo_inner(doc, layer, rect, false, command);
}

void save_floating_for_undo_inner(canvas* doc, const Rect* rect, bool mask_only, int16_t command) {
    save_floating_for_undo_inner(doc, doc->current_layer, rect, mask_only, command);
}

void save_floating_for_undo(canvas* doc, const Rect* rect, int16_t command) {
    save_floating_for_undo_inner(doc, doc->current_layer, rect, false, command);
}

void save_frisket_only_undo(canvas* doc, int16_t command) {
    // A selection kept as pixels is more than its paths, so its bytes are saved as well.
    if (doc->selection_pixels)
        save_selection_undo(doc, command);
    else if (init_other_undo(doc, kUndoFriskets, command, false))
        save_frisket_undo(doc);
}

void save_selection_undo(canvas* doc, int16_t command) {
    if (!init_other_undo(doc, kUndoFriskets, command, false)) return;
    open_undo_step->mask_only = true;
    save_frisket_undo(doc);
    save_selected_bytes(doc);
}

void save_selected_bytes(canvas* doc) {
    if (!open_undo_step) return;
    auto bytes = std::make_unique<selection_bytes>();
    // The step's queue owns the record from here on. If the copy failed, the record is freed on
    // return and an error is counted.
    if (bytes->Keep(*doc))
        insqueue(open_undo_step->items.prev, bytes.release());
    else
        ++undo_errors_in_operation;
}

void save_pixels_for_undo(canvas* doc, picture* target, const Rect* rect, bool mask_only) {
    // The pixels go to the newest step, whether it is still open or not. It is marked as building
    // meanwhile, since saving tiles may call for memory.
    undo_stack_entry* step = newest_undo_step(doc);
    if (doc->undo_off || !step) return;
    const KeepUndoStep keep(step);
    Rect r = *rect;
    if (mask_only && step->mask) {
        // Layer masks have a place of their own in the document.
        if (auto* mask = dynamic_cast<layer_mask*>(step->mask)) {
            // The rectangle is in the target's coordinates and has to be moved into the mask's.
            // With the layer at 100 across and the mask at 40, 10 in the layer is 110 in the
            // document and 70 in the mask.
            const Rect place = mask->GetFullRect();
            OffsetRect(&r, target->offset_h - place.left, target->offset_v - place.top);
        }
        save_tiles(step, step->mask->pixels, step->color, r, 4 * kTileSide);
        return;
    }
    save_pixels_in_step(step, target, r);
}

void save_pixels_in_step(undo_stack_entry* step, picture* target, const Rect& rect) {
    const KeepUndoStep keep(step);
    // A rectangle past the bottom or right edge comes out empty, and save_tiles then does nothing.
    // Unclipped, the clamping there would have it save the last tiles for no reason.
    const Rect r{rect.top, rect.left, std::min(rect.bottom, target->height), std::min(rect.right, target->width)};
    save_tiles(step, target->color_plane, step->color, r, kTileSide);
    for (const auto& [copy, kept, plane] : kUndoPlanes)
        if (step->*kept) save_tiles(step, target->*plane, step->*copy, r, kTileSide);
}

void background_undo_save(canvas* doc, const Rect* rect, bool mask_only) {
    save_pixels_for_undo(doc, doc, rect, mask_only);
}

void save_frisket_undo(canvas* doc) {
    if (doc->undo_off) return;
    undo_stack_entry* step = newest_undo_step(doc);
    if (!step) {
        ++undo_errors_in_operation;
        return;
    }
    // A second call replaces the paths of the first and does not add to them.
    free_frisket_queue(&step->friskets);
    picture* source = step->layer_step ? step->target : doc;
    if (source->kind == CruiserKind::Layer || source->kind == CruiserKind::WaterColor)
        copy_frisket_queue(&step->friskets, &source->friskets);
    if (source == doc) step->selection.emplace(*doc);
}

saved_selection::saved_selection(const canvas& doc)
    : bounds(doc.selection_bounds), effect_rect(doc.effect_rect), from_paths(doc.selection_from_paths),
      pixels(doc.selection_pixels), rect(doc.rect_selection), active(doc.selection_active),
      drawing_mode(get_pencil_value()) {}

// Gives 0 when the tile was just loaded or is now held by the copy, and 1 when it could not be
// saved, which is also counted as an error.
int touch_tile(IPictureDatabase* live, int16_t column, int16_t row, bool save, IPictureDatabase* copy) {
    if (!save) {
        live->load_tile(column, row, true, false);
        return 0;
    }
    undo_stack_entry* step = newest_undo_step(canvas::main_buffer);
    if (step && !copy) copy = step->color;
    if (step && copy && copy->IsValid()) {
        const KeepUndoStep keep(step);
        live->TouchTile(copy, column, row);
        const bool inside = column < copy->GetXTiles() && row < copy->GetYTiles();
        if (inside && copy->GetTileControl(row * copy->GetXTiles() + column)->IsUndone()) return 0;
    }
    ++undo_errors_in_operation;
    return 1;
}

void add_undo_dropped(cruiser* item) {
    auto* record = new layer_move;
    record->item = item;
    // Read before remqueue cuts the links. From A, B, C, dropping B and then C notes A for both;
    // going back in reverse, C is put after A and then B after A, which gives A, B, C again.
    record->predecessor = item->prev;
    insqueue(&open_undo_step->moves, record); // the last one goes back first
    remqueue(item);
    insqueue(open_undo_step->removed.prev, item);
    item->selected = false;
}

void discard_open_step() {
    if (open_undo_step) discard_step(open_undo_step);
}

void done_with_undo() {
    const bool all_saved = std::exchange(undo_errors_in_operation, 0) == 0;
    document_hooks.after_step();
    dispose_raster_copies(canvas::main_buffer);
    undo_stack_entry* step = std::exchange(open_undo_step, nullptr);
    if (!step) return;
    const auto hand_back = [](const picture_database& copy) {
        if (copy.valid()) undo_errors_in_operation += copy->cleanup_aliased_pdb();
    };
    if (step->aliased) {
        const KeepUndoStep keep(step);
        hand_back(step->color);
        for (const auto& plane : kUndoPlanes)
            hand_back(step->*plane.copy);
    }
    // Saves that still reach the step after it is closed copy their tiles from now on.
    step->aliased = false;
    if (!drop_if_idle(step, all_saved)) note_step(*step);
}

void note_step(const undo_stack_entry& step) {
    const bool only_pixels = step.kind == kUndoPixels || step.kind == kUndoFriskets;
    note_change(only_pixels ? Change::pixels : Change::layers);
    const auto is_source = [](const cruiser* item) { return item && item->flags & kCruiserCloneReference; };
    if (is_source(step.canvas->current_layer) || (only_pixels && is_source(step.target)))
        step.canvas->InvalidateEmbeddedCloneSource(); // which is made from that layer
    const auto& thumbnails = step.canvas->thumbnails;
    if (!thumbnails || !undo_frame_has_ud(&step)) return;
    thumbnails->DirtyCombined();
    thumbnails->Dirty(static_cast<const cruiser*>(step.target));
    if (step.mask) thumbnails->Dirty(step.mask);
}

bool check_last_undo(int16_t kind, int16_t command) {
    // Closing comes first, since an idle stroke may go here, and the step beneath it is then the
    // newest.
    done_with_undo();
    const undo_stack_entry* step = newest_undo_step(canvas::main_buffer);
    return step && step->kind == kind && step->command == command;
}

cruiser* undo_outermost_enclosing_group(cruiser_group* root, cruiser* item) {
    cruiser* outermost = real_find_enclosing_group(root, item);
    // The item itself as the answer counts as having no group around it.
    return outermost != item ? outermost : nullptr;
}
