// Stored records are big-endian. These functions turn them into native order and back, in place and field by field,
// by one table of record layouts.
#pragma once

#include "Platform/Basics/Types.h"

// The record types that the resource manager converts by itself, ended by 0.
extern const OSType gl_AppResType[];

void InstallFlippers();

enum : uint32_t { kNativeToStored = 0, kStoredToNative = 1 };

// Converts a record by its type; types without a layout are left as they are. Fields beyond the size stay untouched.
// Always returns 1.
int16_t ByteSwapRecord(uint32_t direction, OSType type, int32_t size, void* data);
// The same by the type's index in gl_AppResType.
int16_t ByteSwapper(uint32_t direction, uint16_t typeIndex, int32_t size, void* data);

// One value in place.
void ASI_ByteSwapWORD(void* value);
void* ASI_ByteSwapLONG(void* value);
void ASI_ByteSwapFLOAT(void* value);
void ASI_ByteSwapDOUBLE(void* value);
void ASI_ByteSwap881(void* value); // a 96-bit extended number, 12 bytes
void ASI_GetByteSwapRect(const void* source, Rect* destination);
void ASI_ByteSwapRect(Rect* rect);
// As many whole values as the length in bytes holds.
void ASI_ByteSwapLONGS(void* values, int32_t length);
void ASI_ByteSwapWORDS(void* values, int32_t length);
