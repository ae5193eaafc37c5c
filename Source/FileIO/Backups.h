// What stands on the disk when a file is saved. The program replaces only what it has itself written there: whatever
// else it finds is somebody's work, also when it was opened here, and stays as a backup.
#pragma once

#include "Platform/Basics/Types.h"

#include <optional>
#include <string>
#include <string_view>

// A file at some moment, as far as that can be told without reading it.
struct FileVersion {
    int64_t size = 0, written = 0; // bytes, nanoseconds
    friend bool operator==(const FileVersion&, const FileVersion&) = default;
};
std::optional<FileVersion> version_on_disk(const std::string& path); // empty without a file

// What a document is made from, taken before it was read; and what the program has just written.
void note_read_version(const std::string& path, const std::optional<FileVersion>& version);
void note_written_version(const std::string& path);
// What it has only changed in place stays somebody else's when it was.
void note_changed_version(const std::string& path);
// Before a document is saved again where it was read. Who paints by turns with somebody else, or on two computers,
// would get one more backup with each turn: only the first version from elsewhere stays for good, a later one until the
// next is opened and saved, and none when backups aren't wanted.
void take_over_read_version(const std::string& path, bool wanted);

// A name with its middle cut out as far as the folder asks for it, with so many bytes to follow.
std::string name_with_room(const std::string& folder, const std::string& name, size_t more);
// What the names of the file's backups begin with.
std::string backup_stem(const std::string& path);
// To be called before another file takes this one's place. It stays as a backup when that is wanted, and always when it
// is somebody else's version; only a backup of the program's own gives way to another. False when the file must stay:
// that version can't be kept, or the file may not be replaced. `kept` takes the backup's path.
bool keep_replaced_file(const std::string& path, bool wanted, std::string& kept);
// To be called when no other file has taken it: the backup goes again.
void take_back_backup(const std::string& kept, const std::string& path);

// Lives while a whole file is written that isn't a document, like one that the user has named in a dialog. When nothing
// comes of that, the file is there as before, without a backup.
class FileOfUser {
public:
    explicit FileOfUser(const std::string& path);
    ~FileOfUser();
    FileOfUser(const FileOfUser&) = delete;
    FileOfUser& operator=(const FileOfUser&) = delete;

    explicit operator bool() const { return is_free_; } // else it must not be written

private:
    const std::string path_;
    const std::optional<FileVersion> before_;
    std::string backup_;
    const bool is_free_;
};
// The same for a whole file at once.
OSErr write_file_of_user(const std::string& path, std::string_view contents);
