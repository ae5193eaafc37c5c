// Reading and writing documents.
#pragma once

#include "Source/Core/Qz/UnicodeString.h"

struct canvas;

// Save, or Save As for a document without a file; false when it was not written.
bool write_file(canvas* doc, bool forceSaveAs, bool saveMask, bool ask);
// Cuts the middle out of a long name.
void shortenFileName(TQzStringUTF8& name, uint32_t longest);

// A path as it stands, not a link. False when nothing was opened.
bool open_document_file(const char* path);
