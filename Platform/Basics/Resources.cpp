// The resources of the open files: finding, loading and changing them.
#include "Platform/Basics/Endian.h"
#include "Platform/Basics/OpenResources.h"
#include "Platform/Basics/Text.h"

#include <algorithm>

using namespace OpenResources;

namespace {

constexpr int16_t kFirstFreeID = 1024; // smaller numbers belong to the program's own resources

// --- Handles ---

// A handle that is disposed of without a word to its file.
void LetGo(Handle handle) {
    const auto found = The().byHandle.find(handle);
    if (found == The().byHandle.end()) return;
    // The resource itself stays in its file's list, so a later look-up can give it a new handle.
    found->second->handle = nullptr;
    The().byHandle.erase(found);
}

// Links both ways: the resource knows its handle, and byHandle leads back. The two must change
// together, as they do in LetGo and Detach.
void Attach(Resource& resource, Handle handle) {
    resource.handle = handle;
    The().byHandle[handle] = &resource;
    MarkHandleAsResource(handle, LetGo);
}

// Also sets the result, so callers only report what goes wrong after the handle was found.
Resource* ResourceOf(Handle handle) {
    const auto found = The().byHandle.find(handle);
    Result(found == The().byHandle.end() ? resNotFound : noErr);
    return found == The().byHandle.end() ? nullptr : found->second;
}

// Reads the data into the resource's handle, which is there and empty.
OSErr Load(Resource& resource) {
    // Handle sizes are signed 32-bit numbers.
    if (resource.stored.length > INT32_MAX) return memFullErr;
    SetHandleSize(resource.handle, static_cast<int32_t>(resource.stored.length));
    if (MemError() != noErr) return memFullErr;
    const std::span<uint8_t> data = HandleBytes(resource.handle);
    const OSErr error = ReadStored(resource, 0, data);
    if (error == noErr) Flip(resource, data, false);
    return error;
}

// The common end of the look-ups: turns what was found, or null, into a handle and a result. A
// resource that already has a handle gets the same one again, with any changes made in memory.
Handle Deliver(Resource* resource) {
    if (!resource) {
        Result(resNotFound);
        return nullptr;
    }
    // Made even when loading is off, so that the caller can still ask about the resource or load
    // it later.
    if (!resource->handle) Attach(*resource, NewEmptyHandle());
    if (The().load && !*resource->handle)
        if (const OSErr error = Load(*resource)) {
            // The mark set by Attach brings LetGo into play here, so the resource does not keep a
            // dead handle.
            DisposeHandle(resource->handle);
            Result(error);
            return nullptr;
        }
    Result(noErr);
    return resource->handle;
}

// --- Searching ---

// Looks in the current file and then in those opened before it.
template <typename Find>
Resource* SearchChain(Find find) {
    auto& chain = The().chain;
    auto at = std::ranges::find(chain, The().current, &std::unique_ptr<ResourceFile>::get);
    if (at == chain.end()) return nullptr;
    // With A, B and C opened in that order and B current, B is asked, then A, and C not at all.
    // The test for the begin comes before the step back, which would be undefined there.
    for (;; --at) {
        if (Resource* found = find(at->get())) return found;
        if (at == chain.begin()) return nullptr;
    }
}

// The number loses its sign first; otherwise -1 would spread ones over the bits of the type.
uint64_t KeyOf(ResType type, int16_t id) { return uint64_t{type} << 16 | static_cast<uint16_t>(id); }

// Of two resources with the same type and number, byID keeps the first and byType lists both.
// Entries must therefore come in the order of the file's list.
void Enter(ResourceIndex& index, Resource& resource) {
    index.byID.try_emplace(KeyOf(resource.stored.type, resource.stored.id), &resource);
    index.byType[resource.stored.type].push_back(&resource);
}

// Built at the first look-up and kept. Whoever changes a number or removes a resource must reset
// it; AddResource extends it instead.
const ResourceIndex& IndexOf(ResourceFile& file) {
    if (!file.index) {
        file.index.emplace();
        for (const auto& resource : file.resources)
            Enter(*file.index, *resource);
    }
    return *file.index;
}

Resource* FindID(ResourceFile* file, ResType type, int16_t id) {
    if (!file) return nullptr;
    const auto& byID = IndexOf(*file).byID;
    const auto found = byID.find(KeyOf(type, id));
    return found == byID.end() ? nullptr : found->second;
}

// The span points into the index, so it must not be kept across a reset or an addition.
std::span<Resource* const> OfType(ResourceFile* file, ResType type) {
    if (!file) return {};
    const auto& byType = IndexOf(*file).byType;
    const auto found = byType.find(type);
    return found == byType.end() ? std::span<Resource* const>() : found->second;
}

// The very same letters first, then any case.
Resource* FindName(ResourceFile* file, ResType type, ConstStr255Param name) {
    const std::span<Resource* const> all = OfType(file, type);
    // A resource without a name equals no text, not even an empty one.
    auto found = std::ranges::find_if(all, [&](const Resource* r) { return r->stored.name == TextOf(name); });
    if (found == all.end())
        found = std::ranges::find_if(all, [&](const Resource* r) {
            // Case is ignored here, but accents still count.
            return r->stored.name && EqualString(PStr(*r->stored.name), name, false, true);
        });
    return found == all.end() ? nullptr : *found;
}

// Counts from 1, and callers must refuse anything less. When the file has too few, `index` drops
// by what it has, so the search can go on: 5 in a file with 3 becomes 2 for the next file.
Resource* FindIndex(ResourceFile* file, ResType type, int& index) {
    const std::span<Resource* const> all = OfType(file, type);
    if (index <= std::ssize(all)) return all[static_cast<size_t>(index) - 1];
    index -= static_cast<int>(all.size());
    return nullptr;
}

int CountIn(ResourceFile* file, ResType type) { return static_cast<int>(OfType(file, type).size()); }

Resource* CurrentAt(int16_t index, ResType type) {
    int left = index;
    return index < 1 ? nullptr : FindIndex(The().current, type, left);
}

// Numbers go up from the first free one, then wrap to the negative ones.
template <typename IsTaken>
int16_t FreeID(IsTaken isTaken) {
    // Each 16-bit number is tried once: 1024 to 32767, then -32768 to -1, and at last 0 to 1023.
    for (int id = kFirstFreeID; id < kFirstFreeID + 0x10000; ++id)
        if (!isTaken(static_cast<int16_t>(id))) return static_cast<int16_t>(id);
    // Reached only when all numbers are taken, so 0 does not mean a free one here.
    return 0;
}

} // namespace

// The handle and its data live on and pass to the caller. The mark goes first, so that disposing
// of the handle later does not call LetGo.
void OpenResources::Detach(Resource& resource) {
    if (!resource.handle) return;
    MarkHandleAsResource(resource.handle, nullptr);
    The().byHandle.erase(resource.handle);
    resource.handle = nullptr;
}

// --- Look-ups ---

Handle GetResource(ResType type, int16_t id) {
    return Deliver(SearchChain([&](ResourceFile* file) { return FindID(file, type, id); }));
}
Handle Get1Resource(ResType type, int16_t id) { return Deliver(FindID(The().current, type, id)); }
Handle Get1NamedResource(ResType type, ConstStr255Param name) { return Deliver(FindName(The().current, type, name)); }
Handle GetIndResource(ResType type, int16_t index) {
    // Shared by the calls for all files, so that each takes off its own resources before the next
    // one is asked.
    int left = index;
    return Deliver(index < 1 ? nullptr : SearchChain([&](ResourceFile* file) { return FindIndex(file, type, left); }));
}
Handle Get1IndResource(ResType type, int16_t index) { return Deliver(CurrentAt(index, type)); }

int16_t CountResources(ResType type) {
    int count = 0;
    // Finding nothing on purpose makes the search visit each file from the current one back to the
    // first.
    SearchChain([&](ResourceFile* file) -> Resource* {
        count += CountIn(file, type);
        return nullptr;
    });
    Result(noErr);
    return static_cast<int16_t>(std::min(count, INT16_MAX));
}
int16_t Count1Resources(ResType type) {
    Result(noErr);
    return static_cast<int16_t>(std::min(CountIn(The().current, type), INT16_MAX));
}

namespace {
// Types come in the order of their first resource, so an index for Get1IndType stays valid while
// the list is unchanged.
std::vector<ResType> TypesOfCurrent() {
    std::vector<ResType> types;
    if (The().current)
        for (const auto& resource : The().current->resources)
            if (std::ranges::find(types, resource->stored.type) == types.end()) types.push_back(resource->stored.type);
    return types;
}
} // namespace

int16_t Count1Types() { return static_cast<int16_t>(TypesOfCurrent().size()); }
// Indexes begin at 1; one out of range gives type 0.
void Get1IndType(ResType* type, int16_t index) {
    const std::vector<ResType> types = TypesOfCurrent();
    *type = index >= 1 && static_cast<size_t>(index) <= types.size() ? types[static_cast<size_t>(index) - 1] : 0;
}

// While this is off, look-ups hand out handles without data, which LoadResource can fill.
void SetResLoad(Boolean load) { The().load = load; }
Boolean LMGetResLoad() { return The().load; }

void LoadResource(Handle handle) {
    Resource* resource = ResourceOf(handle);
    // Ignores the SetResLoad switch. Data already there are not read again, which would wipe out
    // changes.
    if (resource && !*handle) Result(Load(*resource));
}

int32_t GetResourceSizeOnDisk(Handle handle) {
    const Resource* resource = ResourceOf(handle);
    // Comes from the stored record, so the handle need not be loaded.
    return resource ? static_cast<int32_t>(std::min<uint32_t>(resource->stored.length, INT32_MAX)) : 0;
}

void GetResInfo(Handle handle, int16_t* id, ResType* type, unsigned char* name) {
    const Resource* resource = ResourceOf(handle);
    // The caller's variables stay untouched when the handle is no resource.
    if (!resource) return;
    if (id) *id = resource->stored.id;
    if (type) *type = resource->stored.type;
    if (name) SetPascal(name, resource->stored.name.value_or(""));
}

void SetResInfo(Handle handle, int16_t id, ConstStr255Param name) {
    Resource* resource = ResourceOf(handle);
    if (!resource) return;
    resource->stored.id = id;
    // The number is part of the index's key, so the next look-up has to build it anew.
    resource->home->index.reset();
    // Null keeps the old name.
    if (name) resource->stored.name = TextOf(name);
    // Marks the file but not the resource, since its data are the same.
    resource->home->changed = true;
}

int16_t GetResAttrs(Handle handle) {
    const Resource* resource = ResourceOf(handle);
    // The changed bit is added from the flag and is not written into the stored attributes.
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
        // Asks all open files, also those opened after the current one, which SearchChain would
        // pass over.
        return std::ranges::any_of(The().chain, [&](const auto& file) { return FindID(file.get(), type, id); });
    });
}
int16_t Unique1ID(ResType type) {
    return FreeID([&](int16_t id) { return FindID(The().current, type, id) != nullptr; });
}

// --- Changes ---

void AddResource(Handle handle, ResType type, int16_t id, ConstStr255Param name) {
    ResourceFile* file = The().current;
    // A handle must have data and may belong to one resource only, since byHandle holds one entry
    // for it.
    if (!handle || !*handle || !file || file->readOnly || The().byHandle.contains(handle)) {
        Result(addResFailed);
        return;
    }
    auto resource = std::make_unique<Resource>();
    resource->home = file;
    resource->stored.type = type;
    resource->stored.id = id;
    // An empty name is stored as none.
    if (name && name[0]) resource->stored.name = TextOf(name);
    resource->changed = true;
    Attach(*resource, handle);
    // Done before the move below empties `resource`. The object keeps its address, so the pointers
    // in the index and byHandle remain good.
    if (file->index) Enter(*file->index, *resource);
    file->resources.push_back(std::move(resource));
    Result(noErr);
}

// Only sets the mark; the data go to the file with a later WriteResource or ReleaseResource.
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
    // For an unchanged resource the result stays noErr from ResourceOf.
    if (!resource || !resource->changed) return;
    // These copies are taken before Prepare so that a failure can put them back.
    const auto stored = resource->stored;
    const auto waiting = resource->waiting;
    OSErr error = Prepare(*resource);
    if (error == noErr) error = Update(*resource->home);
    if (error != noErr) { // told as a failure, so it must not reach the file later by itself
        resource->stored = stored;
        resource->waiting = waiting;
        // Lets another WriteResource try again from the start.
        resource->changed = true;
    }
    Result(error);
}

namespace {
// Destroys the resource, so the reference is dead afterwards. Detach it first, or byHandle would
// keep a pointer to it. The index holds bare pointers too and is reset for that reason.
void Forget(Resource& resource) {
    resource.home->index.reset();
    std::erase_if(resource.home->resources, [&](const auto& other) { return other.get() == &resource; });
}
} // namespace

void RemoveResource(Handle handle) {
    Resource* resource = ResourceOf(handle);
    if (!resource) {
        // Replaces the resNotFound that ResourceOf has set.
        Result(rmvResFailed);
        return;
    }
    if (resource->home->readOnly) {
        Result(rmvResFailed);
        return;
    }
    // Forget has to come last, because the line before it still reaches the file through the
    // resource. The handle is not disposed of and stays with the caller.
    Detach(*resource);
    resource->home->changed = true;
    Forget(*resource);
}

void DetachResource(Handle handle) {
    Resource* resource = ResourceOf(handle);
    if (!resource) return;
    Detach(*resource);
    // The handle no longer leads here, so its unsaved changes are not for the file any more.
    resource->changed = false;
    // With neither isStored nor waiting set, the resource leaves the list. Otherwise it stays, and
    // the next look-up gives it a new handle.
    if (!resource->isStored && !resource->waiting) Forget(*resource);
}

void ReleaseResource(Handle handle) {
    Resource* resource = ResourceOf(handle);
    if (!resource) return;
    // When Prepare fails the handle is kept, and the changed data with it.
    if (Result(Prepare(*resource)) == noErr) DisposeHandle(handle); // what was changed still reaches the file
}

// --- Strings ---

void GetIndString(unsigned char* out, int16_t listID, int16_t index) {
    // Emptied first, so that each early return leaves an empty string.
    out[0] = 0;
    // The list's data are needed here even if the program has turned loading off.
    const ResLoadScope load(true);
    const Handle list = GetResource('STR#', listID);
    if (!list || index < 1) return;
    const std::span<uint8_t> data = HandleBytes(list);
    BigReader in(data);
    // The list begins with its count of strings; an index beyond it gives the empty string.
    if (index > in.UShort()) return;
    // Strings vary in length and have no table of places, so the ones before must be walked: index
    // 3 skips two.
    for (int i = 1; i < index; ++i)
        in.Pascal();
    SetPascal(out, in.Pascal());
}
