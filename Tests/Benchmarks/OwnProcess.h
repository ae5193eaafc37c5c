// The program starts only once in a process, so each run of it that is measured gets one of its own, and a new home:
// settings of an earlier run would change what it does.
#pragma once

#include <cstdint>
#include <cstdlib>
#include <filesystem>
#include <iostream>
#include <string>
#include <sys/wait.h>
#include <unistd.h>
#include <vector>

// What `work` has put into its vector; empty when it has failed.
template <typename Work>
std::vector<double> InOwnProcess(Work work) {
    int ends[2];
    if (pipe(ends) != 0) return {};
    std::string home = std::filesystem::temp_directory_path() / "umbrane-XXXXXX";
    if (!mkdtemp(home.data())) return {};
    if (fork() == 0) {
        setenv("HOME", home.c_str(), 1);
        for (const char* place : {"XDG_CONFIG_HOME", "XDG_DATA_HOME", "XDG_STATE_HOME"})
            unsetenv(place);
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
    if (results.empty())
        std::cerr << "What it left is in " << home << '\n';
    else
        std::filesystem::remove_all(home);
    return results;
}
