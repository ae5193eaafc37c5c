// Every way in which the program turns real numbers into whole ones. Out of range they stop at the ends of the result
// type; what is not a number gives 0.
#pragma once

#include <cmath>
#include <concepts>
#include <cstdint>
#include <limits>

// Toward zero, as a cast does within range.
template <std::integral To = int32_t, std::floating_point From>
constexpr To Truncate(From value) {
    if (value != value) return 0;
    constexpr To lowest = std::numeric_limits<To>::min(), highest = std::numeric_limits<To>::max();
    if (value <= static_cast<From>(lowest)) return lowest;
    // The highest value itself may round up to a power of two that the type cannot hold.
    if (value >= static_cast<From>(highest)) return highest;
    return static_cast<To>(value);
}

template <std::integral To = int32_t, std::floating_point From>
To RoundHalfUp(From value) { // 2.5 -> 3, -2.5 -> -2
    const From below = std::floor(value);
    return Truncate<To>(value - below >= From{0.5} ? below + 1 : below);
}

template <std::integral To = int32_t, std::floating_point From>
To RoundHalfAway(From value) { // 2.5 -> 3, -2.5 -> -3
    return Truncate<To>(std::round(value));
}

template <std::integral To = int32_t, std::floating_point From>
To RoundHalfEven(From value) { // 2.5 -> 2, 3.5 -> 4
    const From below = std::floor(value), rest = value - below;
    const bool up = rest > From{0.5} || (rest == From{0.5} && std::fmod(below, From{2}) != 0);
    return Truncate<To>(up ? below + 1 : below);
}

// The same for quotients of whole numbers, without a detour through real ones. The divisor is above 0.
constexpr int64_t DivideHalfUp(int64_t value, int64_t divisor) {
    const int64_t doubled = 2 * value + divisor, full = 2 * divisor;
    return doubled / full - (doubled % full < 0);
}
constexpr int64_t DivideHalfAway(int64_t value, int64_t divisor) {
    return value < 0 ? -((-value + divisor / 2) / divisor) : (value + divisor / 2) / divisor;
}
