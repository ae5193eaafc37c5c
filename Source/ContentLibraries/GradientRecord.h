// A gradient as libraries and scripts hold it, and its colours.
#pragma once

#include "Platform/Basics/Types.h"

#include <optional>
#include <span>
#include <vector>

namespace RampType {
enum : int16_t { Linear, Circular, Radial, Spiral }; // circular runs around the centre, radial away from it
}
namespace RampOrder {
enum : int16_t { Plain, Mirrored, Twice, Reversed, MirroredReversed, TwiceReversed };
}

struct ramp_point {
    Fixed position = 0; // 0 to 1
    uint32_t color = 0;
    Fixed slope = 0; // of the curve by which colours change here: 0 lingers, 1 is even
};

// The way from one point to the next.
struct ramp_segment {
    enum Mixing : int16_t { kRGB = 1, kHueUp, kHueDown };
    bool linear = true; // the points' slopes don't count
    int16_t kind = kRGB;
    Fixed mid = kFixedOne / 2; // where the editor shows its handle
};

inline constexpr size_t kMostRampPoints = 24;

struct ramp_record {
    enum Version : uint16_t { kColorList = 1, kCaptured, kPoints };
    uint16_t version = kColorList;
    bool two_point = false; // from the background to the current colour, whichever they are
    int16_t type = RampType::Linear;
    int16_t order = RampOrder::Plain;
    Fixed angle = 0;              // radians
    Fixed spirality = 0;          // turns between the centre and the rim
    std::vector<uint32_t> colors; // at even distances; or else:
    std::vector<ramp_point> points;
    std::vector<ramp_segment> segments;
};

std::vector<uint8_t> pack_ramp(const ramp_record& ramp);
std::optional<ramp_record> unpack_ramp(std::span<const uint8_t> record); // nothing when it is damaged

// The colour at a fraction of the way, 0 to 1; the second form without regard to the order.
uint32_t ramp_from_frac(const ramp_record& ramp, Fixed fraction);
uint32_t orderless_ramp_from_frac(const ramp_record& ramp, Fixed fraction);
uint32_t mix_hsv_colors(uint32_t a, uint32_t b, uint16_t share, bool hue_down);

// Entries 0 to kRampEnd run from its start to its end; as many again repeat the end.
inline constexpr int kRampEnd = 4096, kRampTableSize = 2 * kRampEnd;
std::vector<uint32_t> ramp_table(const ramp_record& ramp);
