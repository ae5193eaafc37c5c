#pragma once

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
