// What is one place to a click, and two clicks that are a double one.
#pragma once

#include "Platform/Basics/Types.h"

// At most so many pixels apart for a mouse. A pen's tip slips farther.
bool AreOnePlace(Point a, Point b, int mouse);

// Remembers a click, to tell whether the next comes soon enough and in the same place.
class ClickMemory {
public:
    explicit ClickMemory(int slop = 2) : slop_(slop) {}
    bool IsSecond(Point where, uint32_t when, uint32_t ticks) const;
    void Remember(Point where);
    Point Where() const { return where_; }
    void Forget() { *this = ClickMemory(slop_); }
    bool Add(Point where, uint32_t when, uint32_t ticks); // both at once

private:
    int slop_;
    Point where_{16000, 16000};
    uint32_t when_ = 0;
};
