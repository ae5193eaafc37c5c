// The run-length packing of stored pixels: a count n below 128 is followed by n + 1 values, above by one that repeats
// 257 - n times.
#pragma once

#include <cstdint>
#include <span>
#include <vector>

void PackBytes(std::span<const uint8_t> row, std::vector<uint8_t>& packed);
// Values are of `unit` bytes. False when the packed data end too early or give more than the row holds.
bool UnpackBytes(std::span<const uint8_t> packed, std::span<uint8_t> row, int unit = 1);
