/*
 * Spreads numbered calls over the calling thread and its helpers. ForEach sets up a round under
 * the mutex, takes turns itself and then sleeps until undone_ is zero, while helpers go back and
 * forth between waiting and TakeTurns. One round has to end before the next begins, since both
 * would use the same counters.
 */
#include "Platform/Basics/Crew.h"

#include <algorithm>
#include <system_error>

Crew::Crew(int most) {
    const int count = std::min(most, static_cast<int>(std::thread::hardware_concurrency()));
    try {
        // Counts from 1 because the caller of ForEach works too: 4 allowed on 8 processors makes
        // three helpers.
        for (int i = 1; i < count; ++i)
            helpers_.emplace_back([this] { Help(); });
    } catch (const std::system_error&) { // this user may start no more: those that came do all
    }
}

Crew::~Crew() {
    {
        const std::lock_guard lock(mutex_);
        leaves_ = true;
    }
    called_.notify_all();
}

void Crew::ForEach(int count, const std::function<void(int)>& work) {
    std::unique_lock lock(mutex_);
    work_ = &work, next_ = 0, count_ = undone_ = count;
    if (count > 1) called_.notify_all();
    TakeTurns(lock);
    finished_.wait(lock, [this] { return undone_ == 0; });
    if (failure_) std::rethrow_exception(std::exchange(failure_, nullptr));
}

void Crew::Help() {
    std::unique_lock lock(mutex_);
    while (!leaves_) {
        TakeTurns(lock);
        called_.wait(lock, [this] { return leaves_ || next_ < count_; });
    }
}

void Crew::TakeTurns(std::unique_lock<std::mutex>& lock) {
    while (next_ < count_) {
        const int i = next_++;
        const auto& work = *work_;
        lock.unlock();
        std::exception_ptr failure;
        try {
            work(i);
        } catch (...) {
            failure = std::current_exception();
        }
        lock.lock();
        if (!failure_) failure_ = failure;
        if (--undone_ == 0) finished_.notify_one();
    }
}
