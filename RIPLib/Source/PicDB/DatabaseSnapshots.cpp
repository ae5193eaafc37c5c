// Undo snapshots: pairs of databases with the same grid, a live one and one that keeps what was there before a change.
#include "RIPLib/Source/PicDB/PictureDatabase.h"

#include <algorithm>
#include <cstring>
#include <utility>

namespace {
// Flipping the bits that differ in both controls exchanges them: if only a has the flag, a loses
// it and b gains it. Flags outside the mask stay put.
void SwapFlags(ITileControl& a, ITileControl& b, uint32_t mask) {
    const uint32_t different = (a.GetFlags() ^ b.GetFlags()) & mask;
    a.SetFlags(a.GetFlags() ^ different);
    b.SetFlags(b.GetFlags() ^ different);
}

// Exchanges the places in the temporary file without moving their contents. Flag and address go
// together, as the flag tells whether there is a slot. Doing it twice restores the start.
void SwapSlots(ITileControl& a, ITileControl& b) {
    SwapFlags(a, b, kTileHasSlot);
    const uint64_t address = a.GetDiskAddr();
    a.SetDiskAddr(b.GetDiskAddr());
    b.SetDiskAddr(address);
}

// A tile of one value is kept as that value, without memory. False for any other.
bool KeepConstant(const ITileControl& live, ITileControl& kept) {
    if (!live.IsConstant() || live.GetFlag(kTileAliased | kTileDiskFull)) return false;
    // A kept position with a buffer or slot of its own is refused, since the constant would leave
    // that storage behind. The callers then make a full copy.
    if (kept.GetTile() || kept.GetFlag(kTileHasSlot | kTileDiskFull)) return false;
    kept.SetConstantValue(live.GetConstValue());
    kept.SetFlag(kTileConstant);
    return true;
}

// Copies a resident tile into the undo database.
bool KeepCopy(ITile* live, IPictureDatabase* undo, int tcol, int trow) {
    const bool locked = live->GetFlag(kTileLocked);
    // Loading the undo tile may need a buffer, and the lock keeps the live tile from being chosen
    // for it. A lock that was there before is left in place for its holder.
    live->Lock();
    ITile* copy = undo->load_tile(tcol, trow, true, true);
    if (!locked) live->Unlock();
    if (!copy) return false;
    std::memcpy(copy->GetData(), live->GetData(), kTileBytes);
    return true;
}
} // namespace

// Keeps the old contents by handing the live tile's slot to the undo position, so no cells are
// copied. Each check and flush comes before the swap: false means that no slot has changed hands.
bool ITileControl::alias_tile_for_undo(ITileControl* live, ITileControl* undo) {
    ITileManager* manager = ITileManager::instance();
    if (!manager->GetTempFileOpen() || live->GetFlag(kTileDiskFull) || undo->GetFlag(kTileDiskFull)) return false;
    if (undo->GetTile() && !manager->flush_tile(undo->GetTile(), true)) return false;
    ITile* resident = live->GetTile();
    // The slot must hold the current cells before undo gets it. After the swap, a flush would
    // write them into the slot that came from undo.
    if (resident && resident->GetFlag(kTileDirty) && !manager->flush_tile(resident, false)) return false;

    SwapSlots(*live, *undo);
    // The constant is copied, not exchanged, because the live position still shows the same value
    // until it is changed.
    undo->SetConstantValue(live->GetConstValue());
    undo->SetFlags((undo->GetFlags() & ~kTileConstant) | (live->GetFlags() & kTileConstant));
    live->SetFlag(kTileAliased);
    return true;
}

// The same swap gives the slot back. An undo buffer is flushed first, while the position still has
// its own slot.
bool ITileControl::unalias_tile_for_undo(ITileControl* live, ITileControl* undo) {
    ITileManager* manager = ITileManager::instance();
    if (!manager->GetTempFileOpen() || !live->IsAliased()) return false;
    if (undo->GetTile() && !manager->flush_tile(undo->GetTile(), true)) return false;
    SwapSlots(*live, *undo);
    live->ClearFlag(kTileAliased);
    return true;
}

bool IPictureDatabase::alias_db(bool alias, IPictureDatabase* undo, int first_row, int first_col, int last_row,
                                int last_col) {
    if (alias) {
        alias_ = undo;
        undo->aliased_by_ = this;
        // A range of more than a third of the pool is flushed in one go rather than tile by tile:
        // 100 tiles do so in a pool of 200, as 300 > 200, but not in one of 300.
        if (3 * (last_row - first_row + 1) * (last_col - first_col + 1) > ITileManager::instance()->get_n_tiles())
            flush_database();
    }
    for (int r = first_row; r <= last_row; ++r)
        for (int c = first_col; c <= last_col; ++c) {
            // One index serves both databases, so their grids must be equally wide. The last row
            // and column are included.
            const int index = r * x_tiles_ + c;
            if (alias) {
                if (!ITileControl::alias_tile_for_undo(&controls_[index], &undo->controls_[index])) return false;
            } else if (!KeepConstant(controls_[index], undo->controls_[index])) {
                ITile* live = load_tile(c, r, false, false);
                if (!live || !KeepCopy(live, undo, c, r)) return false;
            }
            // Marked only once the contents are kept. When a later tile fails, the earlier ones
            // keep their marks and the links stay set.
            undo->controls_[index].SetUndone();
        }
    return true;
}

void IPictureDatabase::TouchTile(IPictureDatabase* undo, int tcol, int trow) {
    if (!valid_ || tcol < 0 || trow < 0 || tcol >= x_tiles_ || trow >= y_tiles_) return;
    // The undo grid may be smaller. A tile outside it is still loaded for writing, but nothing is
    // kept of it.
    const bool inside = tcol < undo->x_tiles_ && trow < undo->y_tiles_;
    ITileControl* kept = inside ? &undo->controls_[trow * undo->x_tiles_ + tcol] : nullptr;
    // Tried before loading for writing, while the live position can still be constant. The undone
    // mark makes sure that later touches do not replace the first contents kept.
    if (kept && !kept->IsUndone() && KeepConstant(controls_[trow * x_tiles_ + tcol], *kept)) kept->SetUndone();
    ITile* live = load_tile(tcol, trow, true, false);
    if (live && kept && !kept->IsUndone() && KeepCopy(live, undo, tcol, trow)) kept->SetUndone();
}

int32_t IPictureDatabase::cleanup_aliased_pdb() {
    IPictureDatabase* live = aliased_by_;
    if (!live || !live->alias_) return 0;
    int32_t refused = 0, changed = 0;
    for (int r = 0; r < y_tiles_; ++r)
        for (int c = 0; c < x_tiles_; ++c) {
            ITileControl& position = live->controls_[r * x_tiles_ + c];
            ITileControl& kept = controls_[r * x_tiles_ + c];
            // No longer sharing its slot, this position keeps its undone mark and counts as
            // changed.
            if (!position.IsAliased()) {
                ++changed;
                continue;
            }
            // When the slot cannot be returned, the contents are copied back instead.
            if (ITileControl::unalias_tile_for_undo(&position, &kept) || live->load_tile(c, r, true, false))
                kept.ClearUndone();
            else
                ++refused;
        }
    // Positions that are still aliased find their contents through the link.
    if (refused == 0) {
        live->alias_ = nullptr;
        aliased_by_ = nullptr;
    }
    // With a pool of 100 tiles, 51 changed positions bring on the flush and 50 do not.
    if (2 * changed > ITileManager::instance()->get_n_tiles()) live->flush_database();
    return refused;
}

void IPictureDatabase::pb_get_combined(IPictureDatabase* live, int row, int col, int count, uint32_t* buf) {
    // A row outside the grid leaves buf as it is, and so do columns outside it for their part of
    // buf.
    if (row < 0 || row >= y_tiles_ * kTileSide) return;
    const int end = std::min(col + count, x_tiles_ * kTileSide);
    for (int at = std::max(col, 0); at < end;) {
        // Cuts the run at tile borders, since each tile may come from the other database. With
        // tiles 100 wide, 200 cells from column 130 are read as 70, 100 and 30.
        const int n = std::min(kTileSide - at % kTileSide, end - at);
        const bool kept = controls_[row / kTileSide * x_tiles_ + at / kTileSide].IsUndone();
        (kept ? this : live)->pb_get(row, at, n, buf + at - col);
        at += n;
    }
}

void IPictureDatabase::SwapTileArrays(IPictureDatabase* undo, bool packed, Rect& r) {
    // A cell of a packed plane holds four mask values, so a tile spans four times as many columns.
    const int width = packed ? 4 * kTileSide : kTileSide;
    const auto low = [](int16_t& edge, int value) { edge = static_cast<int16_t>(std::min<int>(edge, value)); };
    const auto high = [](int16_t& edge, int value) { edge = static_cast<int16_t>(std::max<int>(edge, value)); };
    for (int trow = 0; trow < undo->y_tiles_; ++trow)
        for (int tcol = 0; tcol < undo->x_tiles_; ++tcol) {
            // The marks are not part of the swap, so a second call puts everything back. The
            // rectangle only grows from what the caller passed in.
            if (!undo->controls_[trow * undo->x_tiles_ + tcol].IsUndone()) continue;
            swap_tile_identities(tcol, trow, undo, tcol, trow);
            low(r.top, trow * kTileSide);
            high(r.bottom, trow * kTileSide + kTileSide);
            low(r.left, tcol * width);
            high(r.right, tcol * width + width);
        }
}

void IPictureDatabase::swap_tile_identities(int tcol, int trow, IPictureDatabase* other, int other_tcol,
                                            int other_trow) {
    ITileControl& a = controls_[trow * x_tiles_ + tcol];
    ITileControl& b = other->controls_[other_trow * other->x_tiles_ + other_tcol];
    SwapSlots(a, b);
    SwapFlags(a, b, kTileConstant);
    const uint32_t value = a.GetConstValue();
    a.SetConstantValue(b.GetConstValue());
    b.SetConstantValue(value);

    ITile* tile = a.GetTile();
    // A resident tile points back to its control, database and rectangle. All three must follow
    // the move, or it would still refer to the position it left. Null just empties the position.
    const auto attach = [](ITile* moved, ITileControl& to, IPictureDatabase* database, int c, int r) {
        to.RSetTile(moved);
        if (!moved) return;
        moved->SetControl(&to);
        moved->SetPdb(database);
        moved->SetRect(TileRect(c, r));
    };
    attach(b.GetTile(), a, this, tcol, trow);
    attach(tile, b, other, other_tcol, other_trow);
}

Rect IPictureDatabase::GetUndoneRect() {
    // Starts inside out, so that the first tile sets every edge. Without undone tiles it is
    // returned like this, with top greater than bottom.
    Rect bounds{32767, 32767, -32767, -32767};
    for (int trow = 0; trow < y_tiles_; ++trow)
        for (int tcol = 0; tcol < x_tiles_; ++tcol) {
            if (!controls_[trow * x_tiles_ + tcol].IsUndone()) continue;
            const Rect r = TileRect(tcol, trow);
            bounds = {std::min(bounds.top, r.top), std::min(bounds.left, r.left), std::max(bounds.bottom, r.bottom),
                      std::max(bounds.right, r.right)};
        }
    return bounds;
}
