// Blocks that know their size. A handle points to a master pointer, so that a block can grow while others hold the
// handle; blocks move only in SetHandleSize, so locking and purging need nothing done.
#pragma once

#include "Platform/Basics/Types.h"

#include <memory>
#include <span>

inline constexpr OSErr nilHandleErr = -109;
inline constexpr OSErr memWZErr = -111; // a handle that the operation cannot take

// Null when memory is short: every caller tests it. Contents are not cleared unless the name says so.
Handle NewHandle(int32_t size);
Handle NewHandleClear(int32_t size);
void DisposeHandle(Handle handle);    // null is fine; a loaded resource is let go by its file first
int32_t GetHandleSize(Handle handle); // the exact size asked for; 0 for null and for a resource not loaded
// Keeps the contents up to the smaller size. On failure, told by MemError, the block stays as it was.
void SetHandleSize(Handle handle, int32_t size);
OSErr HandToHand(Handle* handle); // replaces the handle by a copy of its block
OSErr PtrToHand(const void* source, Handle* out, int32_t size);

Ptr NewPtr(int32_t size);
Ptr NewPtrClear(int32_t size);
void DisposePtr(Ptr block);
int32_t GetPtrSize(Ptr block);

OSErr MemError(); // of the last call above

// Bit 0x20 tells a handle that belongs to a resource file.
inline constexpr int8_t kHandleIsResourceMask = 0x20;
int8_t HGetState(Handle handle);

// The bytes of a block, for plain C++ code. Valid until the handle's size changes.
inline std::span<uint8_t> HandleBytes(Handle handle) {
    return {handle ? reinterpret_cast<uint8_t*>(*handle) : nullptr, static_cast<size_t>(GetHandleSize(handle))};
}

struct HandleDisposer {
    void operator()(Handle handle) const { DisposeHandle(handle); }
};
using OwnedHandle = std::unique_ptr<char*, HandleDisposer>;

// Tests make the n-th request from now (1 = the next) fail, once; 0 switches it off. Growing a handle is a request.
void RefuseMemoryRequest(int n);

// For the resource files alone. A handle that belongs to one carries the function that makes the file forget it.
void MarkHandleAsResource(Handle handle, void (*letGo)(Handle)); // null: a plain handle again
Handle NewEmptyHandle();                                         // whose data is not there yet
