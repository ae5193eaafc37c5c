/*
 * Builds the whole resource file in memory and then writes it in place of whatever stands at the
 * path. The layout is worked out first from types, ids, names and data sizes, so that a failure
 * there leaves the disk untouched. The file is the head, the data and the map in this order.
 */
#include "Tools/ResourceMaker/ResourceFile.h"

#include "Platform/Basics/Endian.h"
#include "Platform/Basics/Files.h"
#include "Platform/Basics/ResourceMap.h"

#include <filesystem>

bool WriteResourceFile(const std::string& path, std::span<const Record> records, OSType type, OSType creator) {
    std::vector<StoredResource> resources;
    for (const Record& record : records) {
        StoredResource stored{record.type, record.id, 0, {}, 0, static_cast<uint32_t>(record.data.size())};
        if (!record.name.empty()) stored.name = record.name;
        resources.push_back(std::move(stored));
    }
    const auto layout = LayOutResources(resources, type, creator);
    if (!layout) return false;
    BigWriter file;
    file.Bytes(layout->head);
    // The layout was made from the sizes in this same order, so the data must follow it; the
    // length goes before the bytes.
    for (const Record& record : records)
        file.Int(static_cast<uint32_t>(record.data.size())).Bytes(record.data);
    file.Bytes(layout->map);
    std::filesystem::create_directories(std::filesystem::path(path).parent_path());
    return ReplaceFileContents(path, file.Data()) == noErr;
}
