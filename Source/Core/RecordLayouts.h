// Where the numbers of stored records lie. ByteSwappers.cpp converts the records by it, and the compiler holds the code
// that reads and writes them to it; see FieldsFit in Program/SettingsRecords.h.
#pragma once

#include "Platform/Basics/Types.h"

#include <algorithm>
#include <optional>
#include <string_view>

inline constexpr int16_t kByItsSize = -1;

// Records of one size that follow the fixed fields. Their number stands in the record, or follows from its size.
struct RecordEntries {
    uint32_t from = 0;
    uint32_t size = 0; // 0: none
    std::string_view fields{};
    int16_t countAt = kByItsSize;
};

// Fields are written kind, offset, *count, /distance: "l20*10" are ten 32-bit numbers from offset 20, "w28*20/4" twenty
// 16-bit numbers that lie 4 bytes apart. Kinds: w 16 bits, l or f 32 bits, d 64 bits, x a 96-bit extended number, r a
// rectangle, m 16 bits that stay in the machine's order. What no field covers are single bytes, flags or text.
struct RecordLayout {
    std::string_view types;
    std::string_view fields;
    RecordEntries entries{};
};

constexpr RecordEntries kWordsFrom(uint32_t offset) { return {offset, 2, "w0"}; }
constexpr RecordEntries kLongsFrom(uint32_t offset) { return {offset, 4, "l0"}; }

inline constexpr RecordLayout kRecordLayouts[] = {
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
    {"VRMP", "w2 w68 l644 w648 w650 f656 l664*3 l678*3 w690 l692 w698 f700 w706 m710"},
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
    {"GRST", "f0*5 l20 l24 w28*4 w38*4 w50 l52 l56 w60 w62 w64 m66"},
    // Bytes and text, and numbers in the machine's order.
    {"KVKT PGIN PBDF RECS RECC SCRE BLKS BLKC SVSF EMAP NOTE K7PA UNPR PFKY INET PGDF K2RD TRSL MRUB SCKD CBID ABOU "
     "SPLA KCCS WELC SBBD SBBC PNGf PLIB SAPS",
     ""},
};

// Those of the places of palettes, whose records have a rule of their own: a head, then one for each palette.
inline constexpr std::string_view kPalettePlaces = "w0 w2 r4 r12 w20 r22 w32";
inline constexpr std::string_view kPalettePlace = "w0 w2 w4 w8 r10 l18*12/10 w24*12/10 w26*12/10 w138 w140";

// Whether the type stands in a list like that of a layout.
constexpr bool HoldsType(std::string_view types, OSType type) {
    const char wanted[] = {static_cast<char>(type >> 24), static_cast<char>(type >> 16), static_cast<char>(type >> 8),
                           static_cast<char>(type)};
    for (; types.size() >= 4; types.remove_prefix(std::min<size_t>(types.size(), 5)))
        if (types.starts_with(std::string_view(wanted, 4))) return true;
    return false;
}

// Nothing for a type that is not converted at all.
constexpr std::optional<std::string_view> NumbersOf(OSType type) {
    for (const RecordLayout& layout : kRecordLayouts)
        if (HoldsType(layout.types, type)) return layout.fields;
    return std::nullopt;
}

struct NumberField {
    uint32_t offset = 0;
    uint32_t width = 0;
    uint32_t count = 1;
    uint32_t distance = 0;
    bool stays = false;
};

template <class Use>
constexpr void ForEachNumber(std::string_view fields, Use use) {
    const auto skip = [&fields](char sign) {
        const bool found = fields.starts_with(sign);
        if (found) fields.remove_prefix(1);
        return found;
    };
    const auto take = [&fields] {
        uint32_t number = 0;
        for (; !fields.empty() && fields[0] >= '0' && fields[0] <= '9'; fields.remove_prefix(1))
            number = 10 * number + static_cast<uint32_t>(fields[0] - '0');
        return number;
    };
    while (!fields.empty()) {
        const char kind = fields[0];
        fields.remove_prefix(1);
        NumberField field{.offset = take(), .stays = kind == 'm'};
        field.width = kind == 'w' || kind == 'r' || kind == 'm' ? 2 : kind == 'd' ? 8 : kind == 'x' ? 12 : 4;
        field.count = skip('*') ? take() : kind == 'r' ? 4 : 1;
        field.distance = skip('/') ? take() : field.width;
        skip(' ');
        use(field);
    }
}

// Whether a record that ends there has lost a part of a number, and so is damaged.
constexpr bool EndsWithinNumber(std::string_view fields, size_t end) {
    bool found = false;
    ForEachNumber(fields, [&](const NumberField& field) {
        for (size_t i = 0, at = field.offset; i < field.count; ++i, at += field.distance)
            found |= at < end && end < at + field.width;
    });
    return found;
}

// Whether a number of this width lies there.
constexpr bool HasNumber(std::string_view fields, size_t offset, size_t width) {
    bool found = false;
    ForEachNumber(fields, [&](const NumberField& field) {
        const size_t behind = offset - field.offset;
        found |= width == field.width && offset >= field.offset && behind % field.distance == 0 &&
                 behind / field.distance < field.count;
    });
    return found;
}
