/*
 * Scales the cells of a paper's record with a cubic filter, first along the rows and then down the
 * columns. The intermediate result keeps five extra bits, so rounding takes place at the end.
 * Reading wraps round at the edges, which lets the new texture repeat without a seam. The old
 * record is only read, and the result is a new handle that belongs to the caller.
 */
#include "Source/CanvasOps/PaperResize.h"

#include "Platform/Basics/FixMath.h"
#include "Platform/Basics/Memory.h"
#include "Source/CanvasOps/Engines/Resample.h"
#include "Source/Document/Outlines/Shape.h"

#include <cstring>
#include <vector>

namespace {

constexpr size_t kHeaderSize = 22, kColumns = 2, kRows = 4, kStart = 18; // places in a paper's record

// Calls put(i, sum) for each new cell of a line that repeats.
template <typename Read, typename Put>
void resize_line(int count, int new_count, Read read, Put put) {
    const Fixed step = FixRatio(static_cast<int16_t>(count), static_cast<int16_t>(new_count));
    // 64 bits, because at the largest sizes the place in 16.16 comes close to the limit of 32
    // bits.
    int64_t place = 0;
    for (int i = 0; i < new_count; ++i, place += step) {
        // The upper byte of the fraction picks the weights. From 100 to 200 cells the step is
        // 32768; cell 3 lies at 98304, that is 1.5, so it uses entry 128 and reads cells 0 to 3.
        const cubic_weights& weights = cubic_table[place >> 8 & 255];
        int sum = 0;
        for (int tap = 0; tap < 4; ++tap)
            sum += weights[static_cast<size_t>(tap)] * read((static_cast<int>(place >> 16) + tap - 1 + count) % count);
        put(i, sum);
    }
}

} // namespace

Handle resize_paper_texture(Handle record, Fixed scale) {
    const std::span<const uint8_t> bytes = HandleBytes(record);
    if (bytes.size() < kHeaderSize) return nullptr;
    int16_t columns, rows;
    int32_t start;
    // Copied by bytes, since a 32-bit field at offset 18 isn't aligned.
    std::memcpy(&columns, &bytes[kColumns], sizeof columns);
    std::memcpy(&rows, &bytes[kRows], sizeof rows);
    std::memcpy(&start, &bytes[kStart], sizeof start);
    // Rounds to the nearest: 3 cells at a scale of 1.5 give 4.5 and so 5.
    const auto resized = [scale](int16_t size) { return (int64_t{size} * scale + kFixedOne / 2) >> 16; };
    const int64_t width = resized(columns), height = resized(rows);
    // Sizes must fit the record's 16-bit fields, and the old record must hold all the cells it
    // announces, or the loops would read past its end.
    if (columns <= 0 || rows <= 0 || start < 0 || width <= 0 || height <= 0 || width > INT16_MAX ||
        height > INT16_MAX || (width == columns && height == rows) ||
        static_cast<int64_t>(bytes.size()) - start < int64_t{columns} * rows)
        return nullptr;
    // Two sides of at most 32767 keep the product within 32 bits. The header fields not set below
    // stay zero.
    const Handle result = NewHandleClear(static_cast<int32_t>(width * height) + int32_t{kHeaderSize});
    if (!result) return nullptr;
    const auto new_columns = static_cast<int16_t>(width), new_rows = static_cast<int16_t>(height);
    const std::span<uint8_t> out = HandleBytes(result);
    constexpr int32_t kNewStart = kHeaderSize;
    std::memcpy(&out[kColumns], &new_columns, sizeof new_columns);
    std::memcpy(&out[kRows], &new_rows, sizeof new_rows);
    std::memcpy(&out[kStart], &kNewStart, sizeof kNewStart);

    const auto at = [](int row, int column, int stride) { return static_cast<size_t>(row) * stride + column; };
    // The shifts count on weights that add up to 8192: 200 becomes 200 * 8192 >> 8 = 6400 here,
    // and 6400 * 8192 >> 18 = 200 in the second pass.
    std::vector<int16_t> across(static_cast<size_t>(rows) * static_cast<size_t>(new_columns)); // in 32nds
    const uint8_t* cells = &bytes[static_cast<size_t>(start)];
    for (int row = 0; row < rows; ++row)
        resize_line(
            columns, new_columns, [&](int column) { return cells[at(row, column, columns)]; },
            [&](int column, int sum) { across[at(row, column, new_columns)] = static_cast<int16_t>(sum >> 8); });
    for (int column = 0; column < new_columns; ++column)
        resize_line(
            rows, new_rows, [&](int row) { return across[at(row, column, new_columns)]; },
            [&](int row, int sum) {
                out[kHeaderSize + at(row, column, new_columns)] =
                    static_cast<uint8_t>(std::clamp((sum + (1 << 17)) >> 18, 0, 255));
            });
    return result;
}
