/*
 * Models a four-ink press and writes it as two resource records, one for the device and one for
 * the conversion of colours. In the forward direction the sixteen overprints are blended by how
 * much each ink covers. The way back has no formula, so inks_for searches for inks whose forward
 * result comes near the wanted colour. The same pair serves press_colour and press_inks, so the
 * records and other callers share one model.
 */
#include "Tools/ContentMaker/Press.h"

#include "Source/FileIO/Printing/InkTables.h"

namespace {

using Colour = std::array<double, 3>; // linear
using Inks = std::array<double, 4>;

constexpr const char* kName = "Standard";
constexpr double kScreenGamma = 2.2;
constexpr int kNodes = 17; // along each edge of the grid

// How the solid inks and their overprints look on the screen. Bit 0 of the place is cyan, then magenta, yellow, black.
constexpr uint32_t kOverprints[16] = {0xFFFFFF, 0x00A0E4, 0xE4087E, 0x302884, 0xFFEE00, 0x009844, 0xE41418, 0x363432,
                                      0x221E1E, 0x081420, 0x220408, 0x080410, 0x1C1A04, 0x041404, 0x200404, 0x000000};

// Splits 0xRRGGBB and raises each part to linear light: 255 gives 1 and 128 gives about 0.22.
Colour linear(uint32_t rgb) {
    const auto part = [=](int shift) { return std::pow((rgb >> shift & 255) / 255.0, kScreenGamma); };
    return {part(16), part(8), part(0)};
}

// Dots spread, and shade the paper around them.
double coverage(double amount) { return 1 - (1 - amount) * (1 - amount); }

Colour printed(const Inks& inks) {
    // Reckoned once. The blending below overwrites its table, so it works on a copy.
    static const auto overprints = [] {
        std::array<Colour, 16> all;
        std::ranges::transform(kOverprints, all.begin(), linear);
        return all;
    }();
    std::array<Colour, 16> mixed = overprints;
    // Each pass folds the half with this ink onto the half without it, leaving 8, 4, 2 and then 1
    // entries. It has to run from the highest bit down, as the lower half is all that stays valid.
    // Cyan at 0.5 covers 0.75, so the result lies three quarters of the way from paper to solid
    // cyan.
    for (size_t ink = 4; ink-- > 0;) {
        const double covered = coverage(inks[ink]);
        for (size_t i = 0, half = size_t{1} << ink; i < half; ++i)
            for (size_t part = 0; part < 3; ++part)
                mixed[i][part] += (mixed[i + half][part] - mixed[i][part]) * covered;
    }
    return mixed[0];
}

// Black comes in from the middle tones on; the other three are sought, in ever smaller steps, to come nearest.
Inks inks_for(const Colour& levels) {
    // Half the gamma gives the square root of linear light, to match the root taken of the printed
    // colour in error.
    Colour wanted;
    std::ranges::transform(levels, wanted.begin(), [](double level) { return std::pow(level, kScreenGamma / 2); });
    const auto error = [&](const Inks& inks) {
        const Colour found = printed(inks);
        double off = 0, lighter = 0;
        for (size_t part = 0; part < 3; ++part) {
            const double difference = std::sqrt(found[part]) - wanted[part];
            off += difference * difference;
            lighter += difference;
        }
        // Paper takes only so much ink, and in the dark another shade is seen less than another hue.
        const double dark = inks[3] * inks[3];
        // The last two terms cannot fall below 0 together, and are 0 when all three parts are off
        // by the same amount. Differences of 0.1, 0.1, 0.1 add nothing, while 0.1, -0.1, 0 add
        // 0.06 at full black.
        return off + dark * (0.04 * (inks[0] + inks[1] + inks[2]) + 3 * off - lighter * lighter);
    };
    // A brightest level of 0.75 or more gives no black, 0.375 gives about 0.35 and 0 gives 1.
    // Black is then fixed; the search moves the other three.
    const double shade = std::max(0.0, (0.75 - std::ranges::max(levels)) / 0.75);
    Inks inks{1 - levels[0], 1 - levels[1], 1 - levels[2], std::pow(shade, 1.5)};
    double least = error(inks);
    // The step is halved after a round without gain, from 0.25 down to about 0.004. Each change
    // must lower the error strictly, so the search cannot circle.
    for (double step = 0.25; step > 0.002;) {
        const double before = least;
        for (size_t ink = 0; ink < 3; ++ink)
            for (const double change : {-step, step}) {
                Inks tried = inks;
                tried[ink] = std::clamp(inks[ink] + change, 0.0, 1.0);
                if (const double found = error(tried); found < least) least = found, inks = tried;
            }
        if (least == before) step /= 2;
    }
    return inks;
}

// A record of fixed size, filled with zeros and written at given offsets in big-endian order.
// Fields that are not set stay 0, and offsets are not checked against the size.
class Fields {
public:
    explicit Fields(size_t size) : bytes(size) {}

    void Short(size_t offset, double value) {
        PutBig<int16_t>(&bytes[offset], static_cast<int16_t>(std::lround(value)));
    }
    void Extended(size_t offset, double value) { // not below 0
        if (value == 0) return;
        int exponent = 0;
        // The fraction lies from 0.5 up to 1, while the stored mantissa counts from 1, so the bias
        // is 16382 rather than 16383. For 1 the exponent is stored as 16383 and the mantissa has
        // just its top bit set. The two bytes between them stay 0.
        const double fraction = std::frexp(value, &exponent);
        Short(offset, exponent + 16382);
        PutBig<uint64_t>(&bytes[offset + 4], static_cast<uint64_t>(std::ldexp(fraction, 64)));
    }
    void Measured(size_t offset, size_t number, const Colour& c) {
        const double X = 0.4124 * c[0] + 0.3576 * c[1] + 0.1805 * c[2],
                     Y = 0.2126 * c[0] + 0.7152 * c[1] + 0.0722 * c[2];
        const double sum = X + Y + 0.0193 * c[0] + 0.1192 * c[1] + 0.9505 * c[2];
        offset += 3 * kExtendedSize * number;
        // Black has no chromaticity, and the divisions below would be 0 by 0; its three fields
        // stay 0.
        if (Y == 0) return;
        Extended(offset, Y);
        Extended(offset + kExtendedSize, X / sum);
        Extended(offset + 2 * kExtendedSize, Y / sum);
    }

    std::vector<uint8_t> bytes;
};

// The grid holds the spread of the dots already, so the curve is straight.
std::vector<uint8_t> device_record() {
    using namespace SepSettings;
    Fields record(kSize + 2);
    record.Short(0, kFourInks);
    for (size_t ink = 0; ink < 4; ++ink)
        record.Short(kLimits + 4 * ink + 2, 100);
    std::ranges::copy(std::string_view(kName), &record.bytes[kMatrixName]);
    record.Short(kCurves, 2);
    // The curve's first point is left at 0 by the empty buffer; the last line for the curve sets
    // the second to 1.
    record.Extended(kCurves + kCurveStep, 1);
    record.Extended(kCurves + kCurvePoints + kExtendedSize, 1);
    for (size_t value = 0; value < 256; ++value)
        record.Short(kCoverage + 2 * value, 32767 * coverage(static_cast<double>(value) / 255));
    return record.bytes;
}

std::vector<uint8_t> matrix_record() {
    using namespace SepMatrix;
    // Four inks of two bytes take 8 bytes a node, so 17 nodes along each edge need 39304 bytes.
    Fields record(kGrid + 8 * kNodes * kNodes * kNodes);
    record.Short(0, kRelative | kHasGamma);
    record.Short(kEdge, kNodes);
    for (size_t i = 0; i < 16; ++i)
        record.Measured(kPrimaries, i, linear(kOverprints[i]));
    size_t number = 0;
    for (const uint32_t colour : {0xFF0000u, 0x00FF00u, 0x0000FFu, 0xFFFFFFu})
        record.Measured(kMonitor, number++, linear(colour));
    record.Extended(kGamma, kScreenGamma);
    // Begins two bytes early, because the offset is advanced before each value is written.
    size_t offset = kGrid - 2;
    for (int node = 0; node < kNodes * kNodes * kNodes; ++node) {
        // Blue changes fastest and red slowest: node 16 is full blue, and node 17 is green at 1/16
        // with no blue.
        const auto level = [](int step) { return step % kNodes / (kNodes - 1.0); };
        for (const double amount : inks_for({level(node / kNodes / kNodes), level(node / kNodes), level(node)}))
            record.Short(offset += 2, amount * 4095);
    }
    return record.bytes;
}

} // namespace

std::vector<Record> press_records() {
    return {{'KVEP', 128, kName, device_record()}, {'KVMX', 128, kName, matrix_record()}};
}

Colour press_colour(const Inks& inks) {
    Colour levels = printed(inks);
    // A blend that rounding pushed just under 0 would make pow return no number.
    for (double& level : levels)
        level = std::pow(std::max(level, 0.0), 1 / kScreenGamma);
    return levels;
}

Inks press_inks(const Colour& levels) { return inks_for(levels); }
