#include "Source/Document/ChangedFlag.h"

#include "Source/Document/Changes.h"
#include "Source/Document/LayerTree.h"
#include "Source/Document/Picture.h"
#include "Source/Palettes/Lists/Thumbnails.h"
#include "Source/Selections/Masks/Channels.h"

CChangesBool& CChangesBool::operator=(bool changed) {
    value = changed;
    canvas* doc = canvas::main_buffer;
    if (!changed || !doc) return *this;
    note_change(Change::pixels);
    if (!doc->thumbnails) return *this;
    doc->thumbnails->DirtyCombined();
    const mask_entry* entry = doc->get_selected_mask();
    const user_mask* mask = entry ? entry->mask : nullptr;
    if (mask) doc->thumbnails->Dirty(mask);
    if (!doc->current_layer) {
        doc->thumbnails->Dirty(doc);
        return *this;
    }
    CruiserIterator items(&doc->children, true, true);
    while (cruiser* item = items.next_item()) {
        if (!item->selected) continue;
        if (!mask) item->SetCacheDirty(true);
        doc->thumbnails->Dirty(item);                                   // layers move while a mask is chosen, too
        if (item->layer_mask) doc->thumbnails->Dirty(item->layer_mask); // it moves along
    }
    return *this;
}
