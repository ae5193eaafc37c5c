// Before its dialog opens, a command may have to change the picture, like turning a text into pixels. When the dialog
// is cancelled, the picture is to be as it was.
#pragma once

#include "Source/Document/ChangedFlag.h"
#include "Source/Scripting/RecordedDocuments.h"

#include <cstdint>

struct canvas;

// Stands before that change. Unless the user agrees, the step of undo that has been made since is taken back,
// also out of the script that is being recorded.
class UndoneUnlessKept {
public:
    UndoneUnlessKept();
    UndoneUnlessKept(const UndoneUnlessKept&) = delete;
    UndoneUnlessKept& operator=(const UndoneUnlessKept&) = delete;
    ~UndoneUnlessKept() { TakeBack(); }

    void Keep();
    void TakeBack();

private:
    canvas* End();

    canvas* doc_; // null when there is nothing to take back any more
    const canvas* outer_;
    CChangesBool was_changed_;
    uint32_t last_step_; // its stamp
    RecordedChanges recorded_;
};
