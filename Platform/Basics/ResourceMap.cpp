/*
 * Turns the map of a resource file into a flat list of resources, and builds the head and map for
 * such a list again. Reading goes from the checked 16-byte head to the whole map in memory, then
 * from the type list to each type's references, and from a reference to its name and the length in
 * the data. Writing builds the same tables but leaves the data bytes to the caller, who has to
 * place them at the offsets given. The last two functions deal only with the type and creator in
 * the head.
 */
#include "Platform/Basics/ResourceMap.h"

#include "Platform/Basics/Endian.h"
#include "Platform/Basics/FileReplacement.h"

#include <algorithm>
#include <cerrno>
#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

namespace {

// The repeated 16 bytes of the head, 8 more bytes, and the two offsets at 24 and 26.
constexpr size_t kMapHeadSize = 28; // up to the type list
// Bounds the memory that a length read from a file can make ReadResourceMap ask for.
constexpr uint32_t kLargestMap = 1 << 24;
// A reference has 24 bits for the place of its data.
constexpr uint64_t kDataLimit = 1 << 24;
constexpr size_t kTypeOffset = 16; // in the file's head, then the creator

struct FileHead {
    uint32_t dataOffset = 0;
    uint32_t mapOffset = 0;
    uint32_t dataLength = 0;
    uint32_t mapLength = 0;
};

std::optional<FileHead> ReadHead(BigReader in, uint64_t size) {
    // Braces evaluate from left to right, so the four reads follow the order in the file.
    FileHead head{in.UInt(), in.UInt(), in.UInt(), in.UInt()};
    // The sums are made in 64 bits because 0xFFFFFFF0 + 0x20 would wrap to 0x10 in 32 and pass.
    // The smallest map is its head and a type count.
    const bool sound = in.Good() && head.dataOffset >= 16 && head.mapOffset >= 16 &&
                       head.mapLength >= kMapHeadSize + 2 && head.mapLength <= kLargestMap &&
                       uint64_t{head.dataOffset} + head.dataLength <= size &&
                       uint64_t{head.mapOffset} + head.mapLength <= size;
    return sound ? std::optional(head) : std::nullopt;
}

struct ResourceFile {
    int file;
    uint64_t base; // where it begins in the file

    // A short read counts as a failure. pread leaves the file's own position alone.
    bool Read(uint64_t offset, void* to, size_t count) const {
        return pread(file, to, count, static_cast<off_t>(base + offset)) == static_cast<ssize_t>(count);
    }
};

// The next of a type's resources. Its length stands before its bytes.
std::optional<StoredResource> ReadReference(BigReader& references, BigReader names, const FileHead& head,
                                            const ResourceFile& file) {
    StoredResource resource;
    resource.id = references.Short();
    const uint16_t nameOffset = references.UShort();
    const uint32_t place = references.UInt();
    // This completes the 12 bytes of a reference, so the reader stands at the next one.
    references.Skip(4);
    if (!references.Good()) return {};
    // The top byte holds the attributes and the rest the place: 0x20000100 is attributes 0x20 at
    // 0x100.
    resource.attributes = static_cast<uint8_t>(place >> 24);
    // 0xFFFF stands for no name at all, which differs from an empty one.
    if (nameOffset != 0xFFFF) {
        names.Skip(nameOffset);
        resource.name = names.Pascal();
        if (!names.Good()) return {};
    }
    const uint64_t offset = uint64_t{head.dataOffset} + (place & 0xFFFFFF);
    const uint64_t dataEnd = uint64_t{head.dataOffset} + head.dataLength;
    uint8_t length[4];
    // The length itself must lie within the data before it is read, and the bytes it promises are
    // checked after that.
    if (offset + 4 > dataEnd || !file.Read(offset, length, 4)) return {};
    resource.length = GetBig<uint32_t>(length);
    resource.offset = file.base + offset + 4;
    if (offset + 4 + resource.length > dataEnd) return {};
    return resource;
}

} // namespace

std::optional<std::vector<StoredResource>> ReadResourceMap(int fileNumber, uint64_t base, uint64_t size) {
    const ResourceFile file{fileNumber, base};
    uint8_t headBytes[16];
    if (size < sizeof headBytes || !file.Read(0, headBytes, sizeof headBytes)) return {};
    const auto head = ReadHead(BigReader(headBytes), size);
    if (!head) return {};
    std::vector<uint8_t> map(head->mapLength);
    if (!file.Read(head->mapOffset, map.data(), map.size())) return {};

    BigReader in(map);
    in.Seek(24);
    const size_t typeList = in.UShort(), nameList = in.UShort();
    BigReader names(map);
    names.Seek(nameList);
    in.Seek(typeList);
    // The count is stored less one, so 0xFFFF wraps to 0 here: a map without types.
    const int typeCount = static_cast<uint16_t>(in.UShort() + 1);
    std::vector<StoredResource> resources;
    for (int i = 0; i < typeCount && in.Good(); ++i) {
        const ResType type = in.UInt();
        // Not wrapped like the count of types, since a listed type has at least one resource.
        const int count = in.UShort() + 1;
        BigReader references(map);
        // Places of reference lists count from the begin of the type list, not of the map.
        references.Seek(typeList + in.UShort());
        for (int j = 0; j < count && in.Good(); ++j) {
            std::optional<StoredResource> resource = ReadReference(references, names, *head, file);
            if (!resource) return {};
            resource->type = type;
            resources.push_back(std::move(*resource));
            // References may overlap in a damaged map; no sound one has more than its own bytes allow.
            if (resources.size() > map.size() / 12) return {};
        }
    }
    // A type list that breaks off gives nothing rather than the part read so far.
    return in.Good() ? std::optional(std::move(resources)) : std::nullopt;
}

std::optional<ResourceLayout> LayOutResources(std::vector<StoredResource>& resources, OSType type, OSType creator) {
    // Types in the order of their first resource; within a type the given order.
    std::vector<ResType> types;
    for (const StoredResource& resource : resources)
        if (std::ranges::find(types, resource.type) == types.end()) types.push_back(resource.type);

    uint64_t dataSize = 0;
    std::vector<uint64_t> places;
    for (StoredResource& resource : resources) {
        places.push_back(dataSize);
        // Lengths of 10 and 6 give places 0 and 14, and offsets 260 and 274, past the head and
        // each one's length.
        resource.offset = kResourceHeadSize + dataSize + 4;
        // Only the begin of a resource has to fit in 24 bits, so this is tested before its length
        // is added.
        if (dataSize >= kDataLimit) return {};
        dataSize += 4 + uint64_t{resource.length};
    }
    // Leaves room for the head and map, so that the 32-bit sums below cannot wrap.
    if (dataSize > UINT32_MAX / 2) return {};

    BigWriter list, references, names;
    list.Short(static_cast<int>(types.size()) - 1);
    const size_t listSize = 2 + 8 * types.size();
    for (const ResType wanted : types) {
        const size_t start = references.Size();
        // Where the count will go, once the references of this type have been written.
        const size_t patch = list.Int(wanted).Size();
        // The later check of nameList also ensures that this place fits in 16 bits.
        list.Short(0).Short(static_cast<int>(listSize + start));
        for (size_t i = 0; i < resources.size(); ++i) {
            const StoredResource& resource = resources[i];
            if (resource.type != wanted) continue;
            references.Short(resource.id).Short(resource.name ? static_cast<int>(names.Size()) : 0xFFFF);
            references.Int(uint32_t{resource.attributes} << 24 | static_cast<uint32_t>(places[i])).Int(0);
            if (resource.name) names.Pascal(*resource.name);
            // Keeps the place of a following name below 0xFFFF, the mark for no name.
            if (names.Size() >= 0xFFFF) return {};
        }
        list.PatchAt<uint16_t>(patch, static_cast<uint16_t>((references.Size() - start) / 12 - 1));
    }
    const size_t nameList = kMapHeadSize + listSize + references.Size();
    if (nameList > 0xFFFF) return {};

    ResourceLayout layout;
    BigWriter head;
    head.Int(kResourceHeadSize).Int(static_cast<uint32_t>(kResourceHeadSize + dataSize));
    head.Int(static_cast<uint32_t>(dataSize)).Int(static_cast<uint32_t>(nameList + names.Size()));
    // Copied before the head grows, because the map begins with the same 16 bytes.
    const std::vector<uint8_t> places16 = head.Data();
    layout.head = head.Int(type).Int(creator).Zeros(kResourceHeadSize - 24).Release();
    BigWriter map;
    map.Bytes(places16).Int(0).Short(0).Short(0).Short(kMapHeadSize).Short(static_cast<int>(nameList));
    layout.map = map.Bytes(list.Data()).Bytes(references.Data()).Bytes(names.Data()).Release();
    return layout;
}

std::optional<ResourceFileType> TypeOfResourceFile(const std::string& path, std::string_view firstBytes) {
    struct stat found {};
    if (firstBytes.size() < kResourceHeadSize || stat(path.c_str(), &found) != 0) return {};
    BigReader in(firstBytes.data(), firstBytes.size());
    const auto size = static_cast<uint64_t>(found.st_size);
    const auto head = ReadHead(in, size);
    // Nothing but the map follows the data.
    if (!head || head->dataOffset != kResourceHeadSize || head->mapOffset != head->dataOffset + head->dataLength ||
        uint64_t{head->mapOffset} + head->mapLength != size)
        return {};
    in.Seek(kTypeOffset);
    return ResourceFileType{in.UInt(), in.UInt()};
}

// Overwrites bytes 16 to 23 without looking at the content, so the caller must know that it is a
// resource file.
OSErr SetTypeOfResourceFile(const std::string& path, OSType type, OSType creator) {
    const int file = open(path.c_str(), O_WRONLY | O_CLOEXEC);
    if (file < 0) return ErrorFromSystem(errno);
    const std::vector<uint8_t> bytes = BigWriter().Int(type).Int(creator).Release();
    const bool written = pwrite(file, bytes.data(), bytes.size(), kTypeOffset) == static_cast<ssize_t>(bytes.size());
    // errno is taken before close, which may set it anew.
    const OSErr error = written ? noErr : ErrorFromSystem(errno);
    close(file);
    return error;
}
