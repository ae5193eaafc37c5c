/*
 * Reads and rewrites companions, which consist of a head, a table of parts and the parts
 * themselves. To read, ReadCompanionParts checks the whole table against the file's size before
 * one entry is looked up. To write, PlanParts works out the new set of parts from the old table,
 * and WriteParts builds a complete new file from it through FileReplacement. Parts that do not
 * change are copied from the old file, so its descriptor must stay open until the new one is
 * committed.
 */
#include "Platform/Basics/Companion.h"

#include "Platform/Basics/Endian.h"
#include "Platform/Basics/FileReplacement.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

namespace {

constexpr uint32_t kMagic = 0x00051607, kVersion = 0x00020000;
// The head is 4 bytes of magic, 4 of version, 16 of filler and 2 for the count, 26 in all. An
// entry is three 32-bit numbers.
constexpr size_t kHeadSize = 26, kEntrySize = 12, kMostEntries = 32;
constexpr uint32_t kFinderInfoSize = 32;

struct OpenedFile {
    // An empty path or a failed open leaves -1, which ReadCompanionParts answers with no parts.
    // Copying is ruled out so that the descriptor is closed only once.
    explicit OpenedFile(const std::string& path) : file(path.empty() ? -1 : open(path.c_str(), O_RDONLY | O_CLOEXEC)) {}
    ~OpenedFile() {
        if (file >= 0) close(file);
    }
    OpenedFile(const OpenedFile&) = delete;
    OpenedFile& operator=(const OpenedFile&) = delete;
    int file;
};

std::vector<uint8_t> FinderInfoBytes(const StoredFinderInfo& stored) {
    BigWriter out;
    // The order must match ReadStoredFinderInfo. These fields take 16 bytes and the extended ones
    // 16 more, which makes the kFinderInfoSize announced in the table.
    out.Int(stored.info.fdType).Int(stored.info.fdCreator).Short(stored.info.fdFlags);
    out.Short(stored.info.fdLocation.v).Short(stored.info.fdLocation.h).Short(stored.info.fdFldr);
    return out.Bytes(stored.extended).Release();
}

struct NewPart {
    uint32_t id = 0;
    uint32_t length = 0;
    uint32_t oldOffset = 0; // of a part that is copied as it is
    bool fresh = false;
};

// The parts that a companion will have once the part `id` is replaced by one of `length` bytes, or left out.
std::vector<NewPart> PlanParts(const std::optional<CompanionParts>& old, uint32_t id, std::optional<uint32_t> length) {
    std::vector<NewPart> parts;
    // Finder information goes to the front and any other new part to the end; the old ones keep
    // their order between them. Without a length the part is simply dropped.
    if (id == kFinderInfoEntry && length) parts.push_back({id, *length, 0, true});
    if (old)
        for (const auto& entry : old->entries)
            if (entry.id != id) parts.push_back({entry.id, entry.length, entry.offset, false});
    if (id != kFinderInfoEntry && length) parts.push_back({id, *length, 0, true});
    return parts;
}

template <typename WriteFresh>
OSErr WriteParts(const std::string& companion, int oldFile, const std::vector<NewPart>& parts, WriteFresh writeFresh,
                 ForkPlace* place) {
    FileReplacement out(companion);
    BigWriter head;
    head.Int(kMagic).Int(kVersion).Zeros(16).Short(static_cast<int>(parts.size()));
    // Parts follow the table without gaps. With two of them the first starts at 26 + 24 = 50; if
    // that is the Finder information of 32 bytes, the second starts at 82.
    uint64_t offset = kHeadSize + kEntrySize * parts.size();
    for (const NewPart& part : parts) {
        head.Int(part.id).Int(static_cast<uint32_t>(offset)).Int(part.length);
        if (place && part.fresh) place->offset = static_cast<uint32_t>(offset), place->length = part.length;
        offset += part.length;
    }
    // The sum is kept in 64 bits because the table holds only 32-bit offsets; too large a
    // companion is given up before anything is written.
    if (offset > UINT32_MAX) return dskFulErr;
    out.Write(head.Data());
    for (const NewPart& part : parts) {
        if (part.fresh) {
            writeFresh(out);
        } else {
            out.CopyFrom(oldFile, part.oldOffset, part.length);
        }
    }
    return out.Commit(place ? &place->file : nullptr);
}

} // namespace

std::string CompanionPath(const std::string& path) {
    // Without a slash rfind gives npos, and adding 1 wraps to 0, the start of the name.
    const size_t slash = path.rfind('/') + 1;
    // A name may have 255 bytes and the prefix takes two, so 253 is the longest that can have a
    // companion. An empty name has none either.
    if (path.size() - slash + 2 > 255 || slash == path.size()) return {};
    return path.substr(0, slash) + "._" + path.substr(slash);
}

bool IsCompanionName(std::string_view name) { return name.starts_with("._"); }

const CompanionParts::Entry* CompanionParts::Find(uint32_t id) const {
    for (const Entry& entry : entries)
        if (entry.id == id) return &entry;
    return nullptr;
}

std::optional<CompanionParts> ReadCompanionParts(int file) {
    struct stat found {};
    if (file < 0 || fstat(file, &found) != 0 || !S_ISREG(found.st_mode)) return {};
    uint8_t head[kHeadSize + kEntrySize * kMostEntries];
    const ssize_t size = pread(file, head, sizeof head, 0);
    BigReader in(head, size > 0 ? static_cast<size_t>(size) : 0);
    if (in.UInt() != kMagic || in.UInt() != kVersion) return {};
    in.Skip(16);
    const size_t count = in.UShort();
    if (!in.Good() || count > kMostEntries) return {};
    CompanionParts parts;
    for (size_t i = 0; i < count; ++i) {
        // Braces evaluate from left to right, so the three numbers are read in their stored order.
        const CompanionParts::Entry entry{in.UInt(), in.UInt(), in.UInt()};
        // Added in 64 bits, so that offset 0xFFFFFFF0 with length 0x20 cannot wrap to a small
        // number and pass. One entry outside the file discards the whole table.
        if (!in.Good() || uint64_t{entry.offset} + entry.length > static_cast<uint64_t>(found.st_size)) return {};
        // Of several entries with the same id the first one counts.
        if (!parts.Find(entry.id)) parts.entries.push_back(entry);
    }
    return parts;
}

std::optional<StoredFinderInfo> ReadStoredFinderInfo(const std::string& path) {
    const OpenedFile companion(CompanionPath(path));
    const auto parts = ReadCompanionParts(companion.file);
    const auto* entry = parts ? parts->Find(kFinderInfoEntry) : nullptr;
    uint8_t bytes[kFinderInfoSize];
    // At least the 16 bytes of the basic fields are needed. A shorter extended part is accepted,
    // and its missing bytes stay 0.
    if (!entry || entry->length < 16) return {};
    const size_t size = std::min(entry->length, kFinderInfoSize);
    if (pread(companion.file, bytes, size, entry->offset) != static_cast<ssize_t>(size)) return {};
    BigReader in(bytes, size);
    StoredFinderInfo stored;
    stored.info.fdType = in.UInt();
    stored.info.fdCreator = in.UInt();
    stored.info.fdFlags = in.UShort();
    stored.info.fdLocation.v = in.Short();
    stored.info.fdLocation.h = in.Short();
    stored.info.fdFldr = in.Short();
    std::ranges::copy(in.Bytes(in.Left()), stored.extended);
    return stored;
}

OSErr StoreFinderInfo(const std::string& path, const std::optional<StoredFinderInfo>& info) {
    const std::string companion = CompanionPath(path);
    // Removing information from a file that cannot have a companion succeeds, as there is nothing
    // to remove.
    if (companion.empty()) return info ? bdNamErr : noErr;
    const OpenedFile old(companion);
    const auto parts = ReadCompanionParts(old.file);
    const auto plan = PlanParts(parts, kFinderInfoEntry, info ? std::optional(kFinderInfoSize) : std::nullopt);
    // The plan is empty only when nothing is to be stored and no other part exists. A file that
    // could not be read as a companion is left where it is.
    if (plan.empty()) return parts && unlink(companion.c_str()) != 0 ? ErrorFromSystem(errno) : noErr;
    // Here `parts` is set: without `info`, a plan that is not empty can only come from old
    // entries. If none of them is the one to remove, the rewriting is spared.
    if (!info && !parts->Find(kFinderInfoEntry)) return noErr;
    return WriteParts(
        companion, old.file, plan, [&](FileReplacement& out) { out.Write(FinderInfoBytes(*info)); }, nullptr);
}

uint32_t ResourceForkSize(const std::string& path) {
    const OpenedFile companion(CompanionPath(path));
    const auto parts = ReadCompanionParts(companion.file);
    const auto* fork = parts ? parts->Find(kResourceForkEntry) : nullptr;
    return fork ? fork->length : 0;
}

OSErr ReplaceResourceFork(const std::string& path, uint32_t length, const std::function<void(FileReplacement&)>& write,
                          ForkPlace* place) {
    const std::string companion = CompanionPath(path);
    if (companion.empty()) return bdNamErr;
    const OpenedFile old(companion);
    // The table is written with `length` before the fork, so `write` has to deliver exactly that
    // many bytes.
    const auto plan = PlanParts(ReadCompanionParts(old.file), kResourceForkEntry, length);
    return WriteParts(companion, old.file, plan, write, place);
}
