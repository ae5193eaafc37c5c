// Digests of files, and the scrambled form of some shipped resources.
#pragma once

#include "Platform/Basics/Types.h"

#include <array>
#include <span>

// MD5 (RFC 1321).
class MD5 {
public:
    void Update(std::span<const uint8_t> data);
    std::array<uint8_t, 16> Final();

private:
    void Transform(const uint8_t* block);

    std::array<uint32_t, 4> state{0x67452301, 0xEFCDAB89, 0x98BADCFE, 0x10325476};
    uint64_t length = 0;
    std::array<uint8_t, 64> buffer{};
};

// A new handle of 16 bytes with the file's MD5 digest, or null. With a stride, that many bytes are skipped after
// every 1024.
Handle create_key_from_file(const char* path, int32_t stride);

// Scramble and unscramble a handle's data in place behind a marker. Data that already has, or does not have, the
// marker stays as it is. False without a handle or when it cannot grow.
bool EncryptHandle(Handle data);
bool DecryptHandle(Handle data);
