// A tiled store of 32-bit cells: every layer plane, mask and work buffer is one. Untouched tiles cost no memory.
#pragma once

#include "Platform/Basics/Types.h"
#include "RIPLib/Source/PicDB/TileManager.h"

#include <memory>

struct picture;
class ScanLineIter;

// What the cells of a database mean.
enum tile_data_type : uint8_t {
    kPixelData = 0, // colour pixels, or four mask bytes to a cell
    kLongData = 2,  // signed 32-bit integers
    kFloatData = 3,
    kDyeData = 5
};

// Arguments go row, column, count, buffer. Cell (y, x) lies in tile row y / 240 and tile column x / 240. Requests are
// cut to the grid; what lies outside moves nothing.
class IPictureDatabase {
public:
    IPictureDatabase() = default;
    IPictureDatabase(const IPictureDatabase&) = delete;
    IPictureDatabase& operator=(const IPictureDatabase&) = delete;

    bool new_database(int width, int height, uint32_t value, tile_data_type type, double min, double max);
    // Takes value, type and range from the model.
    bool new_database(int width, int height, IPictureDatabase* model);
    // Makes every position constant again without giving anything back.
    void init_database();
    // Gives every buffer and slot back; the database then reads as new.
    void free_database();
    // Frees everything, the object included; an invalid database is left alone.
    void dispose_database();
    // Adds (positive) or removes (negative) whole tile rows and columns at each side.
    bool resize_database(int top, int left, int bottom, int right);
    void database_new_picture();

    bool IsValid() const { return valid_; }
    void SetValid(bool valid) { valid_ = valid; }
    tile_data_type GetType() const { return type_; }
    // The background: what new positions hold and what reads beyond the grid give.
    uint32_t GetConstValue() const { return const_value_; }
    void SetConstValue(uint32_t value) { const_value_ = value; }
    double GetMinVal() const { return min_value_; }
    double GetMaxVal() const { return max_value_; }
    int GetXTiles() const { return x_tiles_; }
    int RGetXTiles() const { return x_tiles_; }
    int GetYTiles() const { return y_tiles_; }
    int RGetYTiles() const { return y_tiles_; }
    ITileControl* GetTileControl(int i) const { return &controls_[i]; }
    ITileControl* RGetTileControl(int i) const { return &controls_[i]; }

    // Makes a position resident: tile column first. dirty: the caller will change it; no_read: it will overwrite all.
    // Null when there is no such position, no buffer can be had or the contents cannot be read.
    ITile* load_tile(int tcol, int trow, bool dirty, bool no_read) {
        if (!valid_ || tcol < 0 || trow < 0 || tcol >= x_tiles_ || trow >= y_tiles_) return nullptr;
        ITileControl& control = controls_[trow * x_tiles_ + tcol];
        ITile* tile = control.GetTile();
        if (!tile) return LoadAbsentTile(tcol, trow, dirty, no_read);
        tile->UpdateLRUTime();
        if (dirty) control.DirtyTile(tile);
        return tile;
    }
    // The same with the tile row first; keep is not reclaimed by the load.
    ITile* GetLoadTile(int trow, int tcol, bool dirty, ITile* keep);
    // A scratch buffer with the 240 x 240 cells from (r->top, r->left) on, good until the next request for a buffer.
    ITile* load_unaligned_tile(const Rect* r, bool force);

    // Rows.
    void pb_get(int row, int col, int count, uint32_t* buf);
    void pb_put(int row, int col, int count, const uint32_t* buf);
    void pb_put_nomask(int row, int col, int count, const uint32_t* buf); // bits 0 to 23 only
    void pb_put_alpha(int row, int col, int count, const uint32_t* buf);  // bits 24 to 31 only
    void pb_get_extended(int row, int col, int count, uint32_t* buf);     // the background beyond the grid

    // Columns, downwards.
    void pb_get_column(int row, int col, int count, uint32_t* buf);
    void pb_put_column(int row, int col, int count, const uint32_t* buf);
    void pb_get_column_extended(int row, int col, int count, uint32_t* buf);

    // Rectangles, row by row, and single cells.
    void pb_get_rect(const Rect* r, uint32_t* buf);
    void pb_put_rect(const Rect* r, const uint32_t* buf);
    uint32_t GetPixel(int row, int col);

    // Databases of 8-bit masks, four to a cell: a tile row holds 960 values. Columns and counts are mask values.
    void pb_get_mask_packed(int row, int col, int count, uint8_t* buf, bool invert);
    void pb_put_mask_packed(int row, int col, int count, const uint8_t* buf);
    // The value moves between the mask and byte `offset` (0 is the lowest) of successive 32-bit entries.
    void pb_get_mask(int row, int col, int count, uint32_t* buf, int offset, bool invert);
    void pb_put_mask(int row, int col, int count, const uint32_t* buf, int offset, bool invert);
    void pb_get_mask_column(int row, int col, int count, uint32_t* buf, int offset);
    void pb_put_mask_column(int row, int col, int count, const uint32_t* buf, int offset);
    uint32_t GetMaskPixel(int row, int col); // in bits 24 to 31
    void invert_mask_database(int height, int width);

    // Sets the grid's cells at or beyond width and height.
    void FillExtraData(int width, int height, uint32_t value);
    // Points an iterator at the cells of a row; buf backs the parts outside the grid.
    void pb_get_scanline(int row, int col, int count, uint32_t* buf, ScanLineIter& it);

    // The tile rows and columns, last ones included, that hold anything but the background under the mask.
    bool FindDatabaseTileBounds(int& top, int& left, int& bottom, int& right, uint32_t mask);
    // Writes the dirty buffers out in the order of their slots.
    void flush_database();

    // Undo snapshots: an undo database of the same grid keeps the contents from before a change.
    // Keeps tile rows and columns first to last, by handing slots over (alias) or by copying.
    bool alias_db(bool alias, IPictureDatabase* undo, int first_row, int first_col, int last_row, int last_col);
    // Keeps a position's copy when it is changed for the first time.
    void TouchTile(IPictureDatabase* undo, int tcol, int trow);
    // On the undo database: gives back what was never changed; returns how many positions could not be given back.
    int32_t cleanup_aliased_pdb();
    // On the undo database: a row of the live one as it was.
    void pb_get_combined(IPictureDatabase* live, int row, int col, int count, uint32_t* buf);
    // Exchanges the kept tiles with the live ones and widens r by them; packed: r is in mask columns.
    void SwapTileArrays(IPictureDatabase* undo, bool packed, Rect& r);
    void swap_tile_identities(int tcol, int trow, IPictureDatabase* other, int other_tcol, int other_trow);
    // On the undo database: the extent of the kept copies, inside out when there are none.
    Rect GetUndoneRect();

private:
    ITile* LoadAbsentTile(int tcol, int trow, bool dirty, bool no_read);
    bool FetchAliased(ITile* tile, int index);

    bool valid_ = false;
    tile_data_type type_ = kPixelData;
    int32_t x_tiles_ = 0;
    int32_t y_tiles_ = 0;
    uint32_t const_value_ = 0;
    double min_value_ = 0;
    double max_value_ = 0;
    std::unique_ptr<ITileControl[]> controls_; // row by row
    IPictureDatabase* alias_ = nullptr;        // on a live database: where its aliased positions' contents are
    IPictureDatabase* aliased_by_ = nullptr;   // on an undo database: the live one
};

// The colour as seen over white, and the transparency; true when the pixel is not opaque.
bool trans_mask_decode(uint32_t pixel, int16_t& t, int16_t& r, int16_t& g, int16_t& b);
void RIP_getARGB(uint32_t pixel, int16_t& a, int16_t& r, int16_t& g, int16_t& b);
// Equal within 1e-32.
bool Qz_Equal(double a, double b);

struct PDBCountedPointer {
    IPictureDatabase* database = nullptr;
    int32_t count = 1;
};

// A counted handle. The database lives until the last copy goes or any copy calls dispose().
class picture_database {
public:
    picture_database() = default;
    picture_database(const picture_database& other);
    picture_database& operator=(const picture_database& other);
    ~picture_database() { release(); }

    static bool new_database(picture_database& handle, picture* owner, int width, int height, uint32_t value,
                             tile_data_type type, bool flag, double min, double max);
    static bool new_database(picture_database& handle, picture* owner, int width, int height, picture_database& model);

    bool valid() const { return holder_ && holder_->database && holder_->database->IsValid(); }
    operator IPictureDatabase*() const { return holder_ ? holder_->database : nullptr; }
    IPictureDatabase* operator->() const { return *this; }

    void release();
    // Ends the database for all handles that share it.
    void dispose();
    // A new holder for the database; the previous one is not released.
    void set(IPictureDatabase* database);
    void assign(PDBCountedPointer* holder);

    PDBCountedPointer* holder() const { return holder_; }
    picture* owner() const { return owner_; }
    void set_owner(picture* owner) { owner_ = owner; }
    bool flag() const { return flag_; }
    void set_flag(bool flag) { flag_ = flag; }

private:
    PDBCountedPointer* holder_ = nullptr;
    picture* owner_ = nullptr;
    bool flag_ = false; // its owner's; copied with the handle
};
