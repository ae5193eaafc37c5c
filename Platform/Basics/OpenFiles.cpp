/*
 * Keeps a table from small file numbers to open files and carries out reads, writes and size
 * changes on the data forks among them. An entry made by `GiveFileNumber` alone belongs to a
 * resource file and has no fork; `OpenFile` adds one, and the calls on forks answer rfNumErr
 * without it. Each fork has its own mark, moved here, while the system is told the place with
 * every read and write. Before its first write or change of size a fork tells the listener, which
 * may empty the file, so places and sizes are worked out only after that.
 */
#include "Platform/Basics/OpenFiles.h"

#include "Platform/Basics/FileReplacement.h"
#include "Platform/Basics/FileTable.h"
#include "Platform/Basics/Files.h"

#include <algorithm>
#include <cerrno>
#include <fcntl.h>
#include <filesystem>
#include <map>
#include <memory>
#include <sys/stat.h>
#include <unistd.h>

namespace {

// Owns its descriptor, which closes with it. Device and inode identify the file itself, whatever
// name it was opened by.
struct Fork {
    int file = -1;
    int8_t permission = fsRdPerm;
    dev_t device = 0;
    ino_t inode = 0;
    int64_t position = 0;
    // Set before the listener is called, so that it hears of this fork once at most.
    bool changed = false;

    ~Fork() {
        if (file >= 0) close(file);
    }
    // `OpenFile` has turned fsCurPerm into one of the others before it is stored here.
    bool Writes() const { return permission != fsRdPerm; }
};

struct NumberedFile {
    uint32_t node = 0;
    std::unique_ptr<Fork> fork; // none for a resource file
};

std::map<int16_t, NumberedFile>& TheOpenFiles() {
    static std::map<int16_t, NumberedFile> files;
    return files;
}
void (*dataChangeListener)(const std::string&) = nullptr;

// Null both for a number that isn't taken and for one that a resource file has.
Fork* ForkOf(int16_t refNum) {
    const auto found = TheOpenFiles().find(refNum);
    return found == TheOpenFiles().end() ? nullptr : found->second.fork.get();
}

OSErr SizeOf(const Fork& fork, int64_t* size) {
    struct stat found {};
    if (fstat(fork.file, &found) != 0) return ErrorFromSystem(errno);
    *size = found.st_size;
    return noErr;
}

// Where a request begins; before the start of the file is an error.
OSErr PlaceOf(const Fork& fork, uint16_t mode, int64_t offset, int64_t* place) {
    // Asked afresh from the system, since others may have made the file longer or shorter.
    int64_t size = 0;
    if (const OSErr error = SizeOf(fork, &size)) return error;
    // The lowest two bits choose the mode; higher ones are ignored. In a file of 100 bytes, -10
    // from the end gives 90, while -101 gives -1 and so posErr.
    switch (mode & 3) {
    case fsAtMark:
        *place = fork.position;
        break;
    case fsFromStart:
        *place = offset;
        break;
    case fsFromLEOF:
        *place = size + offset;
        break;
    default:
        *place = fork.position + offset;
        break;
    }
    return *place < 0 ? posErr : noErr;
}

// Desktops delete by moving a file there: the one of the user's folder, or that of another disk.
bool WentToTrash(const Fork& fork, const std::string& opened) {
    // Keeps a failure from throwing. The path is then empty, lies in no trash, and the answer is
    // false.
    std::error_code unknown;
    const std::string now = std::filesystem::read_symlink("/proc/self/fd/" + std::to_string(fork.file), unknown);
    const auto lies_in = [&](const char* folder) { return now.find(folder) != std::string::npos; };
    // A file that still has the path it is known by doesn't count, even if that lies in the trash.
    return now != opened && (lies_in("/Trash/files/") || lies_in("/.Trash"));
}

void TellOfChange(int16_t refNum, Fork& fork) {
    if (fork.changed) return;
    fork.changed = true;
    if (dataChangeListener) dataChangeListener(PathOfOpenFile(refNum));
}

} // namespace

// Takes the lowest free number and the entry with it: with 2, 3 and 5 in use it gives 4. The
// number stays taken until `FreeFileNumber`.
int16_t GiveFileNumber(const std::string& path) {
    auto& files = TheOpenFiles();
    int16_t number = 2; // low ones first, so that runs are alike
    while (files.contains(number) && number < INT16_MAX)
        ++number;
    // The loop also ends at the highest number, which may itself be taken.
    if (files.contains(number)) return 0;
    files[number].node = NodeNumber(path);
    return number;
}

// Erasing the entry closes the descriptor of a data fork. That of a resource file belongs to its
// `ResourceFile` and is not touched.
void FreeFileNumber(int16_t refNum) { TheOpenFiles().erase(refNum); }

std::string PathOfOpenFile(int16_t refNum) {
    const auto found = TheOpenFiles().find(refNum);
    return found == TheOpenFiles().end() ? std::string() : PathOfNode(found->second.node);
}

bool WasDeleted(int16_t refNum) {
    const Fork* fork = ForkOf(refNum);
    struct stat found {};
    if (!fork || fstat(fork->file, &found) != 0) return false;
    // No links are left when the name was removed or another file was renamed over it; the
    // descriptor still reaches the old contents.
    return found.st_nlink == 0 || WentToTrash(*fork, PathOfOpenFile(refNum));
}

int64_t LastWriting(int16_t refNum) {
    const Fork* fork = ForkOf(refNum);
    struct stat found {};
    if (!fork || fstat(fork->file, &found) != 0) return 0;
    // 5 seconds and 7 nanoseconds give 5,000,000,007. Zero stands for a fork that isn't open or
    // can't be asked.
    return int64_t{found.st_mtim.tv_sec} * 1'000'000'000 + found.st_mtim.tv_nsec;
}

OSErr CopyOpenFile(int16_t refNum, const std::string& to) {
    const Fork* fork = ForkOf(refNum);
    if (!fork) return rfNumErr;
    int64_t size = 0;
    if (const OSErr error = SizeOf(*fork, &size)) return error;
    FileReplacement copy(to);
    // Read through the descriptor, so no name is needed, and from the start, wherever the mark is.
    copy.CopyFrom(fork->file, 0, static_cast<uint64_t>(size));
    return copy.Commit();
}

bool IsOpenForWriting(const std::string& path) {
    struct stat found {};
    if (stat(path.c_str(), &found) != 0) return false;
    // Compares the file and not the name, so a link to it is recognised too. Only forks opened by
    // this program are known here.
    return std::ranges::any_of(TheOpenFiles(), [&](const auto& entry) {
        const Fork* fork = entry.second.fork.get();
        return fork && fork->Writes() && fork->inode == found.st_ino && fork->device == found.st_dev;
    });
}

void SetDataChangeListener(void (*listener)(const std::string&)) { dataChangeListener = listener; }

OSErr OpenFile(const std::string& path, int8_t permission, int16_t* refNum) {
    *refNum = 0;
    if (path.empty()) return fnfErr;
    struct stat found {};
    if (stat(path.c_str(), &found) != 0) return ErrorFromSystem(errno);
    if (!S_ISREG(found.st_mode)) return notAFileErr;
    // Both are asked because `access` lets the superuser write even where the owner's bit is off.
    const bool writable = (found.st_mode & S_IWUSR) && access(path.c_str(), W_OK) == 0;
    // Whoever leaves the choice open gets writing if it is possible and nobody here writes yet,
    // and reading otherwise, but not opWrErr.
    if (permission == fsCurPerm) permission = writable && !IsOpenForWriting(path) ? fsRdWrPerm : fsRdPerm;
    if (permission != fsRdPerm) {
        if (!writable) return permErr;
        // Only fsRdWrShPerm may join another writer.
        if (permission != fsRdWrShPerm && IsOpenForWriting(path)) return opWrErr;
    }
    auto fork = std::make_unique<Fork>();
    fork->file = open(path.c_str(), (permission == fsRdPerm ? O_RDONLY : O_RDWR) | O_CLOEXEC);
    if (fork->file < 0) return ErrorFromSystem(errno);
    fork->permission = permission;
    fork->device = found.st_dev;
    fork->inode = found.st_ino;
    *refNum = GiveFileNumber(path);
    // The fork was not handed over yet, so its descriptor closes on return.
    if (*refNum == 0) return tmfoErr;
    TheOpenFiles()[*refNum].fork = std::move(fork);
    return noErr;
}

OSErr FSpOpenDF(const FSSpec* spec, int8_t permission, int16_t* refNum) {
    return OpenFile(PathFromSpec(*spec), permission, refNum);
}
OSErr HOpenDF(int16_t vRefNum, int32_t dirID, ConstStr255Param name, int8_t permission, int16_t* refNum) {
    return OpenFile(PathFromParts(vRefNum, dirID, name), permission, refNum);
}

OSErr FSCloseFork(int16_t refNum) {
    // Also keeps the number of a resource file from being freed here.
    if (!ForkOf(refNum)) return rfNumErr;
    FreeFileNumber(refNum);
    return noErr;
}

OSErr FSReadFork(int16_t refNum, uint16_t positionMode, int64_t positionOffset, uint32_t count, void* buffer,
                 uint32_t* actual) {
    if (actual) *actual = 0;
    Fork* fork = ForkOf(refNum);
    if (!fork) return rfNumErr;
    int64_t place = 0;
    if (const OSErr error = PlaceOf(*fork, positionMode, positionOffset, &place)) return error;
    uint32_t done = 0;
    // `pread` may give less than was asked, so it goes on until the count is reached or the file
    // ends. With the mark at 90 of 100 bytes, a request for 20 gives 10, leaves the mark at 100
    // and answers eofErr.
    while (done < count) {
        const ssize_t got = pread(fork->file, static_cast<char*>(buffer) + done, count - done, place + done);
        if (got < 0 && errno == EINTR) continue;
        // The mark stays where it was and `actual` stays 0.
        if (got < 0) return ErrorFromSystem(errno);
        if (got == 0) break;
        done += static_cast<uint32_t>(got);
    }
    fork->position = place + done;
    if (actual) *actual = done;
    return done < count ? eofErr : noErr;
}

OSErr FSWriteFork(int16_t refNum, uint16_t positionMode, int64_t positionOffset, uint32_t count, const void* buffer,
                  uint32_t* actual) {
    if (actual) *actual = 0;
    Fork* fork = ForkOf(refNum);
    if (!fork) return rfNumErr;
    if (!fork->Writes()) return wrPermErr;
    // Has to come before `PlaceOf`: the listener may empty the file, and a place counted from its
    // end would then be wrong.
    TellOfChange(refNum, *fork);
    int64_t place = 0;
    if (const OSErr error = PlaceOf(*fork, positionMode, positionOffset, &place)) return error;
    OSErr error = noErr;
    uint32_t done = 0;
    while (done < count && error == noErr) {
        const ssize_t put = pwrite(fork->file, static_cast<const char*>(buffer) + done, count - done, place + done);
        if (put > 0) {
            done += static_cast<uint32_t>(put);
        } else if (errno != EINTR) {
            error = put == 0 ? dskFulErr : ErrorFromSystem(errno);
        }
    }
    // Holds after an error as well: the mark and `actual` cover what was written until then.
    fork->position = place + done;
    if (actual) *actual = done;
    return error;
}

OSErr FSFlushFork(int16_t refNum) {
    const Fork* fork = ForkOf(refNum);
    if (!fork) return rfNumErr;
    // A fork opened for reading has nothing to put on the disk.
    return fork->Writes() && fsync(fork->file) != 0 ? ErrorFromSystem(errno) : noErr;
}

OSErr FSGetForkPosition(int16_t refNum, int64_t* position) {
    const Fork* fork = ForkOf(refNum);
    if (!fork) return rfNumErr;
    *position = fork->position;
    return noErr;
}

OSErr FSSetForkPosition(int16_t refNum, uint16_t positionMode, int64_t positionOffset) {
    Fork* fork = ForkOf(refNum);
    if (!fork) return rfNumErr;
    int64_t place = 0, size = 0;
    if (const OSErr error = PlaceOf(*fork, positionMode, positionOffset, &place)) return error;
    if (const OSErr error = SizeOf(*fork, &size)) return error;
    // The mark may stand right at the end but not beyond it; it stays unchanged when refused.
    if (place > size) return eofErr;
    fork->position = place;
    return noErr;
}

OSErr FSGetForkSize(int16_t refNum, int64_t* size) {
    const Fork* fork = ForkOf(refNum);
    return fork ? SizeOf(*fork, size) : rfNumErr;
}

OSErr FSSetForkSize(int16_t refNum, uint16_t positionMode, int64_t positionOffset) {
    Fork* fork = ForkOf(refNum);
    if (!fork) return rfNumErr;
    if (!fork->Writes()) return wrPermErr;
    // First again, since both the place and the old size are wanted as they are after the
    // listener.
    TellOfChange(refNum, *fork);
    int64_t place = 0, size = 0;
    if (const OSErr error = PlaceOf(*fork, positionMode, positionOffset, &place)) return error;
    if (const OSErr error = SizeOf(*fork, &size)) return error;
    if (ftruncate(fork->file, place) != 0) return ErrorFromSystem(errno);
    // Room for a longer file is taken now, so that a full disk is known at once.
    if (place > size)
        if (const int error = posix_fallocate(fork->file, size, place - size); error == ENOSPC) {
            // Back to the old length, so that a refused request leaves the size as it was.
            const int undone = ftruncate(fork->file, size);
            return undone == 0 ? dskFulErr : ErrorFromSystem(errno);
        }
    // A mark at 80 moves to 50 when the file is cut to 50; a longer file leaves it alone.
    fork->position = std::min(fork->position, place);
    return noErr;
}

OSErr AllocateFork(int16_t refNum, int64_t bytes) {
    const Fork* fork = ForkOf(refNum);
    if (!fork) return rfNumErr;
    int64_t size = 0;
    if (const OSErr error = SizeOf(*fork, &size)) return error;
    // Sets blocks aside behind the end while the length stays the same. A file system that can't
    // do this is no error, as later writes take their room themselves.
    if (fallocate(fork->file, FALLOC_FL_KEEP_SIZE, size, bytes) == 0 || errno == EOPNOTSUPP) return noErr;
    return ErrorFromSystem(errno);
}
