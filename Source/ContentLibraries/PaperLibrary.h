// The library of papers: a resource file with a record and an icon for each.
#pragma once

#include "Source/ContentLibraries/ItemSelector.h"

#include <cstdint>

// Makes a library current, by the file's Mac Roman name and folder. Another file than the user's own is copied over
// that. False, after a message, when it can't be had or holds no papers.
bool open_grain_file(const std::string& name, int16_t vRefNum, int32_t dirID);
// Opens the user's papers when the program starts, and takes the first one.
bool init_papers();

// Back to the papers that ship; false when they can't be had.
bool paper_library_default_proc();

int16_t GetGrainRsrcid();           // the open file, or -1
extern std::string grain_file_name; // its name
extern bool grain_old_style;        // its papers are in colour
extern bool grain_modified;         // it is no longer as it came

// The papers of the current library.
class CPaperSelector : public ItemSelector {
public:
    static CPaperSelector* getInstance();
    void ResetData() override;
    void OnSelectionChanged() override;
};
void update_paper_selector(); // after changes of the library
void goto_texture_by_key(const std::string& paper);
