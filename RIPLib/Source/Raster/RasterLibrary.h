// The application's way into the raster library: start-up, settings, databases, memory and the state of the disk.
#pragma once

#include "Platform/Basics/Types.h"
#include "RIPLib/Source/Combine/CombineSetup.h"
#include "RIPLib/Source/PicDB/PictureDatabase.h"
#include "RIPLib/Source/Raster/TracingPaper.h"

#include <array>

class IRandomData {
public:
    virtual ~IRandomData() = default;
    virtual uint32_t get_airrand_token() = 0;
    virtual void Reset(int seed) = 0;
};

namespace RIP {
// A ring of 191 random values of the airbrush, each within 5461 to 27306.
class RRandomData : public IRandomData {
public:
    static RRandomData* instance();

    uint32_t get_airrand_token() override;
    // The next count values at once, up to kLongestRun. As many lie readable on both sides of them.
    const uint32_t* get_airrand_run(size_t count) {
        const uint32_t* run = table_.data() + kLongestRun + current_;
        current_ = (current_ + count) % kRing;
        return run;
    }
    // The coming values spread evenly over a whole 15 bits: what is rounded by them keeps its amount, however little it
    // is.
    const uint32_t* even_run() const { return even_.data() + kLongestRun + current_; }
    static constexpr size_t kLongestRun = 256, kRing = 191;
    // Seeds the brush engine's generator and draws the ring anew.
    void Reset(int seed) override;

private:
    RRandomData() { buildAirrand(); }
    void buildAirrand();

    std::array<uint32_t, 3 * kLongestRun + kRing> table_, even_; // the ring between repetitions of itself
    size_t current_ = 0;
};
} // namespace RIP

struct RIPInfo {
    int32_t tiles = 0;
    int32_t locked = 0;
    int32_t free = 0;
};

class IRIP {
public:
    // Start-up; false when the library cannot work.
    bool init();

    void SetFreeMemoryRequestCallback(bool (*callback)());
    void SetReportRipErrorCallback(void (*callback)(int16_t alert, unsigned char* message));
    // The tables are kept by pointer, not copied.
    void SetAbsorbtionDensityTables(const int16_t* absorption, const uint8_t* density);
    // A length-prefixed path: where the temporary file goes.
    void SetSystemPreferences(const char* location);
    void SetTempFileName(const unsigned char* name);
    void SetPhysicalMemoryUsage(int percent);
    int64_t GetTotalMemForApp();
    RIPInfo GetRIPInfo();
    ITileManager* GetTileManager();
    RIP::RRandomData* GetRandomData();

    // Never null; invalid when its table could not be had.
    IPictureDatabase* CreatePictureDatabase(int width, int height, uint32_t value, tile_data_type type, double min,
                                            double max);
    IPictureDatabase* CreatePictureDatabase(int width, int height, IPictureDatabase* model);
    ViewTracingProcedure get_view_tracing(int16_t n) { return get_tracing_procedure(n); }

    // Chooses the procedure that combines a layer's rows into what lies below; see CombineSetup.h.
    void float_combine_setup(uint16_t opacity, bool viewMask, int16_t method, bool layerMask, bool layerMaskInverted,
                             bool selection, bool selectionInverted, bool alpha);
    void float_combine_setup_shapes(uint16_t opacity, int16_t method);
    CombineProcedure GetFloatCombineProc() const { return float_combine_proc; }
    uint16_t GetFloatCombineOpacity() const { return float_combine_opacity; }
    void SetFloatCombineOpacity(uint16_t opacity) { float_combine_opacity = opacity; }
    // The document position of the next row's first pixel.
    void SetCombineCoordinates(int x, int y) {
        if (set_combine_coords) set_combine_coords(x, y);
    }

    // One set for the whole process: take the procedure right after the setup and finish before the next.
    static uint16_t float_combine_opacity;
    static CombineProcedure float_combine_proc;
    static void (*set_combine_coords)(int32_t x, int32_t y);
};

inline IRIP* RIP_instance() {
    static IRIP rip;
    return &rip;
}
bool RIP_init();
void RIP_cleanupTiles();

void RIP_SetFreeMemoryRequestCallback(bool (*callback)());
void RIP_SetReportRipErrorCallback(void (*callback)(int16_t alert, unsigned char* message));
void RIP_SetAbsorbtionDensityTables(const int16_t* absorption, const uint8_t* density);

// Makes room among the tiles for that many bytes outside them.
bool RIP_memory_prep(uint64_t bytes);
int32_t RIP_GetDesiredFreeMem();
// Memory outside the tiles, after making room for it.
Ptr FullNewPtr(int32_t size);
Handle FullNewHandle(int32_t size);

// The host shows its alerts for these at idle time and clears them.
bool RIP_GetTempFileOpen();
bool RIP_GetTempFileOverflow();
void RIP_SetTempFileOverflow(bool on);
bool RIP_GetDiskError();
void RIP_SetDiskError(bool on);
// Writes one dirty buffer; false when there is none. For the pauses of the user.
bool RIP_write_dirty_buffer();

ITile* RIP_grab_tile();
void RIP_ungrab_tile(ITile* tile);
ViewTracingProcedure RIP_get_view_tracing(int16_t n);

inline void RIP_float_combine_setup(uint16_t opacity, bool viewMask, int16_t method, bool layerMask,
                                    bool layerMaskInverted, bool selection, bool selectionInverted, bool alpha) {
    RIP_instance()->float_combine_setup(opacity, viewMask, method, layerMask, layerMaskInverted, selection,
                                        selectionInverted, alpha);
}
inline void RIP_float_combine_setup_shapes(uint16_t opacity, int16_t method) {
    RIP_instance()->float_combine_setup_shapes(opacity, method);
}

// The database operations of the same names.
inline ITile* RIP_load_tile(IPictureDatabase* db, int tcol, int trow, bool dirty, bool no_read) {
    return db->load_tile(tcol, trow, dirty, no_read);
}
inline ITile* RIP_load_unaligned_tile(IPictureDatabase* db, const Rect* r, bool force) {
    return db->load_unaligned_tile(r, force);
}
inline void RIP_pb_get(IPictureDatabase* db, int row, int col, int count, uint32_t* buf) {
    db->pb_get(row, col, count, buf);
}
inline void RIP_pb_put(IPictureDatabase* db, int row, int col, int count, const uint32_t* buf) {
    db->pb_put(row, col, count, buf);
}
inline void RIP_pb_put_nomask(IPictureDatabase* db, int row, int col, int count, const uint32_t* buf) {
    db->pb_put_nomask(row, col, count, buf);
}
inline void RIP_pb_put_alpha(IPictureDatabase* db, int row, int col, int count, const uint32_t* buf) {
    db->pb_put_alpha(row, col, count, buf);
}
inline void RIP_pb_get_extended(IPictureDatabase* db, int row, int col, int count, uint32_t* buf) {
    db->pb_get_extended(row, col, count, buf);
}
inline void RIP_pb_get_column(IPictureDatabase* db, int row, int col, int count, uint32_t* buf) {
    db->pb_get_column(row, col, count, buf);
}
inline void RIP_pb_put_column(IPictureDatabase* db, int row, int col, int count, const uint32_t* buf) {
    db->pb_put_column(row, col, count, buf);
}
inline void RIP_pb_get_column_extended(IPictureDatabase* db, int row, int col, int count, uint32_t* buf) {
    db->pb_get_column_extended(row, col, count, buf);
}
inline void RIP_pb_get_mask(IPictureDatabase* db, int row, int col, int count, uint32_t* buf, int offset, bool invert) {
    db->pb_get_mask(row, col, count, buf, offset, invert);
}
inline void RIP_pb_put_mask(IPictureDatabase* db, int row, int col, int count, const uint32_t* buf, int offset,
                            bool invert) {
    db->pb_put_mask(row, col, count, buf, offset, invert);
}
inline void RIP_pb_get_mask_column(IPictureDatabase* db, int row, int col, int count, uint32_t* buf, int offset) {
    db->pb_get_mask_column(row, col, count, buf, offset);
}
inline void RIP_pb_put_mask_column(IPictureDatabase* db, int row, int col, int count, const uint32_t* buf, int offset) {
    db->pb_put_mask_column(row, col, count, buf, offset);
}
inline void RIP_pb_get_mask_packed(IPictureDatabase* db, int row, int col, int count, uint8_t* buf, bool invert) {
    db->pb_get_mask_packed(row, col, count, buf, invert);
}
inline void RIP_pb_put_mask_packed(IPictureDatabase* db, int row, int col, int count, const uint8_t* buf) {
    db->pb_put_mask_packed(row, col, count, buf);
}
inline void RIP_pb_get_scanline(IPictureDatabase* db, int row, int col, int count, uint32_t* buf, ScanLineIter& it) {
    db->pb_get_scanline(row, col, count, buf, it);
}
inline void RIP_invert_mask_database(IPictureDatabase* db, int height, int width) {
    db->invert_mask_database(height, width);
}
inline bool RIP_resize_database(IPictureDatabase* db, int top, int left, int bottom, int right) {
    return db->resize_database(top, left, bottom, right);
}
inline void RIP_free_database(IPictureDatabase* db) { db->free_database(); }
inline void RIP_database_new_picture(IPictureDatabase* db) { db->database_new_picture(); }
inline void RIP_dispose_database(picture_database& handle) { handle.dispose(); }
