/*
 * Stores a library in a file of equal tiles, with big-endian numbers. Tile 0 begins with the
 * file's header and goes on with records; later tiles hold pixels, records, or nothing and then
 * wait in a chain of free tiles. Records are found by tile and offset, and deleted ones form a
 * linked list from which new ones take their room. The header in the port is the working copy, and
 * changes to it are written back with write_port_header. A PortfolioChange turns the port to a
 * copy of the file, so that the same functions work on that until Commit puts it in the file's
 * place.
 */
#include "Source/ContentLibraries/PortfolioFile.h"

#include "Platform/Basics/Endian.h"
#include "Platform/Basics/FileReplacement.h"
#include "Platform/Basics/Files.h"
#include "Platform/Basics/Text.h"
#include "Source/Core/ResourceHelpers.h"
#include "Source/Core/Signature.h"
#include "Source/Dialogs/Alerts.h"

#include <memory>
#include <set>

namespace {

using Bytes = std::vector<uint8_t>;

constexpr OSType kFreeRecord = 'FREE';
// A record's header is its length, its type and 8 bytes of zeros.
constexpr int32_t kHeaderSize = 164, kAttrTileHeaderSize = 24, kRecordHeaderSize = 16, kPointerSize = 8;
// A free record must hold the pointer to the next one after its header, so 24 bytes are the least.
constexpr int32_t kSmallestFreeRecord = kRecordHeaderSize + kPointerSize;
// What a new tile of records offers after its own header.
constexpr int32_t kFreshSpace = kPortTileSize - kAttrTileHeaderSize;

// In 64 bits, so that a high tile number times the tile's size doesn't overflow.
int64_t position(int32_t tile, int32_t offset = 0) { return int64_t{tile} * kPortTileSize + offset; }

// Empty when the file ends before.
Bytes read_at(const portfolio_port& port, int64_t at, size_t count) {
    Bytes bytes(count);
    if (FSReadFork(port.refNum, fsFromStart, at, static_cast<uint32_t>(count), bytes.data(), nullptr)) bytes.clear();
    return bytes;
}

// Read-only ports are refused here, which covers the header, records and tiles alike.
bool write_at(const portfolio_port& port, int64_t at, std::span<const uint8_t> bytes) {
    return !port.read_only && FSWriteFork(port.refNum, fsFromStart, at, static_cast<uint32_t>(bytes.size()),
                                          bytes.data(), nullptr) == noErr;
}

BigWriter& put_pointer(BigWriter& out, attr_pointer place) { return out.Int(place.tile).Int(place.offset); }

// The order must match read_port_header. The fields take 36 bytes, and zeros fill the rest of the
// 164.
Bytes packed(const portfolio_header& h) {
    BigWriter out;
    out.Int(h.kind).Int(h.free_tile).Int(h.free_tile_count).Int(h.attr_tile);
    put_pointer(out, h.free_record).Int(h.free_record_count).Int(h.item_count).Int(h.tile_count);
    return out.Zeros(kHeaderSize - out.Size()).Release();
}

bool read_port_header(portfolio_port& port) {
    const Bytes bytes = read_at(port, 0, kHeaderSize);
    BigReader in(bytes);
    // Braces evaluate from left to right, so the fields are read in the order of the file.
    const portfolio_header& h =
        port.header = {in.UInt(), in.Int(), in.Int(), in.Int(), {in.Int(), in.Int()}, in.Int(), in.Int(), in.Int()};
    int64_t size = 0;
    // The file must be long enough for the tiles it claims. Chains may begin with a negative
    // number, which means that they are empty. Tile 0 can't be free, so fewer tiles are free than
    // there are.
    return in.Good() && FSGetForkSize(port.refNum, &size) == noErr &&
           (h.kind == kImagePortfolioType || h.kind == kPatternLibraryType || h.kind == kNozzleLibraryType) &&
           h.tile_count >= 1 && position(h.tile_count) <= size && h.free_tile < h.tile_count &&
           h.attr_tile < h.tile_count && h.free_tile_count >= 0 && h.free_tile_count < h.tile_count;
}

// Any tile but the first, which begins with the file's header.
bool is_tile(const portfolio_port& port, int32_t tile) { return tile > 0 && tile < port.header.tile_count; }
int32_t first_record(int32_t tile) { return tile == 0 ? kHeaderSize : kAttrTileHeaderSize; }

// The tile that a free tile or a tile of records names at its start.
int32_t next_tile(const portfolio_port& port, int32_t tile) {
    const Bytes bytes = read_at(port, position(tile), sizeof(int32_t));
    // A failed read gives -1, which is_tile refuses, so that a walk along the chain ends there.
    return bytes.empty() ? -1 : GetBig<int32_t>(bytes.data());
}

// The first new tile, or -1. The disk's room is taken at once.
int32_t append_tiles(portfolio_port& port, int32_t count) {
    const int32_t first = port.header.tile_count;
    if (port.read_only || AllocateFork(port.refNum, position(count)) != noErr ||
        FSSetForkSize(port.refNum, fsFromStart, position(first + count)) != noErr)
        return -1;
    // In memory only: the caller has to write the header, as alloc_port_tile does itself and
    // extend_portfolio does through free_tile.
    port.header.tile_count += count;
    return first;
}

struct attr_header {
    int32_t length = 0; // with the header
    OSType type = 0;
};

// Nothing unless the record lies within its tile.
std::optional<attr_header> read_attr_header(const portfolio_port& port, attr_pointer place) {
    if (place.tile < 0 || place.tile >= port.header.tile_count || place.offset < first_record(place.tile) ||
        place.offset > kPortTileSize - kRecordHeaderSize)
        return {};
    const Bytes bytes = read_at(port, position(place.tile, place.offset), kRecordHeaderSize);
    BigReader in(bytes);
    const attr_header header{in.Int(), in.UInt()};
    // A length of at least 16 also means that a walk from record to record moves on at each step
    // and must reach the end of the tile.
    if (header.length < kRecordHeaderSize || header.length > kPortTileSize - place.offset) return {};
    return header;
}

Bytes packed(attr_header header, std::span<const uint8_t> body) {
    // The length is written as given and may exceed the bytes that follow: a free record states
    // its full length, but only its first 24 bytes are written.
    return BigWriter().Int(header.length).Int(header.type).Zeros(8).Bytes(body).Release();
}

// The list ends with a next that tests false.
struct free_record {
    attr_pointer place;
    int32_t length = 0;
    attr_pointer next;
};

Bytes packed(const free_record& record) {
    BigWriter body;
    return packed({record.length, kFreeRecord}, put_pointer(body, record.next).Data());
}

bool write_free_record(const portfolio_port& port, const free_record& record) {
    return write_at(port, position(record.place.tile, record.place.offset), packed(record));
}

std::optional<free_record> read_free_record(const portfolio_port& port, attr_pointer place) {
    const auto header = read_attr_header(port, place);
    // Checks that the list still leads to a free record, and one long enough to hold its pointer.
    if (!header || header->type != kFreeRecord || header->length < kSmallestFreeRecord) return {};
    const Bytes body = read_at(port, position(place.tile, place.offset + kRecordHeaderSize), kPointerSize);
    BigReader in(body);
    const free_record record{place, header->length, {in.Int(), in.Int()}};
    return in.Good() ? std::optional(record) : std::nullopt;
}

bool push_free_record(portfolio_port& port, attr_pointer place, int32_t length) {
    // The new record points to the former first one and is written before the header names it, so
    // the header doesn't lead to a record that isn't there.
    if (!write_free_record(port, {place, length, port.header.free_record})) return false;
    port.header.free_record = place;
    ++port.header.free_record_count;
    return write_port_header(port);
}

// What is left of a longer record must be able to stand as a free one.
bool fits(int32_t need, int32_t room) { return room == need || room > need + kSmallestFreeRecord; }

// Room from the first free record that fits. No place when none does; nothing when the file fails.
std::optional<attr_pointer> take_room(portfolio_port& port, int32_t need) {
    constexpr int kLongestWalk = 10000;
    std::optional<free_record> previous;
    // The count decides whether there is a list at all; with a count of 0 the pointer isn't
    // followed.
    attr_pointer place = port.header.free_record_count > 0 ? port.header.free_record : attr_pointer{};
    for (int visited = 1; place; ++visited) {
        // A damaged list may lead back into itself, so the walk is given up as a failure.
        if (visited == kLongestWalk) {
            error("infinite loop in add_attr_record");
            return {};
        }
        const auto record = read_free_record(port, place);
        if (!record) return {};
        // An exact fit leaves the list: whatever pointed to it, the previous record or the header,
        // now points to the one after it.
        if (record->length == need) {
            (previous ? previous->next : port.header.free_record) = record->next;
            --port.header.free_record_count;
            if ((previous && !write_free_record(port, *previous)) || !write_port_header(port)) return {};
            return place;
        }
        if (fits(need, record->length)) {
            // The room is taken from the end, so the free record keeps its place and nothing that
            // points to it must change. With 100 bytes at offset 200 and a need of 40, 60 stay
            // free and the new record begins at 260.
            const int32_t rest = record->length - need;
            if (!write_free_record(port, {place, rest, record->next})) return {};
            return attr_pointer{place.tile, place.offset + rest};
        }
        previous = record;
        place = record->next;
    }
    return attr_pointer{};
}

bool add_attr_area(portfolio_port& port, int32_t body_length) {
    constexpr int32_t kSpare = 63;
    const int32_t count = (body_length + kSpare + kPortTileSize) / kPortTileSize;
    const int32_t tile = alloc_port_tile(port, count);
    BigWriter header;
    // Names the former first tile of records as the next, so the new area goes to the front of the
    // chain that item_records walks.
    header.Int(port.header.attr_tile).Int(count * kPortTileSize).Zeros(kAttrTileHeaderSize - 8);
    if (tile < 0 || !write_at(port, position(tile), header.Data())) return false;
    port.header.attr_tile = tile;
    return push_free_record(port, {tile, kAttrTileHeaderSize}, kFreshSpace);
}

// One count for all ports, so that opening a file or committing a change gives a number not used
// before in this run.
uint32_t next_version() {
    static uint32_t last = 0;
    return ++last;
}

// Empty for a name without characters, which both callers take as failure.
std::string path_of(const unsigned char* name, int16_t vRefNum, int32_t dirID) {
    return FileNameFromMacRoman(TextOf(name)).empty() ? std::string() : PathFromParts(vRefNum, dirID, name);
}

} // namespace

// --- Files

bool create_port_file(const unsigned char* name, int16_t vRefNum, int32_t dirID, OSType kind) {
    // A new file is one tile, and all that follows its header is a single free record.
    const attr_pointer space{0, kHeaderSize};
    BigWriter tile;
    tile.Bytes(packed(portfolio_header{.kind = kind, .free_record = space, .free_record_count = 1, .tile_count = 1}));
    tile.Bytes(packed(free_record{space, kPortTileSize - kHeaderSize, {}}));
    tile.Zeros(kPortTileSize - tile.Size());
    const std::string path = path_of(name, vRefNum, dirID);
    return !path.empty() && ReplaceFileContents(path, tile.Data()) == noErr &&
           SetFileInfo(path, {.fdType = kind, .fdCreator = kUmbraneSignature}) == noErr;
}

portfolio_port* open_port_file(const unsigned char* name, int16_t vRefNum, int32_t dirID, bool read_only) {
    const std::string path = path_of(name, vRefNum, dirID);
    if (path.empty()) return nullptr;
    auto port = std::make_unique<portfolio_port>(portfolio_port{
        .name = std::string(TextOf(name)), .vRefNum = vRefNum, .dirID = dirID, .version = next_version()});
    // If it can't be opened for writing, it is opened for reading instead, and the port then
    // refuses writes. The caller owns the result and gives it back to close_port_file.
    port->read_only =
        read_only || FSIsFileReadOnly(vRefNum, dirID, name) || OpenFile(path, fsRdWrShPerm, &port->refNum) != noErr;
    if (port->read_only && OpenFile(path, fsRdPerm, &port->refNum) != noErr) return nullptr;
    if (read_port_header(*port)) return port.release();
    FSClose(port->refNum);
    return nullptr;
}

void close_port_file(portfolio_port* port) {
    if (!port) return;
    FSClose(port->refNum);
    delete port;
}

bool write_port_header(portfolio_port& port) { return write_at(port, 0, packed(port.header)); }

PortfolioChange::PortfolioChange(portfolio_port& port) : port(port), before(port) {
    // Within another change, copy stays empty: this one then does nothing, and the outer one
    // decides. The same goes for a read-only port, for which Commit returns false.
    if (port.changing || port.read_only) return;
    const std::string file = PathFromParts(port.vRefNum, port.dirID, PStr(port.name));
    // Puts the prefix before the file's name, so the copy lies in the same folder.
    copy = std::string(file).insert(file.rfind('/') + 1, kReplacementPrefix);
    if (CopyFile(file, copy) != noErr || OpenFile(copy, fsRdWrShPerm, &port.refNum) != noErr) {
        port = before;
        return;
    }
    // Another port may have changed the file since this one was opened.
    port.changing = read_port_header(port);
}

// Without a successful Commit the port gets back its old fork, header and version, and the copy is
// deleted. After one, copy is empty and nothing is undone.
PortfolioChange::~PortfolioChange() {
    if (copy.empty()) return;
    if (port.refNum != before.refNum) FSClose(port.refNum);
    DeleteFile(copy);
    port = before;
}

bool PortfolioChange::Commit() {
    // An inner change reports success while the outer one is under way; its work lasts only if the
    // outer one commits.
    if (copy.empty() || !port.changing) return port.changing;
    // If the move fails, copy is still set, so the destructor undoes the change.
    if (MoveFile(copy, PathFromParts(port.vRefNum, port.dirID, PStr(port.name))) != noErr) return false;
    // The port keeps the fork of the copy, which now bears the file's name; the fork of the
    // replaced file is closed.
    FSClose(before.refNum);
    port.changing = false;
    port.version = next_version();
    copy.clear();
    return true;
}

// --- Tiles

int32_t alloc_port_tile(portfolio_port& port, int32_t count) {
    portfolio_header& header = port.header;
    int32_t tile = header.free_tile;
    // Several tiles must lie side by side, which the chain of free tiles can't promise, so they
    // are added at the file's end.
    if (count > 1 || tile < 0) {
        tile = append_tiles(port, std::max(count, 1));
    } else {
        if (!is_tile(port, tile) || header.free_tile_count <= 0) return -1;
        // Read before the tile is handed out, because its new contents will overwrite the link.
        header.free_tile = next_tile(port, tile);
        --header.free_tile_count;
    }
    return tile >= 0 && write_port_header(port) ? tile : -1;
}

// Sees to it that count tiles are free beforehand: with 10 asked for and 4 free, 6 are added and
// put on the chain.
bool extend_portfolio(portfolio_port& port, int32_t count) {
    const int32_t missing = count - port.header.free_tile_count;
    if (missing <= 0) return true;
    const int32_t first = append_tiles(port, missing);
    if (first < 0) return false;
    for (int32_t tile = first; tile < first + missing; ++tile)
        if (!free_tile(port, tile)) return false;
    return true;
}

// The link overwrites the tile's first four bytes, so its contents are lost. A tile must be freed
// just once, or the chain would lead back to it.
bool free_tile(portfolio_port& port, int32_t tile) {
    if (!is_tile(port, tile) || !write_at(port, position(tile), BigWriter().Int(port.header.free_tile).Data()))
        return false;
    port.header.free_tile = tile;
    ++port.header.free_tile_count;
    return write_port_header(port);
}

bool read_data_tile(const portfolio_port& port, int32_t tile, std::span<uint32_t, kDataTilePixels> pixels) {
    const auto size = static_cast<uint32_t>(pixels.size_bytes());
    if (!is_tile(port, tile) || FSReadFork(port.refNum, fsFromStart, position(tile), size, pixels.data(), nullptr))
        return false;
    // Turns the big-endian bytes into numbers in place.
    for (uint32_t& pixel : pixels)
        pixel = GetBig<uint32_t>(&pixel);
    return true;
}

bool write_data_tile(portfolio_port& port, int32_t tile, std::span<const uint32_t, kDataTilePixels> pixels) {
    Bytes bytes(pixels.size_bytes());
    uint8_t* to = bytes.data();
    for (const uint32_t pixel : pixels) {
        PutBig<uint32_t>(to, pixel);
        to += sizeof pixel;
    }
    return is_tile(port, tile) && write_at(port, position(tile), bytes);
}

// --- Records

attr_pointer add_attr_record(portfolio_port& port, std::span<const uint8_t> body, OSType type) {
    if (port.read_only || body.size() > kFreshSpace) return {};
    // A record too short to become a free one could never be deleted.
    const int32_t need = kRecordHeaderSize + std::max(static_cast<int32_t>(body.size()), kPointerSize);
    // Refused before the file grows, as not even a fresh tile could take it.
    if (!fits(need, kFreshSpace)) return {};
    auto room = take_room(port, need);
    // A place that tests false means that no room was found but the file is sound, so an area is
    // added and the search repeated. A failed read or write gives no second try.
    if (room && !*room && add_attr_area(port, need - kRecordHeaderSize)) room = take_room(port, need);
    if (!room || !*room || !write_at(port, position(room->tile, room->offset), packed({need, type}, body))) return {};
    return *room;
}

std::optional<Bytes> read_attr(const portfolio_port& port, attr_pointer place, OSType type) {
    const auto header = read_attr_header(port, place);
    if (!header || header->type != type) return {};
    // A failed read gives an empty body, not a missing one; nothing is returned only when no
    // record of this type is there.
    return read_at(port, position(place.tile, place.offset + kRecordHeaderSize),
                   static_cast<size_t>(header->length - kRecordHeaderSize));
}

bool delete_attr_record(portfolio_port& port, attr_pointer place) {
    const auto header = read_attr_header(port, place);
    // A record that is free already is refused, so it can't enter the list twice.
    return header && header->type != kFreeRecord && header->length >= kSmallestFreeRecord &&
           push_free_record(port, place, header->length);
}

std::vector<attr_pointer> item_records(const portfolio_port& port) {
    std::vector<attr_pointer> found;
    const auto walk = [&](int32_t tile) {
        attr_pointer place{tile, first_record(tile)};
        // Ends at the first place where no whole record can lie, usually the tile's end.
        while (const auto header = read_attr_header(port, place)) {
            if (header->type == kItemRecord) found.push_back(place);
            place.offset += header->length;
        }
    };
    walk(0);
    // Stops a chain that leads back to a tile already walked.
    std::set<int32_t> seen;
    for (int32_t tile = port.header.attr_tile; is_tile(port, tile) && seen.insert(tile).second;
         tile = next_tile(port, tile))
        walk(tile);
    return found;
}
