/*
 * Remembers the active document's newest undo stamp, 0 when it has no step, and its changed flag,
 * so that TakeBack can undo what was added since. TakeBack empties doc_ first, so a second call
 * does nothing.
 */
#include "Source/Document/Undo/UndoneUnlessKept.h"

#include "Source/Document/Picture.h"
#include "Source/Document/Undo/UndoCommands.h"
#include "Source/Document/Undo/UndoPool.h"

#include <utility>

namespace {

uint32_t newest_stamp(const canvas* doc) {
    const undo_stack_entry* step = doc ? newest_undo_step(doc) : nullptr;
    return step ? step->stamp : 0;
}

} // namespace

UndoneUnlessKept::UndoneUnlessKept()
    : doc_(canvas::main_buffer), was_changed_(doc_ && doc_->dirty), last_step_(newest_stamp(doc_)) {}

void UndoneUnlessKept::TakeBack() {
    canvas* doc = std::exchange(doc_, nullptr);
    if (!doc || doc != canvas::main_buffer || newest_stamp(doc) == last_step_) return;
    undo(true);
    rec_undo();
    if (!was_changed_) doc->dirty = false;
    doc->Invalidate();
}
