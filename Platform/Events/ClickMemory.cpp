/*
 * Judges a click against the remembered one; Add judges before it remembers, and the time kept is
 * LastInputTicks, not the time it was given.
 */
#include "Platform/Events/ClickMemory.h"

#include "Platform/Events/LateInput.h"

bool ClickMemory::IsSecond(Point where, uint32_t when, uint32_t ticks) const {
    return static_cast<int32_t>(when - when_) <= static_cast<int32_t>(ticks) && AreOnePlace(where, where_, slop_);
}

void ClickMemory::Remember(Point where) {
    where_ = where;
    when_ = LastInputTicks();
}

bool ClickMemory::Add(Point where, uint32_t when, uint32_t ticks) {
    const bool second = IsSecond(where, when, ticks);
    Remember(where);
    return second;
}
