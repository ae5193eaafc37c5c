/*
 * Keeps records in rings that run through a head, and sorts arrays of fixed-size records in place.
 * An empty list is a head linked to itself, so linking and unlinking need no special case at the
 * ends. The sort splits large parts from a small stack of ranges, then one insertion pass over the
 * whole array finishes the short parts.
 */
#include "Source/Core/Queue.h"

#include <algorithm>
#include <cstring>
#include <utility>

void initqueue(queue* head) { head->next = head->prev = head; }

void insqueue(queue* after, queue* record) {
    record->next = after->next;
    record->prev = after;
    // Must come before after->next is overwritten, which is the only way to the old follower. In
    // an empty list that follower is the head itself.
    after->next->prev = record;
    after->next = record;
}

queue* remqueue(queue* record) {
    record->prev->next = record->next;
    record->next->prev = record->prev;
    return record->next;
}

void invertqueue(queue* head) {
    queue* record = head;
    do {
        std::swap(record->next, record->prev);
        // After the swap next holds the old prev, so the walk runs backwards and ends once the
        // head is swapped too.
        record = record->next;
    } while (record != head);
}

bool emptyqueue(const queue* head) { return !head || head->next == head; }

int16_t countqueue(const queue* head) {
    int32_t count = 0;
    for (const queue* record = head->next; record != head; record = record->next)
        ++count;
    return static_cast<int16_t>(count);
}

void move_records(queue& from, queue& to) {
    while (!emptyqueue(&from)) {
        queue* first = from.next;
        remqueue(first);
        // to.prev is read anew each time, so the records keep their order.
        insqueue(to.prev, first);
    }
}

void exchange_lists(queue& a, queue& b) {
    std::swap(a, b);
    for (auto [head, other] : {std::pair(&a, &b), std::pair(&b, &a)}) {
        // The swapped links still belong to the old heads: if a was empty, b now points at a and
        // must be linked to itself. Otherwise the first and last records are turned to their new
        // head.
        if (head->next == other)
            initqueue(head);
        else
            head->next->prev = head->prev->next = head;
    }
}

char* cpystr(char* destination, const char* source) { return stpcpy(destination, source); }

bool cmpbuf(const char* a, const char* b, int16_t length) {
    return length <= 0 || std::memcmp(a, b, static_cast<size_t>(length)) == 0;
}

void lower(char* buffer, int16_t length) {
    for (int i = 0; i < length; ++i)
        if (buffer[i] >= 'A' && buffer[i] <= 'Z') buffer[i] += 'a' - 'A';
}

namespace {

// Parts of at most this many records are left to the insertion pass.
constexpr ptrdiff_t kSmall = 10;

void Exchange(char* a, char* b, ptrdiff_t size) { std::swap_ranges(a, a + size, b); }

struct Range {
    char* low;
    char* high; // the last record
};

// Puts a pivot into its final place; what is left to sort lies on both sides of it.
std::pair<Range, Range> Partition(Range range, ptrdiff_t size, RecordGreater greater) {
    const auto [low, high] = range;
    char* pivot = low + size;
    // Takes the middle record, index 5 of 11, as pivot. The three comparisons then leave low <=
    // pivot <= high, with the pivot parked at index 1.
    Exchange(pivot, low + (high - low) / size / 2 * size, size);
    if (greater(low, high)) Exchange(low, high, size);
    if (greater(pivot, high)) Exchange(pivot, high, size);
    if (greater(low, pivot)) Exchange(low, pivot, size);

    char* i = pivot;
    char* j = high;
    while (true) {
        do
            i += size;
        while (i < high && greater(pivot, i));
        do
            j -= size;
        while (j > low && greater(j, pivot));
        // Both scans stop at records equal to the pivot, so many duplicates still split evenly.
        // Once they have crossed, j is at a record not above the pivot, which can trade places
        // with it.
        if (j < i) break;
        Exchange(i, j, size);
    }
    Exchange(pivot, j, size);
    return {{low, j - size}, {i, high}};
}

void InsertionPass(char* first, char* last, ptrdiff_t size, RecordGreater greater) {
    for (char* record = last - size; record >= first; record -= size) {
        char* place = record + size;
        while (place <= last && greater(record, place))
            place += size;
        // Everything behind the record is sorted already; the rotation moves it just before place
        // and shifts the passed ones down: 3 1 2 becomes 1 2 3.
        if (place != record + size) std::rotate(record, record + size, place);
    }
}

} // namespace

void quicksort(void* records, int16_t count, int16_t size, RecordGreater greater) {
    lquicksort(records, count, size, greater);
}

void lquicksort(void* records, int32_t count, int16_t recordSize, RecordGreater greater) {
    if (count < 2 || recordSize <= 0) return;
    const ptrdiff_t size = recordSize;
    char* first = static_cast<char*>(records);
    char* last = first + (count - 1) * size;

    Range pending[32]; // the larger part waits, so the depth stays below the logarithm of the count
    int depth = 0;
    const auto isLarge = [&](Range r) { return r.high - r.low >= kSmall * size; };
    if (Range range{first, last}; isLarge(range)) pending[depth++] = range;
    while (depth > 0) {
        const auto [left, right] = Partition(pending[--depth], size, greater);
        // The larger part is pushed first, so the smaller one, at most half the range, is split
        // next.
        const bool leftIsLarger = left.high - left.low > right.high - right.low;
        for (Range part : {leftIsLarger ? left : right, leftIsLarger ? right : left})
            if (isLarge(part)) pending[depth++] = part;
    }
    InsertionPass(first, last, size, greater);
}
