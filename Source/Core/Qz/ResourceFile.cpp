/*
 * Reads resource files without a resource manager. The constructor loads the map into a flat list
 * of types, ids, names and offsets; GetOneResource looks an entry up there and fetches its data
 * from the file, which is still open. GetIndString picks one string out of a 'STR#' list and hands
 * the search on to the next file when the list cannot be had. QzGetIndString starts that search at
 * a process-wide current file, which SetCurrent has to name first.
 */
#include "Source/Core/Qz/ResourceFile.h"

#include "Platform/Basics/Endian.h"
#include "Source/Core/Qz/Stream.h"

#include <algorithm>

namespace {

const TQzResourceFile* currentFile = nullptr;
std::unique_ptr<TQzAsciiTranslationTable> translationTable;

// Far more than any file's; a damaged length must not ask for all memory.
constexpr uint32_t kLargestMap = 64 << 20;

// A short read counts as a failure, so true means that the whole of out was filled.
bool ReadAt(TQzFile& file, uint64_t offset, std::span<uint8_t> out) {
    uint32_t actual = 0;
    return file.Seek(static_cast<int64_t>(offset), kSeekFromStart) == 0 &&
           file.Read(out.data(), static_cast<uint32_t>(out.size()), &actual) == 0 && actual == out.size();
}

} // namespace

TQzResourceFile::TQzResourceFile(TQzFile* resourceFile) : file(resourceFile) {
    file->SetPermissions(kFileRead);
    // The order matters: ReadMap checks offsets against fileSize, which GetSize has to fill in
    // first.
    valid = file->Open() == 0 && file->GetSize(fileSize) == 0 && ReadMap();
    // ReadMap may have added entries before it met the damage.
    if (!valid) resources.clear();
}

TQzResourceFile::~TQzResourceFile() {
    // The current file is a plain pointer, and QzGetIndString would otherwise follow it to a
    // destroyed object.
    if (currentFile == this) currentFile = nullptr;
    file->Close();
}

bool TQzResourceFile::ReadMap() {
    std::array<uint8_t, 16> head;
    if (fileSize < head.size() || !ReadAt(*file, 0, head)) return false;
    BigReader header(head);
    const uint32_t dataOffset = header.UInt(), mapOffset = header.UInt();
    header.UInt();
    const uint32_t mapSize = header.UInt();
    // Added in 64 bits, as a 32-bit sum could wrap around and pass: 0xFFFFFFF0 + 0x20 would give
    // 0x10.
    if (uint64_t{mapOffset} + mapSize > fileSize || mapSize > kLargestMap) return false;
    std::vector<uint8_t> map(mapSize);
    if (!ReadAt(*file, mapOffset, map)) return false;

    BigReader reader(map);
    reader.Skip(24);
    const uint16_t typeList = reader.UShort(), nameList = reader.UShort();
    reader.Seek(typeList);
    // The cast turns 0xFFFF + 1 = 0x10000 into 0, so an empty map runs no loop and can still be
    // valid.
    const auto typeCount = static_cast<uint16_t>(reader.UShort() + 1); // stored less one; none is -1
    for (int i = 0; i < typeCount && reader.Good(); ++i) {
        const OSType type = reader.UInt();
        const int count = reader.UShort() + 1;
        // A second reader follows the entries, so that the first keeps its place in the type list.
        BigReader references(map);
        references.Seek(size_t{typeList} + reader.UShort());
        for (int k = 0; k < count; ++k) {
            Resource resource{.type = type, .id = references.Short()};
            const uint16_t nameOffset = references.UShort();
            const uint32_t place = references.UInt();
            // With these 4 bytes an entry takes 2 + 2 + 4 + 4 = 12, the factor in the check below.
            references.Skip(4);
            // Lists that share their entries would make a small file yield endless resources.
            if (!references.Good() || resources.size() * 12 > map.size()) return false;
            // Only the low 24 bits are the offset, counted from the start of the data.
            resource.offset = dataOffset + (place & 0xFFFFFF);
            if (nameOffset != 0xFFFF) {
                BigReader names(map);
                names.Seek(size_t{nameList} + nameOffset);
                const std::string_view name = names.Pascal();
                resource.name.FromText(name.data(), static_cast<uint32_t>(name.size()));
            }
            resources.push_back(resource);
        }
    }
    return reader.Good();
}

QzErr TQzResourceFile::GetOneResource(OSType type, int16_t id, std::vector<char>& data) const {
    const auto found = std::find_if(resources.begin(), resources.end(),
                                    [&](const Resource& r) { return r.type == type && r.id == id; });
    if (found == resources.end()) return kQzNoResource;
    std::array<uint8_t, 4> head;
    if (!ReadAt(*file, found->offset, head)) return kQzNoResource;
    const auto size = GetBig<uint32_t>(head.data());
    // Checked before the resize, so that a damaged length allocates nothing. With offset 100 and
    // size 50 the file needs at least 154 bytes.
    if (uint64_t{found->offset} + head.size() + size > fileSize) return kQzNoResource;
    data.resize(size);
    const std::span bytes(reinterpret_cast<uint8_t*>(data.data()), data.size());
    return ReadAt(*file, uint64_t{found->offset} + head.size(), bytes) ? 0 : kQzNoResource;
}

QzErr TQzResourceFile::GetIndString(TQzString& out, int16_t list, int16_t index, bool thisFileOnly) const {
    std::vector<char> data;
    if (const QzErr error = GetOneResource('STR#', list, data))
        return thisFileOnly || !next ? error : next->GetIndString(out, list, index, false);
    TQzByteSwapStream stream(data);
    int16_t count = 0;
    stream >> count;
    // A list that was found settles the matter: a wrong index does not go on to the next file.
    if (index < 1 || index > count) return kQzNoResource;
    TQzString255 entry;
    // Entries differ in length, so those in front must be read too; for index 3 the third read
    // leaves the wanted text in entry.
    for (int16_t i = 0; i < index && !stream.fail(); ++i)
        stream >> entry;
    if (stream.fail()) return kQzNoResource;
    out = entry;
    return 0;
}

void TQzResourceFile::InitCurrentRessourceFile() { currentFile = nullptr; }
void TQzResourceFile::SetCurrent(const TQzResourceFile* file) { currentFile = file; }
void TQzResourceFile::ShutDown() { currentFile = nullptr; }

QzErr QzGetIndString(TQzString& out, int16_t list, int16_t index) {
    return currentFile ? currentFile->GetIndString(out, list, index, false) : kQzNoResource;
}

void InitAsciiTranslationTable(const unsigned char* data, uint32_t size) {
    // A second call replaces the table and ends the life of the one that earlier callers were
    // given.
    translationTable = std::make_unique<TQzAsciiTranslationTable>();
    translationTable->InitFromResourceData(data, size);
}

const TQzAsciiTranslationTable* GetAsciiTranslationTable() { return translationTable.get(); }
