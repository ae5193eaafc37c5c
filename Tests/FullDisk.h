// A disk without room, as programs see it.
#pragma once

#include <csignal>
#include <sys/resource.h>

// Files cannot grow beyond a length.
class FullDisk {
public:
    explicit FullDisk(rlim_t length) : handler(std::signal(SIGXFSZ, SIG_IGN)) {
        getrlimit(RLIMIT_FSIZE, &old);
        const rlimit less{length, old.rlim_max};
        setrlimit(RLIMIT_FSIZE, &less);
    }
    ~FullDisk() {
        setrlimit(RLIMIT_FSIZE, &old);
        std::signal(SIGXFSZ, handler);
    }

private:
    void (*handler)(int);
    rlimit old;
};
