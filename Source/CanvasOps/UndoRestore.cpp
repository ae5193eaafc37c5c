/*
 * Restores a single step of undo by exchanging what the step holds with what the document has, so
 * that the same code serves undo and redo. undo_redo_inner finds the row of the step's kind in
 * kKinds, exchanges kept pixels first, then runs the row's function, and near the end gives the
 * step its next kind and flips undone. What a function leaves in the step, such as position, item
 * or the moves, is what the opposite run starts from. Steps have to be restored in the order of
 * the history, since places in lists are kept as pointers to neighbours.
 */
#include "Source/CanvasOps/UndoRestore.h"

#include "Platform/Drawing/Regions.h"
#include "RIPLib/Source/PicDB/TileManager.h"
#include "RIPLib/Source/PicDB/TopBytes.h"
#include "RIPLib/Source/Raster/PictureView.h"
#include "Source/CanvasOps/GeometryUndo.h"
#include "Source/CanvasOps/Layers/LayerAttributes.h"
#include "Source/CanvasOps/Layers/LayerCommands.h"
#include "Source/CanvasOps/Layers/LayerWalk.h"
#include "Source/CanvasOps/UndoCommands.h"
#include "Source/Core/ScopedValue.h"
#include "Source/Dialogs/Cursors.h"
#include "Source/Distortion/Mosaic.h"
#include "Source/Document/Compositing/LayerStack.h"
#include "Source/Document/Cruiser.h"
#include "Source/Document/DigitalWet.h"
#include "Source/Document/LayerTree.h"
#include "Source/Document/Masks/Channels.h"
#include "Source/Document/Masks/LayerMasks.h"
#include "Source/Document/Outlines/Shape.h"
#include "Source/Document/Picture.h"
#include "Source/Document/PictureCreation.h"
#include "Source/Document/Undo/UndoItems.h"
#include "Source/Document/Undo/UndoPlanes.h"
#include "Source/Document/Undo/UndoPool.h"
#include "Source/Document/Undo/UndoStep.h"
#include "Source/DocumentView/EditArea.h"
#include "Source/DocumentView/Redraw.h"
#include "Source/DocumentView/Tools/StraightLines.h"
#include "Source/Scripting/Vocabulary.h"
#include "Source/Selections/FloatAndDrop.h"
#include "Source/Selections/FloaterPicking.h"
#include "Source/Selections/Marquee.h"
#include "Source/Selections/Paths/DrawingMode.h"
#include "Source/Selections/Paths/PathPicking.h"
#include "Source/Selections/Paths/PathRendering.h"
#include "Source/Selections/SelectionCommands.h"
#include "Source/WetMedia/LiquidInkLayer.h"
#include "Source/WetMedia/WatercolourLayer.h"

#include <algorithm>
#include <utility>

namespace {

using step = undo_stack_entry;

// Inside out, with top greater than bottom, by which exchange_saved_tiles can tell that no tile
// was exchanged.
constexpr Rect kNoTiles{32767, 32767, -32767, -32767};

// --- The layer tree

cruiser* item_at(queue* place) { return static_cast<cruiser*>(place); }

bool is_in_document(canvas* doc, cruiser* item) { return item && real_find_enclosing_group(doc, item); }

void recompute_group(cruiser* group) {
    if (group && group->kind == CruiserKind::Group) compute_group_rect(static_cast<cruiser_group*>(group));
}

void recompute_outermost_group(canvas* doc, cruiser* item) {
    if (item) recompute_group(undo_outermost_enclosing_group(doc, item));
}

// Puts an item after a place and returns where it was.
queue* relink(cruiser* item, queue* place) {
    // The old predecessor has to be read before remqueue and insqueue set new links. Kept in the
    // step, it is the place for the way back: with A B C, putting C after A gives A C B and
    // returns B, and putting C after B then gives A B C again and returns A.
    queue* before = item->prev;
    remqueue(item);
    insqueue(place, item);
    return before;
}

void deselect(canvas* doc) {
    deselect_floater(doc, false);
    deselect_all_floaters(doc);
}

// One shape of a group, or several layers: the next command shall change these again, and nothing beside them.
void choose(canvas* doc, cruiser* current, const std::vector<const cruiser*>& chosen) {
    deselect_all_floaters(doc); // points stay as they were
    set_floating_picture(doc, current);
    if (!current) return;
    for (cruiser* item : with_members(doc)) {
        if (std::ranges::find(chosen, item) == chosen.end() || item->selected) continue;
        item->selected = true;
        inval_layer_choice(doc, item);
    }
}

// Before the call position is the layer itself; afterwards item holds the layer and position its
// predecessor, as put_layer_back needs them. With A B and the step for B, position goes from B to
// A and item becomes B; put_layer_back sets position to B again and item to null.
void take_layer_out(step& entry) {
    // undone is flipped after the restoring functions have run, so !undone is true here while the
    // step is being undone and false while it is redone.
    replay_undo_items(&entry, !entry.undone);
    canvas* doc = entry.canvas;
    cruiser* item = item_at(entry.position);
    cruiser* group = undo_outermost_enclosing_group(doc, item);
    entry.floater_mask_on = doc->floater_mask_on;
    entry.floater_mask_inverted = doc->floater_mask_inverted;
    entry.item = item;
    entry.position = item->prev;
    remqueue(item);
    recompute_group(group);
    // Looked up after the removal, so that the layer taken out cannot be picked. The first layer
    // in this list that had been chosen becomes current; if there is none, the enclosing group is
    // handed to choose, which takes null as no current layer.
    const std::vector<cruiser*> all = with_members(doc);
    const auto before = std::ranges::find_first_of(all, entry.chosen);
    choose(doc, before == all.end() ? group : *before, entry.chosen);
    redo_floating_picture();
}

void put_layer_back(step& entry) {
    replay_undo_items(&entry, !entry.undone);
    canvas* doc = entry.canvas;
    choose(doc, entry.item, {});
    doc->floater_mask_on = entry.floater_mask_on;
    doc->floater_mask_inverted = entry.floater_mask_inverted;
    insqueue(entry.position, entry.item);
    entry.position = std::exchange(entry.item, nullptr);
    recompute_outermost_group(doc, doc->current_layer);
    redo_floating_picture();
}

void reorder_layer(step& entry) {
    // The move may take the item out of this group, so the group is looked up before; the last
    // recomputing covers the group it has come to.
    cruiser* group = undo_outermost_enclosing_group(entry.canvas, entry.item);
    entry.position = relink(entry.item, entry.position);
    recompute_group(group);
    recompute_outermost_group(entry.canvas, entry.item);
    redo_floating_picture();
}

void replace_layer(step& entry) {
    canvas* doc = entry.canvas;
    cruiser* shown = item_at(entry.position);
    cruiser* group = undo_outermost_enclosing_group(doc, shown);
    // Inserting the held layer behind the shown one before that is unlinked keeps the place
    // without a note of the predecessor. Afterwards the step holds the layer that was shown.
    insqueue(shown, entry.item);
    remqueue(shown);
    recompute_group(group);
    if (doc->current_layer == shown) set_floating_picture(doc, entry.item);
    entry.position = std::exchange(entry.item, shown);
    redo_floating_picture();
}

// The direction matters because a recorded predecessor may itself be one of the moved layers. If
// m2 stood after m1, going backwards takes m2 out first and notes m1; going forwards then puts m1
// back before m2 needs it. The function must leave the move itself linked, as its next or prev is
// read afterwards.
template <typename Function>
void for_moves(step& entry, bool forwards, Function function) {
    queue& moves = entry.moves;
    for (queue* q = forwards ? moves.next : moves.prev; q != &moves; q = forwards ? q->next : q->prev)
        function(*static_cast<layer_move*>(q));
}

void put_dropped_layers_back(step& entry) {
    replay_undo_items(&entry, !entry.undone);
    canvas* doc = entry.canvas;
    deselect(doc);
    for_moves(entry, true, [](layer_move& move) {
        relink(move.item, std::exchange(move.predecessor, nullptr));
        move.item->selected = false;
    });
    recompute_group_rects(doc);
    cruiser* current = item_at(entry.position);
    choose(doc, current, entry.chosen);
    if (auto* pixels = dynamic_cast<layer*>(current); pixels && pixels->floating) {
        doc->floater_mask_on = pixels->mask_on;
        doc->floater_mask_inverted = pixels->mask_inverted;
    }
    redo_floating_picture();
}

void drop_layers_again(step& entry) {
    replay_undo_items(&entry, !entry.undone);
    deselect(entry.canvas);
    for_moves(entry, false, [&](layer_move& move) { move.predecessor = relink(move.item, entry.removed.prev); });
    recompute_group_rects(entry.canvas);
    if (entry.layer_step) choose(entry.canvas, entry.target, entry.chosen);
    if (entry.canvas->selection_pixels) retrace_marquee(entry.canvas); // what is dropped may be the selection
    redo_floating_picture();
}

void group_again(step& entry) {
    deselect(entry.canvas);
    for_moves(entry, false, [](layer_move& move) {
        move.predecessor = relink(move.item, move.predecessor);
        move.item->selected = false;
    });
    // The group goes in after its members have moved, and ungroup_again takes it out before they
    // move: the same steps in opposite order, so that a noted neighbour is in place when it is
    // used. item goes on naming the group in both states.
    insqueue(entry.position, entry.item);
    recompute_group(entry.item);
    set_floating_picture(entry.canvas, entry.item);
    redo_floating_picture();
}

void ungroup_again(step& entry) {
    deselect(entry.canvas);
    entry.position = entry.item->prev;
    remqueue(entry.item);
    for_moves(entry, true, [](layer_move& move) {
        move.predecessor = relink(move.item, move.predecessor);
        move.item->selected = true;
    });
    redo_floating_picture();
}

// --- Masks and channels

void take_channel_out(step& entry) {
    // As with layers, mask_position is the channel itself while the document has it and its
    // predecessor while the step holds it; the cast is valid in the first case alone.
    entry.saved_mask = static_cast<user_mask*>(entry.mask_position);
    entry.mask_position = entry.saved_mask->prev;
    remqueue(entry.saved_mask);
}

void put_channel_back(step& entry) {
    insqueue(entry.mask_position, entry.saved_mask);
    entry.mask_position = std::exchange(entry.saved_mask, nullptr);
}

// --- Sequences of small records

void replay_records(step& entry) {
    replay_shape_data(&entry, !entry.undone);
    replay_undo_items(&entry, !entry.undone);
}

void replay_operations(step& entry) {
    canvas* doc = entry.canvas;
    cruiser* before = item_at(entry.position);
    // Asked before the replay, which may bring this layer back into the document.
    const bool was_away = before && !is_in_document(doc, before);
    const std::vector<const cruiser*> chosen = std::exchange(entry.chosen, selected_layers(doc));
    replay_records(entry);

    // A layer that replaced another may have taken its mask along.
    cruiser* now = doc->current_layer;
    entry.position = now;
    if (before && now && before != now && entry.command != token_scale_selection) {
        const bool replaced = was_away && !is_in_document(doc, now);
        // While undoing, the mask goes over if one layer came back, the other left, and the one
        // that left has a mask where the other has none; mask_moved remembers it. While redoing,
        // that note alone decides, so that a mask which did not move then does not move now.
        if (entry.undone ? entry.mask_moved : replaced && now->layer_mask && !before->layer_mask) {
            std::swap(before->layer_mask, now->layer_mask);
            entry.mask_moved = !entry.undone;
        }
    }
    choose(doc, before, chosen);
    recompute_group_rects(doc);
    undo_friskets(&entry, entry.mask_only);
    if (!items_show_themselves(entry) || frisket_hotspots_shown) return;
    inval_layer_choice(doc, before);
    undo_redraw = {};
}

void restore_attributes(step& entry) {
    replay_shape_attributes(&entry, !entry.undone);
    replay_undo_items(&entry, !entry.undone);
    if (items_show_themselves(entry)) undo_redraw = {};
}

// --- Whole pictures

void restore_geometry(step& entry) {
    replay_records(entry);
    if (!entry.chosen.empty()) choose(entry.canvas, item_at(entry.position), entry.chosen);
    show_geometry(*entry.canvas);
    show_drawing_mode(); // of a selection that is in force again
}

// --- Pixels

bool same_tiles(const picture_database& a, const picture_database& b) {
    return a->GetXTiles() == b->GetXTiles() && a->GetYTiles() == b->GetYTiles();
}

void exchange_tiles(picture_database& live, picture_database& copy, bool packed) {
    // Nothing happens when a plane is missing or the grids differ, so the grids have to be matched
    // before the call.
    if (live.valid() && copy.valid() && same_tiles(live, copy)) live->SwapTileArrays(copy, packed, undo_redraw);
}

bool is_complete(const picture_database& copy) {
    for (int i = 0; i < copy->GetXTiles() * copy->GetYTiles(); ++i)
        if (!copy->GetTileControl(i)->IsUndone()) return false;
    return true;
}

} // namespace

// Both sides get the tiles they lack. If the layer grew by one column on the left, from 4 to 5, dh
// is -kTileSide, before is -1 and after is 4 - 5 + 1 = 0: the copy gets one column on the left and
// the layer none.
void match_tiles(undo_stack_entry& entry, layer& item) {
    const int dh = item.offset_h - entry.saved_offset.h, dv = item.offset_v - entry.saved_offset.v;
    if (same_tiles(item.color_plane, entry.color) && !dh && !dv) return;
    if (dh % kTileSide || dv % kTileSide) return;
    const int above = dv / kTileSide, before = dh / kTileSide;
    const int below = entry.color->GetYTiles() - item.color_plane->GetYTiles() - above;
    const int after = entry.color->GetXTiles() - item.color_plane->GetXTiles() - before;

    const auto more = [](int tiles) { return std::max(tiles, 0); };
    const auto widen = [&](picture_database& copy) {
        if (copy.valid()) copy->resize_database(more(-above), more(-before), more(-below), more(-after));
    };
    widen(entry.color);
    for (const auto& plane : kUndoPlanes)
        widen(entry.*plane.copy);
    add_layer_tiles(&item, more(above), more(before), more(below), more(after));
    // Read after add_layer_tiles, as a layer that gets tiles above or before begins elsewhere.
    entry.saved_offset = {item.offset_v, item.offset_h};
    entry.saved_size = planes_size(item);
}

namespace {

void show_layer_mask_change(canvas* doc, const layer_mask* mask) {
    CruiserIterator items(&doc->children, true, true);
    while (cruiser* item = items.next_item())
        if (item->layer_mask == mask) item->SetCacheDirty(true);
}

// A command that changes a mask everywhere has kept all tiles; what the mask has got since has to follow, too.
void exchange_outside(layer_mask& mask, picture_database& copy) {
    const uint32_t before = copy->GetConstValue(), now = mask.pixels->GetConstValue();
    if (before == now) return;
    for (int i = 0; i < copy->GetXTiles() * copy->GetYTiles(); ++i)
        copy->GetTileControl(i)->SetUndone();
    copy->SetConstValue(now);
    mask.pixels->SetConstValue(before);
}

void exchange_saved_tiles(step& entry) {
    picture& target = *entry.target;
    undo_redraw = kNoTiles;
    Point place{target.offset_v, target.offset_h};
    if (entry.mask_only && entry.mask) {
        if (auto* mask = dynamic_cast<layer_mask*>(entry.mask)) {
            match_layer_mask_tiles(entry.color, entry.saved_offset, *mask);
            exchange_outside(*mask, entry.color);
            entry.saved_offset = place = {mask->GetFullRect().top, mask->GetFullRect().left};
            show_layer_mask_change(entry.canvas, mask);
        }
        exchange_tiles(entry.mask->pixels, entry.color, true);
    } else {
        exchange_tiles(target.color_plane, entry.color, false);
        for (const auto& [copy, kept, plane] : kUndoPlanes)
            if (entry.*kept) exchange_tiles(target.*plane, entry.*copy, false);
    }
    // The area is in the picture's own coordinates until here. For a layer at h 30 and v 50, a
    // rectangle from left 0 and top 0 starts at left 30 and top 50 in the document.
    if (undo_redraw.top > undo_redraw.bottom)
        undo_redraw = {};
    else
        OffsetRect(&undo_redraw, place.h, place.v);
}

// Swaps the databases themselves instead of single tiles, for a layer whose size no longer fits
// the copy. Their picture is set anew, since the database that was the step's now belongs to the
// layer and the other way round, and the sizes go along.
void exchange_whole_layer(step& entry, layer& item) {
    const auto mark_tiles = [](picture_database& db, void (ITileControl::*mark)()) {
        for (int i = 0; db.valid() && i < db->GetXTiles() * db->GetYTiles(); ++i)
            (db->GetTileControl(i)->*mark)();
    };
    const auto exchange_databases = [&](picture_database& live, picture_database& copy) {
        std::swap(live, copy);
        mark_tiles(live, &ITileControl::ClearUndone);
        mark_tiles(copy, &ITileControl::SetUndone); // complete, so that it comes back as a whole
        database_new_picture(live, &item);
        database_new_picture(copy, entry.canvas);
    };
    exchange_databases(item.color_plane, entry.color);
    for (const auto& [copy, kept, plane] : kUndoPlanes)
        if (entry.*kept) exchange_databases(item.*plane, entry.*copy);
    entry.saved_size.exchange(item);
}

void restore_pixels(step& entry) {
    canvas* doc = entry.canvas;
    if (!entry.layer_step) {
        std::swap_ranges(entry.rubber_end, entry.rubber_end + 2, rubberlast);
        // The tiles bring the selection of their time along, which may have been removed, or come back, since.
        const Rect exchanged = entry.color->GetUndoneRect();
        picture_database selection;
        // The top bytes of the colour plane carry the selection. The present ones are copied aside
        // before the exchange; if the step has a mask or the copy cannot be made, stays is false
        // and the bytes remain as the tiles bring them.
        const bool stays = !entry.mask && new_mask_database(selection, nullptr, doc->height, doc->width, kUnselected) &&
                           KeepTopBytes(*doc->color_plane, exchanged, *selection);
        exchange_saved_tiles(entry);
        if (entry.selection && entry.kind == kUndoPixels)
            undo_friskets(&entry, true);
        else if (stays)
            RestoreTopBytes(*doc->color_plane, exchanged, *selection);
        return;
    }

    if (entry.stroke_step) std::swap_ranges(entry.rubber_end, entry.rubber_end + 2, rubberlast);
    if (entry.mask_only && entry.mask) return exchange_saved_tiles(entry); // the layer may have grown since
    auto& item = *static_cast<layer*>(entry.target);
    match_tiles(entry, item);
    // A whole exchange needs a complete copy, or the pixels of the tiles that were not kept would
    // be lost to the layer.
    if (!entry.saved_size.is_as_large_as(item) && is_complete(entry.color))
        exchange_whole_layer(entry, item);
    else
        exchange_saved_tiles(entry);
    item.SetCacheDirty(true);
    // Exchanged after the tiles, because exchange_saved_tiles places the redraw area by the offset
    // the layer had until now.
    std::swap(entry.saved_offset.h, item.offset_h);
    std::swap(entry.saved_offset.v, item.offset_v);
    std::swap(entry.bounds, item.bounds);
    if (shows_clear_pixels(item) && entry.bounds != item.bounds)
        for (const Rect& each : {entry.bounds, item.bounds})
            UnionRect(&undo_redraw, &each, &undo_redraw);
    recompute_outermost_group(doc, &item);
}

void restore_flipped_layer(step& entry) {
    if (!emptyqueue(&entry.items)) replay_records(entry);
}

void restore_selection(step& entry) {
    replay_undo_items(&entry, !entry.undone);
    undo_friskets(&entry, entry.mask_only);
    if (!frisket_hotspots_shown) undo_redraw = {}; // the marquee sees to itself
}

// --- The kinds

// Steps with a copy of the colour plane exchange their pixels first. Kinds without a function restore pixels only.
struct kind_entry {
    undo_kind kind;
    undo_kind becomes;
    void (*restore)(step&);
};
// Rows point at each other: a step of kUndoLayerInserted runs take_layer_out and becomes
// kUndoLayerRemoved, whose row runs put_layer_back and turns it back. A function in a row that
// names its own kind has to be its own reverse.
constexpr kind_entry kKinds[] = {
    {kUndoPixels, kUndoPixels, restore_flipped_layer},
    {kUndoFriskets, kUndoFriskets, restore_selection},
    {kUndoLayerInserted, kUndoLayerRemoved, take_layer_out},
    {kUndoLayerRemoved, kUndoLayerInserted, put_layer_back},
    {kUndoLayerReordered, kUndoLayerReordered, reorder_layer},
    {kUndoFloated, kUndoDropped, take_layer_out},
    {kUndoDropped, kUndoFloated, put_layer_back},
    {kUndoLayerReplaced, kUndoLayerReplaced, replace_layer},
    {kUndoDropsRedone, kUndoLayersDropped, drop_layers_again},
    {kUndoLayersDropped, kUndoDropsRedone, put_dropped_layers_back},
    {kUndoUngrouped, kUndoGrouped, group_again},
    {kUndoGrouped, kUndoUngrouped, ungroup_again},
    {kUndoReshaped, kUndoReshaped, restore_geometry},
    {kUndoTilesLaid, kUndoTilesErased, restore_mosaic},
    {kUndoTilesErased, kUndoTilesLaid, restore_mosaic},
    {kUndoTilesColored, kUndoTilesColored, restore_mosaic},
    {kUndoMosaicStarted, kUndoMosaicStarted, nullptr},
    {kUndoGrout, kUndoGrout, restore_mosaic},
    {kUndoOperations, kUndoOperationsUndone, replay_operations},
    {kUndoOperationsUndone, kUndoOperations, replay_operations},
    {kUndoRecords, kUndoRecords, restore_attributes},
    {kUndoChannelAdded, kUndoChannelRemoved, take_channel_out},
    {kUndoChannelRemoved, kUndoChannelAdded, put_channel_back},
};

bool restoring = false;

} // namespace

bool restores_a_step() { return restoring; }

void choose_layers_from_before(const undo_stack_entry& step) {
    cruiser* current = item_at(step.position);
    // A current layer that is gone becomes null, and choose then clears the choice and selects
    // nothing.
    choose(step.canvas, is_in_document(step.canvas, current) ? current : nullptr, step.chosen);
}

void undo_redo_inner(undo_stack_entry* entry) {
    const auto* kind = std::ranges::find(kKinds, entry->kind, &kind_entry::kind);
    if (kind == std::end(kKinds)) return;
    const KeepUndoStep keep(entry);
    const WaitCursor wait;
    const ScopedValue now_restoring(restoring, true);
    const auto deselected = entry->deselected;
    // Replayed first when undoing and last when redoing, so it counts as the later part of the
    // step.
    if (deselected && !entry->undone) deselected->replay(*entry, true);
    auto* water = entry->kind == kUndoPixels ? dynamic_cast<water_color_layer*>(entry->target) : nullptr;
    // The present ways of the water are kept in the step before the pixels change; FindWater gets
    // the earlier ones once the pixels are back.
    const auto water_ways =
        water ? std::exchange(entry->water_ways, std::make_shared<WaterWays>(water->Ways())) : nullptr;
    if (undo_frame_has_ud(entry)) restore_pixels(*entry);
    if (kind->restore) kind->restore(*entry);
    if (DigitalWet* wet = entry->has_digital_wet ? entry->target->digital_wet : nullptr)
        wet->SetWetRect(entry->target); // there may be wet paint again, or none
    if (water) water->FindWater(*water_ways);
    if (entry->target && entry->target->kind == CruiserKind::LiquidInk)
        static_cast<liquid_ink_layer*>(entry->target)->m2d_draw_R(nullptr); // the light may have changed since
    else if (!undo_frame_has_ud(entry))
        recompute_all_liquid_ink_layers(); // of those that come back, too
    if (deselected && entry->undone) deselected->replay(*entry, false);
    // Changed this late because restore_pixels and the functions of the kinds read kind and undone
    // as they were.
    entry->kind = kind->becomes;
    entry->undone = !entry->undone;
    // Layers that the step holds now may be freed with it.
    canvas* doc = entry->canvas;
    if (doc->current_layer && !is_in_document(doc, doc->current_layer)) set_floating_picture(doc, nullptr);
}

void undo_friskets(undo_stack_entry* entry, bool keep_pixels) {
    if (!entry->selection) return;
    canvas* doc = entry->canvas;
    const saved_selection old = std::exchange(*entry->selection, saved_selection(*doc));
    UmbrEditArea* area = doc->GetEditArea();
    if (area) set_marquee_state(*area, false);
    exchange_lists(entry->friskets, doc->friskets);
    // Steps without pixels leave the bytes of a pixel selection alone, unless there are paths to make them anew.
    if (keep_pixels || (old.pixels && emptyqueue(&doc->friskets))) {
        doc->selection_bounds = old.bounds;
        doc->selection_pixels = old.pixels;
        doc->selection_from_paths = old.from_paths;
        retrace_marquee(doc);
    } else {
        clear_friskets(doc, &doc->selection_bounds);
        render_frisket_queue(doc, &doc->friskets, &doc->selection_bounds);
    }
    doc->rect_selection = old.rect;
    doc->effect_rect = old.effect_rect;
    doc->selection_active = old.active;
    external_set_pencil(old.drawing_mode);
    if (area) set_marquee_state(*area, old.active);
}
