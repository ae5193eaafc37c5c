/*
 * Converts resource records in place between big-endian stored order and native order.
 * InstallFlippers() registers one callback for the listed types; from there, or from ByteSwapper()
 * with an index, control reaches ByteSwapRecord(), which picks a function from kRules or else a
 * row of kRecordLayouts. Both work through Record, which keeps each swap inside the data. Counts
 * and kinds that steer a conversion have to be read before their own bytes are swapped, because
 * Record goes on assuming the order that the data came in. The ASI_ functions swap loose values
 * without a type.
 */
#include "Source/Core/ByteSwappers.h"

#include "Platform/Basics/Endian.h"
#include "Platform/Basics/Resources.h"
#include "Source/Core/RecordLayouts.h"

#include <algorithm>
#include <cstring>
#include <string_view>
#include <unordered_map>
#include <vector>

// 'SESP' stands in it twice; callers keep indices, so the order stays.
constexpr OSType gl_AppResType[] = {
    'nrct', 'SLDS', 'KVKT', 'KVVG', 'KVPG', 'PLOC', 'VRMP', 'NEWP', 'PGIN', 'ARPL', // 0
    'PBDF', 'RECS', 'RECC', 'ENCV', 'SCRE', 'FHUF', 'FENC', 'PST2', 'LITP', 'LITE', // 10
    'BLKS', 'BLKC', 'BIWP', 'KVEP', 'KVMX', 'SVSF', 'ANNO', 'FLOT', 'FLO2', 'IPAR', // 20
    'ITEM', 'PCOL', 'EMAP', 'PPIC', 'K7BS', 'K7BB', 'K7PC', 'K7P8', 'K3IN', 'KVBI', // 30
    'KVPI', 'KVRI', 'SESP', 'KVRA', 'K7BP', 'NOTE', 'K7PA', 'SCDA', 'WEAV', 'KVWI', // 40
    'SESP', 'KVCM', 'K7IN', 'UNPR', 'RULR', 'GUID', 'SHPF', 'K9RE', 'POBJ', 'PGFL', // 50
    'K9LB', 'PFKY', 'MASK', 'INET', 'PICH', 'PLYT', 'PGDF', 'K2RD', 'STRK', 'BCVG', // 60
    'TRSL', 'BTST', 'WCPS', 'PGPS', 'KVVE', 'SKPS', 'PSTS', 'PRTS', 'BLSE', 'DDSS', // 70
    'ThSz', 'MRUB', 'UDII', 'UDSS', 'SCKD', 'SCKT', 'SCKS', 'CBID', 'ABOU', 'SPLA', // 80
    'KCCS', 'WELC', 'PDTA', 'ENVM', 'PICT', 'SBBD', 'SBBC', 'LONG', 'PNGf', 'BMP ', // 90
    'SIZE', 'RETP', 'LIPR', 'GRST', 'GGPS', 'LGPS', 'UPPS', 'PLIB', 'SAPS', 0};

namespace {

// A record in memory. Numbers inside it that steer the conversion are always read in native order.
struct Record {
    uint8_t* data;
    size_t size;
    // True while the bytes are still in stored order, that is, when converting to native. Swapping
    // doesn't update it.
    bool isStored;

    int16_t Word(size_t offset) const {
        // A number beyond the end reads as 0, so a record cut short has no entries rather than a
        // random count.
        if (offset + 2 > size) return 0;
        int16_t value;
        std::memcpy(&value, data + offset, 2);
        return isStored ? GetBig<int16_t>(data + offset) : value;
    }
    Record From(size_t offset) const {
        // An offset past the end gives an empty record, on which the swaps do nothing.
        offset = std::min(offset, size);
        return {data + offset, size - offset, isStored};
    }
    // Only fields that lie inside the record.
    void Swap(size_t offset, size_t width) const {
        // Reversing is its own inverse, so the same call serves both directions.
        if (offset + width <= size) std::reverse(data + offset, data + offset + width);
    }
    void SwapAll(size_t width) const {
        for (size_t offset = 0; offset + width <= size; offset += width)
            Swap(offset, width);
    }
};

std::vector<NumberField> ParseFields(std::string_view text) {
    std::vector<NumberField> fields;
    ForEachNumber(text, [&](const NumberField& field) {
        // Fields marked as staying are dropped here, so the swapping loops needn't ask.
        if (!field.stays) fields.push_back(field);
    });
    return fields;
}

void SwapFields(const Record& record, const std::vector<NumberField>& fields) {
    for (const NumberField& field : fields)
        for (uint32_t i = 0; i < field.count; ++i)
            record.Swap(field.offset + size_t{i} * field.distance, field.width);
}

void SwapFields(const Record& record, std::string_view fields) { SwapFields(record, ParseFields(fields)); }

void SwapEntries(const Record& rest, size_t size, size_t count, std::string_view text) {
    const std::vector<NumberField> fields = ParseFields(text);
    // No more entries than fit whole, so a count of SIZE_MAX means as many as there are. The size
    // must not be 0.
    count = std::min(count, rest.size / size);
    // Each entry is a record of its own, which keeps its fields from reaching into the next one.
    for (size_t i = 0; i < count; ++i)
        SwapFields({rest.data + i * size, size, rest.isStored}, fields);
}

void SwapByLayout(const Record& record, const RecordLayout& layout) {
    const RecordEntries& entries = layout.entries;
    // Read before SwapFields(), which may swap the count itself. A negative count is taken as 0.
    const size_t count =
        entries.countAt == kByItsSize
            ? SIZE_MAX
            : static_cast<size_t>(std::max<int16_t>(record.Word(static_cast<size_t>(entries.countAt)), 0));
    SwapFields(record, layout.fields);
    // Entries that are a single number are swapped in one run to the end of the record, whatever
    // the count says.
    const Record rest = record.From(entries.from);
    if (entries.fields == "l0" || entries.fields == "w0")
        rest.SwapAll(entries.size);
    else if (entries.size)
        SwapEntries(rest, entries.size, count, entries.fields);
}

// Pixels of 4, 2 or 1 bytes, as many as the size tells.
void SwapPixels(const Record& pixels, int64_t count) {
    // For 100 pixels, 400 bytes or more are taken as longs and 200 to 399 as words; with fewer,
    // each pixel is a byte and has no order.
    const auto size = static_cast<int64_t>(pixels.size);
    if (size >= 4 * count)
        pixels.SwapAll(4);
    else if (size >= 2 * count)
        pixels.SwapAll(2);
}

void SwapPicture(const Record& r) {
    // Width times height, from a rectangle stored as top, left, bottom, right: 0, 0, 10, 20 gives
    // 200. 64 bits are needed, as both sides can reach 65535.
    const int64_t count = int64_t{r.Word(6) - r.Word(2)} * (r.Word(4) - r.Word(0));
    SwapFields(r, "r0");
    SwapPixels(r.From(8), count);
}

void SwapMap(const Record& r) {
    const int64_t count = int64_t{r.Word(0)} * r.Word(2);
    SwapFields(r, "w0*2");
    SwapPixels(r.From(4), count);
}

// Points have 32 bytes, in old records 28. Writers left the count in either order.
void SwapStroke(const Record& r) {
    if (r.size < 2) return;
    const auto count = static_cast<uint16_t>(r.Word(0));
    // The size shows which reading is right. A count of 3 may read as 3 or 768, but 98 bytes are 2
    // + 3 * 32, so the points are new ones; 86 bytes are 2 + 3 * 28, so they are old.
    const auto reversed = static_cast<uint16_t>(count >> 8 | count << 8);
    SwapFields(r, "w0");
    const bool isNew = r.size == 32 * size_t{count} + 2 || r.size == 32 * size_t{reversed} + 2;
    const size_t pointSize = isNew ? 32 : 28;
    const size_t points = (r.size - 2) / pointSize;
    // If the number of points that fit matches neither reading, only the count is swapped.
    if (points == count || points == reversed) SwapEntries(r.From(2), pointSize, points, isNew ? "l0*8" : "l0*7");
}

void SwapPalettePlaces(const Record& r) {
    if (r.size < 34) return;
    const auto count = static_cast<size_t>(std::max<int16_t>(r.Word(2), 0));
    SwapFields(r, kPalettePlaces);
    // All or nothing: two places need 34 + 2 * 142 = 318 bytes, and in a shorter record none is
    // converted.
    if (r.size - 34 >= 142 * count) SwapEntries(r.From(34), 142, count, kPalettePlace);
}

void SwapSeparationMatrix(const Record& r) {
    const auto grid = static_cast<size_t>(std::max<int16_t>(r.Word(2), 0));
    SwapFields(r, "w0 w2 x68 x80 x92*4 x204*48 x780*12 w924*4 x932");
    // One entry of four words for each point of a cube: a grid of 9 has 729 entries, or 5832
    // bytes.
    SwapEntries(r.From(1436), 8, grid * grid * grid, "w0*4");
}

void SwapPaletteBackground(const Record& r) {
    SwapFields(r, "l2 l6 w10 w12");
    // The first byte decides whether longs follow. As a single byte it reads the same in either
    // order.
    if (r.size > 14 && r.data[0] == 0) r.From(14).SwapAll(4);
}

void SwapGradient(const Record& r) {
    const auto kind = static_cast<uint16_t>(r.Word(0));
    SwapFields(r, "w0 w2 w4 w6 l8 l12 l16*4");
    // Kind 3 is recognised in either byte order. Other kinds have nothing but longs after the
    // first 32 bytes.
    if (kind != 3 && kind != 0x0300) return r.From(32).SwapAll(4);
    // Below 48 bytes there is no whole colour, and colours - 1 would wrap around to a huge count.
    if (r.size < 48) return;
    // The head has 32 bytes, each colour 16, and each gap between two colours 8, which makes 24 +
    // 24 * colours: 96 bytes hold 3.
    const size_t colours = (r.size - 24) / 24;
    SwapEntries(r.From(32), 16, colours, "w0 w2 l4 l8 l12");
    SwapEntries(r.From(32 + 16 * colours), 8, colours - 1, "w0 w2 l4");
}

void SwapInterfaceObject(const Record& r) {
    struct Kind {
        int16_t kind;
        int16_t subKind;
        std::string_view fields;
    };
    static constexpr Kind kKinds[] = {{0, 0, "w76 w80*7"},
                                      {1, 8, "l76 l80 l84 w88 w90 w92 w94"},
                                      {1, 11, "l74 w78 w80"},
                                      {1, 12, "w76 w78"},
                                      {1, 18, "l74"},
                                      {1, 22, "w74 w76 w78"},
                                      {1, 23, "w74 w76"},
                                      {1, 24, "w74 w76"},
                                      {1, 26, "w74 w76 w78 w80*5"},
                                      {1, 27, "w74 w76 w78 w80"},
                                      {3, 2, "w74*6 w88 w90 w92*5"}};
    for (const Kind& known : kKinds)
        if (known.kind == r.Word(0) && known.subKind == r.Word(2)) {
            SwapFields(r, known.fields);
            break;
        }
    // Comes last because the loop above still reads the words at 0 and 2. An object of a kind not
    // listed gets only these four swapped.
    SwapFields(r, "w0 w2 w6 w8");
}

// Records whose layout depends on what they hold.
struct Rule {
    // Codes of four characters with one space between them; IsEachTypeKnownOnce() counts them by
    // the length of the text.
    std::string_view types;
    void (*swap)(const Record&);
};
constexpr Rule kRules[] = {
    {"KVBI KVPI KVRI KVWI K7BB K7PC PICH SESP RETP K3IN", SwapPicture},
    {"ENVM", SwapMap},
    {"STRK", SwapStroke},
    {"PLOC", SwapPalettePlaces},
    {"KVMX", SwapSeparationMatrix},
    {"K7BP", SwapPaletteBackground},
    {"KVRA", SwapGradient},
    {"POBJ", SwapInterfaceObject},
};

// Each type is said once how to convert; one that the resource manager doesn't hand over would stay as it is.
constexpr bool IsEachTypeKnownOnce() {
    size_t known = 0, listed = 0;
    // n codes take 5n - 1 characters, so two codes with 9 characters give 10 / 5 = 2.
    const auto count = [&](std::string_view types) { known += (types.size() + 1) / 5; };
    for (const Rule& rule : kRules)
        count(rule.types);
    for (const RecordLayout& layout : kRecordLayouts)
        count(layout.types);
    for (const OSType* type = gl_AppResType; *type; ++type) {
        const auto holds = [type](const auto& row) { return HoldsType(row.types, *type); };
        if (std::ranges::count_if(kRules, holds) + std::ranges::count_if(kRecordLayouts, holds) != 1) return false;
        // Counts a type only where it first stands, so the second 'SESP' adds nothing.
        listed += std::find(gl_AppResType, type, *type) == type;
    }
    // Each listed type has one row by now; equal totals also rule out rows for types that aren't
    // in the list.
    return known == listed;
}
static_assert(IsEachTypeKnownOnce(), "a type of gl_AppResType lacks its row in kRules or RecordLayouts.h, or has two");

OSStatus MyCoreEndianFlipProc(OSType, OSType type, int16_t, void* data, uint32_t size, Boolean isNative, void*) {
    // Data that is native now is on its way to storage, and the other way round.
    ByteSwapRecord(isNative ? kNativeToStored : kStoredToNative, type, static_cast<int32_t>(size), data);
    return noErr;
}

} // namespace

void InstallFlippers() {
    // Has to run before records of these types are read through the resource manager, or they
    // arrive in stored order. 'SESP' is merely registered twice with the same callback.
    for (const OSType* type = gl_AppResType; *type; ++type)
        CoreEndianInstallFlipper(kCoreEndianResourceManagerDomain, *type, MyCoreEndianFlipProc, nullptr);
}

int16_t ByteSwapRecord(uint32_t direction, OSType type, int32_t size, void* data) {
    // The result is 1 in every case, so it doesn't tell whether anything was converted.
    if (!data || size <= 0) return 1;
    const Record record{static_cast<uint8_t*>(data), static_cast<size_t>(size), direction == kStoredToNative};
    for (const Rule& rule : kRules)
        if (HoldsType(rule.types, type)) return rule.swap(record), 1;
    for (const RecordLayout& layout : kRecordLayouts)
        if (HoldsType(layout.types, type)) return SwapByLayout(record, layout), 1;
    return 1;
}

int16_t ByteSwapper(uint32_t direction, uint16_t typeIndex, int32_t size, void* data) {
    // Index 10 means 'PBDF'. The closing 0 matches no row, and an index past the table does
    // nothing.
    return typeIndex < std::size(gl_AppResType) ? ByteSwapRecord(direction, gl_AppResType[typeIndex], size, data) : 1;
}

static void Reverse(void* value, size_t size) {
    auto* bytes = static_cast<uint8_t*>(value);
    std::reverse(bytes, bytes + size);
}
void ASI_ByteSwapWORD(void* value) { Reverse(value, 2); }
void* ASI_ByteSwapLONG(void* value) { return Reverse(value, 4), value; }
void ASI_ByteSwapFLOAT(void* value) { Reverse(value, 4); }
void ASI_ByteSwapDOUBLE(void* value) { Reverse(value, 8); }
void ASI_ByteSwap881(void* value) { Reverse(value, 12); }

// The whole rectangle is read before it is assigned, so source and destination may be the same, as
// ASI_ByteSwapRect() needs.
void ASI_GetByteSwapRect(const void* source, Rect* destination) { *destination = BigReader(source, 8).GetRect(); }
void ASI_ByteSwapRect(Rect* rect) { ASI_GetByteSwapRect(rect, rect); }

// The length is in bytes, and a negative one gives an empty record. Of 10 bytes
// ASI_ByteSwapLONGS() swaps two longs and leaves the last two bytes.
static Record Values(void* values, int32_t length) {
    return {static_cast<uint8_t*>(values), static_cast<size_t>(std::max(length, 0)), false};
}
void ASI_ByteSwapLONGS(void* values, int32_t length) { Values(values, length).SwapAll(4); }
void ASI_ByteSwapWORDS(void* values, int32_t length) { Values(values, length).SwapAll(2); }
