// One section of a native document file: a header, chunks of pixel rows and a list of resource records. Rows are
// stored by their differences, each by the shortest of three codes (RowRecords.h).
#pragma once

#include "Frameworks/Travik/Travik.h"
#include "Source/FileIO/Native/RowRecords.h"

#include <iosfwd>
#include <span>
#include <string>
#include <vector>

// What the bytes of a row are.
namespace RiffKind {
enum : uint16_t { Grey = 0, Indexed = 1, Pixels = 7, Mask = 8, Depth = 9 };
}

// Flags of a section's header that its rows depend on.
inline constexpr uint16_t kRiffRaw = 0x0001;          // rows are stored as they are
inline constexpr uint16_t kRiffNoLevelTable = 0x0010; // in every section but the first
inline constexpr uint16_t kRiffShape = 0x4000;        // a shape follows in place of rows

struct stored_record {
    OSType type = 0;
    int16_t id = 0;
    std::string name;          // at most 255 bytes
    std::vector<uint8_t> data; // as the file has it
};

// --- Reading

enum ScanResult : int16_t {
    kScanRow = 0,
    kScanNoRows = 1,  // the chunk is at its end
    kScanBadCode = 2, // no known code, or one that does not fill the row
    kScanBadLength = 3,
    kScanReadError = -1
};

class riff_reader {
public:
    // Null when there is no section that can be read at this place of the file. wanted_levels: 256.
    static std::unique_ptr<riff_reader> ri_open(std::istream& in, int wanted_levels, int64_t base);

    const RIFF_Header& header() const { return head; }
    int64_t base() const { return start; }
    // Where the next section begins, or 0. Never backwards.
    int64_t next_section() const;
    bool raw() const { return head.flags & kRiffRaw; }
    int16_t rows() const { return static_cast<int16_t>(head.rows); }
    int16_t columns() const { return static_cast<int16_t>(head.columns); }

    // Goes to the first row of a chunk; false when there is none. Rows of chunks in older files may be narrower than
    // the section's.
    bool ri_chunk(int index, int rows = -1, int columns = -1);
    uint16_t chunk_kind() const { return kind; }
    // The next row: 32-bit pixels, or bytes for masks. Null skips it.
    ScanResult ri_scan(void* row);

    // All records, as stored; stops at the first that is damaged and then says so.
    std::vector<stored_record> ri_GetResources(bool* damaged = nullptr);

private:
    riff_reader(std::istream& in, int64_t base) : in(in), start(base) {}
    bool Begin(int wanted_levels);
    bool ReadDictionary();
    bool ReadAt(int64_t position, void* to, size_t size);
    void Deliver(void* row);

    std::istream& in;
    int64_t start;
    int64_t file_size = 0;
    int64_t end_of_chunks_known = 0;
    RIFF_Header head;
    uint16_t kind = 0;
    int chunk_rows = 0;
    int chunk_columns = 0;
    int row_number = 0;
    int wanted = 256;
    std::unique_ptr<huffman_decoder> dictionary;
    row_buffers buffers;
    std::vector<uint8_t> record;
    std::vector<uint8_t> level_map; // empty: as they are
};

// --- Writing. Whether the stream took everything is for the caller to ask at the end.

class riff_writer {
public:
    // chunk_count places in the table of chunks; 0 for sections without rows.
    riff_writer(std::ostream& out, const RIFF_Header& header, int chunk_count);

    RIFF_Header& header() { return head; }

    // In this order: for coded rows the bytes of all rows of the first chunk are counted, then Begin writes header,
    // code and table.
    void ro_compute(const uint32_t* row);
    void Begin(bool level_table);

    void ro_chunk(uint16_t kind, int index);
    void ro_scan(const void* row); // 32-bit pixels, or bytes for masks

    void ro_AddResource(const stored_record& record);
    // Finishes the section and leaves the stream behind it. False when the section is too long for its offsets.
    bool ro_close(bool has_next);

private:
    int64_t Offset();
    void PadToEven();

    std::ostream& out;
    int64_t start;
    RIFF_Header head;
    struct extended_chunk {
        uint16_t kind = 0;
        uint32_t offset = 0;
    };
    std::vector<extended_chunk> table;
    uint16_t kind = 0;
    bool fits = true; // all offsets in 32 bits
    bool has_records = false;
    row_buffers buffers;
    byte_counts counts = {};
    huffman_code code;
    std::vector<uint8_t> record;
    int row_number = 0;
};
