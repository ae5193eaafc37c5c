// Container files of images, patterns and nozzles. A file is a row of equal tiles; a tile holds either a block of
// pixels or typed records of any length. The container knows nothing of what they mean: see PortfolioItems.h.
#pragma once

#include "Platform/Basics/Types.h"

#include <optional>
#include <span>
#include <string>
#include <vector>

inline constexpr OSType kImagePortfolioType = 'PICD', kPatternLibraryType = 'PATL', kNozzleLibraryType = 'NOZL';
inline constexpr OSType kItemRecord = 'FLOT', kThumbnailRecord = 'PICT', kPathsRecord = 'KVKT';
inline constexpr int32_t kPortTileSize = 57856;
inline constexpr int kDataTileSide = 120;
inline constexpr size_t kDataTilePixels = kDataTileSide * kDataTileSide;

// Where a record lies.
struct attr_pointer {
    int32_t tile = -1, offset = 0;

    explicit operator bool() const { return tile >= 0; }
    friend bool operator==(const attr_pointer&, const attr_pointer&) = default;
};

struct portfolio_header {
    OSType kind = 0;
    int32_t free_tile = -1, free_tile_count = 0;
    int32_t attr_tile = -1; // the newest tile of records beside the first
    attr_pointer free_record;
    int32_t free_record_count = 0;
    int32_t item_count = 0;
    int32_t tile_count = 0;
};

// An open container file.
struct portfolio_port {
    portfolio_header header;
    std::string name; // in Mac Roman
    int16_t vRefNum = 0;
    int32_t dirID = 0;
    int16_t refNum = 0;
    bool read_only = false;
    bool changing = false; // a PortfolioChange is under way
    uint32_t version = 0;  // another for each port, and after each change
};

// An empty library of a kind, in place of any file of that name.
bool create_port_file(const unsigned char* name, int16_t vRefNum, int32_t dirID, OSType kind);
// Null when the file cannot be opened or is no container. What ships with the program is opened for reading only.
portfolio_port* open_port_file(const unsigned char* name, int16_t vRefNum, int32_t dirID, bool read_only = false);
void close_port_file(portfolio_port* port); // null is fine

// While it lives, all that is written goes to a copy beside the file; Commit puts the copy in the file's place. So a
// full disk or a kill leaves the library as it was. A change inside another is part of that one.
class PortfolioChange {
public:
    explicit PortfolioChange(portfolio_port& port);
    ~PortfolioChange();
    PortfolioChange(const PortfolioChange&) = delete;
    PortfolioChange& operator=(const PortfolioChange&) = delete;

    explicit operator bool() const { return port.changing; } // false: nothing can be written
    bool Commit();

private:
    portfolio_port& port;
    const portfolio_port before;
    std::string copy; // its path; empty inside another change
};

bool write_port_header(portfolio_port& port);

// --- Tiles of pixels

int32_t alloc_port_tile(portfolio_port& port, int32_t count); // the first of them, or -1
bool extend_portfolio(portfolio_port& port, int32_t count);   // so many tiles are free afterwards
bool free_tile(portfolio_port& port, int32_t tile);
bool read_data_tile(const portfolio_port& port, int32_t tile, std::span<uint32_t, kDataTilePixels> pixels);
bool write_data_tile(portfolio_port& port, int32_t tile, std::span<const uint32_t, kDataTilePixels> pixels);

// --- Records. Their bodies are in stored order.

// No place when it could not be written, or is larger than a tile can hold.
attr_pointer add_attr_record(portfolio_port& port, std::span<const uint8_t> body, OSType type);
// Nothing when there is no sound record of that type.
std::optional<std::vector<uint8_t>> read_attr(const portfolio_port& port, attr_pointer place, OSType type);
bool delete_attr_record(portfolio_port& port, attr_pointer place);
// The records of items, in the order of the file; in a damaged one as far as they can be found.
std::vector<attr_pointer> item_records(const portfolio_port& port);
