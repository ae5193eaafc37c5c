// Choosing layers leaves a picture as it was saved, although its file remembers the choice.
#pragma once

#include "Source/CanvasOps/UndoCommands.h"
#include "Source/Document/Picture.h"
#include "Source/Document/Undo/UndoPool.h"

// Around whatever the user does to choose. What that ends, like the typing of a text, leaves a step of undo and counts.
class SavedStateGuard {
public:
    explicit SavedStateGuard(canvas* doc) : doc(doc), was_changed(doc ? doc->dirty : CChangesBool()) {}
    ~SavedStateGuard() {
        if (!doc) return;
        if (newest_undo_stamp(doc) == last_step)
            doc->dirty = was_changed;
        else
            note_if_as_saved(*doc); // an empty text that was left went with its step
    }
    SavedStateGuard(const SavedStateGuard&) = delete;
    SavedStateGuard& operator=(const SavedStateGuard&) = delete;

private:
    canvas* const doc;
    const CChangesBool was_changed;
    const uint32_t last_step = newest_undo_stamp(doc);
};
