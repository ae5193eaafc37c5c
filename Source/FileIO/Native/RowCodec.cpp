/*
 * Reads and writes one section of a native file: a header, tables, chunks of rows and a chain of
 * resource records, at offsets counted from the section's start. The reader takes its code from
 * the stored dictionary or a default one; ri_chunk then seeks to a chunk and ri_scan reads its
 * rows in sequence from the shared stream, so another seek in between would lose the place. The
 * writer needs its rows counted by ro_compute before Begin or BeginLike fixes the code. Chunks and
 * resources follow, and ro_close goes back to fill in the header and chunk table.
 */
#include "Source/FileIO/Native/RowCodec.h"

#include "Platform/Basics/Endian.h"
#include "Platform/Basics/Resources.h"

#include <algorithm>
#include <istream>
#include <ostream>

namespace {

constexpr int kHeaderSize = RIFF_Header::kStoredSize;
constexpr int kLevelTable = 256;
constexpr int kTableEntry = 8;
// Length 4, type 4, id 2, data offset 2, data length 4 and name length 2 make 18 bytes.
constexpr int kRecordHead = 18;
constexpr uint32_t kVersionWithTable = 0x21000;
constexpr uint16_t kLargestSide = INT16_MAX;

// The code of older files, which store none.
std::vector<dictent> default_dictionary() {
    Handle resource = GetResource('FHUF', 0);
    if (!resource) return {};
    std::vector<dictent> dictionary(GetHandleSize(resource) / sizeof(dictent));
    std::memcpy(dictionary.data(), *resource, dictionary.size() * sizeof(dictent));
    return dictionary;
}

// Stored references are offsets. Older files may refer to nodes that stand for a single byte.
void convert_references(std::vector<dictent>& dictionary) {
    // A word without kLeaf is a byte offset into entries of four bytes. If its node has 0xFFFF
    // first, the word becomes a leaf with the node's second word; leaves and offsets beyond the
    // dictionary stay as they are.
    const auto stands_for = [&](uint16_t& word) {
        if (word & kLeaf || word / 4u >= dictionary.size()) return false;
        const dictent& node = dictionary[word / 4];
        if (node.next[0] != 0xFFFF) return false;
        word = node.next[1] | kLeaf;
        return true;
    };
    for (dictent& entry : dictionary)
        if (stands_for(entry.next[0])) stands_for(entry.next[1]);
    // Offsets become indices, 12 becoming 3. This has to follow the pass above, which still
    // divides by four itself.
    for (dictent& entry : dictionary)
        for (uint16_t& word : entry.next)
            if (!(word & kLeaf)) word /= 4;
}

} // namespace

std::unique_ptr<riff_reader> riff_reader::ri_open(std::istream& in, int64_t base) {
    std::unique_ptr<riff_reader> section(new riff_reader(in, base));
    // A failed read earlier on the same stream would otherwise make the seek fail.
    in.clear();
    in.seekg(0, std::ios::end);
    section->file_size = in.tellg();
    uint8_t stored[kHeaderSize];
    if (!section->ReadAt(0, stored, sizeof stored)) return nullptr;
    RIFF_Header& head = section->head;
    riffByteSwapHeader(stored, &head);
    // Empty and shape sections open without a level map or dictionary; their resources, body and
    // successor can still be reached.
    if ((head.rows == 0 && head.columns == 0) || head.flags & kRiffShape) return section;
    if (head.rows == 0 || head.columns == 0 || head.rows > kLargestSide || head.columns > kLargestSide) return nullptr;

    // Scales the file's levels so that 0 stays 0 and levels - 1 becomes kLevels - 1; bytes above
    // that are capped at 255. Requiring more than one level also keeps the divisor from being
    // zero.
    if (head.levels > 1 && head.levels != kLevels) {
        section->level_map.resize(256);
        for (int i = 0; i < 256; ++i)
            section->level_map[i] = static_cast<uint8_t>(std::min(255, i * (kLevels - 1) / (head.levels - 1)));
    }
    int64_t offset = kHeaderSize;
    // The level table is stepped over, not read: four bytes a level for indexed sections, one for
    // others. With 256 levels that is 1024 or 256 bytes before the dictionary.
    if (!(head.flags & kRiffNoLevelTable)) offset += head.levels * (head.kind == RiffKind::Indexed ? 4 : 1);
    if (!(head.flags & kRiffRaw) && !section->ReadDictionary(offset)) return nullptr;
    return section;
}

bool riff_reader::ReadAt(int64_t offset, void* to, size_t size) {
    // The offset is checked first, so that the remainder is not negative when it is cast to
    // unsigned, where it would pass as a huge size.
    if (offset < 0 || offset > BytesFrom(0) || size > static_cast<uint64_t>(BytesFrom(offset))) return false;
    in.clear();
    in.seekg(start + offset);
    in.read(static_cast<char*>(to), static_cast<std::streamsize>(size));
    bytes_read += static_cast<int64_t>(size);
    return in.good();
}

bool riff_reader::ReadDictionary(int64_t offset) {
    std::vector<dictent> words;
    // The count is taken as signed, so 0 and values from 0x8000 up select the default dictionary.
    if (const auto count = static_cast<int16_t>(head.dictionary_entries); count <= 0) {
        words = default_dictionary();
    } else {
        std::vector<uint8_t> stored(count * size_t{4});
        if (!ReadAt(offset, stored.data(), stored.size())) return false;
        BigReader reader(stored);
        words.resize(count);
        // Braces evaluate from left to right, which keeps the two words in stored order.
        for (dictent& entry : words)
            entry = {reader.UShort(), reader.UShort()};
        convert_references(words);
    }
    dictionary = huffman_decoder::Make(std::move(words));
    return dictionary.has_value();
}

// Gives a position in the stream, 0 if no section follows, or -1 if the stored offset leaves no
// room for a header.
int64_t riff_reader::next_section() const {
    if (head.next_section == 0) return 0;
    return head.next_section >= kHeaderSize && head.next_section + kHeaderSize <= BytesFrom(0)
               ? start + head.next_section
               : -1;
}

// The first three chunks have their offsets in the header and share its kind. Later ones come from
// the table, whose entries hold the kind in bytes 0-1 and the offset in bytes 4-7. An offset of
// zero means that there is no such chunk.
bool riff_reader::ri_chunk(int index, int rows, int chunk_columns) {
    uint32_t offset = 0;
    kind = head.kind;
    if (index < 3) {
        offset = head.chunks[index];
    } else {
        // The table ends where the first chunk begins.
        const int64_t place = head.chunk_table + int64_t{kTableEntry} * index;
        uint8_t entry[kTableEntry];
        if (head.version < kVersionWithTable || head.chunk_table == 0 || place + kTableEntry > head.chunks[0] ||
            !ReadAt(place, entry, sizeof entry))
            return false;
        kind = GetBig<uint16_t>(entry);
        offset = GetBig<uint32_t>(entry + 4);
    }
    if (offset == 0 || offset >= BytesFrom(0) || rows <= 0 || chunk_columns <= 0) return false;
    in.clear();
    in.seekg(start + offset);
    rows_left = rows;
    columns = static_cast<size_t>(chunk_columns);
    buffers.Start(RiffKind::is_pixels(kind), chunk_columns);
    return true;
}

ScanResult riff_reader::ri_scan(void* row) {
    if (rows_left == 0) return kScanNoRows;
    --rows_left;
    // The record buffer grows but does not shrink, so its size says nothing about the current row;
    // the length has to be passed along.
    const auto read = [&](size_t from, size_t to) {
        if (record.size() < to) record.resize(to);
        in.read(reinterpret_cast<char*>(record.data() + from), static_cast<std::streamsize>(to - from));
        bytes_read += static_cast<int64_t>(to - from);
        return in.good();
    };
    if (head.flags & kRiffRaw) {
        if (!read(0, buffers.Length())) return kScanReadError;
        DeliverRaw(row);
        return kScanRow;
    }
    constexpr size_t kHead = 4;
    if (!read(0, kHead)) return kScanReadError;
    // The length counts its own four-byte head: 20 means that 16 more bytes follow.
    const size_t length = GetBig<uint16_t>(record.data() + 2);
    if (length < kHead || length > buffers.Stride()) return kScanBadLength;
    if (!read(kHead, length)) return kScanReadError;
    if (!decode_row(&*dictionary, {record.data(), length}, buffers.Differences())) return kScanBadCode;
    Deliver(row);
    return kScanRow;
}

void riff_reader::DeliverRaw(void* row) {
    if (!row) return;
    if (RiffKind::is_pixels(kind)) {
        auto* pixels = static_cast<uint32_t*>(row);
        for (size_t i = 0; i < columns; ++i)
            pixels[i] = GetBig<uint32_t>(record.data() + 4 * i);
    } else {
        std::copy_n(record.data(), columns, static_cast<uint8_t*>(row));
    }
    // Grey rows arrive as one byte a column but leave as pixels, so the caller's row needs four
    // bytes a column.
    if (kind == RiffKind::Grey || !level_map.empty()) AdjustLevels(row);
}

void riff_reader::Deliver(void* row) {
    // Runs even for a null row: rows are stored as differences, and a skipped one still counts for
    // those after it.
    buffers.Restore(row);
    if (row && (kind == RiffKind::Grey || !level_map.empty())) AdjustLevels(row);
}

// Grey values count from white, and become pixels.
void riff_reader::AdjustLevels(void* row) {
    auto* bytes = static_cast<uint8_t*>(row);
    const bool grey = kind == RiffKind::Grey;
    const size_t count = RiffKind::is_pixels(kind) ? columns * 4 : columns;
    for (size_t i = 0; i < count; ++i) {
        // Inversion comes before the map because it works in the file's own levels: with 16
        // levels, 3 becomes 12, and only then is 12 scaled.
        if (grey) bytes[i] = static_cast<uint8_t>(head.levels - 1 - bytes[i]);
        if (!level_map.empty()) bytes[i] = level_map[bytes[i]];
    }
    if (!grey) return;
    auto* pixels = static_cast<uint32_t*>(row);
    for (size_t i = columns; i-- > 0;) { // from the end, where no byte is left to read
        const uint32_t value = bytes[i];
        // Opaque, with the value in all three colours: 0x80 becomes 0xFF808080.
        pixels[i] = 0xFF000000 | value * 0x010101;
    }
}

bool riff_reader::ri_GetResources(std::vector<stored_record>& records) {
    records.clear();
    for (int64_t offset = head.first_resource; offset != 0;) {
        uint8_t bytes[kRecordHead];
        // Only the length is read at first, since the zero that ends the chain may be the last
        // four bytes of the file.
        if (!ReadAt(offset, bytes, 4)) return false;
        BigReader reader(bytes, sizeof bytes);
        const uint32_t length = reader.UInt();
        if (length == 0) break;
        // Fills the same array again in full; the reader already stands behind the length and goes
        // on with the type.
        if (!ReadAt(offset, bytes, sizeof bytes)) return false;
        stored_record record{.type = reader.UInt(), .id = reader.Short()};
        const uint32_t data_offset = reader.UShort();
        const uint32_t data_length = reader.UInt();
        const uint32_t name_length = reader.UShort();
        // The data must lie behind the name and within the record. Testing data_offset against
        // length first keeps the subtraction from wrapping. An accepted length is thus at least
        // 18, so the loop moves forward.
        if (data_offset < kRecordHead + name_length || data_offset > length || data_length > length - data_offset ||
            length > BytesFrom(offset))
            return false;
        std::vector<uint8_t> name(name_length);
        record.data.resize(data_length);
        if (!ReadAt(offset + kRecordHead, name.data(), name.size()) ||
            !ReadAt(offset + data_offset, record.data.data(), data_length))
            return false;
        if (!name.empty()) record.name = BigReader(name).Pascal();
        records.push_back(std::move(record));
        offset += length;
    }
    return true;
}

std::vector<uint8_t> riff_reader::Body() {
    // A bad next offset gives -1 and is treated like none: the body then runs to the end. It is
    // empty if reading fails.
    const int64_t end = next_section() > 0 ? next_section() - start : BytesFrom(0);
    std::vector<uint8_t> body(static_cast<size_t>(end - kHeaderSize));
    if (!ReadAt(kHeaderSize, body.data(), body.size())) body.clear();
    return body;
}

double riff_reader::Progress() const {
    return static_cast<double>(in.tellg()) / static_cast<double>(std::max<int64_t>(file_size, 1));
}

riff_writer::riff_writer(std::ostream& out, const RIFF_Header& header, int chunk_count)
    : out(out), start(out.tellp()), head(header), table(chunk_count) {
    buffers.Start(true, head.columns);
}

void riff_writer::ro_compute(const uint32_t* row) { count_bytes(buffers.Difference(row), counts); }

void riff_writer::Begin() {
    const bool coded = head.rows != 0 && !(head.flags & kRiffRaw);
    constexpr int kPainted = 16; // what is painted later may need any byte
    // With more than 16 different bytes in use, each unused one is counted once and so gets a code
    // too. With 16 or fewer, the counts stay as they are.
    if (std::ranges::count(counts, 0u) < std::ssize(counts) - kPainted)
        for (uint32_t& count : counts)
            count = std::max(count, 1u);
    if (coded) code = huffman_code(counts);
    const auto entries = static_cast<uint32_t>(code.dictionary.size());
    const bool level_table = !(head.flags & kRiffNoLevelTable);
    head.dictionary_entries = static_cast<uint16_t>(entries);
    // With 300 entries and a level table, the chunk table starts 256 + 1200 bytes behind the
    // header. The first chunk follows directly, which is how the reader finds the table's end.
    head.chunk_table = kHeaderSize + (level_table ? kLevelTable : 0) + 4 * entries;
    head.chunks[0] = head.chunk_table + kTableEntry * static_cast<uint32_t>(table.size());

    BigWriter tables;
    if (level_table)
        for (int i = 0; i < kLevelTable; ++i)
            tables.Byte(static_cast<uint8_t>(i));
    // The reverse of convert_references: index 3 is stored as offset 12, and leaves are stored
    // unchanged.
    for (const dictent& entry : code.dictionary)
        for (const uint16_t word : entry.next)
            tables.Short(word & kLeaf ? word : word * 4);
    // Holds the place of the chunk table until ro_close knows the offsets.
    tables.Zeros(kTableEntry * table.size());
    front = tables.Release();
    WriteFront();
}

// Reuses the code of rows already written, or returns false with nothing written. The counts are
// emptied either way, so ro_compute must run again before Begin. The front taken over includes the
// blank chunk table, so both sections need the same number of chunks.
bool riff_writer::BeginLike(const coded_rows& known) {
    const byte_counts changed = std::exchange(counts, {});
    const huffman_code best(changed);
    uint64_t bits = 0, fewest = 0;
    for (size_t i = 0; i < changed.size(); ++i) {
        // A byte without a code could not be written at all.
        if (changed[i] != 0 && known.code.lengths[i] == 0) return false;
        bits += uint64_t{changed[i]} * known.code.lengths[i];
        fewest += uint64_t{changed[i]} * best.lengths[i];
    }
    // Accepts up to an eighth more than the best code needs: for 800 bits, at most 900.
    if (bits > fewest + fewest / 8) return false;
    code = known.code;
    front = known.front;
    head.dictionary_entries = known.head.dictionary_entries;
    head.chunk_table = known.head.chunk_table;
    WriteFront();
    return true;
}

void riff_writer::WriteFront() {
    Write(std::array<uint8_t, kHeaderSize>{}); // until the section is finished
    Write(front);
}

void riff_writer::ro_band(uint64_t rows) {
    EndBand();
    Flush();
    // The size starts as minus the band's offset, and EndBand adds the offset of its end: -1000 +
    // 1600 gives 600.
    bands.push_back({rows, -int64_t{Offset()}});
}

void riff_writer::EndBand() {
    if (!bands.empty()) bands.back().size += Offset();
}

// Closes the last band and moves the list out, so it belongs after the final row. The position
// handed over counts from the stream's start, not the section's.
coded_rows riff_writer::Coded(uint64_t layout) {
    EndBand();
    return {layout, head, code, front, start + head.chunks[0], std::move(bands)};
}

// The result is dropped; the call only lets the buffers take note of a row that is not written, so
// that the next difference comes out right.
void riff_writer::ro_pass(const void* row) { buffers.Difference(row); }

void riff_writer::Write(std::span<const uint8_t> bytes) {
    constexpr size_t kPiece = 1 << 18;
    waiting.insert(waiting.end(), bytes.begin(), bytes.end());
    if (waiting.size() >= kPiece) Flush();
}

void riff_writer::Flush() {
    out.write(reinterpret_cast<const char*>(waiting.data()), std::ssize(waiting));
    waiting.clear();
}

// Bytes still waiting count as written. Once an offset exceeds 32 bits, fits stays false, and
// ro_close reports it.
uint32_t riff_writer::Offset() {
    const int64_t offset = out.tellp() + std::ssize(waiting) - start;
    fits = fits && offset <= UINT32_MAX;
    return static_cast<uint32_t>(offset);
}

void riff_writer::PadToEven() {
    if (Offset() & 1) Write(std::array<uint8_t, 1>{});
}

void riff_writer::ro_chunk(uint16_t chunk_kind, int index) {
    PadToEven();
    kind = chunk_kind;
    const uint32_t offset = Offset();
    // The table lists the first three chunks as well, though the reader takes those from the
    // header.
    if (index < 3) head.chunks[index] = offset;
    if (static_cast<size_t>(index) < table.size()) table[index] = {kind, offset};
    buffers.Start(RiffKind::is_pixels(kind), head.columns);
}

void riff_writer::ro_scan(const void* row) {
    if (!(head.flags & kRiffRaw)) {
        encode_row(code, buffers.Difference(row), buffers.Stride(), record);
        // A record states its length in 16 bits.
        fits = fits && record.size() <= UINT16_MAX;
        return Write(record);
    }
    if (!RiffKind::is_pixels(kind)) return Write({static_cast<const uint8_t*>(row), buffers.Length()});
    record.resize(buffers.Length());
    for (size_t i = 0; i < head.columns; ++i)
        PutBig<uint32_t>(record.data() + 4 * i, static_cast<const uint32_t*>(row)[i]);
    Write(record);
}

// Records must follow one another without anything in between, because the reader steps from one
// to the next by length alone.
void riff_writer::ro_AddResource(const stored_record& added) {
    if (head.first_resource == 0) {
        PadToEven();
        head.first_resource = Offset();
    }
    const std::string_view name = std::string_view(added.name).substr(0, 255);
    // Count byte and text, rounded up to even: "ab" and "abc" both take 4 bytes, which puts the
    // data at 22. Cutting the name at 255 keeps the count within its byte.
    const size_t name_length = name.empty() ? 0 : (name.size() + 2) & ~size_t{1};
    const size_t data_offset = kRecordHead + name_length;
    const size_t padded = (added.data.size() + 1) & ~size_t{1};
    fits = fits && data_offset + padded <= UINT32_MAX;

    BigWriter bytes;
    // The record's length includes the padding, while the data length below does not, so the
    // reader gets back the exact size.
    bytes.Int(static_cast<uint32_t>(data_offset + padded)).Int(added.type).Short(added.id);
    bytes.Short(static_cast<int>(data_offset)).Int(static_cast<uint32_t>(added.data.size()));
    bytes.Short(static_cast<int>(name_length));
    if (!name.empty()) bytes.Pascal(name).Zeros(data_offset - bytes.Size());
    bytes.Bytes(added.data).Zeros(padded - added.data.size());
    Write(bytes.Data());
}

bool riff_writer::ro_close(bool has_next) {
    // A length of zero ends the chain of records.
    if (head.first_resource != 0) Write(std::array<uint8_t, 4>{});
    if (has_next) {
        PadToEven();
        head.next_section = Offset();
    }
    // Waiting bytes must go out before the position is taken or moved, or they would land in the
    // wrong place; the same holds for each flush below.
    Flush();
    const auto end = out.tellp();
    uint8_t stored[kHeaderSize];
    riffByteSwapHeader(head, stored);
    out.seekp(start);
    Write(stored);
    Flush();
    if (table.size() > 3) {
        BigWriter entries;
        for (const extended_chunk& chunk : table)
            entries.Short(chunk.kind).Short(0).Int(chunk.offset);
        out.seekp(start + head.chunk_table);
        Write(entries.Data());
        Flush();
    }
    // Leaves the stream behind this section, where a following writer takes its start. The result
    // tells only whether sizes and offsets fitted their fields; write errors remain in the
    // stream's state.
    out.seekp(end);
    return fits;
}
