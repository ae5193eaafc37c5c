#include "Source/CanvasOps/Engines/ScanLineFill.h"

namespace {

// Columns of a row that are still to be searched.
struct shadow {
    int left, right, row;
    int parent; // the row of the span that cast it
    bool ok = true;
};

bool flood_aborted = false;

class Flood {
public:
    Flood(bool (*is_interior)(int, int), void (*span_routine)(int, int, int))
        : is_interior(is_interior), span_routine(span_routine) {}

    void doflood(int x, int y) {
        pending.push_back({x, x, y, y});
        while (!pending.empty() && !flood_aborted) {
            makerow();
            for (next = 0; next < row.size() && !flood_aborted;)
                if (const shadow seed = row[next++]; seed.ok) visitshadow(seed);
        }
    }

private:
    // Takes all shadows of the row of the newest one, from left to right.
    void makerow() {
        std::erase_if(pending, [](const shadow& s) { return !s.ok; });
        row.clear();
        if (pending.empty()) return;
        const auto on_row = [y = pending.back().row](const shadow& s) { return s.row == y; };
        std::ranges::copy_if(pending, std::back_inserter(row), on_row);
        std::erase_if(pending, on_row);
        std::ranges::sort(row, {}, &shadow::left);
    }

    void visitshadow(const shadow& seed) {
        const auto inside = is_interior;
        for (int x = seed.left; x <= seed.right; ++x) {
            if (!inside(x, seed.row)) continue;
            int left = x;
            if (x == seed.left)
                while (inside(left - 1, seed.row))
                    --left;
            while (inside(++x, seed.row)) {
            }
            if (span_routine) span_routine(left, x - 1, seed.row);
            makeshadows(left, x - 1, seed);
        }
    }

    void makeshadows(int left, int right, const shadow& seed) {
        const int y = seed.row;
        if (seed.parent <= y) pending.push_back({left, right, y + 1, y});
        if (seed.parent >= y) pending.push_back({left, right, y - 1, y});
        if (seed.parent != y) clipshadow(left, right, seed.parent, seed);
        for (size_t i = next; i < row.size() && row[i].left <= right; ++i)
            if (row[i].ok && row[i].left >= left) removeoverlap(row[i]);
    }

    // Casts what sticks out beyond a shadow onto a row.
    void clipshadow(int left, int right, int onto, const shadow& s) {
        if (s.left - 1 > left) pending.push_back({left, s.left - 2, onto, s.row});
        if (s.right + 1 < right) pending.push_back({s.right + 2, right, onto, s.row});
    }

    // The new span has run into another shadow of its row: neither needs to search where the other comes from.
    void removeoverlap(shadow& met) {
        const auto cast =
            std::find_if(pending.rbegin(), pending.rend(), [&](const shadow& s) { return s.row == met.parent; });
        if (cast == pending.rend() || !cast->ok || cast->parent != met.row || cast->left > met.left ||
            cast->right < met.left)
            return;
        const shadow back = std::exchange(*cast, {0, 0, cast->row, 0, false});
        clipshadow(back.left, back.right, back.row, met);
        met.ok = met.right > back.right + 1;
        met.left = back.right + 2;
    }

    bool (*is_interior)(int, int);
    void (*span_routine)(int, int, int);
    std::vector<shadow> pending, row;
    size_t next = 0; // in the row
};

} // namespace

int flood_fill(int x, int y, bool (*is_interior)(int x, int y), void (*span_routine)(int left, int right, int y)) {
    flood_aborted = false;
    Flood(is_interior, span_routine).doflood(x, y);
    return flood_aborted ? -1 : 0;
}

void abort_flood() { flood_aborted = true; }
