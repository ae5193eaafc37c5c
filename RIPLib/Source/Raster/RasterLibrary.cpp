/*
 * Draws the airbrush's ring of random values and hands the application's calls on to the objects
 * that do the work. The free RIP_ functions go through the one IRIP or straight to the one
 * ITileManager. Callbacks, tables and the temporary file's location land in static members of
 * HostInfoStorage, so they hold for the whole process. RIP_init builds the ring, then the tiles,
 * and returns the result of the tiles.
 */
#include "RIPLib/Source/Raster/RasterLibrary.h"

#include "Platform/Basics/Memory.h"
#include "RIPLib/Source/BrushEngine/EngineMath.h"

#include <algorithm>
#include <cstring>

RIP::RRandomData* RIP::RRandomData::instance() {
    static RRandomData data;
    return &data;
}

void RIP::RRandomData::buildAirrand() {
    // Numbers evenly spread over the middle two thirds.
    std::array<uint32_t, kRing> ring;
    for (uint32_t& entry : ring) {
        uint32_t drawn;
        // Drawing again, instead of taking a remainder, favours no value. The sum below moves 0 to
        // 21845 up to 5461 to 27306.
        do
            drawn = static_cast<uint32_t>(FixRand()) & 0x7FFF;
        while (drawn >= 21846);
        entry = drawn + 5461;
    }
    // Index kLongestRun holds ring[0], as (256 + 382 - 256) % 191 = 0; the 2 * kRing keeps the
    // unsigned index from wrapping at i = 0. With current_ at most 190, a run of 256 ends at index
    // 701, with 256 more entries after it.
    for (size_t i = 0; i < table_.size(); ++i)
        table_[i] = ring[(i + 2 * kRing - kLongestRun) % kRing];
    // Sorting must wait until table_ has taken the ring in its drawn order.
    std::ranges::sort(ring);
    std::ranges::transform(table_, even_.begin(), [&](uint32_t entry) {
        // Rank 0 gives 16384 / 191 = 85 and rank 190 gives 32682, the middles of 191 equal steps;
        // equal values share the lowest rank. Both tables keep the same order, so current_ serves
        // both.
        const auto rank = static_cast<uint32_t>(std::ranges::lower_bound(ring, entry) - ring.begin());
        return (2 * rank + 1) * 0x4000 / static_cast<uint32_t>(kRing);
    });
    current_ = 0;
}

uint32_t RIP::RRandomData::get_airrand_token() { return *get_airrand_run(1); }

// The tables are overwritten in place, so a run fetched earlier shows the new values.
void RIP::RRandomData::Reset(int seed) {
    ::seed = seed;
    random_going = true;
    buildAirrand();
}

bool IRIP::init() {
    RIP::RRandomData::instance();
    return ITileManager::instance()->init_tiles();
}

void IRIP::SetFreeMemoryRequestCallback(bool (*callback)()) { HostInfoStorage::pfnAppFreeMemCallback = callback; }

void IRIP::SetReportRipErrorCallback(void (*callback)(int16_t, unsigned char*)) {
    HostInfoStorage::pfnAppStopAlertCallback = callback;
}

void IRIP::SetAbsorbtionDensityTables(const int16_t* absorption, const uint8_t* density) {
    HostInfoStorage::absorption_table = absorption;
    HostInfoStorage::density_table = density;
}

void IRIP::SetSystemPreferences(const char* location) {
    std::strncpy(HostInfoStorage::tempFileLocation, location, 255);
    // strncpy writes no terminator when 255 or more bytes come in.
    HostInfoStorage::tempFileLocation[255] = 0;
}

void IRIP::SetTempFileName(const unsigned char* name) { ITileManager::instance()->SetTempFileName(name); }
void IRIP::SetPhysicalMemoryUsage(int percent) { ITileManager::instance()->SetPhysicalMemoryUsage(percent); }
int64_t IRIP::GetTotalMemForApp() { return ITileManager::instance()->GetTotalMemForApp(); }
ITileManager* IRIP::GetTileManager() { return ITileManager::instance(); }
RIP::RRandomData* IRIP::GetRandomData() { return RIP::RRandomData::instance(); }

RIPInfo IRIP::GetRIPInfo() {
    const ITileManager* manager = ITileManager::instance();
    return {manager->get_n_tiles(), manager->locked_tiles(), manager->free_tiles()};
}

IPictureDatabase* IRIP::CreatePictureDatabase(int width, int height, uint32_t value, tile_data_type type, double min,
                                              double max) {
    auto* database = new IPictureDatabase;
    database->new_database(width, height, value, type, min, max);
    return database;
}

IPictureDatabase* IRIP::CreatePictureDatabase(int width, int height, IPictureDatabase* model) {
    auto* database = new IPictureDatabase;
    database->new_database(width, height, model);
    return database;
}

bool RIP_init() { return RIP_instance()->init(); }
void RIP_cleanupTiles() { ITileManager::instance()->cleanupTiles(); }

void RIP_SetFreeMemoryRequestCallback(bool (*callback)()) { RIP_instance()->SetFreeMemoryRequestCallback(callback); }
void RIP_SetReportRipErrorCallback(void (*callback)(int16_t, unsigned char*)) {
    RIP_instance()->SetReportRipErrorCallback(callback);
}
void RIP_SetAbsorbtionDensityTables(const int16_t* absorption, const uint8_t* density) {
    RIP_instance()->SetAbsorbtionDensityTables(absorption, density);
}

bool RIP_memory_prep(uint64_t bytes) { return ITileManager::instance()->memory_prep(bytes); }
int32_t RIP_GetDesiredFreeMem() { return ITileManager::instance()->GetDesiredFreeMem(); }

Ptr FullNewPtr(int32_t size) {
    constexpr int64_t kMore = 128000;
    // A negative size would become a huge unsigned request.
    if (size < 0) return nullptr;
    RIP_memory_prep(static_cast<uint64_t>(size));
    if (Ptr block = NewPtr(size)) return block;
    // kMore has 64 bits, so the sum cannot overflow for a size near INT32_MAX. The answers of
    // RIP_memory_prep are ignored; NewPtr alone decides.
    RIP_memory_prep(static_cast<uint64_t>(size + kMore));
    return NewPtr(size);
}

// Asks for room once, without the second try of FullNewPtr.
Handle FullNewHandle(int32_t size) {
    if (size < 0) return nullptr;
    RIP_memory_prep(static_cast<uint64_t>(size));
    return NewHandle(size);
}

bool RIP_GetTempFileOpen() { return ITileManager::instance()->GetTempFileOpen(); }
bool RIP_GetTempFileOverflow() { return ITileManager::instance()->GetTempFileOverflow(); }
void RIP_SetTempFileOverflow(bool on) { ITileManager::instance()->SetTempFileOverflow(on); }
bool RIP_GetDiskError() { return ITileManager::instance()->GetDiskError(); }
void RIP_SetDiskError(bool on) { ITileManager::instance()->SetDiskError(on); }
bool RIP_write_dirty_buffer() { return ITileManager::instance()->write_dirty_buffer(); }
ITile* RIP_grab_tile() { return ITileManager::instance()->grab_tile(); }
void RIP_ungrab_tile(ITile* tile) { ITileManager::instance()->ungrab_tile(tile); }
ViewTracingProcedure RIP_get_view_tracing(int16_t n) { return RIP_instance()->get_view_tracing(n); }
