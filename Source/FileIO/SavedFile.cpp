#include "Source/FileIO/SavedFile.h"

#include "Platform/Basics/FileAccess.h"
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

void say_not_created(const std::string& folder, const std::string& name) {
    constexpr int16_t kNotCreated = 21, kProtected = 1915, kFolderProtected = 1916, kNoFolder = 1917;
    FSRef old;
    const bool is_protected = RefFromPath(folder + name, &old) == noErr && FSIsFileReadOnly(&old);
    const int16_t message = access(folder.c_str(), F_OK) != 0   ? kNoFolder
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
    if (error == ENOSPC || error == EDQUOT) return stop_alert(kDiskFullMessage), false;
    return say_not_created(folder, name), false;
}

} // namespace

SavedFile::SavedFile(const canvas& doc, int64_t size, OSType type) : path_(doc.getFullPathPOSIX().UTF8()) {
    if (!CreateEmpty(doc, path_, size, type)) return;
    out_.open(path_, std::ios::binary);
    if (!out_.is_open()) stop_alert(kDiskFullMessage);
    copies_ = open(path_.c_str(), O_WRONLY | O_CLOEXEC);
}

SavedFile::~SavedFile() {
    if (copies_ >= 0) close(copies_);
    if (!out_.is_open()) return;
    out_.close();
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
    const bool written = out_.good();
    out_.close();
    if (written && out_.good() && FlushFile(path_) == noErr) return true;
    DeleteFile(path_);
    stop_alert(kDiskFullMessage);
    return false;
}
