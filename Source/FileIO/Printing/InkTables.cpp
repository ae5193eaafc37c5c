/*
 * Converts between screen RGB and ink amounts with tables built from two binary records, one for
 * the device and one for the separation matrix. Make checks the sizes, sets `edge` and `n_colors`,
 * and only then fills the tables, since the setters depend on both. Towards ink, a colour is
 * interpolated in a grid whose nodes already include the density curves and ink limits. Back to
 * RGB, Neugebauer mixes the screen colours of the overprints by the area each one covers. The
 * conversions themselves use integers only.
 */
#include "Source/FileIO/Printing/InkTables.h"

#include "RIPLib/Source/BrushEngine/EngineMath.h"

#include <cstring>

namespace {

using Triple = std::array<double, 3>;
using Matrix = std::array<Triple, 3>;

Triple operator*(const Matrix& m, const Triple& v) {
    Triple product;
    for (size_t i = 0; i < 3; ++i)
        product[i] = m[i][0] * v[0] + m[i][1] * v[1] + m[i][2] * v[2];
    return product;
}

// All zeros for a matrix without one.
Matrix invert_3x3(const Matrix& m) {
    // The indices wrap around, which already gives each cofactor its sign.
    const auto cofactor = [&](size_t i, size_t j) {
        return m[(i + 1) % 3][(j + 1) % 3] * m[(i + 2) % 3][(j + 2) % 3] -
               m[(i + 1) % 3][(j + 2) % 3] * m[(i + 2) % 3][(j + 1) % 3];
    };
    const double determinant = m[0][0] * cofactor(0, 0) + m[0][1] * cofactor(0, 1) + m[0][2] * cofactor(0, 2);
    Matrix inverse{};
    // Written as a negation so that a NaN determinant also ends here.
    if (!(std::abs(determinant) >= 0.0001)) return inverse;
    // The swapped indices transpose the cofactors, as the inverse requires.
    for (size_t i = 0; i < 3; ++i)
        for (size_t j = 0; j < 3; ++j)
            inverse[j][i] = cofactor(i, j) / determinant;
    return inverse;
}

struct Measured {
    double Y, x, y;
};

// The calibrated screen: its linear RGB against measured colours.
class Monitor {
public:
    // Scales the primaries so that together they give the measured white. Their own luminances are
    // ignored: only their chromaticities and the white's three values count.
    Monitor(const Measured& r, const Measured& g, const Measured& b, const Measured& w) {
        const double k = w.Y / ((r.x * (g.y - b.y) + g.x * (b.y - r.y) + b.x * (r.y - g.y)) * w.y);
        const Measured* primaries[] = {&r, &g, &b};
        for (size_t i = 0; i < 3; ++i) {
            const Measured &own = *primaries[i], &p = *primaries[(i + 1) % 3], &q = *primaries[(i + 2) % 3];
            const double strength = ((p.y - q.y) * w.x - (p.x - q.x) * w.y + p.x * q.y - q.x * p.y) * k;
            R2C[0][i] = own.x * strength;
            R2C[1][i] = own.y * strength;
            R2C[2][i] = (1 - own.x - own.y) * strength;
        }
        C2R = invert_3x3(R2C);
    }

    double White() const { return (R2C * Triple{1, 1, 1})[1]; } // its black has no luminance
    Triple cietorgb(const Measured& c) const {
        // Black returns early because its chromaticity may be zero too, and `c.y` is a divisor.
        return c.Y == 0 ? Triple{} : C2R * Triple{c.x * c.Y / c.y, c.Y, (1 - c.x - c.y) * c.Y / c.y};
    }

private:
    Matrix R2C, C2R;
};

// Whitens what is too saturated for the screen, and keeps its brightness where it can.
Triple clip_rgb_space(Triple rgb) {
    // Subtracting the lowest negative part adds white, and the factor then restores the old
    // maximum or brings it down to 1. {0.6, 0.3, -0.2} becomes {0.8, 0.5, 0} and, times 0.75,
    // {0.6, 0.375, 0}.
    const double most = std::max(std::ranges::max(rgb), 0.0), least = std::min(std::ranges::min(rgb), 0.0);
    for (double& part : rgb)
        part -= least;
    const double top = std::max(std::ranges::max(rgb), 0.0);
    const double factor = top > 1 ? 1 / top : top > most ? most / top : 1;
    for (double& part : rgb)
        part *= factor;
    return rgb;
}

// Needs 8 or 16 overprints, numbered by the inks they contain. Luminances are scaled so that the
// lightest reaches the monitor's white. In relative mode the darkest also goes to zero: between 5
// and 85 on a monitor of 100, a luminance of 45 becomes 50.
std::vector<Triple> color_set_rgb(const Monitor& monitor, const std::vector<Measured>& inks, bool force_white,
                                  bool relative) {
    constexpr ptrdiff_t kAllThreeInks = 7;
    // Only overprints from number 7 on, where the first three inks all print or the fourth does,
    // can serve as black.
    const auto darkest = std::ranges::min_element(inks.begin() + kAllThreeInks, inks.end(), {}, &Measured::Y);
    const auto lightest = std::ranges::max_element(inks, {}, &Measured::Y);
    const double black = relative ? 0 : darkest->Y;
    std::vector<Triple> colours;
    for (const Measured& ink : inks) {
        const Triple rgb = monitor.cietorgb({(ink.Y - black) * monitor.White() / (lightest->Y - black), ink.x, ink.y});
        colours.push_back(relative ? clip_rgb_space(rgb) : rgb);
    }
    if (relative && force_white) colours[static_cast<size_t>(lightest - inks.begin())] = {1, 1, 1};
    if (relative) colours[static_cast<size_t>(darkest - inks.begin())] = {};
    return colours;
}

// A spline through evenly spaced points, which goes on straight at both ends.
struct DensityCurve {
    double x0, dx;
    std::vector<double> p;

    // A cubic B-spline, which smooths the points and need not pass through them. Points 10 and 20
    // are continued as 0 and 30, so halfway between them the result is 15.
    double table_func(double x) const {
        const double u = (x - x0) / dx;
        // Without a usable curve the value passes unchanged. The second test also catches a step
        // of zero and keeps the cast to int in range.
        if (p.size() < 2 || !(std::abs(u) < INT16_MAX)) return x;
        const int i = static_cast<int>(u), last = static_cast<int>(p.size()) - 1;
        const auto point = [&](int j) {
            if (j < 0) return p[0] + (p[0] - p[1]) * -j;
            return j > last ? p.back() + (p.back() - p[p.size() - 2]) * (j - last) : p[static_cast<size_t>(j)];
        };
        const double f = u - i, q0 = point(i - 1), q1 = point(i), q2 = point(i + 1), q3 = point(i + 2);
        return (q0 + q2) * 0.16666667 + q1 * 0.66666667 +
               f * ((q2 - q0) * 0.5 + f * ((q0 + q2) * 0.5 - q1 + f * ((q3 - q0) * 0.16666667 + (q1 - q2) * 0.5)));
    }
};

// Saturates instead of overflowing and turns NaN into 0. The fraction is cut off, so a caller that
// wants rounding adds 0.5 first.
int16_t to_short(double value) {
    return std::isnan(value) ? int16_t{0} : static_cast<int16_t>(std::clamp<double>(value, INT16_MIN, INT16_MAX));
}

} // namespace

class InkTables::Record {
public:
    explicit Record(std::span<const uint8_t> bytes) : bytes(bytes) {}

    // Copies the bytes because a field may be unaligned. Offsets aren't checked here; Make
    // compares the sizes beforehand.
    template <typename Number = int16_t>
    Number At(size_t offset) const {
        Number value;
        std::memcpy(&value, bytes.data() + offset, sizeof value);
        return value;
    }
    bool Has(uint16_t flag) const { return At<uint16_t>(0) & flag; }

    // With its low byte first: 64 bits of which the highest stands before the point, a gap, then sign and exponent.
    double Extended(size_t offset) const {
        // The extra 63 is there because the 64 bits are read as an integer: 1.0 is stored as 2^63
        // with exponent 16383, and ldexp shifts it back by 63.
        constexpr int kBias = 16383 + 63;
        const auto head = At<uint16_t>(offset + 10);
        const double size = std::ldexp(static_cast<double>(At<uint64_t>(offset)), (head & 0x7FFF) - kBias);
        return head & 0x8000 ? -size : size;
    }
    Measured Colour(size_t offset, size_t number) const {
        offset += 3 * kExtendedSize * number;
        return {Extended(offset), Extended(offset + kExtendedSize), Extended(offset + 2 * kExtendedSize)};
    }
    DensityCurve Curve(size_t ink) const {
        using namespace SepSettings;
        const size_t at = kCurves + ink * kCurveSize;
        DensityCurve curve{Extended(at + kCurveStart), Extended(at + kCurveStep)};
        // The stored count is capped, and zero or less gives an empty curve, which table_func
        // treats as no change.
        for (int i = 0; i < std::min<int>(At(at), kMostCurvePoints); ++i)
            curve.p.push_back(Extended(at + kCurvePoints + static_cast<size_t>(i) * kExtendedSize));
        return curve;
    }

private:
    std::span<const uint8_t> bytes;
};

std::string InkTables::MatrixName(std::span<const uint8_t> device) {
    if (device.size() < SepSettings::kSize) return {};
    const auto* name = reinterpret_cast<const char*>(device.data() + SepSettings::kMatrixName);
    // The length is bounded in case the name has no terminator.
    return {name, strnlen(name, 255)};
}

std::optional<InkTables> InkTables::Make(std::span<const uint8_t> device_bytes, std::span<const uint8_t> matrix_bytes) {
    if (device_bytes.size() < SepSettings::kSize || matrix_bytes.size() < SepMatrix::kGrid) return {};
    const Record device(device_bytes), matrix(matrix_bytes);
    InkTables tables;
    tables.edge = matrix.At(SepMatrix::kEdge);
    const auto edge = static_cast<size_t>(tables.edge);
    // Interpolation needs two nodes in each direction. Testing that first also keeps a negative
    // edge out of the product. An edge of 9 means 729 nodes.
    if (tables.edge < 2 || edge * edge * edge * sizeof tables.grid[0] > matrix_bytes.size() - SepMatrix::kGrid)
        return {};
    tables.n_colors = device.Has(SepSettings::kFourInks) ? 4 : 3;
    tables.SetPrimaries(matrix);
    tables.SetGamma(matrix);
    tables.SetGrid(device, matrix);
    return tables;
}

void InkTables::SetPrimaries(const Record& matrix) {
    using namespace SepMatrix;
    const Monitor monitor(matrix.Colour(kMonitor, 0), matrix.Colour(kMonitor, 1), matrix.Colour(kMonitor, 2),
                          matrix.Colour(kMonitor, 3));
    std::vector<Measured> overprints;
    for (size_t i = 0; i < size_t{1} << n_colors; ++i)
        overprints.push_back(matrix.Colour(kPrimaries, i));
    // With three inks only 8 entries are filled, and the rest stay zero.
    local_color_match_set = {};
    auto* stored = local_color_match_set.data();
    // Stored with 4096 for full intensity.
    for (const Triple& rgb : color_set_rgb(monitor, overprints, !matrix.Has(kKeepsPaper), matrix.Has(kRelative)))
        *stored++ = {to_short(rgb[0] * 4096), to_short(rgb[1] * 4096), to_short(rgb[2] * 4096)};
}

void InkTables::SetGamma(const Record& matrix) {
    const double gamma = matrix.Extended(SepMatrix::kGamma);
    const bool curved = matrix.Has(SepMatrix::kHasGamma) && gamma > 0.01;
    for (int i = 0; i <= 1024; ++i) {
        // `i * 64` turns 0 to 1024 into 0 to 1 in 16.16 fixed point. A gamma of 2 gives the
        // exponent 32768, a half.
        const int64_t power = curved ? FixedPower(i * 64, static_cast<Fixed>(kFixedOne / gamma + 0.5)) : 0;
        gamma_map[static_cast<size_t>(i)] =
            static_cast<uint8_t>(curved ? (power * 255 + 32768) >> 16 : (128 + 255 * i) / 1024);
    }
}

void InkTables::SetGrid(const Record& device, const Record& matrix) {
    for (size_t value = 0; value < 256; ++value) {
        // The 0.001 keeps 255 just below the last node, so that a next node exists to interpolate
        // towards. With an edge of 9 it lands at 7.999: index 7, fraction 32735.
        const double place = static_cast<double>(value) * (edge - 1 - 0.001) / 255;
        mat_index[value] = static_cast<int16_t>(place);
        mat_frac[value] = static_cast<int16_t>((place - mat_index[value]) * 32768);
    }

    const auto limit = [&](size_t ink, size_t upper) { return device.At(SepSettings::kLimits + 4 * ink + 2 * upper); };
    // One invalid pair switches the limits off for all inks.
    bool limited = true;
    for (size_t ink = 0; ink < 4; ++ink)
        limited &= limit(ink, 0) >= 0 && limit(ink, 0) < limit(ink, 1) && limit(ink, 1) <= 100;

    grid.resize(static_cast<size_t>(edge) * edge * edge);
    for (size_t ink = 0; ink < 4; ++ink) {
        // Without separate curves, the first ink's curve and coverage serve for all.
        const size_t own = device.Has(SepSettings::kCurveForEachInk) && ink < static_cast<size_t>(n_colors) ? ink : 0;
        for (size_t value = 0; value < 256; ++value)
            actual[ink][value] = std::max<int16_t>(device.At(SepSettings::kCoverage + 512 * own + 2 * value), 0);

        // Percent become parts of 4096: limits of 5 and 95 give 204 and 3891.
        const int least = limited ? limit(ink, 0) * 4096 / 100 : 0;
        const int most = limited ? (limit(ink, 1) * 4096 + 50) / 100 : 4096;
        const DensityCurve curve = device.Curve(own);
        std::array<int16_t, 513> printed;
        for (size_t i = 0; i < printed.size(); ++i) {
            // Rounds to 512 steps, then multiplies by 8 to reach the same scale of 4096.
            const int amount = to_short(curve.table_func(static_cast<double>(i) / 512) * 512 + 0.5) * 8;
            printed[i] = static_cast<int16_t>(std::clamp(amount, least, most));
        }
        for (size_t node = 0; node < grid.size(); ++node) {
            // The stored amount is rounded to the nearest of the 513 samples: 2050 picks number
            // 256.
            const int wanted = matrix.At(SepMatrix::kGrid + 8 * node + 2 * ink);
            grid[node][ink] = printed[static_cast<size_t>(std::clamp((wanted + 4) >> 3, 0, 512))];
        }
    }
}

uint8_t InkTables::RGB_to_component(uint32_t rgb, int plate) const {
    const size_t r = rgb >> 16 & 255, g = rgb >> 8 & 255, b = rgb & 255;
    // Blue varies fastest and red slowest, so the next node is 1 away in blue, `edge` in green and
    // `edge * edge` in red.
    const auto* node = &grid[static_cast<size_t>((mat_index[r] * edge + mat_index[g]) * edge + mat_index[b])];
    const auto lerp = [](int from, int to, int share) { return from + ((to - from) * share >> 15); };
    const auto ink = static_cast<size_t>(plate);
    const auto along_red = [&](int step) { return lerp(node[step][ink], node[step + edge * edge][ink], mat_frac[r]); };
    const auto along_green = [&](int step) { return lerp(along_red(step), along_red(step + edge), mat_frac[g]); };
    // 4096 shifted by 4 is 256, hence the clamp to 255.
    return static_cast<uint8_t>(std::clamp(lerp(along_green(0), along_green(1), mat_frac[b]) >> 4, 0, 255));
}

// The first plate goes in the top byte, the layout Neugebauer reads; with three inks the lowest
// byte stays 0.
uint32_t InkTables::RGB_to_CMYK(uint32_t rgb) const {
    uint32_t inks = 0;
    for (int plate = 0; plate < n_colors; ++plate)
        inks |= uint32_t{RGB_to_component(rgb, plate)} << (24 - 8 * plate);
    return inks;
}

// Starts with bare paper and lets each ink split every area so far into a covered and an uncovered
// part. The subtraction keeps the total at exactly 32767, whatever the rounding.
uint32_t InkTables::Neugebauer(uint32_t inks) const {
    constexpr int kFull = 32767;
    // The share of the paper that each overprint takes; bit 0 of its number is cyan.
    std::array<int, 16> weights{kFull};
    int split = 0;
    for (const int ink : {2, 1, 0, 3}) {
        if (ink >= n_colors) break;
        const int covered = actual[static_cast<size_t>(ink)][inks >> (24 - 8 * ink) & 255];
        for (int j = 0; j < 16; ++j) {
            // Skips overprints with an ink that hasn't had its turn, as they have no area to split
            // yet.
            if (j & ~split) continue;
            int& without = weights[static_cast<size_t>(j)];
            // The first ink and full coverage avoid the product, which would lose a unit: 32767 *
            // 32767 >> 15 is 32766.
            const int with = !split ? covered : covered == kFull ? without : without * covered >> 15;
            weights[static_cast<size_t>(j | 1 << ink)] = with;
            without -= with;
        }
        split |= 1 << ink;
    }
    uint32_t rgb = 0;
    for (size_t part = 0; part < 3; ++part) {
        int sum = 0;
        for (size_t j = 0; j < weights.size(); ++j)
            sum += local_color_match_set[j][part] * weights[j] >> 15;
        // Goes from parts of 4096 to an index into `gamma_map`, 2048 giving 510. The clamp is
        // needed because stored colours may lie outside the screen's range.
        rgb = rgb << 8 | gamma_map[static_cast<size_t>(std::clamp(sum * 255 >> 10, 0, 1023))];
    }
    return rgb;
}
