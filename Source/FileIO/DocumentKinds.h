// The kinds of files that documents are opened from and saved as.
#pragma once

#include "Platform/Basics/Files.h"
#include "Source/Core/Qz/ByteString.h"
#include "Source/Document/DocumentFile.h"

#include <iosfwd>
#include <span>
#include <string>

struct canvas;

// What readers and writers are told.
struct read_request {
    const FSSpec& file;
    bool quiet = false;   // no questions
    bool placing = false; // the picture goes into another document: its pixels carry no selection
    bool report_errors = true;
};
struct write_request {
    canvas& doc; // its file name is that of a new file; document_name is its own
    const TQzString& document_name;
    bool keep_mask = true;      // the selection goes into the file, where the format has room for it
    bool with_resources = true; // what documents keep beside their pixels
    bool ask = true;            // for the format's options
};
enum WriteResult : int16_t { kWritten = 0, kWriteFailed = 1, kWriteCancelled = 3 };

struct document_kind {
    OSType type;
    const char* name;

    // A new document, or null after a message.
    canvas* (*read)(std::istream& in, const read_request& wishes);
    int16_t (*write)(const write_request& wishes); // null for kinds that are only read
    // False for a file of another kind.
    bool (*measure)(std::fstream& in, const FSSpec& file, int16_t& rows, int16_t& columns);
};
std::span<const document_kind> document_kinds();
const document_kind* find_document_kind(int16_t index); // by its place, from 1; null for others
// What the choosers call it. The native kind says there what is good about it.
std::string chooser_name(const document_kind& kind);
inline constexpr int16_t kKindMenu = 6; // no resource has it: the list of a script's steps takes the names from here

// The kind that a name's extension stands for, or None.
int16_t get_file_type(const unsigned char* name);
bool is_right_extension(const unsigned char* name, int16_t index);
void remove_extension(unsigned char* name);
std::string without_extension(const std::string& name); // "poster" of "poster.jpg"; a dot in "St. Ives" stays
void append_extension(unsigned char* name, int16_t index, bool lowercase);
// The type of a file that can be read; report: a message says why it cannot.
bool get_cfs_type(const FSSpec* file, OSType* type, bool report);
inline constexpr int16_t kNoAnswer = 833;  // of one on a network folder that is lost
inline constexpr int16_t kFileGone = 1937; // what say_of_file says of a file that is not there
