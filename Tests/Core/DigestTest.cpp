/*
 * Checks the MD5 key made from a file and the scrambling of handles. The key tests write a file,
 * ask for its key and compare it as hex text; the scrambler works in memory and has to give back
 * what it was given.
 */
#include "Source/Core/Digest.h"
#include "Platform/Basics/Memory.h"
#include "Tests/Core/CoreFolder.h"

#include <gtest/gtest.h>

namespace {

std::string Hex(std::span<const uint8_t> bytes) {
    std::string text;
    for (const uint8_t byte : bytes) {
        constexpr char kDigits[] = "0123456789abcdef";
        // The high half of the byte goes first: 0x2b becomes "2b".
        text += {kDigits[byte >> 4], kDigits[byte & 15]};
    }
    return text;
}

std::string KeyOf(const std::string& path, int32_t stride) {
    // The key comes as a handle that the caller owns, null if the file can't be read; OwnedHandle
    // frees it on return.
    const OwnedHandle key(create_key_from_file(path.c_str(), stride));
    return key ? Hex(HandleBytes(key.get())) : "none";
}

} // namespace

using Digest = CoreFolder;

TEST_F(Digest, EqualsTheStandardOne) {
    // MD5 adds one byte and an 8-byte length and fills blocks of 64. So 55 characters just fit
    // into one block, and 56 need a second.
    const std::pair<std::string, std::string> texts[] = {{"", "d41d8cd98f00b204e9800998ecf8427e"},
                                                         {"abc", "900150983cd24fb0d6963f7d28e17f72"},
                                                         {std::string(55, 'a'), "ef1772b6dff9a122358552954ad0df65"},
                                                         {std::string(56, 'a'), "3b0c8ac703f828b04c6c197006d17218"},
                                                         {std::string(1024, 'a'), "c9a34cfc85d982698c6ac89f76071abd"}};
    for (const auto& [text, digest] : texts) {
        Write("file", text);
        EXPECT_EQ(KeyOf(At("file"), 0), digest) << text.size();
    }
    EXPECT_EQ(KeyOf(At("missing"), 0), "none");
}

TEST_F(Digest, SkipsTheStride) {
    // With a stride of 1024, 1024 bytes are read and the next 1024 skipped, so both runs of b drop
    // out and the key is that of the two runs of a.
    const std::string a(1024, 'a'), b(1024, 'b');
    Write("whole", a + b + a + b);
    Write("parts", a + a);
    EXPECT_EQ(KeyOf(At("whole"), 1024), KeyOf(At("parts"), 0));
}

TEST(Scrambler, GivesTheSameBytesBack) {
    for (const int32_t size : {0, 1, 36, 5000}) {
        const OwnedHandle data(NewHandle(size));
        for (int32_t i = 0; i < size; ++i)
            (*data.get())[i] = static_cast<char>(i * 3);
        const std::string before(*data.get(), static_cast<size_t>(size));
        // The second call must see that the data is scrambled already: the handle grows by 36
        // bytes only once, and a single DecryptHandle undoes both. Empty data stays empty.
        EXPECT_TRUE(EncryptHandle(data.get()) && EncryptHandle(data.get()));
        EXPECT_EQ(GetHandleSize(data.get()), size ? size + 36 : 0);
        EXPECT_TRUE(DecryptHandle(data.get()));
        // The handle is dereferenced anew, since a change of size can move its block.
        EXPECT_EQ(std::string(*data.get(), static_cast<size_t>(GetHandleSize(data.get()))), before);
    }
    EXPECT_FALSE(EncryptHandle(nullptr) || DecryptHandle(nullptr));
}
