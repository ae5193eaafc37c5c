#include "Platform/Basics/FileReplacement.h"

#include "Platform/Basics/FileAccess.h"
#include "Platform/Basics/Files.h"

#include <algorithm>
#include <cerrno>
#include <cstdlib>
#include <cstring>
#include <fcntl.h>
#include <sys/file.h>
#include <sys/resource.h>
#include <sys/stat.h>
#include <unistd.h>
#include <utility>

// Files may not grow as the user likes, whatever room there is.
static bool IsLimitOfUser() {
    rlimit limit{};
    return getrlimit(RLIMIT_FSIZE, &limit) == 0 && limit.rlim_cur != RLIM_INFINITY;
}

OSErr ErrorFromSystem(int error) {
    switch (error) {
    case 0:
        return noErr;
    case ENOENT:
        return fnfErr;
    case ENOTDIR:
        return dirNFErr;
    case EEXIST:
        return dupFNErr;
    case ENOSPC:
    case EDQUOT:
        return dskFulErr;
    case EFBIG:
        return IsLimitOfUser() ? dskFulErr : fileBoundsErr;
    case EACCES:
    case EPERM:
        return permErr;
    case EROFS:
        return wPrErr;
    case EMFILE:
    case ENFILE:
        return tmfoErr;
    case ENOTEMPTY:
    case EBUSY:
    case ETXTBSY:
        return fBsyErr;
    case ENAMETOOLONG:
    case EILSEQ:
    case EINVAL: // letters that the disk has no room for
        return bdNamErr;
    case ENOMEM:
        return memFullErr;
    case EBADF:
        return rfNumErr;
    case EISDIR:
        return notAFileErr;
    default:
        return ioErr;
    }
}

// The lock holds for a name only while the name still stands for the locked file.
static bool LockNamed(int file, const std::string& path) {
    struct stat mine {
    }, named{};
    return flock(file, LOCK_EX | LOCK_NB) == 0 && fstat(file, &mine) == 0 && stat(path.c_str(), &named) == 0 &&
           mine.st_ino == named.st_ino;
}

static bool KnowsNoLocks() { return errno == ENOLCK || errno == EOPNOTSUPP; }

// In a shared folder somebody may have put a file of his in that place, or another name of one of ours.
static bool IsOwnAlone(int file) {
    struct stat found {};
    return fstat(file, &found) == 0 && found.st_uid == geteuid() && found.st_nlink <= 1;
}

FileTurn::FileTurn(const std::string& path) {
    constexpr int kTries = 100, kPause = 10000; // in microseconds
    for (int i = 0; i < kTries; ++i) {
        file_ = open(path.c_str(), O_RDWR | O_CLOEXEC | O_NONBLOCK);
        errno = 0;
        if (file_ < 0 || LockNamed(file_, path) || KnowsNoLocks()) return;
        close(std::exchange(file_, -1));
        usleep(kPause);
    }
}

FileTurn::~FileTurn() {
    if (file_ >= 0) close(file_);
}

FileReplacement::FileReplacement(const std::string& path) : target_(path) {
    if (char* real = realpath(path.c_str(), nullptr)) { // a link goes on pointing to the file
        target_ = real;
        std::free(real);
    }
    struct stat old {};
    const bool exists = stat(target_.c_str(), &old) == 0;
    if (exists && (!(old.st_mode & S_IWUSR) || access(target_.c_str(), W_OK) != 0)) {
        error_ = permErr;
    } else if (exists && !S_ISREG(old.st_mode)) {
        error_ = notAFileErr;
    } else if (!OpenBeside()) {
        error_ = ErrorFromSystem(errno);
    } else if (exists) {
        MakeLike(file_, target_);
    }
}

// One fixed name for each file, so that what a killed program left behind is used up by the next update.
bool FileReplacement::OpenBeside() {
    const size_t slash = target_.rfind('/') + 1;
    const std::string folder = target_.substr(0, slash);
    const size_t room = LongestFileName(folder) - std::strlen(kReplacementPrefix);
    size_t end = std::min(slash + room, target_.size());
    while (end < target_.size() && (target_[end] & 0xC0) == 0x80)
        --end; // some disks take only whole letters
    beside_ = folder + kReplacementPrefix + target_.substr(slash, end - slash);
    for (int attempt = 0; attempt < 3; ++attempt) {
        file_ = open(beside_.c_str(), O_RDWR | O_CREAT | O_EXCL | O_CLOEXEC | O_NOFOLLOW, 0666);
        const bool is_new = file_ >= 0; // some shares show it as somebody else's all the same
        if (!is_new) file_ = open(beside_.c_str(), O_RDWR | O_CLOEXEC | O_NOFOLLOW);
        if (file_ < 0) break;
        const bool is_own = is_new || IsOwnAlone(file_);
        errno = 0;
        if (is_own && (LockNamed(file_, beside_) || (is_new && KnowsNoLocks())) && ftruncate(file_, 0) == 0)
            return true;
        close(std::exchange(file_, -1));
        if (!is_own) break; // otherwise another program updates the same file right now
    }
    beside_ = folder + kReplacementPrefix + "XXXXXX";
    file_ = mkostemp(beside_.data(), O_CLOEXEC);
    if (file_ >= 0) fchmod(file_, 0644);
    return file_ >= 0;
}

FileReplacement::~FileReplacement() {
    if (file_ < 0) return;
    unlink(beside_.c_str());
    close(file_);
}

void FileReplacement::Write(std::span<const uint8_t> bytes) {
    while (!bytes.empty() && error_ == noErr) {
        const ssize_t count = write(file_, bytes.data(), bytes.size());
        if (count > 0) {
            bytes = bytes.subspan(static_cast<size_t>(count));
        } else if (errno != EINTR) {
            error_ = count == 0 ? dskFulErr : ErrorFromSystem(errno);
        }
    }
}

void FileReplacement::CopyFrom(int file, uint64_t offset, uint64_t count) {
    if (error_ != noErr) return;
    const int error = CopyPart(file, static_cast<int64_t>(offset), static_cast<int64_t>(count), file_);
    error_ = error < 0 ? eofErr : ErrorFromSystem(error);
}

OSErr FileReplacement::Commit(int* keep) {
    if (error_ != noErr) return error_;
    if (fsync(file_) != 0 || rename(beside_.c_str(), target_.c_str()) != 0) return error_ = ErrorFromSystem(errno);
    const int folder = open(target_.substr(0, target_.rfind('/') + 1).c_str(), O_RDONLY | O_DIRECTORY | O_CLOEXEC);
    if (folder >= 0) {
        fsync(folder);
        close(folder);
    }
    flock(file_, LOCK_UN);
    if (keep) {
        *keep = file_;
    } else {
        close(file_);
    }
    file_ = -1;
    return noErr;
}
