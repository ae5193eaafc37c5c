// Finds the least recently used buffer of the pool without looking at all of them. Using a buffer only stamps it, so
// the order is worked out here when it is asked for, and what has gone stale since is dropped on the way.
#pragma once

#include <cstdint>
#include <deque>
#include <map>
#include <unordered_map>
#include <unordered_set>

class ITile;

class UseOrder {
public:
    // What the manager tells of its buffers.
    void Placed(ITile* tile, bool in_front); // it is new, or has moved to an end of the list
    void Removed(ITile* tile);
    void Freed(ITile* tile);
    void MayBeConstant(ITile* tile) { constants_.insert(tile); }
    void MayBeClean(ITile* tile) { clean_.insert(tile); }

    // None of these is locked. Of the buffers that were never used, the one nearest the front is the oldest.
    ITile* FirstUnused();
    ITile* Oldest(); // may look at all buffers
    ITile* OldestClean();
    ITile* OldestHolding(uint32_t value, bool clean);
    ITile* OldestDirty(); // locked or not

private:
    struct Use {
        uint64_t stamp;
        ITile* tile;
    };
    ITile* FirstUsed();
    bool IsStale(const Use& use) const;

    std::unordered_map<ITile*, int64_t> places_; // lower is nearer the front
    int64_t front_ = 0, back_ = 0;
    std::map<int64_t, ITile*> unused_;             // by their places
    std::deque<Use> used_;                         // oldest first; whatever is not here was used later
    std::deque<Use> dirty_;                        // the same
    std::unordered_set<ITile*> constants_, clean_; // all that are so, and some that no longer are
};
