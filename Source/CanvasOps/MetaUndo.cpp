/*
 * Bundles several undo steps of a document under one group number and one name. The number is in
 * force while the object lives; on destruction the newest steps carrying it are named.
 */
#include "Source/CanvasOps/MetaUndo.h"

#include "Source/Document/Picture.h"
#include "Source/Document/Undo/UndoPool.h"
#include "Source/Framework/StringTable.h"

CMetaUndo::CMetaUndo(canvas* document, const std::wstring& section, const std::wstring& key)
    : document(document), section(section), key(key) {
    start();
}

void CMetaUndo::start() {
    if (!document) return;
    // Inside another CMetaUndo the existing group is used, and the outer one, destroyed later, has
    // the last word on the name.
    previous_group = document->getMetaUndoGroup();
    if (previous_group == 0) document->setMetaUndoGroup(new_undo_group());
}

void CMetaUndo::TakeIn(uint32_t first_stamp, int commands) const {
    for (undo_stack_entry* step : listed<undo_stack_entry>(document->undo_queue)) {
        // The queue runs from the newest step back, so the first older stamp ends the search.
        if (step->stamp < first_stamp) break;
        step->meta_group = document->getMetaUndoGroup();
        step->commands = static_cast<int16_t>(commands);
    }
}

CMetaUndo::~CMetaUndo() {
    if (!document) return;
    const std::wstring name = Tessary::Umbrane::Framework::String::Table::instance()->getString(section, key);
    const int32_t group = document->getMetaUndoGroup();
    for (undo_stack_entry* step : listed<undo_stack_entry>(document->undo_queue)) {
        if (step->meta_group != group) break;
        step->meta_name = name;
    }
    document->setMetaUndoGroup(previous_group);
}

void join_steps_after(canvas* doc, uint32_t stamp, const std::wstring& key) {
    int steps = 0;
    for (const undo_stack_entry* step : listed<undo_stack_entry>(doc->undo_queue))
        steps += step->stamp > stamp;
    // A single step needs no joining and keeps its own name.
    if (steps < 2) return;
    const CMetaUndo one_step(doc, L"Undo", key);
    one_step.TakeIn(stamp + 1, steps);
}
