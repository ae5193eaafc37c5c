// Threads that share a piece of work which comes in many small rounds.
#pragma once

#include <condition_variable>
#include <exception>
#include <functional>
#include <mutex>
#include <thread>
#include <vector>

class Crew {
public:
    // No more than the machine has processors; with 1, all is done by the caller.
    explicit Crew(int most);
    ~Crew();
    Crew(const Crew&) = delete;
    Crew& operator=(const Crew&) = delete;

    // Calls the work with each number below `count`, in any order and several at a time, and waits for the last. Throws
    // the first that was thrown.
    void ForEach(int count, const std::function<void(int)>& work);

private:
    void Help();
    void TakeTurns(std::unique_lock<std::mutex>&);

    std::mutex mutex_; // for all that follows
    std::condition_variable called_, finished_;
    const std::function<void(int)>* work_ = nullptr;
    int next_ = 0, count_ = 0, undone_ = 0;
    std::exception_ptr failure_;
    bool leaves_ = false;
    std::vector<std::jthread> helpers_;
};
