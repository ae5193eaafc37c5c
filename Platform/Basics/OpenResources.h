// The open resource files, for the two halves of the resource calls: the files on the disk (ResourceFiles.cpp) and the
// resources in them (Resources.cpp).
#pragma once

#include "Platform/Basics/ResourceMap.h"
#include "Platform/Basics/Resources.h"

#include <map>
#include <memory>
#include <optional>
#include <set>
#include <string>
#include <unistd.h>
#include <unordered_map>
#include <vector>

namespace OpenResources {

inline constexpr uint8_t kChangedAttribute = 2;

struct ResourceFile;

struct Resource {
    ResourceFile* home = nullptr;
    StoredResource stored;
    Handle handle = nullptr;                     // null until somebody asks for it
    bool isStored = false;                       // its data are in the file
    bool changed = false;                        // the handle's data have to go there
    std::optional<std::vector<uint8_t>> waiting; // data in stored order that the next update writes
};

// What a file holds, in its order.
struct ResourceIndex {
    std::unordered_map<uint64_t, Resource*> byID; // the first of each type and number
    std::unordered_map<ResType, std::vector<Resource*>> byType;
};

struct ResourceFile {
    int16_t refNum = -1;
    bool inCompanion = false;
    bool readOnly = false;
    bool changed = false; // the file on disk is behind
    int file = -1;
    int64_t written = 0; // when, in nanoseconds; another program may write into the same file
    std::vector<std::unique_ptr<Resource>> resources;
    std::vector<StoredResource> onDisk; // what the file held when it was last read or written
    std::optional<ResourceIndex> index; // made when it is needed; gone after a change

    ~ResourceFile() {
        if (file >= 0) close(file);
    }
};

struct Flipper {
    CoreEndianFlipProc proc = nullptr;
    void* refCon = nullptr;
};

struct State {
    std::vector<std::unique_ptr<ResourceFile>> chain; // as opened; searches go from the current one to the front
    ResourceFile* current = nullptr;
    std::unordered_map<Handle, Resource*> byHandle;
    std::map<ResType, Flipper> flippers;
    std::set<std::string> emptyMaps; // files made by this program that hold an empty map so far
    bool load = true;
    int heldBack = 0;
    OSErr error = noErr;
};

State& The();
inline OSErr Result(OSErr error) { return The().error = error; } // for ResError

void Flip(const Resource& resource, std::span<uint8_t> data, bool currentlyNative);
OSErr ReadStored(const Resource& resource, uint32_t offset, std::span<uint8_t> to); // in stored order

void Detach(Resource& resource); // its handle lives on by itself

// Another program has written the file since: what it changed holds wherever this one changed nothing. Takes the new
// file, which holds `theirs`. When it is the old one, written in place, nothing tells any more what was there before.
void TakeInChanges(ResourceFile& file, int newFile, std::vector<StoredResource> theirs, bool inPlace);

// Puts the handle's data aside, in stored order, for the next update. What the file cannot hold stays in the handle
// alone, so that it keeps nothing else from being written.
OSErr Prepare(Resource& resource);
OSErr Update(ResourceFile& file); // writes what was put aside

} // namespace OpenResources
