// Rows that stand coded in files which this program has written. Whoever saves the same rows again copies them, unless
// others have changed the files since.
#pragma once

#include "Frameworks/Travik/Travik.h"
#include "Source/FileIO/Native/RowRecords.h"

#include <array>
#include <deque>
#include <span>
#include <string>
#include <vector>

class IPictureDatabase;

// Tells long runs of bytes apart. Pixels that change in the same way don't cancel each other out.
class row_digest {
public:
    void Add(const void* data, size_t size);
    void Note(auto... numbers) { (Add(&numbers, sizeof numbers), ...); }
    // A part of a plane, and where it lies in the tiles. It may reach beyond them. Only some bits of the cells may
    // count.
    void AddCells(IPictureDatabase& plane, int top, int left, int rows, int columns, uint32_t bits = ~0u);
    uint64_t Value() const;

private:
    void AddBlocks(const uint8_t* from, size_t count);

    std::array<uint64_t, 4> lanes = {0x27D4EB2F165667C5, 0x61C8864E7A143579, 0x94D049BB133111EB, 0xBF58476D1CE4E5B9};
    std::array<uint8_t, 64> rest = {};
    uint64_t length = 0;
};

// Some rows of a plane, within one row of tiles.
struct coded_band {
    uint64_t rows = 0; // the digest of what they were made from
    int64_t size = 0;  // in the file
};

// All rows of a section.
struct coded_rows {
    uint64_t layout = 0; // the digest of which planes there are, and how large
    RIFF_Header head;    // says where the chunks begin
    huffman_code code;
    std::vector<uint8_t> front;    // between the header and the rows
    int64_t place = 0;             // of the first band in the file; the others follow
    std::vector<coded_band> bands; // plane by plane
};

// What the latest files hold.
class saved_rows {
public:
    saved_rows() = default;
    ~saved_rows() { Close(); }
    saved_rows(const saved_rows&) = delete;
    saved_rows& operator=(const saved_rows&) = delete;

    // A file that is whole, and the path that it will have.
    static void Remember(const std::string& file, const std::string& path, std::vector<coded_rows> sections);
    // It has that path now. Whatever changes it from here on, others do.
    static void NoteInPlace(const std::string& path);

    // The rows that have most bands in common with these. Null when no file has half of them; otherwise it is open.
    const coded_rows* Find(uint64_t layout, std::span<const uint64_t> bands);
    int File() const { return file; }
    // Whether nobody has changed the open file, up to this moment.
    bool IsAsSaved() const;

private:
    struct saved_file;
    static std::deque<saved_file> latest;

    void Close();

    const saved_file* opened = nullptr;
    int file = -1;
};
