// Opening documents from files of every kind, and saving them.
#pragma once

#include "Platform/Basics/Files.h"
#include "Source/Core/Qz/UnicodeString.h"

struct canvas;

// --- Opening

// A file as a new document in a window; asks for one when there is none. name: what to call the document.
bool open_file(const FSSpec* file, bool quiet, bool report_errors, bool add_to_recent, const unsigned char* name);
bool open_file(const FSRef* file, bool quiet, bool report_errors, bool add_to_recent);
// A path as it stands, not a link. False when nothing was opened.
bool open_document_file(const char* path);
// A file of any kind that the desktop handed over: libraries go to their owners. first_print is cleared by the first
// document that is printed.
void auto_open_file(const FSRef* file, bool print, bool skip_libraries, bool* first_print);

// The document of a file, without a window, or null. revert: its contents go into the current document. image_hose: a
// source of nozzles is chosen. choose_only: the file is chosen, copied to `file`, and kChosenOnly comes back.
// full_open: selection paths may become shapes. quiet: no questions. zero_frisket: the picture is to be placed.
// prompt: the title of the chooser.
canvas* read_file(FSSpec* file, bool revert, bool image_hose, bool choose_only, bool full_open, bool quiet,
                  bool zero_frisket, bool report_errors, bool add_to_recent, unsigned char* name,
                  const unsigned char* prompt);
inline canvas* const kChosenOnly = reinterpret_cast<canvas*>(-1);

// --- Saving. False when the document was not written.

// Save, or Save As for a document without a file of its own.
bool write_file(canvas* doc, bool forceSaveAs, bool saveMask, bool ask);
bool save_as(canvas* doc);

// Writes the document under its name and in its format: 0, -1, or the format's own error. The old file stays until the
// new one is whole.
int16_t write_out_file(canvas* doc, int16_t save_mask, bool with_resources, bool keep_backup, bool ask);

// Cuts the middle out of a long name.
void shortenFileName(TQzStringUTF8& name, uint32_t longest);
