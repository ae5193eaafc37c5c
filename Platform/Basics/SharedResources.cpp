// Two programs that share a home write the same resource files. Before one writes, it takes in what the other has put
// there since the file was read.
#include "Platform/Basics/OpenResources.h"

#include <algorithm>
#include <set>

using namespace OpenResources;

namespace {

using Records = std::vector<StoredResource>;

std::vector<uint8_t> BytesOf(int file, const StoredResource& record) {
    std::vector<uint8_t> bytes(record.length);
    const ssize_t count = pread(file, bytes.data(), bytes.size(), static_cast<off_t>(record.offset));
    bytes.resize(static_cast<size_t>(std::max<ssize_t>(count, 0)));
    return bytes;
}

// What the record is to hold, in stored order.
std::vector<uint8_t> Present(const Resource& record, const std::vector<uint8_t>& stored) {
    if (!record.changed) return record.waiting.value_or(stored);
    const std::span<uint8_t> data = HandleBytes(record.handle);
    std::vector<uint8_t> bytes(data.begin(), data.end());
    Flip(record, bytes, true);
    return bytes;
}

bool SameNumber(const StoredResource& a, const StoredResource& b) { return a.type == b.type && a.id == b.id; }

Records::iterator Find(Records& records, const StoredResource& wanted) {
    return std::ranges::find_if(
        records, [&](const StoredResource& r) { return SameNumber(r, wanted) && r.name == wanted.name; });
}

// An item of a library and what belongs to it share a number, or have numbers in a row; so all move together when one
// of them meets another item of ours.
int RoomFor(const Records& added, const ResourceFile& file) {
    const auto meets = [&](const StoredResource& record) {
        return std::ranges::any_of(file.resources, [&](const auto& ours) {
            return SameNumber(ours->stored, record) && ours->stored.name != record.name;
        });
    };
    if (std::ranges::none_of(added, meets)) return 0;
    const auto [first, last] = std::ranges::minmax(added, {}, &StoredResource::id);
    int highest = last.id;
    for (const auto& ours : file.resources)
        highest = std::max<int>(highest, ours->stored.id);
    const int distance = highest + 1 - first.id;
    return last.id + distance <= INT16_MAX ? distance : 0;
}

} // namespace

namespace OpenResources {

void TakeInChanges(ResourceFile& file, int newFile, Records theirs, bool inPlace) {
    const Records before = std::exchange(file.onDisk, theirs);
    std::set<const StoredResource*> held;
    const auto merge = [&](const std::unique_ptr<Resource>& ours) { // true when it has to go
        const auto old = std::ranges::find(before, ours->stored.offset, &StoredResource::offset);
        if (!ours->isStored || old == before.end()) return false;
        held.insert(&*old);
        const auto there = Find(theirs, *old);
        const bool isChanged = ours->changed || ours->waiting;
        const std::vector<uint8_t> was = inPlace ? Present(*ours, {}) : BytesOf(file.file, *old);
        if (!SameNumber(*old, ours->stored) || old->name != ours->stored.name ||
            (inPlace ? isChanged : Present(*ours, was) != was)) {
            if (!ours->waiting) ours->waiting = was;
            ours->isStored = false;
        } else if (there == theirs.end()) {
            Detach(*ours);
            return true;
        } else {
            ours->waiting.reset();
            ours->changed = false; // settings are all written again, also those that are as they were
            ours->stored = *there;
        }
        if (there != theirs.end()) theirs.erase(there);
        return false;
    };
    std::erase_if(file.resources, merge);
    for (const StoredResource& old : before) // what was removed here goes there, unless it is another by now
        if (const auto there = Find(theirs, old);
            !held.contains(&old) && there != theirs.end() && BytesOf(newFile, *there) == BytesOf(file.file, old))
            theirs.erase(there);

    const int distance = RoomFor(theirs, file);
    for (StoredResource& added : theirs) {
        const auto same = [&](const auto& ours) { return SameNumber(ours->stored, added); };
        if (distance == 0 && std::ranges::any_of(file.resources, same)) continue; // ours is the later one
        added.id = static_cast<int16_t>(added.id + distance);
        file.resources.push_back(std::make_unique<Resource>(Resource{&file, std::move(added), nullptr, true, {}, {}}));
    }
    file.index.reset();
    close(file.file);
    file.file = newFile;
}

} // namespace OpenResources
