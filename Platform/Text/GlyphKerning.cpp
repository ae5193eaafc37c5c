/*
 * Finds the kerning of two glyphs in the font's GPOS table when that has kerning, and through
 * FT_Get_Kerning otherwise. KerningUnits keeps one PairPositions for each face. The constructor
 * reads the table once and notes where its kerning lookups begin; between walks them for a pair,
 * with pair, coverage and classOf reading the parts below. They all read through at, so an offset
 * from the file that points beyond the end gives zeros, not a stray read.
 */
#include "Platform/Text/GlyphKerning.h"

#include "Platform/Basics/Endian.h"

#include <ft2build.h>
#include FT_FREETYPE_H
#include FT_TRUETYPE_TABLES_H

#include <map>
#include <optional>
#include <set>

namespace {

// The glyph positioning table, as far as pairs of glyphs go. Offsets count from the start of the table they stand in;
// reading beyond the end gives zeros.
class PairPositions {
public:
    explicit PairPositions(FT_Face face) {
        FT_ULong size = 0;
        // The first call asks only for the size. A missing table, or one above 16 MiB (1 << 24
        // bytes), leaves lookups_ empty, and KerningUnits then turns to the old table.
        if (FT_Load_Sfnt_Table(face, FT_MAKE_TAG('G', 'P', 'O', 'S'), 0, nullptr, &size) || size > 1 << 24) return;
        bytes_.resize(size);
        if (FT_Load_Sfnt_Table(face, FT_MAKE_TAG('G', 'P', 'O', 'S'), 0, bytes_.data(), &size)) bytes_.clear();
        size_t features = at(6), lookups = at(8);
        // Features of several scripts or languages may name the same lookup. The set counts it
        // once and hands the lookups on in ascending order.
        std::set<size_t> used;
        for (size_t i = 0; i < at(features); ++i) {
            size_t record = features + 2 + 6 * i;
            if (at(record) != 0x6B65 || at(record + 2) != 0x726E) continue; // 'kern'
            size_t feature = features + at(record + 4);
            for (size_t k = 0; k < at(feature + 2); ++k)
                used.insert(at(feature + 4 + 2 * k));
        }
        for (size_t index : used)
            if (index < at(lookups)) lookups_.push_back(lookups + at(lookups + 2 + 2 * index));
    }

    bool empty() const { return lookups_.empty(); }

    int between(unsigned left, unsigned right) const {
        int sum = 0;
        for (size_t lookup : lookups_)
            for (size_t i = 0; i < at(lookup + 4); ++i) {
                size_t table = lookup + at(lookup + 6 + 2 * i), type = at(lookup);
                if (type == 9) { // the table proper lies far away
                    type = at(table + 2);
                    table += (size_t{at(table + 4)} << 16) + at(table + 6);
                }
                std::optional<int> value = type == 2 ? pair(table, left, right) : std::nullopt;
                // Only a subtable that doesn't know the pair passes it on to the next. A known
                // pair ends this lookup even with a value of 0, while the values of different
                // lookups add up.
                if (!value) continue;
                sum += *value;
                break;
            }
        return sum;
    }

private:
    uint16_t at(size_t offset) const {
        return offset + 2 <= bytes_.size() ? GetBig<uint16_t>(&bytes_[offset]) : uint16_t{0};
    }

    std::optional<int> pair(size_t table, unsigned left, unsigned right) const {
        std::optional<size_t> covered = coverage(table + at(table + 2), left);
        if (!covered) return std::nullopt;
        unsigned first = at(table + 4), second = at(table + 6);
        // Each bit set in a value format stands for one 16-bit field. With first 5 and second 0 a
        // record has 4 bytes, and the advance (bit 4) lies 2 bytes in, behind the field of bit 1.
        size_t size = 2 * (std::popcount(first) + std::popcount(second)), advance = 2 * std::popcount(first & 3);
        auto value = [&](size_t record) { return first & 4 ? static_cast<int16_t>(at(record + advance)) : 0; };
        if (at(table) == 1) {
            size_t set = table + at(table + 10 + 2 * *covered), low = 0, high = at(set);
            while (low < high) {
                // The records are sorted by their right glyph, which takes 2 bytes before the
                // values; the halving relies on that order.
                size_t middle = (low + high) / 2, record = set + 2 + middle * (size + 2);
                if (at(record) == right) return value(record + 2);
                (at(record) < right ? low : high) = at(record) < right ? middle + 1 : middle;
            }
            return std::nullopt;
        }
        // A glyph that no class lists has class 0, which has its own row and column in the matrix.
        size_t row = classOf(table + at(table + 8), left), column = classOf(table + at(table + 10), right);
        if (row >= at(table + 12) || column >= at(table + 14)) return std::nullopt;
        return value(table + 16 + (row * at(table + 14) + column) * size);
    }

    std::optional<size_t> coverage(size_t table, unsigned glyph) const {
        size_t count = at(table + 2);
        for (size_t i = 0; i < count; ++i) {
            if (at(table) == 1) {
                if (at(table + 4 + 2 * i) == glyph) return i;
                continue;
            }
            size_t range = table + 4 + 6 * i;
            // A range of glyphs 40 to 45 whose first index is 10 gives 12 for glyph 42.
            if (glyph >= at(range) && glyph <= at(range + 2)) return at(range + 4) + glyph - at(range);
        }
        return std::nullopt;
    }

    size_t classOf(size_t table, unsigned glyph) const {
        if (at(table) == 1) {
            unsigned first = at(table + 2);
            return glyph >= first && glyph - first < at(table + 4) ? at(table + 6 + 2 * (glyph - first)) : 0;
        }
        for (size_t i = 0; i < at(table + 2); ++i) {
            size_t range = table + 4 + 6 * i;
            if (glyph >= at(range) && glyph <= at(range + 2)) return at(range + 4);
        }
        return 0;
    }

    std::vector<uint8_t> bytes_;
    std::vector<size_t> lookups_;
};

} // namespace

int KerningUnits(FT_FaceRec_* face, unsigned left, unsigned right) {
    static std::map<FT_Face, PairPositions> tables;
    const PairPositions& positions = tables.try_emplace(face, face).first->second;
    if (!positions.empty()) return positions.between(left, right);
    FT_Vector old{};
    if (FT_HAS_KERNING(face)) FT_Get_Kerning(face, left, right, FT_KERNING_UNSCALED, &old);
    return static_cast<int>(old.x);
}
