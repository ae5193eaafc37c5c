// The library of papers: a resource file with a record and an icon for each.
#pragma once

#include "Source/ContentLibraries/LibraryKinds.h"

#include <span>

inline constexpr ResType kColouredPaper = 'KVFP'; // the records of old libraries

// Makes a library current. Another file than the user's own is copied over that. False, after a message, when it can't
// be had or holds no papers.
bool open_grain_file(const LibraryPlace& file);
// Opens the user's papers when the program starts, and takes the first one.
bool init_papers();
void change_paper_lib(); // after changes of the library: its icons, its selector, and a paper of it
// With its icon, in place of a paper of that name. False when it cannot be written.
bool store_paper(const std::string& name, std::span<const uint8_t> record);
// Adds the papers of another library to the open one. Of two different ones with a name, the new one gets a number.
bool append_papers(const LibraryPlace& from);

// The user chooses another library, or goes back to the one that ships; false when none was opened.
bool do_paper_library();
bool paper_library_default_proc();

int16_t GetGrainRsrcid();           // the open file, or -1
extern std::string grain_file_name; // its name
extern bool grain_old_style;        // its papers are in colour
