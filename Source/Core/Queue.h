// Circular linked lists whose links sit at the head of every listed record, small byte-buffer helpers, and the
// in-place sort of fixed-size records.
#pragma once

#include "Platform/Basics/Types.h"

#include <memory>
#include <type_traits>

// The first two fields of every listed record, and the head of every list. A list does not own its records.
struct queue {
    queue* next = nullptr;
    queue* prev = nullptr;
};

void initqueue(queue* head);
// Links the record directly after a listed record or a head: after the head it comes first, after head->prev last.
void insqueue(queue* after, queue* record);
// Leaves the record's own links as they were and returns the record that followed it.
queue* remqueue(queue* record);
void invertqueue(queue* head);
// Also true without a head.
bool emptyqueue(const queue* head);
int16_t countqueue(const queue* head);
void move_records(queue& from, queue& to); // all of them, behind those that are there
void exchange_lists(queue& a, queue& b);

// The records of a list in a range-for, which must leave the running record where it is:
//     for (cruiser* item : listed<cruiser>(group->children))
template <class Record>
class listed {
    using link = std::conditional_t<std::is_const_v<Record>, const queue, queue>;

public:
    explicit listed(link& head) : head(head) {}

    class iterator {
    public:
        explicit iterator(link* at) : at(at) {}
        Record* operator*() const { return static_cast<Record*>(at); }
        iterator& operator++() {
            at = at->next;
            return *this;
        }
        bool operator==(const iterator&) const = default;

    private:
        link* at;
    };
    iterator begin() const { return iterator(head.next); }
    iterator end() const { return iterator(&head); }

private:
    link& head;
};

// Takes all records off a list, the first one first, and frees each.
template <class Record, class Free = std::default_delete<Record>>
void free_records(queue& list, Free free = {}) {
    while (!emptyqueue(&list)) {
        auto* first = static_cast<Record*>(list.next);
        remqueue(first);
        free(first);
    }
}

// Copies text with its terminating zero and returns the address of that zero, so that calls can be chained.
char* cpystr(char* destination, const char* source);
bool cmpbuf(const char* a, const char* b, int16_t length);
// Turns 'A' to 'Z' into small letters; every other byte stays.
void lower(char* buffer, int16_t length);

// True when the first record must come after the second.
using RecordGreater = bool (*)(const void* a, const void* b);

// Sort records of any size into ascending order; equal records may change places.
void quicksort(void* records, int16_t count, int16_t size, RecordGreater greater);
void lquicksort(void* records, int32_t count, int16_t size, RecordGreater greater);
