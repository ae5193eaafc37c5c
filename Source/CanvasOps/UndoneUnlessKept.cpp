/*
 * Notes the document, its changed flag and the stamp of its newest step at the start; Keep or
 * TakeBack then decides once, through End, and a second call finds nothing to do.
 */
#include "Source/CanvasOps/UndoneUnlessKept.h"

#include "Source/CanvasOps/UndoCommands.h"
#include "Source/Document/Picture.h"
#include "Source/Document/Undo/UndoPool.h"
#include "Source/Document/Undo/UndoStep.h"

#include <utility>

UndoneUnlessKept::UndoneUnlessKept()
    : doc_(canvas::main_buffer), outer_(std::exchange(undecided_document, doc_)),
      was_changed_(doc_ ? doc_->dirty : CChangesBool()), last_step_(newest_undo_stamp(doc_)) {}

// The document, when a step has been made since.
canvas* UndoneUnlessKept::End() {
    canvas* doc = std::exchange(doc_, nullptr);
    if (!doc) return nullptr;
    undecided_document = outer_;
    return doc == canvas::main_buffer && newest_undo_stamp(doc) != last_step_ ? doc : nullptr;
}

void UndoneUnlessKept::Keep() {
    canvas* doc = End();
    // While an outer object is undecided about the same document, redo stays, as that one may
    // still take its step back.
    if (doc && doc != undecided_document) forget_redo(*doc);
}

void UndoneUnlessKept::TakeBack() {
    canvas* doc = End();
    if (!doc) return;
    undo(true);
    recorded_.Forget();
    doc->dirty = was_changed_;
    doc->Invalidate();
}
