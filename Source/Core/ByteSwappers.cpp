#include "Source/Core/ByteSwappers.h"

#include "Platform/Basics/Endian.h"
#include "Platform/Basics/Resources.h"

#include <algorithm>
#include <array>
#include <charconv>
#include <cstring>
#include <string_view>
#include <unordered_map>
#include <vector>

// 'SESP' stands in it twice; callers keep indices, so the order stays.
const OSType gl_AppResType[] = {'nrct', 'SLDS', 'KVKT', 'KVVG', 'KVPG', 'PLOC', 'VRMP', 'NEWP', 'PGIN', 'ARPL', // 0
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

constexpr int16_t kByItsSize = -1;

// Records of one size that follow the fixed fields. Their number stands in the record, or follows from its size.
struct Entries {
    uint32_t from = 0;
    uint32_t size = 0; // 0: none
    std::string_view fields{};
    int16_t countAt = kByItsSize;
};

// Fields are written kind, offset, *count, /distance: "l20*10" are ten 32-bit numbers from offset 20, "w28*20/4" twenty
// 16-bit numbers that lie 4 bytes apart. Kinds: w 16 bits, l or f 32 bits, d 64 bits, x a 96-bit extended number, r a
// rectangle. What no field covers are single bytes, flags or text.
struct Layout {
    std::string_view types;
    std::string_view fields;
    Entries entries{};
};

constexpr Entries kWordsFrom(uint32_t offset) { return {offset, 2, "w0"}; }
constexpr Entries kLongsFrom(uint32_t offset) { return {offset, 4, "l0"}; }

constexpr Layout kLayouts[] = {
    {"BTST BMP  ITEM PDTA SIZE ThSz UDII UDSS", "", kLongsFrom(0)},
    {"nrct FHUF PLYT", "", kWordsFrom(0)},
    {"PPIC", "w0*10"},
    {"PICT LITP BIWP", "w0*5"}, // the size and frame of a picture
    {"K7BS K7P8", "r0"},
    {"LONG PCOL", "l0"},
    {"SCKS PRTS", "w0"},
    {"SLDS", "w0*2"},
    {"MASK", "w2 l4"},
    {"WEAV", "w0 w2*5 w4108 w4110 l5136 l5396*256"},
    {"ANNO", "", {0, 40, "w0*4"}},
    {"FLOT FLO2", "w0 w2 w6 l8 w12 w14", kWordsFrom(16)},
    {"IPAR", "l0 l4 w12 w16 w18 l20 l24 w28 w30 l296*4 l312*4 l328 l332 l336 w346"},
    {"ARPL", "", {0, 16, "l0*4"}},
    {"PST2", "w0", kLongsFrom(2)},
    {"NEWP", "l0 l4 w8 w10 l12 w16 l18"},
    {"VRMP", "w2 w68 l644 w648 w650 f656 l664*3 l678*3 w690 l692 w698 f700 w706"},
    {"KVVG BCVG", "w0 l2*13 w54 w56 l58 w62 w64 l66 l70*9 w106 w108 l110 w114*3 l120*4 w136 l138*3 w154*3 l162 l166 "
                  "w170 w172 w176 w178 l182 l190 w194 w196 l202 l210*3 w224 l226*4 l274 l354 l418 w422 w424 l426 l442 "
                  "l446 w450"},
    {"KVPG", "w0 w2*4 l10 l14 l18"},
    {"ENCV", "w0 w2", {4, 20, "l8 w12 w14", 0}},
    {"LITE", "w0 w2 l4*4 l20*10", {60, 80, "l0*20"}},
    {"FENC", "", {0, 16, "w2 w4 w6 l8 l12"}},
    {"KVEP", "w0 w2 x4*8 w100*10 w478 x480*3 x520*11 w652 x654*3 x694*11 w826 x828*3 x868*11 w1000 x1002*3 x1042*11 "
             "w1174 x1176*3 x1216*21 w1468 x1470*3 x1510*21 w1762 x1764*3 x1804*21 w2056 x2058*3 x2098*21 w2350*256 "
             "w2862*256 w3374*256 w3886*256 w4398"},
    {"KVCM", "w0", {2, 46, "l0 l4 w10 w12", 0}},
    {"K7IN", "w0*6 l12 l16"},
    {"SCDA", "w0*8", kLongsFrom(16)},
    {"RULR", "w2 l4 l8"},
    {"GUID", "", {0, 12, "l2 l6"}},
    {"SHPF", "l0*12 w48*4 l56"},
    {"K9LB", "l0"},
    {"K9RE", "w0 w2", {4, 42, "l10*6", 0}},
    {"PGFL", "l34 r38 l46"},
    {"WCPS", "w2*3 l8*3 l20"},
    {"PGPS", "l0*9"},
    {"KVVE", "w0*4"},
    {"SKPS", "l0*5"},
    {"PSTS", "w0*5 l12"},
    {"BLSE", "w0 w4 f8 r12 w20 w24 w28*20/4 w108"},
    {"DDSS", "w0 r4"},
    {"LIPR", "f0*8 w32 w34 w36 l40 w44*3"},
    {"UPPS", "d0*6"},
    {"SCKT", "", {0, 68, "l64"}},
    {"LGPS", "w2 w4 d8*5 l50 l56 w60"},
    {"GGPS", "d2 d10 l20 l26 l32 d36 d44 w52 w54"},
    {"GRST", "f0*5 l20 l24 w28*4 w38*4 w50 l52 l56 w60 w62 w64"},
};

// A record in memory. Numbers inside it that steer the conversion are always read in native order.
struct Record {
    uint8_t* data;
    size_t size;
    bool isStored;

    int16_t Word(size_t offset) const {
        if (offset + 2 > size) return 0;
        int16_t value;
        std::memcpy(&value, data + offset, 2);
        return isStored ? GetBig<int16_t>(data + offset) : value;
    }
    Record From(size_t offset) const {
        offset = std::min(offset, size);
        return {data + offset, size - offset, isStored};
    }
    // Only fields that lie inside the record.
    void Swap(size_t offset, size_t width) const {
        if (offset + width <= size) std::reverse(data + offset, data + offset + width);
    }
    void SwapAll(size_t width) const {
        for (size_t offset = 0; offset + width <= size; offset += width)
            Swap(offset, width);
    }
};

struct Field {
    uint32_t offset = 0;
    uint32_t width = 0;
    uint32_t count = 1;
    uint32_t distance = 0;
};

Field ParseField(std::string_view text) {
    Field field;
    const char kind = text[0];
    field.width = kind == 'w' || kind == 'r' ? 2 : kind == 'd' ? 8 : kind == 'x' ? 12 : 4;
    field.distance = field.width;
    if (kind == 'r') field.count = 4;
    const char* end = text.data() + text.size();
    const char* at = std::from_chars(text.data() + 1, end, field.offset).ptr;
    if (at != end && *at == '*') at = std::from_chars(at + 1, end, field.count).ptr;
    if (at != end && *at == '/') std::from_chars(at + 1, end, field.distance);
    return field;
}

std::vector<Field> ParseFields(std::string_view text) {
    std::vector<Field> fields;
    while (!text.empty()) {
        const size_t end = std::min(text.find(' '), text.size());
        fields.push_back(ParseField(text.substr(0, end)));
        text.remove_prefix(std::min(end + 1, text.size()));
    }
    return fields;
}

void SwapFields(const Record& record, const std::vector<Field>& fields) {
    for (const Field& field : fields)
        for (uint32_t i = 0; i < field.count; ++i)
            record.Swap(field.offset + size_t{i} * field.distance, field.width);
}

void SwapFields(const Record& record, std::string_view fields) { SwapFields(record, ParseFields(fields)); }

void SwapEntries(const Record& rest, size_t size, size_t count, std::string_view text) {
    const std::vector<Field> fields = ParseFields(text);
    count = std::min(count, rest.size / size);
    for (size_t i = 0; i < count; ++i)
        SwapFields({rest.data + i * size, size, rest.isStored}, fields);
}

void SwapByLayout(const Record& record, const Layout& layout) {
    const Entries& entries = layout.entries;
    const size_t count =
        entries.countAt == kByItsSize
            ? SIZE_MAX
            : static_cast<size_t>(std::max<int16_t>(record.Word(static_cast<size_t>(entries.countAt)), 0));
    SwapFields(record, layout.fields);
    const Record rest = record.From(entries.from);
    if (entries.fields == "l0" || entries.fields == "w0")
        rest.SwapAll(entries.size);
    else if (entries.size)
        SwapEntries(rest, entries.size, count, entries.fields);
}

// Pixels of 4, 2 or 1 bytes, as many as the size tells.
void SwapPixels(const Record& pixels, int64_t count) {
    const auto size = static_cast<int64_t>(pixels.size);
    if (size >= 4 * count)
        pixels.SwapAll(4);
    else if (size >= 2 * count)
        pixels.SwapAll(2);
}

void SwapPicture(const Record& r) {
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
    const auto reversed = static_cast<uint16_t>(count >> 8 | count << 8);
    SwapFields(r, "w0");
    const bool isNew = r.size == 32 * size_t{count} + 2 || r.size == 32 * size_t{reversed} + 2;
    const size_t pointSize = isNew ? 32 : 28;
    const size_t points = (r.size - 2) / pointSize;
    if (points == count || points == reversed) SwapEntries(r.From(2), pointSize, points, isNew ? "l0*8" : "l0*7");
}

void SwapPalettePlaces(const Record& r) {
    if (r.size < 34) return;
    const auto count = static_cast<size_t>(std::max<int16_t>(r.Word(2), 0));
    SwapFields(r, "w0 w2 r4 r12 w20 r22 w32");
    if (r.size - 34 >= 142 * count)
        SwapEntries(r.From(34), 142, count, "w0 w2 w4 w8 r10 l18*12/10 w24*12/10 w26*12/10 w138 w140");
}

void SwapSeparationMatrix(const Record& r) {
    const auto grid = static_cast<size_t>(std::max<int16_t>(r.Word(2), 0));
    SwapFields(r, "w0 w2 x68 x80 x92*4 x204*48 x780*12 w924*4 x932");
    SwapEntries(r.From(1436), 8, grid * grid * grid, "w0*4");
}

void SwapPaletteBackground(const Record& r) {
    SwapFields(r, "l2 l6 w10 w12");
    if (r.size > 14 && r.data[0] == 0) r.From(14).SwapAll(4);
}

void SwapGradient(const Record& r) {
    const auto kind = static_cast<uint16_t>(r.Word(0));
    SwapFields(r, "w0 w2 w4 w6 l8 l12 l16*4");
    if (kind != 3 && kind != 0x0300) return r.From(32).SwapAll(4);
    if (r.size < 48) return;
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
    SwapFields(r, "w0 w2 w6 w8");
}

// Records whose layout depends on what they hold.
struct Rule {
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

bool Holds(std::string_view types, OSType type) {
    for (size_t i = 0; i + 4 <= types.size(); i += 5)
        if (GetBig<OSType>(types.data() + i) == type) return true;
    return false;
}

OSStatus MyCoreEndianFlipProc(OSType, OSType type, int16_t, void* data, uint32_t size, Boolean isNative, void*) {
    ByteSwapRecord(isNative ? kNativeToStored : kStoredToNative, type, static_cast<int32_t>(size), data);
    return noErr;
}

} // namespace

void InstallFlippers() {
    for (const OSType* type = gl_AppResType; *type; ++type)
        CoreEndianInstallFlipper(kCoreEndianResourceManagerDomain, *type, MyCoreEndianFlipProc, nullptr);
}

int16_t ByteSwapRecord(uint32_t direction, OSType type, int32_t size, void* data) {
    if (!data || size <= 0) return 1;
    const Record record{static_cast<uint8_t*>(data), static_cast<size_t>(size), direction == kStoredToNative};
    for (const Rule& rule : kRules)
        if (Holds(rule.types, type)) return rule.swap(record), 1;
    for (const Layout& layout : kLayouts)
        if (Holds(layout.types, type)) return SwapByLayout(record, layout), 1;
    return 1;
}

int16_t ByteSwapper(uint32_t direction, uint16_t typeIndex, int32_t size, void* data) {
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

void ASI_GetByteSwapRect(const void* source, Rect* destination) { *destination = BigReader(source, 8).GetRect(); }
void ASI_ByteSwapRect(Rect* rect) { ASI_GetByteSwapRect(rect, rect); }

static Record Values(void* values, int32_t length) {
    return {static_cast<uint8_t*>(values), static_cast<size_t>(std::max(length, 0)), false};
}
void ASI_ByteSwapLONGS(void* values, int32_t length) { Values(values, length).SwapAll(4); }
void ASI_ByteSwapWORDS(void* values, int32_t length) { Values(values, length).SwapAll(2); }
