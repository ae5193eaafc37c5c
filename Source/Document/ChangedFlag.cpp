/*
 * Turns a report of change into refresh notes and stale thumbnails, and tracks which undo step
 * matches the saved document. Commands set the flag while they run; CommandEnds must follow each,
 * since it compares the newest step with that of the command before.
 */
#include "Source/Document/ChangedFlag.h"

#include "Source/Document/Changes.h"
#include "Source/Document/LayerTree.h"
#include "Source/Document/Masks/Channels.h"
#include "Source/Document/Picture.h"
#include "Source/Document/Thumbnails.h"

CChangesBool& CChangesBool::operator=(bool changed) {
    value = changed;
    set_by_command = set_by_command || changed;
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

void CChangesBool::CommandEnds(uint32_t newest_step) {
    // Unchanged means saved as it stands. A change without a new step cannot be undone, so no step
    // leads back any more.
    if (!value)
        saved_step = newest_step;
    else if (set_by_command && newest_step == last_step)
        saved_step.reset();
    set_by_command = false;
    last_step = newest_step;
}

// If the saved step itself goes, its state is what remains once all undo is used up, hence 0. With
// 5 saved, losing 5 gives 0, but losing 7 gives empty.
void CChangesBool::OldestStepGoes(uint32_t step) {
    if (!saved_step || *saved_step > step) return;
    *saved_step == step ? void(saved_step = 0) : saved_step.reset();
}
