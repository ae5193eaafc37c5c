// Pictures for tests: noise that no two cells share by accident, and databases under the smallest tile budget.
#pragma once

#include "RIPLib/Source/PicDB/PictureDatabase.h"

#include <random>
#include <vector>

// The standard fixes the numbers of mt19937 for a seed, so a test can build the same cells again
// instead of keeping them.
inline std::vector<uint32_t> Noise(size_t count, uint32_t seed = 1) {
    std::mt19937 random(seed);
    std::vector<uint32_t> cells(count);
    for (uint32_t& cell : cells)
        cell = random();
    return cells;
}

// Lets unique_ptr end a database through dispose_database instead of delete.
struct DatabaseDeleter {
    void operator()(IPictureDatabase* database) const { database->dispose_database(); }
};
using Database = std::unique_ptr<IPictureDatabase, DatabaseDeleter>;

// Only 8 tiles stay in memory.
inline Database SmallBudgetDatabase(int width, int height, uint32_t value = 0, tile_data_type type = kPixelData) {
    // The budget belongs to the one shared manager, not to this database, and stays in force for
    // later tests until it is set again.
    ITileManager::instance()->SetPhysicalMemoryUsage(0);
    Database database(new IPictureDatabase);
    database->new_database(width, height, value, type, 0, 0);
    return database;
}

inline Database NoiseDatabase(int width, int height, const std::vector<uint32_t>& cells) {
    Database database = SmallBudgetDatabase(width, height);
    for (int y = 0; y < height; ++y)
        database->pb_put(y, 0, width, &cells[static_cast<size_t>(y) * width]);
    return database;
}

// Reads row by row, so with more tiles than the budget this also makes tiles leave and return.
inline std::vector<uint32_t> ReadAll(IPictureDatabase* database, int width, int height) {
    std::vector<uint32_t> cells(static_cast<size_t>(width) * height);
    for (int y = 0; y < height; ++y)
        database->pb_get(y, 0, width, &cells[static_cast<size_t>(y) * width]);
    return cells;
}
