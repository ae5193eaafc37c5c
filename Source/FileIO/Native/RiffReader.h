// Reading native documents.
#pragma once

#include "Platform/Basics/Files.h"

#include <iosfwd>
#include <vector>

struct canvas;
struct stored_record;

// A new document, or null after a message or when the user gave up. A damaged file gives what can be read, with a
// message, and sets read_in_part. drop_selection: the pixels carry none.
canvas* open_RIFF(std::istream& in, const FSSpec* file, bool with_resources, bool drop_selection);

// What documents keep beside their pixels: the file's resource fork comes before the records of a native file. False
// when some are damaged.
bool read_resources(canvas* doc, const FSSpec* file, std::vector<stored_record>& records);

// Messages of several readers.
inline constexpr int16_t kTooLargeFileMessage = 1910, kLargeVariantMessage = 1912;

// What is to happen to the paths of a file: see convert_paths_reply. The user is asked unless it is to be quiet.
int16_t answer_about_paths(bool quiet);
// Turns the selection paths that older files keep into shapes, or drops them. False when the user gave up.
bool settle_stored_paths(canvas& doc, bool quiet);

// Of the last native document that was read: it has a selection in its pixels; parts of it were lost, and its file must
// not be written over.
extern bool has_selection;
extern bool read_in_part;
// The last answer to whether selection paths become shapes: 0 discard them, 1 convert, 2 cancel, others keep.
extern int16_t convert_paths_reply;
