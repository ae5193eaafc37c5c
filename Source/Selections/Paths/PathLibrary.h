// The library of selection paths: a resource file of named blocks, each with a small picture.
#pragma once

#include "Platform/Basics/Files.h"
#include "Source/Selections/Paths/PackedPaths.h"

#include <functional>

struct playback_state;

inline constexpr OSType kPathLibraryType = 'KVPF';

bool open_frisket_file(const FSSpec& file); // false, with the old one still open, when it can't be read
void frisket_library_btn_proc();            // lets the user choose one

// Of the current library, which at first is the user's copy of the one that ships. Names are Mac Roman.
std::vector<std::string> frisket_library_items();
path_block frisket_library_item(const std::string& name);  // empty when there is none
Handle frisket_library_thumbnail(const std::string& name); // a pic of the caller's
Handle render_frisket_bw(std::span<const uint8_t> item);   // likewise: black on white, as large as fits

void save_frisket(); // asks for a name for the selected paths of the current document
// Makes an item the selection, moved by a 16.16 offset; with undo, and recorded. A script may be played larger.
bool install_frisket(UmbrEditArea& area, const Fixed* offset, const std::string& name, const path_block& item,
                     const playback_state* larger = nullptr);

// The paths that a document's file holds beside its selection.
void install_frisket_from_file(picture* p, std::span<const uint8_t> block);

void rec_frisket_library_change();            // which library is open, if one is
std::function<void()> keep_frisket_library(); // what it gives opens the present one again
