// Remembers a click, to tell whether the next makes it a double one: soon enough and within some pixels.
#pragma once

#include "Platform/Basics/Types.h"

class ClickMemory {
public:
    explicit ClickMemory(int slop = 2) : slop_(slop) {}
    bool IsSecond(Point where, uint32_t when, uint32_t ticks) const;
    void Remember(Point where);
    bool Add(Point where, uint32_t when, uint32_t ticks); // both at once

private:
    int slop_;
    Point where_{16000, 16000};
    uint32_t when_ = 0;
};
