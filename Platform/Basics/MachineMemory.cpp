/*
 * Judges from the system's own figures whether a block fits into memory, and puts that question
 * before large requests to `new`. Such a request goes to HasRoomFor, which tries HasAmpleRoomFor
 * first; this may call the registered giver for the shortfall. Only then does swap space count.
 * The figures are read anew for each question.
 */
#include "Platform/Basics/MachineMemory.h"

#include "Platform/Basics/Process.h"

#include <cstdlib>
#include <fstream>
#include <new>
#include <string_view>
#include <thread>

namespace {

uint64_t Figure(std::string_view name, uint64_t otherwise) {
    std::ifstream info("/proc/meminfo");
    std::string word;
    while (info >> word)
        if (uint64_t kilobytes; word == name && info >> kilobytes) return kilobytes * 1024;
    return otherwise;
}

struct {
    void (*give)(uint64_t) = nullptr;
    std::thread::id thread;
} giver;

} // namespace

uint64_t AvailableMemory() { return Figure("MemAvailable:", PhysicalMemory()); }
uint64_t AvailableMemoryWithSwap() { return AvailableMemory() + Figure("SwapFree:", 0); }

void SetMemoryGiver(void (*give)(uint64_t)) { giver = {give, std::this_thread::get_id()}; }

bool HasAmpleRoomFor(uint64_t bytes) {
    // A sixteenth of the machine stays free: with 16 GB, ample room means the block and 1 GB more.
    const uint64_t wanted = bytes + PhysicalMemory() / 16, available = AvailableMemory();
    if (available >= wanted) return true;
    if (!giver.give || giver.thread != std::this_thread::get_id()) return false;
    giver.give(wanted - available);
    // The giver may have freed less than it was asked for, so the memory is measured again.
    return AvailableMemory() >= wanted;
}

bool HasRoomFor(uint64_t bytes) {
    constexpr uint64_t kToLiveOn = 32 << 20;
    return HasAmpleRoomFor(bytes) || AvailableMemoryWithSwap() >= bytes + kToLiveOn;
}

#ifndef __SANITIZE_ADDRESS__ // whose own blocks these would replace

void* operator new(size_t size) {
    // Reading the figures allocates too, but far less than this, so the question does not lead
    // back to itself.
    constexpr size_t kLarge = 8 << 20;
    if (size >= kLarge && !HasRoomFor(size)) throw std::bad_alloc();
    while (true) {
        // `new` must not return null even for size 0, while malloc(0) may.
        if (void* block = std::malloc(size ? size : 1)) return block;
        const std::new_handler make_room = std::get_new_handler();
        if (!make_room) throw std::bad_alloc();
        make_room();
    }
}
void operator delete(void* block) noexcept { std::free(block); }
void operator delete(void* block, size_t) noexcept { std::free(block); }

#endif
