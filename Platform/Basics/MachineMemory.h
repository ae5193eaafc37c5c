// What is left of the machine's memory. Whoever takes more is ended by the system, and everything unsaved is lost:
// every large block that `new` makes asks here first, and other libraries' blocks have to.
#pragma once

#include <cstdint>

// What the machine can still give without swapping, its file cache included.
uint64_t AvailableMemory();
// The same, and then by swapping.
uint64_t AvailableMemoryWithSwap();

// Whether there is room for a block, after others have given back what they can do without; and whether there is so
// much that it may be used just to be quicker.
bool HasRoomFor(uint64_t bytes);
bool HasAmpleRoomFor(uint64_t bytes);
// Who can give back memory, so many bytes; he is only asked by the thread that names him here.
void SetMemoryGiver(void (*give)(uint64_t bytes));
