/*
 * Works on the top byte of each pixel in an area and leaves the colour bits alone. The public
 * functions cut the area into one Part per pixel tile, and row helpers do the work inside it.
 * Positions of one constant value are read and, where possible, changed in their ITileControl
 * without loading a buffer. KeepTopBytes packs the bytes into a mask database, four pixel tiles to
 * one mask tile, and RestoreTopBytes writes them back by the same mapping, so both need the same
 * tile layout.
 */
#include "RIPLib/Source/PicDB/TopBytes.h"

#include "RIPLib/Source/PicDB/PictureDatabase.h"
#include "RIPLib/Source/Raster/EachProcessor.h"
#include "RIPLib/Source/Raster/PixelWords.h"

#include <algorithm>
#include <optional>

namespace {

// A mask tile's row has 240 cells of 4 bytes, thus 960 masks, enough for four rows of 240 pixels.
constexpr int kTilesOfMask = 4; // pixel tiles side by side that one tile of masks serves
constexpr uint32_t kEachByte = 0x01010101;

// What an area has of a tile.
struct Part {
    int tcol, trow;
    int left, top, right, bottom; // within the tile

    int width() const { return right - left; }
    bool IsWhole() const { return width() == kTileSide && bottom - top == kTileSide; }
    // The index is not checked; PartOf rejects tiles beyond the database before it makes a part.
    ITileControl& In(IPictureDatabase& db) const { return *db.GetTileControl(trow * db.GetXTiles() + tcol); }
    // The byte column within a mask tile's row: tile column 6 with left 10 gives 2 * 240 + 10 =
    // 490.
    int MaskColumn() const { return tcol % kTilesOfMask * kTileSide + left; }
    ITile* Load(IPictureDatabase& db, bool to_change) const { return db.load_tile(tcol, trow, to_change, false); }
};

std::optional<Part> PartOf(const IPictureDatabase& db, const Rect& area, int tcol, int trow) {
    if (tcol >= db.GetXTiles() || trow >= db.GetYTiles()) return std::nullopt;
    // Turns a database coordinate into one within the tile, cut to its edges. An area from 100 to
    // 500 becomes 100 to 240 in tile 0, 0 to 240 in tile 1 and 0 to 20 in tile 2.
    const auto within = [](int at, int tile) { return std::clamp(at - tile * kTileSide, 0, kTileSide); };
    const Part part{tcol,
                    trow,
                    within(area.left, tcol),
                    within(area.top, trow),
                    within(area.right, tcol),
                    within(area.bottom, trow)};
    return part.left < part.right && part.top < part.bottom ? std::optional(part) : std::nullopt;
}

template <typename Visit>
void ForParts(IPictureDatabase& db, const Rect& area, Visit visit) {
    // Right and bottom are exclusive, and negative starts are raised to tile 0. Tiles beyond the
    // database are still visited here but yield no part.
    for (int trow = std::max(area.top / kTileSide, 0); trow * kTileSide < area.bottom; ++trow)
        for (int tcol = std::max(area.left / kTileSide, 0); tcol * kTileSide < area.right; ++tcol)
            if (const std::optional<Part> part = PartOf(db, area, tcol, trow)) visit(*part);
}

// Keeps a tile in memory while others are loaded.
class Held {
public:
    // The lock is a flag without a count, so a tile that was locked before must stay locked
    // afterwards. Null counts as locked, which keeps the destructor from touching it.
    explicit Held(ITile* tile) : tile_(tile), was_locked_(!tile || tile->GetFlag(kTileLocked)) {
        if (tile) tile->Lock();
    }
    Held(const Held&) = delete;
    Held& operator=(const Held&) = delete;
    ~Held() {
        if (!was_locked_) tile_->Unlock();
    }

private:
    ITile* tile_;
    bool was_locked_;
};

// Whether an empty position can take another value for all its pixels.
bool IsFree(const ITileControl& position) {
    // A resident buffer would keep the old pixels if only the constant changed, and an aliased
    // position has its contents elsewhere, so neither may take the short way.
    return position.IsConstant() && !position.GetTile() && !position.GetFlag(kTileAliased | kTileDiskFull);
}

EACH_PROCESSOR
bool RowIsEven(const uint32_t* cells, int count, uint32_t value) {
    // Differences are gathered over the whole row instead of ending at the first, which keeps
    // branches out of the loop. Colour bits may differ freely.
    uint32_t difference = 0;
    for (int i = 0; i < count; ++i)
        difference |= cells[i] ^ value;
    return (difference & kTopBits) == 0;
}

EACH_PROCESSOR
void PackRow(const uint32_t* cells, int count, uint8_t* bytes) {
    for (int i = 0; i < count; ++i)
        bytes[i] = static_cast<uint8_t>(cells[i] >> 24);
}

EACH_PROCESSOR
bool RowHolds(const uint32_t* cells, int count, const uint8_t* bytes) {
    uint32_t difference = 0;
    for (int i = 0; i < count; ++i)
        difference |= (cells[i] >> 24) ^ bytes[i];
    return difference == 0;
}

EACH_PROCESSOR
void UnpackRow(const uint8_t* bytes, int count, uint32_t* cells) {
    for (int i = 0; i < count; ++i)
        cells[i] = (cells[i] & kColourBits) | uint32_t{bytes[i]} << 24;
}

EACH_PROCESSOR
void FillRow(uint32_t* cells, int count, uint32_t top) {
    for (int i = 0; i < count; ++i)
        cells[i] = (cells[i] & kColourBits) | top;
}

EACH_PROCESSOR
void InvertRow(uint32_t* cells, int count) {
    for (int i = 0; i < count; ++i)
        cells[i] ^= kTopBits;
}

// Calls row with the part's first cell in each row and the row's number within the tile, and stops
// at the first false. Callers that change cells return true to reach every row.
template <typename Cells, typename Row>
bool AllRows(const Part& part, Cells* cells, Row row) {
    for (int y = part.top; y < part.bottom; ++y)
        if (!row(cells + y * kTileSide + part.left, y)) return false;
    return true;
}

// The one value of a part, if it has one. A part that cannot be read has none.
std::optional<uint8_t> EvenValue(IPictureDatabase& pixels, const Part& part) {
    // A constant position answers for any part of it without a load.
    if (const ITileControl& position = part.In(pixels); position.IsConstant())
        return static_cast<uint8_t>(top_byte(position.GetConstValue()));
    const ITile* tile = part.Load(pixels, false);
    if (!tile) return std::nullopt;
    const uint32_t first = tile->GetData()[part.top * kTileSide + part.left];
    const bool even = AllRows(part, tile->GetData(),
                              [&](const uint32_t* cells, int) { return RowIsEven(cells, part.width(), first); });
    return even ? std::optional(static_cast<uint8_t>(top_byte(first))) : std::nullopt;
}

void FillPart(IPictureDatabase& pixels, const Part& part, uint8_t value) {
    // An unreadable or mixed part has no value and so never compares equal; it goes on to be
    // filled.
    if (EvenValue(pixels, part) == value) return;
    ITileControl& position = part.In(pixels);
    // Only the top byte of the constant changes: colour bits 0xFF8040 with value 0x80 become
    // 0x80FF8040. A partial fill would leave two values in the tile and needs real cells.
    if (part.IsWhole() && IsFree(position))
        return position.SetConstantValue(with_top_byte(position.GetConstValue(), value));
    ITile* tile = part.Load(pixels, true);
    if (!tile) return;
    AllRows(part, tile->GetData(), [&](uint32_t* cells, int) {
        FillRow(cells, part.width(), uint32_t{value} << 24);
        return true;
    });
}

// row_of gives the bytes of each row of the tile.
template <typename RowOf>
void WritePart(IPictureDatabase& pixels, const Part& part, RowOf row_of) {
    // Loaded as for reading, so that a tile which already holds these bytes is not marked dirty.
    // Once a difference is found, DirtyTile must end the constant and aliased states, because the
    // contents are now the buffer's.
    ITile* tile = part.Load(pixels, false);
    if (!tile) return;
    const auto holds = [&](const uint32_t* cells, int y) { return RowHolds(cells, part.width(), row_of(y)); };
    if (AllRows(part, tile->GetData(), holds)) return;
    part.In(pixels).DirtyTile(tile);
    AllRows(part, tile->GetData(), [&](uint32_t* cells, int y) {
        UnpackRow(row_of(y), part.width(), cells);
        return true;
    });
}

uint8_t* MaskRow(ITile* masks, const Part& part, int y) {
    return reinterpret_cast<uint8_t*>(masks->GetData() + y * kTileSide) + part.MaskColumn();
}

} // namespace

void ReadTopBytes(IPictureDatabase& pixels, int row, int col, int count, uint8_t* bytes) {
    // Each step ends at a tile edge: col 200 with count 100 reads 40 pixels, then 60. The run must
    // lie within the database, since nothing is clipped here, and bytes of a tile that cannot be
    // loaded stay as they were.
    for (int at = col, n; at < col + count; at += n) {
        n = std::min(kTileSide - at % kTileSide, col + count - at);
        // Right and bottom stay 0 because only the tile and the starting corner are used.
        const Part part{at / kTileSide, row / kTileSide, at % kTileSide, row % kTileSide, 0, 0};
        const ITileControl& position = part.In(pixels);
        if (position.IsConstant())
            std::fill_n(bytes + at - col, n, static_cast<uint8_t>(top_byte(position.GetConstValue())));
        else if (const ITile* tile = part.Load(pixels, false))
            PackRow(tile->GetData() + part.top * kTileSide + part.left, n, bytes + at - col);
    }
}

void WriteTopBytes(IPictureDatabase& pixels, const Rect& area, const uint8_t* bytes) {
    const int width = area.right - area.left;
    ForParts(pixels, area, [&](const Part& part) {
        // Stands for row 0 of the tile, which may come before the area's first row, so row_of is
        // meant only for rows of the part. With area top 100 in tile row 0, row 100 cancels the
        // offset and lands on the first row of bytes.
        const uint8_t* first = bytes + (part.trow * kTileSide - area.top) * ptrdiff_t{width} +
                               (part.tcol * kTileSide + part.left - area.left);
        const auto row_of = [&](int y) { return first + y * ptrdiff_t{width}; };
        const uint8_t value = *row_of(part.top);
        int y = part.top;
        // Rows are compared until one departs from the first byte. A part that is even throughout
        // goes to FillPart, which may manage without a buffer.
        while (y < part.bottom && std::count(row_of(y), row_of(y) + part.width(), value) == part.width())
            ++y;
        y == part.bottom ? FillPart(pixels, part, value) : WritePart(pixels, part, row_of);
    });
}

void FillTopBytes(IPictureDatabase& pixels, const Rect& area, uint8_t value) {
    ForParts(pixels, area, [&](const Part& part) { FillPart(pixels, part, value); });
}

void InvertTopBytes(IPictureDatabase& pixels, const Rect& area) {
    ForParts(pixels, area, [&](const Part& part) {
        ITileControl& position = part.In(pixels);
        if (part.IsWhole() && IsFree(position)) return position.SetConstantValue(position.GetConstValue() ^ kTopBits);
        // Inversion changes every pixel of the part, so the tile is loaded for change without a
        // comparison first.
        ITile* tile = part.Load(pixels, true);
        if (!tile) return;
        AllRows(part, tile->GetData(), [&](uint32_t* cells, int) {
            InvertRow(cells, part.width());
            return true;
        });
    });
}

bool KeepTopBytes(IPictureDatabase& pixels, const Rect& area, IPictureDatabase& masks) {
    // Returns whether all parts below one tile of masks have the same value, which the tile then has.
    const auto keep_even = [&](int first, int trow) {
        // Stays empty when the area has nothing below this mask tile; the tile is then left as it
        // is and counts as done.
        std::optional<uint8_t> common;
        for (int tcol = first; tcol < first + kTilesOfMask; ++tcol) {
            const std::optional<Part> part = PartOf(pixels, area, tcol, trow);
            if (!part) continue;
            const std::optional<uint8_t> value = EvenValue(pixels, *part);
            // An unreadable part also ends up here, and the slower path below then reports the
            // failure.
            if (!value || (common && common != value)) return false;
            common = value;
        }
        if (common)
            masks.GetTileControl(trow * masks.GetXTiles() + first / kTilesOfMask)
                ->SetConstantValue(*common * kEachByte);
        return true;
    };
    for (int trow = 0; trow < masks.GetYTiles(); ++trow)
        for (int mcol = 0; mcol < masks.GetXTiles(); ++mcol) {
            const int first = mcol * kTilesOfMask;
            if (keep_even(first, trow)) continue;
            ITile* kept = masks.load_tile(mcol, trow, true, true);
            if (!kept) return false;
            // Loading the pixel tiles below may reclaim buffers, and this one is still being
            // written.
            const Held held(kept);
            for (int tcol = first; tcol < first + kTilesOfMask; ++tcol) {
                const std::optional<Part> part = PartOf(pixels, area, tcol, trow);
                if (!part) continue;
                const ITile* tile = part->Load(pixels, false);
                if (!tile) return false;
                AllRows(*part, tile->GetData(), [&](const uint32_t* cells, int y) {
                    PackRow(cells, part->width(), MaskRow(kept, *part, y));
                    return true;
                });
            }
        }
    return true;
}

void RestoreTopBytes(IPictureDatabase& pixels, const Rect& area, IPictureDatabase& masks) {
    ForParts(pixels, area, [&](const Part& part) {
        const int mcol = part.tcol / kTilesOfMask;
        if (mcol >= masks.GetXTiles() || part.trow >= masks.GetYTiles()) return;
        const ITileControl& mask = *masks.GetTileControl(part.trow * masks.GetXTiles() + mcol);
        const auto value = static_cast<uint8_t>(mask.GetConstValue());
        // The short way needs four equal masks in the constant: 0x80808080 passes, 0x00000080 does
        // not and is read from cells.
        if (mask.IsConstant() && mask.GetConstValue() == value * kEachByte) return FillPart(pixels, part, value);

        ITile* kept = masks.load_tile(mcol, part.trow, false, false);
        if (!kept) return;
        // WritePart loads the pixel tile while its rows still come from this buffer.
        const Held held(kept);
        WritePart(pixels, part, [&](int y) { return MaskRow(kept, part, y); });
    });
}
