/*
 * Shortens the records of library items without loss and restores them. A packed item starts with
 * kPacked and the digest of the full record; then comes either a group, whose members are packed
 * one by one, or the bytes in front of the rows, the measures, the Huffman dictionary and the
 * coded rows. pack_item goes over the rows twice, first to count and then to encode, and
 * unpack_item reads the same fields in the same order. What it restores must match the stored
 * digest, or the result is empty.
 */
#include "Source/ContentLibraries/PackedItems.h"

#include "Platform/Basics/Endian.h"
#include "Source/BrushLibrary/CarriedBrush.h"
#include "Source/ContentLibraries/PortfolioRecords.h"
#include "Source/Core/Digest.h"
#include "Source/Document/LayerTree.h"
#include "Source/Document/PictureCreation.h"
#include "Source/FileIO/Native/RowRecords.h"

#include <optional>

namespace {

// Where a picture has its height, a paper its kind and a brush its form.
constexpr uint32_t kPacked = 0;

// Where the rows lie in a record; the bytes before start are carried along uncoded.
struct ItemRows {
    size_t start = 0; // in the record
    int rows = 0, columns = 0;
    bool are_pixels = false; // of four bytes

    size_t row_size() const { return static_cast<size_t>(columns) * (are_pixels ? sizeof(uint32_t) : 1); }
    size_t end() const { return start + row_size() * static_cast<size_t>(rows); }
    bool are_sound() const { return rows >= 1 && columns >= 1 && std::max(rows, columns) <= kLargestSide; }
};

// A paper has its columns at byte 2, its rows at byte 4 and the start of its cells at byte 18. A
// picture whose header cannot be read yields zero rows, which are not sound, so pack_item leaves
// its record alone.
ItemRows rows_of(LibraryKind kind, std::span<const uint8_t> record) {
    if (kind == LibraryKind::BrushVariant) {
        const BrushParts brush = parts_of_brush(record);
        return {brush.dab_start, brush.rows, brush.columns};
    }
    if (kind != LibraryKind::Papers) {
        const OSType type = get_library_ostype(kind);
        const auto picture = payload_record(type, record);
        return picture ? ItemRows{payload_header_size(type), picture->height, picture->width, true} : ItemRows();
    }
    constexpr size_t kSizeAt = 2, kStartAt = 18;
    BigReader in(record);
    in.Seek(kSizeAt);
    const int columns = in.Short(), rows = in.Short();
    in.Seek(kStartAt);
    return {in.UInt(), rows, columns};
}

constexpr uint32_t kGroup = UINT32_MAX; // where an image has its height, and its packed form its start

bool is_group(std::span<const uint8_t> record) {
    return record.size() > sizeof kGroup && GetBig<uint32_t>(record.data()) == kGroup;
}

// The same group with another form of each member, which stands behind its place, its name and its size. Empty when
// damaged.
template <class Other>
std::vector<uint8_t> with_members(std::span<const uint8_t> group, Other other) {
    constexpr size_t kPlace = 5; // and whether it is hidden
    BigReader in(group);
    BigWriter out;
    out.Int(in.UInt());
    while (in.Good() && in.Left() > 1) { // tokens are even
        out.Bytes(in.Bytes(kPlace)).Pascal(in.Pascal());
        // The member is stepped over by its old size and written with its new one.
        const std::vector<uint8_t> member = other(in.Bytes(in.UInt()));
        if (member.empty()) return {};
        out.Int(static_cast<uint32_t>(member.size())).Bytes(member);
    }
    return in.Good() ? out.Release() : std::vector<uint8_t>();
}

} // namespace

// An odd record counts as if a zero byte followed it: 5 bytes have the same digest as those 5 and
// a zero, so padding added in storage does not make it another item.
ItemDigest digest_of(std::span<const uint8_t> record) {
    MD5 digest;
    digest.Update(record);
    if (record.size() % 2) digest.Update(std::array<uint8_t, 1>()); // tokens are even
    const auto bytes = digest.Final();
    return {bytes.begin(), bytes.end()};
}

// Members of a group are packed with digests of their own, and groups within groups by the same
// call. A group takes the packed form without a comparison of lengths.
std::vector<uint8_t> pack_item(LibraryKind kind, std::vector<uint8_t> record, const ItemDigest& digest) {
    if (kind == LibraryKind::Portfolio && is_group(record)) {
        const std::vector<uint8_t> group = with_members(record, [=](std::span<const uint8_t> member) {
            return pack_item(kind, {member.begin(), member.end()}, digest_of(member));
        });
        return group.empty() ? record : BigWriter().Int(kPacked).Bytes(digest).Bytes(group).Release();
    }
    const ItemRows item = rows_of(kind, record);
    // Soundness is tested first, because end() multiplies the sides as unsigned numbers. The rows
    // must end exactly with the record, since bytes behind them would not be carried over.
    if (!item.are_sound() || item.end() != record.size()) return record;
    row_buffers buffers;
    std::vector<uint32_t> pixels(static_cast<size_t>(item.columns));
    // Starts the buffers afresh on each run, so that both passes see the same differences and the
    // code made from the first fits the second. Pixels are stored big-endian and are turned into
    // the machine's order before they are compared.
    const auto for_rows = [&](auto use) {
        buffers.Start(item.are_pixels, item.columns);
        for (size_t at = item.start; at < item.end(); at += item.row_size()) {
            for (size_t x = 0; item.are_pixels && x < pixels.size(); ++x)
                pixels[x] = GetBig<uint32_t>(&record[at + x * sizeof(uint32_t)]);
            use(buffers.Difference(item.are_pixels ? static_cast<const void*>(pixels.data()) : &record[at]));
        }
    };
    byte_counts counts = {};
    for_rows([&](std::span<const uint8_t> differences) { count_bytes(differences, counts); });
    const huffman_code code(counts);
    BigWriter out;
    // The length of the front part goes before it, which is how unpack_item knows where the
    // measures begin.
    out.Int(kPacked).Bytes(digest).Int(static_cast<uint32_t>(item.start)).Bytes(std::span(record).first(item.start));
    out.Short(item.rows).Short(item.columns).Short(item.are_pixels).Short(static_cast<int>(code.dictionary.size()));
    for (const dictent& entry : code.dictionary)
        out.Short(entry.next[0]).Short(entry.next[1]);
    std::vector<uint8_t> row;
    for_rows([&](std::span<const uint8_t> differences) {
        encode_row(code, differences, buffers.Stride(), row);
        out.Bytes(row);
    });
    return out.Size() < record.size() ? out.Release() : record;
}

// The mark of 4 bytes and the digest of 16 must have something behind them, so 21 bytes are the
// least.
bool is_packed_item(std::span<const uint8_t> payload) {
    return payload.size() > sizeof kPacked + kItemDigestSize && GetBig<uint32_t>(payload.data()) == kPacked;
}

// Exactly 16 bytes without the mark are taken for a digest alone; a packed payload has its digest
// at bytes 4 to 19.
ItemDigest digest_of_form(std::span<const uint8_t> payload) {
    const bool is_packed = is_packed_item(payload);
    if (!is_packed && payload.size() != kItemDigestSize) return digest_of(payload);
    const auto digest = payload.subspan(is_packed ? sizeof kPacked : 0, kItemDigestSize);
    return {digest.begin(), digest.end()};
}

// Expects a payload that is_packed_item has accepted, as it cuts off the first 20 bytes without
// asking.
std::vector<uint8_t> unpack_item(std::span<const uint8_t> payload, int level) {
    const auto packed = payload.subspan(sizeof kPacked + kItemDigestSize);
    if (is_group(packed)) {
        // Limits the recursion, however deeply a damaged file nests its groups.
        if (level > kDeepestGroup) return {};
        std::vector<uint8_t> group = with_members(packed, [=](std::span<const uint8_t> member) {
            return is_packed_item(member) ? unpack_item(member, level + 1)
                                          : std::vector<uint8_t>(member.begin(), member.end());
        });
        return digest_of(group) == digest_of_form(payload) ? group : std::vector<uint8_t>();
    }
    BigReader in(packed);
    const auto front = in.Bytes(in.UInt());
    std::vector<uint8_t> record(front.begin(), front.end());
    // Braces evaluate from left to right, so the reads follow the order of writing: rows, columns,
    // kind of cell.
    const ItemRows item{record.size(), in.Short(), in.Short(), in.Short() != 0};
    // A damaged count cannot ask for more than kLargestDictionary entries.
    std::vector<dictent> dictionary(std::min<size_t>(in.UShort(), kLargestDictionary));
    for (dictent& entry : dictionary)
        entry = {in.UShort(), in.UShort()};
    const auto decoder = huffman_decoder::Make(std::move(dictionary));
    if (!in.Good() || !item.are_sound() || !decoder) return {};

    row_buffers buffers;
    buffers.Start(item.are_pixels, item.columns);
    std::vector<uint32_t> pixels(static_cast<size_t>(item.columns));
    for (int y = 0; y < item.rows; ++y) {
        constexpr size_t kHead = 4; // whose second half is the length
        // Looks at the length without moving the reader. It counts the head too: a length of 300
        // takes 300 bytes from the head on, and the next row begins right behind them.
        const auto rest = payload.last(in.Left());
        const size_t length = rest.size() < kHead ? 0 : GetBig<uint16_t>(&rest[2]);
        const auto row = in.Bytes(length);
        if (row.size() < kHead || !decode_row(&*decoder, row, buffers.Differences())) return {};
        // The record grows by a row only after that row was decoded, so a false height does not
        // claim memory in advance.
        const size_t at = record.size();
        record.resize(at + item.row_size());
        buffers.Restore(item.are_pixels ? static_cast<void*>(pixels.data()) : &record[at]);
        for (size_t x = 0; item.are_pixels && x < pixels.size(); ++x)
            PutBig<uint32_t>(&record[at + x * sizeof(uint32_t)], pixels[x]);
    }
    // Catches damage that still decodes into rows of the right size.
    return digest_of(record) == digest_of_form(payload) ? record : std::vector<uint8_t>();
}
