/*
 * Moves pixels and mask values between a caller's flat buffer and the square tiles of a picture
 * database. AlongRow, AlongColumn and OverRect clip a request to the grid and cut it into parts
 * that lie in one tile each, which the public methods then copy one by one. Plain reads answer for
 * a constant tile from its value without loading it, while writes load the tiles they touch. Mask
 * methods see a 32-bit cell as four one-byte values. ScanLineIter instead walks the tiles' own
 * cells, which stay locked from pb_get_scanline until ReleaseTiles.
 */
#include "RIPLib/Source/PicDB/DatabaseAccess.h"

#include <algorithm>
#include <cstring>
#include <utility>
#include <vector>

namespace {
constexpr int kMaskColumns = 4 * kTileSide; // mask values in a tile row

// The part of a request that lies in one tile: `count` entries from cell (y, x) of the tile on, and where they stand
// in the caller's buffer.
struct Segment {
    int tcol, trow;
    // In mask requests x counts one-byte values, otherwise cells.
    int y, x;
    int count;
    int at;
};

// Cuts a row of values into the parts that lie in the tiles of the grid. What lies outside is left out.
template <int kPerTile = kTileSide, typename Visit>
void AlongRow(const IPictureDatabase& db, int row, int col, int count, Visit visit) {
    if (row < 0 || row >= db.GetYTiles() * kTileSide) return;
    const int end = std::min(col + count, db.GetXTiles() * kPerTile);
    // A negative col starts the walk at 0, and at - col keeps the place in the buffer right: col
    // -3 with count 10 gives a first part with x 0 and at 3. A count of zero or less visits
    // nothing.
    for (int at = std::max(col, 0); at < end;) {
        const int x = at % kPerTile, n = std::min(kPerTile - x, end - at);
        visit(Segment{at / kPerTile, row / kTileSide, row % kTileSide, x, n, at - col});
        at += n;
    }
}

template <int kPerTile = kTileSide, typename Visit>
void AlongColumn(const IPictureDatabase& db, int row, int col, int count, Visit visit) {
    // kPerTile applies across only; downward a tile has kTileSide rows for pixels and masks alike.
    if (col < 0 || col >= db.GetXTiles() * kPerTile) return;
    const int end = std::min(row + count, db.GetYTiles() * kTileSide);
    for (int at = std::max(row, 0); at < end;) {
        const int y = at % kTileSide, n = std::min(kTileSide - y, end - at);
        visit(Segment{col / kPerTile, at / kTileSide, y, col % kPerTile, n, at - row});
        at += n;
    }
}

// Makes room in one go for the tiles that a reader is about to load. walk visits them all.
template <typename Walk>
void ReserveFor(const IPictureDatabase& db, Walk walk) {
    // This pass only counts and loads nothing. A constant tile is not absent, since ReadSegment
    // answers for it without its cells.
    int tiles = 0, absent = 0;
    walk([&](const Segment& s) {
        const ITileControl& control = *db.GetTileControl(s.trow * db.GetXTiles() + s.tcol);
        ++tiles;
        absent += !control.GetTile() && !control.IsConstant();
    });
    if (tiles > 1 && absent > 0) ITileManager::instance()->virtual_reserve_pages(absent);
}

// Hands the reader either the value that the whole tile holds, or the tile's cells from the segment's first one on.
template <typename Constant, typename Cells>
void ReadSegment(IPictureDatabase& db, const Segment& s, Constant constant, Cells cells) {
    // The cells callback gets the tile's first cell and must add s.y and s.x itself, unlike give
    // in WriteRow. If the tile can't be loaded, neither callback runs and the caller's entries
    // keep what they held.
    const ITileControl& control = *db.GetTileControl(s.trow * db.GetXTiles() + s.tcol);
    if (control.IsConstant()) return constant(control.GetConstValue());
    if (const ITile* tile = db.load_tile(s.tcol, s.trow, false, false)) cells(tile->GetData());
}

// Column 0 is the lowest byte, which is also the order MaskRow's bytes have in memory on a
// little-endian machine. The two must agree, or a constant tile would read differently from a
// loaded one with the same cells.
uint8_t MaskByte(uint32_t cell, int column) { return static_cast<uint8_t>(cell >> 8 * (column % 4)); }
const uint8_t* MaskRow(const uint32_t* cells, const Segment& s) {
    // The row is stepped in cells before the cast and x in bytes after it; adding x before the
    // cast would move four values at a time.
    return reinterpret_cast<const uint8_t*>(cells + s.y * kTileSide) + s.x;
}
uint8_t* MaskRow(uint32_t* cells, const Segment& s) {
    return reinterpret_cast<uint8_t*>(cells + s.y * kTileSide) + s.x;
}

// The other three bytes stay. Putting 0xAB at offset 2 of 0x11223344 gives 0x11AB3344. The offset
// must be 0 to 3, as a shift by 32 or more is undefined.
void PutByte(uint32_t& entry, int offset, uint8_t value) {
    entry = (entry & ~(0xFFu << 8 * offset)) | static_cast<uint32_t>(value) << 8 * offset;
}
uint8_t TakeByte(uint32_t entry, int offset) { return static_cast<uint8_t>(entry >> 8 * offset); }

void CopyFromTiles(IPictureDatabase& db, int row, int col, int count, uint32_t* buf) {
    AlongRow(db, row, col, count, [&](const Segment& s) {
        ReadSegment(
            db, s, [&](uint32_t value) { std::fill_n(buf + s.at, s.count, value); },
            [&](const uint32_t* cells) {
                std::memcpy(buf + s.at, cells + s.y * kTileSide + s.x, s.count * sizeof(uint32_t));
            });
    });
}

void CopyColumnFromTiles(IPictureDatabase& db, int row, int col, int count, uint32_t* buf) {
    AlongColumn(db, row, col, count, [&](const Segment& s) {
        ReadSegment(
            db, s, [&](uint32_t value) { std::fill_n(buf + s.at, s.count, value); },
            [&](const uint32_t* cells) {
                const uint32_t* from = cells + s.y * kTileSide + s.x;
                // Neighbours in a column lie a whole tile row apart in the tile but side by side
                // in the buffer.
                for (int i = 0; i < s.count; ++i)
                    buf[s.at + i] = from[i * kTileSide];
            });
    });
}

// Fills the entries whose position along the line lies outside 0 to size.
void FillOutside(int start, int count, int size, uint32_t value, uint32_t* buf) {
    // With start -3, count 10 and size 5, before is 3 and inside_end is 8, so entries 0 to 2 and 8
    // to 9 are filled. The count must not be negative, because std::clamp needs its bounds in
    // order; the callers return early for that.
    const int before = std::clamp(-start, 0, count), inside_end = std::clamp(size - start, before, count);
    std::fill_n(buf, before, value);
    std::fill(buf + inside_end, buf + count, value);
}

template <typename Give>
void WriteRow(IPictureDatabase& db, int row, int col, int count, Give give) {
    AlongRow(db, row, col, count, [&](const Segment& s) {
        // A tile that can't be loaded is skipped and the rest of the row is still written.
        if (ITile* tile = db.load_tile(s.tcol, s.trow, true, false))
            give(tile->GetData() + s.y * kTileSide + s.x, s.at, s.count);
    });
}

// Replaces the bits of the mask only.
void PutBits(IPictureDatabase& db, int row, int col, int count, const uint32_t* buf, uint32_t mask) {
    WriteRow(db, row, col, count, [=](uint32_t* cells, int at, int n) {
        for (int i = 0; i < n; ++i)
            cells[i] = (cells[i] & ~mask) | (buf[at + i] & mask);
    });
}
} // namespace

void IPictureDatabase::pb_get(int row, int col, int count, uint32_t* buf) {
    if (!valid_) return;
    // Skips the counting walk when the run starts and ends in the same tile column, where there is
    // nothing to reserve. Entries outside the grid are left as they were; pb_get_extended is the
    // variant that fills them.
    if (col / kTileSide != (col + count - 1) / kTileSide)
        ReserveFor(*this, [&](auto visit) { AlongRow(*this, row, col, count, visit); });
    CopyFromTiles(*this, row, col, count, buf);
}

void IPictureDatabase::pb_put(int row, int col, int count, const uint32_t* buf) {
    WriteRow(*this, row, col, count,
             [=](uint32_t* cells, int at, int n) { std::memcpy(cells, buf + at, n * sizeof(uint32_t)); });
}

void IPictureDatabase::pb_put_nomask(int row, int col, int count, const uint32_t* buf) {
    PutBits(*this, row, col, count, buf, 0x00FFFFFF);
}

void IPictureDatabase::pb_put_alpha(int row, int col, int count, const uint32_t* buf) {
    PutBits(*this, row, col, count, buf, 0xFF000000);
}

void IPictureDatabase::pb_get_extended(int row, int col, int count, uint32_t* buf) {
    if (count <= 0) return;
    // With no valid database or a row off the grid, no entry has a tile behind it, so the whole
    // run takes the background value.
    if (!valid_ || row < 0 || row >= y_tiles_ * kTileSide) {
        std::fill_n(buf, count, const_value_);
        return;
    }
    // This fills just the entries that CopyFromTiles leaves out, so the two writes don't overlap.
    FillOutside(col, count, x_tiles_ * kTileSide, const_value_, buf);
    CopyFromTiles(*this, row, col, count, buf);
}

void IPictureDatabase::pb_get_column(int row, int col, int count, uint32_t* buf) {
    if (!valid_) return;
    ReserveFor(*this, [&](auto visit) { AlongColumn(*this, row, col, count, visit); });
    CopyColumnFromTiles(*this, row, col, count, buf);
}

void IPictureDatabase::pb_put_column(int row, int col, int count, const uint32_t* buf) {
    AlongColumn(*this, row, col, count, [&](const Segment& s) {
        ITile* tile = load_tile(s.tcol, s.trow, true, false);
        if (!tile) return;
        uint32_t* to = tile->GetData() + s.y * kTileSide + s.x;
        for (int i = 0; i < s.count; ++i)
            to[i * kTileSide] = buf[s.at + i];
    });
}

void IPictureDatabase::pb_get_column_extended(int row, int col, int count, uint32_t* buf) {
    if (count <= 0) return;
    if (!valid_ || col < 0 || col >= x_tiles_ * kTileSide) {
        std::fill_n(buf, count, const_value_);
        return;
    }
    // The row is the position along the line here, so the limit is the grid's height.
    FillOutside(row, count, y_tiles_ * kTileSide, const_value_, buf);
    CopyColumnFromTiles(*this, row, col, count, buf);
}

namespace {
// Walks the tiles that a rectangle touches; visit gets the tile, the rectangle's part in it and its place in the
// buffer, and answers false to stop.
template <typename Visit>
void OverRect(const IPictureDatabase& db, const Rect* r, Visit visit) {
    // The width of the unclipped rectangle is the buffer's row length. Clipping therefore moves
    // the start but not the stride: with left -2 and top 0, cell (0, 0) stands at entry 2.
    const int width = r->right - r->left;
    const int top = std::max<int>(r->top, 0), left = std::max<int>(r->left, 0);
    const int bottom = std::min<int>(r->bottom, db.GetYTiles() * kTileSide);
    const int right = std::min<int>(r->right, db.GetXTiles() * kTileSide);
    // The height is set at the top of the body, before the loop's step uses it. The first band
    // runs to the next tile edge, later ones cover whole tiles, and the last stops at bottom.
    for (int y = top, height; y < bottom; y += height) {
        height = std::min(kTileSide - y % kTileSide, bottom - y);
        for (int x = left, n; x < right; x += n) {
            n = std::min(kTileSide - x % kTileSide, right - x);
            const ptrdiff_t at = static_cast<ptrdiff_t>(y - r->top) * width + (x - r->left);
            if (!visit(x, y, n, height, at)) return;
        }
    }
}
} // namespace

void IPictureDatabase::pb_get_rect(const Rect* r, uint32_t* buf) {
    if (!valid_) return;
    const int width = r->right - r->left;
    OverRect(*this, r, [&](int x, int y, int n, int height, ptrdiff_t at) {
        const ITileControl& control = controls_[y / kTileSide * x_tiles_ + x / kTileSide];
        if (control.IsConstant()) {
            for (int i = 0; i < height; ++i)
                std::fill_n(buf + at + i * width, n, control.GetConstValue());
            return true;
        }
        const ITile* tile = load_tile(x / kTileSide, y / kTileSide, false, false);
        // Ends the whole read, so the parts not yet visited keep what the buffer held. The row and
        // column readers go on to the next tile instead.
        if (!tile) return false;
        const uint32_t* cells = tile->GetData() + y % kTileSide * kTileSide + x % kTileSide;
        for (int i = 0; i < height; ++i)
            std::memcpy(buf + at + i * width, cells + i * kTileSide, n * sizeof(uint32_t));
        return true;
    });
}

void IPictureDatabase::pb_put_rect(const Rect* r, const uint32_t* buf) {
    const int width = r->right - r->left;
    OverRect(*this, r, [&](int x, int y, int n, int height, ptrdiff_t at) {
        // True when the part covers the tile completely, so that none of its old cells survive the
        // copy below.
        const bool whole = n == kTileSide && height == kTileSide;
        ITile* tile = load_tile(x / kTileSide, y / kTileSide, true, whole);
        if (!tile) return false;
        uint32_t* cells = tile->GetData() + y % kTileSide * kTileSide + x % kTileSide;
        for (int i = 0; i < height; ++i)
            std::memcpy(cells + i * kTileSide, buf + at + i * width, n * sizeof(uint32_t));
        return true;
    });
}

uint32_t IPictureDatabase::GetPixel(int row, int col) {
    // Stays 0 when the database is not valid, the position is off the grid or the tile can't be
    // loaded; const_value_ plays no part.
    uint32_t value = 0;
    if (valid_) CopyFromTiles(*this, row, col, 1, &value);
    return value;
}

namespace {
// Mask values of a row or column. put and take get the entry's place in the caller's buffer.
template <bool kDown, typename Visit>
void AlongMasks(const IPictureDatabase& db, int row, int col, int count, Visit visit) {
    // The direction is fixed at compile time. Either way col counts mask values, four to a cell.
    if constexpr (kDown)
        AlongColumn<kMaskColumns>(db, row, col, count, std::move(visit));
    else
        AlongRow<kMaskColumns>(db, row, col, count, std::move(visit));
}

template <bool kDown = false, typename Put>
void ReadMasks(IPictureDatabase& db, int row, int col, int count, Put put) {
    if (!db.IsValid()) return;
    // One row down in a tile is kMaskColumns bytes further on.
    constexpr int kStep = kDown ? kMaskColumns : 1;
    ReserveFor(db, [&](auto visit) { AlongMasks<kDown>(db, row, col, count, visit); });
    AlongMasks<kDown>(db, row, col, count, [&](const Segment& s) {
        ReadSegment(
            db, s,
            [&](uint32_t value) {
                // Going down, the column and so the byte stay the same; going across, the byte
                // changes with each entry and repeats after four.
                for (int i = 0; i < s.count; ++i)
                    put(s.at + i, MaskByte(value, kDown ? s.x : s.x + i));
            },
            [&](const uint32_t* cells) {
                const uint8_t* from = MaskRow(cells, s);
                for (int i = 0; i < s.count; ++i)
                    put(s.at + i, from[i * kStep]);
            });
    });
}

template <bool kDown = false, typename Take>
void WriteMasks(IPictureDatabase& db, int row, int col, int count, Take take) {
    constexpr int kStep = kDown ? kMaskColumns : 1;
    AlongMasks<kDown>(db, row, col, count, [&](const Segment& s) {
        ITile* tile = db.load_tile(s.tcol, s.trow, true, false);
        if (!tile) return;
        uint8_t* to = MaskRow(tile->GetData(), s);
        // take is asked by buffer place, so entries that fall outside the grid are not read.
        for (int i = 0; i < s.count; ++i)
            to[i * kStep] = take(s.at + i);
    });
}
} // namespace

void IPictureDatabase::pb_get_mask_packed(int row, int col, int count, uint8_t* buf, bool invert) {
    if (!valid_) return;
    ReserveFor(*this, [&](auto visit) { AlongMasks<false>(*this, row, col, count, visit); });
    AlongMasks<false>(*this, row, col, count, [&](const Segment& s) {
        uint8_t* out = buf + s.at;
        ReadSegment(
            *this, s,
            [&](uint32_t value) {
                const auto all = static_cast<uint8_t>(value);
                // When all four bytes are equal, as in 0x80808080, the start column doesn't matter
                // and one fill does. A value such as 0x000000FF needs the loop, which begins at
                // the byte that belongs to s.x.
                if (value == all * 0x01010101u) return void(std::fill_n(out, s.count, all));
                for (int i = 0; i < s.count; ++i)
                    out[i] = MaskByte(value, s.x + i);
            },
            [&](const uint32_t* cells) { std::copy_n(MaskRow(cells, s), s.count, out); });
        // Flips the bytes in the caller's buffer after the copy, so the tile itself is unchanged.
        if (invert) std::transform(out, out + s.count, out, [](uint8_t value) { return value ^ 0xFF; });
    });
}

void IPictureDatabase::pb_put_mask_packed(int row, int col, int count, const uint8_t* buf) {
    WriteMasks(*this, row, col, count, [=](int i) { return buf[i]; });
}

void IPictureDatabase::pb_get_mask(int row, int col, int count, uint32_t* buf, int offset, bool invert) {
    const uint8_t flip = invert ? 0xFF : 0;
    // Only the byte at offset changes in each entry, so several calls with different offsets can
    // gather up to four masks in one buffer.
    ReadMasks(*this, row, col, count, [=](int i, uint8_t value) { PutByte(buf[i], offset, value ^ flip); });
}

void IPictureDatabase::pb_put_mask(int row, int col, int count, const uint32_t* buf, int offset, bool invert) {
    const uint8_t flip = invert ? 0xFF : 0;
    // XOR with 0xFF is its own inverse, so a mask read and put back with the same offset and
    // invert comes out as it was.
    WriteMasks(*this, row, col, count, [=](int i) { return static_cast<uint8_t>(TakeByte(buf[i], offset) ^ flip); });
}

void IPictureDatabase::pb_get_mask_column(int row, int col, int count, uint32_t* buf, int offset) {
    ReadMasks<true>(*this, row, col, count, [=](int i, uint8_t value) { PutByte(buf[i], offset, value); });
}

void IPictureDatabase::pb_put_mask_column(int row, int col, int count, const uint32_t* buf, int offset) {
    WriteMasks<true>(*this, row, col, count, [=](int i) { return TakeByte(buf[i], offset); });
}

uint32_t IPictureDatabase::GetMaskPixel(int row, int col) {
    uint8_t value = 0;
    pb_get_mask_packed(row, col, 1, &value, false);
    // The mask value lands in the top byte with the colour bits zero; off the grid the result is
    // 0.
    return static_cast<uint32_t>(value) << 24;
}

void IPictureDatabase::invert_mask_database(int height, int width) {
    // The width is in mask values, so the grid's limit is kMaskColumns per tile.
    width = std::min(width, x_tiles_ * kMaskColumns);
    height = std::min(height, y_tiles_ * kTileSide);
    for (int top = 0; top < height; top += kTileSide)
        for (int left = 0; left < width; left += kMaskColumns) {
            ITile* tile = load_tile(left / kMaskColumns, top / kTileSide, true, false);
            if (!tile) continue;
            // The last tile in each direction is inverted only up to the given size; values beyond
            // it stay as they are.
            for (int y = 0; y < std::min(kTileSide, height - top); ++y) {
                auto* values = reinterpret_cast<uint8_t*>(tile->GetData() + y * kTileSide);
                for (int x = 0; x < std::min(kMaskColumns, width - left); ++x)
                    values[x] ^= 0xFF;
            }
        }
}

void IPictureDatabase::FillExtraData(int width, int height, uint32_t value) {
    // Here width and height are in cells, and the grid's size is rounded up to whole tiles; the
    // cells between the two get the value.
    const int columns = x_tiles_ * kTileSide, rows = y_tiles_ * kTileSide;
    if (width == columns && height == rows) return;
    const std::vector<uint32_t> line(columns, value);
    for (int y = 0; y < rows; ++y) {
        // Rows inside the picture are filled from width to the right edge, rows below it from
        // column 0. One line of the full grid width serves both, since pb_put reads from its
        // start.
        const int from = y < height ? width : 0;
        pb_put(y, from, columns - from, line.data());
    }
}

void IPictureDatabase::pb_get_scanline(int row, int col, int count, uint32_t* buf, ScanLineIter& it) {
    // A run touches at most count / kTileSide + 2 tiles, and background may stand before and after
    // them, which makes the 4. Init also lets go of the tiles from an earlier use of the iterator.
    it.Init(static_cast<unsigned>(std::max(count, 0)) / kTileSide + 4);
    if (count <= 0) return;
    int done = 0; // entries that have their segment
    // Background goes into buf and the iterator points there, so buf must live as long as the
    // iterator is used. The segment gets a null tile, which tells ReleaseTiles that there is
    // nothing to unlock.
    const auto background_to = [&](int end) {
        if (end <= done) return;
        std::fill(buf + done, buf + end, const_value_);
        it.Add(buf + done, buf + end, nullptr);
        done = end;
    };
    if (valid_)
        AlongRow(*this, row, col, count, [&](const Segment& s) {
            // Covers the entries left of the grid before the first tile. Segments must be added in
            // order and without gaps, because the iterator finds an entry by counting through
            // them.
            background_to(s.at);
            const bool constant = controls_[s.trow * x_tiles_ + s.tcol].IsConstant();
            // The iterator needs real cells to point at, so a constant tile is loaded too, with
            // the flag that the writers pass.
            ITile* tile = load_tile(s.tcol, s.trow, constant, false);
            if (!tile) return background_to(s.at + s.count);
            // Paired with the Unlock in ReleaseTiles. The segment points straight into the tile's
            // cells, without a copy.
            tile->Lock();
            uint32_t* cells = tile->GetData() + s.y * kTileSide + s.x;
            it.Add(cells, cells + s.count, tile);
            done = s.at + s.count;
        });
    // Fills what lies right of the grid, or the whole line when no tile was visited.
    background_to(count);
    // Comes after the last Add, since it sets the current position from the first segment.
    it.Reset();
}

// Shared by all iterators: an access past the end lands here, so a write there is harmless to the
// picture but a later read may see it.
uint32_t ScanLineIter::dummy_ = 0;

void ScanLineIter::Init(unsigned n) {
    // Must come before the array is replaced, because the locked tiles are known only from the old
    // segments.
    ReleaseTiles();
    if (capacity_ < n) {
        // Segment is the iterator's own type here, with begin, end and tile. The array only grows;
        // one that is large enough is used again.
        heap_.reset(new Segment[n]);
        segments_ = heap_.get();
        capacity_ = n;
    }
}

void ScanLineIter::ReleaseTiles() {
    for (int i = 0; i < n_segments_; ++i)
        if (segments_[i].tile) segments_[i].tile->Unlock();
    // A count of zero keeps a second call from unlocking the same tiles twice.
    n_segments_ = 0;
    segment_ = 0;
    cur_ = end_ = &dummy_;
}

void ScanLineIter::Reset() {
    // Returns to the start with the tiles still locked, so a line can be walked again.
    segment_ = 0;
    if (n_segments_ == 0) return;
    cur_ = segments_[0].begin;
    end_ = segments_[0].end;
}

void ScanLineIter::operator+=(int n) {
    // Landing exactly on a segment's end moves to the next one's start. With 5 entries left, a
    // step of 7 goes on to entry 2 of the next segment. Running out leaves segment_ equal to
    // n_segments_, and operator[] then answers with dummy_.
    while (segment_ < n_segments_ && n >= end_ - cur_) {
        n -= static_cast<int>(end_ - cur_);
        if (++segment_ == n_segments_) return;
        cur_ = segments_[segment_].begin;
        end_ = segments_[segment_].end;
    }
    cur_ += n;
}

uint32_t* ScanLineIter::operator[](int k) {
    const uint32_t* at = cur_;
    const uint32_t* end = end_;
    // Looks ahead from the current position without moving it, using the same count as operator+=.
    // An index past the last segment gets dummy_.
    for (int i = segment_; i < n_segments_;) {
        if (k < end - at) return const_cast<uint32_t*>(at) + k;
        k -= static_cast<int>(end - at);
        if (++i == n_segments_) break;
        at = segments_[i].begin;
        end = segments_[i].end;
    }
    return &dummy_;
}
