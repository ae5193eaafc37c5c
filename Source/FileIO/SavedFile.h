// The file that a document is being written to, whatever its format.
#pragma once

#include "Platform/Basics/Types.h"

#include <fstream>
#include <string>

struct canvas;

inline constexpr int16_t kDiskFullMessage = 1935;

// Is deleted again unless it was closed with all of it on the disk.
class SavedFile {
public:
    // Makes the document's file, empty, when there is room for it; the sign of the size does not matter. A message says
    // why not.
    SavedFile(const canvas& doc, int64_t size, OSType type);
    ~SavedFile();
    SavedFile(const SavedFile&) = delete;
    SavedFile& operator=(const SavedFile&) = delete;

    explicit operator bool() const { return disk_.is_open(); }
    std::ostream& operator*() { return out_; }
    std::ostream* operator->() { return &out_; }
    // Goes on with a part of another file. False when that cannot be had; what is written next takes its place.
    bool CopyFrom(int file, int64_t place, int64_t size);
    bool Close(); // says so when anything has failed

private:
    // Streams say only that something has failed.
    class Disk : public std::filebuf {
    public:
        int error = 0; // the system's first

    private:
        int_type overflow(int_type character) override;
        std::streamsize xsputn(const char* bytes, std::streamsize count) override;
        int sync() override;
        void Note(bool failed);
    };

    const std::string path_, name_; // for the time being, and that of the document
    Disk disk_;
    std::ostream out_{&disk_};
    int copies_ = -1; // the same file, for the system to copy into
};

// While a document has a name for the time being: the one that its file will have on the disk.
extern std::string name_being_saved;
// That name, or the document's own.
std::string final_name_on_disk(const canvas& doc);

// With memory and the disk for temporary files full, some of what was painted has been given up; where that disk fails,
// some may not have come back from it. Once that is noticed it is told, and no document is written over its file any
// more: Save asks for another name. False when nothing was lost.
bool tell_lost_paint();

// Say that a file cannot be made or written, and why if that can be told.
void say_not_created(const std::string& folder, const std::string& name);
void say_not_written(OSErr error, const std::string& path);
