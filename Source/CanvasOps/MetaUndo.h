// Binds the steps of one command into a group that undo and redo treat as one.
#pragma once

#include <cstdint>
#include <string>

struct canvas;

// Lives as long as the command. The group's name is looked up in the string table at the end.
class CMetaUndo {
public:
    CMetaUndo(canvas* document, const std::wstring& section, const std::wstring& key);
    CMetaUndo(const CMetaUndo&) = delete;
    CMetaUndo& operator=(const CMetaUndo&) = delete;
    ~CMetaUndo();

    // Steps that are finished join the group, from the one with this stamp on. A script plays so many commands in place
    // of the group.
    void TakeIn(uint32_t first_stamp, int commands) const;

private:
    void start();

    canvas* document;
    std::wstring section;
    std::wstring key;
    int32_t previous_group = 0;
};

// The steps after the one with this stamp become a group of that name.
void join_steps_after(canvas* doc, uint32_t stamp, const std::wstring& key);
