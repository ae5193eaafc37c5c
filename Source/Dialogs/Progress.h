// Progress of long work: a busy cursor at once, and a small window when the work lasts longer than a second and a
// half. Levels nest; each start needs its end.
#pragma once

#include "Platform/Basics/Types.h"

// The title is length-prefixed. With delayed off, the window opens at once.
void wk_start(const unsigned char* title);
void wk_start_heap(const unsigned char* title, bool delayed);
void wk_done();
void wk_abandon(); // ends all levels, whoever began them

// The same until the end of the scope, titled with a message of string list 1.
class ProgressScope {
public:
    [[nodiscard]] explicit ProgressScope(int16_t title);
    ~ProgressScope() { wk_done(); }
    ProgressScope(const ProgressScope&) = delete;
    ProgressScope& operator=(const ProgressScope&) = delete;
};

// Reports the work done, from 0 to 65535 or from 0.0 to 1.0. True when checkCancel is set and the user wants to stop;
// only then is the event queue asked.
bool wk_fraction(int32_t done, bool checkCancel);
bool wk_fraction(uint32_t done, bool checkCancel);
bool wk_fraction(double done, bool checkCancel);

// Whether the user pressed Escape or Command-period; stays true until the next start.
bool test_abort();
extern bool aborted;

// While set, all calls above but test_abort do nothing.
extern bool wk_suppress_progress;
