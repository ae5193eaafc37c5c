// For loops over rows of floats: eight at a time, wherever they begin.
#pragma once

namespace EightFloats {

inline constexpr int kAtOnce = 8;
using Floats [[gnu::vector_size(4 * kAtOnce)]] = float;
using FloatsAnywhere [[gnu::vector_size(4 * kAtOnce), gnu::aligned(4), gnu::may_alias]] = float;

inline FloatsAnywhere& at(float* first) { return *reinterpret_cast<FloatsAnywhere*>(first); }
inline const FloatsAnywhere& at(const float* first) { return *reinterpret_cast<const FloatsAnywhere*>(first); }

} // namespace EightFloats
