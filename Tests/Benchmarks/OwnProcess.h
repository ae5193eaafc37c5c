// The program starts only once in a process, so each run of it that is measured gets one of its own.
#pragma once

#include <cstdint>
#include <sys/wait.h>
#include <unistd.h>
#include <vector>

// What `work` has put into its vector; empty when it has failed.
template <typename Work>
std::vector<double> InOwnProcess(Work work) {
    int ends[2];
    if (pipe(ends) != 0) return {};
    if (fork() == 0) {
        std::vector<double> results;
        work(results);
        const auto sent = write(ends[1], results.data(), results.size() * sizeof results[0]);
        _exit(sent < 0);
    }
    close(ends[1]);
    std::vector<double> results;
    for (double result; read(ends[0], &result, sizeof result) == sizeof result;)
        results.push_back(result);
    close(ends[0]);
    wait(nullptr);
    return results;
}
