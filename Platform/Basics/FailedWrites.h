// A write that can't go on, since its reader has gone or a file has reached the user's limit, is an error and no end.
#pragma once

#include <csignal>

// What the system sends then, and what ends a program that does nothing about it.
inline constexpr int kSignalsOfWrites[] = {SIGPIPE, SIGXFSZ};

inline void OutliveFailedWrites() {
    for (const int signal : kSignalsOfWrites)
        std::signal(signal, SIG_IGN);
}
