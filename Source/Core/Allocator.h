// The core library's memory, its error codes, and a few system services.
#pragma once

#include "Platform/Basics/Types.h"

struct FSSpec;
struct ProcessSerialNumber;

// Library error codes: 0 is success, everything else has this form.
using QzErr = int32_t;
inline constexpr QzErr kQzFailed = static_cast<QzErr>(0x80010001);
inline constexpr QzErr kQzNoMemory = static_cast<QzErr>(0x80010002); // also a corrupt or foreign block
inline constexpr QzErr kQzFreedTwice = static_cast<QzErr>(0x80010009);
inline constexpr QzErr kQzBadParameter = static_cast<QzErr>(0x80010022);
inline constexpr QzErr kQzNotOpen = static_cast<QzErr>(0x80010024);
inline constexpr QzErr kQzIOError = static_cast<QzErr>(0x80010026);
inline constexpr QzErr kQzEndOfFile = static_cast<QzErr>(0x80010027);
inline constexpr QzErr kQzNotFound = static_cast<QzErr>(0x8001002B);
inline constexpr QzErr kQzBadCopy = static_cast<QzErr>(0x80010032);
inline constexpr QzErr kQzSystemMemory = static_cast<QzErr>(0x8001006C);
inline constexpr QzErr kQzNoResource = static_cast<QzErr>(0x800100C0);
inline constexpr QzErr kQzResourceChanged = static_cast<QzErr>(0x800100C6);
inline constexpr QzErr kQzNoInterface = static_cast<QzErr>(0x80014002);

QzErr OSErrToQzErr(OSErr error);

// Blocks up to 4096 bytes have the size of their class, so that small growth finds room. A size of 0 gives null.
void* Qzmalloc(size_t size);
void Qzfree(void* block);
// Always moves the data. A size of 0 frees the block; on failure the old block stays valid.
void* Qzrealloc(void* block, size_t size);
// The last error of the three calls above; success never clears it.
QzErr QzMemGetLastError();
// The bytes that a block of this size really has.
size_t QzBlockSize(size_t size);

// Stores the value into whole 32-bit words and its low byte into the rest.
void Qzmemfill(uint32_t value, void* destination, size_t size);
void Qzmemcpy(void* destination, const void* source, size_t size);
void Qzmemmove(void* destination, const void* source, int32_t size);

// The smallest k from 1 to 15 with 2^k >= n.
int16_t GetLog2(int16_t n);

// The first running program with this signature, and its file when asked.
OSErr FindRunningAppBySignature(OSType signature, ProcessSerialNumber& process, FSSpec* application);

class TQzString;

struct TQzPlatformUtilities {
    static uint32_t TickCount();
    // Web addresses only; opened by the user's browser.
    static QzErr OpenURLInBrowser(const TQzString& address);
};
