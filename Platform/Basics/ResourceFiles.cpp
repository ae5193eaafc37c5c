// Resource files on the disk: opening, making and updating them.
#include "Platform/Basics/Companion.h"
#include "Platform/Basics/Endian.h"
#include "Platform/Basics/FileReplacement.h"
#include "Platform/Basics/OpenFiles.h"
#include "Platform/Basics/OpenResources.h"
#include "Platform/Basics/ResourceQueries.h"

#include <algorithm>
#include <cerrno>
#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

using namespace OpenResources;

namespace {

// Swaps the bytes of each pair, so the same call serves both directions. An odd last byte stays:
// of 5 bytes, the first four are swapped in pairs.
OSStatus FlipShorts(OSType, OSType, int16_t, void* data, uint32_t size, Boolean, void*) {
    auto* bytes = static_cast<uint8_t*>(data);
    for (uint32_t i = 0; i + 1 < size; i += 2)
        std::swap(bytes[i], bytes[i + 1]);
    return noErr;
}

// Bounds, window kind, two flags, reference constant, item list; the title follows.
OSStatus FlipDialog(OSType, OSType, int16_t, void* data, uint32_t size, Boolean, void*) {
    if (size < 20) return -1856;
    auto* bytes = static_cast<uint8_t*>(data);
    // Five shorts in bytes 0 to 9. Bytes 10 to 13 stay as they are, 14 to 17 are one long number,
    // 18 and 19 the last short, and the title from 20 on needs no change.
    FlipShorts(0, 0, 0, bytes, 10, false, nullptr);
    std::reverse(bytes + 14, bytes + 18);
    return FlipShorts(0, 0, 0, bytes + 18, 2, false, nullptr);
}

// Null for a number that no open resource file has.
ResourceFile* FileOf(int16_t refNum) {
    const auto found = std::ranges::find_if(The().chain, [&](const auto& file) { return file->refNum == refNum; });
    return found == The().chain.end() ? nullptr : found->get();
}

// Doesn't close the descriptor itself: whoever gets a filled one has to close it or pass it on.
struct OpenedMap {
    int file = -1;
    bool inCompanion = false;
    std::vector<StoredResource> resources;
};

// Opens what holds the resources of a file. A companion with a damaged fork gives way to the file's own data.
OSErr OpenMap(const std::string& path, bool dataOnly, OpenedMap* map) {
    const auto tryOpen = [&](const std::string& name, bool companion) -> OSErr {
        // Without O_NONBLOCK, opening a named pipe would wait for somebody to write into it. What
        // isn't a regular file counts as empty below.
        const int file = name.empty() ? -1 : open(name.c_str(), O_RDONLY | O_CLOEXEC | O_NONBLOCK);
        if (file < 0) return name.empty() ? fnfErr : ErrorFromSystem(errno);
        struct stat found {};
        fstat(file, &found);
        uint64_t base = 0, size = S_ISREG(found.st_mode) ? static_cast<uint64_t>(found.st_size) : 0;
        if (companion) {
            const auto parts = ReadCompanionParts(file);
            const auto* entry = parts ? parts->Find(kResourceForkEntry) : nullptr;
            // In a companion the fork is one part among others and begins at its own offset;
            // without such a part the size is 0.
            base = entry ? entry->offset : 0;
            size = entry ? entry->length : 0;
        }
        auto resources = ReadResourceMap(file, base, size);
        if (!resources) {
            close(file);
            // Tells a place without any resources from one whose map can't be read.
            return size == 0 ? eofErr : mapReadErr;
        }
        *map = {file, companion, std::move(*resources)};
        return noErr;
    };
    OSErr error = eofErr;
    // An error of the companion is dropped; the caller learns that of the file's own data instead.
    if (!dataOnly) error = tryOpen(CompanionPath(path), true);
    return error == noErr ? noErr : tryOpen(path, false);
}

// --- Writing ---

// The resources that the next version of a file holds, and its layout, if there is one that can take them all.
struct Plan {
    // `kept[i]` and `places[i]` are the same resource. The places are copies, so that the
    // resources keep their old offsets, which `WriteWhole` still reads from, until the new file is
    // there.
    std::vector<Resource*> kept;
    std::vector<StoredResource> places;
    uint64_t dataSize = 0;
    std::optional<ResourceLayout> layout;
};

Plan MakePlan(const ResourceFile& file, const FInfo& info) {
    Plan plan;
    for (const auto& resource : file.resources) {
        if (!resource->isStored && !resource->waiting) continue; // added and never written: nothing to keep
        plan.kept.push_back(resource.get());
        plan.places.push_back(resource->stored);
        // The mark of a change is for the time in memory only and doesn't go into the file.
        plan.places.back().attributes &= static_cast<uint8_t>(~kChangedAttribute);
        // Four bytes of length go before the data: resources of 10 and 6 bytes take 14 + 10 = 24.
        plan.dataSize += 4 + uint64_t{resource->stored.length};
    }
    plan.layout = LayOutResources(plan.places, info.fdType, info.fdCreator);
    return plan;
}

// Head, data, map. It has to pass over the same resources and keep the same order as `MakePlan`,
// or the offsets in the map would lead to the wrong data.
void WriteWhole(FileReplacement& out, const ResourceFile& file, const ResourceLayout& layout) {
    out.Write(layout.head);
    for (const auto& resource : file.resources) {
        if (!resource->isStored && !resource->waiting) continue;
        uint8_t length[4];
        PutBig<uint32_t>(length, resource->stored.length);
        out.Write(length);
        if (resource->waiting) {
            out.Write(*resource->waiting);
        } else {
            // Unchanged data come straight from the old file, which must therefore still be open.
            out.CopyFrom(file.file, resource->stored.offset, resource->stored.length);
        }
    }
    out.Write(layout.map);
}

int64_t WrittenAt(int file) {
    struct stat found {};
    return fstat(file, &found) == 0 ? int64_t{found.st_mtim.tv_sec} * 1'000'000'000 + found.st_mtim.tv_nsec : 0;
}

// Only libraries and settings, whose own data are resources, are shared with other programs.
OSErr ReadAgain(ResourceFile& file, const std::string& path) {
    struct stat ours {
    }, theirs{};
    // When nothing is at the path any more, there is nothing to take in, and writing goes on.
    if (file.inCompanion || fstat(file.file, &ours) != 0 || stat(path.c_str(), &theirs) != 0) return noErr;
    // A program that saves by renaming a new file over the old one leaves another inode at the
    // path; our descriptor then still has the old contents.
    const bool inPlace = ours.st_ino == theirs.st_ino && ours.st_dev == theirs.st_dev;
    // The same file with the same time of writing as we noted: nobody else has written it.
    if (inPlace && WrittenAt(file.file) == file.written) return noErr;
    OpenedMap now;
    const OSErr error = OpenMap(path, true, &now);
    // `TakeInChanges` takes over the new descriptor, so it isn't closed here.
    if (error == noErr) TakeInChanges(file, now.file, std::move(now.resources), inPlace);
    // If another file is at the path and can't be read, our own copy is still whole and writing
    // goes on. After writing in place, an error has to stop it.
    return inPlace ? error : OSErr{noErr}; // the old contents are gone, too
}

OSErr WriteToDisk(ResourceFile& file) {
    const std::string path = PathOfOpenFile(file.refNum);
    // Lives until the function returns, and so spans both the reading again and the replacing.
    const FileTurn turn(path);
    // Before the plan is made, since what is taken in may change the resources to be written.
    if (const OSErr error = ReadAgain(file, path)) return error;
    FInfo info;
    if (!file.inCompanion) GetFileInfo(path, &info);
    const auto [kept, places, dataSize, layout] = MakePlan(file, info);
    // Nothing on the disk or in memory has been replaced by then, so the file can still be used as
    // before.
    if (!layout) return addResFailed;

    // Serves both branches: the companion's fork and the file's own data get the same bytes.
    const auto write = [&file, &whole = *layout](FileReplacement& out) { WriteWhole(out, file, whole); };
    int newFile = -1;
    uint64_t base = 0;
    if (file.inCompanion) {
        ForkPlace place;
        const auto size = static_cast<uint32_t>(layout->Size(dataSize));
        if (const OSErr error = ReplaceResourceFork(path, size, write, &place)) return error;
        newFile = place.file;
        base = place.offset;
    } else {
        FileReplacement out(path);
        if (out.Error() == noErr) write(out);
        if (const OSErr error = out.Commit(&newFile)) return error;
    }
    // Not earlier, because `WriteWhole` copied the unchanged data from this descriptor.
    close(file.file);
    file.file = newFile;
    file.written = WrittenAt(newFile);
    for (size_t i = 0; i < kept.size(); ++i) {
        // Places count from the start of the fork, offsets from the start of the file. With a fork
        // at 100, data at 260 in it are at 360; in the file's own data the base is 0.
        kept[i]->stored.offset = base + places[i].offset;
        kept[i]->isStored = true;
        // The data can be read from the file from now on.
        kept[i]->waiting.reset();
    }
    // What later changes by other programs are compared with.
    file.onDisk.clear();
    for (const Resource* resource : kept)
        file.onDisk.push_back(resource->stored);
    file.changed = false;
    // With resources in it, the map must no longer be thrown away by `DataWillChange`.
    if (!file.resources.empty()) The().emptyMaps.erase(path);
    return noErr;
}

// A document whose own data are being written cannot keep its resources there.
OSErr MoveToCompanion(ResourceFile& file, const std::string& path) {
    FInfo info;
    // Read before the file is emptied, since the map that goes then was laid out with the type and
    // creator.
    GetFileInfo(path, &info);
    // Set first because `WriteToDisk` chooses its target by it; taken back on failure, so that the
    // resources are still looked for where they are.
    file.inCompanion = true;
    if (const OSErr error = WriteToDisk(file)) {
        file.inCompanion = false;
        return error;
    }
    if (truncate(path.c_str(), 0) == 0) SetFileInfo(path, info); // the resources are safe in any case
    return noErr;
}

// All that was marked as changed, too; the first error of all.
OSErr UpdateWhole(ResourceFile& file) {
    // Goes on after an error, so that one resource that doesn't fit keeps neither the others nor
    // the update from being done.
    OSErr first = noErr;
    for (const auto& resource : file.resources)
        if (const OSErr error = Prepare(*resource); first == noErr) first = error;
    const OSErr error = Update(file);
    return first == noErr ? error : first;
}

// The listener for data forks, called before the first change. Resources in the file's own data go
// to the companion; a map made by this program that is still empty is simply cut away, so that the
// new data begin in an empty file.
void DataWillChange(const std::string& path) {
    const bool justMade = The().emptyMaps.erase(path) > 0;
    for (const auto& file : The().chain)
        if (!file->inCompanion && PathOfOpenFile(file->refNum) == path) {
            MoveToCompanion(*file, path);
            return;
        }
    // A file that isn't open here and wasn't made here keeps its contents.
    if (!justMade) return;
    FInfo info;
    GetFileInfo(path, &info);
    if (truncate(path.c_str(), 0) == 0) SetFileInfo(path, info);
}

// --- Opening ---

int16_t Open(const std::string& path, int8_t permission, bool dataOnly) {
    // Before any resource file is in the chain, so that no first write to its data goes unnoticed.
    SetDataChangeListener(DataWillChange);
    struct stat found {};
    if (path.empty() || stat(path.c_str(), &found) != 0) {
        Result(path.empty() ? fnfErr : ErrorFromSystem(errno));
        return -1;
    }
    // A file that is open already becomes the current one and keeps its number, whatever
    // permission is asked now. One opened by its companion doesn't serve a request for the data
    // alone.
    for (const auto& file : The().chain)
        if (PathOfOpenFile(file->refNum) == path && !(dataOnly && file->inCompanion)) {
            The().current = file.get();
            Result(noErr);
            return file->refNum;
        }
    const bool writable = (found.st_mode & S_IWUSR) && access(path.c_str(), W_OK) == 0;
    // Only a clear wish to write is refused; with fsCurPerm the file opens as read-only.
    if (!writable && permission != fsRdPerm && permission != fsCurPerm) {
        Result(permErr);
        return -1;
    }
    OpenedMap map;
    if (Result(OpenMap(path, dataOnly, &map)) != noErr) return -1;
    auto file = std::make_unique<ResourceFile>();
    file->file = map.file;
    file->written = WrittenAt(map.file);
    file->inCompanion = map.inCompanion;
    file->readOnly = permission == fsRdPerm || !writable;
    file->refNum = GiveFileNumber(path);
    // The descriptor belongs to `file` already and closes with it.
    if (file->refNum == 0) {
        Result(tmfoErr);
        return -1;
    }
    // Copied before the loop below moves the entries out of `map`.
    file->onDisk = map.resources;
    for (StoredResource& stored : map.resources)
        file->resources.push_back(std::make_unique<Resource>(Resource{file.get(), std::move(stored), nullptr, true}));
    // Taken before `file` is moved into the chain and left null; the number below is read through
    // it for the same reason.
    The().current = file.get();
    The().chain.push_back(std::move(file));
    return The().current->refNum;
}

// An empty map for a file that has none. A new file keeps it in its own data, until somebody writes other data there.
OSErr CreateMap(const std::string& path, OSType type, OSType creator, bool dataOnly) {
    SetDataChangeListener(DataWillChange);
    if (path.empty()) return bdNamErr;
    struct stat found {};
    const bool exists = stat(path.c_str(), &found) == 0;
    if (exists) {
        OpenedMap map;
        // Resources are there already, if only an empty map; this was just a look, so the
        // descriptor is closed again.
        if (OpenMap(path, dataOnly, &map) == noErr) {
            close(map.file);
            return dupFNErr;
        }
    } else if (const OSErr error = CreateFile(path, 0, 0)) {
        return error;
    }
    std::vector<StoredResource> none;
    const auto layout = LayOutResources(none, type, creator);
    // For a file made just now `found` is still all zero, so its size counts as 0. An empty file
    // that somebody here is writing gets its map in the companion instead.
    const bool inData = dataOnly || (found.st_size == 0 && !IsOpenForWriting(path));
    if (inData) {
        // Reached only with `dataOnly`, as the other way into this branch asks for an empty file.
        if (found.st_size != 0) return dupFNErr; // other data are there
        // Without resources the map follows the head directly.
        std::vector<uint8_t> bytes = layout->head;
        bytes.insert(bytes.end(), layout->map.begin(), layout->map.end());
        // Remembered so that `DataWillChange` can drop the map when other data come. With
        // `dataOnly` the file is meant to hold resources.
        if (!dataOnly) The().emptyMaps.insert(path);
        return ReplaceFileContents(path, bytes);
    }
    const auto write = [&](FileReplacement& out) {
        out.Write(layout->head);
        out.Write(layout->map);
    };
    ForkPlace place;
    const OSErr error = ReplaceResourceFork(path, static_cast<uint32_t>(layout->Size(0)), write, &place);
    // Creating doesn't open the file for the caller, so the descriptor that comes back isn't kept.
    if (place.file >= 0) close(place.file);
    if (error == noErr && !exists && (type || creator))
        return SetFileInfo(path, {.fdType = type, .fdCreator = creator});
    return error;
}

} // namespace

// --- What both halves use ---

namespace OpenResources {

State& The() {
    static State* state = [] { // lives on while other statics end
        auto* made = new State;
        // What is known from the start; `CoreEndianInstallFlipper` can add types and replace these
        // two.
        made->flippers = {{'ALRT', {FlipShorts, nullptr}}, {'DLOG', {FlipDialog, nullptr}}};
        return made;
    }();
    return *state;
}

void Flip(const Resource& resource, std::span<uint8_t> data, bool currentlyNative) {
    const auto found = The().flippers.find(resource.stored.type);
    // A type without a flipper stays in stored order in memory too.
    if (found == The().flippers.end() || data.empty()) return;
    found->second.proc(kCoreEndianResourceManagerDomain, resource.stored.type, resource.stored.id, data.data(),
                       static_cast<uint32_t>(data.size()), currentlyNative, found->second.refCon);
}

OSErr ReadStored(const Resource& resource, uint32_t offset, std::span<uint8_t> to) {
    // Added in 64 bits: 0xFFFFFFF0 plus 32 stays beyond every length instead of wrapping round to
    // 16.
    if (uint64_t{offset} + to.size() > resource.stored.length) return eofErr;
    // Data put aside are newer than those in the file, and new resources have no others.
    if (resource.waiting) {
        std::copy_n(resource.waiting->begin() + offset, to.size(), to.begin());
        return noErr;
    }
    const auto place = static_cast<off_t>(resource.stored.offset + offset);
    return pread(resource.home->file, to.data(), to.size(), place) == static_cast<ssize_t>(to.size()) ? noErr : ioErr;
}

OSErr Prepare(Resource& resource) {
    // Nothing to do without a change, without a handle, or when the handle's data are gone from
    // memory.
    if (!resource.changed || !resource.handle || !*resource.handle) return noErr;
    const std::span<uint8_t> data = HandleBytes(resource.handle);
    // A copy is flipped, since the handle has to keep its native order for whoever uses it.
    std::optional<std::vector<uint8_t>> before(std::in_place, data.begin(), data.end());
    Flip(resource, *before, true);
    // From here `before` has what was waiting until now, if anything, in case it has to go back.
    std::swap(before, resource.waiting);
    const uint32_t lengthBefore = std::exchange(resource.stored.length, static_cast<uint32_t>(data.size()));
    // Tries the layout of the whole file with the new length. If it doesn't fit, the old data and
    // length return and `changed` stays set, so the next update tries again.
    if (!MakePlan(*resource.home, {}).layout) {
        resource.waiting = std::move(before);
        resource.stored.length = lengthBefore;
        return addResFailed;
    }
    resource.changed = false;
    resource.home->changed = true;
    return noErr;
}

OSErr Update(ResourceFile& file) {
    // While held back, `changed` stays set, and the end of the outermost `ResUpdateScope` finds
    // the file by it.
    if (!file.changed || The().heldBack > 0) return noErr;
    if (file.readOnly) return wrPermErr;
    const std::string path = PathOfOpenFile(file.refNum);
    // Somebody is writing the file's own data, so the resources move out rather than replace the
    // file underneath.
    if (!file.inCompanion && IsOpenForWriting(path)) return MoveToCompanion(file, path);
    return WriteToDisk(file);
}

} // namespace OpenResources

OSErr ResError() { return The().error; }

// --- Files ---

void FSpCreateResFile(const FSSpec* spec, OSType creator, OSType fileType, int16_t) {
    // Creator and type come in the opposite order here.
    Result(CreateMap(PathFromSpec(*spec), fileType, creator, false));
}
int16_t FSpOpenResFile(const FSSpec* spec, int8_t permission) { return Open(PathFromSpec(*spec), permission, false); }
int16_t FSOpenResFile(const FSRef* ref, int8_t permission) { return Open(PathFromRef(*ref), permission, false); }

void CloseResFile(int16_t refNum) {
    ResourceFile* file = FileOf(refNum);
    if (!file) {
        Result(resFNotFound);
        return;
    }
    // A file that closes can't wait for the end of a `ResUpdateScope`, so its writing isn't held
    // back.
    const int held = std::exchange(The().heldBack, 0);
    const OSErr error = file->readOnly ? noErr : UpdateWhole(*file);
    The().heldBack = held;
    for (const auto& resource : file->resources)
        if (resource->handle) DisposeHandle(resource->handle);
    auto& chain = The().chain;
    const auto at = std::ranges::find(chain, file, &std::unique_ptr<ResourceFile>::get);
    if (The().current == file) {
        // The file opened before it becomes the current one, or the next one if there is none: of
        // A, B, C, closing B leads to A, and closing A to B. Chosen before erasing, which makes
        // the iterators invalid.
        const auto next = at != chain.begin() ? std::prev(at) : std::next(at);
        The().current = next == chain.end() ? nullptr : next->get();
    }
    chain.erase(at);
    // Only after the update, which finds the path by this number.
    FreeFileNumber(refNum);
    // Set last, so that it is the outcome of the writing. The file is closed even when that
    // failed.
    Result(error);
}

bool IsResourceFileOpen(const std::string& path) {
    return std::ranges::any_of(The().chain, [&](const auto& file) { return PathOfOpenFile(file->refNum) == path; });
}

void UpdateResFile(int16_t refNum) {
    ResourceFile* file = FileOf(refNum);
    Result(file ? UpdateWhole(*file) : resFNotFound);
}

OSErr FSCreateResourceFile(const FSRef* parent, uint32_t nameLength, const UniChar* name, uint32_t whichInfo,
                           const FSCatalogInfo* info, uint32_t forkNameLength, const UniChar*, FSRef* newRef,
                           FSSpec* newSpec) {
    FSRef ref;
    if (const OSErr error = FSCreateFileUnicode(parent, nameLength, name, 0, nullptr, &ref, newSpec))
        return Result(error);
    // The type and creator in `info` count only if `whichInfo` names them.
    const bool typed = info && (whichInfo & kFSCatInfoFinderInfo);
    // Given out before the map is made: the file exists by then, even if the map fails.
    if (newRef) *newRef = ref;
    // An empty fork name stands for the file's own data. The name itself isn't read, only its
    // length.
    return Result(CreateMap(PathFromRef(ref), typed ? info->finderInfo.fdType : 0,
                            typed ? info->finderInfo.fdCreator : 0, forkNameLength == 0));
}

OSErr FSOpenResourceFile(const FSRef* ref, uint32_t forkNameLength, const UniChar*, int8_t permission,
                         int16_t* refNum) {
    *refNum = Open(PathFromRef(*ref), permission, forkNameLength == 0);
    return ResError();
}

int16_t CurResFile() { return The().current ? The().current->refNum : int16_t{0}; }

void UseResFile(int16_t refNum) {
    // 0 means the file that was opened first. With nothing open, no file has the number 0 and the
    // answer is resFNotFound.
    ResourceFile* file = refNum == 0 && !The().chain.empty() ? The().chain.front().get() : FileOf(refNum);
    if (file) The().current = file;
    Result(file ? noErr : resFNotFound);
}

// Scopes may be nested: each one counts up, and only the end of the outermost one writes.
ResUpdateScope::ResUpdateScope() { ++The().heldBack; }
ResUpdateScope::~ResUpdateScope() {
    if (--The().heldBack > 0) return;
    // Writes what `Prepare` put aside meanwhile, so several changes to a file cost one writing. A
    // failure in one file doesn't stop the others, and `ResError` then gives the first.
    OSErr first = noErr;
    for (const auto& file : The().chain)
        if (file->changed)
            if (const OSErr error = Update(*file); first == noErr) first = error;
    Result(first);
}

OSStatus CoreEndianInstallFlipper(OSType dataDomain, OSType dataType, CoreEndianFlipProc proc, void* refCon) {
    // `Flip` calls the function without a check, so none may be null. A later one for the same
    // type replaces the earlier.
    if (dataDomain != kCoreEndianResourceManagerDomain || !proc) return paramErr;
    The().flippers[dataType] = {proc, refCon};
    return noErr;
}
