// Reading native documents.
#pragma once

#include "Platform/Basics/Files.h"

#include <iosfwd>

struct canvas;
class riff_reader;

// A new document, or null after a message or when the user gave up. A damaged file gives what could be read, says so,
// and the document's incomplete flag is set.
// ask_about_paths: offer to make shapes of the file's selection paths; quiet: with the last answer. drop_selection: the
// pixels carry none.
canvas* open_RIFF(std::istream& in, const FSSpec* file, bool revert, bool with_resources, bool ask_about_paths,
                  bool quiet, bool drop_selection);

// What documents keep beside their pixels, from a file's resource fork, or from a native file's section. False when the
// user gave up.
bool read_resources(canvas* doc, const FSSpec* file, riff_reader* section, bool skip_paths, bool ask_about_paths,
                    bool quiet);

// Whether the last native document that was read has a selection in its pixels.
extern bool has_selection;
// The last answer to whether selection paths become shapes: 0 discard them, 1 convert, 2 cancel, others keep.
extern int16_t convert_paths_reply;
