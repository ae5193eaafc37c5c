/*
 * An exception from one job must reach the caller of ForEach and leave the crew fit for another
 * round.
 */
#include "Platform/Basics/Crew.h"

#include <atomic>

TEST(Crew, ThrowsWhatOneOfItThrewAndWorksOn) {
    Crew crew(4);
    const auto fail = [](int i) {
        if (i == 5) throw std::bad_alloc();
    };
    EXPECT_THROW(crew.ForEach(8, fail), std::bad_alloc);
    std::atomic<int> sum = 0;
    crew.ForEach(8, [&](int i) { sum += i; });
    EXPECT_EQ(sum, 28);
}
