// One section of a native document file: a header, chunks of pixel rows, and a list of records. Rows are stored as they
// are or coded (RowRecords.h).
#pragma once

#include "Frameworks/Travik/Travik.h"
#include "Source/FileIO/Native/CodedRows.h"
#include "Source/FileIO/Native/RowRecords.h"

#include <iosfwd>
#include <string>

// What the rows of a chunk are.
namespace RiffKind {
enum : uint16_t { Grey = 0, Indexed = 1, OldPixels = 5, Pixels = 7, Mask = 8, Depth = 9 };
inline bool is_pixels(uint16_t kind) { return kind == OldPixels || kind == Pixels || kind == Depth; }
} // namespace RiffKind

// Flags of a section's header that its layout depends on.
inline constexpr uint16_t kRiffRaw = 0x0001;          // rows are stored as they are
inline constexpr uint16_t kRiffNoLevelTable = 0x0010; // in every section but the first
inline constexpr uint16_t kRiffShape = 0x4000;        // a shape follows in place of rows

struct extended_chunk {
    uint16_t kind = 0;
    uint32_t offset = 0;
};

struct stored_record {
    OSType type = 0;
    int16_t id = 0;
    std::string name;
    std::vector<uint8_t> data; // in the file's byte order
};

enum ScanResult : int16_t {
    kScanRow = 0,
    kScanNoRows = 1,  // the chunk is at its end
    kScanBadCode = 2, // no known code, or one that does not fill the row
    kScanBadLength = 3,
    kScanReadError = -1
};

class riff_reader {
public:
    static constexpr int kLevels = 256; // of a channel

    // Null when no section can be read at that place of the file.
    static std::unique_ptr<riff_reader> ri_open(std::istream& in, int64_t base);

    const RIFF_Header& header() const { return head; }
    bool has_rows() const { return head.rows != 0 && !(head.flags & kRiffShape); }
    int64_t base() const { return start; }
    // Where the next section begins: 0 after the last one, -1 when that cannot be.
    int64_t next_section() const;

    // Goes to the first row of a chunk; false when there is none. The second form is for a chunk of another size.
    bool ri_chunk(int index) { return ri_chunk(index, head.rows, head.columns); }
    bool ri_chunk(int index, int rows, int columns);
    uint16_t chunk_kind() const { return kind; }
    size_t chunk_columns() const { return columns; }
    // The next row: 32-bit pixels, or bytes when the kind is Mask. Nothing for kinds of old files that are not known.
    ScanResult ri_scan(void* row);

    // All records; false when there may have been more.
    bool ri_GetResources(std::vector<stored_record>& records);
    // What stands between a section's header and the next one, when that is no rows.
    std::vector<uint8_t> Body();
    // How far into the file reading has come, from 0 to 1.
    double Progress() const;
    // What was read of the section, as a share of the file.
    double ShareRead() const { return static_cast<double>(bytes_read) / static_cast<double>(file_size); }

private:
    riff_reader(std::istream& in, int64_t base) : in(in), start(base) {}
    // Bytes of the section by their place in it; false when they are not there.
    bool ReadAt(int64_t offset, void* to, size_t size);
    int64_t BytesFrom(int64_t offset) const { return file_size - start - offset; }
    bool ReadDictionary(int64_t offset);
    void Deliver(void* row);
    void AdjustLevels(void* row);
    void DeliverRaw(void* row);

    std::istream& in;
    int64_t start;
    int64_t file_size = 0, bytes_read = 0;
    RIFF_Header head;
    uint16_t kind = 0;
    int rows_left = 0;
    size_t columns = 0;
    std::optional<huffman_decoder> dictionary;
    row_buffers buffers;
    std::vector<uint8_t> record;
    std::vector<uint8_t> level_map; // empty: levels are as they should be
};

// Whether the stream took everything is for the caller to ask at the end.
class riff_writer {
public:
    // The section begins where the stream is. The header says how many rows and columns there are, and whether they are
    // raw; chunk_count is the size of the table of chunks.
    riff_writer(std::ostream& out, const RIFF_Header& header, int chunk_count);

    // First all rows of the first chunk, from which the code is made, unless the section is raw or without rows.
    void ro_compute(const uint32_t* row);
    void Begin();

    // Instead, with the code of rows that are much the same; ro_compute takes only those that are not. False, and
    // nothing has begun, when these would grow too long.
    bool BeginLike(const coded_rows& known);

    void ro_chunk(uint16_t kind, int index);
    void ro_scan(const void* row); // 32-bit pixels, or bytes when the kind is Mask

    // Parts of a chunk that later files may copy, by the digests of their rows.
    void ro_band(uint64_t rows);
    coded_rows Coded(uint64_t layout); // behind the last one
    void ro_pass(const void* row);     // the last row that was copied, before others follow

    void Write(std::span<const uint8_t> bytes);

    void ro_AddResource(const stored_record& record);
    // Leaves the stream behind the section. False when it is too long for its own offsets.
    bool ro_close(bool has_next);

private:
    uint32_t Offset(); // of the next byte
    void PadToEven();
    void WriteFront();
    void Flush();
    void EndBand();

    std::ostream& out;
    int64_t start;
    RIFF_Header head;
    std::vector<extended_chunk> table;
    std::vector<uint8_t> front;
    std::vector<coded_band> bands;
    std::vector<uint8_t> waiting; // to be written; the system takes large pieces more quickly
    bool fits = true;             // all offsets, in 32 bits
    uint16_t kind = 0;
    byte_counts counts = {};
    huffman_code code;
    row_buffers buffers;
    std::vector<uint8_t> record;
};
