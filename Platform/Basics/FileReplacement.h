// New contents for a file, written beside it and renamed over it when they are complete. A program killed at any moment
// leaves the old or the new file whole.
#pragma once

#include "Platform/Basics/Types.h"

#include <cstdint>
#include <span>
#include <string>

class FileReplacement {
public:
    explicit FileReplacement(const std::string& path);
    ~FileReplacement(); // without Commit nothing has happened
    FileReplacement(const FileReplacement&) = delete;
    FileReplacement& operator=(const FileReplacement&) = delete;

    void Write(std::span<const uint8_t> bytes);
    void CopyFrom(int file, uint64_t offset, uint64_t count); // an end before `count` is an error
    int File() const { return file_; }                        // for other ways of writing
    OSErr Error() const { return error_; }

    // Flushes and renames; the first error of all steps. The descriptor of the new file goes to `keep`, if wanted.
    OSErr Commit(int* keep = nullptr);

private:
    bool OpenBeside();

    std::string target_;
    std::string beside_;
    int file_ = -1;
    OSErr error_ = noErr;
};

// While it lives, no other program that asks for its turn replaces the file: what was just read can be written anew.
// One that takes longer than a second is not waited for.
class FileTurn {
public:
    explicit FileTurn(const std::string& path);
    ~FileTurn();
    FileTurn(const FileTurn&) = delete;
    FileTurn& operator=(const FileTurn&) = delete;

private:
    int file_ = -1;
};

// What the system's error number means to the program.
OSErr ErrorFromSystem(int error);
inline constexpr OSErr fileBoundsErr = -1309;              // larger than the disk can hold in one file
inline constexpr char kReplacementPrefix[] = ".~umbrane "; // names that folder walks leave out
