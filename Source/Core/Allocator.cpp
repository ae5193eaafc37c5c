/*
 * Hands out memory from malloc() and keeps a register of live blocks, so that freeing or resizing
 * an unknown pointer sets an error and leaves the memory alone. Qzrealloc() is built on Qzmalloc()
 * and Qzfree(); all three share the register and lastError without a lock, so calls must not
 * overlap between threads. Beside them stand a table that maps system errors to library codes, and
 * small helpers for memory, processes and the browser.
 */
#include "Source/Core/Allocator.h"

#include "Platform/Basics/Process.h"
#include "Platform/Basics/Text.h"
#include "Platform/Basics/Time.h"
#include "Source/Core/Qz/ByteString.h"

#include <algorithm>
#include <array>
#include <bit>
#include <cstdlib>
#include <cstring>
#include <unordered_map>

namespace {

struct ErrorMapping {
    OSErr first; // of a range of system errors
    OSErr last;
    QzErr code;
};
// The ranges don't overlap and include both ends: -110 lies in -117 to -109 and gives kQzNoMemory.
// The row for 0 is needed, since a code without a row, such as -37, becomes kQzFailed.
constexpr ErrorMapping kErrorTable[] = {
    {-192, -192, kQzNoResource},
    {-152, -151, kQzSystemMemory},
    {-128, -128, kQzBadParameter},
    {-124, -124, kQzNotFound},
    {-122, -122, -36},
    {-121, -121, static_cast<QzErr>(0x8001002A)},
    {-120, -120, kQzNotFound},
    {-117, -109, kQzNoMemory},
    {-108, -108, kQzSystemMemory},
    {-102, -102, static_cast<QzErr>(0x80010066)},
    {-99, -99, kQzNoMemory},
    {-65, -64, static_cast<QzErr>(0x80010041)},
    {-61, -61, static_cast<QzErr>(0x80010036)},
    {-54, -54, static_cast<QzErr>(0x80010036)},
    {-53, -53, static_cast<QzErr>(0x80010035)},
    {-52, -51, kQzNotOpen},
    {-50, -50, kQzBadParameter},
    {-49, -49, static_cast<QzErr>(0x80010031)},
    {-47, -47, static_cast<QzErr>(0x8001002F)},
    {-46, -46, static_cast<QzErr>(0x8001002E)},
    {-45, -45, static_cast<QzErr>(0x8001002D)},
    {-44, -44, static_cast<QzErr>(0x8001002E)},
    {-43, -43, kQzNotFound},
    {-42, -42, static_cast<QzErr>(0x8001002A)},
    {-41, -41, kQzSystemMemory},
    {-40, -40, kQzNotOpen},
    {-39, -39, kQzEndOfFile},
    {-38, -38, kQzIOError},
    {-36, -35, kQzIOError},
    {-34, -33, kQzBadParameter},
    {-24, -17, kQzBadParameter},
    {0, 0, 0},
};

QzErr lastError = 0;

void* Refuse(QzErr error) {
    lastError = error;
    return nullptr;
}

// The blocks handed out and their sizes, so that a bad pointer is recognised without looking at its memory; beside
// them the last blocks freed, which tell a second free from a foreign block.
struct Blocks {
    std::unordered_map<const void*, size_t> live;
    // A ring that starts out full of nulls, so null must be sorted out before Find(), or it would
    // pass for a block freed twice.
    std::array<const void*, 256> freed{};
    size_t nextFreed = 0;

    static Blocks& Instance() {
        static auto* blocks = new Blocks; // outlives every static object that frees its memory
        return *blocks;
    }
    auto Find(const void* block) {
        // Live blocks are looked up first, because malloc() may reuse an address that still stands
        // in the ring. After 256 further frees a block has left the ring, and freeing it again
        // gives kQzNoMemory.
        const auto found = live.find(block);
        if (found == live.end())
            lastError = std::find(freed.begin(), freed.end(), block) != freed.end() ? kQzFreedTwice : kQzNoMemory;
        return found;
    }
};

} // namespace

QzErr OSErrToQzErr(OSErr error) {
    for (const auto& [first, last, code] : kErrorTable)
        if (error >= first && error <= last) return code;
    return kQzFailed;
}

size_t QzBlockSize(size_t size) {
    if (size > 4096) return size;
    // Above 32 bytes each power of two is split into four equal steps.
    const size_t step = size <= 32 ? 4 : std::bit_ceil(size) / 8;
    // For 100 bytes the next power of two is 128, the step 16 and the result 112.
    return (size + step - 1) / step * step;
}

void* Qzmalloc(size_t size) {
    if (size == 0) return nullptr;
    if (size > PTRDIFF_MAX) return Refuse(kQzNoMemory);
    void* block = std::malloc(QzBlockSize(size));
    if (!block) return Refuse(kQzNoMemory);
    Blocks::Instance().live[block] = QzBlockSize(size);
    return block;
}

void Qzfree(void* block) {
    if (!block) return;
    Blocks& blocks = Blocks::Instance();
    const auto found = blocks.Find(block);
    if (found == blocks.live.end()) return;
    blocks.live.erase(found);
    blocks.freed[blocks.nextFreed++ % blocks.freed.size()] = block;
    std::free(block);
}

void* Qzrealloc(void* block, size_t size) {
    if (size == 0) return Qzfree(block), nullptr;
    if (!block) return Qzmalloc(size);
    Blocks& blocks = Blocks::Instance();
    const auto found = blocks.Find(block);
    if (found == blocks.live.end()) return nullptr;
    // Copied now, because Qzmalloc() adds to the map and may thereby invalidate the iterator.
    const size_t oldSize = found->second;
    void* moved = Qzmalloc(size);
    if (!moved) return nullptr;
    // The register holds rounded sizes: a block asked for with 100 bytes passes on 112 when it
    // grows to 200, and 50 when it shrinks to 50.
    std::memcpy(moved, block, std::min(oldSize, size));
    Qzfree(block);
    return moved;
}

QzErr QzMemGetLastError() { return lastError; }

void Qzmemfill(uint32_t value, void* destination, size_t size) {
    auto* bytes = static_cast<char*>(destination);
    // Of 10 bytes, 8 are filled as words and 2 singly. memcpy() allows a destination at any
    // address.
    const size_t words = size / 4 * 4;
    for (size_t i = 0; i < words; i += 4)
        std::memcpy(bytes + i, &value, 4);
    std::memset(bytes + words, static_cast<int>(value & 0xFF), size - words);
}

void Qzmemcpy(void* destination, const void* source, size_t size) { std::memcpy(destination, source, size); }

void Qzmemmove(void* destination, const void* source, int32_t size) {
    if (size > 0) std::memmove(destination, source, static_cast<size_t>(size));
}

int16_t GetLog2(int16_t n) {
    // Anything up to 2, negative numbers too, gives 1; 5 gives 3. The limit of 15 suffices for
    // 32767.
    int16_t k = 1;
    while (k < 15 && (1 << k) < n)
        ++k;
    return k;
}

OSErr FindRunningAppBySignature(OSType signature, ProcessSerialNumber& process, FSSpec* application) {
    // A zero process number makes GetNextProcess() start at the head of the list. At the end of
    // the list it returns an error, which becomes the result.
    process = {};
    while (true) {
        if (const OSErr error = GetNextProcess(&process)) return error;
        ProcessInfoRec info;
        // Filled in for each process looked at, so it is the wanted file only after noErr.
        info.processAppSpec = application;
        if (const OSErr error = GetProcessInformation(&process, &info)) return error;
        if (info.processSignature == signature) return noErr;
    }
}

uint32_t TQzPlatformUtilities::TickCount() { return ::TickCount(); }

QzErr TQzPlatformUtilities::OpenURLInBrowser(const TQzString& address) {
    return OSErrToQzErr(static_cast<OSErr>(OpenWithDesktop(UTF8FromMacRoman(address.StrGet()))));
}
