/*
 * Checks files of numbered frames: old ones built byte by byte, and new ones made by the program.
 * Most tests write a file, open it as a FrameFile, change a frame through a callback that fills
 * one row at a time, and then look either through a second FrameFile or at the bare bytes. The
 * rule behind them is that a write which fails or is broken off costs no frame that was there
 * before. The last tests cover the packing of pixels and the counting of file names.
 */
#include "Source/FileIO/Frames/FrameFile.h"
#include "Platform/Basics/Endian.h"
#include "Source/FileIO/Frames/FrameExport.h"
#include "Tests/FullDisk.h"

#include <filesystem>
#include <fstream>
#include <gtest/gtest.h>
#include <sys/wait.h>
#include <thread>
#include <unistd.h>

namespace {

class FrameFiles : public testing::Test {
protected:
    ~FrameFiles() override { DeleteFile(path); }

    // As older versions wrote them: frames of one row of two pixels.
    void WriteOld(uint32_t frames, int kind, uint32_t frame_bytes, int width = 2) {
        // The header takes 20 bytes and the one frame 4, so the file has 24 whatever the arguments
        // claim. A larger count or frame size therefore makes a file that is too short, which some
        // tests want.
        BigWriter out;
        out.Int(frames).Short(1).Short(width).Short(0).Short(kind).Int(20).Int(frame_bytes).Short(0x7C00).Short(0x801F);
        ASSERT_EQ(ReplaceFileContents(path, out.Data()), noErr);
    }
    static uint32_t FirstPixel(FrameFile& file, int32_t frame) {
        // No test expects 1, so it gives away a Read that delivers no row.
        uint32_t pixel = 1;
        file.Read(frame, [&](int16_t, std::span<uint32_t> row) { pixel = row[0]; });
        return pixel;
    }
    static void Green(int16_t, std::span<uint32_t> row) { std::ranges::fill(row, 0x00FF00); }

    const std::string path = testing::TempDir() + "frames" + std::to_string(getpid()) + ".frm";
};

} // namespace

TEST_F(FrameFiles, OfOldStayBigEndianWhenTheyGrow) {
    WriteOld(1, 2, 4);
    auto file = FrameFile::Open(path, fsRdWrPerm);
    ASSERT_TRUE(file);
    EXPECT_EQ(FirstPixel(*file, 0), 0xFF0000u);
    // Writing at the index that equals the count adds a frame.
    EXPECT_EQ(file->Write(1, Green), noErr);
    file.reset();
    std::vector<uint8_t> bytes;
    ReadFile(path, &bytes);
    // The header and two frames of 4 bytes. Green in fifteen bits is 31 << 5, or 0x03E0, and the
    // second frame begins at 20 + 4 = 24.
    ASSERT_EQ(bytes.size(), 28u);
    EXPECT_EQ(GetBig<uint32_t>(&bytes[0]), 2u);
    EXPECT_EQ(GetBig<uint16_t>(&bytes[24]), 0x03E0);
}

TEST_F(FrameFiles, BringTheirSpeedAndPaperWhenOnlyTheFileIsCopied) {
    const std::string copy = path + "copy";
    const MovieNotes notes{7, 0xFFEEDD, 5};
    WriteOld(1, 2, 4);
    EXPECT_FALSE(FrameFile::Open(path, fsRdPerm)->ReadNotes());
    // Frame 0 exists and is replaced, frame 1 is added by the second pass, so the count is always
    // frame + 1. The notes must survive a copy of the file alone, without anything beside it.
    for (const int32_t frame : {0, 1}) { // changed, and new
        auto file = FrameFile::Open(path, fsRdWrPerm);
        EXPECT_EQ(file->Write(frame, Green), noErr);
        EXPECT_EQ(file->WriteNotes(notes), noErr);
        file.reset();
        std::filesystem::copy_file(path, copy, std::filesystem::copy_options::overwrite_existing);
        file = FrameFile::Open(copy, fsRdPerm);
        EXPECT_EQ(file->Header().frame_count, frame + 1);
        EXPECT_EQ(FirstPixel(*file, frame), 0x00FF00u);
        EXPECT_EQ(file->ReadNotes(), notes);
    }
    std::vector<uint8_t> bytes;
    ReadFile(copy, &bytes);
    EXPECT_EQ(GetBig<int32_t>(&bytes[bytes.size() - 8]), notes.rate) << "which earlier versions read there";
    std::filesystem::remove(copy);
}

TEST_F(FrameFiles, KeepTheirFirstFrameBeyondFourGigabytes) {
    WriteOld(4, 2, 1u << 30);
    // Frame 4 begins at 20 + 4 * 2^30, which cut to 32 bits is 20 again, the place of frame 0.
    // Offsets that narrow would overwrite the first frame. The file is only stretched, not filled.
    std::filesystem::resize_file(path, 20 + (uint64_t{4} << 30));
    const auto file = FrameFile::Open(path, fsRdWrPerm);
    ASSERT_TRUE(file);
    EXPECT_EQ(file->Write(4, Green), noErr);
    EXPECT_EQ(FirstPixel(*file, 0), 0xFF0000u);
    EXPECT_EQ(FirstPixel(*file, 4), 0x00FF00u);
}

TEST_F(FrameFiles, HoldTheOldOrTheNewFrameAndTheirSpeedWhenTheProgramIsKilled) {
    constexpr int16_t kSide = 1500;
    constexpr int32_t kMostFrames = 20;
    const MovieNotes notes{12, 0xFFEEDD, 4};
    // One colour for a whole frame, so that a mixture of two writes shows as two colours.
    const auto fill = [](uint32_t color) {
        return [color](int16_t, std::span<uint32_t> row) { std::ranges::fill(row, color); };
    };
    ASSERT_EQ(make_multiframe_file(path, kSide, kSide, PixelKind::full), noErr);
    ASSERT_EQ(FrameFile::Open(path, fsRdWrPerm)->Write(0, fill(0)), noErr);
    ASSERT_EQ(FrameFile::Open(path, fsRdWrPerm)->WriteNotes(notes), noErr);
    for (int run = 0; run < 12; ++run) {
        const pid_t child = fork();
        // The child never leaves this loop by itself, so it cannot run on into the checks below.
        if (child == 0)
            for (uint32_t color = 1;; ++color) {
                const auto file = FrameFile::Open(path, fsRdWrPerm);
                const int32_t frames = file->Header().frame_count;
                file->Write(color % 3 == 0 && frames < kMostFrames ? frames : 0, fill(color)); // a new one at times
            }
        // From 10 to 87 milliseconds, so that the kill strikes at different stages of a write.
        std::this_thread::sleep_for(std::chrono::milliseconds(10 + 7 * run));
        kill(child, SIGKILL);
        // Once the child has been waited for, nothing writes to the file any more while it is
        // read.
        waitpid(child, nullptr, 0);
        // Reading comes first, on the file just as the kill left it, then again after it has been
        // opened for writing.
        for (const int8_t permission : {fsRdPerm, fsRdWrPerm, fsRdPerm}) {
            std::set<uint32_t> colors;
            const auto file = FrameFile::Open(path, permission);
            ASSERT_TRUE(file);
            EXPECT_TRUE(file->Read(0, [&](int16_t, std::span<uint32_t> row) { colors.insert(row[0]); }));
            EXPECT_EQ(colors.size(), 1u) << run;
            EXPECT_EQ(file->ReadNotes(), notes) << run;
        }
    }
}

TEST_F(FrameFiles, KeepAFrameForWhichTheDiskHasNoRoom) {
    WriteOld(1, 2, 4);
    auto file = FrameFile::Open(path, fsRdWrPerm);
    ASSERT_TRUE(file);
    {
        const FullDisk disk(30);
        EXPECT_EQ(file->Write(0, Green), dskFulErr);
    }
    // The same object must go on working after the failure, and the file must not have grown.
    EXPECT_EQ(FirstPixel(*file, 0), 0xFF0000u);
    EXPECT_EQ(std::filesystem::file_size(path), 24u);
}

TEST_F(FrameFiles, KeepAllThatIsLeftWhenTheirEndIsMissing) {
    WriteOld(4, 2, 4);
    // The header promises four frames, but 26 bytes hold one and the first pixel of the next. The
    // cut frame still counts, which makes two, and its lost pixel reads as 0xFFFFFFFF.
    std::ofstream(path, std::ios::app | std::ios::binary) << '\x7C' << '\0'; // half of the second
    std::vector<uint8_t> before, bytes;
    ReadFile(path, &before);
    auto file = FrameFile::Open(path, fsRdWrPerm);
    ASSERT_TRUE(file);
    EXPECT_TRUE(file->IsCutOff());
    EXPECT_EQ(file->Header().frame_count, 2);
    std::vector<uint32_t> part;
    EXPECT_TRUE(file->Read(1, [&](int16_t, std::span<uint32_t> row) { part.assign(row.begin(), row.end()); }));
    EXPECT_EQ(part, (std::vector<uint32_t>{0xFF0000, 0xFFFFFFFF}));
    ReadFile(path, &bytes);
    EXPECT_EQ(bytes, before) << "which only looking at it leaves as it is";

    {
        const FullDisk full(bytes.size() + 1);
        EXPECT_NE(file->Write(0, Green), noErr);
    }
    EXPECT_TRUE(file->IsAsLeft()) << "as another program's change the rest of it would never be saved";
    // With room again, writing one frame also mends the file: the count then agrees with its
    // length, and the half frame keeps its pixel.
    EXPECT_EQ(file->Write(0, Green), noErr);
    file = FrameFile::Open(path, fsRdPerm);
    EXPECT_FALSE(file->IsCutOff());
    EXPECT_EQ(file->Header().frame_count, 2);
    EXPECT_EQ(FirstPixel(*file, 0), 0x00FF00u);
    EXPECT_EQ(FirstPixel(*file, 1), 0xFF0000u);
}

TEST_F(FrameFiles, AreRefusedWhenTheirHeaderIsUnsound) {
    // Each differs in one value from 1, 2, 4, 2, which the other tests open: two in the kind, one
    // in the width and one in the count.
    for (const auto& [frames, kind, bytes, width] :
         {std::array{1, 5, 4, 2}, {1, 1, 4, 2}, {1, 2, 4, 0}, {-1, 2, 4, 2}}) {
        WriteOld(static_cast<uint32_t>(frames), kind, static_cast<uint32_t>(bytes), width);
        EXPECT_FALSE(FrameFile::Open(path, fsRdPerm)) << frames << kind << bytes << width;
    }
}

TEST(FramePixels, ComeBackAsTheNearestThatTheirKindHas) {
    const auto again = [](PixelKind kind, uint32_t pixel) { return unpack_pixel(kind, pack_pixel(kind, pixel)); };
    // Five bits a channel: 0x80 becomes 16 and returns as 0x84, while 0x07 drops to 0.
    EXPECT_EQ(again(PixelKind::fifteenBits, 0x80FF8007), 0xFFFF8400u);
    // Steps of 0x33: 0xF0 is nearest to 0xFF, 0x70 to 0x66 and 0x10 to 0.
    EXPECT_EQ(again(PixelKind::colourCube, 0x00F07010), 0xFFFF6600u);
    // Pure blue gives the mean of the three channels, 255 / 3 = 85 or 0x55.
    EXPECT_EQ(again(PixelKind::grey, 0xFF0000FF), 0x555555u);
    EXPECT_EQ(pack_pixel(PixelKind::colourCube, 0), 255u);
}

TEST(NumberedNames, CountWithinTheirLastDigits) {
    std::string name = "a1-09.tif";
    EXPECT_TRUE(increment_filename(name));
    EXPECT_EQ(name, "a1-10.tif");
    // The number counts the first name too: 00 to 99 are just a hundred, while two names from 99
    // would need a third digit.
    EXPECT_TRUE(test_numbered_filename("00", 100));
    EXPECT_FALSE(test_numbered_filename("a1-99", 2));
    EXPECT_FALSE(test_numbered_filename("walk", 1));
    // Far more digits than a 64-bit integer holds, so the name can't be converted as a whole.
    EXPECT_TRUE(test_numbered_filename("202612261530000000000001", 500));
}
