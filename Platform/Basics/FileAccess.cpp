/*
 * Prepares files that replace others and copies ranges between open files. CreateFileLike opens a
 * new file and lets MakeLike carry over owner, group, attributes and mode from the model, in that
 * order. CopyPart tries the copy inside the kernel first and finishes with a buffer.
 */
#include "Platform/Basics/FileAccess.h"

#include <algorithm>
#include <cerrno>
#include <fcntl.h>
#include <linux/limits.h>
#include <sstream>
#include <sys/stat.h>
#include <sys/statvfs.h>
#include <sys/xattr.h>
#include <unistd.h>
#include <vector>

namespace {

constexpr mode_t kOwner = S_IRUSR | S_IWUSR, kEverybody = 0666;

// The access list is one of them.
void CopyAttributes(const std::string& model, int file) {
    fremovexattr(file, "system.posix_acl_access"); // which the folder may have handed down
    std::string names(XATTR_LIST_MAX, 0), value(XATTR_SIZE_MAX, 0);
    const ssize_t length = listxattr(model.c_str(), names.data(), names.size());
    if (length <= 0) return;
    std::istringstream list(names.substr(0, static_cast<size_t>(length)));
    for (std::string name; std::getline(list, name, '\0');)
        if (const ssize_t size = getxattr(model.c_str(), name.c_str(), value.data(), value.size()); size >= 0)
            fsetxattr(file, name.c_str(), value.data(), static_cast<size_t>(size), 0);
}

} // namespace

void MakeLike(int file, const std::string& model) {
    struct stat old {};
    if (stat(model.c_str(), &old) != 0) return;
    // Giving a file to another owner usually needs privileges, so the group is tried alone when
    // both together fail.
    const bool same_group =
        fchown(file, old.st_uid, old.st_gid) == 0 || fchown(file, static_cast<uid_t>(-1), old.st_gid) == 0;
    CopyAttributes(model, file);
    // Another group gets no more than everybody has.
    const mode_t group = same_group ? old.st_mode & S_IRWXG : (old.st_mode & S_IRWXO) << 3;
    // Without the group, a model of 0664 gives 0644 and one of 0640 gives 0600. The owner can read
    // and write in either case.
    fchmod(file, (old.st_mode & (S_IRWXU | S_IRWXO)) | group | kOwner);
}

int CreateFileLike(const std::string& path, const std::string& model) {
    struct stat old {};
    const bool replaces = stat(model.c_str(), &old) == 0 && S_ISREG(old.st_mode);
    // Until MakeLike has run, a replacement is open to its owner alone. O_EXCL makes a name that
    // is already taken an error, EEXIST.
    const int file = open(path.c_str(), O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, replaces ? kOwner : kEverybody);
    if (file < 0) return errno;
    if (replaces) MakeLike(file, model);
    close(file);
    return 0;
}

bool MayBeReplaced(const std::string& path) {
    struct stat file {};
    struct stat folder {};
    // When either stat fails, this is false and the access check alone decides.
    const bool isShared = stat(path.c_str(), &file) == 0 &&
                          stat(path.substr(0, path.rfind('/') + 1).c_str(), &folder) == 0 && folder.st_mode & S_ISVTX;
    const uid_t user = geteuid();
    const bool isOwner = user == 0 || user == file.st_uid || user == folder.st_uid;
    return access(path.c_str(), W_OK) == 0 && (isOwner || !isShared);
}

size_t LongestFileName(const std::string& folder) {
    struct statvfs found {};
    const bool tells = statvfs(folder.c_str(), &found) == 0 && found.f_namemax > 0;
    return tells ? std::min<size_t>(found.f_namemax, NAME_MAX) : NAME_MAX;
}

int CopyPart(int from, int64_t place, int64_t size, int to) {
    const int64_t end = place + size;
    // The call moves `place` on by what it copied, so the loop below carries on from there after a
    // partial success.
    while (place < end && copy_file_range(from, &place, to, nullptr, static_cast<size_t>(end - place), 0) > 0) {
    }
    // Not every pair of files can do that.
    std::vector<char> buffer(static_cast<size_t>(std::min<int64_t>(end - place, 1 << 18)));
    while (place < end) {
        const ssize_t count = pread(from, buffer.data(), std::min<size_t>(buffer.size(), end - place), place);
        // No bytes before `end` means that the source is too short, which has no error number of
        // its own.
        if (count <= 0) return count == 0 ? -1 : errno;
        for (ssize_t written = 0; written < count;) {
            const ssize_t more = write(to, buffer.data() + written, static_cast<size_t>(count - written));
            if (more == 0) return ENOSPC;
            if (more < 0 && errno != EINTR) return errno;
            // An interrupted write gives -1, which counts as 0 here, so the same bytes are tried
            // again.
            written += std::max<ssize_t>(more, 0);
        }
        place += count;
    }
    return 0;
}
