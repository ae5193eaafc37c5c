// Names of files, and operations on whole files; each carries the companion along.
#include "Platform/Basics/Files.h"

#include "Platform/Basics/Companion.h"
#include "Platform/Basics/FileAccess.h"
#include "Platform/Basics/FileReplacement.h"
#include "Platform/Basics/FileTable.h"
#include "Platform/Basics/Mounts.h"
#include "Platform/Basics/Text.h"

#include <algorithm>
#include <cerrno>
#include <cstring>
#include <fcntl.h>
#include <filesystem>
#include <sys/stat.h>
#include <sys/syscall.h>
#include <unistd.h>

namespace {

// The most characters that a Str63 holds after its length byte.
constexpr size_t kShortNameSize = 63;

// A dirID of 0 means that no default is set; FolderFromNumbers then takes the working folder.
struct DefaultFolder {
    int16_t vRefNum = 0;
    int32_t dirID = 0;
};
DefaultFolder& TheDefaultFolder() {
    static DefaultFolder folder;
    return folder;
}

// lstat doesn't follow links, so a symbolic link counts as existing even when its target is gone.
bool Exists(const std::string& path) {
    struct stat found {};
    return lstat(path.c_str(), &found) == 0;
}

// Keeps at least one character, so that the folder of "/a" is "/" and not an empty text.
std::string FolderOf(const std::string& path) { return path.substr(0, std::max<size_t>(path.rfind('/'), 1)); }
std::string NameOf(const std::string& path) { return path.substr(path.rfind('/') + 1); }
std::string Join(const std::string& folder, const std::string& name) {
    return name.empty() ? folder : (folder == "/" ? "" : folder) + '/' + name;
}

// "name#1A2B3C4D.ext": the number is a digest of the whole name.
bool IsShortened(std::string_view macRoman) {
    // The last '#' counts, since the name itself may contain others. At least eight characters
    // must follow it, in capitals as ShortFileName prints them.
    const size_t sign = macRoman.rfind('#');
    if (sign == std::string_view::npos || macRoman.size() < sign + 9) return false;
    return std::ranges::all_of(macRoman.substr(sign + 1, 8), [](char c) { return std::strchr("0123456789ABCDEF", c); });
}

// The name on disk of a file in a folder that old code names in Mac Roman. Empty when the name is no good.
std::string RealName(const std::string& folder, std::string_view macRoman) {
    // An ordinary name, or a file really called like a short form, is answered without reading the
    // folder. Otherwise the digest can't be turned back, so every entry is shortened again and
    // compared. When none fits, the name is returned as it stands, which lets a file that doesn't
    // exist yet be named.
    const std::string name = FileNameFromMacRoman(macRoman);
    if (name.empty() || !IsShortened(macRoman) || Exists(Join(folder, name))) return name;
    std::vector<FolderEntry> entries;
    ListFolder(folder, &entries);
    for (const FolderEntry& entry : entries)
        if (ShortFileName(entry.name) == macRoman) return entry.name;
    return name;
}

// Turns a volume and folder number into a path. A folder number other than 0 and fsRtDirID decides
// alone and vRefNum is ignored. A volume with folder 0 means its root, unless it is the volume of
// the default folder, which then takes precedence. The call to itself happens at most once,
// because it passes a dirID that isn't 0. An unknown number gives an empty path, which callers
// test for.
std::string FolderFromNumbers(int16_t vRefNum, int32_t dirID) {
    const DefaultFolder& standard = TheDefaultFolder();
    if (dirID == 0 && (vRefNum == 0 || vRefNum == standard.vRefNum) && standard.dirID != 0)
        return FolderFromNumbers(standard.vRefNum, standard.dirID);
    if (dirID == 0 && vRefNum == 0) return CleanPath(".");
    if (dirID == 0 || dirID == fsRtDirID) return PathOfVolume(vRefNum == 0 ? int16_t{-1} : vRefNum);
    return PathOfNode(static_cast<uint32_t>(dirID));
}

// A folder that looks empty may still hold companions whose documents are gone, and what a killed program left.
void ClearLeftovers(const std::string& folder) {
    // ListFolder leaves companions out, so an empty list means that no document is left. With even
    // one entry nothing is touched: the rmdir that follows in DeleteFile will fail, and the
    // documents must keep their companions. Failures here are ignored for the same reason, as
    // rmdir reports what remains.
    std::vector<FolderEntry> entries;
    if (ListFolder(folder, &entries) != noErr || !entries.empty()) return;
    std::error_code error;
    for (std::filesystem::directory_iterator at(folder, error), end; !error && at != end; at.increment(error))
        unlink(at->path().c_str());
}

// Runs after the document itself has moved. If the source has no companion, one left at the target
// is removed, or the moved file would take on the resources and type of the file it replaced.
OSErr MoveCompanion(const std::string& from, const std::string& to) {
    const std::string source = CompanionPath(from), target = CompanionPath(to);
    if (source.empty() || !Exists(source)) {
        if (!target.empty()) unlink(target.c_str());
        return noErr;
    }
    if (target.empty()) return bdNamErr;
    return rename(source.c_str(), target.c_str()) == 0 ? noErr : ErrorFromSystem(errno);
}

} // namespace

// --- Names ---

std::string FileNameFromMacRoman(std::string_view name) {
    // The length of 2 is needed for the zero byte to be among the characters searched for.
    const bool refused =
        name.empty() || name == "." || name == ".." || name.find_first_of(std::string_view("/\0", 2)) != name.npos;
    return refused ? std::string() : UTF8FromMacRoman(name);
}

// Gives the name that old records keep. The result must stay the same for the same input, because
// RealName finds files by shortening their names again and PathFromSpec compares short forms.
std::string ShortFileName(std::string_view name) {
    const std::string plain = MacRomanFromUTF8(name, 0);
    // A name stays as it is only if it survives the way to Mac Roman and back unchanged. One that
    // already looks shortened gets a digest of its own, so that it can't be taken for the short
    // form of another file. A ':' would be read as a separator between folders.
    const bool exact = !plain.empty() && plain.size() <= kShortNameSize && !IsShortened(plain) &&
                       plain.find(':') == std::string::npos && UTF8FromMacRoman(plain) == name;
    if (exact || name.empty()) return plain;

    // Taken over the UTF-8 bytes of the whole name, before any are replaced or cut, so that long
    // names with the same beginning still differ. The multiplication wraps at 32 bits.
    uint32_t digest = 2166136261;
    for (const char c : name)
        digest = (digest ^ static_cast<uint8_t>(c)) * 16777619;
    char number[10];
    std::snprintf(number, sizeof number, "#%08X", digest);
    std::string text = MacRomanFromUTF8(name, '_');
    std::ranges::replace(text, ':', '_');
    const size_t dot = text.rfind('.');
    // An extension is kept when it has at most 10 bytes with its dot; a dot at the very start
    // doesn't begin one.
    const std::string extension =
        dot != std::string::npos && dot > 0 && text.size() - dot <= 10 ? text.substr(dot) : "";
    // The number takes 9 bytes. For a text of 80 bytes that ends in ".tiff", min(80 - 5, 63 - 9 -
    // 5) = 49 are kept, and 49 + 9 + 5 makes exactly 63.
    text.resize(std::min(text.size() - extension.size(), kShortNameSize - 9 - extension.size()));
    return text + number + extension;
}

std::string PathFromParts(int16_t vRefNum, int32_t dirID, ConstStr255Param name) {
    const std::string_view text = TextOf(name);
    // A colon after the first character marks a full path, "Volume:folder:file", and both numbers
    // are ignored. A leading colon only means "in this folder" and is dropped further down, so
    // ":a" and "a" name the same file.
    if (const size_t colon = text.find(':'); colon != text.npos && colon > 0)
        return POSIXPathFromHFS(UTF8FromMacRoman(text));
    const std::string folder = FolderFromNumbers(vRefNum, dirID);
    if (folder.empty() || text.empty()) return folder;
    const std::string real = RealName(folder, text.substr(text[0] == ':'));
    return real.empty() ? std::string() : Join(folder, real);
}

std::string PathFromSpec(const FSSpec& spec) {
    const std::string_view real(spec.realName, strnlen(spec.realName, sizeof spec.realName));
    // `realName` counts only while `name` is still its short form. Code that changes `name` alone
    // thereby gets the file it asked for and not the former one.
    if (real.empty() || ShortFileName(real) != TextOf(spec.name))
        return PathFromParts(spec.vRefNum, spec.parID, spec.name);
    const std::string folder = FolderFromNumbers(spec.vRefNum, spec.parID);
    return folder.empty() ? folder : Join(folder, std::string(real));
}

// On dirNFErr neither number is written. The root of a volume always gets fsRtDirID instead of a
// number from the table, and FolderFromNumbers relies on the same convention on the way back. stat
// follows links, so a link to a folder will do.
OSErr FolderFromPath(std::string_view path, int16_t* vRefNum, int32_t* dirID) {
    const std::string clean = CleanPath(path);
    struct stat found {};
    if (stat(clean.c_str(), &found) != 0 || !S_ISDIR(found.st_mode)) return dirNFErr;
    *vRefNum = VolumeNumberOfPath(clean);
    *dirID = clean == PathOfVolume(*vRefNum) ? fsRtDirID : static_cast<int32_t>(NodeNumber(clean));
    return noErr;
}

OSErr SpecFromPath(std::string_view path, FSSpec* spec) {
    const std::string clean = CleanPath(path), name = NameOf(clean);
    *spec = {};
    // Leaves room for the zero at the end: 255 bytes fit, 256 don't. The copy below writes no zero
    // itself but relies on the cleared spec.
    if (name.size() >= sizeof spec->realName) return bdNamErr;
    if (const OSErr error = FolderFromPath(FolderOf(clean), &spec->vRefNum, &spec->parID)) return error;
    SetPascal(spec->name, ShortFileName(name), kShortNameSize);
    std::ranges::copy(name, spec->realName);
    // A missing file is reported only after the spec is complete, so callers about to create it
    // can go on with the spec after fnfErr.
    return Exists(clean) ? noErr : fnfErr;
}

OSErr FSMakeFSSpec(int16_t vRefNum, int32_t dirID, ConstStr255Param name, FSSpec* spec) {
    *spec = {};
    // Checked apart from the name, so that a bad folder isn't reported as bdNamErr. Numbers above
    // fsRtDirID are folders from the table; the others could only fail by their volume.
    if (FolderFromNumbers(vRefNum, dirID).empty()) return dirID > fsRtDirID ? dirNFErr : nsvErr;
    const std::string path = PathFromParts(vRefNum, dirID, name);
    return path.empty() ? bdNamErr : SpecFromPath(path, spec);
}

// The two separators change places, since each may occur in a name of the other kind. With a
// volume "V" at "/mnt/v", the path "/mnt/v/a:b/c" leaves "/a:b/c" and becomes "V:a/b:c".
std::string HFSPathFromPOSIX(std::string_view path) {
    const std::string clean = CleanPath(path);
    const int16_t volume = VolumeNumberOfPath(clean);
    const std::string root = PathOfVolume(volume);
    std::string rest = clean.substr(root == "/" ? 0 : root.size());
    if (rest == "/") rest.clear();
    for (char& c : rest)
        c = c == '/' ? ':' : c == ':' ? '/' : c;
    // A ':' at the end marks a folder. It comes from a '/' in the caller's text, which CleanPath
    // has removed from `clean`. A volume alone always has it, as "V:".
    if (path.ends_with('/') || rest.empty()) rest += ':';
    return VolumeName(volume) + rest;
}

std::string POSIXPathFromHFS(std::string_view path) {
    // Without a colon the whole text is taken as the name of a volume. An unknown volume gives an
    // empty path.
    const std::string_view volumeName = path.substr(0, path.find(':'));
    for (const VolumeInfo& volume : MountedVolumes()) {
        if (volume.name != volumeName) continue;
        std::string rest(path.substr(volumeName.size()));
        for (char& c : rest)
            c = c == '/' ? ':' : c == ':' ? '/' : c;
        // Each name between two slashes is looked at before CleanPath runs, since CleanPath would
        // resolve ".." and hide that the path had left its folder. `at` stands on a slash at each
        // turn.
        for (size_t at = 0; at < rest.size();) { // a name that would climb out of its folder
            const size_t end = std::min(rest.find('/', at + 1), rest.size());
            const std::string_view name = std::string_view(rest).substr(at + 1, end - at - 1);
            if (name == "." || name == "..") return {};
            at = end;
        }
        // Puts back the mark of a folder that CleanPath drops, so that HFSPathFromPOSIX can
        // restore the ':'. The root, with a `rest` of just "/", doesn't get one.
        return CleanPath(volume.path + rest) + (path.ends_with(':') && rest.size() > 1 ? "/" : "");
    }
    return {};
}

// --- Whole files ---

OSErr CreateFile(const std::string& path, OSType creator, OSType fileType) {
    // O_EXCL makes the test and the creation one step: a file that exists is neither opened nor
    // emptied, and its companion isn't reached.
    const int file = open(path.c_str(), O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, 0666);
    if (file < 0) return ErrorFromSystem(errno);
    close(file);
    // What an earlier file of this name left behind says nothing about the new one.
    if (const std::string companion = CompanionPath(path); !companion.empty()) unlink(companion.c_str());
    if (!fileType && !creator) return noErr;
    const OSErr error = SetFileInfo(path, {.fdType = fileType, .fdCreator = creator});
    // A file whose type can't be stored is taken away again, so that an error leaves no new file
    // behind.
    if (error != noErr) unlink(path.c_str());
    return error;
}

// Looks at the name itself and not through a link, so a link to a folder is unlinked and the
// folder stays. The companion goes last: if the document can't be deleted, it keeps its resources
// and type.
OSErr DeleteFile(const std::string& path) {
    struct stat found {};
    if (lstat(path.c_str(), &found) != 0) return ErrorFromSystem(errno);
    if (S_ISDIR(found.st_mode)) ClearLeftovers(path);
    if (S_ISDIR(found.st_mode) ? rmdir(path.c_str()) != 0 : unlink(path.c_str()) != 0) return ErrorFromSystem(errno);
    if (const std::string companion = CompanionPath(path); !companion.empty()) unlink(companion.c_str());
    return noErr;
}

// Waits for at most 100 pauses of 10 ms, about a second, and only while the file is missing; other
// errors end it at once. A file that really doesn't exist therefore costs that second, which is
// why MoveFile asks Exists(from) first.
OSErr FlushFile(const std::string& path) {
    constexpr int kTries = 100, kPause = 10000; // in microseconds
    int file = open(path.c_str(), O_RDONLY | O_CLOEXEC);
    // Folders that the desktop passes on show a file only some time after it was closed.
    for (int i = 0; i < kTries && file < 0 && errno == ENOENT; ++i) {
        usleep(kPause);
        file = open(path.c_str(), O_RDONLY | O_CLOEXEC);
    }
    if (file < 0) return ErrorFromSystem(errno);
    const OSErr error = fsync(file) == 0 ? noErr : ErrorFromSystem(errno);
    close(file);
    return error;
}

OSErr MoveFile(const std::string& from, const std::string& to) {
    if (Exists(to) && Exists(from)) // the old contents may go only when the new ones are on the disk
        if (const OSErr error = FlushFile(from)) return error;
    if (rename(from.c_str(), to.c_str()) != 0) {
        // rename can't cross file systems, so the file is copied and the source deleted only after
        // the copy has succeeded. CopyFile and DeleteFile bring the companion along themselves.
        if (errno != EXDEV) return ErrorFromSystem(errno);
        const OSErr error = CopyFile(from, to);
        return error == noErr ? DeleteFile(from) : error;
    }
    // The table learns of the move as soon as the document has its new name, so references follow
    // it even if the companion then fails to move.
    NodeMoved(from, to);
    return MoveCompanion(from, to);
}

OSErr CopyFile(const std::string& from, const std::string& to) {
    // Used for the document and again for its companion. Anything but a regular file is refused
    // before a FileReplacement exists, so the target stays as it was. Errors of the copying are
    // collected by Commit.
    const auto copy = [](const std::string& source, const std::string& target) -> OSErr {
        const int file = open(source.c_str(), O_RDONLY | O_CLOEXEC);
        if (file < 0) return ErrorFromSystem(errno);
        struct stat found {};
        fstat(file, &found);
        OSErr error = notAFileErr;
        if (S_ISREG(found.st_mode)) {
            FileReplacement out(target);
            out.CopyFrom(file, 0, static_cast<uint64_t>(found.st_size));
            error = out.Commit();
        }
        close(file);
        return error;
    };
    if (const OSErr error = copy(from, to)) return error;
    const std::string source = CompanionPath(from), target = CompanionPath(to);
    if (!source.empty() && Exists(source)) return target.empty() ? bdNamErr : copy(source, target);
    // The source has no companion, so one that belonged to the replaced target must not pass to
    // the copy.
    if (!target.empty()) unlink(target.c_str());
    return noErr;
}

// Gives the same contents a second name by a hard link and copies only if that fails. After a link
// both names share one file: writing in place through one shows under the other, whereas
// ReplaceFileContents separates them by renaming a new file over one name.
OSErr DuplicateFile(const std::string& from, const std::string& to) {
    const auto link_over = [](const std::string& source, const std::string& target) {
        // link refuses a name that exists, so the link is made under a name beside the target and
        // renamed over it. The process number keeps two running programs from using the same one.
        const std::string between = Join(FolderOf(target), kReplacementPrefix + ("link " + std::to_string(getpid())));
        unlink(between.c_str());
        const bool done = link(source.c_str(), between.c_str()) == 0 && rename(between.c_str(), target.c_str()) == 0;
        unlink(between.c_str()); // which is still there when the target was the same file already
        return done;
    };
    const std::string source = CompanionPath(from), target = CompanionPath(to);
    const bool hasCompanion = !source.empty() && Exists(source);
    // If the document was linked but its companion wasn't, CopyFile does both again, so the pair
    // always comes from one way of working.
    if (!link_over(from, to) || (hasCompanion && !link_over(source, target))) return CopyFile(from, to);
    if (!hasCompanion && !target.empty()) unlink(target.c_str());
    return noErr;
}

OSErr ExchangeFiles(const std::string& a, const std::string& b) {
    const auto exchange = [](const std::string& x, const std::string& y) {
        return syscall(SYS_renameat2, AT_FDCWD, x.c_str(), AT_FDCWD, y.c_str(), 2 /* RENAME_EXCHANGE */) == 0;
    };
    if (!exchange(a, b)) {
        // Only these two errors mean that the one-step exchange isn't offered; others, such as a
        // missing file, are real failures and end the call with nothing changed.
        if (errno != EINVAL && errno != ENOSYS) return ErrorFromSystem(errno);
        // A file system without the one-step form: by a third name beside the first.
        const std::string between = Join(FolderOf(a), kReplacementPrefix + NameOf(a).substr(0, 200));
        if (rename(a.c_str(), between.c_str()) != 0) return ErrorFromSystem(errno);
        if (rename(b.c_str(), a.c_str()) != 0) {
            // Saved because the rename that puts the first file back may overwrite errno, and the
            // caller should learn why the exchange failed.
            const int error = errno;
            rename(between.c_str(), a.c_str());
            return ErrorFromSystem(error);
        }
        if (rename(between.c_str(), b.c_str()) != 0) return ErrorFromSystem(errno);
    }
    const std::string first = CompanionPath(a), second = CompanionPath(b);
    const bool hasFirst = !first.empty() && Exists(first), hasSecond = !second.empty() && Exists(second);
    if (hasFirst && hasSecond && exchange(first, second)) return noErr;
    // With a companion on one side only there is nothing to exchange, so it is renamed to follow
    // its document to the other name.
    if (hasFirst && !hasSecond) return rename(first.c_str(), second.c_str()) == 0 ? noErr : ErrorFromSystem(errno);
    if (hasSecond && !hasFirst) return rename(second.c_str(), first.c_str()) == 0 ? noErr : ErrorFromSystem(errno);
    return hasFirst ? ErrorFromSystem(errno) : noErr;
}

OSErr ReadFile(const std::string& path, std::vector<uint8_t>* contents) {
    contents->clear();
    const int file = open(path.c_str(), O_RDONLY | O_CLOEXEC | O_NONBLOCK); // a pipe would wait for its writer
    if (file < 0) return ErrorFromSystem(errno);
    struct stat found {};
    fstat(file, &found);
    contents->resize(S_ISREG(found.st_mode) ? static_cast<size_t>(found.st_size) : 0);
    size_t read = 0;
    // Starts above zero so that an empty file, for which the loop never runs, isn't taken for an
    // error.
    ssize_t count = 1;
    // read may return less than was asked for, so it goes on until the size is reached. A 0 before
    // that means the file has shrunk meanwhile; the contents are then cut to what was read,
    // without an error.
    while (read < contents->size() && (count = ::read(file, contents->data() + read, contents->size() - read)) > 0)
        read += static_cast<size_t>(count);
    const OSErr error = count < 0 ? ErrorFromSystem(errno) : S_ISREG(found.st_mode) ? noErr : notAFileErr;
    contents->resize(read);
    close(file);
    return error;
}

// Write gives no result here; whether all went well is told by Commit, so its answer must not be
// dropped.
OSErr ReplaceFileContents(const std::string& path, std::span<const uint8_t> contents) {
    FileReplacement out(path);
    out.Write(contents);
    return out.Commit();
}

// --- The same by spec and by numbers ---

namespace {

// Hands the path of a spec on, or says that it has none.
template <typename Operation>
OSErr WithPath(const std::string& path, Operation operation) {
    // An empty path never reaches the operation and is always reported as dirNFErr, even when it
    // was the name that was no good.
    return path.empty() ? dirNFErr : operation(path);
}

} // namespace

OSErr FSpDelete(const FSSpec* spec) { return WithPath(PathFromSpec(*spec), DeleteFile); }

// The script tag is ignored. `createdDirID` must not be null and is written only when the folder
// was made.
OSErr FSpDirCreate(const FSSpec* spec, int16_t, int32_t* createdDirID) {
    return WithPath(PathFromSpec(*spec), [&](const std::string& path) {
        if (mkdir(path.c_str(), 0777) != 0) return ErrorFromSystem(errno);
        *createdDirID = static_cast<int32_t>(NodeNumber(path));
        return noErr;
    });
}

// Each of the three places may be null. On an error the numbers are set to 0 and the name is left
// alone.
OSErr HGetVol(unsigned char* volumeName, int16_t* vRefNum, int32_t* dirID) {
    int16_t volume = 0;
    int32_t folder = 0;
    const OSErr error = FolderFromPath(FolderFromNumbers(0, 0), &volume, &folder);
    if (vRefNum) *vRefNum = volume;
    if (dirID) *dirID = folder;
    if (error == noErr && volumeName) PascalFromUTF8(volumeName, VolumeName(volume));
    return error;
}
