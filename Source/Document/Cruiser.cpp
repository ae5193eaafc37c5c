/*
 * Keeps the state that all items of the layer tree share, and the rules for who releases what. An
 * item owns its note, its mask and a flattened cache, which is made on demand and borrows the mask
 * while it exists. Groups release their children through dispose_cruiser, as other owners do. The
 * functions at the end choose a document's current layer and keep the active item in step with it.
 */
#include "Source/Document/Cruiser.h"

#include <cstring>
#include <new>

#include "Source/Core/Utilities.h"
#include "Source/Dialogs/Alerts.h"
#include "Source/Dialogs/Cursors.h"
#include "Source/Document/Changes.h"
#include "Source/Document/DocumentHooks.h"
#include "Source/Document/LayerTree.h"
#include "Source/Document/Masks/LayerMasks.h"
#include "Source/Document/Picture.h"
#include "Source/Document/Thumbnails.h"

cruiser* cruiser::active_cruiser = nullptr;

cruiser::cruiser() = default;

cruiser::cruiser(const cruiser& other) : queue() { *this = other; }

// The queue links are left out, so the target keeps its own place in a list. The note is copied in
// full, but mask and cache are the same objects afterwards, and two destructors would release
// them.
cruiser& cruiser::operator=(const cruiser& other) {
    if (this == &other) return *this;
    kind = other.kind;
    level = other.level;
    selected = other.selected;
    open = other.open;
    is_document = other.is_document;
    offset_h = other.offset_h;
    offset_v = other.offset_v;
    bounds = other.bounds;
    flags = other.flags;
    std::memcpy(name, other.name, sizeof name);
    note.reset();
    if (other.note) AddNote(other.note.get());
    layer_mask = other.layer_mask;
    view_mask = other.view_mask;
    view_mask_only = other.view_mask_only;
    view_mask_over = other.view_mask_over;
    cache_dirty = other.cache_dirty;
    cached_picture = other.cached_picture;
    return *this;
}

// A derived class has already let go of its own members here, a group of its children. The cache
// goes before the mask that it may borrow.
cruiser::~cruiser() {
    CThumbnails::Forget(this);
    document_hooks.item_replaced(this, nullptr);
    if (flags & kCruiserCloneReference) note_change(Change::clone_source);
    DestroyLMCache();
    dispose_layer_mask(this);
}

void cruiser::Dispose() { delete this; }

void cruiser::TakePlaceOf(const cruiser& other) {
    constexpr uint32_t kOfAnyKind = kCruiserHidden | kCruiserCloneReference | kCruiserLocked | kMapBits;
    // Other bits stay: 0x40002 with 0x40 from the other gives 0x42, still filled, now hidden and
    // no longer locked.
    flags = (flags & ~kOfAnyKind) | (other.flags & kOfAnyKind);
    for (cruiser* member : with_members(this)) // of a group each has its own eye and lock
        member->flags |= other.flags & (kCruiserHidden | kCruiserLocked);
    if (other.note) AddNote(other.note.get());
    document_hooks.item_replaced(&other, this);
}

// A null text leaves an empty note, not none. The buffer is reused, and 256 bytes hold the length
// and the longest text of 255.
void cruiser::AddNote(const unsigned char* text) {
    if (!note) {
        note.reset(new (std::nothrow) unsigned char[256]());
        if (!note) {
            stop_alert(kNoMemoryMessage);
            return;
        }
    }
    if (text)
        pstrcpy(note.get(), text);
    else
        note[0] = 0;
}

// Not a plain getter: without a cache it also sets the flag. CreateLMCache stores none for an
// image layer.
bool cruiser::GetCacheDirty() {
    if (!cached_picture) cache_dirty = true;
    return cache_dirty;
}

// Forgets without releasing, so it is for copies only; the owner would lose its mask and cache.
void cruiser::CleanLMAttr() {
    layer_mask = nullptr;
    cached_picture = nullptr;
    cache_dirty = true;
}

void cruiser::DestroyLMCache() {
    if (!cached_picture) return;
    cached_picture->layer_mask = nullptr; // the mask is the item's own, lent for drawing
    dispose_cruiser(cached_picture);
    cached_picture = nullptr;
    cache_dirty = true;
}

// The old cache is gone even if the new one fails, so pointers to it must not be kept across this
// call.
picture* cruiser::CreateLMCache() {
    DestroyLMCache();
    if (kind == CruiserKind::Layer) return static_cast<picture*>(this);
    picture* cache = document_hooks.flattened(this);
    if (!cache) return nullptr;
    cache_dirty = false;
    cached_picture = cache;
    return cache;
}

cruiser_group::cruiser_group() { initqueue(&children); }

cruiser_group::~cruiser_group() { free_records<cruiser>(children, dispose_cruiser); }

void dispose_cruiser(cruiser* item) {
    if (item) item->Dispose();
}

cruiser_group* make_empty_cruiser_group() {
    WaitCursor wait;
    auto* group = new (std::nothrow) cruiser_group;
    // The default kind is Layer, which CreateLMCache would cast to a picture.
    if (group) group->kind = CruiserKind::Group;
    return group;
}

cruiser* set_floating_picture(canvas* doc, cruiser* item) {
    if (item && item->flags & kCruiserCloneReference) {
        document_hooks.clone_source_chosen();
        doc->InvalidateEmbeddedCloneSource();
    }
    doc->current_layer = item;
    doc->dirty = true;
    doc->selected = !item;
    if (item) {
        item->selected = true;
    } else {
        doc->floater_mask_on = false;
        doc->floater_mask_inverted = false;
    }
    // Other documents leave the active item alone, and the result is then still that of the main
    // buffer.
    if (doc == canvas::main_buffer) {
        cruiser::active_cruiser = item;
        note_change(Change::layers);
    }
    return cruiser::active_cruiser;
}

void reset_active_cruiser() {
    canvas* doc = canvas::main_buffer;
    if (doc) cruiser::active_cruiser = doc->current_layer ? doc->current_layer : doc;
}
