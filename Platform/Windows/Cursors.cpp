/*
 * Turns stored cursors, colour cursors, colour icons and patterns into records, and gives the host
 * the pictures that cursors show. The colour loaders share readMap, readPixels and readColors,
 * which widen packed pixels to one byte each. describe then points the record's map at those
 * bytes, so the vector that holds them has to live in the same record. Setting a cursor makes its
 * picture, or takes the smooth arrow, keeps it in shown and passes it on through show().
 */
#include "Platform/Windows/Cursors.h"

#include "Platform/Basics/Endian.h"
#include "Platform/Basics/Resources.h"
#include "Platform/Drawing/CoreGraphics.h"
#include "Platform/Drawing/PortDrawing.h"

namespace {

constexpr Cursor kArrow{{0x0000, 0x4000, 0x6000, 0x7000, 0x7800, 0x7C00, 0x7E00, 0x7F00, 0x7F80, 0x7C00, 0x6C00, 0x4600,
                         0x0600, 0x0300, 0x0300, 0x0000},
                        {0xC000, 0xE000, 0xF000, 0xF800, 0xFC00, 0xFE00, 0xFF00, 0xFF80, 0xFFC0, 0xFFE0, 0xFE00, 0xEF00,
                         0xCF00, 0x8780, 0x0780, 0x0380},
                        {1, 1}};

// ---- What stored colour pictures have in common

struct IndexedPixels {
    Rect bounds;
    std::vector<uint8_t> indexes;
    int rowBytes = 0, depth = 0;
    bool good = false;
};

// A stored pixel map; its pixels and colours lie elsewhere.
IndexedPixels readMap(BigReader& in) {
    IndexedPixels map;
    in.Skip(4);
    // The two top bits are flags and no part of the length, so 0x8010 means rows of 16 bytes.
    map.rowBytes = in.UShort() & 0x3FFF;
    map.bounds = in.GetRect();
    in.Skip(2 + 2 + 4 + 8 + 2);
    map.depth = in.Short();
    in.Skip(2 + 2 + 4 + 4 + 4);
    int width = RectWidthOf(map.bounds), height = RectHeightOf(map.bounds);
    bool known = map.depth == 1 || map.depth == 2 || map.depth == 4 || map.depth == 8;
    // Sizes are held to 1024, and a row has to hold its pixels: 16 pixels of 4 bits need 64 bits,
    // so rowBytes has to be 8 or more. readPixels relies on this when it indexes a row.
    map.good = in.Good() && known && width > 0 && width <= 1024 && height > 0 && height <= 1024 &&
               map.rowBytes * 8 >= width * map.depth;
    return map;
}

void readPixels(BigReader& in, IndexedPixels& map) {
    int width = RectWidthOf(map.bounds), height = RectHeightOf(map.bounds);
    for (int y = 0; y < height && map.good; ++y) {
        std::span<const uint8_t> row = in.Bytes(map.rowBytes);
        map.good = in.Good();
        for (int x = 0; x < width && map.good; ++x) {
            int bit = x * map.depth;
            // Pixels are packed from the high bit down. At depth 2, x = 5 gives bit 10: byte 1,
            // shifted right by 8 - 2 - 2 = 4 and masked with 3.
            map.indexes.push_back(row[bit >> 3] >> (8 - map.depth - (bit & 7)) & ((1 << map.depth) - 1));
        }
    }
}

CTabHandle readColors(BigReader& in) {
    in.Skip(4 + 2);
    int last = in.Short();
    // The stored number is the last index, one less than the count: 15 stands for 16 entries, or
    // 128 bytes. It is checked against what is left before anything is allocated.
    if (!in.Good() || last < 0 || last > 255 || in.Left() < size_t(last + 1) * 8) return nullptr;
    CTabHandle table = NewColorTable(last + 1);
    for (int i = 0; table && i <= last; ++i) {
        // The stored entry number is passed over, and the position counts instead. The braces make
        // the three reads run from left to right, as red, green and blue need.
        in.Skip(2);
        (*table)->ctTable[i] = {static_cast<int16_t>(i), {in.UShort(), in.UShort(), in.UShort()}};
    }
    return table;
}

// Colour cursors and patterns name the places of their parts. Null when anything is damaged.
CTabHandle readParts(BigReader& in, size_t mapAt, size_t pixelsAt, IndexedPixels& pixels) {
    constexpr size_t kColorsField = 42;
    in.Seek(mapAt);
    pixels = readMap(in);
    in.Seek(mapAt + kColorsField);
    size_t colorsAt = in.UInt();
    in.Seek(pixelsAt);
    readPixels(in, pixels);
    in.Seek(colorsAt);
    // Colours come last, so damaged pixels leave no table behind to dispose of.
    return pixels.good ? readColors(in) : nullptr;
}

// The map borrows the bytes of pixels.indexes. Callers move that vector into the record
// afterwards, which keeps its buffer where it is; a copy would leave baseAddr pointing at bytes
// that go away.
void describe(PixMap& map, IndexedPixels& pixels, CTabHandle colors) {
    map.bounds = pixels.bounds;
    map.rowBytes = RectWidthOf(pixels.bounds);
    map.baseAddr = reinterpret_cast<Ptr>(pixels.indexes.data());
    map.pixelSize = 8;
    map.pixelType = 0;
    map.cmpCount = 1;
    map.pmTable = colors;
}

BigReader resource(ResType type, int16_t id) { return BigReader(HandleBytes(GetResource(type, id))); }

// ctSize is the last valid index. An index past it, or a map without a table, gives 0, which
// ImageOfCCursor shows as black.
uint32_t colorAt(const PixMap& map, int index) {
    const ColorTable* table = map.pmTable ? *map.pmTable : nullptr;
    return table && index <= table->ctSize ? WordOf(table->ctTable[index].rgb) : 0;
}

// The pointer that all see all the time gets smooth edges.
HostCursor arrowPicture() {
    constexpr int kWidth = 16, kHeight = 22;
    CGContextRef context = CGBitmapContextCreate(nullptr, kWidth, kHeight, 8, 0, nullptr, 0);
    FlipContext(context);
    constexpr CGPoint outline[] = {{1, 1.2f},     {1, 16},    {4.5f, 12.7f}, {7, 18.6f},
                                   {9.5f, 17.5f}, {7, 11.8f}, {11.7f, 11.8f}};
    for (bool inside : {false, true}) {
        for (CGPoint p : outline)
            CGContextAddLineToPoint(context, p.x, p.y);
        CGContextClosePath(context);
        float shade = inside ? 0 : 1;
        CGContextSetRGBFillColor(context, shade, shade, shade, 1);
        CGContextSetRGBStrokeColor(context, shade, shade, shade, 1);
        CGContextSetLineWidth(context, 2);
        CGContextSetLineJoin(context, kCGLineJoinRound);
        if (inside)
            CGContextFillPath(context);
        else
            CGContextStrokePath(context);
    }
    const auto* pixels = static_cast<const uint32_t*>(CGBitmapContextGetData(context));
    HostCursor picture{kWidth, kHeight, 1, 1, {pixels, pixels + kWidth * kHeight}, true};
    // One channel is enough for a grey. At alpha 128 a stored 64 becomes 64 * 255 / 128 = 127, and
    // the multiplication spreads it over three channels. Pixels with alpha 0 are left alone, which
    // also avoids dividing by zero.
    for (uint32_t& pixel : picture.pixels) // weighted greys back to plain ones
        if (uint32_t a = pixel >> 24) pixel = a << 24 | std::min(255u, (pixel & 0xFF) * 255 / a) * 0x010101;
    CGContextRelease(context);
    return picture;
}

HostCursor shown;
int hidden = 0;

void show() { CurrentHost().SetCursor(hidden > 0 ? HostCursor{} : shown); }

} // namespace

Cursor* GetQDGlobalsArrow(Cursor* arrow) { return &(*arrow = kArrow); }

CursHandle GetCursor(int16_t id) {
    static std::map<int16_t, std::pair<Cursor, CursPtr>> loaded; // as resources, they are never disposed of
    BigReader in = resource('CURS', id);
    Cursor cursor;
    for (uint16_t& row : cursor.data)
        row = in.UShort();
    for (uint16_t& row : cursor.mask)
        row = in.UShort();
    cursor.hotSpot.v = in.Short(), cursor.hotSpot.h = in.Short();
    if (!in.Good()) return nullptr;
    // Map entries stay where they are when others are added, so handles given out remain valid.
    // Loading an id again refills its record and returns the same handle.
    auto& [record, pointer] = loaded[id];
    record = cursor;
    pointer = &record;
    return &pointer;
}

CCrsrHandle GetCCursor(int16_t id) {
    BigReader in = resource('crsr', id);
    auto cursor = std::make_unique<CCrsr>();
    cursor->crsrType = in.Short();
    uint32_t mapAt = in.UInt(), pixelsAt = in.UInt();
    in.Skip(4 + 2 + 4);
    for (uint16_t& row : cursor->crsr1Data)
        row = in.UShort();
    for (uint16_t& row : cursor->crsrMask)
        row = in.UShort();
    cursor->crsrHotSpot.v = in.Short(), cursor->crsrHotSpot.h = in.Short();
    IndexedPixels pixels;
    CTabHandle colors = readParts(in, mapAt, pixelsAt, pixels);
    if (!colors) return nullptr;
    cursor->crsrMap = NewPixMap();
    describe(**cursor->crsrMap, pixels, colors);
    cursor->indexes = std::move(pixels.indexes);
    return new CCrsr*(cursor.release());
}

CIconHandle GetCIcon(int16_t id) {
    BigReader in = resource('cicn', id);
    IndexedPixels pixels = readMap(in);
    in.Skip(4);
    int maskRow = in.UShort();
    Rect maskBounds = in.GetRect();
    in.Skip(4);
    int bitsRow = in.UShort();
    Rect bitsBounds = in.GetRect();
    in.Skip(4);
    auto icon = std::make_unique<CIcon>();
    std::span<const uint8_t> mask = in.Bytes(size_t(maskRow) * std::max(0, RectHeightOf(maskBounds)));
    icon->maskBits.assign(mask.begin(), mask.end());
    in.Skip(size_t(bitsRow) * std::max(0, RectHeightOf(bitsBounds)));
    if (!in.Good() || !pixels.good || maskRow * 8 < RectWidthOf(maskBounds) || EmptyRect(&maskBounds)) return nullptr;
    CTabHandle colors = readColors(in);
    if (!colors) return nullptr;
    readPixels(in, pixels);
    describe(icon->iconPMap, pixels, colors);
    icon->indexes = std::move(pixels.indexes);
    icon->iconMask = {reinterpret_cast<Ptr>(icon->maskBits.data()), maskRow, maskBounds};
    // Here the colours lie before the pixels, so the table exists already when the pixels turn out
    // damaged, and has to be disposed of.
    if (pixels.good) return new CIcon*(icon.release());
    DisposeCTable(colors);
    return nullptr;
}

void DisposeCIcon(CIconHandle icon) {
    if (!icon) return;
    // The record holds only a pointer to the table, so the table goes first. The vectors go with
    // the record, and the handle's own cell goes last.
    DisposeCTable((*icon)->iconPMap.pmTable);
    delete *icon;
    delete icon;
}

void PlotCIcon(const Rect* rect, CIconHandle icon) {
    const CIcon& i = **icon;
    CopyMask(&i.iconPMap, &i.iconMask, GetPortBitMapForCopyBits(&CurrentPort()), &i.iconPMap.bounds, &i.iconMask.bounds,
             rect);
}

void GetIndPattern(Pattern* pattern, int16_t listID, int16_t index) {
    *pattern = {};
    BigReader in = resource('PAT#', listID);
    // Outside the list the pattern stays all zero. Indexes start at 1, so index 3 skips 16 bytes
    // after the count.
    if (index < 1 || index > in.Short()) return;
    in.Skip(8 * size_t(index - 1));
    std::span<const uint8_t> rows = in.Bytes(8);
    std::copy(rows.begin(), rows.end(), pattern->pat);
}

// ---- Showing

HostCursor ImageOfCursor(const Cursor& cursor) {
    HostCursor picture{16, 16, cursor.hotSpot.h, cursor.hotSpot.v, {}};
    for (int y = 0; y < 16; ++y)
        for (int bit = 15; bit >= 0; --bit) {
            bool dark = cursor.data[y] >> bit & 1, solid = cursor.mask[y] >> bit & 1;
            // Dark pixels outside the mask would invert what is below; black comes next to that.
            picture.pixels.push_back(dark ? 0xFF000000 : solid ? 0xFFFFFFFF : 0);
        }
    return picture;
}

HostCursor ImageOfCCursor(CCrsrHandle cursor) {
    const CCrsr& c = **cursor;
    const PixMap& map = **c.crsrMap;
    int width = std::min(16, RectWidthOf(map.bounds)), height = std::min(16, RectHeightOf(map.bounds));
    // Starts fully clear, so whatever lies outside the mask or a smaller map stays transparent.
    HostCursor picture{16, 16, c.crsrHotSpot.h, c.crsrHotSpot.v, std::vector<uint32_t>(256)};
    for (int y = 0; y < height; ++y)
        for (int x = 0; x < width; ++x)
            if (c.crsrMask[y] >> (15 - x) & 1)
                picture.pixels[y * 16 + x] =
                    0xFF000000 | colorAt(map, static_cast<uint8_t>(map.baseAddr[y * map.rowBytes + x]));
    return picture;
}

void SetCursor(const Cursor* cursor) {
    static const HostCursor arrow = arrowPicture();
    // Compares the picture and the hot spot but not the mask. The smooth arrow is drawn once, on
    // the first call.
    bool isArrow = std::equal(cursor->data, cursor->data + 16, kArrow.data) && cursor->hotSpot == kArrow.hotSpot;
    shown = isArrow ? arrow : ImageOfCursor(*cursor);
    show();
}

void InitCursor() {
    hidden = 0;
    SetCursor(&kArrow);
}

void SetCCursor(CCrsrHandle cursor) {
    shown = ImageOfCCursor(cursor);
    show();
}
