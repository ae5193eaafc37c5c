// The classic layout of a resource file: a head of 256 bytes, the data, and the map that lists types, numbers, names
// and places. The part of the head that belongs to the system keeps the type and creator of a file that holds nothing
// else.
#pragma once

#include "Platform/Basics/Types.h"

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

inline constexpr size_t kResourceHeadSize = 256;

struct StoredResource {
    ResType type = 0;
    int16_t id = 0;
    uint8_t attributes = 0;
    std::optional<std::string> name; // Mac Roman
    uint64_t offset = 0;             // of the data, in the file that was read
    uint32_t length = 0;
};

// Reads the map of the `size` bytes at `base` of an open file. Nothing when it is not a sound resource file.
std::optional<std::vector<StoredResource>> ReadResourceMap(int file, uint64_t base, uint64_t size);

// The bytes before and after the data of these resources; `offset` becomes the place of each from the head's begin.
// Nothing when the layout cannot hold them: 16 MB of data, about 5,400 resources, 64 KB of names.
struct ResourceLayout {
    std::vector<uint8_t> head;
    std::vector<uint8_t> map;
    uint64_t Size(uint64_t dataSize) const { return head.size() + dataSize + map.size(); }
};
std::optional<ResourceLayout> LayOutResources(std::vector<StoredResource>& resources, OSType type, OSType creator);

struct ResourceFileType {
    OSType type = 0;
    OSType creator = 0;
};
// Of a file whose own data are resources, from its first 256 bytes; nothing for any other file.
std::optional<ResourceFileType> TypeOfResourceFile(const std::string& path, std::string_view firstBytes);
OSErr SetTypeOfResourceFile(const std::string& path, OSType type, OSType creator);
