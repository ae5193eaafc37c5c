// The records of undo that plug-ins make for their layers.
#include "Platform/Basics/Memory.h"
#include "Source/CanvasOps/UndoCommands.h"
#include "Source/Document/LayerTree.h"
#include "Source/Document/Picture.h"
#include "Source/Document/Undo/UndoItems.h"
#include "Source/PluginHost/LayerSuite.h"
#include "Source/PluginHost/PluginLayers.h"

#include <list>

namespace {

// Owns the handles in kept and disposes of them at its end, so nobody else may once the record
// exists. Each replay swaps the kept data with the layer's, so one record serves undo and redo in
// turn.
struct plugin_settings : undo_item {
    plugin_operation kept;

    explicit plugin_settings(const plugin_operation& operation) : kept(operation) {}
    ~plugin_settings() override {
        for (const Handle handle : {kept.data, kept.other})
            if (handle) DisposeHandle(handle);
    }
    void replay(undo_stack_entry&, bool undoing) override {
        // Asked before the swap, which leaves kept.data null when the layer held no data.
        const bool tells = kept.data || kept.other;
        if (kept.data) std::swap(kept.data, kept.layer->data);
        if (tells) pf_private_undo(kept, !undoing);
        if (kept.rerender) pf_render(kept.layer, nullptr);
    }
};

// Both rows are read before either is written, so one row of buffer for each plane is enough to
// trade them. Without both_ways, b just receives a's pixels within r.
void exchange_rows(picture_database& a, picture_database& b, const Rect& r, bool both_ways) {
    const int width = RectWidthOf(r);
    std::vector<uint32_t> of_a(width), of_b(width);
    for (int y = r.top; y < r.bottom; ++y) {
        a->pb_get(y, r.left, width, of_a.data());
        b->pb_get(y, r.left, width, of_b.data());
        b->pb_put(y, r.left, width, of_a.data());
        if (both_ways) a->pb_put(y, r.left, width, of_b.data());
    }
}

// Refers to the picture and its planes without owning them, so they must outlive the record.
struct plugin_pixels : undo_item {
    picture& p;
    Rect area, bounds;
    bool resized;
    std::array<int16_t, 6> geometry;
    std::list<std::pair<picture_database*, picture_database>> planes; // each with its copy

    plugin_pixels(picture& p, const Rect& area, bool resized)
        : p(p), area(area), bounds(p.bounds),
          resized(resized), geometry{p.height, p.width, p.origin_h, p.origin_v, p.offset_h, p.offset_v} {}

    // The copy has the picture's full size though only area is filled. After a resize area is the
    // whole picture, so the copy is complete and can be swapped in as it is.
    bool keep(picture_database& plane) {
        if (!plane.valid()) return true;
        auto& [live, copy] = planes.emplace_back();
        if (!picture_database::new_database(copy, &p, p.width, p.height, *(live = &plane))) return false;
        exchange_rows(plane, copy, area, false);
        return true;
    }
    void replay(undo_stack_entry&, bool) override {
        canvas* doc = canvas::main_buffer;
        for (auto& [live, copy] : planes)
            resized ? std::swap(*live, copy) : exchange_rows(*live, copy, area, true);
        undo_redraw = doc->whole();
        if (!resized) return;
        // The order must match the constructor's list, or a height would land in a width.
        auto kept = geometry.begin();
        for (int16_t* value : {&p.height, &p.width, &p.origin_h, &p.origin_v, &p.offset_h, &p.offset_v})
            std::swap(*value, *kept++);
        std::swap(p.bounds, bounds);
        recompute_group_rects(doc);
    }
};

} // namespace

bool add_undo_plugin_floater(plugin_operation* operation) {
    add_undo_item(std::make_unique<plugin_settings>(*operation));
    return true;
}

// Has to run before the plug-in changes pixels or size, because it copies what is there now.
bool add_undo_plugin_floater_picture(plugin_operation* operation) {
    picture& p = *operation->pixels;
    Rect area = p.whole();
    if (!operation->resized && !SectRect(&operation->area, &area, &area)) return true;
    auto record = std::make_unique<plugin_pixels>(p, area, operation->resized);
    // When a copy fails, the record goes with the copies already made and no undo item is added.
    if ((operation->color && !record->keep(p.color_plane)) || (operation->depth && !record->keep(p.depth_plane)) ||
        (operation->digital_wet && !record->keep(p.digital_wet_plane)))
        return false;
    add_undo_item(std::move(record));
    return true;
}
