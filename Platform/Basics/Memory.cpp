/*
 * Hands out handles and pointer blocks from malloc and remembers the size of each. A Handle is the
 * address of a Master's first field, and a Ptr lies right behind its BlockHead, so both lead back
 * to their size by a cast. Requests pass through Granted before the allocation and Answer after
 * it. Both set the one lastError that MemError returns, so it has to be read before another call
 * replaces it.
 */
#include "Platform/Basics/Memory.h"

#include <cstdlib>
#include <cstring>

namespace {

// What a handle points to. The program sees its first field alone.
struct Master {
    // This must stay the first field: MasterOf casts the address of `data` to that of the Master.
    char* data = nullptr;
    int32_t size = 0;
    void (*letGo)(Handle) = nullptr;
};

// Stands in front of a pointer block and keeps the block aligned for any type.
struct alignas(16) BlockHead {
    int32_t size;
};

OSErr lastError = noErr;
int requestsBeforeRefusal = 0;

Master* MasterOf(Handle handle) { return reinterpret_cast<Master*>(handle); }

bool Granted(int32_t size) {
    // Counts down to a single refusal: with 3, two requests pass, the third brings the counter to
    // 0 and fails, and later ones pass again.
    const bool refused = requestsBeforeRefusal > 0 && --requestsBeforeRefusal == 0;
    lastError = refused || size < 0 ? memFullErr : noErr;
    return lastError == noErr;
}

template <typename Result>
Result Answer(Result block) {
    lastError = block ? noErr : memFullErr;
    return block;
}

Handle MakeHandle(int32_t size, bool clear) {
    if (!Granted(size)) return nullptr;
    // An empty block still takes one byte, since malloc(0) may return null and would look like a
    // failure. The Master keeps the size 0.
    const size_t bytes = size > 0 ? static_cast<size_t>(size) : 1;
    auto* data = static_cast<char*>(clear ? std::calloc(bytes, 1) : std::malloc(bytes));
    return Answer(data ? &(new Master{data, size, nullptr})->data : nullptr);
}

Ptr MakePtr(int32_t size, bool clear) {
    if (!Granted(size)) return nullptr;
    const size_t bytes = sizeof(BlockHead) + static_cast<size_t>(size);
    auto* head = static_cast<BlockHead*>(clear ? std::calloc(bytes, 1) : std::malloc(bytes));
    if (!Answer(head)) return nullptr;
    head->size = size;
    return reinterpret_cast<Ptr>(head + 1);
}

} // namespace

Handle NewHandle(int32_t size) { return MakeHandle(size, false); }
Handle NewHandleClear(int32_t size) { return MakeHandle(size, true); }
Handle NewEmptyHandle() { return &(new Master)->data; }

void DisposeHandle(Handle handle) {
    lastError = noErr;
    if (!handle) return;
    Master* master = MasterOf(handle);
    // The owner is told first, while the handle and its data still exist.
    if (master->letGo) master->letGo(handle);
    std::free(master->data);
    delete master;
}

int32_t GetHandleSize(Handle handle) {
    lastError = handle ? noErr : nilHandleErr;
    return handle && *handle ? MasterOf(handle)->size : 0;
}

void SetHandleSize(Handle handle, int32_t size) {
    if (!handle) {
        lastError = nilHandleErr;
        return;
    }
    if (!Granted(size)) return;
    Master* master = MasterOf(handle);
    // When realloc fails, the old block remains valid, so the Master changes only after success.
    // Size 0 asks for one byte because realloc to 0 may free the block. A pointer taken from the
    // handle earlier may be stale afterwards.
    char* data = Answer(static_cast<char*>(std::realloc(master->data, size > 0 ? static_cast<size_t>(size) : 1)));
    if (!data) return;
    master->data = data;
    master->size = size;
}

OSErr HandToHand(Handle* handle) {
    if (!*handle) return lastError = nilHandleErr;
    // The former handle is not disposed of, so somebody else must still hold it. The copy is a
    // plain handle even if the former one belonged to a resource file.
    return PtrToHand(**handle, handle, GetHandleSize(*handle));
}

OSErr PtrToHand(const void* source, Handle* out, int32_t size) {
    Handle copy = NewHandle(size);
    if (!copy) return lastError;
    if (size > 0) std::memcpy(*copy, source, static_cast<size_t>(size));
    *out = copy;
    return noErr;
}

Ptr NewPtr(int32_t size) { return MakePtr(size, false); }
Ptr NewPtrClear(int32_t size) { return MakePtr(size, true); }

void DisposePtr(Ptr block) {
    lastError = noErr;
    // malloc's own address is that of the head, one BlockHead before the pointer the caller has.
    if (block) std::free(reinterpret_cast<BlockHead*>(block) - 1);
}

int32_t GetPtrSize(Ptr block) { return block ? (reinterpret_cast<BlockHead*>(block) - 1)->size : 0; }

OSErr MemError() { return lastError; }

int8_t HGetState(Handle handle) { return handle && MasterOf(handle)->letGo ? kHandleIsResourceMask : 0; }

void RefuseMemoryRequest(int n) { requestsBeforeRefusal = n; }

void MarkHandleAsResource(Handle handle, void (*letGo)(Handle)) { MasterOf(handle)->letGo = letGo; }
