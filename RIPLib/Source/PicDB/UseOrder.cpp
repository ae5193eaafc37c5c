/*
 * Keeps several partial orders of the pool and repairs them when asked. Never-used buffers are
 * sorted by their place in the list; used and dirty ones stand in queues sorted by stamp when last
 * rebuilt. A later use changes the stamp, which exposes the old entry as stale, so the first valid
 * entry is the oldest. The constant and clean sets may hold too much and are filtered at each
 * search.
 */
#include "RIPLib/Source/PicDB/UseOrder.h"

#include "RIPLib/Source/PicDB/TileManager.h"

#include <algorithm>

namespace {

bool can_be_taken(const ITile* tile, bool clean) { return !tile->GetFlag(kTileLocked | (clean ? kTileDirty : 0u)); }

} // namespace

void UseOrder::Placed(ITile* tile, bool in_front) {
    // A new buffer starts with place 0, which is never given out: the front counts from -1 down
    // and the back from 1 up. Erasing it therefore removes nothing.
    int64_t& place = places_[tile];
    unused_.erase(place);
    place = in_front ? --front_ : ++back_;
    if (tile->GetLRU() == 0) unused_[place] = tile;
}

void UseOrder::Removed(ITile* tile) {
    // Queue entries stay behind; IsStale recognizes them later.
    unused_.erase(places_[tile]);
    places_.erase(tile);
    constants_.erase(tile);
    clean_.erase(tile);
}

void UseOrder::Freed(ITile* tile) {
    if (const auto place = places_.find(tile); place != places_.end()) unused_[place->second] = tile;
}

ITile* UseOrder::FirstUnused() {
    for (auto entry = unused_.begin(); entry != unused_.end();) {
        ITile* tile = entry->second;
        if (tile->GetLRU() != 0)
            entry = unused_.erase(entry);
        else if (can_be_taken(tile, false))
            return tile;
        else
            ++entry;
    }
    return nullptr;
}

// The lookup must come first, because a removed buffer may no longer exist and its stamp must not
// be read.
bool UseOrder::IsStale(const Use& use) const { return !places_.contains(use.tile) || use.tile->GetLRU() != use.stamp; }

ITile* UseOrder::FirstUsed() {
    for (auto use = used_.begin(); use != used_.end();) {
        if (IsStale(*use))
            use = used_.erase(use);
        else if (can_be_taken(use->tile, false))
            return use->tile;
        else
            ++use;
    }
    return nullptr;
}

ITile* UseOrder::Oldest() {
    if (ITile* tile = FirstUnused()) return tile;
    if (ITile* tile = FirstUsed()) return tile;
    // Locked entries may remain; the rebuild lists them again, so keeping them would double them.
    // Null after it means that every buffer is locked.
    used_.clear();
    for (const auto& [tile, place] : places_)
        if (tile->GetLRU() != 0) used_.push_back({tile->GetLRU(), tile});
    std::ranges::sort(used_, {}, &Use::stamp);
    return FirstUsed();
}

ITile* UseOrder::OldestClean() {
    if (ITile* tile = FirstUnused()) return tile;
    // A buffer dropped here as dirty is found again only after another MayBeClean.
    std::erase_if(clean_, [](const ITile* tile) { return tile->GetFlag(kTileDirty); });
    ITile* best = nullptr;
    for (ITile* tile : clean_)
        if (can_be_taken(tile, true) && (!best || tile->GetLRU() < best->GetLRU())) best = tile;
    return best;
}

ITile* UseOrder::OldestHolding(uint32_t value, bool clean) {
    // A locked buffer may still be on its way to its contents.
    std::erase_if(constants_, [](const ITile* tile) { return !tile->GetFlag(kTileConstant | kTileLocked); });
    ITile* best = nullptr;
    for (ITile* tile : constants_)
        if (can_be_taken(tile, clean) && tile->GetConstValue() == value && (!best || tile->GetLRU() < best->GetLRU()))
            best = tile;
    return best;
}

ITile* UseOrder::OldestDirty() {
    const auto first = [&]() -> ITile* {
        // Only the front is cleaned, since locked buffers count too. The buffer returned keeps its
        // entry, so a failed write gets it offered again.
        while (!dirty_.empty() && (IsStale(dirty_.front()) || !dirty_.front().tile->GetFlag(kTileDirty)))
            dirty_.pop_front();
        return dirty_.empty() ? nullptr : dirty_.front().tile;
    };
    if (ITile* tile = first()) return tile;
    for (const auto& [tile, place] : places_)
        if (tile->GetFlag(kTileDirty)) dirty_.push_back({tile->GetLRU(), tile});
    std::ranges::sort(dirty_, {}, &Use::stamp);
    return first();
}
