#pragma once

#include <cstdint>

namespace Tessary::Umbrane {

struct CCursor {
    // Shows a cursor resource, or the arrow for -1. A colour cursor may be tinted.
    static void set_cursor(int id, bool colour, const uint32_t* tint);
};

} // namespace Tessary::Umbrane

void set_arrow_cursor();
void set_wait_cursor();

// The watch while something takes its time.
class WaitCursor {
public:
    WaitCursor() { set_wait_cursor(); }
    WaitCursor(const WaitCursor&) = delete;
    WaitCursor& operator=(const WaitCursor&) = delete;
    ~WaitCursor() { set_arrow_cursor(); }
};
