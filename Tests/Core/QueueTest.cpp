/*
 * Checks a ring of linked nodes, two sorting routines and some byte helpers. The ring test strings
 * named nodes around a head and reads them back through either link, so a wrong next or prev shows
 * up in the text. The sorting test compares with std::sort, or looks at neighbouring records.
 */
#include "Source/Core/Queue.h"

#include <gtest/gtest.h>
#include <random>

namespace {

struct Item : queue {
    explicit Item(char name) : name(name) {}
    char name;
};

// Stops only on coming back to the head, so the ring must be closed, and every node except the
// head must be an Item for the cast to hold.
std::string Names(const queue& head, queue* queue::*link) {
    std::string names;
    for (const queue* at = head.*link; at != &head; at = at->*link)
        names += static_cast<const Item*>(at)->name;
    return names;
}

TEST(Queue, KeepsItsOrderInBothDirections) {
    queue head;
    initqueue(&head);
    EXPECT_TRUE(emptyqueue(&head) && emptyqueue(nullptr));
    invertqueue(&head);
    EXPECT_TRUE(emptyqueue(&head));

    Item a('a'), b('b'), c('c');
    insqueue(&head, &b);
    insqueue(&head, &a);
    // A node goes right behind the first argument. b and then a behind the head give "ab", and
    // behind head.prev, the last node, c ends the list.
    insqueue(head.prev, &c);
    EXPECT_EQ(Names(head, &queue::next), "abc");
    EXPECT_EQ(countqueue(&head), 3);
    invertqueue(&head);
    EXPECT_EQ(Names(head, &queue::next), "cba");
    EXPECT_EQ(Names(head, &queue::prev), "abc");
    // The result is the node that followed b, which is a once the ring is inverted.
    EXPECT_EQ(remqueue(&b), &a);
    EXPECT_EQ(Names(head, &queue::next), "ca");
}

TEST(Sort, OrdersRecordsOfAnySizeAndOrder) {
    const auto greater = [](const void* a, const void* b) {
        return *static_cast<const int32_t*>(a) > *static_cast<const int32_t*>(b);
    };
    struct Record {
        int32_t key;
        int32_t twin;
        char rest[300];
    };
    std::mt19937 random(7);
    for (int32_t count : {0, 1, 10, 11, 500, 40000}) {
        for (int32_t range : {1, 5, 1000000}) {
            std::vector<int32_t> keys(static_cast<size_t>(count));
            for (int32_t& key : keys)
                key = static_cast<int32_t>(random() % static_cast<uint32_t>(range));
            std::vector<int32_t> expected = keys;
            std::sort(expected.begin(), expected.end());
            for (int round = 0; round < 3; ++round) { // unsorted, sorted, reversed
                lquicksort(keys.data(), count, 4, greater);
                ASSERT_EQ(keys, expected) << count << " of " << range;
                // Round 0 leaves the keys sorted for round 1, and this gives round 2 a descending
                // start.
                if (round == 1) std::reverse(keys.begin(), keys.end());
            }
        }
    }
    // With 100 records and 50 possible keys some keys must repeat. The twin shows whether a record
    // moved as a whole.
    std::vector<Record> records(100);
    for (Record& record : records)
        record.key = record.twin = static_cast<int32_t>(random() % 50);
    quicksort(records.data(), 100, sizeof(Record), greater);
    for (size_t i = 1; i < records.size(); ++i) {
        ASSERT_EQ(records[i].key, records[i].twin);
        ASSERT_LE(records[i - 1].key, records[i].key);
    }
}

TEST(Bytes, HelpersLeaveOtherBytesAlone) {
    char text[16];
    EXPECT_EQ(cpystr(cpystr(text, "aB"), "C9\xC4"), text + 5);
    lower(text, 5);
    EXPECT_STREQ(text, "abc9\xC4");
    EXPECT_TRUE(cmpbuf(text, "xyz", 0));
    EXPECT_FALSE(cmpbuf(text, "abd", 3));
}

} // namespace
