// What is known of files: references, types and dates, the contents of folders.
#include "Platform/Basics/Companion.h"
#include "Platform/Basics/FileReplacement.h"
#include "Platform/Basics/FileTable.h"
#include "Platform/Basics/FileTypes.h"
#include "Platform/Basics/Files.h"
#include "Platform/Basics/Mounts.h"
#include "Platform/Basics/ResourceMap.h"
#include "Platform/Basics/Text.h"
#include "Platform/Basics/Time.h"

#include <algorithm>
#include <cerrno>
#include <climits>
#include <cstring>
#include <dirent.h>
#include <fcntl.h>
#include <filesystem>
#include <memory>
#include <sys/stat.h>
#include <unistd.h>

namespace {

// A dot counts only in the last part of the path: "/a.b/c" has no extension, while "/a/.b" has
// "b".
std::string_view ExtensionOf(std::string_view path) {
    const size_t dot = path.rfind('.');
    return dot == path.npos || path.find('/', dot) != path.npos ? std::string_view() : path.substr(dot + 1);
}

std::string FirstBytes(const std::string& path) {
    std::string bytes(kResourceHeadSize, '\0');
    // O_NONBLOCK keeps the open from waiting for a writer when the path is a named pipe.
    const int file = open(path.c_str(), O_RDONLY | O_CLOEXEC | O_NONBLOCK);
    if (file < 0) return {};
    const ssize_t count = read(file, bytes.data(), bytes.size());
    close(file);
    // A failed read gives -1 and counts as no bytes, so the file is then judged as if it were
    // empty.
    bytes.resize(count > 0 ? static_cast<size_t>(count) : 0);
    return bytes;
}

// Asks in order of weight: the type kept by a resource file itself, then the contents, then the
// extension. The creator follows from the type; when nothing is recognized both stay 0.
FInfo TypeToldByFile(const std::string& path, std::string_view firstBytes) {
    FInfo info;
    if (const auto stored = TypeOfResourceFile(path, firstBytes)) {
        info.fdType = stored->type;
        info.fdCreator = stored->creator;
        return info;
    }
    info.fdType = TypeFromContents(firstBytes);
    if (info.fdType == 0) info.fdType = TypeFromExtension(ExtensionOf(path));
    if (info.fdType) info.fdCreator = info.fdType == 'TEXT' ? 'ttxt' : info.fdType == 'EPSF' ? 'QQZZ' : 'KVPC';
    return info;
}

// A picture that another program has replaced by one of another kind still carries the old companion.
bool IsOutdated(OSType storedType, std::string_view firstBytes) {
    const OSType real = TypeFromContents(firstBytes);
    // The stored type is overruled only if the contents are recognized as something else and the
    // stored type is itself one that files can tell. TEXT and XML are kept whatever the contents
    // look like.
    return real && real != storedType && storedType != 'TEXT' && storedType != 'XML ' && IsTypeToldByFiles(storedType);
}

UTCDateTime DateFromSystem(time_t time) { return {0, SecondsSince1904(time), 0}; }

timespec DateToSystem(const UTCDateTime& date) {
    // The difference to now is the same on both clocks.
    const time_t now = time(nullptr);
    // A date 100 seconds before now on the 1904 clock comes out as `now` minus 100. The 64-bit
    // cast keeps dates in the past from wrapping around in unsigned arithmetic.
    return {now + static_cast<int64_t>(date.lowSeconds) - SecondsSince1904(now), 0};
}

OSErr FillCatalogInfo(const std::string& path, FSCatalogInfo* info) {
    struct stat found {};
    // The second try describes a link whose target is gone by the link itself, where stat alone
    // would report an error.
    if (stat(path.c_str(), &found) != 0 && lstat(path.c_str(), &found) != 0) return ErrorFromSystem(errno);
    *info = {};
    const bool isFolder = S_ISDIR(found.st_mode);
    info->volume = VolumeNumberOfPath(path);
    const bool isRoot = path == PathOfVolume(info->volume);
    // The top folder of a volume goes by the fixed number fsRtDirID instead of a node number, and
    // its parent is given as 1.
    info->nodeID = isRoot ? fsRtDirID : NodeNumber(path);
    if (!isRoot) {
        int16_t volume;
        int32_t parent = 0;
        // The minimum of 1 keeps the slash of the root: "/a" has its last slash at 0 and yields
        // "/", while "/a/b" yields "/a".
        FolderFromPath(path.substr(0, std::max<size_t>(path.rfind('/'), 1)), &volume, &parent);
        info->parentDirID = static_cast<uint32_t>(parent);
    } else {
        info->parentDirID = 1;
    }
    // The locked flag reflects the owner's write permission alone; userPrivileges below asks
    // whether this process may write, which can differ.
    info->nodeFlags = static_cast<uint16_t>((isFolder ? kFSNodeIsDirectoryMask : 0) |
                                            (found.st_mode & S_IWUSR ? 0 : kFSNodeLockedMask));
    struct statx more {};
    // statx may succeed without a birth time, as not every file system records one; the mask
    // tells. The modification date then stands in for the creation date.
    const bool hasBirth = statx(AT_FDCWD, path.c_str(), 0, STATX_BTIME, &more) == 0 && (more.stx_mask & STATX_BTIME);
    info->createDate = DateFromSystem(hasBirth ? more.stx_btime.tv_sec : found.st_mtime);
    info->contentModDate = DateFromSystem(found.st_mtime);
    info->permissions[0] = found.st_uid;
    info->permissions[1] = found.st_gid;
    info->permissions[3] = found.st_mode;
    info->userPrivileges = access(path.c_str(), W_OK) == 0 ? 0 : 0x80;
    if (isFolder) {
        // Folders get no stored type or sizes, only the invisible flag when their name begins with
        // a dot.
        if (path[path.rfind('/') + 1] == '.') info->finderInfo.fdFlags = kIsInvisible;
        return noErr;
    }
    GetFileInfo(path, &info->finderInfo);
    // GetFileInfo yields only the first half of the Finder information; the other 16 bytes can
    // come from nowhere but the companion.
    if (const auto stored = ReadStoredFinderInfo(path)) std::ranges::copy(stored->extended, info->extFinderInfo);
    info->dataLogicalSize = static_cast<uint64_t>(found.st_size);
    // st_blocks counts units of 512 bytes on Linux, whatever the block size of the file system.
    info->dataPhysicalSize = static_cast<uint64_t>(found.st_blocks) * 512;
    info->rsrcLogicalSize = info->rsrcPhysicalSize = ResourceForkSize(path);
    return noErr;
}

HFSUniStr255 UnicodeName(const std::string& name) {
    HFSUniStr255 out;
    const std::u16string text = UTF16FromUTF8(name);
    // Longer names are cut to 255 UTF-16 units, so the copy below never writes more than that.
    out.length = static_cast<uint16_t>(std::min<size_t>(text.size(), 255));
    std::copy_n(text.begin(), out.length, out.unicode);
    return out;
}

// The path of a child named in Unicode; empty when the name could lead elsewhere.
std::string ChildPath(const FSRef* parent, uint32_t nameLength, const UniChar* name) {
    const std::string folder = PathFromRef(*parent), text = UTF8FromUTF16({name, nameLength});
    // A zero character is refused as well as a slash, since system calls would end the path there.
    // The view is given its length of 2 because it would otherwise stop before the zero itself.
    const bool refused = folder.empty() || text.empty() || text == "." || text == ".." ||
                         text.find_first_of(std::string_view("/\0", 2)) != text.npos;
    return refused ? std::string() : (folder == "/" ? "" : folder) + '/' + text;
}

} // namespace

// --- References ---

std::string PathFromRef(const FSRef& ref) { return PathOfNode(ref.node); }

OSErr RefFromPath(std::string_view path, FSRef* ref) {
    *ref = {};
    const std::string clean = CleanPath(path);
    struct stat found {};
    // Uses lstat, so a link gets a reference of its own even when its target is missing. On every
    // failure the reference has already been cleared.
    if (path.empty() || lstat(clean.c_str(), &found) != 0) return path.empty() ? fnfErr : ErrorFromSystem(errno);
    ref->node = NodeNumber(clean);
    return noErr;
}

OSStatus FSPathMakeRef(const uint8_t* path, FSRef* ref, Boolean* isDirectory) {
    const std::string text(reinterpret_cast<const char*>(path));
    const OSErr error = RefFromPath(text, ref);
    std::error_code unknown;
    // Unlike the check in RefFromPath this follows links, so a link to a folder is reported as a
    // folder. On an error the answer is false.
    if (isDirectory) *isDirectory = error == noErr && std::filesystem::is_directory(text, unknown);
    return error;
}

OSStatus FSRefMakePath(const FSRef* ref, uint8_t* path, uint32_t maxPathSize) {
    const std::string text = PathFromRef(*ref);
    if (text.empty()) return errFSBadFSRef;
    // Equal sizes fail too, because the closing zero needs a byte: a path of 10 bytes takes a
    // buffer of 11.
    if (text.size() >= maxPathSize) return bdNamErr;
    std::memcpy(path, text.c_str(), text.size() + 1);
    return noErr;
}

OSErr FSpMakeFSRef(const FSSpec* spec, FSRef* ref) { return RefFromPath(PathFromSpec(*spec), ref); }

OSErr FSMakeFSRefUnicode(const FSRef* parent, uint32_t nameLength, const UniChar* name, uint32_t, FSRef* ref) {
    const std::string path = ChildPath(parent, nameLength, name);
    return path.empty() ? bdNamErr : RefFromPath(path, ref);
}

OSErr FSCreateFileUnicode(const FSRef* parent, uint32_t nameLength, const UniChar* name, uint32_t whichInfo,
                          const FSCatalogInfo* info, FSRef* newRef, FSSpec* newSpec) {
    const std::string path = ChildPath(parent, nameLength, name);
    if (path.empty()) return bdNamErr;
    // Type and creator are taken only if the caller marks the Finder information as filled in;
    // otherwise the file is created with 0 for both.
    const bool typed = info && (whichInfo & kFSCatInfoFinderInfo);
    if (const OSErr error =
            CreateFile(path, typed ? info->finderInfo.fdCreator : 0, typed ? info->finderInfo.fdType : 0))
        return error;
    if (newSpec) SpecFromPath(path, newSpec);
    return newRef ? RefFromPath(path, newRef) : noErr;
}

// --- Types and dates ---

OSErr GetFileInfo(const std::string& path, FInfo* info) {
    *info = {};
    struct stat found {};
    if (stat(path.c_str(), &found) != 0) return ErrorFromSystem(errno);
    if (S_ISDIR(found.st_mode)) return notAFileErr;
    const std::string firstBytes = FirstBytes(path);
    const FInfo told = TypeToldByFile(path, firstBytes);
    if (const auto stored = ReadStoredFinderInfo(path)) *info = stored->info;
    // Only type and creator are replaced by what the file tells. Flags, position and folder number
    // from the companion stay as stored.
    if ((info->fdType == 0 && info->fdCreator == 0) || IsOutdated(info->fdType, firstBytes)) {
        info->fdType = told.fdType;
        info->fdCreator = told.fdCreator;
    }
    // Dot files are reported invisible whatever is stored. SetFileInfo counts on this when it
    // leaves the flag out of its comparison.
    if (path[path.rfind('/') + 1] == '.') info->fdFlags |= kIsInvisible;
    return noErr;
}

OSErr SetFileInfo(const std::string& path, const FInfo& info) {
    struct stat found {};
    if (stat(path.c_str(), &found) != 0) return ErrorFromSystem(errno);
    if (S_ISDIR(found.st_mode)) return notAFileErr;
    StoredFinderInfo stored;
    // Starts from the old entry so that its 16 extended bytes survive, as FInfo does not carry
    // them.
    if (const auto old = ReadStoredFinderInfo(path)) stored = *old;
    stored.info = info;
    const std::string firstBytes = FirstBytes(path);
    // A resource file keeps its type in itself, so it is changed there first. Its first bytes are
    // then read again below, so that the comparison sees the file as it now is.
    if (TypeOfResourceFile(path, firstBytes))
        if (const OSErr error = SetTypeOfResourceFile(path, info.fdType, info.fdCreator)) return error;
    // What the file tells by itself needs no companion.
    const FInfo told = TypeToldByFile(path, FirstBytes(path));
    // When GetFileInfo would find all of this without help, nullopt is stored, which removes the
    // entry from the companion. One odd flag, a position or a nonzero extended byte is enough to
    // keep it.
    const bool plain = info.fdType == told.fdType && info.fdCreator == told.fdCreator &&
                       (info.fdFlags & ~(path[path.rfind('/') + 1] == '.' ? kIsInvisible : 0)) == 0 &&
                       info.fdLocation == Point{} && info.fdFldr == 0 &&
                       std::ranges::all_of(stored.extended, [](uint8_t byte) { return byte == 0; });
    return StoreFinderInfo(path, plain ? std::nullopt : std::optional(stored));
}

OSErr FSpGetFInfo(const FSSpec* spec, FInfo* info) { return GetFileInfo(PathFromSpec(*spec), info); }
OSErr FSpSetFInfo(const FSSpec* spec, const FInfo* info) { return SetFileInfo(PathFromSpec(*spec), *info); }
OSErr HGetFInfo(int16_t vRefNum, int32_t dirID, ConstStr255Param name, FInfo* info) {
    return GetFileInfo(PathFromParts(vRefNum, dirID, name), info);
}

OSErr FSGetCatalogInfo(const FSRef* ref, uint32_t, FSCatalogInfo* info, HFSUniStr255* name, FSSpec* spec,
                       FSRef* parent) {
    const std::string path = PathFromRef(*ref);
    if (path.empty()) return errFSBadFSRef;
    struct stat found {};
    if (lstat(path.c_str(), &found) != 0) return ErrorFromSystem(errno);
    // For the root nothing follows the slash, and the name comes out empty.
    if (name) *name = UnicodeName(path.substr(path.rfind('/') + 1));
    if (spec) {
        const OSErr error = SpecFromPath(path, spec);
        if (error != noErr) return error;
    }
    // The root has no parent, so its reference stays cleared.
    if (parent) *parent = {};
    if (parent && path != "/") RefFromPath(path.substr(0, std::max<size_t>(path.rfind('/'), 1)), parent);
    return info ? FillCatalogInfo(path, info) : noErr;
}

OSErr FSSetCatalogInfo(const FSRef* ref, uint32_t whichInfo, const FSCatalogInfo* info) {
    const std::string path = PathFromRef(*ref);
    if (path.empty()) return errFSBadFSRef;
    if (whichInfo & kFSCatInfoFinderInfo) {
        const OSErr error = SetFileInfo(path, info->finderInfo);
        // A folder cannot take a type, but that must not stop a call that also sets its date, so
        // notAFileErr is passed over.
        if (error != noErr && error != notAFileErr) return error;
    }
    // A date of 0 is taken as not given and leaves the file's date alone.
    if (whichInfo & kFSCatInfoContentMod && info->contentModDate.lowSeconds != 0) {
        // The first of the two times is the last access, which UTIME_OMIT leaves unchanged.
        const timespec times[] = {{0, UTIME_OMIT}, DateToSystem(info->contentModDate)};
        if (utimensat(AT_FDCWD, path.c_str(), times, 0) != 0) return ErrorFromSystem(errno);
    }
    return noErr;
}

// --- Folders ---

OSErr ListFolder(const std::string& path, std::vector<FolderEntry>* entries) {
    entries->clear();
    DIR* folder = opendir(path.c_str());
    if (!folder) return ErrorFromSystem(errno);
    while (const dirent* entry = readdir(folder)) {
        const std::string name = entry->d_name;
        // Companions and the files of a replacement in progress are hidden, so callers see
        // documents only.
        if (name == "." || name == ".." || IsCompanionName(name) || name.starts_with(kReplacementPrefix)) continue;
        struct stat found {};
        // Some file systems do not report a kind, and a link reports only that it is one. In both
        // cases the target has to be looked up, unless LeadsAway has already settled the matter.
        const bool unknown = entry->d_type == DT_UNKNOWN || entry->d_type == DT_LNK;
        const bool leadsAway = unknown && LeadsAway(path, path + '/' + name); // taken for a folder, unseen
        const bool isFolder =
            leadsAway || (unknown ? fstatat(dirfd(folder), name.c_str(), &found, 0) == 0 && S_ISDIR(found.st_mode)
                                  : entry->d_type == DT_DIR);
        entries->push_back({name, isFolder});
    }
    closedir(folder);
    // readdir promises no order, so the sorting is what makes the listing stable.
    std::ranges::sort(*entries, NameSortsBefore, &FolderEntry::name);
    return noErr;
}

struct FSFolderIterator {
    std::string folder;
    std::vector<FolderEntry> entries;
    size_t next = 0;
};
