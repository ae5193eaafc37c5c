#include "Source/Selections/FloatAndDrop.h"

#include "Platform/Drawing/Regions.h"
#include "Source/CanvasOps/Layers/LayerPanel.h"
#include "Source/CanvasOps/Layers/LayerWalk.h"
#include "Source/Dialogs/Alerts.h"
#include "Source/Document/Compositing/LayerCombine.h"
#include "Source/Document/Compositing/Span.h"
#include "Source/Document/LayerTree.h"
#include "Source/Document/Undo/UndoPool.h"
#include "Source/Document/Undo/UndoStep.h"
#include "Source/PluginHost/PluginLayers.h"
#include "Source/Scripting/Recording.h"
#include "Source/Scripting/Vocabulary.h"
#include "Source/Selections/FloaterPicking.h"
#include "Source/Selections/Masks/Channels.h"
#include "Source/Selections/Masks/LayerMasks.h"
#include "Source/Selections/SelectionCommands.h"
#include "Source/Selections/SelectionState.h"
#include "Source/Shell/Cursors.h"
#include "Source/Shell/MenuBar.h"
#include "Source/WetMedia/DigitalWet.h"

int16_t tran_xoff = 0;
int16_t tran_yoff = 0;

namespace {

void move_wet_paint(cruiser* item) {
    if (auto* p = dynamic_cast<picture*>(item); p && p->digital_wet) p->digital_wet->Translate(tran_xoff, tran_yoff);
    if (auto* group = dynamic_cast<cruiser_group*>(item))
        for (cruiser* member : listed<cruiser>(group->children))
            move_wet_paint(member);
}

} // namespace

void inval_floating_selection(canvas* doc, cruiser* item) {
    if (!doc || !item) return;
    Rect covered;
    if (item == doc)
        covered = doc->whole();
    else
        compute_item_rect(item, &covered);
    inval_back(doc, item, &covered, true, true);
}

// --- The current layer

namespace {

void show_layers() {
    mask_list_reset();
    flo_reset(false);
}

void take_mask_flags(canvas* doc, const cruiser* item) {
    const auto* pixels = item->has_pixels() ? static_cast<const layer*>(item) : nullptr;
    doc->floater_mask_on = pixels && pixels->mask_on;
    doc->floater_mask_inverted = pixels && pixels->mask_inverted;
}

} // namespace

void deselect_floater(canvas* doc, bool record) {
    if (!doc || !doc->current_layer) return;
    deselect_all_floaters(doc);
    doc->current_layer->selected = false;
    set_floating_picture(doc, nullptr);
    update_layer_corner_info(true);
    show_layers();
    if (record) rec_token_and_flags(token_deselect, 0);
}

void select_floater(canvas* doc, cruiser* item, bool show_tool_state, bool extend, bool) {
    if (doc->current_layer && !are_floating_selections(doc)) deselect_floater(doc, false);
    if (item && item->selected && extend) {
        item->selected = false;
        Rect bounds;
        int16_t count = 0;
        cruiser* first = nullptr;
        floating_picture_selection(&bounds, &count, &first);
        set_floating_picture(doc, first);
    } else if (item) {
        take_mask_flags(doc, item);
        if (!item->selected && !extend) deselect_all_floaters(doc);
        set_floating_picture(doc, item);
        if (item->kind == CruiserKind::Shape) do_selection_none(doc);
    }
    if (show_tool_state) menu_update();
    show_layers();
}

void activate_canvas(canvas* doc, bool update_menus) {
    deselect_floater(doc, true);
    if (update_menus) menu_update();
}

// --- Dropping

namespace {

// The picture keeps its selection, which lies in the top bytes.
void imprint(canvas* doc, layer* item) {
    constexpr uint32_t kSelection = 0xFF000000;
    Rect area = doc->whole();
    if (!SectRect(&area, &item->bounds, &area)) return;
    const layer_mask* mask = item->layer_mask && item->layer_mask->enabled ? item->layer_mask : nullptr;
    const bool views_mask = std::exchange(item->view_mask, false);
    float_combine_setup(item, false);
    item->view_mask = views_mask;
    std::vector<uint32_t> from(static_cast<size_t>(RectWidthOf(area))), to(from.size());
    for (int row = area.top; row < area.bottom; ++row) {
        const Span at{false, row, area.left, RectWidthOf(area)};
        read_wet_combined(item, at.moved(-item->offset_h, -item->offset_v), from.data());
        if (mask) mask_span(*mask, at, from.data());
        read_span(doc->color_plane, at, to.data());
        const std::vector<uint32_t> before = to;
        combine_row(to.data(), from.data(), at.count, at.col, at.row);
        for (size_t i = 0; i < to.size(); ++i)
            to[i] = (to[i] & ~kSelection) | (before[i] & kSelection);
        doc->color_plane->pb_put(at.row, at.col, at.count, to.data());
    }
}

void imprint_all(canvas* doc, cruiser* item) {
    if (item->kind != CruiserKind::Group) imprint(doc, static_cast<layer*>(item));
    if (cruiser_group* container = as_container(item))
        for (cruiser* member : listed<cruiser>(container->children))
            imprint_all(doc, member);
}

} // namespace

void drop(canvas* doc) {
    constexpr int16_t kNoUndo = 249;
    std::vector<cruiser*> dropped; // from the bottom up
    Rect area;
    for (cruiser* item : listed<cruiser>(doc->children)) {
        if (!item->selected) continue;
        Rect covered;
        compute_item_rect(item, &covered);
        UnionRect(&area, &covered, &area);
        dropped.push_back(item);
    }
    if (dropped.empty()) return;
    const Rect page = doc->whole();
    SectRect(&area, &page, &area);
    if (!init_other_undo(doc, kUndoLayersDropped, token_drop, false)) {
        stop_alert(kNoUndo);
        return;
    }
    undo_stack_entry* step = newest_undo_step(doc);
    step->position = doc->current_layer;
    background_undo_save(doc, &area, false);
    const WaitCursor wait;
    for (cruiser* item : dropped) {
        imprint_all(doc, item);
        inval_floating_selection(doc, item);
        auto* record = new layer_move;
        record->item = item;
        record->predecessor = item->prev;
        insqueue(&step->moves, record); // the last one goes back first
        remqueue(item);
        insqueue(step->removed.prev, item);
        item->selected = false;
    }
    done_with_undo();
    set_floating_picture(doc, nullptr);
    show_layers();
    doc->dirty = true;
    menu_update();
}

void translate_floater(cruiser* item) {
    canvas* doc = canvas::main_buffer;
    inval_floating_selection(doc, item);
    add_delta_group(item, tran_xoff, tran_yoff);
    move_wet_paint(item);
    inval_floating_selection(doc, item);
    if (!doc || doc->dirty) return;
    doc->dirty = true;
    menu_update();
}
