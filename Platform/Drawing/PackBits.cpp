/*
 * Packs rows of bytes into runs and literal stretches, and unpacks them again with checks on both
 * lengths. The bytes 5 5 5 5 1 2 become 253 5, then 1 1 2.
 */
#include "Platform/Drawing/PackBits.h"

#include <algorithm>

void PackBytes(std::span<const uint8_t> row, std::vector<uint8_t>& packed) {
    auto runAt = [&](size_t i) {
        size_t end = i + 1;
        while (end < row.size() && end - i < 128 && row[end] == row[i])
            ++end;
        return end - i;
    };
    for (size_t i = 0; i < row.size();) {
        size_t run = runAt(i);
        // A run of two would save nothing over leaving it among the literals.
        if (run >= 3) {
            packed.push_back(static_cast<uint8_t>(257 - run));
            packed.push_back(row[i]);
            i += run;
            continue;
        }
        size_t end = i;
        // Literals stop where a run worth packing begins, or at 128 bytes.
        while (end < row.size() && end - i < 128 && runAt(end) < 3)
            ++end;
        packed.push_back(static_cast<uint8_t>(end - i - 1));
        packed.insert(packed.end(), row.begin() + i, row.begin() + end);
        i = end;
    }
}

bool UnpackBytes(std::span<const uint8_t> packed, std::span<uint8_t> row, int unit) {
    size_t from = 0, to = 0;
    while (to < row.size()) {
        if (from >= packed.size()) return false;
        size_t code = packed[from++];
        // 128 carries no values and is skipped.
        if (code == 128) continue;
        bool repeats = code > 128;
        // With a unit of 2, code 254 takes 2 bytes and writes 6.
        size_t count = (repeats ? 257 - code : code + 1) * unit, taken = repeats ? unit : count;
        if (from + taken > packed.size() || to + count > row.size()) return false;
        for (size_t i = 0; i < count; ++i)
            row[to + i] = packed[from + (repeats ? i % unit : i)];
        from += taken;
        to += count;
    }
    return true;
}
