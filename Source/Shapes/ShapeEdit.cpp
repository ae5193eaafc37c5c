/*
 * Holds the common parts of editing shapes: opening undo steps, deciding which shapes an operation
 * reaches, following the pointer during a drag, and bringing bounds, caches and screen up to date
 * afterwards. Nearly everything works on canvas::main_buffer, the present document. An edit
 * normally opens its step first, saves what it will change, changes it, and ends in path_changed
 * or inval_shape_with_wings. Inner paths of a compound shape are led back to their outer shape by
 * owner_of, since bounds and redrawing belong to that one.
 */
#include "Source/Shapes/ShapeEdit.h"

#include "Platform/Basics/Time.h"
#include "Platform/Events/ClickMemory.h"
#include "Source/CanvasOps/Layers/LayerWalk.h"
#include "Source/Core/Utilities.h"
#include "Source/Document/Changes.h"
#include "Source/Document/LayerTree.h"
#include "Source/Document/Masks/Channels.h"
#include "Source/Document/Outlines/ShapeGeometry.h"
#include "Source/Document/Thumbnails.h"
#include "Source/Document/Undo/UndoItems.h"
#include "Source/Document/Undo/UndoPool.h"
#include "Source/Document/Undo/UndoStep.h"
#include "Source/DocumentView/EditArea.h"
#include "Source/DocumentView/Overlays/GridOverlay.h"
#include "Source/DocumentView/Overlays/Guides.h"
#include "Source/DocumentView/Redraw.h"
#include "Source/Palettes/InfoPalette.h"
#include "Source/Palettes/UpdateCategories.h"
#include "Source/Scripting/Recording.h"
#include "Source/Scripting/Vocabulary.h"
#include "Source/Selections/FloatAndDrop.h"
#include "Source/Selections/SelectionCommands.h"
#include "Source/Selections/SelectionState.h"
#include "Source/Shapes/PointSelection.h"
#include "Source/Shapes/ShapePanel.h"

void begin_attribute_edit() {
    canvas* doc = canvas::main_buffer;
    if (init_other_undo(doc, kUndoRecords, token_set_shape_attributes, false))
        open_undo_step->position = doc->current_layer;
    doc->dirty = true;
}

void deselect_pixels_in_edit(canvas* doc) {
    if (!is_selection(doc, nullptr)) return;
    // Recording rests until this function returns, so dropping the selection doesn't enter a
    // script as a command of its own. The mask is saved for undo before it is cleared.
    const RecordingPause pause;
    save_frisket_undo(doc);
    do_selection_none(doc);
}

void insert_new_shape(canvas* doc, shape* item, int16_t command) {
    // The step has to be open before the pixels are deselected, because that saves undo data which
    // belongs to the same step as the new shape.
    begin_item_edit(command);
    deselect_pixels_in_edit(doc);
    deselect_floater(doc, false);
    deselect_all_control_points();
    insqueue(doc->children.prev, item);
    add_undo_insert(item, nullptr);
}

shape* owner_of(shape* path) {
    // A path that isn't found in the document is returned as its own owner. The search walks
    // through the whole document on each call.
    shape* owner = path;
    for_each_shape(canvas::main_buffer, [&](shape* item) {
        for_each_path(item, [&](shape* inner) { owner = inner == path ? item : owner; });
    });
    return owner;
}

void inval_shape_with_wings(shape* item) {
    UmbrEditArea* area = UmbrEditArea::GetCurrent();
    if (!area || !item) return;
    item->SetCacheDirty(true);
    if (const auto& thumbnails = area->GetCanvas()->thumbnails) thumbnails->Dirty(item), thumbnails->DirtyCombined();
    Fixed bounds[4];
    shape_wing_rect(item, bounds);
    add_bounds_to_bounds(item->bounds_fixed, bounds);
    Rect r = pixel_rect(bounds);
    // Handles keep their size on screen, so their margin is worked out in picture pixels at the
    // present zoom; without it, bits of them would remain at the edges.
    const int handles = 5 * screen_pixel_picture_width(*area);
    InsetRect(&r, -handles, -handles);
    inval_picture_rect(area->GetCanvas(), &r);
    area->Invalidate(r);
}

static void remeasure(shape* item) {
    shape_bounds(item);
    cruiser* outer = canvas::main_buffer ? real_find_enclosing_group(canvas::main_buffer, item) : nullptr;
    if (outer && outer->kind == CruiserKind::Group) compute_group_rect(static_cast<cruiser_group*>(outer));
}

void path_changed(shape* path) {
    // Renews the closing copy of the first point before anything is measured or drawn from it. The
    // redraw covers the new outline only, so a caller that moves points must invalidate the shape
    // beforehand as well, as do_average does.
    path->repeat_first();
    shape* owner = owner_of(path);
    remeasure(owner);
    inval_shape_with_wings(owner);
}

void layers_changed() { note_change(Change::layers); }

void for_each_unlocked_path(const std::function<void(shape*)>& visit) {
    for_each_shape(canvas::main_buffer, [&](shape* item) {
        if (!is_locked(item)) for_each_path(item, visit);
    });
}

std::vector<cruiser*> selected_items() {
    std::vector<cruiser*> items;
    const std::function<void(cruiser_group*)> collect = [&](cruiser_group* group) {
        for (cruiser* item : listed<cruiser>(group->children)) {
            // A selected group is taken as one item and not searched further, so an item and
            // something inside it are never both in the list.
            if (item->selected)
                items.push_back(item);
            else if (item->kind == CruiserKind::Group)
                collect(static_cast<cruiser_group*>(item));
        }
    };
    if (canvas::main_buffer) collect(canvas::main_buffer);
    return items;
}

std::vector<cruiser*> items_to_edit() {
    std::vector<cruiser*> items = selected_floaters();
    cruiser* current = canvas::main_buffer ? canvas::main_buffer->current_layer : nullptr;
    if (items.empty() && current && current->selected) items = {current}; // an open group
    return items;
}

void for_each_selected_shape(const std::function<void(shape*)>& visit) {
    for (cruiser* item : items_to_edit())
        for_each_shape(item, [&](shape* each) {
            if (!is_locked(each)) visit(each);
        });
}

void for_each_marked_shape(const std::function<void(shape*)>& visit) {
    for (cruiser* item : items_to_edit()) {
        // Without chosen points the item counts as a whole. In a group of three shapes where one
        // has a chosen point, that shape alone is visited.
        const bool whole = !any_selected_cpts_in(item);
        for_each_shape(item, [&](shape* each) {
            if (!is_locked(each) && (whole || any_selected_cpts_in(each))) visit(each);
        });
    }
}

fixed_pair picture_place(const UmbrEditArea& area, Point window, bool snap) {
    const bool to_grid = snap && snaps_to_grid();
    if (snap && !to_grid) {
        const GuidedPlace guided = place_at_guides(area, window);
        return {guided.at[0], guided.at[1]};
    }
    fixed_pair place, snapped;
    area.window_point_to_picture_fixed(window, place);
    if (to_grid) area.GetCanvas()->SnapToGrid(&window, place, snapped);
    return place;
}

void put_dig_point(fixed_pair place) {
    InfoPal_SetMousePt(
        {static_cast<int16_t>((place[1] + 0x8000) >> 16), static_cast<int16_t>((place[0] + 0x8000) >> 16)});
    update_void_dispatcher(UpdateCategory::InfoPosition, false);
}

void follow_pointer(const DocEvent& e, drag_options options, const std::function<void(fixed_pair)>& move,
                    const std::function<void()>& feedback) {
    constexpr int kJitter = 6;
    constexpr uint32_t kClickTicks = 30;
    const Point press = e.localPoint;
    const uint32_t pressed = TickCount();
    bool shown = false, steady = options.steady;
    const auto show = [&](bool on) {
        if (std::exchange(shown, on) == on || !feedback) return;
        const DrawingOverPicture drawing(*e.area);
        PenMode(patXor);
        feedback();
    };
    Point last = press, now = press;
    for (MouseTrackingResult result = 0; result != kMouseTrackingMouseUp;) {
        if (TrackMouseLocation(GetWindowPort(e.window), &now, &result) != noErr) break;
        // Once the pointer has left the place of the press or 30 ticks have gone by, steady stays
        // false for the rest of the drag, even if the pointer comes back.
        steady = steady && AreOnePlace(now, press, kJitter) && TickCount() - pressed < kClickTicks;
        // While steady holds, last isn't updated, so a small move made in that time is still
        // noticed when it ends.
        if (steady || std::exchange(last, now) == now) continue;
        // Drawing the same marks again in exclusive or removes them. That works only while
        // feedback would draw exactly what it drew before, hence the order: take away, move, show.
        show(false);
        const fixed_pair place = picture_place(*e.area, now, options.snap);
        put_dig_point(place);
        move(place);
        show(true);
    }
    show(false);
}

void plugin_touched_art(shape* item, bool recompute_bounds, bool invalidate, bool flush_now, bool allow_bounds) {
    struct touched {
        shape* path;
        bool measure = false, redraw = false;
    };
    static std::vector<touched> noted;
    // Up to two paths are held back, so that repeated calls for them are merged into one update. A
    // call that finds two waiting, or asks for it, brings them up to date first and then notes its
    // own path. The list holds bare pointers, so a noted path has to live until then.
    if (flush_now || noted.size() == 2) {
        for (const auto& [path, measure, redraw] : std::exchange(noted, {})) {
            if (path->is_open() && path->n_points > 1) path->points().back().flags &= ~kPointType;
            path->repeat_first();
            // allow_bounds comes from the call that empties the list, not from the one that noted
            // the path.
            if (measure && allow_bounds) remeasure(owner_of(path));
            if (redraw) inval_shape_with_wings(path);
            if (canvas::main_buffer) canvas::main_buffer->dirty = true;
        }
    }
    if (!item) return;
    auto entry = std::ranges::find(noted, item, &touched::path);
    if (entry == noted.end()) entry = noted.insert(entry, {item});
    // Wishes add up: a later call without a flag doesn't take back what an earlier one asked for.
    entry->measure |= recompute_bounds;
    entry->redraw |= invalidate;
}
