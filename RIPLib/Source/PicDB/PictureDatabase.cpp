/*
 * Keeps a picture plane as a grid of tile controls and finds a buffer for a position only when
 * somebody asks for its cells. A position is constant, held in a buffer, stored in the temporary
 * file, or aliased, which means its contents lie with the linked undo database. The inline
 * load_tile() serves resident positions and passes the rest to LoadAbsentTile(), which fills,
 * reads or fetches them. Buffers come from the one ITileManager that all databases share, so a
 * tile pointer is good only while its buffer is not reclaimed. The handles at the end count the
 * users of a database and dispose of it with the last one.
 */
#include "RIPLib/Source/PicDB/PictureDatabase.h"

#include <algorithm>
#include <cfloat>
#include <cstring>
#include <new>
#include <utility>
#include <vector>

bool IPictureDatabase::new_database(int width, int height, uint32_t value, tile_data_type type, double min,
                                    double max) {
    // Stays false on every early return below, so that load_tile() refuses a database whose grid
    // was not made.
    valid_ = false;
    alias_ = aliased_by_ = nullptr;
    type_ = type;
    // Rounds up to whole tiles: with a side of 240, a width of 240 gives one column and 241 gives
    // (241 + 239) / 240 = 2.
    x_tiles_ = (width + kTileSide - 1) / kTileSide;
    y_tiles_ = (height + kTileSide - 1) / kTileSide;
    const_value_ = value;
    // A range of 0 to 0 stands for the full range of the type, for kLongData from -2147483647 to
    // 2147483647. Types other than these two keep the zeros.
    if (Qz_Equal(min, 0) && Qz_Equal(max, 0)) {
        if (type == kLongData) max = INT32_MAX, min = -max;
        if (type == kFloatData) max = FLT_MAX, min = -max;
    }
    min_value_ = min;
    max_value_ = max;
    if (x_tiles_ < 1 || y_tiles_ < 1) return false;
    controls_.reset(new (std::nothrow) ITileControl[static_cast<size_t>(x_tiles_) * y_tiles_]);
    if (!controls_) return false;
    init_database();
    valid_ = true;
    return true;
}

// The model is read without a check, so it must not be null.
bool IPictureDatabase::new_database(int width, int height, IPictureDatabase* model) {
    return new_database(width, height, model->const_value_, model->type_, model->min_value_, model->max_value_);
}

void IPictureDatabase::init_database() {
    for (int i = 0; i < x_tiles_ * y_tiles_; ++i) {
        controls_[i].SetFlags(kTileConstant);
        controls_[i].SetConstantValue(const_value_);
    }
}

namespace {
// Leaves the control without a buffer and without a slot, but its constant flag and value are the
// caller's business: free_database() sets them afterwards for the whole grid, and
// resize_database() throws the control away.
void GiveBack(ITileControl& control) {
    ITileManager* manager = ITileManager::instance();
    if (ITile* tile = control.GetTile()) {
        tile->init_tile();
        manager->MoveToListFront(tile);
        control.RSetTile(nullptr);
    }
    manager->free_tile_in_temp_file(&control);
}
} // namespace

void IPictureDatabase::free_database() {
    // There is no grid when its allocation failed, although the tile counts are already set by
    // then.
    if (!controls_) return;
    for (int i = 0; i < x_tiles_ * y_tiles_; ++i)
        GiveBack(controls_[i]);
    init_database();
}

void IPictureDatabase::dispose_database() {
    if (!valid_) return;
    // The other half of an open snapshot must neither lose its contents nor look for this database later.
    if (aliased_by_) {
        // Runs while both databases and their link are still whole. The link is tested again
        // afterwards because the cleanup may have ended it.
        cleanup_aliased_pdb();
        if (aliased_by_) aliased_by_->alias_ = nullptr;
    }
    // Otherwise the undo database would call its cleanup against a deleted live one when its own
    // turn comes.
    if (alias_) alias_->aliased_by_ = nullptr;
    // Has to come before the delete: the destructor frees only the array of controls, while
    // buffers and slots belong to the manager.
    free_database();
    delete this;
}

bool IPictureDatabase::resize_database(int top, int left, int bottom, int right) {
    // Negative numbers cut off: 4 columns with left = -1 and right = 2 become 5, and old column 1
    // becomes column 0.
    const int columns = x_tiles_ + left + right, rows = y_tiles_ + top + bottom;
    if (columns < 1 || rows < 1) return false;
    // Must happen before the grid changes, since FetchAliased() uses one index for both databases.
    // Loading as dirty gives the live database contents of its own. If a load fails, the old grid
    // and the link are still in place.
    if (alias_) {
        // The undo database keeps what it was lent, since the tiles no longer match.
        for (int i = 0; i < x_tiles_ * y_tiles_; ++i)
            if (controls_[i].IsAliased() && !load_tile(i % x_tiles_, i / x_tiles_, true, false)) return false;
        std::exchange(alias_, nullptr)->aliased_by_ = nullptr;
    }
    std::unique_ptr<ITileControl[]> old(new (std::nothrow) ITileControl[static_cast<size_t>(columns) * rows]);
    if (!old) return false;
    std::swap(old, controls_);
    const int old_columns = std::exchange(x_tiles_, columns), old_rows = std::exchange(y_tiles_, rows);
    // Gives the added positions the background; the loop then overwrites those that an old
    // position moves to.
    init_database();

    for (int r = 0; r < old_rows; ++r)
        for (int c = 0; c < old_columns; ++c) {
            ITileControl& from = old[r * old_columns + c];
            const int tcol = c + left, trow = r + top;
            if (tcol < 0 || trow < 0 || tcol >= columns || trow >= rows) {
                // A position that falls outside the new grid would otherwise keep its buffer and
                // slot for good, as the old array goes away at the end.
                GiveBack(from);
                continue;
            }
            ITileControl& to = controls_[trow * columns + tcol];
            to = from;
            if (ITile* tile = to.GetTile()) {
                // The buffer still points into the old array and carries its old rectangle, so
                // both are set anew.
                tile->SetControl(&to);
                tile->SetRect(TileRect(tcol, trow));
            }
        }
    return true;
}

void IPictureDatabase::database_new_picture() {
    // Only resident buffers need this; the others get their database in LoadAbsentTile().
    for (int i = 0; i < x_tiles_ * y_tiles_; ++i)
        if (ITile* tile = controls_[i].GetTile()) tile->SetPdb(this);
}

// Expects a position that load_tile() has checked. The order is: get a buffer, fill it if the
// position is constant, tie it to the control, read it if it is not, and mark it dirty last.
ITile* IPictureDatabase::LoadAbsentTile(int tcol, int trow, bool dirty, bool no_read) {
    ITileManager* manager = ITileManager::instance();
    const int index = trow * x_tiles_ + tcol;
    ITileControl& control = controls_[index];
    const bool constant = control.IsConstant();

    // A buffer that holds the value already needs no filling.
    ITile* tile = constant && !dirty ? manager->get_free_tile(gft_constant, control.GetConstValue()) : nullptr;
    const bool filled = tile != nullptr;
    if (!tile) tile = manager->get_free_tile(gft_load, 0);
    if (!tile) return nullptr;
    // With no_read the caller overwrites all cells, so whatever the buffer held before may stay.
    if (constant && !no_read && !filled) std::fill_n(tile->GetData(), kTileCells, control.GetConstValue());

    control.RSetTile(tile);
    tile->SetControl(&control);
    tile->SetConstantValue(control.GetConstValue());
    // The flag says that the cells really have the constant value, which is not so when the fill
    // was skipped.
    tile->SetFlags(constant && (filled || !no_read) ? uint32_t{kTileConstant} : 0);
    tile->SetPdb(this);
    tile->UpdateLRUTime();
    tile->SetRect(TileRect(tcol, trow));

    if (!constant && !no_read) {
        const bool read =
            control.IsAliased() ? FetchAliased(tile, index) : manager->read_tile(tile, control.GetDiskAddr());
        // Unties the buffer again, so that the position counts as absent and a later call tries
        // the read anew.
        if (!read) {
            tile->init_tile();
            control.RSetTile(nullptr);
            return nullptr;
        }
    }
    // Comes after the read, so a load that fails leaves nothing marked as changed.
    if (dirty) control.DirtyTile(tile);
    return tile;
}

// Reads a position whose contents the undo database holds.
bool IPictureDatabase::FetchAliased(ITile* tile, int index) {
    ITileManager* manager = ITileManager::instance();
    // Without a valid undo database the contents cannot be had. The tile gets the background and
    // the manager's disk error is set, while the load itself goes on.
    if (!alias_ || !alias_->valid_) {
        std::fill_n(tile->GetData(), kTileCells, const_value_);
        manager->SetDiskError(true);
        return true;
    }
    const ITileControl& kept = alias_->controls_[index];
    // The kept position is not made resident for this: its buffer is copied if it has one,
    // otherwise its value or its slot goes straight into the live tile.
    if (const ITile* resident = kept.GetTile()) {
        std::memcpy(tile->GetData(), resident->GetData(), kTileBytes);
        return true;
    }
    if (kept.IsConstant()) {
        std::fill_n(tile->GetData(), kTileCells, kept.GetConstValue());
        return true;
    }
    return manager->read_tile(tile, kept.GetDiskAddr());
}

ITile* IPictureDatabase::GetLoadTile(int trow, int tcol, bool dirty, ITile* keep) {
    // A tile that is already locked is left to whoever locked it; the Unlock() below would end
    // that lock too early.
    if (!keep || keep->GetFlag(kTileLocked)) return load_tile(tcol, trow, dirty, false);
    keep->Lock();
    ITile* tile = load_tile(tcol, trow, dirty, false);
    keep->Unlock();
    return tile;
}

namespace {

// Whether a tile that is put together has one value everywhere.
struct Uniformity {
    void Note(uint32_t value) {
        if (!any) first = value;
        any = true;
        holds = holds && value == first;
    }
    // Needs at least one cell, as row[0] is read at once. Once a difference is found, holds stays
    // false and later rows cost one comparison.
    void Note(const uint32_t* row, int count) {
        Note(row[0]);
        for (int x = 1; holds && x < count; ++x)
            holds = row[x] == first;
    }

    uint32_t first = 0;
    bool any = false, holds = true;
};

// What the tile at one corner gives to a tile that begins dx, dy within the first of four.
struct Quarter {
    // Bit 0 of part means right, bit 1 below. With dx = 100 the left parts give 140 columns, from
    // 100 on, to column 0; the right parts give 100 columns, from 0 on, to column 140.
    Quarter(int part, int dx, int dy)
        : right(part & 1), below(part & 2), width(right ? dx : kTileSide - dx), height(below ? dy : kTileSide - dy),
          from((below ? 0 : dy) * kTileSide + (right ? 0 : dx)),
          to((below ? kTileSide - dy : 0) * kTileSide + (right ? kTileSide - dx : 0)) {}

    // Must stay declared ahead of the numbers, whose initialisers use them.
    bool right, below;
    int width, height;
    int from, to; // places of its first pixel
};

} // namespace

ITile* IPictureDatabase::load_unaligned_tile(const Rect* r, bool force) {
    if (!valid_) return nullptr;
    // Plain division rounds towards zero, but tiles left of the grid need rounding down: -1 gives
    // (-1 - 239) / 240 = -1, and dx becomes 239.
    const auto floor_div = [](int v) { return (v >= 0 ? v : v - kTileSide + 1) / kTileSide; };
    const int tx = floor_div(r->left), ty = floor_div(r->top);
    const int dx = r->left - tx * kTileSide, dy = r->top - ty * kTileSide;
    // An aligned request returns the database's own tile, not a copy; force asks for a scratch
    // buffer even then.
    if (dx == 0 && dy == 0 && !force) return load_tile(tx, ty, false, false);

    ITile* scratch = ITileManager::instance()->get_free_tile(gft_load, 0);
    if (!scratch) return nullptr;
    // Locked because the loads below ask for buffers too and could otherwise be given this one.
    scratch->SetFlags(kTileScratch | kTileLocked);
    scratch->SetConstantValue(const_value_);

    Uniformity uniform;
    for (int part = 0; part < 4; ++part) {
        const Quarter quarter(part, dx, dy);
        // With dx = 0 the right parts are empty, with dy = 0 the lower ones.
        if (quarter.width == 0 || quarter.height == 0) continue;
        const int tcol = tx + quarter.right, trow = ty + quarter.below;
        uint32_t* to = scratch->GetData() + quarter.to;

        const bool inside = tcol >= 0 && trow >= 0 && tcol < x_tiles_ && trow < y_tiles_;
        const ITileControl* control = inside ? &controls_[trow * x_tiles_ + tcol] : nullptr;
        // Constant positions and those beyond the grid are filled in directly, without taking a
        // buffer from the pool.
        if (!control || control->IsConstant()) {
            const uint32_t value = control ? control->GetConstValue() : const_value_;
            for (int y = 0; y < quarter.height; ++y)
                std::fill_n(to + y * kTileSide, quarter.width, value);
            uniform.Note(value);
            continue;
        }
        const ITile* tile = load_tile(tcol, trow, false, false);
        if (!tile) {
            scratch->init_tile();
            return nullptr;
        }
        const uint32_t* from = tile->GetData() + quarter.from;
        for (int y = 0; y < quarter.height; ++y) {
            std::copy_n(from + y * kTileSide, quarter.width, to + y * kTileSide);
            uniform.Note(from + y * kTileSide, quarter.width);
        }
    }
    scratch->SetConstantValue(uniform.first);
    if (uniform.holds) scratch->SetFlag(kTileConstant);
    scratch->Unlock();
    return scratch;
}

bool IPictureDatabase::FindDatabaseTileBounds(int& top, int& left, int& bottom, int& right, uint32_t mask) {
    // A position that is not constant counts as content without a look at its cells, so the bounds
    // may be wider than what is really there. A constant one counts only if it differs from the
    // background in a bit of the mask.
    const auto content = [&](int c, int r) {
        const ITileControl& control = controls_[r * x_tiles_ + c];
        return !control.IsConstant() || ((control.GetConstValue() ^ const_value_) & mask) != 0;
    };
    const auto row_content = [&](int r) {
        for (int c = 0; c < x_tiles_; ++c)
            if (content(c, r)) return true;
        return false;
    };
    // Looks only at rows top to bottom, so these must be found first.
    const auto column_content = [&](int c) {
        for (int r = top; r <= bottom; ++r)
            if (content(c, r)) return true;
        return false;
    };
    for (top = 0; top < y_tiles_ && !row_content(top); ++top) {
    }
    // Past this point some tile has content, which is why the three searches below need no limit
    // of their own.
    if (top == y_tiles_) return false;
    for (bottom = y_tiles_ - 1; !row_content(bottom); --bottom) {
    }
    for (left = 0; !column_content(left); ++left) {
    }
    for (right = x_tiles_ - 1; !column_content(right); --right) {
    }
    return true;
}

void IPictureDatabase::flush_database() {
    ITileManager* manager = ITileManager::instance();
    const int count = x_tiles_ * y_tiles_;
    // Does nothing for a grid with fewer positions than the pool has buffers, or while there is no
    // temporary file.
    if (!manager->GetTempFileOpen() || count < manager->get_n_tiles()) return;
    std::vector<ITileControl*> dirty;
    for (int i = 0; i < count; ++i) {
        const ITile* tile = controls_[i].GetTile();
        if (!tile || !tile->GetFlag(kTileDirty)) continue;
        // One buffer that belongs to another control ends the flush before anything is written.
        if (tile->GetControl() != &controls_[i]) return;
        dirty.push_back(&controls_[i]);
    }
    std::stable_sort(dirty.begin(), dirty.end(),
                     [](const ITileControl* a, const ITileControl* b) { return a->GetDiskAddr() < b->GetDiskAddr(); });
    for (ITileControl* control : dirty)
        if (ITile* tile = control->GetTile()) manager->write_tile(tile, control);
}

bool trans_mask_decode(uint32_t pixel, int16_t& t, int16_t& r, int16_t& g, int16_t& b) {
    RIP_getARGB(pixel, t, r, g, b);
    if (t == 0) return false;
    // The opacity scaled to 16 bits, 255 becoming 65535. With t = 128 it is 127 * 257 = 32639, so
    // a component of 0 gives 255 - 127 = 128. With t = 255 the result is white.
    const uint32_t weight = (255u - static_cast<uint32_t>(t)) * 257;
    for (int16_t* c : {&r, &g, &b})
        *c = static_cast<int16_t>(255 - (((255u - static_cast<uint32_t>(*c)) * weight + 32768) >> 16));
    return true;
}

void RIP_getARGB(uint32_t pixel, int16_t& a, int16_t& r, int16_t& g, int16_t& b) {
    a = static_cast<int16_t>(pixel >> 24);
    r = static_cast<int16_t>(pixel >> 16 & 0xFF);
    g = static_cast<int16_t>(pixel >> 8 & 0xFF);
    b = static_cast<int16_t>(pixel & 0xFF);
}

bool Qz_Equal(double a, double b) { return a > b - 1e-32 && b > a - 1e-32; }

picture_database::picture_database(const picture_database& other)
    : holder_(other.holder_), owner_(other.owner_), flag_(other.flag_) {
    if (holder_) ++holder_->count;
}

picture_database& picture_database::operator=(const picture_database& other) {
    PDBCountedPointer* holder = other.holder_;
    // Counted up before the release, so that assigning a handle to itself or to one with the same
    // holder cannot take the count to zero.
    if (holder) ++holder->count;
    const auto [owner, flag] = std::pair(other.owner_, other.flag_);
    release();
    holder_ = holder;
    owner_ = owner;
    flag_ = flag;
    return *this;
}

// The handle lets go first, so a second call does nothing. The database is null here when a handle
// has called dispose(), and then only the holder remains to be deleted.
void picture_database::release() {
    PDBCountedPointer* holder = std::exchange(holder_, nullptr);
    if (!holder || --holder->count > 0) return;
    if (holder->database && holder->database->IsValid()) holder->database->dispose_database();
    delete holder;
}

void picture_database::dispose() {
    if (valid()) {
        holder_->database->dispose_database();
        // The other handles share this holder, so they see the null and become invalid; the holder
        // lives until the last of them releases it.
        holder_->database = nullptr;
    }
    release();
}

void picture_database::set(IPictureDatabase* database) { holder_ = new PDBCountedPointer{database, 1}; }

// Shares a holder that exists already, or none. As with set(), the previous one is not counted
// down, so release it first.
void picture_database::assign(PDBCountedPointer* holder) {
    holder_ = holder;
    if (holder) ++holder->count;
}

// A grid that is empty or cannot be allocated shows in valid(), not in the result.
bool picture_database::new_database(picture_database& handle, picture* owner, int width, int height, uint32_t value,
                                    tile_data_type type, bool flag, double min, double max) {
    handle.release();
    auto* database = new IPictureDatabase;
    database->new_database(width, height, value, type, min, max);
    handle.set(database);
    handle.owner_ = owner;
    handle.flag_ = flag;
    return true;
}

bool picture_database::new_database(picture_database& handle, picture* owner, int width, int height,
                                    picture_database& model) {
    // Holds a count of its own, so the release below cannot dispose of the model. The model must
    // have a database, since its value, type and range are read from it.
    const picture_database pattern = model; // the two handles may be one
    handle.release();
    auto* database = new IPictureDatabase;
    database->new_database(width, height, pattern);
    handle.set(database);
    handle.owner_ = owner;
    handle.flag_ = pattern.flag_;
    return true;
}
