/*
 * Keeps a pool of pixel buffers within a share of the machine's memory and moves contents to a
 * nameless temporary file when their buffers are wanted. Requests meet in get_free_tile, which
 * takes an unused buffer, makes one, or empties an old one through Reclaim, flush_tile and
 * write_tile. An ITileControl then holds what is needed to get the contents back: a constant value
 * or the address of a slot in the file. The state of the disk is shared by all these steps: while
 * it is full, clean buffers, memory beyond the budget and, last, the loss of paint take the place
 * of writing. The file is opened when a slot is first needed.
 */
#include "RIPLib/Source/PicDB/TileManager.h"

#include "Platform/Basics/MachineMemory.h"
#include "Platform/Basics/Process.h"
#include "RIPLib/Source/PicDB/PictureDatabase.h"
#include "RIPLib/Source/PicDB/SpareBuffers.h"
#include "RIPLib/Source/PicDB/TileMemory.h"
#include "RIPLib/Source/PicDB/UseOrder.h"

#include <algorithm>
#include <cerrno>
#include <cstdlib>
#include <cstring>
#include <new>
#include <thread>

#include <fcntl.h>
#include <unistd.h>

namespace {
// Lower bound of TileBudget, which holds even at 0 percent.
constexpr int32_t kLeastTiles = 8;
constexpr int32_t kSlotsPerGrowth = 101;
// Size of the array on the stack in virtual_reserve_pages, so a larger request is cut to this.
constexpr int kMostReserved = 136;

// GiveUpContents puts these in place of pixels or dyes that could not be kept.
constexpr uint32_t kLostPixels = 0x00FF003F;
constexpr uint32_t kLostDyes = 0x3FF000FF;

// How it went when somebody last asked the disk for room. While it is full it isn't asked for every buffer.
struct {
    // Set when no slot can be had or a write is refused. Only a write that succeeds clears it.
    bool is_full = false;
    int passed_over = 0;
    bool has_told = false;  // that memory runs out
    bool costs_undo = true; // whether the host may drop steps of undo for it
    bool IsWorthAsking() {
        // While the disk is full, 15 of 16 calls say no and the next says yes. Calls made while it
        // isn't full don't count.
        constexpr int kApart = 16;
        return !is_full || ++passed_over % kApart == 0;
    }
} disk;

// While the lists of buffers are being changed, nobody may free one of them.
int changes_running = 0;
// A counter and not a flag, since the scopes nest: get_free_tile holds one while AddTile opens
// another. An allocation that fails inside such a scope gets no memory from the tiles, which would
// change the list under the caller's hands.
struct ChangesLists {
    ChangesLists() { ++changes_running; }
    ~ChangesLists() { --changes_running; }
};

// In its scope write_tile gives up when there is no slot, where it would otherwise call the host.
// The earlier value is put back, so nested scopes don't end the protection early.
struct KeepsUndo {
    const bool before = std::exchange(disk.costs_undo, false);
    ~KeepsUndo() { disk.costs_undo = before; }
};

UseOrder& use_order() {
    static UseOrder* order = new UseOrder; // lives as long as the manager
    return *order;
}

// The share for tiles counts the whole machine. Where other programs have taken theirs, the file gets what the share
// would still allow: that is quicker than swapping, and nobody has to be ended for want of memory.
bool OthersNeedTheMemory() {
    // The first call asks the system; the next 64 reuse its answer, as this runs for each new
    // buffer. On a machine with 16 GiB the answer is yes below 1 GiB available.
    constexpr int kApart = 64; // tiles
    static int until_next = 0;
    static bool they_do = false;
    if (--until_next < 0) {
        until_next = kApart;
        they_do = AvailableMemory() < PhysicalMemory() / 16;
    }
    return they_do;
}

// pread may deliver less than was asked, so the loop goes on from where it stopped. An interrupted
// call is repeated; the end of the file before `size` bytes counts as failure.
bool ReadAll(int file, void* data, size_t size, uint64_t offset) {
    for (auto* at = static_cast<char*>(data); size > 0;) {
        const ssize_t done = pread(file, at, size, static_cast<off_t>(offset));
        if (done < 0 && errno == EINTR) continue;
        if (done <= 0) return false;
        at += done, size -= done, offset += done;
    }
    return true;
}

// On an error, errno is still that of the failed pwrite; write_tile reads it to tell a full disk
// from a broken one.
bool WriteAll(int file, const void* data, size_t size, uint64_t offset) {
    for (auto* at = static_cast<const char*>(data); size > 0;) {
        const ssize_t done = pwrite(file, at, size, static_cast<off_t>(offset));
        if (done < 0 && errno == EINTR) continue;
        if (done <= 0) return false;
        at += done, size -= done, offset += done;
    }
    return true;
}

// A new file that only this process can see; its space goes back when it is closed, however the process ends.
int OpenNamelessFile(const std::string& folder, const std::string& name) {
    // mkostemp replaces the X's in this very string, so that unlink then gets the real name.
    std::string path = folder + "/" + name + ".XXXXXX";
    const int file = mkostemp(path.data(), O_CLOEXEC);
    if (file >= 0) unlink(path.c_str());
    return file;
}

// The least recently used, written out first when they must be.
void give_back_buffers(uint64_t count) {
    // With 100 tiles and 50 asked for, at most 36 go; with 64 or fewer, none.
    constexpr int32_t kInUse = 64; // somebody may hold the latest
    ITileManager* manager = ITileManager::instance();
    const int64_t most = manager->get_n_tiles() - kInUse;
    // With a full disk the clean ones are all that there is to read into.
    if (changes_running > 0 || disk.is_full || most <= 0) return;
    manager->free_mem(std::min<int64_t>(most, static_cast<int64_t>(count)) * kTileAccountedBytes);
    release_spare_cells();
}
} // namespace

bool memory_runs_out = false;

void give_back_spare_buffers() {
    constexpr int32_t kForNextPicture = 200;
    const int32_t spare = ITileManager::instance()->free_tiles() - kForNextPicture;
    if (spare > 0) give_back_buffers(static_cast<uint64_t>(spare));
}

// The first byte is the length and the folder's path follows. open_temp_file tries it before the
// other folders.
char HostInfoStorage::tempFileLocation[256] = {};
// Asked by write_tile when the file has no slot left. True means that something was let go and a
// slot is worth another try; false ends the attempt.
bool (*HostInfoStorage::pfnAppFreeMemCallback)() = nullptr;
void (*HostInfoStorage::pfnAppStopAlertCallback)(int16_t, unsigned char*) = nullptr;
const int16_t* HostInfoStorage::absorption_table = nullptr;
const uint8_t* HostInfoStorage::density_table = nullptr;
const Fixed* HostInfoStorage::wet_fringe = nullptr;
ColourQuantizer HostInfoStorage::quantizer;

uint64_t ITile::LRU = 1;

ITile::ITile() : data_(new_tile_cells()) {}
ITile::~ITile() { dispose_tile_cells(data_); }

// Drops the contents without writing them and leaves the control alone: whoever calls this for a
// tile with a control must first have saved what counts and cleared the control's pointer. The
// scratch flag has to be tested before flags_ is overwritten.
void ITile::init_tile() {
    forget_blocks(this);
    if (GetFlag(kTileScratch)) lose_blocks(this);
    control_ = nullptr;
    flags_ = kTileFree;
    lru_ = 0;
    pdb_ = nullptr;
    rect_ = {};
    use_order().Freed(this);
}

// `value` receives the first cell even when the answer is false, so it means something only after
// true.
bool tile_is_constant(const ITile* tile, uint32_t& value) {
    const uint32_t* cells = tile->GetData();
    value = cells[0];
    // A cheap test first, which most painted tiles fail. With 240 cells a side these are the
    // second cell, the other three corners and the start of the middle row.
    for (int sample : {1, 239, 57360, 57599, 28800})
        if (cells[sample] != value) return false;
    for (int row = 0; row < kTileSide; ++row, cells += kTileSide) {
        // Differences are gathered over a whole row and tested once, which keeps branches out of
        // the inner loop.
        uint32_t difference = 0;
        for (int i = 0; i < kTileSide; ++i)
            difference |= cells[i] ^ value;
        if (difference) return false;
    }
    return true;
}

// The tile must not be in the list already. In an empty list it becomes the back as well.
void TileList::push_front(ITile* tile) {
    tile->previous_ = nullptr;
    tile->next_ = front_;
    (front_ ? front_->previous_ : back_) = tile;
    front_ = tile;
    use_order().Placed(tile, true);
}

void TileList::push_back(ITile* tile) {
    tile->next_ = nullptr;
    tile->previous_ = back_;
    (back_ ? back_->next_ : front_) = tile;
    back_ = tile;
    use_order().Placed(tile, false);
    use_order().MayBeConstant(tile); // buffers go to the back when they are handed out
    use_order().MayBeClean(tile);
}

// Doesn't tell the use order: the tile is either placed again at once, which does, or RemoveTile
// reports it.
void TileList::remove(ITile* tile) {
    (tile->previous_ ? tile->previous_->next_ : front_) = tile->next_;
    (tile->next_ ? tile->next_->previous_ : back_) = tile->previous_;
    tile->next_ = tile->previous_ = nullptr;
}

ITileManager* ITileManager::instance() {
    // Never destroyed: databases may outlive every other static object.
    static ITileManager* manager = new ITileManager;
    return manager;
}

bool ITileManager::init_tiles() {
    SetupMaximumTiles();
    // When the machine refuses memory, the tiles give back some of theirs.
    static const std::thread::id own_thread = std::this_thread::get_id();
    // operator new calls this again and again until it gets its memory, so each call must free
    // something or throw. Other threads may not touch the list and get the exception, and so does
    // an allocation made while the list is being changed.
    std::set_new_handler([] {
        constexpr int64_t kSome = 16 * kTileAccountedBytes;
        const bool may_free = std::this_thread::get_id() == own_thread && changes_running == 0;
        if (!may_free || instance()->free_mem(kSome) <= 0) throw std::bad_alloc();
    });
    // The added 1 makes up for the rounding down, so even a small request asks for one buffer.
    SetMemoryGiver([](uint64_t bytes) { give_back_buffers(bytes / kTileAccountedBytes + 1); });
    return true;
}

// Leaves 192 MiB to others, but counts on 16 MiB at least: 1 GiB at 50 percent gives half of the
// tiles that fit into 832 MiB. The result lies between kLeastTiles and INT32_MAX, so it fits the
// signed counters.
uint32_t ITileManager::TileBudget(uint64_t physical_memory, uint32_t percent) {
    constexpr uint64_t kForOthers = 0xC000000, kLeast = 0x1000000;
    const uint64_t available = physical_memory < kForOthers + kLeast ? kLeast : physical_memory - kForOthers;
    const uint64_t tiles = available / kTileAccountedBytes * percent / 100;
    return static_cast<uint32_t>(std::clamp<uint64_t>(tiles, kLeastTiles, INT32_MAX));
}

void ITileManager::SetupMaximumTiles() { max_tiles_ = static_cast<int32_t>(TileBudget(PhysicalMemory(), percent_)); }

void ITileManager::SetPhysicalMemoryUsage(int percent) {
    percent_ = static_cast<uint32_t>(std::clamp(percent, 0, 100));
    SetupMaximumTiles();
    // A smaller share takes effect at once, as far as buffers can be emptied; n_tiles_ may stay
    // above the new limit.
    if (n_tiles_ > max_tiles_) free_mem(static_cast<int64_t>(n_tiles_ - max_tiles_) * kTileAccountedBytes);
}

int64_t ITileManager::GetTotalMemForApp() const { return static_cast<int64_t>(max_tiles_) * kTileAccountedBytes; }

int64_t ITileManager::GetFreeMem() const {
    // Tiles made beyond the budget would turn this negative, hence the floor of 0.
    return static_cast<int64_t>(std::max(0, max_tiles_ - n_tiles_)) * kTileAccountedBytes;
}

// grab_tile adds its flags without clearing kTileFree, so locked and grabbed tiles have to be left
// out here.
int32_t ITileManager::free_tiles() const {
    int32_t count = 0;
    for (const ITile* tile = tiles_.front(); tile; tile = TileList::next(tile))
        count += tile->GetFlag(kTileFree) && !tile->GetFlag(kTileLocked | kTileGrabbed);
    return count;
}

int32_t ITileManager::locked_tiles() const {
    int32_t count = 0;
    for (const ITile* tile = tiles_.front(); tile; tile = TileList::next(tile))
        count += tile->GetFlag(kTileLocked | kTileGrabbed);
    return count;
}

// Both the object and its cells can fail to get memory; a tile without cells is deleted again.
ITile* ITileManager::AllocTile() {
    auto* tile = new (std::nothrow) ITile;
    if (tile && tile->GetData()) return tile;
    delete tile;
    return nullptr;
}

void ITileManager::FreeTile(ITile* tile) { delete tile; }

// Doesn't look at the budget; that is up to the caller. The scope opens before the allocation,
// which may itself ask the tiles for memory.
ITile* ITileManager::AddTile() {
    const ChangesLists running;
    ITile* tile = AllocTile();
    if (!tile) return nullptr;
    tiles_.push_back(tile);
    ++n_tiles_;
    return tile;
}

// The contents are gone with the tile, so it must have been reclaimed before, as get_free_tile
// does for free_mem.
void ITileManager::RemoveTile(ITile* tile) {
    const ChangesLists running;
    tiles_.remove(tile);
    use_order().Removed(tile);
    --n_tiles_;
    FreeTile(tile);
}

// The count lets get_free_tile return to the budget later, one tile for each load.
ITile* ITileManager::AddTileBeyondBudget() {
    ITile* tile = AddTile();
    beyond_budget_ += tile != nullptr;
    return tile;
}

// The least recently used buffer that is not locked; of the free ones that nearest the front.
ITile* ITileManager::FindOldest(gft_types kind, uint32_t value, bool clean) const {
    if (kind == gft_constant) return use_order().OldestHolding(value, clean);
    return clean ? use_order().OldestClean() : use_order().Oldest();
}

// Makes a buffer free, writing it out first when it must be.
bool ITileManager::Reclaim(ITile* tile) {
    // Scratch contents are dropped without a write. For the others a failed write means false, and
    // the tile keeps its contents.
    if (tile->GetFlag(kTileFree)) return true;
    if (!tile->GetFlag(kTileScratch)) return flush_tile(tile, true);
    tile->init_tile();
    return true;
}

// `kind` decides how far this goes. gft_spare takes only an unused or a new buffer, gft_constant
// looks for one that holds `value`, gft_destroy never makes one, and only gft_load may go beyond
// the budget or give up paint. Null when nothing can be had by these means.
ITile* ITileManager::get_free_tile(gft_types kind, uint32_t value) {
    const ChangesLists running;
    if (beyond_budget_ > 0 && kind == gft_load) {
        // A write that succeeds is the sign that the disk has room again, since it clears is_full.
        if (disk.is_full && disk.IsWorthAsking()) write_dirty_buffer();
        if (!disk.is_full) { // there is room again: go back to the budget step by step
            --beyond_budget_;
            // One byte is rounded up to one tile. The nested request is of kind gft_destroy and so
            // doesn't enter this block again.
            if (n_tiles_ > max_tiles_) free_mem(1);
        }
    }
    ITile* best = kind == gft_constant ? nullptr : use_order().FirstUnused();
    // Below this number of tiles the needs of other programs don't count.
    constexpr int32_t kInAnyCase = 1000;
    if (!best && (kind == gft_load || kind == gft_spare) && n_tiles_ < max_tiles_ &&
        (n_tiles_ < kInAnyCase || !OthersNeedTheMemory()))
        if (ITile* made = AddTile()) return made;
    if (!best && kind != gft_spare) best = FindOldest(kind, value, false);
    if (!best) return nullptr;

    // A clean buffer needs no disk and is always tried; a dirty one, while the disk is full, only
    // when it is worth asking.
    const auto reclaimed_for_free = [&] {
        const KeepsUndo keeps_undo;
        return (!best->GetFlag(kTileDirty) || disk.IsWorthAsking()) && Reclaim(best);
    };
    if (!reclaimed_for_free()) {
        // Nothing painted is lost while the machine has memory or a clean buffer can be taken, and no step of undo.
        // What is kept free for comfort goes before paint does; the rest of it lets the program live.
        constexpr uint64_t kComfort = 8;
        // The first test keeps the unsigned subtraction from wrapping around.
        const auto made_from = [this](uint64_t available, uint64_t to_keep) {
            return available >= kTileBytes && available - kTileBytes >= to_keep ? AddTileBeyondBudget() : nullptr;
        };
        if (kind == gft_load) {
            const uint64_t available = AvailableMemory();
            // Told early, at twice the reserve: with 512 MiB to keep, below 1 GiB. has_told holds
            // further warnings back until a write has succeeded.
            const bool runs_out = disk.is_full && available / 2 < memory_to_keep_;
            if (runs_out && !std::exchange(disk.has_told, true)) memory_runs_out = true;
            if (ITile* made = made_from(available, memory_to_keep_)) return made;
        }
        if (ITile* clean = FindOldest(kind, value, true)) {
            Reclaim(clean);
            best = clean;
        } else if (kind != gft_load) {
            return nullptr;
        } else if (ITile* made = made_from(AvailableMemoryWithSwap(), memory_to_keep_ / kComfort)) {
            // Swap counts now, and only an eighth of the reserve must remain.
            return made;
        } else if (!Reclaim(best)) {
            // This last Reclaim ran without KeepsUndo, so the host could drop undo steps for it.
            // After a disk error the request fails instead of giving up contents.
            if (disk_error_) return nullptr;
            GiveUpContents(best);
        }
    }
    // The back is the place of the latest used, so the next search for the oldest doesn't meet
    // this buffer first.
    MoveToListBack(best);
    return best;
}

// The last resort of a full disk.
void ITileManager::GiveUpContents(ITile* tile) {
    // The control becomes constant with a marker, and its slot is freed because an older copy
    // there no longer counts. The control must be fetched before init_tile clears the tile's
    // pointer to it.
    overflow_ = true;
    const IPictureDatabase* database = tile->GetPdb();
    const uint32_t marker = database->GetType() == kPixelData ? kLostPixels
                            : database->GetType() == kDyeData ? kLostDyes
                                                              : database->GetConstValue();
    ITileControl* control = tile->GetControl();
    free_tile_in_temp_file(control);
    control->SetConstantValue(marker);
    control->SetFlag(kTileConstant | kTileDiskFull);
    control->RSetTile(nullptr);
    tile->init_tile();
}

ITile* ITileManager::grab_tile() {
    ITile* tile = get_free_tile(gft_load, 0);
    if (tile) tile->SetFlag(kTileLocked | kTileGrabbed);
    return tile;
}

// init_tile overwrites the flags, which also ends the lock. At the front the buffer is the first
// of the unused ones to be taken again.
void ITileManager::ungrab_tile(ITile* tile) {
    if (!tile) return;
    tile->init_tile();
    MoveToListFront(tile);
}

// Empties buffers ahead of need, so that later requests find them ready. With 50 tiles and n = 45
// only 5 would stay outside, so n becomes 42.
void ITileManager::virtual_reserve_pages(int n) {
    // At least 8 buffers stay outside the reservation.
    if (n_tiles_ >= n && n_tiles_ - n <= 7) n = n_tiles_ - 8;
    n = std::min(n, kMostReserved);
    if (n <= 1) return;
    ITile* reserved[kMostReserved];
    int count = 0;
    while (count < n) {
        ITile* tile = get_free_tile(gft_load, 0);
        if (!tile) break;
        // Without the lock the next round could be handed the same buffer again.
        tile->Lock();
        reserved[count++] = tile;
    }
    for (int i = 0; i < count; ++i)
        reserved[i]->Unlock();
}

// Rounds up to whole tiles and returns what was really freed, which may be less. At least one tile
// stays, and a negative request comes back unchanged.
int64_t ITileManager::free_mem(int64_t bytes) {
    if (bytes < 0) return bytes;
    const int64_t wanted = (bytes + kTileAccountedBytes - 1) / kTileAccountedBytes;
    int64_t freed = 0;
    while (freed < wanted && n_tiles_ > 1) {
        // This kind costs neither paint nor undo: when only dirty buffers are left and the disk
        // refuses them, the loop ends.
        ITile* tile = get_free_tile(gft_destroy, 0);
        if (!tile) break;
        RemoveTile(tile);
        ++freed;
    }
    return freed * kTileAccountedBytes;
}

bool ITileManager::memory_prep(uint64_t bytes) {
    constexpr uint64_t kLarge = 8 << 20;
    if (bytes >= kLarge && !HasRoomFor(bytes)) return false;
    const auto free = static_cast<uint64_t>(GetFreeMem());
    if (n_tiles_ == 0 || free >= bytes) return true;
    // Can't wrap, since `free` is below `bytes` here. With 10 MB free and 30 MB wanted, tiles
    // worth 20 MB have to go.
    const uint64_t needed = bytes - free;
    // Beyond the budget, as long as that much stays free: without small sums nothing would be drawn or saved.
    if (disk.is_full && AvailableMemory() / 2 >= needed) return true;
    // Keeps the signed cast and the rounding up in free_mem from overflowing.
    if (needed > INT64_MAX / 2) return false;
    return needed <= static_cast<uint64_t>(free_mem(static_cast<int64_t>(needed)));
}

void ITileManager::MoveToListFront(ITile* tile) {
    const ChangesLists running;
    tiles_.remove(tile);
    tiles_.push_front(tile);
}

void ITileManager::MoveToListBack(ITile* tile) {
    const ChangesLists running;
    tiles_.remove(tile);
    tiles_.push_back(tile);
}

// Without `release` the tile stays in memory, now clean. False for a tile without a control, or
// when the write failed and the contents are still only here.
bool ITileManager::flush_tile(ITile* tile, bool release) {
    if (!tile || !tile->GetControl()) return false;
    if (tile->GetFlag(kTileDirty) && !write_tile(tile, tile->GetControl())) return false;
    // Asked anew, because write_tile may call the host, which may let go of this very tile.
    if (release && tile->GetControl()) {
        tile->GetControl()->RSetTile(nullptr);
        tile->init_tile();
    }
    return true;
}

// A tile of one value needs no disk: the control keeps the value and any slot goes back. Otherwise
// the old slot is overwritten or a new one taken. On false the tile is still dirty where the write
// was refused.
bool ITileManager::write_tile(ITile* tile, ITileControl* control) {
    if (uint32_t value; tile_is_constant(tile, value)) {
        control->SetConstantValue(value);
        control->SetFlag(kTileConstant);
        tile->SetConstantValue(value);
        tile->ClearFlag(kTileDirty);
        tile->SetFlag(kTileConstant);
        use_order().MayBeConstant(tile);
        use_order().MayBeClean(tile);
        free_tile_in_temp_file(control);
        return true;
    }
    // Each round lets the host free something and then looks for a slot again, until there is one
    // or the host has nothing more to give.
    while (!control->GetFlag(kTileHasSlot) && !allocate_tile_in_temp_file(control)) {
        disk.is_full = true;
        if (!disk.costs_undo || !HostInfoStorage::pfnAppFreeMemCallback || !HostInfoStorage::pfnAppFreeMemCallback())
            return false;
        // What the host let go may have been this tile's own database.
        if (tile->GetControl() != control) return true;
    }
    control->ClearFlag(kTileDiskFull);
    if (WriteAll(file_, tile->GetData(), kTileBytes, control->GetDiskAddr())) {
        tile->ClearFlag(kTileDirty);
        use_order().MayBeClean(tile);
        // Clearing has_told as well allows a new warning the next time the disk fills up.
        disk.is_full = disk.has_told = false;
        return !disk_error_;
    }
    // Whatever the disk refuses stays in memory. One that fails says so once: nobody could work between the messages.
    const bool is_news = !std::exchange(disk.is_full, true);
    // No space and an exhausted quota are expected and only lead to keeping things in memory.
    // Another error counts only if the disk wasn't already known as full.
    disk_error_ |= is_news && errno != ENOSPC && errno != EDQUOT;
    return false;
}

bool ITileManager::read_tile(ITile* tile, uint64_t disk_addr) {
    // Address 0 means no slot, as slot 0 is never handed out.
    if (!tile || disk_addr == 0) return false;
    if (ReadAll(file_, tile->GetData(), kTileBytes, disk_addr)) return true;
    disk_error_ = true;
    return false;
}

// Writes without releasing: the buffer keeps its contents and can later be taken without a write.
bool ITileManager::write_dirty_buffer() {
    if (!GetTempFileOpen()) return false;
    const ChangesLists running;
    const KeepsUndo keeps_undo;
    ITile* oldest = use_order().OldestDirty();
    if (!oldest || !write_tile(oldest, oldest->GetControl())) return false;
    MoveToListBack(oldest);
    return true;
}

// Expects a length byte before the text and uses at most 63 characters, up to the first zero byte.
// Slashes would name folders, so "a/b" becomes "a-b". A file that is already open keeps its name.
void ITileManager::SetTempFileName(const unsigned char* name) {
    if (!name || name[0] == 0) return;
    file_name_.assign(reinterpret_cast<const char*>(name) + 1, std::min<size_t>(name[0], 63));
    file_name_.resize(std::strlen(file_name_.c_str()));
    std::replace(file_name_.begin(), file_name_.end(), '/', '-');
}

bool ITileManager::open_temp_file() {
    if (GetTempFileOpen()) return true;
    const char* location = HostInfoStorage::tempFileLocation;
    // char may be signed; without the cast a length of 200 would turn negative and then into a
    // huge size.
    const std::string wished(location + 1, std::min<size_t>(static_cast<uint8_t>(location[0]), 254));
    if (file_name_.empty()) file_name_ = "Temp";

    const char* own = std::getenv("TMPDIR");
    for (const std::string& folder :
         {wished, std::string(own ? own : ""), std::string("/var/tmp"), std::string("/tmp")}) {
        if (folder.empty()) continue;
        file_ = OpenNamelessFile(folder, file_name_);
        if (file_ < 0) continue;
        // Slot 0 is marked as taken from the start, which leaves address 0 free to mean none.
        slots_.assign(1, 1);
        slot_count_ = lowest_free_slot_ = 1;
        return true;
    }
    if (HostInfoStorage::pfnAppStopAlertCallback) {
        const std::string text = wished + ":" + file_name_;
        unsigned char message[256] = {};
        // The host gets folder and name in one string, with its length in the first byte and cut
        // at 255.
        message[0] = static_cast<unsigned char>(std::min<size_t>(text.size(), 255));
        std::memcpy(message + 1, text.data(), message[0]);
        HostInfoStorage::pfnAppStopAlertCallback(603, message);
    }
    return false;
}

// Controls that hold a slot aren't told, so their contents must no longer be needed.
bool ITileManager::close_temp_file() {
    if (!GetTempFileOpen()) return true;
    const bool closed = close(file_) == 0;
    file_ = -1;
    slot_count_ = 0;
    slots_.clear();
    return closed;
}

// Makes the file hold that many slots, or as many of them as the disk has room for.
bool ITileManager::ReserveSlots(int32_t count) {
    // Halves the step whenever the disk refuses. From 101 to 202 slots: if 101 fail and 50
    // succeed, there are 151 and the next try is for 50 again. It ends when even one slot is
    // refused.
    for (int32_t step = count - slot_count_; step > 0 && slot_count_ < count;) {
        const off_t from = static_cast<off_t>(slot_count_) * kTileBytes;
        const off_t size = static_cast<off_t>(step) * kTileBytes;
        // Claims real space now, so that a full disk shows here and not in the middle of writing a
        // tile.
        bool reserved = fallocate(file_, 0, from, size) == 0;
        // Some file systems cannot reserve; there the writes tell.
        if (!reserved && errno == EOPNOTSUPP) reserved = ftruncate(file_, from + size) == 0;
        if (reserved) {
            slot_count_ += step;
            step = std::min(step, count - slot_count_);
        } else {
            step /= 2;
        }
    }
    // New entries are 0, which means free.
    slots_.resize(static_cast<size_t>(slot_count_));
    return slot_count_ >= count;
}

bool ITileManager::expand_temp_file(int32_t last_slot) {
    if (last_slot < slot_count_) return true;
    // `last_slot` is an index, so the count is one more.
    return open_temp_file() && ReserveSlots(last_slot + 1);
}

bool ITileManager::allocate_tile_in_temp_file(ITileControl* control) {
    while (true) {
        // Every slot below lowest_free_slot_ is taken, so the search never has to start further
        // down.
        while (lowest_free_slot_ < slot_count_ && slots_[lowest_free_slot_])
            ++lowest_free_slot_;
        if (lowest_free_slot_ < slot_count_) {
            slots_[lowest_free_slot_] = 1;
            control->SetDiskAddr(static_cast<uint64_t>(lowest_free_slot_) * kTileBytes);
            control->SetFlag(kTileHasSlot);
            return true;
        }
        // Opening the file alone raises the count from 0 to 1, and that one is the reserved slot;
        // the floor of 1 keeps this from passing for growth.
        const int32_t held = std::max(slot_count_, 1);
        // The result doesn't matter, since partial growth is enough: if 101 slots become only 126,
        // the next round hands out slot 101.
        expand_temp_file(slot_count_ + kSlotsPerGrowth - 1);
        if (slot_count_ <= held) return false;
    }
}

void ITileManager::free_tile_in_temp_file(ITileControl* control) {
    if (!control || !control->GetFlag(kTileHasSlot)) return;
    control->ClearFlag(kTileHasSlot);
    // The slot must be worked out before the address is cleared: 5 * kTileBytes gives slot 5.
    const auto slot = static_cast<int32_t>(control->GetDiskAddr() / kTileBytes);
    control->SetDiskAddr(0);
    // An address outside the present table, as after the file was closed, has nothing to give
    // back.
    if (slot <= 0 || slot >= slot_count_) return;
    slots_[slot] = 0;
    // Keeps the rule that no slot below this one is free. The file itself doesn't shrink; the slot
    // is used again.
    lowest_free_slot_ = std::min(lowest_free_slot_, slot);
}
