/*
 * Creates, inserts, replaces and saves layers that hold wet paint, while callers supply what
 * differs between kinds: planes, maker function, token and name. A new layer goes from its maker
 * into the document's list, then into undo and the recording, and a replay turns the recorded
 * token back into a call. Committing exchanges a layer for a plain copy, with undo records for
 * both. Wet pixels are saved into undo steps that exist already.
 */
#include "Source/WetMedia/WetLayer.h"

#include "Frameworks/Renderer/Renderer.h"
#include "Platform/Basics/Resources.h"
#include "Source/CanvasOps/Layers/FloatingLayers.h"
#include "Source/CanvasOps/Layers/LayerWalk.h"
#include "Source/Dialogs/Alerts.h"
#include "Source/Document/LayerTree.h"
#include "Source/Document/Masks/LayerMasks.h"
#include "Source/Document/Undo/UndoItems.h"
#include "Source/Document/Undo/UndoPlanes.h"
#include "Source/Document/Undo/UndoPool.h"
#include "Source/Document/Undo/UndoStep.h"
#include "Source/DocumentView/EditArea.h"
#include "Source/Scripting/Recording.h"
#include "Source/Scripting/TokenFields.h"
#include "Source/Selections/FloatAndDrop.h"
#include "Source/WetMedia/Impasto.h"
#include "Source/WetMedia/WatercolourDrying.h"
#include "Source/WetMedia/WatercolourLayer.h"

#include <cstddef>

// With neither rectangle nor document it fails before touching item. When a plane fails, those
// made before it stay in item, which still belongs to the caller.
bool set_up_wet_layer(layer& item, canvas* doc, const Rect* r, std::span<const wet_plane_plan> planes) {
    if (!r && !doc) return false;
    item.bounds = r ? *r : doc->bounds;
    // An empty rectangle still gets planes of one pixel.
    const int width = std::max(RectWidthOf(item.bounds), 1), height = std::max(RectHeightOf(item.bounds), 1);
    for (const auto& [plane, background, type] : planes) {
        picture_database::new_database(item.*plane, &item, width, height, background, type, false, 0, 0);
        if (!(item.*plane).valid()) return stop_alert(kNoMemoryMessage), false;
    }
    item.level = 1;
    item.opacity = 65535;
    item.mask_on = item.floating = true;
    item.resolution = {.units = {0, 2, 2, 1}};
    item.offset_h = item.bounds.left;
    item.offset_v = item.bounds.top;
    // The size follows the tiles of color_plane, not bounds, so that plane must be valid by now.
    // The cap keeps the cast to 16 bits from overflowing.
    item.width = static_cast<int16_t>(std::min(kTileSide * item.color_plane->GetXTiles(), int{INT16_MAX}));
    item.height = static_cast<int16_t>(std::min(kTileSide * item.color_plane->GetYTiles(), int{INT16_MAX}));
    return true;
}

// The brush creator's pad has no list of layers, so it makes do with one of each kind.
static cruiser* layer_of_scratch_pad(canvas* doc, int16_t kind) {
    const UmbrEditArea* area = doc->GetEditArea();
    return area && area->vuvudAzo ? find_layer(doc, kind, nullptr) : nullptr;
}

struct wet_layer_place {
    int16_t above_current = false; // else on top of all
};
constexpr token_field kWetLayerPlace[] = {
    {"above_current", kShortField, offsetof(wet_layer_place, above_current), 0, 1, {0, list_row::kNone}, true}};

void add_wet_layer(layer* (*make)(canvas*, const Rect*), int16_t kind, int16_t token, int16_t name, bool first,
                   bool floating) {
    constexpr int16_t kMargin = 50;
    canvas* doc = canvas::main_buffer;
    if (!doc) return;
    // Here the layer that exists is selected again instead of adding a second one.
    if (cruiser* kept = layer_of_scratch_pad(doc, kind)) {
        if (doc->current_layer != kept) select_floater(doc, kept, {.show_tool_state = true, .record = !first});
        return;
    }
    // The layer reaches 50 pixels beyond each side: a document of 1000 by 800 gets one of 1100 by
    // 900, and the document's corner lies at 50, 50 in it.
    Rect area = doc->whole();
    InsetRect(&area, -kMargin, -kMargin);
    layer* item = make(doc, &area);
    if (!item) return;
    item->origin_h = item->origin_v = kMargin;
    Str255 format;
    GetIndString(format, kMessageList, name);
    set_cruiser_name_to_highest_number(doc, format, item->name);

    const bool undoable = init_operations_undo(token);
    // The place above the current layer must be found before that layer is deselected.
    insqueue(floating ? place_above_current(doc) : doc->children.prev, item);
    if (floating && doc->current_layer) deselect_floater(doc, false);
    if (undoable) add_undo_insert(item, nullptr);
    select_floater(doc, item, {.show_tool_state = true}); // as a replay does when it makes the layer
    doc->dirty = true;
    // Without fields in the recording, a replay keeps the default, on top of all.
    const wet_layer_place place{floating}; // left out as long as it says nothing new
    rec_fields(token, floating ? kWetLayerPlace : std::span<const token_field>(), &place);
}

bool handle_new_wet_layer(int16_t token, void (*add)(bool first, bool floating), int16_t mode, session_channel* channel,
                          token_header* header, char** cursor, bool alternate) {
    wet_layer_place place;
    if (!handle_fields(token, kWetLayerPlace, &place, mode, channel, header, cursor, alternate)) return false;
    // In other modes the fields are handled, but no layer is added.
    if (mode == kPlayMode) add(false, place.above_current);
    return true;
}

bool commit_wet_layer(layer* item) {
    canvas* doc = canvas::main_buffer;
    constexpr picture_database picture::*kOwnPlanes[] = {&picture::wet_plane, &picture::depth_plane,
                                                         &picture::digital_wet_plane};
    picture_database hidden[std::size(kOwnPlanes)];
    int16_t other_kind = CruiserKind::Layer;
    // Swaps kind and wet planes with the spare ones, so a second call restores everything. In
    // between, duplicate_cruiser sees a plain layer without those planes.
    const auto disguise = [&] {
        std::swap(item->kind, other_kind);
        for (size_t i = 0; i < std::size(kOwnPlanes); ++i)
            std::swap(item->*kOwnPlanes[i], hidden[i]);
    };
    disguise();
    auto* copy = static_cast<layer*>(duplicate_cruiser(item, &item->bounds));
    // Has to come before the check for failure, or a failed copy would leave item disguised; the
    // test for WaterColor below needs the real kind, too.
    disguise();
    if (!copy) return false;
    if (item->kind == CruiserKind::WaterColor && depth_method_of_piece(*doc) != Renderer::kIgnoreDepth &&
        create_impasto_db(copy))
        copy->depth_method = Renderer::kAddDepth; // as before, it doesn't hide ridges below

    copy->TakePlaceOf(*item);
    copy->selected = std::exchange(item->selected, false);
    // item must still be in the list here, as it marks where the copy goes; its own removal
    // follows.
    insqueue(item, copy);
    add_undo_insert(copy, nullptr);
    inval_floating_selection(doc, item);
    if (doc->current_layer == item) set_floating_picture(doc, copy);
    add_undo_delete(item, nullptr);
    merge_layer_mask(copy);
    return true;
}

// The first step in the queue that targets item decides: it is returned if it holds pixels and no
// mask, otherwise the result is null. Steps for other targets are passed over only while item
// dries meanwhile. With another layer's step first and item's second, a drying item gets the
// second, any other gets null.
undo_stack_entry* step_of_wet_pixels(const layer* item) {
    if (!canvas::main_buffer) return nullptr;
    for (undo_stack_entry* step : listed<undo_stack_entry>(canvas::main_buffer->undo_queue)) {
        if (step->target == item) return step->kind == kUndoPixels && !step->mask ? step : nullptr;
        if (!dries_meanwhile(*item)) return nullptr;
    }
    return nullptr;
}

// Starts no step of its own: where both lookups give null, nothing is saved.
void save_wet_pixels(layer* item, const Rect& r) {
    for (undo_stack_entry* step : {step_of_wet_pixels(item), step_before_redo(item)})
        if (step) save_pixels_in_step(step, item, r);
}
