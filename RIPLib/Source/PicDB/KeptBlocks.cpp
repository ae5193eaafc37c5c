/*
 * Divides spare tile buffers into square blocks and lends each tile one of them for data of one
 * kind. keep_blocks finds or assigns the place, forget_blocks gives it back, and lose_blocks cuts
 * the ties when a buffer itself goes. Tiles that find no room are counted, and
 * make_room_for_blocks adds buffers for them a few at a time. The shelves and each tile's blocks
 * refer to one another, so both must change together.
 */
#include "RIPLib/Source/PicDB/KeptBlocks.h"

#include "RIPLib/Source/PicDB/RoomForBlocks.h"
#include "RIPLib/Source/PicDB/TileManager.h"

#include <algorithm>
#include <unordered_map>
#include <unordered_set>
#include <utility>
#include <vector>

namespace {

// held is the number of owners that are not null. Place i starts i * side * side cells into the
// buffer.
struct Shelf {
    int side = 0;
    int held = 0;
    std::vector<ITile*> owners; // by their places
};

std::unordered_map<ITile*, Shelf>& shelves() {
    static auto* all = new std::unordered_map<ITile*, Shelf>; // lives as long as the manager
    return *all;
}

// Tiles that found no room. They are only counted.
struct Waiting {
    int side = 0;
    std::unordered_set<const ITile*> tiles;
    bool got_some = false;
};
Waiting& waiting() {
    static auto* all = new Waiting;
    return *all;
}
void wait_for_room(const ITile* tile, int side) {
    Waiting& all = waiting();
    // Another side starts the count afresh. A tile that asks repeatedly counts once.
    if (std::exchange(all.side, side) != side) all.tiles.clear();
    all.tiles.insert(tile);
}

// Null when the pool has no buffer to spare.
ITile* add_shelf(int side) {
    ITile* buffer = ITileManager::instance()->get_free_tile(gft_spare, 0);
    if (!buffer) return nullptr;
    buffer->SetFlags(kTileScratch);
    buffer->UpdateLRUTime();
    shelves()[buffer] = {.side = side, .owners = std::vector<ITile*>(kTileCells / (side * side))};
    return buffer;
}

bool has_room(const Shelf& shelf, int side) { return shelf.side == side && shelf.held < std::ssize(shelf.owners); }

// Neighbours are made one after the other, and lie together.
ITile* find_room(int side) {
    // Used only as a key, so it may name a buffer that has since been given up.
    static ITile* latest = nullptr;
    const auto known = shelves().find(latest);
    if (known != shelves().end() && has_room(known->second, side)) return latest;
    for (const auto& [buffer, shelf] : shelves())
        if (has_room(shelf, side)) return latest = buffer;

    // New memory costs more at first than it saves: several redraws share in it.
    constexpr uint64_t kUsesBetween = 64;
    static uint64_t next_growth = 0;
    if (ITile::LRU < next_growth) return nullptr;
    const ITileManager* manager = ITileManager::instance();
    const int32_t before = manager->get_n_tiles();
    latest = add_shelf(side);
    // Only a pool that really grew delays the next shelf. A reused buffer does not.
    if (manager->get_n_tiles() > before) next_growth = ITile::LRU + kUsesBetween;
    return latest;
}

} // namespace

KeptBlocks* keep_blocks(ITile* tile, int kind, int side) {
    if (tile->GetFlag(kTileLocked)) return nullptr;
    KeptBlocks& blocks = tile->blocks;
    // The side is not compared, so a kind must keep to one side.
    if (blocks.kind != kind) {
        forget_blocks(tile);
        // Keeps the search for a buffer from taking this very tile. The unlocking is right because
        // locked tiles were turned away above.
        tile->Lock();
        ITile* buffer = find_room(side);
        tile->Unlock();
        if (!buffer) return wait_for_room(tile, side), nullptr;
        Shelf& shelf = shelves()[buffer];
        const auto place = std::ranges::find(shelf.owners, nullptr);
        *place = tile;
        ++shelf.held;
        // Place 3 with a side of 8 starts at cell 192.
        blocks.cells = buffer->GetData() + (place - shelf.owners.begin()) * side * side;
        blocks.buffer = buffer;
        blocks.kind = static_cast<int16_t>(kind);
    }
    // Each use renews the buffer's age, not only the first.
    blocks.buffer->UpdateLRUTime();
    return &blocks;
}

void forget_blocks(ITile* tile) {
    ITile* buffer = tile->blocks.buffer;
    if (!buffer) return;
    const auto shelf = shelves().find(buffer);
    std::ranges::replace(shelf->second.owners, tile, nullptr);
    tile->blocks = {};
    // The last owner to leave returns the buffer to the pool.
    if (--shelf->second.held > 0) return;
    shelves().erase(shelf);
    ITileManager::instance()->ungrab_tile(buffer);
}

void lose_blocks(ITile* buffer) {
    // The owners fall back to having no blocks, so their next keep_blocks looks for a new place.
    const auto shelf = shelves().extract(buffer);
    if (shelf.empty()) return;
    for (ITile* owner : shelf.mapped().owners)
        if (owner) owner->blocks = {};
}

bool lacks_room_for_blocks() { return !waiting().tiles.empty(); }

bool make_room_for_blocks() {
    Waiting& all = waiting();
    int64_t room = 0;
    for (const auto& [buffer, shelf] : shelves())
        if (shelf.side == all.side) room += std::ssize(shelf.owners) - shelf.held;
    constexpr int kAtATime = 9; // the system hands them out together
    for (int i = 0; i < kAtATime; ++i) {
        const bool enough = room >= std::ssize(all.tiles);
        // Where pictures fill the pool, each redraw would ask for the next.
        const bool may_grow = !enough && ITileManager::instance()->GetFreeMem() > 0;
        ITile* buffer = may_grow ? add_shelf(all.side) : nullptr;
        // True only when buffers were added, in this call or an earlier one, and now suffice. If
        // 500 tiles wait and a buffer has 50 places, the first call adds nine and returns false.
        // The second adds one and returns true.
        if (!buffer) return all.tiles.clear(), std::exchange(all.got_some, false) && enough;
        all.got_some = true;
        std::fill_n(buffer->GetData(), kTileCells, 0); // the first touch is what takes long
        room += std::ssize(shelves()[buffer].owners);
    }
    return false;
}
