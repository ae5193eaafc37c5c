/*
 * Computes MD5 digests over streamed data and scrambles a handle's bytes behind a marker with a
 * position-dependent mask. Update gathers input into 64-byte blocks and hands each full one to
 * Transform, which folds it into the state; Final pads, emits the digest and resets the object for
 * reuse. create_key_from_file drives that sequence over a file. EncryptHandle and DecryptHandle
 * share the marker test, so repeating EncryptHandle changes nothing more.
 */
#include "Source/Core/Digest.h"

#include "Platform/Basics/Memory.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <cstdio>
#include <cstring>
#include <memory>
#include <string_view>

namespace {

// The scrambled form begins with this text.
constexpr std::string_view kMarker = "Umbrane scrambled resource, form 1.0";
static_assert(kMarker.size() == 36);

// The result is cut to its low byte. 167 * 256 is a multiple of 256, so without the shifted term
// the mask would repeat every 256 bytes; with it, position 0 gives 91 and position 256 gives 91 +
// 29 = 120.
char MaskAt(size_t position) { return static_cast<char>(position * 167 + 91 + (position >> 8) * 29); }

bool HasMarker(std::span<const uint8_t> data) {
    return data.size() > kMarker.size() && std::memcmp(data.data(), kMarker.data(), kMarker.size()) == 0;
}

} // namespace

void MD5::Update(std::span<const uint8_t> data) {
    while (!data.empty()) {
        const size_t used = length % buffer.size();
        const size_t taken = std::min(data.size(), buffer.size() - used);
        std::copy_n(data.begin(), taken, buffer.begin() + used);
        length += taken;
        data = data.subspan(taken);
        if (used + taken == buffer.size()) Transform(buffer.data());
    }
}

std::array<uint8_t, 16> MD5::Final() {
    // Taken before the padding, because Update counts padding bytes in length too.
    const uint64_t bits = length * 8;
    constexpr std::array<uint8_t, 64> kPadding{0x80};
    // Pads to 56 bytes past a block boundary, which leaves 8 for the size. With 55 bytes pending
    // this adds 1 byte, with 56 it adds 64, so the 0x80 always goes in.
    Update(std::span(kPadding).first(1 + (119 - length % 64) % 64));
    std::array<uint8_t, 8> size;
    for (size_t i = 0; i < 8; ++i)
        size[i] = static_cast<uint8_t>(bits >> 8 * i);
    Update(size);
    std::array<uint8_t, 16> digest;
    for (size_t i = 0; i < 16; ++i)
        digest[i] = static_cast<uint8_t>(state[i / 4] >> 8 * (i % 4));
    *this = {};
    return digest;
}

void MD5::Transform(const uint8_t* block) {
    static const auto kSines = [] {
        std::array<uint32_t, 64> sines;
        for (size_t i = 0; i < 64; ++i)
            sines[i] = static_cast<uint32_t>(std::fabs(std::sin(static_cast<double>(i + 1))) * 4294967296.0);
        return sines;
    }();
    static constexpr int kShifts[4][4] = {{7, 12, 17, 22}, {5, 9, 14, 20}, {4, 11, 16, 23}, {6, 10, 15, 21}};

    auto [a, b, c, d] = state;
    for (uint32_t i = 0; i < 64; ++i) {
        uint32_t mixed;
        uint32_t word;
        switch (i / 16) {
        case 0:
            mixed = (b & c) | (~b & d), word = i;
            break;
        case 1:
            mixed = (d & b) | (~d & c), word = (5 * i + 1) % 16;
            break;
        case 2:
            mixed = b ^ c ^ d, word = (3 * i + 5) % 16;
            break;
        default:
            mixed = c ^ (b | ~d), word = 7 * i % 16;
            break;
        }
        uint32_t value = 0;
        for (uint32_t byte = 0; byte < 4; ++byte)
            value |= uint32_t{block[4 * word + byte]} << 8 * byte;
        const uint32_t turned = std::rotl(a + mixed + kSines[i] + value, kShifts[i / 16][i % 4]);
        // The order matters: c must receive the old b before b changes.
        a = d, d = c, c = b, b += turned;
    }
    state = {state[0] + a, state[1] + b, state[2] + c, state[3] + d};
}

Handle create_key_from_file(const char* path, int32_t stride) {
    const std::unique_ptr<FILE, int (*)(FILE*)> file(std::fopen(path, "rb"), std::fclose);
    if (!file) return nullptr;
    MD5 md5;
    std::array<uint8_t, 1024> block;
    size_t count;
    do {
        count = std::fread(block.data(), 1, block.size(), file.get());
        md5.Update(std::span(block).first(count));
        // Seeking beyond the end is no error; the next read then returns 0 bytes and ends the
        // loop.
        if (stride > 0) std::fseek(file.get(), stride, SEEK_CUR);
    } while (count == block.size());
    if (std::ferror(file.get())) return nullptr;

    const std::array<uint8_t, 16> digest = md5.Final();
    Handle key = NewHandle(static_cast<int32_t>(digest.size()));
    if (key) std::memcpy(*key, digest.data(), digest.size());
    return key;
}

bool EncryptHandle(Handle data) {
    if (!data) return false;
    const auto size = static_cast<size_t>(GetHandleSize(data));
    // A marker with nothing behind it could not be told from data.
    if (size == 0 || HasMarker(HandleBytes(data))) return true;
    SetHandleSize(data, static_cast<int32_t>(size + kMarker.size()));
    if (MemError() != noErr) return false;
    // Fetched only after SetHandleSize, which may move the block.
    char* bytes = *data;
    // Runs from the end, since each byte moves up by 36 and a forward loop would overwrite bytes
    // not yet read.
    for (size_t i = size; i-- > 0;)
        bytes[i + kMarker.size()] = bytes[i] ^ MaskAt(i);
    std::memcpy(bytes, kMarker.data(), kMarker.size());
    return true;
}

bool DecryptHandle(Handle data) {
    if (!data) return false;
    if (!HasMarker(HandleBytes(data))) return true;
    const size_t size = HandleBytes(data).size() - kMarker.size();
    char* bytes = *data;
    // Runs forward, as each byte moves down; the handle may shrink only after its tail has been
    // read.
    for (size_t i = 0; i < size; ++i)
        bytes[i] = bytes[i + kMarker.size()] ^ MaskAt(i);
    SetHandleSize(data, static_cast<int32_t>(size));
    return true;
}
