// Reading documents from files and writing them.
#pragma once

// A path as it stands, not a link. False when nothing was opened.
bool open_document_file(const char* path);
