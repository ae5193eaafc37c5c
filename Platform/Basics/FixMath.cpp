/*
 * Arithmetic on 16.16 and 2.30 numbers, and the passage of doubles to and from 80-bit extended.
 * Ratios, products and quotients are formed in 64 bits and clamped to 32 on return; angles, sines
 * and lengths go through double and are rounded once at the end. The two extended conversions
 * agree on one layout: sign and exponent in word 0, the significand in words 2 to 5, highest
 * first.
 */
#include "Platform/Basics/FixMath.h"

#include "Platform/Basics/Rounding.h"

#include <algorithm>
#include <bit>
#include <cmath>

namespace {

constexpr Fixed kLargest = INT32_MAX, kSmallest = INT32_MIN;

Fixed Saturated(int64_t value) { return static_cast<Fixed>(std::clamp<int64_t>(value, kSmallest, kLargest)); }

} // namespace

Fixed FixRatio(int32_t numerator, int32_t denominator) {
    if (denominator == 0) return numerator < 0 ? kSmallest : kLargest;
    const int64_t scaled = int64_t{numerator} * kFixedOne;
    // Both sides change sign in 64 bits, where even the smallest int32_t can be negated. 1 / -2
    // becomes -65536 / 2 = -32768, which is -0.5.
    return Saturated(denominator < 0 ? DivideHalfAway(-scaled, -int64_t{denominator})
                                     : DivideHalfAway(scaled, denominator));
}

Fixed FixATan2(int32_t x, int32_t y) { return RoundHalfAway(std::atan2(double(y), double(x)) * kFixedOne); }
Fract FracSin(Fixed angle) { return RoundHalfAway(std::sin(angle / double(kFixedOne)) * kFractOne); }
Fract FracCos(Fixed angle) { return RoundHalfAway(std::cos(angle / double(kFixedOne)) * kFractOne); }
Fixed FixedVectorLength(Fixed x, Fixed y) {
    return RoundHalfAway(std::sqrt(double(x) * double(x) + double(y) * double(y)));
}

Fixed FixedProduct(Fixed a, Fixed b) { return Saturated(int64_t{a} * b / kFixedOne); }
Fixed FixedQuotient(Fixed a, Fixed b) {
    if (b == 0) return a < 0 ? kSmallest : kLargest;
    return Saturated(int64_t{a} * kFixedOne / b);
}

void dtox80(const double* value, Extended80* extended) {
    const auto bits = std::bit_cast<uint64_t>(*value);
    const auto sign = static_cast<uint16_t>(bits >> 48 & 0x8000);
    int exponent = static_cast<int>(bits >> 52 & 0x7FF);
    // The fraction ends just below bit 63. The exponent's lowest bit lands in bit 63 itself, which
    // is set below anyway for a nonzero exponent.
    uint64_t significand = bits << 11;
    if (exponent == 0x7FF) {
        exponent = 0x7FFF; // infinite, or not a number
    } else if (exponent != 0) {
        exponent += 16383 - 1023;
    } else if (significand != 0) { // below the range of full precision: the wider exponent makes it a usual number
        const int shift = std::countl_zero(significand);
        significand <<= shift;
        // The smallest double, 2^-1074, has shift 52 and gets exponent 15309, which is 16383 -
        // 1074.
        exponent = 16383 - 1022 - shift;
    }
    if (exponent != 0) significand |= uint64_t{1} << 63;
    extended->words[0] = extended->words[1] = static_cast<uint16_t>(sign | exponent);
    for (int i = 0; i < 4; ++i)
        extended->words[2 + i] = static_cast<uint16_t>(significand >> (48 - 16 * i));
}

double x80tod(const Extended80* extended) {
    uint64_t significand = 0;
    for (int i = 0; i < 4; ++i)
        significand = significand << 16 | extended->words[2 + i];
    const int exponent = extended->words[0] & 0x7FFF;
    double value;
    if (exponent == 0x7FFF) {
        // The shift drops the integer bit, so that only fraction bits make it not a number.
        value = significand << 1 ? std::nan("") : INFINITY;
    } else {
        value = std::ldexp(static_cast<double>(significand), exponent - 16383 - 63);
    }
    return extended->words[0] & 0x8000 ? -value : value;
}
