/*
 * Checks the arrays and the counted pointers. Arrays take the same random steps as a standard
 * vector and must match it after each one, while growth, gaps and errors have fixed expectations.
 * For counted objects a global number of living ones shows whether a reference was dropped too
 * early or kept too long.
 */
#include "Source/Core/Qz/Containers.h"

#include <gtest/gtest.h>
#include <random>

namespace {

// The same random steps on an array of ours and on a standard vector.
template <class Array, class T, class Make>
void CompareWithVector(Array& ours, std::vector<T> standard, Make make) {
    std::mt19937 random(11);
    for (int step = 0; step < 30000; ++step) {
        const uint32_t at = random() % 60, k = random() % 5;
        switch (random() % 4) {
        case 0:
        case 1: {
            const T element = make(step);
            ASSERT_TRUE(ours.AddElem(element));
            standard.push_back(element);
            break;
        }
        case 2:
            ours.RemoveElem(at, k);
            // A start past the end must remove nothing from ours, but would be undefined for the
            // vector. A count that runs over is cut: from 10 elements, 4 removed at 8 take away 2.
            if (at < standard.size())
                standard.erase(standard.begin() + at,
                               standard.begin() + std::min<ptrdiff_t>(at + k, std::ssize(standard)));
            break;
        case 3:
            // Elements gained here must equal those of resize, so new numbers have to be 0. Doing
            // this rarely lets the array grow in between.
            if (step % 50 == 0) ours.SetElemCount(at), standard.resize(at);
            break;
        }
        // The counts come first, because std::equal below trusts ours to be as long as the vector.
        ASSERT_EQ(ours.GetElemCount(), standard.size());
        ASSERT_TRUE(std::equal(standard.begin(), standard.end(), ours.begin())) << step;
    }
}

int living = 0;
class Counted : public TQzCounted<> {
public:
    Counted() { ++living; }
    TQzCountedPtr<Counted> next;

protected:
    // Protected, so the tests can neither delete an object nor put one on the stack; it goes with
    // its last reference.
    ~Counted() override { --living; }
};

TEST(Arrays, BehaveLikeStandardVectors) {
    TQzArray<int32_t> numbers;
    CompareWithVector(numbers, std::vector<int32_t>(), [](int step) { return step; });
    TQzClassArray<std::string> texts;
    CompareWithVector(texts, std::vector<std::string>(), [](int step) { return std::string(step % 40, 'a'); });
}

TEST(Arrays, GrowByAFifth) {
    TQzArray<int32_t> numbers;
    // The new space is the needed count plus a fifth of the old one, rounded down: the 6th element
    // gives 6 + 5 / 5 = 7, the 12th gives 12 + 11 / 5 = 14.
    for (const uint32_t space : {1, 2, 3, 4, 5, 7, 7, 9, 9, 11, 11, 14}) {
        numbers.AddElem(0);
        EXPECT_EQ(numbers.GetElemSpace(), space);
    }
    TQzArray<int32_t> steps;
    steps.SetGrowSize(4);
    steps.AddElemCount(5);
    EXPECT_EQ(steps.GetElemSpace(), 8u);
    // 5 + UINT32_MAX would wrap round to 4, so the call has to refuse.
    EXPECT_FALSE(steps.AddElemCount(UINT32_MAX));
}

TEST(Arrays, FillTheGapBeforeAnInsertedPointer) {
    int a = 0, b = 0;
    TQzPtrArray<int> pointers;
    pointers.InsertElem(0, &a);
    // Only one element exists, so places 1 and 2 are filled with null pointers. The walk back must
    // count these too and not end at them.
    pointers.InsertElem(3, &b);
    pointers.InsertElem(0, &b);
    EXPECT_EQ(std::vector<int*>(pointers.begin(), pointers.end()), (std::vector<int*>{&b, &a, nullptr, nullptr, &b}));
    TQzPtrIterator<int> back(pointers);
    int steps = 0;
    for (back.Last(); back.MorePrev(); back.Prev())
        ++steps;
    EXPECT_EQ(steps, 5);
}

TEST(CountedObjects, LiveAsLongAsTheyAreHeld) {
    {
        TQzCountedPtrArray<Counted> array;
        TQzCountedPtr<Counted> held;
        for (int i = 0; i < 3; ++i) {
            QzHandOut(&held, new Counted);
            array.AddElem(held);
        }
        EXPECT_EQ(living, 3);
        // Setting an element to itself must not release the object before it is held again.
        array.SetElem(0, array[0]);
        array.RemoveElem(0, 2);
        EXPECT_EQ(living, 1);
        // A chain survives when its head steps to the next object.
        QzHandOut(&held->next, new Counted);
        array.ArrayFree();
        held = held->next;
        EXPECT_EQ(living, 1);
        EXPECT_EQ(held->QueryInterface({}, nullptr), kQzNoInterface);
    }
    EXPECT_EQ(living, 0);
}

} // namespace
