#include "Source/Framework/NativePicture.h"
#include "Platform/Drawing/VectorContext.h"

#include <gtest/gtest.h>

using Tessary::Umbrane::Framework::NativePicture;

// Each file bears the name of the other kind. The last pixels are as other programs read them.
TEST(Pictures, LoadByTheirContentsNotTheirName) {
    const struct {
        const char* name;
        uint32_t last; // 0: no picture
    } cases[] = {
        {"png.jpg", 0xFF2040C0}, {"jpeg.png", 0xFF1FA060}, {"NativePictureTest.cpp", 0}, {"missing", 0}, {"", 0}};
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        const auto picture = NativePicture::Load(TQzStringUTF8::FromUTF8(std::string(TEST_FOLDER "/") + c.name));
        ASSERT_EQ(picture != nullptr, c.last != 0);
        if (!picture) continue;
        const NativePicture copy(picture.get());
        EXPECT_EQ(copy.getWidth(), 3u);
        EXPECT_EQ(copy.getHeight(), 2u);
        EXPECT_EQ(copy.GetPicture()->pixels.back(), c.last);
    }
}
