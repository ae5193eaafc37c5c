// Volumes, and requests by parameter block.
#include "Platform/Basics/Files.h"
#include "Platform/Basics/Mounts.h"
#include "Platform/Basics/OpenFiles.h"

#include <algorithm>
#include <sys/statvfs.h>

namespace {

// Leaves the sizes to Measure, so that a network folder can be listed without being asked for
// them.
VolumeInfo Describe(const Mount& mount) {
    return {.vRefNum = mount.number,
            .name = VolumeName(mount.number),
            .path = mount.path,
            .readOnly = mount.readOnly,
            .network = mount.network};
}

OSErr Measure(VolumeInfo& info) {
    struct statvfs found {};
    if (statvfs(info.path.c_str(), &found) != 0) return nsvErr;
    // Blocks are counted in units of f_frsize, and widened first so that the product has 64 bits.
    // The free space is f_bavail, which leaves out what the system holds back from ordinary users.
    info.totalBytes = uint64_t{found.f_blocks} * found.f_frsize;
    info.freeBytes = uint64_t{found.f_bavail} * found.f_frsize;
    return noErr;
}

} // namespace

// --- Volumes ---

OSErr GetVolumeInfo(int16_t vRefNum, VolumeInfo* info) {
    // Zero stands for the default volume; its number replaces the zero in this function's own
    // copy.
    if (vRefNum == 0) HGetVol(nullptr, &vRefNum, nullptr);
    if (PathOfVolume(vRefNum).empty()) return nsvErr;
    *info = Describe(*std::ranges::find(Mounts(), vRefNum, &Mount::number));
    // If measuring fails, info already holds the description, but not the sizes.
    return Measure(*info);
}

// Network folders aren't measured, since one that is lost would never answer.
std::vector<VolumeInfo> MountedVolumes() {
    std::vector<VolumeInfo> volumes;
    for (const Mount& mount : Mounts(true)) {
        if (!mount.IsVolume()) continue;
        VolumeInfo info = Describe(mount);
        // A network folder stays in the list without sizes, while a local volume that can't be
        // measured drops out.
        if (info.network || Measure(info) == noErr) volumes.push_back(std::move(info));
    }
    return volumes;
}

// A file that takes the place of another is flushed when it does; the rest is for the system to decide.
OSErr FlushVol(ConstStr255Param, int16_t) { return noErr; }

// --- Parameter blocks ---

OSErr PBReadSync(ParamBlockRec* block) {
    uint32_t actual = 0;
    // A negative count must stop here: as an unsigned number, -1 would ask for 4294967295 bytes.
    block->ioResult = block->ioReqCount < 0
                          ? paramErr
                          : FSReadFork(block->ioRefNum, block->ioPosMode, block->ioPosOffset,
                                       static_cast<uint32_t>(block->ioReqCount), block->ioBuffer, &actual);
    block->ioActCount = static_cast<int32_t>(actual);
    // A read cut short by the end of the file has still moved the position, so eofErr updates it
    // too. The new position replaces the offset that the caller put in the block.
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
    // After an error the block keeps the offset that the caller asked for.
    if (block->ioResult == noErr) FSGetForkPosition(block->ioRefNum, &block->ioPosOffset);
    return block->ioResult;
}

OSErr PBSetEOFSync(ParamBlockRec* block) {
    // ioMisc holds the new size, counted from the start of the file.
    return block->ioResult = FSSetForkSize(block->ioRefNum, fsFromStart, block->ioMisc);
}
OSErr PBCloseSync(ParamBlockRec* block) { return block->ioResult = FSCloseFork(block->ioRefNum); }
OSErr PBFlushVolSync(ParamBlockRec* block) { return block->ioResult = FlushVol(nullptr, block->ioVRefNum); }
