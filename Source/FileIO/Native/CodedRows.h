// Rows that stand coded in files which this program has written. Whoever saves the same rows again copies them, after
// making sure that they are still there: others may have changed the files since.
#pragma once

#include "Frameworks/Travik/Travik.h"

#include <array>
#include <fstream>
#include <string>
#include <vector>

class IPictureDatabase;

// Tells long runs of bytes apart. Pixels that change in the same way don't cancel each other out.
class row_digest {
public:
    void Add(const void* data, size_t size);
    void Note(auto... numbers) { (Add(&numbers, sizeof numbers), ...); }
    // A part of a plane, and where it lies in the tiles. It may reach beyond them.
    void AddCells(IPictureDatabase& plane, int top, int left, int rows, int columns);
    uint64_t Value() const;

private:
    void AddBlocks(const uint8_t* from, size_t count);

    std::array<uint64_t, 4> lanes = {0x27D4EB2F165667C5, 0x61C8864E7A143579, 0x94D049BB133111EB, 0xBF58476D1CE4E5B9};
    std::array<uint8_t, 64> rest = {};
    uint64_t length = 0;
};

struct extended_chunk {
    uint16_t kind = 0;
    uint32_t offset = 0;
};

// All rows of a section.
struct coded_rows {
    uint64_t rows = 0; // the digest of what they were made from
    RIFF_Header head;  // says where the chunks begin
    std::vector<extended_chunk> table;
    std::vector<uint8_t> front; // between the header and the rows
    int64_t place = 0;          // in the file
    int64_t size = 0;
    uint64_t bytes = 0; // the digest of what stands there
};

// What the latest files hold.
class saved_rows {
public:
    static void Remember(const std::string& file, std::vector<coded_rows> sections);

    // Null when no file has such rows. Otherwise the file is open.
    const coded_rows* Find(uint64_t rows);
    std::istream& File() { return file; }

private:
    std::string path; // of the open file
    std::ifstream file;
};
