#include "Source/FileIO/SavedFile.h"

#include "Platform/Basics/FileAccess.h"
#include "Platform/Basics/FileReplacement.h"
#include "Platform/Basics/Files.h"
#include "RIPLib/Source/Raster/RasterLibrary.h"
#include "Source/Core/ResourceHelpers.h"
#include "Source/Core/Signature.h"
#include "Source/Dialogs/Alerts.h"
#include "Source/Document/Picture.h"
#include "Source/DocumentView/WindowLifeCycle.h"
#include "Source/FileIO/Frames/FrameStack.h"

#include <cerrno>
#include <fcntl.h>
#include <filesystem>
#include <unistd.h>

std::string name_being_saved;

std::string final_name_on_disk(const canvas& doc) {
    const bool temporary = doc.getOriginalFileName().Length() != 0;
    return temporary ? name_being_saved : doc.getNameOnDisk().UTF8();
}

bool tell_lost_paint() {
    constexpr int16_t kPaintIsLost = 74;
    const bool was_full = RIP_GetTempFileOverflow();
    if (!was_full && !RIP_GetDiskError()) return false;
    RIP_SetTempFileOverflow(false);
    RIP_SetDiskError(false);
    // Nobody knows whose it was. Movies have no other file to go to, and ask before they write.
    for (canvas* doc : buffers) {
        if (doc->frame_stack)
            doc->frame_stack->may_have_lost_paint = true;
        else
            doc->save_state = 0;
    }
    stop_alert(was_full ? kPaintIsLost : kDiskErrorMessage);
    return true;
}

constexpr int16_t kDiskGone = 1944;

void say_not_written(OSErr error, const std::string& path) {
    constexpr int16_t kTooLarge = 1942, kBadName = 1943;
    const size_t name = path.rfind('/') + 1;
    switch (error) {
    case dskFulErr:
        return void(stop_alert(kDiskFullMessage));
    case fileBoundsErr:
        return void(say_of_file(kTooLarge, path.c_str()));
    case bdNamErr:
        return void(say_of_file(kBadName, path.c_str()));
    case ioErr:
        return void(say_of_file(kDiskGone, path.c_str()));
    default:
        return say_not_created(path.substr(0, name), path.substr(name));
    }
}

void say_not_created(const std::string& folder, const std::string& name) {
    constexpr int16_t kNotCreated = 21, kProtected = 1915, kFolderProtected = 1916, kNoFolder = 1917;
    FSRef old;
    const bool is_protected = RefFromPath(folder + name, &old) == noErr && FSIsFileReadOnly(&old);
    // What the system still knows of a disk that was pulled out lacks names that nobody has asked for.
    const bool is_gone = access((folder + name + '~').c_str(), F_OK) != 0 && errno == EIO;
    const int16_t message = is_gone                             ? kDiskGone
                            : access(folder.c_str(), F_OK) != 0 ? kNoFolder
                            : is_protected                      ? kProtected
                            : access(folder.c_str(), W_OK) != 0 ? kFolderProtected
                                                                : kNotCreated;
    say_of_file(message, name.c_str());
}

namespace {

bool CreateEmpty(const canvas& doc, const std::string& path, int64_t size, OSType type) {
    std::error_code none;
    const uintmax_t old = std::filesystem::file_size(path, none);
    const int64_t needed = std::abs(size) - (none ? 0 : static_cast<int64_t>(old));
    const std::string folder = doc.getPathPOSIX().UTF8();
    const std::filesystem::space_info room = std::filesystem::space(folder, none);
    const bool tells_room = !none && room.capacity > 0; // folders that the desktop passes on from elsewhere may not
    if (tells_room && needed > 0 && room.available < static_cast<uintmax_t>(needed))
        return stop_alert(kDiskFullMessage), false;
    DeleteFile(path);
    // Under a name for the time being it is guarded as the file that it will replace, and gets its type later.
    const std::string name = final_name_on_disk(doc);
    const bool temporary = name != doc.getNameOnDisk().UTF8();
    const int error = CreateFileLike(path, folder + name);
    if (error == 0) return temporary || SetFileInfo(path, {.fdType = type, .fdCreator = kUmbraneSignature}) == noErr;
    return say_not_written(ErrorFromSystem(error), folder + name), false;
}

} // namespace

void SavedFile::Disk::Note(bool failed) {
    if (failed && !error) error = errno;
}

SavedFile::Disk::int_type SavedFile::Disk::overflow(int_type character) {
    const int_type written = std::filebuf::overflow(character);
    Note(traits_type::eq_int_type(written, traits_type::eof()));
    return written;
}

std::streamsize SavedFile::Disk::xsputn(const char* bytes, std::streamsize count) {
    const std::streamsize written = std::filebuf::xsputn(bytes, count);
    Note(written != count);
    return written;
}

int SavedFile::Disk::sync() {
    const int result = std::filebuf::sync();
    Note(result != 0);
    return result;
}

SavedFile::SavedFile(const canvas& doc, int64_t size, OSType type)
    : path_(doc.getFullPathPOSIX().UTF8()), name_(doc.getPathPOSIX().UTF8() + final_name_on_disk(doc)) {
    if (!CreateEmpty(doc, path_, size, type)) return;
    const auto is_open = [this] { return disk_.open(path_, std::ios::out | std::ios::binary) != nullptr; };
    // Folders on a network may show the new file only after a while, for which flushing waits.
    if (!is_open() && (FlushFile(path_) != noErr || !is_open())) say_not_written(ErrorFromSystem(errno), name_);
    copies_ = open(path_.c_str(), O_WRONLY | O_CLOEXEC);
}

SavedFile::~SavedFile() {
    if (copies_ >= 0) close(copies_);
    if (!disk_.is_open()) return;
    disk_.close();
    DeleteFile(path_);
}

bool SavedFile::CopyFrom(int file, int64_t place, int64_t size) {
    const int64_t here = out_.flush().tellp();
    if (here < 0 || lseek(copies_, here, SEEK_SET) != here || CopyPart(file, place, size, copies_) != 0) return false;
    posix_fadvise(file, place, size, POSIX_FADV_DONTNEED); // the copy takes its memory over
    out_.seekp(here + size);
    return true;
}

bool SavedFile::Close() {
    // Servers may tell only now what they had no room for. What is closed last may show the file only after a while.
    if (copies_ >= 0 && close(std::exchange(copies_, -1)) != 0 && !disk_.error) disk_.error = errno;
    const bool written = !disk_.error && out_.flush().good() && disk_.close();
    const OSErr error = written ? FlushFile(path_) : ErrorFromSystem(disk_.error ? disk_.error : errno);
    if (written && error == noErr) return true;
    disk_.close();
    DeleteFile(path_);
    say_not_written(error, name_);
    return false;
}
