// The companion `._name` of a document, in AppleDouble form: its type and creator, and its resources. A missing or
// damaged companion is the same as none; the document itself is never touched for its sake.
#pragma once

#include "Platform/Basics/Files.h"

#include <cstdint>
#include <functional>
#include <optional>
#include <string>
#include <vector>

std::string CompanionPath(const std::string& path); // empty when the name is too long to have one
bool IsCompanionName(std::string_view name);

// Where the parts lie in a companion file. Everything stands inside the file.
struct CompanionParts {
    struct Entry {
        uint32_t id = 0;
        uint32_t offset = 0;
        uint32_t length = 0;
    };
    std::vector<Entry> entries;
    const Entry* Find(uint32_t id) const;
};
inline constexpr uint32_t kResourceForkEntry = 2;
inline constexpr uint32_t kFinderInfoEntry = 9;

std::optional<CompanionParts> ReadCompanionParts(int file);

struct StoredFinderInfo {
    FInfo info;
    uint8_t extended[16] = {};
};
std::optional<StoredFinderInfo> ReadStoredFinderInfo(const std::string& path);
// The path is the document's. Nothing stored and no other part left: the companion goes.
OSErr StoreFinderInfo(const std::string& path, const std::optional<StoredFinderInfo>& info);
uint32_t ResourceForkSize(const std::string& path);

// Writes a companion with a new resource fork and all that it held besides. `write` fills in the fork; the descriptor
// of the new file and the fork's place in it come back.
class FileReplacement;
struct ForkPlace {
    int file = -1;
    uint32_t offset = 0;
    uint32_t length = 0;
};
OSErr ReplaceResourceFork(const std::string& path, uint32_t length, const std::function<void(FileReplacement&)>& write,
                          ForkPlace* place);
