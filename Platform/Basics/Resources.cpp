#include "Platform/Basics/Resources.h"

#include "Platform/Basics/Companion.h"
#include "Platform/Basics/Endian.h"
#include "Platform/Basics/FileReplacement.h"
#include "Platform/Basics/OpenFiles.h"
#include "Platform/Basics/ResourceMap.h"
#include "Platform/Basics/Text.h"

#include <algorithm>
#include <cstring>
#include <fcntl.h>
#include <map>
#include <memory>
#include <set>
#include <sys/stat.h>
#include <unistd.h>
#include <unordered_map>

namespace {

constexpr uint8_t kChangedAttribute = 2;
constexpr int16_t kFirstFreeID = 1024; // smaller numbers belong to the program's own resources

struct ResourceFile;

struct Resource {
    ResourceFile* home = nullptr;
    StoredResource stored;
    Handle handle = nullptr;                     // null until somebody asks for it
    bool isStored = false;                       // its data are in the file
    bool changed = false;                        // the handle's data have to go there
    std::optional<std::vector<uint8_t>> waiting; // data in stored order that the next update writes
};

struct ResourceFile {
    int16_t refNum = -1;
    bool inCompanion = false;
    bool readOnly = false;
    bool changed = false; // the file on disk is behind
    int file = -1;
    std::vector<std::unique_ptr<Resource>> resources;
    std::unordered_map<uint64_t, Resource*> byID; // the first of each type and number; empty after a change

    ~ResourceFile() {
        if (file >= 0) close(file);
    }
};

struct Flipper {
    CoreEndianFlipProc proc = nullptr;
    void* refCon = nullptr;
};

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
    FlipShorts(0, 0, 0, bytes, 10, false, nullptr);
    std::reverse(bytes + 14, bytes + 18);
    return FlipShorts(0, 0, 0, bytes + 18, 2, false, nullptr);
}

struct State {
    std::vector<std::unique_ptr<ResourceFile>> chain; // as opened; searches go from the current one to the front
    ResourceFile* current = nullptr;
    std::unordered_map<Handle, Resource*> byHandle;
    std::map<ResType, Flipper> flippers{{'ALRT', {FlipShorts, nullptr}}, {'DLOG', {FlipDialog, nullptr}}};
    std::set<std::string> emptyMaps; // files made by this program that hold an empty map so far
    bool load = true;
    int heldBack = 0;
    OSErr error = noErr;
};

State& The() {
    static State* state = new State; // lives on while other statics end
    return *state;
}

OSErr Result(OSErr error) { return The().error = error; }

void Flip(const Resource& resource, std::span<uint8_t> data, bool currentlyNative) {
    const auto found = The().flippers.find(resource.stored.type);
    if (found == The().flippers.end() || data.empty()) return;
    found->second.proc(kCoreEndianResourceManagerDomain, resource.stored.type, resource.stored.id, data.data(),
                       static_cast<uint32_t>(data.size()), currentlyNative, found->second.refCon);
}

// --- Handles ---

// A handle that is disposed of without a word to its file.
void LetGo(Handle handle) {
    const auto found = The().byHandle.find(handle);
    if (found == The().byHandle.end()) return;
    found->second->handle = nullptr;
    The().byHandle.erase(found);
}

void Attach(Resource& resource, Handle handle) {
    resource.handle = handle;
    The().byHandle[handle] = &resource;
    MarkHandleAsResource(handle, LetGo);
}

void Detach(Resource& resource) {
    if (!resource.handle) return;
    MarkHandleAsResource(resource.handle, nullptr);
    The().byHandle.erase(resource.handle);
    resource.handle = nullptr;
}

Resource* ResourceOf(Handle handle) {
    const auto found = The().byHandle.find(handle);
    Result(found == The().byHandle.end() ? resNotFound : noErr);
    return found == The().byHandle.end() ? nullptr : found->second;
}

OSErr ReadStored(const Resource& resource, uint32_t offset, std::span<uint8_t> to) {
    if (uint64_t{offset} + to.size() > resource.stored.length) return eofErr;
    if (resource.waiting) {
        std::copy_n(resource.waiting->begin() + offset, to.size(), to.begin());
        return noErr;
    }
    const auto place = static_cast<off_t>(resource.stored.offset + offset);
    return pread(resource.home->file, to.data(), to.size(), place) == static_cast<ssize_t>(to.size()) ? noErr : ioErr;
}

// Reads the data into the resource's handle, which is there and empty.
OSErr Load(Resource& resource) {
    if (resource.stored.length > INT32_MAX) return memFullErr;
    SetHandleSize(resource.handle, static_cast<int32_t>(resource.stored.length));
    if (MemError() != noErr) return memFullErr;
    const std::span<uint8_t> data = HandleBytes(resource.handle);
    const OSErr error = ReadStored(resource, 0, data);
    if (error == noErr) Flip(resource, data, false);
    return error;
}

Handle Deliver(Resource* resource) {
    if (!resource) {
        Result(resNotFound);
        return nullptr;
    }
    if (!resource->handle) Attach(*resource, NewEmptyHandle());
    if (The().load && !*resource->handle)
        if (const OSErr error = Load(*resource)) {
            DisposeHandle(resource->handle);
            Result(error);
            return nullptr;
        }
    Result(noErr);
    return resource->handle;
}

// --- Searching ---

template <typename Matches>
Resource* FindIn(const ResourceFile* file, Matches matches) {
    if (!file) return nullptr;
    const auto found = std::ranges::find_if(file->resources, [&](const auto& resource) { return matches(*resource); });
    return found == file->resources.end() ? nullptr : found->get();
}

// Looks in the current file and then in those opened before it.
template <typename Find>
Resource* SearchChain(Find find) {
    auto& chain = The().chain;
    auto at = std::ranges::find(chain, The().current, &std::unique_ptr<ResourceFile>::get);
    if (at == chain.end()) return nullptr;
    for (;; --at) {
        if (Resource* found = find(at->get())) return found;
        if (at == chain.begin()) return nullptr;
    }
}

uint64_t KeyOf(ResType type, int16_t id) { return uint64_t{type} << 16 | static_cast<uint16_t>(id); }

Resource* FindID(ResourceFile* file, ResType type, int16_t id) {
    if (!file) return nullptr;
    if (file->byID.empty())
        for (const auto& resource : file->resources)
            file->byID.try_emplace(KeyOf(resource->stored.type, resource->stored.id), resource.get());
    const auto found = file->byID.find(KeyOf(type, id));
    return found == file->byID.end() ? nullptr : found->second;
}

// The very same letters first, then any case.
Resource* FindName(const ResourceFile* file, ResType type, ConstStr255Param name) {
    const auto named = [&](const Resource& r) { return r.stored.type == type && r.stored.name; };
    if (Resource* exact = FindIn(file, [&](const Resource& r) { return named(r) && *r.stored.name == TextOf(name); }))
        return exact;
    return FindIn(file,
                  [&](const Resource& r) { return named(r) && EqualString(PStr(*r.stored.name), name, false, true); });
}

Resource* FindIndex(const ResourceFile* file, ResType type, int& index) {
    return FindIn(file, [&](const Resource& r) { return r.stored.type == type && --index == 0; });
}

int CountIn(const ResourceFile* file, ResType type) {
    return static_cast<int>(
        std::ranges::count_if(file->resources, [&](const auto& r) { return r->stored.type == type; }));
}

ResourceFile* FileOf(int16_t refNum) {
    const auto found = std::ranges::find_if(The().chain, [&](const auto& file) { return file->refNum == refNum; });
    return found == The().chain.end() ? nullptr : found->get();
}

// --- Writing ---

// The resources that the next version of a file holds, and its layout, if there is one that can take them all.
struct Plan {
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
        plan.places.back().attributes &= static_cast<uint8_t>(~kChangedAttribute);
        plan.dataSize += 4 + uint64_t{resource->stored.length};
    }
    plan.layout = LayOutResources(plan.places, info.fdType, info.fdCreator);
    return plan;
}

// Puts the handle's data aside, in stored order, for the next update. What the file cannot hold stays in the handle
// alone, so that it keeps nothing else from being written.
OSErr Prepare(Resource& resource) {
    if (!resource.changed || !resource.handle || !*resource.handle) return noErr;
    const std::span<uint8_t> data = HandleBytes(resource.handle);
    std::optional<std::vector<uint8_t>> before(std::in_place, data.begin(), data.end());
    Flip(resource, *before, true);
    std::swap(before, resource.waiting);
    const uint32_t lengthBefore = std::exchange(resource.stored.length, static_cast<uint32_t>(data.size()));
    if (!MakePlan(*resource.home, {}).layout) {
        resource.waiting = std::move(before);
        resource.stored.length = lengthBefore;
        return addResFailed;
    }
    resource.changed = false;
    resource.home->changed = true;
    return noErr;
}

struct Writing {
    ResourceFile& file;
    const ResourceLayout& layout;
};

void WriteWhole(FileReplacement& out, void* context) {
    const auto& [file, layout] = *static_cast<Writing*>(context);
    out.Write(layout.head);
    for (const auto& resource : file.resources) {
        if (!resource->isStored && !resource->waiting) continue;
        uint8_t length[4];
        PutBig<uint32_t>(length, resource->stored.length);
        out.Write(length);
        if (resource->waiting) {
            out.Write(*resource->waiting);
        } else {
            out.CopyFrom(file.file, resource->stored.offset, resource->stored.length);
        }
    }
    out.Write(layout.map);
}

OSErr WriteToDisk(ResourceFile& file) {
    const std::string path = PathOfOpenFile(file.refNum);
    FInfo info;
    if (!file.inCompanion) GetFileInfo(path, &info);
    const auto [kept, places, dataSize, layout] = MakePlan(file, info);
    if (!layout) return addResFailed;

    Writing writing{file, *layout};
    int newFile = -1;
    uint64_t base = 0;
    if (file.inCompanion) {
        ForkPlace place;
        const auto size = static_cast<uint32_t>(layout->Size(dataSize));
        if (const OSErr error = ReplaceResourceFork(path, size, WriteWhole, &writing, &place)) return error;
        newFile = place.file;
        base = place.offset;
    } else {
        FileReplacement out(path);
        if (out.Error() == noErr) WriteWhole(out, &writing);
        if (const OSErr error = out.Commit(&newFile)) return error;
    }
    close(file.file);
    file.file = newFile;
    for (size_t i = 0; i < kept.size(); ++i) {
        kept[i]->stored.offset = base + places[i].offset;
        kept[i]->isStored = true;
        kept[i]->waiting.reset();
    }
    file.changed = false;
    if (!file.resources.empty()) The().emptyMaps.erase(path);
    return noErr;
}

// A document whose own data are being written cannot keep its resources there.
OSErr MoveToCompanion(ResourceFile& file, const std::string& path) {
    FInfo info;
    GetFileInfo(path, &info);
    file.inCompanion = true;
    if (const OSErr error = WriteToDisk(file)) {
        file.inCompanion = false;
        return error;
    }
    if (truncate(path.c_str(), 0) == 0) SetFileInfo(path, info); // the resources are safe in any case
    return noErr;
}

OSErr Update(ResourceFile& file) {
    if (!file.changed || The().heldBack > 0) return noErr;
    if (file.readOnly) return wrPermErr;
    const std::string path = PathOfOpenFile(file.refNum);
    if (!file.inCompanion && IsOpenForWriting(path)) return MoveToCompanion(file, path);
    return WriteToDisk(file);
}

// All that was marked as changed, too; the first error of all.
OSErr UpdateWhole(ResourceFile& file) {
    OSErr first = noErr;
    for (const auto& resource : file.resources)
        if (const OSErr error = Prepare(*resource); first == noErr) first = error;
    const OSErr error = Update(file);
    return first == noErr ? error : first;
}

void DataWillChange(const std::string& path) {
    const bool justMade = The().emptyMaps.erase(path) > 0;
    for (const auto& file : The().chain)
        if (!file->inCompanion && PathOfOpenFile(file->refNum) == path) {
            MoveToCompanion(*file, path);
            return;
        }
    if (!justMade) return;
    FInfo info;
    GetFileInfo(path, &info);
    if (truncate(path.c_str(), 0) == 0) SetFileInfo(path, info);
}

// --- Opening ---

struct OpenedMap {
    int file = -1;
    bool inCompanion = false;
    std::vector<StoredResource> resources;
};

// Opens what holds the resources of a file. A companion with a damaged fork gives way to the file's own data.
OSErr OpenMap(const std::string& path, bool dataOnly, OpenedMap* map) {
    const auto tryOpen = [&](const std::string& name, bool companion) -> OSErr {
        const int file = name.empty() ? -1 : open(name.c_str(), O_RDONLY | O_CLOEXEC | O_NONBLOCK);
        if (file < 0) return name.empty() ? fnfErr : ErrorFromSystem(errno);
        struct stat found {};
        fstat(file, &found);
        uint64_t base = 0, size = S_ISREG(found.st_mode) ? static_cast<uint64_t>(found.st_size) : 0;
        if (companion) {
            const auto parts = ReadCompanionParts(file);
            const auto* entry = parts ? parts->Find(kResourceForkEntry) : nullptr;
            base = entry ? entry->offset : 0;
            size = entry ? entry->length : 0;
        }
        auto resources = ReadResourceMap(file, base, size);
        if (!resources) {
            close(file);
            return size == 0 ? eofErr : mapReadErr;
        }
        *map = {file, companion, std::move(*resources)};
        return noErr;
    };
    OSErr error = eofErr;
    if (!dataOnly) error = tryOpen(CompanionPath(path), true);
    return error == noErr ? noErr : tryOpen(path, false);
}

int16_t Open(const std::string& path, int8_t permission, bool dataOnly) {
    SetDataChangeListener(DataWillChange);
    struct stat found {};
    if (path.empty() || stat(path.c_str(), &found) != 0) {
        Result(path.empty() ? fnfErr : ErrorFromSystem(errno));
        return -1;
    }
    for (const auto& file : The().chain)
        if (PathOfOpenFile(file->refNum) == path && !(dataOnly && file->inCompanion)) {
            The().current = file.get();
            Result(noErr);
            return file->refNum;
        }
    const bool writable = (found.st_mode & S_IWUSR) && access(path.c_str(), W_OK) == 0;
    if (!writable && permission != fsRdPerm && permission != fsCurPerm) {
        Result(permErr);
        return -1;
    }
    OpenedMap map;
    if (Result(OpenMap(path, dataOnly, &map)) != noErr) return -1;
    auto file = std::make_unique<ResourceFile>();
    file->file = map.file;
    file->inCompanion = map.inCompanion;
    file->readOnly = permission == fsRdPerm || !writable;
    file->refNum = GiveFileNumber(path);
    if (file->refNum == 0) {
        Result(tmfoErr);
        return -1;
    }
    for (StoredResource& stored : map.resources)
        file->resources.push_back(std::make_unique<Resource>(Resource{file.get(), std::move(stored), nullptr, true}));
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
        if (OpenMap(path, dataOnly, &map) == noErr) {
            close(map.file);
            return dupFNErr;
        }
    } else if (const OSErr error = CreateFile(path, 0, 0)) {
        return error;
    }
    std::vector<StoredResource> none;
    const auto layout = LayOutResources(none, type, creator);
    const bool inData = dataOnly || (found.st_size == 0 && !IsOpenForWriting(path));
    if (inData) {
        if (found.st_size != 0) return dupFNErr; // other data are there
        std::vector<uint8_t> bytes = layout->head;
        bytes.insert(bytes.end(), layout->map.begin(), layout->map.end());
        if (!dataOnly) The().emptyMaps.insert(path);
        return ReplaceFileContents(path, bytes);
    }
    const auto write = [](FileReplacement& out, void* context) {
        const auto& empty = *static_cast<const ResourceLayout*>(context);
        out.Write(empty.head);
        out.Write(empty.map);
    };
    ForkPlace place;
    auto context = *layout;
    const OSErr error = ReplaceResourceFork(path, static_cast<uint32_t>(layout->Size(0)), write, &context, &place);
    if (place.file >= 0) close(place.file);
    if (error == noErr && !exists && (type || creator))
        return SetFileInfo(path, {.fdType = type, .fdCreator = creator});
    return error;
}

Resource* CurrentAt(int16_t index, ResType type) {
    int left = index;
    return index < 1 ? nullptr : FindIndex(The().current, type, left);
}

// Numbers go up from the first free one, then wrap to the negative ones.
template <typename IsTaken>
int16_t FreeID(IsTaken isTaken) {
    for (int id = kFirstFreeID; id < kFirstFreeID + 0x10000; ++id)
        if (!isTaken(static_cast<int16_t>(id))) return static_cast<int16_t>(id);
    return 0;
}

} // namespace

OSErr ResError() { return The().error; }

// --- Files ---

void FSpCreateResFile(const FSSpec* spec, OSType creator, OSType fileType, int16_t) {
    Result(CreateMap(PathFromSpec(*spec), fileType, creator, false));
}
void HCreateResFile(int16_t vRefNum, int32_t dirID, ConstStr255Param name) {
    Result(CreateMap(PathFromParts(vRefNum, dirID, name), 0, 0, false));
}
int16_t HOpenResFile(int16_t vRefNum, int32_t dirID, ConstStr255Param name, int8_t permission) {
    return Open(PathFromParts(vRefNum, dirID, name), permission, false);
}
int16_t FSpOpenResFile(const FSSpec* spec, int8_t permission) { return Open(PathFromSpec(*spec), permission, false); }
int16_t FSOpenResFile(const FSRef* ref, int8_t permission) { return Open(PathFromRef(*ref), permission, false); }

void CloseResFile(int16_t refNum) {
    ResourceFile* file = FileOf(refNum);
    if (!file) {
        Result(resFNotFound);
        return;
    }
    const int held = std::exchange(The().heldBack, 0);
    const OSErr error = file->readOnly ? noErr : UpdateWhole(*file);
    The().heldBack = held;
    for (const auto& resource : file->resources)
        if (resource->handle) DisposeHandle(resource->handle);
    auto& chain = The().chain;
    const auto at = std::ranges::find(chain, file, &std::unique_ptr<ResourceFile>::get);
    if (The().current == file) {
        const auto next = at != chain.begin() ? std::prev(at) : std::next(at);
        The().current = next == chain.end() ? nullptr : next->get();
    }
    chain.erase(at);
    FreeFileNumber(refNum);
    Result(error);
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
    const bool typed = info && (whichInfo & kFSCatInfoFinderInfo);
    if (newRef) *newRef = ref;
    return Result(CreateMap(PathFromRef(ref), typed ? info->finderInfo.fdType : 0,
                            typed ? info->finderInfo.fdCreator : 0, forkNameLength == 0));
}

OSErr FSCreateResourceFork(const FSRef* ref, uint32_t forkNameLength, const UniChar*, uint32_t) {
    return Result(CreateMap(PathFromRef(*ref), 0, 0, forkNameLength == 0));
}

OSErr FSOpenResourceFile(const FSRef* ref, uint32_t forkNameLength, const UniChar*, int8_t permission,
                         int16_t* refNum) {
    *refNum = Open(PathFromRef(*ref), permission, forkNameLength == 0);
    return ResError();
}

int16_t CurResFile() { return The().current ? The().current->refNum : int16_t{0}; }

void UseResFile(int16_t refNum) {
    ResourceFile* file = refNum == 0 && !The().chain.empty() ? The().chain.front().get() : FileOf(refNum);
    if (file) The().current = file;
    Result(file ? noErr : resFNotFound);
}

OSErr InsertResourceFile(int16_t refNum, int16_t above) {
    auto& chain = The().chain;
    const auto place = [&](int16_t number) {
        return std::ranges::find_if(chain, [&](const auto& file) { return file->refNum == number; });
    };
    if (refNum == above || place(refNum) == chain.end() || (above != -1 && place(above) == chain.end()))
        return Result(resFNotFound);
    std::unique_ptr<ResourceFile> file = std::move(*place(refNum));
    std::erase(chain, nullptr);
    chain.insert(above == -1 ? chain.end() : std::next(place(above)), std::move(file));
    return Result(noErr);
}

// --- Look-ups ---

Handle GetResource(ResType type, int16_t id) {
    return Deliver(SearchChain([&](ResourceFile* file) { return FindID(file, type, id); }));
}
Handle Get1Resource(ResType type, int16_t id) { return Deliver(FindID(The().current, type, id)); }
Handle GetNamedResource(ResType type, ConstStr255Param name) {
    return Deliver(SearchChain([&](ResourceFile* file) { return FindName(file, type, name); }));
}
Handle Get1NamedResource(ResType type, ConstStr255Param name) { return Deliver(FindName(The().current, type, name)); }
Handle GetIndResource(ResType type, int16_t index) {
    int left = index;
    return Deliver(index < 1 ? nullptr : SearchChain([&](ResourceFile* file) { return FindIndex(file, type, left); }));
}
Handle Get1IndResource(ResType type, int16_t index) { return Deliver(CurrentAt(index, type)); }

int16_t CountResources(ResType type) {
    int count = 0;
    SearchChain([&](ResourceFile* file) -> Resource* {
        count += CountIn(file, type);
        return nullptr;
    });
    Result(noErr);
    return static_cast<int16_t>(std::min(count, INT16_MAX));
}
int16_t Count1Resources(ResType type) {
    Result(noErr);
    return static_cast<int16_t>(The().current ? std::min(CountIn(The().current, type), INT16_MAX) : 0);
}

namespace {
std::vector<ResType> TypesOfCurrent() {
    std::vector<ResType> types;
    if (The().current)
        for (const auto& resource : The().current->resources)
            if (std::ranges::find(types, resource->stored.type) == types.end()) types.push_back(resource->stored.type);
    return types;
}
} // namespace

int16_t Count1Types() { return static_cast<int16_t>(TypesOfCurrent().size()); }
void Get1IndType(ResType* type, int16_t index) {
    const std::vector<ResType> types = TypesOfCurrent();
    *type = index >= 1 && static_cast<size_t>(index) <= types.size() ? types[static_cast<size_t>(index) - 1] : 0;
}

void SetResLoad(Boolean load) { The().load = load; }
Boolean LMGetResLoad() { return The().load; }

void LoadResource(Handle handle) {
    Resource* resource = ResourceOf(handle);
    if (resource && !*handle) Result(Load(*resource));
}

int32_t GetResourceSizeOnDisk(Handle handle) {
    const Resource* resource = ResourceOf(handle);
    return resource ? static_cast<int32_t>(std::min<uint32_t>(resource->stored.length, INT32_MAX)) : 0;
}

void ReadPartialResource(Handle handle, int32_t offset, void* buffer, int32_t count) {
    const Resource* resource = ResourceOf(handle);
    if (!resource) return;
    if (offset < 0 || count < 0) {
        Result(paramErr);
        return;
    }
    Result(ReadStored(*resource, static_cast<uint32_t>(offset),
                      std::span(static_cast<uint8_t*>(buffer), static_cast<size_t>(count))));
}

void GetResInfo(Handle handle, int16_t* id, ResType* type, unsigned char* name) {
    const Resource* resource = ResourceOf(handle);
    if (!resource) return;
    if (id) *id = resource->stored.id;
    if (type) *type = resource->stored.type;
    if (name) SetPascal(name, resource->stored.name.value_or(""));
}

void SetResInfo(Handle handle, int16_t id, ConstStr255Param name) {
    Resource* resource = ResourceOf(handle);
    if (!resource) return;
    resource->stored.id = id;
    resource->home->byID.clear();
    if (name) resource->stored.name = TextOf(name);
    resource->home->changed = true;
}

int16_t GetResAttrs(Handle handle) {
    const Resource* resource = ResourceOf(handle);
    return resource ? static_cast<int16_t>(resource->stored.attributes | (resource->changed ? kChangedAttribute : 0))
                    : 0;
}
void SetResAttrs(Handle handle, int16_t attributes) {
    if (Resource* resource = ResourceOf(handle)) resource->stored.attributes = static_cast<uint8_t>(attributes);
}
int16_t HomeResFile(Handle handle) {
    const Resource* resource = ResourceOf(handle);
    return resource ? resource->home->refNum : int16_t{-1};
}

int16_t UniqueID(ResType type) {
    return FreeID([&](int16_t id) {
        return std::ranges::any_of(The().chain, [&](const auto& file) { return FindID(file.get(), type, id); });
    });
}
int16_t Unique1ID(ResType type) {
    return FreeID([&](int16_t id) { return FindID(The().current, type, id) != nullptr; });
}

// --- Changes ---

void AddResource(Handle handle, ResType type, int16_t id, ConstStr255Param name) {
    ResourceFile* file = The().current;
    if (!handle || !*handle || !file || file->readOnly || The().byHandle.contains(handle)) {
        Result(addResFailed);
        return;
    }
    auto resource = std::make_unique<Resource>();
    resource->home = file;
    resource->stored.type = type;
    resource->stored.id = id;
    if (name && name[0]) resource->stored.name = TextOf(name);
    resource->changed = true;
    Attach(*resource, handle);
    file->resources.push_back(std::move(resource));
    file->byID.clear();
    Result(noErr);
}

void ChangedResource(Handle handle) {
    Resource* resource = ResourceOf(handle);
    if (!resource) return;
    if (resource->home->readOnly) {
        Result(wrPermErr);
        return;
    }
    resource->changed = true;
}

void WriteResource(Handle handle) {
    Resource* resource = ResourceOf(handle);
    if (!resource || !resource->changed) return;
    const auto stored = resource->stored;
    const auto waiting = resource->waiting;
    OSErr error = Prepare(*resource);
    if (error == noErr) error = Update(*resource->home);
    if (error != noErr) { // told as a failure, so it must not reach the file later by itself
        resource->stored = stored;
        resource->waiting = waiting;
        resource->changed = true;
    }
    Result(error);
}

namespace {
void Forget(Resource& resource) {
    resource.home->byID.clear();
    std::erase_if(resource.home->resources, [&](const auto& other) { return other.get() == &resource; });
}
} // namespace

void RemoveResource(Handle handle) {
    Resource* resource = ResourceOf(handle);
    if (!resource) {
        Result(rmvResFailed);
        return;
    }
    if (resource->home->readOnly) {
        Result(rmvResFailed);
        return;
    }
    Detach(*resource);
    resource->home->changed = true;
    Forget(*resource);
}

void DetachResource(Handle handle) {
    Resource* resource = ResourceOf(handle);
    if (!resource) return;
    Detach(*resource);
    resource->changed = false;
    if (!resource->isStored && !resource->waiting) Forget(*resource);
}

void ReleaseResource(Handle handle) {
    Resource* resource = ResourceOf(handle);
    if (!resource) return;
    if (Result(Prepare(*resource)) == noErr) DisposeHandle(handle); // what was changed still reaches the file
}

// --- Strings ---

void GetIndString(unsigned char* out, int16_t listID, int16_t index) {
    out[0] = 0;
    const ResLoadScope load(true);
    const Handle list = GetResource('STR#', listID);
    if (!list || index < 1) return;
    const std::span<uint8_t> data = HandleBytes(list);
    BigReader in(data);
    if (index > in.UShort()) return;
    for (int i = 1; i < index; ++i)
        in.Pascal();
    SetPascal(out, in.Pascal());
}

Handle GetString(int16_t id) { return GetResource('STR ', id); }

// --- Byte order ---

OSStatus CoreEndianInstallFlipper(OSType dataDomain, OSType dataType, CoreEndianFlipProc proc, void* refCon) {
    if (dataDomain != kCoreEndianResourceManagerDomain || !proc) return paramErr;
    The().flippers[dataType] = {proc, refCon};
    return noErr;
}

ResUpdateScope::ResUpdateScope() { ++The().heldBack; }
ResUpdateScope::~ResUpdateScope() {
    if (--The().heldBack > 0) return;
    OSErr first = noErr;
    for (const auto& file : The().chain)
        if (file->changed)
            if (const OSErr error = Update(*file); first == noErr) first = error;
    Result(first);
}
