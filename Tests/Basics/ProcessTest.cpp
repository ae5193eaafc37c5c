/*
 * Tests how the program starts others, hands things to the desktop, finds its own resources and
 * reads the clock. The opener and the clock are replaced for a test and must be put back by
 * passing null, as they outlive it.
 */
#include "Platform/Basics/Process.h"

#include "Platform/Basics/Resources.h"
#include "Platform/Basics/Time.h"
#include "Tests/Basics/TestFolder.h"

using ProcessTest = FolderTest;

TEST_F(ProcessTest, RunsProgramsWithoutAShell) {
    // The quotes, the $(c) and the star must arrive as they are. The last argument is the folder
    // to run in, where "out put" is then found.
    EXPECT_EQ(RunProgram({"sh", "-c", "printf %s \"$1\" > \"$2\"", "sh", "a 'b' $(c); *", "out put"}, folder), 0);
    EXPECT_EQ(TextIn(At("out put")), "a 'b' $(c); *");
    EXPECT_EQ(RunProgram({"sh", "-c", "exit 3"}), 3);
    // Death by a signal gives -1, just as a program that can't be found.
    EXPECT_EQ(RunProgram({"sh", "-c", "kill -9 $$"}), -1);
    EXPECT_EQ(RunProgram({"no-such-program"}), -1);
}

TEST_F(ProcessTest, OpensOnlyWebAddressesAndFiles) {
    std::string opened;
    SetDesktopOpener([&](const std::string& what) {
        opened += what + ' ';
        return OSStatus{noErr};
    });
    for (const char* refused : {"javascript:alert(1)", "--help", "ftp://x", "relative"})
        EXPECT_EQ(OpenWithDesktop(refused), paramErr);
    EXPECT_EQ(OpenWithDesktop("https://example.org/?a=b"), noErr);
    EXPECT_EQ(OpenWithDesktop("/a file"), noErr);
    // The refused ones have not reached the opener at all.
    EXPECT_EQ(opened, "https://example.org/?a=b /a file ");
    SetDesktopOpener(nullptr);
}

TEST_F(ProcessTest, FindsWhatShipsWithTheProgram) {
    ASSERT_NE(CFBundleGetMainBundle(), nullptr);
    const FSSpec spec = SpecOf(ShippedFile("Umbrane.rsrc"));
    const int16_t file = FSpOpenResFile(&spec, fsRdPerm);
    EXPECT_NE(Get1Resource('ALRT', 6), nullptr);
    CloseResFile(file);
}

TEST_F(ProcessTest, TheStageCanKeepTheTime) {
    struct : ClockSource {
        double SecondsSinceStart() override { return 2.5; }
        int64_t UnixTime() override { return 0; }
    } clock;
    SetClockSource(&clock);
    // 2.5 seconds at 60 ticks each.
    EXPECT_EQ(TickCount(), 150u);
    DateTimeRec now;
    GetTime(&now);
    EXPECT_NEAR(now.year, 1970, 1); // in local time it may still be 1969
    SetClockSource(nullptr);
}
