/*
 * Converts gradients to and from their big-endian record and works out their colours. A fraction
 * passes through in_order(), which folds or flips it, and then to the list of even colours or to
 * the points, depending on the version. ramp_table() does this for a whole gradient at once, so
 * that drawing needs only a lookup. pack_ramp() and unpack_ramp() must agree on the order and
 * width of every field.
 */
#include "Source/ContentLibraries/GradientRecord.h"

#include "Platform/Basics/Endian.h"
#include "Platform/Basics/Rounding.h"
#include "RIPLib/Source/BrushEngine/EngineMath.h"

namespace {

// Stands in the record where the number of colours would be and marks a two-point gradient; two
// colours still follow.
constexpr uint16_t kTwoPointCount = 0xFFFF;
constexpr uint16_t kLinearSegment = 2;
constexpr size_t kReserved = 16;
constexpr Fixed kAlmostOne = kFixedOne - 1;

// Folding happens from one half on. For 0.75 both mirrored and twice give 0.5, but at 1 mirrored
// is back at 0 while twice reaches the end.
Fixed in_order(int16_t order, Fixed f) {
    const Fixed doubled = 2 * f;
    const Fixed mirrored = doubled > kAlmostOne ? 2 * kFixedOne - doubled : doubled;
    const Fixed twice = doubled > kAlmostOne ? doubled - kFixedOne : doubled;
    switch (order) {
    case RampOrder::Mirrored:
        return mirrored;
    case RampOrder::Twice:
        return twice;
    case RampOrder::Reversed:
        return kAlmostOne - f;
    case RampOrder::MirroredReversed:
        return kAlmostOne - mirrored;
    case RampOrder::TwiceReversed:
        return kAlmostOne - twice;
    default:
        return f;
    }
}

uint32_t listed_color(const ramp_record& ramp, Fixed v) {
    const std::vector<uint32_t>& colors = ramp.colors;
    if (ramp.two_point && (v == 0 || v == kFixedOne)) return colors[v != 0];
    // The high bits are the index and the low 16 the share of the next colour. With three colours,
    // 0.75 gives 1.5: halfway from the second to the third. A long list would overflow 32 bits
    // here.
    const int64_t place = (std::ssize(colors) - 1) * int64_t{v};
    const auto i = static_cast<size_t>(place >> 16);
    if (i + 1 == colors.size()) return colors[i] & 0x00FFFFFF;
    return mix_colors(colors[i], colors[i + 1], static_cast<uint16_t>(place));
}

// The cubic curve from 0 to 1 with these slopes at its ends.
Fixed eased(Fixed t, double first, double last) {
    const double one = kFixedOne;
    const double a = Truncate((first + last - 2 * one) * t / one);
    const double b = Truncate((-2 * first - last + a + 3 * one) * t / one);
    return Truncate(t * (first + b) / one);
}

uint32_t color_between_points(const ramp_record& ramp, Fixed v) {
    const auto next =
        std::find_if(ramp.points.begin() + 1, ramp.points.end(), [&](const ramp_point& p) { return p.position > v; });
    const ramp_point& from = next[-1];
    if (next == ramp.points.end() || v <= from.position) return from.color;
    const ramp_segment& segment = ramp.segments[static_cast<size_t>(&from - ramp.points.data())];
    Fixed t = Truncate(static_cast<double>(v - from.position) / (next->position - from.position) * kFixedOne);
    if (!segment.linear) t = eased(t, from.slope, next->slope);
    if (t > kAlmostOne) return next->color;
    const auto share = static_cast<uint16_t>(std::max(t, 0));
    if (segment.kind != segment.kHueUp && segment.kind != segment.kHueDown)
        return mix_colors(from.color, next->color, share);
    return mix_hsv_colors(from.color, next->color, share, segment.kind == segment.kHueDown);
}

} // namespace

std::vector<uint8_t> pack_ramp(const ramp_record& ramp) {
    const size_t count = ramp.two_point ? kTwoPointCount : ramp.colors.size() + ramp.points.size();
    BigWriter out;
    out.Short(ramp.version).Short(ramp.type).Short(static_cast<int>(count)).Short(ramp.order);
    out.Int(ramp.angle).Int(ramp.spirality).Zeros(kReserved);
    for (const uint32_t color : ramp.colors)
        out.Int(color);
    for (const ramp_point& point : ramp.points)
        out.Int(0).Int(point.position).Int(point.color).Int(point.slope);
    for (const ramp_segment& segment : ramp.segments)
        out.Short(segment.linear ? kLinearSegment : 0).Short(segment.kind).Int(segment.mid);
    return out.Release();
}

std::optional<ramp_record> unpack_ramp(std::span<const uint8_t> record) {
    BigReader in(record);
    ramp_record ramp{.version = in.UShort(), .type = std::max<int16_t>(in.Short(), 0)};
    const size_t count = in.UShort();
    ramp.order = in.Short();
    ramp.angle = in.Int();
    ramp.spirality = in.Int();
    in.Skip(kReserved);
    // With a count of 0 refused, the code that looks up colours can rely on at least one colour or
    // point.
    if (count == 0 || ramp.version < ramp.kColorList || ramp.version > ramp.kPoints) return {};
    if (ramp.version == ramp.kPoints) {
        if (count > kMostRampPoints) return {};
        const auto fraction = [&] { return std::clamp(in.Int(), 0, kFixedOne); };
        for (size_t i = 0; i < count; ++i) {
            in.Skip(4); // what the editor had selected
            // The braces matter: they make the three reads happen from left to right, in the order
            // of the record.
            ramp.points.push_back({fraction(), in.UInt(), in.Int()});
        }
        for (size_t i = 1; i < count; ++i)
            ramp.segments.push_back({(in.UShort() & kLinearSegment) != 0, in.Short(), fraction()});
    } else {
        ramp.two_point = count == kTwoPointCount;
        // Stopping at the first failed read keeps a short record with a large count from filling
        // the list with colours that aren't there.
        for (size_t i = 0; i < (ramp.two_point ? 2 : count) && in.Good(); ++i)
            ramp.colors.push_back(in.UInt());
    }
    return in.Good() ? std::optional(ramp) : std::nullopt;
}

uint32_t ramp_from_frac(const ramp_record& ramp, Fixed fraction) {
    return orderless_ramp_from_frac(ramp, in_order(ramp.order, fraction));
}

uint32_t orderless_ramp_from_frac(const ramp_record& ramp, Fixed fraction) {
    const Fixed v = std::clamp(fraction, 0, kFixedOne); // the reversing orders end just below 0
    return ramp.version == ramp.kPoints ? color_between_points(ramp, v) : listed_color(ramp, v);
}

uint32_t mix_hsv_colors(uint32_t a, uint32_t b, uint16_t share, bool hue_down) {
    constexpr int kFullCircle = 4096;
    uint16_t from[3], to[3], mixed[3];
    rgb2hsv2(a, from);
    rgb2hsv2(b, to);
    for (int i = 0; i < 3; ++i) {
        int way = to[i] - from[i];
        // Forces the way round that was asked for. Upward from 3840 to 256 is -3584 and becomes
        // 512, so halfway lies at 4096, which the remainder below turns into 0. Equal hues stay
        // put.
        if (i == 0 && (hue_down ? way > 0 : way < 0)) way += hue_down ? -kFullCircle : kFullCircle;
        mixed[i] = static_cast<uint16_t>(from[i] + (Truncate(way * 16.0 * share / kFixedOne) >> 4));
    }
    // A hue that went below 0 has wrapped at 65536, a multiple of the circle, so the remainder is
    // right for it too.
    mixed[0] %= kFullCircle;
    return hsv2rgb2(mixed);
}

std::vector<uint32_t> ramp_table(const ramp_record& ramp) {
    // Filling with the colour at 1 sets entry 4096 and the rest beyond it. That is the end after
    // ordering: for a reversed gradient it is the first colour.
    std::vector<uint32_t> table(kRampTableSize, ramp_from_frac(ramp, kFixedOne));
    for (int i = 0; i < kRampEnd; ++i)
        table[static_cast<size_t>(i)] = ramp_from_frac(ramp, i * (kFixedOne / kRampEnd));
    return table;
}
