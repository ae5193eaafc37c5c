/*
 * Builds a colour icon byte by byte, stores it in a temporary resource file and reads it back
 * through GetCIcon, first whole and then cut short at many lengths. The fixture keeps that file
 * open for the whole test, and each new resource replaces the one before.
 */
#include "Platform/Windows/Cursors.h"

#include "Platform/Basics/Endian.h"
#include "Platform/Basics/Resources.h"
#include "Platform/Basics/Text.h"

#include <filesystem>

#include <unistd.h>

namespace {

class CursorsTest : public testing::Test {
protected:
    CursorsTest() {
        FSSpec spec;
        std::filesystem::remove(path);
        SpecFromPath(path.string(), &spec);
        FSpCreateResFile(&spec, 'KVPC', 'KVST', 0);
        file = FSpOpenResFile(&spec, fsRdWrPerm);
    }
    ~CursorsTest() override {
        CloseResFile(file);
        std::filesystem::remove(path);
    }
    static void add(ResType type, std::span<const uint8_t> data) {
        // The old resource must leave the file's map before its handle is disposed of. The new
        // handle belongs to the map after AddResource, so it is not disposed of here.
        if (Handle old = Get1Resource(type, 9)) {
            RemoveResource(old);
            DisposeHandle(old);
        }
        Handle handle = nullptr;
        PtrToHand(data.data(), &handle, static_cast<int32_t>(data.size()));
        AddResource(handle, type, 9, PStr(""));
    }

    // Eight by eight pixels of two bits, in red and blue columns.
    static void putMap(BigWriter& out, int tableAt) {
        // Eight pixels of two bits make 2 bytes a row, and the top bit of 0x8002 marks a pixel
        // map.
        out.Int(0).Short(0x8002).PutRect({0, 0, 8, 8}).Zeros(18).Short(2).Short(1).Short(2).Int(0).Int(tableAt).Int(0);
    }
    static void putColors(BigWriter& out) {
        // The count is stored less one, so 1 means two colours.
        out.Int(0).Short(0).Short(1);
        out.Short(0).Short(0xFFFF).Short(0).Short(0).Short(1).Short(0).Short(0).Short(0xFFFF);
    }
    static void putPixels(BigWriter& out) {
        // 0x1111 holds the two-bit values 0, 1, 0, 1 and so on.
        for (int y = 0; y < 8; ++y)
            out.Short(0x1111);
    }

    std::filesystem::path path = std::filesystem::temp_directory_path() / ("cursors" + std::to_string(getpid()));
    int16_t file = 0;
};

} // namespace

TEST_F(CursorsTest, IconsAreReadWholeOrNotAtAll) {
    BigWriter icon;
    putMap(icon, 0);
    for (int form = 0; form < 2; ++form)
        icon.Int(0).Short(2).PutRect({0, 0, 8, 8});
    icon.Int(0);
    for (int y = 0; y < 8; ++y)
        icon.Short(y < 4 ? 0xFF00 : 0); // the mask: the upper half
    icon.Zeros(16);
    putColors(icon);
    putPixels(icon);

    CGrafPtr port = NewPort(8, 8);
    const PortGuard guard(port);
    add('cicn', icon.Data());
    CIconHandle read = GetCIcon(9);
    ASSERT_TRUE(read);
    PlotCIcon(&port->portRect, read);
    DisposeCIcon(read);
    EXPECT_EQ(port->pixels[8], 0xFF0000u);
    EXPECT_EQ(port->pixels[9], 0x0000FFu);
    // Row 4 is outside the mask, so the port's white stays where the icon has blue.
    EXPECT_EQ(port->pixels[4 * 8 + 1], 0xFFFFFFu);

    // The whole icon has 154 bytes, so the last length tried, 153, lacks just one.
    for (size_t size = 0; size < icon.Size(); size += 3) {
        add('cicn', std::span(icon.Data()).first(size));
        EXPECT_FALSE(GetCIcon(9)) << size;
    }
    EXPECT_FALSE(GetCursor(9));
    DisposePort(port);
}
