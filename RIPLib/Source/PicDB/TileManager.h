// All pixel memory of the process: a pool of 240 x 240 tiles within a budget, used least recently first, with one
// temporary file behind it for what does not fit.
#pragma once

#include "Platform/Basics/Types.h"
#include "RIPLib/Source/PicDB/KeptBlocks.h"

#include <memory>
#include <string>
#include <vector>

class IPictureDatabase;
class ITileControl;

inline constexpr int kTileSide = 240;
inline constexpr int kTileCells = kTileSide * kTileSide;
// The square of a tile in its database.
inline Rect TileRect(int tcol, int trow) {
    const int top = trow * kTileSide, left = tcol * kTileSide;
    return {static_cast<int16_t>(top), static_cast<int16_t>(left), static_cast<int16_t>(top + kTileSide),
            static_cast<int16_t>(left + kTileSide)};
}
inline constexpr int32_t kTileBytes = kTileCells * 4;
// Every memory figure of the manager counts a tile at this size.
inline constexpr int32_t kTileAccountedBytes = 230432;

// Flags of buffers and of the positions that own them.
enum TileFlag : uint32_t {
    kTileFree = 0x1,
    kTileLocked = 0x4, // a flag, not a count: the first unlock ends it
    kTileDirty = 0x8,
    kTileGrabbed = 0x40,
    kTileScratch = 0x80, // no position's: thrown away when reclaimed
    kTileConstant = 0x8000,
    kTileHasSlot = 0x10000, // the position owns a slot of the temporary file
    kTileUndone = 0x20000,  // on undo databases: the copy of this tile has been taken
    kTileAliased = 0x40000, // the contents live in the undo database's slot
    kTileDiskFull = 0x80000 // the contents were lost; a marker colour stands in their place
};

// One buffer of the pool.
class ITile {
public:
    ITile();
    ~ITile();
    ITile(const ITile&) = delete;
    ITile& operator=(const ITile&) = delete;

    // Makes the buffer free: no owner, never used.
    void init_tile();

    // The 57600 cells, row by row.
    uint32_t* GetData() const { return data_; }
    uint32_t* RGetData() const { return data_; }

    // While locked the buffer is not reclaimed.
    void Lock() { flags_ |= kTileLocked; }
    void RLock() { Lock(); }
    void Unlock() { flags_ &= ~kTileLocked; }
    void RUnlock() { Unlock(); }
    bool IsDiskFull() const { return GetFlag(kTileDiskFull); }

    bool GetFlag(uint32_t mask) const { return (flags_ & mask) != 0; }
    void SetFlag(uint32_t mask) { flags_ |= mask; }
    void ClearFlag(uint32_t mask) { flags_ &= ~mask; }
    void SetFlags(uint32_t value) { flags_ = value; }

    // A larger stamp means a more recent use; 0 means never used since the buffer was last free.
    uint64_t GetLRU() const { return lru_; }
    void UpdateLRUTime() { lru_ = LRU++; }

    IPictureDatabase* GetPdb() const { return pdb_; }
    void SetPdb(IPictureDatabase* pdb) { pdb_ = pdb; }
    ITileControl* GetControl() const { return control_; }
    void SetControl(ITileControl* control) { control_ = control; }
    // The tile's square in its database.
    Rect* GetRect() { return &rect_; }
    void SetRect(const Rect& rect) { rect_ = rect; }
    uint32_t GetConstValue() const { return const_value_; }
    void SetConstantValue(uint32_t value) { const_value_ = value; }

    static uint64_t LRU;

    KeptBlocks blocks; // of what it holds now

private:
    friend class TileList;

    uint64_t lru_ = 0;
    uint32_t flags_ = kTileFree;
    uint32_t const_value_ = 0;
    ITile* next_ = nullptr;
    ITile* previous_ = nullptr;
    ITileControl* control_ = nullptr;
    IPictureDatabase* pdb_ = nullptr;
    uint32_t* data_ = nullptr;
    Rect rect_;
};

inline bool TileNeedLoad(const ITile* tile) { return tile == nullptr; }
// Tells whether all cells are equal; value becomes the first.
bool tile_is_constant(const ITile* tile, uint32_t& value);
// Nothing moves tiles behind a caller's back, so these have nothing to do; Lock keeps a buffer from being reclaimed.
inline void LockTile(ITile*) {}
inline void UnlockTile(ITile*) {}

// A database's record of one tile position.
class ITileControl {
public:
    void Clear() { *this = ITileControl(); }

    bool GetFlag(uint32_t mask) const { return (flags_ & mask) != 0; }
    void SetFlag(uint32_t mask) { flags_ |= mask; }
    void ClearFlag(uint32_t mask) { flags_ &= ~mask; }
    uint32_t GetFlags() const { return flags_; }
    void SetFlags(uint32_t value) { flags_ = value; }

    // The resident buffer, or null.
    ITile* GetTile() const { return tile_; }
    ITile* RGetTile() const { return tile_; }
    void RSetTile(ITile* tile) { tile_ = tile; }
    uint32_t GetConstValue() const { return const_value_; }
    void SetConstantValue(uint32_t value) { const_value_ = value; }
    // The byte offset of the position's slot in the temporary file; 0 for none.
    uint64_t GetDiskAddr() const { return disk_addr_; }
    void SetDiskAddr(uint64_t address) { disk_addr_ = address; }

    bool IsConstant() const { return GetFlag(kTileConstant); }
    bool RIsConstant() const { return IsConstant(); }
    bool IsUndone() const { return GetFlag(kTileUndone); }
    bool RIsUndone() const { return IsUndone(); }
    void SetUndone() { SetFlag(kTileUndone); }
    void ClearUndone() { ClearFlag(kTileUndone); }
    bool IsAliased() const { return GetFlag(kTileAliased); }

    // From here on the position's contents are the buffer's.
    void DirtyTile(ITile* tile) {
        ClearFlag(kTileAliased | kTileConstant);
        tile->ClearFlag(kTileConstant);
        tile->SetFlag(kTileDirty);
        tile->blocks.Outdate();
    }

    // Hands the slot with the live position's contents to the undo position, and back; no pixels are copied.
    static bool alias_tile_for_undo(ITileControl* live, ITileControl* undo);
    static bool unalias_tile_for_undo(ITileControl* live, ITileControl* undo);

private:
    ITile* tile_ = nullptr;
    uint64_t disk_addr_ = 0;
    uint32_t flags_ = 0;
    uint32_t const_value_ = 0;
};

// The buffers in the order in which equal stamps are told apart.
class TileList {
public:
    ITile* front() const { return front_; }
    static ITile* next(const ITile* tile) { return tile->next_; }
    void push_front(ITile* tile);
    void push_back(ITile* tile);
    void remove(ITile* tile);

private:
    ITile* front_ = nullptr;
    ITile* back_ = nullptr;
};

enum gft_types {
    gft_load = 0,    // reuse the least recently used buffer, or make one while the budget allows
    gft_destroy = 1, // reuse only
    gft_spare = 2,   // only one that holds nothing, or a new one within the budget
    gft_constant = 3 // only a buffer that already holds the given value
};

class ITileManager {
public:
    static ITileManager* instance();

    // Start-up: sets the budget and makes the slot map.
    bool init_tiles();
    void SetupMaximumTiles();
    // The share of the machine's memory for tiles; frees what exceeds the new budget.
    void SetPhysicalMemoryUsage(int percent);
    // How many tiles a machine of that size keeps in memory.
    static uint32_t TileBudget(uint64_t physical_memory, uint32_t percent);

    int64_t GetTotalMemForApp() const;
    int64_t GetFreeMem() const;
    int32_t GetDesiredFreeMem() const { return 5000000; }
    int32_t get_n_tiles() const { return n_tiles_; }
    int32_t free_tiles() const;
    int32_t locked_tiles() const;

    ITile* AllocTile();
    void FreeTile(ITile* tile);
    // Finds a buffer for reuse or makes one; null when all are locked or cannot be written out.
    ITile* get_free_tile(gft_types kind, uint32_t value);
    // Scratch memory that nothing reclaims until it is given back.
    ITile* grab_tile();
    void ungrab_tile(ITile* tile);
    // Frees up to n buffers ahead of a run of loads.
    void virtual_reserve_pages(int n);
    // Destroys least recently used buffers; returns the bytes freed, in whole tiles.
    int64_t free_mem(int64_t bytes);
    // True when the budget has that much room, or could be given it.
    bool memory_prep(uint64_t bytes);
    void MoveToListFront(ITile* tile);
    void MoveToListBack(ITile* tile);

    // Writes the buffer out when dirty; with release it also becomes free.
    bool flush_tile(ITile* tile, bool release);
    // False when there is no room or the disk failed; the buffer then stays dirty.
    bool write_tile(ITile* tile, ITileControl* control);
    bool read_tile(ITile* tile, uint64_t disk_addr);
    // Writes the least recently used dirty buffer; false when there is none or it cannot be written.
    bool write_dirty_buffer();

    bool open_temp_file();
    bool close_temp_file();
    bool cleanupTiles() { return close_temp_file(); }
    bool expand_temp_file(int32_t last_slot);
    // Gives the position the lowest free slot; the file grows when it must.
    bool allocate_tile_in_temp_file(ITileControl* control);
    void free_tile_in_temp_file(ITileControl* control);
    // A length-prefixed name; an empty one changes nothing.
    void SetTempFileName(const unsigned char* name);
    // With a full disk tiles may exceed the budget as long as the machine keeps that much memory free. Only after that
    // are contents given up, and a marker colour put in their place.
    void SetFreeMemoryToKeep(uint64_t bytes) { memory_to_keep_ = bytes; }

    // The host shows its alert for these at idle time and clears them.
    bool GetDiskError() const { return disk_error_; }
    void SetDiskError(bool on) { disk_error_ = on; }
    bool GetTempFileOpen() const { return file_ >= 0; }
    bool GetTempFileOverflow() const { return overflow_; }
    void SetTempFileOverflow(bool on) { overflow_ = on; }

private:
    ITile* FindOldest(gft_types kind, uint32_t value, bool clean) const;
    ITile* AddTile();
    void RemoveTile(ITile* tile);
    ITile* AddTileBeyondBudget();
    bool Reclaim(ITile* tile);
    void GiveUpContents(ITile* tile);
    bool ReserveSlots(int32_t count);

    TileList tiles_;
    int32_t n_tiles_ = 0;
    int32_t max_tiles_ = 8;
    int32_t beyond_budget_ = 0; // buffers made because the disk was full
    uint64_t memory_to_keep_ = 512u << 20;
    uint32_t percent_ = 75;
    int file_ = -1;
    std::string file_name_;
    std::vector<uint8_t> slots_; // 1 in use; slot 0 is never handed out
    int32_t slot_count_ = 0;     // slots the file holds, slot 0 included
    int32_t lowest_free_slot_ = 1;
    bool disk_error_ = false;
    bool overflow_ = false;
};

// Finds the colours that stand for many pixels. bits: how many of each channel are told apart.
struct ColourQuantizer {
    bool (*init_quantize)(int16_t bits) = nullptr;
    void (*add_popularity)(const uint32_t* pixels, int32_t count, int16_t bits) = nullptr;
    // False, with the colours untouched, when memory is short.
    bool (*median_cut)(uint32_t* colours, int16_t count, int16_t bits) = nullptr;
    void (*term_quantize)() = nullptr;
};

// What the application tells the raster library at start-up.
struct HostInfoStorage {
    // Length-prefixed path of the folder for the temporary file; the system's own when it is empty or no use.
    static char tempFileLocation[256];
    // Asks the host to free something (it drops its oldest undo step); true when it did.
    static bool (*pfnAppFreeMemCallback)();
    // Reports an error to the user: alert number and a length-prefixed message.
    static void (*pfnAppStopAlertCallback)(int16_t alert, unsigned char* message);
    // Tables of the paint mixing; kept by pointer.
    static const int16_t* absorption_table;
    static const uint8_t* density_table;
    // The setting of how dark the edges of digital-wet paint are; kept by pointer.
    static const Fixed* wet_fringe;
    static ColourQuantizer quantizer;
};
