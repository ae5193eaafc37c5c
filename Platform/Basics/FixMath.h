// Fixed-point arithmetic with exact results: recorded scripts and strokes replay to the bit. Each function computes in
// double precision or 64 bits and rounds once, to nearest. A full turn in 16.16 radians counts 411776 (kFixedTurn).
#pragma once

#include "Platform/Basics/Types.h"

inline constexpr Fixed kFixedTurn = 411776;
inline constexpr Fract kFractOne = 0x40000000;

// The quotient in 16.16. Division by zero gives the largest value with the numerator's sign.
Fixed FixRatio(int32_t numerator, int32_t denominator);
Fixed FixATan2(int32_t x, int32_t y); // x first; the angle of (x, y) in 16.16 radians, 0 for (0, 0)
Fract FracSin(Fixed angle);
Fract FracCos(Fixed angle);
Fixed FixedVectorLength(Fixed x, Fixed y); // the largest value when it does not fit

// Products and quotients of 16.16 numbers, cut toward zero. They stop at the ends of the range.
Fixed FixedProduct(Fixed a, Fixed b);
Fixed FixedQuotient(Fixed a, Fixed b);

// Real numbers in script tokens: 80-bit extended in six 16-bit words, the word with sign and exponent twice, then the
// significand from its highest word on.
struct Extended80 {
    uint16_t words[6] = {};
};
void dtox80(const double* value, Extended80* extended);
double x80tod(const Extended80* extended);
