/*
 * Lends out undo steps from one array of entries that all documents share, and takes them back.
 * alloc_undo_stack_entry hands out a free entry and, when too few are left, has old commands
 * thrown away first; dispose_undo_stack_entry frees what a step owns and returns its entry to the
 * free list. Tile work can call for memory and come back in through dispose_oldest_undo, so a step
 * that is being filled or freed is marked as building and passed over. The functions at the end
 * make a step's copies of planes and fill them tile by tile.
 */
#include "Source/Document/Undo/UndoPool.h"

#include <new>

#include "RIPLib/Source/PicDB/TileManager.h"
#include "Source/Document/Changes.h"
#include "Source/Document/Masks/Channels.h"
#include "Source/Document/MosaicTiles.h"
#include "Source/Document/Outlines/PathPrimitives.h"
#include "Source/Document/Picture.h"
#include "Source/Document/Undo/UndoItems.h"
#include "Source/Document/Undo/UndoPlanes.h"

int16_t max_undo_vector = 5;
int32_t undo_errors_in_operation = 0;
undo_stack_entry* undo_plugin_limit = nullptr;
undo_stack_entry* redo_plugin_limit = nullptr;
undo_stack_entry* open_undo_step = nullptr;

// Numbers start at 1, because 0 in a step's meta_group means that it belongs to no group.
int32_t new_undo_group() {
    static int32_t groups = 0;
    return ++groups;
}

namespace {

// With one beyond the levels: a step that may be taken back yet costs none that waits for Redo.
constexpr int kEntries = kMostUndoLevels + 1;
undo_stack_entry* undo_vector = nullptr; // made on first use
queue undo_free_list;
uint32_t last_stamp = 0;
std::optional<int16_t> users_levels; // while all steps are kept

// Assigning a fresh entry also wipes the queue links and in_pool. So the entry must be off every
// queue by now, and its lists need new heads before anything can be linked into them.
void empty_entry(undo_stack_entry& entry) {
    entry = undo_stack_entry();
    for (queue* list : {&entry.friskets, &entry.removed, &entry.moves, &entry.items, &entry.shape_data,
                        &entry.shape_attributes, &entry.mosaic_tiles, &entry.mosaic_attributes})
        initqueue(list);
}

void put_into_service(undo_stack_entry& entry) {
    empty_entry(entry);
    entry.in_pool = true;
    insqueue(undo_free_list.prev, &entry);
}

// Steps may name layers that other steps own, so they go from the far ends of their queues: a document's oldest step
// to undo, or its last one to redo.
undo_stack_entry* oldest_step() {
    undo_stack_entry* oldest = nullptr;
    for (int i = 0; undo_vector && i < kEntries; ++i) {
        undo_stack_entry& entry = undo_vector[i];
        if (entry.in_pool && entry.canvas && !entry.building && &entry != open_undo_step &&
            (!oldest || entry.stamp < oldest->stamp))
            oldest = &entry;
    }
    if (!oldest) return nullptr;
    queue& redo_queue = oldest->canvas->redo_queue;
    // While Redo may survive the open stroke, the step furthest from being redone goes before any
    // of that document that can be undone.
    if (redo_stays(oldest->canvas) && !emptyqueue(&redo_queue)) return static_cast<undo_stack_entry*>(redo_queue.prev);
    for (queue* q = redo_queue.next; q != &redo_queue; q = q->next)
        if (q == oldest) return static_cast<undo_stack_entry*>(redo_queue.prev);
    // Before it may stand one of the same command that is not of the pool, see step_before_redo.
    while (oldest->meta_group && oldest->next != &oldest->canvas->undo_queue) {
        auto* before = static_cast<undo_stack_entry*>(oldest->next);
        if (before->meta_group != oldest->meta_group) break;
        oldest = before;
    }
    return oldest;
}

// With the other steps of its command.
bool drop_oldest_step() {
    undo_stack_entry* step = oldest_step();
    if (!step || step->building) return false;
    const canvas* doc = step->canvas;
    const int32_t group = step->meta_group;
    while (true) {
        // Read before the step goes, as disposal wipes or deletes it. From the far end, prev leads
        // to newer undo steps, or to those that are redone sooner.
        queue* neighbour = step->prev;
        if (step->next == &step->canvas->undo_queue) step->canvas->dirty.OldestStepGoes(step->stamp);
        remqueue(step);
        dispose_undo_stack_entry(step);
        if (!group || neighbour == &doc->undo_queue || neighbour == &doc->redo_queue) return true;
        step = static_cast<undo_stack_entry*>(neighbour);
        if (step->meta_group != group || step->building || step == open_undo_step) return true;
    }
}

undo_stack_entry* take_entry(bool also_last = false) {
    init_undo_vector();
    // With 5 levels and 5 steps kept, one of 6 entries is free. Normally the oldest command goes,
    // which leaves a spare again; with also_last the spare itself is handed out, and there are six
    // steps for a while. Null when no step may be thrown away.
    while (countqueue(&undo_free_list) <= (also_last ? 0 : 1))
        if (!drop_oldest_step()) return nullptr;
    auto* entry = static_cast<undo_stack_entry*>(undo_free_list.next);
    remqueue(entry);
    return entry;
}

} // namespace

planes_size::planes_size(const picture& p)
    : height(p.height), width(p.width), origin_h(p.origin_h), origin_v(p.origin_v) {}
bool planes_size::is_as_large_as(const picture& p) const { return height == p.height && width == p.width; }
void planes_size::exchange(picture& p) {
    std::swap(height, p.height);
    std::swap(width, p.width);
    std::swap(origin_h, p.origin_h);
    std::swap(origin_v, p.origin_v);
}

undo_stack_entry* newest_undo_step(const canvas* doc) {
    return doc && !emptyqueue(&doc->undo_queue) ? static_cast<undo_stack_entry*>(doc->undo_queue.next) : nullptr;
}

uint32_t newest_undo_stamp(const canvas* doc) {
    const undo_stack_entry* step = newest_undo_step(doc);
    return step ? step->stamp : 0;
}

void init_undo_vector() {
    if (undo_vector) return;
    undo_vector = new undo_stack_entry[kEntries];
    initqueue(&undo_free_list);
    for (int i = 0; i <= max_undo_vector; ++i)
        put_into_service(undo_vector[i]);
}

undo_stack_entry* new_step_beside_pool() {
    auto* entry = new (std::nothrow) undo_stack_entry;
    if (entry) empty_entry(*entry);
    return entry;
}

undo_stack_entry* alloc_undo_stack_entry(const canvas* doc) {
    const undo_stack_entry* last = newest_undo_step(doc);
    undo_stack_entry* entry = nullptr;
    // Later steps of the same command come from the heap, so a command of ten steps still takes
    // one pool entry. Its first step finds no predecessor in the group and takes the other branch.
    if (last && last->meta_group && last->meta_group == doc->meta_undo_group) {
        entry = new_step_beside_pool();
    } else {
        entry = take_entry(!emptyqueue(&doc->redo_queue));
    }
    if (entry) {
        entry->stamp = ++last_stamp;
        entry->selected = doc->selection_active;
    }
    return entry;
}

void dispose_undo_stack_entry(undo_stack_entry* entry) {
    // These would otherwise outlast the step, and with a pooled entry point at whatever step uses
    // it next.
    if (undo_plugin_limit == entry) undo_plugin_limit = nullptr;
    if (redo_plugin_limit == entry) redo_plugin_limit = nullptr;
    if (open_undo_step == entry) open_undo_step = nullptr;

    // Freeing a layer may ask for tiles, and so for memory.
    entry->building = true;
    // The kind tells whether the item is the step's own or still belongs to the document, which
    // must keep it.
    if (undo_frame_has_allocated_saved_picture(entry)) dispose_cruiser(static_cast<cruiser*>(entry->item));
    if (undo_frame_has_allocated_saved_user_mask(entry) && entry->saved_mask) dispose_user_mask(entry->saved_mask);
    free_frisket_queue(&entry->friskets);
    free_records<layer_move>(entry->moves);
    free_records<cruiser>(entry->removed, dispose_cruiser);
    free_records<mosaic_record>(entry->mosaic_tiles);
    free_records<queue>(entry->mosaic_attributes, free_mosaic_attributes);
    free_undo_items(entry);
    if (entry->in_pool)
        put_into_service(*entry); // which lets go of the copies
    else
        delete entry;
    note_change(Change::commands);
}

void dispose_redo_stack_entry(undo_stack_entry* entry) { dispose_undo_stack_entry(entry); }

bool dispose_oldest_undo() { return drop_oldest_step(); }

int16_t undo_levels() { return users_levels.value_or(max_undo_vector); }

void redo_max_undo_vector(int16_t levels) {
    if (levels < 1 || levels > kMostUndoLevels) return;
    // While all steps are kept, the wish is merely noted; keep_all_undo_steps puts it into effect
    // at the end.
    if (users_levels) users_levels = levels;
    if (users_levels || levels == max_undo_vector) return;
    init_undo_vector();
    for (int i = 0; i < kEntries && max_undo_vector < levels; ++i) {
        if (undo_vector[i].in_pool) continue;
        put_into_service(undo_vector[i]);
        ++max_undo_vector;
    }
    while (max_undo_vector > levels) {
        // Taken off the free list and not put back, the entry is out of service. Going from 5
        // levels to 3 retires two entries. If nothing more can be dropped, it stops early and
        // max_undo_vector tells how far it came.
        undo_stack_entry* entry = take_entry();
        if (!entry) return;
        empty_entry(*entry);
        --max_undo_vector;
    }
}

void keep_all_undo_steps(bool on) {
    const int16_t levels = undo_levels();
    // Cleared first, or redo_max_undo_vector would just note the number. If the user goes from 5
    // levels to 8 while a script plays, 32 stay in force, and turning this off brings 8.
    users_levels.reset();
    redo_max_undo_vector(on ? kMostUndoLevels : levels);
    if (on) users_levels = levels;
}

bool undo_frame_has_ud(const undo_stack_entry* entry) {
    switch (entry->kind) {
    case kUndoPixels:
    case kUndoFloated:
    case kUndoDropped:
    case kUndoDropsRedone:
    case kUndoLayersDropped:
    case kUndoMosaicStarted:
        return true;
    default:
        return false;
    }
}

// A dissolved group is out of the document too.
bool undo_frame_has_allocated_saved_picture(const undo_stack_entry* entry) {
    // Ownership goes with the kind: when undo turns kUndoLayerInserted into kUndoLayerRemoved, the
    // layer has left the document and the step must free it.
    return entry->kind == kUndoLayerRemoved || entry->kind == kUndoDropped || entry->kind == kUndoLayerReplaced ||
           entry->kind == kUndoUngrouped;
}

bool undo_frame_has_allocated_saved_user_mask(const undo_stack_entry* entry) {
    return entry->kind == kUndoChannelRemoved;
}

bool new_undo_copy(picture_database& copy, canvas* doc, const picture_database& live) {
    if (!live.valid()) return false;
    picture_database model = live;
    // The size is given in whole tiles, so that the copy has the same tile rows and columns as the
    // live plane, which undo_save_tile_loop insists on.
    picture_database::new_database(copy, doc, live->GetXTiles() * kTileSide, live->GetYTiles() * kTileSide, model);
    return copy.valid();
}

bool undo_save_tile_loop(undo_stack_entry* entry, IPictureDatabase* live, IPictureDatabase* copy, int16_t first_row,
                         int16_t first_column, int16_t last_row, int16_t last_column) {
    if (copy->GetXTiles() != live->GetXTiles() || copy->GetYTiles() != live->GetYTiles()) return false;
    const auto saved = [&](int row, int column) {
        return copy->GetTileControl(row * copy->GetXTiles() + column)->IsUndone();
    };
    bool untouched = true;
    for (int r = first_row; r <= last_row; ++r)
        for (int c = first_column; c <= last_column; ++c)
            untouched = untouched && !saved(r, c);
    if (untouched && live->alias_db(entry->aliased, copy, first_row, first_column, last_row, last_column)) return true;

    // What has been saved must stay as it is, and a tile that cannot be handed over may still be copied.
    bool all = true;
    for (int r = first_row; r <= last_row; ++r)
        for (int c = first_column; c <= last_column; ++c) {
            // The order matters: a saved tile is left alone, since the live one may have been
            // painted on by now. Then handing over is tried, and copying last.
            if (saved(r, c) || (entry->aliased && live->alias_db(true, copy, r, c, r, c))) continue;
            // The tile is copied before `all` is looked at, so one failure doesn't keep the tiles
            // after it from being saved.
            all = live->alias_db(false, copy, r, c, r, c) && all;
        }
    return all;
}
