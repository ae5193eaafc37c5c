#include "Source/Document/Undo/UndoneUnlessKept.h"

#include "Source/Document/Picture.h"
#include "Source/Document/Undo/UndoCommands.h"

#include <utility>

UndoneUnlessKept::UndoneUnlessKept()
    : doc_(canvas::main_buffer), was_changed_(doc_ && doc_->dirty), last_step_(doc_ ? get_undo_checkpoint() : nullptr) {
}

void UndoneUnlessKept::TakeBack() {
    canvas* doc = std::exchange(doc_, nullptr);
    if (!doc || doc != canvas::main_buffer || get_undo_checkpoint() == last_step_) return;
    undo(true);
    rec_undo();
    if (!was_changed_) doc->dirty = false;
    doc->Invalidate();
}
