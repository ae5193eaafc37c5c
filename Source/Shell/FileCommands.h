// What the File menu does with documents. Commands that need one do nothing when none is open.
#pragma once

#include "Platform/Basics/Files.h"

#include <string>
#include <string_view>

struct canvas;

// --- New documents

// Asks for size and paper first. Kind 1 is the scratch pad of the brush creator, which asks nothing.
void do_file_new(int kind);
void new_blank_page(); // white, as large as the last new picture
void do_brush_lab();   // shows the scratch pad, or makes it

// --- Opening

// Asks for a file when there is none. prompt: the chooser's title.
void open_document(const FSSpec* file, bool addToRecent, const unsigned char* prompt = nullptr);
void do_file_open();
void open_recent_document(int16_t menuItem);
void open_recent_document_at(size_t index); // in their list
void do_file_place();                       // a picture as a layer of the document

// Opens the window of a document that was read from a file. False, with the document gone, when there can't be one.
bool show_read_document(canvas* doc);
// Makes image layers of what a stored document keeps in other forms.
void Preprocess();

// --- Saving

// False when the document was not saved. askWhenMissing: a document whose file has gone asks for a name.
bool do_file_save(bool addToRecent, bool askWhenMissing, bool warnLosses);
void do_file_save_as();
// Saves changes under the next number: "harbour.rif", "harbour_001.rif", "harbour_002.rif".
void do_iterative_save();
// The name of the next one, in UTF-8; empty when there is none.
std::string next_iteration(std::string_view name);
bool do_file_revert(bool noConfirm);  // false when it stays, as the user or the lost file wants it
void document_was_saved(canvas& doc); // or stands as it was: its title and the menus follow

// --- Paths for recorded commands

// UTF-8 behind a length byte. False for a path that does not fit; it is not recorded then.
bool filepath(const FSSpec& file, unsigned char* path);
