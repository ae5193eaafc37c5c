/*
 * Keeps the records with which an undo step moves items in and out of a document and restores the
 * outlines and attributes of shapes. The add functions append to one of three lists in the newest
 * step of the active document; with undo off or no step, nothing is recorded. Replay walks a list
 * backwards to undo and forwards to redo. Records of outlines and attributes swap their state with
 * the shape's, so one record serves both directions.
 */
#include "Source/Document/Undo/UndoItems.h"

#include <algorithm>
#include <cstring>
#include <new>
#include <utility>

#include "Platform/Basics/Memory.h"
#include "Source/Document/LayerTree.h"
#include "Source/Document/Masks/LayerMasks.h"
#include "Source/Document/Outlines/Shape.h"
#include "Source/Document/Outlines/ShapeGeometry.h"
#include "Source/Document/Picture.h"
#include "Source/Document/Undo/UndoPool.h"

namespace {

struct placed_item : undo_item {
    cruiser* item;
    picture* rendered_for;
    queue* predecessor = nullptr; // while the item is out of the document, which is when the record owns it

    placed_item(cruiser* item, picture* p) : item(item), rendered_for(p) {}
    ~placed_item() override {
        // An item that is in the document belongs to the document and survives its record. So does
        // one that is itself the picture the record was made for.
        if (!predecessor || item == rendered_for) return;
        if (item->kind == CruiserKind::Plugin) {
            auto* plugin = static_cast<cruiser_plugin*>(item);
            if (plugin->rendered == rendered_for) plugin->rendered = nullptr;
        }
        dispose_cruiser(item);
    }

    void take_out() {
        // The predecessor must be read while the item is still linked. It also marks the item as
        // out, and so as owned by this record.
        predecessor = item->prev;
        remqueue(item);
    }
    void replay(undo_stack_entry&, bool) override {
        // Clearing the predecessor gives the item back to the document. The predecessor must be in
        // its queue again by now, which the reverse order ensures: if B went from A, B, C and then
        // A, undo first returns A and then puts B behind it.
        if (predecessor)
            insqueue(std::exchange(predecessor, nullptr), item);
        else
            take_out();
    }
};

struct translated_shape : undo_item {
    shape* item;
    Fixed dx, dy;

    translated_shape(shape* item, Fixed dx, Fixed dy) : item(item), dx(dx), dy(dy) {}
    void replay(undo_stack_entry&, bool undoing) override {
        const Fixed by[2] = {undoing ? -dx : dx, undoing ? -dy : dy};
        // The mask follows from the old bounds to the new, so they are copied before the shape
        // moves.
        const Rect before = item->bounds;
        translate_shape(item, by);
        layer_mask_follow(item, before);
    }
};

struct group_bounds : undo_item {
    cruiser_group* group;

    explicit group_bounds(cruiser_group* group) : group(group) {}
    // Nothing is stored: the bounds come from the members as they stand at this moment, so the
    // record's place among those that move members matters.
    void replay(undo_stack_entry&, bool) override { compute_group_rect(group); }
    bool shows_itself() const override { return true; }
};

// Showing, hiding and locking are no steps: what was done since stays.
void exchange_flags(uint32_t& kept, uint32_t& flags, uint32_t which) {
    // Swaps only the bits that differ and are asked for. With kept 0110, flags 0011 and which
    // 0100, none of them hidden or locked, changed is 0100; kept becomes 0010 and flags 0111.
    const uint32_t changed = (kept ^ flags) & which & ~(kCruiserHidden | kCruiserLocked);
    kept ^= changed;
    flags ^= changed;
}

// Whether it is filled and stroked belongs to its attributes.
struct shape_data : undo_item {
    static constexpr uint32_t kPaint = kCruiserFilled | kCruiserStroked | kPathEvenOdd;
    shape* item;
    uint32_t flags;
    int16_t n_points;
    Handle points;
    Rect bounds;
    Fixed bounds_fixed[4];

    // Takes over the handle, which must be a copy and not the shape's own.
    shape_data(shape* item, Handle points)
        : item(item), flags(item->flags), n_points(item->n_points), points(points), bounds(item->bounds) {
        std::copy_n(item->bounds_fixed, 4, bounds_fixed);
    }
    // After a replay this is the handle that the shape gave up, so the outline in use is never
    // freed here.
    ~shape_data() override { DisposeHandle(points); }
    void replay(undo_stack_entry&, bool) override {
        exchange_flags(flags, item->flags, ~kPaint);
        std::swap(n_points, item->n_points);
        std::swap(points, item->point_handle);
        // The offsets must be set before the swap below, while `bounds` still holds the rectangle
        // that is coming back.
        item->offset_h = bounds.left;
        item->offset_v = bounds.top;
        std::swap(bounds, item->bounds);
        std::swap_ranges(bounds_fixed, bounds_fixed + 4, item->bounds_fixed);
        item->SetCacheDirty(true);
    }
};

struct shape_attributes : undo_item {
    shape* item;
    uint32_t flags, fill_color, stroke_color;
    Fixed stroke_width, miter_limit;
    uint16_t flatness, fill_opacity, stroke_opacity;
    uint8_t cap_join;
    Str31 name;

    explicit shape_attributes(shape* item)
        : item(item), flags(item->flags), fill_color(item->fill_color), stroke_color(item->stroke_color),
          stroke_width(item->stroke_width), miter_limit(item->miter_limit), flatness(item->flatness),
          fill_opacity(item->fill_opacity), stroke_opacity(item->stroke_opacity), cap_join(item->cap_join) {
        std::memcpy(name, item->name, sizeof name);
    }
    void replay(undo_stack_entry&, bool) override {
        exchange_flags(flags, item->flags, ~0u);
        std::swap(fill_color, item->fill_color);
        std::swap(stroke_color, item->stroke_color);
        std::swap(stroke_width, item->stroke_width);
        std::swap(miter_limit, item->miter_limit);
        std::swap(flatness, item->flatness);
        std::swap(fill_opacity, item->fill_opacity);
        std::swap(stroke_opacity, item->stroke_opacity);
        std::swap(cap_join, item->cap_join);
        std::swap_ranges(name, name + sizeof name, item->name);
        // The record keeps no bounds, so they are worked out anew once all attributes are back.
        shape_bounds(item);
        item->SetCacheDirty(true);
    }
};

undo_stack_entry* step_for_records() {
    canvas* doc = canvas::main_buffer;
    return doc && !doc->undo_off ? newest_undo_step(doc) : nullptr;
}

// Inserting behind the last record keeps the list in the order of the changes, on which replay
// relies. A record that finds no step is freed on return.
void append(queue undo_stack_entry::*list, std::unique_ptr<undo_item> record) {
    undo_stack_entry* step = step_for_records();
    if (step && record) insqueue((step->*list).prev, record.release());
}

template <typename Record, typename... Arguments>
void add(Arguments... arguments) {
    append(&undo_stack_entry::items, std::unique_ptr<undo_item>(new (std::nothrow) Record(arguments...)));
}

void replay(queue& list, undo_stack_entry& step, bool undoing) {
    queue* following = nullptr;
    for (queue* q = undoing ? list.prev : list.next; q != &list; q = following) {
        // Taken before the replay, so that the walk does not depend on the record's links
        // afterwards.
        following = undoing ? q->prev : q->next;
        static_cast<undo_item*>(q)->replay(step, undoing);
    }
}

} // namespace

void add_undo_item(std::unique_ptr<undo_item> record) { append(&undo_stack_entry::items, std::move(record)); }

void add_undo_insert(cruiser* item, picture* p) { add<placed_item>(item, p); }

void add_undo_delete(cruiser* item, picture* p) {
    undo_stack_entry* step = step_for_records();
    auto* record = step ? new (std::nothrow) placed_item(item, p) : nullptr;
    if (!record) {
        // The item leaves its queue even when no record can be made.
        remqueue(item);
        return;
    }
    record->take_out();
    insqueue(step->items.prev, record);
}

void add_undo_trans_fixed(cruiser* item, Fixed dx, Fixed dy) {
    add<translated_shape>(static_cast<shape*>(item), dx, dy);
}
void add_undo_group_bounds(cruiser_group* group) { add<group_bounds>(group); }

// To be called before the outline changes, since the record takes the shape as it is now.
void add_shape_data_swap(shape* item) {
    Handle points = item->point_handle;
    // HandToHand puts a copy in place of the local handle, and the shape keeps its own. If copying
    // fails, no record is added.
    if (points && HandToHand(&points) != noErr) return;
    auto* record = new (std::nothrow) shape_data(item, points);
    // Without a record no destructor will free the copy.
    if (!record) DisposeHandle(points);
    append(&undo_stack_entry::shape_data, std::unique_ptr<undo_item>(record));
}

void add_shape_attr_swap(shape* item) {
    append(&undo_stack_entry::shape_attributes, std::unique_ptr<undo_item>(new (std::nothrow) shape_attributes(item)));
}

void replay_undo_items(undo_stack_entry* entry, bool undoing) { replay(entry->items, *entry, undoing); }
bool items_show_themselves(const undo_stack_entry& step) {
    // A step without items gives false, as does one that also changes outlines or attributes.
    if (emptyqueue(&step.items) || !emptyqueue(&step.shape_data) || !emptyqueue(&step.shape_attributes)) return false;
    for (const queue* q = step.items.next; q != &step.items; q = q->next)
        if (!static_cast<const undo_item*>(q)->shows_itself()) return false;
    return true;
}
void replay_shape_data(undo_stack_entry* entry, bool undoing) { replay(entry->shape_data, *entry, undoing); }
void replay_shape_attributes(undo_stack_entry* entry, bool undoing) {
    replay(entry->shape_attributes, *entry, undoing);
}

void free_undo_items(undo_stack_entry* entry) {
    for (queue* list : {&entry->items, &entry->shape_data, &entry->shape_attributes})
        free_records<undo_item>(*list);
}

// Gives the first step in the undo queue with a placed_item for this item. There must be an active
// document, as main_buffer is used untested.
const undo_stack_entry* step_that_brought(const cruiser* item) {
    for (const undo_stack_entry* step : listed<undo_stack_entry>(canvas::main_buffer->undo_queue))
        for (const undo_item* record : listed<const undo_item>(step->items))
            if (const auto* placed = dynamic_cast<const placed_item*>(record); placed && placed->item == item)
                return step;
    return nullptr;
}

// Collects from the removed queue, from the step's own item if its picture was saved, and from the
// records, with the members of each. A record counts only while its item is out: one for a
// deletion while the step is done, one for an insertion after it is undone.
std::vector<cruiser*> items_taken_out(undo_stack_entry& step) {
    std::vector<cruiser*> found;
    const auto add = [&](cruiser* item) { std::ranges::copy(with_members(item), std::back_inserter(found)); };
    for (cruiser* item : listed<cruiser>(step.removed))
        add(item);
    if (undo_frame_has_allocated_saved_picture(&step) && step.item) add(step.item);
    for (const undo_item* record : listed<const undo_item>(step.items))
        if (const auto* placed = dynamic_cast<const placed_item*>(record); placed && placed->predecessor)
            add(placed->item);
    return found;
}
