// How much memory the process has held at once so far, in kilobytes.
#pragma once

#include <cstdint>
#include <sys/resource.h>

inline int64_t MostMemory() {
    rusage used;
    getrusage(RUSAGE_SELF, &used);
    return used.ru_maxrss;
}
