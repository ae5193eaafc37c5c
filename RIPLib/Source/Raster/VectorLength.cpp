#include "RIPLib/Source/Raster/VectorLength.h"

#include "Platform/Basics/FixMath.h"

#include <array>
#include <cstdlib>
#include <utility>

namespace {
// Entry i: the angle of (1, i / 4096) in 65536ths of a turn.
std::array<uint16_t, 4097> BuildAngles() {
    std::array<uint16_t, 4097> table;
    for (int i = 0; i <= 4096; ++i)
        table[i] = static_cast<uint16_t>(FixATan2(65536, 16 * i) / static_cast<double>(kFixedTurn) * 65536.0);
    return table;
}

// Entry j: the fraction of 1 / cos of j 65536ths of a turn, up to 45 degrees.
std::array<uint16_t, 8193> BuildSecants() {
    constexpr int kEighthTurn = 51472; // 16.16 radians
    std::array<uint16_t, 8193> table;
    for (int j = 0; j <= 8192; ++j) {
        const double cosine = FracCos(j * kEighthTurn >> 13);
        table[j] = static_cast<uint16_t>(static_cast<int64_t>(1073741824.0 / cosine * 65536.0));
    }
    return table;
}
} // namespace

Fixed quick_length(int16_t dx, int16_t dy) {
    static const auto angles = BuildAngles();
    static const auto secants = BuildSecants();
    int32_t longer = std::abs(dx), shorter = std::abs(dy);
    if (longer < shorter) std::swap(longer, shorter);
    if (longer == 0) return 0;
    return (secants[angles[shorter * 4096 / longer]] + 65536) * longer;
}
