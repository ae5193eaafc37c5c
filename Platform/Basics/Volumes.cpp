// Volumes, and requests by parameter block.
#include "Platform/Basics/FileTable.h"
#include "Platform/Basics/Files.h"
#include "Platform/Basics/OpenFiles.h"
#include "Platform/Basics/Text.h"

#include <algorithm>
#include <sys/statvfs.h>
#include <sys/vfs.h>

namespace {

constexpr size_t kVolumeNameSize = 27;
constexpr uint16_t kVolumeLocked = 0x8000, kHardwareLocked = 0x0080;
constexpr uint32_t kNetworkVolume = 1 << 16;
constexpr uint8_t kFolderAttribute = 0x10;

std::string NameOfMountPoint(const std::string& path) {
    if (path == "/") return "Computer";
    std::string name = path.substr(path.rfind('/') + 1);
    std::ranges::replace(name, ':', '-');
    std::u32string letters = UTF32FromUTF8(name);
    letters.resize(std::min(letters.size(), kVolumeNameSize - 3));
    name.clear();
    for (const char32_t c : letters)
        AppendUTF8(name, c);
    return name;
}

// Two disks of one name must stay apart in what is stored: the second gets a number.
std::string VolumeName(int16_t vRefNum) {
    std::vector<std::string> names;
    for (const int16_t number : VolumeNumbers()) {
        const std::string plain = NameOfMountPoint(PathOfVolume(number));
        std::string name = plain;
        for (int i = 2; std::ranges::find(names, name) != names.end(); ++i)
            name = plain + ' ' + std::to_string(i);
        if (number == vRefNum) return name;
        names.push_back(name);
    }
    return {};
}

bool IsNetwork(const std::string& path) {
    struct statfs found {};
    if (statfs(path.c_str(), &found) != 0) return false;
    constexpr uint32_t kNFS = 0x6969, kCIFS = 0xFF534D42, kSMB2 = 0xFE534D42, kFUSE = 0x65735546;
    const auto type = static_cast<uint32_t>(found.f_type);
    return type == kNFS || type == kCIFS || type == kSMB2 || type == kFUSE;
}

} // namespace

// --- Volumes ---

OSErr GetVolumeInfo(int16_t vRefNum, VolumeInfo* info) {
    if (vRefNum == 0) HGetVol(nullptr, &vRefNum, nullptr);
    const std::string path = PathOfVolume(vRefNum);
    struct statvfs found {};
    if (path.empty() || statvfs(path.c_str(), &found) != 0) return nsvErr;
    info->vRefNum = vRefNum;
    info->path = path;
    info->name = VolumeName(vRefNum);
    info->totalBytes = uint64_t{found.f_blocks} * found.f_frsize;
    info->freeBytes = uint64_t{found.f_bavail} * found.f_frsize;
    info->readOnly = found.f_flag & ST_RDONLY;
    info->network = IsNetwork(path);
    return noErr;
}

std::vector<VolumeInfo> MountedVolumes() {
    std::vector<VolumeInfo> volumes;
    for (const int16_t number : VolumeNumbers()) {
        VolumeInfo info;
        if (GetVolumeInfo(number, &info) == noErr) volumes.push_back(std::move(info));
    }
    return volumes;
}

// A file that takes the place of another is flushed when it does; the rest is for the system to decide.
OSErr FlushVol(ConstStr255Param, int16_t) { return noErr; }

// --- Parameter blocks ---

OSErr PBReadSync(ParamBlockRec* block) {
    uint32_t actual = 0;
    block->ioResult = block->ioReqCount < 0
                          ? paramErr
                          : FSReadFork(block->ioRefNum, block->ioPosMode, block->ioPosOffset,
                                       static_cast<uint32_t>(block->ioReqCount), block->ioBuffer, &actual);
    block->ioActCount = static_cast<int32_t>(actual);
    if (block->ioResult == noErr || block->ioResult == eofErr) FSGetForkPosition(block->ioRefNum, &block->ioPosOffset);
    return block->ioResult;
}

OSErr PBWriteSync(ParamBlockRec* block) {
    uint32_t actual = 0;
    block->ioResult = block->ioReqCount < 0
                          ? paramErr
                          : FSWriteFork(block->ioRefNum, block->ioPosMode, block->ioPosOffset,
                                        static_cast<uint32_t>(block->ioReqCount), block->ioBuffer, &actual);
    block->ioActCount = static_cast<int32_t>(actual);
    if (block->ioResult == noErr) FSGetForkPosition(block->ioRefNum, &block->ioPosOffset);
    return block->ioResult;
}

OSErr PBSetEOFSync(ParamBlockRec* block) {
    return block->ioResult = FSSetForkSize(block->ioRefNum, fsFromStart, block->ioMisc);
}
OSErr PBCloseSync(ParamBlockRec* block) { return block->ioResult = FSCloseFork(block->ioRefNum); }
OSErr PBFlushVolSync(ParamBlockRec* block) { return block->ioResult = FlushVol(nullptr, block->ioVRefNum); }
