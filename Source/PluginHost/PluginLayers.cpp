/*
 * Manages layers whose pixels a plug-in renders: their creation, rendering, copying, resizing and
 * return to plain images. Plug-ins register kinds of layers, and a menu hit goes to the one that
 * owns the kind, which can then ask through kFloaterSuite for a layer. Rendering works in the
 * layer's own planes, while bounds and redrawing use the document's coordinates, so rectangles are
 * shifted by the layer's offset between the two. After a change, the lenses from that layer
 * upwards are rendered again. Layers with certain flags keep their plug-in loaded, and each such
 * load needs its release.
 */
#include "Source/PluginHost/PluginLayers.h"

#include "Platform/Basics/Memory.h"
#include "Platform/Basics/Text.h"
#include "Platform/Menus/Menus.h"
#include "Source/CanvasOps/CanvasSize.h"
#include "Source/CanvasOps/Layers/Collapse.h"
#include "Source/CanvasOps/Layers/FloatingLayers.h"
#include "Source/CanvasOps/Layers/LayerCommands.h"
#include "Source/CanvasOps/Layers/LayerWalk.h"
#include "Source/Document/LayerTree.h"
#include "Source/Document/PictureCreation.h"
#include "Source/Document/Undo/UndoItems.h"
#include "Source/Document/Undo/UndoStep.h"
#include "Source/DocumentView/EditArea.h"
#include "Source/PluginHost/LayerSuite.h"
#include "Source/Program/Commands/CommandHandlers.h"
#include "Source/Program/SharedMenus.h"
#include "Source/Program/StartFacts.h"
#include "Source/Scripting/Recording.h"
#include "Source/Scripting/TokenFields.h"
#include "Source/Scripting/Vocabulary.h"
#include "Source/Selections/FloatAndDrop.h"

bool plugin_floater_base_draw = false;

namespace {

struct LayerKind {
    plugin_record* plugin;
    std::string name;
    bool needs_selection;
};
// In the order of the menu: the kind at index 0 is item 1.
std::vector<LayerKind> kinds;
// Kept by name, as positions may differ after the plug-ins are installed again.
std::string current_kind;
// Raised by Attach and lowered by release_plugin. At zero, UpdateLenses can leave without walking
// the layers.
int lens_count = 0;

AIErr Tell(cruiser_plugin* item, std::string_view selector, AIFloaterMessage message = {}) {
    message.layer = item;
    return item->plugin ? item->plugin->Send(selector, message) : kAIBadParameter;
}

// The rectangle is in the layer's planes and is cut to them; if nothing remains, the plug-in isn't
// asked.
void Render(cruiser_plugin* item, const Rect& r) {
    AIFloaterMessage message;
    if (const Rect planes = item->whole(); SectRect(&r, &planes, &message.area)) Tell(item, kFloaterRender, message);
}

void Attach(cruiser_plugin* item, plugin_record* plugin, uint32_t flags) {
    item->kind = CruiserKind::Plugin;
    item->plugin = plugin;
    item->plugin_flags = flags;
    lens_count += (flags & cruiser_plugin::kLens) != 0;
    // Holds the plug-in beyond single messages, so a lens isn't reloaded for every update. The
    // matching Unload is in release_plugin.
    if (flags & (cruiser_plugin::kLens | cruiser_plugin::kHoldsPlugin)) plugin->Load();
}

// What it shows, as an image layer that is linked nowhere.
layer* ImageOf(cruiser_plugin* item, layer* into, const Rect* r) {
    // The kind is changed only while the copy is made, so that it is treated as an image, and is
    // put back even if copying fails.
    item->kind = CruiserKind::Layer;
    cruiser* image = duplicate_cruiser(into, item, r);
    item->kind = CruiserKind::Plugin;
    return static_cast<layer*>(image);
}

// With records in the open step, or else for good.
void Replace(cruiser* old, layer* made, bool undoable) {
    canvas* doc = canvas::main_buffer;
    made->flags = old->flags;
    made->selected = std::exchange(old->selected, false);
    insqueue(old, made);
    inval_floating_selection(doc, old);
    if (doc->current_layer == old) set_floating_picture(doc, made);
    // Without undo the old layer is gone after this, so callers must not use it again. Otherwise
    // it passes to the delete record.
    if (!undoable) return remqueue(old), dispose_cruiser(old);
    add_undo_insert(made, nullptr);
    add_undo_delete(old, nullptr);
}

// From the bottom up, since a lens may lie over another.
void UpdateLenses(picture* p, const cruiser* from, const Rect* r) {
    if (lens_count == 0) return;
    CruiserIterator items(&p->children, true, true);
    for (cruiser* item; (item = items.next_item());) {
        // Layers below the starting one are skipped, and the search begins with that layer itself.
        // A null start takes in all lenses.
        if (item == from) from = nullptr;
        auto* lens = item->kind == CruiserKind::Plugin ? static_cast<cruiser_plugin*>(item) : nullptr;
        Rect area = item->bounds;
        if (from || !lens || !(lens->plugin_flags & cruiser_plugin::kLens) || (r && !SectRect(r, &area, &area)))
            continue;
        // From the document's coordinates to the lens's planes: with an offset of 60, a left edge
        // of 100 becomes 40.
        OffsetRect(&area, -lens->offset_h, -lens->offset_v);
        // Calls Render and not pf_render, which would come back here through inval_back and never
        // end.
        Render(lens, area);
    }
}

AIErr zelkAddFloater(plugin_record* plugin, const std::string& name, bool needs_selection) {
    constexpr MenuID kMenu = 149;
    // The first kind registered becomes the current one, also after the list has been cleared.
    if (kinds.empty()) current_kind = name;
    kinds.push_back({plugin, name, needs_selection});
    add_icon_to_waiting_list(nullptr, needs_selection, PStr(name));
    if (!GetMenuHandle(MenuIDPFloaters = kMenu)) InsertMenu(NewMenu(kMenu, PStr("")), kInsertHierarchicalMenu);
    AppendMenuItemText(GetMenuHandle(kMenu), PStr(name));
    return 0;
}

AIErr fdcNewFloater(plugin_record* plugin, uint32_t flags, cruiser_plugin** made) {
    canvas* doc = canvas::main_buffer;
    if (!doc) return kAINoDocument;
    if (group_needs_commit(doc->current_layer) && !commit_to_floater(nullptr)) return kAIStopped;
    // Read only now, since committing a group may have changed the current layer.
    cruiser* old = doc->current_layer;
    if (!old || old->kind != CruiserKind::Layer) return kAIBadParameter;
    auto* item = static_cast<cruiser_plugin*>(duplicate_cruiser(new cruiser_plugin, old, nullptr));
    if (!item) return kAINoMemory;
    // Keeps the original pixels for a later revert. Both copies are made before the document is
    // touched, so a lack of memory leaves it as it was.
    if (flags & cruiser_plugin::kSavedPlane && !(item->rendered = static_cast<layer*>(duplicate_cruiser(old, nullptr))))
        return dispose_cruiser(item), kAINoMemory;
    normalize_orphan_layer_border(item, doc->height, doc->width);
    Attach(item, plugin, flags);
    // If no undo step can be opened, the old layer is disposed of at once.
    Replace(old, item, init_operations_undo(token_plugin));
    done_with_undo();
    doc->dirty = true;
    redo_floating_picture();
    // The caller's pointer is set before the call, so the plug-in can already find its layer
    // through it when the render message arrives.
    pf_render(*made = item, nullptr);
    return 0;
}

void fdcSetSize(cruiser_plugin* item, const Rect& by) {
    // The flag for a fixed size is lifted only during canvas_size, and then all flags are
    // restored.
    const uint32_t flags = std::exchange(item->plugin_flags, item->plugin_flags & ~kPluginFixedSize);
    canvas_size({by.top, by.left, by.bottom, by.right});
    item->plugin_flags = flags;
    canvas::main_buffer->dirty = true;
}

void pf_revert_to_original() {
    canvas* doc = canvas::main_buffer;
    auto* item = doc ? dynamic_cast<cruiser_plugin*>(doc->current_layer) : nullptr;
    if (!item || !item->rendered || is_locked(item)) return;
    layer* source = item->rendered;
    // If the layer now has an offset of 30 and the saved pixels one of 10, their bounds move by
    // 20.
    const int dh = item->offset_h - source->offset_h, dv = item->offset_v - source->offset_v;
    OffsetRect(&source->bounds, dh, dv); // the layer may have been moved
    source->offset_h = item->offset_h, source->offset_v = item->offset_v;
    // A copy goes into the document; the saved pixels stay with the plug-in layer, which undo can
    // bring back.
    auto* original = static_cast<layer*>(duplicate_cruiser(source, &source->bounds));
    if (!original) return;
    Replace(item, original, init_operations_undo(token_revert_to_original));
    done_with_undo();
    doc->dirty = true;
    redo_floating_picture();
    rec_token(token_revert_to_original);
}

} // namespace

const AIFloaterSuite kFloaterSuite{zelkAddFloater, fdcNewFloater,           fdcSetSize,
                                   pf_render,      add_undo_plugin_floater, add_undo_plugin_floater_picture};

void inval_back(canvas* doc, cruiser* item, const Rect* r, bool update_lenses, bool redraw) {
    if (!doc) return;
    // Lenses are rendered before the window is invalidated, and even when no redraw is asked for.
    // The document itself as the item means every lens, from the bottom.
    if (update_lenses) UpdateLenses(doc, item == doc ? nullptr : item, r);
    UmbrEditArea* area = doc->GetEditArea();
    if (!redraw || !area) return;
    constexpr int16_t kBeyond = 4; // smoothed edges and outlines
    Rect shown;
    area->screen_bounding_rect(r, &shown);
    // A negative inset enlarges: 10 to 50 becomes 6 to 54.
    InsetRect(&shown, -kBeyond, -kBeyond);
    area->InvalidateWindow(shown);
}

void pf_update_lens(picture* p, const Rect* r) { UpdateLenses(p, nullptr, r); }

void pf_render(cruiser_plugin* item, const Rect* r) {
    Rect area = r ? *r : item->whole();
    Render(item, area);
    // Back to the document's coordinates, which inval_back expects.
    OffsetRect(&area, item->offset_h, item->offset_v);
    inval_back(canvas::main_buffer, item, &area, true, true);
}

// Each call needs a pf_unlock, or the plug-in stays loaded.
void pf_lock(cruiser* item) {
    if (const auto* owned = dynamic_cast<cruiser_plugin*>(item); owned && owned->plugin) owned->plugin->Load();
}

void pf_unlock(cruiser* item) {
    if (const auto* owned = dynamic_cast<cruiser_plugin*>(item); owned && owned->plugin) owned->plugin->Unload();
}

// Undoes what Attach did, so the two flags must say what held for that layer.
void release_plugin(plugin_record* plugin, bool lens, bool loaded) {
    lens_count -= lens;
    if (loaded) plugin->Unload();
}

cruiser_plugin* pf_copy(cruiser_plugin* item) {
    layer_mask* mask = std::exchange(item->layer_mask, nullptr); // the caller copies that
    auto* copy = static_cast<cruiser_plugin*>(ImageOf(item, new cruiser_plugin, nullptr));
    // Put back before the result is tested, so a failed copy doesn't cost the layer its mask.
    item->layer_mask = mask;
    if (!copy) return nullptr;
    Attach(copy, item->plugin, item->plugin_flags);
    // HandToHand replaces the handle it is given with a new one. Here that is the lambda's own
    // parameter, so the layer keeps its handle. A null handle counts as copied.
    const auto copied = [](Handle from, Handle& to) { return !from || (HandToHand(&from) == noErr && (to = from)); };
    if (item->rendered) copy->rendered = static_cast<layer*>(duplicate_cruiser(item->rendered, nullptr));
    // The saved pixels must be present in both or in neither; a difference means that their copy
    // failed.
    if (!copy->rendered == !item->rendered && copied(item->data, copy->data) &&
        copied(item->private_data, copy->private_data))
        return copy;
    dispose_cruiser(copy);
    return nullptr;
}

// Always leaves undo records, so the caller must have a step open. If no image can be made, the
// layer stays as it is.
bool pf_to_floater(cruiser_plugin* item) {
    layer* image = ImageOf(item, nullptr, &item->bounds);
    if (image) Replace(item, image, true);
    return image;
}

void pf_options(cruiser_plugin* item) { Tell(item, kFloaterOptions); }

void pf_resize(cruiser* item, const Rect& by) {
    // Here area holds what each side has gained, not a place.
    AIFloaterMessage message;
    message.area = by;
    if (item->kind == CruiserKind::Plugin) Tell(static_cast<cruiser_plugin*>(item), kFloaterResize, message);
}

void pf_private_undo(const plugin_operation& record, bool redo) {
    AIFloaterMessage message;
    message.operation = &record;
    Tell(record.layer, redo ? kFloaterRedo : kFloaterUndo, message);
}

void clear_pfloaters() {
    kinds.clear();
    // The ID is reset along with the menu, and the next kind to be added makes a new one.
    if (const MenuRef menu = GetMenuHandle(std::exchange(MenuIDPFloaters, -1))) DisposeMenu(menu);
}

void pf_variant_load(const unsigned char* identifier) {
    // An empty name leaves the choice alone. A name that isn't loaded is accepted too, and
    // get_current_pfloater then gives -1.
    if (identifier[0]) current_kind = TextOf(identifier);
}

int16_t get_current_pfloater() {
    const auto found = std::ranges::find(kinds, current_kind, &LayerKind::name);
    return static_cast<int16_t>(found == kinds.end() ? -1 : found - kinds.begin());
}

bool pfloater_needs_selection(int16_t kind) {
    return kind >= 0 && kind < std::ssize(kinds) && kinds[static_cast<size_t>(kind)].needs_selection;
}

bool cur_pfloater_needs_selection() { return pfloater_needs_selection(get_current_pfloater()); }

void invoke_AIplugin_floater(int16_t position) {
    if (position < 1 || position > std::ssize(kinds)) return;
    AIFloaterMessage message;
    kinds[static_cast<size_t>(position - 1)].plugin->Send(kFloaterMenuHit, message);
}

COMMAND_HANDLER(revert_to_original, pf_revert_to_original)

void CMDRevertToOriginal(const CMDParams&) { pf_revert_to_original(); }

void CMDInvokeCurrentPluginFloater(const CMDParams&) {
    // Without a current kind this is -1 + 1 = 0, which the range check there refuses.
    if (canvas::main_buffer) invoke_AIplugin_floater(static_cast<int16_t>(get_current_pfloater() + 1));
}
