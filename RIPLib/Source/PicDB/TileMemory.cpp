/*
 * Outside the address checker's build, spare blocks wait in one address-ordered set.
 * new_tile_cells takes the lowest and maps another large page when the set is empty;
 * dispose_tile_cells puts blocks back and unmaps a page once all of its blocks are there.
 * release_spare_cells drops the memory behind waiting blocks but leaves them mapped, so they can
 * be handed out again.
 */
#include "RIPLib/Source/PicDB/TileMemory.h"

#include "RIPLib/Source/PicDB/TileManager.h"

#include <cstdlib>
#include <set>

#include <sys/mman.h>
#include <unistd.h>

#ifdef __SANITIZE_ADDRESS__

// The checker guards only blocks of their own.
uint32_t* new_tile_cells() { return static_cast<uint32_t*>(std::aligned_alloc(64, kTileBytes)); }
void dispose_tile_cells(uint32_t* cells) { std::free(cells); }
void release_spare_cells() {}

#else

namespace {

constexpr size_t kPageBytes = 2 << 20;
constexpr int kTilesInAPage = kPageBytes / kTileBytes;

std::set<uint32_t*>& spare_cells() {
    static auto* spare = new std::set<uint32_t*>; // lives as long as the manager
    return *spare;
}

size_t place_in_page(const void* address) { return reinterpret_cast<uintptr_t>(address) % kPageBytes; }

// Twice the room has a whole page in it.
uint32_t* map_page() {
    void* room = mmap(nullptr, 2 * kPageBytes, PROT_READ | PROT_WRITE, MAP_PRIVATE | MAP_ANONYMOUS, -1, 0);
    if (room == MAP_FAILED) return nullptr;
    // The outer remainder gives 0 for a room that is already aligned. A room 0x1F0000 past a
    // boundary gives 0x10000, and the tail cut off below is then 0x1F0000 bytes.
    const size_t before = (kPageBytes - place_in_page(room)) % kPageBytes;
    char* page = static_cast<char*>(room) + before;
    if (before) munmap(room, before);
    munmap(page + kPageBytes, kPageBytes - before);
    madvise(page, kPageBytes, MADV_HUGEPAGE);
    return reinterpret_cast<uint32_t*>(page);
}

} // namespace

uint32_t* new_tile_cells() {
    std::set<uint32_t*>& spare = spare_cells();
    if (spare.empty()) {
        uint32_t* page = map_page();
        if (!page) return nullptr;
        for (int i = 0; i < kTilesInAPage; ++i)
            spare.insert(page + i * kTileCells);
    }
    return spare.extract(spare.begin()).value();
}

void dispose_tile_cells(uint32_t* cells) {
    if (!cells) return;
    std::set<uint32_t*>& spare = spare_cells();
    spare.insert(cells);
    uint32_t* page = cells - place_in_page(cells) / sizeof *cells;
    // Address order puts the spare blocks of one page side by side, so this range holds them and
    // no others.
    const auto first = spare.lower_bound(page), end = spare.lower_bound(page + kTilesInAPage * kTileCells);
    if (std::distance(first, end) < kTilesInAPage) return;
    spare.erase(first, end);
    munmap(page, kPageBytes);
}

void release_spare_cells() {
    const auto small_page = static_cast<uintptr_t>(sysconf(_SC_PAGESIZE));
    for (const uint32_t* cells : spare_cells()) {
        // Rounding inwards spares the small pages shared with neighbours in use. With 4096-byte
        // pages, the block at offset 230400 gives back only 233472 to 458752.
        const auto start = reinterpret_cast<uintptr_t>(cells), first = (start + small_page - 1) & ~(small_page - 1);
        const uintptr_t end = (start + kTileBytes) & ~(small_page - 1);
        madvise(reinterpret_cast<void*>(first), end - first, MADV_DONTNEED);
    }
}

#endif
