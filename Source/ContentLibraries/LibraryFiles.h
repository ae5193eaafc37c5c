// Which library of each kind is current, and changing to another. Papers, gradients and weaves are worked on in the
// user's own copies of what ships. Patterns and nozzles come from two libraries at once: one that is only read, and
// the user's, which takes what is added.
#pragma once

#include "Source/ContentLibraries/LibraryKinds.h"
#include "Source/ContentLibraries/PortfolioItems.h"

class PortfolioFolder;
enum class ContentDomain : uint8_t;

// At the start, after the papers: opens all but the weaves, which wait until they are first shown, and takes the item
// of each that was chosen last. A library that cannot be had is reported and stays empty.
void init_libraries();
void init_weaves();

// The place of a library among what ships, or among the user's own.
LibraryPlace library_in(ContentDomain domain, const std::string& name);

// Of papers, gradients, weaves, patterns, nozzles and the portfolio. Scripts know a library by this name; those that
// they bring along lie beside it.
LibraryPlace current_library(LibraryKind kind);
std::string current_item_name(LibraryKind kind);

// Makes a file the current library of its kind, and shows its items. Of patterns and nozzles it takes the place of the
// user's own. False after a message; the library before is then still current.
bool switch_library(LibraryKind kind, const LibraryPlace& file);
// The same for a file of any type that the desktop hands over.
bool open_library_file(OSType type, const FSSpec& file);
// Libraries of brushes, looks, selections and scripts, colours and workspaces.
bool open_other_library_file(OSType type, const FSSpec& file);

// What the user does: chooses a file, or goes back to what shipped. True when a library was made current.
bool choose_library(LibraryKind kind);
bool restore_default_library(LibraryKind kind);

// --- Resource files; -1 when none is open

int16_t GetRampRsrcid();
int16_t GetWeavingRsrcid();
int16_t library_rsrcid(LibraryKind kind);
// As the program brought it, whatever the user has saved under its name. Empty when it brought none.
std::vector<uint8_t> shipped_record(LibraryKind kind, const std::string& name);

// --- Patterns and nozzles

PortfolioFolder& library_pair(LibraryKind kind);
// Looks in both libraries, in the user's first when asked to.
StoredItem find_in_pair(LibraryKind kind, const std::string& name, bool users_first = false);
portfolio_port* writable_user_port(LibraryKind kind); // null when nothing can be added
std::vector<std::string> users_items(LibraryKind kind);
// Whether the user's library has no item of this name, or the user answers the alert by having it replaced.
bool may_take_name(LibraryKind kind, const std::string& name, int16_t question);
